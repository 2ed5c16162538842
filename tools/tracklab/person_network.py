"""person_network.py FOLDER FILE: converts the fetched person detector, a TensorFlow.js graph, into an ONNX network
with the outputs that YOLOv8Head reads. person_detector.h describes the result."""
import base64
import collections
import json
import pathlib
import sys

import numpy
from onnx_graph import Graph

SIDE, STRIDES, CLASSES, BINS = 416, (8, 16, 32), 80, 11

Image = collections.namedtuple("Image", "name channels")


def read_weights(manifest, data):
    weights, offset = {}, 0
    for entry in (entry for group in manifest for entry in group["weights"]):
        stored = entry.get("quantization", entry)["dtype"]
        values = numpy.frombuffer(data, stored, int(numpy.prod(entry["shape"])), offset)
        weights[entry["name"]] = values.reshape(entry["shape"])
        offset += values.nbytes
    return weights


def window(attributes):
    """How a convolution or a pooling moves. The source pads with nodes of its own."""
    if base64.b64decode(attributes["padding"]["s"]) != b"VALID":
        raise ValueError("padding within an operator has no translation")
    return {"strides": rows_and_columns(attributes["strides"])}


def rows_and_columns(attribute):
    return [int(each) for each in attribute["list"]["i"][1:3]]


def add_node(graph, node, image, *others):
    """The source turns its images to channels-last around some operators. Here they stay channels-first."""
    kind, attributes, channels = node["op"], node.get("attr"), image.channels
    if kind == "Transpose":
        return image
    if kind == "Conv2D":
        channels = others[0].shape[3]
        name = graph.add("Conv", image.name, others[0].transpose(3, 2, 0, 1), **window(attributes))
    elif kind == "Add":
        name = graph.add("Add", image.name,
                         others[0].name if isinstance(others[0], Image) else others[0].reshape(-1, 1, 1))
    elif kind in ("Pad", "PadV2"):
        name = graph.add("Pad", image.name, others[0].T.flatten(), *others[1:])
    elif kind == "LeakyRelu":
        name = graph.add("LeakyRelu", image.name, alpha=attributes["alpha"]["f"])
    elif kind == "MaxPool":
        name = graph.add("MaxPool", image.name, kernel_shape=rows_and_columns(attributes["ksize"]), **window(attributes))
    elif kind == "ConcatV2":
        parts = [image, *others[:-1]]
        channels = sum(part.channels for part in parts)
        name = graph.add("Concat", *(part.name for part in parts), axis=int(others[-1]))
    elif kind == "ResizeBilinear":
        name = graph.resize(image.name, channels, *others[0])
    else:
        raise ValueError(f"operator {kind} has no translation")
    return Image(name, channels)


def add_outputs(graph, level, prediction):
    """Class logits as they are, and each of the four distances as the mean of its distribution."""
    cells = SIDE // STRIDES[level]
    graph.output(f"cls_{level}", [1, CLASSES, cells, cells], graph.add("Slice", prediction.name, [0], [CLASSES], [1]))
    logits = graph.add("Slice", prediction.name, [CLASSES], [prediction.channels], [1])
    shares = graph.add("Softmax", graph.add("Reshape", logits, [4, BINS, cells * cells]), axis=1)
    distances = graph.add("MatMul", numpy.arange(BINS, dtype=float)[None], shares)
    graph.output(f"reg_{level}", [1, 4, cells, cells], graph.add("Reshape", distances, [1, 4, cells, cells]))


def convert(folder):
    source = json.loads((folder / "nanodet.json").read_text())
    nodes = {node["name"]: node for node in source["modelTopology"]["node"]}
    graph = Graph(half=False)
    values = read_weights(source["weightsManifest"], (folder / "nanodet.bin").read_bytes())
    values["input_1"] = Image(graph.input("images", [1, 3, SIDE, SIDE]), 3)

    def value_of(name):
        if name not in values:
            values[name] = add_node(graph, nodes[name], *[value_of(each) for each in nodes[name]["input"]])
        return values[name]

    # Each level ends by splitting its prediction into classes and distances; what follows isn't needed.
    for level, split in enumerate(node for node in nodes.values() if node["op"] == "SplitV"):
        add_outputs(graph, level, value_of(split["input"][0]))
    return graph.serialized()


if __name__ == "__main__":
    source_folder, target = map(pathlib.Path, sys.argv[1:])
    target.parent.mkdir(parents=True, exist_ok=True)
    target.write_bytes(convert(source_folder))
