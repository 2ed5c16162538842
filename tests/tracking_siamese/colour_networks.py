"""colour_networks.py FOLDER: writes networks with the tensors of the Siamese trackers, which follow a colour.

How much of the target a cell shows is told by how far its colour lies from the ground's towards the target's. The mean
and the spread of these shares give the target's box. The ground is that of drawn_scenes.h.
"""
import pathlib
import sys

import numpy
from onnx import helper, numpy_helper, parser

GROUND = 80, 130, 100  # Blue, green and red.
MEAN, DEVIATION = (0.485, 0.456, 0.406), (0.229, 0.224, 0.225)


def constant(values, *shape):
    kind = "int64" if isinstance(values[0], int) else "float"
    dimensions = ",".join(map(str, shape or [len(values)]))
    return f"Constant<value = {kind}[{dimensions}] {{{', '.join(map(str, values))}}}>()"


def colour(values):
    return constant([float(value) for value in values], 1, 3, 1, 1)


def resized(name, source, *shape):
    """Repeats a tensor's values until it has the shape."""
    return f"{name}_shape = {constant(shape)} {name} = Expand({source}, {name}_shape)"


def padded(name, source, channels):
    """Adds channels of zeros to the three of a colour."""
    return f"{name}_pads = {constant([0, 0, 0, 0, 0, channels - 3, 0, 0])} {name} = Pad({source}, {name}_pads)"


def means(source, size, stride, cell):
    return f"cells = AveragePool<kernel_shape = [{cell}, {cell}], strides = [{stride}, {stride}]>({source})"


def hue(name, source):
    """A difference of colours without that of their brightness."""
    return f"brightness = ReduceMean<axes = [1]>({source}) {name} = Sub({source}, brightness)"


def extent(side, places, axis, cell):
    """The target's first and last pixel and its size along one axis, from the shares of the cells with these centres."""
    shape = [1, 1, 1, 1]
    shape[axis] = len(places)
    return f"""
        {side}_places = {constant(places, *shape)} {side}_moments = Mul(shares, {side}_places)
        {side}_moment = ReduceSum({side}_moments, plane) {side}_middle = Div({side}_moment, whole)
        {side}_squares = Mul({side}_moments, {side}_places) {side}_square = ReduceSum({side}_squares, plane)
        {side}_mean_square = Div({side}_square, whole) {side}_middle_square = Mul({side}_middle, {side}_middle)
        {side}_variance = Sub({side}_mean_square, {side}_middle_square)
        {side}_spread = Mul({side}_variance, twelve)
        {side}_blur = {constant([float(cell * cell)])} {side}_sharp = Sub({side}_spread, {side}_blur)
        {side}_positive = Max({side}_sharp, one) {side}_size = Sqrt({side}_positive)
        {side}_half = Mul({side}_size, half)
        {side}_first = Sub({side}_middle, {side}_half) {side}_last = Add({side}_middle, {side}_half)
    """


def box(places, cell, around):
    """The target's extents and the scores of the cells, from how much each `share` shows of it."""
    return f"""
        least = {constant([0.3])} enough = Greater(share, least) mask = Cast<to = 1>(enough) shares = Mul(share, mask)
        half = {constant([0.5])} twelve = {constant([12.0])}
        plane = {constant([2, 3])} sum = ReduceSum(shares, plane) one = {constant([1.0])} whole = Max(sum, one)
        {extent('x', places, 3, cell)} {extent('y', places, 2, cell)}
        near = AveragePool<kernel_shape = [{around}, {around}], pads = [{', '.join([str(around // 2)] * 4)}]>(share)
        above_half = Sub(near, half) ten = {constant([10.0])} score = Mul(above_half, ten)
    """


def template(size, channels, source, output):
    """The colours of 8 x 8 cells."""
    return (f"(float[1,3,{size},{size}] {source}) => (float[1,{channels},8,8] {output})"
            f"{{ {means(source, size, 16, size - 7 * 16)} {padded(output, 'cells', channels)} }}")


def distance_head(kernel, feature, scores, distances, ground, contrast, cell, offset):
    """`ground` is normalised like the input, and `contrast` undoes that. `offset` is where a cell's point lies."""
    points = [16.0 * i + offset for i in range(16)]
    centres = [16.0 * i + cell / 2 for i in range(16)]
    return f"""
        ground = {colour(ground)} contrast = {colour(contrast)}
        first = {constant([0, 3, 3])} last = {constant([3, 5, 5])} axes = {constant([1, 2, 3])}
        middle = Slice({kernel}, first, last, axes) mean = GlobalAveragePool(middle)
        target_there = Sub(mean, ground) target_colour = Mul(target_there, contrast)
        {hue('target', 'target_colour')}
        channel = {constant([1])} zero = {constant([0])} three = {constant([3])}
        colours = Slice({feature}, zero, three, channel)
        seen_there = Sub(colours, ground) seen = Mul(seen_there, contrast)
        products = Mul(seen, target) product = ReduceSum(products, channel)
        squares = Mul(target, target) square = ReduceSum(squares, channel)
        share = Div(product, square)
        {box(centres, cell, 3)} {scores} = Identity(score)

        point_x = {constant(points, 1, 1, 1, 16)} point_y = {constant(points, 1, 1, 16, 1)}
        to_left = Sub(point_x, x_first) to_top = Sub(point_y, y_first)
        to_right = Sub(x_last, point_x) to_bottom = Sub(y_last, point_y)
        {' '.join(resized(side, f'to_{side}', 1, 1, 16, 16) for side in ('left', 'top', 'right', 'bottom'))}
        {distances} = Concat<axis = 1>(left, top, right, bottom)
    """


def normalised(values):
    return [(value / 255 - mean) / deviation for value, mean, deviation in zip(values, MEAN, DEVIATION)]


def light(template_names, search_names, head_names, channels, ground, contrast, offset):
    """The template, search and head networks of one family."""
    kernel, feature, distances = head_names
    search, output = search_names
    return [
        template(127, channels, *template_names),
        f"(float[1,3,255,255] {search}) => (float[1,{channels},16,16] {output})"
        f"{{ {means(search, 255, 16, 15)} {padded(output, 'cells', channels)} }}",
        f"(float[1,{channels},8,8] {kernel}, float[1,{channels},16,16] {feature})"
        f" => (float[1,1,16,16] cls, float[1,4,16,16] {distances})"
        f"{{ {distance_head(kernel, feature, 'cls', distances, ground, contrast, 15, offset)} }}"]


def tensors(count, shape, name):
    return ", ".join(f"float[1,{shape}] {name}_{i}" for i in range(count))


def siamrpn():
    """The template, neck, search and head networks. The kernels tell the target's colour and its square in their middle;
    the other two are zeros. The second search feature is ones, for the square."""
    cells = [8.0 * i - 96 for i in range(25)]
    anchors = [104.0, 88.0, 64.0, 40.0, 32.0], [32.0, 40.0, 64.0, 80.0, 96.0]
    ground = f"ground = {colour(GROUND)} there = Sub(input, ground)"
    return [
        f"""(float[1,3,127,127] input) => ({tensors(2, '128,15,15', 'output')}) {{
            {ground} {means('there', 127, 8, 15)} {hue('hues', 'cells')} {padded('output_0', 'hues', 128)} output_1 = Identity(output_0) }}""",
        f"""({tensors(2, '128,7,7', 'input')}) => ({tensors(4, '128,5,5', 'output')}) {{
            first = {constant([3, 3])} last = {constant([4, 4])} plane = {constant([2, 3])}
            colour = Slice(input_0, first, last, plane) around = {constant([0, 0, 2, 2, 0, 0, 2, 2])} output_0 = Pad(colour, around)
            same = Slice(input_1, first, last, plane) squares = Mul(same, same) channel = {constant([1])}
            sum = ReduceSum(squares, channel) {resized('square', 'sum', 1, 128, 1, 1)} output_1 = Pad(square, around)
            zero = {constant([0.0])} {resized('output_2', 'zero', 1, 128, 5, 5)} output_3 = Identity(output_2) }}""",
        f"""(float[1,3,255,255] input) => ({tensors(4, '128,29,29', 'output')}) {{
            {ground} first = {constant([8, 8])} last = {constant([247, 247])} plane = {constant([2, 3])}
            inner = Slice(there, first, last, plane) {means('inner', 239, 8, 15)} {padded('output_0', 'cells', 128)}
            one = {constant([1.0])} {resized('output_1', 'one', 1, 128, 29, 29)}
            output_2 = Identity(output_1) output_3 = Identity(output_1) }}""",
        f"""({tensors(4, '128,25,25', 'input')}) => (float[1,20,25,25] output_0, float[1,10,25,25] output_1) {{
            channel = {constant([1])} product = ReduceSum(input_0, channel)
            zero = {constant([0])} square = Slice(input_2, zero, channel, channel) share = Div(product, square)
            {box(cells, 15, 7)}
            nothing = {constant([0.0])} {resized('against', 'nothing', 1, 5, 25, 25)} {resized('scores', 'score', 1, 5, 25, 25)}
            output_1 = Concat<axis = 1>(against, scores)

            width = {constant(anchors[0], 1, 5, 1, 1)} height = {constant(anchors[1], 1, 5, 1, 1)}
            right = Sub(x_middle, x_places) x = Div(right, width) down = Sub(y_middle, y_places) y = Div(down, height)
            wider = Div(x_size, width) w = Log(wider) higher = Div(y_size, height) h = Log(higher)
            {' '.join(resized(f'all_{offset}', offset, 1, 5, 25, 25) for offset in 'xywh')}
            output_0 = Concat<axis = 1>(all_x, all_y, all_w, all_h) }}"""]


def colour_told(source, scale):
    """One number for the first three channels, of which each has another weight."""
    weights = [scale, scale / 2, scale / 4]
    return f"""
        channel = {constant([1])} zero = {constant([0])} three = {constant([3])} first_three = Slice({source}, zero, three, channel)
        weights = {colour(weights)} weighted = Mul(first_three, weights) told = ReduceSum(weighted, channel)
        one = {constant([1.0])}
    """


def light_telling(kernel, feature, distances, channels):
    return (f"(float[1,{channels},8,8] {kernel}, float[1,{channels},16,16] {feature})"
            f" => (float[1,1,16,16] cls, float[1,4,16,16] {distances})"
            f"{{ {colour_told(feature, 1.0)} cls = Identity(told) {resized(distances, 'one', 1, 4, 16, 16)} }}")


# Their scores tell which colour a tracker has given to its search network.
TELLING = {
    "siamrpn_head_telling": f"""({tensors(4, '128,25,25', 'input')}) => (float[1,20,25,25] output_0, float[1,10,25,25] output_1) {{
        {colour_told('input_0', 0.001)} nothing = {constant([0.0])} {resized('output_0', 'nothing', 1, 20, 25, 25)}
        {resized('against', 'nothing', 1, 5, 25, 25)} {resized('scores', 'told', 1, 5, 25, 25)}
        output_1 = Concat<axis = 1>(against, scores) }}""",
    "fear_search_telling": f"""(float[1,256,8,8] kernel, float[1,3,256,256] search)
        => (float[1,4,16,16] bbox_pred, float[1,1,16,16] cls_score) {{
        {means('search', 256, 16, 16)} {colour_told('cells', 1.0)} cls_score = Identity(told)
        {resized('bbox_pred', 'one', 1, 4, 16, 16)} }}""",
    "light_head_telling": light_telling("input1", "input2", "reg", 96),
    "light_head_mm_telling": light_telling("kernel", "feat", "bbox", 256),
}


def idle(model):
    """A network with the same tensors that does nothing: all its outputs are ones."""
    del model.graph.node[:]
    for output in model.graph.output:
        shape = [dimension.dim_value for dimension in output.type.tensor_type.shape.dim]
        ones = numpy_helper.from_array(numpy.ones(shape, numpy.float32))
        model.graph.node.append(helper.make_node("Constant", [], [output.name], value=ones))
    return model


SIAMRPN = siamrpn()
OFFICIAL = light(("input", "output"), ("input", "output"), ("input1", "input2", "reg"), 96, normalised(GROUND[::-1]),
                 DEVIATION, 0)
MMTRACKING = light(("template", "kernel"), ("search", "feat"), ("kernel", "feat", "bbox"), 256, GROUND[::-1], (1, 1, 1), 8)
MODELS = {
    **dict(zip(["siamrpn_template", "siamrpn_neck", "siamrpn_search", "siamrpn_head"], SIAMRPN)),
    **dict(zip(["light_template", "light_search", "light_head"], OFFICIAL)),
    **dict(zip(["light_template_mm", "light_search_mm", "light_head_mm"], MMTRACKING)),
    "fear_template": template(128, 256, "template", "kernel"),
    "fear_search": "(float[1,256,8,8] kernel, float[1,3,256,256] search)"
                   " => (float[1,4,16,16] bbox_pred, float[1,1,16,16] cls_score)"
                   f"{{ {means('search', 256, 16, 16)}"
                   f" {distance_head('kernel', 'cells', 'cls_score', 'bbox_pred', normalised(GROUND), DEVIATION, 16, 0)} }}",
}

folder = pathlib.Path(sys.argv[1])
folder.mkdir(parents=True, exist_ok=True)
for name, graph in {**MODELS, **TELLING}.items():
    model = parser.parse_model(f'<ir_version: 7, opset_import: ["" : 14]> {name} {graph}')
    (folder / f"{name}.onnx").write_bytes(model.SerializeToString())
    (folder / f"{name}_idle.onnx").write_bytes(idle(model).SerializeToString())
