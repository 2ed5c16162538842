#!/usr/bin/env python3
"""table.py BIN_DIR [NAME]: runs the benchmarks of the folder, or those whose name contains NAME, and prints each hot path
beside its peer. How the pairs are named stands in CMakeLists.txt."""
import json
import pathlib
import subprocess
import sys
import tempfile
import typing

# Both sides of a pair take turns, so that whatever else the machine does slows both.
OPTIONS = ["--benchmark_enable_random_interleaving=true", "--benchmark_min_time=0.05", "--benchmark_out_format=json"]
REPETITIONS, REPETITIONS_OF_A_DOUBT = 3, 9
HIDDEN = ("real_time", "manual_time", "iterations:", "repeats:")
NANOSECONDS = {"ns": 1, "us": 1e3, "ms": 1e6, "s": 1e9}


def best_times(program, repetitions, paths):
    """Of each benchmark of these hot paths, or of all, the shortest time in ns and its label, by name. The machine's other
    work only ever adds to a time."""
    chosen = [f"--benchmark_repetitions={repetitions}", f"--benchmark_filter=^({'|'.join(paths)})"]
    with tempfile.TemporaryDirectory() as folder:
        result = pathlib.Path(folder) / "result.json"
        run = subprocess.run([program, f"--benchmark_out={result}", *OPTIONS, *chosen], stdout=subprocess.DEVNULL,
                             stderr=subprocess.PIPE, text=True)
        if run.returncode != 0:
            sys.exit(f"bench: {program.name} failed:\n{run.stderr[-2000:]}")
        times = {}
        for entry in json.loads(result.read_text())["benchmarks"]:
            if entry.get("error_occurred"):
                sys.exit(f"bench: {entry['name']}: {entry['error_message']}")
            if entry["run_type"] == "iteration":
                time = entry["real_time"] * NANOSECONDS[entry["time_unit"]]
                times.setdefault(entry["run_name"], []).append((time, entry.get("label", "")))
        return {name: min(of_name) for name, of_name in times.items()}


class Pair(typing.NamedTuple):
    path: str
    ours: float
    peer: str
    time: float
    goal: str

    def is_missed(self):
        return bool(self.goal) and self.ours / self.time > float(self.goal)


def pairs(program):
    """What seems to miss its goal is measured again, and longer."""
    found = {(pair.path, pair.peer): pair for pair in measured(program, REPETITIONS, [])}
    if doubts := sorted({pair.path.split(", ")[0] for pair in found.values() if pair.is_missed()}):
        found |= {(pair.path, pair.peer): pair for pair in measured(program, REPETITIONS_OF_A_DOUBT, doubts)}
    return found.values()


def measured(program, repetitions, paths):
    sides = {}
    for name, (time, label) in best_times(program, repetitions, paths).items():
        path, _, side = name.partition(": ")
        side, *variants = side.split("/")
        shown_variants = (v for v in variants if not v.startswith(HIDDEN))
        path = ", ".join([path, *(v.replace(":", " ") for v in shown_variants)])
        sides.setdefault(path, {})[side] = (time, label)
    for path, times in sorted(sides.items()):
        if "ours" not in times or len(times) < 2:
            sys.exit(f'bench: "{path}" needs a benchmark named "ours" and one of a peer')
        ours, _ = times.pop("ours")
        for peer, (time, goal) in sorted(times.items()):
            yield Pair(path, ours, peer, time, goal)


def shown(time):
    unit = next((u for u in ("s", "ms", "us") if time >= NANOSECONDS[u]), "ns")
    return f"{time / NANOSECONDS[unit]:.3g} {unit}"


def main():
    folder, wanted = pathlib.Path(sys.argv[1]), sys.argv[2] if len(sys.argv) > 2 else ""
    programs = [p for p in sorted(folder.glob("bench_*")) if wanted in p.name]
    if not programs:
        sys.exit(f"bench: no benchmark is named like '{wanted}'")
    table = [("hot path", "ours", "peer or limit", "ratio", "goal")]
    for program in programs:
        print(f"running {program.name}", file=sys.stderr)
        for pair in pairs(program):
            missed = " missed" if pair.is_missed() else ""
            table.append((pair.path, shown(pair.ours), f"{shown(pair.time)} {pair.peer}", f"{pair.ours / pair.time:.2f}",
                          f"at most {pair.goal}{missed}" if pair.goal else ""))
    widths = [max(map(len, column)) for column in zip(*table)]
    for row in table:
        print("  ".join(cell.ljust(width) for cell, width in zip(row, widths)).rstrip())


if __name__ == "__main__":
    try:
        main()
    except KeyboardInterrupt:
        sys.exit("bench: broken off")
