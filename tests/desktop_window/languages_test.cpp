/*
 * Puts the program through its languages and looks for letters that its fonts lack, texts that are
 * cut, and Arabic texts that begin on the wrong side. speak() changes the language of the running
 * program, which stays until the next call. The collectors then walk the tree of visible items and
 * gather the offending texts, so an empty list is a pass and a failure names the texts.
 */
#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRawFont>

#include "controls_fixture.h"

using namespace Webcam;

namespace {

// speak() passes these on as they stand. Their number must match that of the translation tables,
// so a new table needs an entry here too.
const QStringList kLanguages{"English",
                             "Chinese-Simplified",
                             "Chinese-Traditional",
                             "ja",
                             "de",
                             "es",
                             "fr",
                             "it",
                             "ko",
                             "ru",
                             "pt",
                             "ar",
                             "ms",
                             "id",
                             "th",
                             "hi",
                             "nl",
                             "vi",
                             "pl",
                             "tr"};

void speak(const RunningProgram& app, const QString& language) {
    // The comma makes one expression of both parts. The language is set first, so that it is
    // already the new one when the change is announced.
    app.evaluate(
        QString("Webcam.Settings.curLanguage = '%1', Webcam.QmlHelper.languageChangedApp()").arg(language));
}

/// How far the space may stick out at which a line was wrapped.
constexpr double kSpace = 5;

/// The texts that show, but not whole. A device's name may be cut: the user finds it in the tooltip.
void listCutTexts(const QQuickItem& item, QStringList& found) {
    // Leaves out the whole branch, since the children of a hidden item don't show either.
    if (!item.isVisible() || item.opacity() == 0) return;
    const QString text = item.property("text").toString();
    // Qt keeps this class private, so it is known by name and read through properties. A text is
    // cut if it was shortened or if it is wider than its item: in an item of 95, a width of 100
    // still passes and 101 doesn't.
    if (item.inherits("QQuickText") && !text.contains("Ostrel") &&
        (item.property("truncated").toBool() ||
         item.property("contentWidth").toDouble() > item.width() + kSpace))
        found += text;
    for (const QQuickItem* child : item.childItems())
        listCutTexts(*child, found);
}

/// Those of one view, or of all windows.
QStringList cutTexts(const RunningProgram& app, const QString& view) {
    QStringList cut;
    if (!view.isEmpty()) {
        listCutTexts(app.item(view), cut);
        return cut;
    }
    // Popups can be windows of their own, so the main window alone wouldn't do.
    for (const QWindow* window : QGuiApplication::topLevelWindows())
        if (const auto* shown = qobject_cast<const QQuickWindow*>(window); shown && shown->isVisible())
            listCutTexts(*shown->contentItem(), cut);
    return cut;
}

void expectWholeTexts(const RunningProgram& app, const QString& view = {}) {
    for (const QString& language : kLanguages) {
        speak(app, language);
        // Filled anew by each try, so that a failure lists what was still cut at the end and not
        // what was cut before the layout settled.
        QStringList cut;
        EXPECT_TRUE(eventually([&] {
            QTest::qWait(20);  // Layouts are made with the next frame.
            cut = cutTexts(app, view);
            return cut.isEmpty();
        })) << language.toStdString()
            << ": " << cut.join(" | ").toStdString();
    }
}

/// The texts that begin at the left, as if the language weren't read from the right.
void listLeftTexts(const QQuickItem& item, QStringList& found) {
    if (!item.isVisible() || item.opacity() == 0) return;
    const QString text = item.property("text").toString();
    // A text that fills its item looks the same from either side, so only one with room to spare
    // can be judged.
    const bool hasRoom = item.property("contentWidth").toDouble() + kSpace < item.width();
    const auto isLeft = [&](const char* alignment) {
        return item.property(alignment).toInt() == Qt::AlignLeft;
    };
    // The effective alignment is the one after mirroring. Both must be left: a text set to the
    // right that mirroring brings to the left is as it should be.
    if (item.inherits("QQuickText") && text != "" && hasRoom && isLeft("horizontalAlignment") &&
        isLeft("effectiveHorizontalAlignment"))
        found += text;
    for (const QQuickItem* child : item.childItems())
        listLeftTexts(*child, found);
}

TEST(Languages, HaveEachLetterInTheProgramsOwnFonts) {
    std::vector<QRawFont> fonts;
    for (const QFileInfo& font : QDir(":/font").entryInfoList()) {
        fonts.emplace_back(font.filePath(), 13);
        // A font that failed to load supports no letter at all. The space shows this here, before
        // it turns up as missing letters in the tables.
        EXPECT_TRUE(fonts.back().supportsCharacter(' ')) << font.fileName().toStdString();
    }
    const QDir folder(QCoreApplication::applicationDirPath() + "/translations");
    const QFileInfoList tables = folder.entryInfoList({"*.json"});
    EXPECT_EQ(tables.size(), kLanguages.size());
    for (const QFileInfo& table : tables) {
        QFile file(table.filePath());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        QString missing;
        for (const QJsonValue text : QJsonDocument::fromJson(file.readAll()).object())
            for (const QChar letter : text.toString())
                if (letter.isPrint() && std::ranges::none_of(fonts, [&](const QRawFont& font) {
                        // One font with the letter is enough. Line breaks and other control
                        // characters were left out by isPrint().
                        return font.supportsCharacter(letter);
                    }))
                    missing += letter;
        EXPECT_EQ(missing.toStdString(), "") << table.fileName().toStdString();
    }
}

TEST(Languages, FitIntoTheMainWindowAndThePreferences) {
    const ControlledProgram app;
    expectWholeTexts(app);
    // Texts in a closed section aren't visible and would be passed over, so each section is opened
    // and the whole window is checked again.
    for (const char* section : {"imageSection", "effectSection"}) {
        QMetaObject::invokeMethod(&app.item(section), "expand");
        expectWholeTexts(app);
    }
    app.evaluate("Views.softwareSettings.open()");
    for (const char* page : {"VideoSettings", "AudioSettings", "HotKeySettings", "About"}) {
        SCOPED_TRACE(page);
        app.item("SettingLeftPane").setProperty("path", QString("%1.qml").arg(page));
        ASSERT_TRUE(app.shows(page));
        expectWholeTexts(app);
    }
}

TEST(Languages, LeaveTheSignInItsMarginInTheTitleBar) {
    const RunningProgram app({.prepare = [](const ScratchPc& pc, AppSettings&) {
        const std::string pages = "community=https://community\nlogin=https://account\n";
        // Both sections get the same pages, so the test doesn't depend on which of them is read.
        pc.write("pc/services.ini", "[china]\n" + pages + "[other]\n" + pages);
    }});
    const auto extent = [&](const char* view) {
        const QQuickItem& item = app.item(view);
        return item.mapRectToScene(item.boundingRect());
    };
    for (const QString& language : kLanguages) {
        speak(app, language);
        const QRectF panel = extent("rightPanel"), button = extent("accountButton");
        // The edge that faces the rest of the window: the panel stands at the right, but in Arabic
        // at the left.
        const double edge = language == "ar" ? panel.right() : panel.left();
        // The button may lie on either side of the edge. With the edge at 1000 and a button from
        // 900 to 990, the differences are -100 and 10, and the larger is the gap. If the edge runs
        // through the button, both are negative and the check fails.
        EXPECT_GE(std::max(button.left() - edge, edge - button.right()), 4) << language.toStdString();
        app.screenshot("title_bar_" + language);
    }
}

TEST(Languages, FitIntoEachPopUp) {
    const ControlledProgram app;
    // All are opened together, so that one pass through the languages covers them.
    for (QObject* popup : app.all("LazyPopup"))
        QMetaObject::invokeMethod(popup, "open", Q_ARG(QVariant, {}));
    for (QObject* menu : app.all("DefSlideUpPopup")) {
        QVariant popup;
        // The menu hands out its popup through this call, and only that object can be opened.
        QMetaObject::invokeMethod(menu, "madePopup", Q_RETURN_ARG(QVariant, popup));
        QMetaObject::invokeMethod(popup.value<QObject*>(), "open");
    }
    expectWholeTexts(app);

    // The pass above ended with another language, so Arabic has to be set again before the sides
    // are checked.
    speak(app, "ar");
    QStringList left;
    for (const QWindow* window : QGuiApplication::topLevelWindows())
        if (const auto* shown = qobject_cast<const QQuickWindow*>(window); shown && shown->isVisible())
            listLeftTexts(*shown->contentItem(), left);
    EXPECT_TRUE(left.isEmpty()) << left.join(" | ").toStdString();
}

TEST(Languages, FitIntoTheFormatMenuOfTheFirstModel) {
    const ControlledProgram app({"--camera", "4c01"});
    app.click("formatMenu");
    expectWholeTexts(app, "FormatPop");
}

TEST(Languages, ReachANoticeThatShowsAlready) {
    const ControlledProgram app;
    // The notice stays up while the language changes, so its text must be made again from the key
    // and the value 3.
    app.evaluate("Views.notify('overlay_clear_%1_toast', { value: '3', milliseconds: 0 })");
    ASSERT_TRUE(app.shows("Overlays removed: 3"));
    speak(app, "de");
    EXPECT_TRUE(app.shows("Entfernte Overlays: 3"));
    app.evaluate("Views.dismiss('overlay_clear_%1_toast')");
    EXPECT_TRUE(app.hides("Entfernte Overlays: 3"));
}

TEST(Languages, ArabicRunsFromTheRightButThePictureDoesNot) {
    const ControlledProgram app;
    const auto leftOf = [&](const char* view) { return app.item(view).mapToScene({}).x(); };
    EXPECT_LT(leftOf("modeButtons"), leftOf("rightPanel"));
    speak(app, "ar");
    // Waits for the mirrored layout, as the positions compared below would otherwise be the old
    // ones.
    EXPECT_TRUE(eventually([&] { return leftOf("rightPanel") == 0; }));
    EXPECT_LT(leftOf("recordButton"), leftOf("microphoneButton"));
    // The button that turns left must stay at the left, because the pad stands for directions in
    // the picture, which isn't mirrored.
    EXPECT_LT(leftOf("DirectionPad/التدوير إلى اليسار"), leftOf("DirectionPad/التدوير إلى اليمين"));
}

}  // namespace
