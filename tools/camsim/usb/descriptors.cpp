/*
 * Builds the descriptors that a host reads when a camera is plugged in, as plain bytes. They are
 * put together from the inside out, since a length in front can only be written once what it
 * counts is there: descriptor() adds a piece's own length and header() the length of a whole
 * group. The numbers of interfaces, entities and endpoints used here are the ones by which the
 * host addresses its later requests, so they have to agree with the code that answers those.
 */
#include "camsim/usb/descriptors.h"

#include <bit>

#include <linux/usb/audio.h>
#include <linux/usb/ch9.h>
#include <linux/usb/video.h>

#include "camsim/parts/extension_units.h"

namespace usb {
namespace {

/// A field of so many bytes. A plain number is a field of one.
Bytes field(std::size_t size, std::uint64_t value) {
    // The number is stored in eight bytes and cut to the first ones, which are the low ones in the
    // byte order of USB: field(3, 48000) is 80 BB 00.
    Bytes bytes(sizeof value);
    store(bytes, 0, value);
    bytes.resize(size);
    return bytes;
}

void append(Bytes& bytes, const Bytes& more) {
    for (const std::uint8_t byte : more)
        bytes.push_back(byte);
}

// Keeps only the low byte, so a number that can pass 255 has to go through field(). Enumerators
// such as kVideoControl end up here too.
void append(Bytes& bytes, std::size_t byte) {
    bytes.push_back(static_cast<std::uint8_t>(byte));
}

// The arguments are laid down from left to right, so their order is the order of the bytes.
template <class... Fields>
Bytes join(const Fields&... fields) {
    Bytes bytes;
    (append(bytes, fields), ...);
    return bytes;
}

/// Puts the length in front.
template <class... Fields>
Bytes descriptor(const Fields&... fields) {
    // The length counts its own byte and is a single byte, so the content may have at most 254.
    const Bytes content = join(fields...);
    return join(content.size() + 1, content);
}

/// A descriptor that tells the length of itself and those behind it, between its two parts.
Bytes header(const Bytes& before, const Bytes& after, const Bytes& behind) {
    // Counts the length byte, the two bytes of this field and everything around them. For the
    // configuration, before has 1 byte and after has 5, so the header itself takes 9.
    const std::size_t whole = 1 + before.size() + 2 + after.size() + behind.size();
    return join(descriptor(before, field(2, whole), after), behind);
}

// Video interfaces name the protocol of class 1.5 and audio ones 0. The last 0 means that there is
// no text for the interface.
Bytes interface(Interface number, int setting, int endpoints, int kind, int subclass) {
    const int protocol = kind == USB_CLASS_VIDEO ? UVC_PC_PROTOCOL_15 : 0;
    return descriptor(USB_DT_INTERFACE, number, setting, endpoints, kind, subclass, protocol, 0);
}

// Describes the path of the picture as a chain: camera terminal, processing unit, the extension
// units one after the other, output terminal. Each entity names the one before it as its source.
Bytes videoControl(const ControlMasks& controls) {
    Bytes entities =
        join(descriptor(USB_DT_CS_INTERFACE, UVC_VC_INPUT_TERMINAL, kCameraTerminal, field(2, UVC_ITT_CAMERA),
                        field(8, 0), 3, field(3, controls.cameraTerminal)),
             descriptor(USB_DT_CS_INTERFACE, UVC_VC_PROCESSING_UNIT, kProcessingUnit, kCameraTerminal,
                        field(2, 0), 3, field(3, controls.processingUnit), 0, 0));
    // Holds the end of the chain so far. With three extension units it goes from 5 to 9, 10 and
    // 11, and the output terminal is fed by 11.
    std::size_t source = kProcessingUnit;
    for (std::size_t unit = 0; unit < controls.extensionUnits.size(); ++unit) {
        const platform::Guid id = platform::storedOrder(kExtensionUnits[unit]);
        const std::uint32_t mask = controls.extensionUnits[unit];
        // The count of controls comes from the mask, so the two can't disagree: a mask of binary
        // 1011 tells of 3 controls. The 4 is the mask's size in bytes.
        append(entities,
               descriptor(USB_DT_CS_INTERFACE, UVC_VC_EXTENSION_UNIT, kFirstExtensionUnit + unit,
                          Bytes(id.begin(), id.end()), std::popcount(mask), 1, source, 4, field(4, mask), 0));
        source = kFirstExtensionUnit + unit;
    }
    append(entities, descriptor(USB_DT_CS_INTERFACE, UVC_VC_OUTPUT_TERMINAL, kOutputTerminal,
                                field(2, UVC_TT_STREAMING), 0, source, 0));
    constexpr int kVersion = 0x0150, kClockRate = 48'000'000;
    // The interface descriptor stands outside the header's total, which counts the header and the
    // entities alone.
    return join(interface(kVideoControl, 0, 0, USB_CLASS_VIDEO, UVC_SC_VIDEOCONTROL),
                header(join(USB_DT_CS_INTERFACE, UVC_VC_HEADER, field(2, kVersion)),
                       join(field(4, kClockRate), 1, kVideoStreaming), entities));
}

// Frames are numbered from 1 in the order of sizes. A host chooses a mode by that number, so the
// code that negotiates must use the same list in the same order.
Bytes videoStreaming(const std::vector<FrameSize>& sizes) {
    constexpr int kBitRate = 100'000'000, kBulkPacket = 512;
    Bytes format = descriptor(USB_DT_CS_INTERFACE, UVC_VS_FORMAT_MJPEG, 1, sizes.size(), 0, 1, field(4, 0));
    std::size_t number = 0;
    for (const FrameSize& size : sizes) {
        Bytes intervals;
        for (const std::uint32_t interval : size.intervals)
            append(intervals, field(4, interval));
        // The interval offered first is the front of the list, the shortest one. The number of
        // intervals before the list tells the host that they are single values and not a range.
        append(format, descriptor(USB_DT_CS_INTERFACE, UVC_VS_FRAME_MJPEG, ++number, 0, field(2, size.width),
                                  field(2, size.height), field(4, kBitRate), field(4, kBitRate),
                                  field(4, size.width * size.height), field(4, size.intervals.front()),
                                  size.intervals.size(), intervals));
    }
    // A bulk endpoint needs no second setting, so this interface has only setting 0 and selecting
    // one doesn't start or stop the pictures. The endpoint lies behind the part that the header
    // counts.
    return join(interface(kVideoStreaming, 0, 1, USB_CLASS_VIDEO, UVC_SC_VIDEOSTREAMING),
                header(join(USB_DT_CS_INTERFACE, UVC_VS_INPUT_HEADER, 1),
                       join(USB_DIR_IN | kPictureEndpoint, 0, kOutputTerminal, field(3, 0), 1, 0), format),
                descriptor(USB_DT_ENDPOINT, USB_DIR_IN | kPictureEndpoint, USB_ENDPOINT_XFER_BULK,
                           field(2, kBulkPacket), 0));
}

// The streaming interface has two settings: 0 without an endpoint, for silence, and 1 with it. A
// host picks 1 to listen and 0 to stop.
Bytes microphone() {
    // At high speed an interval of 4 means 2^3 = 8 microframes of 125 µs, one millisecond. In that
    // time 48 samples of 2 bytes are due, the 96 of kSoundPacket.
    constexpr int kInput = 1, kOutput = 2, kVersion = 0x0100, kRate = 48000, kEachMillisecond = 4;
    const Bytes terminals = join(descriptor(USB_DT_CS_INTERFACE, UAC_INPUT_TERMINAL, kInput,
                                            field(2, UAC_INPUT_TERMINAL_MICROPHONE), 0, 1, field(4, 0)),
                                 descriptor(USB_DT_CS_INTERFACE, UAC_OUTPUT_TERMINAL, kOutput,
                                            field(2, UAC_TERMINAL_STREAMING), 0, kInput, 0));
    return join(
        interface(kAudioControl, 0, 0, USB_CLASS_AUDIO, USB_SUBCLASS_AUDIOCONTROL),
        header(join(USB_DT_CS_INTERFACE, UAC_HEADER, field(2, kVersion)), join(1, kAudioStreaming),
               terminals),
        interface(kAudioStreaming, 0, 0, USB_CLASS_AUDIO, USB_SUBCLASS_AUDIOSTREAMING),
        interface(kAudioStreaming, 1, 1, USB_CLASS_AUDIO, USB_SUBCLASS_AUDIOSTREAMING),
        descriptor(USB_DT_CS_INTERFACE, UAC_AS_GENERAL, kOutput, 1, field(2, UAC_FORMAT_TYPE_I_PCM)),
        descriptor(USB_DT_CS_INTERFACE, UAC_FORMAT_TYPE, UAC_FORMAT_TYPE_I, 1, 2, 16, 1, field(3, kRate)),
        descriptor(USB_DT_ENDPOINT, USB_DIR_IN | kSoundEndpoint,
                   USB_ENDPOINT_XFER_ISOC | USB_ENDPOINT_SYNC_ASYNC, field(2, kSoundPacket), kEachMillisecond,
                   0, 0),
        descriptor(USB_DT_CS_ENDPOINT, UAC_EP_GENERAL, field(4, 0)));
}

}  // namespace

Bytes deviceDescriptor(std::uint16_t vendorId, std::uint16_t productId) {
    constexpr int kVersion = 0x0200, kControlPacket = 64;
    // Class, subclass and protocol together tell the host that an interface association groups the
    // interfaces. Of the three texts only the product's has a number; maker and serial number are
    // 0, for none.
    return descriptor(USB_DT_DEVICE, field(2, kVersion), USB_CLASS_MISC, 2, 1, kControlPacket,
                      field(2, vendorId), field(2, productId), field(2, 0), 0, kProductString, 0, 1);
}

Bytes configurationDescriptor(const ControlMasks& controls, const std::vector<FrameSize>& sizes) {
    // The number of interfaces must match the enum Interface. The current is counted in steps of 2
    // mA, so 250 stands for 500 mA.
    constexpr int kInterfaces = 4, kMostCurrent = 250;
    // Binds the two video interfaces, beginning with kVideoControl, into one function, and has to
    // come before them.
    const Bytes association = descriptor(USB_DT_INTERFACE_ASSOCIATION, kVideoControl, 2, USB_CLASS_VIDEO,
                                         UVC_SC_VIDEO_INTERFACE_COLLECTION, 0, kProductString);
    return header(join(USB_DT_CONFIG), join(kInterfaces, 1, 0, USB_CONFIG_ATT_ONE, kMostCurrent),
                  join(association, videoControl(controls), videoStreaming(sizes), microphone()));
}

// Takes two bytes for each letter and two in front, so the length byte has room for 126 letters.
Bytes stringDescriptor(const std::u16string& text) {
    Bytes letters;
    for (const char16_t letter : text)
        append(letters, field(2, letter));
    return descriptor(USB_DT_STRING, letters);
}

}  // namespace usb
