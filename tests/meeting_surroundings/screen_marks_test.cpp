#include <QImage>
#include <QTest>
#include <QWindow>

#include <gmock/gmock.h>

#include "desktop/meeting/marks/screen_mark_capture_helper.h"
#include "platform/system/desktop_shell.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

namespace {

using namespace Webcam;
using platform::desktop::Capture;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

class ScreenMarks : public testing::Test {
protected:
    /// The sizes of the saved pictures by their files' names. What was logged is left in `complaints`.
    QMap<QString, QSize> mark(const std::string& screens, const QString& id = "m") {
        pc.write("pc/facts.json", R"({"screens": {)" + screens + "}}");
        testing::internal::CaptureStderr();
        CaptureAllMonitorsToMarkFiles(folder, id, paths);
        complaints = testing::internal::GetCapturedStderr();
        QMap<QString, QSize> sizes;
        for (const QString& path : paths)
            sizes[QFileInfo(path).fileName()] = QImage(path).size();
        return sizes;
    }

    ScratchPc pc;
    const QString folder = QString::fromStdString(pc.folder() / "meeting");
    QList<QString> paths{"stale"};
    std::string complaints;
};

TEST_F(ScreenMarks, HoldEachMonitorFromLeftToRightAndTopToBottom) {
    mark(
        R"("desktop": [-100, -20, 80, 120], "monitors": [{"area": [0, 60, 80, 120]}, {"area": [0, 0, 64, 60]},
                                                          {"area": [-100, -20, 0, 30]}])");
    const QString prefix = folder + "/markscache/m_";
    ASSERT_THAT(paths, ElementsAre(prefix + "0.jpg", prefix + "1.jpg", prefix + "2.jpg"));
    const QRect areas[] = {{-100, -20, 100, 50}, {0, 0, 64, 60}, {0, 60, 80, 60}};
    for (int i = 0; i < 3; ++i) {
        const QImage image(paths[i]);
        EXPECT_EQ(image.size(), areas[i].size());
        EXPECT_NEAR(image.pixelColor(8, 8).red(), (areas[i].x() + 8) & 255, 3);
        EXPECT_NEAR(image.pixelColor(8, 8).green(), (areas[i].y() + 8) & 255, 3);
    }
    EXPECT_EQ(complaints, "");
}

TEST_F(ScreenMarks, KeepWhatCanBeHad) {
    const std::string two = R"("monitors": [{"area": [0, 0, 40, 30]}, {"area": [40, 0, 80, 30]}])";
    const QMap<QString, QSize> both{{"m_0.jpg", {40, 30}}, {"m_1.jpg", {40, 30}}};
    EXPECT_EQ(mark(two), both);
    EXPECT_EQ(complaints, "");

    EXPECT_EQ(mark(two + R"(, "listFails": true)"), both);
    EXPECT_THAT(complaints, HasSubstr("EnumDisplayMonitors failed, err=-"));

    EXPECT_THAT(mark(two + R"(, "desktop": [0, 0, 30, 30])").values(),
                ElementsAre(QSize(30, 30), QSize(40, 30)));
    EXPECT_THAT(complaints, HasSubstr("monitor 0 crop clipped; expected 40x30 got 30x30"));
    EXPECT_THAT(complaints, HasSubstr("monitor 1 crop clipped; expected 40x30 got 0x0"));

    EXPECT_THAT(mark(R"("desktop": [0, 0, 80, 30],
                        "monitors": [{"area": [0, 0, 40, 30], "broken": true}, {"area": [40, 0, 80, 30]}])")
                    .keys(),
                ElementsAre("m_1.jpg"));
    EXPECT_THAT(complaints, HasSubstr("full virtual desktop capture failed"));
    EXPECT_THAT(complaints, HasSubstr("capture failed for monitor index 0"));

    EXPECT_TRUE(mark(two, "").isEmpty());
    EXPECT_THAT(complaints, HasSubstr("failed to resolve path for monitor index 1"));

    QDir(folder).mkpath("markscache/taken_0.jpg");
    EXPECT_THAT(mark(two, "taken").keys(), ElementsAre("taken_1.jpg"));
    EXPECT_THAT(complaints, HasSubstr("failed to save JPG: "));
}

class WindowGuard : public testing::Test {
protected:
    WindowGuard() {
        for (QWindow& window : windows) {
            window.setGeometry(100, 200, 50, 50);
            window.show();
        }
    }

    void describePc(int protectedWindows) {
        pc.write("pc/facts.json", R"({"protectedWindows": )" + std::to_string(protectedWindows) + "}");
    }

    using State = std::pair<bool, Capture>;
    static constexpr State kShown{true, Capture::Allowed};
    static constexpr State kExcluded{true, Capture::Excluded};
    static constexpr State kHidden{false, Capture::Allowed};

    std::vector<State> states() {
        std::vector<State> states;
        for (const QWindow& window : windows)
            states.emplace_back(window.isVisible(), platform::desktop::captureOf(window.winId()));
        return states;
    }

    ScratchPc pc;
    std::array<QWindow, 3> windows;
};

TEST_F(WindowGuard, ExcludesAllWindowsOrHidesAll) {
    const QWindow neverShown;
    const std::pair<int, State> cases[] = {{3, kExcluded}, {2, kHidden}, {0, kHidden}};
    for (const auto& [protectedWindows, expected] : cases) {
        SCOPED_TRACE(protectedWindows);
        describePc(protectedWindows);
        {
            const ScreenCaptureWindowGuard guard;
            EXPECT_THAT(states(), Each(expected));
        }
        EXPECT_THAT(states(), Each(kShown));
        EXPECT_FALSE(neverShown.isVisible());
    }
}

TEST_F(WindowGuard, LeavesAWindowProtectedThatWasBefore) {
    describePc(3);
    ASSERT_TRUE(platform::desktop::setCapture(windows[1].winId(), Capture::Excluded));
    ScreenCaptureWindowGuard().RestoreWindows();
    EXPECT_THAT(states(), ElementsAre(kShown, kExcluded, kShown));
    platform::desktop::setCapture(windows[1].winId(), Capture::Allowed);
}

TEST_F(WindowGuard, LeavesTheIconInTheTray) {
    describePc(0);
    windows[1].setFlags(Qt::FramelessWindowHint | Qt::BypassWindowManagerHint);  // As Qt makes it.
    const ScreenCaptureWindowGuard guard;
    EXPECT_THAT(states(), ElementsAre(kHidden, kShown, kHidden));
}

TEST_F(WindowGuard, RestoresOnceAndPutsTheWindowsBackThatAreLeft) {
    auto closedMeanwhile = std::make_unique<QWindow>();
    auto closedAfterwards = std::make_unique<QWindow>();
    closedMeanwhile->show();
    closedAfterwards->show();
    {
        ScreenCaptureWindowGuard guard;
        closedMeanwhile.reset();
        guard.RestoreWindows();
        closedAfterwards.reset();
        windows[0].setPosition(7, 7);
        windows[1].hide();
    }
    EXPECT_THAT(states(), ElementsAre(kShown, kHidden, kShown));
    EXPECT_TRUE(eventually([&] { return windows[0].position() == QPoint(100, 200); }));
}

}  // namespace
