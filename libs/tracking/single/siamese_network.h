#pragma once

#include <array>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/common/engine_type.h"
#include "vision/tensors/tensor.h"
#include "vision/tensors/util_functions.h"

namespace vexa::util {
class MNNPipeline;
}

namespace vot {

struct ModelFile {
    std::string path;
    int id = 0;  ///< Unless it is 0, the file is checked against this id.
};

/// 0, or 500 when a file isn't the one that belongs to its id.
[[nodiscard]] int CheckModels(std::initializer_list<ModelFile> files, vexa::EngineType engine);

/// One of the networks of a Siamese tracker, on MNN. Its tensors are known to have the shapes that the
/// tracker was written for, so values can be copied between networks without another check. One thread at a
/// time.
class SiameseNetwork {
public:
    struct TensorForm {
        std::string_view name;
        std::array<int, 4> shape;  ///< -1 stands for any extent.
    };
    using Forms = std::initializer_list<TensorForm>;

    SiameseNetwork(const std::string& path, Forms inputs, Forms outputs);
    ~SiameseNetwork();

    /// Nothing else may be called unless this is 0. It is 23 for a network with other tensors.
    [[nodiscard]] int status() const { return status_; }

    /// In the order in which their forms were given. Inputs keep their values from run to run.
    [[nodiscard]] std::span<float> input(std::size_t index);
    /// Valid until the next run.
    [[nodiscard]] std::span<const float> output(std::size_t index) const;
    [[nodiscard]] const vexa::Shape& inputShape(std::size_t index) const { return inputs_[index]->shape; }
    [[nodiscard]] const vexa::Shape& outputShape(std::size_t index) const { return outputShapes_[index]; }

    [[nodiscard]] int run();
    /// Fills an input with a BGR or BGRA picture of its size first.
    [[nodiscard]] int run(const cv::Mat& picture, std::size_t index, const vexa::util::InputForm& form);

private:
    using Tensors = std::vector<const vexa::Tensor*>;

    int open(const std::string& path, Forms inputs, Forms outputs);

    std::unique_ptr<vexa::util::MNNPipeline> pipeline_;
    Tensors inputs_;
    Tensors outputs_;
    std::vector<vexa::Shape> outputShapes_;
    int status_;
};

/// The status of the first network that can't be used, or 0.
[[nodiscard]] int FirstFailure(std::initializer_list<const SiameseNetwork*> networks);

}  // namespace vot
