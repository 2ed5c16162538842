"""models.py NETWORKS KEY_TABLE FOLDER: makes the enciphered model files from the fetched networks.
models.py --list: prints their names as a CMake list."""
import functools
import pathlib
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


def make(source, key_table, folder):
    # Only here, so that listing the names stays quick.
    import cipher
    import person_graphs
    import tflite

    networks = person_graphs.Networks(*(tflite.read(source / name) for name in (LANDSCAPE, SQUARE)))
    keys = cipher.read_keys(key_table)
    builders = {MATTING: person_graphs.matting, DEPTH: person_graphs.depth}
    for number, (kind, height, width, files) in enumerate(MODELS):
        build = functools.cache(functools.partial(builders[kind], networks, height, width))
        for file in files:
            model = build(half=file.endswith(".enc"))  # TensorRT is fed in half precision.
            (folder / file).write_bytes(cipher.encipher(model, keys, number % len(keys)))
    (folder / WHITEBOARD_FILE).write_bytes(cipher.encipher(WHITEBOARD.read_bytes(), keys, len(MODELS) % len(keys)))


if __name__ == "__main__":
    if sys.argv[1:] == ["--list"]:
        print(";".join([file for *_, files in MODELS for file in files] + [WHITEBOARD_FILE]), end="")
    else:
        make(*map(pathlib.Path, sys.argv[1:]))
