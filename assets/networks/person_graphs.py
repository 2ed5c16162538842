"""The matting and depth models, both built around networks that tell how likely each pixel shows a person."""
import typing

import numpy
import onnx

import tflite
from onnx_graph import Graph, add_network

STATE_CHANNELS = (16, 20, 40, 64)  # At a half, a quarter, an eighth and a sixteenth of the image's size.

# How the depth model's callers normalise red, green and blue.
DEPTH_MEAN = (123.675, 116.28, 103.53)
DEPTH_DEVIATION = (58.395, 57.12, 57.375)
# Relative distances; larger is farther.
PERSON, NEAR_FLOOR, WALL = 0.5, 2.0, 4.4
WALL_SHARE = 0.55  # Of the image's height. Below it the floor comes nearer.

# The networks lose people in the dark. An image with a lower mean than this is brightened, up to so many times.
DIM, MOST_GAIN = 0.25, 3.0
# Below the first probability there is nobody, from the second on somebody for certain.
NOBODY, SOMEBODY = 0.2, 0.55

# People are looked for in an image with these sides, whatever size the matte has.
LONG, SHORT = 256, 144
# The closer look sees so much of the long side, and fades into the first one over so many pixels at either end. What
# it sees stays the same until the people have moved by so many.
PART, FADE, STAY = 172, 11, 10


class Networks(typing.NamedTuple):
    """Each sees an image of its own shape best, and together they see groups worse."""
    landscape: tflite.Network
    square: tflite.Network


def matting(networks, height, width, half):
    """Red, green and blue from 0 to 1 and four states in; the matte and the next four states out."""
    graph = Graph(half)
    image = graph.input("src", [1, 3, height, width])
    shapes = [[1, channels, height >> level, width >> level] for level, channels in enumerate(STATE_CHANNELS, 1)]
    states = [graph.input(f"r{level}i", shape) for level, shape in enumerate(shapes, 1)]

    mark = graph.add("Slice", states[0], [0, 4, 0, 0], [1, 5, 1, 1])
    probability, next_mark = _probability(graph, networks, image, height, width, mark)
    shape = [1, 1, height, width]
    person = _steadied(graph, probability, shape, states[0], graph.add("Clip", mark, 0.0, 1.0))
    graph.output("pha", shape, _matte(graph, person))
    states[0] = _remembered(graph, person, next_mark, shapes[0])  # The other three only pass through.
    for level, (shape, state) in enumerate(zip(shapes, states), 1):
        graph.output(f"r{level}o", shape, state)
    return graph.serialized()


def depth(networks, height, width, half):
    """A substitute for a depth network: people are near, and all else is an empty room's wall and floor."""
    graph = Graph(half)
    normalised = graph.input("x_1", [1, 3, height, width])
    deviation, mean = (numpy.reshape(each, (1, 3, 1, 1)) / 255 for each in (DEPTH_DEVIATION, DEPTH_MEAN))
    image = graph.add("Add", graph.add("Mul", normalised, deviation), mean)
    probability, _ = _probability(graph, networks, image, height, width, 0.0)
    matte = _matte(graph, probability)

    rows = numpy.linspace(0, 1, height).reshape(1, 1, height, 1)
    room = numpy.interp(rows, [WALL_SHARE, 1], [WALL, NEAR_FLOOR])
    distance = graph.add("Add", graph.add("Mul", matte, PERSON - room), room)
    graph.output("var_1537", [1, height, width], graph.add("Squeeze", distance, [1]))
    return graph.serialized()


def _probability(graph, networks, image, height, width, mark):
    """The first look finds the people in the whole image. The closer one sees only the part around them, where they
    are larger: it finds hands, and takes fewer pieces of the room for people. The mark says where the part began in
    the last frame, plus 1, or 0 without one. Gives the next mark, too."""
    if width > height:
        sides, long_axis, network, middle = (SHORT, LONG), 3, networks.landscape, 0.5
    else:
        sides, long_axis, network, middle = (LONG, SHORT), 2, networks.square, 0.6  # Heads stay within.
    own = _clear(graph, graph.resize(image, 3, *sides))
    whole = _look(graph, network, own, sides)
    people = _people_along(graph, whole, long_axis)
    start = _start_of_part(graph, people, middle, mark)
    part = graph.add("Add", start, numpy.arange(PART))

    closer = _look(graph, networks.square, graph.add("Gather", own, part, axis=long_axis), numpy.minimum(sides, PART))
    before = graph.add("Gather", whole, part, axis=long_axis)
    trust = graph.add("Mul", _together(graph, people, part), _agreement(graph, before, closer))
    change = _within_whole(graph, _change(graph, before, closer, trust), start, long_axis)
    next_mark = graph.add("Add", graph.add("Cast", start, to=onnx.TensorProto.FLOAT), 1.0)
    return graph.resize(graph.add("Add", whole, change), 1, height, width), next_mark


def _clear(graph, image):
    """Brightened if it is dark, and sharpened: clothes stand out better from a wall of their colour. Details stay as
    dark as they are, since in the dark most of them are noise."""
    smooth = graph.add("AveragePool", image, kernel_shape=[3, 3], pads=[1, 1, 1, 1])
    details = graph.add("Mul", graph.add("Sub", image, smooth), 1.5)
    gain = graph.add("Clip", graph.add("Div", DIM, graph.add("ReduceMean", image)), 1.0, MOST_GAIN)
    return graph.add("Clip", graph.add("Add", graph.add("Mul", smooth, gain), details), 0.0, 1.0)


def _look(graph, network, image, sides):
    _, own_height, own_width, _ = network.shapes[network.input]
    [probability] = add_network(graph, network, graph.resize(image, 3, own_height, own_width))
    return graph.resize(probability, 1, *sides)


def _people_along(graph, probability, long_axis):
    """How many pixels show somebody, at each place on the long side."""
    people = _ramp(graph, probability, 0.4, 0.7)
    return graph.add("Reshape", graph.add("ReduceSum", people, [5 - long_axis]), [LONG])


def _start_of_part(graph, people, middle, mark):
    """The people's middle comes to this share of the part, and an empty room's to its own. The part stays for
    small moves, since in each new one they look a little different to the network, and the matte flickers."""
    moment = graph.add("ReduceSum", graph.add("Mul", people, numpy.arange(LONG) + 0.5))
    centre = graph.add("Div", graph.add("Add", moment, LONG / 2), graph.add("Add", graph.add("ReduceSum", people), 1.0))
    start = graph.add("Clip", graph.add("Sub", centre, PART * middle), 0.0, float(LONG - PART))
    last = graph.add("Relu", graph.add("Sub", graph.add("Reshape", mark, [1]), 1.0))
    stays = graph.add("Less", graph.add("Abs", graph.add("Sub", start, last)), float(STAY))
    return graph.add("Cast", graph.add("Where", stays, last, start), to=onnx.TensorProto.INT64)


def _change(graph, before, closer, trust):
    """What the closer look adds counts little where it is unsure itself: mostly that is the wall beside somebody. What
    it takes away counts as far as it is trusted."""
    change = graph.add("Sub", closer, before)
    doubt = graph.add("Mul", graph.add("Mul", closer, graph.add("Sub", 1.0, closer)), 3.0)
    return graph.add("PRelu", graph.add("Min", change, graph.add("Mul", change, graph.add("Sub", 1.0, doubt))), trust)


def _within_whole(graph, change, start, long_axis):
    """Fades the part's change out towards its ends. Each place outside then gets the nearer end, which is 0."""
    fading = numpy.interp(numpy.arange(PART), [0, FADE, PART - 1 - FADE, PART - 1], [0, 1, 1, 0])
    change = graph.add("Mul", change, fading.reshape([-1 if axis == long_axis else 1 for axis in range(4)]))
    places = graph.add("Clip", graph.add("Sub", numpy.arange(LONG), start), 0, PART - 1)
    return graph.add("Gather", change, places, axis=long_axis)


def _together(graph, people, part):
    """From 1, if all people lie in the part, down to 0. Then what only the first look has found counts as well, or one
    of two who sit apart would be cut in half."""
    within = graph.add("ReduceSum", graph.add("Gather", people, part))
    return _ramp(graph, graph.add("Div", within, graph.add("Add", graph.add("ReduceSum", people), 0.01)), 0.9, 0.98)


def _agreement(graph, before, closer):
    """Down to 0 if the closer look has lost somebody, as it may in the dark."""
    found = graph.add("ReduceSum", closer)
    return _ramp(graph, graph.add("Div", found, graph.add("Add", graph.add("ReduceSum", before), 0.01)), 0.4, 0.6)


def _ramp(graph, value, first, last):
    return graph.add("Clip", graph.add("Div", graph.add("Sub", value, first), last - first), 0.0, 1.0)


def _matte(graph, probability):
    """Faint background must be exactly 0, since the blur takes all above it for a part of somebody."""
    return _ramp(graph, _with_shoulders(graph, probability), NOBODY, SOMEBODY)


def _with_shoulders(graph, probability):
    """The network is unsure of grey or dark shoulders before a grey wall, so where it is certain of a face, all
    else counts up to 1.7 times. Without anybody, what it is unsure of is a part of the room."""
    certainty = graph.add("Pow", graph.add("ReduceMax", probability), 4.0)
    return graph.add("Mul", probability, graph.add("Add", graph.add("Mul", certainty, 0.7), 1.0))


def _remembered(graph, probability, mark, shape):
    """The first state: four channels hold the probability, the others the mark."""
    marks = graph.add("Expand", mark, [1, shape[1] - 4, *shape[2:]])
    return graph.add("Concat", graph.add("Reshape", probability, [1, 4, *shape[2:]]), marks, axis=1)


def _steadied(graph, probability, shape, state, has_last):
    """Against flicker, keeps most of the last frame's probability where little has changed, and none of it
    where something moves."""
    last = graph.add("Reshape", graph.add("Slice", state, [0], [4], [1]), shape)
    change = graph.add("Sub", last, probability)
    motion = graph.add("AveragePool", graph.add("Abs", change), kernel_shape=[5, 5], pads=[2, 2, 2, 2])
    share = graph.add("Clip", graph.add("Sub", 0.8, graph.add("Mul", motion, 1.6)), 0.0, 1.0)
    return graph.add("Add", probability, graph.add("Mul", change, graph.add("Mul", share, has_last)))
