#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <thread>
#include <utility>
#include <vector>

#include <pulse/pulseaudio.h>

#include "platform/system/clock.h"
#include "platform/system/process.h"
#include "platform/system/thread_name.h"

namespace platform::pulse {

inline constexpr std::chrono::seconds kAnswerTime{2};

/// A connection to the sound server. One thread at a time uses it; answers arrive only while it waits.
class Server {
public:
    using Clock = std::chrono::steady_clock;

    /// Null without a server.
    static std::unique_ptr<Server> connect() {
        std::unique_ptr<Server> server(new Server);
        const int answer = pa_context_connect(server->context_, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr);
        const auto state = [&] { return pa_context_get_state(server->context_); };
        if (answer < 0 || !server->wait(kAnswerTime, [&] {
                return state() == PA_CONTEXT_READY || !PA_CONTEXT_IS_GOOD(state());
            })) {
            return nullptr;
        }
        return state() == PA_CONTEXT_READY ? std::move(server) : nullptr;
    }
    ~Server() {
        pa_context_disconnect(context_);
        pa_context_unref(context_);
        pa_mainloop_free(loop_);
    }

    pa_context* context() const { return context_; }

    /// Waits until the condition holds; false when it doesn't in time.
    template <class Condition>
    bool wait(Clock::duration time, Condition condition) {
        const auto end = Clock::now() + time;
        while (!condition()) {
            const auto left = std::chrono::duration_cast<std::chrono::microseconds>(end - Clock::now());
            // When the time is up, what has arrived already still counts.
            const bool goOn = left.count() > 0 ? turn(left) : pa_mainloop_iterate(loop_, 0, nullptr) > 0;
            if (!goOn) return condition();
        }
        return true;
    }

    /// Waits for one event at most; false when the connection can't go on.
    bool turn(std::chrono::microseconds time) {
        return pa_mainloop_prepare(loop_, static_cast<int>(time.count())) >= 0 &&
               pa_mainloop_poll(loop_) >= 0 && pa_mainloop_dispatch(loop_) >= 0 &&
               PA_CONTEXT_IS_GOOD(pa_context_get_state(context_));
    }

    /// Waits for a request to be answered in full.
    bool finish(pa_operation* operation) {
        if (!operation) return false;
        const bool done =
            wait(kAnswerTime, [&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; }) &&
            pa_operation_get_state(operation) == PA_OPERATION_DONE;
        if (!done) pa_operation_cancel(operation);
        pa_operation_unref(operation);
        return done;
    }

    /// Ends another thread's waiting.
    void wakeUp() { pa_mainloop_wakeup(loop_); }

private:
    Server() : context_(pa_context_new(pa_mainloop_get_api(loop_), ownProgramFile().filename().c_str())) {}

    pa_mainloop* const loop_ = pa_mainloop_new();
    pa_context* const context_;
};

/// Hears of the server's events on a thread of its own, also after the server has been started anew.
class Subscription {
public:
    using OnEvent =
        std::function<void(Server& server, pa_subscription_event_type_t event, std::uint32_t index)>;
    /// The first event of a server that has replaced a lost one. All streams of the lost one are dead.
    static constexpr auto kNewServer =
        static_cast<pa_subscription_event_type_t>(PA_SUBSCRIPTION_EVENT_SERVER | PA_SUBSCRIPTION_EVENT_NEW);

    Subscription(std::unique_ptr<Server> server, pa_subscription_mask_t events, OnEvent onEvent)
        : server_(std::move(server)), mask_(events), onEvent_(std::move(onEvent)) {
        subscribe();
        thread_ = std::jthread(std::bind_front(&Subscription::run, this));
    }

private:
    static void receive(pa_context*, pa_subscription_event_type_t event, std::uint32_t index, void* self) {
        static_cast<Subscription*>(self)->events_.emplace_back(event, index);
    }
    void subscribe() {
        pa_context_set_subscribe_callback(server_->context(), receive, this);
        server_->finish(pa_context_subscribe(server_->context(), mask_, nullptr, nullptr));
    }
    void run(const std::stop_token& stop) {
        nameThisThread("sound events");
        listen(stop);
        while (clock::sleep(std::chrono::seconds(1), stop)) {
            server_ = Server::connect();
            if (!server_) continue;
            events_ = {{kNewServer, PA_INVALID_INDEX}};
            subscribe();
            listen(stop);
        }
    }
    /// Returns when the server is lost, or at the stop.
    void listen(const std::stop_token& stop) {
        const std::stop_callback wake(stop, [this] { server_->wakeUp(); });
        do {
            // The receiver may ask the server, which brings further events.
            while (!events_.empty() && !stop.stop_requested()) {
                for (const auto& [event, index] : std::exchange(events_, {}))
                    onEvent_(*server_, event, index);
            }
        } while (!stop.stop_requested() && server_->turn(std::chrono::seconds(1)));
    }

    std::unique_ptr<Server> server_;
    const pa_subscription_mask_t mask_;
    const OnEvent onEvent_;
    std::vector<std::pair<pa_subscription_event_type_t, std::uint32_t>> events_;
    std::jthread thread_;
};

}  // namespace platform::pulse
