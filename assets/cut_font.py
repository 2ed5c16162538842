"""Cuts one face out of a font or a collection: Latin letters, and the common characters of some scripts.

usage: cut_font.py FONT FAMILY SCRIPT[+SCRIPT] TARGET
"""
import logging
import sys

from fontTools import subset
from fontTools.ttLib import TTCollection, TTFont

# East Asian scripts: the character set that names the common characters, and where its rows end.
CHARACTER_SETS = {"chinese": ("gb2312", 0xF8), "everyday-chinese": ("gb2312", 0xD8), "korean": ("euc_kr", 0xC9),
                  "japanese": ("euc_jp", 0xD0), "traditional-chinese": ("big5", 0xC7)}
# Scripts whose letters change with their neighbours: their part of Unicode.
BLOCKS = {"arabic": range(0x600, 0x700), "devanagari": range(0x900, 0x980), "thai": range(0xE00, 0xE80)}
LATIN = {*range(0x20, 0x250), *range(0x1E00, 0x1F00), *range(0x2010, 0x2040)}
QUOTES = (0x2018, 0x2019, 0x201C, 0x201D)
# Above and below the base line, in parts of the size: as the CJK fonts have it.
ASCENT, DESCENT = 1.16, 0.288


def characters(script):
    if script == "latin":
        return LATIN
    if script in BLOCKS:
        # Qt draws an invisible character as a space; where the font has none, the whole text becomes a box.
        return {0x20, *BLOCKS[script], *range(0x200B, 0x2010), 0x25CC}
    encoding, end = CHARACTER_SETS[script]
    wanted = LATIN | set(range(0xFF01, 0xFF5F))
    for row in range(0xA1, end):
        for cell in range(0x40, 0xFF):
            wanted.update(map(ord, bytes((row, cell)).decode(encoding, "ignore")))
    wanted.remove(0x2026)  # Its dots hang at half height; without it, Qt ends a shortened text with three full stops.
    return wanted


def level(face):
    """Lets a line be as tall as one of the CJK fonts, beside which the face is used."""
    size = face["head"].unitsPerEm
    lines, system = face["hhea"], face["OS/2"]
    lines.ascent = system.sTypoAscender = system.usWinAscent = round(ASCENT * size)
    system.usWinDescent = round(DESCENT * size)
    lines.descent = system.sTypoDescender = -system.usWinDescent


def narrow_quotes(face, narrow):
    """The Chinese faces have quotes as wide as an ideograph, so that an apostrophe tears its word apart. They share their
    glyphs with the collection's Japanese face, which has narrow ones."""
    glyphs = narrow.getBestCmap()
    for table in face["cmap"].tables:
        table.cmap.update({quote: glyphs[quote] for quote in QUOTES if quote in table.cmap})


def rename(face):
    """Gives the family a name of its own; else the PC's whole font of the old name would be taken in its place."""
    for record in face["name"].names:
        record.string = str(record).replace("Noto", "Ostrel")


def cut(source, family, scripts, target, renamed=False):
    logging.disable()  # Some of the fonts are a little untidy.
    faces = TTCollection(source) if source.endswith(".ttc") else [TTFont(source)]
    face = next(face for face in faces if face["name"].getDebugName(1).startswith(family))
    scripts = scripts.split("+")
    east_asian = scripts[0] in CHARACTER_SETS
    options = subset.Options(layout_features=["kern", "liga"] if east_asian else ["*"], hinting=False, name_IDs=["*"],
                             notdef_outline=True)
    narrow_quotes(face, faces[0])
    cutter = subset.Subsetter(options)
    cutter.populate(unicodes=set().union(*map(characters, scripts)))
    cutter.subset(face)
    if not east_asian:
        level(face)
    if renamed:
        rename(face)
    face.save(target)


if __name__ == "__main__":
    cut(*sys.argv[1:], renamed=True)
