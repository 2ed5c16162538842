"""Fails when a text has no English words, or nobody reads it, or a language leaves out a place to fill in.

Also lists, without failing, what each language lacks. The program shows English there.
"""
import json
import re
import sys
from pathlib import Path

house = Path(__file__).parents[2]
ASKING = re.compile(r'\b(?:korTr|translateText|Str|showToast|recordErrorOccurred|notify|tell|notices\.show\w*)\(\s*(?:QStringLiteral\(|u)?"((?:[^"\\]|\\.)+)"')
ON_PHONE = re.compile(r'\b(?:data-(?:text|label)=|text\(|title: |hint: |action: )"([^"]+)"')
QUOTED = re.compile(r'"((?:[^"\\\n]|\\.)*)"|\'((?:[^\'\\\n]|\\.)*)\'|`((?:[^`\\]|\\.)*)`')
PLACES = re.compile(r"%\d")

texts = {file.stem: json.loads(file.read_text("utf-8")) for file in (house / "assets/translations").glob("*.json")}
english = texts.pop("en-US")
faults = [f"{key}: empty in English" for key, text in english.items() if not text.strip()]
for language, table in texts.items():
    faults += [f"{key}: in {language}, but not in English" for key in table.keys() - english.keys()]
    for key in english.keys() & table.keys():
        if sorted(PLACES.findall(table[key])) != sorted(PLACES.findall(english[key])):
            faults.append(f"{key}: {language} has other places to fill in than English")
        if not table[key].strip():
            faults.append(f"{key}: empty in {language}")

asked = 0
quoted = set()
for file in [*(house / "programs/desktop").rglob("*"), *(house / "libs/platform").rglob("*.h")]:
    if file.suffix not in (".qml", ".cpp", ".h", ".html", ".js"):
        continue
    source = file.read_text("utf-8")
    for key in (ON_PHONE if file.parent.name == "page" else ASKING).findall(source):
        asked += 1
        quoted.add(key)
        if key not in english:
            faults.append(f"{file.relative_to(house)}: no text for '{key}'")
    for text in map("".join, QUOTED.findall(source)):
        quoted.update(text.replace(r"\n", "\n").replace(r"\"", '"').split(", "))

if asked < 10:
    faults.append("hardly any text found: does this test still know how the program asks for one?")

# Some keys are put together, as "focus" + "_mode" and `toast_${mode}_${what}`.
starts = [text for text in quoted if text.endswith(("_", "."))]
ends = [text for text in quoted if text.startswith(("_", "."))]
patterns = [re.compile(".+".join(map(re.escape, re.split(r"\$\{.*?\}", text)))) for text in quoted if re.match(r"\w{4,}\$\{", text)]


def is_read(key):
    return (key in quoted or any(pattern.fullmatch(key) for pattern in patterns)
            or any(key.startswith(start) and key[len(start):] in quoted for start in starts)
            or any(key.endswith(end) and key[:-len(end)] in quoted for end in ends))


faults += [f"{key}: nobody reads it" for key in english if not is_read(key)]

for language, table in sorted(texts.items()):
    for key in english.keys() - table.keys():
        print(f"{language} lacks {key}: {english[key]}")
print(*faults, sep="\n")
sys.exit(bool(faults))
