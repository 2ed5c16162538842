/*
 * Runs a sweep on its own thread and reports to the thread of the PanoramaSweep object. SweepRun
 * reads the gimbal's state, collects a tile at each stop of the SweepPath, turns back, then
 * stitches and stores. Progress and result travel as queued calls, which look at the stop token
 * again when they arrive, since a cancel may have come in between. Steps given to whenEnded() run
 * once the thread has been joined.
 */
#include "desktop/areas/sweep/panorama_sweep.h"

#include <opencv2/imgproc.hpp>

#include "desktop/areas/sweep/stitching.h"
#include "desktop/areas/sweep/sweep_path.h"
#include "desktop/common/log.h"
#include "desktop/preview/video_frames.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using Stage = PanoramaSweep::Stage;

/// At each stop, for the gimbal to arrive and the exposure to settle.
constexpr auto kDwell = 3s;
/// How often the progress is told during each stop.
constexpr int kTicksPerStop = 10;
/// The share of the progress that the turning makes up; the rest is for the stitching.
constexpr double kShareOfTurning = 0.95;
constexpr int kNoZoom = 100;

/// The stitcher joins the pictures of a covered lens like any others.
bool showsNothing(const cv::Mat& tile) {
    // The brightest channel decides: means of 2, 3 and 9 still count as a picture, so a dim room
    // in one strong colour isn't taken for a covered lens.
    constexpr double kDarkestRoom = 8;  // Of 255.
    const cv::Scalar mean = cv::mean(tile);
    return std::max({mean[0], mean[1], mean[2]}) < kDarkestRoom;
}

/// One sweep from its first move to its files. Each step fails when the sweep is cancelled.
class SweepRun {
public:
    using Progress = std::function<void(Stage, double share)>;

    SweepRun(PanoramaSweep::Order order, std::stop_token stop, Progress progress)
        : order_(std::move(order)), stop_(std::move(stop)), progress_(std::move(progress)) {}

    [[nodiscard]] bool RunPanoImageGenerate() try {
        const auto start = GetCurrentPTZInfo(order_.camera);
        if (!start) return false;
        const bool complete = takeTiles(*start);
        // The stop is checked before the way back, because a cancelled sweep must not move the
        // gimbal again. One that failed for another reason still turns back.
        if (stop_.stop_requested() || !turnBack(*start) || !complete) return false;
        return stitchAndSave(path_.directionOf(start->angles).pitch);
    } catch (const std::exception& error) {
        LOG_E() << "exception in pano image generate: " << error.what();
        return false;
    }

private:
    // Works on a copy of the state, so the caller keeps the original zoom and angles for the way
    // back.
    bool takeTiles(GimbalState gimbal) {
        gimbal.zoom = kNoZoom;
        for (int stop = 0; stop < SweepPath::kStops; ++stop) {
            // Each stop is worked out from the angles of the one before.
            gimbal.angles = path_.stop(stop, gimbal.angles);
            if (stop_.stop_requested() || !SetCurrentPTZInfo(order_.camera, gimbal)) return false;
            if (!dwell(stop) || !takeTile()) return false;
        }
        return true;
    }

    bool dwell(int stop) const {
        for (int tick = 0; tick < kTicksPerStop; ++tick) {
            // Halfway through the third stop, at stop 2 and tick 5, 2.5 stops are done. Each tick
            // lasts 300 ms, and the wait is given the stop token so that a cancel needn't sit out
            // the dwell.
            const double stopsDone = stop + static_cast<double>(tick) / kTicksPerStop;
            progress_(Stage::Turning, kShareOfTurning * stopsDone / SweepPath::kStops);
            if (!platform::clock::sleep(platform::clock::Duration(kDwell) / kTicksPerStop, stop_))
                return false;
        }
        return true;
    }

    bool takeTile() {
        cv::Mat tile = convertQVideoFrameToMat(order_.frame());
        // A change of size during the sweep ends it, as the stitcher is opened for the size of the
        // first tile.
        if (tile.empty() || (!tiles_.empty() && tile.size() != tiles_.front().size())) {
            LOG_E() << "failed to get pano source frame";
            return false;
        }
        // Undoes the camera's mirroring, since the panorama is kept unmirrored and PanoramaFiles
        // makes the mirrored pictures itself.
        if (order_.form.mirrored) cv::flip(tile, tile, 1);
        if (order_.form.mirroredVertically) cv::flip(tile, tile, 0);
        tiles_.push_back(std::move(tile));
        return true;
    }

    bool turnBack(const GimbalState& start) const {
        const bool sent = SetCurrentPTZInfo(order_.camera, start);
        if (!sent) LOG_E() << "restore to set current ptz info";
        return sent;
    }

    bool stitchAndSave(float pitch) const {
        if (std::ranges::all_of(tiles_, showsNothing)) {
            LOG_E() << "every pano source frame is black";
            return false;
        }
        const auto tell = [this](double share) {
            // Maps the stitcher's own 0 to 1 onto what the turning left over: a share of 0.5
            // becomes 0.975.
            progress_(Stage::Stitching, std::lerp(kShareOfTurning, 1.0, share));
        };
        tell(0);
        std::optional<Panorama> panorama = stitchRow(tiles_, pitch, stop_, tell);
        if (!panorama || stop_.stop_requested()) return false;
        // Only the picture is resized. The angle maps keep their size, and PanoramaMap scales from
        // them to the strip.
        if (!order_.form.portrait) {
            const cv::Size strip(kPanoramaStrip.width(), kPanoramaStrip.height());
            cv::resize(panorama->picture, panorama->picture, strip, 0, 0, cv::INTER_AREA);
        }
        return order_.files.save(*panorama, stop_);
    }

    const PanoramaSweep::Order order_;
    // Built from order_, which therefore has to be declared before it.
    const SweepPath path_{order_.form};
    const std::stop_token stop_;
    const Progress progress_;
    std::vector<cv::Mat> tiles_;
};

}  // namespace

void PanoramaSweep::start(Order order) {
    cancelAndWait();
    thread_ = std::jthread([this, order = std::move(order)](const std::stop_token& stop) {
        platform::nameThisThread("panorama sweep");
        const auto post = [this](auto step) { QMetaObject::invokeMethod(this, step, Qt::QueuedConnection); };
        const auto tell = [&](Stage stage, double share) {
            post([=, this] {
                if (!stop.stop_requested()) emit progressed(stage, share);
            });
        };
        const bool stored = SweepRun(order, stop, tell).RunPanoImageGenerate();
        post([=, this] {
            // Tokens are equal only if they belong to the same thread object's stop state. join()
            // puts an empty thread in place, so a late step of an earlier sweep doesn't match and
            // can't join a newer one.
            if (stop != thread_.get_stop_token()) return;  // It has been waited for, and another may run.
            join();
            if (!stop.stop_requested()) emit finished(stored);
        });
    });
}

void PanoramaSweep::cancelAndWait() {
    cancel();
    join();
}

void PanoramaSweep::join() {
    if (thread_.joinable()) thread_.join();
    thread_ = {};
    // The list is taken out first, so that a step may itself call whenEnded() or start() without
    // changing what is being looped over.
    for (const auto& step : std::exchange(waiting_, {}))
        step();
}

void PanoramaSweep::whenEnded(std::function<void()> step) {
    // A thread that has finished its work stays joinable until join(), so steps keep waiting until
    // then.
    thread_.joinable() ? waiting_.push_back(std::move(step)) : step();
}

}  // namespace Webcam

#include "moc_panorama_sweep.cpp"
