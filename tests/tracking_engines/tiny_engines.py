"""tiny_engines.py FOLDER: writes small networks with the tensors of those for faces, poses and appearance."""
import pathlib
import sys

from onnx import parser


def constant(name, values):
    return f"{name} = Constant<value = float[1,{len(values)}] {{{', '.join(str(float(v)) for v in values)}}}>()"


def means(source, height, width, output, rest):
    """Tells the mean of each plane of its input, and after those the given values."""
    return (f"(float[1,3,{height},{width}] {source}) => (float[1,{3 + len(rest)}] {output}) {{"
            f"planes = GlobalAveragePool({source}) means = Flatten(planes) {constant('rest', rest)}"
            f"{output} = Concat<axis = 1>(means, rest) }}")


# The eyes, the nose and the corners of the mouth lie where an aligned face has them; all else is in the middle.
landmarks = [0.5] * 196
for index, x, y in [(96, 38.2946, 51.6963), (97, 73.5318, 51.5014), (54, 56.0252, 71.7366), (76, 41.5493, 92.3655),
                    (82, 70.7299, 92.2041)]:
    landmarks[2 * index:2 * index + 2] = x / 112, y / 112

SIX = ["876", "879", "910", "913", "944", "947"]

MODELS = {
    "reid": means("img", 128, 64, "feature0", [0] * 509),
    "reid_short": means("img", 128, 64, "feature0", [0]),
    "reid_misnamed": means("img", 128, 64, "other", [0]),
    # Three joints: the brightest place of each plane.
    "pose": "(float[1,3,256,192] image) => (float[1,3,64,48] feature)"
            "{ feature = AveragePool<kernel_shape = [4, 4], strides = [4, 4]>(image) }",
    "pose_flat": means("image", 256, 192, "feature", [0]),
    "pose_misnamed": means("image", 256, 192, "other", [0]),
    "general": means("image", 224, 224, "feature", [0]),
    "general512": means("img", 224, 224, "output", [0] * 509),
    "six": f"(float[1,3,320,320] first) => ({', '.join(f'float[1,1] n{name}' for name in reversed(SIX))})"
           f"{{ {' '.join(constant(f'n{name}', [name]) for name in SIX)} }}",
    "face": means("img", 112, 112, "feat", [0] * 253),
    "face_misnamed": means("img", 112, 112, "other", [0]),
    # The face engine only loads its detector, so the input is all that counts.
    "face_detector": means("img", 640, 640, "other", [0]),
    "landmarks": means("input_1", 112, 112, "output_1", landmarks[3:]),
    "landmarks_short": means("input_1", 112, 112, "output_1", [0]),
    "landmarks_small": means("input_1", 56, 56, "output_1", landmarks[3:]),
    "landmarks_misnamed": means("input_1", 112, 112, "other", [0]),
}

# Names that the parser can't read.
RENAMED = {"first": "input.1", **{f"n{name}": name for name in SIX}}

folder = pathlib.Path(sys.argv[1])
folder.mkdir(parents=True, exist_ok=True)
for name, graph in MODELS.items():
    model = parser.parse_model(f'<ir_version: 7, opset_import: ["" : 14]> {name} {graph}')
    for tensor in [*model.graph.input, *model.graph.output]:
        tensor.name = RENAMED.get(tensor.name, tensor.name)
    for node in model.graph.node:
        node.output[0] = RENAMED.get(node.output[0], node.output[0])
    (folder / f"{name}.onnx").write_bytes(model.SerializeToString())
