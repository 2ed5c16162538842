#pragma once

#include "support/running_program.h"

/// The program with the teleprompter's manager window open.
class ProgramWithScripts : public RunningProgram {
public:
    ProgramWithScripts() { openManager(); }

    Webcam::TeleprompterManager& store() { return (*this)->teleprompter.store; }
    Webcam::TeleprompterZeruzezera& player() { return (*this)->teleprompter.player; }
    Webcam::TeleprompterTextLayout& layout() { return (*this)->teleprompter.textLayout; }

    void openManager() {
        click("teleprompterButton");
        EXPECT_TRUE(QTest::qWaitForWindowActive(item("teleprompterTitleRow").window(), 30000));
    }

    /// Makes a script of this text and opens the player on it; returns the text that scrolls there.
    QQuickItem& prompt(const QString& text) {
        store().createScript({}, text);
        click("startTeleprompter");
        QQuickItem& scrolling = item("TeleprompterScrollingText");
        EXPECT_TRUE(QTest::qWaitForWindowActive(scrolling.window(), 30000));
        EXPECT_TRUE(eventually([&] { return player().activeScriptContent() == text; }));
        return scrolling;
    }
};

/// A text of this length in which no two paragraphs are alike.
inline QString speech(qsizetype length) {
    QString text;
    for (int number = 1; text.size() < length; ++number)
        text += QString(
                    "Point %1. Good morning, and thank you all for coming. Today I would like to show you "
                    "what we have "
                    "built, why we built it, and what it will do for you in the years to come.\n")
                    .arg(number);
    return text.left(length);
}
