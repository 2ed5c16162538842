#pragma once

#include <QImage>
#include <QQuickPaintedItem>

namespace Webcam {

/// A line of text as the service would draw it in one of the overlays' fonts, smaller where the item has no
/// room for it. Those fonts are not made known to Qt, where they would take the place of the window's own of
/// the same family.
class FontSample : public QQuickPaintedItem {
    Q_OBJECT
    Q_PROPERTY(QString text MEMBER text_ NOTIFY changed)
    Q_PROPERTY(QString fontPath MEMBER fontPath_ NOTIFY changed)
    Q_PROPERTY(QColor color MEMBER color_ NOTIFY changed)
    Q_PROPERTY(bool atRight MEMBER atRight_ NOTIFY changed)

public:
    explicit FontSample(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

signals:
    void changed();

protected:
    void updatePolish() override;

private:
    QString text_;
    QString fontPath_;
    QColor color_;
    bool atRight_ = false;
    QImage drawn_;
};

}  // namespace Webcam
