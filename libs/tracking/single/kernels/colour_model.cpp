#include "tracking/single/kernels/colour_model.h"

#include <algorithm>
#include <numeric>

#include <opencv2/core.hpp>

namespace vexa {
namespace {

/// Which colour a pixel has if only so many bits of each channel count.
int binOf(const std::uint8_t* pixel, int bits) {
    const int dropped = 8 - bits;
    return (((pixel[0] >> dropped) << bits | pixel[1] >> dropped) << bits) | pixel[2] >> dropped;
}

}  // namespace

ColourModel::ColourModel(int bitsPerChannel, double learningRate)
    : bits_(bitsPerChannel), learningRate_(learningRate) {
    const std::size_t bins = std::size_t{1} << (3 * bits_);
    for (Histogram* histogram : {&foreground_, &background_}) {
        histogram->counts.resize(bins);
        histogram->shares.resize(bins);
    }
    likelihoods_.resize(bins);
}

void ColourModel::count(const std::uint8_t* row, int begin, int end, Histogram& histogram) const {
    int* counts = histogram.counts.data();
    for (int column = begin; column < end; ++column)
        ++counts[binOf(row + 3 * column, bits_)];
}

void ColourModel::Train(const cv::Mat& patch, const Areas& areas, bool first) {
    countColours(patch, areas);
    const auto kept = static_cast<float>(first ? 0 : 1 - learningRate_);
    const double rate = first ? 1 : learningRate_;
    const auto ofForeground = static_cast<float>(rate / std::max(areas.foregroundSize, 1.0));
    const auto ofBackground = static_cast<float>(rate / std::max(areas.backgroundSize, 1.0));
    float* inside = foreground_.shares.data();
    float* outside = background_.shares.data();
    for (std::size_t i = 0; i < likelihoods_.size(); ++i) {
        inside[i] = kept * inside[i] + ofForeground * static_cast<float>(foreground_.counts[i]);
        outside[i] = kept * outside[i] + ofBackground * static_cast<float>(background_.counts[i]);
        const float sum = inside[i] + outside[i];
        likelihoods_[i] = sum > 0 ? inside[i] / sum : 0;
    }
}

void ColourModel::countColours(const cv::Mat& patch, const Areas& areas) {
    const cv::Rect whole({}, patch.size());
    const cv::Rect target = areas.target & whole;
    const cv::Rect foreground = areas.foreground & target;
    for (Histogram* histogram : {&foreground_, &background_})
        std::ranges::fill(histogram->counts, 0);
    for (int y = 0; y < patch.rows; ++y) {
        const std::uint8_t* row = patch.ptr(y);
        const bool hasTarget = y >= target.y && y < target.br().y;
        count(row, 0, hasTarget ? target.x : patch.cols, background_);
        if (hasTarget) count(row, target.br().x, patch.cols, background_);
        if (y >= foreground.y && y < foreground.br().y)
            count(row, foreground.x, foreground.br().x, foreground_);
    }
}

const cv::Mat& ColourModel::GetResponse(const cv::Mat& patch, cv::Size window) {
    likelihoodMap_.create(patch.size());
    for (int y = 0; y < patch.rows; ++y) {
        const std::uint8_t* row = patch.ptr(y);
        float* likelihoods = likelihoodMap_[y];
        for (int x = 0; x < patch.cols; ++x)
            likelihoods[x] = likelihoods_[binOf(row + 3 * x, bits_)];
    }
    averageOver(window);
    return response_;
}

void ColourModel::averageOver(cv::Size window) {
    columnSums_.assign(likelihoodMap_.cols, 0);
    float* sums = columnSums_.data();
    const auto addRow = [&](int row, float sign) {
        const float* likelihoods = likelihoodMap_[row];
        for (int x = 0; x < likelihoodMap_.cols; ++x)
            sums[x] += sign * likelihoods[x];
    };
    for (int y = 0; y < window.height - 1; ++y)
        addRow(y, 1);

    response_.create(likelihoodMap_.size() - window + cv::Size(1, 1), CV_32F);
    const float share = 1 / static_cast<float>(window.area());
    for (int y = 0; y < response_.rows; ++y) {
        addRow(y + window.height - 1, 1);
        float* out = response_.ptr<float>(y);
        float sum = std::accumulate(sums, sums + window.width, 0.0F);
        out[0] = sum * share;
        for (int x = 1; x < response_.cols; ++x) {
            sum += sums[x + window.width - 1] - sums[x - 1];
            out[x] = sum * share;
        }
        addRow(y, -1);
    }
}

}  // namespace vexa
