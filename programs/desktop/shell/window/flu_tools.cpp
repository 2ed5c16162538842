/*
 * Gives views small services of Qt and the platform that QML can't reach directly: the cursor,
 * screens, files, text encodings and colours. The methods don't depend on one another, apart from
 * cursorScreenIndex(), which uses cursorPos(), and they keep no state here. Where a screen, window
 * or readable file is lacking, they return an empty or default value instead of reporting an
 * error.
 */
#include "desktop/shell/window/flu_tools.h"

#include <QClipboard>
#include <QCryptographicHash>
#include <QCursor>
#include <QDateTime>
#include <QFileInfo>
#include <QGuiApplication>
#include <QLibraryInfo>
#include <QQuickWindow>
#include <QScreen>
#include <QTextDocumentFragment>
#include <QUuid>
#include <QVersionNumber>

#include "desktop/common/files.h"
#include "platform/system/desktop_shell.h"

int FluTools::qtMajor() {
    return QLibraryInfo::version().majorVersion();
}

int FluTools::qtMinor() {
    return QLibraryInfo::version().minorVersion();
}

bool FluTools::isSoftware() {
    return QQuickWindow::sceneGraphBackend() == "software";
}

qlonglong FluTools::currentTimestamp() {
    return QDateTime::currentMSecsSinceEpoch();
}

void FluTools::setQuitOnLastWindowClosed(bool quit) {
    QGuiApplication::setQuitOnLastWindowClosed(quit);
}

void FluTools::deleteLater(QObject* object) {
    // The object is deleted once control is back in the event loop, so a view may pass one whose
    // handler is still running.
    if (object) object->deleteLater();
}

QString FluTools::getApplicationDirPath() {
    return QCoreApplication::applicationDirPath();
}

QIcon FluTools::windowIcon() {
    return QGuiApplication::windowIcon();
}

void FluTools::clipText(const QString& text) {
    QGuiApplication::clipboard()->setText(text);
}

void FluTools::setOverrideCursor(Qt::CursorShape shape) {
    QGuiApplication::setOverrideCursor(shape);
}

void FluTools::restoreOverrideCursor() {
    QGuiApplication::restoreOverrideCursor();
}

QPoint FluTools::cursorPos() {
    return QCursor::pos();
}

int FluTools::cursorScreenIndex() {
    // If no screen holds the cursor, screenAt() gives null and indexOf() gives -1, which becomes
    // 0, the first screen.
    return std::max(0, int(QGuiApplication::screens().indexOf(QGuiApplication::screenAt(cursorPos()))));
}

QRect FluTools::getVirtualGeometry() {
    const QScreen* const screen = QGuiApplication::primaryScreen();
    return screen ? screen->virtualGeometry() : QRect();
}

QRect FluTools::desktopAvailableGeometry(QQuickWindow* window) {
    return window && window->screen() ? window->screen()->availableGeometry() : QRect();
}

void FluTools::showFileInFolder(const QString& path) {
    platform::desktop::showInFolder(path.toStdString());
}

QString FluTools::readFile(const QString& fileName) {
    QFile file(fileName);
    // A file that can't be opened gives the same empty string as an empty file. Text mode turns
    // Windows line ends into plain newlines.
    return file.open(QIODevice::ReadOnly | QIODevice::Text) ? QString::fromUtf8(file.readAll()) : QString();
}

bool FluTools::removeDir(const QString& dirPath) {
    // For Qt an empty directory path means the current directory, so it is refused before it can
    // reach RemoveDir().
    return !dirPath.isEmpty() && Webcam::Helper::RemoveDir(dirPath);
}

bool FluTools::removeFile(const QString& filePath) {
    return QFile::remove(filePath);
}

QString FluTools::getFileNameByUrl(const QUrl& url) {
    // A URL that isn't a local file has an empty local path, and so gives an empty name.
    return QFileInfo(url.toLocalFile()).fileName();
}

QString FluTools::uuid() {
    // This form is 32 hexadecimal digits without braces or dashes.
    return QUuid::createUuid().toString(QUuid::Id128);
}

QString FluTools::html2PlantText(const QString& html) {
    return QTextDocumentFragment::fromHtml(html).toPlainText();
}

QString FluTools::md5(const QString& text) {
    // The hash is taken over the UTF-8 bytes and written as 32 lower-case hexadecimal digits;
    // sha256() gives 64.
    return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5).toHex();
}

QString FluTools::sha256(const QString& text) {
    return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex();
}

QString FluTools::toBase64(const QString& text) {
    return text.toUtf8().toBase64();
}

QString FluTools::fromBase64(const QString& text) {
    return QString::fromUtf8(QByteArray::fromBase64(text.toUtf8()));
}

QColor FluTools::withOpacity(QColor color, double alpha) {
    // An alpha of 0.5 gives 127.5, rounded to 128; 1.5 is first limited to 1 and gives 255.
    color.setAlpha(qRound(std::clamp(alpha, 0.0, 1.0) * 255));
    return color;
}

QColor FluTools::imageMainColor(const QImage& image, double bright) {
    // Looks at one pixel in 20 both ways, which is enough for a mean: an image of 100 x 50 gives 5
    // x 3 = 15 samples.
    constexpr int kStep = 20;
    qint64 red = 0, green = 0, blue = 0, count = 0;
    for (int y = 0; y < image.height(); y += kStep) {
        for (int x = 0; x < image.width(); x += kStep, ++count) {
            const QColor pixel = image.pixelColor(x, y);
            red += pixel.red();
            green += pixel.green();
            blue += pixel.blue();
        }
    }
    // Only an image without pixels gets here with no samples; the mean would divide by zero.
    if (count == 0) return Qt::black;
    const auto mean = [&](qint64 sum) {
        // With 15 samples that sum to 3000 the mean is 200; a bright of 1.2 makes it 240, and 2
        // would make it 400, which is cut to 255.
        return int(std::clamp(double(sum) * bright / double(count), 0.0, 255.0));
    };
    return {mean(red), mean(green), mean(blue)};
}

#include "moc_flu_tools.cpp"
