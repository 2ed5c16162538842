/*
 * Checks with a running service that background replacement leaves each face whole when several
 * people are in the picture. The simulated camera shows a photograph, the service puts plain green
 * behind the people, and whatever is green in the picture that viewers get counts as removed. Face
 * boxes written down for each photograph say where hardly anything may be removed.
 */
#include "service/running_service.h"
#include "service_effects/scene.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

const cv::Size kSize(1280, 720);

/// Where the virtual camera shows a green background. Skin and hair are far redder.
cv::Mat greenPartOf(FrameBlockReader& reader) {
    cv::Mat red = scene::shownBy(reader, kSize);
    cv::cvtColor(red, red, cv::COLOR_BGR2YCrCb);
    cv::extractChannel(red, red, 1);
    // Channel 1 is Cr, which is 128 for grey and about 21 for pure green, so 80 parts the green
    // from skin and from neutral colours.
    return red < 80;
}

bool isWhole(const cv::Rect& face, const cv::Mat& green) {
    cv::Mat oval = cv::Mat::zeros(green.size(), CV_8U);
    cv::ellipse(oval, cv::RotatedRect((face.tl() + face.br()) / 2, face.size(), 0), 255, cv::FILLED);
    return cv::countNonZero(green & oval) < 0.1 * cv::countNonZero(oval);
}

struct Group {
    std::string photograph;
    std::vector<cv::Rect> faces;  ///< In a camera's picture of it.

    [[nodiscard]] bool isWholeBefore(const cv::Mat& green) const {
        // Faces are also free of green while the old room still shows. So more than a tenth of the
        // picture, 92160 pixels, has to be green before the faces count.
        const bool roomIsReplaced = cv::countNonZero(green) > kSize.area() / 10;
        return roomIsReplaced &&
               std::ranges::all_of(faces, [&](const cv::Rect& face) { return isWhole(face, green); });
    }
};

TEST(People, KeepTheirFacesInCompany) {
    const Group groups[] = {
        {"sample3.jpg", {{389, 115, 134, 192}, {1005, 98, 114, 186}, {713, 51, 147, 210}}},
        {"sample6.jpg",
         {{787, 54, 123, 180}, {453, 60, 104, 207}, {993, 22, 138, 192}, {168, 163, 135, 188}}}};
    const ScratchPc pc;
    const std::string background = (pc.folder() / "green.png").string();
    cv::imwrite(background, cv::Mat(kSize, CV_8UC3, {0, 255, 0}));
    const Camsim camera;
    RunningService service({"1280", "720", "30"});
    service.beat();
    ASSERT_TRUE(eventually([] { return RunningService::status().alg_fps() > 0; }));
    RunningService::control(USE_BACKGROUND_REPLACE_IMAGE, IMAGE_VIDEO_PATH, background);
    auto reader = FrameBlockReader::open().value();
    for (const Group& group : groups) {
        Camsim::tell({"set", camera.serial(), "scene=" + (PHOTOGRAPHS + group.photograph)});
        int wholeInARow = 0;  // Over half a second, since one picture may be whole by chance.
        EXPECT_TRUE(eventually([&] {
            wholeInARow = group.isWholeBefore(greenPartOf(reader)) ? wholeInARow + 1 : 0;
            return wholeInARow == 50;
        })) << group.photograph;
    }
}

}  // namespace
