/*
 * Draws a text as a QR code in a Qt Quick item. Each change of a property encodes the text anew
 * into an image with one pixel for each module, and painting only enlarges that image, so a new
 * size needs no new encoding.
 */
#include "desktop/remote/qr_code.h"

#include <QPainter>

#include <qrcodegen/qrcodegen.hpp>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

using qrcodegen::QrCode;

constexpr int kQuietZone = 4;
constexpr int kLeastPixelsPerModule = 2;

std::optional<QrCode> codeOf(const QString& text, const QString& level) {
    // "L" isn't in the table: it and any unknown level get LOW from the lookup below.
    static const QHash<QString, QrCode::Ecc> kLevels{
        {"M", QrCode::Ecc::MEDIUM}, {"Q", QrCode::Ecc::QUARTILE}, {"H", QrCode::Ecc::HIGH}};
    const QByteArray bytes = text.toUtf8();
    if (bytes.isEmpty()) return std::nullopt;
    try {
        return QrCode::encodeBinary({bytes.begin(), bytes.end()}, kLevels.value(level, QrCode::Ecc::LOW));
    } catch (const qrcodegen::data_too_long&) {
        LOG_E() << "too long for a QR code: " << bytes.size() << " bytes";
        return std::nullopt;
    }
}

}  // namespace

QRCode::QRCode(QQuickItem* parent) : QQuickPaintedItem(parent) {
    setSmooth(false);
    connect(this, &QRCode::changed, this, &QRCode::encode);
}

void QRCode::encode() {
    modules_ = {};
    if (const std::optional<QrCode> code = codeOf(value_, level_)) {
        // The smallest code has 21 modules, so its side is 21 + 8 = 29 and the implicit size 58
        // pixels.
        const int side = code->getSize() + 2 * kQuietZone;
        modules_ = QImage(side, side, QImage::Format_ARGB32);
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)  // Outside the code every module is light.
                modules_.setPixelColor(
                    x, y, code->getModule(x - kQuietZone, y - kQuietZone) ? foreground_ : Qt::transparent);
    }
    setImplicitSize(modules_.width() * kLeastPixelsPerModule, modules_.height() * kLeastPixelsPerModule);
    update();
}

void QRCode::paint(QPainter* painter) {
    painter->fillRect(boundingRect(), background_);
    if (modules_.isNull()) return;
    const QSize room = size().toSize();
    // The integer division comes first to get a whole factor: 100 pixels for 29 modules give 3, a
    // side of 87 and a margin of 6. With fewer than 29 pixels the side is 0.
    const int side = std::min(room.width(), room.height()) / modules_.width() * modules_.width();
    painter->drawImage(QRect((room.width() - side) / 2, (room.height() - side) / 2, side, side), modules_);
}

}  // namespace Webcam

#include "moc_qr_code.cpp"
