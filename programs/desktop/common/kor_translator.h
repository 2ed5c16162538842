#pragma once

#include <QHash>
#include <QTranslator>

#include "desktop/common/idynamic_update.h"
#include "desktop/common/single.h"

namespace Webcam {

/// Turns the keys that stand for every shown text into the text of the current language. Installed into the
/// application, it also serves tr() and qsTr(). GUI thread only.
class KorTranslator : public QTranslator, public Single<KorTranslator> {
    Q_OBJECT
    Q_PROPERTY(QString emptyStr READ emptyStr NOTIFY languageChanged)

public:
    /// Adds the texts of a table to those there are; a damaged file changes nothing.
    bool load(const QString& file);
    /// Replaces all texts with those of a language. What its downloaded table lacks comes from the shipped
    /// one, and the rest is English. False when its only table is damaged: the texts stay then, or are
    /// English if there were none.
    [[nodiscard]] bool loadLanguage(const QString& language);

    /// The text for a key, or the key where there is none.
    QString translateText(const QString& key) const { return table_.value(key, key); }
    Q_INVOKABLE QString Str(const QString& key) const { return translateText(key); }
    /// Always empty. A binding that reads it is evaluated again when the language changes.
    QString emptyStr() const { return {}; }

    /// The object is called after every change of language, for as long as the program runs.
    void RegisterDynamicUpdate(const QString& name, IDynamicUpdate* object) {
        registry_.insert(name, object);
    }

    QString translate(const char* context, const char* sourceText, const char* disambiguation = nullptr,
                      int n = -1) const override;
    bool isEmpty() const override { return table_.isEmpty(); }

public slots:
    void onChangeLanguage(const QString& language);

signals:
    void languageChanged();

private:
    QHash<QString, QString> table_;
    QHash<QString, QString> english_;  ///< As it is shipped; read when it is first needed.
    QHash<QString, IDynamicUpdate*> registry_;
};

}  // namespace Webcam
