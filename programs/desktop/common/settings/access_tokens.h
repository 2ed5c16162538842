#pragma once

#include <QString>
#include <chrono>

namespace Webcam {

class SettingsFile;

/// The access tokens of the remote control. The file holds only their digests. They travel over the network
/// as plain text, so each belongs to the first address that uses it, for 24 hours from then on.
class AccessTokens {
public:
    /// Forgets those that have expired. No view shows the others any more.
    explicit AccessTokens(SettingsFile& file);

    /// A token that is known already keeps its first time, which is in seconds since 1970.
    void add(const QString& token, qint64 createdSeconds);
    /// False when the token isn't valid, or belongs to another address.
    [[nodiscard]] bool claim(const QString& token, const QString& address);
    /// Whether somebody could use one again.
    [[nodiscard]] bool anyUsed() const;
    /// Those that nobody has used yet end in some minutes, since no view shows them any more.
    void endUnused();
    void endAll();
    /// How long any of them is still valid.
    [[nodiscard]] std::chrono::seconds last() const;

private:
    SettingsFile& file_;
};

}  // namespace Webcam
