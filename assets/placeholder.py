"""Draws what the virtual camera shows while there is no camera: one landscape and one portrait picture.

Viewers see them cut to other shapes and as small as a thumbnail in a call, so the words are few, large and in the
middle."""
import sys
from pathlib import Path

from PIL import Image, ImageDraw, ImageFont

FONTS = "/usr/share/fonts/truetype/roboto/unhinted/RobotoTTF/Roboto-{}.ttf"
TOP, BOTTOM = (40, 44, 53), (20, 24, 33)  # Of one tint, else the coarse colours of video show stripes.
INK, QUIET, ACCENT = (244, 246, 250), (166, 174, 189), (255, 107, 94)

ADVICE = ["Check that it is plugged in", "and not used by another program."]
PICTURES = {
    "placeholder.png": (3840, 2160, ["Camera not available"], ADVICE),
    "v_placeholder.png": (2176, 3840, ["Camera", "not available"], ADVICE),
}


def background(width, height):
    column = Image.new("RGB", (1, height))
    for y in range(height):
        share = y / (height - 1)
        column.putpixel((0, y), tuple(round(a + (b - a) * share) for a, b in zip(TOP, BOTTOM)))
    return column.resize((width, height))


def draw_camera(draw, x, y, size, behind):
    """A video camera, struck through, `size` wide and centred on the point; `behind` is the colour there."""
    unit = size / 24
    line = round(1.6 * unit)

    def box(left, top, right, bottom):
        return [x + left * unit, y + top * unit, x + right * unit, y + bottom * unit]

    draw.rounded_rectangle(box(-11, -7, 5, 7), radius=round(2.4 * unit), outline=INK, width=line)
    lens = [(5.6, -1.6), (11, -5.2), (11, 5.2), (5.6, 1.6)]
    draw.polygon([(x + a * unit, y + b * unit) for a, b in lens], fill=INK)
    ends = [(x - 10.5 * unit, y - 10 * unit), (x + 9.5 * unit, y + 10 * unit)]
    draw.line(ends, fill=behind, width=3 * line)
    draw.line(ends, fill=ACCENT, width=line)


def draw_picture(width, height, title, text):
    picture = background(width, height)
    draw = ImageDraw.Draw(picture)
    large = ImageFont.truetype(FONTS.format("Medium"), 236)
    small = ImageFont.truetype(FONTS.format("Regular"), 112)
    camera_y = height // 2 - 420
    draw_camera(draw, width / 2, camera_y, 620, picture.getpixel((0, camera_y)))
    y = height / 2 + 120
    for lines, font, colour, step in ((title, large, INK, 280), (text, small, QUIET, 150)):
        for line in lines:
            draw.text((width / 2, y), line, font=font, fill=colour, anchor="mt")
            y += step
        y += 40
    return picture


if __name__ == "__main__":
    folder = Path(sys.argv[1])
    folder.mkdir(parents=True, exist_ok=True)
    for name, description in PICTURES.items():
        # With a palette the service reads it twice as fast.
        picture = draw_picture(*description).quantize(256, dither=Image.Dither.NONE)
        picture.save(folder / name, optimize=True)
