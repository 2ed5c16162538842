#include "desktop/virtual_camera/beauty/beauty_info_role_view_model.h"

#include <QJsonObject>
#include <QUrl>

#include "desktop/common/json_list.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

/// What the effect library calls the filters.
const QStringList MakeupStyleNames{"style_makeup/qise",         "style_makeup/naicha",
                                   "style_makeup/ailingzhuang", "style_makeup/touxianggan",
                                   "style_makeup/oumei",        "style_makeup/zhiyafangzhuang"};

constexpr std::array kTextKeys{"color",          "milk_tea",          "love_ling_makeup",
                               "avatar_feeling", "european_american", "intelligent_makeup _imitation"};
constexpr int kDefaultStrength = 50;

}  // namespace

BeautyInfoRoleViewModel::BeautyInfoRoleViewModel(BoundCamera& camera)
    : BeautyModel(
          camera,
          {.names = MakeupStyleNames, .selectedRole = Selected, .storedName = &VirtualCamParam::beaty_name}),
      file_(PathHelper::GetAppLocalDataDir() + "/custom_beaty.json") {
    for (const char* const textKey : kTextKeys) {
        const int id = rowCount();
        appendItem({{Id, id},
                    {Strength, kDefaultStrength},
                    {LocalSource, QUrl::fromLocalFile(resourcesFolder() + QString("/beaty/%1.jpg").arg(id))},
                    {Name, textKey}});
    }
    loadFile();
}

QHash<int, QByteArray> BeautyInfoRoleViewModel::roleNames() const {
    return {{Id, "beatyId"},
            {Strength, "beatyStrength"},
            {LocalSource, "beatyLocalSource"},
            {Name, "beatyName"},
            {Selected, "beatySelect"}};
}

void BeautyInfoRoleViewModel::setSelectId(int id) {
    setSelectIdImp(id, kByUser);
    camera_.report("choose_beauty_template",
                   {{"template_name", selectId() == kNone ? "None" : selectedName()}});
}

void BeautyInfoRoleViewModel::setSelectIdStrength(int strength) {
    if (selectId() == kNone) return;
    setSelectIdInfoImp(Strength, strength, kByUser);
    LOG_I() << "set beauty filter index: " << selectId() << " strength" << strength;
    camera_.report("adjust_beauty_template",
                   {{"template_name", selectedName()}, {"beauty_number", strength}});
}

void BeautyInfoRoleViewModel::followCamera() {
    if (!camera_.record()) return;
    if (const int own = storedId(); own != kNone)
        item(own)->setData(camera_.values().beaty_strength, Strength);
    selectStored();
}

void BeautyInfoRoleViewModel::resetAllFilters() {
    for (int id = 0; id < rowCount(); ++id)
        item(id)->setData(kDefaultStrength, Strength);
    setSelectIdImp(kNone, kByUser);
}

void BeautyInfoRoleViewModel::applyStrength(int /*role*/) {
    emit selectIdStrengthChanged();
    const std::string filter = selectedName().toStdString();
    camera_.send(USE_BYTEDANCE_EFFECT, None, filter,
                 std::to_string(korva::vcam::appliedFilterStrength(filter, selectIdStrength())));
}

void BeautyInfoRoleViewModel::sendNone() {
    camera_.send(USE_BYTEDANCE_EFFECT, None, "", "0");
}

void BeautyInfoRoleViewModel::storeStrengths(VirtualCamParam& record) const {
    if (shown()) record.beaty_strength = std::max(selectIdStrength(), 0);
}

void BeautyInfoRoleViewModel::loadFile() {
    int selected = kNone;
    for (const QJsonValue entry : readJsonList(file_)) {
        const int id = entry["id"].toInt(kNone);
        if (id < 0 || id >= rowCount()) continue;
        item(id)->setData(entry["strength"].toInt(), Strength);
        if (entry["select"].toBool()) selected = id;
    }
    if (selected != kNone) setSelectIdImp(selected, kByPreset);
}

void BeautyInfoRoleViewModel::saveFile() const {
    QJsonArray list;
    for (int id = 0; id < rowCount(); ++id)
        list.append(QJsonObject{
            {"id", id}, {"strength", item(id)->data(Strength).toInt()}, {"select", id == selectId()}});
    camera_.saveListSoon(file_, list);
}

}  // namespace Webcam

#include "moc_beauty_info_role_view_model.cpp"
