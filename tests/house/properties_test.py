"""Fails when no view reads a property, unless the comment above it says that: its control was forgotten."""
import re
import sys
from pathlib import Path

desktop = Path(__file__).parents[2] / "programs/desktop"
COMMENT_AND_CODE = re.compile(r"((?:^ *//.*\n)*)((?:^(?! *//).*\S.*\n)+)", re.MULTILINE)
PROPERTY = re.compile(r"^ *(?:Q_PROPERTY\((?!type )[^)]*?(\w+)\s(?:READ|MEMBER)\s|(?:CAMERA|EFFECT|VIEW)_SETTING\(\w+, (\w+),)", re.MULTILINE)

views = "".join(file.read_text("utf-8") for file in (desktop / "qml").rglob("*") if file.suffix in (".qml", ".js"))
read = set(re.findall(r"\w+", re.sub(r'//.*|korTr\("[^"]*"\)', "", views)))
properties = [(header.name, "".join(names))
              for header in sorted(desktop.rglob("*.h"))
              for comment, code in COMMENT_AND_CODE.findall(header.read_text("utf-8")) if "No view reads" not in comment
              for names in PROPERTY.findall(code)]
faults = [f"{header}: no view reads {name}" for header, name in properties if name not in read]
if len(properties) < 300:
    faults.append("hardly any property found: does this test still know how one is declared?")
print(*faults, sep="\n")
sys.exit(bool(faults))
