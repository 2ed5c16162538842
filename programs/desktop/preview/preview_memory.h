#pragma once

#include <QString>

namespace Webcam {

/// What the virtual camera's settings keep of the active camera's preview, and whether there is a virtual
/// camera.
class PreviewMemory {
public:
    virtual ~PreviewMemory() = default;

    /// Whether the user has closed the preview.
    virtual bool previewSwitch() const = 0;
    virtual void setPreviewSwitch(bool closed) = 0;
    virtual QString currentFormatName() const = 0;
    virtual void setCurrentFormatName(const QString& format) = 0;
    /// Whether the preview shows the virtual camera's picture in place of the camera's own.
    virtual bool useVirtual() const = 0;
    virtual void setUseVirtual(bool use) = 0;

    /// As it was when the camera became the active one.
    virtual bool hasVirtualCamera() const = 0;
    /// As it is now, before its stream is opened.
    virtual bool checkVirtualCameraInstalled() { return hasVirtualCamera(); }
};

}  // namespace Webcam
