"""The colour wheel for texts over the picture."""
import colorsys
import math

from drawing import Board, main
from PIL import Image


def wheel(edge):
    """White in the middle; the hue goes round clockwise, from red at the right."""
    radius = edge / 2

    def colour(right, down):
        saturation = min(math.hypot(right, down) / radius, 1)
        return tuple(round(255 * part) for part in colorsys.hsv_to_rgb(math.atan2(down, right) / math.tau % 1, saturation, 1))

    picture = Image.new("RGB", (edge, edge))
    picture.putdata([colour(x + 0.5 - radius, y + 0.5 - radius) for y in range(edge) for x in range(edge)])
    disc = Board(edge, edge)
    disc.disc(radius, radius, radius - 0.5, "#FFFFFF")
    picture.putalpha(disc.done().getchannel("A"))
    return picture


if __name__ == "__main__":
    main({"images/overlay/color_pick.png": lambda: wheel(40), "images/overlay/color_wheel.png": lambda: wheel(464)})
