/*
 * Holds the table of offered fonts and derives from it the file list, the sorted menu and the
 * default font for a language. A font is identified by its file name; its family is that name
 * without the extension, and the label is only for show. The paths come from OverlayHelper, which
 * in turn uses the file list and the default font from here. The remaining functions convert a
 * text's style flags and colour to the form in which they are stored.
 */
#include "desktop/overlays/content/overlay_fonts.h"

#include <QCollator>
#include <QColor>
#include <QFileInfo>

#include "desktop/common/app_settings.h"
#include "desktop/overlays/content/overlay_helper.h"

namespace Webcam {
namespace {

// Both members point to string literals, so an entry can be copied freely.
struct OfferedFont {
    const char* file;
    const char* label;
};

// The file name must match the file in the font folder to the letter. The order doesn't reach the
// menu, which sorts by label, but a search by name takes the first match in this order. The
// defaults per language further down are entries of this table too, so keep both in step when a
// font is removed.
constexpr OfferedFont kFonts[] = {
    {"Alegreya-Black.ttf", "Alegreya-Black"},
    {"Alegreya-ExtraBold.ttf", "Alegreya-ExtraBold"},
    {"Alegreya-Regular.ttf", "Alegreya-Regular"},
    {"AlexBrush-Regular.ttf", "Alex Brush"},
    {"AlibabaPuHuiTi-3-55-Regular.ttf", "阿里巴巴普惠体"},
    {"Anton-Regular.ttf", "Anton"},
    {"Arvo-Bold.ttf", "Arvo-Bold"},
    {"Arvo-Regular.ttf", "Arvo-Regular"},
    {"B612-Regular.ttf", "B612"},
    {"BlackHanSans-Regular.ttf", "Black Han Sans"},
    {"CaveatBrush-Regular.ttf", "Caveat Brush"},
    {"ChillDINGothic_Regular.otf", "寒蝉德黑体"},
    {"ChillReunion_Sans.otf", "寒蝉团圆体"},
    {"ChillRoundFRegular.ttf", "寒蝉全圆体"},
    {"Comfortaa-Regular.ttf", "Comfortaa"},
    {"ComicNeue-Regular.ttf", "Comic Neue"},
    {"DMSans-Bold.ttf", "DM Sans-Bold"},
    {"DMSans-Regular.ttf", "DM Sans-Regular"},
    {"DelaGothicOne-Regular.ttf", "Dela Gothic One"},
    {"DouyinSansBold.otf", "抖音美好体"},
    {"FanWunMing-R.ttf", "繁媛明朝"},
    {"FjallaOne-Regular.ttf", "Fjalla One"},
    {"Fontquan-XinYiJiXiangSong-Regular.ttf", "字体圈欣意吉祥宋"},
    {"JosefinSans-Bold.ttf", "Josefin Sans"},
    {"Jost-900-Black.ttf", "Jost"},
    {"JuliusSansOne-Regular.ttf", "Julius Sans One"},
    {"KingnamypeYuanmoSC-Regular.ttf", "荆南缘默体"},
    {"LINESeedSansKR-Rg.ttf", "LINE Seed KR"},
    {"Lora-Regular.ttf", "Lora"},
    {"MiSans-Regular.ttf", "MiSans"},
    {"Modak-Regular.ttf", "Modak"},
    {"Montserrat-Black.ttf", "Montserrat-Black"},
    {"Montserrat-BlackItalic.ttf", "Montserrat-Black Italic"},
    {"Montserrat-Regular.ttf", "Montserrat-Regular"},
    {"Montserrat-SemiBold.ttf", "Montserrat-SemiBold"},
    {"NotoNaskhArabic-Regular.ttf", "Noto Naskh Arabic"},
    {"NotoSansDevanagari-Regular.ttf", "Noto Sans Devanagari"},
    {"NotoSansThai-Regular.ttf", "Noto Sans Thai"},
    {"Nunito-Black.ttf", "Nunito-Black"},
    {"Nunito-Medium.ttf", "Nunito-Medium"},
    {"OpenSans-Regular.ttf", "Open Sans"},
    {"Orbitron Bold.ttf", "Orbitron"},
    {"Oswald-Bold.ttf", "Oswald"},
    {"Pattaya-Regular-TTF.ttf", "Pattaya"},
    {"PlayfairDisplay-Regular.ttf", "Playfair Display"},
    {"Poppins-Bold.otf", "Poppins-Bold"},
    {"Poppins-Regular.otf", "Poppins-Regular"},
    {"PretendardJP-ExtraBold.otf", "Pretendard JP"},
    {"Quicksand-Bold.ttf", "Quicksand"},
    {"RoadRage-Regular.ttf", "Road Rage"},
    {"Roboto-Bold.ttf", "Roboto-Bold"},
    {"Roboto-Regular.ttf", "Roboto-Regular"},
    {"Rubik-Bold.ttf", "Rubik-Bold"},
    {"Rubik-Regular.ttf", "Rubik-Regular"},
    {"Sacramento-Regular.ttf", "Sacramento"},
    {"SingleDay-Regular.ttf", "Single Day"},
    {"SourceHanSansCN-Regular#1.otf", "思源黑体"},
    {"Tanugo-TTF-Regular.ttf", "Tanugo"},
    {"Ubuntu-R.ttf", "Ubuntu"},
    {"Ultra.ttf", "Ultra"},
    {"WorkSans-Regular.ttf", "Work Sans"},
    {"ZhuqueFangsong-Regular.ttf", "朱雀仿宋"},
    {"庞门正道标题体免费版.ttf", "庞门正道标题体"},
    {"猫啃网糖圆体(测试版)0.12.ttf", "猫啃网糖圆体"},
    {"站酷快乐体 开源版.ttf", "站酷快乐体"},
    {"美呗嘿嘿体（全字库）.ttf", "美呗嘿嘿体"},
    {"荆南波波黑-Bold.ttf", "荆南波波黑"},
};

}  // namespace

// The list is built on the first call and then shared, so the returned reference stays good for
// later callers. Initialising a local static is thread-safe.
const QStringList& overlayFontFiles() {
    static const QStringList files = [] {
        QStringList names;
        for (const OfferedFont& font : kFonts)
            names += font.file;
        return names;
    }();
    return files;
}

QVariantList overlayFontCatalog() {
    // A copy, because the constant table can't be sorted in place.
    std::vector fonts(std::begin(kFonts), std::end(kFonts));
    // QCollator compares by the rules of the locale rather than by character codes. The labels are
    // turned into QString just for the comparison.
    std::ranges::sort(fonts, QCollator(), [](const OfferedFont& font) { return QString(font.label); });
    QVariantList catalog;
    // The family comes from the file and not from the label: "AlexBrush-Regular.ttf" has the
    // family "AlexBrush-Regular" and the label "Alex Brush".
    for (const OfferedFont& font : fonts)
        catalog.append(QVariantMap{{"family", fontFamilyOfPath(font.file)},
                                   {"label", font.label},
                                   {"path", OverlayHelper::fontPathForFile(font.file)}});
    return catalog;
}

// The map is built once, but the language is asked for at each call, so a change of language takes
// effect at once. A language without an entry gets Poppins-Regular.otf.
QString defaultFontFileForLanguage() {
    static const QHash<QString, QString> files{{"Chinese-Simplified", "SourceHanSansCN-Regular#1.otf"},
                                               {"Chinese-Traditional", "SourceHanSansCN-Regular#1.otf"},
                                               {"ja", "PretendardJP-ExtraBold.otf"},
                                               {"ko", "LINESeedSansKR-Rg.ttf"},
                                               {"th", "NotoSansThai-Regular.ttf"},
                                               {"ar", "NotoNaskhArabic-Regular.ttf"},
                                               {"hi", "NotoSansDevanagari-Regular.ttf"}};
    return files.value(AppSettings::instance()->curLanguage(), "Poppins-Regular.otf");
}

QString defaultFontPath() {
    return OverlayHelper::fontPathForFile(defaultFontFileForLanguage());
}

QString fontFileOfPath(const QString& path) {
    // Without a separator both searches give -1, and the text is taken from 0, which is all of it.
    // In "C:\x\Lora-Regular.ttf" the last separator is at 4, so the name starts at 5.
    return path.mid(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

QString fontFamilyOfPath(const QString& path) {
    // Only the last extension goes, so a name with a dot inside, such as one ending in "0.12.ttf",
    // keeps its "0.12". The folder is cut off first because QFileInfo doesn't take a backslash for
    // a separator on every system.
    return QFileInfo(path.isEmpty() ? defaultFontFileForLanguage() : fontFileOfPath(path)).completeBaseName();
}

int composeFontStyle(bool bold, bool italic, bool underline) {
    // Indexed by bold, italic, underline. 0 is plain, 1 bold, 2 italic, 3 underlined, 4 bold
    // italic, 5 bold underlined, 6 italic underlined and 7 all three. They are not bit flags: bold
    // and italic give 4, not 1 + 2.
    constexpr int kStyles[2][2][2] = {{{0, 3}, {2, 6}}, {{1, 5}, {4, 7}}};
    return kStyles[bold][italic][underline];
}

int normalizeFontStyle(int style) {
    // All three flags give the highest style, 7, and the numbers from 0 have no gaps, so a range
    // test is enough: 8 and -1 both become 0.
    return style >= 0 && style <= composeFontStyle(true, true, true) ? style : 0;
}

QString colorNameFromVariant(const QVariant& value, const QString& fallback) {
    // QVariant also converts text that names a colour, so "red" comes back as "#FF0000".
    // QColor::name() leaves out the alpha value.
    if (const auto color = value.value<QColor>(); color.isValid()) return color.name().toUpper();
    const QString text = value.toString().trimmed();
    return text.isEmpty() ? fallback : text;
}

}  // namespace Webcam
