/*
 * Holds the backgrounds as rows of an item model and keeps the user's part of them in step with a
 * JSON list of paths. The constructor adds the built-in rows first and then loads the list; both
 * loading and AddItem() go through appendUserItem(), but only AddItem() writes the file. Ids are
 * looked up by walking through the rows, and currentId_ is stored apart from the rows' Selected
 * marks, so the selecting and removing methods have to keep the two in agreement. The proxy model
 * at the end only changes the order that views see.
 */
#include "desktop/virtual_camera/backgrounds/background_template_manager.h"

#include <QFileInfo>
#include <QJsonObject>
#include <QUrl>

#include "desktop/common/files.h"
#include "desktop/common/json_list.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/virtual_camera/backgrounds/background_check.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "desktop/virtual_camera/backgrounds/thumbnails.h"

namespace Webcam {
namespace {

using Role = BackgroundTemplateManager::Role;

// isUsers() tells the user's rows by this value alone, so it also decides which rows get a
// creation time and which are taken out of the list file.
constexpr auto kUsersType = "custom";

int idOf(const QStandardItem* item) {
    return item->data(Role::Id).toInt();
}

QString pathOf(const QStandardItem* item) {
    return item->data(Role::LocalSource).toString();
}

QString pathOf(const QJsonValue& listEntry) {
    return listEntry["path"].toString();
}

}  // namespace

BackgroundTemplateManager::BackgroundTemplateManager()
    : listFile_(PathHelper::GetAppLocalDataDir() + "/custom_camera.json") {
    // This must precede loadList(): freeId() gives out the lowest unused id, so with 0 to 14 taken
    // here the user's backgrounds get 15 to 34.
    for (int id = 0; id < kBuiltinBackgrounds; ++id) {
        const bool video = isBuiltinVideo(id);
        appendItem(id, video ? "video" : "image", video, builtinBackgroundFile(id), builtinThumbnailFile(id));
    }
    loadList();
    if (QFileInfo::exists(resourcesFolder())) return;
    // Looks once a second until the folder turns up, then stops for good and refreshes what was
    // loaded without it.
    connect(&resourcesPoll_, &QTimer::timeout, this, [this] {
        if (!QFileInfo::exists(resourcesFolder())) return;
        resourcesPoll_.stop();
        UpdateImageSource();
    });
    resourcesPoll_.start(std::chrono::seconds(1));
}

QHash<int, QByteArray> BackgroundTemplateManager::roleNames() const {
    return {{Id, "backgroundId"},
            {ModelType, "backgroundModelType"},
            {IsVideo, "backgroundModelVideo"},
            {LocalSource, "backgroundlocalSource"},
            {Selected, "backgroundSelect"},
            {ThumbnailUrl, "backgroundSource"},
            {Paused, "backgroundPause"}};
}

QList<QStandardItem*> BackgroundTemplateManager::items() const {
    QList<QStandardItem*> all;
    for (int row = 0; row < rowCount(); ++row)
        all.append(item(row));
    return all;
}

bool BackgroundTemplateManager::isUsers(const QStandardItem* item) {
    return item->data(Role::ModelType).toString() == kUsersType;
}

QStandardItem* BackgroundTemplateManager::find(int id) const {
    const auto all = items();
    const auto found = std::ranges::find(all, id, idOf);
    return found == all.end() ? nullptr : *found;
}

int BackgroundTemplateManager::presentId(int storedId, const QString& path) const {
    const QStandardItem* const stored = find(storedId);
    // A user's id counts only together with its path, because ids are given anew at each start. If
    // 17 was stored for a.jpg, but 17 is now b.jpg and a.jpg has 16, the test fails here and the
    // search by path returns 16. A built-in id is fixed, so its path isn't compared.
    if (stored && (!isUsers(stored) || pathOf(stored) == path)) return storedId;
    for (const QStandardItem* each : items())
        if (pathOf(each) == path) return idOf(each);
    return -1;
}

QString BackgroundTemplateManager::currentBackgroundName() const {
    const QStandardItem* const current = find(currentId_);
    return current ? current->data(ModelType).toString() : QString();
}

// Adding and removing

void BackgroundTemplateManager::appendItem(int id, const QString& type, bool isVideo, const QString& path,
                                           const QString& thumbnail) {
    auto* const added = new QStandardItem;  // The model owns it.
    added->setData(id, Id);
    added->setData(type, ModelType);
    added->setData(isVideo, IsVideo);
    added->setData(path, LocalSource);
    added->setData(false, Selected);
    added->setData(QUrl::fromLocalFile(thumbnail), ThumbnailUrl);
    added->setData(false, Paused);
    if (isUsers(added)) {
        // The time is also the sorting key. If the clock still shows 1000 when the last row got
        // 1000, or was set back, the new row gets 1001 and still counts as newer.
        newestTime_ = std::max(QDateTime::currentMSecsSinceEpoch(), newestTime_ + 1);  // No two are equal.
        added->setData(newestTime_, CreationTime);
    }
    // Appended only when its data is complete, so views and the sorting proxy never see a
    // half-filled row.
    appendRow(added);
}

QStringList BackgroundTemplateManager::thumbnailsOfOthers(const QString& path) const {
    QStringList files;
    // Other rows of the same path are left out, so a thumbnail that belongs to this very file
    // isn't counted among those of others.
    for (const QStandardItem* each : items())
        if (pathOf(each) != path) files += each->data(ThumbnailUrl).toUrl().toLocalFile();
    return files;
}

int BackgroundTemplateManager::freeId() const {
    // Gaps are filled first: with 15 to 18 in use, removing 16 makes 16 the next id given out. An
    // id therefore doesn't tell the age of a background.
    for (int id = 0; id < kCapacity; ++id)
        if (!find(id)) return id;
    return -1;
}

// Each step that can fail comes before appendItem(), so a refused file leaves no row behind. The
// caller learns the reason from the result, which stays 0, meaning accepted, on success.
BackgroundTemplateManager::Added BackgroundTemplateManager::appendUserItem(const QString& path) {
    quint8 type = Helper::Image;
    if (Helper::GetMediaType(path, type) != 0) return {.result = kUnsupportedType};
    const bool isVideo = type == Helper::Video;
    const Thumbnail thumbnail = GenerateThumbnails(path, thumbnailsOfOthers(path));
    if (thumbnail.result != kBackgroundAccepted) return {.result = thumbnail.result, .isVideo = isVideo};
    const int id = freeId();
    if (id < 0) {
        LOG_V() << "The current number of background lists has exceeded " << kCapacity
                << " not find new id save background.";
        return {.result = kLibraryFull, .isVideo = isVideo};
    }
    appendItem(id, kUsersType, isVideo, path, thumbnail.file);
    return {.isVideo = isVideo, .id = id};
}

BackgroundTemplateManager::Added BackgroundTemplateManager::AddItem(const QString& path) {
    const Added added = appendUserItem(path);
    if (added.result != kBackgroundAccepted) return added;
    // The file is read afresh rather than rebuilt from the rows, which keeps entries that have no
    // row at present.
    QJsonArray list = readJsonList(listFile_);
    list.append(QJsonObject{{"path", path}});
    writeJsonList(listFile_, list);
    return added;
}

/// An entry whose file is missing gets no row and stays in the list: its drive may be back tomorrow.
void BackgroundTemplateManager::loadList() {
    for (const QJsonValue entry : readJsonList(listFile_))
        appendUserItem(pathOf(entry));
}

void BackgroundTemplateManager::RemoveItem(int id) {
    if (currentId_ == id) currentId_ = -1;
    const QStandardItem* const removed = find(id);
    if (!removed) return;
    // The list has to be handled before removeRow(), which deletes the item that `removed` points
    // to and shifts the rows by which twins are counted.
    if (isUsers(removed)) removeFromList(*removed);
    removeRow(removed->row());
}

/// Rows and entries of the list are matched by their path, and those of one path by their order.
void BackgroundTemplateManager::removeFromList(const QStandardItem& removed) {
    const QString path = pathOf(&removed);
    auto earlierTwins = std::ranges::count_if(items().first(removed.row()), [&](const QStandardItem* each) {
        return isUsers(each) && pathOf(each) == path;
    });
    QJsonArray list = readJsonList(listFile_);
    for (qsizetype place = 0; place < list.size(); ++place) {
        // The count goes down only on entries of the same path. For the list a, b, a and the
        // second row of a, it starts at 1: the first a is passed over and brings it to 0, b
        // doesn't touch it, and the last a is removed.
        if (pathOf(list.at(place)) != path || earlierTwins-- > 0) continue;
        list.removeAt(place);
        writeJsonList(listFile_, list);
        return;
    }
}

void BackgroundTemplateManager::UpdateImageSource() {
    LOG_I() << "update image source ";
    for (QStandardItem* each : items()) {
        if (isUsers(each)) continue;
        each->setData(QUrl(), ThumbnailUrl);  // A view tries a picture again only when its address changes.
        each->setData(QUrl::fromLocalFile(builtinThumbnailFile(idOf(each))), ThumbnailUrl);
    }
    // Once a single user's row exists the list has been read, and reading it again would add the
    // loaded backgrounds twice.
    if (std::ranges::none_of(items(), isUsers)) loadList();
}

// Selection

void BackgroundTemplateManager::SelectItem(int id) {
    for (QStandardItem* each : items()) {
        each->setData(idOf(each) == id, Selected);
        each->setData(false, Paused);
    }
    if (find(id)) currentId_ = id;
}

void BackgroundTemplateManager::ClearSelection() {
    // No row has the id -1, so this unselects them all but leaves currentId_ alone, which is why
    // it is reset separately.
    SelectItem(-1);
    currentId_ = -1;
}

void BackgroundTemplateManager::PauseCurrentItem() {
    if (QStandardItem* const current = find(currentId_)) current->setData(true, Paused);
}

BackgroundTemplateProxyModel::BackgroundTemplateProxyModel(BackgroundTemplateManager& library) {
    setSourceModel(&library);
    // One call is enough, as the proxy sorts dynamically by default and puts rows added later in
    // their place.
    sort(0, Qt::DescendingOrder);
}

bool BackgroundTemplateProxyModel::lessThan(const QModelIndex& left, const QModelIndex& right) const {
    // Built-in rows have no creation time, which reads as 0, so in descending order they come
    // after the user's.
    return left.data(Role::CreationTime).toLongLong() < right.data(Role::CreationTime).toLongLong();
}

}  // namespace Webcam

#include "moc_background_template_manager.cpp"
