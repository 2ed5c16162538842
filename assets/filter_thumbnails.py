"""The thumbnails of the camera's colour filters: one small portrait, graded as each filter does it."""
from drawing import Board, gradient, main
from PIL import Image, ImageEnhance

EDGE = 98

# Brightness, contrast and saturation, then the gains of red, green and blue.
FILTERS = {
    "potrait": (1.06, 0.90, 0.95, (1.06, 0.99, 0.98)),
    "bright": (1.20, 1.00, 1.10, (1.00, 1.00, 1.00)),
    "vintage1": (1.02, 0.82, 0.50, (1.14, 1.00, 0.76)),
    "vintage2": (0.98, 0.88, 0.40, (0.92, 1.04, 0.96)),
    "neon": (0.90, 1.25, 1.50, (1.10, 0.74, 1.32)),
    "clear": (1.05, 1.14, 1.05, (0.90, 1.00, 1.14)),
}


def portrait():
    board = Board(EDGE, EDGE)
    board.picture.alpha_composite(gradient(board.picture.size, "#6FA8C4", "#E2D3B8"))
    board.disc(80, 22, 9, "#F6E7BC")
    board.disc(8, 92, 36, "#5E9470", "#3F7057")
    board.disc(96, 98, 34, "#78A56F", "#4E8260")
    board.box(28, 19, 70, 72, 20, "#4F3021", "#382117")
    board.box(17, 70, 81, 125, 24, "#DD7650", "#B95636")
    board.box(43, 54, 55, 77, 6, "#CF9270")
    board.disc(49, 44, 15, "#EDB893", "#DFA27E", flat=1.22)
    board.disc(46, 28, 15, "#4F3021", flat=0.48)
    return board.done().convert("RGB")


def graded(brightness, contrast, saturation, gains):
    picture = portrait()
    for setting, factor in ((ImageEnhance.Color, saturation), (ImageEnhance.Contrast, contrast)):
        picture = setting(picture).enhance(factor)
    return Image.merge("RGB", [band.point(lambda value, gain=gain: value * gain * brightness)
                               for band, gain in zip(picture.split(), gains)])


if __name__ == "__main__":
    main({f"{word}.jpg": lambda look=look: graded(*look) for word, look in FILTERS.items()})
