#pragma once

#include <opencv2/imgproc.hpp>

/// A gray picture with detail at every scale, of which views can be taken between its pixels.
class Texture {
public:
    explicit Texture(cv::Size size, int seed = 1) : size_(size) {
        const cv::Size whole(size.width + 2 * kMargin, size.height + 2 * kMargin);
        cv::RNG random(seed);
        values_ = cv::Mat1f(whole, 128.f);
        for (const int grain : {3, 8, 24, 64}) {
            cv::Mat1f noise(whole / grain + cv::Size(2, 2));
            random.fill(noise, cv::RNG::NORMAL, 0, 18);
            cv::resize(noise, noise, whole, 0, 0, cv::INTER_CUBIC);
            values_ += noise;
        }
    }

    /// The picture with its content moved by up to kMargin pixels.
    [[nodiscard]] cv::Mat movedBy(cv::Point2f shift) const {
        cv::Mat view;
        const cv::Point2f centre(kMargin + (size_.width - 1) / 2.f, kMargin + (size_.height - 1) / 2.f);
        cv::getRectSubPix(values_, size_, centre - shift, view);
        view.convertTo(view, CV_8U);
        return view;
    }
    [[nodiscard]] cv::Mat still() const { return movedBy({}); }

private:
    static constexpr int kMargin = 32;

    cv::Size size_;
    cv::Mat1f values_;
};
