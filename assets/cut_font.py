"""Cuts the simplified Chinese face out of a collection of Noto Sans CJK, with the characters of GB 2312 and Latin."""
import sys

from fontTools import subset
from fontTools.ttLib import TTCollection

source, target = sys.argv[1:]
face = next(font for font in TTCollection(source) if font["name"].getDebugName(1).startswith("Noto Sans CJK SC"))
wanted = set(range(0x20, 0x180)) | set(range(0x2010, 0x2040)) | set(range(0xFF01, 0xFF5F))
for row in range(0xA1, 0xF8):
    for cell in range(0xA1, 0xFF):
        wanted.update(map(ord, bytes((row, cell)).decode("gb2312", "ignore")))

wanted.remove(0x2026)  # Its dots hang at half height; without it, Qt ends a shortened text with three full stops.

options = subset.Options(layout_features=["kern", "liga"], hinting=False, name_IDs=["*"], notdef_outline=True)
cutter = subset.Subsetter(options)
cutter.populate(unicodes=wanted)
cutter.subset(face)
face.save(target)
