"""The film that explains pause areas."""
from camera_help import eased, figure, over
from drawing import DARK, GREEN, Board, main
from PIL import Image

SIZE = (592, 288)


def pause_area():
    """The camera's view follows a person through the room, and waits while the person is at the door."""
    way = [eased(step / 30) for step in range(30)] + [1] * 10
    for share in way + way[::-1]:
        x = 140 + 350 * share
        view = min(x, 310)
        board = Board(*SIZE)
        board.box(24, 250, 568, 256, 3, DARK["soft"])
        board.box(446, 70, 534, 250, 4, DARK["soft"])
        board.disc(520, 168, 4, DARK["top"])
        board.line(3, GREEN, (424, 44), (556, 44), (556, 266), (424, 266), (424, 44))
        figure(board, x, 100, 150, "#AEB6BD")
        for side in (-1, 1):
            for y, inward in ((76, 1), (226, -1)):
                edge = view + side * 96
                board.line(4, DARK["ink"], (edge, y + inward * 22), (edge, y), (edge - side * 22, y))
        if x > 424:
            for left in (view - 14, view + 4):
                board.box(left, 134, left + 10, 168, 3, GREEN)
        yield over(Image.new("RGBA", SIZE, DARK["top"]), board)


if __name__ == "__main__":
    main({"images/areas/pause_area.gif": pause_area})
