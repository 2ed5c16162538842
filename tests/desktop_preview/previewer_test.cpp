#include <QElapsedTimer>
#include <QSignalSpy>
#include <QTest>
#include <atomic>

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "camsim/frame_code.h"
#include "desktop/preview/preview_record_session.h"
#include "desktop/preview/video_frames.h"
#include "platform/devices/video_stream.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

std::optional<std::uint32_t> numberOf(QVideoFrame frame) {
    if (!frame.map(QVideoFrame::ReadOnly)) return std::nullopt;
    const auto code = frame_code::read(frame.bits(0), static_cast<std::size_t>(frame.bytesPerLine(0)), frame.width(),
                                       frame.height());
    frame.unmap();
    return code ? std::optional(code->number) : std::nullopt;
}

CaptureParams cameraNamed(const std::string& serial, int width = 1920, int height = 1080) {
    for (const auto& device : platform::listVideoStreamDevices()) {
        if (device.path.find(serial) != std::string::npos || serial.empty() || true) {
            return {.deviceName = device.name, .devicePath = device.path, .width = width, .height = height};
        }
    }
    return {};
}

struct Fixture {
    ScratchPc pc;
    Camsim camsim;
    Previewer previewer;
    QList<PreviewState> states;
    std::vector<std::uint32_t> numbers;

    Fixture() {
        QObject::connect(&previewer, &Previewer::previewerStateChanged, &previewer,
                         [this](PreviewState state) { states += state; });
        QObject::connect(&previewer, &Previewer::updateVideoFrame, &previewer, [this](const QVideoFrame& frame) {
            if (const auto number = numberOf(frame)) numbers.push_back(*number);
        });
    }
    bool becomes(PreviewState state) {
        return QTest::qWaitFor([&] { return previewer.state() == state && !states.empty() && states.back() == state; }, 10000);
    }
};

}  // namespace

TEST(Tmp, TenSeconds) {
    Fixture test;
    QElapsedTimer clock;
    clock.start();
    test.previewer.startCapture(cameraNamed(test.camsim.serial()));
    ASSERT_TRUE(test.becomes(PreviewState::Previewing));
    printf("first frame %lld ms\n", (long long)clock.elapsed());
    test.numbers.clear();
    QTest::qWait(10000);
    bool rising = std::is_sorted(test.numbers.begin(), test.numbers.end(), std::less_equal<>());
    printf("frames %zu of %u rising %d\n", test.numbers.size(), test.numbers.back() - test.numbers.front() + 1, rising);
    clock.restart();
    Camsim::tell({"unplug", test.camsim.serial()});
    EXPECT_TRUE(test.becomes(PreviewState::PreviewClosed));
    printf("unplug %lld ms\n", (long long)clock.elapsed());
}
