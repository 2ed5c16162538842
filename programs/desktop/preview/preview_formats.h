#pragma once

#include <QAbstractListModel>
#include <QSortFilterProxyModel>
#include <functional>
#include <optional>
#include <vector>

namespace Webcam {

/// One format that the preview can run in.
struct ViewData {
    bool type = true;          ///< Landscape.
    bool select = false;       ///< Of the selected group.
    bool frameSelect = false;  ///< The one that stands for its group.
    int width = 1920;
    int height = 1080;
    int frameRate = 30;
    QString showName = "1080p";  ///< The group.
    QString name = "1920x1080P30";

    bool isUpright() const { return !type; }
    bool is4K() const { return width == 3840 || height == 3840; }
    bool sameMode(const ViewData& other) const {
        return width == other.width && height == other.height && frameRate == other.frameRate;
    }
    bool operator==(const ViewData&) const = default;
};

inline const QString kDefaultFormat = "1920x1080P30";

/// The format of this size and rate, whether cameras have it or not.
ViewData makeViewData(int width, int height, int frameRate);
/// The format of this name among those that cameras have; the default one for any other name.
ViewData formatByName(const QString& name);
/// "1920x1080P30" becomes "1088x1920P30": the cameras pad the short side. Upright names stay as they are.
QString uprightFormatName(const QString& name);

/// What the choice of formats depends on.
struct FormatCaps {
    bool extraFormats = true;  ///< 360p, and 4K upright.
    bool highFrameRates = false;
    bool enableVerticalMode = false;
    bool upright1080 = false;  ///< Upright pictures are 1080 wide, not 1088.
    bool supports4K30 = false;
    bool lowResolution = false;
};

/// The formats that the active camera offers, and the selected one among them. QML knows it as
/// "PreviewFormat".
class PreviewFormat : public QAbstractListModel {
    Q_OBJECT

    // No view reads these; their names are kept.
    Q_PROPERTY(int lantCount READ lantCount NOTIFY lantCountChanged)
    Q_PROPERTY(int verticalCount READ verticalCount NOTIFY verticalCountChanged)
    Q_PROPERTY(bool showFrameRate READ showFrameRate CONSTANT)
    Q_PROPERTY(bool showRatio READ showRatio NOTIFY showRatioChanged)

public:
    enum Role {
        FormatId = Qt::UserRole,
        FormatName,
        FormatType,
        FormatSelect,
        FrameSelect,
        FormatWidth,
        FormatHeight,
        FormatFrameRate,
        FormatShowName
    };

    int lantCount() const { return static_cast<int>(std::ranges::count(formats_, true, &ViewData::type)); }
    int verticalCount() const {
        return static_cast<int>(std::ranges::count(formats_, false, &ViewData::type));
    }
    bool showFrameRate() const { return true; }
    /// Whether there are upright formats to choose from.
    bool showRatio() const { return caps_.enableVerticalMode; }

    /// Empty until a format was selected.
    const QString& selectedFormat() const { return selected_; }
    /// The selected format; the default one while there is none.
    ViewData selectedData() const { return lookup(selected_).value_or(ViewData()); }
    /// Its group and rate, as "1080p30".
    QString selectedShowName() const;
    std::optional<ViewData> lookup(const QString& name) const;

    /// Offers what the camera can do, and the format in which it streams already, and selects the wanted one.
    void offer(const FormatCaps& caps, const QString& wanted, const std::optional<ViewData>& streamed = {});
    /// Selects the format or, if it isn't offered, the default one. Whether that is another than before.
    bool select(const QString& name);
    /// The selected format turned by 90 degrees, or what comes closest to it.
    QString turnedFormat() const;

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void verticalCountChanged();
    void lantCountChanged();
    void showRatioChanged();

private:
    void replace(std::vector<ViewData> formats);
    void remove(const std::function<bool(const ViewData&)>& which);
    void mark();

    std::vector<ViewData> formats_;
    QString selected_;
    FormatCaps caps_;
};

/// The formats of one orientation, as the menu shows them.
class ScreenProxyModel : public QSortFilterProxyModel {
public:
    ScreenProxyModel(PreviewFormat& formats, bool landscape);

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override;

private:
    const bool landscape_;
};

}  // namespace Webcam
