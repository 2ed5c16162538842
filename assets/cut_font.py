"""Cuts one face out of a font collection, with Latin and the common characters of one East Asian script.

usage: cut_font.py COLLECTION FAMILY SCRIPT TARGET
"""
import logging
import sys

from fontTools import subset
from fontTools.ttLib import TTCollection, TTFont

# The character set that names a script's common characters, and its rows.
SCRIPTS = {"chinese": ("gb2312", 0xF8), "everyday-chinese": ("gb2312", 0xD8), "korean": ("euc_kr", 0xC9),
           "japanese": ("euc_jp", 0xD0)}


def characters(script):
    encoding, end = SCRIPTS[script]
    wanted = set(range(0x20, 0x180)) | set(range(0x2010, 0x2040)) | set(range(0xFF01, 0xFF5F))
    for row in range(0xA1, end):
        for cell in range(0xA1, 0xFF):
            wanted.update(map(ord, bytes((row, cell)).decode(encoding, "ignore")))
    wanted.remove(0x2026)  # Its dots hang at half height; without it, Qt ends a shortened text with three full stops.
    return wanted


def cut(source, family, script, target):
    logging.disable()  # Some of the fonts are a little untidy.
    faces = TTCollection(source) if source.endswith(".ttc") else [TTFont(source)]
    face = next(face for face in faces if face["name"].getDebugName(1).startswith(family))
    options = subset.Options(layout_features=["kern", "liga"], hinting=False, name_IDs=["*"], notdef_outline=True)
    cutter = subset.Subsetter(options)
    cutter.populate(unicodes=characters(script))
    cutter.subset(face)
    face.save(target)


if __name__ == "__main__":
    cut(*sys.argv[1:])
