#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string_view>
#include <type_traits>

namespace crashpad {

static_assert(std::endian::native == std::endian::little, "The files hold records as they lie in memory.");

/// The bytes of a record, which must have no gaps between its members.
template <class Record>
[[nodiscard]] std::string_view bytesOf(const Record& record) {
    static_assert(std::has_unique_object_representations_v<Record>);
    return {reinterpret_cast<const char*>(&record), sizeof record};
}

/// Nothing when the record would reach beyond the bytes.
template <class Record>
[[nodiscard]] std::optional<Record> recordAt(std::string_view bytes, std::uint64_t offset) {
    if (offset > bytes.size() || bytes.size() - offset < sizeof(Record)) return std::nullopt;
    Record record;
    std::memcpy(&record, bytes.data() + offset, sizeof record);
    return record;
}

}  // namespace crashpad
