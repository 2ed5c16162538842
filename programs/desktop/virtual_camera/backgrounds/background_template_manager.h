#pragma once

#include <QSortFilterProxyModel>
#include <QStandardItemModel>
#include <QTimer>

namespace Webcam {

/// The backgrounds to choose from: the built-in ones, and up to twenty of the user's, which a list file
/// brings back at the next start. The user's files are referred to, never copied, and get their ids anew at
/// every start.
class BackgroundTemplateManager : public QStandardItemModel {
    Q_OBJECT

public:
    enum Role {
        Id = Qt::UserRole,
        ModelType,  ///< "image" or "video" for built-in backgrounds, "custom" for the user's.
        IsVideo,
        LocalSource,
        Selected,
        ThumbnailUrl,
        Paused,
        CreationTime,  ///< Milliseconds since 1970; only of the user's. Views can't read it.
    };
    static constexpr int kCapacity = 35;

    struct Added {
        int result = 0;  ///< A BackgroundResult, or FFmpeg's negative error code.
        bool isVideo = false;
        int id = -1;
    };

    BackgroundTemplateManager();

    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;

    /// The row of this background; null when there is none.
    [[nodiscard]] QStandardItem* find(int id) const;
    /// Whether the user added this row's background.
    [[nodiscard]] static bool isUsers(const QStandardItem* item);

    /// A failure changes nothing.
    [[nodiscard]] Added AddItem(const QString& path);
    void RemoveItem(int id);

    /// Unselects all others and clears every pause mark. An unknown id leaves the current id as it is.
    void SelectItem(int id);
    void ClearSelection();
    void PauseCurrentItem();

    [[nodiscard]] int currentBackgroundId() const { return currentId_; }
    /// The current background's ModelType; empty without one.
    [[nodiscard]] QString currentBackgroundName() const;
    [[nodiscard]] int imageBackgroundCount() const { return rowCount(); }
    /// The id that a background has now, which had `storedId` when it was stored; -1 when it is gone.
    [[nodiscard]] int presentId(int storedId, const QString& path) const;

    /// For files that have come since the start: shows the built-in thumbnails anew, and reads the list file
    /// if none of its entries could be loaded before.
    void UpdateImageSource();

private:
    [[nodiscard]] QList<QStandardItem*> items() const;
    [[nodiscard]] QStringList thumbnailsOfOthers(const QString& path) const;
    [[nodiscard]] int freeId() const;
    void appendItem(int id, const QString& type, bool isVideo, const QString& path, const QString& thumbnail);
    Added appendUserItem(const QString& path);
    void loadList();
    void removeFromList(const QStandardItem& removed);

    const QString listFile_;
    int currentId_ = -1;
    qint64 newestTime_ = 0;
    QTimer resourcesPoll_;  ///< Runs while the folder of the built-in backgrounds is missing.
};

/// The library in the order of the views: the user's backgrounds, newest first, then the built-in ones.
class BackgroundTemplateProxyModel : public QSortFilterProxyModel {
public:
    explicit BackgroundTemplateProxyModel(BackgroundTemplateManager& library);

protected:
    [[nodiscard]] bool lessThan(const QModelIndex& left, const QModelIndex& right) const override;
};

}  // namespace Webcam
