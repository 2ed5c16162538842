/*
 * Uploads a small content to a simulated storage service and checks what arrives there and which
 * code a failure gives. Each test changes the credential or the simulator, calls put and then
 * looks at the recorded requests. The fixture's simulator has to be up before the credential is
 * filled, since its endpoint is looked up there.
 */
#include "diagnostics/storage/oss_client.h"

#include <gmock/gmock.h>

#include "foundation/services_file.h"
#include "platform/system/clock.h"
#include "support/cloudsim.h"
#include "support/eventually.h"
#include "support/scratch_pc.h"

using namespace testing;

namespace {

class OssClientTest : public Test {
protected:
    /// The error's code; "stored" without one.
    std::string put(const oss::OssUploadParam& credential, const std::stop_token& stop = {}) const {
        std::istringstream content("content");
        const auto error =
            oss::PutObject(credential, content, {.extraCaFile = services_file::extraCaFile()}, stop);
        return error ? error->code : "stored";
    }

    ScratchPc pc_;
    Cloudsim cloud_;
    // The key has a space, letters beyond ASCII, and the signs that would start a query or a
    // fragment in an address if they weren't escaped.
    oss::OssUploadParam credential_{.accessKeyId = "simulated-key-id",
                                    .accessKeySecret = "simulated-key-secret",
                                    .securityToken = "simulated-security-token",
                                    .bucket = "logs",
                                    .endpoint = services_file::regional("open_api"),
                                    .key = "a b/日志?#.zip"};
};

TEST_F(OssClientTest, StoresOverHttpsWithoutSendingTheSecret) {
    // Removes the "s" of "https".
    credential_.endpoint.erase(4, 1);  // The service names a plain address.
    EXPECT_EQ(put(credential_), "stored");
    const auto request = Cloudsim::requests("storage").at(0);
    EXPECT_EQ(request["path"], "/logs/" + credential_.key);
    EXPECT_EQ(request["body"], "content");
    EXPECT_THAT(request.dump(), Not(HasSubstr(credential_.accessKeySecret)));
    // The refusal shows that the signature depends on the secret, though the secret itself isn't
    // sent.
    credential_.accessKeySecret = "another";
    EXPECT_EQ(put(credential_), "SignatureDoesNotMatch");
}

TEST_F(OssClientTest, SendsNothingWhereItShouldNot) {
    using Param = oss::OssUploadParam;
    const std::tuple<std::string Param::*, const char*, const char*> cases[] = {
        {&Param::endpoint, "", "ValidateError"},
        {&Param::endpoint, "user@127.0.0.1/x", "ValidateError"},
        {&Param::bucket, "other.example/", "ValidateError"},
        {&Param::securityToken, "t\r\nX-Other: 1", "ClientError:200043"}};
    for (const auto& [field, value, code] : cases) {
        // A fresh copy per case, so exactly one field is wrong each time. The line break in the
        // token would otherwise start a header of its own.
        Param changed = credential_;
        changed.*field = value;
        EXPECT_EQ(put(changed), code) << value;
    }
    Cloudsim::set({"certificate=wrong"});
    EXPECT_EQ(put(credential_), "ClientError:200060");
    // Covers all the cases above: they failed before any request was recorded.
    EXPECT_THAT(Cloudsim::requests(), IsEmpty());
}

TEST_F(OssClientTest, AServerThatNeverAnswersHoldsNobody) {
    Cloudsim::set({"fail.storage=hang"});
    std::jthread putting(
        [&](const std::stop_token& stop) { EXPECT_EQ(put(credential_, stop), "ClientError:200042"); });
    // The stop has to hit a transfer that is under way, so the request must have arrived.
    EXPECT_TRUE(eventually([] { return !Cloudsim::requests("storage").empty(); }));
    // Assigning an empty thread asks the old one to stop and joins it, so its check is done before
    // the next line.
    putting = {};
    // Makes the clock run faster, so the second call, which nobody stops, reaches its time limit
    // soon.
    const platform::clock::Faster faster(30);
    EXPECT_EQ(put(credential_), "ClientError:200028");
}

}  // namespace
