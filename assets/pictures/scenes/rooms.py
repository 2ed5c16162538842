"""Rooms and studios. Their middle stays calm, because the person sits there."""
import math

from .canvas import ellipse, leaf, mix, rectangle

BOOKS = ["#8C4A3C", "#C9A66B", "#3F5566", "#E4DAC6", "#5C6B52", "#A8653F", "#2F3B4A", "#D2C2A4", "#6E3B3B"]


# Furniture

def shadow(canvas, left, top, right, bottom, opacity=0.28):
    canvas.box(left + 0.012, top + 0.014, right + 0.012, bottom + 0.02, "#1A120C", opacity=opacity, soft=0.012)


def books(canvas, left, right, floor, height, colours=BOOKS):
    x = left
    while x < right - 0.012:
        width, top = min(canvas.between(0.013, 0.03), right - x), floor - height * canvas.between(0.72, 1)
        colour = canvas.random.choice(colours)
        canvas.box(x, top, x + width - 0.003, floor, {top: colour, floor: mix(colour, "#000000", 0.25)}, soft=0.001)
        if canvas.random.random() < 0.5:
            canvas.box(x + 0.002, top + 0.02, x + width - 0.005, top + 0.028, "#EFDFB8", opacity=0.55)
        x += width


def vase(canvas, x, floor, height, colour):
    side = [(height * (0.13 + 0.2 * math.sin(math.pi * min(1, step / 12 * 1.25) ** 0.8)), floor - height * step / 12)
            for step in range(13)]
    outline = [(x + dx, y) for dx, y in side] + [(x - dx, y) for dx, y in reversed(side)]
    canvas.shape([[(px + 0.012, py) for px, py in outline]], "#1A120C", opacity=0.22, soft=0.008)
    canvas.shape([outline], {floor - height: colour, floor: mix(colour, "#201810", 0.3)})
    canvas.disc(x - height * 0.12, floor - height * 0.42, height * 0.07, "#FFFFFF", flat=2.6, opacity=0.3, soft=0.005)


def foliage(canvas, x, y, height, spread=0.55, stems=7, size=0.2):
    """Stalks and leaves of a plant that grows from the point."""
    stalks, leaves = [], []
    for stem in range(stems):
        lean = spread * (2 * stem / (stems - 1) - 1) + canvas.between(-0.1, 0.1)
        length = height * canvas.between(0.6, 1)
        path = [(x + length * lean * (step / 6) ** 1.7, y - length * step / 6) for step in range(7)]
        stalks.append([(px - 0.0015, py) for px, py in path] + [(px + 0.0015, py) for px, py in reversed(path)])
        for step in range(2, 7):
            turn = lean + (canvas.between(0.5, 1.3) * (-1) ** step if step < 6 else 0)
            leaves.append(leaf(*path[step], height * size * canvas.between(0.75, 1.15), turn))
    return stalks, leaves


def plant(canvas, x, rim, height, pot, greens=("#1F3D28", "#79A35B"), **growth):
    stalks, leaves = foliage(canvas, x, rim, height, **growth)
    canvas.shape([[(px + 0.03, py + 0.015) for px, py in each] for each in leaves], "#1A120C", opacity=0.16, soft=0.012)
    canvas.shape(stalks, greens[0])
    canvas.random.shuffle(leaves)
    for number, each in enumerate(leaves):  # Those in front catch more light.
        light = number / len(leaves) * canvas.between(0.6, 1)
        ys = [py for _, py in each]
        canvas.shape([each], {min(ys): mix(*greens, light), max(ys): mix(*greens, light * 0.45)})
    half, foot = height * 0.17, rim + height * 0.32
    canvas.shape([[(x - half, rim), (x + half, rim), (x + half * 0.78, foot), (x - half * 0.78, foot)]],
                 {rim: pot, foot: mix(pot, "#201810", 0.3)})


def shelf(canvas, left, right, y, wood="#B98C5E"):
    shadow(canvas, left, y, right, y + 0.02)
    canvas.box(left, y, right, y + 0.018, {y: wood, y + 0.018: mix(wood, "#000000", 0.25)})


def print_on_wall(canvas, left, top, right, bottom, colours):
    shadow(canvas, left, top, right, bottom)
    canvas.box(left, top, right, bottom, "#A9845C")
    canvas.box(left + 0.008, top + 0.008, right - 0.008, bottom - 0.008, "#F6F1E8")
    width, height = right - left, bottom - top
    canvas.disc(left + width * 0.58, top + height * 0.38, width * 0.2, colours[0])
    arch = ellipse(left + width * 0.45, top + height * 0.8, width * 0.28, width * 0.36)[20:]
    canvas.shape([arch], colours[1], opacity=0.92)


def lamp(canvas, x, y, size, floor):
    canvas.glow(x, y, size * 3.4, "#FFB060", 0.6)
    canvas.box(x - 0.004, y, x + 0.004, floor, "#2A2019")
    shade = [(x - size * 0.62, y - size * 0.6), (x + size * 0.62, y - size * 0.6), (x + size, y + size * 0.6),
             (x - size, y + size * 0.6)]
    canvas.shape([shade], {y - size * 0.6: "#F3CF98", y + size * 0.2: "#FFF3D6", y + size * 0.6: "#FFE2AC"})
    canvas.glow(x, y, size * 1.3, "#FFD9A0", 0.45)


def sunlight(canvas, left, top, columns, opacity):
    """What a window throws on the wall."""
    panes = [[(left + (column + a) * 0.2, top + (row + b) * 0.3 + (column + a) * 0.075)
              for a, b in rectangle(0, 0, 0.9, 0.93)] for column in range(columns) for row in range(2)]
    canvas.shape(panes, "#FFF4DC", opacity=opacity, soft=0.011)


# Rooms

def living_room(canvas):
    left, right = canvas.left, canvas.right
    canvas.wash({-0.5: "#D9D0C4", 0.3: "#E6DED2", 1.2: "#CFC3B3"})
    canvas.glow(left, 0.3, 0.9, "#FFF6E6", 0.55)
    sunlight(canvas, -0.3, 0.04, 3, 0.36)
    shadow(canvas, left, 0.86, right, 1.6)
    canvas.band(0.86, 1.6, {0.86: "#B58A5E", 1.0: "#966D46", 1.5: "#6F4F33"})
    canvas.band(0.85, 0.868, "#D2AC80")
    canvas.shape([rectangle(x, 0.885, x + 0.003, 1.6) for x in (-0.66, -0.22, 0.22, 0.66)], "#4A3320", opacity=0.6)
    print_on_wall(canvas, left + 0.25, 0.14, left + 0.47, 0.44, ("#D08B5B", "#54695C"))
    plant(canvas, left + 0.16, 0.735, 0.37, "#F0EBE2", size=0.26)
    for y in (0.27, 0.52):
        shelf(canvas, right - 0.46, right - 0.05, y)
    books(canvas, right - 0.25, right - 0.08, 0.27, 0.14)
    vase(canvas, right - 0.37, 0.27, 0.12, "#C77F57")
    books(canvas, right - 0.43, right - 0.3, 0.52, 0.13)
    plant(canvas, right - 0.16, 0.478, 0.13, "#F4F0E8", spread=0.9, size=0.3)
    vase(canvas, right - 0.2, 0.852, 0.19, "#5D7066")
    vase(canvas, right - 0.33, 0.852, 0.11, "#EFE7DA")
    canvas.defocus(0.0042)
    canvas.vignette(0.12)


def library(canvas):
    canvas.wash({0: "#33241A", 1: "#261A12"})
    sides = [0.24 + 0.43 * step for step in (-3, -2, -1, 0, 1, 2)]
    for floor in (0.22 * step + 0.02 for step in range(-2, 8)):
        if not canvas.top < floor < canvas.bottom + 0.22:
            continue
        for side in sides[:-1]:
            canvas.disc(side + 0.21, floor - 0.17, 0.19, "#B87A3E", flat=0.35, opacity=0.5, soft=0.03)
            filled = canvas.between(0.2, 0.38)
            start = side + canvas.random.choice((0.02, 0.41 - filled))
            books(canvas, start, start + filled, floor, 0.16)
            if filled < 0.28:
                vase(canvas, side + (0.35 if start < side + 0.03 else 0.08), floor, 0.11, "#D8C7A8")
        canvas.band(floor, floor + 0.02, {floor: "#8A5F3A", floor + 0.02: "#4E3420"})
    canvas.shape([rectangle(side - 0.012, -1, side + 0.012, 2) for side in sides], "#5E4028")
    canvas.tint(0, 0.55, 0.6, "#2B1D14", 0.42)
    canvas.defocus(0.004)
    lamp(canvas, canvas.left + 0.2, 0.5, 0.105, 2)
    canvas.defocus(0.0035)
    canvas.vignette(0.25)


def towers(canvas, ground, heights, colour, windows=None):
    x = canvas.left - 0.05
    while x < canvas.right:
        width, top = canvas.between(0.05, 0.12), ground - canvas.between(*heights)
        canvas.box(x, top, x + width, 2, colour)
        canvas.box(x + width * 0.68, top, x + width, 2, "#20304A", opacity=0.12)
        if windows:
            floors = [top + 0.02 + 0.028 * number for number in range(int((canvas.bottom - top) / 0.028))]
            canvas.shape([rectangle(x + 0.008, y, x + width - 0.008, y + 0.008) for y in floors or [top]], windows,
                         opacity=0.25)
        x += width + canvas.between(-0.01, 0.03)


def office(canvas):
    canvas.wash({-0.5: "#8DB8E2", 0.15: "#BBD7EE", 0.65: "#F4F1EA"})
    canvas.glow(canvas.right - 0.3, 0.25, 0.5, "#FFF3DA", 0.7)
    towers(canvas, 0.7, (0.08, 0.26), {0.4: "#C3D2E0", 0.8: "#E2E7EA"})
    towers(canvas, 0.8, (0.05, 0.42), {0.35: "#9DB3C9", 0.9: "#C9D3DA"}, "#FFFFFF")
    canvas.defocus(0.006)
    posts = [side * x for side in (-1, 1) for x in (0.33, 0.8)]
    canvas.shape([rectangle(x - 0.009, -1, x + 0.009, 0.86) for x in posts] + [rectangle(-2, 0.09, 2, 0.104)], "#39424B")
    canvas.band(0.85, 1.6, {0.85: "#D9D9D6", 1.4: "#B7B8B6"})
    canvas.band(0.87, 0.89, "#000000", opacity=0.2, soft=0.012)
    canvas.band(0.84, 0.868, {0.84: "#E6CFAE", 0.868: "#BE9C72"})
    plant(canvas, canvas.left + 0.2, 0.735, 0.35, "#3A4148", size=0.27)
    plant(canvas, canvas.right - 0.2, 0.785, 0.19, "#F7F7F4", spread=0.9, size=0.3)
    books(canvas, canvas.right - 0.42, canvas.right - 0.32, 0.843, 0.12, ["#F2EFE8", "#39424B", "#C9A66B"])
    canvas.defocus(0.004)


def sunlit_wall(canvas):
    wall = {-0.5: "#8A9C8B", 0.4: "#9BAC99", 1.3: "#7F917F"}
    canvas.wash(wall)
    sunlight(canvas, canvas.left + 0.1, 0.02, 4, 0.5)
    stalks, leaves = foliage(canvas, canvas.left + 0.2, 1.0, 0.8, spread=0.7, stems=6, size=0.17)
    canvas.shape(stalks + leaves, wall, opacity=0.85, soft=0.008)
    canvas.glow(canvas.left + 0.4, 0.4, 0.7, "#FFF0C8", 0.16)
    shelf(canvas, canvas.right - 0.42, canvas.right + 0.1, 0.7, "#D3B48C")
    stalks, leaves = foliage(canvas, canvas.right - 0.18, 0.55, 0.3, spread=0.5, stems=5, size=0.17)
    canvas.shape(stalks + leaves, {0.2: "#F0E3C6", 0.55: "#B89B6C"})
    vase(canvas, canvas.right - 0.18, 0.7, 0.18, "#F3EDE2")
    vase(canvas, canvas.right - 0.32, 0.7, 0.1, "#B9734F")
    canvas.defocus(0.003)
    canvas.vignette(0.16)


def podcast_studio(canvas):
    canvas.wash({0: "#16222E", 1: "#0F1820"})
    canvas.glow(0, 0.7, 0.62, "#2C7C96", 0.62)
    for side in (-1, 1):
        edge = side * (canvas.right - 0.42 * min(1, canvas.right / 0.8))
        canvas.box(min(edge, side * 2), -1, max(edge, side * 2), 2, "#120D0A")
        for slat in range(11):
            x, wood = edge + side * (0.022 + 0.042 * slat), mix("#B07A48", "#4A2F1C", slat / 12 + canvas.between(0, 0.12))
            canvas.box(x - 0.014, -1, x + 0.014, 2, {-0.4: mix(wood, "#000000", 0.5), 0.45: wood, 1.4: "#2A1B10"})
        canvas.glow(edge, 0.45, 0.11, "#FF9C48", 0.5, height=1.1)
        canvas.box(edge - 0.004, -1, edge + 0.004, 2, "#FFE6BC")
    plant(canvas, canvas.right - 0.17, canvas.bottom - 0.07, 0.46, "#22262A", greens=("#0C1C14", "#4C7A4A"), size=0.25)
    lamp(canvas, canvas.left + 0.17, 0.62, 0.075, 2)
    canvas.defocus(0.0048)
    canvas.vignette(0.25)


def photo_studio(canvas):
    canvas.wash({0: "#28303B", 0.8: "#333C49", 1: "#252C35"})
    canvas.tint(0, 0.48, 0.62, "#8996A8", 0.9, height=0.5)
    for _ in range(22):  # The clouds of a painted cloth.
        canvas.tint(canvas.between(-0.9, 0.9), canvas.between(0, 1), canvas.between(0.07, 0.2),
                    canvas.random.choice(("#A5B0BF", "#1C222B")), 0.07)
    canvas.vignette(0.25)
