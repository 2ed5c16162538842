/*
 * Checks the image and the curve once, then looks rows up in parallel, so the loop over samples
 * needs no more than a clamp to stay inside the table.
 */
#include "panorama/isp/curve.h"

#include <algorithm>

#include <tbb/parallel_for.h>

#include "image/failure.h"

namespace qorm::isp {
namespace {

Status refuse(std::string_view why, Caller caller = Caller::current()) {
    logFailure(why, qelog::Level::Verbose, caller);
    return Status(Status::kInvalidParam);
}

void mapRow(const std::uint16_t* samples, std::uint8_t* out, int count, const CurveLut& lut) {
    const std::uint8_t* table = lut.data.data();
    const int last = lut.max_index;
    // With a `max_index` of 4095, a sample of 5000 takes entry 4095.
    for (int i = 0; i < count; ++i)
        out[i] = table[std::min<int>(samples[i], last)];
}

}  // namespace

Status UseCurve(cv::InputArray src, cv::OutputArray dst, int dst_type, const CurveLut& lut) {
    if (src.kind() != cv::_InputArray::MAT || dst.kind() != cv::_InputArray::MAT) return refuse("invalid");
    const cv::Mat input = src.getMat();  // Keeps the samples when `dst` is the same image.
    if (input.depth() != CV_16U) return refuse("input depth should be 16U");
    // `mapRow` relies on this bound: a clamped sample is at most `max_index`, which must be an
    // entry.
    if (lut.max_index < 0 || lut.max_index >= std::ssize(lut.data))
        return refuse("lut has no entry max_index.");
    if (CV_MAT_CN(dst_type) != input.channels()) return refuse("channels not match with input.");

    cv::Mat& output = dst.getMatRef();
    output.create(input.size(), dst_type);
    // Looks at the type `create` has set, so a refusal here comes after `dst` has been
    // reallocated.
    if (output.elemSize1() != 1) return refuse("lut type not match with output.");
    tbb::parallel_for(0, input.rows, [&](int y) {
        mapRow(input.ptr<std::uint16_t>(y), output.ptr(y), input.cols * input.channels(), lut);
    });
    return success();
}

}  // namespace qorm::isp
