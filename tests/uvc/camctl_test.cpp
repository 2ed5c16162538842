/*
 * Runs the built command line tool through a shell and compares its exit code and text with what
 * each case expects, using simulated cameras. The cases run in order against the same camera, so a
 * value set by one is read back by a later one. Afterwards come the files the tool wrote, the
 * commands the camera logged, the choice between two cameras and the errors when none is left.
 */
#include <cstdio>
#include <filesystem>

#include "camera_test.h"

namespace {

using testing::HasSubstr;

struct Outcome {
    int exitCode = -1;
    std::string text;
};

/// camctl lies beside this program.
Outcome camctl(const std::string& words) {
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    // The quotes keep a folder name with spaces in one piece, while the words stay bare so that
    // the shell splits them into arguments. Error messages join the normal output through 2>&1, as
    // the cases look for both in one text.
    std::FILE* output = popen(("'" + (folder / "camctl").string() + "' " + words + " 2>&1").c_str(), "r");
    Outcome outcome;
    // An int can tell EOF from a byte 0xFF. Reading to the end comes before pclose, so the tool
    // never writes into a closed pipe.
    for (int c = std::fgetc(output); c != EOF; c = std::fgetc(output))
        outcome.text += static_cast<char>(c);
    outcome.exitCode = WEXITSTATUS(pclose(output));
    return outcome;
}

TEST(Camctl, DoesWhatItsWordsSay) {
    const ScratchPc pc;
    Camsim cameras({"--camera", "4c05", "--camera", "4c02"});
    const std::string video = pc.folder() / "video.mp4", photo = pc.folder() / "photo.jpg";
    struct Case {
        std::string words;
        int exitCode;
        std::string text;
    };
    const auto expect = [](const std::vector<Case>& cases) {
        for (const auto& [words, exitCode, text] : cases) {
            const Outcome outcome = camctl(words);
            EXPECT_EQ(outcome.exitCode, exitCode) << words;
            EXPECT_THAT(outcome.text, HasSubstr(text)) << words;
        }
    };
    expect({
        {"list", 0, cameras.serial() + "\tKorvel Ostrel 2C Pro\t2e1a:4c05\tv3.3.0.0_build1\t@device:pnp:"},
        {"set zoom 250", 0, ""},
        {"get zoom", 0, "250\n"},
        {"set focus auto", 0, ""},
        {"get focus", 0, "50 auto\n"},
        {"get", 0, "white_balance   5000 auto  2000 to 10000, step 50, default 5000\n"},
        {"set zoom 900", 1, "camctl: zoom goes from 100 to 400\n"},
        {"set zoom auto", 2, "camctl: zoom has no automatic mode\n"},
        {"set zoom much", 2, "camctl: much is neither a number nor auto\n"},
        {"get nothing", 2, "camctl: there is no control nothing, only pan"},
        {"raw A 22 ff0a0001", 0, ""},
        {"raw B 99", 1, "camctl: the camera refused B99\n"},
        {"raw A 22 ff0", 2, "camctl: HEX"},
        {"raw A 22 fg", 2, "camctl: HEX"},
        {"raw Z 1", 2, "camctl: the units"},
        {"upgrade /none", 1, "the file can't be opened"},
        {"logs /none", 1, "camctl: /none is no folder\n"},
        {"-c NONE get", 1, "camctl: no camera NONE is connected, only:\n" + cameras.serial()},
        {"record " + video + " --seconds 1 --size 640x360", 0, "1 of 1 s\n"},
        {"record " + video + " --seconds none", 2, "camctl: say how long"},
        {"record " + video + " --seconds 1 --size 640", 2, "camctl: 640 is no size"},
        {"record " + video + " --seconds 1 --mic loud", 1, "camctl: there is no microphone loud"},
        {"record file.txt --seconds 1", 2, "camctl: FILE ends in"},
        {"photo " + photo, 0, ""},
        {"nonsense", 2, "usage: camctl"},
        {"", 2, "usage: camctl"},
    });
    EXPECT_GT(std::filesystem::file_size(video), 10'000U);
    EXPECT_GT(std::filesystem::file_size(photo), 10'000U);
    // These lines follow one another directly, so the refused zoom 900 between them reached no
    // camera.
    EXPECT_THAT(Camsim::tell({"commands", cameras.serial()}),
                HasSubstr("zoom 250\nfocus auto\nA22 ff0a0001\n"));

    // Until here the tool needed no -c, so the 4c02 camera didn't count as a choice. The new
    // camera still has zoom 100, which shows that the 250 went to the first one alone.
    Camsim second({"--camera", "4c06"});
    expect({
        {"get zoom", 1,
         "camctl: several cameras are connected, choose one with -c SERIAL:\n" + cameras.serial()},
        {"-c " + second.serial() + " get zoom", 0, "100\n"},
    });
    second.end(SIGKILL);
    cameras.end(SIGKILL);
    expect({{"list", 1, "camctl: no camera is connected\n"}, {"get", 1, "camctl: no camera is connected\n"}});
}

}  // namespace
