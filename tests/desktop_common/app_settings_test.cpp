/*
 * Checks AppSettings through the ini file that it keeps on a scratch PC. A test either writes that
 * file before it constructs AppSettings, or changes settings and calls sync() before it reads the
 * text back. A second AppSettings in the same test plays the next start of the program. Qt's
 * fdatasync is replaced here, so that a test can keep the disk busy and count the writes that
 * reach it.
 */
#include "desktop/common/app_settings.h"

#include <QDir>
#include <QFile>
#include <QSignalSpy>
#include <QStandardPaths>
#include <QThread>
#include <atomic>
#include <random>
#include <semaphore>

#include <gtest/gtest.h>

#include "desktop/common/kor_translator.h"
#include "desktop/common/path_helper.h"
#include "support/full_disk.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

// Holds 1 while the disk is free. A test that acquires it makes writers wait until it releases it.
std::binary_semaphore disk(1);
// Atomic because writes reach fdatasync on another thread while a test reads the count.
std::atomic<int> diskWaits = 0;

}  // namespace

/// Qt waits here until what it has written is on the disk.
extern "C" int fdatasync(int) {
    // Counted before the wait, so that a test can see a write that is still held up.
    ++diskWaits;
    // Takes its turn and gives it back at once, so one release lets every waiting writer through.
    // The time limit keeps a test that fails before its release from blocking the writer for good.
    if (disk.try_acquire_for(std::chrono::milliseconds(kPatience))) disk.release();
    return 0;
}

namespace {

class AppSettingsTest : public testing::Test {
protected:
    // A file that can't be opened reads as empty text, so a missing file and an empty one look the
    // same to a test.
    static QString stored() {
        QFile file(AppSettings::GetStartupIniFile());
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    }
    // Must run before the AppSettings that is to read the text is constructed. The file is closed
    // on return, which brings the whole text to it. A failed ASSERT leaves this helper but not the
    // test that called it.
    static void storeBefore(const QByteArray& text) {
        QFile file(AppSettings::GetStartupIniFile());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
    }

    // Declared first, so the scratch PC is there before the translator and the test's own
    // settings, and goes after them.
    ScratchPc pc;
    KorTranslator translator;
};

TEST_F(AppSettingsTest, AnswersDefaultsWithoutStoringThem) {
    AppSettings settings;
    EXPECT_EQ(settings.closeWindowType(), 1);
    EXPECT_EQ(settings.recordFormat(), "mp4");
    EXPECT_FALSE(settings.enableGlobalHotkey());
    EXPECT_TRUE(settings.enableWhiteboardGuide());
    EXPECT_EQ(settings.getCameraStatusFreq(), 1000);
    EXPECT_EQ(settings.getAiServiceEnvironment(), 2);
    EXPECT_EQ(settings.getVersion(), "v2.2.5_build14");
    EXPECT_EQ(settings.aiRecordingPath(), PathHelper::GetAppLocalDataDir() + "/airecordingcache");
    settings.sync();
    // The defaults read above have left no trace: a getter answers its default without writing it.
    EXPECT_EQ(stored().trimmed(), "[General]\nenable_develop=false");

    // Reading uses the answer up: the first call says true and the next one false.
    EXPECT_TRUE(settings.hotkeyDotVisible());
    EXPECT_FALSE(settings.hotkeyDotVisible());
}

TEST_F(AppSettingsTest, TellsOfChangesAsEachSettingPromises) {
    AppSettings settings;
    QSignalSpy guide(&settings, &AppSettings::showFeatureGuideChanged);
    settings.setShowFeatureGuide(true);  // The default.
    EXPECT_EQ(guide.count(), 0);
    settings.setShowFeatureGuide(false);
    // The same value a second time is no change, so the count stays at 1.
    settings.setShowFeatureGuide(false);
    EXPECT_EQ(guide.count(), 1);

    QSignalSpy format(&settings, &AppSettings::recordFormatChanged);
    // "mp4" is already the answer by default, yet the signal comes.
    settings.setRecordFormat("mp4");
    EXPECT_EQ(format.count(), 1) << "told on each call";

    QSignalSpy capture(&settings, &AppSettings::capturePathChanged);
    // Passes the default back in. Since nothing is stored yet, this still counts as a change.
    settings.setCapturePath(settings.capturePath());
    EXPECT_EQ(capture.count(), 1) << "compared with what is stored, which is nothing";
}

TEST_F(AppSettingsTest, FallsBackWhenAMediaFolderGoes) {
    AppSettings settings;
    const QString drive = QString::fromStdString((pc.folder() / "drive").string());
    QDir().mkpath(drive);
    settings.setCapturePath(drive);
    settings.setRecordingPath(drive);
    QSignalSpy capture(&settings, &AppSettings::capturePathChanged);
    // The folder exists, so the check must neither change the path nor emit the signal.
    settings.checkMediaFolders();
    EXPECT_EQ(capture.count(), 0);
    EXPECT_EQ(settings.capturePath(), drive);

    QDir(drive).removeRecursively();
    settings.checkMediaFolders();
    EXPECT_EQ(capture.count(), 1);
    // The folder is back before the path is read. The answer is still the default, which shows
    // that the check itself dropped the stored path and that the getter isn't just missing a
    // folder.
    QDir().mkpath(drive);
    EXPECT_EQ(settings.capturePath(), QStandardPaths::writableLocation(QStandardPaths::PicturesLocation));
}

TEST_F(AppSettingsTest, KeepsTokensAsDigestsForADayFromTheirFirstUse) {
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    {
        AppSettings settings;
        // A token may wait 86400 seconds for its first use. This one has 400 of them left.
        settings.SetToken("fresh", now - 86000);
        settings.SetToken("fresh", now);  // Keeps its first time.
        // Exactly a day old is already too old, so the claim below is refused just like that of a
        // token never set.
        settings.SetToken("old", now - 86400);
        for (const char* token : {"old", "unknown"})
            EXPECT_FALSE(settings.ClaimToken(token, "10.0.0.5"));
        // Set once more so that its time is in the file for the next start to forget.
        settings.SetToken("old", now - 86400);
        EXPECT_TRUE(settings.ClaimToken("fresh", "10.0.0.5"));
        EXPECT_FALSE(settings.ClaimToken("fresh", "10.0.0.6")) << "it belongs to the first address";
    }
    // Tokens are stored as digests but their times as plain numbers, which is why the next line
    // can look for one.
    EXPECT_FALSE(stored().contains("fresh"));
    EXPECT_TRUE(stored().contains(QString::number(now - 86400)));
    AppSettings settings;
    // Expired tokens are dropped at the start; sync() brings that to the file before it is read.
    settings.sync();
    EXPECT_FALSE(stored().contains(QString::number(now - 86400))) << "forgotten at the next start";
    EXPECT_FALSE(settings.ClaimToken("fresh", "10.0.0.6")) << "also after a start";
    EXPECT_TRUE(settings.ClaimToken("fresh", "10.0.0.5"));
    // Set 86000 seconds ago, the token would have 400 left if the day still ran from then. The
    // claim started a new day, so nearly 86400 remain; 100 seconds are allowed for a slow run.
    EXPECT_NEAR(settings.tokensLast().count(), 86400, 100);
    // Ends claimed tokens too, so even the address that owned this one is refused.
    settings.EndTokens();
    EXPECT_FALSE(settings.ClaimToken("fresh", "10.0.0.5"));
    EXPECT_EQ(settings.tokensLast().count(), 0);
}

TEST_F(AppSettingsTest, EndsTokensThatNobodyUsedSoonAfterTheirViewOrTheProgram) {
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    {
        AppSettings settings;
        settings.SetToken("shown", now);
        EXPECT_NEAR(settings.tokensLast().count(), 86400, 100);
        // No address has claimed the token, so its day shrinks to ten minutes instead of ending at
        // once: a device that has just read it can still get in.
        settings.EndUnusedTokens();
        EXPECT_NEAR(settings.tokensLast().count(), 600, 100);
        // The claim comes within the ten minutes and lifts the token back to a whole day, which
        // the next call of EndUnusedTokens() must leave alone.
        EXPECT_TRUE(settings.ClaimToken("shown", "10.0.0.5"));
        settings.EndUnusedTokens();
        EXPECT_NEAR(settings.tokensLast().count(), 86400, 100) << "a phone has it";
        // Clears the claimed token, so that the time read after the restart can come from the
        // unclaimed one alone.
        settings.EndTokens();
        settings.SetToken("shown at the end", now);
    }
    // The earlier settings went without a call of EndUnusedTokens(), yet the unclaimed token has
    // ten minutes left and not a day.
    EXPECT_NEAR(AppSettings().tokensLast().count(), 600, 100);
}

TEST_F(AppSettingsTest, ReadsPlainTokensAndWrongValuesOfOlderFiles) {
    // The older form has the token itself as key and the time it was set as value, with no digest.
    storeBefore("[General]\nclose_window_type=many\nenable_data_report=perhaps\n[Token]\nabc=" +
                QByteArray::number(QDateTime::currentSecsSinceEpoch()) +
                "\n[airecording]\nai_recording_path=/gone\n");
    AppSettings settings;
    EXPECT_TRUE(settings.ClaimToken("abc", "10.0.0.5"));
    // A stored value that is no number reads as 0, not as the default of 1. Likewise "perhaps"
    // reads as false below.
    EXPECT_EQ(settings.closeWindowType(), 0);
    EXPECT_FALSE(settings.enableReportData());
    // The stored folder doesn't exist, so the path isn't used.
    EXPECT_NE(settings.aiRecordingPath(), "/gone");
}

TEST_F(AppSettingsTest, KeepsADamagedFileAside) {
    // Damaged twice: a line without "=" and a section whose bracket isn't closed. The language
    // before them must survive.
    storeBefore("[preference]\nlanguage=de\nthis is no setting\n[record\nformat=avi\n");
    AppSettings settings;
    EXPECT_EQ(settings.curLanguage(), "de");
    settings.setCloseWindowType(0);
    settings.sync();
    EXPECT_TRUE(stored().contains("language=de"));
    // The rewritten file keeps what could be read; the original text, with the lines that made no
    // sense, stays beside it.
    QFile kept(AppSettings::GetStartupIniFile() + ".damaged");
    ASSERT_TRUE(kept.open(QIODevice::ReadOnly));
    EXPECT_TRUE(kept.readAll().contains("this is no setting"));
}

TEST_F(AppSettingsTest, AFullDiskCostsNoneOfThem) {
    AppSettings settings;
    // A long value, so that a file cut short or half replaced would differ clearly from this text.
    settings.setProbeHint(QString(1000, 'a'));
    settings.sync();
    const QString before = stored();
    {
        const FullDisk full(200);  // Room enough for the lock that Qt writes beside the file.
        settings.setProbeHint("b");
        settings.sync();
        // A second change while writes fail: neither may be lost, nor may the old file be touched.
        settings.setMainWindowWidth(1500);
        settings.sync();
        EXPECT_EQ(stored(), before);
    }
    // Nobody calls a setter or sync() after the room is back, so the settings must try again by
    // themselves and bring both changes.
    EXPECT_TRUE(eventually([] { return stored().contains("probe_hint=b") && stored().contains("1500"); }));
}

TEST_F(AppSettingsTest, AreWrittenTogetherWhileNobodyWaitsForTheDisk) {
    AppSettings settings;
    settings.sync();
    int before = diskWaits;
    settings.setEnableGlobalHotkey(true);
    settings.sync();
    // Gives the waits of one write and moves the mark on. If the count went from 2 to 4, one write
    // costs 2 and the mark becomes 4.
    const int forOneWrite = diskWaits - std::exchange(before, diskWaits);
    // With 0 the replaced fdatasync wouldn't be reached, and the counts below would prove nothing.
    ASSERT_GT(forOneWrite, 0);

    disk.acquire();  // It is busy for others.
    settings.setCloseWindowType(AppSettings::HideWindow);
    // Waits until the write of this setting hangs at the disk, so that the 26 changes below surely
    // come during a write.
    ASSERT_TRUE(eventually([&] { return diskWaits > before; }));
    for (int slot = 0; slot < 26; ++slot)
        settings.setHotkey(slot, "Ctrl + " + QString::number(slot));
    // A getter answers the new value although it isn't on the disk yet.
    EXPECT_EQ(settings.getHotkey(25), "Ctrl + 25");
    // Still the one wait that hangs: the setters returned without waiting and started no write of
    // their own.
    EXPECT_EQ(diskWaits, before + 1);
    disk.release();
    settings.sync();
    EXPECT_TRUE(stored().contains("Ctrl + 25") && stored().contains("close_window_type=0"));

    settings.setHotkey(25, "Ctrl + 25");
    settings.sync();
    // Two writes since the mark: the one that was held up, and a single one for all 26 keys. At 2
    // waits a write that makes 4; storing the same key again adds none.
    EXPECT_EQ(diskWaits, before + 2 * forOneWrite) << "what hasn't changed isn't written";
}

TEST_F(AppSettingsTest, TellsDamageFromUnusualButSoundFiles) {
    QByteArray noise(600, 0);
    // The fixed seed gives the same 600 bytes on each run, so a failure can be repeated.
    std::ranges::generate(noise,
                          [random = std::mt19937(7)]() mutable { return static_cast<char>(random()); });
    // The flag tells whether a damaged copy is expected. The last entry has a byte order mark,
    // Windows line ends, a comment, an empty line and spaces around "=", all of which must pass as
    // sound.
    const std::pair<QByteArray, bool> files[] = {
        {noise, true},
        {QByteArray(600, 0), true},
        {"[preference]\nlanguage de\n", true},
        {"", false},
        {"\xEF\xBB\xBF[preference]\r\n; mine\r\n\r\nlanguage = d\xC3\xA9\r\n", false}};
    for (const auto& [content, damaged] : files) {
        QFile kept(AppSettings::GetStartupIniFile() + ".damaged");
        kept.remove();
        storeBefore(content);
        // The temporary object ends with this statement, and its change must be in the file by
        // then. 0 differs from the default of 1, so reading it back below proves the write.
        AppSettings().setCloseWindowType(0);
        // Opening succeeds just when the copy exists, so this checks both that damage leaves one
        // and that a sound file doesn't.
        ASSERT_EQ(kept.open(QIODevice::ReadOnly), damaged) << content.toHex().left(40).toStdString();
        EXPECT_TRUE(!damaged || kept.readAll() == content);

        kept.remove();
        EXPECT_EQ(AppSettings().closeWindowType(), 0);
        EXPECT_FALSE(kept.exists()) << "the file that took its place is sound";
    }
}

TEST_F(AppSettingsTest, HotkeysHaveSlotsAndDevicesNames) {
    AppSettings settings;
    // Slots run from 0 to 25. The last two entries lie just outside and give empty text.
    const struct {
        int slot;
        const char* keys;
    } defaults[] = {{0, "Control + Alt + 1"}, {15, "Alt + 1"}, {24, "Alt + 0"},
                    {25, "Alt + M"},          {26, ""},        {-1, ""}};
    for (const auto& [slot, keys] : defaults)
        EXPECT_EQ(settings.getHotkey(slot), keys);
    settings.setHotkey(24, "Ctrl + 0");
    settings.setHotkey(15, "");
    // Outside the slots, so it must be ignored and not reach the file.
    settings.setHotkey(26, "Alt + X");
    settings.sync();
    EXPECT_TRUE(stored().contains("PresetPosition0=Ctrl + 0"));
    EXPECT_EQ(settings.getHotkey(15), "") << "a stored empty text is no default";
    EXPECT_FALSE(stored().contains("Alt + X"));

    // Off although nothing was set for this key: the global switch is off by default and outranks
    // the single keys.
    EXPECT_FALSE(settings.isHotkeyEnabled(4));
    settings.setEnableGlobalHotkey(true);
    settings.setHotkeyEnabled(4, false);
    EXPECT_FALSE(settings.isHotkeyEnabled(4));
    // A key that was never set counts as enabled once the global switch is on.
    EXPECT_TRUE(settings.isHotkeyEnabled(5));

    // Without a stored name, one is made up from the slot counted from 1, so slot 0 shows 1.
    EXPECT_EQ(settings.shownHotkeyDeviceName(0), "moreset_key_switch 1");
    settings.setHotkeyDeviceName(0, "Desk");
    // No such device slot: the name is dropped and reads as empty.
    settings.setHotkeyDeviceName(4, "Nowhere");
    EXPECT_EQ(settings.getHotkeyDeviceName(0), "Desk");
    EXPECT_EQ(settings.getHotkeyDeviceName(4), "");
    settings.clearHotkeyDeviceNames();
    EXPECT_EQ(settings.getHotkeyDeviceName(0), "");
}

TEST_F(AppSettingsTest, ServesOtherThreadsWhileItIsWritten) {
    AppSettings settings;
    constexpr int kLast = 2000;
    // Starts below every later value. Without it the reader could see the default of 50 first and
    // take the 1 that follows for a loss.
    settings.setAudioAlignDelay(0);
    std::atomic<bool> done = false;
    int wrong = 0;
    int seen = 0;
    // The value only grows. One that is lost for a moment reads as the default, 50, or as 0.
    const std::unique_ptr<QThread> reader(QThread::create([&] {
        for (bool last = false; !last;) {
            // Read before the value, so one more reading follows after the writer is done. The
            // other way round, the reader could stop before it has seen 2000.
            last = done;
            const int before = std::exchange(seen, settings.getAudioAlignDelay());
            wrong += seen < before;
        }
    }));
    reader->start();
    for (int value = 1; value <= kLast; ++value) {
        settings.setAudioAlignDelay(value);
        settings.setHotkeyEnabled(value, true);                   // The table of keys grows.
        if (value % 100 == 0) QCoreApplication::processEvents();  // Writes the file.
    }
    done = true;
    // The counters are plain ints, so they may be read here only after the thread has ended.
    reader->wait();
    EXPECT_EQ(seen, kLast);
    EXPECT_EQ(wrong, 0);
}

// Builds the address that a browser hands over: the parameters as Base64 in "secret", with its
// "+", "/" and "=" either raw or percent-encoded. Both forms must be understood.
QString loginAddress(const QByteArray& parameters, bool escaped = false) {
    QByteArray secret = parameters.toBase64();
    if (escaped) secret = secret.toPercentEncoding();
    return "/opt/OstrelZeruzezerakorvel://login?from=web&secret=" + secret;
}

TEST_F(AppSettingsTest, TakesALoginFromTheWeb) {
    AppSettings settings;
    QSignalSpy logged(&settings, &AppSettings::notificationLogged);
    // The Base64 of the first holds "+" and "/".
    for (const bool escaped : {false, true}) {
        // Without this the second round could pass on the values of the first.
        settings.ClearUserInfo();
        settings.AnalyzeParameters(
            loginAddress("token=t>>>?~~~1&region=eu&endpoint=https%3A%2F%2Fa.example%2F", escaped));
        EXPECT_EQ(settings.getPcToken(), "t>>>?~~~1");
        EXPECT_EQ(settings.getRegion(), "eu");
    }
    EXPECT_EQ(logged.count(), 2);
    settings.sync();
    EXPECT_FALSE(stored().contains("t>>>"));
    // The endpoint was percent-encoded inside the parameters and is stored decoded, while the
    // token doesn't appear in plain text.
    EXPECT_TRUE(stored().contains("endpoint=https://a.example/"));

    // The last of these is well formed but has no token. It must change nothing at all, or the
    // region would become "us".
    for (const QString& refused :
         {QString("/opt/x"), QString("korvel://login?secret="), QString("korvel://login?secret=%%%"),
          QString("http://[bad?secret=dG9rZW49eA=="), loginAddress("region=us")})
        settings.AnalyzeParameters(refused);
    EXPECT_EQ(logged.count(), 2);
    EXPECT_EQ(settings.getRegion(), "eu");

    settings.ClearUserInfo();
    EXPECT_EQ(settings.getPcToken(), "");
}

TEST_F(AppSettingsTest, ReadsAnOlderPlainTokenButNotAnotherUsers) {
    storeBefore("[userinfo]\npc_token=plain\n");
    {
        AppSettings settings;
        EXPECT_EQ(settings.getPcToken(), "plain");
        settings.AnalyzeParameters(loginAddress("token=mine"));
        EXPECT_EQ(settings.getPcToken(), "mine");
    }
    // Read before the second scratch PC is made, since the path of the settings then leads there.
    const QByteArray file = stored().toUtf8();
    const ScratchPc otherPc;
    storeBefore(file);
    AppSettings settings;
    // The same file on another PC gives no token: what was stored can't be read there.
    EXPECT_EQ(settings.getPcToken(), "");
}

TEST_F(AppSettingsTest, HoldsOneDownloadedFirmware) {
    QString version = "untouched";
    EXPECT_FALSE(AppSettings::FindDownloadedFirmware(version, 0x4C04));
    ASSERT_TRUE(AppSettings::UpdateDownloadedFirmware("1.2.3.4_build5", "first", 0x4C04));
    // The folder holds a file named after the version, one named after the product in decimal
    // (0x4C04 is 19460), and the firmware itself.
    EXPECT_EQ(QDir(AppSettings::GetDownloadDir()).entryList(QDir::Files),
              QStringList({"1.2.3.4_build5", "19460", "KorvelOSTREL2FW_GIMBAL.bin"}));
    // The version is there, but for another product, so it doesn't count.
    EXPECT_FALSE(AppSettings::FindDownloadedFirmware(version, 0x4C05));
    EXPECT_TRUE(AppSettings::FindDownloadedFirmware(version, 0x4C04));
    EXPECT_EQ(version, "1.2.3.4_build5");

    // Refused before the old one goes.
    const std::pair<const char*, quint16> refused[] = {{"../../1.2.3.4_build5", 0x4C04},
                                                       {"..\\1.2.3.4_build5", 0x4C04},
                                                       {"latest", 0x4C04},
                                                       {"", 0x4C04},
                                                       {"1.2.3.4_build6", 0x4C07}};
    for (const auto& [name, product] : refused)
        EXPECT_FALSE(AppSettings::UpdateDownloadedFirmware(name, "second", product)) << name;
    // A refused update must leave the earlier firmware in place, so the names and the product are
    // checked before anything is removed.
    EXPECT_TRUE(AppSettings::FindDownloadedFirmware(version, 0x4C04));

    // The new firmware takes the place of the old one, even for a different product. A leading "v"
    // is accepted and kept in the version.
    ASSERT_TRUE(AppSettings::UpdateDownloadedFirmware("v2.0.0.0_build1", "second", 0x4C01));
    EXPECT_FALSE(AppSettings::FindDownloadedFirmware(version, 0x4C04));
    EXPECT_TRUE(AppSettings::FindDownloadedFirmware(version, 0x4C01));
    EXPECT_EQ(version, "v2.0.0.0_build1");
    AppSettings::ClearDownloadDir();
    EXPECT_FALSE(AppSettings::FindDownloadedFirmware(version, 0x4C01));
}

TEST_F(AppSettingsTest, ADownloadFolderThatIsALinkLosesOnlyTheLink) {
    const QString elsewhere = QString::fromStdString((pc.folder() / "elsewhere").string());
    // The download folder is itself a link to a folder with other content. Clearing through it
    // would delete that content.
    ASSERT_TRUE(QDir().mkpath(elsewhere + "/photos") &&
                QFile::link(elsewhere, AppSettings::GetDownloadDir()));
    AppSettings::ClearDownloadDir();
    EXPECT_FALSE(QFileInfo(AppSettings::GetDownloadDir()).isSymLink());
    EXPECT_TRUE(QDir(elsewhere + "/photos").exists());
}

}  // namespace
