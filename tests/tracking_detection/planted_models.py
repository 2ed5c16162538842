"""planted_models.py FOLDER: writes detection networks that always see the same one thing."""
import pathlib
import sys

import numpy
from onnx_graph import Graph


def levels(prefix, channels, planted, side=416, first=0, rest=-20.0):
    """Three outputs. In the first, the cell at column 20 and row 25 has the planted values by channel."""
    maps = [numpy.full((1, channels, side // stride, side // stride), rest) for stride in (8, 16, 32)]
    for channel, value in planted.items():
        maps[0][0, channel, 25, 20] = value
    return {f"{prefix}_{first + level}": values for level, values in enumerate(maps)}


def yolox(cls, reg, obj, classes=1, shift=0, first=0):
    return (levels(cls, classes, {0: 0}, first=first) | levels(reg, 4, {0: shift}, first=first, rest=0.0) |
            levels(obj, 1, {0: 0}, first=first))


def yolov3():
    maps = {f"feature{layer}": numpy.full((1, 24, cells, cells), -20.0) for layer, cells in enumerate((13, 26, 52))}
    maps["feature1"][0, 8:16, 13, 13] = [0, 0, 0, 0, 20, 0, 0, 20]  # A dog, as large as the second anchor.
    maps["feature1"][0, 8:16, 14, 13] = [0, 0, 0, 0, 0, 0, 0, 20]  # The same dog, less sure.
    return maps


DISTANCES = dict(enumerate((2, 1, 3, 2)))
# The name and side of the input, and the outputs.
MODELS = {
    "pets": ("images", 416, levels("cls", 2, {1: 2.0}) | levels("reg", 4, DISTANCES)),
    "pets_with_three_classes": ("images", 416, levels("cls", 3, {}) | levels("reg", 4, {})),
    "pets_with_other_grids": ("images", 416, levels("cls", 2, {}, side=640) | levels("reg", 4, {}, side=640)),
    "pets_without_boxes": ("images", 416, levels("cls", 2, {})),
    "pets_with_small_input": ("images", 320, levels("cls", 2, {}) | levels("reg", 4, {})),
    "objectness": ("img", 416, yolox("cls", "det", "obj")),
    "attributes": ("img", 640, levels("cls", 1, {0: 0}, 640) | levels("det", 4, {}, 640, rest=0.0) |
                   levels("attr", 3, {1: 0}, 640)),
    "anchors": ("img", 320, levels("cls", 6, {0: 5}, 320) | levels("reg", 12, {}, 320, rest=0.0)),
    "pose": ("images", 416, levels("cls", 1, {0: 0}) | levels("reg", 4, DISTANCES) | levels("kpt", 51, {}, rest=0.0)),
    "two_heads": ("img", 416, yolox("cls_1", "det_1", "obj_1", first=1) | yolox("cls_2", "det_2", "obj_2", shift=1, first=1)),
    "one_of_two_heads": ("img", 416, yolox("cls_1", "det_1", "obj_1", first=1)),
    "yolov3": ("img", 416, yolov3()),
}

folder = pathlib.Path(sys.argv[1])
folder.mkdir(parents=True, exist_ok=True)
for name, (image, side, outputs) in MODELS.items():
    graph = Graph(half=False)
    graph.input(image, [1, 3, side, side])
    for output, values in outputs.items():
        graph.output(output, values.shape, graph.add("Identity", values))
    (folder / f"{name}.onnx").write_bytes(graph.serialized())
