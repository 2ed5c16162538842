/*
 * Keeps rows of strengths in step with the camera's effects and with a file. A user's choice goes
 * into picture_ and not into the rows; these and selectId_ change when followEffects is called,
 * which also copies differing strengths to the selected row and saves them. The row number is the
 * index into the description's names and defaults, so rows have to be appended in that order.
 */
#include "desktop/virtual_camera/beauty/beauty_model.h"

#include <QJsonObject>

#include "desktop/common/json_list.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"

namespace Webcam {

BeautyModel::BeautyModel(BoundCamera& camera, WholePicture& picture, Description description)
    : camera_(camera), picture_(picture), description_(std::move(description)) {}

void BeautyModel::appendItem(const QMap<int, QVariant>& roles) {
    auto* const added = new QStandardItem;  // The model owns it.
    for (const auto [role, value] : roles.asKeyValueRange())
        added->setData(value, role);
    added->setData(false, description_.selectedRole);
    // The row is not in the model yet, so rowCount() is the number it will get. If there are fewer
    // defaults than rows, at() throws.
    for (const Strength& strength : strengths())
        added->setData(strength.defaults.at(rowCount()), strength.role);
    appendRow(added);
}

int BeautyModel::selectedValue(int role) const {
    return selectId_ == kNone ? -1 : item(selectId_)->data(role).toInt();
}

void BeautyModel::select(int id) {
    const QStandardItem* const row = item(id);
    PictureEffects wanted = picture_.chosen();
    wanted.*description_.storedName = description_.names.value(id).toStdString();
    // Without a row the name is empty and each strength 0. followEffects finds no row for an empty
    // name and so selects none.
    for (const Strength& strength : strengths())
        wanted.*strength.stored = row ? row->data(strength.role).toInt() : 0;
    picture_.choose(wanted, kByUser);
    // followEffects saves nothing while no row is selected, so a cleared selection is written
    // here.
    if (!row) saveFile();
}

void BeautyModel::setStrength(int role, int value) {
    if (selectId_ == kNone) return;
    // The role has to be one of strengths(), because the result of the search is used unchecked.
    picture_.set(std::ranges::find(strengths(), role, &Strength::role)->stored, value);
}

void BeautyModel::followEffects(bool shown, bool enable) {
    enable_ = enable;
    const PictureEffects& effects = picture_.chosen();
    // A name that no row has gives -1 as well, which is kNone.
    selectId_ = shown && enable ? idOf(effects.*description_.storedName) : kNone;
    for (int id = 0; id < rowCount(); ++id)
        item(id)->setData(id == selectId_, description_.selectedRole);
    if (selectId_ != kNone) takeStrengths(*item(selectId_), effects);
    // Comes last because the property getters read selectId_ and the selected row, which must both
    // be up to date.
    properties_.tell();
}

void BeautyModel::takeStrengths(QStandardItem& row, const PictureEffects& effects) {
    const auto differs = [&](const Strength& strength) {
        return row.data(strength.role) != effects.*strength.stored;
    };
    // Spares the file when nothing is new. If one strength differs, the whole row is taken over
    // and the list saved.
    if (std::ranges::none_of(strengths(), differs)) return;
    for (const Strength& strength : strengths())
        row.setData(effects.*strength.stored, strength.role);
    saveFile();
}

void BeautyModel::followCamera() {
    // Rows that the file lacks would otherwise keep the strengths of the camera before. In an
    // entry that has a row, a missing strength counts as 0, not as its default. The stored
    // "select" is not read.
    takeDefaults();
    for (const QJsonValue entry : readJsonList(file())) {
        const int id = entry["id"].toInt(kNone);
        QStandardItem* const row = item(id);
        if (!row && description_.unknownIdInLog) LOG_W() << description_.unknownIdInLog << id;
        for (const Strength& strength : strengths())
            if (row) row->setData(entry[strength.nameInFile].toInt(), strength.role);
    }
}

void BeautyModel::resetStrengths() {
    // Changes the rows and the file only; the effects in picture_ stay as they are.
    takeDefaults();
    saveFile();
}

void BeautyModel::takeDefaults() {
    for (int id = 0; id < rowCount(); ++id)
        for (const Strength& strength : strengths())
            item(id)->setData(strength.defaults.at(id), strength.role);
}

QString BeautyModel::file() const {
    const QString serial = QString::fromStdString(camera_.values().sn);
    return PathHelper::GetAppLocalDataDir() + "/" +
           QString(description_.file).replace("%1", PathHelper::SafeFileName(serial));
}

void BeautyModel::saveFile() const {
    // Without a record of the camera nothing is written.
    if (!camera_.record()) return;
    QJsonArray list;
    for (int id = 0; id < rowCount(); ++id) {
        QJsonObject entry{{"id", id}, {"select", id == selectId_}};
        for (const Strength& strength : strengths())
            entry[strength.nameInFile] = item(id)->data(strength.role).toInt();
        list.append(entry);
    }
    camera_.saveListSoon(file(), list);
}

}  // namespace Webcam

#include "moc_beauty_model.cpp"
