#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "image/pixel_format.h"
#include "image/status.h"

namespace qorm::elasticflow {

class ElasticBlenderBase;

/// Stitches the tiles that a camera took while it turned into one panorama. A run is Open, the settings
/// (SetORQFov among them, after SetPitchOffset), Init, one Feed for each tile in the order of GetBlendId, and
/// Blend. Another Init starts another run.
///
/// Calls work on the caller's thread and must not overlap, but for Cancel. Before Open they fail with
/// kUninitialized. What OpenCV throws on bad pictures is returned as kOpenCvError.
class ElasticBlender {
public:
    /// The layout of seven tiles in one row, all at the pitch offset.
    static constexpr int kRoomSweep = 1207;

    /// The implementation types.
    static constexpr int kCpu = 1;
    static constexpr int kVulkan = 7;

    /// Makes a new engine for tiles of this size. The panorama gets `map_scale` times 300 pixels a radian. An
    /// unknown type keeps the engine that is open, and is kUnsupported if there is none.
    Status Open(int width, int height, int layout_code, float map_scale, int type);

    Status SetPixelFormat(ePixelFormat format);
    Status SetPitchOffset(float degrees);
    /// `fov` is the field of view of the tiles' longer side in degrees. `mode` is for a wide lens.
    Status SetORQFov(float fov, bool mode);
    /// The projection, a TransformType: 0 is the spherical one.
    void SetWarpMode(int mode);
    /// The function hears values from 0 to 1, on the thread that calls Init, Feed and Blend.
    Status SetProgressCallBack(std::function<void(float)> callback);

    Status Init();

    /// Which tile, counted in the order of capture, is due at this step; -1 if there is no such step.
    [[nodiscard]] int GetBlendId(int step) const;
    /// kNeedsMoreInput is the good answer for every tile but the last.
    Status Feed(const cv::Mat& frame);
    /// A failure leaves `out` as it was. Tiles that leave no clean rectangle give an empty picture.
    Status Blend(cv::Mat& out, bool is_preview);

    /// Makes the running Feed or Blend, and all that follow until the next Init, end with kCanceled after the
    /// current step. Any thread may call it once Open has returned.
    void Cancel();

    /// The yaw and the pitch of each pixel of a room sweep's panorama, in degrees (CV_32FC1). The pixels are
    /// shared with the engine, which never writes to them again.
    void GetPanoAngleMap(cv::Mat& yaw_map, cv::Mat& pitch_map) const;

    /// Where points of a picture, taken in this pose, lie in the panorama; what lies outside is moved to its
    /// edge. An engine that has stitched nothing needs no Init and keeps the first sound maps that it is
    /// given. A `fov` of 0 stands for the engine's own camera. The list is empty after a failure.
    [[nodiscard]] std::vector<cv::Point> ImgPoints2PanoPoints(const std::vector<cv::Point>& points, float yaw,
                                                              float pitch, float roll, float fov,
                                                              const cv::Mat& yaw_map,
                                                              const cv::Mat& pitch_map);

private:
    std::shared_ptr<ElasticBlenderBase> impl_;
};

}  // namespace qorm::elasticflow
