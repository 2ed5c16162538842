/*
 * Makes names for new and copied overlays and shortens text to the permitted length. Both naming
 * functions build a translated pattern, search the names of the other overlays for the highest
 * number used with it, and take the next one. Gaps aren't filled: after 1 and 3 comes 4.
 */
#include "desktop/overlays/content/overlay_names.h"

#include "desktop/common/kor_translator.h"

namespace Webcam {
namespace {

QString translated(const QString& key) {
    return KorTranslator::instance()->translateText(key);
}

/// 0 unless the name is the prefix and a positive number.
qint64 numberAfter(const QString& prefix, const QString& name) {
    // toInt() gives 0 for text that isn't a number or doesn't fit an int, and the maximum turns
    // negative numbers into 0 too.
    return name.startsWith(prefix) ? std::max(name.mid(prefix.size()).toInt(), 0) : 0;
}

}  // namespace

QString cutToContentLength(const QString& text) {
    if (text.size() <= kMaxOverlayContentLength) return text;
    // Characters outside the basic plane take two UTF-16 units. If the 50th unit is the first half
    // of such a pair, the cut falls one earlier and leaves 49.
    const bool splitsPair = text[kMaxOverlayContentLength - 1].isHighSurrogate();
    return text.left(kMaxOverlayContentLength - (splitsPair ? 1 : 0));
}

const char* overlayTypeWord(OverlayKind::Type type) {
    switch (type) {
        case OverlayKind::Image:
            return "image";
        case OverlayKind::Video:
            return "video";
        case OverlayKind::Text:
        case OverlayKind::Other:
            break;
    }
    return "text";
}

QString defaultItemName(OverlayKind::Type type, std::span<const OverlayItemData> others) {
    const QString pattern =
        type == OverlayKind::Other ? QString("贴片%1") : translated(overlayTypeWord(type) + QString("%1"));
    // With the number left blank the pattern yields the text before it, which relies on %1
    // standing last in the translation.
    const QString prefix = pattern.arg(QString());
    qint64 highest = 0;
    for (const OverlayItemData& other : others)
        if (other.type == type) highest = std::max(highest, numberAfter(prefix, other.name));
    return pattern.arg(highest + 1);
}

QString copyItemName(const OverlayItemData& source, std::span<const OverlayItemData> others) {
    const QString word = overlayTypeWord(source.type);
    // A source with a blank name is called by the translated word for its type.
    const QString base = source.name.trimmed().isEmpty() ? translated(word) : source.name.trimmed();
    const QString pattern = translated(word + "_overlay_copy_%1%2");
    const QString bare = pattern.arg(base, QString());
    qint64 highest = 0;
    // The copy without a number counts as the first, so the next is 2. Unlike in
    // defaultItemName(), overlays of every type count here.
    for (const OverlayItemData& other : others)
        highest = std::max(highest, other.name == bare ? 1 : numberAfter(bare + ' ', other.name));
    return cutToContentLength(highest == 0 ? bare : pattern.arg(base, ' ' + QString::number(highest + 1)));
}

}  // namespace Webcam
