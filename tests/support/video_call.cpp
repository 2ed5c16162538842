/*
 * Judges pictures by two averages, so that tests needn't compare pixels. lookOf reduces a picture
 * to brightness and detail, and the tests of Look compare these with the look of the sharp room.
 * The pictures come from the program's own preview, or from vcamhost, which leaves them in a file.
 */
#include "support/video_call.h"

#include <future>

#include <opencv2/core.hpp>

#include "desktop/preview/video_frames.h"
#include "support/virtual_camera.h"

void endPreview(RunningProgram& app) {
    app->previewer.closePreviewByUser();
    EXPECT_TRUE(eventually([] { return !serviceRuns(); }));
}

QImage seenByAnApplication(const RunningProgram& app, int seconds) {
    const std::filesystem::path file = app.pc().folder() / "seen.png";
    // A picture from an earlier call would otherwise pass for the new one.
    std::filesystem::remove(file);
    const std::vector<std::string> words{"open",  "1280x720@30", "--seconds", std::to_string(seconds),
                                         "--png", file};
    const auto host = std::async(std::launch::async, runProgram, "vcamhost", words);
    // The tool is waited for on another thread, so eventually() can keep the desktop program's
    // events going here.
    EXPECT_TRUE(
        eventually([&] { return host.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    return QImage(QString::fromStdString(file));
}

bool Look::isAsBrightAs(const Look& room) const {
    return std::abs(brightness - room.brightness) < 0.15 * room.brightness;
}

bool Look::isBlurred(const Look& room) const {
    // For a room with brightness 100 and detail 10, a picture between 85 and 115 is blurred below
    // detail 6 and sharp above 8.5; between these it is neither.
    return isAsBrightAs(room) && detail < 0.6 * room.detail;
}

bool Look::isSharp(const Look& room) const {
    return isAsBrightAs(room) && detail > 0.85 * room.detail;
}

Look lookOf(const QImage& picture) {
    if (picture.isNull()) return {};
    // One common size makes the detail of pictures of different sizes comparable.
    QImage grey = picture.scaled(640, 360, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                      .convertToFormat(QImage::Format_Grayscale8);
    const cv::Mat pixels(grey.height(), grey.width(), CV_8UC1, grey.bits());
    cv::Mat steps;
    cv::absdiff(pixels.colRange(1, pixels.cols), pixels.colRange(0, pixels.cols - 1), steps);
    return {.brightness = cv::mean(pixels)[0], .detail = cv::mean(steps)[0]};
}

Look previewed(RunningProgram& app) {
    const cv::Mat pixels = Webcam::convertQVideoFrameToMat(app.previewed());
    return lookOf(QImage(pixels.data, pixels.cols, pixels.rows, static_cast<qsizetype>(pixels.step),
                         QImage::Format_BGR888));
}

QRect magentaIn(const QImage& picture) {
    QRect found;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            const QRgb pixel = picture.pixel(x, y);
            // The weaker of red and blue counts: 200, 60, 190 gives 190 - 60 = 130, which is
            // enough.
            if (std::min(qRed(pixel), qBlue(pixel)) - qGreen(pixel) > 110) found |= QRect(x, y, 1, 1);
        }
    }
    return found;
}
