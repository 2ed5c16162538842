#pragma once

#include <QString>
#include <QStringList>
#include <functional>
#include <vector>

namespace Webcam {

/// Requests to a camera that belong together, in their order. They may also read: into something that they
/// share with `ended`.
struct Series {
    struct Step {
        QString name;                   ///< For the log, and for a word to the user about what is missing.
        std::function<bool()> request;  ///< Runs on the monitor's thread. False when the camera refuses.
    };
    /// A newer series about the same subject takes the place of this one, which ends there without a word.
    /// Nothing does so when it is empty.
    QString subject;
    std::vector<Step> steps;
    /// Hears on the GUI thread, once, which steps the camera refused to the last.
    std::function<void(const QStringList& refused)> ended = [](const QStringList&) {};
};

}  // namespace Webcam
