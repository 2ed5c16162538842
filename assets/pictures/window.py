"""The cameras, the grounds of the main window and its small pictures."""
import math
from functools import cache

from drawing import DARK, GREEN, LIGHT, SMOOTH, Board, faded, glow, gradient, main
from PIL import Image, ImageChops, ImageDraw, ImageFilter

# Cameras

def blurred(mask, radius):
    return mask.filter(ImageFilter.GaussianBlur(radius * SMOOTH))


def shell(board, shape, radius, upper, lower, rim):
    """A rounded part of a casing. Its edge catches the light, which also sets a black camera off from a dark panel."""
    left, top, right, bottom = shape
    board.box(*shape, radius, *rim)
    board.box(left + 2.5, top + 2.5, right - 2.5, bottom - 2, radius - 2.5, upper, lower)


def lens(board, x, y, radius, flat=1.0):
    rings = ((1, "#A9B1B8", "#33383D"), (0.95, "#050607", "#1B1F23"), (0.74, "#2C3238", "#0B0D0F"), (0.7, "#030405", None),
             (0.56, "#0A1420", "#174A5C"), (0.38, "#1D3F66", "#071018"), (0.2, "#020304", None))
    for share, upper, lower in rings:
        board.disc(x, y, radius * share, upper, lower, flat)
    board.disc(x - radius * 0.24, y - radius * 0.26 * flat, radius * 0.1, "#E6F2FAE0", flat=flat)
    board.disc(x + radius * 0.26, y + radius * 0.28 * flat, radius * 0.05, "#7FE8C890", flat=flat)


@cache
def camera(gimbal, white=False, newer=False, hidden=0.0, edge=400):
    """A camera from the front. Hidden says how far it has gone into privacy: the gimbal turns its lens down, the other
    camera closes its cover."""
    light, shade, side = ("#FFFFFF", "#DDE2E6", "#C3CAD0") if white else ("#565D64", "#2B3035", "#24282C")
    rim = ("#D9DEE2", "#A9B1B8") if white else ("#98A1A9", "#454B51")
    board = Board(400, 400)
    board.lay(blurred(board.mask("ellipse", (92, 340, 308, 362)), 5), "#00000070")
    if gimbal:
        shell(board, (178, 280, 222, 326), 8, side, shade, rim)
        shell(board, (116, 316, 284, 350), 16, light, shade, rim)
        shell(board, (82, 140, 318, 296), 58, shade, side, rim)
        head, corner = (110, 70, 290, 262), 46 if newer else 74
        board.lay(blurred(board.mask("rounded_rectangle", (112, 160, 288, 272), radius=min(corner, 54)), 4), "#00000058")
        shell(board, head, corner, light, shade, rim)
        turn = hidden * math.pi / 2
        if hidden < 0.97:
            face = board.picture.copy()
            lens(board, 200, 160 + 100 * math.sin(turn), 60, max(math.cos(turn), 0.02))
            board.picture = Image.composite(board.picture, face, board.mask("rounded_rectangle", head, radius=corner))
        if not hidden:
            board.box(186, 236, 214, 241, 2.5, GREEN)
    else:
        shell(board, (168, 236, 232, 330), 12, side, shade, rim)
        shell(board, (110, 316, 290, 350), 16, light, shade, rim)
        shell(board, (44, 132, 356, 254), 34 if newer else 60, light, shade, rim)
        lens(board, 200, 193, 48)
        for x in (80, 92, 104, 296, 308, 320):
            for y in (181, 193, 205):
                board.disc(x, y, 2.6, "#8C959D" if white else "#15181B")
        if hidden:
            cover = board.mask("rectangle", (150, 143, 150 + 100 * hidden, 243))
            board.lay(ImageChops.multiply(cover, board.mask("ellipse", (154, 147, 246, 239))), shade, side)
        board.disc(270, 193, 4, "#F5AF25" if hidden else GREEN)
    return board.done().resize((edge, edge), Image.Resampling.LANCZOS)


@cache
def ground(size, light_theme, light):
    """Its upper edge has the colour of the title bar above it."""
    picture = gradient(size, *(("#E1E3E4", "#F7F9FA") if light_theme else ("#000000", "#191C1F")))
    if light:
        spot = (size[0] // 2, round(size[1] * 0.66))
        picture.alpha_composite(glow(size, spot, round(size[0] * 0.4), "#FFFFFF", light * (0.7 if light_theme else 0.1)))
        picture.alpha_composite(glow(size, spot, round(size[0] * 0.26), GREEN, light * 0.16))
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
    board = Board(250, 188)
    board.box(0, 0, 250, 188, 20, look["soft"])
    board.box(2, 2, 248, 186, 18, look["bottom"])
    board.box(14, 16, 166, 134, 10, look["soft"])
    person(board, 90, 97, 88, look["card"])
    for x in (36, 72, 108, 144):
        board.disc(x, 160, 11, GREEN if x == 36 else look["card"])
    for y in (16, 57, 98, 139):
        board.box(176, y, 236, y + 33, 8, look["card"])
        board.box(186, y + 14, 214 if y == 16 else 226, y + 19, 2.5, GREEN if y == 16 else look["soft"])
    return board.done()


def both_themes():
    dark, light = theme_tile(DARK), theme_tile(LIGHT)
    half = Board(*dark.size).mask("polygon", (146, 0, 250, 0, 250, 188, 104, 188))
    return Image.composite(light, dark, half.resize(dark.size, Image.Resampling.LANCZOS))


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
        body = board.mask("rounded_rectangle", (88, 56, 152, 164), radius=32)
        board.lay(ImageChops.multiply(body, board.mask("rectangle", (88, 56, 120, 104))), GREEN)
        board.line(3, look["ink"], (120, 56), (120, 104))
        board.line(3, look["ink"], (88, 104), (152, 104))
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
    """The sound of a meeting, with a flag at each of its marks."""
    picture = scene((640, 320), DARK, light=0.9)
    board = Board(640, 320)
    for bar in range(32):
        x = 68 + bar * 16
        height = 14 + 110 * abs(math.sin(bar * 0.31 + 0.1)) * (0.65 + 0.35 * math.cos(bar * 1.9))
        board.box(x, 188 - height / 2, x + 8, 188 + height / 2, 4, GREEN)
        if bar in (5, 14, 25):
            board.line(3, "#FFFFFF", (x + 4, 62), (x + 4, 178 - height / 2))
            board.box(x + 3, 58, x + 43, 86, 4, "#FFFFFF")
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
        frame = Image.new("RGBA", (480, 240), "#2B3036" if white else "#E9EDF0")  # A GIF would show a gradient in bands.
        frame.alpha_composite(body.resize((240, 240), Image.Resampling.LANCZOS), (120, -6))
        yield frame


def moved_view(look):
    """A camera without a gimbal looks around by moving a frame over its whole picture."""
    for step in range(40):
        turn = step / 40 * 2 * math.pi
        x, y = 240 + 70 * math.sin(turn), 180 + 24 * math.sin(2 * turn)
        board = Board(480, 360)
        board.box(0, 0, 480, 360, 0, look["bottom"])
        board.box(48, 72, 432, 288, 14, look["soft"])
        person(board, 240, 215, 174, look["card"])
        board.box(x - 104, y - 60, x + 104, y + 60, 10, GREEN + "40")
        board.line(4, GREEN, (x - 104, y - 60), (x + 104, y - 60), (x + 104, y + 60), (x - 104, y + 60), (x - 104, y - 60))
        board.disc(x, y, 9, GREEN)
        yield board.done()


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


def background(look, gimbal, white, newer):
    return scene((1320, 724), look, camera_at=(camera(gimbal, white, newer), (660, 480), 360), light=1)


def missing(look):
    """The place where a camera will be."""
    return scene((1320, 724), look, camera_at=(faded(camera(True, look is LIGHT, True), 0.35), (660, 480), 360))


def guide(gimbal, white, newer):
    body = camera(gimbal, white, newer)
    return scene((704, 320), LIGHT if white else DARK, camera_at=(body, (352, 166), 280), light=1)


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
        names[f"images/guide_hosts_{theme.lower()}.webp"] = lambda look=look: moved_view(look)
    for newer in (False, True):
        for white in (False, True):
            for gimbal in (False, True):
                kind = "PTZ" if gimbal else "Host"
                colour = "white" if white else "black"
                form = "" if gimbal else "_host"
                names[f"images/guide/guide_background_{'vzt3_' * newer}{colour}{form}.png"] = \
                    lambda gimbal=gimbal, white=white, newer=newer: guide(gimbal, white, newer)
                for ground, look in (("black", DARK), ("white", LIGHT)):
                    name = f"background_{ground}_{colour}{'' if newer else '_vzt2'}{form}.png"
                    names[f"images/background/{name}"] = \
                        lambda look=look, gimbal=gimbal, white=white, newer=newer: background(look, gimbal, white, newer)
                names[f"images/device/VZT{2 + newer}{kind}{'White' * white}.png"] = \
                    lambda gimbal=gimbal, white=white, newer=newer: camera(gimbal, white, newer, edge=240)
                film = f"privacy_{kind.lower()}{'3' * newer}{'_white' * white}_close.{'webp' if newer else 'gif'}"
                names[f"images/privacymode/{film}"] = \
                    lambda gimbal=gimbal, white=white, newer=newer: privacy(gimbal, white, newer)
    return names


if __name__ == "__main__":
    main(catalogue())
