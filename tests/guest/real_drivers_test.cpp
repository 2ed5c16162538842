/*
 * Runs the camera's programs in a guest with real kernel drivers, while simulated cameras are
 * plugged in, changed and questioned from the host. The guest's commands share one shell:
 * variables, functions and background jobs of one call serve later ones, also in later tests. The
 * guest works in the scratch folder, so the host reads the files that it writes. From the virtual
 * camera's test on, the tests build on each other and need the order in which they stand here.
 */
#include <array>
#include <optional>

#include <gmock/gmock.h>

#include "foundation/files.h"
#include "platform/system/folders.h"
#include "support/camsim.h"
#include "support/eventually.h"
#include "support/guest.h"
#include "support/scratch_pc.h"
#include "vcam/picture_file.h"
#include "vcam/virtual_cam_param.h"

namespace {

using testing::HasSubstr;

// Both cameras are of one model, so only the serial number tells them apart, for the simulator as
// for camctl's option -c.
const std::string kFirst = "KV3GB0001", kSecond = "KV3GB0002";

/// One guest serves all tests. Each begins with the first of two like cameras plugged in.
class RealDrivers : public testing::Test {
protected:
    // The guest comes last, as it needs the folder and should find only the first camera plugged
    // in. The teardown goes the opposite way.
    static void SetUpTestSuite() {
        pc.emplace();
        cameras.emplace(std::vector<std::string>{"--camera", "4c06", "--camera", "4c06"});
        Camsim::tell({"unplug", kSecond});
        guest.emplace(pc->folder());
    }
    static void TearDownTestSuite() {
        guest.reset();
        cameras.reset();
        pc.reset();
    }
    // One plugged camera has two video devices. The pattern takes one character after the name, so
    // the virtual devices 19 and 20 do not count. Waiting also lets a camera that the test before
    // has unplugged disappear.
    void SetUp() override { ASSERT_TRUE(guest->eventually("test $(ls /dev/video? | wc -l) = 2")); }

    /// The output of a command that has to succeed. An emulated camera driver may time out on a busy machine.
    static std::string inGuest(const std::string& command) {
        // The command is repeated until it succeeds, so it has to bear that. Each attempt empties
        // the file first, so what is returned comes from the last one alone.
        EXPECT_TRUE(guest->eventually("{ " + command + "; } >/run/output")) << command;
        return guest->run("cat /run/output").output;
    }
    static std::string onHost(const std::string& command) {
        Conversation program("'" + platform::folders::program().string() + "'/" + command);
        std::string output;
        // The line that comes with the end of the program is dropped. The others get their line
        // breaks back, so that the text can be compared with the guest's.
        for (std::string line = program.nextLine(); !program.ended(); line = program.nextLine())
            output += line + '\n';
        return output;
    }
    static bool comesToSay(const std::string& serial, const std::string& fact) {
        return eventually(
            [&] {
                // Looks for the fact as plain text, so it has to be spelled as in the simulator's
                // JSON, with the space after the colon.
                return Camsim::tell({"state", serial}).find(fact) != std::string::npos;
            },
            Guest::kPatience);
    }

    static inline std::optional<ScratchPc> pc;
    static inline std::optional<Camsim> cameras;
    static inline std::optional<Guest> guest;
};

const std::string kStreams = R"("streaming": true)", kRests = R"("streaming": false)";

TEST_F(RealDrivers, ControlsAreThoseOfTheCameraItself) {
    EXPECT_THAT(inGuest("camctl list"),
                testing::StartsWith(kFirst + "\tKorvel Ostrel 2 Pro\t2e1a:4c06\tv3."));

    // Runs camctl once for each pair of name and value. If one of the calls fails, xargs fails
    // too, and inGuest repeats them all.
    inGuest("xargs -n 2 camctl set <<<'pan 20 tilt -10 roll 30 exposure -9 white_balance 4000 power_line 1'");
    // Zoom is changed at the camera and not by the guest, so the guest's output below also has to
    // show a value that it did not set itself.
    Camsim::tell({"set", kFirst, "zoom=250"});
    const std::string controls = onHost("camctl get");
    EXPECT_THAT(controls,
                testing::ContainsRegex("pan +20 .*tilt +-10 .*roll +30 .*zoom +250 .*exposure +-9  .*"
                                       "white_balance +4000  .*power_line +1 "));
    EXPECT_EQ(inGuest("camctl get"), controls);
    EXPECT_THAT(inGuest("camctl set exposure auto && camctl get exposure"), HasSubstr("auto"));
    // The later tests share this camera. Exposure is back at auto already.
    for (const std::string back : {"pan 0", "tilt 0", "roll 0", "zoom 100", "white_balance auto"})
        onHost("camctl set " + back);
}

TEST_F(RealDrivers, VendorControlsKeepTheirLengthsAlsoWhereTheseChange) {
    inGuest("camctl raw C 31 01020304");
    // Only four bytes were written; the zero after them shows that the control is longer and was
    // filled up.
    EXPECT_THAT(onHost("camctl raw C 31"), testing::StartsWith("0102030400"));
    EXPECT_EQ(inGuest("camctl raw A 3"), onHost("camctl raw A 3"));
    EXPECT_THAT(guest->run("camctl raw A 31").output, HasSubstr("the camera refused A31"));

    Camsim::tell({"set", kFirst, "event=hello"});
    // Four bytes are written to this control, and six come back: the five letters of the event and
    // a zero. A length remembered from the writing would cut the answer short.
    EXPECT_EQ(inGuest("camctl raw B 2 01000000 && camctl raw B 2"), "68656c6c6f00\n");
}

TEST_F(RealDrivers, StreamHasOneHolderAndEndsWithThePlug) {
    // Runs in the background for far longer than the test, so that only the unplugging can end it.
    guest->run("camctl record long.avi --seconds 900 --size 1280x720 --mic none >/run/holder 2>&1 &");
    // Once progress is shown, the stream is surely held, and the photo below cannot come first.
    ASSERT_TRUE(guest->eventually("grep -q '1 of 900' /run/holder"));
    EXPECT_THAT(guest->run("camctl photo second.jpg").output, HasSubstr("another program uses the camera"));

    Camsim::tell({"unplug", kFirst});
    // Waiting for the job makes sure that its last words are in the file.
    EXPECT_THAT(guest->run("wait $!; cat /run/holder").output, HasSubstr("the camera's picture has ended"));
    Camsim::tell({"plug", kFirst});
    // The recording had 1280x720, so this size also shows that nothing of the old stream is left.
    EXPECT_EQ(inGuest("camctl photo room.jpg && ffprobe room.jpg 2>&1 | grep -o 1920x1080"), "1920x1080\n");
    EXPECT_TRUE(comesToSay(kFirst, kRests));
}

TEST_F(RealDrivers, ForbiddenAndSilentCamerasAreToldOf) {
    // Root may open a device whatever its mode says, so camctl is run without the capability that
    // allows this.
    const auto forbidden = guest->run(
        "chmod 0 /dev/video?; touch -d yesterday /dev/video?; setpriv --bounding-set -dac_override camctl "
        "get zoom");
    EXPECT_THAT(forbidden.output, HasSubstr("no permission to use Korvel Ostrel 2 Pro"));
    EXPECT_EQ(forbidden.exitCode, 1);

    Camsim::tell({"set", kFirst, "hang.A1=1"});
    const auto silent = guest->run("camctl raw A 1");
    EXPECT_THAT(silent.output, HasSubstr("hr: -2147023436"));  // Timed out.
    EXPECT_EQ(silent.exitCode, 1);
    // Without this, the control would go on hanging for the read below and for later tests.
    Camsim::tell({"set", kFirst, "hang.A1=0"});
    EXPECT_EQ(inGuest("camctl raw A 1"), "00000000\n");
}

TEST_F(RealDrivers, MicrophoneIsKnownByItsCameraWhateverItIsCalled) {
    Camsim::tell({"plug", kSecond});
    // The second camera's microphone is sound card 1, which can appear later than its video
    // device.
    ASSERT_TRUE(guest->eventually("test -e /dev/snd/pcmC1D0c && camctl -c " + kSecond + " get zoom"));
    // Both microphones get the same description, so the name cannot tell whose they are.
    guest->run(
        "pulseaudio -n --exit-idle-time=-1 -L module-native-protocol-unix -L module-suspend-on-idle "
        "-L 'module-alsa-source device=hw:0 source_properties=device.description=Headset' "
        "-L 'module-alsa-source device=hw:1 source_properties=device.description=Headset' "
        ">/dev/null 2>&1 & server=$!");
    // A suspended source has let go of its device. From here on, a microphone in use is the
    // recording's doing and not the sound server's.
    ASSERT_TRUE(guest->eventually("test $(pactl list short sources | grep -c SUSPENDED) = 2"));

    guest->run("camctl -c " + kSecond + " record two.avi --seconds 900 --size 1280x720 >/dev/null 2>&1 &");
    EXPECT_TRUE(comesToSay(kSecond, R"("microphone": true)"));
    EXPECT_THAT(Camsim::tell({"state", kFirst}), HasSubstr(R"("microphone": false)"));
    // The last job is the recording. The server's number was kept in a variable, because $! has
    // moved on since.
    guest->run("kill $! $server; wait $! $server");
    Camsim::tell({"unplug", kSecond});
}

// Two dark and two bright levels, so that a wrong range or contrast shows at both ends.
constexpr std::array kGreys{17, 34, 221, 238};

/// A camera's picture with these greys before a green screen, which also shows above and beside them.
bool saveGreysAndGreen(const std::filesystem::path& file) {
    // YUY2 stores two pixels in four bytes, so all widths here have to be even.
    constexpr int kWidth = 160, kHeight = 90;
    std::vector<std::uint8_t> yuy2;
    const auto addGreen = [&yuy2](int width) {
        for (int x = 0; x < width; x += 2)
            yuy2.insert(yuy2.end(), {112, 105, 112, 58});
    };
    // The upper half: 7200 pixels, which are 45 rows.
    addGreen(kWidth * kHeight / 2);
    // Each round adds one row of 320 bytes: four greys of 20 pixels and 80 pixels of green, at two
    // bytes each. After 45 rounds the 28800 bytes are full.
    while (yuy2.size() < 2 * kWidth * kHeight) {
        for (const int grey : kGreys) {
            // Takes the grey from 0..255 to video's 16..235, rounded to the nearest: 17 becomes 16
            // + 3850 / 255 = 31, and 238 becomes 220.
            const auto luma = static_cast<std::uint8_t>(16 + (219 * grey + 127) / 255);
            for (int x = 0; x < kWidth / 8; ++x)
                yuy2.insert(yuy2.end(), {luma, 128});
        }
        addGreen(kWidth / 2);
    }
    return korva::vcam::saveYuy2AsPng(std::as_bytes(std::span(yuy2)), kWidth, kHeight, file);
}

/// What an application has read, made small: of each picture a row of points, one on each grey and as many on
/// the backdrop.
struct Seen {
    using Point = std::array<std::uint8_t, 3>;  ///< Red, green, blue.
    // The order is that of the picture from left to right. Eight points of three bytes make 24
    // bytes, exactly one picture in the reader's output, which is why the bytes can be copied
    // straight in.
    std::array<Point, 4> greys, backdrop;

    // Cuts two rows out of the lower half, where the greys are, and takes eight points from them
    // without blending, one for each eighth of the width. Each picture is flushed at once, so that
    // the file can be watched as it grows. The caller adds the file's name.
    static constexpr const char* kReader =
        "ffmpeg -f v4l2 -i /dev/video20 -vf "
        "crop=iw:2:0:ih*0.85,format=rgb24,scale=8:1:flags=neighbor"
        " -f rawvideo -flush_packets 1 -y";

    static std::vector<Seen> in(const std::filesystem::path& file) {
        const std::string bytes = files::read(file).value_or("");
        // The file may end within a picture that is still being written. The division drops that
        // rest: 50 bytes give two pictures.
        std::vector<Seen> pictures(bytes.size() / sizeof(Seen));
        std::copy_n(bytes.data(), pictures.size() * sizeof(Seen), reinterpret_cast<char*>(pictures.data()));
        return pictures;
    }
    /// Whether the last picture comes to be such a one.
    static bool comesInto(const std::filesystem::path& file, bool (Seen::*what)() const) {
        return eventually(
            [&] {
                const std::vector<Seen> pictures = in(file);
                return !pictures.empty() && (pictures.back().*what)();
            },
            Guest::kPatience);
    }
    [[nodiscard]] bool isPlaceholder() const {
        // The lower limit on red keeps plain black from passing as the placeholder.
        const auto isDark = [](const Point& point) { return std::ranges::max(point) < 80 && point[0] > 10; };
        return std::ranges::all_of(greys, isDark) && std::ranges::all_of(backdrop, isDark);
    }
    [[nodiscard]] bool isBeforeBlue() const {
        // Looks at the backdrop alone; the greys are compared by the test itself.
        return std::ranges::all_of(
            backdrop, [](const Point& point) { return point[2] > 200 && point[0] < 60 && point[1] < 60; });
    }
};

TEST_F(RealDrivers, OrdinaryApplicationsGetTheVirtualCameraWithItsEffectAndTrueGreys) {
    // The picture's path is the guest's: /mnt is where it sees the scratch folder.
    const korva::vcam::VirtualCamParam blue{.name = "usb#vid_2e1a&pid_4c06&mi_00#1-1&0&0&0000#",
                                            .sn = kFirst,
                                            .enable_backgroup_replace = true,
                                            .chromaKeyEnabled = true,
                                            .backgroundImage = "/mnt/blue.png",
                                            .camera_chosen = 1};
    const std::array<std::uint8_t, 8> blueYuy2{41, 240, 41, 110, 41, 240, 41, 110};
    ASSERT_TRUE(
        korva::vcam::saveYuy2AsPng(std::as_bytes(std::span(blueYuy2)), 2, 2, pc->folder() / "blue.png"));
    ASSERT_TRUE(korva::vcam::WriteVirtualCamParams(korva::vcam::VirtualCamParamsFile(), {&blue, 1}));
    ASSERT_TRUE(saveGreysAndGreen(pc->folder() / "greys.png"));
    Camsim::tell({"set", kFirst, "scene=" + (pc->folder() / "greys.png").string()});
    // The settings were written into the scratch folder's home, but the guest's programs look in
    // their own.
    guest->run("cp -r home/.local ~");
    guest->run(
        "export VK_ICD_FILENAMES=none");  // Finding out that software Vulkan is too slow takes a minute here.

    // The driver is not loaded yet, so the installer has to name the package that is missing, and
    // no feeder may start.
    EXPECT_THAT(guest->run("InstallVcam {install}").output, HasSubstr("v4l2loopback-dkms"));
    ASSERT_TRUE(guest->eventually("! pgrep -x VcamFeeder"));
    // The options come from the configuration that is shipped, so the test covers them too. Only
    // the device numbers are added.
    guest->run("options=" +
               (platform::folders::program() / "../install/lib/modprobe.d/korvel.conf").string());
    guest->run(
        "/run/busybox insmod /run/v4l2loopback.ko \"$(sed -n 's/^options v4l2loopback//p' $options)"
        " video_nr=19,20\"");
    EXPECT_THAT(guest->run("InstallVcam {install}").output, testing::Not(HasSubstr("v4l2loopback")));
    inGuest("grep -q YUYV /sys/class/video4linux/video20/format && grep -q VcamFeeder ~/.config/autostart/*");
    // The feeder runs by now, but without a reader it has to leave the camera off.
    EXPECT_THAT(Camsim::tell({"state", kFirst}), HasSubstr(kRests));

    // The second call begins with the placeholder too, not with the end of the first.
    for (const std::string call : {"first.rgb", "second.rgb"}) {
        const auto seen = [&] { return Seen::in(pc->folder() / call); };
        guest->run(Seen::kReader + (" " + call) + " >/dev/null 2>&1 &");
        ASSERT_TRUE(
            eventually([&] { return std::ranges::any_of(seen(), &Seen::isBeforeBlue); }, Guest::kPatience))
            << guest->run("find ~ -name 'service*.log' | xargs tail -n 40").output;
        // The file goes on growing, so the checks below share one reading of it. It holds what was
        // found above, as pictures are only added.
        const std::vector<Seen> pictures = seen();
        EXPECT_TRUE(pictures.front().isPlaceholder()) << call;
        const Seen& keyed = *std::ranges::find_if(pictures, &Seen::isBeforeBlue);
        // Each of the three colours may be off by 5, so the grey of 17 has to lie within 12 and
        // 22. A tint would fail as well as a wrong brightness.
        for (std::size_t k = 0; k < kGreys.size(); ++k)
            EXPECT_THAT(keyed.greys[k], testing::Each(testing::AllOf(testing::Ge(kGreys[k] - 5),
                                                                     testing::Le(kGreys[k] + 5))));
        guest->run("kill $!; wait $!");
        EXPECT_TRUE(comesToSay(kFirst, kRests));
    }

    EXPECT_EQ(guest->run("InstallVcam {uninstall} >/dev/null; ls ~/.config/autostart").output, "");
    EXPECT_TRUE(guest->eventually("! pgrep -x VcamFeeder"));
}

/// Needs the driver, which the test before has loaded.
TEST_F(RealDrivers, ACallGoesOnBehindTheLoginScreenAndKeepsTheDeviceButNeverShowsAnotherUser) {
    // What the system keeps of the sessions at the screen: root's, another user's and a login screen's.
    guest->run(
        "mkdir -p /run/systemd/{users,sessions} /run/other; chown 1000 /run/other; chmod a+rw /dev/video20");
    // keep moves a finished file into place, so that nobody reads half of one. front makes the
    // given session the active one of the three: 1 is root's, 2 the other user's and 3 the login
    // screen's.
    guest->run(
        R"(keep() { cat >/run/fact; mv /run/fact /run/systemd/$1; }; front() { while read session user class; do )"
        R"(active=$((session == $1)); )"
        R"(printf "UID=$user\nCLASS=$class\nSEAT=seat0\nACTIVE=$active\n" | keep sessions/$session; )"
        R"(printf "ONLINE_SEATS=seat0\nACTIVE_SEATS=$([ $active = 0 ] || echo seat0)\n" | keep users/$user; )"
        R"(done <<<$'1 0 user\n2 1000 user\n3 33 greeter'; }; front 1)");
    // Whether the given user's feeder has the virtual device open.
    guest->run("feeds() { ls -l /proc/$(pgrep -x -u $1 VcamFeeder)/fd | grep -q /dev/video20; }");
    guest->run("InstallVcam {install}");
    ASSERT_TRUE(guest->eventually("feeds 0"));
    // The other user's feeder gets folders of its own, so that it shares no files with root's.
    guest->run(
        "XDG_RUNTIME_DIR=/run/other HOME=/run/other TMPDIR=/run/other "
        "setpriv --reuid 1000 --clear-groups VcamFeeder >/dev/null 2>&1 & other=$!");
    guest->run(Seen::kReader + std::string(" behind.rgb >/dev/null 2>&1 & call=$!"));
    const auto seen = [&] { return Seen::in(pc->folder() / "behind.rgb"); };
    const auto comesToShow = [&](bool (Seen::*what)() const) {
        return Seen::comesInto(pc->folder() / "behind.rgb", what);
    };
    // Stricter than comesToShow, which asks about the last picture only: more than 100 further
    // pictures have to come, and each of them has to be such a one. With 40 at the start it waits
    // for at least 141 and checks from the 41st on.
    const auto goesOnShowing = [&](bool (Seen::*what)() const) {
        const auto before = static_cast<std::ptrdiff_t>(seen().size());
        const auto hasGoneOn = [&] { return std::ssize(seen()) > before + 100; };
        if (!eventually(hasGoneOn, Guest::kPatience)) return false;
        const std::vector<Seen> pictures = seen();
        return std::all_of(pictures.begin() + before, pictures.end(), std::mem_fn(what));
    };
    ASSERT_TRUE(comesToShow(&Seen::isBeforeBlue));

    guest->run("front 3");
    EXPECT_TRUE(goesOnShowing(&Seen::isBeforeBlue)) << "nobody else is there";
    guest->run("front 2");
    EXPECT_TRUE(comesToShow(&Seen::isPlaceholder));
    EXPECT_TRUE(comesToSay(kFirst, kRests));
    // The same login screen as before, but now it follows the other user's session, so the picture
    // has to stay hidden.
    guest->run("front 3");
    EXPECT_TRUE(goesOnShowing(&Seen::isPlaceholder)) << "the other one may still be there";
    // Root's feeder has kept the device through all these changes, as the call is still open.
    EXPECT_EQ(guest->run("feeds 0 && ! feeds 1000").exitCode, 0);
    guest->run("front 1");
    EXPECT_TRUE(comesToShow(&Seen::isBeforeBlue));
    // Opens the device without reading a picture, which has to be enough to hide the camera's.
    guest->run("setpriv --reuid 1000 --clear-groups sh -c 'exec sleep 1000 </dev/video20' & reader=$!");
    EXPECT_TRUE(comesToShow(&Seen::isPlaceholder)) << "another user would see the same pictures";
    guest->run("kill $reader; wait $reader");
    EXPECT_TRUE(comesToShow(&Seen::isBeforeBlue));

    // With the call ended, nothing holds the device back any more, and it passes to the user at
    // the screen.
    guest->run("front 2; kill $call; wait $call");
    EXPECT_TRUE(guest->eventually("feeds 1000 && ! feeds 0"));
    constexpr const char* kCapabilities =
        R"(python3 -c 'import fcntl, struct; device = open("/dev/video20"); )"
        R"(print(struct.unpack_from("I", fcntl.ioctl(device, 0x80685600, bytes(104)), 88)[0] & 3)')";
    EXPECT_EQ(guest->run(kCapabilities).output, "1\n")
        << "browsers leave out a device that takes pictures too";
    guest->run("front 1");
    EXPECT_TRUE(guest->eventually("feeds 0 && ! feeds 1000"));

    guest->run(R"(printf "SEATS=seat0\nONLINE_SEATS=\n" | keep users/1000)");  // A login that is closing.
    EXPECT_TRUE(guest->eventually("! pgrep -u 1000 -x VcamFeeder")) << "its user has signed out";
}

/// It has the device open without reading it.
TEST_F(RealDrivers, AnotherProgramsPicturesLeaveTheCameraOff) {
    ASSERT_TRUE(guest->eventually("feeds 0"));
    ASSERT_TRUE(comesToSay(kFirst, kRests));
    // With the old logs gone, any log found below means that the service was started by the
    // writing.
    guest->run("find ~ -name 'service*.log' -delete");
    // One block is 1280 x 720 x 2 bytes, a whole YUY2 picture of zeros.
    guest->run("timeout 10 dd if=/dev/zero of=/dev/video20 bs=1843200");
    EXPECT_EQ(guest->run("find ~ -name 'service*.log'").output, "") << "the camera was on";
    // A zero would be left from the pictures just written; the placeholder's first byte is
    // another.
    EXPECT_TRUE(guest->eventually("test $(head -c 1 /dev/video20 | od -An -tu1) != 0")) << "no placeholder";
    guest->run("pkill -x VcamFeeder");
}

/// By what the tests before have prepared.
TEST_F(RealDrivers, WhoIsSignedInByRemoteDesktopLeavesTheCameraToTheUserAtTheScreen) {
    // The other user's session is active but has no seat, and neither user is at one. Root has no
    // session at all for now.
    guest->run(
        R"(front 3; rm /run/systemd/sessions/1; printf "UID=1000\nCLASS=user\nTYPE=x11\nACTIVE=1\n" | )"
        R"(keep sessions/2; for user in 0 1000; do echo ONLINE_SEATS= | keep users/$user; done)");
    guest->run(
        "XDG_RUNTIME_DIR=/run/other HOME=/run/other TMPDIR=/run/other "
        "setpriv --reuid 1000 --clear-groups VcamFeeder >/dev/null 2>&1 & other=$!");
    ASSERT_TRUE(guest->eventually("feeds 1000")) << "nobody else is there";

    guest->run("InstallVcam {install}");
    ASSERT_TRUE(guest->eventually("feeds 0 && feeds 1000")) << "nobody is at the screen";

    // Now root has a session at the seat, so the other user's feeder has to let go of the device.
    guest->run(R"(printf "UID=0\nCLASS=user\nSEAT=seat0\nACTIVE=1\n" | keep sessions/1; )"
               R"(printf "ONLINE_SEATS=seat0\nACTIVE_SEATS=seat0\n" | keep users/0)");
    ASSERT_TRUE(guest->eventually("feeds 0 && ! feeds 1000"));
    guest->run(Seen::kReader + std::string(" remote.rgb >/dev/null 2>&1 & call=$!"));
    EXPECT_TRUE(Seen::comesInto(pc->folder() / "remote.rgb", &Seen::isBeforeBlue));
    guest->run("setpriv --reuid 1000 --clear-groups sh -c 'exec sleep 1000 </dev/video20' & reader=$!");
    EXPECT_TRUE(Seen::comesInto(pc->folder() / "remote.rgb", &Seen::isPlaceholder));
    // Ends what this test has started in the guest's shell, and the feeders.
    guest->run("kill $reader $call $other; wait $reader $call $other; pkill -x VcamFeeder");
}

}  // namespace
