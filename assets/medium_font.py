"""Makes the medium weight of a font out of its regular one: every outline grows a little.

usage: medium_font.py REGULAR TARGET
"""
import math
import sys

from fontTools.pens.recordingPen import DecomposingRecordingPen
from fontTools.pens.t2CharStringPen import T2CharStringPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTFont

GROWTH = 6  # font units on each side of a stroke


def direction(start, end):
    x, y = end[0] - start[0], end[1] - start[1]
    length = math.hypot(x, y)
    return (x / length, y / length) if length else None


def grown(points, growth):
    """The closed outline, each point moved to the right of the way; by a negative growth, to its left."""
    result = []
    for index, point in enumerate(points):
        others = points[index + 1:] + points[:index]
        arriving = next((way for other in reversed(others) if (way := direction(other, point))), None)
        leaving = next((way for other in others if (way := direction(point, other))), None)
        if not arriving or not leaving:
            return points
        # Where the two sides of the corner meet once both have moved; a sharp corner doesn't run away.
        x, y = arriving[1] + leaving[1], -arriving[0] - leaving[0]
        reach = growth / max(1 + arriving[0] * leaving[0] + arriving[1] * leaving[1], 0.5)
        result.append((round(point[0] + x * reach), round(point[1] + y * reach)))
    return result


def redraw(glyphs, name, pen, growth):
    recording = DecomposingRecordingPen(glyphs)
    glyphs[name].draw(recording)
    contour = []
    for name, points in recording.value:
        if name != "closePath":
            contour.append((name, points))
            continue
        moved = iter(grown([point for _, part in contour for point in part], growth))
        for step, part in contour:
            getattr(pen, step)(*(next(moved) for _ in part))
        pen.closePath()
        contour = []


def thicken_postscript(font):
    """The ink lies to the left of the outline's way."""
    top = font["CFF "].cff.topDictIndex[0]
    glyphs = font.getGlyphSet()
    drawn = {}
    for name in font.getGlyphOrder():
        pen = T2CharStringPen(font["hmtx"][name][0], glyphs)
        redraw(glyphs, name, pen, GROWTH)
        old = top.CharStrings[name]
        drawn[name] = pen.getCharString(old.private, old.globalSubrs)
    for name, drawing in drawn.items():
        top.CharStrings[name] = drawing


def thicken_truetype(font):
    """The ink lies to the right of the outline's way."""
    glyphs = font.getGlyphSet()
    drawn = {}
    for name in font.getGlyphOrder():
        pen = TTGlyphPen(glyphs)
        redraw(glyphs, name, pen, -GROWTH)
        drawn[name] = pen.glyph()
    for name, drawing in drawn.items():
        font["glyf"][name] = drawing


def main(source, target):
    font = TTFont(source)
    thicken_truetype(font) if "glyf" in font else thicken_postscript(font)
    font["OS/2"].usWeightClass = 500
    for record in font["name"].names:
        if record.nameID in (2, 17):
            record.string = "Medium"
        elif record.nameID in (4, 6):
            record.string = str(record).replace("Regular", "Medium")
    font.save(target)


if __name__ == "__main__":
    main(*sys.argv[1:])
