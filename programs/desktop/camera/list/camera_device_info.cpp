/*
 * Keeps one row for each connected camera, found by its place in the list. setCameras fits the
 * number of rows and writes what a camera tells about itself; updateVersionInfo writes the
 * firmware offer, which it assigns by serial number.
 */
#include "desktop/camera/list/camera_device_info.h"

#include "desktop/camera/camera_korva.h"

namespace Webcam {
namespace {

// Starts at Qt::UserRole, below which Qt keeps the roles for its own use.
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

// Leaves the four roles of the firmware offer alone; those belong to offer(). The selection is
// cleared each time.
void describe(QStandardItem& row, int place, const CameraKorva& camera) {
    row.setData(place, Index);
    row.setData(camera.displayName(), Name);
    row.setData(camera.serialNum(), Serial);
    row.setData(camera.version(), Version);
    row.setData(false, Select);
    row.setData(camera.whiteVer(), Color);
    row.setData(camera.GetCameraType(), Type);
}

void offer(QStandardItem& row, const QString& version, const QStringList& notes, bool update, bool upgrade) {
    row.setData(update, Update);
    row.setData(upgrade, Upgrade);
    row.setData(version, NewVersion);
    row.setData(notes, UpdateNotes);
}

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
    const int count = static_cast<int>(cameras.size());
    // With 5 rows and 2 cameras, rows 2 to 4 go.
    if (rowCount() > count) removeRows(count, rowCount() - count);
    for (int place = 0; place < count; ++place) {
        // Rows go by place, so a row may get another camera here while it still has the offer of
        // the one before.
        if (QStandardItem* const row = item(place)) {
            describe(*row, place, *cameras[place]);
        } else {
            auto* const added = new QStandardItem;  // The model owns it.
            describe(*added, place, *cameras[place]);
            // Gives the offer's roles a value from the start, so that views don't read an invalid
            // one.
            offer(*added, {}, {}, false, false);
            appendRow(added);
        }
    }
}

// An index without a row changes nothing.
void CameraDeviceInfo::setName(int cameraIndex, const QString& name) {
    if (QStandardItem* const row = item(cameraIndex)) row->setData(name, Name);
}

void CameraDeviceInfo::updateVersionInfo(const QString& serial, const QString& version,
                                         const QStringList& notes, bool update, bool upgrade) {
    for (int i = 0; i < rowCount(); ++i)
        if (item(i)->data(Serial) == serial) offer(*item(i), version, notes, update, upgrade);
}

}  // namespace Webcam

#include "moc_camera_device_info.cpp"
