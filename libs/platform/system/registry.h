#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

/// The system's registry. Names ignore case; "/" or "\\" separates the levels of a key.
namespace platform::registry {

enum class Hive { LocalMachine, CurrentUser, ClassesRoot };

enum class Missing { Key, Value, Room };  ///< Room: the value is longer than the caller has room for.

template <class T>
using Read = std::variant<T, Missing>;

/// `maxBytes` counts the zero byte behind the text.
Read<std::string> readText(Hive hive, const std::string& key, const std::string& value, std::size_t maxBytes);
Read<std::uint32_t> readU32(Hive hive, const std::string& key, const std::string& value);
Read<std::int64_t> readI64(Hive hive, const std::string& key, const std::string& value);
/// Paths of all values below a key, with "/" between the levels, in stored order.
Read<std::vector<std::string>> listValuePaths(Hive hive, const std::string& key);

/// Writes a value of Hive::ClassesRoot, the only hive that programs of ours change, and makes its key. An
/// empty name is the key's default value. Several programs may write at once.
[[nodiscard]] bool writeClassText(const std::string& key, const std::string& value, const std::string& text);
/// Removes a key of Hive::ClassesRoot with all below it; false also when there is none.
[[nodiscard]] bool removeClassKey(const std::string& key);

}  // namespace platform::registry
