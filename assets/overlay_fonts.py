"""Makes the fonts for texts over the picture, as overlay_fonts.txt lists them, and lays the licences of the fetched ones out.

usage: overlay_fonts.py LIST FOLDER LICENCES
"""
import logging
import shutil
import subprocess
import sys
from functools import cache
from multiprocessing import Pool
from pathlib import Path

from fontTools.merge import Merger
from fontTools.ttLib import TTCollection

from cut_font import cut

FONTS = "/usr/share/fonts/"
FETCH = Path(__file__).parent.parent / "tools/fetch"


@cache
def fetched(package):
    return Path(subprocess.check_output([FETCH, "--folder", package], text=True).strip())


def join(parts, target):
    """A font for web pages comes in parts, one for some of its letters each."""
    logging.disable()
    font = Merger().merge(parts)
    font.flavor = None
    font.save(target)


def take(source, target, family=None, script=None):
    if source.startswith("fetched/"):
        _, package, files = source.split("/")
        parts = sorted(map(str, fetched(package).glob(files)))
        join(parts, target) if "*" in files else shutil.copyfile(parts[0], target)
    elif script:
        cut(FONTS + source, family, script, target)
    elif family:
        faces = TTCollection(FONTS + source, recalcBBoxes=False)
        next(face for face in faces if face["name"].getDebugName(1) == family).save(target)
    else:
        shutil.copyfile(FONTS + source, target)


def make(job):
    (source, *face), (first, *others) = job
    take(source, first, *face)
    for target in others:
        shutil.copyfile(first, target)


def lay_out_licences(sources, folder):
    folder.mkdir(parents=True, exist_ok=True)
    for package in {source.split("/")[1] for source in sources if source.startswith("fetched/")}:
        shutil.copyfile(next(fetched(package).glob("LICENSE*")), folder / f"{package}.txt")


if __name__ == "__main__":
    lines = Path(sys.argv[1]).read_text("utf-8").splitlines()
    fonts = [[part.strip() for part in line.split("|")] for line in lines if line and not line.startswith("#")]
    lay_out_licences([source for _, source, *_ in fonts], Path(sys.argv[3]))
    folder = Path(sys.argv[2])
    folder.mkdir(parents=True, exist_ok=True)
    jobs = {}
    for name, *made_of in fonts:
        jobs.setdefault(tuple(made_of), []).append(folder / name)
    with Pool(4) as pool:
        pool.map(make, jobs.items(), chunksize=1)
