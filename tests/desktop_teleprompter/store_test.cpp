/*
 * Tests the store of the teleprompter's scripts and settings: its list and current script, its two
 * JSON files, and the import of text files. Edits change the memory at once and reach the disk
 * later or with flush(), so the tests of files start a store anew or open a second one to see what
 * was really written. An import reads on a worker thread and delivers its result through the event
 * loop, which is why those tests wait for the import state to change.
 */
#include <QJsonDocument>
#include <QSignalSpy>

#include "support/full_disk.h"
#include "teleprompter_test.h"

using namespace Webcam;
using Store = TeleprompterManager;
using testing::ElementsAre;

namespace {

class Scripts : public TeleprompterTest {
protected:
    std::vector<int> ids() {
        std::vector<int> all;
        for (const TeleprompterScript& script : store().scripts())
            all.push_back(script.id);
        return all;
    }
};

TEST_F(Scripts, TakeTheSmallestFreeIdAndStandNewestFirst) {
    // Scripts 1 and 2 were created at the same time, so the higher ID goes first, and script 4 is
    // the oldest. The current ID 9 doesn't exist, and the first row takes its place.
    restart({{"scripts.json", R"({"currentScriptId": 9, "scripts": [{"id": 1, "createdAt": 7},
                                  {"id": 4, "createdAt": 5}, {"id": 2, "createdAt": 7}]})"}});
    EXPECT_THAT(ids(), ElementsAre(2, 1, 4));
    EXPECT_EQ(store().currentScriptId(), 2);

    const QSignalSpy moved(&store(), &Store::currentIndexChanged);
    // IDs 1, 2 and 4 are taken, so the gap at 3 is filled. The blank title is replaced by one made
    // from the ID.
    EXPECT_EQ(store().createScript("  ", ""), 3);
    EXPECT_THAT(ids(), ElementsAre(3, 2, 1, 4));
    EXPECT_EQ(store().currentScript()->title, "Script 3");
    EXPECT_EQ(moved, QList<QVariantList>({{0, 0}})) << "another script, though the same row";
}

TEST_F(Scripts, KeepTheCurrentOneWhenAnotherIsDeleted) {
    for (int count = 0; count < 4; ++count)
        store().createScript({}, {});
    // The list reads 4, 3, 2, 1, so this selects row 3. The spy comes afterwards and doesn't see
    // it.
    store().selectScript(1);
    const QSignalSpy moved(&store(), &Store::currentIndexChanged);

    EXPECT_TRUE(store().selectScript(1));
    EXPECT_TRUE(store().deleteScript(4));
    EXPECT_FALSE(store().deleteScript(4) || store().selectScript(4) || store().renameScript(4, "gone"));
    EXPECT_EQ(store().currentScriptId(), 1);
    // Deleting script 4 moved the current one from row 3 to row 2, but it is still the same
    // script, so nothing is announced.
    EXPECT_TRUE(moved.isEmpty());

    for (const int id : {1, 2, 3})
        store().deleteScript(id);
    // Deleting script 1 passes the selection from row 2 to row 0, which is script 3. Deleting
    // script 2 doesn't touch it, and deleting the last script leaves -1.
    EXPECT_EQ(moved, QList<QVariantList>({{2, 0}, {0, -1}}));
}

TEST_F(Scripts, GetPlainLineFeedsAndAreCutToTheLimit) {
    const QString tooLong(150000, 'x');
    const QSignalSpy updated(&store(), &Store::scriptUpdated);
    const QSignalSpy clipped(&store(), &Store::scriptContentClipped);
    const int id = store().createScript("long", tooLong);
    EXPECT_EQ(store().currentScript()->content.size(), 100000);
    EXPECT_TRUE(clipped.isEmpty());

    // The pasted text is cut to the 100000 characters that the script already holds, and the title
    // below is the same once trimmed. So the cut is reported, but no update.
    store().updateScriptContent(id, tooLong, Store::SourcePaste);
    store().renameScript(id, " long ");
    EXPECT_EQ(clipped, QList<QVariantList>({{id, int(Store::SourcePaste)}}));
    EXPECT_TRUE(updated.isEmpty());

    store().updateScriptContent(id, "a\r\nb\r\nc\rd", Store::SourceManualInput);
    EXPECT_EQ(store().currentScript()->content, "a\nb\nc\nd");
    EXPECT_EQ(updated.size(), 1);
}

TEST_F(Scripts, HaveAPreviewOfOneLineAndAReadingTime) {
    const QString eighty(80, 'x');
    EXPECT_EQ(Store::contentPreview("\n one \n\t two  "), "one two");
    // Blanks at the end don't count as more text, so exactly 80 characters get no dots.
    EXPECT_EQ(Store::contentPreview(eighty + " \n"), eighty);
    EXPECT_EQ(Store::contentPreview(eighty + " y"), eighty + "...");
    EXPECT_EQ(Store::estimatedDurationSec(""), 0);
    EXPECT_EQ(Store::estimatedDurationSec("five!"), 2);
}

using Files = Scripts;

TEST_F(Files, AreWrittenByThemselvesAndBringEverythingBack) {
    const int first = store().createScript("Grüße", "一\ntwo");
    store().createScript("other", {});
    store().selectScript(first);
    store().setScrollSpeed(2);
    store().setCountdownEnabled(false);
    store().setCountdownSec(7);
    store().setGuideLineEnabled(false);
    store().setLoopEnabled(true);
    store().setPlayerAlwaysOnTop(false);
    store().setFontSize(60);
    store().setTextColor("#FF6B8A");
    store().setBackgroundColor("#000000");
    store().setBackgroundOpacity(0.25);
    EXPECT_FALSE(QFile::exists(path("scripts.json"))) << "not at each change";
    // Renames a script at every poll. If each edit started the wait for writing again, the file
    // would never appear.
    ASSERT_TRUE(eventually([&, edits = 0]() mutable {
        store().renameScript(2, QString::number(++edits));
        return QFile::exists(path("setting.json"));
    })) << "though the user makes no pause";

    // Reads the files while the first store is still there, so it sees only what has reached the
    // disk. The title of script 2 isn't compared, because it was changing until the end.
    const Store other;
    EXPECT_EQ(other.settings(),
              (TeleprompterSettings{2, false, 7, false, true, 60, "#FF6B8A", "#000000", 0.25, false}));
    ASSERT_EQ(other.scripts().size(), 2);
    EXPECT_EQ(other.currentScript()->title, "Grüße");
    EXPECT_EQ(other.currentScript()->content, "一\ntwo");
    EXPECT_EQ(other.currentScript()->createdAt, store().currentScript()->createdAt);
}

TEST_F(Files, MayHoldOddValues) {
    // Numbers out of range are moved to the nearest limit, for example a speed of 5 to 2.5 and a
    // font size of 10 to 24. Text in place of the countdown switch reads as false. Fields not
    // named in the expected settings must have their defaults.
    restart({{"setting.json",
              R"({"settings": {"scrollSpeed": 5, "fontSize": 10, "backgroundOpacity": -1, "textColor": "",
                                  "countdownSec": -4, "playerAlwaysOnTop": "no", "countdownEnabled": "yes"}})"},
             {"scripts.json", R"({"scripts": [{"title": "no id"}, 3, {"id": -2}, {"id": 5, "createdAt": -5},
                                  {"id": "7", "title": " ", "content": "a\r", "createdAt": "123"}]})"}});
    EXPECT_EQ(store().settings(), (TeleprompterSettings{.scrollSpeed = 2.5,
                                                        .countdownEnabled = false,
                                                        .countdownSec = 0,
                                                        .fontSize = 24,
                                                        .backgroundOpacity = 0}));
    // Entries without an ID, with a negative one or that aren't objects are dropped. The ID "7" is
    // text and reads as 0, whereas the time "123" is accepted as a number, which puts this script
    // before the one whose negative time became 0.
    ASSERT_THAT(ids(), ElementsAre(0, 5));
    EXPECT_EQ(store().findScript(0)->title, "Script 0");
    // Line ends are made uniform when a script is edited, not when it is loaded.
    EXPECT_EQ(store().findScript(0)->content, "a\r");
    EXPECT_EQ(store().findScript(0)->createdAt, 123);
    EXPECT_EQ(store().findScript(5)->createdAt, 0);
}

TEST_F(Files, ThatAreDamagedAreNeverOverwritten) {
    // One file breaks off in the middle of a text; the other is valid JSON, but not an object.
    restart({{"scripts.json", R"({"scripts": [{"id": 1, "content": "a year's wo)"}, {"setting.json", "[]"}});
    EXPECT_FALSE(store().hasScripts());
    restart({{"scripts.json", "damaged again"}});
    restart({{"scripts.json", R"({"scripts": {"1": "of another form"}})"}});
    // Script 1 can be read and is loaded, but the entry without an ID would be lost at the next
    // write, so this file is kept aside as well.
    restart({{"scripts.json", R"({"scripts": [{"uid": "a", "text": "of a later version"}, {"id": 1}]})"}});
    EXPECT_THAT(ids(), ElementsAre(1));
    // Writes a new scripts.json, after which the four earlier contents must still exist, each
    // under a name of its own.
    store().flush();
    EXPECT_TRUE(read("scripts.json.damaged").endsWith("a year's wo"));
    EXPECT_EQ(read("scripts.json.damaged2"), "damaged again");
    EXPECT_TRUE(read("scripts.json.damaged3").contains("of another form"));
    EXPECT_TRUE(read("scripts.json.damaged4").contains("of a later version"));
    EXPECT_EQ(read("setting.json.damaged"), "[]");
    EXPECT_TRUE(QJsonDocument::fromJson(read("scripts.json")).isObject());
}

TEST_F(Files, StayAsTheyWereOnAFullDisk) {
    const int id = store().createScript("kept", "short");
    EXPECT_TRUE(store().flush());
    const QByteArray scripts = read("scripts.json"), settings = read("setting.json");
    {
        const FullDisk full;
        // With nothing changed since the last flush there is nothing to write, so a full disk is
        // no failure.
        EXPECT_TRUE(store().flush()) << "nothing is lost yet";
    }
    const QSignalSpy told(&store(), &Store::unsavedChanged);
    store().setFontSize(99);
    for (const int length : {2000, 90000}) {  // Less and more than a file's buffer holds.
        store().updateScriptContent(id, QString(length, 'x'), Store::SourcePaste);
        // Lasts until the end of the round, so the edit of the next round is made with room on the
        // disk again.
        const FullDisk full(1000);
        EXPECT_FALSE(store().flush());
        // A failed write must leave the earlier file whole, not cut off or empty.
        EXPECT_EQ(read("scripts.json"), scripts);
        EXPECT_EQ(read("setting.json"), settings);
    }
    // Two writes have failed, but the state changed only once. This is checked before the wait
    // below, in which it changes back.
    EXPECT_EQ(told.size(), 1);
    EXPECT_TRUE(eventually([&] { return !store().unsaved(); })) << "once there is room, without another edit";
    EXPECT_NE(read("scripts.json"), scripts);
}

class Import : public TeleprompterTest {
protected:
    void SetUp() override {
        id = store().createScript("target", {});
        // Connected after the script is created, so states holds just what the imports do.
        QObject::connect(&store(), &Store::importStateChanged,
                         [this] { states.push_back(store().importState()); });
    }

    void import(const QString& file) {
        EXPECT_TRUE(store().startImportTextFileToScript(id, file));
        EXPECT_TRUE(ends());
    }

    // Also true if the import has failed before it ever ran, as it does for a folder or a file
    // that is too large.
    bool ends() {
        return eventually([this] { return store().importState() != Store::ImportRunning; });
    }

    static QString sparseFile(const QString& name, qint64 size) {
        // Sets the length without writing any content, so a file of 500 MiB is made at once, and
        // reads as zero bytes.
        QFile::resize(write(name, {}), size);
        return path(name);
    }

    int id = -1;
    std::vector<Store::ImportState> states;
};

TEST_F(Import, FillsTheScript) {
    // A byte order mark decides the encoding if there is one; the UTF-16 texts give their length
    // because they contain zero bytes. Without a mark, UTF-8 is kept even if a byte is broken,
    // which becomes U+FFFD, as long as the rest speaks for it. Otherwise the text is taken as
    // Windows-1252 or GBK. Some literals are split so that a following letter such as "e" isn't
    // read as part of the hex escape. The last file has exactly the 524288000 bytes that are still
    // allowed.
    const std::pair<QString, QString> cases[] = {
        {QUrl::fromLocalFile(write("my #1.TXT", "\xEF\xBB\xBFGrüße\r\nzwei")).toString(), "Grüße\nzwei"},
        {write("bad.txt", "a\xFF!"), "a\uFFFD!"},
        {write("little.txt", QByteArray("\xFF\xFEG\0r\0\xFC\0", 8)), "Grü"},
        {write("big.txt", QByteArray("\xFE\xFF\x4E\0\0!", 6)), "一!"},
        {write("ansi.txt",
               "Sch\xF6ne Gr\xFC\xDF"
               "e \x96 bis sp\xE4ter!"),
         "Schöne Grüße – bis später!"},
        {write("apostrophe.txt", "Welcome to this talk. It\x92s good to see you all here."),
         "Welcome to this talk. It’s good to see you all here."},
        {write("end.txt", "Wir treffen uns im Caf\xE9"), "Wir treffen uns im Café"},
        {write("umlaut.txt", "Sch\xF6nen Abend"), "Schönen Abend"},
        {write("gbk.txt",
               "\xB4\xF3\xBC\xD2\xBA\xC3\xA3\xAC\xBB\xB6\xD3\xAD\xC0\xB4\xB5\xBD\xBB\xE1\xD2\xE9\xA1\xA3"),
         "大家好，欢迎来到会议。"},
        {write("damaged.txt",
               "Schöne Gr\xFC"
               "ße"),
         "Schöne Gr\uFFFDße"},
        {write("empty.txt", ""), ""},
        {write("wide.txt", QString(300000, u'字').toUtf8()), QString(100000, u'字')},
        {sparseFile("largest.txt", 524288000), QString(100000, QChar(0))}};
    const QSignalSpy succeeded(&store(), &Store::importSucceeded);
    const QSignalSpy clipped(&store(), &Store::scriptContentClipped);
    for (const auto& [file, text] : cases) {
        import(file);
        // Compared inside EXPECT_TRUE, so a failure doesn't print up to 100000 characters.
        EXPECT_TRUE(store().findScript(id)->content == text) << file.toStdString();
        EXPECT_EQ(store().importStatusKey(), "");
    }
    EXPECT_EQ(succeeded.size(), std::ssize(cases));
    // Only the two files with more than 100000 characters are cut.
    EXPECT_EQ(clipped.size(), 2);
    EXPECT_EQ(events.front(), "finish_creating_script creation_method=import_file");
}

TEST_F(Import, SaysWhyItFailed) {
    // The number says how many states are reported: 2 if the import runs before it fails, 1 if it
    // is turned down at once. The name "txt" has no suffix, path("") is the folder itself, and the
    // last file is one byte over the limit.
    const std::tuple<QString, QString, std::size_t> cases[] = {
        {write("notes.md", "text"), "format_not_supported", 2},
        {write("txt", "text"), "format_not_supported", 2},
        {path("missing.txt"), "open_failed", 2},
        {path(""), "directory_not_supported", 1},
        {sparseFile("huge.txt", 524288001), "file_too_large", 1}};
    for (const auto& [file, reason, stateCount] : cases) {
        SCOPED_TRACE(file.toStdString());
        states.clear();
        import(file);
        EXPECT_EQ(store().importStatusKey(), "teleprompter_import_error_" + reason);
        // A key without a translation comes back unchanged, so this shows that each reason has a
        // text for the user.
        EXPECT_NE(translator.Str(store().importStatusKey()), store().importStatusKey());
        EXPECT_EQ(states.size(), stateCount);
        EXPECT_EQ(states.back(), Store::ImportFailed);
    }
    EXPECT_EQ(store().findScript(id)->content, "");
    // A blank path or an unknown script is refused by the call itself, without an import that
    // could fail.
    EXPECT_FALSE(store().startImportTextFileToScript(id, "  "));
    EXPECT_FALSE(store().startImportTextFileToScript(id + 1, write("good.txt", "text")));
}

TEST_F(Import, ThatIsReplacedOrCancelledLeavesNoText) {
    const int other = store().createScript("other", {});
    for (const bool replaced : {false, true}) {
        ASSERT_TRUE(store().startImportTextFileToScript(other, write("first.txt", "first")));
        // The worker has finished, but its result waits in the event queue, as no events have been
        // processed since. The cancel or the second import comes in between, and the late result
        // must then be dropped.
        QThreadPool::globalInstance()->waitForDone();  // Its outcome is on the way.
        replaced ? import(write("second.txt", "second")) : store().cancelImport();
        QCoreApplication::processEvents();
    }
    using enum Store::ImportState;
    // The first three states are from the cancelled round and the start of the next. A replaced
    // import is reported as cancelled too, before the new one runs and ends as idle.
    EXPECT_THAT(states, ElementsAre(ImportRunning, ImportCancelled, ImportRunning, ImportCancelled,
                                    ImportRunning, ImportIdle));
    EXPECT_EQ(store().findScript(other)->content, "");
    EXPECT_EQ(store().findScript(id)->content, "second");
}

TEST_F(Import, DoesNotGoToANewScriptWithTheIdOfItsDeletedTarget) {
    ASSERT_TRUE(store().startImportTextFileToScript(id, write("late.txt", "late")));
    store().deleteScript(id);
    // The smallest free ID is used again, so the new script gets that of the deleted target. The
    // import must notice that the script is another one, and fail instead of overwriting it.
    ASSERT_EQ(store().createScript("new", "mine"), id);
    ASSERT_TRUE(ends());
    EXPECT_EQ(store().importStatusKey(), "teleprompter_import_error_unknown");
    EXPECT_EQ(store().findScript(id)->content, "mine");
}

}  // namespace
