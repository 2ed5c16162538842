"""Draws the program's icon: a camera's lens on a rounded tile."""
import sys

from PIL import Image, ImageDraw

SIZE = 256
SMOOTH = 4  # Drawn larger and scaled down, for smooth edges.


def circle(draw, radius, colour, centre=(0.5, 0.5)):
    x, y = (part * SIZE * SMOOTH for part in centre)
    r = radius * SIZE * SMOOTH
    draw.ellipse((x - r, y - r, x + r, y + r), fill=colour)


icon = Image.new("RGBA", (SIZE * SMOOTH, SIZE * SMOOTH))
pen = ImageDraw.Draw(icon)
pen.rounded_rectangle((0, 0, SIZE * SMOOTH - 1, SIZE * SMOOTH - 1), 56 * SMOOTH, fill="#191C1F")
circle(pen, 0.36, "#12DB8B")
circle(pen, 0.30, "#191C1F")
circle(pen, 0.20, "#36393D")
circle(pen, 0.10, "#12DB8B")
circle(pen, 0.04, "#FFFFFF", (0.43, 0.43))
icon.resize((SIZE, SIZE), Image.Resampling.LANCZOS).save(sys.argv[1], "PNG")
