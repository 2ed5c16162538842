/*
 * Turns a text into a stack of lines and tells which of them lie where. A changed text, font or
 * width ends in layOut(), which splits the text into paragraphs, takes the lines of each from a
 * cache or wraps it, stacks them and emits layoutChanged(). A new text keeps the cache, but a new
 * font or width empties it first, because the breaks depend on both. The queries use binary
 * search, so the lines must stay in order of height and of character.
 */
#include "desktop/teleprompter/player/teleprompter_text_layout.h"

#include <QColor>
#include <QFontMetricsF>
#include <QTextLayout>
#include <cmath>

namespace Webcam {
namespace {

// How strongly a line shows.
constexpr double kRead = 0.2;
constexpr double kBeingRead = 1.0;
constexpr double kToCome = 0.5;

bool isSeparator(QChar letter) {
    return letter == '\n' || letter == '\r' || letter == QChar::LineSeparator ||
           letter == QChar::ParagraphSeparator;
}

/// After a last separator comes an empty paragraph.
std::vector<QStringView> paragraphsOf(QStringView text) {
    std::vector<QStringView> paragraphs;
    while (true) {
        const auto end = std::ranges::find_if(text, isSeparator);
        // The views point into the caller's text, and layOut() gets each paragraph's offset from
        // that pointer.
        paragraphs.emplace_back(text.begin(), end);
        if (end == text.end()) return paragraphs;
        const QStringView rest(end, text.end());
        // A pair counts as one separator: "a\r\nb" gives "a" and "b", with no empty paragraph
        // between them.
        text = rest.sliced(rest.startsWith(u"\r\n") ? 2 : 1);
    }
}

/// A piece of HTML. The weaker it is to show, the closer its colour is to middle grey.
QString colouredRun(QString text, const QColor& colour, double strength) {
    const auto dim = [strength](int part) {
        // Strength 1 keeps the colour. At 0.2 a part of 255 becomes 255 * 0.2 + 0.8 * 128 = 153.4,
        // so 153, and a part of 0 becomes 102.
        return int(std::lround(part * strength + (1 - strength) * 128));
    };
    // The ampersand goes first, or those of the new "&lt;" and "&gt;" would be escaped again.
    text.replace('&', "&amp;").replace('<', "&lt;").replace('>', "&gt;").replace('\n', "<br>");
    const QColor dimmed(dim(colour.red()), dim(colour.green()), dim(colour.blue()));
    return "<font color='" + dimmed.name() + "'>" + text + "</font>";
}

}  // namespace

// Laying out

void TeleprompterTextLayout::setText(const QString& text) {
    if (text == text_) return;
    text_ = text;
    layOut();
}

void TeleprompterTextLayout::setFont(const QString& family, int pixel_size) {
    QFont font(family);
    font.setPixelSize(pixel_size);
    if (std::exchange(font_, font) != font) layOutAnew();
}

void TeleprompterTextLayout::setWidth(double width) {
    // Compared with the last width laid out, so small steps add up: from 300, a width of 300.3 is
    // ignored, but 300.6 after it counts.
    if (std::abs(width - width_) < 0.5) return;
    width_ = width;
    layOutAnew();
}

void TeleprompterTextLayout::layOutAnew() {
    wrapped_.clear();
    layOut();
}

void TeleprompterTextLayout::layOut() {
    lines_.clear();
    // Only paragraphs of the present text are put back, so the cache doesn't grow with every edit.
    const QHash<QString, Lines> known = std::exchange(wrapped_, {});
    if (!text_.isEmpty() && width_ > 0) {
        for (const QStringView view : paragraphsOf(text_)) {
            const QString paragraph = view.toString();
            Lines& lines = wrapped_[paragraph];
            // Empty means not yet met in this pass, as wrap() gives at least one line; a paragraph
            // that recurs is wrapped once.
            if (lines.empty()) lines = known.contains(paragraph) ? known[paragraph] : wrap(paragraph);
            append(lines, int(view.constData() - text_.constData()));
        }
    }
    emit layoutChanged();
}

TeleprompterTextLayout::Lines TeleprompterTextLayout::wrap(const QString& paragraph) const {
    if (paragraph.isEmpty()) return {{.height = QFontMetricsF(font_).height()}};
    QTextOption option(Qt::AlignLeft);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(true);  // As Qt Quick draws text; by other metrics a line may not fit.
    QTextLayout layout(paragraph, font_);
    layout.setTextOption(option);
    Lines lines;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        // The width decides where the line ends, so it is set before length and height are read.
        line.setLineWidth(width_);
        lines.push_back({.start = line.textStart(),
                         .end = line.textStart() + line.textLength(),
                         .height = line.height()});
    }
    layout.endLayout();
    return lines;
}

void TeleprompterTextLayout::append(const Lines& paragraph, int start) {
    for (const Line& line : paragraph)
        lines_.push_back({.start = start + line.start,
                          .end = start + line.end,
                          .y = totalHeight(),
                          .height = line.height});
}

// What lies where

int TeleprompterTextLayout::lineIndexAtY(double y) const {
    const auto line = std::ranges::upper_bound(lines_, y, {}, &Line::bottom);
    return std::min(int(line - lines_.begin()), lineCount() - 1);
}

QVariantList TeleprompterTextLayout::visibleLines(double content_y, double viewport_h, double guide_line_y,
                                                  int buffer_lines) const {
    if (lines_.empty()) return {};
    const double buffer = buffer_lines * lineHeight();
    const double top = content_y - buffer;
    const double bottom = content_y + viewport_h + buffer;
    QVariantList visible;
    for (int index = lineIndexAtY(top), last = lineIndexAtY(bottom); index <= last; ++index) {
        const Line& line = lines_[index];
        // lineIndexAtY() gives the nearest line even when the view lies wholly above or below the
        // text.
        if (line.bottom() < top || line.y > bottom) continue;
        const double alpha = line.bottom() <= guide_line_y ? kRead
                             : line.y <= guide_line_y      ? kBeingRead
                                                           : kToCome;
        visible += QVariantMap{{"index", index},
                               {"text", text_.mid(line.start, line.end - line.start)},
                               {"y", line.y},
                               {"alpha", alpha}};
    }
    return visible;
}

double TeleprompterTextLayout::placeAtY(double y) const {
    if (lines_.empty()) return 0;
    const Line& line = lines_[lineIndexAtY(y)];
    // For a line of characters 30 to 50, at y 40 and 20 high, y = 45 gives 30 + 5 / 20 * 20 = 35.
    return line.start + (y - line.y) / line.height * line.places();
}

double TeleprompterTextLayout::yOfPlace(double place) const {
    if (lines_.empty()) return 0;
    // The first line starts at 0 and the search begins at 0 or more, so there is a line before the
    // one found.
    const Line& line = *std::prev(std::ranges::upper_bound(lines_, std::max(place, 0.0), {}, &Line::start));
    return line.y + (place - line.start) / line.places() * line.height;
}

void TeleprompterTextLayout::updateStyledText(double reading_line_y, const QString& base_color) {
    QString html;
    if (!lines_.empty()) {
        const auto unread = std::ranges::upper_bound(lines_, reading_line_y, {}, &Line::bottom);
        // Line::end leaves out a paragraph's separator, so the line break after the last read line
        // goes into the middle run.
        const qsizetype readEnd = unread == lines_.begin() ? 0 : std::prev(unread)->end;
        const bool onALine = unread != lines_.end() && unread->y <= reading_line_y;
        const qsizetype currentEnd = onALine ? unread->end : text_.size();
        const QColor colour(base_color);
        html = colouredRun(text_.left(readEnd), colour, kRead) +
               colouredRun(text_.mid(readEnd, currentEnd - readEnd), colour, kBeingRead) +
               colouredRun(text_.mid(currentEnd), colour, kToCome);
    }
    if (std::exchange(styledText_, html) != html) emit styledTextChanged();
}

}  // namespace Webcam

#include "moc_teleprompter_text_layout.cpp"
