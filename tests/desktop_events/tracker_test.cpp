/*
 * Checks the way of an event from EventTracker to the service: it is written to a file, sent, and
 * taken out of the file once it is dealt with. The Tracker fixture runs the tracker against a
 * simulated service whose failures are set through Cloudsim, and reads the waiting file and the
 * arrived events to see where an event is. Consent in the settings decides whether an event is
 * recorded at all. EventOutbox, which keeps the waiting events, is also checked alone.
 */
#include "desktop/common/analytics/event_outbox.h"
#include "desktop/common/path_helper.h"
#include "desktop/common/report_context.h"
#include "desktop_events/arrived.h"
#include "foundation/files.h"
#include "platform/system/clock.h"
#include "support/running_program.h"

using namespace Webcam;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Members are destroyed in reverse order, so the tracker ends while its settings, the service and
// the folder still exist.
class Tracker : public testing::Test {
protected:
    // A second call destroys the earlier tracker and makes a new one over the same folder, which
    // stands for the next run of the program.
    void start() {
        events.emplace();
        events->Init();
    }
    // A missing file counts as empty, so both mean that nothing waits.
    static std::string waiting() {
        return files::read(PathHelper::GetTrackingDataCacheDir().toStdString() + "/events.jsonl")
            .value_or("");
    }
    [[nodiscard]] static bool arrive(std::size_t count) {
        return eventually([&] { return arrivedEvents().size() >= count; });
    }
    // Any request counts, also one that the service failed; arrive() counts only accepted events.
    [[nodiscard]] static bool isAsked() {
        return eventually([] { return !Cloudsim::requests("events").empty(); });
    }

    ScratchPc pc;
    Cloudsim cloud;
    const platform::clock::Faster faster{100};
    AppSettings settings;
    std::optional<EventTracker> events;
};

TEST(TrackEvent, KeepsTheTypesAndSortsTheKeys) {
    EXPECT_EQ(TrackEvent::ToJson({}), "null");
    EXPECT_EQ(
        TrackEvent::ToJson({{"whole", 1.0},
                            {"float", 0.1F},
                            {"Text", "人\"\n"},
                            {"list", QStringList{"a"}},
                            {"map", QVariantMap{{"n", -2}, {"on", true}}}}),
        R"({"Text":"人\"\n","float":0.10000000149011612,"list":["a"],"map":{"n":-2,"on":true},"whole":1.0})");
}

TEST_F(Tracker, SendsOnlyWhatHappenedWhileTheUserAgreed) {
    start();
    events->Report("before");
    EXPECT_EQ(waiting(), "");

    // The failing service keeps the event in the file, so that there is something to discard when
    // the user takes the consent back.
    Cloudsim::set({"fail.events=503"});
    settings.setEnableReportData(true);
    events->Report("taken_back");
    ASSERT_TRUE(isAsked());
    EXPECT_THAT(waiting(), HasSubstr("taken_back"));
    settings.setEnableReportData(false);
    events->Report("between");
    // Taking the consent back empties the file, and agreeing again must not bring those events
    // back.
    EXPECT_EQ(waiting(), "");

    Cloudsim::set({"fail.events="});
    settings.setEnableReportData(true);
    events->ReportEventWithCameraInfo("agreed");
    ASSERT_TRUE(arrive(1));
    EXPECT_THAT(arrivedNames(), ElementsAre("agreed"));
    const nlohmann::json event = arrivedEvents().at(0);
    EXPECT_EQ(event["params"].dump(), R"({"camera_model":"","camera_serial_number":""})");
    EXPECT_EQ(event["header"]["app_id"], "10000029");
    EXPECT_THAT(event["header"]["custom"].get<std::string>(), HasSubstr("pc_uuid"));
    EXPECT_EQ(event["user"]["user_unique_id"], Helper::GetHostUUID().toStdString());
}

TEST_F(Tracker, EventsWaitForTheServiceFromRunToRun) {
    settings.setEnableReportData(true);
    // The request gets no answer, so Terminate() has to give it up and leave the event for the
    // next run.
    Cloudsim::set({"fail.events=hang"});
    start();
    events->Report("first");
    QElapsedTimer ending;
    ending.start();
    events->Terminate();
    EXPECT_LT(ending.elapsed(), 10'000) << "it waited for the request's time-out";
    // A line that breaks off, as after a crash in the middle of writing. It must not cost the
    // whole event before it.
    std::ofstream(PathHelper::GetTrackingDataCacheDir().toStdString() + "/events.jsonl", std::ios::app)
        << R"({"event":"tor)";

    Cloudsim::set({"fail.events=503*2"});
    start();
    events->Report("second");
    ASSERT_TRUE(eventually([] { return testing::Value(arrivedNames(), testing::Contains("second")); }));
    // The event of the first run is looked for in the last request, after the service has failed
    // twice.
    EXPECT_THAT(Cloudsim::requests("events").back()["body"].get<std::string>(), HasSubstr("first"));
    EXPECT_TRUE(eventually([] { return waiting().empty(); }));
}

TEST_F(Tracker, ADocumentThatIsRefusedHoldsNothingUp) {
    settings.setEnableReportData(true);
    Cloudsim::set({"fail.events=400*1"});
    start();
    events->Report("refused");
    // The first document must be on its way before the next event is reported, or both could share
    // it and be refused together.
    ASSERT_TRUE(isAsked());
    events->Report("next");
    ASSERT_TRUE(arrive(1));
    EXPECT_THAT(arrivedNames(), ElementsAre("next"));
}

TEST_F(Tracker, ForwardsOnlyNamedEventsOfTheCamera) {
    settings.setEnableReportData(true);
    start();
    // Only the last has an object with text under "Name". The name becomes the event's name and is
    // taken out of the properties, which leaves the count.
    for (const char* json : {"", "{", "[1]", R"({"a":1})", R"({"Name":2})", R"({"Name":"wake","count":3})"})
        events->ReportFirmwareData(json);
    ASSERT_TRUE(arrive(1));
    EXPECT_THAT(arrivedNames(), ElementsAre("wake"));
    EXPECT_EQ(arrivedEvents().at(0)["params"].dump(), R"({"count":3})");
}

TEST(EventOutbox, DropsTheOldestWhenItIsFull) {
    const ScratchPc pc;
    EventOutbox outbox(pc.folder());
    // The numbers run from 0 to kCapacity + 1, which is two events more than fit.
    for (std::size_t number = 0; number <= EventOutbox::kCapacity + 1; ++number)
        outbox.append(std::array{event_service::Event{.name = std::to_string(number), .params = "null"}});
    // A second outbox over the same folder reads the file, so this also shows that the file was
    // cut down like the list in memory.
    const EventOutbox later(pc.folder());
    ASSERT_EQ(later.events().size(), outbox.events().size());
    EXPECT_LE(later.events().size(), EventOutbox::kCapacity);
    EXPECT_EQ(later.events().back().name, std::to_string(EventOutbox::kCapacity + 1));
}

}  // namespace
