"""The virtual camera's files beside the program: its fifteen backgrounds and the tiles of the make-up filters.

usage: resources.py FOLDER    writes them under FOLDER
       resources.py --list    prints their names
"""
import math
import subprocess
import sys
from multiprocessing import Pool
from pathlib import Path

from drawing import write
from PIL import Image
from scenes import faces, rooms, scenery
from scenes.canvas import LANDSCAPE, UPRIGHT, Canvas

# In the order of their ids. The program expects an upright file of the pictures from the fourth on.
PICTURES = [scenery.blue_hour, rooms.photo_studio, scenery.apricot, rooms.living_room, rooms.library, rooms.office,
            rooms.sunlit_wall, rooms.podcast_studio, scenery.mountains, scenery.beach, scenery.forest,
            scenery.city_at_night, scenery.dunes]
FIRST_UPRIGHT = 3
FILMS = [scenery.drifting_lights, scenery.northern_lights]
FILM_FRAMES, FILM_RATE = 150, 25
FILTERS = [
    dict(ground="#F6D5CE", lips="#E06A6A", blush="#F5807880"),
    dict(ground="#E4CDB4", hair="#6B4A35", lips="#B87763", lids="#B98A6890", blush="#DE9C7860"),
    dict(ground="#F3C9DA", hair="#2A2026", lips="#D9486E", lids="#E57C9CA0", blush="#F57C9C80"),
    dict(ground="#CBDDF0", skin="#F8DCC8", hair="#8A5A3C", lips="#EE7F6A", lids="#F2A07A90", blush="#FA907A90"),
    dict(ground="#B9A79C", skin="#D9A582", hair="#20181A", lips="#9E2B35", lids="#4E3230C0", blush="#B8665060"),
    dict(ground="#D5D2E6", hair="#33282C", lips="#B2606C", lids="#96748C90"),
]


def thumbnail(picture):
    """Nearly square like its tile, from the left, where the scenes have most to show."""
    return picture.resize((147, 150), Image.Resampling.LANCZOS, (0, 0, picture.height * 1.2, picture.height), 2)


def painted(scene, size):
    canvas = Canvas(size)
    scene(canvas)
    return canvas.done()


def write_picture(files, scene):
    picture = painted(scene, LANDSCAPE)
    write(files[0], picture)
    write(files[1], thumbnail(picture))
    for upright in files[2:]:
        write(upright, painted(scene, UPRIGHT))


def write_film(files, scene):
    canvas = Canvas(reduction=4)
    paint = scene(canvas)
    paint(0)
    write(files[1], thumbnail(canvas.image()))
    command = (f"ffmpeg -v error -y -f rawvideo -pix_fmt rgb24 -s {canvas.size[0]}x{canvas.size[1]} -r {FILM_RATE} -i - "
               "-vf format=yuv420p,scale=1280:720 -colorspace smpte170m -c:v libx264 -preset superfast -crf 19 -threads 1")
    with subprocess.Popen([*command.split(), files[0]], stdin=subprocess.PIPE) as encoder:
        for frame in range(FILM_FRAMES):
            paint(2 * math.pi * frame / FILM_FRAMES)
            encoder.stdin.write(canvas.image().tobytes())
    if encoder.returncode:
        raise RuntimeError(f"ffmpeg couldn't write {files[0]}")


def write_filter(files, look):
    write(files[0], faces.portrait(**look))


def jobs():
    """(function, the names of its files, what it draws), the slowest first."""
    for number, scene in enumerate(FILMS, len(PICTURES)):
        yield write_film, [f"background/default{number}.mp4", f"background/default_thumbnail{number}.jpg"], scene
    for number, scene in enumerate(PICTURES):
        upright = [f"background/default{number}_horizontal.jpg"] * (number >= FIRST_UPRIGHT)
        yield write_picture, [f"background/default{number}.jpg", f"background/default_thumbnail{number}.jpg", *upright], scene
    for number, look in enumerate(FILTERS):
        yield write_filter, [f"beaty/{number}.jpg"], look


def run(function, names, subject):
    function([Path(sys.argv[1]) / name for name in names], subject)


if __name__ == "__main__":
    if sys.argv[1] == "--list":
        print(*(name for _, names, _ in jobs() for name in names), sep=";", end="")
    else:
        with Pool(4) as pool:
            pool.starmap(run, jobs(), chunksize=1)
