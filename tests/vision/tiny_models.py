"""tiny_models.py FOLDER: writes the small networks on which the pipelines are tried."""
import pathlib
import sys

from onnx import parser

MODELS = {
    "sum": "(float[1,3,2,2] a, float[1,3,2,2] b) => (float[1,3,2,2] sum, float[1,3,2,2] negative)"
           "{ sum = Add(a, b) negative = Neg(a) }",
    "half": "(float16[1,1,2,2] a) => (float16[1,1,2,2] copy) { copy = Identity(a) }",
    "open": "(float[N,3] a) => (float[N,3] negative) { negative = Neg(a) }",
    # Its run fails for an index outside the table.
    "lookup": "(float[4] table, float[1] index) => (float[1] entry)"
              "{ whole = Cast<to=7>(index) entry = Gather(table, whole) }",
}

folder = pathlib.Path(sys.argv[1])
folder.mkdir(parents=True, exist_ok=True)
for name, graph in MODELS.items():
    model = parser.parse_model(f'<ir_version: 7, opset_import: ["" : 14]> {name} {graph}')
    (folder / f"{name}.onnx").write_bytes(model.SerializeToString())
