#include "diagnostics/bytes.h"
#include "diagnostics/minidump/format.h"
#include "diagnostics/minidump/minidump.h"

namespace crashpad {
namespace {

using namespace minidump;

/// As many of them as the dump really holds.
template <class Record>
std::vector<Record> recordsAt(std::string_view dump, std::uint64_t offset, std::uint32_t count) {
    std::vector<Record> records;
    while (records.size() < count) {
        const auto record = recordAt<Record>(dump, offset + records.size() * sizeof(Record));
        if (!record) break;
        records.push_back(*record);
    }
    return records;
}

template <class Record>
std::vector<Record> listAt(std::string_view dump, Location place) {
    const auto count = recordAt<std::uint32_t>(dump, place.offset);
    if (!count || place.size < sizeof *count + std::uint64_t{*count} * sizeof(Record)) return {};
    return recordsAt<Record>(dump, place.offset + sizeof *count, *count);
}

std::string textAt(std::string_view dump, Offset offset) {
    const auto size = recordAt<std::uint32_t>(dump, offset);
    return size ? std::string(dump.substr(offset + sizeof *size, *size)) : std::string();
}

/// In a damaged dump any number of annotations may name the same long text. Those that don't fit into the
/// room are left out, and so are all that follow.
void mergeAnnotations(std::string_view dump, Location place, std::size_t& room, Annotations& annotations) {
    if (room == 0) return;
    for (const Annotation& annotation : listAt<Annotation>(dump, place)) {
        std::string key = textAt(dump, annotation.key);
        std::string value = textAt(dump, annotation.value);
        const std::size_t size = sizeof annotation + key.size() + value.size();
        room = size < room ? room - size : 0;
        if (room == 0) return;
        annotations.emplace(std::move(key), std::move(value));
    }
}

std::optional<ReportAnnotations> findAnnotations(std::string_view dump) {
    const auto header = recordAt<Header>(dump, 0);
    if (!header || header->signature != Header().signature) return std::nullopt;
    for (const Stream& stream : recordsAt<Stream>(dump, header->streams, header->streamCount)) {
        if (stream.type == StreamType::Annotations)
            return recordAt<ReportAnnotations>(dump, stream.content.offset);
    }
    return std::nullopt;
}

}  // namespace

Annotations readFormParameters(std::string_view dump) {
    const std::optional<ReportAnnotations> report = findAnnotations(dump);
    if (!report) return {};
    Annotations parameters;
    std::size_t room = dump.size();
    mergeAnnotations(dump, report->annotations, room, parameters);
    for (const ModuleLink& link : listAt<ModuleLink>(dump, report->modules)) {
        if (const auto module = recordAt<ModuleAnnotations>(dump, link.content.offset))
            mergeAnnotations(dump, module->annotations, room, parameters);
    }
    parameters["guid"] = report->client.ToString();
    return parameters;
}

}  // namespace crashpad
