#include "desktop/hotkeys/hotkey_text.h"

#include <QStringList>
#include <algorithm>

namespace Webcam {
namespace {

using platform::Key;
using platform::keyAfter;

const QString kSeparator = QStringLiteral(" + ");
const QString kEscape = QStringLiteral("Escape");
constexpr int kMostParts = 5;

/// In canonical order, each with its usual name first.
const QList<QStringList> kModifiers{{"Ctrl", "Control"}, {"Shift"}, {"Alt", "Option"}, {"Meta", "Command"}};
/// In the order of their keys.
const QStringList kArrows{"Left", "Up", "Right", "Down"};

bool names(const QStringList& spellings, const QString& part) {
    return spellings.contains(part, Qt::CaseInsensitive);
}

QStringList partsOf(const QString& text) {
    QStringList parts;
    for (const QString& piece : text.split(kSeparator))
        if (!piece.trimmed().isEmpty()) parts += piece.trimmed();
    return parts;
}

/// The canonical modifiers of all parts but the last, and then the main key.
QString joined(QStringList parts, const QString& mainKey) {
    parts.removeLast();
    QStringList result;
    for (const QStringList& spellings : kModifiers) {
        if (std::ranges::any_of(parts, [&](const QString& part) { return names(spellings, part); }))
            result += spellings.first();
    }
    return (result << mainKey).join(kSeparator);
}

bool between(Key key, Key first, Key last) {
    return key >= first && key <= last;
}

int placeOf(Key key, Key first) {
    return static_cast<int>(key) - static_cast<int>(first);
}

}  // namespace

bool isModifierName(const QString& part) {
    return std::ranges::any_of(
        kModifiers, [&](const QStringList& spellings) { return names(spellings, part.trimmed()); });
}

QString normalizeKeyName(const QString& part) {
    const QString name = part.trimmed();
    for (const QString& word : kArrows + QStringList(kEscape))
        if (word.compare(name, Qt::CaseInsensitive) == 0) return word;
    if (name.size() != 1) return {};
    const QChar sign = name[0].toUpper();
    const bool taken =
        (sign >= u'A' && sign <= u'Z') || (sign >= u'0' && sign <= u'9') || sign == u'+' || sign == u'-';
    return taken ? QString(sign) : QString();
}

bool isValidHotkeyText(const QString& text) {
    if (text.trimmed().isEmpty()) return true;
    QStringList parts = partsOf(text.toLower());
    if (parts.isEmpty() || parts.size() > kMostParts) return false;
    const QString mainKey = normalizeKeyName(parts.takeLast());
    if (parts.isEmpty()) return mainKey == kEscape;
    return !mainKey.isEmpty() && std::ranges::all_of(parts, isModifierName) && parts.removeDuplicates() == 0;
}

QString canonicalHotkeyText(const QString& text) {
    const QStringList parts = partsOf(text);
    return parts.isEmpty() ? text.trimmed() : joined(parts, normalizeKeyName(parts.last()));
}

QString comparableHotkeyText(const QString& text) {
    const QStringList parts = partsOf(text);
    return parts.isEmpty() ? text.trimmed() : joined(parts, parts.last());
}

QString mainKeyOf(const QString& text) {
    return text.section(' ', -1);
}

QString VirtualKeyName(Key key) {
    if (between(key, Key::Left, Key::Down)) return kArrows[placeOf(key, Key::Left)];
    if (between(key, Key::Digit0, Key::Digit9) || between(key, Key::A, Key::Z))
        return QChar(static_cast<int>(key));
    if (between(key, Key::Pad0, Key::Pad9)) return QString::number(placeOf(key, Key::Pad0));
    if (key == Key::Plus || key == Key::PadPlus) return "+";
    if (key == Key::Minus || key == Key::PadMinus) return "-";
    return {};
}

QString hotkeyTextOf(platform::Modifiers held, Key key) {
    QStringList parts;
    if (held.control) parts += "Ctrl";
    if (held.shift) parts += "Shift";
    if (held.alt) parts += "Alt";
    return (parts << VirtualKeyName(key)).join(kSeparator);
}

platform::Modifiers HotkeyModifiers(const QString& text) {
    return {.control = text.contains("Ctrl"), .shift = text.contains("Shift"), .alt = text.contains("Alt")};
}

std::vector<Key> HotkeyVirtualKeys(const QString& text) {
    const QString name = mainKeyOf(text.trimmed());
    if (text.contains("Meta")) return {};
    if (kArrows.contains(name)) return {keyAfter(Key::Left, static_cast<int>(kArrows.indexOf(name)))};
    if (name.size() != 1) return {};
    const char sign = name[0].toLatin1();
    if (sign == '+') return {Key::Plus};
    if (sign == '-') return {Key::Minus, Key::PadMinus};
    if (sign >= '0' && sign <= '9')
        return {keyAfter(Key::Pad0, sign - '0'), keyAfter(Key::Digit0, sign - '0')};
    if (sign >= 'A' && sign <= 'Z') return {keyAfter(Key::A, sign - 'A')};
    return {};
}

}  // namespace Webcam
