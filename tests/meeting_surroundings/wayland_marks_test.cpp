#include <QFile>
#include <QImage>
#include <QUrl>

#include <gmock/gmock.h>

#include "desktop/meeting/marks/screen_mark_capture_helper.h"
#include "support/scratch_bus.h"
#include "support/x_screen.h"

namespace {

using namespace Webcam;
using testing::IsEmpty;

/// The desktop's service for pictures of its monitors.
class ScreenshotPortal {
public:
    enum class Mood { Gives, Refuses, LeavesTheUserToThink };
    ScreenshotPortal(Mood mood, const QString& file, std::stop_source& patience)
        : program_("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                   [=, &patience](sd_bus_message* call, const std::string&) {
                       const int replied = sd_bus_reply_method_return(call, "o", kRequest);
                       if (mood == Mood::LeavesTheUserToThink)
                           patience.request_stop();
                       else
                           answer(call, mood == Mood::Refuses, QUrl::fromLocalFile(file).toEncoded());
                       return replied;
                   }) {}

private:
    static constexpr char kRequest[] = "/org/freedesktop/portal/desktop/request/1_1/t";

    /// Only the asking program hears it.
    static void answer(sd_bus_message* call, std::uint32_t refusal, const QByteArray& address) {
        tellOne(sd_bus_message_get_bus(call), sd_bus_message_get_sender(call), kRequest,
                "org.freedesktop.portal.Request", "Response", "ua{sv}", refusal, 2, "other", "i", 1, "uri",
                "s", address.constData());
    }

    BusProgram program_;
};

class ScreenMarksUnderWayland : public testing::Test {
protected:
    ScreenMarksUnderWayland() {
        screen.addMonitor("right", 32, 8, 32, 40);
        qputenv("WAYLAND_DISPLAY", "wayland-test");
    }
    ~ScreenMarksUnderWayland() override { qunsetenv("WAYLAND_DISPLAY"); }

    QStringList mark() {
        QStringList paths;
        CaptureAllMonitorsToMarkFiles(QString::fromStdString(pc.folder()), "m", paths, patience.get_token());
        return paths;
    }

    const ScratchPc pc;
    XScreen screen;
    const ScratchBus bus{pc};
    const QString file = QString::fromStdString(pc.home() / "My 100% größter Bildschirm.png");
    std::stop_source patience;
};

TEST_F(ScreenMarksUnderWayland, AreCutFromThePictureThatTheDesktopGives) {
    QImage twiceAsFine(128, 128, QImage::Format_RGB32);
    twiceAsFine.fill(Qt::red);
    for (int y = 16; y < 96; ++y)
        for (int x = 64; x < 128; ++x)
            twiceAsFine.setPixelColor(x, y, Qt::blue);
    ASSERT_TRUE(twiceAsFine.save(file));

    const ScreenshotPortal portal(ScreenshotPortal::Mood::Gives, file, patience);
    const QStringList paths = mark();
    ASSERT_EQ(paths.size(), 2);
    EXPECT_EQ(QImage(paths[0]).size(), QSize(128, 128));
    const QImage right(paths[1]);
    EXPECT_EQ(right.size(), QSize(64, 80));
    for (const QPoint corner : {QPoint(0, 0), QPoint(63, 79)})
        EXPECT_GT(right.pixelColor(corner).blue(), 200);
    EXPECT_FALSE(QFile::exists(file)) << "the user's own folder stays clean";
}

TEST_F(ScreenMarksUnderWayland, CostTheUserNoOtherFile) {
    pc.write("letter.txt", "his only letter");
    const QString letter = QString::fromStdString(pc.folder() / "letter.txt");
    const ScreenshotPortal portal(ScreenshotPortal::Mood::Gives, letter, patience);
    EXPECT_THAT(mark(), IsEmpty());
    EXPECT_TRUE(QFile::exists(letter));
}

TEST_F(ScreenMarksUnderWayland, AreNotBlackWhereTheDesktopGivesNone) {
    EXPECT_THAT(mark(), IsEmpty()) << "no such service";
    for (const auto mood : {ScreenshotPortal::Mood::Refuses, ScreenshotPortal::Mood::LeavesTheUserToThink}) {
        const ScreenshotPortal portal(mood, file, patience);
        EXPECT_THAT(mark(), IsEmpty());
    }
}

}  // namespace
