"""Writes ONNX graphs, and puts TensorFlow Lite networks into them. Images are shaped batch, channels, height,
width."""
import numpy
import onnx
from onnx import helper, numpy_helper

OPSET = 14
IR_VERSION = 7

# TensorFlow Lite's numbers of its operators, and the one custom operator that the networks use.
ADD, AVERAGE_POOL, CONCATENATION, CONV, DEPTHWISE_CONV, DEQUANTIZE, FULLY_CONNECTED = 0, 1, 2, 3, 4, 6, 9
LOGISTIC, MAX_POOL, MUL, RELU, RESHAPE, RESIZE_BILINEAR, PAD, MEAN, PRELU = 14, 17, 18, 19, 22, 23, 34, 40, 54
HARD_SWISH = 117
TRANSPOSED_CONV = "Convolution2DTransposeBias"
SAME_IN_ONNX = {ADD: "Add", LOGISTIC: "Sigmoid", MUL: "Mul", RELU: "Relu", HARD_SWISH: "HardSwish"}
RELU_UP_TO_6 = 3  # The number of the one activation that is a part of some operators.


class Graph:
    """Values are known by their names. With `half`, inputs and outputs are in half precision."""

    def __init__(self, half):
        self.outer_type = onnx.TensorProto.FLOAT16 if half else onnx.TensorProto.FLOAT
        self.half = half
        self.nodes, self.constants, self.inputs, self.outputs = [], [], [], []

    def input(self, name, shape):
        self.inputs.append(helper.make_tensor_value_info(name, self.outer_type, shape))
        return self.add("Cast", name, to=onnx.TensorProto.FLOAT) if self.half else name

    def output(self, name, shape, value):
        self.outputs.append(helper.make_tensor_value_info(name, self.outer_type, shape))
        self.nodes.append(helper.make_node("Cast", [value], [name], to=self.outer_type) if self.half else
                          helper.make_node("Identity", [value], [name]))

    def add(self, operator, *inputs, **attributes):
        """Adds a node and gives its result. An input that isn't a name becomes a constant."""
        result = f"v{len(self.nodes)}"
        names = [each if isinstance(each, str) else self._constant(each) for each in inputs]
        self.nodes.append(helper.make_node(operator, names, [result], **attributes))
        return result

    def resize(self, image, channels, height, width):
        return self.add("Resize", image, "", "", [1, channels, height, width], mode="linear",
                        coordinate_transformation_mode="half_pixel")

    def serialized(self):
        graph = helper.make_graph(self.nodes, "network", self.inputs, self.outputs, self.constants)
        model = helper.make_model(graph, opset_imports=[helper.make_opsetid("", OPSET)], ir_version=IR_VERSION)
        onnx.checker.check_model(model, full_check=True)
        return model.SerializeToString()

    def _constant(self, value):
        array = numpy.asarray(value)
        name = f"c{len(self.constants)}"
        element = numpy.int64 if array.dtype.kind == "i" else numpy.float32
        self.constants.append(numpy_helper.from_array(array.astype(element), name))
        return name


def converted(network):
    """A network of tflite.py by itself. Its outputs are numbered."""
    graph = Graph(half=False)
    _, height, width, channels = network.shapes[network.input]
    results = add_network(graph, network, graph.input("image", [1, channels, height, width]))
    for number, (index, result) in enumerate(zip(network.outputs, results)):
        graph.output(f"out{number}", network.shapes[index], result)
    return graph.serialized()


def add_network(graph, network, image):
    """Runs a network of tflite.py on the image, which has the network's size, and gives its results."""
    values = {network.input: image, **network.constants}
    for operator in network.operators:
        inputs = [values[index] for index in operator.inputs]
        shape = network.shapes[operator.output]
        if operator.kind == MUL:
            inputs = [_spread(graph, values[index], network.shapes[index], shape) for index in operator.inputs]
        values[operator.output] = _add_operator(graph, operator, inputs, shape)
    return [values[output] for output in network.outputs]


def _spread(graph, factor, own_shape, shape):
    """Repeats a factor of one pixel over the whole image. Mul would do that by itself, but ONNX Runtime then
    rearranges the image before and after it, which takes a fifth of the network's time."""
    if own_shape == shape:
        return factor
    return graph.add("Resize", factor, "", [1.0, 1.0, *shape[1:3]], mode="nearest",
                     coordinate_transformation_mode="asymmetric", nearest_mode="floor")


def _add_operator(graph, operator, inputs, shape):
    kind = operator.kind
    if kind == DEQUANTIZE:
        return inputs[0]  # Constants become single precision anyway.
    if kind in SAME_IN_ONNX:
        return graph.add(SAME_IN_ONNX[kind], *inputs)
    if kind in (MEAN, AVERAGE_POOL) and shape[1:3] == [1, 1]:
        return graph.add("GlobalAveragePool", inputs[0])
    if kind == MEAN and len(shape) == 2:
        return graph.add("Flatten", graph.add("GlobalAveragePool", inputs[0]))
    if kind == MAX_POOL:
        width, height = operator.options.number(3), operator.options.number(4)
        return graph.add("MaxPool", inputs[0], kernel_shape=[height, width], **_steps(operator))
    if kind == PAD:
        return graph.add("Pad", inputs[0], inputs[1][[0, 3, 1, 2]].T.ravel())
    if kind == PRELU:
        return graph.add("PRelu", inputs[0], inputs[1].reshape(-1, 1, 1))
    if kind == RESHAPE:
        return graph.add("Reshape", graph.add("Transpose", inputs[0], perm=[0, 2, 3, 1]), shape)
    if kind == CONCATENATION and len(shape) == 3:  # Lists, and no images.
        return graph.add("Concat", *inputs, axis=operator.options.number(0))
    if kind == FULLY_CONNECTED:
        return graph.add("Gemm", *inputs, transB=1)
    if kind == RESIZE_BILINEAR:
        return graph.resize(inputs[0], shape[3], shape[1], shape[2])
    if kind == TRANSPOSED_CONV and inputs[1].shape[:3] == (1, 2, 2):
        # Its 2 x 2 kernels don't overlap, so each of their places is a channel of a plain, faster convolution.
        image, weights, bias = inputs
        places = graph.add("Conv", image, weights.reshape(4, -1, 1, 1), bias.repeat(4))
        return graph.add("DepthToSpace", places, blocksize=2)
    if kind in (CONV, DEPTHWISE_CONV):
        image, weights, bias = inputs
        order, groups, activation = ((0, 3, 1, 2), 1, 3) if kind == CONV else ((3, 0, 1, 2), shape[3], 4)
        result = graph.add("Conv", image, weights.transpose(order), bias, group=groups, **_steps(operator))
        limited = operator.options.number(activation, "b") == RELU_UP_TO_6
        return graph.add("Clip", result, 0.0, 6.0) if limited else result
    raise ValueError(f"operator {kind} has no translation")


def _steps(operator):
    """How a kernel moves over the image. Only those of one pixel are said to stay within it."""
    return {"auto_pad": "SAME_UPPER", "strides": [operator.options.number(2), operator.options.number(1)]}
