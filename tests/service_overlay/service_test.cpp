/*
 * Runs the service on a stored scene with a blue video of 0.4 s and checks that the layer reports
 * its end and that blue reaches the frame block. The scene must be stored before the service
 * starts.
 */
#include <gmock/gmock.h>

#include "service/running_service.h"
#include "service_overlay/stored_scene.h"
#include "service_overlay/studio.h"
#include "support/camsim.h"
#include "vcam/frame_block.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

using ServiceWithOverlays = Studio;

TEST_F(ServiceWithOverlays, ShowsTheStoredSceneAndTellsWhenItsVideoHasEnded) {
    const Camsim camera;
    Item video =
        item(VIDEO, madeByFfmpeg(pc.folder() / "blue.mp4", "-f lavfi -i color=blue:duration=0.4"), 7);
    video.no_loop = true;
    ASSERT_TRUE(storeScene(camera.serial(), {video}));

    RunningService service({"1280", "720", "30"});
    service.beat();
    ASSERT_TRUE(eventually([] {
        const CameraStatus status = RunningService::status();
        return status.overlay_status_size() == 1 && status.overlay_status(0).finished();
    }));
    EXPECT_EQ(RunningService::status().overlay_status(0).id(), 7);
    auto reader = FrameBlockReader::open().value();
    EXPECT_TRUE(eventually([&] {
        int blueness = 0;
        // A pixel takes two bytes, and (640, 360) is the middle. The second byte of this even
        // column is its blue chroma, about 240 for full blue.
        reader.read(5s,
                    [&](auto block) { blueness = std::to_integer<int>(block[(360 * 1280 + 640) * 2 + 1]); });
        return blueness > 230;
    }));
}

}  // namespace
