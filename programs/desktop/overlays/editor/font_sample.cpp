/*
 * Draws a text with the media library's font engine and shows the result as an image in a Qt Quick
 * item. A changed property asks for a polish, updatePolish() renders the text into drawn_, and
 * paint() only scales and places that image.
 */
#include "desktop/overlays/editor/font_sample.h"

#include <QPainter>
#include <QQuickWindow>
#include <algorithm>

#include "media/text/font_cache.h"

namespace Webcam {

FontSample::FontSample(QQuickItem* parent) : QQuickPaintedItem(parent) {
    // Qt Quick polishes an item once before the next frame, so several properties changed together
    // cause a single rendering.
    connect(this, &FontSample::changed, this, &QQuickItem::polish);
}

void FontSample::updatePolish() {
    constexpr int kPixelSize = 14;
    const double ratio = window()->effectiveDevicePixelRatio();
    media::FontCache fonts;
    // Rendered in device pixels to stay sharp: at a ratio of 1.5 the size is 21 instead of 14.
    media::Font* const font = fonts.Get(fontPath_.toStdString(), qRound(kPixelSize * ratio));
    const auto color = media::TextColor::parse(color_.name().toStdString());
    const cv::Mat pixels = font ? font->draw(text_.toStdString(), {}, color) : cv::Mat();
    // This QImage only refers to the memory of `pixels`, which is freed at the end of the
    // function, hence the copy. Without a font the matrix is empty and so is the image.
    drawn_ = QImage(pixels.data, pixels.cols, pixels.rows, static_cast<qsizetype>(pixels.step),
                    QImage::Format_ARGB32)
                 .copy();
    drawn_.setDevicePixelRatio(ratio);
    update();
}

void FontSample::paint(QPainter* painter) {
    const QSizeF whole = drawn_.deviceIndependentSize();
    // Shrinks but doesn't enlarge: a text 200 wide in an item 100 wide is halved. The inner
    // maximum avoids dividing by zero for an empty image.
    const QSizeF size = whole * std::min(1.0, width() / std::max(whole.width(), 1.0));
    const int x = atRight_ ? qRound(width() - size.width()) : 0;
    const int y = qRound((height() - size.height()) / 2);
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(QRectF({qreal(x), qreal(y)}, size), drawn_);
}

}  // namespace Webcam

#include "moc_font_sample.cpp"
