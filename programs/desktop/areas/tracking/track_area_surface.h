#pragma once

#include <QPointer>
#include <QVideoSink>
#include <functional>

#include "desktop/areas/tracking/track_area.h"
#include "desktop/camera_controls/active_camera.h"

namespace Webcam {

/// The editor of the angles within which a camera tracks: the user turns the camera to where an edge is to
/// lie and confirms it. Every change shows and goes to the camera at once; one that it refuses is taken back.
/// QML knows it as "TrackAreaSurface".
class TrackAreaSurface : public QObject {
    Q_OBJECT
    Q_PROPERTY(QVideoSink* videoSurface READ videoSurface WRITE setVideoSurface NOTIFY videoSurfaceChanged)
    /// The page is open. For that time the camera tracks nobody and mirrors nothing.
    Q_PROPERTY(
        bool enterSettingPage READ enterSettingPage WRITE setEnterSettingPage NOTIFY enterSettingPageChanged)
    /// The page is to open, and the camera is being asked to take part.
    Q_PROPERTY(bool opening READ opening NOTIFY enterSettingPageChanged)
    Q_PROPERTY(
        bool enableTrackArea READ enableTrackArea WRITE setEnableTrackArea NOTIFY enableTrackAreaChanged)
    Q_PROPERTY(int cameraRotate READ cameraRotate NOTIFY cameraRotateChanged)
    // Degrees as the user sees them. Whatever is written, the edge goes where the camera looks.
    Q_PROPERTY(float topMargin READ topMargin WRITE setTopMargin NOTIFY marginsChanged)
    Q_PROPERTY(float bottomMargin READ bottomMargin WRITE setBottomMargin NOTIFY marginsChanged)
    Q_PROPERTY(float leftMargin READ leftMargin WRITE setLeftMargin NOTIFY marginsChanged)
    Q_PROPERTY(float rightMargin READ rightMargin WRITE setRightMargin NOTIFY marginsChanged)
    // Where the camera looks, in degrees to the right and upwards however it is mounted.
    Q_PROPERTY(float currentYaw READ currentYaw NOTIFY positionChanged)
    Q_PROPERTY(float currentPitch READ currentPitch NOTIFY positionChanged)
    /// The page shows its guide for the first use.
    Q_PROPERTY(bool isGuiding MEMBER guiding_ NOTIFY isGuidingChanged)
    /// The edge that the user is placing: 0 none, 1 top, 2 bottom, 3 left, 4 right.
    Q_PROPERTY(int editState MEMBER editState_ NOTIFY editStateChanged)
    /// Degrees between opposite edges.
    Q_PROPERTY(int leastSize READ leastSize CONSTANT)

public:
    [[nodiscard]] QVideoSink* videoSurface() const { return sink_; }
    void setVideoSurface(QVideoSink* sink) { sink_ = sink; }
    [[nodiscard]] bool enterSettingPage() const { return open_; }
    /// The editor opens when the camera takes part, and closes at once whatever the camera says.
    void setEnterSettingPage(bool open);
    [[nodiscard]] bool opening() const { return opening_; }
    /// The page is open, or is about to.
    [[nodiscard]] bool takesCamera() const { return open_ || opening_; }
    [[nodiscard]] bool enableTrackArea() const { return area_.record.enabled; }
    void setEnableTrackArea(bool enable);
    [[nodiscard]] int cameraRotate() const { return area_.rotation; }
    [[nodiscard]] static int leastSize() { return TrackArea::kLeastSize / 10; }

    [[nodiscard]] float topMargin() const { return degrees(area_.angleOf(AreaEdge::Top)); }
    [[nodiscard]] float bottomMargin() const { return degrees(area_.angleOf(AreaEdge::Bottom)); }
    [[nodiscard]] float leftMargin() const { return degrees(area_.angleOf(AreaEdge::Left)); }
    [[nodiscard]] float rightMargin() const { return degrees(area_.angleOf(AreaEdge::Right)); }
    void setTopMargin(float) { placeEdge(AreaEdge::Top); }
    void setBottomMargin(float) { placeEdge(AreaEdge::Bottom); }
    void setLeftMargin(float) { placeEdge(AreaEdge::Left); }
    void setRightMargin(float) { placeEdge(AreaEdge::Right); }
    [[nodiscard]] float currentYaw() const { return degrees(area_.angleAt(AreaEdge::Left, position_)); }
    [[nodiscard]] float currentPitch() const { return degrees(area_.angleAt(AreaEdge::Top, position_)); }

    Q_INVOKABLE void resetTrackArea();
    /// Turns the camera straight to an edge, numbered as in editState.
    Q_INVOKABLE void turnToEdge(int edge);

    /// An open page is closed first, on the camera on which it was opened. Null is no camera.
    void onCameraChanged(std::shared_ptr<CameraKorva> camera);
    /// An invalid frame ends the picture.
    void onProcessVideoFrame(const QVideoFrame& frame);
    /// While an edge is being placed, a camera that comes too near the opposite one is sent back.
    void onGetPTZFromCamera(GimbalAngles position);

signals:
    void videoSurfaceChanged();
    void enterSettingPageChanged();
    void enableTrackAreaChanged();
    void cameraRotateChanged();
    void marginsChanged();
    void positionChanged();
    void isGuidingChanged();
    void editStateChanged();

    /// The camera has taken the new place of this edge.
    void edgePlaced(int edge);
    /// The camera has the limits of the factory again.
    void areaReset();
    // An edge was not placed, since it would lie too near the opposite one.
    void horizontalMarginToSmall();
    void verticalMarginToSmall();
    /// The camera was sent back from there.
    void reachTheThreshold();
    /// The camera doesn't take part.
    void notOpened();
    /// The camera didn't do what the user asked for.
    void refused();
    /// The page has switched mirroring off.
    void closeMirrorToast();
    /// The camera has stopped tracking at the edge of the area.
    void statusExceptionChanged(int status);

private:
    [[nodiscard]] static float degrees(int tenths) { return static_cast<float>(tenths) / 10; }

    using Record = uvc::UVCTrackAreaInfo;

    void openPage();
    void closePage();
    void endEditing();
    void placeEdge(AreaEdge edge);
    void turnTo(GimbalAngles position) const;
    // `then` and `taken` don't run when the camera refuses, or is no longer the active one.
    void readPosition(const std::function<void()>& then);
    void readRecord(const std::function<void()>& then);
    void takeRecord(const Record& record);
    void UpdateTrackAreaData(const std::function<void(Record&)>& change, const std::function<void()>& taken);
    void onCameraRotatedChanged();
    void onTrackAreaStatusExceptionChanged();
    void clearVideoSink();
    void report(const char* action) const;

    ActiveCamera camera_;  ///< None unless the active camera has a tracking area.
    QPointer<QVideoSink> sink_;
    TrackArea area_;
    GimbalAngles position_;
    bool open_ = false;
    bool opening_ = false;
    bool guiding_ = false;
    int editState_ = 0;
};

}  // namespace Webcam
