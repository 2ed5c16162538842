#pragma once

#include <QString>
#include <map>
#include <mutex>

#include "uvc/camera_records.h"

namespace Webcam {

class CameraKorva;

/// Ready-made looks that the camera computes itself: its colour filters, and the templates stored in it,
/// which are whole sets of picture settings under an id and a name.
class CameraLooks {
public:
    explicit CameraLooks(CameraKorva& camera) : camera_(camera) {}

    void Init();

    /// 0: none.
    int filterTypeInUse() const { return filter_; }
    /// `apply`: as a step of bringing a preset back, or of a reset.
    bool setFilterMode(int type, bool apply);

    // Any thread may ask for the templates.
    std::map<int, QString> imageTemplateInfos() const;
    int currentTemplateInUse() const;
    /// Somebody stored a template in the camera.
    void setImageTemplateName(int id, const QString& name);
    bool useImageTemplate(int id);
    bool removeImageTemplate(int id);
    void ClearTemplate();

private:
    bool readStatus();

    CameraKorva& camera_;
    int filter_ = 0;
    mutable std::mutex lock_;  ///< Guards what follows. Never held while the camera is asked.
    uvc::UVCTemplateInfo status_;
    std::map<int, QString> templates_;
};

}  // namespace Webcam
