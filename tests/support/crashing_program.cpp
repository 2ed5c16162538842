// crashing_program HOW OPTIONS: starts crashpad_handler with the options, and then fails as it is told.
#include <csignal>
#include <cstring>
#include <future>
#include <stdexcept>
#include <thread>

#include <pthread.h>

#include "diagnostics/client/crashpad_client.h"
#include "platform/system/crash_link.h"
#include "platform/system/thread_name.h"

namespace {

int* volatile nowhere = reinterpret_cast<int*>(16);  // A sanitizer would catch a null pointer first.
// Volatile, so that the loops read it anew and the compiler can't take the recursion for endless.
volatile bool goesOn = true;

// Not inlined, so that the function keeps a frame of its own in the backtrace.
[[gnu::noinline]] void writeToNowhere() {
    *nowhere = 1;
}

[[gnu::noinline]] void throwUncaught() {
    throw std::runtime_error("nobody catches this");
}

[[gnu::noinline]] int callForEver(int depth) {
    // The volatile local and the addition after the call keep a frame on the stack at each depth;
    // a tail call would become a loop and never overflow.
    volatile int onTheStack = depth;
    return goesOn ? callForEver(depth + 1) + onTheStack : 0;
}

[[gnu::noinline]] void standBy(std::promise<void>& started) {
    platform::nameThisThread("bystander");
    // Signalled after the naming, so main() can't let the program crash before the thread has its
    // name.
    started.set_value();
    while (goesOn)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

/// An entry without a key, one that is too long, and more than there is room for.
void annotateTooMuch() {
    platform::crash::annotate(
        {{"", "no key"}, {"kor_process_name", "first"}, {"long", std::string(300, 'x')}});
    // Seventy entries, from 100 to 169.
    for (int number = 100; number < 170; ++number)
        platform::crash::annotate({{"filler" + std::to_string(number), "x"}});
    // Uses a key from the first call again, now that the fillers have been added: its value has to
    // change from "first" to "crasher".
    platform::crash::annotate({{"kor_process_name", "crasher"}});
}

/// The thread's stack is the first half of a block of the heap.
void failBelowPrivateData() {
    constexpr std::size_t kHalf = 1 << 20;
    auto* const block = new char[2 * kHalf];
    // The stack grows down from the middle of the block, so these bytes begin right above its top.
    // A dump that reads past the stack would contain them.
    std::memset(block + kHalf, '#', kHalf);
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstack(&attributes, block, kHalf);
    pthread_t thread{};
    pthread_create(
        &thread, &attributes, [](void*) -> void* { return writeToNowhere(), nullptr; }, nullptr);
    pthread_join(thread, nullptr);
}

void getSignalWhileAnnotating() {
    std::jthread annotating([] {
        while (goesOn)
            platform::crash::annotate({{"beyond the last entry", "x"}});
    });
    // Gives the loop time to get going. The signal goes to that thread, so it arrives during a
    // call of annotate() or between two.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    pthread_kill(annotating.native_handle(), SIGSEGV);
}

}  // namespace

int main(int count, char* arguments[]) {
    const std::string how = arguments[1];
    crashpad::CrashpadClient client;
    const auto options = crashpad::HandlerOptions::fromArguments({arguments + 2, arguments + count});
    const auto handler = platform::ownProgramFile().replace_filename("crashpad_handler");
    // The handler must be ready before anything fails.
    if (!client.StartHandler(handler, options.value()) || !client.WaitForHandlerStart()) return 1;
    if (how != "nameless") annotateTooMuch();

    std::promise<void> started;
    const std::jthread bystander(standBy, std::ref(started));
    started.get_future().wait();
    if (how == "write" || how == "nameless") std::jthread(writeToNowhere).join();
    // An exception that leaves a thread's function ends the whole program through std::terminate.
    if (how == "throw") std::jthread(throwUncaught).join();
    if (how == "overflow") callForEver(0);
    if (how == "private") failBelowPrivateData();
    if (how == "annotating") getSignalWhileAnnotating();
    if (how == "lag") platform::crash::dumpWithoutCrash();
    // Must come before the end of main(), where the bystander is joined; its loop watches nothing
    // else.
    goesOn = false;
}
