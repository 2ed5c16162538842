#pragma once

#include <QString>

namespace Webcam {

class SettingsFile;

/// The access tokens of the remote control, each valid for 24 hours. The file holds only their digests.
class AccessTokens {
public:
    /// Forgets those that have expired.
    explicit AccessTokens(SettingsFile& file);

    /// A token that is known already keeps its first time, which is in seconds since 1970.
    void add(const QString& token, qint64 createdSeconds);
    [[nodiscard]] bool isValid(const QString& token) const;
    void remove(const QString& token);

private:
    SettingsFile& file_;
};

}  // namespace Webcam
