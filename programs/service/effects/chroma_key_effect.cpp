#include "service/effects/chroma_key_effect.h"

#include <algorithm>
#include <cstdlib>

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"
#include "effects/chroma_key/chroma_key_filter_wrapper.h"
#include "effects/chroma_key/key_color.h"
#include "foundation/log.h"
#include "foundation/number.h"
#include "foundation/stopwatch.h"
#include "foundation/text.h"
#include "service/effects/replace_image_effect.h"
#include "service/effects/replace_video_effect.h"
#include "service/stages/shared_fx_context.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

bool succeeded(const qorm::Status& status, const char* step) {
    if (!status.ok()) LOG_E() << "chromaKeyFilter " << step << " failed: " << status;
    return status.ok();
}

qorm::bokeh_blur::KeySettings settingsOf(const ChromaKeyConfig& key) {
    return {.similarity = static_cast<float>(key.similarity),
            .smoothness = static_cast<float>(key.smoothness),
            .spill = static_cast<float>(key.spill),
            .edgeEnhancement = static_cast<float>(key.edgeEnhancement)};
}

constexpr double kSmallestScreen = 0.08;  ///< Of the picture.

/// How much of the picture was replaced, seen in every sixteenth pixel of both directions.
double shareKeyed(const cv::Mat& before, const cv::Mat& after) {
    constexpr int kStep = 16, kVisible = 12;
    const qorm::I420Planes was(before), is(after);
    const auto differ = [](const cv::Mat& one, const cv::Mat& other, int y, int x) {
        return std::abs(one.at<std::uint8_t>(y, x) - other.at<std::uint8_t>(y, x)) > kVisible;
    };
    int seen = 0, replaced = 0;
    for (int y = kStep / 2; y < was.y.rows; y += kStep) {
        for (int x = kStep / 2; x < was.y.cols; x += kStep, ++seen)
            replaced += differ(was.y, is.y, y, x) || differ(was.u, is.u, y / 2, x / 2) ||
                        differ(was.v, is.v, y / 2, x / 2);
    }
    return static_cast<double>(replaced) / std::max(seen, 1);
}

}  // namespace

cv::Scalar ParseKeyColor(std::string_view text) {
    const auto rgb = text.size() == 7 && text.front() == '#' ? text::hexBytes(text.substr(1)) : std::nullopt;
    return rgb ? cv::Scalar((*rgb)[0], (*rgb)[1], (*rgb)[2]) : qorm::bokeh_blur::kPureGreen;
}

ChromaKeyEffect::ChromaKeyEffect() = default;
ChromaKeyEffect::~ChromaKeyEffect() = default;

ControlType ChromaKeyEffect::GetControlType() const {
    return USE_CHROMA_KEY;
}

ControlType ChromaKeyEffect::AppliedType() const {
    return withoutScreen_ ? cutter_->GetControlType() : USE_CHROMA_KEY;
}

IEffect::Result ChromaKeyEffect::Apply(SharedFxContext& context, PipelineFrame& frame) {
    if (withoutScreen_ == frame.config.background && !screenIsBack(context, frame))
        return cutter_->Apply(context, frame);
    if (withoutScreen_) ReleaseResources(context);
    if (!PrepareFilter(context, frame)) return Result::Drop;
    const Stopwatch watch;
    if (!context.PackI420(frame, work_)) return Result::Drop;
    if (videoMode_) followVideo(context, frame);
    const double preparing = watch.milliseconds();
    if (!key(frame.config.background.key) || misses(frame.config.background) ||
        !context.StoreI420(frame, keyed_))
        return Result::Drop;
    const double total = watch.milliseconds();
    LOG_I() << "ChromaKeyFilter Performance: Pre Process=" << preparing
            << "ms, ApplyFilter=" << total - preparing << "ms, Total=" << total << "ms!";
    return Result::Keep;
}

/// Such a picture shows the room. After some of them there is no screen.
bool ChromaKeyEffect::misses(const Background& background) {
    constexpr int kPatience = 30;
    if (shareKeyed(keyedFrom_, keyed_) >= kSmallestScreen) {
        unkeyed_ = 0;
        return false;
    }
    if (++unkeyed_ < kPatience) return true;
    LOG_W() << "there is no screen of the key's colour: the person is cut out";
    unkeyed_ = cutOut_ = sightings_ = 0;
    withoutScreen_ = background;
    cutter_ = videoMode_ ? std::unique_ptr<IEffect>(std::make_unique<ReplaceVideoEffect>())
                         : std::make_unique<ReplaceImageEffect>();
    return true;
}

/// Keys a frame now and then to see it. It must be larger and stay for a while, or both effects would take
/// turns with a screen that hardly shows.
bool ChromaKeyEffect::screenIsBack(SharedFxContext& context, const PipelineFrame& frame) {
    constexpr int kPause = 10, kCertain = 3;
    constexpr double kClearlyThere = 1.5 * kSmallestScreen;
    if (++cutOut_ % kPause != 0 || !EnsureFilterCreated(context.capabilities())) return false;
    primed_ = false;
    bool keyed = false;
    for (int time = 0; time < (onGpu_ ? 2 : 1); ++time)  // A graphics card gives the frame before.
        keyed = context.PackI420(frame, work_) && key(frame.config.background.key);
    sightings_ = keyed && shareKeyed(keyedFrom_, keyed_) >= kClearlyThere ? sightings_ + 1 : 0;
    return sightings_ == kCertain;
}

bool ChromaKeyEffect::key(const ChromaKeyConfig& key) {
    return onGpu_ ? keyOnGpu(key) : keyOnProcessor(key);
}

bool ChromaKeyEffect::keyOnProcessor(const ChromaKeyConfig& key) {
    keyedFrom_ = work_;
    return succeeded(filter_->ApplyFilter(work_, settingsOf(key), keyed_), "ApplyFilter");
}

/// False also for the first frame, which has none before it.
bool ChromaKeyEffect::keyOnGpu(const ChromaKeyConfig& key) {
    const int before = 1 - slot_;
    bool works = succeeded(filter_->UploadFrame(work_, settingsOf(key), slot_), "UploadFrame") &&
                 succeeded(filter_->ProcessAsync(slot_), "ProcessAsync");
    if (works && primed_) {
        works = succeeded(filter_->WaitForSlot(before), "Wait") &&
                succeeded(filter_->DownloadResult(keyed_, before), "DownloadResult");
    }
    if (!works) {
        giveUpGpu();
        return false;
    }
    slot_ = before;
    std::swap(keyedFrom_, uploaded_);
    std::swap(uploaded_, work_);
    return std::exchange(primed_, true);
}

void ChromaKeyEffect::giveUpGpu() {
    LOG_E() << "the green screen on the graphics card failed, the processor takes over";
    gpuFailed_ = true;
    filter_.reset();
    loaded_.reset();  // A video has to be scaled by its reader now.
}

bool ChromaKeyEffect::EnsureFilterCreated(const Capabilities& can) {
    if (filter_) return true;
    auto filter = std::make_unique<zurn::bokeh_blur::ChromaKeyFilterWrapper>();
    onGpu_ = can.vulkan_ok && !gpuFailed_;
    if (!(onGpu_ ? filter->InitV3() : filter->initOnProcessor()).ok()) {
        LOG_E() << "failed to init chroma key filter";
        if (onGpu_) giveUpGpu();
        return false;
    }
    filter_ = std::move(filter);
    primed_ = false;
    if (!background_.empty()) setBackground(background_);
    return true;
}

bool ChromaKeyEffect::PrepareFilter(SharedFxContext& context, const PipelineFrame& frame) {
    if (!EnsureFilterCreated(context.capabilities())) return false;
    if (!succeeded(filter_->SetKeyColor(ParseKeyColor(frame.config.background.key.keyColor)), "SetKeyColor"))
        return false;
    const BackgroundFile wanted = BackgroundFile::of(frame);
    if (std::exchange(size_, wanted.size) != wanted.size) primed_ = false;
    if (loaded_ == wanted) return true;
    videoMode_ = IsVideoPath(wanted.path);
    if (!videoMode_) context.BackgroundVideoReader().Close();
    const bool loaded = videoMode_ ? LoadVideoBackground(context, wanted) : LoadImageBackground(wanted);
    loaded_ = loaded ? std::optional(wanted) : std::nullopt;
    return true;
}

bool ChromaKeyEffect::LoadImageBackground(const BackgroundFile& file) {
    LOG_I() << "ChromaKey: Setting up image background";
    if (!file.exists()) {
        LOG_W() << "Image file does not exist: " << text::oneLine(file.path);
        return false;
    }
    const cv::Mat picture = fittedPicture(FrameUtil::ReadImageFile(file.path), file.size, cv::COLOR_BGR2RGBA);
    if (picture.empty()) {
        LOG_W() << "Failed to load image: " << text::oneLine(file.path);
        return false;
    }
    setBackground(picture);
    LOG_I() << "Successfully loaded image background: " << text::oneLine(file.path);
    return true;
}

bool ChromaKeyEffect::LoadVideoBackground(SharedFxContext& context, const BackgroundFile& file) {
    using Reader = media::FFmpegReader;
    const std::string path = text::oneLine(file.path);
    LOG_I() << "ChromaKey: Setting up video background, path: " << path;
    if (background_.empty()) setBackground(cv::Mat(file.size, CV_8UC4, {0, 255, 0, 255}));
    if (!file.exists()) {
        LOG_W() << "ChromaKey: Video file does not exist: " << path;
        return false;
    }
    // A graphics card scales the pictures itself.
    const Reader::Target target{.size = file.size,
                                .fit = onGpu_ ? FrameUtil::Fit::CropOnly : FrameUtil::Fit::CropAndScale,
                                .pixels = Reader::Pixels::Rgba};
    if (!context.BackgroundVideoReader().Open(file.path, target)) {
        LOG_E() << "ChromaKey: Failed to open video background: " << path;
        return false;
    }
    LOG_I() << "ChromaKey: Successfully opened video background (RGBA format): " << path;
    return true;
}

void ChromaKeyEffect::followVideo(SharedFxContext& context, const PipelineFrame& frame) {
    cv::Mat picture;
    context.BackgroundVideoReader().GetAVFrame(frame.time(), picture);
    if (picture.empty()) {
        LOG_W() << "HandleChromaKeyFilter: Failed to get video background frame at timestamp: "
                << frame.time().count();
    } else if (picture.data != background_.data) {
        setBackground(picture);
    }
}

void ChromaKeyEffect::setBackground(const cv::Mat& rgba) {
    background_ = rgba;
    succeeded(filter_->SetBackGroundImg(rgba), "SetBackGroundImg");
}

void ChromaKeyEffect::ReleaseResources(SharedFxContext& context) {
    context.BackgroundVideoReader().Close();
    withoutScreen_.reset();
    cutter_.reset();
    filter_.reset();
    gpuFailed_ = false;
    loaded_.reset();
    background_.release();
    for (cv::Mat* const picture : {&work_, &keyed_, &keyedFrom_, &uploaded_})
        picture->release();
}

}  // namespace korva::vcam
