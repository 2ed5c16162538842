#pragma once

#include <memory>
#include <stop_token>
#include <string>
#include <thread>

#include "cloudsim/certificate.h"
#include "cloudsim/faults.h"
#include "cloudsim/journal.h"
#include "cloudsim/route.h"

namespace httplib {
class Server;
struct Request;
struct Response;
}  // namespace httplib

/// Below this path the same routes stand for the maker's test servers.
inline constexpr char kTestServerPath[] = "/test";

/// Answers the routes on one port of the loopback address, while it lives.
class Server {
public:
    struct Tls {
        Certificate trusted;
        Certificate wrong;  ///< Shown while the setting "certificate" says "wrong".
    };

    /// Plain HTTP without `tls`. The port is that of the last run if it is free, so that a program that was
    /// told the address finds the server again.
    Server(const Routes& routes, Journal& journal, const Tls* tls);
    ~Server();

    [[nodiscard]] bool listens() const { return port_ > 0; }
    [[nodiscard]] std::string origin() const;

private:
    void bind();
    void serve(const httplib::Request& incoming, httplib::Response& response);
    void send(Reply reply, const Faults& faults, httplib::Response& response);

    const Routes& routes_;
    Journal& journal_;
    std::string scheme_;
    std::unique_ptr<httplib::Server> http_;
    int port_ = 0;
    std::stop_source ending_;  ///< Lets requests go that were ordered to wait.
    std::jthread listener_;
};
