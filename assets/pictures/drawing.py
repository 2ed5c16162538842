"""What the scripts beside this one draw with. Each of them ends with main(), and is used so:

usage: SCRIPT FOLDER [NAME...]    writes the pictures whose names are given, or all, under FOLDER
       SCRIPT --list              prints all names
"""
import sys
from multiprocessing import Pool
from pathlib import Path

from PIL import Image, ImageChops, ImageDraw

SMOOTH = 3  # All is drawn larger and scaled down, for smooth edges.
GREEN = "#12DB8B"
DARK = {"top": "#2B3036", "bottom": "#15181B", "ink": "#FFFFFF", "soft": "#4A5157", "card": "#36393D"}
LIGHT = {"top": "#F7F9FA", "bottom": "#DDE2E6", "ink": "#292929", "soft": "#B7BEC4", "card": "#FFFFFF"}


# Surfaces

def gradient(size, top, bottom, turned=False):
    ramp = Image.linear_gradient("L").resize(size if not turned else size[::-1])
    ramp = ramp.transpose(Image.Transpose.ROTATE_90) if turned else ramp
    return Image.composite(Image.new("RGBA", size, bottom), Image.new("RGBA", size, top), ramp)


def faded(picture, share):
    result = picture.copy()
    result.putalpha(picture.getchannel("A").point(lambda value: round(value * share)))
    return result


def glow(size, centre, radius, colour, strength):
    """Light that fades out in a circle."""
    spot = ImageChops.invert(Image.radial_gradient("L")).point(lambda value: max(0, value - 74) * strength * 1.4)
    light = Image.new("L", size)
    light.paste(spot.resize((2 * radius, 2 * radius)), (centre[0] - radius, centre[1] - radius))
    picture = Image.new("RGBA", size, colour)
    picture.putalpha(light)
    return picture


class Board:
    """A transparent picture to draw on, in units of its final size."""

    def __init__(self, width, height):
        self.size = width, height
        self.picture = Image.new("RGBA", (width * SMOOTH, height * SMOOTH))

    def mask(self, kind, shape, **options):
        mask = Image.new("L", self.picture.size)
        getattr(ImageDraw.Draw(mask), kind)([value * SMOOTH for value in shape], fill=255,
                                            **{name: value * SMOOTH for name, value in options.items()})
        return mask

    def lay(self, mask, top, bottom=None):
        """Fills a shape, with two colours from its upper to its lower edge."""
        area = mask.getbbox()
        if not area:
            return
        shape = mask.crop(area)
        colours = gradient(shape.size, top, bottom or top)
        colours.putalpha(ImageChops.multiply(shape, colours.getchannel("A")))
        self.picture.alpha_composite(colours, area[:2])

    def box(self, left, top, right, bottom, radius, colour, lower=None):
        self.lay(self.mask("rounded_rectangle", (left, top, right, bottom), radius=radius), colour, lower)

    def disc(self, x, y, radius, colour, lower=None, flat=1.0):
        self.lay(self.mask("ellipse", (x - radius, y - radius * flat, x + radius, y + radius * flat)), colour, lower)

    def line(self, width, colour, *points):
        pen = ImageDraw.Draw(self.picture)
        scaled = [(x * SMOOTH, y * SMOOTH) for x, y in points]
        pen.line(scaled, fill=colour, width=round(width * SMOOTH), joint="curve")
        for x, y in (scaled[0], scaled[-1]):
            half = width * SMOOTH / 2
            pen.ellipse((x - half, y - half, x + half, y + half), fill=colour)

    def done(self):
        return self.picture.resize(self.size, Image.Resampling.LANCZOS)


# Files

def write(path, drawn):
    path.parent.mkdir(parents=True, exist_ok=True)
    if isinstance(drawn, Image.Image):
        if path.suffix == ".jpg":
            drawn.convert("RGB").save(path, "JPEG", quality=90)
        else:
            drawn.save(path, "PNG")
        return
    frames = list(drawn)
    options = dict(save_all=True, append_images=frames[1:], duration=50, loop=0)
    if path.suffix == ".webp":
        # Each frame is whole: in one that only has what is new, squares of the last stay behind.
        frames[0].save(path, "WEBP", quality=95, method=4, kmin=0, kmax=1, **options)
    else:
        frames[0].save(path, "GIF", disposal=2, **options)


_catalogue = {}  # The workers inherit it, since its functions can't be sent to them.


def _make(name):
    write(Path(sys.argv[1]) / name, _catalogue[name]())


def main(catalogue):
    """The catalogue maps each name under /image to a function that returns a picture, or the frames of a film."""
    if sys.argv[1] == "--list":
        print(*sorted(catalogue), sep=";", end="")
        return
    _catalogue.update(catalogue)
    with Pool(4) as pool:
        pool.map(_make, sys.argv[2:] or catalogue, chunksize=1)
