"""The pictures that explain a camera's modes and settings in its pop-ups and pages."""
import math

from drawing import DARK, GREEN, LIGHT, SMOOTH, Board, faded, gradient, main
from PIL import Image, ImageChops, ImageDraw
from window import camera, person, scene

WIDE = (480, 240)
SKIN = "#F2C9A5"


def rounded(picture, radius):
    shape = Board(*picture.size)
    shape.box(0, 0, *picture.size, radius, "white")
    picture.putalpha(ImageChops.multiply(picture.getchannel("A"), shape.done().getchannel("A")))
    return picture


def over(ground, board):
    ground.alpha_composite(board.done())
    return ground


def eased(share):
    return 0.5 - 0.5 * math.cos(min(max(share, 0), 1) * math.pi)


def contrasting(white):
    """The ground on which a camera of this colour stands out."""
    return DARK if white else LIGHT


# Tracking

def figure(board, x, top, height, colour):
    """A standing person; what lies below the board is cut off."""
    unit = height / 20
    board.disc(x, top + 2 * unit, 2 * unit, colour)
    board.box(x - 3.4 * unit, top + 4.5 * unit, x + 3.4 * unit, top + 12.5 * unit, 2.2 * unit, colour)
    for side in (-1, 1):
        leg = x + side * 1.25 * unit
        board.box(leg - unit, top + 10 * unit, leg + unit, top + 20 * unit, unit, colour)


def composition(look, width, height_of_person):
    board = Board(width, 96)
    figure(board, width / 2, 12, height_of_person, "#AEB6BD" if look is DARK else "#7D868E")
    return rounded(over(gradient((width, 96), look["top"], look["bottom"]), board), 20)


# Desk view

def desk(gimbal, white, newer, size):
    """A camera upright on a screen, looking down at a sheet on the desk."""
    look = contrasting(white)
    board = Board(832, 480)
    board.box(60, 400, 772, 416, 8, look["soft"])
    board.box(392, 330, 440, 402, 4, look["soft"])
    board.box(246, 160, 586, 346, 14, "#5B636B")
    board.box(256, 170, 576, 336, 8, "#2B3036", "#1B1F23")
    beam = Board(832, 480)
    for shape, colour in ((((416, 112), (626, 440), (206, 440)), GREEN + "38"),
                          (((336, 392), (496, 392), (528, 436), (304, 436)), "#FFFFFF")):
        ImageDraw.Draw(beam.picture).polygon([(x * SMOOTH, y * SMOOTH) for x, y in shape], fill=colour)
    for row, y in enumerate((403, 414, 425)):
        beam.line(3, "#9AA3AA", (352 - row * 7, y), (480 + row * 7 - 50 * (row == 2), y))
    picture = over(over(scene((832, 480), look, light=0), board), beam)
    picture.alpha_composite(camera(gimbal, white, newer, 0.3 * gimbal, edge=160), (336, 22))
    ground = scene(size, look, light=0)
    scaled = picture.resize((round(832 * size[1] / 480), size[1]), Image.Resampling.LANCZOS)
    ground.alpha_composite(scaled, ((size[0] - scaled.width) // 2, 0))
    return rounded(ground, 16)


def turning_down():
    """From the side: a camera without a gimbal turns on its screen, until it looks at what lies on the desk."""
    x, y, table = 342, 70, 208
    body = Board(*WIDE)
    body.box(x - 30, y - 11, x - 18, y + 11, 4, "#0B0D0F")
    body.box(x - 23, y - 17, x + 21, y + 17, 11, "#565D64", "#2B3035")
    body = body.done()
    for share in [0] * 8 + [eased(step / 18) for step in range(1, 19)] + [1] * 24:
        down = 62 * share
        rays = [(x - 240 * math.cos(math.radians(down + side)), y + 240 * math.sin(math.radians(down + side)))
                for side in (-18, 18)]
        board = Board(*WIDE)
        board.lay(ImageChops.multiply(board.mask("polygon", (x, y, *rays[0], *rays[1])),
                                      board.mask("rectangle", (0, 0, WIDE[0], table))), GREEN + "48")
        board.box(92, table, 456, table + 8, 4, LIGHT["soft"])
        board.box(196, table - 7, 308, table, 2, "#4C7FB8")
        board.box(199, table - 5, 308, table - 2, 0, "#FFFFFF")
        board.box(360, 140, 382, 150, 3, "#5B636B")
        board.box(374, 140, 382, table - 3, 3, "#5B636B")
        board.box(344, table - 7, 408, table, 3, "#5B636B")
        board.box(352, 88, 368, 192, 5, "#2B3036")
        board.box(334, 84, 372, 91, 3, "#5B636B")
        picture = over(Image.new("RGBA", WIDE, LIGHT["top"]), board)
        picture.alpha_composite(body.rotate(down, Image.Resampling.BICUBIC, center=(x, y)))
        yield picture


# Orientation

def room(tilt):
    """A person at a window, as a camera sees it that leans by so many degrees."""
    board = Board(520, 360)
    board.box(0, 0, 520, 250, 0, "#E9EEF1", "#D3DBE0")
    board.box(0, 250, 520, 360, 0, "#B99A7A", "#A3846A")
    board.box(92, 92, 200, 206, 4, "#FFFFFF")
    for left in (98, 149):
        board.box(left, 98, left + 45, 200, 2, "#8FC9F2", "#D5ECFA")
    board.box(340, 150, 440, 157, 2, "#8A6F58")
    for left, top, colour in ((350, 116, "#E2725B"), (364, 110, "#4C7FB8"), (378, 120, "#F5AF25")):
        board.box(left, top, left + 11, 150, 1, colour)
    board.box(204, 208, 316, 340, 44, "#3F566B")
    board.disc(260, 168, 33, SKIN)
    picture = board.done().rotate(tilt, Image.Resampling.BICUBIC).crop((58, 66, 462, 294))
    guide = Board(404, 228)
    for x in range(8, 404, 22):
        guide.line(3, "#FB3737" if tilt else GREEN, (x, 184), (x + 11, 184))
    return over(picture, guide)


def turning_upright(gimbal, white, newer):
    """The camera turns on its side. The ground is plain, since GIF shows a gradient in stripes."""
    look = contrasting(white)
    body = camera(gimbal, white, newer, edge=220).copy()
    body.putalpha(body.getchannel("A").point(lambda value: value * (value > 64)))  # Its shadow mustn't turn with it.
    for share in [0] * 8 + [eased(step / 14) for step in range(1, 15)] + [1] * 16:
        board = Board(*WIDE)
        arc = [(240 + 104 * math.cos(math.radians(angle)), 124 - 104 * math.sin(math.radians(angle)))
               for angle in range(-25, 41, 5)]
        x, y = arc[-1]
        board.line(4, GREEN, *arc)
        board.line(4, GREEN, (x + 1, y + 15), (x, y), (x + 15, y + 3))
        picture = over(Image.new("RGBA", WIDE, look["top"]), board)
        picture.alpha_composite(body.rotate(90 * share, Image.Resampling.BICUBIC, center=(110, 122)), (126, 0))
        yield picture


# Gestures and sound

def zoom_gesture():
    """A hand that makes an L goes up and down, and the person comes nearer and goes back."""
    for step in range(36):
        near = 0.5 - 0.5 * math.cos(step / 36 * 2 * math.pi)
        board = Board(320, 160)
        size = 104 + 52 * near
        person(board, 116, 162 - size * 0.42, size, "#AEB6BD")
        y = 104 - 34 * near
        board.box(228, y - 6, 262, y + 32, 11, SKIN)
        board.line(11, SKIN, (233.5, y + 6), (233.5, y - 36))
        board.line(11, SKIN, (236, y + 22), (204, y + 18))
        board.line(3, GREEN, (286, 44), (286, 120))
        for tip, back in ((44, 52), (120, 112)):
            board.line(3, GREEN, (279, back), (286, tip), (293, back))
        yield over(Image.new("RGBA", (320, 160), DARK["top"]), board)


def pickup(look, gimbal, mode):
    """Seen from above: where a camera listens, and the people whom it hears."""
    opening = {"standard": 360, "wide": 150, "focus": 50, "music": 360}[mode]
    x, y = (120, 72) if opening == 360 else (120, 30)
    picture = gradient((240, 144), look["top"], look["bottom"])
    for ring in (1, 0.72, 0.44):
        radius = ring * (66 if opening == 360 else 104)
        wave = Board(240, 144)
        ImageDraw.Draw(wave.picture).pieslice([SMOOTH * v for v in (x - radius, y - radius, x + radius, y + radius)],
                                              90 - opening / 2, 90 + opening / 2, fill=GREEN + "30")
        over(picture, wave)
    board = Board(240, 144)
    if mode == "music":
        for left, top in ((66, 52), (160, 70)):
            board.disc(left, top + 22, 6, look["ink"])
            board.line(3, look["ink"], (left + 4.5, top + 22), (left + 4.5, top), (left + 14, top + 6))
    else:
        places = ((72, 76), (168, 76), (120, 118)) if opening == 360 else ((62, 84), (178, 84), (120, 106))
        for across, down in places:
            heard = mode != "focus" or across == 120
            person(board, across, down, 30, look["ink"] if heard else look["soft"])
    over(picture, board).alpha_composite(camera(gimbal, look is DARK, True, edge=56), (x - 28, y - 30))
    return rounded(picture, 16)


def catalogue():
    """Name under /image, and what draws it."""
    names = {
        "images/more/gestures/gesturesL.gif": zoom_gesture,
        "images/popup/deskview_host.webp": turning_down,
        "images/popup/deskview_tip.png": lambda: desk(True, False, True, (640, 320)),
        "images/popup/horizontalcorrection/horizontalcorrection_off.jpg": lambda: room(9),
        "images/popup/horizontalcorrection/horizontalcorrection_on.jpg": lambda: room(0),
    }
    for theme, look in (("Dark", DARK), ("Light", LIGHT)):
        tiles = {"head": (128, 270), "half_body": (128, 150), "whole_body": (128, 74),
                 "host_head": (204, 270), "host_half_body": (204, 150)}
        for name, shape in tiles.items():
            names[f"images/more/aizoom/{theme}/{name}.png"] = lambda look=look, shape=shape: composition(look, *shape)
        names[f"images/more/aizoom/{theme}/whole_body_disable.png"] = \
            lambda look=look: faded(composition(look, 128, 74), 0.35)
        for kind in ("ptz", "host"):
            for mode in ("standard", "wide", "focus", "music"):
                names[f"images/audio/{theme}/{kind}_{mode}.png"] = \
                    lambda look=look, kind=kind, mode=mode: pickup(look, kind == "ptz", mode)
    for newer in (False, True):
        for white in (False, True):
            body = "3" * newer + "_white" * white
            for kind in ("ptz", "host"):
                names[f"images/popup/deskview_fail/deskview_fail_{kind}{body}.png"] = \
                    lambda kind=kind, white=white, newer=newer: desk(kind == "ptz", white, newer, (832, 480))
                names[f"images/popup/verticalresolution/vertical_switch_{kind}{body}.{'webp' if newer else 'gif'}"] = \
                    lambda kind=kind, white=white, newer=newer: turning_upright(kind == "ptz", white, newer)
    return names


if __name__ == "__main__":
    main(catalogue())
