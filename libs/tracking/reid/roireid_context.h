#pragma once

#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/engines/engine_context.h"
#include "tracking/reid/roireid_config.h"

namespace vexa {

/// Tells people or animals apart by their looks. Images are BGR or BGRA in bytes: an empty one gives 2, any
/// other 3. A region that isn't wholly inside its image gives 150. One thread at a time.
class RoiReID {
public:
    using Rois = std::vector<cv::Rect>;

    virtual ~RoiReID() = default;

    /// 0 when it is ready. It never changes.
    [[nodiscard]] virtual int GetStatus() const = 0;
    /// `distances` gets a row for each first region, with its cosine distances to the second regions.
    [[nodiscard]] virtual int Compare(const cv::Mat& firstImage, const Rois& firstRois,
                                      const cv::Mat& secondImage, const Rois& secondRois,
                                      cv::Mat& distances) = 0;
    /// `features` gets a row of 512 floats for each region, not scaled to unit length. After a failure the
    /// rows that weren't reached are zero.
    [[nodiscard]] virtual int Extract(const cv::Mat& image, const Rois& rois, cv::Mat& features) = 0;
};

class RoiReIDContext final : public EngineContext<RoiReID> {
public:
    RoiReIDContext(const std::string& modelPath, const RoiReIDConfig& config, EngineType engineType);

    int Compare(const cv::Mat& firstImage, const Rois& firstRois, const cv::Mat& secondImage,
                const Rois& secondRois, cv::Mat& distances) override {
        return forward(&RoiReID::Compare, firstImage, firstRois, secondImage, secondRois, distances);
    }
    int Extract(const cv::Mat& image, const Rois& rois, cv::Mat& features) override {
        return forward(&RoiReID::Extract, image, rois, features);
    }
};

}  // namespace vexa
