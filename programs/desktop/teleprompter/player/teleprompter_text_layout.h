#pragma once

#include <QFont>
#include <QHash>
#include <QObject>
#include <QVariantList>
#include <vector>

namespace Webcam {

/// Breaks a text into the player's lines, and tells which of them lie where. Every height is in pixels from
/// the top of the text.
class TeleprompterTextLayout : public QObject {
    Q_OBJECT
    Q_PROPERTY(double totalHeight READ totalHeight NOTIFY layoutChanged)
    /// The average, since a line with letters from another font may be higher.
    Q_PROPERTY(double lineHeight READ lineHeight NOTIFY layoutChanged)
    Q_PROPERTY(int lineCount READ lineCount NOTIFY layoutChanged)

    // No view reads this; its name is kept.
    Q_PROPERTY(QString styledText READ styledText NOTIFY styledTextChanged)

public:
    double totalHeight() const { return lines_.empty() ? 0 : lines_.back().bottom(); }
    double lineHeight() const { return lines_.empty() ? 0 : totalHeight() / lineCount(); }
    int lineCount() const { return int(lines_.size()); }
    QString styledText() const { return styledText_; }

    /// Only paragraphs that the former text didn't have are broken anew.
    Q_INVOKABLE void setText(const QString& text);
    Q_INVOKABLE void setFont(const QString& family, int pixel_size);
    /// A change of less than half a pixel is ignored.
    Q_INVOKABLE void setWidth(double width);

    /// The lines in a view, and up to `buffer_lines` above and below it. Each is a map of its "index", "text"
    /// and "y", and of an "alpha" that shows it as read, being read or still to come.
    Q_INVOKABLE QVariantList visibleLines(double content_y, double viewport_h, double guide_line_y,
                                          int buffer_lines) const;

    /// A height as a place in the text, which stays true when font or width change, and the way back. The
    /// place counts characters, with fractions.
    Q_INVOKABLE double placeAtY(double y) const;
    Q_INVOKABLE double yOfPlace(double place) const;

    // No view calls these; their names are kept.
    /// The nearest line; -1 when there is none.
    Q_INVOKABLE int lineIndexAtY(double y) const;
    /// Makes styledText: the whole text as HTML, in paler colours before and after the line being read.
    Q_INVOKABLE void updateStyledText(double reading_line_y, const QString& base_color);

signals:
    void layoutChanged();
    void styledTextChanged();

private:
    struct Line {
        int start = 0;
        int end = 0;  ///< Behind the blanks at which it was broken, before a paragraph's separator.
        double y = 0;
        double height = 0;

        [[nodiscard]] double bottom() const { return y + height; }
        /// An empty line counts as one character, its separator.
        [[nodiscard]] int places() const { return std::max(end - start, 1); }
    };
    using Lines = std::vector<Line>;

    void layOutAnew();
    void layOut();
    [[nodiscard]] Lines wrap(const QString& paragraph) const;
    void append(const Lines& paragraph, int start);

    QString text_;
    QString styledText_;
    QFont font_;
    double width_ = 300;
    Lines lines_;
    /// The lines of each paragraph of the text, counted from its own beginning.
    QHash<QString, Lines> wrapped_;
};

}  // namespace Webcam
