#include <fstream>
#include <random>

#include "platform/linux/system/pipe/free_end.h"
#include "platform/system/message_pipe.h"
#include "platform/system/named_mutex.h"
#include "service/running_service.h"
#include "service/service_files.h"
#include "support/camsim.h"
#include "support/named_pipe.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"
#include "vcam/frame_block.h"
#include "vcam/picture_file.h"
#include "vcam/virtual_cam_param.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

/// What the shared block holds: its mode, whether a live picture was ever written, and a fingerprint of the
/// picture.
struct Shown {
    int mode = -1;
    bool live = false;
    std::size_t picture = 0;
};

Shown shown() {
    Shown result;
    auto reader = FrameBlockReader::open();
    if (!reader) return result;
    reader->read(60s, [&](std::span<const std::byte> block) {
        const auto* bytes = reinterpret_cast<const char*>(block.data());
        result = {std::to_integer<int>(block[frame_block::kModeAt]),
                  block[frame_block::kMarkerAt] == frame_block::kLiveMarker,
                  std::hash<std::string_view>()({bytes, 1280 * 720 * 2})};
    });
    return result;
}

bool pictureMoves() {
    const std::size_t before = shown().picture;
    return eventually([&] { return shown().picture != before; });
}

std::string displayName(const std::string& vendorAndProduct) {
    std::vector<uvc::UVCCameraInfo> cameras;
    bool ignored = false;
    uvc::GetCameraList(cameras, ignored);
    for (const auto& camera : cameras) {
        if (camera.display_name.find(vendorAndProduct) != std::string::npos) return camera.display_name;
    }
    return {};
}

/// Makes the second camera the one used last, or the first.
void useCamera(const std::string& name, const std::string& otherName) {
    VirtualCamParam used;
    used.name = name;
    used.camera_chosen = 1;
    VirtualCamParam other;
    other.name = otherName;
    const std::array params{other, used};
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), params));
}

bool streams() {
    return eventually([] { return RunningService::status().opened() && shown().live; });
}

/// Waits for a free end: a service that has just started offers them one by one, and its heartbeats take one.
std::unique_ptr<platform::PipeClient> connectToControl() {
    std::unique_ptr<platform::PipeClient> client;
    std::ignore =
        eventually([&] { return (client = platform::PipeClient::open(kControlPipe).client) != nullptr; });
    return client;
}

/// How many lines of the service's log hold this text.
int logLines(const std::string& text) {
    std::ifstream log(PrepareLogFile());
    int lines = 0;
    for (std::string line; std::getline(log, line);)
        lines += line.find(text) != std::string::npos;
    return lines;
}

/// A service that shows its camera's picture already.
struct StreamingService : testing::Test {
    void SetUp() override {
        service.beat();
        ASSERT_TRUE(streams());
    }

    const ScratchPc pc;
    const Camsim camera;
    RunningService service;
};

TEST(Service, StreamsFromTheCameraUsedLast) {
    const ScratchPc pc;
    const Camsim cameras({"--camera", "4c06:SN1", "--camera", "4c04:SN2"});
    const std::string first = displayName("pid_4c06");
    const std::string second = displayName("pid_4c04");
    ASSERT_NE(first, second);
    useCamera(second, first);
    RunningService service;
    service.beat();
    ASSERT_TRUE(streams());
    EXPECT_EQ(shown().mode, 3);
    EXPECT_TRUE(pictureMoves());
    for (int i = 0; i < 100; ++i) {
        const CameraStatus status = RunningService::status();
        ASSERT_TRUE(status.IsInitialized()) << i;
        ASSERT_EQ(status.device_name(), second);
        ASSERT_EQ(status.resolution(), 3);
    }

    // The desktop program switches cameras by the file and tells with its next control. More of them may come
    // while that camera opens: they hold for it, and don't open it again.
    Camsim::tell({"set", "SN1", "delay.A27=500"});
    const VirtualCamParam blurred{.name = first, .enable_bokeh = true, .camera_chosen = 1};
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&blurred, 1}));
    for (const char* step : {"while loop looped once", "detect camera device"}) {
        EXPECT_EQ(RunningService::control(USE_NORMAL), CODE_SUCCESS);
        ASSERT_TRUE(eventually([&] { return logLines(step) == 2; })) << step;
    }
    EXPECT_EQ(RunningService::control(USE_NORMAL), CODE_SUCCESS);
    EXPECT_TRUE(eventually([&] { return RunningService::status().device_name() == first; }));
    EXPECT_TRUE(streams());
    EXPECT_TRUE(pictureMoves());
    EXPECT_EQ(logLines("detect camera device"), 2);
    EXPECT_EQ(RunningService::status().type(), USE_NORMAL);

    // The camera that takes over doesn't show the board of the one that is gone.
    RunningService::showBoard();
    ASSERT_TRUE(eventually([] { return RunningService::status().type() == USE_SMART_WHITEBOARD; }));
    Camsim::tell({"unplug", "SN1"});
    EXPECT_TRUE(eventually([&] { return RunningService::status().device_name() == second; }));
    EXPECT_TRUE(eventually([] { return RunningService::status().type() == USE_NORMAL; }));

    // A camera's board may be the first word of that camera.
    Camsim::tell({"plug", "SN1"});
    RunningService::showBoard(first);
    EXPECT_TRUE(eventually([&] { return RunningService::status().device_name() == first; }));
    EXPECT_TRUE(streams());
    Camsim::tell({"set", "SN1", "mode=8"});
    EXPECT_TRUE(eventually([] { return RunningService::status().type() == USE_SMART_WHITEBOARD; }));
}

TEST(Service, ShowsNoPlaceholderBetweenACameraThatGoesAndTheNext) {
    const ScratchPc pc;
    const Camsim cameras({"--camera", "4c06:SN1", "--camera", "4c04:SN2"});
    const auto white = pc.folder() / "white.png";
    ASSERT_TRUE(saveYuy2AsPng(std::vector(8, std::byte{200}), 2, 2, white));
    for (const char* serial : {"SN1", "SN2"})
        Camsim::tell({"set", serial, "scene=" + white.string()});
    useCamera(displayName("pid_4c06"), displayName("pid_4c04"));
    RunningService service;
    service.beat();
    ASSERT_TRUE(streams());
    const auto unplugged = std::chrono::steady_clock::now();
    std::chrono::nanoseconds untilDark = 1h;
    std::jthread viewer([&](const std::stop_token& stop) {
        constexpr std::size_t kMiddleOfTheLeftEdge = std::size_t{540} * 1920 * 2;
        auto reader = FrameBlockReader::open();
        for (; !stop.stop_requested(); std::this_thread::sleep_for(5ms))
            reader->read(60s, [&](auto block) {
                if (block[kMiddleOfTheLeftEdge] < std::byte{100})
                    untilDark = std::min(untilDark, std::chrono::steady_clock::now() - unplugged);
            });
    });
    Camsim::tell({"unplug", "SN1"});
    EXPECT_TRUE(eventually([] { return RunningService::status().device_name() == displayName("pid_4c04"); }));
    EXPECT_TRUE(streams());
    viewer = {};
    EXPECT_GT(untilDark, 2s) << "only a camera that needs longer than usual gets a placeholder";
}

TEST(Service, ShowsNoPlaceholderWhileAnotherProgramMayBeLettingGoOfTheCamera) {
    const ScratchPc pc;
    const Camsim camera;
    Camsim::tell({"busy", camera.serial()});
    const auto started = std::chrono::steady_clock::now();
    RunningService service;
    service.beat();
    EXPECT_TRUE(eventually([] { return logLines("In FillErrorPngInSharedMemory") > 0; }));
    EXPECT_GT(std::chrono::steady_clock::now() - started, 2s);
}

TEST_F(StreamingService, AnswersWhateverTheParametersHold) {
    std::filesystem::create_directories(VirtualCamParamsFile().parent_path());
    std::ofstream(VirtualCamParamsFile()) << R"([{"last_used": true}])";
    EXPECT_EQ(RunningService::control(USE_BACKGROUND_REPLACE_IMAGE, IMAGE_VIDEO_PATH, "short"), CODE_SUCCESS);
    EXPECT_EQ(RunningService::status().path(), "short");
    // The request still fits into a message, the status with it doesn't.
    const std::string longest(8150, 'x');
    EXPECT_EQ(RunningService::control(USE_BACKGROUND_REPLACE_IMAGE, IMAGE_VIDEO_PATH, longest), CODE_SUCCESS);
    EXPECT_TRUE(RunningService::status().opened());
    EXPECT_EQ(RunningService::status().path(), "");
}

TEST_F(StreamingService, ReadsTheParameterFileOnlyForAnotherCamera) {
    const std::string used = RunningService::status().device_name();
    auto readsFor = [before = logLines("Reading camera config")](const std::string& camera) mutable {
        for (int strength = 0; strength < 20; ++strength)
            RunningService::control(USE_BACKGROUND_BLUR, ADJUST_BLUR_RADIUS, std::to_string(strength),
                                    camera);
        const int now = logLines("Reading camera config");
        return now - std::exchange(before, now);
    };
    EXPECT_EQ(readsFor(used), 0);
    EXPECT_EQ(readsFor("another"), 20);
}

TEST_F(StreamingService, GoesByALateFileUntilAClientTellsMore) {
    VirtualCamParam entry{.name = RunningService::status().device_name(), .enable_bokeh = true};
    const auto choose = [&] {
        entry.camera_chosen = ++entry.background_chosen;
        ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&entry, 1}));
    };
    const auto shows = [](ControlType type) {
        return eventually([=] { return RunningService::status().type() == type; });
    };
    choose();
    EXPECT_TRUE(shows(USE_BACKGROUND_BLUR)) << "only the service before had been told";
    entry.enable_bokeh = false;
    choose();
    EXPECT_TRUE(shows(USE_NORMAL));
    RunningService::control(USE_BACKGROUND_BLUR, CHANGE_BOKEH_MODE, "0", entry.name);
    EXPECT_EQ(RunningService::changeResolution(1280, 720, 30), CODE_SUCCESS);
    EXPECT_TRUE(shows(USE_BACKGROUND_BLUR)) << "the file doesn't have it yet";
}

TEST(Service, WaitsForNoPictureWithAControlThatItDoesNotKnow) {
    const ScratchPc pc;
    RunningService service;
    service.beat();
    CameraMessageRequest request = RunningService::request(CONTROL);
    request.mutable_control_type()->set_param("of a newer program");  // Its type reads as missing.
    CameraMessageResponse reply;
    EXPECT_TRUE(Exchange(kControlPipe, request, reply));
    EXPECT_EQ(reply.error_code(), CODE_SUCCESS);
}

TEST_F(StreamingService, ChangesTheResolution) {
    EXPECT_EQ(RunningService::changeResolution(1280, 720, 30), CODE_SUCCESS);
    EXPECT_EQ(shown().mode, 9);  // The answer came with the first new picture.
    EXPECT_EQ(RunningService::changeResolution(1281, 720, 30), CODE_ERROR);
    EXPECT_TRUE(RunningService::status().opened());
    EXPECT_EQ(RunningService::status().resolution(), 9);
    EXPECT_TRUE(pictureMoves());
    const int firstFrames = logLines("First frame output via pipeline");
    EXPECT_EQ(RunningService::changeResolution(1920, 1080, 25), CODE_SUCCESS);
    EXPECT_EQ(shown().mode, 4);
    EXPECT_EQ(logLines("First frame output via pipeline"), firstFrames + 1);
    // Small pictures are made from larger ones.
    EXPECT_EQ(RunningService::changeResolution(960, 540, 30), CODE_SUCCESS);
    EXPECT_EQ(shown().mode, 9);
    // The camera has no upright ones as long as its user hasn't asked for them.
    EXPECT_EQ(RunningService::changeResolution(1080, 1920, 30), CODE_SUCCESS);
    EXPECT_EQ(shown().mode, 3);
    EXPECT_TRUE(pictureMoves());

    // The user switches the stored blur off after the file was read, and before the camera has opened.
    const VirtualCamParam blurred{.name = displayName("pid_4c06"), .enable_bokeh = true, .camera_chosen = 1};
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&blurred, 1}));
    Camsim::tell({"set", camera.serial(), "delay.A27=500"});
    const int openings = logLines("detect camera device");
    std::jthread change([] { EXPECT_EQ(RunningService::changeResolution(1280, 720, 30), CODE_SUCCESS); });
    ASSERT_TRUE(eventually([&] { return logLines("detect camera device") > openings; }));
    EXPECT_EQ(RunningService::control(USE_NORMAL), CODE_SUCCESS);
    change.join();
    EXPECT_EQ(RunningService::status().type(), USE_NORMAL);
}

TEST_F(StreamingService, HasTheSizeOfTheNewestViewerWhoIsThere) {
    CameraMessageRequest call = RunningService::request(HEART_BEAT);
    call.set_pid("7-8");
    CameraMessageResponse reply;
    ASSERT_TRUE(Exchange(kControlPipe, call, reply));
    call.set_type(CONTROL);
    call.set_pid("7-9");  // Its other thread.
    CameraControl& control = *call.mutable_control_type();
    control.set_type(CHANGE_RESOLUTION);
    control.set_res_width(1280), control.set_res_height(720), control.set_frame_rate(30);
    ASSERT_TRUE(Exchange(kControlPipe, call, reply));
    CameraStatus status = RunningService::status();
    EXPECT_EQ(std::pair(status.picture_width(), status.picture_height()), std::pair(1280, 720));
    EXPECT_TRUE(status.used_by_others());
    // It ends without a word, and the one that has started the service is left.
    EXPECT_TRUE(eventually([] { return RunningService::status().picture_height() == 1080; }));
    EXPECT_FALSE(RunningService::status().used_by_others());
}

TEST(Service, ShowsAWhiteboardThatItIsToldOfBeforeItHasACamera) {
    const ScratchPc pc;
    const Camsim camera;
    const VirtualCamParam blurred{.name = displayName("pid_4c06"), .enable_bokeh = true, .camera_chosen = 1};
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&blurred, 1}));
    Camsim::tell({"unplug", camera.serial()});
    RunningService service;
    service.beat();
    const std::string board = RunningService::showBoard();
    Camsim::tell({"set", camera.serial(), "fail.A2=1"});  // Nobody sees it in another mode.
    Camsim::tell({"plug", camera.serial()});
    Camsim::tell({"set", camera.serial(), "mode=8", "fail.A2=0"});
    ASSERT_TRUE(streams());
    EXPECT_TRUE(eventually([] { return RunningService::status().type() == USE_SMART_WHITEBOARD; }));
    EXPECT_EQ(RunningService::status().path(), board);
}

TEST(Service, OpensItsFirstCameraOnceAlsoWhenItIsToldSomethingMeanwhile) {
    const ScratchPc pc;
    const Camsim camera;
    const VirtualCamParam stored{.name = "before it was renamed", .sn = camera.serial(), .camera_chosen = 1};
    ASSERT_TRUE(WriteVirtualCamParams(VirtualCamParamsFile(), {&stored, 1}));
    Camsim::tell({"set", camera.serial(), "delay.A12=500"});  // It is found by its serial number.
    RunningService service;
    service.beat();
    ASSERT_TRUE(eventually([] { return logLines("detect camera device") > 0; }));
    EXPECT_EQ(RunningService::control(USE_NORMAL), CODE_SUCCESS);
    ASSERT_TRUE(streams());
    EXPECT_EQ(logLines("detect camera device"), 1);
}

TEST_F(StreamingService, ComesBackWithTheCamera) {
    Camsim::tell({"unplug", camera.serial()});
    ASSERT_TRUE(eventually([] { return !RunningService::status().opened(); }));
    const std::size_t last = shown().picture;
    std::this_thread::sleep_for(300ms);
    EXPECT_EQ(shown().picture, last);
    EXPECT_FALSE(RunningService::status().device_occupied());
    EXPECT_TRUE(eventually([&] { return shown().picture != last; })) << "the user's last one doesn't stay";
    const std::size_t notice = shown().picture;
    Camsim::tell({"plug", camera.serial()});
    EXPECT_TRUE(streams());
    EXPECT_TRUE(eventually([&] { return shown().picture != notice; }));

    // Another program takes it at the moment when the size changes.
    Camsim::tell({"busy", camera.serial()});
    EXPECT_EQ(RunningService::changeResolution(1280, 720, 30), CODE_ERROR);
    EXPECT_TRUE(eventually([] { return RunningService::status().device_occupied(); }));
    ASSERT_TRUE(eventually([] { return shown().mode == 9; }));
    const std::size_t placeholder = shown().picture;
    std::this_thread::sleep_for(1s);
    EXPECT_EQ(shown().picture, placeholder);
    EXPECT_LT(logLines("FrameSource::Open failed"), 3);  // It tries again five times a second.
    Camsim::tell({"free", camera.serial()});
    EXPECT_TRUE(eventually([] { return !RunningService::status().device_occupied(); }));
    EXPECT_TRUE(streams());
    EXPECT_TRUE(eventually([&] { return shown().picture != placeholder; }));
    EXPECT_EQ(shown().mode, 9);
}

TEST(Service, LivesAsLongAsItsClients) {
    const ScratchPc pc;
    const Camsim camera;
    {
        RunningService service;
        service.beat();
        ASSERT_TRUE(streams());
        RunningService second;
        EXPECT_EQ(second.exitCode(), 0);
        service.stopBeating();
        EXPECT_EQ(service.exitCode(), 0);
        EXPECT_FALSE(platform::NamedMutex::open(kServiceMutex));
        EXPECT_FALSE(platform::NamedMutex::open(frame_block::kMutex));
        EXPECT_FALSE(FrameBlockReader::open());
        EXPECT_EQ(platform::PipeClient::open(kControlPipe).status, platform::PipeStatus::NotFound);
        EXPECT_EQ(platform::PipeClient::open(kStatusPipe).status, platform::PipeStatus::NotFound);
    }
    {
        RunningService killed;
        killed.beat();
        ASSERT_TRUE(streams());
        killed.kill();
        ASSERT_TRUE(killed.exitCode());
    }
    RunningService service;
    service.beat();
    ASSERT_TRUE(streams());
    service.stopBeating();
    RunningService::control(SHUTDOWN_SERVICE);  // The camera is closed when the answer comes.
    EXPECT_FALSE(RunningService::status().opened());
    EXPECT_EQ(service.exitCode(), 0);
}

TEST(Service, EndsAlsoWhenItsPipesAreLost) {
    const ScratchPc pc;
    RunningService service;
    service.beat();
    ASSERT_TRUE(eventually([] { return logLines("while loop looped once") > 0; }));  // All pipes are made.
    const std::jthread client([] { RunningService::changeResolution(1280, 720, 30); });
    ASSERT_TRUE(eventually([] { return logLines("Before exec SyncResetCamParam") == 1; }));
    std::filesystem::remove_all(pc.pc() / "objects");
    EXPECT_EQ(service.exitCode(), 0);
}

TEST(Service, TellsByItsExitCodeWhyItDidntStart) {
    const ScratchPc pc;
    const struct {
        std::vector<std::string> arguments;
        int code;
    } cases[] = {{{"1920", "1080"}, -1},
                 {{"VcamService", "1920", "1080", "30"}, -1},
                 {{"99999999999", "1080", "30"}, -1},
                 {{"1921", "1080", "30"}, -3}};
    for (const auto& one : cases) {
        const auto code = RunningService(one.arguments).exitCode();
        ASSERT_TRUE(code);
        EXPECT_EQ(*code & 0xFF, one.code & 0xFF) << one.arguments[0];
    }
}

TEST(Service, StreamsWhateverLiesInThePlaceOfItsParameterFile) {
    const std::function<void(const std::filesystem::path&)> cases[] = {
        [](const auto& file) { std::ofstream(file) << R"([{"last_used": true, "name": "x"}])"; },
        [](const auto& file) { std::filesystem::create_directory(file); },
        [](const auto& file) { makeNamedPipe(file); }};
    for (const auto& make : cases) {
        const ScratchPc pc;
        const Camsim camera;
        std::filesystem::create_directories(VirtualCamParamsFile().parent_path());
        make(VirtualCamParamsFile());
        RunningService service;
        service.beat();
        EXPECT_TRUE(streams()) << &make - cases;
    }
}

TEST(Service, ShowsACameraThatSends422) {
    const ScratchPc pc;
    const Camsim camera;
    Camsim::tell({"set", camera.serial(), "chroma=422"});
    RunningService service;
    service.beat();
    EXPECT_TRUE(streams());
    EXPECT_TRUE(pictureMoves());
}

TEST_F(StreamingService, SilentClientsGiveWay) {
    std::vector<std::unique_ptr<platform::PipeClient>> silent;
    for (const char* pipe : {kControlPipe, kStatusPipe}) {
        while (platform::PipeClient::waitFree(pipe, 200ms) == platform::PipeStatus::Ok && silent.size() < 30)
            silent.push_back(platform::PipeClient::open(pipe).client);
    }
    EXPECT_TRUE(streams());
    EXPECT_EQ(service.exitCode(4s), std::nullopt);
    EXPECT_EQ(logLines("dog hungry"), 0);
}

TEST(Service, KeepsItsObjectsAndItsLogToItself) {
    const ScratchPc pc;
    RunningService service;
    service.beat();
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(pc.pc() / "objects").permissions(), perms::owner_all);

    CameraMessageRequest request = RunningService::request(CONTROL);
    request.mutable_control_type()->set_type(SHUTDOWN_SERVICE);
    request.set_pid("x\nforged" + std::string(5000, 'y'));
    CameraMessageResponse reply;
    ASSERT_TRUE(Exchange(kControlPipe, request, reply));
    EXPECT_EQ(logLines("Client: x?forged" + std::string(56, 'y') + " was closed"), 1);
}

TEST(Service, AFloodOfMessagesDoesNotFillItsLog) {
    const ScratchPc pc;
    RunningService service;
    service.beat();
    const auto client = connectToControl();
    ASSERT_TRUE(client);
    const auto flood = [&client](const CameraMessageRequest& request, int count) {
        const std::string message = request.SerializePartialAsString();
        std::array<std::byte, 64> answer;
        for (int i = 0; i < count; ++i)
            ASSERT_TRUE(client->write(std::as_bytes(std::span(message))) && client->read(answer, 60s)) << i;
    };
    flood(RunningService::request(HEART_BEAT), 300);  // A long call silences nothing.
    CameraMessageRequest request = RunningService::request(CONTROL);
    request.mutable_control_type()->set_type(USE_NORMAL);
    flood(request, 1000);
    const int lines = logLines("Reset camera parameter");
    EXPECT_GT(lines, 100);
    EXPECT_LT(lines, 300);

    const std::string tooLong(platform::kPipeMessageLimit + 2, 'x');
    for (int sent = 0; sent < 4000;) {
        const auto end = platform::pipe::takeFreeEnd(kControlPipe);
        sent += end && write(end->get(), tooLong.data(), tooLong.size()) > 0;
    }
    EXPECT_LT(logLines("ReadFile failed"), 3000) << "each of ten threads writes 200 lines at most";
}

TEST(Service, WritesADumpWhenItCrashes) {
    const ScratchPc pc;
    RunningService service;
    service.beat();
    ASSERT_TRUE(eventually([] { return RunningService::status().IsInitialized(); }));
    ::kill(static_cast<pid_t>(service.processId()), SIGSEGV);
    EXPECT_NE(service.exitCode(), 0);
    const auto folder = VirtualCamParamsFile().parent_path() / "service_crashes";
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

/// Sanitizers keep freed memory for a while.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool kMemoryTells = false;
#else
constexpr bool kMemoryTells = true;
#endif

std::size_t residentPages(std::uint32_t process) {
    std::size_t size = 0;
    std::size_t resident = 0;
    std::ifstream("/proc/" + std::to_string(process) + "/statm") >> size >> resident;
    return resident;
}

/// A message of random length, now and then a real request whose tail is noise.
std::string noise(std::mt19937& random) {
    CameraMessageRequest request = RunningService::request(static_cast<MessageType>(random() % 6 + 1));
    std::string message = random() % 2 ? request.SerializeAsString() : std::string();
    // A change of resolution may take its time; that is another test.
    while (random() % 40)
        message += static_cast<char>(random() % 7 == 0 ? 0x12 : random());
    return message;
}

TEST_F(StreamingService, BearsBadClients) {
    ASSERT_TRUE(eventually([] { return logLines("capability detection cost") > 0; })) << "it takes memory";

    // One says nothing, one never reads its replies.
    const auto silent = connectToControl();
    const auto deaf = connectToControl();
    ASSERT_TRUE(silent && deaf);
    const std::string query = RunningService::request(QUERY_CAMERA).SerializeAsString();
    ASSERT_TRUE(deaf->write(std::as_bytes(std::span(query))));

    std::mt19937 random(7);
    std::size_t early = 0;
    for (int i = 0; i < 1000; ++i) {
        for (const char* pipe : {kControlPipe, kStatusPipe}) {
            ASSERT_EQ(platform::PipeClient::waitFree(pipe, 60s), platform::PipeStatus::Ok);
            const auto opened = platform::PipeClient::open(pipe);
            if (!opened.client) continue;
            const std::string message = noise(random);
            std::ignore = opened.client->write(std::as_bytes(std::span(message)));
            std::array<std::byte, platform::kPipeMessageLimit> reply;
            if (i % 3) std::ignore = opened.client->read(reply, 100ms);
        }
        if (i == 100) early = residentPages(service.processId());
    }
    if (kMemoryTells) {
        EXPECT_LT(residentPages(service.processId()), early + (10 << 20) / 4096);
    }
    EXPECT_EQ(logLines("WriteFile failed"), 0) << "a client may leave without waiting for its answer";

    {
        // A reader that keeps the picture locked.
        auto mutex = platform::NamedMutex::open(frame_block::kMutex);
        ASSERT_TRUE(mutex);
        ASSERT_EQ(mutex->lock(60s), platform::MutexLock::Acquired);
        std::this_thread::sleep_for(3s);
        EXPECT_TRUE(RunningService::status().IsInitialized());
        mutex->unlock();
    }
    EXPECT_TRUE(pictureMoves());

    // Neither keeps the service from ending.
    service.stopBeating();
    EXPECT_EQ(service.exitCode(), 0);
}

}  // namespace
