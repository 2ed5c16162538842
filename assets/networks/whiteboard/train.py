"""train.py: trains the whiteboard network on drawn scenes, writes whiteboard.onnx beside itself, and says how it does
on scenes that it has not seen. It needs Debian's python3-torch and python3-opencv, and is no step of the build."""
import multiprocessing
import pathlib

import cv2
import numpy as np
import torch
from torch import nn
from torch.nn import functional

import scenes

DRAWING_PROCESSES = 4
SCENES, UNSEEN_SCENES = 16000, 1000
STEPS, BATCH = 6000, 32

CELLS = 10
STRIDE = scenes.SIDE // CELLS
# The detector's configuration fixes the size of the input and the number of candidates in the output.
INPUT_SIDE, CANDIDATES = 640, 8400
# The board's edges are then sought in the outer fifth of the box. This puts them into the middle of that fifth.
WIDENING = 1.25
# As the scan for whiteboards sets them.
SCORE_THRESHOLD, OVERLAP_THRESHOLD = 0.5, 0.2

MIDDLES = (torch.cartesian_prod(torch.arange(CELLS), torch.arange(CELLS)).flip(1) + 0.5) * STRIDE


def layer(inputs, outputs, stride=1, dilation=1):
    return nn.Sequential(nn.Conv2d(inputs, outputs, 3, stride, dilation, dilation, bias=False),
                         nn.BatchNorm2d(outputs), nn.ReLU())


class Network(nn.Module):
    """For each cell of a scene with values from 0 to 1: a box (left, top, right, bottom), and the logit of its score."""

    def __init__(self):
        super().__init__()
        self.stem = nn.Sequential(layer(3, 12, 2), layer(12, 24, 2), layer(24, 32, 2), layer(32, 32), layer(32, 56, 2))
        self.context = nn.ModuleList(layer(56, 56, dilation=dilation) for dilation in (1, 2, 3, 1))
        self.head = nn.Conv2d(56, 5, 1)

    def forward(self, images):
        features = self.stem(images - 0.5)
        for block in self.context:
            features = features + block(features)
        cells = self.head(features).flatten(2).transpose(1, 2)
        distances = functional.softplus(cells[..., :4]) * (2 * STRIDE)
        return torch.cat([MIDDLES - distances[..., :2], MIDDLES + distances[..., 2:]], 2), cells[..., 4]


class AsYolov8(nn.Module):
    """The network with the input of a Yolov8 detector and its rows of output: middle, size and score."""

    def __init__(self, network):
        super().__init__()
        self.network = network

    def forward(self, images):
        reduction = INPUT_SIDE // scenes.SIDE
        boxes, logits = self.network(functional.avg_pool2d(images, reduction))
        near, far = boxes[..., :2] * reduction, boxes[..., 2:] * reduction
        rows = torch.cat([(near + far) / 2, (far - near) * WIDENING, logits.sigmoid()[..., None]], 2).transpose(1, 2)
        return functional.pad(rows, (0, CANDIDATES - CELLS * CELLS))


def overlap(first, second):
    """Intersection over union."""
    def area(near, far):
        return (far - near).clamp(min=0).prod(-1)

    both = area(torch.maximum(first[..., :2], second[..., :2]), torch.minimum(first[..., 2:], second[..., 2:]))
    return both / (area(first[..., :2], first[..., 2:]) + area(second[..., :2], second[..., 2:]) - both)


def targets(boards):
    """The box that each cell has to give, and whether it has to: those in the middle half of a board do."""
    boxes, positive = torch.zeros(CELLS * CELLS, 4), torch.zeros(CELLS * CELLS, dtype=torch.bool)
    for board in boards:
        reach = ((board[2:] - board[:2]) / 4).clamp(min=STRIDE / 2)
        inside = ((MIDDLES - (board[:2] + board[2:]) / 2).abs() <= reach).all(1)
        boxes[inside] = board
        positive |= inside
    return boxes, positive


def as_input(images):
    return torch.from_numpy(np.stack(images)).permute(0, 3, 1, 2).float().div_(255)


def mirrored(image, boards):
    return cv2.flip(image, 1), boards[:, [2, 1, 0, 3]] * np.float32([-1, 1, -1, 1]) + np.float32([scenes.SIDE, 0] * 2)


def train(network, examples):
    optimiser = torch.optim.AdamW(network.parameters(), weight_decay=0.05)
    schedule = torch.optim.lr_scheduler.OneCycleLR(optimiser, 5e-3, total_steps=STEPS, pct_start=0.15)
    random = np.random.default_rng(0)
    for step in range(STEPS):
        batch = [examples[index] for index in random.integers(len(examples), size=BATCH)]
        images, boards = zip(*batch[::2], *(mirrored(*example) for example in batch[1::2]))
        wanted, positive = map(torch.stack, zip(*(targets(torch.from_numpy(each)) for each in boards)))
        boxes, logits = network(as_input(images))
        loss = 10 * functional.binary_cross_entropy_with_logits(logits, positive.float()) \
            + 2 * (1 - overlap(boxes[positive], wanted[positive])).mean()
        optimiser.zero_grad()
        loss.backward()
        optimiser.step()
        schedule.step()
        if step % 100 == 0:
            print(f"step {step} of {STEPS}: loss {loss.item():.3f}", flush=True)


def detections(network, image):
    boxes, logits = (each[0] for each in network(as_input([image])))
    kept = []
    for cell in logits.argsort(descending=True):
        if logits[cell].sigmoid() > SCORE_THRESHOLD and all(overlap(boxes[cell], box) <= OVERLAP_THRESHOLD for box in kept):
            kept.append(boxes[cell])
    return kept


@torch.no_grad()
def report(network, examples):
    found = boards = boxes = 0
    for image, truth in examples:
        kept = detections(network, image)
        found += sum(any(overlap(board, box) > 0.7 for box in kept) for board in torch.from_numpy(truth))
        boards += len(truth)
        boxes += len(kept)
    print(f"{len(examples)} unseen scenes: {found} of {boards} boards found, {boxes - found} wrong boxes")


def main():
    cv2.setNumThreads(0)
    with multiprocessing.Pool(DRAWING_PROCESSES) as pool:
        examples = pool.map(scenes.draw, range(SCENES + UNSEEN_SCENES), 100)
    torch.set_num_threads(1)  # The network is too small to gain from more.
    torch.manual_seed(0)
    network = Network()
    train(network, examples[:SCENES])
    torch.onnx.export(AsYolov8(network).eval(), torch.zeros(1, 3, INPUT_SIDE, INPUT_SIDE),
                      str(pathlib.Path(__file__).with_name("whiteboard.onnx")), opset_version=14,
                      input_names=["images"], output_names=["output0"])
    report(network, examples[SCENES:])


if __name__ == "__main__":
    main()
