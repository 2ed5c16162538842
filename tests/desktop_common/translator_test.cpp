/*
 * Checks how KorTranslator finds its texts: from tables loaded by hand, from the tables shipped
 * with the program and from downloaded ones. Downloads are imitated by writing a table to the
 * translation folder before the language is changed. A change also reaches the settings, the
 * languageChanged signal and the registered listeners, which the tests watch.
 */
#include <QDir>
#include <QFile>
#include <QSignalSpy>

#include <gtest/gtest.h>

#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/path_helper.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

class TranslatorTest : public testing::Test {
protected:
    /// As if it had been downloaded.
    static QString table(const QString& name, const QByteArray& text) {
        QDir().mkpath(PathHelper::GetTranslationDir());
        QFile file(PathHelper::GetTranslationDir() + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        // The file is closed on return, so the table is complete before load() or a change of
        // language reads it.
        return file.fileName();
    }

    // The scratch PC comes first, so that the translator and the settings find its folders.
    ScratchPc pc;
    KorTranslator translator;
    AppSettings settings;
};

TEST_F(TranslatorTest, ShowsKeysUntilATableHasTheirText) {
    EXPECT_TRUE(translator.isEmpty());
    // A missing text shows as its key, so a gap stays visible instead of leaving an empty label.
    EXPECT_EQ(translator.translateText("pop_ok"), "pop_ok");
    ASSERT_TRUE(translator.load(table("a.json", R"({"pop_ok": "Gut", "number": 3})")));
    EXPECT_EQ(translator.Str("pop_ok"), "Gut");
    EXPECT_EQ(translator.translate("Any", "pop_ok"), "Gut");
    // The key exists but its value is no text, which gives empty text and not the key.
    EXPECT_EQ(translator.translateText("number"), "");

    ASSERT_TRUE(translator.load(table("b.json", R"({"pop_cancel": "Abbrechen"})")));
    EXPECT_EQ(translator.translateText("pop_ok"), "Gut") << "a later table only adds";

    EXPECT_FALSE(translator.load("/nowhere.json"));
    // Cut off in the middle. It must fail as a whole, without "Half" taking the place of "Gut".
    EXPECT_FALSE(translator.load(table("c.json", R"({"pop_ok": "Half)")));
    // Valid JSON but a list, not a table: it loads and adds nothing.
    EXPECT_TRUE(translator.load(table("d.json", R"(["pop_ok"])")));
    EXPECT_EQ(translator.translateText("pop_ok"), "Gut");
}

TEST_F(TranslatorTest, ALanguageWithoutATableIsEnglish) {
    translator.onChangeLanguage("Chinese-Simplified");
    // Makes sure that another language is loaded, or the "Cancel" below could simply be left over.
    ASSERT_NE(translator.translateText("pop_cancel"), "Cancel");
    translator.onChangeLanguage("eo");
    EXPECT_EQ(translator.translateText("pop_cancel"), "Cancel");
    // The settings keep the language that was chosen, even though its texts are English.
    EXPECT_EQ(settings.curLanguage(), "eo");
}

TEST_F(TranslatorTest, ABadDownloadDoesNotTakeAShippedLanguageAway) {
    // The first download can't be read and the second lacks pop_cancel. In both cases the shipped
    // table must supply that text.
    for (const char* downloaded : {"{damaged", R"({"pop_ok": "A table with gaps"})"}) {
        table("zh-CN.json", downloaded);
        // Leaves the language first, so that the next line is a real change and loads the tables
        // again.
        translator.onChangeLanguage("English");
        translator.onChangeLanguage("Chinese-Simplified");
        EXPECT_EQ(translator.translateText("pop_cancel"), "取消") << downloaded;
    }
    // From the second download, whose texts go over the shipped ones where it has them.
    EXPECT_EQ(translator.translateText("pop_ok"), "A table with gaps");
}

// Counts the calls, so a test can tell one update from none or two.
struct Listener : IDynamicUpdate {
    void UpdateTranslation() override { ++calls; }
    int calls = 0;
};

TEST_F(TranslatorTest, ChangesTheLanguageWhileTheProgramRuns) {
    Listener replaced, listener;
    translator.RegisterDynamicUpdate("Tray", &replaced);
    // The same name again replaces the first listener, so just this one is told of the change.
    translator.RegisterDynamicUpdate("Tray", &listener);
    QSignalSpy changed(&translator, &KorTranslator::languageChanged);

    table("fr-FR.json", R"({"pop_ok": "Bien"})");
    translator.onChangeLanguage("fr");
    EXPECT_EQ(translator.translateText("pop_ok"), "Bien");
    EXPECT_EQ(settings.curLanguage(), "fr");
    EXPECT_EQ(changed.count(), 1);
    EXPECT_EQ(listener.calls, 1);
    EXPECT_EQ(replaced.calls, 0);

    settings.setTranslationVersion("7");
    // An empty language is ignored: the language, the signal count and the version stay as they
    // are.
    translator.onChangeLanguage("");
    EXPECT_EQ(settings.curLanguage(), "fr");
    EXPECT_EQ(changed.count(), 1);
    EXPECT_EQ(settings.getTranslationVersion(), "7");
    translator.onChangeLanguage("ko");  // Shipped, but not downloaded yet.
    // An empty version no longer matches a downloaded one, which is what makes the new language's
    // table be fetched.
    EXPECT_EQ(settings.getTranslationVersion(), "") << "to be downloaded again";
}

}  // namespace
