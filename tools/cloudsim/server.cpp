/*
 * Serves a table of routes over HTTP or HTTPS on the loopback address and spoils the answers as
 * ordered. Each request is matched to a route, answered through the faults of that route's
 * service, entered in the journal, delayed and only then sent. Requests run side by side on the
 * pool's threads and share the routes, the journal and the stop source, which ends their waits
 * when the server goes.
 */
#include "cloudsim/server.h"

#include <regex>

#include <httplib.h>

#include "cloudsim/store.h"
#include "foundation/files.h"
#include "foundation/number.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace {

using namespace std::chrono_literals;

constexpr char kLoopback[] = "127.0.0.1";
/// Requests that hang keep a thread each.
constexpr std::size_t kThreads = 32;
constexpr std::size_t kPiecesPerSecond = 20;

// Runs during the handshake, so a changed setting counts for the next connection. If either file
// can't be loaded, the result is 0 and OpenSSL gives up the handshake.
int chooseCertificate(SSL* connection, void* choices) {
    const auto& tls = *static_cast<const Server::Tls*>(choices);
    const Certificate& shown = store::setting("certificate") == "wrong" ? tls.wrong : tls.trusted;
    return SSL_use_certificate_file(connection, shown.file.c_str(), SSL_FILETYPE_PEM) == 1 &&
           SSL_use_PrivateKey_file(connection, shown.keyFile.c_str(), SSL_FILETYPE_PEM) == 1;
}

std::unique_ptr<httplib::Server> makeHttp(const Server::Tls* tls) {
    if (!tls) return std::make_unique<httplib::Server>();
    return std::make_unique<httplib::SSLServer>([tls](SSL_CTX& context) {
        SSL_CTX_set_cert_cb(&context, chooseCertificate, const_cast<Server::Tls*>(tls));
        // A resumed session would show no certificate.
        SSL_CTX_set_num_tickets(&context, 0);
        return true;
    });
}

Request toRequest(const httplib::Request& incoming) {
    Request request{.method = incoming.method,
                    .path = incoming.path,
                    .query = {incoming.params.begin(), incoming.params.end()},
                    .body = incoming.body};
    for (const auto& [name, value] : incoming.headers) {
        // The library adds the connection's two ends as headers.
        if (!name.starts_with("REMOTE_") && !name.starts_with("LOCAL_"))
            request.headers[text::lowerCase(name)] = value;
    }
    for (const auto& [name, part] : incoming.files)
        request.form.push_back({.name = name, .fileName = part.filename, .content = part.content});
    return request;
}

/// Also fills in what the route's pattern has matched.
const Route& findRoute(const Routes& routes, Request& request) {
    // Static, since findRoute() returns a reference to it.
    static const Route kUnknown{.service = "unknown", .answer = [](const Request&) {
                                    return Reply{.status = 404, .type = "text/plain", .body = "Not Found"};
                                }};
    const std::string method = request.method == "HEAD" ? "GET" : request.method;
    for (const Route& route : routes) {
        // The groups point into request.path, so the path must stay as it is until they are
        // copied. The first route in the list that fits wins.
        std::smatch groups;
        if (route.method != method || !std::regex_match(request.path, groups, std::regex(route.pattern)))
            continue;
        // Group 0 is the whole path and is left out: "/logs/(.+)" on "/logs/a/b.zip" gives
        // matched[0] = "a/b.zip".
        request.matched.assign(groups.begin() + 1, groups.end());
        return route;
    }
    return kUnknown;
}

}  // namespace

// Keeps references to the routes and the journal, and the pointer `tls` for later handshakes, so
// all three must outlive the server. If no port can be bound, no thread is started and listens()
// is false.
Server::Server(const Routes& routes, Journal& journal, const Tls* tls)
    : routes_(routes), journal_(journal), scheme_(tls ? "https" : "http"), http_(makeHttp(tls)) {
    const httplib::Server::Handler handler = std::bind_front(&Server::serve, this);
    http_->Get(".*", handler).Post(".*", handler).Put(".*", handler);
    http_->new_task_queue = [] { return new httplib::ThreadPool(kThreads); };
    http_->set_keep_alive_max_count(1);  // So each request sees the certificate that is ordered now.
    http_->set_tcp_nodelay(true);
    // The library's default would let the servers of two simulated PCs share one port.
    http_->set_socket_options([](socket_t socket) {
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    });
    bind();
    if (!listens()) return;
    listener_ = std::jthread([this] {
        platform::nameThisThread(scheme_);  // The library's threads inherit it.
        http_->listen_after_bind();
    });
    while (!http_->is_running())  // Until then it couldn't be stopped.
        std::this_thread::sleep_for(1ms);
}

Server::~Server() {
    // Must come before listener_ is joined, which happens first among the members as it is the
    // last one: a request that still slept would hold up the end of the pool.
    ending_.request_stop();
    http_->stop();
}

std::string Server::origin() const {
    return scheme_ + "://" + kLoopback + ":" + std::to_string(port_);
}

void Server::bind() {
    const std::filesystem::path portFile = store::folder() / (scheme_ + ".port");
    const auto last = text::number<int>(files::read(portFile).value_or(""));
    // Without a remembered port, or with one that is taken, the system chooses. If that fails too,
    // the file keeps its old number.
    port_ = last && http_->bind_to_port(kLoopback, *last) ? *last : http_->bind_to_any_port(kLoopback);
    if (listens()) files::replace(portFile, std::to_string(port_));
}

void Server::serve(const httplib::Request& incoming, httplib::Response& response) {
    Request request = toRequest(incoming);
    request.origin = origin();
    const bool toTestServer = request.path.starts_with(std::string(kTestServerPath) + "/");
    // "/test/v2/event/json" is matched and entered as "/v2/event/json"; the flag tells the journal
    // where it came in.
    if (toTestServer) request.path.erase(0, std::strlen(kTestServerPath));
    const Route& route = findRoute(routes_, request);
    const Faults faults = Faults::nextOf(route.service);
    Reply reply = faults.answer(route, request);
    // Entered before the wait, so that a request that hangs is already listed.
    journal_.add(request, route.service, toTestServer, reply.status);
    platform::clock::sleep(faults.hangs() ? 1h : faults.delay, ending_.get_token());
    send(std::move(reply), faults, response);
}

void Server::send(Reply reply, const Faults& faults, httplib::Response& response) {
    response.status = reply.status;
    if (reply.body.empty() || (!faults.breaksOff() && faults.bytesPerSecond == 0)) {
        response.set_content(reply.body, reply.type);
        return;
    }
    const std::size_t size = reply.body.size();
    // An answer that breaks off still announces its full size: of 1000 bytes it sends 500, then
    // the provider returns false and the connection ends.
    const std::size_t end = faults.breaksOff() ? size / 2 : size;
    // 1000 bytes per second give pieces of 1000 / 20 + 1 = 51 bytes, one every 50 ms. The 1 keeps
    // a piece from being empty at rates below 20.
    const std::size_t piece = faults.bytesPerSecond ? faults.bytesPerSecond / kPiecesPerSecond + 1 : size;
    // The library calls this after send() has returned, so it owns the body.
    response.set_content_provider(size, reply.type,
                                  [body = std::move(reply.body), end, piece, stop = ending_.get_token()](
                                      std::size_t sent, std::size_t, httplib::DataSink& sink) {
                                      return sent < end &&
                                             platform::clock::sleep(1000ms / kPiecesPerSecond, stop) &&
                                             sink.write(body.data() + sent, std::min(piece, end - sent));
                                  });
}
