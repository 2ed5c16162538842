#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "vision/tensors/tensor.h"

namespace vexa {

/// An output of a network in the processor's memory, read by index.
template <class T>
class FeatureMap {
public:
    virtual ~FeatureMap() = default;

    [[nodiscard]] virtual int GetChannel() const = 0;
    [[nodiscard]] virtual int GetWidth() const = 0;
    [[nodiscard]] virtual int GetHeight() const = 0;
    /// The number of elements.
    [[nodiscard]] virtual int GetSize() const = 0;
    /// The elements as they lie in memory.
    [[nodiscard]] virtual const T* GetData() const = 0;
    /// The same element in whichever order the dimensions lie. The indices aren't checked.
    [[nodiscard]] virtual T At(int n, int c, int h, int w) const = 0;
};

/// A map over elements that lie without gaps in memory of somebody else's. A shape of fewer than four
/// dimensions gets ones in front.
template <class T>
class DenseFeatureMap : public FeatureMap<T> {
public:
    DenseFeatureMap(const T* data, const Shape& shape, DimensionType order = DimensionType::NCHW)
        : data_(data), size_(static_cast<int>(volumeOf(shape))) {
        std::array<Dimension, 4> dimensions;
        int stride = 1;
        auto extent = shape.rbegin();
        for (auto each = dimensions.rbegin(); each != dimensions.rend() && extent != shape.rend(); ++each) {
            *each = {static_cast<int>(std::max<std::int64_t>(*extent++, 0)), stride};
            stride *= each->extent;
        }
        const bool interleaved = order == DimensionType::NHWC;
        batch_ = dimensions[0];
        channels_ = dimensions[interleaved ? 3 : 1];
        rows_ = dimensions[interleaved ? 1 : 2];
        columns_ = dimensions[interleaved ? 2 : 3];
    }

    int GetChannel() const override { return channels_.extent; }
    int GetWidth() const override { return columns_.extent; }
    int GetHeight() const override { return rows_.extent; }
    int GetSize() const override { return size_; }
    const T* GetData() const override { return data_; }
    T At(int n, int c, int h, int w) const override {
        return data_[n * batch_.stride + c * channels_.stride + h * rows_.stride + w * columns_.stride];
    }

protected:
    const T* data_;

private:
    struct Dimension {
        int extent = 1;
        int stride = 1;
    };
    int size_;
    Dimension batch_, channels_, rows_, columns_;
};

/// Valid until the network's next run.
using ORTFeatureMap = DenseFeatureMap<float>;

/// A copy of a tensor of floats, which outlasts the network's next run.
class MNNFeatureMap : public DenseFeatureMap<float> {
public:
    /// Without `copy`, and before the network's first run, all elements are 0.
    MNNFeatureMap(const Tensor& tensor, bool copy)
        : DenseFeatureMap(nullptr, tensor.shape, tensor.dimensionType) {
        if (copy)
            elements_.assign(tensor.data<float>(),
                             tensor.data<float>() + tensor.memory.size() / sizeof(float));
        elements_.resize(GetSize());
        data_ = elements_.data();
    }
    MNNFeatureMap(const MNNFeatureMap&) = delete;
    MNNFeatureMap& operator=(const MNNFeatureMap&) = delete;

private:
    std::vector<float> elements_;
};

namespace trt {
/// Valid until the pipeline's next run.
using TensorRTFeatureMap = DenseFeatureMap<half_float::half>;
}  // namespace trt

}  // namespace vexa
