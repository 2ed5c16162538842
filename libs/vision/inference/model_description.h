#pragma once

#include <string>
#include <utility>
#include <vector>

namespace vexa::util {

/// The tensors of a model. The first input is the image, shaped batch, channels, height, width.
struct ModelDescriptionRecord {
    std::string name;
    std::vector<std::vector<int>> input_shapes;
    std::vector<std::vector<int>> output_shapes;
    std::vector<std::string> input_names;
    std::vector<std::string> output_names;
    /// The model wants (value - mean) * norm of red, green and blue.
    std::vector<float> mean;
    std::vector<float> norm;
};

/// What a model's configuration shares with the pipeline that runs it. Each family of models derives its own.
class ModelDescription {
public:
    virtual ~ModelDescription() = default;
    [[nodiscard]] virtual const ModelDescriptionRecord& GetDescription() const = 0;
};

/// The description of a family that has nothing to add to the record.
class PlainModelDescription : public ModelDescription {
public:
    explicit PlainModelDescription(ModelDescriptionRecord record) : record_(std::move(record)) {}
    const ModelDescriptionRecord& GetDescription() const override { return record_; }

private:
    ModelDescriptionRecord record_;
};

}  // namespace vexa::util
