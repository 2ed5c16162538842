#pragma once

#include <QPointer>
#include <QQuickItem>
#include <optional>

#include "platform/devices/window_frame.h"

/// Makes the window that holds it one without the system's frame, which is still moved, resized and maximised
/// like any other: by the title bar that a view draws, and by its edges. A request to close it is only passed
/// on.
class FluFrameless : public QQuickItem {
    Q_OBJECT
    /// The title bar. Its height is added to the window's, and to its limits.
    Q_PROPERTY(QQuickItem* appbar MEMBER appbar_ NOTIFY appbarChanged)
    Q_PROPERTY(QQuickItem* maximizeButton MEMBER maximizeButton_ NOTIFY maximizeButtonChanged)
    Q_PROPERTY(QQuickItem* closeButton MEMBER closeButton_ NOTIFY closeButtonChanged)
    /// While these are set, the edges resize nothing and the title bar moves nothing.
    Q_PROPERTY(bool bordersOff MEMBER bordersOff_ NOTIFY bordersOffChanged)
    Q_PROPERTY(bool captionOff MEMBER captionOff_ NOTIFY captionOffChanged)

    /// The backdrop that is asked for, one of availableEffects. It falls back to "normal".
    Q_PROPERTY(QString effect MEMBER effect_ NOTIFY effectChanged)
    Q_PROPERTY(bool isDarkMode MEMBER isDarkMode_ NOTIFY isDarkModeChanged)
    Q_PROPERTY(bool useSystemEffect MEMBER useSystemEffect_ NOTIFY useSystemEffectChanged)

    // No view reads these; their names are kept.
    Q_PROPERTY(QQuickItem* minimizedButton MEMBER minimizedButton_ NOTIFY minimizedButtonChanged)
    Q_PROPERTY(bool fixSize MEMBER fixSize_ NOTIFY fixSizeChanged)
    Q_PROPERTY(bool topmost MEMBER topmost_ NOTIFY topmostChanged)
    Q_PROPERTY(bool effective READ effective NOTIFY effectiveChanged)
    Q_PROPERTY(QStringList availableEffects READ availableEffects NOTIFY availableEffectsChanged)
    Q_PROPERTY(bool disabled MEMBER disabled_ NOTIFY disabledChanged)  ///< Only the backdrop is looked after.

public:
    ~FluFrameless() override;

    [[nodiscard]] bool effective() const { return effective_; }
    [[nodiscard]] QStringList availableEffects() const { return availableEffects_; }

    Q_INVOKABLE void showMaximized();
    Q_INVOKABLE void showMinimized();
    Q_INVOKABLE void showNormal();
    /// An item in the title bar that gets its own clicks.
    Q_INVOKABLE void setHitTestVisible(QQuickItem* item);
    /// From now on the window's events pass untouched.
    Q_INVOKABLE void onDestruction();

    // No view calls these; their names are kept.
    Q_INVOKABLE void showFullScreen();
    /// Has no effect; bordersOff decides.
    Q_INVOKABLE void setResizeFlag(bool) {}

signals:
    void closeRequested();
    void appbarChanged();
    void maximizeButtonChanged();
    void minimizedButtonChanged();
    void closeButtonChanged();
    void topmostChanged();
    void disabledChanged();
    void fixSizeChanged();
    void bordersOffChanged();
    void captionOffChanged();
    void effectChanged();
    void effectiveChanged();
    void availableEffectsChanged();
    void isDarkModeChanged();
    void useSystemEffectChanged();

protected:
    void componentComplete() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void prepareEffects();
    [[nodiscard]] bool switchEffect(const QString& effect, bool on);
    void updateEffect();
    void makeRoomForAppbar();

    [[nodiscard]] platform::frame::State frameState() const;
    [[nodiscard]] platform::frame::Part partAt(QPointF point) const;
    bool onPress(const QMouseEvent& press);
    bool onMove(const QMouseEvent& move);
    bool onDoubleClick(const QMouseEvent& click);
    bool onKey(const QKeyEvent& key);
    void showResizeCursor(Qt::Edges edges);

    QQuickItem* appbar_ = nullptr;
    QQuickItem* maximizeButton_ = nullptr;
    QQuickItem* minimizedButton_ = nullptr;
    QQuickItem* closeButton_ = nullptr;
    QList<QPointer<QQuickItem>> hitTestVisible_;
    bool topmost_ = false;
    bool disabled_ = false;
    bool fixSize_ = false;
    bool bordersOff_ = false;
    bool captionOff_ = false;
    std::optional<QPointF> captionPress_;  ///< Until the pointer has gone far enough to move the window.
    Qt::Edges cursorEdges_;

    QString effect_ = "normal";
    QString appliedEffect_;
    QStringList availableEffects_;
    bool effective_ = false;
    bool isDarkMode_ = false;
    bool useSystemEffect_ = false;
};
