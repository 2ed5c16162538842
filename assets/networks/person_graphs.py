"""The matting and depth models, both built around a network that tells how likely each pixel shows a person."""
import numpy

from onnx_graph import Graph, add_network

STATE_CHANNELS = (16, 20, 40, 64)  # At a half, a quarter, an eighth and a sixteenth of the image's size.

# How the depth model's callers normalise red, green and blue.
DEPTH_MEAN = (123.675, 116.28, 103.53)
DEPTH_DEVIATION = (58.395, 57.12, 57.375)
# Relative distances; larger is farther.
PERSON, NEAR_FLOOR, WALL = 0.5, 2.0, 4.4
WALL_SHARE = 0.55  # Of the image's height. Below it the floor comes nearer.

# The network loses people in the dark. An image with a lower mean than this is brightened, up to so many times.
DIM, MOST_GAIN = 0.25, 3.0
# Below the first probability there is nobody, from the second on somebody for certain.
NOBODY, SOMEBODY = 0.2, 0.55


def matting(network, height, width, half):
    """Red, green and blue from 0 to 1 and four states in; the matte and the next four states out."""
    graph = Graph(half)
    image = graph.input("src", [1, 3, height, width])
    shapes = [[1, channels, height >> level, width >> level] for level, channels in enumerate(STATE_CHANNELS, 1)]
    states = [graph.input(f"r{level}i", shape) for level, shape in enumerate(shapes, 1)]

    person = _steadied(graph, _probability(graph, network, image, height, width), states[0])
    graph.output("pha", [1, 1, height, width], _matte(graph, person))
    states[0] = _remembered(graph, person, shapes[0])  # The other three only pass through.
    for level, (shape, state) in enumerate(zip(shapes, states), 1):
        graph.output(f"r{level}o", shape, state)
    return graph.serialized()


def depth(network, height, width, half):
    """A substitute for a depth network: people are near, and all else is an empty room's wall and floor."""
    graph = Graph(half)
    normalised = graph.input("x_1", [1, 3, height, width])
    deviation, mean = (numpy.reshape(each, (1, 3, 1, 1)) / 255 for each in (DEPTH_DEVIATION, DEPTH_MEAN))
    image = graph.add("Add", graph.add("Mul", normalised, deviation), mean)
    matte = _matte(graph, _probability(graph, network, image, height, width))

    rows = numpy.linspace(0, 1, height).reshape(1, 1, height, 1)
    room = numpy.interp(rows, [WALL_SHARE, 1], [WALL, NEAR_FLOOR])
    distance = graph.add("Add", graph.add("Mul", matte, PERSON - room), room)
    graph.output("var_1537", [1, height, width], graph.add("Squeeze", distance, [1]))
    return graph.serialized()


def _probability(graph, network, image, height, width):
    """The network sees the image at the size that it was trained on: at a larger one it takes the wall for a
    person."""
    _, own_height, own_width, _ = network.shapes[network.input]
    own = _sharpened(graph, _brightened(graph, graph.resize(image, 3, own_height, own_width)))
    return graph.resize(add_network(graph, network, own), 1, height, width)


def _brightened(graph, image):
    gain = graph.add("Clip", graph.add("Div", DIM, graph.add("ReduceMean", image)), 1.0, MOST_GAIN)
    return graph.add("Clip", graph.add("Mul", image, gain), 0.0, 1.0)


def _sharpened(graph, image):
    """Clothes stand out better from a wall of their colour. Twice as sharp, heads at the image's edge are lost."""
    smooth = graph.add("AveragePool", image, kernel_shape=[3, 3], pads=[1, 1, 1, 1])
    details = graph.add("Sub", image, smooth)
    return graph.add("Clip", graph.add("Add", image, graph.add("Mul", details, 0.5)), 0.0, 1.0)


def _matte(graph, probability):
    """Faint background must be exactly 0, since the blur takes all above it for a part of somebody."""
    likely = _with_shoulders(graph, probability)
    return graph.add("Clip", graph.add("Div", graph.add("Sub", likely, NOBODY), SOMEBODY - NOBODY), 0.0, 1.0)


def _with_shoulders(graph, probability):
    """The network is unsure of grey or dark shoulders before a grey wall, so where it is certain of a face, all
    else counts up to 2.5 times. Without anybody, what it is unsure of is a part of the room."""
    certainty = graph.add("Pow", graph.add("ReduceMax", probability), 4.0)
    return graph.add("Mul", probability, graph.add("Add", graph.add("Mul", certainty, 1.5), 1.0))


def _remembered(graph, probability, shape):
    """The first state: four channels hold the probability, and ones in the others say that there is one."""
    ones = graph.add("Expand", 1.0, [1, shape[1] - 4, *shape[2:]])
    return graph.add("Concat", graph.add("SpaceToDepth", probability, blocksize=2), ones, axis=1)


def _steadied(graph, probability, state):
    """Against flicker, keeps most of the last frame's probability where little has changed, and none of it
    where something moves."""
    last = graph.add("DepthToSpace", graph.add("Slice", state, [0], [4], [1]), blocksize=2)
    has_last = graph.add("Slice", state, [0, 4, 0, 0], [1, 5, 1, 1])
    change = graph.add("Sub", last, probability)
    motion = graph.add("AveragePool", graph.add("Abs", change), kernel_shape=[5, 5], pads=[2, 2, 2, 2])
    share = graph.add("Clip", graph.add("Sub", 0.8, graph.add("Mul", motion, 1.6)), 0.0, 1.0)
    return graph.add("Add", probability, graph.add("Mul", change, graph.add("Mul", share, has_last)))
