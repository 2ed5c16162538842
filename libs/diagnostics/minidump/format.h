#pragma once

#include <array>
#include <cstdint>

#include "diagnostics/uuid.h"

/// The records of a minidump that we write, as debuggers and crash servers read them. An offset counts from
/// the file's start. A list is a 32-bit count and then its records.
namespace crashpad::minidump {

using Offset = std::uint32_t;

enum class StreamType : std::uint32_t {
    Threads = 3,
    Modules = 4,
    Memory = 5,
    Exception = 6,
    System = 7,
    Process = 15,
    ThreadNames = 24,
    Annotations = 0x43500001,
    LinuxMaps = 0x47670009,
};

#pragma pack(push, 4)

struct Location {
    std::uint32_t size = 0;
    Offset offset = 0;
};

struct Header {
    std::uint32_t signature = 0x504D444D;  // "MDMP"
    std::uint32_t version = 0xA793;
    std::uint32_t streamCount = 0;
    Offset streams = 0;
    std::uint32_t checksum = 0;
    std::uint32_t time = 0;
    std::uint64_t flags = 0;
};

struct Stream {
    StreamType type{};
    Location content;
};

struct MemoryRange {
    std::uint64_t address = 0;
    Location content;
};

/// The registers of an x86-64 processor.
struct Context {
    std::array<std::uint64_t, 6> spare{};
    std::uint32_t validParts = 0x100003;  // The control registers and the general ones.
    std::array<std::uint32_t, 4> segments{};
    std::uint32_t flags = 0;
    std::array<std::uint64_t, 6> debugRegisters{};
    std::array<std::uint64_t, 16> general{};
    std::uint64_t instructionPointer = 0;
    std::array<std::uint8_t, 976> floatingPoint{};
};

struct Thread {
    std::uint32_t id = 0;
    std::array<std::uint32_t, 5> scheduling{};
    MemoryRange stack;
    Location context;
};

struct ThreadName {
    std::uint32_t id = 0;
    std::uint64_t name = 0;  ///< The offset of a UTF-16 text.
};

struct Module {
    std::uint64_t address = 0;
    std::uint32_t size = 0;
    std::uint32_t checksum = 0;
    std::uint32_t time = 0;
    Offset name = 0;  ///< Of a UTF-16 text.
    std::array<std::uint32_t, 13> version{};
    Location identity;
    std::array<std::uint32_t, 6> spare{};
};
/// What a module's identity begins with when it is the build id of an ELF file.
inline constexpr std::uint32_t kElfIdentity = 0x4270454C;

struct Exception {
    std::uint32_t threadId = 0;
    std::uint32_t padding = 0;
    std::uint32_t code = 0;
    std::uint32_t detail = 0;
    std::uint64_t nested = 0;
    std::uint64_t address = 0;
    std::array<std::uint64_t, 16> parameters{};
    Location context;
};

enum class Platform : std::uint32_t { Windows = 2, Linux = 0x8201 };

struct System {
    std::uint16_t architecture = 9;  // x86-64
    std::array<std::uint16_t, 3> processor{};
    std::array<std::uint32_t, 3> version{};
    Platform platform{};
    Offset name = 0;  ///< Of a UTF-16 text.
    std::array<std::uint32_t, 7> features{};
};

struct Process {
    std::uint32_t size = 24;
    std::uint32_t validParts = 1;  // Only the id.
    std::uint32_t id = 0;
    std::array<std::uint32_t, 3> times{};
};

/// Both are offsets of UTF-8 texts.
struct Annotation {
    Offset key = 0;
    Offset value = 0;
};

struct ModuleAnnotations {
    std::uint32_t version = 1;
    Location texts;
    Location annotations;  ///< A list of Annotation.
    Location objects;
};

struct ModuleLink {
    std::uint32_t moduleIndex = 0;
    Location content;  ///< A ModuleAnnotations.
};

struct ReportAnnotations {
    std::uint32_t version = 1;
    UUID report;
    UUID client;
    Location annotations;  ///< A list of Annotation.
    Location modules;      ///< A list of ModuleLink.
};

#pragma pack(pop)

static_assert(sizeof(Header) == 32 && sizeof(Context) == 1232 && sizeof(Thread) == 48 &&
              sizeof(Module) == 108 && sizeof(Exception) == 168 && sizeof(System) == 56);

}  // namespace crashpad::minidump
