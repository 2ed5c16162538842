#pragma once

#include <gmock/gmock.h>

#include "vision/common/engine_type.h"
#include "vision/tiny_models.h"

/// For tests on the networks of tiny_engines.py. Most of them tell the means of their input's planes first.
class TinyEngines : public TinyModels {
protected:
    static constexpr auto kMnn = vexa::EngineType::MNN;

    static std::string model(const std::string& name) {
        return WinPathUtil::GetExecDirectory() / "test_tracking_engines_files" / (name + ".onnx");
    }

    /// Blue 50, green 100, red 200.
    static cv::Mat orange(int type = CV_8UC3) { return {240, 320, type, cv::Scalar(50, 100, 200, 7)}; }

    static void expectRefusal(int code, const std::string& line, const std::function<int()>& call) {
        EXPECT_THAT(outputOf([&] { EXPECT_EQ(call(), code) << line; }), testing::HasSubstr(line));
    }
};

inline auto closeTo(const std::vector<float>& values, float tolerance = 2e-3f) {
    return testing::Pointwise(testing::FloatNear(tolerance), values);
}
