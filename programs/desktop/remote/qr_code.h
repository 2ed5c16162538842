#pragma once

#include <QImage>
#include <QQuickPaintedItem>

namespace Webcam {

/// A text as a QR code, in the middle of the item and with its quiet zone. Each module takes the same whole
/// number of pixels, as many as fit; the implicit size gives two.
class QRCode : public QQuickPaintedItem {
    Q_OBJECT
    /// Without a text, and with one that is too long, there is only the background.
    Q_PROPERTY(QString value MEMBER value_ NOTIFY changed)
    Q_PROPERTY(QColor background MEMBER background_ NOTIFY changed)

    // No view reads these; their names are kept.
    Q_PROPERTY(QColor foreground MEMBER foreground_ NOTIFY changed)
    Q_PROPERTY(QString level MEMBER level_ NOTIFY changed)  ///< Of error correction: "L", "M", "Q" or "H".

public:
    explicit QRCode(QQuickItem* parent = nullptr);

    void paint(QPainter* painter) override;

signals:
    void changed();

private:
    void encode();

    QString value_;
    QString level_ = "L";
    QColor background_ = Qt::white;
    QColor foreground_ = Qt::black;
    QImage modules_;  ///< One pixel each.
};

}  // namespace Webcam
