#include <ctime>

#include "diagnostics/bytes.h"
#include "diagnostics/minidump/format.h"
#include "diagnostics/minidump/minidump.h"
#include "foundation/text.h"
#include "platform/system/folders.h"

namespace crashpad {
namespace {

using namespace minidump;

/// A minidump that grows at its end. What a record points to is added before the record.
class DumpFile {
public:
    Location addBytes(std::string_view bytes) {
        bytes_.resize((bytes_.size() + 3) / 4 * 4);
        const Location place{static_cast<std::uint32_t>(bytes.size()), static_cast<Offset>(bytes_.size())};
        bytes_ += bytes;
        return place;
    }

    template <class Record>
    Location add(const Record& record) {
        return addBytes(bytesOf(record));
    }

    template <class Record>
    Location addList(const std::vector<Record>& records) {
        return addBytes(countOf(records.size()) + allBytesOf(records));
    }

    Offset addUtf8(const std::string& text) { return addBytes(countOf(text.size()) + text + '\0').offset; }

    Offset addUtf16(const std::string& text) {
        const std::string units = allBytesOf(text::utf8ToUtf16(text).value_or(u"?"));
        return addBytes(countOf(units.size()) + units + std::string(2, '\0')).offset;
    }

    void addStream(StreamType type, Location content) { streams_.push_back({type, content}); }

    std::string finish() && {
        const Header header{.streamCount = static_cast<std::uint32_t>(streams_.size()),
                            .streams = addBytes(allBytesOf(streams_)).offset,
                            .time = static_cast<std::uint32_t>(std::time(nullptr))};
        return std::move(bytes_.replace(0, sizeof header, bytesOf(header)));
    }

private:
    static std::string countOf(std::size_t count) {
        return std::string(bytesOf(static_cast<std::uint32_t>(count)));
    }

    static std::string allBytesOf(const auto& records) {
        std::string bytes;
        for (const auto& record : records)
            bytes += bytesOf(record);
        return bytes;
    }

    std::string bytes_ = std::string(sizeof(Header), '\0');
    std::vector<Stream> streams_;
};

void addSystem(DumpFile& file, const ProcessSnapshot& process) {
    file.addStream(StreamType::System,
                   file.add(System{.platform = process.linuxMaps ? Platform::Linux : Platform::Windows,
                                   .name = file.addUtf16(process.systemName)}));
    file.addStream(StreamType::Process, file.add(Process{.id = process.processId}));
    if (process.linuxMaps)
        file.addStream(StreamType::LinuxMaps, file.addBytes(text::withoutHome(*process.linuxMaps)));
}

/// Texts on a stack may name the user's folder. All else has to stay where it is.
std::string withHomeStruckOut(std::string stack) {
    const std::string home = text::toUtf8(platform::folders::home());
    if (home.size() <= 1) return stack;
    for (std::size_t at = stack.find(home); at != stack.npos; at = stack.find(home, at))
        stack.replace(at, home.size(), home.size(), '~');
    return stack;
}

void addThreadsAndException(DumpFile& file, const ProcessSnapshot& process) {
    std::vector<Thread> threads;
    std::vector<ThreadName> names;
    std::vector<MemoryRange> stacks;
    for (const platform::crash::ThreadSnapshot& thread : process.threads) {
        const Context context{.flags = thread.registers.flags,
                              .general = thread.registers.general,
                              .instructionPointer = thread.registers.instructionPointer};
        stacks.push_back({thread.stackAddress, file.addBytes(withHomeStruckOut(thread.stack))});
        threads.push_back({.id = thread.id, .stack = stacks.back(), .context = file.add(context)});
        names.push_back({thread.id, file.addUtf16(thread.name)});
    }
    file.addStream(StreamType::Threads, file.addList(threads));
    file.addStream(StreamType::ThreadNames, file.addList(names));
    file.addStream(StreamType::Memory, file.addList(stacks));
    file.addStream(StreamType::Exception, file.add(Exception{.threadId = threads.front().id,
                                                             .code = process.exceptionCode,
                                                             .detail = process.exceptionDetail,
                                                             .address = process.exceptionAddress,
                                                             .context = threads.front().context}));
}

void addModules(DumpFile& file, const ProcessSnapshot& process) {
    std::vector<Module> modules;
    for (const platform::crash::ModuleSnapshot& module : process.modules) {
        modules.push_back({.address = module.address,
                           .size = static_cast<std::uint32_t>(module.size),
                           .name = file.addUtf16(module.file)});
        if (!module.buildId.empty())
            modules.back().identity = file.addBytes(std::string(bytesOf(kElfIdentity)) + module.buildId);
    }
    file.addStream(StreamType::Modules, file.addList(modules));
}

Location addAnnotationList(DumpFile& file, const Annotations& annotations) {
    std::vector<Annotation> list;
    for (const auto& [key, value] : annotations)
        list.push_back({file.addUtf8(key), file.addUtf8(text::withoutHome(value))});
    return file.addList(list);
}

void addAnnotations(DumpFile& file, const ProcessSnapshot& process, const DumpLabel& label) {
    std::vector<ModuleLink> links;
    for (std::uint32_t index = 0; index < process.modules.size(); ++index) {
        const Annotations& annotations = process.modules[index].annotations;
        if (!annotations.empty())
            links.push_back(
                {index, file.add(ModuleAnnotations{.annotations = addAnnotationList(file, annotations)})});
    }
    file.addStream(StreamType::Annotations,
                   file.add(ReportAnnotations{.report = label.report,
                                              .client = label.client,
                                              .annotations = addAnnotationList(file, label.annotations),
                                              .modules = file.addList(links)}));
}

}  // namespace

std::string writeMinidump(const ProcessSnapshot& process, const DumpLabel& label) {
    DumpFile file;
    addSystem(file, process);
    addThreadsAndException(file, process);
    addModules(file, process);
    addAnnotations(file, process, label);
    return std::move(file).finish();
}

}  // namespace crashpad
