"""What the virtual backgrounds are painted with.

A scene is painted small and slightly out of focus, as a camera sees what is behind a person, and then scaled up. Places
are in units of a landscape picture's height: x from the middle, y from 0 at its top to 1 at its bottom. An upright
picture is narrower and shows more above and below."""
import math
import random
from functools import cache

import numpy as np
from PIL import Image, ImageColor, ImageDraw, ImageFilter

LANDSCAPE, UPRIGHT = (1920, 1080), (1088, 1920)


@cache
def rgb(colour):
    return np.array(ImageColor.getrgb(colour), np.float32)


def mix(first, second, share):
    return "#%02x%02x%02x" % tuple(int(value) for value in rgb(first) + (rgb(second) - rgb(first)) * share)


def ramp(values, stops):
    """Colours for an array of values, from {value: colour}."""
    colours = np.array([rgb(colour) for colour in stops.values()])
    return np.stack([np.interp(values, list(stops), channel) for channel in colours.T], -1).astype(np.float32)


@cache
def grain(size):
    """Without it the smooth gradients show stripes once they are video."""
    return np.random.default_rng(1).integers(-2, 3, (size[1], size[0], 1), np.int16)


class Canvas:
    def __init__(self, size=LANDSCAPE, reduction=2, seed=1):
        self.final_size = size
        self.size = width, height = size[0] // reduction, size[1] // reduction
        upright = height > width
        self.unit = width / 1.16 if upright else height
        self.right = width / self.unit / 2
        self.left = -self.right
        self.top = -0.55 if upright else 0.0
        self.bottom = self.top + height / self.unit
        self.x = np.linspace(self.left, self.right, width, dtype=np.float32)[None, :]
        self.y = np.linspace(self.top, self.bottom, height, dtype=np.float32)[:, None]
        self.pixels = np.zeros((height, width, 3), np.float32)
        self.random = random.Random(seed)

    def between(self, low, high):
        return self.random.uniform(low, high)

    # Shapes

    def shape(self, outlines, colour, opacity=1.0, soft=0.0015, glowing=False):
        """Fills polygons. The colour may be {y: colour}; a glowing shape adds its light to what is there."""
        margin = 3 * soft * self.unit + 2
        outlines = [(np.array(points) - (self.left, self.top)) * self.unit for points in outlines]
        corners = np.concatenate(outlines)
        x0, y0 = np.maximum(corners.min(0) - margin, 0).astype(int)
        x1, y1 = np.minimum(corners.max(0) + margin, self.size).astype(int)
        if x0 >= x1 or y0 >= y1:
            return
        mask = Image.new("L", (x1 - x0, y1 - y0))
        for points in outlines:
            ImageDraw.Draw(mask).polygon((points - (x0, y0)).ravel().tolist(), fill=255)
        share = np.asarray(mask.filter(ImageFilter.GaussianBlur(soft * self.unit)), np.float32)[..., None]
        paint = ramp(self.y[y0:y1], colour) if isinstance(colour, dict) else rgb(colour)
        area = self.pixels[y0:y1, x0:x1]
        area += (paint if glowing else paint - area) * (share * (opacity / 255))

    def box(self, left, top, right, bottom, colour, **how):
        self.shape([rectangle(left, top, right, bottom)], colour, **how)

    def disc(self, x, y, radius, colour, flat=1.0, **how):
        self.shape([ellipse(x, y, radius, radius * flat)], colour, **how)

    def smooth_disc(self, x, y, radius, colour, strength):
        """A light that can move by less than a pixel."""
        columns = slice(*np.searchsorted(self.x[0], (x - radius - 0.01, x + radius + 0.01)))
        rows = slice(*np.searchsorted(self.y[:, 0], (y - radius - 0.01, y + radius + 0.01)))
        inside = radius - np.hypot(self.x[:, columns] - x, self.y[rows] - y)
        self.pixels[rows, columns] += np.clip(inside / 0.006 + 0.5, 0, 1)[..., None] * (rgb(colour) * strength)

    def band(self, top, bottom, colour, **how):
        self.box(self.left - 1, top, self.right + 1, bottom, colour, **how)

    def below(self, heights, colour, **how):
        """Everything under a line that has a height for each column."""
        line = list(zip(self.x[0, ::2], heights[::2]))
        self.shape([line + [(self.right + 1, heights[-1]), (self.right + 1, 3), (self.left - 1, 3)]], colour, **how)

    def ridge(self, height, roughness, scale=1.0, octaves=6):
        """The heights of a line of hills."""
        line = np.full(self.size[0], height, np.float32)
        for octave in range(octaves):
            wave = np.sin(self.x[0] * scale * 2.1 * 1.93 ** octave + self.between(0, 7))
            line += roughness * 0.47 ** octave * (np.abs(wave) * 2 - 1.2 if octaves > 3 else wave)
        return line

    # Light

    def wash(self, stops):
        self.pixels[:] = ramp(self.y, stops)

    def spot(self, x, y, width, height=None):
        return (np.exp(-((self.x - x) / width) ** 2) * np.exp(-((self.y - y) / (height or width)) ** 2))[..., None]

    def tint(self, x, y, width, colour, strength=1.0, height=None):
        self.pixels += (rgb(colour) - self.pixels) * (self.spot(x, y, width, height) * strength)

    def glow(self, x, y, width, colour, strength=1.0, height=None):
        self.pixels += (255 - self.pixels) * (self.spot(x, y, width, height) * (rgb(colour) * (strength / 255)))

    def vignette(self, strength):
        middle, half = (self.top + self.bottom) / 2, (self.bottom - self.top) / 2
        self.pixels *= (1 - strength / 2 * ((self.x / self.right) ** 2 + ((self.y - middle) / half) ** 2))[..., None]

    # The result

    def image(self):
        return Image.fromarray(self.pixels.clip(0, 255).astype(np.uint8))

    def defocus(self, radius):
        self.pixels = np.asarray(self.image().filter(ImageFilter.GaussianBlur(radius * self.unit)), np.float32)

    def done(self):
        large = np.asarray(self.image().resize(self.final_size, Image.Resampling.BICUBIC))
        return Image.fromarray((large + grain(self.final_size)).clip(0, 255).astype(np.uint8))


def rectangle(left, top, right, bottom):
    return [(left, top), (right, top), (right, bottom), (left, bottom)]


def ellipse(x, y, width, height):
    return [(x + width * math.cos(step * math.pi / 20), y + height * math.sin(step * math.pi / 20)) for step in range(40)]


def leaf(x, y, length, angle, plump=0.22):
    """From its stalk at the point, at an angle from straight up."""
    along, across = (math.sin(angle), -math.cos(angle)), (math.cos(angle), math.sin(angle))
    side = [(step / 10, plump * math.sin(math.pi * (step / 10) ** 0.8)) for step in range(11)]
    return [(x + length * (a * along[0] + b * across[0]), y + length * (a * along[1] + b * across[1]))
            for a, b in side + [(a, -b) for a, b in reversed(side)]]
