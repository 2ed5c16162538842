"""Builds the icon font of the user interface.

usage: icon_font.py ICONS.TXT KORICON.QML OUT.TTF

KorIcon.qml gives every icon its character, icons.txt its picture: a recipe made of glyphs of free icon fonts and of the
shapes below. A recipe is read from left to right:

    name              a glyph of Material Design Icons, or a shape of SHAPES
    fa:f256           a glyph of Font Awesome
    letter:X          a letter
    name*0.8          scaled about the centre
    name@90           turned clockwise by so many degrees
    a + b             b at the lower right corner of a, with a gap round it, as a badge
    a in b            a, made smaller, within b
    off a             a, crossed out
    line a            the outline of a

All pictures lie on a grid of 24 x 24, y downwards.
"""
import logging
import math
import re
import sys

import pyclipper
from fontTools.fontBuilder import FontBuilder
from fontTools.pens.basePen import BasePen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTFont

FONTS = "/usr/share/fonts/truetype/"
GRID = 24
UNIT = 100  # font units a grid unit
EM = GRID * UNIT
ASCENT = round(EM * 0.875)


# Areas: lists of closed polygons in grid units.

def clip(operation, area, other):
    clipper = pyclipper.Pyclipper()
    for part, role in ((area, pyclipper.PT_SUBJECT), (other, pyclipper.PT_CLIP)):
        if part:
            clipper.AddPaths(pyclipper.scale_to_clipper(part, 2 ** 16), role, True)
    result = clipper.Execute(operation, pyclipper.PFT_NONZERO, pyclipper.PFT_NONZERO)
    return pyclipper.scale_from_clipper(result, 2 ** 16)


def union(*areas):
    return clip(pyclipper.CT_UNION, sum(areas, []), [])


def minus(area, other):
    return clip(pyclipper.CT_DIFFERENCE, area, other)


def grow(area, distance):
    offset = pyclipper.PyclipperOffset(arc_tolerance=0.01 * 2 ** 16)
    offset.AddPaths(pyclipper.scale_to_clipper(area, 2 ** 16), pyclipper.JT_ROUND, pyclipper.ET_CLOSEDPOLYGON)
    return pyclipper.scale_from_clipper(offset.Execute(distance * 2 ** 16), 2 ** 16)


def moved(area, scale=1.0, dx=0.0, dy=0.0, turn=0.0, mirror=False):
    """Scaled and turned about the centre of the grid, then shifted."""
    cos, sin, half = math.cos(math.radians(turn)) * scale, math.sin(math.radians(turn)) * scale, GRID / 2
    flip = -1 if mirror else 1
    return [[(half + dx + flip * ((x - half) * cos - (y - half) * sin), half + dy + (x - half) * sin + (y - half) * cos)
             for x, y in polygon] for polygon in area]


# Shapes that the fonts lack.

def circle(x, y, radius):
    return [[(x + radius * math.cos(a * math.pi / 32), y + radius * math.sin(a * math.pi / 32)) for a in range(64)]]


def stroke(width, *points):
    """A line through the points with round ends and corners."""
    offset = pyclipper.PyclipperOffset(arc_tolerance=0.01 * 2 ** 16)
    offset.AddPath(pyclipper.scale_to_clipper(points, 2 ** 16), pyclipper.JT_ROUND, pyclipper.ET_OPENROUND)
    return pyclipper.scale_from_clipper(offset.Execute(width / 2 * 2 ** 16), 2 ** 16)


def box(left, top, right, bottom, radius=0.0):
    if not radius:
        return [[(left, top), (right, top), (right, bottom), (left, bottom)]]
    return grow(box(left + radius, top + radius, right - radius, bottom - radius), radius)


def frame(left, top, right, bottom, radius, width):
    inner = max(radius - width, 0)
    return minus(box(left, top, right, bottom, radius),
                 box(left + width, top + width, right - width, bottom - width, inner))


def corners():
    """The corners of a view finder."""
    bars = frame(2, 2, 22, 22, 3, 2)
    return minus(bars, union(box(8, 0, 16, 24), box(0, 8, 24, 16)))


def hand(*fingers):
    """A raised hand with the lines of the fingers that are stretched out."""
    return union(box(6.9, 11.2, 19.2, 22, 4.6), *(stroke(2.6, *finger) for finger in fingers))


THUMB = ((9.5, 18.5), (6.4, 16), (3.2, 12))
INDEX = ((8.6, 13), (7.6, 4.2))


def two_mirrored_triangles():
    left = [[(10, 4), (10, 20), (2, 20)]]
    right = minus([[(14, 4), (14, 20), (22, 20)]], [[(15.5, 10.4), (15.5, 18.5), (19.6, 18.5)]])
    dashes = [box(11.3, top, 12.7, top + 3) for top in (2, 7.7, 13.3, 19)]
    return union(left, right, *dashes)


def overhead_camera():
    """A camera that looks down on a desk."""
    body = minus(box(7.5, 2, 16.5, 9, 2), circle(12, 5.5, 1.8))
    rays = union(stroke(1.5, (7.5, 11.5), (4.8, 17)), stroke(1.5, (12, 11.5), (12, 17)), stroke(1.5, (16.5, 11.5), (19.2, 17)))
    return union(body, rays, stroke(2, (3, 20.5), (21, 20.5)))


def spark():
    """A star with four points: something clever."""
    points = []
    for a in range(4):
        for radius, angle in ((10, a * 90), (3.2, a * 90 + 45)):
            points.append((12 + radius * math.sin(math.radians(angle)), 12 - radius * math.cos(math.radians(angle))))
    return grow([points], 0.8)


SHAPES = {
    "triangle-up": lambda: [[(12, 0), (36, 24), (-12, 24)]],
    "triangle-down": lambda: [[(-12, 0), (36, 0), (12, 24)]],
    "tick": lambda: stroke(3, (5, 12.5), (10, 17.5), (19.5, 7)),
    "chevron": lambda: stroke(2.4, (4.5, 8.2), (12, 15.8), (19.5, 8.2)),
    "step": lambda: stroke(3, (4, 8.5), (12, 15.5), (20, 8.5)),
    "bar": lambda: stroke(1.6, (4, 12), (20, 12)),
    "bar-wide": lambda: stroke(1.8, (3, 12), (21, 12)),
    "cross": lambda: union(stroke(1.6, (5, 5), (19, 19)), stroke(1.6, (19, 5), (5, 19))),
    "cross-wide": lambda: union(stroke(1.8, (4, 4), (20, 20)), stroke(1.8, (20, 4), (4, 20))),
    "plus-bold": lambda: union(stroke(2.4, (4, 12), (20, 12)), stroke(2.4, (12, 4), (12, 20))),
    "minus-bold": lambda: stroke(2.4, (4, 12), (20, 12)),
    "window": lambda: frame(4, 4, 20, 20, 2, 1.6),
    "windows-two": lambda: union(frame(3.5, 7.5, 16.5, 20.5, 2, 1.6),
                                 minus(frame(7.5, 3.5, 20.5, 16.5, 2, 1.6), box(3.5, 7.5, 16.5, 20.5, 2))),
    "toolbar": lambda: union(frame(2, 4, 22, 20, 3, 1.8), box(6, 13, 18, 16.4, 1.6)),
    "wide": lambda: frame(1.5, 6, 22.5, 18, 2.4, 2),
    "tall": lambda: frame(6, 1.5, 18, 22.5, 2.4, 2),
    "square": lambda: frame(3, 3, 21, 21, 3, 2),
    "corners": corners,
    "ring": lambda: minus(circle(12, 12, 9.5), circle(12, 12, 7.6)),
    "edge": lambda: union(stroke(2, (3.5, 3), (3.5, 21)), box(7, 5.5, 21, 10.5, 1.2), box(7, 13.5, 16, 18.5, 1.2)),
    "middle": lambda: union(stroke(1.8, (12, 2.5), (12, 21.5)), box(3, 5.5, 21, 10.5, 1.2), box(6.5, 13.5, 17.5, 18.5, 1.2)),
    "flip": two_mirrored_triangles,
    "overhead": overhead_camera,
    "spark": spark,
    "palm": lambda: hand(THUMB, INDEX, ((11.9, 12.5), (11.9, 2.9)), ((15.1, 13), (16.1, 4.2)), ((18, 14.5), (20, 8))),
    "victory": lambda: hand(((10, 14), (6.6, 3.8)), ((13, 14), (16.4, 3.8))),
    "ell": lambda: hand(THUMB, INDEX),
}


# Glyphs of the fonts.

class Flattened(BasePen):
    """Collects the outlines of a glyph as polygons."""

    def __init__(self, glyphs):
        super().__init__(glyphs)
        self.polygons = []

    def _moveTo(self, point):
        self.polygons.append([point])

    def _lineTo(self, point):
        self.polygons[-1].append(point)

    def _curveToOne(self, a, b, end):
        start = self._getCurrentPoint()
        for step in range(1, 13):
            t = step / 12
            weights = ((1 - t) ** 3, 3 * t * (1 - t) ** 2, 3 * t * t * (1 - t), t ** 3)
            self.polygons[-1].append(tuple(sum(w * p[i] for w, p in zip(weights, (start, a, b, end))) for i in (0, 1)))


class Source:
    def __init__(self, file, size=None):
        self.font = TTFont(FONTS + file)
        self.glyphs = self.font.getGlyphSet()
        self.size = size or self.font["head"].unitsPerEm

    def area(self, glyph, centred=False):
        pen = Flattened(self.glyphs)
        self.glyphs[glyph].draw(pen)
        scale, ascent = GRID / self.size, self.font["hhea"].ascent
        area = [[(x * scale, (ascent - y) * scale) for x, y in polygon] for polygon in pen.polygons if len(polygon) > 2]
        if not area:
            raise ValueError(f"the glyph {glyph} is empty")
        return self.fitted(area) if centred else area

    @staticmethod
    def fitted(area, size=20.0):
        xs, ys = zip(*(point for polygon in area for point in polygon))
        scale = size / max(max(xs) - min(xs), max(ys) - min(ys))
        x, y = (max(xs) + min(xs)) / 2, (max(ys) + min(ys)) / 2
        return [[(12 + (px - x) * scale, 12 + (py - y) * scale) for px, py in polygon] for polygon in area]


class Kitchen:
    def __init__(self):
        self.design = Source("materialdesignicons-webfont/materialdesignicons-webfont.ttf")
        self.awesome = Source("font-awesome/fontawesome-webfont.ttf")
        self.letters = Source("roboto/unhinted/RobotoTTF/Roboto-Medium.ttf")

    def one(self, word):
        name, scale, turn = re.fullmatch(r"(.+?)(?:\*([\d.]+))?(?:@(\d+))?", word).groups()
        if name in SHAPES:
            area = SHAPES[name]()
        elif name.startswith("letter:"):
            area = self.letters.area(self.letters.font.getBestCmap()[ord(name[7:])], centred=True)
        elif name.startswith("fa:"):
            area = self.awesome.area(self.awesome.font.getBestCmap()[int(name[3:], 16)], centred=True)
        else:
            area = self.design.area(name)
        return moved(union(area), scale=float(scale or 1), turn=float(turn or 0))

    def cook(self, recipe):
        if " + " in recipe:
            base, badge = recipe.split(" + ")
            badge = moved(self.cook(badge), scale=0.5, dx=6, dy=6)
            hull = grow(badge, 1.6)
            return union(minus(moved(self.cook(base), scale=0.94, dx=-0.7, dy=-0.7), hull), badge)
        if " in " in recipe:
            inner, outer = recipe.split(" in ")
            return union(moved(self.cook(inner), scale=0.62), self.cook(outer))
        if recipe.startswith("off "):
            line = [(3.5, 3.5), (20.5, 20.5)]
            shadow = [(x + 1.2, y - 1.2) for x, y in line]
            return union(minus(self.cook(recipe[4:]), union(stroke(2, *line), stroke(2.4, *shadow))), stroke(2, *line))
        if recipe.startswith("line "):
            area = self.cook(recipe[5:])
            return minus(area, grow(area, -1.5))
        return self.one(recipe)


def glyph(area):
    pen = TTGlyphPen(None)
    for polygon in area:
        points = [(round(x * UNIT), round(ASCENT - y * UNIT)) for x, y in polygon]
        pen.moveTo(points[0])
        for point in points[1:]:
            pen.lineTo(point)
        pen.closePath()
    return pen.glyph()


def main(recipes_file, names_file, out):
    logging.disable()  # the icon fonts are a little untidy
    with open(names_file, encoding="utf-8") as file:
        characters = {name: int(code, 16) for name, code in re.findall(r'string (\w+): "\\u(\w+)"', file.read())}
    with open(recipes_file, encoding="utf-8") as file:
        recipes = dict(line.split(None, 1) for line in file.read().splitlines() if line and not line.startswith("#"))
    if recipes.keys() != characters.keys():
        sys.exit(f"icons.txt and KorIcon.qml differ in {sorted(recipes.keys() ^ characters.keys())}")

    kitchen = Kitchen()
    glyphs = {".notdef": TTGlyphPen(None).glyph()}
    for name, recipe in recipes.items():
        try:
            glyphs[name] = glyph(kitchen.cook(recipe.strip()))
        except (KeyError, ValueError) as error:
            sys.exit(f"{name}: no picture for '{recipe}' ({error})")

    builder = FontBuilder(EM, isTTF=True)
    builder.setupGlyphOrder(list(glyphs))
    builder.setupCharacterMap({characters[name]: name for name in recipes})
    builder.setupGlyf(glyphs)
    builder.setupHorizontalMetrics({name: (EM, getattr(shape, "xMin", 0)) for name, shape in glyphs.items()})
    builder.setupHorizontalHeader(ascent=ASCENT, descent=ASCENT - EM)
    builder.setupNameTable({"familyName": "KorIcons", "styleName": "Regular"})
    builder.setupOS2(sTypoAscender=ASCENT, sTypoDescender=ASCENT - EM, usWinAscent=ASCENT, usWinDescent=EM - ASCENT)
    builder.setupPost(keepGlyphNames=False)
    builder.font["head"].created = builder.font["head"].modified = 0
    builder.font.recalcTimestamp = False
    builder.save(out)


if __name__ == "__main__":
    main(*sys.argv[1:])
