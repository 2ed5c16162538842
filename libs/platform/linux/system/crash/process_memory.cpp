/*
 * Reads what a crash dump needs from another process through its folder in `/proc`: the list of
 * mappings, the loaded modules with their build IDs, and the stack of a thread. The constructor
 * reads the mappings once, and the other methods work from that list and fetch bytes from `mem` as
 * needed. Memory that cannot be read gives short or zeroed data instead of an error, so each step
 * checks what it got.
 */
#include "platform/linux/system/crash/process_memory.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include <elf.h>
#include <fcntl.h>

namespace platform::crash {
namespace {

/// A function may keep data in so many bytes below the stack pointer.
constexpr std::uint64_t kRedZone = 128;
/// The pointer of a stack that has overflowed lies outside it, but not farther than this.
constexpr std::uint64_t kFarthestOverflow = 1 << 20;
// Bounds the search, because the size of the notes comes from the memory of a process that may be
// damaged.
constexpr std::uint64_t kLongestNotes = 4096;

// Rounds up to a multiple of 4, as ELF notes are aligned: 5 becomes 8, and 8 stays 8.
constexpr std::uint64_t padded(std::uint64_t size) {
    return (size + 3) / 4 * 4;
}

/// Where the main thread's calls began. Above it lie the arguments and the environment of the process.
std::uint64_t mainStackEndOf(const std::filesystem::path& folder) {
    constexpr int kFieldsBefore = 25;  // Counted from the process's name, which may hold any character.
    std::string status;
    std::getline(std::ifstream(folder / "stat"), status, '\0');
    // The last bracket ends the name even if the name holds one itself. An unreadable file leaves
    // no fields, and the address stays 0.
    std::istringstream fields(status.substr(status.rfind(')') + 1));
    std::string skipped;
    for (int field = 0; field < kFieldsBefore; ++field)
        fields >> skipped;
    std::uint64_t address = 0;
    fields >> address;
    return address;
}

}  // namespace

ProcessMemory::ProcessMemory(const std::filesystem::path& folder)
    : memory_(open((folder / "mem").c_str(), O_RDONLY | O_CLOEXEC)), mainStackEnd_(mainStackEndOf(folder)) {
    std::ifstream list(folder / "maps");
    for (std::string line; std::getline(list, line);) {
        maps_ += line + '\n';
        Mapping mapping;
        char dash = 0;
        std::string offset, device, node;
        std::istringstream fields(line);
        fields >> std::hex >> mapping.begin >> dash >> mapping.end >> mapping.access >> offset >> device >>
            node;
        // The rest of the line is taken whole, since a path may hold spaces. It stays empty for
        // memory without a file.
        std::getline(fields >> std::ws, mapping.file);
        mappings_.push_back(std::move(mapping));
    }
}

// Neighbouring mappings of one file form one module. With parts at 0x1000-0x2000, 0x2000-0x5000
// and 0x5000-0x6000, the address is 0x1000 and the size 0x5000.
std::vector<ModuleSnapshot> ProcessMemory::modules() const {
    std::vector<ModuleSnapshot> modules;
    for (auto first = mappings_.begin(); first != mappings_.end();) {
        const auto end = std::find_if(first, mappings_.end(),
                                      [&](const Mapping& mapping) { return mapping.file != first->file; });
        const bool hasCode =
            std::any_of(first, end, [](const Mapping& mapping) { return mapping.access.starts_with("r-x"); });
        // The slash leaves out code that comes from no file, such as `[vdso]`.
        if (hasCode && first->file.starts_with('/')) {
            modules.push_back({.file = first->file,
                               .address = first->begin,
                               .size = std::prev(end)->end - first->begin,
                               .buildId = buildIdOf(first->begin)});
        }
        first = end;
    }
    return modules;
}

void ProcessMemory::readStack(ThreadSnapshot& thread, std::uint64_t mostBytes) const {
    const std::uint64_t top = thread.registers.stackPointer();
    // The kernel lists mappings by rising address, so this finds the one that holds the pointer
    // or, after an overflow, the next writable one above it.
    const auto stack = std::ranges::find_if(mappings_, [&](const Mapping& mapping) {
        return mapping.end > top && mapping.access.starts_with("rw");
    });
    if (stack == mappings_.end() || stack->begin > top + kFarthestOverflow) return;
    // Starts 128 bytes below the pointer, but never before the mapping: with a beginning of
    // 0x10000, a pointer of 0x10200 gives 0x10180, and 0x10040 gives 0x10000.
    thread.stackAddress = std::max(stack->begin + kRedZone, top) - kRedZone;
    std::uint64_t end = std::min(stack->end, thread.stackAddress + mostBytes);
    // The stack of any other thread ends at its record. Heap may follow in the same mapping.
    for (const std::uint64_t border : {mainStackEnd_, thread.registers.threadPointer}) {
        // A border below the start belongs to another stack, or is an unknown 0, and must not cut
        // this one.
        if (border > thread.stackAddress) end = std::min(end, border);
    }
    thread.stack = read(thread.stackAddress, end - thread.stackAddress);
}

// May return fewer bytes than asked, and none on failure.
std::string ProcessMemory::read(std::uint64_t address, std::uint64_t size) const {
    std::string bytes(size, '\0');
    const ssize_t count = pread(memory_.get(), bytes.data(), bytes.size(), static_cast<off_t>(address));
    bytes.resize(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
    return bytes;
}

// Bytes that cannot be read stay zero. `T` must be a plain structure that can be filled byte by
// byte.
template <class T>
T ProcessMemory::readOrZero(std::uint64_t address) const {
    T value{};
    read(address, sizeof value).copy(reinterpret_cast<char*>(&value), sizeof value);
    return value;
}

std::string ProcessMemory::buildIdOf(std::uint64_t module) const {
    const auto header = readOrZero<Elf64_Ehdr>(module);
    if (!std::equal(header.e_ident, header.e_ident + SELFMAG, ELFMAG)) return {};
    // Addresses in a shared object or a position-independent program count from where it was
    // loaded; those of a fixed program are already absolute.
    const std::uint64_t shift = header.e_type == ET_DYN ? module : 0;
    for (unsigned index = 0; index < header.e_phnum; ++index) {
        const auto segment = readOrZero<Elf64_Phdr>(module + header.e_phoff + index * sizeof(Elf64_Phdr));
        if (segment.p_type != PT_NOTE) continue;
        std::string id = buildIdIn(shift + segment.p_vaddr, std::min(segment.p_memsz, kLongestNotes));
        if (!id.empty()) return id;
    }
    return {};
}

// Each note is a header of 12 bytes, a name and a content. With the name `GNU` and its zero, 4
// bytes, and an ID of 20, the content begins at 16 and the next note at 36. Even a zeroed header
// moves on by 12, so the loop ends.
std::string ProcessMemory::buildIdIn(std::uint64_t notes, std::uint64_t size) const {
    for (std::uint64_t at = 0; at < size;) {
        const auto note = readOrZero<Elf64_Nhdr>(notes + at);
        const std::uint64_t content = at + sizeof note + padded(note.n_namesz);
        at = content + padded(note.n_descsz);
        // An ID that would reach beyond the notes is not taken.
        if (note.n_type == NT_GNU_BUILD_ID && at <= size) return read(notes + content, note.n_descsz);
    }
    return {};
}

}  // namespace platform::crash
