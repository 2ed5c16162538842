/*
 * Runs the log uploader without a window against a simulated cloud, in a scratch home folder. A
 * run gathers the logs of the chosen day in a temporary folder, zips it, asks for credentials,
 * stores the archive and reports it with a callback. Each run should end in one uploadFinished
 * signal, which outcome() takes from the spy, so a test that starts a run has to collect its end
 * before it judges the next.
 */
#include <QDir>
#include <QSignalSpy>

#include "desktop/common/files.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/report_context.h"
#include "desktop/support/logs/log_files.h"
#include "foundation/files.h"
#include "platform/system/clock.h"
#include "support/cloudsim.h"
#include "support/command_output.h"
#include "support/running_program.h"

using namespace Webcam;
using namespace testing;
using Json = nlohmann::json;

namespace {

/// The uploader without any window.
class LogUploadTest : public Test {
protected:
    // Gives every test of this fixture one log of the chosen day to send.
    LogUploadTest() {
        uploader_.setProperty("logDate", QDate(2026, 1, 2).startOfDay());
        writeLog("2026_01_02/a.log");
    }

    static void writeLog(const QString& name) {
        files::replace((Helper::GetLogDir() + '/' + name).toStdString(), "a line");
    }

    /// Waits for the next end of a run, and gives its error; a run that succeeds has none.
    LogUploadError outcome() {
        EXPECT_TRUE(eventually([&] { return !ends_.isEmpty(); }));
        // The end is removed, so a second signal from the same run would show up at the next call
        // or in a check that ends_ is empty. The test for emptiness is repeated because a failed
        // EXPECT doesn't stop the function.
        const bool success = !ends_.isEmpty() && ends_.takeFirst().first().toBool();
        return success ? LogUploadError::None : LogUploadError(uploader_.errCode());
    }

    // The count covers all requests since the cloud was created, not just those of the current
    // run.
    static bool asked(const std::string& service, std::size_t times = 1) {
        return eventually([&] { return Cloudsim::requests(service).size() == times; });
    }

    static std::string storedFiles() {
        const std::string archive = Cloudsim::requests("storage").back()["file"];
        return commandOutput("unzip -Z1 " + archive + " | grep -v '/$' | sort");
    }

    // Comes first so that the paths looked up by later members lie in the scratch PC.
    ScratchPc pc_;
    Cloudsim cloud_;
    AppSettings settings_;
    KorTranslator translator_;
    CameraLogUploader uploader_;
    // Has to follow uploader_, which must exist when the spy connects to it.
    QSignalSpy ends_{&uploader_, &CameraLogUploader::uploadFinished};
    const QString tempDir_ = PathHelper::GetAppLocalDataDir() + "/log_uploader";
};

TEST_F(LogUploadTest, SendsTheLogsOfTheChosenDayAndLeavesNothing) {
    // Of these only service_today.log may be sent: it stands in for the service log of the chosen
    // day, which doesn't exist yet. The others are of another day or aren't service logs.
    for (const char* other : {"2026_01_03/b.log", "virtual_camera/service_today.log",
                              "virtual_camera/other.log", "virtual_camera/service/service_2026_01_03.log"})
        writeLog(other);
    std::vector<int> steps;
    QObject::connect(&uploader_, &CameraLogUploader::progressChanged,
                     [&] { steps.push_back(uploader_.progress()); });
    uploader_.setProperty("logInfo", "画面 \"frozen\"");
    uploader_.startLogUpload();
    ASSERT_EQ(outcome(), LogUploadError::None);
    EXPECT_THAT(steps, ElementsAre(1, 5, 30, 40, 50, 70, 80, 100));
    EXPECT_EQ(uploader_.hostID(), "LOG-100001");
    EXPECT_FALSE(uploader_.property("hasDeviceLog").toBool());
    EXPECT_EQ(storedFiles(), "client/a.log\nvirtual_camera/service_today.log\n");
    EXPECT_TRUE(QDir(tempDir_).isEmpty() && !QFile::exists(tempDir_ + ".zip"));
    const auto bodyOf = [](const char* service) {
        return Json::parse(Cloudsim::requests(service).at(0).value("body", ""));
    };
    // Both sides are compared as parsed JSON, so the order of the keys doesn't matter, while an
    // extra or missing one does.
    EXPECT_EQ(bodyOf("credentials"), Json({{"appLocalId", 0},
                                           {"country", "US"},
                                           {"deviceSerial", Helper::GetHostUUID().toStdString()},
                                           {"fileType", "zip"},
                                           {"remark", "画面 \"frozen\""},
                                           {"type", "ostrel"}}));
    EXPECT_EQ(bodyOf("callback"),
              Json({{"key", "ostrel/archive 1.zip"}, {"successFlag", true}, {"type", "ostrel"}}));

    // Now that the service has a log of the chosen day, that one is sent and service_today.log is
    // left out.
    writeLog("virtual_camera/service/service_2026_01_02.log");
    // An ID that is a number instead of a string leaves hostID empty, but the run still succeeds.
    // A reply without any logId is a failure, as the next test shows.
    Cloudsim::set({R"(reply.callback={"data":{"logId":7}})"});
    uploader_.startLogUpload();
    ASSERT_EQ(outcome(), LogUploadError::None);
    EXPECT_EQ(uploader_.hostID(), "");
    EXPECT_EQ(storedFiles(), "client/a.log\nvirtual_camera/service_2026_01_02.log\n");
}

TEST_F(LogUploadTest, EachFailureOfAServiceEndsTheRunOnceAndLogsNoSecret) {
    internal::CaptureStdout();
    for (const std::string fault :
         {"certificate=wrong", "fail.credentials=500", "fail.credentials=garbage", "reply.credentials={}",
          R"(reply.credentials={"data":{"key":""}})", "fail.storage=503", "fail.callback=cut",
          "fail.callback=garbage", R"(reply.callback={"data":{}})"}) {
        Cloudsim::set({fault});
        uploader_.startLogUpload();
        EXPECT_EQ(outcome(), LogUploadError::UploadFailed) << fault;
        EXPECT_EQ(uploader_.progress(), 0);
        // After a failed upload the archive stays on the disk, whereas a successful run removes
        // it.
        EXPECT_TRUE(QFile::exists(tempDir_ + ".zip"));
        // Withdraws the fault by setting its name to nothing: "fail.storage=503" becomes
        // "fail.storage=". Otherwise it would also hit the following rounds.
        Cloudsim::set({fault.substr(0, fault.find('=') + 1)});
    }
    EXPECT_THAT(
        internal::GetCapturedStdout(),
        AllOf(HasSubstr("ServerError:503"), Not(HasSubstr("simulated-")), Not(HasSubstr("ostrel/archive"))));
    // Five of the nine faults end the run before the storage is asked. The storage fault and the
    // three callback faults get that far, which makes 4.
    EXPECT_THAT(Cloudsim::requests("storage"), SizeIs(4)) << "nothing is tried twice";
    // outcome() took one end for each fault, so anything left here would be a run that ended
    // twice.
    EXPECT_THAT(ends_, IsEmpty());
}

TEST(CameraLogs, LinksOnADiskFetchNoFileOfTheUser) {
    const ScratchPc pc;
    for (const char* file : {"private/key", "E/LOG/COMMON.txt", "F/other", "gathered/other"})
        pc.write(file, "a line");
    // One link is a file inside a real LOG folder, the other stands in place of the LOG folder
    // itself. Neither may be followed, or the private key would end up in the archive.
    std::filesystem::create_symlink(pc.folder() / "private/key", pc.folder() / "E/LOG/link");
    std::filesystem::create_symlink(pc.folder() / "private", pc.folder() / "F/LOG");
    const QString folder = pc.folder().c_str();
    copyCameraLogToTempDir(folder + "/gathered", {folder + "/E", folder + "/F"});
    EXPECT_EQ(QDir(folder + "/gathered/fw_log").entryList(QDir::Files), QStringList("COMMON.txt"));
}

TEST_F(LogUploadTest, TellsWhatCouldNotBeWritten) {
    // A file of that name keeps the folder from being created; further down, a folder keeps the
    // archive from being written.
    files::replace(tempDir_.toStdString(), "a file in the folder's place");
    uploader_.startLogUpload();
    EXPECT_EQ(outcome(), LogUploadError::NoTempDir);
    QFile::remove(tempDir_);
    QDir().mkpath(tempDir_ + ".zip");
    uploader_.startLogUpload();
    EXPECT_EQ(outcome(), LogUploadError::NoArchive);
    EXPECT_EQ(uploader_.progress(), 70);
    EXPECT_THAT(Cloudsim::requests(), IsEmpty());
}

TEST_F(LogUploadTest, ASilentServerIsLeftByCancelOrByTime) {
    // Goes from the last service to the first, because the earlier faults stay set: a run that
    // hangs at the storage never reaches the callback that would hang too.
    for (const std::string service : {"callback", "storage", "credentials"}) {
        Cloudsim::set({"fail." + service + "=hang"});
        const std::size_t before = Cloudsim::requests(service).size();
        uploader_.startLogUpload();
        // Makes sure that the cancel hits a run that is waiting for this very service.
        ASSERT_TRUE(asked(service, before + 1));
        uploader_.cancelLogUpload();
        EXPECT_EQ(outcome(), LogUploadError::Cancelled) << service;
    }
    // The one request is from the first round; the cancelled uploads didn't go on to the callback.
    EXPECT_THAT(Cloudsim::requests("callback"), SizeIs(1));
    // The credentials still hang, and now nobody cancels, so the run has to end by its own time
    // limit.
    const platform::clock::Faster faster(60);
    uploader_.startLogUpload();
    EXPECT_EQ(outcome(), LogUploadError::UploadFailed);
}

TEST_F(LogUploadTest, AStartTakesThePlaceOfARunThatHangs) {
    Cloudsim::set({"fail.storage=hang*1"});
    uploader_.startLogUpload();
    ASSERT_TRUE(asked("storage"));
    uploader_.cancelLogUpload();
    uploader_.startLogUpload();
    // The first end to arrive is that of the new run, so the replaced one must not report its own
    // before it.
    EXPECT_EQ(outcome(), LogUploadError::None);
    EXPECT_EQ(uploader_.errCode(), 0);
    EXPECT_THAT(Cloudsim::requests("callback"), SizeIs(1));
}

}  // namespace
