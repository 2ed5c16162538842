pragma Singleton

import QtQml
import Korva.ts 1.0

QtObject {
    /// The text of a key. Reading emptyStr makes the caller's binding follow a change of language.
    function korTr(key) {
        return KorvaTS.emptyStr + KorvaTS.Str(key)
    }
}
