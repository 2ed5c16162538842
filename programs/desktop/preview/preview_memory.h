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

    virtual bool hasVirtualCamera() const = 0;
};

}  // namespace Webcam
