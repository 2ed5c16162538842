#pragma once

#include <QColor>
#include <QObject>
#include <QThreadPool>
#include <QVideoFrame>
#include <memory>
#include <optional>

namespace zurn::bokeh_blur {
class KeyFinder;
struct FoundKey;
}  // namespace zurn::bokeh_blur

namespace Webcam {

class CameraKorva;
class CameraPreviewer;
class PlainPicture;
class VirtualCameraZeruzezera;

/// Takes colours from the preview: the green screen's, by itself or where the user points, with the
/// parameters that suit it; or one for an overlay. One pick runs at a time, and others are ignored meanwhile.
/// The preview is plain only until the picture is taken. A pick that finds nothing changes nothing. QML knows
/// this object as "ColorPicker".
class ColorPicker : public QObject {
    Q_OBJECT

public:
    ColorPicker(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer, PlainPicture& plainPicture);
    /// Waits for a running pick.
    ~ColorPicker() override;

    void setCamera(const std::shared_ptr<CameraKorva>& camera) { camera_ = camera; }
    /// Frees the network and the keyer, after the pick if one runs. The next pick makes them anew.
    void destroyAll();
    [[nodiscard]] bool picking() const { return pick_.has_value(); }

    Q_INVOKABLE void autoPickColor();
    /// Answers with mouseColorPicked for a place in a view of the picture of this size; not for one outside.
    Q_INVOKABLE void munalPickColor(int relativeX, int relativeY, int videoWidth, int videoHeight);
    /// Without `need_pause` the preview shows the camera's own colours already.
    Q_INVOKABLE void choosePickColor(const QColor& color, bool need_pause = true);

signals:
    void mouseColorPicked(const QColor& color);
    void overlayColorPicked(const QColor& color);
    /// An automatic pick has seen no screen.
    void keyColorNotFound();

private:
    using FoundKey = zurn::bokeh_blur::FoundKey;
    struct Pick {
        /// Held here and not by the worker, because a camera's object must end on the GUI thread.
        std::shared_ptr<CameraKorva> camera;
        std::optional<QColor> chosen;  ///< Nothing in an automatic pick.
    };

    void pick(std::optional<QColor> chosen, bool needsPause);
    void search(const QVideoFrame& picture);
    void finish(const std::optional<FoundKey>& found);
    void followPipette();
    /// The pick's camera is still the active one, and has its green screen on.
    [[nodiscard]] bool applicable() const;
    void apply(const FoundKey& found);

    VirtualCameraZeruzezera& effects_;
    CameraPreviewer& previewer_;
    PlainPicture& plainPicture_;
    std::weak_ptr<CameraKorva> camera_;
    std::optional<Pick> pick_;
    bool destroyDeferred_ = false;
    std::shared_ptr<void> plainForPick_;
    std::shared_ptr<void> plainForPipette_;
    std::unique_ptr<zurn::bokeh_blur::KeyFinder> finder_;  ///< The worker's while a pick runs.
    QThreadPool worker_;
};

}  // namespace Webcam
