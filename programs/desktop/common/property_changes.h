#pragma once

#include <QObject>
#include <QVariant>

namespace Webcam {

/// For an object whose properties follow from what others have: it asks them all, and needs to know of no
/// change by itself.
class PropertyChanges {
public:
    explicit PropertyChanges(QObject& object) : object_(object) {}

    /// Emits the signal of each property that reads differently than it did when it was told last.
    void tell();

private:
    QObject& object_;
    QVariantList told_;
};

}  // namespace Webcam
