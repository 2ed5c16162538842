#include "tracking/configurations/models/fill.h"

#include <cmath>

namespace vexa::mmdet::models {
namespace {

Names asNames(List<const char*> names) {
    return {names.begin(), names.end()};
}

int cellsIn(int pixels, float stride) {
    return static_cast<int>(std::ceil(static_cast<float>(pixels) / stride));
}

void fillInput(const Row& row, MMDetectionModelInfo& info) {
    info.input_names = {row.names.input};
    info.input_shapes = {{1, 3, row.input.height, row.input.width}};
    info.mean = row.normalisation.mean;
    info.norm = row.normalisation.norm;
    if (row.extras.letterbox) {
        info.keep_ratio = row.extras.letterbox->keepRatio;
        info.fuse_preprocess = row.extras.letterbox->fuse;
    }
    info.pad_value = row.extras.padValue.value_or(info.pad_value);
}

Shapes outputShapesOf(const Row& row) {
    const InputSize input = row.extras.gridsOf.value_or(row.input);
    Shapes shapes;
    for (const int channels : row.channels) {
        for (const float stride : row.head.strides)
            shapes.push_back({1, channels, cellsIn(input.height, stride), cellsIn(input.width, stride)});
    }
    return shapes;
}

Names outputNamesOf(const Row& row) {
    Names names;
    for (const Group group : row.extras.order)
        names.insert(names.end(), (row.names.*group).begin(), (row.names.*group).end());
    return names;
}

void replaceUnlessEmpty(Names& field, const Names& names) {
    if (!names.empty()) field = names;
}

void fillAnchors(const Head& head, HeadParam& param) {
    param.SetAnchors(head.anchors->ratios, head.strides, head.anchors->scales, head.anchors->baseSizes,
                     {0, 0, 0, 0}, head.deviations, head.centers.used, head.centers.offset,
                     head.centers.ofLevels);
}

void fillAttribute(const Attribute& attribute, HeadParam& param) {
    param.base_edges = attribute.baseEdges;
    param.attr_num_classes = {static_cast<int>(attribute.labels.size())};
    param.attr_labels = {asNames(attribute.labels)};
}

}  // namespace

void fillInfo(const Row& row, MMDetectionModelInfo& info) {
    fillInput(row, info);
    info.output_shapes = outputShapesOf(row);
    info.cls_names = asNames(row.names.cls);
    info.reg_names = asNames(row.names.reg);
    replaceUnlessEmpty(info.obj_names, asNames(row.names.obj));
    replaceUnlessEmpty(info.kpt_names, asNames(row.names.kpt));
    replaceUnlessEmpty(info.attr_names, asNames(row.names.attr));
    replaceUnlessEmpty(info.output_names, outputNamesOf(row));
    if (isAnchorHead(row.head.type) && !row.extras.derivesNothing) {
        info.Set(info.input_names, info.input_shapes, info.output_shapes, info.cls_names, info.reg_names, {},
                 info.mean, info.norm, {});
    }
}

void fillInfo(std::span<const Row* const> heads, MMDetectionModelInfo& info) {
    fillInput(*heads.front(), info);
    info.output_shapes.clear();
    info.multi_cls_names.clear();
    info.multi_reg_names.clear();
    info.multi_obj_names.clear();
    for (const Row* row : heads) {
        const Shapes shapes = outputShapesOf(*row);
        info.output_shapes.insert(info.output_shapes.end(), shapes.begin(), shapes.end());
        info.multi_cls_names.push_back(asNames(row->names.cls));
        info.multi_reg_names.push_back(asNames(row->names.reg));
        info.multi_obj_names.push_back(asNames(row->names.obj));
    }
}

void fillHead(const Head& head, HeadParam& param) {
    param.head_type = head.type;
    param.num_classes = head.classes.value_or(param.num_classes);
    param.strides = head.strides;
    param.center_offset = head.gridOffset.value_or(param.center_offset);
    if (head.scores) {
        param.use_sigmoid = head.scores->sigmoid;
        param.background_first = head.scores->backgroundFirst;
    }
    if (head.landmarks) {
        param.num_keypoints = head.landmarks->count;
        param.keypoint_std = head.landmarks->deviation;
    }
    if (head.anchors) fillAnchors(head, param);
    if (head.attribute) fillAttribute(*head.attribute, param);
    if (!std::empty(head.boxSizes)) param.base_sizes = head.boxSizes;
}

}  // namespace vexa::mmdet::models
