"""Makes the medium weight of a font out of its regular one: every outline grows a little.

usage: medium_font.py REGULAR.OTF TARGET
"""
import math
import sys

from fontTools.pens.recordingPen import RecordingPen
from fontTools.pens.t2CharStringPen import T2CharStringPen
from fontTools.ttLib import TTFont

GROWTH = 6  # font units on each side of a stroke


def direction(start, end):
    x, y = end[0] - start[0], end[1] - start[1]
    length = math.hypot(x, y)
    return (x / length, y / length) if length else None


def grown(points):
    """The closed outline, each point moved away from the ink, which lies to the left of the way."""
    result = []
    for index, point in enumerate(points):
        others = points[index + 1:] + points[:index]
        arriving = next((way for other in reversed(others) if (way := direction(other, point))), None)
        leaving = next((way for other in others if (way := direction(point, other))), None)
        if not arriving or not leaving:
            return points
        # Where the two sides of the corner meet once both have moved; a sharp corner doesn't run away.
        x, y = arriving[1] + leaving[1], -arriving[0] - leaving[0]
        reach = GROWTH / max(1 + arriving[0] * leaving[0] + arriving[1] * leaving[1], 0.5)
        result.append((round(point[0] + x * reach), round(point[1] + y * reach)))
    return result


def redraw(recording, pen):
    contour = []
    for name, points in recording:
        if name != "closePath":
            contour.append((name, points))
            continue
        moved = iter(grown([point for _, part in contour for point in part]))
        for step, part in contour:
            getattr(pen, step)(*(next(moved) for _ in part))
        pen.closePath()
        contour = []


def main(source, target):
    font = TTFont(source)
    top = font["CFF "].cff.topDictIndex[0]
    glyphs = font.getGlyphSet()
    drawn = {}
    for name in font.getGlyphOrder():
        recording = RecordingPen()
        glyphs[name].draw(recording)
        pen = T2CharStringPen(font["hmtx"][name][0], glyphs)
        redraw(recording.value, pen)
        old = top.CharStrings[name]
        drawn[name] = pen.getCharString(old.private, old.globalSubrs)
    for name, drawing in drawn.items():
        top.CharStrings[name] = drawing
    font["OS/2"].usWeightClass = 500
    for record in font["name"].names:
        if record.nameID in (2, 17):
            record.string = "Medium"
        elif record.nameID in (4, 6):
            record.string = str(record).replace("Regular", "Medium")
    font.save(target)


if __name__ == "__main__":
    main(*sys.argv[1:])
