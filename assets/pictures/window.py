"""The cameras, the grounds of the main window and its small pictures."""
import math
from functools import cache

from drawing import DARK, GREEN, LIGHT, SMOOTH, Board, faded, glow, gradient, main
from PIL import Image, ImageChops, ImageDraw

# Cameras

def lens(board, x, y, radius, flat=1.0):
    board.disc(x, y, radius, "#0B0D0F", "#2A2F33", flat)
    board.disc(x, y, radius * 0.84, "#050607", flat=flat)
    board.disc(x, y, radius * 0.62, "#1B2A3A", "#0A1118", flat)
    board.disc(x, y, radius * 0.34, "#243B52", "#0D1620", flat)
    board.disc(x - radius * 0.24, y - radius * 0.26 * flat, radius * 0.12, "#DDEBF5", flat=flat)


@cache
def camera(gimbal, white=False, newer=False, hidden=0.0, edge=400):
    """A camera from the front. Hidden says how far it has gone into privacy: the gimbal turns its lens down, the other
    camera closes its cover."""
    light, shade, side = ("#FBFCFD", "#D5DADE", "#B9C0C6") if white else ("#4B5157", "#24282C", "#16191C")
    board = Board(400, 400)
    board.disc(200, 352, 120, "#00000030", flat=0.10)
    if gimbal:
        board.box(118, 316, 282, 350, 16, light, shade)
        board.box(176, 280, 224, 322, 8, side)
        board.box(84, 150, 316, 296, 66, shade, side)
        corner = 46 if newer else 74
        board.box(112, 74, 288, 264, corner, light, shade)
        turn = hidden * math.pi / 2
        y, flat = 166 + 92 * math.sin(turn), max(math.cos(turn), 0.02)
        if hidden < 0.97:
            face = board.picture.copy()
            lens(board, 200, y, 58, flat)
            inside = board.mask("rounded_rectangle", (112, 74, 288, 264), radius=corner)
            board.picture = Image.composite(board.picture, face, inside)
        if not hidden:
            board.box(186, 238, 214, 243, 2.5, GREEN)
    else:
        board.box(150, 236, 250, 330, 18, side)
        board.box(110, 318, 290, 346, 14, light, shade)
        corner = 34 if newer else 50
        board.box(48, 142, 352, 248, corner, light, shade)
        lens(board, 200, 195, 42)
        for x in (84, 96, 108, 292, 304, 316):
            board.disc(x, 195, 2.6, side)
        if hidden:
            board.box(148 - 70 * (1 - hidden), 150, 148 + 104 * hidden + 2 - 70 * (1 - hidden), 240, 14, light, shade)
        else:
            board.disc(264, 195, 3.4, GREEN)
    return board.done().resize((edge, edge), Image.Resampling.LANCZOS)


@cache
def ground(size, light_theme, light):
    look = LIGHT if light_theme else DARK
    picture = gradient(size, look["top"], look["bottom"])
    if light:
        spot = (size[0] // 2, round(size[1] * 0.62))
        picture.alpha_composite(glow(size, spot, round(size[0] * 0.42), GREEN, light * 0.3))
    return picture


def scene(size, look, *, camera_at=None, light=0.5):
    """A calm background with, when asked, a camera on it: (picture, centre, edge)."""
    picture = ground(size, look is LIGHT, light).copy()
    if camera_at:
        body, (x, y), edge = camera_at
        picture.alpha_composite(body.resize((edge, edge), Image.Resampling.LANCZOS), (x - edge // 2, y - edge // 2))
    return picture


# Small pictures

def person(board, x, y, size, colour):
    board.disc(x, y - size * 0.22, size * 0.2, colour)
    shoulders = board.mask("rounded_rectangle", (x - size * 0.36, y + size * 0.04, x + size * 0.36, y + size * 0.8),
                           radius=size * 0.3)
    cut = board.mask("rectangle", (0, 0, board.size[0], y + size * 0.42))
    board.lay(ImageChops.multiply(shoulders, cut), colour)


def avatar(look):
    board = Board(96, 96)
    board.disc(48, 48, 48, look["soft"])
    person(board, 48, 52, 76, look["card"])
    return board.done()


def person_alone():
    board = Board(240, 320)
    person(board, 120, 190, 300, "#FFFFFF66")
    return board.done()


def thumbnail(look):
    """What a preset shows that has no picture yet."""
    picture = gradient((196, 200), look["top"], look["bottom"])
    board = Board(196, 200)
    board.box(58, 66, 138, 134, 14, look["soft"])
    lens(board, 98, 100, 22)
    board.disc(124, 78, 3.5, GREEN)
    picture.alpha_composite(board.done())
    return picture


def theme_tile(look):
    """A small window in the colours of a theme."""
    board = Board(304, 176)
    board.box(0, 0, 304, 176, 16, look["bottom"])
    board.box(16, 16, 200, 122, 10, look["soft"])
    person(board, 108, 84, 76, look["card"])
    for x in (44, 84, 124, 164):
        board.disc(x + 4, 146, 10, look["card"])
    board.disc(48, 146, 10, GREEN)
    for y in (16, 50, 84, 118):
        board.box(212, y, 288, y + 26, 7, look["card"])
    board.box(222, 27, 262, 31, 2, GREEN)
    return board.done()


def both_themes():
    dark, light = theme_tile(DARK), theme_tile(LIGHT)
    half = Image.new("L", dark.size)
    ImageDraw.Draw(half).polygon([(170, 0), (304, 0), (304, 176), (134, 176)], fill=255)
    return Image.composite(light, dark, half)


def temperature():
    picture = Image.new("RGBA", (524, 8))
    picture.paste(gradient((262, 8), "#4C9BFF", "#FFE7A3", turned=True), (0, 0))
    picture.paste(gradient((262, 8), "#FFE7A3", "#FF9A3A", turned=True), (262, 0))
    return picture


def logo(edge):
    """The program's icon: a camera's lens on a rounded tile."""
    board = Board(256, 256)
    board.box(0, 0, 256, 256, 56, "#2B3036", "#15181B")
    board.disc(128, 128, 92, "#23F29B", GREEN)
    board.disc(128, 128, 76, "#191C1F")
    board.disc(128, 128, 52, "#36393D")
    board.disc(128, 128, 26, GREEN)
    board.disc(110, 110, 10, "#FFFFFF")
    return board.done().resize((edge, edge), Image.Resampling.LANCZOS)


def mouse(look, turning):
    """A hand's mouse: dragged over the picture, or with its wheel turned."""
    board = Board(240, 240)
    board.box(84, 52, 156, 168, 36, look["ink"])
    board.box(88, 56, 152, 164, 32, look["card"])
    if turning:
        board.box(115, 72, 125, 98, 5, GREEN)
        arrows = [((120, 34), (108, 44), (132, 44)), ((120, 190), (108, 180), (132, 180))]
    else:
        board.box(88, 56, 118, 104, 12, GREEN)
        board.line(3, look["ink"], (120, 58), (120, 104))
        arrows = [((42, 110), (56, 98), (56, 122)), ((198, 110), (184, 98), (184, 122)),
                  ((120, 20), (108, 34), (132, 34)), ((120, 200), (108, 186), (132, 186))]
    for tip, first, second in arrows:
        board.line(5, look["ink"], first, tip, second)
    return board.done()


def connecting_bar(look):
    """A computer and a camera, with room for the moving dots between them."""
    board = Board(524, 40)
    board.box(2, 4, 50, 32, 5, look["ink"])
    board.box(7, 9, 45, 27, 2, look["bottom"])
    board.line(4, look["ink"], (0, 37), (52, 37))
    board.disc(502, 16, 15, look["ink"])
    board.disc(502, 16, 7, look["bottom"])
    board.line(4, look["ink"], (490, 37), (514, 37))
    return board.done()


def privacy_mark(look):
    board = Board(96, 96)
    board.box(10, 26, 66, 70, 12, look["ink"])
    ImageDraw.Draw(board.picture).polygon([(x * SMOOTH, y * SMOOTH) for x, y in ((68, 44), (88, 30), (88, 66), (68, 52))],
                                          fill=look["ink"])
    board.line(14, (0, 0, 0, 0), (14, 12), (86, 84))
    board.line(6, look["ink"], (14, 14), (82, 82))
    return board.done()


def scan_line():
    picture = Image.new("RGBA", (640, 48), GREEN)
    picture.putalpha(Image.linear_gradient("L").resize((640, 48)).point(lambda value: round((value / 255) ** 2 * 170)))
    return picture


def meeting_card():
    """A recorded meeting and the notes that come of it."""
    picture = scene((640, 320), DARK, light=0.9)
    board = Board(640, 320)
    for x, height in enumerate((18, 42, 74, 110, 66, 92, 130, 84, 48, 70, 34, 16)):
        board.box(64 + x * 16, 160 - height / 2, 72 + x * 16, 160 + height / 2, 4, GREEN)
    board.line(5, "#FFFFFF99", (286, 160), (330, 160))
    board.line(5, "#FFFFFF99", (318, 148), (330, 160), (318, 172))
    board.box(366, 56, 566, 264, 16, "#FFFFFF", "#E7ECEF")
    board.box(388, 80, 470, 92, 6, GREEN)
    for row, width in enumerate((156, 140, 156, 96, 148, 120)):
        board.box(388, 112 + row * 22, 388 + width, 119 + row * 22, 3.5, "#B7BEC4")
    picture.alpha_composite(board.done())
    return picture


# Films: lists of frames

def clicked():
    """A ring that runs out from a mode button."""
    for step in range(16):
        share = step / 15
        board = Board(128, 128)
        radius = 50 + 13 * share
        board.disc(64, 64, radius, GREEN)
        frame = board.done()
        hole = Board(128, 128)
        hole.disc(64, 64, radius - 5 * (1 - share) - 0.2, "black")
        frame.putalpha(ImageChops.subtract(frame.getchannel("A"), hole.done().getchannel("A")))
        yield faded(frame, 1 - share)


def recording():
    for step in range(24):
        wave = 0.5 - 0.5 * math.cos(step / 24 * 2 * math.pi)
        board = Board(96, 96)
        board.disc(48, 48, 30 + 14 * wave, "#FB3737" + f"{round(90 * (1 - wave)):02X}")
        board.disc(48, 48, 24, "#FB3737")
        yield board.done()


def connecting():
    for step in range(15):
        board = Board(120, 24)
        for dot in range(5):
            near = max(0, 1 - abs(dot - step / 3) % 5)
            board.disc(12 + dot * 24, 12, 5 + 3 * near, GREEN if near > 0.3 else "#9AA3AA")
        frame = board.done()
        frame.putalpha(frame.getchannel("A").point(lambda value: 255 * (value > 127)))  # GIF knows no half-tones there.
        yield frame


def privacy(gimbal, white, newer, opening=False):
    """A camera that goes into privacy, or comes out of it."""
    steps = [0] * 6 + [step / 12 for step in range(1, 13)] + [1] * 10
    for hidden in reversed(steps) if opening else steps:
        body = camera(gimbal, white, newer, round(hidden, 3))
        yield scene((480, 240), DARK if white else LIGHT, camera_at=(body, (240, 122), 216), light=0)


def turned_by_hand(look):
    """A camera without a gimbal is turned by hand."""
    for step in range(24):
        shift = math.sin(step / 24 * 2 * math.pi)
        body = camera(False).rotate(-8 * shift, Image.Resampling.BICUBIC, center=(200, 330))
        yield scene((480, 360), look, camera_at=(body, (240, 180), 300))


def start(look):
    """The light comes up when the program starts."""
    size = (880, 482)
    dim, lit = scene(size, look, light=0), scene(size, look, light=1)
    body = camera(True, look is LIGHT, True, edge=240)
    for step in range(44):
        share = 0.5 - 0.5 * math.cos(min(step / 36, 1) * math.pi)
        frame = Image.blend(dim, lit, share)
        frame.alpha_composite(faded(body, share), (320, 200 + round(16 * (1 - share))))
        yield frame


def background(look, white, newer):
    return scene((1320, 724), look, camera_at=(camera(True, white, newer), (660, 480), 360), light=1)


def missing(look):
    """The place where a camera will be."""
    return scene((1320, 724), look, camera_at=(faded(camera(True, look is LIGHT, True), 0.35), (660, 480), 360))


def guide(white, newer):
    return scene((704, 320), DARK if not white else LIGHT, camera_at=(camera(True, white, newer), (352, 166), 280), light=1)


def catalogue():
    """Name under /image, and what draws it."""
    names = {
        "appIcon": lambda: logo(256),
        "logo_image": lambda: logo(96),
        "person": person_alone,
        "images/default_avatar_dark.png": lambda: avatar(DARK),
        "images/default_avatar_light.png": lambda: avatar(LIGHT),
        "images/default_thumbnail.png": lambda: thumbnail(DARK),
        "images/default_thumbnail_light.png": lambda: thumbnail(LIGHT),
        "images/temperature.png": temperature,
        "images/Ellipse.png": scan_line,
        "images/connect.png": lambda: connecting_bar(DARK),
        "images/connect_white.png": lambda: connecting_bar(LIGHT),
        "images/connect_spot.gif": connecting,
        "images/recording.webp": recording,
        "images/more/mode/bottom_click_button.webp": clicked,
        "images/popup/login/login_guide.png": meeting_card,
        "images/privacymode/privacy_mode.png": lambda: privacy_mark(DARK),
        "images/privacymode/privacy_mode_white.png": lambda: privacy_mark(LIGHT),
        "images/privacymode/privacy_host_open.gif": lambda: privacy(False, False, False, opening=True),
        "images/style/dark_color.png": lambda: theme_tile(DARK),
        "images/style/light_color.png": lambda: theme_tile(LIGHT),
        "images/style/auto_color.png": both_themes,
        "images/device/Ostrel1.png": lambda: camera(True, edge=240),
        "images/background/background_no_connect.png": lambda: missing(DARK),
        "images/background/background_no_connect_light.png": lambda: missing(LIGHT),
        "images/background/start_background_black.webp": lambda: start(DARK),
        "images/background/start_background_light.webp": lambda: start(LIGHT),
    }
    for theme, look in (("Dark", DARK), ("Light", LIGHT)):
        names[f"drag{theme}"] = lambda look=look: mouse(look, False)
        names[f"wheel{theme}"] = lambda look=look: mouse(look, True)
        names[f"images/guide_hosts_{theme.lower()}.webp"] = lambda look=look: turned_by_hand(look)
    for newer in (False, True):
        for white in (False, True):
            names[f"images/guide/guide_background_{'vzt3_' * newer}{'white' if white else 'black'}.png"] = \
                lambda white=white, newer=newer: guide(white, newer)
            for ground, look in (("black", DARK), ("white", LIGHT)):
                name = f"background_{ground}_{'white' if white else 'black'}{'' if newer else '_vzt2'}.png"
                names[f"images/background/{name}"] = \
                    lambda look=look, white=white, newer=newer: background(look, white, newer)
            for gimbal in (False, True):
                kind = "PTZ" if gimbal else "Host"
                names[f"images/device/VZT{2 + newer}{kind}{'White' * white}.png"] = \
                    lambda gimbal=gimbal, white=white, newer=newer: camera(gimbal, white, newer, edge=240)
                film = f"privacy_{kind.lower()}{'3' * newer}{'_white' * white}_close.{'webp' if newer else 'gif'}"
                names[f"images/privacymode/{film}"] = \
                    lambda gimbal=gimbal, white=white, newer=newer: privacy(gimbal, white, newer)
    return names


if __name__ == "__main__":
    main(catalogue())
