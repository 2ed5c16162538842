/*
 * Asks nm for the symbols of the built program and looks there for the vtables of each registered
 * tracker's algorithm and controller.
 */
#include <typeinfo>

#include <gtest/gtest.h>

#include "platform/system/folders.h"
#include "support/command_output.h"
#include "tracking/controllers/plane_tracker.h"
#include "tracking/registry/tracker_registry.h"

/// Nothing in the program calls them, so the linker could have left them out.
TEST(DesktopProgram, HoldsEveryTracker) {
    const std::string symbols =
        commandOutput("nm --defined-only " + (platform::folders::program() / "OstrelZeruzezera").string());
    for (const vexa::TrackerKind& kind : vexa::TrackerRegistry::kinds()) {
        const std::shared_ptr<vexa::TrackerAlgorithm> algorithm = kind.makeAlgorithm();
        const auto controller = kind.makeController(algorithm, vexa::EngineFactory::real());
        const vexa::TrackerAlgorithm& itsAlgorithm = *algorithm;
        const vexa::PlaneTracker& itsController = *controller;
        // Through a reference to a polymorphic object, typeid gives the actual class. A class
        // vexa::Foo is named N4vexa3FooE, its vtable _ZTVN4vexa3FooE; the line break keeps longer
        // names from matching.
        for (const char* name : {typeid(itsAlgorithm).name(), typeid(itsController).name()})
            EXPECT_NE(symbols.find(std::string("_ZTV") + name + '\n'), std::string::npos) << name;
    }
}
