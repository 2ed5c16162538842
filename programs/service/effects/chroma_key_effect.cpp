/*
 * Replaces a screen of the key's colour behind the person with a picture or a video. Each frame is
 * packed into work_ and searched for the screen; when there is too little of it, a cutter effect
 * takes the whole frame until the screen is back. Otherwise what lies beside the screen is painted
 * in its colour, the filter and background are made ready, and work_ is keyed into keyed_ and
 * stored. On the graphics card two slots take turns, so each result comes one frame late. If the
 * card fails, the processor takes over until the resources are released.
 */
#include "service/effects/chroma_key_effect.h"

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"
#include "effects/chroma_key/chroma_key_filter_wrapper.h"
#include "effects/chroma_key/key_color.h"
#include "foundation/log.h"
#include "foundation/number.h"
#include "foundation/stopwatch.h"
#include "foundation/text.h"
#include "service/effects/effect_set.h"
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

}  // namespace

// "#FF8000" gives 255, 128, 0. A text of another length or without the "#", such as "#0F0", gives
// pure green.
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
    return cutter_ ? cutter_->GetControlType() : USE_CHROMA_KEY;
}

void ChromaKeyEffect::OnInterruption() {
    // The result that waits in the other slot is from before the break, so the next frame only
    // fills a slot again.
    primed_ = false;
    screen_ = {};
    if (cutter_) cutter_->OnInterruption();
}

IEffect::Result ChromaKeyEffect::Apply(SharedFxContext& context, PipelineFrame& frame) {
    const Stopwatch watch;
    if (!context.PackI420(frame, work_)) return Result::Drop;
    followScreen(context, frame.config.background);
    if (cutter_) return cutter_->Apply(context, frame);
    // Has to come before the keying, which reads the work_ that this repaints.
    if (!hideRoomBeside(context)) return Result::Drop;
    if (!PrepareFilter(context, frame)) return Result::Drop;
    if (videoMode_) followVideo(context, frame);
    const double preparing = watch.milliseconds();
    // The first frame on the graphics card is dropped here too, though nothing has failed: its
    // result isn't there yet.
    if (!key(frame.config.background.key) || !context.StoreI420(frame, keyed_)) return Result::Drop;
    const double total = watch.milliseconds();
    LOG_I() << "ChromaKeyFilter Performance: Pre Process=" << preparing
            << "ms, ApplyFilter=" << total - preparing << "ms, Total=" << total << "ms!";
    return Result::Keep;
}

/// The first picture that would show the room is cut out. More of the screen must be there, and stay for a
/// while, to be keyed again, or both effects would take turns when somebody is close to the camera.
void ChromaKeyEffect::followScreen(SharedFxContext& context, const Background& background) {
    using namespace qorm::bokeh_blur;
    constexpr int kCertain = 10;
    const cv::Mat1f before = screen_.front;
    screen_ = findScreen(work_, ParseKeyColor(background.key.keyColor));
    // A spot can lose its place in the screen at once, but gains only 0.1 per picture, so one that
    // was 0 needs about ten pictures until it counts in full.
    if (!before.empty()) screen_.front = cv::min(screen_.front, before + 1.0 / kCertain);
    // While the filter runs, half of the usual share is enough, so a screen near the limit doesn't
    // switch the effects back and forth.
    const bool seen = screen_.share >= (filter_ ? kLeastScreen / 2 : kLeastScreen);
    sightings_ = seen ? sightings_ + 1 : 0;
    // Without a cutter one sighting will do. With one it takes ten in a row: a miss after nine
    // starts the count again.
    if (cutter_ ? sightings_ >= kCertain : seen) return cutter_.reset();
    const ControlType wanted =
        IsVideoPath(background.file) ? USE_BACKGROUND_REPLACE_VIDEO : USE_BACKGROUND_REPLACE_IMAGE;
    // A change from a picture to a video, or back, needs the other kind of cutter.
    if (cutter_ && cutter_->GetControlType() == wanted) return;
    LOG_W() << "there is no screen of the key's colour behind the person, who is cut out";
    // This also clears the cutter and somebodyBeside_, so both are set after it. work_ is gone as
    // well, and Apply goes on with the cutter and the frame.
    ReleaseResources(context);
    cutter_ = CreateEffect(wanted);
    somebodyBeside_ = true;  // Whom it shows there stays when the screen is seen again.
}

/// There only the people stay. All else gets the colour of the screen, and is keyed with it.
bool ChromaKeyEffect::hideRoomBeside(SharedFxContext& context) {
    // Cleared at once, so that every early return leaves it false; only people found below set it
    // again.
    const bool wasBeside = std::exchange(somebodyBeside_, false);
    const cv::Mat1b beside = screen_.front < 1;
    if (cv::countNonZero(beside) == 0) return true;
    if (screen_.isFree && !wasBeside) {  // The network would take plants and shelves for people.
        const qorm::I420Planes planes(work_);
        // Each `plane` is a copy of the header that shares its pixels with work_, so setTo paints
        // the picture itself. The colour planes are smaller than the brightness, hence a mask in
        // the size of each; nearest keeps it at 0 or 255.
        for (int index = 0; cv::Mat plane : {planes.y, planes.u, planes.v}) {
            cv::Mat hidden;
            cv::resize(beside, hidden, plane.size(), 0, 0, cv::INTER_NEAREST);
            plane.setTo(screen_.yuv[index++], hidden);
        }
        return true;
    }
    if (!roomHider_.PrepareForFrame(context, qorm::pictureSizeOfI420(work_))) return false;
    // A new Mat for each picture: the replacer knows a background by its address and wouldn't
    // upload changed pixels again. Assigning a number to a plane fills it, so this becomes one
    // area in the screen's colour.
    cv::Mat screen(work_.size(), CV_8U);
    qorm::I420Planes planes(screen);
    planes.y = screen_.yuv[0];
    planes.u = screen_.yuv[1];
    planes.v = screen_.yuv[2];
    if (!roomHider_.replaceIn(work_, screen, screen_.front)) return false;
    // Asks about the picture that replaceIn has just processed. While it finds people there, the
    // next picture goes through the network too, even if the screen is free.
    somebodyBeside_ = roomHider_.hasFoundPeople(beside);
    return true;
}

bool ChromaKeyEffect::key(const ChromaKeyConfig& key) {
    return onGpu_ ? keyOnGpu(key) : keyOnProcessor(key);
}

bool ChromaKeyEffect::keyOnProcessor(const ChromaKeyConfig& key) {
    return succeeded(filter_->ApplyFilter(work_, settingsOf(key), keyed_), "ApplyFilter");
}

/// False also for the first frame, which has none before it.
bool ChromaKeyEffect::keyOnGpu(const ChromaKeyConfig& key) {
    // With slot_ at 0, the first picture goes into slot 0 and nothing is read. The second goes
    // into slot 1, and keyed_ gets the first. The new picture is handed over before the wait for
    // the old one, so the card needn't stand idle meanwhile.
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
    // Returns the value from before: false when this picture was the first, and keyed_ has nothing
    // new.
    return std::exchange(primed_, true);
}

void ChromaKeyEffect::giveUpGpu() {
    LOG_E() << "the green screen on the graphics card failed, the processor takes over";
    gpuFailed_ = true;
    // The next frame finds no filter and creates one on the processor. The picture at hand is
    // lost.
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
    // The background outlives the filter, and a new one doesn't know it. PrepareFilter wouldn't
    // send it again while loaded_ still matches.
    if (!background_.empty()) setBackground(background_);
    return true;
}

bool ChromaKeyEffect::PrepareFilter(SharedFxContext& context, const PipelineFrame& frame) {
    if (!EnsureFilterCreated(context.capabilities())) return false;
    if (!succeeded(filter_->SetKeyColor(ParseKeyColor(frame.config.background.key.keyColor)), "SetKeyColor"))
        return false;
    const BackgroundFile wanted = BackgroundFile::of(frame);
    // The result in the other slot has the old size and mustn't be stored into a frame of the new
    // one.
    if (std::exchange(size_, wanted.size) != wanted.size) primed_ = false;
    if (loaded_ == wanted) return true;
    videoMode_ = IsVideoPath(wanted.path);
    if (!videoMode_) context.BackgroundVideoReader().Close();
    const bool loaded = videoMode_ ? LoadVideoBackground(context, wanted) : LoadImageBackground(wanted);
    // A failed load doesn't stop the keying: the background from before stays, and each further
    // frame tries to load again.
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
    // Opaque green fills in until the video's first picture comes. A background that is already
    // there stays instead.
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
    // Kept for a filter that replaces this one. There has to be a filter already, which is why
    // PrepareFilter creates it before it loads anything.
    background_ = rgba;
    succeeded(filter_->SetBackGroundImg(rgba), "SetBackGroundImg");
}

void ChromaKeyEffect::ReleaseResources(SharedFxContext& context) {
    context.BackgroundVideoReader().Close();
    cutter_.reset();
    roomHider_.release();
    screen_ = {};
    somebodyBeside_ = false;
    filter_.reset();
    // The graphics card gets another chance with the next filter. primed_ needs no reset here,
    // since EnsureFilterCreated clears it for each new one.
    gpuFailed_ = false;
    loaded_.reset();
    background_.release();
    work_.release();
    keyed_.release();
}

}  // namespace korva::vcam
