/*
 * Checks how a `VulkanDevice` is picked, created, shared and released, and how failing Vulkan
 * commands are reported. The tests overwrite entries of the global table `vk` with lambdas that
 * fail, pretend or forward to `real`, and then ask for the default device. That device is kept
 * between questions, so a test releases it before it expects a new one. The tests of Vulkan
 * support use fresh processes, because the answer is remembered within a process.
 */
#include <gtest/gtest-spi.h>

#include "image/vulkan/vulkan_command_buffer.h"
#include "image/vulkan/vulkan_feature.h"
#include "platform/system/shared_library.h"
#include "printed.h"
#include "support/fresh_process.h"
#include "support/scratch_pc.h"
#include "support/validated_vulkan.h"
#include "test_image_shaders.h"

using namespace qorm;
using testing::HasSubstr;
using testing::Not;

namespace {

// Replacements forward through this and not through `vk`, where they would call themselves.
const VulkanCommands& real = ValidatedVulkan::real;

class VulkanDeviceTest : public testing::Test {
    ValidatedVulkan vulkan_;
};

/// A replacement for any command, which only fails.
template <VkResult Result>
constexpr auto failsWith = [](auto...) { return Result; };

TEST_F(VulkanDeviceTest, IsSharedUntilReleasedAndPassesItsTest) {
    const auto first = VulkanDevice::DefaultDevice();
    ASSERT_TRUE(first);
    EXPECT_EQ(VulkanDevice::DefaultDevice(), first);
    EXPECT_OK(vulkan_feature::VulkanTest());
    EXPECT_EQ(first->QueueSubmit({}, VK_NULL_HANDLE, 1).ToString(), "-10:invalid param invalid queue id");
    // The first argument is a mask of allowed types: 0b100 allows type 2 alone, and an empty mask
    // leaves none.
    EXPECT_EQ(first->FindMemoryType(0b100, 0), 2);
    EXPECT_EQ(first->FindMemoryType(0, 0), -1);

    // `first` still owns the old device, so a new one can't appear at the same address and the
    // comparison holds.
    VulkanDevice::ReleaseDefaultDevice();
    EXPECT_NE(VulkanDevice::DefaultDevice(), first);
}

TEST_F(VulkanDeviceTest, AValidationMessageFailsATest) {
    // Differing filters are forbidden with unnormalized coordinates. The status is dropped because
    // the failure has to come from the validation message.
    const auto forbiddenSampler = [] {
        VulkanSampler sampler(VulkanDevice::DefaultDevice());
        static_cast<void>(sampler.Create(VK_FILTER_NEAREST, VK_FILTER_LINEAR,
                                         VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE, VK_TRUE));
    };
    EXPECT_NONFATAL_FAILURE(forbiddenSampler(), "VUID-VkSamplerCreateInfo-unnormalizedCoordinates");
}

struct FakeGpu {
    VkPhysicalDeviceType type;
    VkDeviceSize localBytes;
};
// Global because a lambda that captures can't become a Vulkan function pointer.
std::vector<FakeGpu> fakeGpus;

void listFakeGpus() {
    // The handles are addresses of elements in `fakeGpus`, so they are good until the vector is
    // next assigned. The replacements below cast them back.
    vk.vkEnumeratePhysicalDevices = [](VkInstance, std::uint32_t* count, VkPhysicalDevice* devices) {
        *count = static_cast<std::uint32_t>(fakeGpus.size());
        // The first of the usual two calls passes no array and just asks for the count.
        for (std::size_t i = 0; devices && i < fakeGpus.size(); ++i)
            devices[i] = reinterpret_cast<VkPhysicalDevice>(&fakeGpus[i]);
        return VK_SUCCESS;
    };
    // The device ID is the position in the list, by which the test recognizes the choice.
    vk.vkGetPhysicalDeviceProperties = [](VkPhysicalDevice device, VkPhysicalDeviceProperties* properties) {
        const auto* gpu = reinterpret_cast<FakeGpu*>(device);
        *properties = {.deviceID = static_cast<std::uint32_t>(gpu - fakeGpus.data()),
                       .deviceType = gpu->type};
    };
    vk.vkGetPhysicalDeviceMemoryProperties = [](VkPhysicalDevice device,
                                                VkPhysicalDeviceMemoryProperties* memory) {
        // The heaps add up to 100 for each GPU, 16 + 84 or 4 + 96, so a choice by total memory
        // couldn't tell them apart.
        const VkDeviceSize local = reinterpret_cast<FakeGpu*>(device)->localBytes;
        *memory = {.memoryHeapCount = 2,
                   .memoryHeaps = {{local, VK_MEMORY_HEAP_DEVICE_LOCAL_BIT}, {100 - local, 0}}};
    };
}

TEST_F(VulkanDeviceTest, PrefersADiscreteGpuAndThenMoreMemory) {
    constexpr auto kDiscrete = VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU;
    constexpr auto kIntegrated = VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU;
    // The number is the expected position. A discrete GPU wins with 4 against 16 in either order,
    // and of two with 8 the earlier one wins. Without a discrete GPU the first is expected,
    // although the second has 16 to its 1.
    const std::pair<std::vector<FakeGpu>, unsigned> cases[] = {
        {{{kIntegrated, 16}, {kDiscrete, 4}}, 1},
        {{{kDiscrete, 4}, {kIntegrated, 16}}, 0},
        {{{kDiscrete, 4}, {kDiscrete, 8}, {kDiscrete, 8}}, 1},
        {{{VK_PHYSICAL_DEVICE_TYPE_CPU, 1}, {kIntegrated, 16}}, 0},
    };
    listFakeGpus();
    VulkanDevice device;
    for (const auto& [gpus, chosen] : cases) {
        fakeGpus = gpus;
        EXPECT_OK(device.PickPhysicalDevice());
        EXPECT_EQ(device.properties().deviceID, chosen);
    }
    fakeGpus.clear();
    EXPECT_EQ(device.PickPhysicalDevice().ToString(), "-60:vulkan error num_GPUs < 1");
}

// Constants at namespace scope, so that `offerOnly` can take them as template arguments and its
// lambda needs no capture.
constexpr VkExtensionProperties kPriority{VK_EXT_GLOBAL_PRIORITY_EXTENSION_NAME};
constexpr VkExtensionProperties kIndexing{VK_EXT_DESCRIPTOR_INDEXING_EXTENSION_NAME};

template <const VkExtensionProperties& Extension>
void offerOnly() {
    vk.vkEnumerateDeviceExtensionProperties = [](auto, auto, std::uint32_t* count,
                                                 VkExtensionProperties* list) {
        *count = 1;
        if (list) *list = Extension;
        return VK_SUCCESS;
    };
}

TEST_F(VulkanDeviceTest, DoesWithoutAPriorityThatIsRefusedAndNeverAsksNvidiaForIt) {
    static int refusals = 0;
    // A static keeps its value if the test is repeated in the same process.
    refusals = 0;
    offerOnly<kPriority>();
    vk.vkCreateDevice = [](VkPhysicalDevice gpu, const VkDeviceCreateInfo* info, auto allocator,
                           VkDevice* device) {
        // The real driver need not know the extension offered above, so the request is passed on
        // without any.
        VkDeviceCreateInfo plain = *info;
        plain.enabledExtensionCount = 0;
        // A chained structure on the queue is the request for priority. It is refused, so the
        // device must be asked for a second time without it, which leaves the count at 1.
        if (!info->pQueueCreateInfos->pNext) return real.vkCreateDevice(gpu, &plain, allocator, device);
        ++refusals;
        return VK_ERROR_NOT_PERMITTED_EXT;
    };
    EXPECT_TRUE(VulkanDevice::DefaultDevice());
    EXPECT_EQ(refusals, 1);

    // Without the release the next question would return the existing device and try nothing.
    VulkanDevice::ReleaseDefaultDevice();
    vk.vkGetPhysicalDeviceProperties = [](VkPhysicalDevice gpu, VkPhysicalDeviceProperties* properties) {
        real.vkGetPhysicalDeviceProperties(gpu, properties);
        properties->vendorID = 0x10DE;
        // The first number starts at bit 22 and the second at bit 14, which the log must show as
        // 536.99.
        properties->driverVersion = 536U << 22 | 99 << 14;
    };
    const std::string log = printedBy([] { EXPECT_TRUE(VulkanDevice::DefaultDevice()); });
    EXPECT_THAT(log, HasSubstr("driver version:536.99.0.0"));
    EXPECT_THAT(log, Not(HasSubstr("global_priority")));
    EXPECT_EQ(refusals, 1);
}

std::uint32_t fakeDriverVersion = 0;

/// The software driver can't update descriptors after binding. This one says that it can, for samplers.
void pretendDescriptorIndexing() {
    offerOnly<kIndexing>();
    // The features are asked for through a command looked up by name, so the lookup is replaced
    // and other names go to the real one.
    vk.vkGetInstanceProcAddr = [](VkInstance instance, const char* name) {
        const PFN_vkGetPhysicalDeviceFeatures2 features = [](VkPhysicalDevice,
                                                             VkPhysicalDeviceFeatures2* chain) {
            // Relies on the indexing features being the first structure of the chain. Uniform
            // buffers get no such permission.
            static_cast<VkPhysicalDeviceDescriptorIndexingFeatures*>(chain->pNext)
                ->descriptorBindingSampledImageUpdateAfterBind = VK_TRUE;
        };
        if (std::string_view(name) != "vkGetPhysicalDeviceFeatures2KHR")
            return real.vkGetInstanceProcAddr(instance, name);
        return reinterpret_cast<PFN_vkVoidFunction>(features);
    };
    vk.vkGetPhysicalDeviceProperties = [](VkPhysicalDevice gpu, VkPhysicalDeviceProperties* properties) {
        real.vkGetPhysicalDeviceProperties(gpu, properties);
        properties->driverVersion = fakeDriverVersion;
    };
    vk.vkCreateDevice = [](VkPhysicalDevice gpu, const VkDeviceCreateInfo* info, auto allocator,
                           VkDevice* device) {
        EXPECT_TRUE(info->pNext) << "the feature must be enabled";
        VkDeviceCreateInfo plain = *info;
        // The real driver would not accept the pretended feature, so it is taken out once its
        // presence is checked.
        plain.pNext = nullptr;
        plain.enabledExtensionCount = 0;
        return real.vkCreateDevice(gpu, &plain, allocator, device);
    };
}

TEST_F(VulkanDeviceTest, UpdatesAfterBindingWhereDriverVersionAndFeaturesAllow) {
    static bool flagged = false;
    pretendDescriptorIndexing();
    // Notes whether binding flags are chained, which must agree with the flag of the layout. The
    // error stops the creation here, before the real driver sees any of it.
    vk.vkCreateDescriptorSetLayout = [](VkDevice, const VkDescriptorSetLayoutCreateInfo* info, auto, auto) {
        flagged = info->pNext != nullptr;
        EXPECT_EQ(info->flags == VK_DESCRIPTOR_SET_LAYOUT_CREATE_UPDATE_AFTER_BIND_POOL_BIT, flagged);
        return VK_ERROR_UNKNOWN;
    };
    // Driver version, whether a buffer is bound, and whether late updates are expected. A buffer
    // rules them out because just sampled images have the feature, and version 2.0.0 rules them
    // out by itself.
    const std::tuple<std::uint32_t, bool, bool> cases[] = {{VK_MAKE_VERSION(22, 3, 6), false, true},
                                                           {VK_MAKE_VERSION(22, 3, 6), true, false},
                                                           {VK_MAKE_VERSION(2, 0, 0), false, false}};
    for (const auto& [version, withBuffer, expected] : cases) {
        fakeDriverVersion = version;
        // The version is faked anew for each case, so the device must be made anew too.
        VulkanDevice::ReleaseDefaultDevice();
        const auto device = VulkanDevice::DefaultDevice();
        VulkanComputePipeline pipeline(device);
        pipeline.update_after_bind = true;
        pipeline.SetSampler(0, std::make_shared<VulkanSampler>(device));
        if (withBuffer) pipeline.SetBuffer(1, std::make_shared<VulkanBuffer>(device));
        // Shows that the layout was reached; otherwise `flagged` would be left from the case
        // before.
        EXPECT_THAT(pipeline.Create(test_shaders::kInvert, sizeof test_shaders::kInvert).message,
                    HasSubstr("vkCreateDescriptorSetLayout"));
        EXPECT_EQ(flagged, expected);
    }
}

TEST_F(VulkanDeviceTest, AFailedDeviceIsTriedAgain) {
    vk.vkCreateDevice = failsWith<VK_ERROR_INITIALIZATION_FAILED>;
    EXPECT_THAT(
        printedBy([] { EXPECT_FALSE(VulkanDevice::DefaultDevice()); }),
        HasSubstr("qorm: vulkan error -3 :ERROR_INITIALIZATION_FAILED Could not create a Vulkan device"));
    vk.vkCreateDevice = real.vkCreateDevice;
    EXPECT_TRUE(VulkanDevice::DefaultDevice());
}

// The validation layer tells of each object that a failure leaves behind.
TEST_F(VulkanDeviceTest, TheTestReportsWhicheverCallFailsAndLeavesNothing) {
    // The device is made while the commands still work, so the failures below hit the test's own
    // objects.
    ASSERT_TRUE(VulkanDevice::DefaultDevice());
    // Breaks one command, runs the test and puts the command back, so that a single call fails at
    // a time.
    const auto expectReported = [](auto& slot, const std::string& text) {
        const auto working = std::exchange(slot, failsWith<VK_ERROR_DEVICE_LOST>);
        EXPECT_EQ(vulkan_feature::VulkanTest().ToString(), "-60:vulkan error ERROR_DEVICE_LOST " + text);
        slot = working;
    };
    expectReported(vk.vkCreateImage, "vkCreateImage failed!");
    expectReported(vk.vkAllocateMemory, "vkAllocateMemory failed!");
    expectReported(vk.vkCreateImageView, "vkCreateImageView failed!");
    expectReported(vk.vkCreateSampler, "vkCreateSampler failed!");
    expectReported(vk.vkCreateShaderModule, "vkCreateShaderModule failed");
    expectReported(vk.vkCreateComputePipelines, "vkCreateComputePipelines failed!");
    expectReported(vk.vkAllocateDescriptorSets, "vkAllocateDescriptorSets failed!");
    expectReported(vk.vkAllocateCommandBuffers, "vkAllocateCommandBuffers failed!");
    expectReported(vk.vkEndCommandBuffer, "vkEndCommandBuffer failed!");
    expectReported(vk.vkQueueSubmit, "vkQueueSubmit fail");  // Its fence never signals.

    vk.vkWaitForFences = [](auto... arguments) {
        // The real wait comes first, so the device has finished with the objects by the time the
        // reported failure has them destroyed.
        real.vkWaitForFences(arguments...);
        return VK_ERROR_DEVICE_LOST;
    };
    EXPECT_EQ(vulkan_feature::VulkanTest().code, Status::kVulkanError);
}

TEST(VulkanSupportTest, IsFoundOnceAndTheProgramEndsCleanlyWithItsDevice) {
    inFreshProcess([] {
        EXPECT_TRUE(vulkan_feature::VulkanSupportNotConfig());
        // Work can no longer be submitted, so the second answer can be true only if it is
        // remembered.
        vk.vkQueueSubmit = failsWith<VK_ERROR_DEVICE_LOST>;
        EXPECT_TRUE(vulkan_feature::VulkanSupportNotConfig());
    });
}

/// Runs without Vulkan: the first library of the loader's name is this file.
void expectNoSupportWithLoader(const std::filesystem::path& file) {
    // Lives to the end of the function, so the folder with the link is still there while the fresh
    // process runs.
    std::optional<ScratchPc> pc;
    // The fresh process comes through here as well, but it must find the link and the path that
    // its parent prepared.
    if (!isFreshProcess()) {
        std::filesystem::create_symlink(file,
                                        pc.emplace().folder() / platform::SharedLibrary::vulkanLoaderName());
        // The dynamic linker reads this variable when a program starts, so it takes effect in the
        // fresh process and not in this one.
        setenv("LD_LIBRARY_PATH", pc->folder().c_str(), 1);
    }
    inFreshProcess([] {
        const auto ask = [] { EXPECT_FALSE(vulkan_feature::VulkanSupportNotConfig()); };
        const std::string log = printedBy(ask);
        EXPECT_THAT(log, HasSubstr("vulkan runtime init error\n"));
        EXPECT_THAT(log, HasSubstr("qorm: vulkan runtime init fail"));
        EXPECT_THAT(
            log,
            HasSubstr("qorm: qorm::vulkan_feature::VulkanSupportNotConfig: !VulkanDevice::DefaultDevice()"));
        // A failure is remembered too: asking again writes nothing more.
        EXPECT_EQ(printedBy(ask), "");
        EXPECT_EQ(vulkan_feature::VulkanTest().ToString(), "-60:vulkan error !device");
    });
    // Later tests start fresh processes of their own, which need the usual loader again.
    unsetenv("LD_LIBRARY_PATH");
}

TEST(VulkanSupportTest, IsFalseWhenTheLoaderCannotBeOpened) {
    // The name is found, but what is behind it is no library.
    expectNoSupportWithLoader("/dev/null");
}

TEST(VulkanSupportTest, IsFalseWhenTheLoaderLacksCommands) {
    // Here the library is meant to open, and the lookup of its commands fails instead, with the
    // same result.
    expectNoSupportWithLoader(OTHER_LIBRARY);
}

}  // namespace
