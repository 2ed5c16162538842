/*
 * Starts an X server, a window manager and the program, one after the other, then acts through
 * xdotool and wmctrl and reads the result from the window manager, the settings file or a
 * recording. They work at their own pace, so checks are repeated until they hold. The display
 * number has to be in the shared environment before the window manager, the program or a tool is
 * started. Some tests go further and freeze the program or take its screen away.
 */
#include <QDateTime>
#include <QDir>
#include <QProcess>
#include <QRect>
#include <QRegularExpression>
#include <QSettings>
#include <QTest>
#include <csignal>

#include <gtest/gtest.h>

#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

namespace {

/// A program that runs beside the test and is asked to end with it.
class Running : public QProcess {
public:
    Running(const QString& program, const QStringList& arguments, const QProcessEnvironment& environment) {
        // Environment and redirection take effect at start(), so they come first. Standard output
        // stays readable, as the display number and the answers of the tools arrive there.
        setProcessEnvironment(environment);
        setStandardErrorFile(nullDevice());
        start(program, arguments);
    }
    ~Running() override {
        terminate();
        // A process that ignores the request for longer than kPatience is killed by QProcess's own
        // destructor afterwards.
        waitForFinished(kPatience);
    }
};

/// The real program on a screen of its own, under a real window manager, used with a real pointer.
class UnderWindowManager : public testing::Test {
protected:
    explicit UnderWindowManager(const QString& screen = "1440x900")
        : screen_("Xvfb", {"-displayfd", "1", "-screen", "0", screen + "x24", "-nolisten", "tcp"},
                  environment_) {}

    void SetUp() override {
        // Xvfb writes its display number when it is ready, so this line is both the signal and the
        // value.
        ASSERT_TRUE(screen_.waitForReadyRead(kPatience));
        environment_.insert("DISPLAY", ":" + screen_.readLine().trimmed());
        environment_.insert("QT_QPA_PLATFORM", "xcb");
        environment_.insert("QT_QUICK_BACKEND", "software");
        ASSERT_TRUE(eventually([&] {
            // One that gives up on a busy machine is started again.
            if (!manager_ || manager_->state() == QProcess::NotRunning)
                manager_.emplace("openbox", QStringList(), environment_);
            return run("wmctrl -m").contains("Openbox");
        }));
        pc_.write("home/.local/share/Korvel/OstrelZeruzezera/startup.ini",
                  "[General]\nenable_report_settings=false\nenable_beginner_guide_VztPTZ=false\n"
                  "[airecording]\nshow_feature_guide=false\n");
        program_.emplace(QCoreApplication::applicationDirPath() + "/OstrelZeruzezera", QStringList(),
                         environment_);
        // geometry() is all zeros until a window is listed, so this waits for the main window and
        // not just for the process.
        ASSERT_TRUE(eventually([&] { return geometry().width() == 1320; }));
    }

    QString run(const QString& command) const {
        // Splits at each space and knows no quotes, so a single argument can't contain a space.
        QStringList words = command.split(' ');
        const QString program = words.takeFirst();
        Running tool(program, words, environment_);
        tool.waitForFinished(kPatience);
        return tool.readAllStandardOutput();
    }

    /// Number, desktop, left, top, width and height of the window that the window manager lists first.
    QStringList listed() const { return run("wmctrl -lG").simplified().split(' '); }
    // "0x1 0 60 88 1320 724 host title" gives a rectangle of 1320x724 at 60, 88. value() yields an
    // empty text for a missing word, so without a window the result is zeros and not a crash.
    QRect geometry() const {
        const QStringList words = listed();
        return {words.value(2).toInt(), words.value(3).toInt(), words.value(4).toInt(),
                words.value(5).toInt()};
    }
    bool hasState(const QString& state) const {
        return run("xprop -id " + listed().first() + " _NET_WM_STATE").contains(state);
    }

    /// Holds the button and moves the pointer on, step by step, until the window has followed.
    bool dragUntil(QPoint from, QPoint step, const std::function<bool()>& followed) const {
        // The button stays down between the separate xdotool calls because the X server keeps its
        // state. "--" stops a negative step such as -2 from being read as an option, and the
        // release below happens even if the window never followed.
        run(QString("xdotool mousemove %1 %2 mousedown 1").arg(from.x()).arg(from.y()));
        const bool did = eventually([&] {
            run(QString("xdotool mousemove_relative -- %1 %2 sleep 0.05").arg(step.x()).arg(step.y()));
            return followed();
        });
        run("xdotool mouseup 1 sleep 0.2");
        return did;
    }

    const ScratchPc pc_;
    const Camsim camera_;
    // Must stand before screen_, which is built from it. Members are destroyed in reverse, so the
    // program ends before the window manager, and that before the screen.
    QProcessEnvironment environment_ = QProcessEnvironment::systemEnvironment();
    Running screen_;
    std::optional<Running> manager_;
    std::optional<Running> program_;
};

TEST_F(UnderWindowManager, WindowIsMovedResizedAndMaximisedAndTheToolbarStaysOnTop) {
    // The window is centred: (1440 - 1320) / 2 = 60 and (900 - 724) / 2 = 88.
    EXPECT_TRUE(eventually([&] { return geometry() == QRect(60, 88, 1320, 724); }));
    EXPECT_TRUE(dragUntil({600, 110}, {-2, 0}, [&] { return geometry().left() < 50; }));
    // Grabs the window 3 pixels above its last row, and 300 away from the corner so that just the
    // height changes.
    EXPECT_TRUE(dragUntil(geometry().bottomRight() - QPoint(300, 3), {0, 2},
                          [&] { return geometry().height() > 734; }));

    run("xdotool mousemove 600 110 click --repeat 2 --delay 50 1");
    EXPECT_TRUE(eventually([&] { return hasState("MAXIMIZED_VERT") && geometry().width() == 1440; }));

    // Counted from the right edge, which is the screen's edge now that the window is maximised:
    // 1440 - 173 = 1267.
    const QPoint toolbarButton(1440 - 173, 22);
    EXPECT_TRUE(eventually([&] {
        run(QString("xdotool mousemove %1 %2 click 1 sleep 0.5")
                .arg(toolbarButton.x())
                .arg(toolbarButton.y()));
        return geometry().height() == 64;
    }));
    EXPECT_TRUE(eventually([&] { return hasState("ABOVE"); }));
    EXPECT_TRUE(
        dragUntil(geometry().topLeft() + QPoint(38, 4), {0, -4}, [&] { return geometry().top() < 820; }));
}

// The window covers such a screen completely, which is the case in which it might be put above
// others.
struct OnAScreenOfTheWindowsSize : UnderWindowManager {
    OnAScreenOfTheWindowsSize() : UnderWindowManager("1320x724") {}
};

TEST_F(OnAScreenOfTheWindowsSize, OthersStayOnTopOfIt) {
    const Running note("xev", {"-name", "note", "-geometry", "200x100+900+300"}, environment_);
    // Takes the last word as a window id. Base 0 accepts the decimal ids of xdotool and the
    // hexadecimal ones of xprop; no output gives 0.
    const auto window = [&](const QString& command) {
        return run(command).simplified().split(' ').last().toUInt(nullptr, 0);
    };
    ASSERT_TRUE(eventually([&] { return window("xdotool search --name ^note$") != 0; }));
    run("wmctrl -F -r note -b add,above");
    const auto clicked = [&] { return run("xdotool mousemove 600 20 click 1 sleep 0.2 getactivewindow"); };
    // The click at 600, 20 lies outside the note, which begins at 900, 300. It is repeated until
    // the program's window is the active one.
    ASSERT_TRUE(eventually([&] { return clicked().toUInt() == listed().first().toUInt(nullptr, 0); }));
    // This property lists windows from bottom to top, so its last id is the topmost window.
    EXPECT_EQ(window("xprop -root _NET_CLIENT_LIST_STACKING"), window("xdotool search --name ^note$"));
}

TEST_F(UnderWindowManager, ASignInReachesTheProgramThatTakesThePlaceOfOneThatHangs) {
    QSettings settings(
        QString::fromStdString(pc_.home() / ".local/share/Korvel/OstrelZeruzezera/startup.ini"),
        QSettings::IniFormat);
    // A day ahead, so that it can't run out during the test; sync() writes it to the file where
    // the programs can read it.
    settings.setValue("userinfo/sign_in_until", QDateTime::currentDateTimeUtc().addDays(1));
    settings.sync();
    ASSERT_TRUE(eventually([&] {
        const auto process = pid_t(program_->processId());
        // Stops the process first and looks for the lock file afterwards, since the answer could
        // be outdated at once if it still ran. If the lock is there, the process goes on, finishes
        // writing and is stopped again in the next round.
        kill(process, SIGSTOP);
        if (!QFile::exists(settings.fileName() + ".lock")) return true;
        kill(process, SIGCONT);
        return false;
    })) << "it doesn't hang while it writes its settings, which would keep them locked";

    const QString secret = QByteArray("token=letmein&region=eu").toBase64();
    const Running another(QCoreApplication::applicationDirPath() + "/OstrelZeruzezera",
                          {"korvel://login?secret=" + secret}, environment_);
    EXPECT_TRUE(eventually([&] {
        // The key is sent again in each round because the moment at which the question appears
        // isn't known. sync() then rereads what another process has written.
        run("xdotool key Return sleep 0.5");  // "Restart now"
        settings.sync();
        return settings.value("userinfo/region") == "eu";
    }));
}

TEST_F(UnderWindowManager, ARecordingIsSavedWhenTheScreenGoes) {
    QDir videos(QString::fromStdString((pc_.home() / "Videos").string()), "*.mp4");
    const auto recorded = [&] {
        // QDir remembers its listing, so without this a new recording would stay unseen. While
        // there is none, the path is the folder itself, which can't be opened, and the result is
        // empty.
        videos.refresh();
        QFile file(videos.filePath(videos.entryList().value(0)));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    ASSERT_TRUE(eventually([&] {
        // Clicks just while no recording exists, as a further click would hit the same place
        // during the recording. "moof" marks a fragment of an MP4, so some of the film is on disk
        // by then.
        if (videos.entryList().isEmpty()) run("xdotool mousemove 956 734 click 1 sleep 1");
        return recorded().contains("moof");
    }));
    screen_.kill();
    ASSERT_TRUE(program_->waitForFinished(kPatience));
    const QByteArray file = recorded();
    EXPECT_GT(file.lastIndexOf("moov"), file.lastIndexOf("moof")) << "a finished file ends with its index";
}

}  // namespace
