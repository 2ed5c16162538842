"""The teleprompter's picture of a text file that is being imported."""
from drawing import GREEN, Board, main


def import_file():
    """At twice the size in which it shows. Its paper stands out against both themes."""
    board = Board(160, 160)
    board.box(28, 12, 124, 140, 14, "#C3CAD0", "#A9B1B8")
    board.box(30, 14, 122, 138, 12, "#FFFFFF", "#E9EDF0")
    for top, right in ((38, 104), (58, 104), (78, 88), (98, 72)):
        board.box(48, top, right, top + 7, 3.5, "#B7BEC4")
    board.disc(116, 122, 28, GREEN)
    board.line(5, "#0B2B1E", (116, 109), (116, 134))
    board.line(5, "#0B2B1E", (105, 124), (116, 135), (127, 124))
    return board.done()


if __name__ == "__main__":
    main({"images/teleprompter/import_file.png": import_file})
