"""Makes the fonts for texts over the picture, as overlay_fonts.txt lists them.

usage: overlay_fonts.py LIST FOLDER          writes the fonts into the folder, numbered in the order of the list
       overlay_fonts.py LIST --resources     prints the resource file that gives them their names
"""
import shutil
import sys
from multiprocessing import Pool
from pathlib import Path
from xml.sax.saxutils import escape

from cut_font import cut

FONTS = "/usr/share/fonts/"


def make(job):
    (source, *face), targets = job
    cut(FONTS + source, *face, targets[0]) if face else shutil.copyfile(FONTS + source, targets[0])
    for target in targets[1:]:
        shutil.copyfile(targets[0], target)


if __name__ == "__main__":
    lines = Path(sys.argv[1]).read_text("utf-8").splitlines()
    fonts = [[part.strip() for part in line.split("|")] for line in lines if line and not line.startswith("#")]
    if sys.argv[2] == "--resources":
        print('<RCC><qresource prefix="/font">')
        for number, (name, *_) in enumerate(fonts):
            print(f'<file alias="{escape(name)}">{number}.font</file>')
        print("</qresource></RCC>")
    else:
        jobs = {}
        for number, (_, *made_of) in enumerate(fonts):
            jobs.setdefault(tuple(made_of), []).append(f"{sys.argv[2]}/{number}.font")
        with Pool(4) as pool:
            pool.map(make, jobs.items(), chunksize=1)
