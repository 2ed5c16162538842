/*
 * Holds one row for each entry of kFilters and mirrors in FilterSelect what the active camera
 * reports. The table is the source of both the rows and words(), and a filter's id is its position
 * there. A choice goes from useFilter() to the camera's looks and is then read back through
 * filterMode(), as it is when the camera announces a change by itself. noFilter_ is kept apart
 * from the rows and changes only in setNoUseFilterMode().
 */
#include "desktop/camera_controls/picture/img_filter_manager.h"

#include <QCoreApplication>
#include <QUrl>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

struct Filter {
    const char* word;  ///< Names its thumbnail.
    const char* name;  ///< A translation key.
};

/// By the ids that cameras know them by.
constexpr Filter kFilters[] = {
    {"standard", "Standard"},         {"reserved1", "Reserved1"},  {"reserved2", "Reserved2"},
    {"potrait", "filter_potrait"},    {"bright", "filter_bright"}, {"vintage1", "filter_vintage_1"},
    {"vintage2", "filter_vintage_2"}, {"neon", "filter_neon"},     {"clear", "filter_clear"}};
constexpr int kFirstVisible = 3;
constexpr int kNoRow = -1;

}  // namespace

ImgFilterManager::ImgFilterManager() {
    // rowCount() grows with each append, so ids run from 0 and equal the row numbers. select()
    // relies on this.
    for (const Filter& filter : kFilters)
        InitFilter(rowCount(), filter.word, filter.name);
}

void ImgFilterManager::InitFilter(int id, const QString& word, const QString& name) {
    LOG_I() << name;
    // Ids 0 to 2 get a row so that the numbering holds, but no picture, and are marked as not
    // visible.
    const bool visible = id >= kFirstVisible;
    const QString thumbnail = QCoreApplication::applicationDirPath() + "/Resources/filter/" + word + ".jpg";
    auto row = std::make_unique<QStandardItem>();
    row->setData(id, FilterId);
    row->setData(name, FilterName);
    row->setData(false, FilterSelect);
    row->setData(visible ? QUrl::fromLocalFile(thumbnail) : QUrl(), FilterSource);
    row->setData(visible, FilterVisible);
    // The model owns the item from here on, hence release().
    appendRow(row.release());
}

QHash<int, QByteArray> ImgFilterManager::roleNames() const {
    return {{FilterId, "filterId"},
            {FilterName, "filterName"},
            {FilterSelect, "filterSelect"},
            {FilterSource, "filterSource"},
            {FilterVisible, "filtervisble"}};
}

QStringList ImgFilterManager::words() {
    QStringList words;
    for (const Filter& filter : kFilters)
        words += filter.word;
    return words;
}

void ImgFilterManager::setCamera(std::shared_ptr<CameraKorva> camera) {
    camera_.replace(camera, *this);
    if (camera) {
        // With `this` as context, the connection also ends when the manager is destroyed.
        connect(camera.get(), &CameraKorva::filterModeChanged, this, [this] {
            showFilterInUse();
            emit filterModeChanged();
        });
        setNoUseFilterMode(filterMode() == 0);
        select(noFilter_ ? kNoRow : filterMode());
        if (!noFilter_) camera->events().filterFinished(filterMode(), false);
    }
    emit noUseFilterModeChanged();
    emit filterModeChanged();
}

void ImgFilterManager::setNoUseFilterMode(bool none) {
    if (none == noFilter_) return;
    if (none) select(kNoRow);
    // This records the state and tells listeners; nothing is sent to the camera here.
    noFilter_ = none;
    emit noUseFilterModeChanged();
    emit filterModeChanged();
}

int ImgFilterManager::filterMode() const {
    const auto camera = camera_.lock();
    return camera ? camera->looks().filterTypeInUse() : 0;
}

bool ImgFilterManager::useFilter(int filter_id) {
    const auto camera = camera_.lock();
    if (!camera) return false;
    camera->looks().setFilterMode(filter_id);
    // Reads the filter back instead of trusting filter_id, so the selection shows what is really
    // in use. The true below says only that there was a camera.
    showFilterInUse();
    return true;
}

void ImgFilterManager::showFilterInUse() {
    setNoUseFilterMode(filterMode() == 0);
    select(filterMode());
}

void ImgFilterManager::select(int id) {
    // At most one row matches, and kNoRow matches none, which clears the selection.
    for (int row = 0; row < rowCount(); ++row)
        item(row)->setData(row == id, FilterSelect);
}

}  // namespace Webcam

#include "moc_img_filter_manager.cpp"
