/*
 * Lets tests load plain ONNX files, describe models by hand and feed them small images whose
 * values are known beforehand.
 */
#pragma once

#include <memory>

#include "support/networks.h"
#include "support/scratch_pc.h"
#include "vision/inference/model_description.h"
#include "vision/models/model_dencrypt.h"

/// For tests on the networks of tiny_models.py, which aren't enciphered.
class TinyModels : public testing::Test {
protected:
    // The switch sits in a shared instance that outlives the test, so the destructor sets it to 1
    // again for whatever runs next.
    TinyModels() { vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(0); }
    ~TinyModels() override { vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(1); }

    static std::filesystem::path folder() { return WinPathUtil::GetExecDirectory() / "test_vision_files"; }
    static std::string model(const std::string& name) { return folder() / (name + ".onnx"); }

    static auto described(vexa::util::ModelDescriptionRecord record) {
        return std::make_shared<vexa::util::PlainModelDescription>(std::move(record));
    }
    // Both inputs hold 3 * 2 * 2 = 12 floats, as many as an image from counting.
    static auto sumDescription() {
        return described({.input_shapes = {{1, 3, 2, 2}, {1, 3, 2, 2}},
                          .output_shapes = {{1, 3, 2, 2}},
                          .input_names = {"a", "b"},
                          .output_names = {"sum"}});
    }

    /// Twelve floats that count up.
    static cv::Mat counting(float first = 0) {
        // A newly made image has no gaps between its rows, so one pointer reaches the 12 floats;
        // counting(10) holds 10 to 21.
        cv::Mat values(2, 2, CV_32FC3);
        for (int i = 0; i < 12; ++i)
            values.ptr<float>()[i] = first + static_cast<float>(i);
        return values;
    }
    static std::vector<float> floatsAt(const void* data, std::size_t count) {
        return {static_cast<const float*>(data), static_cast<const float*>(data) + count};
    }

    ScratchPc pc;
};
