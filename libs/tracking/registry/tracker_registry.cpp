/*
 * Pairs each tracker id with a controller and a visual tracker in one constant table, and builds
 * the pair on request. A row carries two function pointers, each to a template instance for its
 * types, so that an id needs no switch and nothing is constructed before `make` calls them. `make`
 * looks the row up with `find`, creates the visual tracker and hands it to the controller. The
 * lookup is a binary search, which is right only while the ids ascend; the build checks that.
 */
#include "tracking/registry/tracker_registry.h"

#include <algorithm>
#include <functional>
#include <type_traits>

#include "tracking/controllers/faces/longterm_face_tracker.h"
#include "tracking/controllers/faces/orq_face_tracker.h"
#include "tracking/controllers/head/orq_head_tracker.h"
#include "tracking/controllers/inert/inert_tracker.h"
#include "tracking/controllers/longterm/long_term_ball_tracker.h"
#include "tracking/controllers/longterm/long_term_cf_tracker.h"
#include "tracking/controllers/longterm/long_term_deep_tracker.h"
#include "tracking/controllers/person/person_tracker.h"
#include "tracking/controllers/person/staple_person_tracker.h"
#include "tracking/controllers/pet/orq_pet_tracker.h"
#include "tracking/controllers/simple/infinite_tracker.h"
#include "tracking/controllers/simple/longterm_test_tracker.h"
#include "tracking/controllers/timelapse/longterm_timelaspe_tracker.h"
#include "tracking/controllers/uav/uav_person_tracker.h"
#include "tracking/crowds/framing/orq_multi_person_tracker.h"
#include "tracking/single/amba/staple_tracker_amba.h"
#include "tracking/single/fear/fear_tracker.h"
#include "tracking/single/light/light_tracker.h"
#include "tracking/single/siamrpn/siamrpn_tracker.h"
#include "tracking/single/staple/staple_tracker.h"

namespace vexa {
namespace {

// Gives controllers with different constructors one signature, so that a plain function pointer
// fits them all. The branches that don't apply are discarded at compile time and needn't compile
// for that controller.
template <class Controller>
std::unique_ptr<PlaneTracker> makeController(std::shared_ptr<TrackerAlgorithm> tracker,
                                             const EngineFactory& engines) {
    using Tracker = std::shared_ptr<TrackerAlgorithm>;
    // The pair is tested first: a controller whose second parameter has a default would also pass
    // the next test, and would then miss the caller's `engines`.
    if constexpr (std::is_constructible_v<Controller, Tracker, const EngineFactory&>) {
        return std::make_unique<Controller>(std::move(tracker), engines);
    } else if constexpr (std::is_constructible_v<Controller, Tracker>) {
        return std::make_unique<Controller>(std::move(tracker));
    } else {
        // The visual tracker isn't passed on here, so it is destroyed once the call is over.
        return std::make_unique<Controller>(engines);
    }
}

template <class Algorithm>
std::unique_ptr<TrackerAlgorithm> makeAlgorithm() {
    return std::make_unique<Algorithm>();
}

// The names are the arguments as spelt in the table, qualifiers included, such as
// "vot::FearTracker". Renaming a class therefore changes its string too.
#define KIND(id, Controller, Algorithm)                                                   \
    TrackerKind {                                                                         \
        id, #Controller, #Algorithm, makeController<Controller>, makeAlgorithm<Algorithm> \
    }

// A row's position doesn't follow from its id: 9 is left out, so id 10 stands at index 8. A
// controller may come more than once with different visual trackers, as under 5 and 6.
constexpr TrackerKind kKinds[] = {
    KIND(1, LongTermCFTracker, vot::StapleTrackerv2),
    KIND(2, LongTermDeepTracker, vot::SiamRPNTrackerv2),
    KIND(3, StaplePersonTracker, vot::StapleTrackerv2),
    KIND(4, PersonTrackerv2, vot::SiamRPNTrackerv2),
    KIND(5, ShortTermTracker, vot::StapleTrackerv2),
    KIND(6, ShortTermTracker, vot::SiamRPNTrackerv2),
    KIND(7, LongTermBallTracker, vot::SiamRPNTrackerv2),
    KIND(8, LongTermHeadTracker, vot::SiamRPNTrackerv2),
    KIND(10, InfiniteTracker, vot_amba::StapleTrackerAmba),
    KIND(11, UavPersonTracker, vot_amba::PersonTrackerLite),
    KIND(12, LongTermFaceTracker, vot_amba::StapleTrackerAmba),
    KIND(13, LongTermShoulderTracker, vot_amba::StapleTrackerAmba),
    KIND(14, LongTermLightTracker, vot::LightTracker),
    KIND(15, OrqPersonTracker, vot_amba::PersonTrackerLite),
    KIND(16, LongTermTestTracker, vot_amba::PersonTrackerLite),
    KIND(17, LongTermLightMbTracker, vot::LightTracker),
    KIND(18, OrqHeadTracker, vot_amba::PersonTrackerLite),
    KIND(19, LongTermPetTracker, vot_amba::StapleTrackerAmba),
    KIND(20, OrqFaceTracker, vot_amba::StapleTrackerAmba),
    KIND(21, LongtermTimelaspeTracker, vot::StapleTrackerv2),
    KIND(22, UavPersonDeepTracker, vot::LightTracker),
    KIND(23, LongTermFEARTracker, vot::FearTracker),
    KIND(24, OrqHorseTracker, vot::StapleTrackerv2),
    KIND(25, OrqAutoCaptureTracker, vot::StapleTrackerv2),
    KIND(26, OrqMultiPersonTracker, vot::StapleTrackerv2),
    KIND(27, Orq2HeadTracker, vot_amba::PersonTrackerLite),
    KIND(28, OrqPetTracker, vot::FearTracker),
    KIND(29, PanoPersonDeepDetTracker, vot::LightTracker),
};

#undef KIND

// Looks for a neighbour pair whose left id is greater than or equal to the right one. Finding none
// means strictly ascending, so a new row in the wrong place or with a used id stops the build.
static_assert(std::ranges::adjacent_find(kKinds, std::ranges::greater_equal(), &TrackerKind::id) ==
                  std::end(kKinds),
              "the ids ascend, and none comes twice");

}  // namespace

std::span<const TrackerKind> TrackerRegistry::kinds() {
    return kKinds;
}

const TrackerKind* TrackerRegistry::find(int id) {
    // Gives the first row whose id isn't below the wanted one. For 9 that is the row of 10, hence
    // the comparison of ids; for 30 it is the end, which must be ruled out before the row is read.
    const auto* const found = std::ranges::lower_bound(kKinds, id, {}, &TrackerKind::id);
    return found != std::end(kKinds) && found->id == id ? found : nullptr;
}

std::unique_ptr<PlaneTracker> TrackerRegistry::make(int id, const EngineFactory& engines) {
    const TrackerKind* const kind = find(id);
    // The algorithm comes as a unique pointer and turns into the shared one that the controller
    // takes.
    return kind ? kind->makeController(kind->makeAlgorithm(), engines) : nullptr;
}

}  // namespace vexa
