#pragma once

#include "foundation/log_repeats.h"
#include "platform/filter/interfaces.h"
#include "source_filter/sample_clock.h"
#include "source_filter/service_zeruzezera.h"
#include "source_filter/shared_picture.h"

namespace korva::vcam {

/// The samples of one run, from its start to its stop. It lives on the streaming thread.
class FrameDelivery {
public:
    explicit FrameDelivery(const platform::filter::VideoInfoHeader& format);

    /// The black sample with which a pin begins, while it asks the service for this picture. `asked` tells
    /// whether that is done.
    platform::filter::HResult fillFirst(platform::filter::MediaSample& sample, ServiceZeruzezera& service,
                                        bool& asked);
    /// The service's picture; black, and without times, while there is none.
    platform::filter::HResult fillNext(platform::filter::MediaSample& sample);

private:
    const VirtualCameraMode mode_;
    const int modeIndex_;  ///< -1 for a rate that the table doesn't have.
    SampleClock clock_;
    SharedPicture picture_;
    qelog::RepeatFilter repeats_;  ///< A service that starts slowly is asked with each sample.
};

}  // namespace korva::vcam
