#pragma once

#include <QMap>
#include <QPointer>
#include <QQuickItem>
#include <QRect>

Q_MOC_INCLUDE("desktop/camera/camera_korva.h")

namespace Webcam {

class CameraKorva;

/// The tour of the main window that each kind of camera gets once: whether it is due, the step that it has
/// reached, and the controls that its steps point at. QML knows it as "BeginnerGuide".
class BeginnerGuide : public QObject {
    Q_OBJECT
    /// The step; 0 before the first one.
    Q_PROPERTY(int guideIndex MEMBER guideIndex_ NOTIFY guideIndexChanged)
    /// The control of this step, in the root item; empty when the step has none.
    Q_PROPERTY(QRect focusItem READ focusItem NOTIFY focusItemChanged)
    /// The height of the bottom bar.
    Q_PROPERTY(int adjustContentY MEMBER adjustContentY_ NOTIFY adjustContentYChanged)

    // No view reads these; their names are kept.
    Q_PROPERTY(int settingsIndex MEMBER settingsIndex_ NOTIFY settingsIndexChanged)
    Q_PROPERTY(QRect settingFocusItem READ settingFocusItem NOTIFY settingFocusItemChanged)

public:
    BeginnerGuide();

    [[nodiscard]] QRect focusItem() const { return focus_.value(guideIndex_); }
    [[nodiscard]] QRect settingFocusItem() const;

    /// False without a camera.
    Q_INVOKABLE bool isDueFor(Webcam::CameraKorva* camera) const;
    /// No camera of this kind gets the tour again.
    Q_INVOKABLE void markSeenFor(Webcam::CameraKorva* camera) const;

    /// Rectangles are in this item's coordinates; none can be added before it is known.
    Q_INVOKABLE void addRootItem(QQuickItem* item) { root_ = item; }
    /// The first control that is added for a step stays until clearMap(). Some steps move their rectangle a
    /// little; step 5 moves it up by the height of a section that is about to close, unless `isOstrel`.
    Q_INVOKABLE void addFocusItem(int step, QObject* item, int width, int height, bool isOstrel = false);
    Q_INVOKABLE void setPreviewerSize(int width, int height);
    Q_INVOKABLE void clearMap();

    // No view calls this; its name is kept.
    Q_INVOKABLE void addSettingFocus(QObject* item, int width, int height);

signals:
    void guideIndexChanged();
    void focusItemChanged();
    void settingsIndexChanged();
    void settingFocusItemChanged();
    void adjustContentYChanged();
    /// The user begins the steps.
    void startLearning();
    void virtualCameraFocusItemChanged();

private:
    [[nodiscard]] QRect placeOf(const QQuickItem& item, QPointF shift, QSize size) const;

    QPointer<QQuickItem> root_;
    QMap<int, QRect> focus_;
    QList<QRect> settingsFocus_;
    int guideIndex_ = 0;
    int settingsIndex_ = -1;
    int adjustContentY_ = 0;
    QSize previewerSize_{0, 0};
};

}  // namespace Webcam
