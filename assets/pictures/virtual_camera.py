"""The pictures in the virtual camera's panels."""
from functools import cache

from drawing import DARK, GREEN, Board, gradient, main
from PIL import Image, ImageDraw, ImageEnhance, ImageFilter, ImageFont, ImageOps
from scenes import faces, rooms, scenery
from scenes.canvas import Canvas

FONT = "/usr/share/fonts/truetype/roboto/unhinted/RobotoTTF/Roboto-Medium.ttf"
TEMPLATES = [
    dict(ground="#DDE5DC", skin="#EBC2A4", lips="#C98A7E", blush="#E8968020"),
    dict(ground="#F3E2CF", skin="#F4D0B6", lips="#D67F78"),
    dict(ground="#EBDDEB", skin="#FBE2D2", lips="#DC7480", blush="#F79A9A70"),
]


@cache
def view(scene, size):
    canvas = Canvas(reduction=3)
    scene(canvas)
    return ImageOps.fit(canvas.image(), size, Image.Resampling.LANCZOS)


def blur_tile(scene, radius):
    return faces.standing_before(view(scene, (147, 150)).filter(ImageFilter.GaussianBlur(radius)), 122)


def pro_blur_tile():
    canvas = Canvas((150, 150), reduction=1, seed=4)
    canvas.wash({0: "#2B3566", 1: "#B0705A"})
    scenery.lights(canvas, 26, (0, 0.9), (0.06, 0.12), ["#FFB45A", "#FFD9A0", "#7FC4FF"])
    return faces.standing_before(canvas.image(), 122)


def unavailable(tile):
    return ImageEnhance.Contrast(ImageOps.grayscale(tile)).enhance(0.45)


def green_screen():
    """A background wipes over the green cloth, and back."""
    size = 444, 270
    before = faces.standing_before(gradient(size, "#25C05A", "#129445"), 236)
    after = faces.standing_before(view(rooms.living_room, size), 236)
    steps = [0] * 12 + [step / 18 for step in range(18)] + [1] * 26
    for share in steps:
        frame, edge = before.copy(), round(size[0] * share * share * (3 - 2 * share))
        frame.paste(after.crop((0, 0, edge, size[1])))
        if 0 < share < 1:
            ImageDraw.Draw(frame).line((edge, 0, edge, size[1]), "#FFFFFF", 3)
        yield frame.convert("RGB")


def choosing_the_camera():
    """A video application with its list of cameras open."""
    picture = gradient((832, 416), DARK["top"], DARK["bottom"])
    board = Board(832, 416)
    board.box(48, 40, 560, 376, 16, "#0F1113")
    for number, colour in enumerate(("#FF6159", "#FFBD2E", "#28C941")):
        board.disc(74 + 20 * number, 60, 5.5, colour)
    picture.alpha_composite(board.done())
    call = view(rooms.living_room, (488, 284)).filter(ImageFilter.GaussianBlur(5))
    picture.paste(faces.standing_before(call, 250), (60, 80))
    board = Board(832, 416)
    board.box(436, 144, 800, 332, 18, "#00000050")
    board.box(432, 136, 796, 324, 16, DARK["card"])
    board.box(444, 256, 784, 312, 10, "#12DB8B30")
    board.line(4, GREEN, (742, 285), (751, 294), (768, 274))
    picture.alpha_composite(board.done())
    pen, font = ImageDraw.Draw(picture), ImageFont.truetype(FONT, 24)
    for y, name, colour in ((176, "Integrated Camera", "#A9AFB5"), (228, "USB Camera", "#A9AFB5"),
                            (284, "Korvel Virtual Camera", GREEN)):
        pen.text((462, y), name, colour, font, "lm")
    return picture


def catalogue():
    names = {
        "images/blurred.png": lambda: blur_tile(rooms.office, 5),
        "images/blurredPro.png": pro_blur_tile,
        "images/NoblurredPro.jpg": lambda: unavailable(pro_blur_tile()),
        "images/chroma_demo.webp": green_screen,
        "images/push_virtual.jpg": choosing_the_camera,
    }
    for number, look in enumerate(TEMPLATES):
        names[f"images/beautyTemplate/{number}.png"] = lambda look=look: faces.portrait(**look)
    return names


if __name__ == "__main__":
    main(catalogue())
