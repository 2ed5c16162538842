/*
 * Opens a network, finds the tensors that a tracker names, and runs it while making sure that
 * their shapes hold. `open` does the lookup during construction and its result becomes the status;
 * tensors may be used only if that is 0. Callers then write to `input`, call `run` and read
 * `output`, or let the second `run` fill an input from a picture.
 */
#include "tracking/single/siamese_network.h"

#include <algorithm>

#include "tracking/engines/picture_network.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/inference/mnn_pipeline.h"
#include "vision/models/model_interact.h"

namespace vot {
namespace {

namespace status = vexa::status;

// The number of extents must match as well: a form of {1, -1, 8, 8} takes {1, 96, 8, 8} but
// neither {1, 8, 8} nor {1, 0, 8, 8}.
bool fits(const vexa::Shape& shape, const SiameseNetwork::TensorForm& form) {
    return std::ranges::equal(shape, form.shape, [](auto extent, int wanted) {
        return wanted < 0 ? extent > 0 : extent == wanted;
    });
}

/// Looks up a tensor for each form. False if one is missing or has another shape.
template <class Find>
bool collect(SiameseNetwork::Forms forms, Find find, std::vector<const vexa::Tensor*>& tensors) {
    // Keeps the order of the forms, on which the indices of `input` and `output` rest. It stops at
    // the first misfit, so after a failure the list is short and may end with a null pointer.
    return std::ranges::all_of(forms, [&](const SiameseNetwork::TensorForm& form) {
        tensors.push_back(find(form.name));
        return tensors.back() && fits(tensors.back()->shape, form);
    });
}

template <class Element>
std::span<Element> elementsOf(const vexa::Tensor& tensor) {
    // A view of the tensor's own memory without a copy; 4096 bytes give 1024 floats.
    return {tensor.data<Element>(), tensor.memory.size() / sizeof(Element)};
}

}  // namespace

int CheckModels(std::initializer_list<ModelFile> files, vexa::EngineType engine) {
    const bool belong = std::ranges::all_of(files, [&](const ModelFile& file) {
        return file.id == 0 || vexa::Check(file.path, file.id, engine) == status::kOk;
    });
    return belong ? status::kOk : vexa::refuse(status::kInvalidModelFile, "model check failed");
}

SiameseNetwork::SiameseNetwork(const std::string& path, Forms inputs, Forms outputs)
    : status_(open(path, inputs, outputs)) {}

// Defined here because the header only declares `MNNPipeline`, and deleting it through
// `unique_ptr` needs the whole type.
SiameseNetwork::~SiameseNetwork() = default;

// Runs while `status_` is being initialised. The members that it fills are declared before that
// one and therefore already exist.
int SiameseNetwork::open(const std::string& path, Forms inputs, Forms outputs) {
    // The description stays empty, since the tensors are looked up here.
    pipeline_ = std::make_unique<vexa::util::MNNPipeline>(
        path, std::make_shared<vexa::util::PlainModelDescription>(vexa::util::ModelDescriptionRecord{}),
        vexa::util::MNNConfig{});
    if (const int result = pipeline_->GetStatus()) return result;

    const auto input = [&](std::string_view name) { return pipeline_->GetInputTensor(name); };
    const auto output = [&](std::string_view name) { return pipeline_->GetOutputTensor(name); };
    if (!collect(inputs, input, inputs_) || !collect(outputs, output, outputs_))
        return vexa::refuse(status::kNoInputTensor, "the network hasn't the tensors that its tracker needs");
    // Copied, so that `run` has something to compare with if a tensor's shape changes later.
    for (const vexa::Tensor* tensor : outputs_)
        outputShapes_.push_back(tensor->shape);
    return status::kOk;
}

std::span<float> SiameseNetwork::input(std::size_t index) {
    return elementsOf<float>(*inputs_[index]);
}

std::span<const float> SiameseNetwork::output(std::size_t index) const {
    return elementsOf<const float>(*outputs_[index]);
}

int SiameseNetwork::run() {
    if (const int result = pipeline_->RunSession()) return vexa::refuse(result, "the network's run failed");
    // A damaged model can give other shapes than it declares.
    return std::ranges::equal(outputs_, outputShapes_, {}, &vexa::Tensor::shape)
               ? status::kOk
               : vexa::refuse(status::kSessionFailed, "the network's outputs have changed their shapes");
}

int SiameseNetwork::run(const cv::Mat& picture, std::size_t index, const vexa::util::InputForm& form) {
    const vexa::Shape& shape = inputShape(index);
    const cv::Size size(static_cast<int>(shape[3]), static_cast<int>(shape[2]));
    // Wraps the input's own memory, so the picture is written straight into the tensor. Three
    // floats for each pixel fit an input with three channels: 127 x 127 takes 48387.
    cv::Mat planes(size, CV_32FC3, input(index).data());
    const int result = vexa::util::PrepareInputTensor(picture, size, planes, form);
    return result == status::kOk ? run() : result;
}

// Takes any status other than 0 as a failure and returns the earliest in the order of the list.
int FirstFailure(std::initializer_list<const SiameseNetwork*> networks) {
    const auto failed = std::ranges::find_if(networks, &SiameseNetwork::status);
    return failed == networks.end() ? status::kOk : (*failed)->status();
}

}  // namespace vot
