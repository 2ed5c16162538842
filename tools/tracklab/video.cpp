/*
 * Reads a video frame by frame, lets a callback look at each frame, and writes the marked frames
 * if an output is wanted. `play` owns the loop and both files, `tell` makes the printed row and
 * the mark inside a callback, and `draw` puts marks into the picture.
 */
#include "tracklab/video.h"

#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include <opencv2/imgproc.hpp>
#include <opencv2/videoio.hpp>

namespace tracklab {
namespace {

constexpr double kUsualRate = 25;

cv::VideoWriter openOutput(const std::string& path, const std::string& videoPath, double rate,
                           cv::Size size) {
    // Opening the writer would overwrite the video, so this is tested first. With an error code,
    // `equivalent` gives false for an output that doesn't exist yet, where the other overload
    // would throw.
    std::error_code missing;
    if (std::filesystem::equivalent(path, videoPath, missing))
        throw std::runtime_error(path + " is the video that is being read");
    cv::VideoWriter output(path, cv::CAP_FFMPEG, cv::VideoWriter::fourcc('m', 'p', '4', 'v'), rate, size);
    if (!output.isOpened()) throw std::runtime_error(path + " can't be written");
    return output;
}

}  // namespace

void draw(const Mark& mark, cv::Mat& picture) {
    constexpr int kTextHeight = 12;
    const cv::Rect box = mark.box;
    cv::rectangle(picture, box, mark.colour, 2);
    // The caption sits 4 pixels above the box, but never higher than 12, or it would leave the
    // picture: a box at y 50 has it at 46, one at y 10 has it at 12.
    cv::putText(picture, mark.caption, {box.x, std::max(box.y - 4, kTextHeight)}, cv::FONT_HERSHEY_SIMPLEX,
                0.45, mark.colour, 1, cv::LINE_AA);
}

Mark tell(const Frame& frame, int result, const cv::Rect2d& box, const std::string& caption) {
    // Only frame 0 is fatal. A later nonzero result still gets its row and a red box, and the
    // video goes on.
    if (frame.number == 0 && result != 0)
        throw std::runtime_error("the tracker refuses this target or its class, with status " +
                                 std::to_string(result));
    std::printf("%d,%d,%.2f,%.2f,%.2f,%.2f\n", frame.number, result, box.x, box.y, box.width, box.height);
    return {box, cv::format("%d: %s", frame.number, caption.c_str()),
            result == 0 ? cv::Scalar(0, 255, 0) : cv::Scalar(0, 0, 255)};
}

void play(const std::string& videoPath, const std::optional<std::string>& outputPath,
          const std::function<std::vector<Mark>(const Frame&)>& look) {
    cv::VideoCapture video(videoPath, cv::CAP_FFMPEG);
    Frame frame;
    // The first frame is read ahead of the loop because the output needs its size; hence the loop
    // tests at its end.
    if (!video.read(frame.image)) throw std::runtime_error(videoPath + " can't be read as a video");
    const double rate = video.get(cv::CAP_PROP_FPS) > 0 ? video.get(cv::CAP_PROP_FPS) : kUsualRate;
    cv::VideoWriter output =
        outputPath ? openOutput(*outputPath, videoPath, rate, frame.image.size()) : cv::VideoWriter();
    do {
        // The time follows from the number and the rate: frame 3 at 25 frames a second is at 120
        // ms.
        frame.milliseconds = std::llround(frame.number * 1000 / rate);
        // `look` must see the frame before anything is drawn, or a tracker would follow the marks
        // too.
        const std::vector<Mark> marks = look(frame);
        if (output.isOpened()) {
            for (const Mark& mark : marks)
                draw(mark, frame.image);
            output.write(frame.image);
        }
        ++frame.number;
    } while (video.read(frame.image));
}

}  // namespace tracklab
