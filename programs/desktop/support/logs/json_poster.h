#pragma once

#include <QNetworkAccessManager>
#include <functional>
#include <stop_token>

namespace Webcam {

/// How the maker's services know this program's uploads.
inline constexpr char kProductWord[] = "ostrel";

/// Posts JSON from the thread that it was made in. Every request finishes: it is aborted when nothing moves
/// for half a minute, and at once when another thread requests the stop.
class JsonPoster : public QNetworkAccessManager {
public:
    explicit JsonPoster(const std::stop_token& stop);

    /// The outcome comes with finished(), after which the reply is released.
    void send(const QString& url, const QByteArray& json);

private:
    void abortAll();

    const std::stop_callback<std::function<void()>> onStop_;
};

}  // namespace Webcam
