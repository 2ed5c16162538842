#!/usr/bin/env python3
"""Reads every #include of the house and fails on an arrow that docs/house.md doesn't allow."""
import pathlib
import re
import tempfile
import unittest

HOUSE = pathlib.Path(__file__).resolve().parents[2]

# What a library may know beside platform and foundation, which everyone may.
NEIGHBOURS = {"effects": {"image", "vision"}, "panorama": {"image"}, "tracking": {"vision"}}

# The simulated cameras' process is the other end of what platform/simulated begins.
INSIDE_PLATFORM = re.compile(r"platform/(linux|simulated|windows)/")
MAY_LOOK_INSIDE = ("libs/platform/", "tools/camsim/", "tests/")

SYSTEM_HEADER = re.compile(r"unistd\.h|windows\.h|sys/.*", re.IGNORECASE)
MAY_CALL_THE_SYSTEM = ("libs/platform/", "tests/platform/", "tests/support/", "benchmarks/")

# These tools show the desktop program's controls and types.
SHOWS = {"gallery": "desktop", "qmltypes": "desktop"}

CAMERA_PART = re.compile(r"programs/desktop/camera/(?!list/|camera_korva\.)")

QT_HEADER = re.compile(r"Q[A-Z]\w*(/.*)?|Qt\w+/.*")
MAY_KNOW_QT = ("programs/desktop/", "tools/gallery/", "tools/qmltypes/", "tests/", "benchmarks/")


def features(house):
    """The desktop program's folders, the highest first, as the document lists them."""
    chapter = (house / "docs/house.md").read_text().split("## The desktop program")[1]
    return re.findall(r"^(\w+)/ ", chapter.split("```")[1], re.MULTILINE)


def fault(house, order, file, header):
    """Why this file may not include this header; None if it may."""
    if SYSTEM_HEADER.fullmatch(header) and not file.startswith(MAY_CALL_THE_SYSTEM):
        return "only platform calls the system"
    if QT_HEADER.fullmatch(header) and not file.startswith(MAY_KNOW_QT):
        return "Qt begins in the desktop program"
    if INSIDE_PLATFORM.match(header) and not file.startswith(MAY_LOOK_INSIDE):
        return "only its interfaces are for others"

    place, owner = file.split("/")[:2]
    known = header.split("/")[0]
    if place in ("libs", "programs", "tools") and known not in (owner, SHOWS.get(owner)):
        if (house / "programs" / known).is_dir() or (house / "tools" / known).is_dir():
            return "nobody knows a program"
        allowed = {"platform"} if owner == "foundation" else {"platform", "foundation"} | NEIGHBOURS.get(owner, set())
        if place == "libs" and (house / "libs" / known).is_dir() and (owner == "platform" or known not in allowed):
            return "these libraries don't know each other"
    if file.startswith("libs/platform/system/") and header.startswith("platform/devices/"):
        return "devices know the system, not the other way round"

    if CAMERA_PART.match(file) and header == "desktop/camera/camera_korva.h":
        return "a camera's parts don't know the camera"
    if file.startswith("programs/desktop/") and header.startswith("desktop/"):
        here, there = file.split("/")[2], header.split("/")[1]
        if here in order and there in order and order.index(there) < order.index(here):
            return f"{there} is above {here}"
    return None


def faults(house):
    order = features(house)
    found = []
    for folder in ("libs", "programs", "tools", "tests", "benchmarks"):
        for path in sorted((house / folder).rglob("*")):
            if path.suffix not in (".h", ".cpp"):
                continue
            file = path.relative_to(house).as_posix()
            for number, line in enumerate(path.read_text(errors="replace").splitlines(), 1):
                include = re.match(r'\s*#\s*include\s*[<"]([^>"]+)[>"]', line)
                why = include and fault(house, order, file, include[1])
                if why:
                    found.append(f"{file}:{number}: {include[1]}: {why}")
    return found


class IncludesTest(unittest.TestCase):
    def test_house_keeps_its_arrows(self):
        self.assertGreater(len(features(HOUSE)), 10, "the list of features in docs/house.md")
        self.assertFalse(faults(HOUSE), "\n" + "\n".join(faults(HOUSE)))

    def test_finds_each_kind_of_fault(self):
        bad = {
            "libs/platform/system/a.h": "foundation/log.h",
            "libs/platform/system/b.h": "platform/devices/x.h",
            "libs/foundation/a.cpp": "uvc/uvc_camera.h",
            "libs/uvc/a.cpp": "vcam/x.h",
            "libs/uvc/b.cpp": "QString",
            "libs/uvc/c.cpp": "unistd.h",
            "libs/vcam/a.cpp": "platform/linux/system/descriptor.h",
            "programs/service/a.cpp": "desktop/common/x.h",
            "programs/desktop/app/a.cpp": "sys/stat.h",
            "programs/desktop/common/a.cpp": "desktop/camera/x.h",
            "programs/desktop/camera/motion/a.cpp": "desktop/camera/camera_korva.h",
            "tests/vcam/a.cpp": "windows.h",
        }
        good = {
            "libs/platform/linux/system/a.cpp": "unistd.h",
            "libs/effects/a.cpp": "vision/x.h",
            "libs/uvc/d.cpp": "foundation/log.h",
            "programs/desktop/camera/a.cpp": "desktop/common/x.h",
            "programs/desktop/app/b.cpp": "QtCore/QString",
            "programs/service/b.cpp": "vcam/x.h",
            "tests/support/a.h": "sys/wait.h",
        }
        with tempfile.TemporaryDirectory() as folder:
            house = pathlib.Path(folder)
            (house / "docs").mkdir()
            (house / "docs/house.md").write_text((HOUSE / "docs/house.md").read_text())
            for file, header in (bad | good).items():
                path = house / file
                path.parent.mkdir(parents=True, exist_ok=True)
                path.write_text(f'#include "{header}"\n')
            self.assertEqual({line.split(":")[0] for line in faults(house)}, set(bad))


if __name__ == "__main__":
    unittest.main()
