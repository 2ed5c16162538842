/*
 * Sends real requests through NetWorkManager to a simulated cloud and checks both ends: the error
 * that the reply finishes with and the request that the cloud has received. A test starts a
 * request and passes the reply to errorOf() or sent(), which run the event loop until it finishes.
 * Settings of the cloud are changed between requests to bring about large, failing or hanging
 * answers.
 */
#include "desktop/common/net_work_manager.h"

#include <QSignalSpy>

#include <gmock/gmock.h>

#include "desktop/common/report_context.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "foundation/services_file.h"
#include "support/cloudsim.h"
#include "support/scratch_pc.h"

using namespace std::chrono_literals;
using namespace Webcam;
using testing::HasSubstr;
using testing::Not;

namespace {

class WebClient : public testing::Test {
protected:
    // Must get the reply straight after the request was made: a signal that came before the spy
    // isn't seen, and the wait would then run its full 30 seconds and fail.
    static QNetworkReply::NetworkError errorOf(QNetworkReply* reply) {
        EXPECT_TRUE(QSignalSpy(reply, &QNetworkReply::finished).wait(30000));
        return reply->error();
    }
    // Takes the newest request that the cloud knows, so requests must be made and finished one at
    // a time.
    static nlohmann::json sent(QNetworkReply* reply) {
        errorOf(reply);
        return Cloudsim::requests().back();
    }

    ScratchPc pc_;
    Cloudsim cloud_;
    NetWorkManager web_;
    // Last of the members, so the services file is read once the scratch PC and the cloud are set
    // up.
    QString page_ = QString::fromStdString(services_file::common("common_api")) + "/support/page";
};

TEST_F(WebClient, NamesWhatTheOptionsAskForAndKeepsTheLoginOutOfTheLog) {
    qelog::OpenLogFile(pc_.folder() / "log", false);
    // The serial number holds a line break, which would begin a header of its own if it were sent
    // as it is.
    NetWorkManager::RequestOptions camera{
        .firmware_version = "v1", .device_serial = "S\r\nX-Evil: 1", .is_firmware_request = true};
    nlohmann::json request = sent(web_.Get(page_, {{"b", "1&c=2"}, {"a", "0"}}, camera, 30s));
    // The "&" and "=" in the value must arrive as part of it and not as a third parameter.
    EXPECT_EQ(request["query"], nlohmann::json({{"a", "0"}, {"b", "1&c=2"}}));
    EXPECT_EQ(request["headers"]["x-client-id"], Helper::GetHostUUID().toStdString());
    EXPECT_EQ(request["headers"]["x-firmware-version"], "v1");
    // A Get has no body and so no content type, and these options don't ask for the user's token.
    for (const char* absent : {"content-type", "x-user-token", "x-evil"})
        EXPECT_FALSE(request["headers"].contains(absent)) << absent;

    NetWorkManager::RequestOptions user{.pc_token = "secret-token", .use_pc_token = true};
    EXPECT_EQ(sent(web_.Get(page_, user, 30s))["headers"]["x-user-token"], "secret-token");
    // The options are used for several requests, so a call must not leave its own request in them.
    EXPECT_EQ(user.request, nullptr);
    request = sent(web_.Post(page_, QJsonObject{{"words", "secret-words"}}, user, 30s));
    EXPECT_EQ(request["headers"]["content-type"], "application/json");
    // The indented form that QJsonDocument writes by default, including the line end.
    EXPECT_EQ(request["body"], "{\n    \"words\": \"secret-words\"\n}\n");

    QNetworkRequest own;
    // The caller's own content type must win over the default, while the token from the options is
    // still added. The request has to live as long as the options point to it.
    own.setRawHeader("Content-Type", "text/own");
    user.request = &own;
    request = sent(web_.Post(page_, QByteArray("bytes"), user, 30s));
    EXPECT_EQ(request["headers"]["content-type"], "text/own");
    EXPECT_EQ(request["headers"]["x-user-token"], "secret-token");
    // The log may name the header but not its value. "secret" is part of both the token and the
    // posted words, so one check covers the two.
    EXPECT_THAT(*files::read(pc_.folder() / "log"),
                AllOf(HasSubstr("X-User-Token: "), Not(HasSubstr("secret"))));
}

TEST_F(WebClient, DownloadsOnlyOverHttpsAndUpToTheLimit) {
    const QString unsafe = QString::fromStdString(services_file::common("help")) + "/support/page";
    ASSERT_TRUE(unsafe.startsWith("http://"));
    EXPECT_EQ(errorOf(web_.download(unsafe, 1000, 30s)), QNetworkReply::ProtocolUnknownError);
    // Refused before a connection was made, not after the answer came.
    EXPECT_TRUE(Cloudsim::requests().empty());
    // The limit itself is still allowed: 1000 bytes pass a limit of 1000 and break one of 999.
    Cloudsim::set({"reply.website=" + std::string(1000, 'x')});
    EXPECT_EQ(errorOf(web_.download(page_, 1000, 30s)), QNetworkReply::NoError);
    EXPECT_EQ(errorOf(web_.download(page_, 999, 30s)), QNetworkReply::OperationCanceledError);
    // A plain Get names no limit but has one: an answer of 2 MiB is cancelled.
    pc_.write("pc/cloud/settings/reply.website", std::string(2 << 20, 'x'));
    EXPECT_EQ(errorOf(web_.Get(page_, 30s)), QNetworkReply::OperationCanceledError);
}

TEST_F(WebClient, EveryRequestEnds) {
    EXPECT_EQ(errorOf(web_.Get(page_, 30s)), QNetworkReply::NoError);
    Cloudsim::set({"certificate=wrong"});
    EXPECT_EQ(errorOf(web_.Get(page_, 30s)), QNetworkReply::SslHandshakeFailedError);
    // The one request is that of the first call. The handshake failed before the second could be
    // sent.
    EXPECT_EQ(Cloudsim::requests().size(), 1) << "nothing was sent to the impostor";
    Cloudsim::set({"certificate=", "fail.website=hang"});
    // The answer never comes, so the request's own limit of 300 ms has to end it, long before
    // errorOf() gives up.
    EXPECT_EQ(errorOf(web_.Get(page_, 300ms)), QNetworkReply::OperationCanceledError);
    cloud_.goDown();
    EXPECT_EQ(errorOf(web_.Get(page_, 30s)), QNetworkReply::ConnectionRefusedError);
}

}  // namespace
