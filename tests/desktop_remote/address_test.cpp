/*
 * Covers what a phone needs to reach the program: which network addresses are offered, how they
 * become the address of the page, and how the texts that the page sends are read as values.
 * Adapters come from a scratch PC's facts file in one test and from the real machine in another.
 */
#include <gmock/gmock.h>

#include "desktop/common/app_settings.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/remote/server/page_address.h"
#include "platform/system/network_adapters.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

TEST(PageAddress, OffersOnlyWhatAPhoneCanReachWithTheWiredAddressFirst) {
    const ScratchPc pc;
    const AppSettings settings;
    pc.write("pc/facts.json", R"({"networkAdapters": [
        {"name": "wireless_0", "addresses": ["10.0.0.5"]},
        {"name": "ethernet_1", "addresses": ["192.168.0.2", "169.254.1.1", "0.0.0.0", "255.255.255.255", "fd00::1"]},
        {"name": "ethernet_2", "description": "VMware Network Adapter", "addresses": ["10.0.0.1"]},
        {"name": "ethernet_3", "running": false, "addresses": ["10.0.0.2"]},
        {"name": "ethernet_4", "loopback": true, "addresses": ["127.0.0.1"]},
        {"name": "ppp_5", "addresses": ["10.0.0.3"]}]})");
    EXPECT_EQ((Listening{GetIPList(), 4000, 8080}.pageAddress()),
              "http://192.168.0.2:8080/v3/ostrel/?ip=192.168.0.2&ip=10.0.0.5&port=4000");
}

TEST(PageAddress, IsThereOnlyWhereAPhoneCanLoadThePage) {
    const AddressList one{{"10.0.0.5", Medium::Wireless}};
    // Port 80 is the default of HTTP and is left out. The other port always travels as a
    // parameter.
    EXPECT_EQ((Listening{one, 4000, 80}.pageAddress()), "http://10.0.0.5/v3/ostrel/?ip=10.0.0.5&port=4000");
    // A page port of 0 means that there is no page to load, so there is no address either.
    EXPECT_EQ((Listening{one, 4000, 0}.pageAddress()), "");
    EXPECT_EQ((Listening{{}, 4000, 8080}.pageAddress()), "") << "without a network";
}

TEST(NetworkAdapters, OfTheRealMachineKeepLoopBackAddressesFromThePhone) {
    const ScratchPc pc;
    EXPECT_THAT(platform::networkAdapters(),
                testing::Contains(testing::AllOf(
                    testing::Field(&platform::NetworkAdapter::loopback, true),
                    testing::Field(&platform::NetworkAdapter::addresses, testing::Contains("127.0.0.1")))));
    EXPECT_FALSE(GetIPList().contains("127.0.0.1"));
}

TEST(ValueText, ReadsEveryTextAndWritesSixDecimals) {
    using namespace value_text;
    // Only the exact text "0" is false, which makes even "false" and the empty text true.
    EXPECT_FALSE(toTruth("0"));
    for (const char* text : {"1", "00", " 0", "false", ""})
        EXPECT_TRUE(toTruth(text)) << text;
    // Leading blanks are skipped and reading stops at the first character that doesn't fit:
    // "-1.5e1" is -1 as an integer but -15 as a number. Text without a number gives 0, and an
    // integer that is too large ends at INT_MAX.
    const std::tuple<const char*, int, double> numbers[] = {
        {" \t+12x", 12, 12}, {"50.500000", 50, 50.5},
        {"-1.5e1", -1, -15}, {"abc", 0, 0},
        {"", 0, 0},          {"+-3", 0, 0},
        {"nan", 0, 0},       {"inf", 0, 0},
        {"0x10", 0, 0},      {"99999999999", INT_MAX, 99999999999}};
    for (const auto& [text, integer, number] : numbers) {
        EXPECT_EQ(toInteger(text), integer) << text;
        EXPECT_EQ(toNumber(text), number) << text;
    }
    EXPECT_EQ(from(-1.5), "-1.500000");
}

}  // namespace
