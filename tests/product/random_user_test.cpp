/*
 * Lets a user without a plan loose on the program and checks that its pop-ups can be left. Each
 * round may set the stage, tries one deed from the list, such as a meeting or a pulled cable, and
 * follows it with thirty random acts. All throws come from the generator in RandomUser, which
 * Surroundings shares, so a seed repeats them as far as the program's timing allows. Long runs
 * first use everything once, and then note the memory at rest.
 */
#include <QWidget>
#include <random>

#include "platform/system/heap.h"
#include "product/memory_diary.h"
#include "product/user.h"
#include "support/cloudsim.h"
#include "support/video_call.h"

using namespace Webcam;

namespace {

// A hidden or disabled item ends its whole branch. Text isn't a target even if it accepts buttons,
// but its children are still looked at.
void collectTargets(QQuickItem& item, QList<QQuickItem*>& targets) {
    if (!item.isVisible() || !item.isEnabled()) return;
    if (item.acceptedMouseButtons() != Qt::NoButton && !item.inherits("QQuickText")) targets += &item;
    for (QQuickItem* child : item.childItems())
        collectTargets(*child, targets);
}

/// Clicks, drags, scrolls and types without any plan.
class RandomUser {
public:
    RandomUser(RunningProgram& app, unsigned seed) : app_(app), dice_(seed) {}

    void act() {
        closeSystemDialogs();
        // Any event below may close and delete the window. The pointer then becomes null, where a
        // reference would dangle.
        const QPointer<QQuickWindow> window = &someWindow();
        const QPoint place = somePlace(*window);
        // Of 100 throws, 0 to 59 are left clicks, 60 to 64 right clicks, 65 to 74 drags, 75 to 79
        // turns of the wheel, and the rest keys.
        const int kind = below(100);
        QTest::mouseMove(window, place);
        if (!window) return;  // It was closing.
        if (kind < 65) {
            QTest::mouseClick(window, kind < 60 ? Qt::LeftButton : Qt::RightButton, {}, place);
        } else if (kind < 75) {
            drag(window, place);
        } else if (kind < 80) {
            scroll(*window, place);
        } else {
            pressKey(*window);
        }
    }

    /// Whether Escape and the pop-ups' own buttons lead out of all of them.
    [[nodiscard]] bool leavePopups() {
        app_->cameras.ShowMainWindow();
        // Each try takes one step and reports false, so that the next one sees whether it has
        // helped. The click is for pop-ups that Escape doesn't close.
        return eventually([&] {
            closeSystemDialogs();
            if (!app_->cameras.hasSecondaryPopup()) return true;
            // Some pop-ups are windows of their own, as the smart whiteboard's.
            const QPointer<QQuickWindow> window = &someWindow();
            QTest::keyClick(window, Qt::Key_Escape);
            if (window) QTest::mouseClick(window, Qt::LeftButton, {}, somePlace(*window));
            return false;
        });
    }

    // From 0 to limit - 1, so below(3) > 0 holds in two of three cases. The limit must be at least
    // 1; callers check for empty lists first.
    int below(qsizetype limit) { return std::uniform_int_distribution(0, int(limit) - 1)(dice_); }

private:
    static void closeSystemDialogs() {
        // Windows of Qt Quick aren't widgets, so this leaves them alone.
        for (QWidget* dialog : QApplication::topLevelWidgets())
            if (dialog->isVisible()) dialog->close();
    }

    QQuickWindow& someWindow() {
        QList<QQuickWindow*> shown;
        for (QWindow* candidate : QGuiApplication::topLevelWindows()) {
            auto* const window = qobject_cast<QQuickWindow*>(candidate);
            if (window && window->isVisible() && window->visibility() != QWindow::Minimized &&
                window->type() != Qt::ToolTip)
                shown += window;
        }
        if (!shown.isEmpty()) return *shown[below(shown.size())];
        // With everything hidden or minimized there would be nothing to click, so the main window
        // comes back.
        app_->cameras.ShowMainWindow();
        return app_.window();
    }

    /// Mostly the middle of something that takes clicks, and mostly in the pop-up that is open.
    QPoint somePlace(QQuickWindow& window) {
        QList<QQuickItem*> targets;
        // Eight times in ten the search begins in the layer of the pop-ups. If that gives fewer
        // than three targets, the whole window is searched too.
        if (below(10) > 1)
            for (QQuickItem* layer : window.contentItem()->childItems())
                if (layer->inherits("QQuickOverlay")) collectTargets(*layer, targets);
        if (targets.size() < 3) collectTargets(*window.contentItem(), targets);
        // Once in ten times any point will do, even one where nothing takes clicks.
        if (targets.isEmpty() || below(10) == 0) return {below(window.width()), below(window.height())};
        const QQuickItem& target = *targets[below(targets.size())];
        return within(window, target.mapToScene(target.boundingRect().center()).toPoint());
    }

    // Items scrolled out of sight have their middle outside. In a window 800 wide, -5 becomes 1
    // and 900 becomes 799. The window has to be at least 2 wide and high, as the lower bound
    // mustn't exceed the upper.
    static QPoint within(const QWindow& window, QPoint place) {
        return {std::clamp(place.x(), 1, window.width() - 1), std::clamp(place.y(), 1, window.height() - 1)};
    }

    void drag(QPointer<QQuickWindow> window, QPoint from) {
        // Up to 100 pixels in each direction. The button stays down over two moves, and each step
        // asks again whether the window still exists.
        const QPoint to = within(*window, from + QPoint(below(200) - 100, below(200) - 100));
        QTest::mousePress(window, Qt::LeftButton, {}, from);
        if (window) QTest::mouseMove(window, (from + to) / 2);
        if (window) QTest::mouseMove(window, to);
        if (window) QTest::mouseRelease(window, Qt::LeftButton, {}, to);
    }

    void scroll(QWindow& window, QPoint place) {
        // A step of the wheel is 120, so this turns it by three steps at most either way, or not
        // at all.
        QWheelEvent turn(place, window.mapToGlobal(place), {}, {0, 120 * (below(7) - 3)}, Qt::NoButton, {},
                         Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&window, &turn);
    }

    void pressKey(QWindow& window) {
        // Tab is there twice and so comes in 2 of 12 cases.
        static constexpr std::array kKeys{Qt::Key_Tab,    Qt::Key_Tab,       Qt::Key_Space, Qt::Key_Return,
                                          Qt::Key_Escape, Qt::Key_Up,        Qt::Key_Down,  Qt::Key_Left,
                                          Qt::Key_Right,  Qt::Key_Backspace, Qt::Key_7,     Qt::Key_A};
        QTest::keyClick(&window, kKeys[below(kKeys.size())]);
    }

    RunningProgram& app_;
    std::mt19937 dice_;
};

// A variable that is set but isn't a number gives 0, and not the other value.
int fromEnvironment(const char* name, int otherwise) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

/// What happens around the user and the program: cables, calls and crashes.
class Surroundings {
public:
    Surroundings(ControlledProgram& app, RandomUser& user) : app_(app), user_(user) {}
    ~Surroundings() { endCall(); }

    /// Pulls one camera out. Mostly it comes back at once, with those that were out or showed their disk.
    void movePlugs() {
        Camsim::tell({"unplug", app_.serial(user_.below(kCameras))});
        // One time in three the camera stays out, until a later call or setTheStage() brings it
        // back.
        if (user_.below(3) == 0) return;
        for (std::size_t camera = 0; camera < kCameras; ++camera) {
            const QString bus = app_.state(camera)["bus"].toString();
            // A camera that shows its disk has to be pulled out before it can be plugged in again.
            // The state was read before, so both lines apply to it.
            if (bus == "disk") Camsim::tell({"unplug", app_.serial(camera)});
            if (bus == "disk" || bus == "unplugged") Camsim::tell({"plug", app_.serial(camera)});
        }
    }
    void coverLens() {
        // One time in four all lenses are covered, otherwise all are opened: the bool becomes "1"
        // or "0".
        const std::string covered = std::to_string(user_.below(4) == 0);
        for (std::size_t camera = 0; camera < kCameras; ++camera)
            Camsim::tell({"set", app_.serial(camera), "privacy=" + covered});
    }
    /// A video application that opens the virtual camera, and later ends.
    void startOrEndCall() {
        if (call_) return endCall();
        // The application would stay for more than a day, so it ends only by endCall(), which the
        // destructor calls too.
        call_.emplace("vcamhost", std::vector<std::string>{"open", "1280x720@30", "--seconds", "100000"});
    }
    void endCall() {
        if (call_) call_->end(SIGKILL);
        call_.reset();
    }
    void killService() {
        for (const int service : processesOn(app_.pc(), "VcamService"))
            kill(service, SIGKILL);
    }
    void speak(const QString& language) {
        if (app_->settings.curLanguage() == language) return;
        // The setting comes first, as the program is told of the change only after it.
        app_->settings.setCurLanguage(language);
        app_->shell.helper.languageChangedApp();
    }
    /// What most deeds begin with: the camera that can do everything looks into the room and is shown.
    void setTheStage() {
        // Undoes what earlier deeds may have left behind: another language, a pulled cable, a
        // covered lens, another mode, a closed preview.
        speak("English");
        const std::string& serial = app_.serial();
        const QString bus = app_.state()["bus"].toString();
        if (bus == "disk") Camsim::tell({"unplug", serial});
        if (bus == "disk" || bus == "unplugged") Camsim::tell({"plug", serial});
        Camsim::tell({"set", serial, "privacy=0", "mode=0"});
        CameraZeruzezera& cameras = app_->cameras;
        const auto camera = [&] { return cameras.GetCameraBySerial(QString::fromStdString(serial)); };
        if (eventually([&] { return camera() != nullptr; }))
            cameras.setCameraIdx(cameras.cameraList().indexOf(camera().get()));
        CameraPreviewer& previewer = app_->previewer;
        if (!previewer.previewing()) previewer.openPreviewByUser();
        // The preview gets three seconds. If it doesn't come, the deed is tried all the same, and
        // the run goes on.
        std::ignore = QTest::qWaitFor([&] { return previewer.previewing(); }, 3000);
    }
    // The number grows with each offer, 3.3.1 and then 3.3.2, so each version is newer than the
    // one before.
    void offerFirmware() { Cloudsim::set({"firmware=v3.3." + std::to_string(++firmware_) + ".0_build1"}); }

private:
    // Has to match the cameras that the test gives the program.
    static constexpr std::size_t kCameras = 3;

    ControlledProgram& app_;
    RandomUser& user_;
    std::optional<ToolProcess> call_;
    int firmware_ = 0;
};

struct Deed {
    const char* name;
    std::function<void()> act;
};

// The deeds keep references to all three arguments, which have to outlive the list. A throw picks
// a deed by its place, so a changed list makes another run of the same seed.
std::vector<Deed> deedsOf(ControlledProgram& app, User& user, Surroundings& surroundings) {
    return {
        {"turn and zoom", [&] { user.turnAndZoom(); }},
        {"save a preset", [&] { user.savePreset(); }},
        {"use a preset", [&] { user.usePreset(); }},
        {"blur the room", [&] { user.blurTheRoom(); }},
        {"write a title", [&] { user.writeMagentaTitle(); }},
        {"record a video", [&] { user.recordVideo(); }},
        {"connect a phone", [&] { user.connectPhone(); }},
        {"zoom by phone", [&] { user.zoomByPhone(); }},
        {"start a meeting", [&] { user.startMeeting(); }},
        {"record a meeting",
         [&] {
             user.startMeeting();
             user.markAndEndMeeting();
         }},
        {"read a script", [&] { user.readScript(); }},
        {"update the camera",
         [&] {
             surroundings.offerFirmware();
             app->cameras.setCameraIdx(0);  // Its card is in sight.
             user.updateCamera();
         }},
        {"pick the key colour", [&] { app->virtualCameraFeature.colorPicker().autoPickColor(); }},
        {"open the formats", [&] { app.click("formatMenu"); }},
        {"open the preferences", [&] { app.evaluate("Views.softwareSettings.open()"); }},
        {"offer firmware", [&] { surroundings.offerFirmware(); }},
        {"move plugs", [&] { surroundings.movePlugs(); }},
        {"cover the lens", [&] { surroundings.coverLens(); }},
        {"start or end a call", [&] { surroundings.startOrEndCall(); }},
        {"kill the service", [&] { surroundings.killService(); }},
        {"look at the languages",
         [&] {
             app.evaluate("Views.softwareSettings.open()");
             app.click("SettingLeftPane/General");
             app.click("language");
         }},
        {"speak German", [&] { surroundings.speak("de"); }},
        {"speak Arabic", [&] { surroundings.speak("ar"); }},
        {"start a recording", [&] { user.startRecording(); }},
    };
}

/// Does it as far as it goes, and says so.
bool attempt(const Deed& deed) {
    // Written out before the deed, so that after a crash the last line names it.
    std::cout << deed.name << std::endl;
    try {
        deed.act();
        return true;
    } catch (const std::runtime_error& obstacle) {
        std::cout << deed.name << ": " << obstacle.what() << std::endl;
        return false;
    }
}

/// What takes memory when it is first used takes it before the first note: what grows after that is lost.
void useEverythingOnce(const RunningProgram& app, RandomUser& hands, Surroundings& surroundings,
                       const std::vector<Deed>& deeds) {
    for (QObject* popup : app.all("LazyPopup")) {
        QMetaObject::invokeMethod(popup, "setShown", Q_ARG(QVariant, true));
        QTest::qWait(200);  // Until it has been drawn.
        QMetaObject::invokeMethod(popup, "close");
    }
    // Each deed has to succeed once, and is tried again from a fresh stage until it does. In the
    // random rounds it may fail.
    for (const Deed& deed : deeds) {
        EXPECT_TRUE(eventually([&] {
            surroundings.setTheStage();
            return hands.leavePopups() && attempt(deed);
        })) << deed.name;
    }
    for (int act = 0; act < 3000; ++act) {
        hands.act();
        QTest::qWait(hands.below(20));
    }
}

/// What the user has in front of him: it takes memory rightly.
void clearTheDesk(ControlledProgram& app) {
    app->overlays.controller.clearAllOverlays();
    // In an event, as after a click: only then do the tiles go before they hear that their pictures are gone.
    QTimer::singleShot(0, [&presets = app->controls.presets()] {
        // Backwards, because a deletion moves up the rows behind it: with three presets it deletes
        // 2, 1 and 0.
        for (int i = presets.rowCount(); i-- > 0;)
            presets.del(i);
    });
    app->meetings.current.cancel();
    app->teleprompter.player.closePlayer();
    for (QObject* popup : app.all("LazyPopup"))
        QMetaObject::invokeMethod(popup, "close");
    app.window().showNormal();
    app.window().resize(app.window().minimumSize());
    app->previewer.closePreviewByUser();
}

// The order matters. The desk is cleared and the recorder done before the wait, in which pending
// events free what they hold. Then the garbage is collected, and only after that does free memory
// go back to the system; until then it would still count as the program's.
void noteMemoryAtRest(ControlledProgram& app, MemoryDiary& memory, double moment) {
    clearTheDesk(app);
    app->virtualCameraFeature.colorPicker().destroyAll();
    EXPECT_TRUE(eventually([&] { return app->previewer.recorderIdle(); }));
    QTest::qWait(1000);
    app->engine.collectGarbage();
    platform::returnFreeMemory();
    memory.note(moment);
}

/// RANDOM_SECONDS and RANDOM_SEED make a long run of it, which also tells what memory each program took.
TEST(RandomUser, MeetsNoWarningNoCrashAndNoPopupThatCannotBeLeft) {
    const unsigned seed = fromEnvironment("RANDOM_SEED", 1);
    const std::chrono::duration<double> duration(fromEnvironment("RANDOM_SECONDS", 8));
    const bool isLong = duration >= std::chrono::minutes(10);
    std::cout << "RANDOM_SEED=" << seed << " RANDOM_SECONDS=" << duration.count() << std::endl;
    // Declared before the program, so it outlives it, though it starts only while the PC is being
    // prepared.
    std::optional<Cloudsim> cloud;
    ControlledProgram app({.cameras = {"--camera", "4c06", "--camera", "4c03", "--camera", "4c01"},
                           .firstStart = true,
                           .prepare = [&](const ScratchPc& pc, AppSettings& settings) {
                               withRemoteControl().prepare(pc, settings);
                               settings.setDragGuideDisabled();
                               settings.setCloseWindowType(0);
                               cloud.emplace();
                           }});
    app.setPatience(std::chrono::seconds(isLong ? 5 : 1));
    RandomUser hands(app, seed);
    Surroundings surroundings(app, hands);
    User user(app);
    const std::vector<Deed> deeds = deedsOf(app, user, surroundings);
    MemoryDiary memory(app.pc());
    constexpr int kMemoryNotes = 50;
    int noted = 0;
    if (isLong) useEverythingOnce(app, hands, surroundings, deeds);
    // The clock starts after the first use of everything, which so doesn't shorten the run.
    const auto start = std::chrono::steady_clock::now();
    // The moment starts at 0, so there is at least one round, however short the duration.
    for (double moment = 0; moment < 1; moment = (std::chrono::steady_clock::now() - start) / duration) {
        if (hands.below(3) > 0) surroundings.setTheStage();
        attempt(deeds[hands.below(std::ssize(deeds))]);
        for (int act = 0; act < 30; ++act) {
            hands.act();
            QTest::qWait(hands.below(20));
        }
        if (!hands.leavePopups()) {
            app.screenshot("stuck");
            FAIL() << "a pop-up can't be left";
        }
        // Notes fall due at 0, 0.02, 0.04 and so on, five in each tenth. A round makes one at
        // most, so after a slow round the next ones catch up.
        if (isLong && moment * kMemoryNotes >= noted) {
            ++noted;
            noteMemoryAtRest(app, memory, moment);
        }
    }
    surroundings.endCall();
    endPreview(app);
    if (isLong) memory.print();
}

}  // namespace
