#pragma once

#include <QObject>

namespace Webcam {

/// A rectangle over the picture, in fractions of it.
class DetectedRect : public QObject {
    Q_OBJECT
    Q_PROPERTY(float x MEMBER x_ CONSTANT)
    Q_PROPERTY(float y MEMBER y_ CONSTANT)
    Q_PROPERTY(float w MEMBER w_ CONSTANT)
    Q_PROPERTY(float h MEMBER h_ CONSTANT)
    Q_PROPERTY(int kind MEMBER kind_ CONSTANT)

public:
    enum Kind {
        Shown = 0,
        Candidate = 1,  ///< The user may choose this person.
        Head = 2,       ///< Another head, tapped while the camera tracks.
    };
    Q_ENUM(Kind)

    DetectedRect(float x, float y, float w, float h, Kind kind) : x_(x), y_(y), w_(w), h_(h), kind_(kind) {}

private:
    float x_;
    float y_;
    float w_;
    float h_;
    int kind_;
};

}  // namespace Webcam
