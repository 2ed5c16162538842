#include "diagnostics/database/settings.h"

#include "diagnostics/bytes.h"
#include "foundation/files.h"

namespace crashpad {
namespace {

struct Stored {
    std::uint32_t version = 1;
    std::uint32_t uploadsEnabled = 0;
    UUID clientId;
};

Stored load(const std::filesystem::path& file) {
    const std::optional<std::string> bytes = files::read(file);
    const auto stored = bytes ? recordAt<Stored>(*bytes, 0) : std::nullopt;
    return stored && stored->version == Stored().version ? *stored : Stored();
}

}  // namespace

bool Settings::GetUploadsEnabled() const {
    return load(file_).uploadsEnabled != 0;
}

bool Settings::SetUploadsEnabled(bool enabled) const {
    Stored stored = load(file_);
    if (stored.clientId == UUID()) {
        stored.clientId = UUID::random();
    } else if ((stored.uploadsEnabled != 0) == enabled) {
        return true;
    }
    stored.uploadsEnabled = enabled;
    return files::replace(file_, bytesOf(stored));
}

UUID Settings::GetClientID() const {
    return load(file_).clientId;
}

}  // namespace crashpad
