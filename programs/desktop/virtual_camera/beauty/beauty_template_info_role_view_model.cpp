#include "desktop/virtual_camera/beauty/beauty_template_info_role_view_model.h"

#include <QJsonObject>
#include <QUrl>

#include "desktop/common/event_tracker.h"
#include "desktop/common/json_list.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using Model = BeautyTemplateInfoRoleViewModel;

/// What the service calls the templates; these are their translation keys too.
const QStringList BeautyStyleNames{"native_mode", "nature_mode", "elegant_mode"};
const QStringList kNamesInEvents{"natural", "delicate", "original"};

/// One of the three strengths of a template.
struct Strength {
    Model::Role role;
    std::array<int, 3> defaults;  ///< For each template.
    const char* nameInFile;
    const char* nameInEvents;
    int VirtualCamParam::*stored;
    ControlParamType command;
    int divisor;  ///< The service gets this part of the value.
    void (Model::*changed)();
};
constexpr std::array<Strength, 3> kStrengths{{
    {Model::RoleWhitening,
     {15, 30, 50},
     "whitening",
     "whitening",
     &VirtualCamParam::beaty_whiten,
     BEAUTY_WHITENING,
     1,
     &Model::selectIdWhiteningChanged},
    {Model::RoleSmooth,
     {20, 40, 80},
     "smooth",
     "smoothing",
     &VirtualCamParam::beaty_smooth,
     BEAUTY_SMOOTH,
     korva::vcam::kSmoothingDivisor,
     &Model::selectIdSmoothChanged},
    {Model::RoleClear,
     {30, 20, 25},
     "clear",
     "clarity",
     &VirtualCamParam::beaty_clear,
     BEAUTY_CLEAR,
     1,
     &Model::selectIdClearChanged},
}};

const Strength& strengthOf(int role) {
    return kStrengths.at(role - Model::RoleWhitening);
}

QString fileOfCamera(const QString& serial) {
    return PathHelper::GetAppLocalDataDir() + "/" + PathHelper::SafeFileName(serial) +
           "_custom_beaty_template.json";
}

}  // namespace

BeautyTemplateInfoRoleViewModel::BeautyTemplateInfoRoleViewModel(BoundCamera& camera)
    : BeautyModel(camera, {.names = BeautyStyleNames,
                           .selectedRole = Selected,
                           .storedName = &VirtualCamParam::beaty_template}) {
    for (const QString& name : BeautyStyleNames) {
        const int id = rowCount();
        appendItem({{Id, id},
                    {LocalSource, QUrl(QString("qrc:/image/images/beautyTemplate/%1.png").arg(id))},
                    {Name, name}});
    }
    takeDefaults();
    connect(this, &Model::selectIdChanged, this, &Model::hasChangesChanged);
}

QHash<int, QByteArray> BeautyTemplateInfoRoleViewModel::roleNames() const {
    return {{Id, "beatyId"},           {RoleWhitening, "beatyWhitening"}, {RoleSmooth, "beatySmooth"},
            {RoleClear, "beatyClear"}, {LocalSource, "beatyLocalSource"}, {Name, "beatyName"},
            {Selected, "beatySelect"}};
}

int BeautyTemplateInfoRoleViewModel::getDefaultValue(int role, int templateId) const {
    const bool known = strengthRoles().contains(role) && templateId >= 0 && templateId < rowCount();
    return known ? strengthOf(role).defaults.at(templateId) : 0;
}

bool BeautyTemplateInfoRoleViewModel::hasChanges() const {
    return selectId() != kNone && std::ranges::any_of(strengthRoles(), [this](int role) {
               return selectedValue(role) != getDefaultValue(role, selectId());
           });
}

void BeautyTemplateInfoRoleViewModel::setSelectId(int id) {
    QVariantMap defaults;
    for (const Strength& strength : kStrengths)
        defaults[strength.nameInFile] = getDefaultValue(strength.role, id);
    EventTracker::instance()->Report(
        "beauty_template_select",
        {{"template_name", kNamesInEvents.value(id, "close")}, {"template_params", defaults}});
    setSelectIdImp(id, kByUser);
}

QVariantMap BeautyTemplateInfoRoleViewModel::usageProperties() const {
    QVariantMap strengths;
    for (const Strength& strength : kStrengths)
        strengths[strength.nameInEvents] = selectedValue(strength.role);
    return {{"beauty_template", kNamesInEvents.value(selectId(), "close")}, {"beauty_params", strengths}};
}

void BeautyTemplateInfoRoleViewModel::setByUser(Role role, int value) {
    EventTracker::instance()->Report("beauty_params_adjust", {{"param_type", strengthOf(role).nameInEvents}});
    setSelectIdInfoImp(role, value, kByUser);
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
    for (const Strength& strength : kStrengths)
        setByUser(strength.role, getDefaultValue(strength.role, selectId()));
    LOG_I() << "Template reset completed";
}

void BeautyTemplateInfoRoleViewModel::followCamera() {
    const VirtualCamParam* const record = camera_.record();
    if (!record) return;
    file_ = fileOfCamera(QString::fromStdString(record->sn));
    takeDefaults();
    LoadJsonFile();
    if (const int id = storedId(); id != kNone) {
        for (const Strength& strength : kStrengths)
            item(id)->setData(record->*strength.stored, strength.role);
    }
    selectStored();
}

void BeautyTemplateInfoRoleViewModel::resetAllTemplates() {
    takeDefaults();
    setSelectIdImp(kNone, kByUser);
}

void BeautyTemplateInfoRoleViewModel::takeDefaults() {
    for (int id = 0; id < rowCount(); ++id)
        for (const Strength& strength : kStrengths)
            item(id)->setData(strength.defaults.at(id), strength.role);
}

void BeautyTemplateInfoRoleViewModel::applyStrength(int role) {
    const Strength& strength = strengthOf(role);
    emit(this->*strength.changed)();
    emit hasChangesChanged();
    camera_.send(USE_BYTEDANCE_TEMEPLATE, strength.command, selectedName().toStdString(),
                 std::to_string(selectedValue(role) / strength.divisor));
}

void BeautyTemplateInfoRoleViewModel::sendNone() {
    camera_.send(USE_BYTEDANCE_TEMEPLATE, None, "", "0");
}

void BeautyTemplateInfoRoleViewModel::storeStrengths(VirtualCamParam& record) const {
    if (selectId() == kNone) return;
    for (const Strength& strength : kStrengths)
        record.*strength.stored = selectedValue(strength.role);
}

void BeautyTemplateInfoRoleViewModel::LoadJsonFile() {
    for (const QJsonValue entry : readJsonList(file_)) {
        const int id = entry["id"].toInt(kNone);
        if (id < 0 || id >= rowCount()) {
            LOG_W() << "invalid beauty template id in json: " << id;
            continue;
        }
        for (const Strength& strength : kStrengths)
            item(id)->setData(entry[strength.nameInFile].toInt(), strength.role);
    }
}

void BeautyTemplateInfoRoleViewModel::saveFile() const {
    if (file_.isEmpty()) return;
    QJsonArray list;
    for (int id = 0; id < rowCount(); ++id) {
        QJsonObject entry{{"id", id}, {"select", id == selectId()}};
        for (const Strength& strength : kStrengths)
            entry[strength.nameInFile] = item(id)->data(strength.role).toInt();
        list.append(entry);
    }
    camera_.saveListSoon(file_, list);
}

}  // namespace Webcam

#include "moc_beauty_template_info_role_view_model.cpp"
