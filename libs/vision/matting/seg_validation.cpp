#include "vision/matting/seg_validation.h"

#include <opencv2/imgproc.hpp>
#include <png.h>

#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {

const std::vector<std::uint8_t> kSegValidationImage = {
#include "validation_image.inc"
};
const std::vector<std::uint8_t> kSegValidationMask = {
#include "validation_mask.inc"
};

namespace {

/// Not with OpenCV's decoders: they bring some hundred libraries, which slow down a program's start.
cv::Mat decodePng(const std::vector<std::uint8_t>& file, png_uint_32 format) {
    png_image png{.version = PNG_IMAGE_VERSION};
    LOG_CHECK(png_image_begin_read_from_memory(&png, file.data(), file.size())) << png.message;
    png.format = format;
    cv::Mat image(static_cast<int>(png.height), static_cast<int>(png.width),
                  CV_8UC(PNG_IMAGE_PIXEL_CHANNELS(format)));
    LOG_CHECK(png_image_finish_read(&png, nullptr, image.data, 0, nullptr)) << png.message;
    return image;
}

/// A band along the matte's outline.
cv::Mat edgeBand(const cv::Mat& matte) {
    cv::Mat band;
    cv::morphologyEx(matte, band, cv::MORPH_GRADIENT, cv::getStructuringElement(cv::MORPH_ELLIPSE, {7, 7}));
    return band != 0;
}

float overlapOfOutlines(const cv::Mat& known, const cv::Mat& found) {
    const cv::Mat knownBand = edgeBand(known);
    const cv::Mat foundBand = edgeBand(found);
    return static_cast<float>(1 + cv::countNonZero(knownBand & foundBand)) /
           static_cast<float>(1 + cv::countNonZero(knownBand | foundBand));
}

}  // namespace

float SegValidation(Segmentor& segmentor, ImageFormat format) {
    cv::Mat photograph = decodePng(kSegValidationImage, PNG_FORMAT_BGR);
    if (format == ImageFormat::I420) cv::cvtColor(photograph, photograph, cv::COLOR_BGR2YUV_I420);
    SegmentationResult result;
    if (segmentor.Segment(photograph, &result) != status::kOk || result.mask.empty()) return 0;

    const cv::Mat known = decodePng(kSegValidationMask, PNG_FORMAT_GRAY);
    cv::Mat found;
    result.mask.convertTo(found, CV_8U, 255);
    cv::resize(found, found, known.size());
    const float score = overlapOfOutlines(known, found);
    LOG_V() << log_util::FormatMessage("***** Viou conf: %.3f *****", score).get();
    return score;
}

}  // namespace vexa
