"""A drawn person, for the tiles of beauty and for pictures that explain an effect."""
from drawing import SMOOTH, Board
from PIL import Image, ImageFilter

from .canvas import mix

EDGE = 200


def person(skin="#F3CDB2", hair="#3A2A24", lips="#CF7F78", lids=None, blush="#F09A8A50", top="#F7F4EF"):
    """Head and shoulders on a transparent square."""
    board = Board(EDGE, EDGE)
    board.box(42, 22, 158, 178, 56, hair)
    board.disc(100, 226, 86, top, flat=0.78)
    board.box(83, 120, 117, 178, 17, mix(skin, "#7A4A32", 0.5), skin)
    board.disc(100, 94, 41, skin, flat=1.24)
    for x, y, radius, flat in ((80, 52, 33, 0.66), (128, 55, 21, 0.95), (58, 78, 9, 2.6), (143, 80, 7, 3)):
        board.disc(x, y, radius, hair, flat=flat)
    cheeks = Board(EDGE, EDGE)
    for side in (-1, 1):
        cheeks.disc(100 + side * 24, 113, 10, blush, flat=0.7)
        if lids:
            cheeks.disc(100 + side * 19, 91, 10, lids, flat=0.55)
    soft = cheeks.picture.convert("RGBa").filter(ImageFilter.GaussianBlur(7)).convert("RGBA")
    board.picture.alpha_composite(soft)
    for side in (-1, 1):
        x = 100 + side * 18
        board.line(2, hair, (x - side * 7, 84), (x + side * 2, 82), (x + side * 10, 85))
        board.disc(x, 96, 7.5, "#FFFFFF", flat=0.55)
        board.disc(x, 96, 4.2, "#3B2A22")
        board.disc(x - 1.4, 94.8, 1.1, "#FFFFFF")
        board.line(1.8, "#2A1D18", (x - side * 7.5, 96), (x - side * 3, 92.4), (x + side * 3, 92.2), (x + side * 9, 95))
    board.line(1.4, "#C9967C", (96, 113), (100, 115), (104, 113))
    board.lay(board.mask("chord", (88, 116, 112, 132), start=0, end=180 / SMOOTH), lips)
    board.box(93, 124, 107, 126.4, 1.2, "#FFFFFF")
    return board.done()


def portrait(ground, **look):
    picture = Image.new("RGBA", (EDGE, EDGE), ground)
    picture.alpha_composite(person(**look))
    return picture.crop((14, 10, 186, 186))


def standing_before(background, height):
    """The person in the middle of a picture, as high as given."""
    picture = background.convert("RGBA")
    figure = person(top="#3F6F8F").resize((height, height), Image.Resampling.LANCZOS)
    picture.alpha_composite(figure, ((picture.width - height) // 2, picture.height - height))
    return picture
