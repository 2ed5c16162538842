// The frames of a camera's MJPEG stream.
#include <semaphore>

#include <opencv2/imgcodecs.hpp>

#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "media/mjpeg_decoder.h"

namespace {

std::string jpeg(cv::Size size) {
    std::vector<uchar> bytes;
    LOG_CHECK(cv::imencode(".jpg", cv::Mat(size, CV_8UC3, cv::Scalar(10, 200, 30)), bytes));
    return {bytes.begin(), bytes.end()};
}

}  // namespace

std::vector<std::string> samples() {
    // 33 by 17 is no multiple of JPEG's 8-pixel blocks, so this sample has partly filled blocks at
    // its edges.
    return {jpeg({16, 16}), jpeg({33, 17})};
}

void tryInput(std::string_view input) {
    if (input.empty()) return;  // No sample.
    static std::counting_semaphore<> taken(0);
    static const std::string sound = jpeg({16, 16});
    // The decoder and the semaphore outlive each input. Every post is matched by one acquire, so
    // the count is back at 0 for the next input, and a sound picture must still get through after
    // a damaged one.
    static media::MjpegDecoder decoder(
        {}, {.onFrame = [](const auto&) {}, .onSample = [](const auto&) { return taken.release(), true; }},
        media::MjpegDecoder::Form::Video);
    decoder.post(std::as_bytes(std::span(input)), 0, 1);
    taken.acquire();
    decoder.post(std::as_bytes(std::span(sound)), 1, 2);  // It is taken when the one before is done.
    taken.acquire();
}
