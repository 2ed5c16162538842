#include "desktop/preview/preview_facts.h"

#include <algorithm>

namespace Webcam {
namespace {

bool isDue(const PreviewFacts& facts) {
    if (facts.cameraPath.empty() || facts.resetting) return false;
    return facts.neededByFeature || (!facts.closedByUser && (facts.shown || facts.recording));
}

}  // namespace

bool joinsCall(const PreviewFacts& facts) {
    if (!facts.service.inCall || facts.leftCall) return false;
    const bool othersHaveCamera = facts.stream == PreviewState::PreviewOccupied && !facts.service.opened;
    return facts.joinedCall || (isDue(facts) && !othersHaveCamera);
}

bool showsVirtualCamera(const PreviewFacts& facts) {
    return facts.feedsVirtualCamera && facts.virtualCameraInstalled &&
           (facts.wantsVirtual || facts.joinedCall);
}

bool hasEffects(const VirtualCamParam& record) {
    return backgroundOf(record).hidesRoom() || record.overlay_enabled || record.any();
}

VirtualPicture pictureOfVirtualCamera(const PreviewFacts& facts) {
    return {.format = facts.service.pictureOfCall().value_or(facts.format),
            .seen = facts.service.inCall || showsVirtualCamera(facts)};
}

std::optional<CaptureParams> dueStream(const PreviewFacts& facts) {
    if (!isDue(facts)) return std::nullopt;
    const bool isVirtual = showsVirtualCamera(facts);
    const int rate = facts.format.frameRate;
    return CaptureParams{.deviceName = isVirtual ? "Korvel Virtual Camera" : facts.cameraName,
                         .devicePath = facts.cameraPath,
                         .width = facts.format.width,
                         .height = facts.format.height,
                         .fps = isVirtual ? std::min(rate, kVirtualRate) : rate,
                         .isVirtual = isVirtual};
}

PreviewState shownState(const PreviewFacts& facts) {
    if (facts.strangePortrait) return PreviewState::PreviewVirtualStreamNotSupport;
    if (showsVirtualCamera(facts) && facts.service.occupied && facts.stream != PreviewState::PreviewClosed)
        return PreviewState::PreviewVirtualStreamOccupied;
    // A service that had only the preview to serve lets go of the camera in a moment.
    const ServiceFacts& service = facts.service;
    const bool serviceLeaves =
        facts.feedsVirtualCamera && service.running && !service.inCall && !service.occupied;
    if (facts.stream == PreviewState::PreviewOccupied && serviceLeaves) return PreviewState::PreviewNull;
    return facts.stream;
}

}  // namespace Webcam
