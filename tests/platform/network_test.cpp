/*
 * Checks what the program learns about firewalls and network changes, and how it gets its ports
 * opened. networkAccess only looks, while letIn also asks for what is closed and gives the state
 * reached, with a command for the user where it has to be done by hand. A Firewall on a scratch
 * bus plays the service, facts.json plays a simulated PC, and the watch is tried in a process with
 * a network of its own.
 */
#include <future>
#include <semaphore>
#include <set>

#include <gmock/gmock.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>

#include "platform/linux/system/ufw.h"
#include "platform/system/network_access.h"
#include "platform/system/network_adapters.h"
#include "support/other_process.h"
#include "support/scratch_bus.h"
#include "support/scratch_pc.h"

using namespace platform;

namespace {

// The firewall below starts with 4711 open, so 4712 alone has to be asked for and named in the
// command.
const std::vector<std::uint16_t> kPorts{4711, 4712};

enum class User { Agrees, Refuses, Thinks };

/// The firewall service. It has one zone for all networks, with one of the ports open.
struct Firewall {
    explicit Firewall(User user) : user(user) {}

    // Any method other than the two queries counts as the wish to open a port. queryPort looks for
    // "zone port protocol" in open, for example "home 4712 tcp", and an agreed request adds that
    // text, so later queries find it.
    int answer(sd_bus_message* call, const std::string& method) {
        if (method == "getZoneOfInterface") return sd_bus_reply_method_return(call, "s", "home");
        const char *zone = "", *port = "", *protocol = "";
        sd_bus_message_read(call, "sss", &zone, &port, &protocol);
        const std::string wanted = std::string(zone) + ' ' + port + ' ' + protocol;
        if (method == "queryPort") return sd_bus_reply_method_return(call, "b", int(open.contains(wanted)));
        if (user == User::Refuses) return sd_bus_reply_method_errorf(call, SD_BUS_ERROR_ACCESS_DENIED, "no");
        // A promise can be set only once, so a Firewall that doesn't refuse takes a single
        // request. One closed port in kPorts makes just one.
        asked.set_value();
        // Handled, but without a reply: the caller keeps waiting, as it does while a user looks at
        // a password prompt.
        if (user == User::Thinks) return 1;
        open.insert(wanted);
        return sd_bus_reply_method_return(call, "s", zone);
    }

    const User user;
    std::set<std::string> open{"home 4711 tcp"};
    std::promise<void> asked;
    // Last member on purpose: it calls answer, which uses the members above, so they must be made
    // before it and destroyed after it.
    BusProgram program{"org.fedoraproject.FirewallD1", "/org/fedoraproject/FirewallD1",
                       std::bind_front(&Firewall::answer, this)};
};

TEST(NetworkAccess, IsOpenWhereNoFirewallRuns) {
    const ScratchPc pc;
    const ScratchBus bus(pc);
    EXPECT_EQ(networkAccess(kPorts, {}).state, NetworkAccess::Open);
    EXPECT_EQ(letIn(kPorts, {}).state, NetworkAccess::Open);
}

TEST(NetworkAccess, OpensWhatIsClosedWhenTheUserAgrees) {
    const ScratchPc pc;
    const ScratchBus bus(pc);
    const std::string command = "sudo firewall-cmd --zone=home --add-port=4712/tcp";
    {
        // Lives in a block of its own, so its bus name is given up before the next Firewall claims
        // the same one.
        const Firewall firewall(User::Refuses);
        const NetworkAccess refused = letIn(kPorts, {});
        EXPECT_EQ(refused.state, NetworkAccess::ByHand);
        EXPECT_EQ(refused.command, command);
    }
    const Firewall firewall(User::Agrees);
    const NetworkAccess before = networkAccess(kPorts, {});
    EXPECT_EQ(before.state, NetworkAccess::Closed);
    EXPECT_EQ(before.command, command);
    EXPECT_EQ(letIn(kPorts, {}).state, NetworkAccess::Open);
    EXPECT_THAT(firewall.open, testing::Contains("home 4712 tcp"));
    EXPECT_EQ(networkAccess(kPorts, {}).state, NetworkAccess::Open);
}

TEST(NetworkAccess, WaitsForAPasswordUntilItIsStopped) {
    const ScratchPc pc;
    const ScratchBus bus(pc);
    Firewall firewall(User::Thinks);
    std::stop_source stop;
    auto answer = std::async(std::launch::async, [&] { return letIn(kPorts, stop.get_token()).state; });
    // Waits until the request has reached the service, so that the stop hits letIn while it waits
    // for the answer and not before it has asked.
    firewall.asked.get_future().wait();
    stop.request_stop();
    EXPECT_EQ(answer.get(), NetworkAccess::ByHand);
}

TEST(NetworkAccess, KnowsTheOtherFirewallByItsSettings) {
    const ScratchPc pc;
    EXPECT_FALSE(ufwRuns(pc.folder() / "ufw.conf"));
    // The commented line must not count, nor does a file that isn't there.
    pc.write("ufw.conf", "# ENABLED=yes\nENABLED=no\n");
    EXPECT_FALSE(ufwRuns(pc.folder() / "ufw.conf"));
    pc.write("ufw.conf", "# comment\nENABLED=yes\nLOGLEVEL=low\n");
    EXPECT_TRUE(ufwRuns(pc.folder() / "ufw.conf"));
}

TEST(NetworkAccess, OfASimulatedPcIsAFact) {
    const ScratchPc pc;
    using enum NetworkAccess::State;
    // Looks first, then asks. With "refuses" this gives Closed and then ByHand.
    const auto beforeAndAfter = [] {
        const NetworkAccess::State before = networkAccess(kPorts, {}).state;
        return std::pair(before, letIn(kPorts, {}).state);
    };
    EXPECT_EQ(beforeAndAfter(), std::pair(Open, Open));
    pc.write("pc/facts.json", R"({"firewall": "refuses"})");
    EXPECT_EQ(beforeAndAfter(), std::pair(Closed, ByHand));
    pc.write("pc/facts.json", R"({"firewall": "by hand"})");
    EXPECT_EQ(beforeAndAfter(), std::pair(ByHand, ByHand));
    pc.write("pc/facts.json", R"({"firewall": "closed", "dark": true})");
    EXPECT_EQ(beforeAndAfter(), std::pair(Closed, Open));
    // The letIn of the call before has changed the fact for good, so even the first look now finds
    // Open.
    EXPECT_EQ(beforeAndAfter(), std::pair(Open, Open));
}

bool enterOwnNetwork() {
    // The new user namespace gives the process the rights over its new network, so no root is
    // needed.
    return unshare(CLONE_NEWUSER | CLONE_NEWNET) == 0;
}

bool startLoopBack() {
    // The socket carries no data; ioctl just needs one to reach the interface. A new network
    // starts with "lo" down, and raising it brings the new address.
    const int any = socket(AF_INET, SOCK_DGRAM, 0);
    ifreq change{.ifr_ifrn = {.ifrn_name = "lo"}, .ifr_ifru = {.ifru_flags = IFF_UP}};
    return ioctl(any, SIOCSIFFLAGS, &change) == 0;
}

TEST(NetworkWatch, HearsOfANewAddress) {
    // Tried in another process first, since it would take this one out of its network too.
    if (!OtherProcess(enterOwnNetwork).succeeded())
        GTEST_SKIP() << "this machine gives no process a network of its own";
    const ScratchPc pc;
    const ScratchBus makesItReal(pc);
    const OtherProcess program([] {
        std::counting_semaphore changes(0);
        // Must come before the watch: the watch has to listen in the new network, and a process
        // with several threads can't enter a new user namespace.
        return enterOwnNetwork() && [&] {
            const auto watch = NetworkWatch::create([&] { changes.release(); });
            // Creating the watch must not count as a change, so nothing may have been told before
            // "lo" is raised.
            return !changes.try_acquire() && startLoopBack() &&
                   changes.try_acquire_for(std::chrono::seconds(60));
        }();
    });
    EXPECT_TRUE(program.succeeded());
}

}  // namespace
