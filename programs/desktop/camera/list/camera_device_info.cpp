#include "desktop/camera/list/camera_device_info.h"

#include "desktop/camera/camera_korva.h"

namespace Webcam {
namespace {

enum Role {
    Index = Qt::UserRole,
    Name,
    Serial,
    NewVersion,
    Version,
    Upgrade,
    Update,
    Select,
    Color,
    UpdateNotes,
    Type
};

}  // namespace

CameraDeviceInfo::CameraDeviceInfo() {
    setItemRoleNames({{Index, "cameraIndex"},
                      {Name, "cameraName"},
                      {Serial, "cameraSerial"},
                      {NewVersion, "cameraNewVersion"},
                      {Version, "cameraVersion"},
                      {Upgrade, "cameraUpgrade"},
                      {Update, "cameraUpdate"},
                      {Select, "cameraSelect"},
                      {Color, "cameraColor"},
                      {UpdateNotes, "cameraUpdateNotes"},
                      {Type, "cameratype"}});
}

void CameraDeviceInfo::setCameras(const CameraList::Cameras& cameras) {
    removeRows(0, rowCount());
    for (const auto& camera : cameras) {
        auto* const row = new QStandardItem;  // The model owns it.
        row->setData(rowCount(), Index);
        row->setData(camera->displayName(), Name);
        row->setData(camera->serialNum(), Serial);
        row->setData(QString(), NewVersion);
        row->setData(camera->version(), Version);
        row->setData(false, Upgrade);
        row->setData(false, Update);
        row->setData(false, Select);
        row->setData(camera->whiteVer(), Color);
        row->setData(QStringList(), UpdateNotes);
        row->setData(camera->GetCameraType(), Type);
        appendRow(row);
    }
}

void CameraDeviceInfo::setName(int cameraIndex, const QString& name) {
    if (QStandardItem* const row = item(cameraIndex)) row->setData(name, Name);
}

void CameraDeviceInfo::updateVersionInfo(const QString& serial, const QString& version,
                                         const QStringList& notes, bool update, bool upgrade) {
    for (int i = 0; i < rowCount(); ++i) {
        QStandardItem& row = *item(i);
        if (row.data(Serial).toString() != serial) continue;
        row.setData(update, Update);
        row.setData(upgrade, Upgrade);
        row.setData(version, NewVersion);
        row.setData(notes, UpdateNotes);
    }
}

}  // namespace Webcam

#include "moc_camera_device_info.cpp"
