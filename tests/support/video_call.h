#pragma once

#include <QImage>
#include <QRect>

#include "support/running_program.h"

/// Closes the preview and waits for the service, which must be gone before its PC is.
void endPreview(RunningProgram& app);

/// The picture that a video application gets from the virtual camera after so many seconds, while the desktop
/// program goes on; null when it gets none. The test program needs vcamhost.
[[nodiscard]] QImage seenByAnApplication(const RunningProgram& app, int seconds = 1);

/// What tells a blurred room from the sharp one, and both from the black and the placeholder before them.
struct Look {
    double brightness = 0;
    double detail = 0;

    [[nodiscard]] bool isAsBrightAs(const Look& room) const;
    [[nodiscard]] bool isBlurred(const Look& room) const;
    [[nodiscard]] bool isSharp(const Look& room) const;
};

[[nodiscard]] Look lookOf(const QImage& picture);
/// What the program's own preview shows.
[[nodiscard]] Look previewed(RunningProgram& app);

/// Around all that is magenta, which nothing in the camera's room is.
[[nodiscard]] QRect magentaIn(const QImage& picture);
