#pragma once

#include <QString>
#include <map>
#include <mutex>
#include <optional>

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraMonitor;

/// Ready-made looks that the camera computes itself: its colour filters, and the templates stored in it,
/// which are whole sets of picture settings under an id and a name.
class CameraLooks : public CameraPart {
    Q_OBJECT

public:
    CameraLooks(const CameraLink& link, CameraMonitor& monitor) : CameraPart(link), monitor_(monitor) {}

    void Init();

    /// 0: none.
    int filterTypeInUse() const { return wanted_.value_or(filter_); }
    /// It counts at once, and goes back when the camera refuses it.
    void setFilterMode(int type);
    /// The camera has this filter already.
    void assumeFilter(int type) { update(filter_, type, &CameraLooks::filterModeChanged); }

    // Any thread may ask for the templates and change them.
    std::map<int, QString> imageTemplateInfos() const;
    int currentTemplateInUse() const;
    /// Nobody has stored a template with this id in the camera, as far as it told.
    bool lacksTemplate(int id) const;
    /// Keeps the camera's present picture settings as a template. False when the camera doesn't confirm it.
    bool storeTemplate(int id, const QString& name);
    /// The camera takes a second to change its picture.
    bool useImageTemplate(int id);
    bool removeImageTemplate(int id);
    void ClearTemplate();

signals:
    void filterModeChanged();
    /// The camera is about to be asked for this filter.
    void filterAsked(int type);
    /// The user chose this filter, and the camera took it.
    void filterChosen(int type);
    void filterRefused();
    void templatesChanged();

private:
    void noteAnswer(int filter, bool taken);
    bool readStatus();

    CameraMonitor& monitor_;
    int filter_ = 0;             ///< The camera has it.
    std::optional<int> wanted_;  ///< The camera hasn't answered yet.
    mutable std::mutex lock_;    ///< Guards what follows. Never held while the camera is asked.
    uvc::UVCTemplateInfo status_;
    std::map<int, QString> templates_;
};

}  // namespace Webcam
