#pragma once

#include <QObject>
#include <QVideoFrame>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "desktop/preview/preview_record_enums.h"
#include "media/camera_stream.h"

namespace Webcam {

/// The stream that is wanted.
struct CaptureParams {
    std::string deviceName;
    std::string devicePath;
    int width = 1920;
    int height = 1080;
    int fps = 30;
    bool isVirtual = false;  ///< The virtual camera, which is known by its name; others are by their path.

    bool operator==(const CaptureParams&) const = default;
};

using media::VideoSourceInfo;

/// The picture of one camera at a time. Opening, closing and decoding run on threads of its own, so that its
/// operations return at once; what came of them is told by signals.
///
/// A camera that can't be opened is asked again each second. Only that another program holds it is told:
/// whoever asked has to set a limit. A stream whose pictures stop coming is closed.
class Previewer : public QObject {
    Q_OBJECT

public:
    /// What the recorder answers. Asked on the decoder's thread.
    struct RecorderChecks {
        /// Frames and samples that were taken from this time on are wanted, in the time that they carry.
        std::function<std::int64_t()> wantedFrom;
        std::function<bool()> backlogged;  ///< Can't keep up: samples are dropped before they are decoded.
    };

    static constexpr std::int64_t kNever = std::numeric_limits<std::int64_t>::max();

    explicit Previewer(RecorderChecks recorder = {}, QObject* parent = nullptr);
    ~Previewer() override;

    /// The newest request counts; those that it overtakes are not carried out.
    void startCapture(const CaptureParams& wanted);
    void stopCapture();

    /// Shows the plain picture in place of the virtual camera's, while the service gives it to this program.
    void showPlain(bool plain) { showsPlain_ = plain; }

    PreviewState state() const { return state_; }
    /// The latest frame of the stream, as everybody may see it; invalid from the next request on. Any thread.
    QVideoFrame latestFrame() const;
    /// The same without effects and overlays. Of the virtual camera it is invalid while showPlain() hasn't
    /// brought it. Any thread.
    QVideoFrame plainFrame() const;

signals:
    // On this object's thread. Frames that come faster than it takes them are left out.
    /// What is to be shown to the user.
    void updateVideoFrame(const QVideoFrame& frame);
    /// Only what came of the newest request.
    void previewerStateChanged(Webcam::PreviewState state);
    /// The camera is still there, but sends no more pictures; its stream ends.
    void captureStalled();

    // For the recorder, to be connected directly. Both are as media::CameraStream tells them, and shared: not
    // to be written to.
    /// On the decoder's thread.
    void videoFrameProduced(const std::shared_ptr<AVFrame>& frame, const Webcam::VideoSourceInfo& info);
    /// On the decoder's thread, before the frame that it holds. Only of MJPEG.
    void videoPacketProduced(const std::shared_ptr<AVPacket>& packet, const Webcam::VideoSourceInfo& info);

private:
    class Stream;
    struct Request {
        std::optional<CaptureParams> wanted;  ///< Nothing: to be closed.
        int number = 0;
    };

    void post(std::optional<CaptureParams> wanted);
    void onLost();
    void work();
    void stream(const CaptureParams& wanted);
    /// Streams until something else is wanted or the camera is gone; false when it can't be opened.
    bool attempt(const CaptureParams& wanted);
    /// Waits for the end of an open stream; true when it ends because its pictures have stopped coming.
    bool stalls(const Stream& stream, std::unique_lock<std::mutex>& lock);
    void setState(PreviewState state);
    struct Picture {
        QVideoFrame streamed;
        QVideoFrame plain;  ///< Invalid while there is none.
    };
    void show(Picture picture);
    void tellFrame();
    /// Calls `signal` on this object's thread, unless something else was asked for by then.
    template <class Signal>
    void tell(Signal signal);

    const RecorderChecks recorder_;
    std::atomic<PreviewState> state_ = PreviewState::PreviewNull;
    std::atomic<bool> showsPlain_ = false;
    int requests_ = 0;              ///< On this object's thread.
    std::atomic<int> working_ = 0;  ///< The number of the request that the worker carries out.

    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::optional<Request> request_;  ///< Waits for the worker.
    bool lost_ = false;
    bool quit_ = false;
    Picture latest_;
    bool announced_ = false;  ///< The latest picture is on its way to this object's thread.
    std::thread worker_;
};

}  // namespace Webcam
