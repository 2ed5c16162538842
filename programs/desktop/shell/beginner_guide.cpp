#include "desktop/shell/beginner_guide.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

QPointF shiftOf(int step, bool isOstrel) {
    if (step == 1) return {-5, -10};
    if (step == 2) return {0, -36};
    if (step == 5 && !isOstrel) return {0, -120};
    return {};
}

}  // namespace

BeginnerGuide::BeginnerGuide() {
    connect(this, &BeginnerGuide::guideIndexChanged, this, &BeginnerGuide::focusItemChanged);
    connect(this, &BeginnerGuide::settingsIndexChanged, this, &BeginnerGuide::settingFocusItemChanged);
}

bool BeginnerGuide::isDueFor(CameraKorva* camera) const {
    if (!camera) return false;
    const AppSettings& settings = *AppSettings::instance();
    if (camera->can(Capability::OwnGuide)) return settings.enableBeginnerGuideOstrel();
    return camera->supportPTZDrag() ? settings.enableBeginnerGuidePTZVZT2()
                                    : settings.enableBeginnerGuideHostVZT2();
}

void BeginnerGuide::markSeenFor(CameraKorva* camera) const {
    if (!isDueFor(camera)) return;
    AppSettings& settings = *AppSettings::instance();
    if (camera->can(Capability::OwnGuide)) {
        settings.setOstrelBeginnerGuideEnabled(false);
    } else if (camera->supportPTZDrag()) {
        settings.setPTZVZT2BeginnerGuideEnabled(false);
    } else {
        settings.setHostVZT2BeginnerGuideEnabled(false);
    }
}

QRect BeginnerGuide::settingFocusItem() const {
    LOG_I() << "cur_settings_idx_: " << settingsIndex_;
    return settingsFocus_.value(settingsIndex_);
}

QRect BeginnerGuide::placeOf(const QQuickItem& item, QPointF shift, QSize size) const {
    const QPointF corner = item.mapToItem(root_, {0, 0}) + shift;
    return {QPoint(int(corner.x()), int(corner.y())), size};
}

void BeginnerGuide::addFocusItem(int step, QObject* object, int width, int height, bool isOstrel) {
    if (!object || focus_.contains(step)) return;
    LOG_I() << "add FocusItem: " << object->objectName();
    const auto* const item = qobject_cast<QQuickItem*>(object);
    if (!item) return;
    if (!root_) {
        LOG_W() << "addFocusItem: root_item_ is null, cannot calculate position, idx: " << step;
        return;
    }
    focus_[step] = placeOf(*item, shiftOf(step, isOstrel), {width, height});
    if (step == guideIndex_) emit focusItemChanged();
}

void BeginnerGuide::addSettingFocus(QObject* object, int width, int height) {
    if (!object) return;
    LOG_I() << "add SettingFocus: " << object->objectName();
    const auto* const item = qobject_cast<QQuickItem*>(object);
    if (!item) return;
    if (!root_) {
        LOG_W() << "addSettingFocus: root_item_ is null, cannot calculate position";
        return;
    }
    settingsFocus_.append(placeOf(*item, {-4, -4}, {width, height}));
}

void BeginnerGuide::setPreviewerSize(int width, int height) {
    const QSize size(width, height);
    if (size.isEmpty()) {
        LOG_W() << "assert failed!";
    } else if (std::exchange(previewerSize_, size) != size) {
        emit focusItemChanged();
    }
}

void BeginnerGuide::clearMap() {
    focus_.clear();
    settingsFocus_.clear();
    emit focusItemChanged();
}

}  // namespace Webcam

#include "moc_beginner_guide.cpp"
