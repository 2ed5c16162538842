"""Makes the fonts for texts over the picture, as overlay_fonts.txt lists them.

usage: overlay_fonts.py LIST FOLDER
"""
import shutil
import sys
from multiprocessing import Pool
from pathlib import Path

from fontTools.ttLib import TTCollection

from cut_font import cut

FONTS = "/usr/share/fonts/"


def take(source, target, family=None, script=None):
    if script:
        cut(source, family, script, target)
    elif family:
        faces = TTCollection(source, recalcBBoxes=False)
        next(face for face in faces if face["name"].getDebugName(1) == family).save(target)
    else:
        shutil.copyfile(source, target)


def make(job):
    (source, *face), (first, *others) = job
    take(FONTS + source, first, *face)
    for target in others:
        shutil.copyfile(first, target)


if __name__ == "__main__":
    lines = Path(sys.argv[1]).read_text("utf-8").splitlines()
    fonts = [[part.strip() for part in line.split("|")] for line in lines if line and not line.startswith("#")]
    folder = Path(sys.argv[2])
    folder.mkdir(parents=True, exist_ok=True)
    jobs = {}
    for name, *made_of in fonts:
        jobs.setdefault(tuple(made_of), []).append(folder / name)
    with Pool(4) as pool:
        pool.map(make, jobs.items(), chunksize=1)
