/*
 * Fills the shared beauty list with templates of three strengths each and reports how they are
 * used. Setters send a usage event first and then hand the change to the base class, which puts it
 * into the camera's effects. The properties read the selected row, so they show a new value once
 * the base class has followed those effects. Defaults come from the description given in the
 * constructor, and both the comparison and the reset use them.
 */
#include "desktop/virtual_camera/beauty/beauty_template_info_role_view_model.h"

#include <QUrl>

#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

using Model = BeautyTemplateInfoRoleViewModel;

/// What the service calls the templates; these are their translation keys too.
const QStringList BeautyStyleNames{"native_mode", "nature_mode", "elegant_mode"};
// Matched with BeautyStyleNames by row number, so template 1, "nature_mode", is reported as
// "delicate".
const QStringList kNamesInEvents{"natural", "delicate", "original"};

}  // namespace

// Defaults are listed by row: template 1 starts with whitening 30, smooth 40 and clear 20. Of the
// two texts in each strength, the first is the key in the file and the second the name in events.
BeautyTemplateInfoRoleViewModel::BeautyTemplateInfoRoleViewModel(BoundCamera& camera, WholePicture& picture)
    : BeautyModel(
          camera, picture,
          {.names = BeautyStyleNames,
           .selectedRole = Selected,
           .storedName = &PictureEffects::beaty_template,
           .strengths =
               {{RoleWhitening, "whitening", "whitening", &PictureEffects::beaty_whiten, {15, 30, 50}},
                {RoleSmooth, "smooth", "smoothing", &PictureEffects::beaty_smooth, {20, 40, 80}},
                {RoleClear, "clear", "clarity", &PictureEffects::beaty_clear, {30, 20, 25}}},
           .file = "%1_custom_beaty_template.json",
           .unknownIdInLog = "invalid beauty template id in json: "}) {
    for (const QString& name : BeautyStyleNames) {
        // The number of rows so far is the new row's id, which also picks its image.
        const int id = rowCount();
        appendItem({{Id, id},
                    {LocalSource, QUrl(QString("qrc:/image/images/beautyTemplate/%1.png").arg(id))},
                    {Name, name}});
    }
}

QHash<int, QByteArray> BeautyTemplateInfoRoleViewModel::roleNames() const {
    return {{Id, "beatyId"},           {RoleWhitening, "beatyWhitening"}, {RoleSmooth, "beatySmooth"},
            {RoleClear, "beatyClear"}, {LocalSource, "beatyLocalSource"}, {Name, "beatyName"},
            {Selected, "beatySelect"}};
}

int BeautyTemplateInfoRoleViewModel::getDefaultValue(int role, int templateId) const {
    const auto strength = std::ranges::find(strengths(), role, &Strength::role);
    // Both arguments can come from QML, so they are checked before at() could throw: RoleSmooth
    // with template 2 gives 80, with template 3 it gives 0.
    const bool known = strength != strengths().end() && templateId >= 0 && templateId < rowCount();
    return known ? strength->defaults.at(templateId) : 0;
}

bool BeautyTemplateInfoRoleViewModel::hasChanges() const {
    // The test for kNone has to come first, since at() would throw for -1. Template 0 with smooth
    // at 25 counts as changed, because its default is 20.
    return selectId() != kNone && std::ranges::any_of(strengths(), [this](const Strength& strength) {
               return selectedValue(strength.role) != strength.defaults.at(selectId());
           });
}

void BeautyTemplateInfoRoleViewModel::setSelectId(int id) {
    QVariantMap defaults;
    // The event carries the template's defaults, while select() applies the strengths kept in its
    // row. For -1 it says "close" with three zeros.
    for (const Strength& strength : strengths())
        defaults[strength.nameInFile] = getDefaultValue(strength.role, id);
    EventTracker::instance()->Report(
        "beauty_template_select",
        {{"template_name", kNamesInEvents.value(id, "close")}, {"template_params", defaults}});
    select(id);
}

QVariantMap BeautyTemplateInfoRoleViewModel::usageProperties() const {
    QVariantMap values;
    // With no template selected each value is -1.
    for (const Strength& strength : strengths())
        values[strength.nameInEvents] = selectedValue(strength.role);
    return {{"beauty_template", kNamesInEvents.value(selectId(), "close")}, {"beauty_params", values}};
}

void BeautyTemplateInfoRoleViewModel::setByUser(int role, int value) {
    const auto strength = std::ranges::find(strengths(), role, &Strength::role);
    // Tells which strength was moved but not its new value. It is sent even when no template is
    // selected, in which case setStrength() does nothing.
    EventTracker::instance()->Report("beauty_params_adjust", {{"param_type", strength->nameInEvents}});
    setStrength(role, value);
}

void BeautyTemplateInfoRoleViewModel::resetCurrentTemplate() {
    LOG_I() << "resetCurrentTemplate called, currentIndex: " << selectId();
    if (selectId() == kNone) {
        LOG_W() << "Invalid template index: " << selectId();
        return;
    }
    LOG_I() << "Resetting template " << selectId()
            << " to defaults: whitening=" << getDefaultValue(RoleWhitening, selectId())
            << ", smooth=" << getDefaultValue(RoleSmooth, selectId())
            << ", clear=" << getDefaultValue(RoleClear, selectId());
    // Goes the same way as a change by the user, so each strength sends its own event. Only the
    // selected template is reset, unlike in resetStrengths().
    for (const Strength& strength : strengths())
        setByUser(strength.role, strength.defaults.at(selectId()));
    LOG_I() << "Template reset completed";
}

}  // namespace Webcam

#include "moc_beauty_template_info_role_view_model.cpp"
