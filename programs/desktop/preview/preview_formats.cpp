/*
 * Keeps the list of picture formats for a camera, with one of them selected. offer() fills it from
 * the camera's abilities and the streamed format, then select() settles the name, and mark() sets
 * the flags that views read through data(). Whenever rows come or go, replace() resets the model,
 * so no row is added or removed behind a view's back. ScreenProxyModel shows either the landscape
 * or the upright part of the same list.
 */
#include "desktop/preview/preview_formats.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

/// What cameras can send. Upright pictures are padded to sizes that encoders like.
struct Size {
    int width;
    int height;
    const char* group;
    // Whether rates above kNormalRate exist for the size; formatByName() skips them where this is
    // false.
    bool highRates;
};
constexpr std::array kSizes{
    Size{3840, 2160, "4K", false},   Size{1920, 1080, "1080p", true}, Size{1280, 720, "720p", true},
    Size{640, 360, "360p", false},   Size{2176, 3840, "4K", false},   Size{1088, 1920, "1080p", true},
    Size{1080, 1920, "1080p", true}, Size{736, 1280, "720p", true},
};
constexpr int kNormalRate = 30;
// From high to low, which offer() relies on when it erases the first 4K format.
constexpr std::array kRates{60, 50, kNormalRate, 25, 24};

QString group(int width, int height) {
    for (const Size& size : kSizes) {
        if (size.width == width && size.height == height) return size.group;
    }
    // A size that isn't in the table is named after its shorter side: 1600x1200 becomes "1200p".
    return QString("%1p").arg(std::min(width, height));
}

/// Whether the camera is made for the size; others come from programs that set the camera up differently.
bool isOwnSize(const ViewData& format, const FormatCaps& caps) {
    // These sizes are in the table, but offer() adds them only for cameras with extra formats, so
    // for the others they count as foreign.
    if (!caps.extraFormats && (format.showName == "360p" || format.width == 2176)) return false;
    return std::ranges::any_of(
        kSizes, [&](const Size& size) { return size.width == format.width && size.height == format.height; });
}

}  // namespace

ViewData makeViewData(int width, int height, int frameRate) {
    // A square picture counts as landscape. The name, such as "1920x1080P30", is the key by which
    // formats are looked up, and uprightFormatName() takes it apart again.
    return {.type = width >= height,
            .width = width,
            .height = height,
            .frameRate = frameRate,
            .showName = group(width, height),
            .name = QString("%1x%2P%3").arg(width).arg(height).arg(frameRate)};
}

ViewData formatByName(const QString& name) {
    for (const Size& size : kSizes) {
        for (const int rate : kRates) {
            if (rate > kNormalRate && !size.highRates) continue;
            // Names are compared rather than parsed, so one with an unlisted size or rate, such as
            // "3840x2160P60", ends in the empty format below.
            if (const ViewData format = makeViewData(size.width, size.height, rate); format.name == name)
                return format;
        }
    }
    return {};
}

QString uprightFormatName(const QString& name) {
    static const QMap<int, int> padded{{2160, 2176}, {1080, 1088}, {720, 736}};
    // "1920x1080P30" is split into 1920, 1080 and 30, and comes back as "1088x1920P30". A height
    // without padding stays, so 640x360 turns into 360x640. Names of another form or already
    // upright are returned as they are.
    const QStringList sizeAndRate = name.split('P');
    const QStringList size = sizeAndRate.front().split('x');
    if (sizeAndRate.size() != 2 || size.size() != 2) return name;
    const int width = size[0].toInt();
    const int height = size[1].toInt();
    if (width < height) return name;
    return QString("%1x%2P%3").arg(padded.value(height, height)).arg(width).arg(sizeAndRate[1].toInt());
}

void PreviewFormat::offer(const FormatCaps& caps, const QString& wanted,
                          const std::optional<ViewData>& streamed) {
    std::vector<ViewData> formats;
    const auto offer = [&](int width, int height, bool highRates) {
        for (const int rate : kRates) {
            if (rate <= kNormalRate || highRates) formats.push_back(makeViewData(width, height, rate));
        }
    };
    offer(3840, 2160, false);
    // The first entry is 4K at 30 here, as nothing has been offered before it and higher rates are
    // skipped. 4K at 25 and 24 stay.
    if (!caps.supports4K30) formats.erase(formats.begin());
    offer(1920, 1080, caps.highFrameRates);
    offer(1280, 720, caps.highFrameRates);
    if (caps.lowResolution && caps.extraFormats) offer(640, 360, false);
    if (caps.enableVerticalMode) {
        if (caps.extraFormats) offer(2176, 3840, false);
        offer(caps.upright1080 ? 1080 : 1088, 1920, caps.highFrameRates);
        offer(736, 1280, caps.highFrameRates);
    }
    // A running stream may have a format that the camera's abilities don't yield. It gets a row of
    // its own, so that select() can find it.
    if (streamed &&
        std::ranges::none_of(formats, [&](const ViewData& one) { return one.sameMode(*streamed); })) {
        if (caps.highFrameRates || streamed->frameRate <= kNormalRate) {
            formats.push_back(*streamed);
        } else {
            LOG_W() << "it is not support add format highframrate";
        }
    }
    replace(std::move(formats));
    // caps_ has to change before select(), which reads it. Whoever answers the signal sees the new
    // list, but still the old selection.
    if (std::exchange(caps_, caps).enableVerticalMode != caps.enableVerticalMode) emit showRatioChanged();
    select(wanted);
}

bool PreviewFormat::select(const QString& name) {
    // Without vertical mode offer() adds no upright sizes of its own, so this drops a streamed
    // one, and the lookup then falls back to the default.
    if (!caps_.enableVerticalMode && formatByName(name).isUpright())
        remove([](const ViewData& one) { return one.isUpright(); });
    QString chosen = name;
    if (!lookup(chosen)) {
        LOG_I() << "format: " << name << " is not found!!! use default format : " << kDefaultFormat;
        chosen = kDefaultFormat;
    }
    // Changed before the rows are, so whoever answers the reset finds the new selection.
    const QString previous = std::exchange(selected_, chosen);
    if (previous != chosen) {
        // A foreign format stays in the list only as long as it is selected.
        remove([&](const ViewData& one) { return one.name == previous && !isOwnSize(one, caps_); });
    }
    mark();
    // Compares what was really chosen: an unknown name gives false if the default was selected
    // already.
    return previous != chosen;
}

/// In each group the format with the selected rate, or the rate closest to it, stands for the group.
void PreviewFormat::mark() {
    // Without rows there is no first or last index to announce.
    if (formats_.empty()) return;
    const ViewData selected = selectedData();
    const auto distance = [&](const ViewData& one) {
        // Tuples compare from left to right: the selected format comes first, then the smaller gap
        // in rate, then the name. With 40 selected, 30 and 50 are equally far, and "1280x720P30"
        // sorts before "1280x720P50", so 30 wins.
        return std::tuple(one.name != selected.name, std::abs(one.frameRate - selected.frameRate), one.name);
    };
    const auto sameGroup = [](const ViewData& one, const ViewData& other) {
        return one.showName == other.showName && one.type == other.type;
    };
    for (ViewData& format : formats_) {
        format.select = sameGroup(format, selected);
        // A format is never closer than itself, so it needn't be left out of the search.
        format.frameSelect = std::ranges::none_of(formats_, [&](const ViewData& other) {
            return sameGroup(format, other) && distance(other) < distance(format);
        });
    }
    emit dataChanged(index(0), index(rowCount() - 1), {FormatSelect, FrameSelect});
}

void PreviewFormat::remove(const std::function<bool(const ViewData&)>& which) {
    // Works on a copy, so that the model isn't reset when nothing matches.
    std::vector<ViewData> left = formats_;
    if (std::erase_if(left, which) > 0) replace(std::move(left));
}

void PreviewFormat::replace(std::vector<ViewData> formats) {
    beginResetModel();
    formats_ = std::move(formats);
    endResetModel();
    // The counts are announced after the reset has ended, when the new rows can be read.
    emit verticalCountChanged();
    emit lantCountChanged();
}

std::optional<ViewData> PreviewFormat::lookup(const QString& name) const {
    const auto format = std::ranges::find(formats_, name, &ViewData::name);
    return format == formats_.end() ? std::nullopt : std::optional(*format);
}

QString PreviewFormat::selectedShowName() const {
    const ViewData selected = selectedData();
    return selected.showName + QString::number(selected.frameRate);
}

QString PreviewFormat::turnedFormat() const {
    const ViewData selected = selectedData();
    const auto find = [&](const QString& group, int rate) {
        return std::ranges::find_if(formats_, [&](const ViewData& one) {
            return one.type != selected.type && one.showName == group && one.frameRate == rate;
        });
    };
    // Tries the same group and rate in the other orientation, then 1080p at that rate if 4K is
    // selected, then 1080p at 30. From 640x360 at 25 that leads to upright 1080p at 30. Without
    // any format in the other orientation the default remains.
    auto turned = find(selected.showName, selected.frameRate);
    if (turned == formats_.end() && selected.is4K()) turned = find("1080p", selected.frameRate);
    if (turned == formats_.end()) turned = find("1080p", kNormalRate);
    return turned == formats_.end() ? kDefaultFormat : turned->name;
}

int PreviewFormat::rowCount(const QModelIndex& parent) const {
    // The list is flat, so a row has no children.
    return parent.isValid() ? 0 : static_cast<int>(formats_.size());
}

QVariant PreviewFormat::data(const QModelIndex& index, int role) const {
    if (!index.isValid()) return {};
    // at() throws for a row past the end, so an index has to belong to the current list.
    const ViewData& format = formats_.at(static_cast<std::size_t>(index.row()));
    switch (role) {
        case FormatId:
            return index.row();
        case FormatName:
            return format.name;
        case FormatType:
            return format.type;
        case FormatSelect:
            return format.select;
        case FrameSelect:
            return format.frameSelect;
        case FormatWidth:
            return format.width;
        case FormatHeight:
            return format.height;
        case FormatFrameRate:
            return format.frameRate;
        case FormatShowName:
            return format.showName;
        default:
            return {};
    }
}

QHash<int, QByteArray> PreviewFormat::roleNames() const {
    return {{FormatId, "formatId"},
            {FormatName, "formatName"},
            {FormatType, "formatType"},
            {FormatSelect, "formatSelect"},
            {FrameSelect, "frameSelect"},
            {FormatWidth, "formatWidth"},
            {FormatHeight, "formatHeight"},
            {FormatFrameRate, "formatFrameRate"},
            {FormatShowName, "formatShowName"}};
}

ScreenProxyModel::ScreenProxyModel(PreviewFormat& formats, bool landscape) : landscape_(landscape) {
    // landscape_ is set by now, so the first filtering uses it already.
    setSourceModel(&formats);
}

bool ScreenProxyModel::filterAcceptsRow(int row, const QModelIndex& parent) const {
    const QModelIndex format = sourceModel()->index(row, 0, parent);
    const QString group = format.data(PreviewFormat::FormatShowName).toString();
    const bool shown =
        group == "4K" || group == "1080p" || group == "720p" || (landscape_ && group == "360p");
    return shown && format.data(PreviewFormat::FormatType).toBool() == landscape_;
}

}  // namespace Webcam

#include "moc_preview_formats.cpp"
