#pragma once

#include <QString>

/// What follows from where the user's system says that it stands, and from the language of the program.
namespace Webcam::Helper {

/// The program serves two regions from different addresses: China and all others.
bool IsChinaRegion();

/// The language that the program starts with, as the settings name it.
QString GetSystemLanguage();
/// The English name of the system's language.
QString GetSystemLanguageName();

/// The table of a language below a folder that ends with its separator.
QString GetTranslationFilePathIn(const QString& language, const QString& folder);
QString GetTranslationFilePath(const QString& language);         ///< Downloaded.
QString GetBuiltinTranslationFilePath(const QString& language);  ///< Came with the program.
/// The downloaded table or else the program's own. In the second case the next check for newer ones downloads
/// again.
QString FindTranslationFile(const QString& language);

}  // namespace Webcam::Helper
