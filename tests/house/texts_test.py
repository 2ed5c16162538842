"""Every text that the desktop program shows has its words in every language, with the same places to fill in."""
import json
import re
import sys
from pathlib import Path

house = Path(__file__).parents[2]
ASKING = re.compile(r'\b(?:korTr|translateText|Str|showToast|recordErrorOccurred|notify|tell|notices\.show\w*)\(\s*(?:QStringLiteral\(|u)?"((?:[^"\\]|\\.)+)"')

ON_PHONE = re.compile(r'\b(?:data-(?:text|label)=|text\(|title: |hint: |action: )"([^"]+)"')

PLACES = re.compile(r"%\d")

texts = {file.stem: json.loads(file.read_text("utf-8")) for file in (house / "assets/translations").glob("*.json")}
english = texts["en-US"]
faults = []
for language, table in texts.items():
    faults += [f"{key}: only in one of English and {language}" for key in english.keys() ^ table.keys()]
    for key in english.keys() & table.keys():
        text, like = table[key], english[key]
        if sorted(PLACES.findall(text)) != sorted(PLACES.findall(like)):
            faults.append(f"{key}: {language} has other places to fill in than English")
        if not text.strip():
            faults.append(f"{key}: empty in {language}")

used = 0
for file in (house / "programs/desktop").rglob("*"):
    if file.suffix not in (".qml", ".cpp", ".h", ".html", ".js"):
        continue
    for key in (ON_PHONE if file.parent.name == "page" else ASKING).findall(file.read_text("utf-8")):
        used += 1
        if key not in english:
            faults.append(f"{file.relative_to(house)}: no text for '{key}'")

if used < 10:
    faults.append("hardly any text found: does this test still know how the program asks for one?")
print(*faults, sep="\n")
sys.exit(bool(faults))
