#include "diagnostics/database/settings.h"

#include "diagnostics/bytes.h"
#include "foundation/files.h"

namespace crashpad {
namespace {

enum class Uploads : std::uint32_t { Undecided, Enabled, Disabled };

struct Stored {
    std::uint32_t version = 1;
    Uploads uploads = Uploads::Undecided;
    UUID clientId;
};

Stored load(const std::filesystem::path& file) {
    const std::optional<std::string> bytes = files::read(file);
    const auto stored = bytes ? recordAt<Stored>(*bytes, 0) : std::nullopt;
    return stored && stored->version == Stored().version ? *stored : Stored();
}

}  // namespace

std::optional<bool> Settings::GetUploadsEnabled() const {
    const Uploads uploads = load(file_).uploads;
    return uploads == Uploads::Undecided ? std::nullopt : std::optional(uploads == Uploads::Enabled);
}

bool Settings::SetUploadsEnabled(std::optional<bool> enabled) const {
    const Uploads uploads = !enabled ? Uploads::Undecided : *enabled ? Uploads::Enabled : Uploads::Disabled;
    Stored stored = load(file_);
    if (stored.clientId == UUID()) {
        stored.clientId = UUID::random();
    } else if (stored.uploads == uploads) {
        return true;
    }
    stored.uploads = uploads;
    return files::replace(file_, bytesOf(stored));
}

UUID Settings::GetClientID() const {
    return load(file_).clientId;
}

}  // namespace crashpad
