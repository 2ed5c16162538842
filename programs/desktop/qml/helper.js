.pragma library

// Letters that the Option key turns into other characters on a Mac keyboard, by these characters.
const optionLetters = {
    "\u2211": "W", "\u00B4": "E", "\u00AE": "R", "\u2020": "T", "\u00A5": "Y", "\u00A8": "U", "\u02C6": "I",
    "\u00F8": "O", "\u03C0": "P", "\u00E5": "A", "\u00DF": "S", "\u2202": "D", "\u0192": "F", "\u00A9": "G",
    "\u02D9": "H", "\u2206": "J", "\u02DA": "K", "\u00AC": "L", "\u03A9": "Z", "\u2248": "X", "\u00E7": "C",
    "\u221A": "V", "\u222B": "B", "\u00B5": "M", "\u03BC": "M"
}

function isMacOS() {
    return Qt.platform.os === "osx"
}

/// The name that a hotkey shows for a Qt key code; undefined for keys that no hotkey takes.
function keyCode2String(code) {
    const names = { [Qt.Key_Left]: "Left", [Qt.Key_Up]: "Up", [Qt.Key_Right]: "Right", [Qt.Key_Down]: "Down",
                    [Qt.Key_Minus]: "-", [Qt.Key_Equal]: "+", [Qt.Key_Plus]: "+" }
    if (names[code])
        return names[code]
    if (code > 0xFFFF)
        return undefined
    const character = String.fromCharCode(code)
    const shiftedDigit = ")!@#$%^&*(".indexOf(character)
    if (shiftedDigit >= 0)
        return String(shiftedDigit)
    if (/^[0-9A-Z]$/.test(character))
        return character
    return character === "\u207F" ? "N" : optionLetters[character]
}

/// The letter behind a character that the Option key made; empty for all others.
function optionCharToKey(character) {
    return character === "\u00AA" ? "N" : optionLetters[character] ?? ""
}
