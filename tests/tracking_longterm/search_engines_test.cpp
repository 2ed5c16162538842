/*
 * Loads a series of model paths through a factory that records what it is asked for. Setting a
 * path that is already loaded must not load it again, while a path whose load failed must be tried
 * again.
 */
#include "tracking/controllers/search_engines.h"

#include <gmock/gmock.h>

#include "support/scripted_trackers.h"

namespace vexa {
namespace {

struct CountedEngines : scripted::Engines {
    std::shared_ptr<vexa::Detector> makeYolov3Detector(const std::string& path,
                                                       const Yolov3DetectionConfig& config,
                                                       EngineType engine) const override {
        loads.push_back(path);
        return Engines::makeYolov3Detector(path, config, engine);
    }

    mutable std::vector<std::string> loads;
};

TEST(SearchEngines, LoadAModelOnceUnlessItFails) {
    const CountedEngines factory;
    SearchEngines engines(factory);
    // Makes "a" fail, so its two rounds give two entries in loads, while "b" gives one.
    factory.detector("a").status = 20;
    for (const char* path : {"a", "a", "b", "b", "c"}) {
        engines.set(SearchEngines::DetectorModel{.path = path});
        EXPECT_EQ(engines.load(), path[0] == 'a' ? 1 : 0);
    }
    EXPECT_THAT(factory.loads, testing::ElementsAre("a", "a", "b", "c"));
}

}  // namespace
}  // namespace vexa
