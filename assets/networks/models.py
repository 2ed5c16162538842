"""models.py PEOPLE HANDS KEY_TABLE FOLDER: makes the enciphered model files from the fetched networks, which lie in two
folders.
models.py --list: prints their names as a CMake list."""
import functools
import pathlib
import re
import sys

MATTING, DEPTH = "matting", "depth"

# Kind, height, width, and the files: .kor for MNN, .kornx for ONNX Runtime, .enc for TensorRT.
MODELS = [
    (MATTING, 144, 256, ["4eadeda7.kor", "4eadeda7.kornx"]),
    (MATTING, 256, 144, ["2df8ffa1.kor", "2df8ffa1.kornx"]),
    (MATTING, 288, 512, ["db991139.kor"]),
    (MATTING, 512, 288, ["0ab28862.kor"]),
    (MATTING, 224, 416, ["1f06617c.kor", "rvm_person_2.99G_1f06617c_fp16.op12.kornx",
                         "rvm_person_2.99G_1f06617c_fp16.op12.enc"]),
    (DEPTH, 168, 308, ["325f4edd.kor", "dpt_vits2_8.98G_325f4edd_op14_fp16.kornx",
                       "dpt_vits2_8.98G_325f4edd_op14_fp16.enc"]),
]
# Our own network, as whiteboard/train.py has made it.
WHITEBOARD, WHITEBOARD_FILE = pathlib.Path(__file__).parent / "whiteboard/whiteboard.onnx", "ba4086f5.kor"
LANDSCAPE, SQUARE = "selfie_segmentation_landscape.tflite", "selfie_segmentation.tflite"
PALMS_FILE, HAND_FILE = "palms.kor", "hand.kor"


def make(people, hands, key_table, folder):
    # Only here, so that listing the names stays quick.
    import cipher
    import onnx_graph
    import person_graphs
    import tflite

    networks = person_graphs.Networks(*(tflite.read(people / name) for name in (LANDSCAPE, SQUARE)))
    keys = cipher.read_keys(key_table)
    builders = {MATTING: person_graphs.matting, DEPTH: person_graphs.depth}
    for number, (kind, height, width, files) in enumerate(MODELS):
        build = functools.cache(functools.partial(builders[kind], networks, height, width))
        for file in files:
            model = build(half=file.endswith(".enc"))  # TensorRT is fed in half precision.
            (folder / file).write_bytes(cipher.encipher(model, keys, number % len(keys)))
    others = {WHITEBOARD_FILE: WHITEBOARD.read_bytes(),
              PALMS_FILE: onnx_graph.converted(tflite.parse(_packed(hands, "palm_detection_lite.tflite"))),
              HAND_FILE: onnx_graph.converted(tflite.read(hands / "hand_landmark_lite.tflite"))}
    for number, (file, model) in enumerate(others.items(), len(MODELS)):
        (folder / file).write_bytes(cipher.encipher(model, keys, number % len(keys)))


def _packed(package, name):
    """A file of the package that lies with others in one. Their places stand in the script that loads them."""
    loader = (package / "hands_solution_packed_assets_loader.js").read_text()
    start, end = re.search(name + r'", "start": (\d+), "end": (\d+)', loader).groups()
    return (package / "hands_solution_packed_assets.data").read_bytes()[int(start):int(end)]


if __name__ == "__main__":
    if sys.argv[1:] == ["--list"]:
        print(";".join([file for *_, files in MODELS for file in files] + [WHITEBOARD_FILE, PALMS_FILE, HAND_FILE]), end="")
    else:
        make(*map(pathlib.Path, sys.argv[1:]))
