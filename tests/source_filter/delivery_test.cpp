/*
 * Runs the installed filter against a simulated camera and checks what an application receives
 * when the service is started, killed, slow, missing or shared. The tests watch the samples from
 * outside through Application, and learn what went on inside from the logs: logged() counts
 * matches, often before and after a step. registerService() puts another program in the service's
 * place before the Application is made.
 */
#include <csignal>
#include <filesystem>
#include <regex>

#include <gtest/gtest.h>

#include "foundation/files.h"
#include "foundation/paths.h"
#include "platform/filter/registration.h"
#include "platform/system/process.h"
#include "source_filter/application.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "support/virtual_camera.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_camera_mode.h"

using namespace platform::filter;
using namespace std::chrono_literals;

namespace {

class Delivery : public testing::Test {
protected:
    /// All that the filter or the service has logged.
    static std::string log(const char* program) {
        // The logs of each program lie in a folder beside the one of this test program. A file
        // that can't be read counts as empty.
        std::string text;
        for (const auto& file :
             std::filesystem::directory_iterator(WinPathUtil::GetLogDirectory().parent_path() / program))
            text += files::read(file).value_or("");
        return text;
    }
    // The pattern is a regular expression, so parentheses of a message need escaping, and "\n"
    // counts lines.
    static long logged(const std::string& pattern) {
        const std::string text = log("client");
        const std::regex wanted(pattern);
        return std::distance(std::sregex_iterator(text.begin(), text.end(), wanted), {});
    }
    // Takes the library from the present registration and changes the service alone, so the camera
    // must be installed already.
    static void registerService(const std::filesystem::path& service) {
        const auto files = filesOfClass(kVirtualCameraClass);
        ASSERT_EQ(RegisterServer({.classId = kVirtualCameraClass, .name = korva::vcam::kVirtualCameraName},
                                 {.library = files.library, .service = service}),
                  hresult::kOk);
    }
    static void killService() {
        const std::string text = log("service");
        // The process id follows the first "]  " of the log; adding 3 skips the bracket and both
        // spaces, and stoi stops after the digits. SIGKILL leaves the service no chance to say
        // goodbye.
        ASSERT_EQ(kill(std::stoi(text.substr(text.find("]  ") + 3)), SIGKILL), 0);
    }

    // The order matters: the simulated PC must exist before the camera, and it goes last.
    ScratchPc pc_;
    Camsim camera_;
    InstalledVirtualCamera installed_;
};

TEST_F(Delivery, StartsTheServiceAndKeepsItUntilTheFilterIsReleased) {
    Application application;
    ASSERT_TRUE(application.run(1280, 720, 333667));
    ASSERT_TRUE(application.seesLivePicture());
    const auto first = application.samples().front();
    EXPECT_TRUE(first.black);
    EXPECT_EQ(first.size, 1280 * 720 * 2);
    // One frame time at 29.97 frames a second, in units of 100 ns.
    EXPECT_EQ(first.times.value().end, 333667);

    // Another size is scaled from the service's picture, without a black sample.
    application.graph().filter()->Stop();
    // Both counts are taken after the first run, so equal counts later show that the second run
    // neither asked for nor started a service.
    const long requests = logged("GetCommand");  // A service that starts slowly is asked more than once.
    const long starts = logged("Return StartWinService");
    ASSERT_TRUE(application.run(960, 540));
    ASSERT_TRUE(application.seesLivePicture());
    EXPECT_FALSE(application.samples().front().black);
    EXPECT_EQ(application.samples().front().size, 960 * 540 * 2);
    EXPECT_EQ(logged("GetCommand"), requests);
    EXPECT_EQ(logged("Return StartWinService"), starts);

    // The picture keeps its shape between black bars.
    for (const auto& [width, height, rows] : {std::tuple{540, 960, 302}, {640, 480, 360}}) {
        application.graph().filter()->Stop();
        ASSERT_TRUE(application.run(width, height));
        ASSERT_TRUE(eventually([&] { return !application.samples().empty(); }));
        EXPECT_EQ(application.samples().front().blackRows, (height - rows) / 2);
    }
}

TEST_F(Delivery, OutlivesTheServiceAndSharesItWithASecondApplication) {
    Application first;
    ASSERT_TRUE(first.run(1920, 1080));
    ASSERT_TRUE(first.seesLivePicture());
    // Counted before the kill, so that a larger count can't come from the first start.
    const long starts = logged("Return StartWinService");
    killService();
    ASSERT_TRUE(eventually([&] { return logged("Return StartWinService") > starts; }));
    EXPECT_TRUE(first.seesLivePicture());
    {
        Application second;
        ASSERT_TRUE(second.run(640, 360));
        EXPECT_TRUE(second.seesLivePicture());
        EXPECT_TRUE(first.seesLivePicture());
    }
    EXPECT_TRUE(first.seesLivePicture());
    EXPECT_EQ(first.end, 0);
}

TEST_F(Delivery, StartsNoOtherServiceWhileOneNeedsLongToStart) {
    const auto program = filesOfClass(kVirtualCameraClass).service;
    const auto slow = pc_.folder() / "slow";
    // With exec the service takes the place of the shell, so the process that was started is still
    // the one that serves after the four seconds.
    pc_.write(slow, "#!/bin/bash\nsleep 4\nexec -a 1280 '" + program.string() + "' \"$@\"");
    permissions(slow, std::filesystem::perms::owner_all);
    registerService(slow);
    Application application;
    ASSERT_TRUE(application.run(1280, 720));
    EXPECT_TRUE(application.seesLivePicture());
    EXPECT_EQ(logged("Return StartWinService"), 1);
    // Four seconds at 30 frames a second are about 120 samples, so a line for each of them while
    // waiting would break this limit.
    EXPECT_LT(logged("\n"), 50) << log("client");
}

TEST_F(Delivery, ShowsWhatOthersSeeAlsoToAProcessThatHasTheBarePicture) {
    namespace block = korva::vcam::frame_block;
    const std::string name = block::plainName(std::to_string(platform::ownProcessId()));
    const auto bare = platform::SharedMemory::createOrOpen(name, block::kSize);
    std::ranges::fill(bare->bytes(), std::byte{9});  // In this mode it is as large as the stream.
    // Set after the fill, which would overwrite it. The block never changes, so a stream taken
    // from it couldn't show two different frame numbers.
    bare->bytes()[block::kMarkerAt] = block::kLiveMarker;
    Application application;
    ASSERT_TRUE(application.run(1280, 720));
    EXPECT_TRUE(application.seesLivePicture());
}

TEST_F(Delivery, GoesOnAtItsPaceAfterAStall) {
    Application application;
    ASSERT_TRUE(application.run(640, 360));
    ASSERT_TRUE(application.seesLivePicture());
    const std::size_t before = application.samples().size();
    // About nine frame times at 30 frames a second. The wait below lets at least eleven more
    // samples arrive, so those after the stall are checked too.
    application.stall = 300ms;
    ASSERT_TRUE(eventually([&] { return application.samples().size() > before + 10; }));
    for (const auto& sample : application.samples())
        EXPECT_LT(sample.times.value().start, sample.times.value().end);
}

TEST_F(Delivery, IsBlackAndCalmWithoutAService) {
    registerService("/missing");
    Application application;
    ASSERT_TRUE(application.run(640, 360));
    // Seven samples make index 6 valid. By then, a start attempt for each sample would exceed the
    // four that are expected below.
    ASSERT_TRUE(eventually([&] { return application.samples().size() > 6; }));
    const auto samples = application.samples();
    EXPECT_TRUE(std::ranges::all_of(samples, &Application::Sample::black));
    EXPECT_FALSE(samples[6].times);
    // Five intervals lie between these samples, so they must take more than 165 ms: the filter
    // keeps its pace without a picture.
    EXPECT_GT(samples[6].arrival - samples[1].arrival, 5 * 33ms);
    EXPECT_EQ(logged("CreateProcess failed \\(2\\)"), 4);
    EXPECT_EQ(logged("ChangeResolution success"), 1);
}

TEST_F(Delivery, EndsWhenTheBlocksMutexCantBeHad) {
    registerService("/missing");
    namespace block = korva::vcam::frame_block;
    const auto memory = platform::SharedMemory::createOrOpen(block::kName, block::kSize, {});
    // Shared memory of one byte occupies the mutex's name, so the mutex can't be created, while
    // the block itself is there.
    const auto inTheMutexsPlace = platform::SharedMemory::createOrOpen(block::kMutex, 1, {});
    Application application;
    ASSERT_TRUE(application.run(640, 360));
    EXPECT_TRUE(eventually([&] { return application.end == hresult::kUnexpected; }));
    EXPECT_EQ(logged("create mutex error: "), 1);
}

TEST_F(Delivery, FindsTheServiceBesideItselfWhenNoneIsRegistered) {
    registerService("");
    Application application;
    ASSERT_TRUE(application.run(1280, 720));
    EXPECT_TRUE(application.seesLivePicture());
}

TEST_F(Delivery, EndsAtARateThatTheTableLacks) {
    Application application;
    // Fifteen frames a second pass SetFormat and Run; the refusal comes later, through the end of
    // the stream, and before a service is started.
    ASSERT_TRUE(application.run(640, 480, kTicksPerSecond / 15));
    EXPECT_TRUE(eventually([&] { return application.end == hresult::kInvalidArgument; }));
    EXPECT_FALSE(serviceRuns());
}

}  // namespace
