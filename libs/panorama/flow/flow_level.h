#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace qorm::flow {

/// Square patches at even steps over an image.
struct PatchGrid {
    cv::Size image;
    int size = 0;
    int stride = 1;

    [[nodiscard]] int columns() const { return (image.width - size) / stride + 1; }
    [[nodiscard]] int rows() const { return (image.height - size) / stride + 1; }
    [[nodiscard]] cv::Size patches() const { return {columns(), rows()}; }
    /// A patch is named by its column and row; these give its pixels.
    [[nodiscard]] cv::Point corner(cv::Point patch) const { return patch * stride; }
    [[nodiscard]] cv::Point centre(cv::Point patch) const {
        return corner(patch) + cv::Point(size / 2, size / 2);
    }
};

/// A vector for each pixel, or for each patch.
struct Motion {
    cv::Mat1f x;
    cv::Mat1f y;

    [[nodiscard]] bool empty() const { return x.empty(); }
    [[nodiscard]] cv::Point2f at(cv::Point place) const { return {x(place), y(place)}; }
    void set(cv::Point place, cv::Point2f vector) {
        x(place) = vector.x;
        y(place) = vector.y;
    }
    void create(cv::Size size) {
        x.create(size);
        y.create(size);
    }
    void setToZero(cv::Size size) {
        create(size);
        x = 0.f;
        y = 0.f;
    }
};

/// Sums over a patch of the first image: of its gradients' products, of the gradients, and of its weights.
struct PatchTensor {
    float xx = 0, yy = 0, xy = 0;
    float x = 0, y = 0;
    float weight = 0;
};

/// One flag for each row of patches.
using RowFlags = std::vector<bool>;

/// The two images at one size, and all that the search finds and keeps for that size. What the settings or
/// the call's arguments don't ask for is empty.
struct FlowLevel {
    int index = 0;  ///< How often the images were halved.
    PatchGrid grid;
    int border = 0;  ///< The pixels that the bordered planes have more on each side.

    cv::Mat1b first, second;
    cv::Mat1f firstValues, borderedSecond;  ///< As floats, since each pixel is read many times.
    cv::Mat1s gradientX, gradientY;         ///< Of the first image.
    cv::Mat1b firstMask, secondMask, borderedSecondMask;
    cv::Mat1f weights;
    RowFlags weightedRows;
    std::vector<PatchTensor> tensors;  ///< Row by row.
    cv::Point2f rangeA, rangeB;

    Motion initial;        ///< For each pixel, a candidate from the caller or from the frame before.
    Motion secondInitial;  ///< The caller's flow, where `initial` comes from the frame before.
    Motion sparse;         ///< For each patch.
    Motion dense;          ///< For each pixel: first the search's start, then its result.
    cv::Mat1f distances, previousDistances;  ///< For each patch, in this call and in the one before.
    cv::Mat1b samplePoints;                  ///< Set where `initial` is read by this level or a coarser one.

    [[nodiscard]] const PatchTensor& tensor(cv::Point patch) const {
        return tensors[patch.y * grid.columns() + patch.x];
    }
};

/// The levels that are searched, the finest first.
using FlowPyramid = std::vector<FlowLevel>;

}  // namespace qorm::flow
