"""The states of an upload of logs: a sheet of lines with a badge."""
from drawing import GREEN, Board, main

WHITE = "#FFFFFF"


def sheet(colour, *strokes):
    board = Board(160, 160)
    board.box(26, 12, 122, 138, 14, "#B7BEC4", "#98A1A9")
    board.box(28, 14, 120, 136, 12, "#FBFCFD", "#DDE2E6")
    for row, length in enumerate((56, 44, 56, 26)):
        board.box(46, 38 + 20 * row, 46 + length, 45 + 20 * row, 3.5, "#A9B1B8")
    board.disc(114, 118, 32, colour)
    for stroke in strokes:
        board.line(7, WHITE, *stroke)
    return board.done()


def catalogue():
    arrow = [(114, 133), (114, 104)], [(102, 115), (114, 103), (126, 115)]
    tick = [(100, 119), (110, 129), (128, 109)]
    cross = [(103, 107), (125, 129)], [(125, 107), (103, 129)]
    return {
        "images/uploadLog/uploading.png": lambda: sheet("#179EFF", *arrow),
        "images/uploadLog/upload_success.png": lambda: sheet(GREEN, tick),
        "images/uploadLog/upload_fail.png": lambda: sheet("#FB3737", *cross),
    }


if __name__ == "__main__":
    main(catalogue())
