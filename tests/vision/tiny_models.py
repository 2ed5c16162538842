"""tiny_models.py FOLDER: writes the small networks on which the pipelines are tried."""
import pathlib
import sys

import numpy
from onnx import TensorProto, helper, numpy_helper, parser

MODELS = {
    "sum": "(float[1,3,2,2] a, float[1,3,2,2] b) => (float[1,3,2,2] sum, float[1,3,2,2] negative)"
           "{ sum = Add(a, b) negative = Neg(a) }",
    "half": "(float16[1,1,2,2] a) => (float16[1,1,2,2] copy) { copy = Identity(a) }",
    "open": "(float[N,3] a) => (float[N,3] negative) { negative = Neg(a) }",
    # Its run fails for an index outside the table.
    "lookup": "(float[4] table, float[1] index) => (float[1] entry)"
              "{ whole = Cast<to=7>(index) entry = Gather(table, whole) }",
}

# It tells one box, and as its three class scores the mean of each plane of its input.
MODELS["means"] = ("(float[1,3,320,320] images) => (float[1,7,1] output0) {"
                   "box = Constant<value = float[1,4,1] {160.0, 160.0, 320.0, 180.0}>()"
                   "rows = ReduceMean<axes = [2], keepdims = 0>(images) means = ReduceMean<axes = [2]>(rows)"
                   "output0 = Concat<axis = 1>(box, means) }")


def candidates(*rows):
    return {"output0": numpy.array(rows).T[None]}


def grids(channels):
    """Three grids in which only the cell (3, 2) of the second one sees something, two cells to each side."""
    maps = [numpy.full((1, channels, side, side), -9.0) for side in (40, 20, 10)]
    maps[1][0, [2, 18, 34, 50], 2, 3] = 100
    maps[1][0, [65, 66], 2, 3] = 0
    return dict(zip((f"/model.22/Concat{part}_output_0" for part in ("", "_1", "_2")), maps))


# Detectors that always say the same: the side of their input, and their outputs.
DETECTORS = {
    "boxes": (640, candidates([200, 290, 200, 100, 0.1, 0.8], [202, 290, 200, 100, 0.7, 0], [0, 200, 40, 40, 0.9, 0.9],
                              [500, 300, 40, 40, 0.5, 0.5])),
    "face": (320, candidates([100, 100, 40, 20, 0.9] + [3.3, 69.1, 0.25] * 5, [101, 100, 40, 20, 0.8] + [0] * 15)),
    "narrow": (320, candidates([100, 100, 40, 20, 0.9])),
    "grids": (320, grids(69)),
}

folder = pathlib.Path(sys.argv[1])
folder.mkdir(parents=True, exist_ok=True)
for name, graph in MODELS.items():
    model = parser.parse_model(f'<ir_version: 7, opset_import: ["" : 14]> {name} {graph}')
    (folder / f"{name}.onnx").write_bytes(model.SerializeToString())
for name, (side, outputs) in DETECTORS.items():
    graph = helper.make_graph(
        [helper.make_node("Constant", [], [output], value=numpy_helper.from_array(values.astype(numpy.float32)))
         for output, values in outputs.items()],
        name, [helper.make_tensor_value_info("images", TensorProto.FLOAT, [1, 3, side, side])],
        [helper.make_tensor_value_info(output, TensorProto.FLOAT, values.shape) for output, values in outputs.items()])
    model = helper.make_model(graph, opset_imports=[helper.make_opsetid("", 14)], ir_version=7)
    (folder / f"{name}.onnx").write_bytes(model.SerializeToString())
