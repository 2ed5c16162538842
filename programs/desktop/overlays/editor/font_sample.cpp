#include "desktop/overlays/editor/font_sample.h"

#include <QPainter>
#include <QQuickWindow>

#include "media/text/font_cache.h"

namespace Webcam {

FontSample::FontSample(QQuickItem* parent) : QQuickPaintedItem(parent) {
    connect(this, &FontSample::changed, this, &QQuickItem::polish);
}

void FontSample::updatePolish() {
    constexpr int kPixelSize = 14;
    const double ratio = window()->effectiveDevicePixelRatio();
    media::FontCache fonts;
    media::Font* const font = fonts.Get(fontPath_.toStdString(), qRound(kPixelSize * ratio));
    const auto color = media::TextColor::parse(color_.name().toStdString());
    const cv::Mat pixels = font ? font->draw(text_.toStdString(), {}, color) : cv::Mat();
    drawn_ = QImage(pixels.data, pixels.cols, pixels.rows, static_cast<qsizetype>(pixels.step),
                    QImage::Format_ARGB32)
                 .copy();
    drawn_.setDevicePixelRatio(ratio);
    update();
}

void FontSample::paint(QPainter* painter) {
    painter->drawImage(0, qRound((height() - drawn_.deviceIndependentSize().height()) / 2), drawn_);
}

}  // namespace Webcam

#include "moc_font_sample.cpp"
