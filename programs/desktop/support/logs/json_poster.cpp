/*
 * Sends JSON posts with a transfer time-out and aborts the open ones on a stop.
 */
#include "desktop/support/logs/json_poster.h"

#include "desktop/common/net_work_manager.h"
#include "platform/system/answer_time.h"

namespace Webcam {

JsonPoster::JsonPoster(const std::stop_token& stop)
    : onStop_(stop,
              [this] { QMetaObject::invokeMethod(this, &JsonPoster::abortAll, Qt::QueuedConnection); }) {
    const auto limit = platform::clock::onMachine(platform::clock::forAnswer(NetWorkManager::kTimeout));
    setTransferTimeout(static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(limit).count()));
    setAutoDeleteReplies(true);
}

void JsonPoster::send(const QString& url, const QByteArray& json) {
    QNetworkRequest request(QUrl(url, QUrl::TolerantMode));
    NetWorkManager::RequestOptions options{.request = &request, .is_https = url.startsWith("https")};
    NetWorkManager::SetRequestHeaders(options);
    NetWorkManager::limited(post(request, json));
}

void JsonPoster::abortAll() {
    // Open replies are children of their manager. Aborting one still emits its `finished`, so the
    // sender hears of it.
    for (QNetworkReply* reply : findChildren<QNetworkReply*>())
        reply->abort();
}

}  // namespace Webcam
