"""Packs the product, installs it into a scratch folder, and uses it from there as a user who isn't root.

installed_test.py BUILD_FOLDER SIGN_IN_SCHEME
"""
import contextlib
import json
import os
import shutil
import signal
import subprocess
import sys
import tempfile
import time
import unittest
from pathlib import Path

import numpy
from PIL import Image

SCHEME = sys.argv.pop()
BUILD = Path(sys.argv.pop())
CAMERA = "Korvel Virtual Camera"
SIMULATION = ["camsim", "camsim_room.yuv", "camsim_silhouette.gray", "vcamctl", "vcamhost"]


def eventually(result, what):
    """Calls until the result is true, and returns it."""
    end = time.monotonic() + 60
    while time.monotonic() < end:
        if found := result():
            return found
        time.sleep(0.1)
    raise AssertionError(f"in vain: {what}")


def detail(picture):
    pixels = numpy.asarray(Image.open(picture).convert("L").resize((640, 360)), float)
    return abs(numpy.diff(pixels)).mean()


def dpkg(root, *words):
    """Acts on a system that consists of our package alone."""
    (root / "var/lib/dpkg").mkdir(parents=True, exist_ok=True)
    (root / "var/lib/dpkg/status").touch()
    as_root = [] if os.getuid() == 0 else ["unshare", "--map-root-user"]
    subprocess.run([*as_root, "dpkg", f"--root={root}", "--log=/dev/null", "--force-depends",
                    "--force-script-chrootless", *words],
                   check=True, capture_output=True, env={"PATH": "/usr/sbin:/usr/bin:/sbin:/bin"})


class InstalledProduct(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        # By this name the next test finds it if this one is killed; see support/scratch_pc.h.
        scratch = tempfile.TemporaryDirectory(prefix=f"korvel-test.{os.getpid()}.", ignore_cleanup_errors=True)
        cls.addClassCleanup(scratch.cleanup)
        cls.folder = Path(scratch.name)
        cls.folder.chmod(0o755)
        cls.addClassCleanup(cls.end_all)
        subprocess.run(["cpack", "--config", BUILD / "CPackConfig.cmake", "-B", cls.folder / "packing"], check=True,
                       stdout=subprocess.DEVNULL)
        cls.package = cls.folder / "packing/ostrelzeruzezera.deb"
        dpkg(cls.folder / "system", "--install", cls.package)
        cls.prefix = cls.folder / "system/usr"

    @classmethod
    def end_all(cls):
        """Some, like the service, outlive those who use them for a while."""
        for program in Path("/proc").glob("[0-9]*/exe"):
            with contextlib.suppress(OSError):
                if program.readlink().is_relative_to(cls.folder):
                    os.kill(int(program.parent.name), signal.SIGKILL)

    def setUp(self):
        self.home = self.folder / self._testMethodName
        self.home.mkdir()
        self.home.chmod(0o777)
        self.environment = {
            "PATH": f"{self.prefix}/bin:{self.folder}:/usr/bin:/bin", "XDG_DATA_DIRS": f"{self.prefix}/share",
            "HOME": str(self.home), "TMPDIR": str(self.home), "SIMULATED_PC": f"{self.home}/pc", "LANG": "C.UTF-8",
            "QT_QPA_PLATFORM": "offscreen", "QT_QUICK_BACKEND": "software"}

    def start(self, *words, **more_environment):
        """As nobody, if this is root."""
        as_user = ["setpriv", "--pdeathsig", "TERM"]
        if os.getuid() == 0:
            as_user += ["--reuid", "65534", "--regid", "65534", "--clear-groups"]
        return subprocess.Popen([*as_user, *words], env=self.environment | more_environment, cwd=self.home, text=True,
                                stdout=subprocess.PIPE, stderr=subprocess.DEVNULL)

    def output(self, *words):
        return self.start(*words).communicate()[0]

    def log(self):
        return "".join(file.read_text() for file in self.home.glob(".local/share/*/*/log/*/*.log"))

    def test_is_the_product_alone(self):
        tools = {folder.name for folder in Path(__file__).parents[2].glob("tools/*/")}
        strangers = [file for file in self.prefix.rglob("*") if file.name in tools or file.name.startswith("test_")]
        self.assertEqual(strangers, [])
        search = subprocess.run(["grep", "-rlF", BUILD.parent, self.prefix], capture_output=True, text=True)
        self.assertEqual(search.stdout, "", "they name the folder in which they were built")

    def test_replaces_the_package_of_an_earlier_commit(self):
        version = subprocess.run(["dpkg-deb", "--field", self.package, "Version"], check=True, capture_output=True,
                                 text=True).stdout.strip()
        self.assertRegex(version, r"^\d+\.\d+\.\d+\+20\d{12}$", "apt would keep the old files")

    def test_goes_without_a_trace(self):
        system = self.folder / "another system"
        dpkg(system, "--install", self.package)
        self.assertIn(f',{CAMERA}"', (system / "lib/modprobe.d/korvel.conf").read_text())
        dpkg(system, "--remove", "ostrelzeruzezera")
        self.assertEqual([file for file in system.rglob("*")
                          if "ostrelzeruzezera" in file.name or not file.is_relative_to(system / "var")], [])

    def test_simulates_nothing_on_the_users_own_pc(self):
        del self.environment["SIMULATED_PC"]
        program = self.start("OstrelZeruzezera")
        eventually(lambda: "UI load OK" in self.log(), "the window")
        program.terminate()
        self.assertEqual(program.wait(), 0)
        simulated = "simulated-pc", "registry.json", "driver_store", "desktop.log", "services.ini"
        self.assertEqual([file for file in self.home.rglob("*") if file.name in simulated], [])

    def test_serves_a_user_who_is_not_root(self):
        for name in SIMULATION:  # The user may not see the build.
            shutil.copy(BUILD / "bin" / name, self.folder)
        self.start("camsim", "run").stdout.readline()
        program = self.start("OstrelZeruzezera")
        eventually(lambda: CAMERA in self.output("vcamhost", "list"), "the virtual camera")

        self.start("vcamhost", "open", "1280x720@30", "--seconds", "100")
        eventually(lambda: json.loads(self.output("vcamctl", "status") or "{}").get("opened"), "the camera in a call")
        picture = self.home / "call.png"

        def seen():
            self.output("vcamctl", "frame", str(picture))
            return detail(picture)

        sharp = seen()
        self.output("vcamctl", "control", "USE_BACKGROUND_BLUR", "ADJUST_BLUR_RADIUS", "75")
        eventually(lambda: seen() < 0.7 * sharp, "a blurred room")

        self.start("xdg-open", f"{SCHEME}://login?secret=dG9rZW49eA==", DISPLAY=":none").wait()
        eventually(lambda: "a login is ignored, since no sign-in is pending" in self.log(), "the sign-in address")
        program.terminate()
        self.assertEqual(program.wait(), 0)


unittest.main(warnings="ignore")
