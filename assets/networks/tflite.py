"""Reads a TensorFlow Lite file: a FlatBuffer, whose fields are known by their numbers."""
import dataclasses
import pathlib
import struct

import numpy

ELEMENT_TYPES = {0: numpy.float32, 1: numpy.float16, 2: numpy.int32}


class Table:
    """A table of a FlatBuffer. A field that is absent is 0 or empty."""

    def __init__(self, data, position):
        self.data, self.position = data, position

    def number(self, field, form="i"):
        position = self._position(field)
        return self._read(form, position) if position else 0

    def array(self, field, element):
        start, count = self._vector(field)
        return numpy.frombuffer(self.data, element, count, start)

    def table(self, field):
        position = self._position(field)
        return Table(self.data, self._follow(position)) if position else None

    def tables(self, field):
        start, count = self._vector(field)
        return [Table(self.data, self._follow(start + 4 * i)) for i in range(count)]

    def _read(self, form, position):
        return struct.unpack_from("<" + form, self.data, position)[0]

    def _follow(self, position):
        return position + self._read("I", position)

    def _position(self, field):
        layout = self.position - self._read("i", self.position)
        slot = 4 + 2 * field
        offset = self._read("H", layout + slot) if slot < self._read("H", layout) else 0
        return offset and self.position + offset

    def _vector(self, field):
        position = self._position(field)
        if not position:
            return 0, 0
        vector = self._follow(position)
        return vector + 4, self._read("I", vector)


@dataclasses.dataclass
class Operator:
    kind: int | str  # The number of a built-in operator, or the name of a custom one.
    inputs: list[int]
    output: int
    options: Table | None


@dataclasses.dataclass
class Network:
    """Tensors are known by their index. Images are shaped batch, height, width, channels."""
    shapes: list[list[int]]
    constants: dict[int, numpy.ndarray]
    operators: list[Operator]
    input: int
    outputs: list[int]


def read(file):
    return parse(pathlib.Path(file).read_bytes())


def parse(data):
    model = Table(data, struct.unpack_from("<I", data)[0])
    kinds = [code.array(1, numpy.uint8).tobytes().decode() or max(code.number(0, "b"), code.number(3))
             for code in model.tables(1)]
    buffers = [buffer.array(0, numpy.uint8) for buffer in model.tables(4)]
    graph = model.tables(2)[0]

    def indices(table, field):
        return table.array(field, numpy.int32).tolist()

    tensors = graph.tables(0)
    shapes = [indices(tensor, 0) for tensor in tensors]
    constants = {i: buffers[tensor.number(2)].view(ELEMENT_TYPES[tensor.number(1, "b")]).reshape(shapes[i])
                 for i, tensor in enumerate(tensors) if buffers[tensor.number(2)].size}
    operators = [Operator(kinds[each.number(0)], indices(each, 1), indices(each, 2)[0], each.table(4))
                 for each in graph.tables(3)]
    return Network(shapes, constants, operators, indices(graph, 1)[0], indices(graph, 2))
