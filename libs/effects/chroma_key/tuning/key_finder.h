#pragma once

#include <memory>
#include <optional>

#include <opencv2/core/mat.hpp>

namespace vexa {
class Segmentor;
}

namespace zurn::bokeh_blur {

class AutoColorPicker;
class AutoTune;
class ChromaKeyFilterWrapper;

/// A key colour of red, green and blue, and the user's four values for it, from 0 to 100.
struct FoundKey {
    cv::Scalar color;
    int similarity = 0;
    int smoothness = 0;
    int spill = 0;
    int edgeEnhancement = 0;
};

/// All steps from a camera's picture to the settings of its green screen. It makes the network, the picker, a
/// keyer and the tuner when it first needs them, and keeps them. One thread at a time.
class KeyFinder {
public:
    struct Request {
        cv::Mat picture;  ///< BGR.
        bool hasPerson = false;
        /// The user's own choice, which stays; without one the colour is found too.
        std::optional<cv::Scalar> color;
    };

    KeyFinder();
    ~KeyFinder();

    /// Takes a second or so. Nothing before a wall that is neither green nor blue, and after a failure;
    /// both are logged.
    [[nodiscard]] std::optional<FoundKey> find(const Request& request);
    void release();

private:
    bool ensurePicker(bool portrait);
    bool ensureFilter();
    bool ensureTuner();
    std::optional<cv::Scalar> pickColor(const cv::Mat& frame, bool hasPerson);
    std::optional<FoundKey> tune(const cv::Mat& frame, const cv::Scalar& color, const Request& request);

    std::shared_ptr<vexa::Segmentor> segmentor_;
    bool segmentorPortrait_ = false;
    std::unique_ptr<AutoColorPicker> picker_;
    std::shared_ptr<ChromaKeyFilterWrapper> filter_;
    std::unique_ptr<AutoTune> tuner_;
};

}  // namespace zurn::bokeh_blur
