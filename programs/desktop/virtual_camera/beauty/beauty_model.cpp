#include "desktop/virtual_camera/beauty/beauty_model.h"

namespace Webcam {

BeautyModel::BeautyModel(BoundCamera& camera, Description description)
    : camera_(camera),
      names_(std::move(description.names)),
      selectedRole_(description.selectedRole),
      storedName_(description.storedName) {}

void BeautyModel::appendItem(const QMap<int, QVariant>& roles) {
    auto* const added = new QStandardItem;  // The model owns it.
    for (const auto [role, value] : roles.asKeyValueRange())
        added->setData(value, role);
    added->setData(false, selectedRole_);
    appendRow(added);
}

void BeautyModel::setEnable(bool enable) {
    if (std::exchange(enable_, enable) != enable) emit enableChanged();
}

int BeautyModel::selectedValue(int role) const {
    return selectId_ == kNone ? -1 : item(selectId_)->data(role).toInt();
}

int BeautyModel::storedId() const {
    return idOf(camera_.values().*storedName_);
}

void BeautyModel::setSelectIdImp(int id, Marking marking) {
    select(id);
    if (remember()) camera_.save();
    if (selectId_ == kNone) saveFile();
    camera_.finishChange(marking);
}

void BeautyModel::setSelectIdInfoImp(int role, int value, Marking marking) {
    if (selectId_ == kNone) return;
    item(selectId_)->setData(value, role);
    applyStrength(role);
    if (remember()) camera_.saveSoon();
    saveFile();
    camera_.finishChange(marking);
}

void BeautyModel::setShown(bool shown) {
    shown_ = shown;
    const int id = shown && enable_ ? storedId() : kNone;
    if (id != selectId_) shown ? select(id) : mark(id);
}

void BeautyModel::selectStored() {
    mark(kNone);
    setShown(shown_);
}

void BeautyModel::mark(int id) {
    selectId_ = id >= 0 && id < rowCount() ? id : kNone;
    for (int row = 0; row < rowCount(); ++row)
        item(row)->setData(row == selectId_, selectedRole_);
    emit selectIdChanged();
}

void BeautyModel::select(int id) {
    mark(id);
    if (selectId_ == kNone) return sendNone();
    for (const int role : strengthRoles())
        applyStrength(role);
}

bool BeautyModel::remember() {
    VirtualCamParam* const record = camera_.record();
    if (!record) return false;
    const VirtualCamParam before = *record;
    if (shown_) record->*storedName_ = selectedName().toStdString();
    storeStrengths(*record);
    return *record != before;
}

}  // namespace Webcam

#include "moc_beauty_model.cpp"
