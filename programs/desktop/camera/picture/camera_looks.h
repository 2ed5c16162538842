#pragma once

#include <QString>
#include <map>
#include <mutex>

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraPicture;

/// Ready-made looks that the camera computes itself: its colour filters, and the templates stored in it,
/// which are whole sets of picture settings under an id and a name.
class CameraLooks : public CameraPart {
    Q_OBJECT

public:
    /// All that this part knows of the camera.
    struct Values {
        int filter = 0;
        uvc::UVCTemplateInfo status;
        std::map<int, QString> templates;
    };

    CameraLooks(const CameraLink& link, CameraPicture& picture) : CameraPart(link), picture_(picture) {}

    [[nodiscard]] Values values() const;
    /// Takes these values as the camera's without sending them.
    void adopt(const Values& values);
    void Init();

    /// 0: none.
    int filterTypeInUse() const { return filter_; }
    /// False when the camera refused.
    bool setFilterMode(int type, Asker asker = Asker::User);

    // Any thread may ask for the templates.
    std::map<int, QString> imageTemplateInfos() const;
    int currentTemplateInUse() const;
    /// Somebody stored a template in the camera.
    void setImageTemplateName(int id, const QString& name);
    bool useImageTemplate(int id);
    bool removeImageTemplate(int id);
    void ClearTemplate();

signals:
    void filterModeChanged();
    /// The camera is about to be asked for this filter.
    void filterAsked(int type);
    /// The user chose this filter, and the camera took it.
    void filterChosen(int type);

private:
    bool readStatus();

    CameraPicture& picture_;
    int filter_ = 0;
    mutable std::mutex lock_;  ///< Guards what follows. Never held while the camera is asked.
    uvc::UVCTemplateInfo status_;
    std::map<int, QString> templates_;
};

}  // namespace Webcam
