/*
 * Lets a simulated user act at random on the program while cameras come and go, and checks now and
 * then that no pop-up holds the user fast. A step picks a shown window, then a place in it, then a
 * kind of action, with all choices drawn from one seeded generator. The choices also depend on
 * what is on the screen at that moment, so the same seed repeats a run only as far as the program
 * shows the same things at the same steps.
 */
#include <QWidget>
#include <random>

#include "support/running_program.h"

using namespace Webcam;

namespace {

void collectTargets(QQuickItem& item, QList<QQuickItem*>& targets) {
    // A hidden or disabled item ends the search for its whole branch, so its children aren't
    // offered either. A text is left out itself, but its children are still visited.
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
        QQuickWindow& window = someWindow();
        const QPoint place = somePlace(window);
        // Out of 100: 0 to 59 is a left click, 60 to 64 a right click, 65 to 74 a drag, 75 to 79
        // the wheel and 80 to 99 a key.
        const int kind = below(100);
        QTest::mouseMove(&window, place);
        if (kind < 65) {
            QTest::mouseClick(&window, kind < 60 ? Qt::LeftButton : Qt::RightButton, {}, place);
        } else if (kind < 75) {
            drag(window, place);
        } else if (kind < 80) {
            scroll(window, place);
        } else {
            pressKey(window);
        }
    }

    /// Whether Escape and the pop-ups' own buttons lead out of all of them.
    [[nodiscard]] bool leavePopups() {
        app_->cameras.ShowMainWindow();
        return eventually([&] {
            closeSystemDialogs();
            if (!app_->cameras.hasSecondaryPopup()) return true;
            // Some pop-ups are windows of their own, as the smart whiteboard's.
            QQuickWindow& window = someWindow();
            // Escape alone may not be enough, so a click follows, most often on something in the
            // open pop-up. Returning false asks for another try, and the pop-up flag is read again
            // only then.
            QTest::keyClick(&window, Qt::Key_Escape);
            QTest::mouseClick(&window, Qt::LeftButton, {}, somePlace(window));
            return false;
        });
    }

    // Gives 0 to limit - 1, so the limit must be at least 1. Every draw moves the shared generator
    // on, and one more call anywhere changes all choices after it.
    int below(qsizetype limit) { return std::uniform_int_distribution(0, int(limit) - 1)(dice_); }

private:
    static void closeSystemDialogs() {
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
        // There is always a window to return: if none is shown, the main one is brought back.
        if (!shown.isEmpty()) return *shown[below(shown.size())];
        app_->cameras.ShowMainWindow();
        return app_.window();
    }

    /// Mostly the middle of something that takes clicks, and mostly in the pop-up that is open.
    QPoint somePlace(QQuickWindow& window) {
        QList<QQuickItem*> targets;
        // In 8 of 10 cases, for 2 to 9, the overlay that holds the pop-ups is searched first.
        if (below(10) > 1)
            for (QQuickItem* layer : window.contentItem()->childItems())
                if (layer->inherits("QQuickOverlay")) collectTargets(*layer, targets);
        // Fewer than three targets count as no real pop-up, and the whole window is searched too.
        // The overlay is part of it, so two targets found before are now in the list twice and are
        // drawn twice as often as the others.
        if (targets.size() < 3) collectTargets(*window.contentItem(), targets);
        if (targets.isEmpty() || below(10) == 0) return {below(window.width()), below(window.height())};
        const QQuickItem& target = *targets[below(targets.size())];
        return within(window, target.mapToScene(target.boundingRect().center()).toPoint());
    }

    static QPoint within(const QWindow& window, QPoint place) {
        // A target's centre can lie outside the window, and so can the end of a drag. In a window
        // 300 wide, -20 becomes 1 and 450 becomes 299.
        return {std::clamp(place.x(), 1, window.width() - 1), std::clamp(place.y(), 1, window.height() - 1)};
    }

    void drag(QWindow& window, QPoint from) {
        const QPoint to = within(window, from + QPoint(below(200) - 100, below(200) - 100));
        QTest::mousePress(&window, Qt::LeftButton, {}, from);
        QTest::mouseMove(&window, (from + to) / 2);
        QTest::mouseMove(&window, to);
        QTest::mouseRelease(&window, Qt::LeftButton, {}, to);
    }

    void scroll(QWindow& window, QPoint place) {
        // 120 is one notch of a common wheel in Qt, so this turns by up to three notches either
        // way, or by none.
        QWheelEvent turn(place, window.mapToGlobal(place), {}, {0, 120 * (below(7) - 3)}, Qt::NoButton, {},
                         Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&window, &turn);
    }

    void pressKey(QWindow& window) {
        static constexpr std::array kKeys{Qt::Key_Tab,    Qt::Key_Tab,       Qt::Key_Space, Qt::Key_Return,
                                          Qt::Key_Escape, Qt::Key_Up,        Qt::Key_Down,  Qt::Key_Left,
                                          Qt::Key_Right,  Qt::Key_Backspace, Qt::Key_7,     Qt::Key_A};
        QTest::keyClick(&window, kKeys[below(kKeys.size())]);
    }

    RunningProgram& app_;
    std::mt19937 dice_;
};

int fromEnvironment(const char* name, int otherwise) {
    // A variable that is set but is no number gives 0, not the other value.
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

/// RANDOM_STEPS and RANDOM_SEED make a long run of it.
TEST(RandomUser, MeetsNoWarningAndNoPopupThatCannotBeLeft) {
    RunningProgram app(
        {.cameras = {"--camera", "4c06", "--camera", "4c03", "--camera", "4c01"},
         .firstStart = true,
         .prepare = [](const ScratchPc&, AppSettings& settings) { settings.setCloseWindowType(0); }});
    RandomUser user(app, fromEnvironment("RANDOM_SEED", 1));
    std::array connected{true, true, true};
    // Counting from 1 keeps the first step free of the extras. In 200 steps a camera is plugged or
    // unplugged at 40, 80, 120, 160 and 200, privacy may change at 130, and the pop-ups are tried
    // at 100 and 200.
    for (int step = 1, steps = fromEnvironment("RANDOM_STEPS", 200); step <= steps; ++step) {
        user.act();
        if (step % 40 == 0) {
            const int camera = user.below(connected.size());
            connected[camera] = !connected[camera];
            Camsim::tell({connected[camera] ? "plug" : "unplug", app.serial(camera)});
        }
        if (step % 130 == 0 && connected[0])
            Camsim::tell({"set", app.serial(0), "privacy=" + std::to_string(user.below(2))});
        QTest::qWait(user.below(20));
        if (step % 100 == 0 && !user.leavePopups()) {
            app.screenshot("stuck");
            FAIL() << "a pop-up can't be left after step " << step;
        }
    }
}

}  // namespace
