/*
 * Checks the helper functions that need no object of their own: log and folder removal, package
 * checks, composed paths, services chosen by locale, gimbal angles and Base64. Tests that touch
 * files or services first make a ScratchPc, so that the helpers find its folders and facts. Many
 * run through a table of inputs and expected answers, with the edge cases side by side.
 */
#include <QCryptographicHash>
#include <QDate>
#include <QDir>
#include <QFile>

#include <gtest/gtest.h>

#include "desktop/common/app_settings.h"
#include "desktop/common/base64.h"
#include "desktop/common/computations.h"
#include "desktop/common/files.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/region.h"
#include "desktop/common/services.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

// Creates the parent folders first, so a test can name a deep path directly. The file is closed on
// return, so its content is complete for the helper under test.
void write(const QString& path, const QByteArray& content = {}) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
    file.write(content);
}

TEST(Files, ForgetsLogsOfThirtyDays) {
    const ScratchPc pc;
    const QString logs = Helper::GetLogDir();
    const auto day = [](int ago) { return QDate::currentDate().addDays(-ago).toString("yyyy_MM_dd"); };
    // Thirty days is too old and twenty-nine is not. The other names are no dates, nor is the
    // thirtieth of February, so they must stay whatever their age: four of the five folders
    // remain.
    for (const QString& folder :
         {day(30), day(29), QString("logs_old"), QString("virtual_camera"), QString("2026_02_30")})
        write(logs + "/" + folder + "/a.log");
    // Loose files are judged by their time of change: 720 hours make thirty days and go, 719 stay.
    for (const qint64 hours : {30 * 24, 30 * 24 - 1}) {
        const QString path = logs + QString("/%1.log").arg(hours);
        write(path);
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        // Set after the content was written, since writing would make the file new again.
        file.setFileTime(QDateTime::currentDateTime().addSecs(-hours * 3600),
                         QFileDevice::FileModificationTime);
    }
    Helper::RemoveExpiredLogs();
    EXPECT_EQ(QDir(logs).entryList(QDir::Files), QStringList("719.log"));
    EXPECT_EQ(QDir(logs).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(), 4);
    // Lists folders named after a date and skips the other three that are left.
    EXPECT_EQ(Helper::GetLogDateDirectories(3), QStringList(day(29)));
}

TEST(Files, NeverFollowsLinksWhenItRemoves) {
    const ScratchPc pc;
    const QString root = QString::fromStdString(pc.folder().string());
    write(root + "/outside/kept");
    // Both folders get a link to a folder at the top and a link to a file one level down, since
    // either could lead the removal outside.
    for (const QString& folder : {root + "/a", root + "/b"}) {
        write(folder + "/inner/file");
        QFile::link(root + "/outside", folder + "/link");
        QFile::link(root + "/outside/kept", folder + "/inner/link");
    }
    EXPECT_TRUE(Helper::RemoveDir(root + "/a"));
    // RemoveDir() takes the folder itself away, while this one is asked just for its content.
    Helper::ClearDir(root + "/b");
    EXPECT_FALSE(QDir(root + "/a").exists());
    EXPECT_TRUE(QDir(root + "/b").isEmpty());
    // Gone if either call had followed a link instead of removing the link itself.
    EXPECT_TRUE(QFile::exists(root + "/outside/kept"));
    // QDir takes an empty path for the current folder, so it must be refused rather than removed.
    EXPECT_FALSE(Helper::RemoveDir(""));
}

TEST(Files, JudgesPackagesSizesAndMedia) {
    const ScratchPc pc;
    const QString path = QString::fromStdString((pc.folder() / "package").string());
    const QByteArray payload(3 << 20, 'x');
    // A package ends with the 16 raw bytes of the MD5 of everything before them. The payload of 3
    // MiB is followed by the right digest here and by that of other data below.
    write(path, payload + QCryptographicHash::hash(payload, QCryptographicHash::Md5));
    EXPECT_TRUE(Helper::CheckMd5(path));
    write(path, payload + QCryptographicHash::hash("y", QCryptographicHash::Md5));
    EXPECT_FALSE(Helper::CheckMd5(path));
    // Five bytes are fewer than a digest, so there is nothing to compare and the answer is no.
    write(path, "short");
    EXPECT_FALSE(Helper::CheckMd5(path));
    EXPECT_FALSE(Helper::CheckMd5(path + "none"));

    // Sizes are in MiB: 1572864 / 1048576 is 1.5. Less than one KiB shows as 0, not as 0.00098.
    const std::pair<int, float> sizes[] = {{1572864, 1.5f}, {1023, 0.0f}};
    for (const auto& [bytes, shown] : sizes) {
        write(path, QByteArray(bytes, 'x'));
        EXPECT_FLOAT_EQ(Helper::GetFileSize(path), shown);
    }
    // One byte less than 1.5 MiB, which counts as 1 whole MiB.
    pc.write("pc/facts.json", R"({"freeDiskBytes": 1572863})");
    EXPECT_EQ(Helper::GetAvailableDiskSpace(path), 1);
    // A value that no answer gives, so that the next check can tell an untouched result: an
    // unknown ending returns 3 and leaves it alone.
    quint8 type = 9;
    EXPECT_EQ(Helper::GetMediaType("clip.mkv", type), 3);
    EXPECT_EQ(type, 9);
    // The dot in the folder's name must not be taken for the ending, and capitals must not matter.
    EXPECT_EQ(Helper::GetMediaType("a.b/photo.JPG", type), 0);
    EXPECT_EQ(type, Helper::Image);
}

TEST(Paths, AreComposedAsOtherProgramsExpect) {
    const ScratchPc pc;
    // The serial number names the folder and also starts the name of each file in it.
    const QString user = QString::fromStdString(pc.home().string()) + "/Documents/Korvel/Zevudo-verezod/SN1";
    EXPECT_EQ(PathHelper::GetPresetScenseConfigFile("SN1"), user + "/SN1_preset_scene.json");
    EXPECT_EQ(PathHelper::GetOverlayFile("SN1", 3), user + "/SN1_preset_3_overlay.pb");
    // Nothing here made the folder: asking for the paths has created it.
    EXPECT_TRUE(QDir(user).exists());
    // This one ends with a slash and the next one doesn't, so a caller that appends a file name
    // must know which it has.
    EXPECT_TRUE(PathHelper::GetTranslationDir().endsWith("/translations/"));
    EXPECT_TRUE(PathHelper::GetAppTranslationDir().endsWith("/translations"));
}

TEST(Region, AndServicesFollowTheSystemsLocale) {
    const ScratchPc pc;
    // The section for China has no community address, so the answer there is empty and not
    // borrowed from the other section.
    pc.write("pc/services.ini",
             "[china]\nopen_api=https://cn\n[other]\nopen_api=https://o\nopen_api_test=https://t\n"
             "crash_report=https://c\ncrash_report_path=/p\ncrash_report_key=k\ncommunity=https://x\n");
    AppSettings settings;
    // The country decides the services and the language the texts: en_CN takes China's services in
    // English. Thai has no texts here, so the program's language falls back to English, while the
    // system's language is still named Thai.
    const struct {
        const char* locale;
        bool china;
        const char *language, *languageName;
    } cases[] = {{"zh_CN.UTF-8", true, "Chinese-Simplified", "Chinese"},
                 {"zh_TW.UTF-8", false, "Chinese-Traditional", "Chinese"},
                 {"en_CN.UTF-8", true, "English", "English"},
                 {"ja_JP.UTF-8", false, "ja", "Japanese"},
                 {"th_TH.UTF-8", false, "English", "Thai"},
                 {"C", false, "English", "English"}};
    for (const auto& [locale, china, language, languageName] : cases) {
        SCOPED_TRACE(locale);
        // Set after the settings were made: the locale is looked up at each call, not once at the
        // start.
        setenv("LC_ALL", locale, 1);
        EXPECT_EQ(settings.curLanguage(), language);
        EXPECT_EQ(Helper::GetSystemLanguageName(), languageName);
        EXPECT_EQ(Helper::GetOpenApiInfoUrl(),
                  std::string(china ? "https://cn" : "https://o") + "/app/service/common/info");
        EXPECT_EQ(Helper::GetUrlBySystemRegion(), china ? "" : "https://x");
    }
    // The environment belongs to the whole process, so later tests would inherit the last locale.
    unsetenv("LC_ALL");
    settings.setUseTestServer(true);
    // With the test server on, the address comes from open_api_test instead of open_api.
    EXPECT_EQ(Helper::GetOpenApiCallbackUrl(), "https://t/app/service/common/callback");
    EXPECT_EQ(Helper::GetCrashReportUrl(), "https://c/p?sentry_key=k");
    // The folder is put before the name as it stands, without a slash, so a caller must pass one
    // that ends with it.
    EXPECT_EQ(Helper::GetTranslationFilePathIn("fr", "C:/x"), "C:/xfr-FR.json");
    EXPECT_EQ(Helper::GetTranslationFilePathIn("hi", ""), "hi-HI.json") << "the services' own name";
    // An unknown language gets the English file instead of an empty path.
    EXPECT_EQ(Helper::GetTranslationFilePathIn("German", "C:/x"), "C:/xen-US.json");
}

TEST(Computations, TurnPointsIntoAngles) {
    // The point runs from 0 to 1 and the centre gives 0. The angle isn't proportional to the
    // distance: 0.5 to the right gives 337, yet 0.3 to the left gives -217 and not -202. A lower
    // point gives a negative pitch. Rotation 1 in portrait swaps the axes, so there the lower edge
    // gives the yaw of 337 that the right edge gives unrotated.
    const struct {
        float x, y;
        quint8 rotation;
        bool portrait;
        qint16 yaw, pitch;
    } cases[] = {
        {1.0f, 0.5f, 0, false, 337, 0}, {0.2f, 0.5f, 0, false, -217, 0}, {0.5f, 1.0f, 0, false, 0, -175},
        {0.5f, 0.5f, 0, false, 0, 0},   {1.0f, 0.5f, 2, false, -362, 0}, {0.5f, 1.0f, 1, true, 337, 0},
        {1.0f, 0.5f, 1, true, 0, 175},  {1.0f, 0.5f, 3, true, 0, -196},  {1.0f, 0.5f, 0, true, 190, 0},
        {0.5f, 1.0f, 0, true, 0, -311}, {0.5f, 1.0f, 1, false, 190, 0},  {1.0f, 0.5f, 1, false, 0, 311}};
    for (const auto& [x, y, rotation, portrait, yaw, pitch] : cases) {
        SCOPED_TRACE(testing::Message() << x << " " << y << " " << int(rotation) << " " << portrait);
        qint16 targetYaw = 0, targetPitch = 0;
        EXPECT_EQ(Helper::ImagePointToGimbalAngle(0, 0, x, y, rotation, portrait, targetYaw, targetPitch), 0);
        EXPECT_EQ(targetYaw, yaw);
        EXPECT_EQ(targetPitch, pitch);
    }
    qint16 untouched = 7;
    // A start angle out of range gives -1, a point outside the picture -2. Neither may write to
    // the results.
    EXPECT_EQ(Helper::ImagePointToGimbalAngle(1801, 0, 0, 0, 0, false, untouched, untouched), -1);
    EXPECT_EQ(Helper::ImagePointToGimbalAngle(0, 0, -0.01f, 0, 0, false, untouched, untouched), -2);
    EXPECT_EQ(untouched, 7);
    // Not limited to the target range: 15 is one and a half times the way from 0 to 10, which
    // leads to 100 + 150 = 250.
    EXPECT_DOUBLE_EQ(Helper::MapRange(15, 0, 10, 100, 200), 250);
    EXPECT_EQ(Helper::Get4K30AudioModeTip(true, false, 2), "");
    EXPECT_EQ(Helper::Get4K30AudioModeTip(false, true, 1), "res_change_detected, switch_wide_mode");
    EXPECT_EQ(Helper::GenerateRandomString().size(), 30);
    EXPECT_NE(Helper::GenerateRandomString(), Helper::GenerateRandomString());
}

TEST(Base64, StopsAtTheFirstForeignCharacter) {
    // Padding may be missing. Each character brings 6 bits and incomplete bytes are dropped: a
    // lone "T" gives nothing, and the "TW" before the space has 12 bits, which make one "M" with 4
    // left over.
    const std::pair<const char*, const char*> cases[] = {{"TWFu", "Man"}, {"TWE=", "Ma"}, {"TWE", "Ma"},
                                                         {"TW Fu", "M"},  {"T", ""},      {"", ""}};
    for (const auto& [text, expected] : cases) {
        const std::vector<std::uint8_t> bytes = Base64Decode(text);
        EXPECT_EQ(std::string(bytes.begin(), bytes.end()), expected);
    }
}

}  // namespace
