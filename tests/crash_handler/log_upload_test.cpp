/*
 * Checks the parts of the log upload one by one: how annotations become settings, when a failed
 * request is repeated and after what pause, and that unusable credentials never lead to a put. The
 * first two need no server; the uploader talks to the simulated cloud, whose recorded requests
 * show what it tried.
 */
#include <gmock/gmock.h>

#include "crash_handler/upload/oss_export_uploader.h"
#include "crash_handler/upload/user_retry_strategy.h"
#include "support/cloudsim.h"
#include "support/scratch_pc.h"

using namespace crashpad;
using namespace std::chrono_literals;
using namespace testing;

namespace {

HandlerUploadConfig loaded(const Annotations& annotations) {
    HandlerUploadConfig config;
    config.LoadFromAnnotations(annotations);
    return config;
}

TEST(HandlerUploadConfig, TakesOnlyWhatItUnderstands) {
    const ScratchPc pc;
    for (const char* almost : {"TRUE", "1", "true ", ""})
        EXPECT_FALSE(loaded({{"kor_enable_sentry", almost}}).enable_sentry) << almost;
    // Leading digits count and the rest is ignored. Text without a number and one beyond the range
    // of int both give the default, 5; 4294967297 must not wrap round to 1.
    const std::pair<const char*, int> numbers[] = {
        {"7x", 7}, {" -2", -2}, {"+0", 0}, {"x", 5}, {"4294967297", 5}};
    for (const auto& [text, number] : numbers)
        EXPECT_EQ(loaded({{"upload_oss_retry_times", text}}).oss_retry_times, number) << text;
    // Any number but zero switches it on, even a negative one.
    EXPECT_TRUE(loaded({{"enable_crash_event_origin", "-3"}}).enable_crash_event);
    EXPECT_FALSE(loaded({{"kor_sys_locale", "chinese"}}).is_china);

    pc.write("pc/services.ini", "[china]\nopen_api=https://a\n[other]\nopen_api=https://a\n");
    EXPECT_EQ(loaded({}).request_upload_url, "https://a/app/service/common/info");
    // An annotation that is present but empty still overrides the address from the services file.
    EXPECT_EQ(loaded({{"oss_request_upload_url", ""}}).request_upload_url, "");
}

// The 1000 retries asked for are cut to 10, so attempt 9 may be repeated and 10 may not. The pause
// doubles each time: 300 ms × 2⁴ = 4800 ms, and it ends at 60 s.
TEST(UserRetryStrategy, TriesAgainWhatMayPassAndWithinBounds) {
    const UserRetryStrategy strategy(300ms, 1000);
    for (const int status : {500, 598, 200007, 200028, 200056})
        EXPECT_TRUE(strategy.shouldRetry({.status = status}, 0)) << status;
    for (const int status : {0, 403, 404, 599, 200060})
        EXPECT_FALSE(strategy.shouldRetry({.status = status}, 0)) << status;
    // A 403 is normally final, but a wrong clock is an exception, recognised by the message.
    EXPECT_TRUE(strategy.shouldRetry({.status = 403, .message = "a RequestTimeTooSkewed b"}, 9));
    EXPECT_FALSE(strategy.shouldRetry({.status = 503}, 10));
    EXPECT_FALSE(UserRetryStrategy(300ms, 0).shouldRetry({.status = 503}, 0));
    EXPECT_EQ(strategy.pause({}, 4), 4800ms);
    EXPECT_EQ(strategy.pause({}, 40), 60s);
}

TEST(OssExportUploader, PutsNothingWithoutAWholeCredential) {
    const ScratchPc pc;
    const Cloudsim cloud;
    const HandlerUploadConfig config = loaded({{"kor_sys_locale", "Chinese"}});
    const EventTrack events(config);
    OssExportUploader uploader(config, events);
    // An unfinished reply that each case completes with one flaw: no region, an empty token, or a
    // region that is a number.
    const std::string most =
        R"({"data":{"accessKeyId":"a","accessKeySecret":"b","bucket":"c","key":"d","url":"",)"
        R"("endpoint":"127.0.0.1:1",)";
    const std::vector<std::string> replies{"[]", R"({"data":7})", most + R"("securityToken":"t"}})",
                                           most + R"("securityToken":"","region":"r"}})",
                                           most + R"("securityToken":"t","region":1}})"};
    for (const std::string& reply : replies) {
        Cloudsim::set({"reply.credentials=" + reply});
        EXPECT_FALSE(uploader.SendTaskToOss({})) << reply;
    }
    EXPECT_THAT(Cloudsim::requests("events"), SizeIs(replies.size())) << "none tells of a put";
    // Each bad reply is asked for three times before the uploader gives up.
    EXPECT_THAT(Cloudsim::requests("credentials"), SizeIs(3 * replies.size()));
    EXPECT_THAT(Cloudsim::requests("credentials").at(0)["body"].get<std::string>(), HasSubstr(R"("CN")"));
}

}  // namespace
