"""Every text that the desktop program shows has its words in both languages, with the same places to fill in."""
import json
import re
import sys
from pathlib import Path

house = Path(__file__).parents[2]
ASKING = re.compile(r'\b(?:korTr|translateText|Str|showToast|recordErrorOccurred)\(\s*(?:QStringLiteral\(|u)?"((?:[^"\\]|\\.)+)"')

texts = {name: json.loads((house / f"assets/translations/{name}.json").read_text("utf-8")) for name in ("en-US", "zh-CN")}
english, chinese = texts.values()
faults = [f"{key}: only in one language" for key in english.keys() ^ chinese.keys()]
faults += [f"{key}: empty" for table in texts.values() for key, text in table.items() if not text.strip()]
faults += [f"{key}: the languages differ in %1" for key in english.keys() & chinese.keys()
           if english[key].count("%1") != chinese[key].count("%1")]

used = 0
for file in (house / "programs/desktop").rglob("*"):
    if file.suffix not in (".qml", ".cpp", ".h"):
        continue
    for key in ASKING.findall(file.read_text("utf-8")):
        used += 1
        if key not in english:
            faults.append(f"{file.relative_to(house)}: no text for '{key}'")

if used < 10:
    faults.append("hardly any text found: does this test still know how the program asks for one?")
print(*faults, sep="\n")
sys.exit(bool(faults))
