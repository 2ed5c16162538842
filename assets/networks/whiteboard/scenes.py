"""Draws rooms with and without whiteboards, as the network sees a camera frame: letterboxed into a grey square."""
import cv2
import numpy as np

SIDE = 160
PADDING_GREY = 114
# Width and height of the frames. They are drawn twice as large as they end, which smooths their edges.
FRAMES = [(320, 180)] * 7 + [(320, 240), (320, 240), (180, 320)]
INKS = [(25, 25, 30), (30, 50, 160), (180, 35, 35), (25, 120, 60)]


def corners(width, height):
    return np.float32([(0, 0), (width, 0), (width, height), (0, height)])


def box_of(points):
    return np.concatenate([points.min(0), points.max(0)])


def area(box):
    return max(box[2] - box[0], 0) * max(box[3] - box[1], 0)


def common(first, second):
    return np.concatenate([np.maximum(first[:2], second[:2]), np.minimum(first[2:], second[2:])])


class Painter:
    def __init__(self, seed):
        self.random = np.random.default_rng(seed)

    # Chance

    def between(self, low, high):
        return self.random.uniform(low, high)

    def whole(self, low, high):
        return int(self.random.integers(low, high + 1))

    def chance(self, probability):
        return self.random.random() < probability

    def one_of(self, choices):
        return choices[self.whole(0, len(choices) - 1)]

    def colour(self, darkest=10, brightest=245, tint=45):
        return tuple((self.between(darkest, brightest) + self.random.uniform(-tint, tint, 3)).clip(0, 255).tolist())

    def point(self, image):
        return self.whole(0, image.shape[1] - 1), self.whole(0, image.shape[0] - 1)

    # Surfaces

    def plain(self, width, height, colour):
        return cv2.rectangle(np.empty((height, width, 3), np.uint8), (0, 0), (width, height), colour, -1)

    def clouds(self, width, height, cells, strength, channels=1):
        coarse = self.random.normal(0, strength, (cells, cells, channels)).astype(np.float32)
        return cv2.resize(coarse, (width, height)).reshape(height, width, channels)

    def clutter(self, image, count, largest):
        """Shapes of all sizes that hide each other, which is roughly what photographs are made of."""
        tint = self.between(8, 70)
        for _ in range(count):
            x, y = self.point(image)
            width, height = (int(largest * self.between(0.15, 1) ** 2) + 1 for _ in range(2))
            if self.chance(0.5):
                cv2.rectangle(image, (x, y), (x + width, y + height), self.colour(tint=tint), -1)
            else:
                cv2.ellipse(image, (x, y), (width, height), self.between(0, 180), 0, 360, self.colour(tint=tint), -1)
        return image

    def photograph(self, width, height):
        image = self.clutter(self.plain(width, height, self.colour()), self.whole(8, 70), max(width, height) / 3)
        if self.chance(0.25):
            image[:] = image[..., 1:2]
        image = cv2.GaussianBlur(image, (0, 0), self.between(0.4, 3))
        return (image + self.clouds(width, height, self.whole(3, 40), self.between(4, 30))).clip(0, 255).astype(np.uint8)

    def grain(self, width, height):
        """Concrete, carpet, gravel or marble."""
        image = self.plain(width, height, self.colour(70, 215, self.one_of([3, 25]))).astype(np.float32)
        for cells in (self.whole(4, 20), self.whole(20, 60), self.whole(60, 160)):
            image += self.clouds(width, height, cells, self.between(4, 38))
        return image.clip(0, 255).astype(np.uint8)

    def room(self, width, height):
        if self.chance(0.12):
            return self.grain(width, height)
        if self.chance(0.3):
            return self.photograph(width, height)
        image = self.plain(width, height, self.colour(165, 238, 10) if self.chance(0.6) else self.colour(50, 220, 35))
        if self.chance(0.2):
            self.grid(image, self.whole(4, 20), self.whole(1, 16), self.colour(80, 220, 15), 1)
        for edge, reach in ((height, -0.3), (0, 0.15)):
            if self.chance(0.55):
                inner = [edge + height * reach * self.between(0.3, 1) for _ in range(2)]
                band = [(0, edge), (width, edge), (width, inner[0]), (0, inner[1])]
                cv2.fillPoly(image, [np.int32(band)], self.colour(40, 240, 25))
        if self.chance(0.3):
            image[:, :self.whole(1, width - 1)] = self.colour(110, 230, 12)
        return self.clutter(image, self.whole(0, 14), 45)

    def grid(self, image, columns, rows, colour, thickness):
        height, width = image.shape[:2]
        for column in range(1, columns):
            cv2.line(image, (column * width // columns, 0), (column * width // columns, height), colour, thickness)
        for row in range(1, rows):
            cv2.line(image, (0, row * height // rows), (width, row * height // rows), colour, thickness)

    def framed(self, image, colour, thickness):
        cv2.rectangle(image, (0, 0), (image.shape[1] - 1, image.shape[0] - 1), colour, 2 * thickness - 1)
        return image

    # Whiteboards

    def scribble(self, image):
        ink, start, kind = self.one_of(INKS), self.point(image), self.whole(0, 9)
        end = (start[0] + self.whole(-45, 45), start[1] + self.whole(-30, 30))
        if kind < 5:
            text = "".join(self.one_of("abcdefghiklmnoprstuwxy  ABEMRT0123=+") for _ in range(self.whole(3, 16)))
            font = self.one_of([cv2.FONT_HERSHEY_SIMPLEX, cv2.FONT_HERSHEY_SCRIPT_SIMPLEX])
            cv2.putText(image, text, start, font, self.between(0.2, 0.6), ink, 1, cv2.LINE_AA)
        elif kind == 5:
            cv2.rectangle(image, start, end, ink, self.whole(1, 2))
        elif kind == 6:
            cv2.circle(image, start, self.whole(4, 22), ink, 1, cv2.LINE_AA)
        elif kind == 7:
            cv2.arrowedLine(image, start, end, ink, self.whole(1, 2), cv2.LINE_AA)
        elif kind == 8:
            steps = self.random.normal((5, 0), 6, (self.whole(4, 14), 2))
            cv2.polylines(image, [np.int32(start + steps.cumsum(0))], False, ink, self.whole(1, 2), cv2.LINE_AA)
        else:
            note = (start[0] + self.whole(5, 14), start[1] + self.whole(5, 14))
            cv2.rectangle(image, start, note, self.colour(150, 220, 90), -1)

    def add_tags(self, image):
        side, inset = self.whole(8, 20), self.whole(3, 10)
        for top in (inset, image.shape[0] - inset - side):
            for left in (inset, image.shape[1] - inset - side):
                cells = np.pad(self.random.integers(0, 2, (3, 3), np.uint8), 1) * 220 + 15
                tag = cv2.resize(cells, (side, side), interpolation=cv2.INTER_NEAREST)
                image[top:top + side, left:left + side] = tag[..., None]

    def whiteboard(self, width, height):
        blank = self.plain(width, height, self.colour(205, 252, 5))
        image = blank.copy()
        for _ in range(0 if self.chance(0.12) else self.whole(2, 28)):
            self.scribble(image)
        ink = self.between(0.45, 1)
        image = cv2.addWeighted(image, ink, blank, 1 - ink, 0)
        if self.chance(0.12):
            self.add_tags(image)
        frame = self.colour(110, 195, 6) if self.chance(0.65) else self.colour(15, 120, 25)
        return self.framed(image, frame, self.whole(1, 6))

    # What looks a little like a whiteboard

    def window(self, width, height):
        image = self.photograph(width, height)
        sky = (self.between(130, 225), self.between(185, 240), self.between(230, 255))
        image[:int(height * self.between(0.3, 1))] = sky
        frame = self.colour(30, 250, 12)
        self.grid(image, self.whole(1, 3), self.whole(2, 3), frame, self.whole(3, 7))
        return self.framed(image, frame, self.whole(3, 9))

    def picture(self, width, height):
        mount = self.framed(self.photograph(width, height), self.colour(215, 250, 5), self.whole(1, 18))
        return self.framed(mount, self.colour(), self.whole(1, 7))

    def panel(self, width, height):
        """A screen that is off, a blackboard or a pinboard."""
        image = self.clutter(self.plain(width, height, self.colour(10, 125, 40)), self.whole(0, 8), 25)
        return self.framed(image, self.colour(), self.whole(1, 6))

    def shelves(self, width, height):
        image = self.clutter(self.plain(width, height, self.colour()), self.whole(25, 60), 25)
        wood = self.colour()
        self.grid(image, self.whole(1, 4), self.whole(2, 5), wood, 4)
        return self.framed(image, wood, 4)

    def chequers(self, width, height):
        cells = np.indices((self.whole(4, 10), self.whole(4, 12))).sum(0) % 2
        colours = np.uint8([self.colour(10, 90, 10), self.colour(190, 250, 5)])
        image = cv2.resize(colours[cells], (width, height), interpolation=cv2.INTER_NEAREST)
        return self.framed(image, colours[1].tolist(), self.whole(1, 12))

    # The scene

    def place(self, image, taken):
        """Four corners in perspective, mostly inside the image and clear of the taken boxes; None if there is no room."""
        height, width = image.shape[:2]
        for _ in range(12):
            across = width * self.between(0.17, 0.6 if self.chance(0.6) else 0.98)
            down = min(across / self.between(0.7, 2.4), height * 0.96)
            quad = corners(across, down) - (across / 2, down / 2)
            depth = self.random.normal(0, (0.16 / across, 0.06 / down))
            quad /= 1 + (quad @ depth)[:, None]
            turn = cv2.getRotationMatrix2D((0, 0), self.random.normal(0, 2.5), 1)[:, :2]
            quad = np.float32(quad @ turn + (width * self.between(0.12, 0.88), height * self.between(0.2, 0.75)))
            box = box_of(quad)
            if area(common(box, (0, 0, width, height))) > 0.88 * area(box) and \
                    not any(area(common(box, other)) for other in taken):
                return quad
        return None

    def hang(self, image, paint, quad):
        box = box_of(quad)
        scale = 200 / max(box[2:] - box[:2])
        width, height = (max(int(side * scale), 60) for side in box[2:] - box[:2])
        surface = paint(width, height)
        if scale > 1.3:
            surface = cv2.GaussianBlur(surface, (0, 0), scale / 3)
        if self.chance(0.5):
            shadow = cv2.fillPoly(image.copy(), [np.int32(quad + self.random.uniform(-1, 4, 2))], (0, 0, 0))
            cv2.addWeighted(image, 0.75, shadow, 0.25, 0, image)
        cv2.warpPerspective(surface, cv2.getPerspectiveTransform(corners(width, height), quad), image.shape[1::-1],
                            image, borderMode=cv2.BORDER_TRANSPARENT)

    def add_tray_and_legs(self, image, quad):
        metal, left, right = self.colour(50, 190, 6), quad[3], quad[2]
        if self.chance(0.4):
            ends = [left + (right - left) * share + (0, 2) for share in (self.between(0, 0.4), self.between(0.6, 1))]
            cv2.polylines(image, [np.int32(ends)], False, metal, self.whole(2, 4))
        if self.chance(0.2):
            for corner in (left, right):
                cv2.polylines(image, [np.int32([corner, corner + (0, 200)])], False, metal, 3)

    def add_person(self, image):
        height, width = image.shape[:2]
        head = int(min(width, height) * self.between(0.04, 0.15))
        x, y = self.whole(0, width), int(height * self.between(0.3, 0.7))
        cv2.ellipse(image, (x, y + 6 * head), (int(2.1 * head), 5 * head), 0, 0, 360, self.colour(), -1)
        cv2.circle(image, (x, y - head // 3), head, self.colour(15, 110, 15), -1)
        skin = (np.array((235, 190, 160)) * self.between(0.4, 1.05)).tolist()
        cv2.ellipse(image, (x, y), (int(0.85 * head), int(1.15 * head)), 0, 0, 360, skin, -1)

    def photographed(self, image):
        """Uneven and tinted light, glare, a soft lens and noise, at half the size."""
        image = cv2.GaussianBlur(image, (0, 0), self.between(0.3, 1.1))
        image = cv2.resize(image, None, fx=0.5, fy=0.5, interpolation=cv2.INTER_AREA).astype(np.float32)
        height, width = image.shape[:2]
        image *= self.between(0.6, 1.1) * self.random.normal(1, 0.035, 3) + self.clouds(width, height, 3, 0.08)
        if self.chance(0.3):
            image += (self.clouds(width, height, 7, 40) - 40).clip(0)
        image += self.random.standard_normal(image.shape, np.float32) * self.between(0, 4)
        return image.clip(0, 255).astype(np.uint8)

    def scene(self):
        """An RGB square of SIDE pixels, and the boxes (left, top, right, bottom) of its whiteboards."""
        width, height = self.one_of(FRAMES)
        image = self.room(width, height)
        others = [self.window, self.picture, self.panel, self.shelves, self.chequers, self.grain]
        things = [self.whiteboard] * self.one_of([0, 1, 1, 1, 2]) + [self.one_of(others) for _ in range(self.whole(0, 3))]
        taken, boards = [], []
        for paint in things:
            quad = self.place(image, taken)
            if quad is None:
                continue
            self.hang(image, paint, quad)
            taken.append(box_of(quad))
            if paint == self.whiteboard:
                self.add_tray_and_legs(image, quad)
                boards.append(common(taken[-1], (0, 0, width, height)))
        self.clutter(image[height * 3 // 4:], self.whole(0, 4), 30)
        for _ in range(self.one_of([0, 0, 1, 1, 2])):
            self.add_person(image)
        left, top = (SIDE - width // 2) // 2, (SIDE - height // 2) // 2
        square = np.full((SIDE, SIDE, 3), PADDING_GREY, np.uint8)
        square[top:top + height // 2, left:left + width // 2] = self.photographed(image)
        return square, np.float32(boards).reshape(-1, 4) / 2 + np.float32([left, top, left, top])


def draw(seed):
    return Painter(seed).scene()
