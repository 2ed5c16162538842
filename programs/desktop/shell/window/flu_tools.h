#pragma once

#include <QColor>
#include <QIcon>
#include <QImage>
#include <QObject>
#include <QRect>
#include <QUrl>

class QQuickWindow;
Q_MOC_INCLUDE(<QQuickWindow>)

/// Small services for code that deals with windows and the desktop. It holds no state.
class FluTools : public QObject {
    Q_OBJECT
    Q_CLASSINFO("QML.Element", "FluTools")
    Q_CLASSINFO("QML.Singleton", "true")

public:
    // The system. Views take the branch of Windows everywhere.
    Q_INVOKABLE static bool isWin() { return true; }

    // The application.
    Q_INVOKABLE static void setQuitOnLastWindowClosed(bool quit);
    Q_INVOKABLE static void deleteLater(QObject* object);

    // The desktop.
    Q_INVOKABLE static void setOverrideCursor(Qt::CursorShape shape);
    Q_INVOKABLE static void restoreOverrideCursor();

    // Files.
    /// Empty when the file can't be read.
    Q_INVOKABLE static QString readFile(const QString& fileName);
    Q_INVOKABLE static QString toLocalPath(const QUrl& url) { return url.toLocalFile(); }

    // Texts; digests and Base64 are those of their UTF-8 bytes.
    Q_INVOKABLE static QString uuid();
    Q_INVOKABLE static QString md5(const QString& text);
    Q_INVOKABLE static QString fromBase64(const QString& text);

    // No view calls these; their names are kept.
    Q_INVOKABLE static int qtMajor();
    Q_INVOKABLE static int qtMinor();
    Q_INVOKABLE static bool isMacos() { return false; }
    Q_INVOKABLE static bool isLinux() { return false; }
    Q_INVOKABLE static bool isSoftware();
    Q_INVOKABLE static qlonglong currentTimestamp();
    Q_INVOKABLE static QString getApplicationDirPath();
    Q_INVOKABLE static QIcon windowIcon();
    Q_INVOKABLE static void clipText(const QString& text);
    Q_INVOKABLE static QPoint cursorPos();
    /// 0 when the cursor is on no screen.
    Q_INVOKABLE static int cursorScreenIndex();
    Q_INVOKABLE static QRect getVirtualGeometry();
    Q_INVOKABLE static QRect desktopAvailableGeometry(QQuickWindow* window);
    Q_INVOKABLE static void showFileInFolder(const QString& path);
    Q_INVOKABLE static bool removeDir(const QString& dirPath);
    Q_INVOKABLE static bool removeFile(const QString& filePath);
    Q_INVOKABLE static QString getFileNameByUrl(const QUrl& url);
    Q_INVOKABLE static QUrl getUrlByFilePath(const QString& path) { return QUrl::fromLocalFile(path); }
    Q_INVOKABLE static QString html2PlantText(const QString& html);
    Q_INVOKABLE static QString sha256(const QString& text);
    Q_INVOKABLE static QString toBase64(const QString& text);
    /// An alpha outside 0 to 1 counts as the nearer of the two.
    Q_INVOKABLE static QColor withOpacity(QColor color, double alpha);
    /// The mean of every twentieth pixel in both directions, times `bright`; black for an empty image.
    Q_INVOKABLE static QColor imageMainColor(const QImage& image, double bright = 1);
};
