"""Landscapes, gradients, and the two backgrounds that move."""
import math

import numpy as np

from .canvas import mix, ramp
from .rooms import towers


# Gradients

def silk(canvas, colour):
    """Wide folds that catch the light."""
    for height, phase in ((0.5, 0.4), (0.68, 1.3), (0.86, 2.5)):
        line = height + 0.13 * np.sin(canvas.x * 1.9 + phase) - 0.12 * canvas.x
        depth = canvas.y - line
        share = np.clip(depth / 0.006, 0, 1) * np.exp(-np.abs(depth) / 0.16) * 0.2
        canvas.pixels += (ramp(0, {0: colour}) - canvas.pixels) * share[..., None]


def blue_hour(canvas):
    canvas.wash({0: "#2C4A9A", 1: "#3F6FC0"})
    canvas.tint(-0.8, 0.05, 0.7, "#7A63D2")
    canvas.tint(0.85, 0.9, 0.7, "#45C2CF")
    canvas.tint(-0.6, 1.1, 0.5, "#1F2F74", 0.9)
    silk(canvas, "#DDEBFF")


def apricot(canvas):
    canvas.wash({0: "#F8DCC4", 1: "#F0B5A4"})
    canvas.tint(0.85, 0.0, 0.7, "#FBEBCB")
    canvas.tint(-0.85, 0.9, 0.75, "#D9A0BC")
    canvas.tint(0.8, 1.1, 0.5, "#F2A07E", 0.9)
    silk(canvas, "#FFFFFF")


# Landscapes

def clouds(canvas, count, heights, colour, opacity):
    for _ in range(count):
        canvas.tint(canvas.between(canvas.left, canvas.right), canvas.between(*heights), canvas.between(0.12, 0.36),
                    colour, opacity, height=canvas.between(0.008, 0.024))


def mountains(canvas):
    canvas.wash({-0.5: "#5F87BC", 0.05: "#9DB8D8", 0.35: "#EBD9D0", 0.5: "#FBDDBE"})
    canvas.glow(canvas.right * 0.55, 0.36, 0.3, "#FFE6BE", 0.9)
    clouds(canvas, 7, (canvas.top, 0.28), "#FFF1E6", 0.35)
    for layer in range(7):
        height, near = 0.44 + 0.075 * layer + 0.006 * layer ** 2, min(1, layer / 5)
        rock = mix("#A9B0CB", "#1F3A52", near ** 0.8)
        canvas.below(canvas.ridge(height, 0.05, 1.3 - 0.12 * layer, 7),
                     {height - 0.07: rock, height + 0.17: mix(rock, "#E9DFDF", 0.62 - 0.35 * near)})
    canvas.glow(canvas.right * 0.55, 0.42, 0.5, "#FFC890", 0.2, height=0.25)
    canvas.defocus(0.0012)


def beach(canvas):
    canvas.wash({-0.5: "#3F86CC", 0.05: "#78B4E4", 0.42: "#CFE6F2", 0.56: "#F5F0E6"})
    clouds(canvas, 14, (canvas.top + 0.08, 0.48), "#FFFFFF", 0.55)
    canvas.below(0.57 - 0.1 * np.exp(-((canvas.x[0] - canvas.left) / 0.3) ** 2) + canvas.ridge(0, 0.008, 3), "#7C9FAE")
    canvas.band(0.56, 2, {0.56: "#3C8DB4", 0.64: "#36AFC2", 0.78: "#7CD6D0", 0.9: "#C4EBDD"})
    for _ in range(110):
        depth = canvas.between(0, 1)
        canvas.disc(canvas.between(canvas.left, canvas.right), 0.57 + 0.25 * depth, 0.02 + 0.09 * depth,
                    canvas.random.choice(("#FFFFFF", "#1F86A6")), flat=0.035, opacity=0.2, soft=0.002)
    shore = canvas.ridge(0.85, 0.014, 1.6, 3) - 0.05 * canvas.x[0]
    canvas.below(shore + canvas.ridge(-0.008, 0.004, 9), "#FFFFFF", opacity=0.9, soft=0.006)
    canvas.below(shore + 0.016, {0.8: "#D5C2A0", 1.0: "#EADBBD", 1.4: "#F1E4CA"}, soft=0.004)
    canvas.below(shore + 0.06, "#F4E8D0", opacity=0.7, soft=0.012)
    canvas.defocus(0.0022)


def fir(canvas, x, foot, height):
    sides = [[(x + side * height * (0.2 * tier / 16 * (1 if tier % 2 else 0.55) * canvas.between(0.85, 1.15)),
               foot - height * (1 - (tier - 0.7 * (1 - tier % 2)) / 16)) for tier in range(1, 17)] for side in (1, -1)]
    return [(x, foot - height)] + sides[0] + sides[1][::-1]


def wooded_hill(canvas, height, tree, colour):
    line = canvas.ridge(height, 0.035, 1, 2) - 0.1 * canvas.x[0] ** 2
    columns = [canvas.random.randrange(canvas.size[0]) for _ in range(int(canvas.right * 11 / tree))]
    canvas.shape([fir(canvas, canvas.x[0, at], line[at] + tree * 0.2, tree * canvas.between(0.6, 1.2)) for at in columns],
                 colour)
    canvas.below(line, colour)


def forest(canvas):
    canvas.wash({-0.5: "#A9C4C6", 0.1: "#D7E3DC", 0.45: "#F5F0DC"})
    canvas.glow(canvas.left * 0.4, 0.25, 0.4, "#FFF6D8", 0.8)
    for layer in range(6):
        height, green = 0.46 + 0.115 * layer + 0.006 * layer ** 2, mix("#B4C8BE", "#16382F", (layer / 5) ** 0.9)
        tree = 0.045 * 1.42 ** layer
        wooded_hill(canvas, height, tree, {height - tree: green, height + 0.14: mix(green, "#E6EDE0", 0.65 - 0.1 * layer)})
    canvas.defocus(0.0018)


def lights(canvas, count, heights, radii, colours):
    for _ in range(count):
        canvas.disc(canvas.between(canvas.left, canvas.right), canvas.between(*heights), canvas.between(*radii),
                    canvas.random.choice(colours), opacity=canvas.between(0.08, 0.42), soft=0.002, glowing=True)


def city_at_night(canvas):
    canvas.wash({-0.5: "#0B1230", 0.1: "#1B2858", 0.45: "#5A4678", 0.66: "#D98668"})
    towers(canvas, 0.72, (0.06, 0.26), {0.4: "#37365F", 0.9: "#4A3A5A"})
    towers(canvas, 0.84, (0.08, 0.46), {0.3: "#171C3A", 1.2: "#141226"}, "#FFC47A")
    canvas.defocus(0.009)
    canvas.glow(0, 1.0, 1.2, "#C8702E", 0.3, height=0.22)
    colours = ["#FFB45A", "#FFB45A", "#FFD9A0", "#FF8A5C", "#7FC4FF"]
    lights(canvas, 150, (0.58, canvas.bottom), (0.011, 0.02), colours)
    lights(canvas, 36, (0.74, canvas.bottom), (0.026, 0.04), colours)
    canvas.vignette(0.2)


def dunes(canvas):
    canvas.wash({-0.5: "#6E8FB8", 0.05: "#B4BFD2", 0.38: "#F3D5C0", 0.55: "#FBCB9C"})
    canvas.glow(canvas.left * 0.62, 0.42, 0.26, "#FFE9C0", 0.95)
    canvas.disc(canvas.left * 0.62, 0.42, 0.035, "#FFFBEE", soft=0.006)
    clouds(canvas, 6, (canvas.top, 0.3), "#FCE6D8", 0.4)
    for layer in range(6):
        height, near = 0.55 + 0.055 * layer + 0.012 * layer ** 2, min(1, layer / 4)
        crest = canvas.ridge(height, 0.018 + 0.012 * layer, 2.2 - 0.28 * layer, 2)
        lit, shaded = mix("#F3C39C", "#E59A5C", near), mix("#DDA88F", "#96502F", near)
        canvas.below(crest, {height - 0.05: lit, height + 0.22: mix(lit, shaded, 0.7)})
        lee = np.clip(np.gradient(crest, canvas.x[0]) * 5, 0, 1)[None, :]  # Slopes that face away from the sun.
        depth = canvas.y - crest
        share = lee * np.clip(depth / 0.003, 0, 1) * np.exp(-np.abs(depth) / 0.13) * 0.8
        canvas.pixels += (ramp(0, {0: shaded}) - canvas.pixels) * share[..., None]
    canvas.defocus(0.0012)


# Films. Each paints its still parts, and returns a function that paints the moment of a turn from 0 to 2 pi.

def drifting_lights(canvas):
    canvas.wash({0: "#12303C", 1: "#1C2436"})
    canvas.tint(-0.7, 0.9, 0.7, "#8A5A3A", 0.8)
    canvas.tint(0.75, 0.1, 0.6, "#1F6470", 0.8)
    still = canvas.pixels
    sparks = [(canvas.random.choice((-1, 1)) * canvas.between(0.15, 0.9), canvas.between(0, 1), canvas.between(0.02, 0.065),
               canvas.between(0, 7), canvas.random.choice(("#FFC47A", "#FFDDA8", "#8FD8DC"))) for _ in range(34)]

    def paint(turn):
        canvas.pixels = still.copy()
        for x, y, radius, phase, colour in sparks:
            centre = x + radius * 0.3 * math.sin(turn + phase), y + radius * 0.45 * math.cos(turn + 2 * phase)
            canvas.smooth_disc(*centre, radius, colour, 0.2 + 0.11 * math.sin(turn + 3 * phase))
    return paint


def northern_lights(canvas):
    canvas.below(canvas.ridge(0.8, 0.05, 1.2, 7), "#FFFFFF")
    sky = 1 - canvas.pixels[..., :1] / 255
    canvas.wash({0: "#07112A", 0.55: "#0E2A46", 0.85: "#1B5460"})
    for _ in range(110):
        canvas.smooth_disc(canvas.between(-0.9, 0.9), canvas.between(0, 0.7), 0.002, "#FFFFFF", canvas.between(0.2, 0.9))
    canvas.pixels += (ramp(canvas.y, {0.72: "#1C3A4C", 1: "#0B1826"}) - canvas.pixels) * (1 - sky)
    wooded_hill(canvas, 1.0, 0.1, "#050B12")
    still, x = canvas.pixels, canvas.x
    sky = sky * (canvas.y < 0.85)[..., None]
    heights = np.linspace(-0.1, 0.9, 256)
    curtain = ramp(heights, {-0.1: "#000000", -0.03: "#031A10", 0.015: "#35C98A", 0.1: "#157A62", 0.24: "#1E2450",
                             0.45: "#000000"})

    def paint(turn):
        canvas.pixels = still.copy()
        for base, phase, strength in ((0.5, 0, 0.9), (0.33, 2.4, 0.5)):
            hem = base - 0.12 * x + 0.08 * np.sin(2.6 * x + phase) + 0.018 * np.sin(6 * x + turn + phase)
            rays = 0.72 + 0.16 * np.sin(3 * x - turn + phase) + 0.12 * np.sin(41 * x + 3 * np.sin(9 * x + phase) + turn)
            rows = ((hem - canvas.y + 0.1) * 255).clip(0, 255).astype(np.uint8)
            canvas.pixels += curtain[rows] * ((rays * strength)[..., None] * sky)
    return paint
