#pragma once

#include "desktop/preview/preview_memory.h"

namespace Webcam {

/// The virtual camera as the program sees it. There is none yet: the preview always shows the camera's own
/// picture, and nothing is remembered.
class VirtualCameraZeruzezera : public PreviewMemory {
public:
    bool previewSwitch() const override { return false; }
    void setPreviewSwitch(bool) override {}
    QString currentFormatName() const override { return "1920x1080P30"; }
    void setCurrentFormatName(const QString&) override {}
    bool useVirtual() const override { return false; }
    void setUseVirtual(bool) override {}
    bool hasVirtualCamera() const override { return false; }
};

}  // namespace Webcam
