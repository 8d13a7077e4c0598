"""The pictures of framed stamps: a worn frame, and a word from the outlines of a free font."""

import math

from fontTools.pens.basePen import BasePen
from fontTools.ttLib import TTCollection

from paths import circle, extent, fit, flattened, mapped, point_on, polygon, reverse, turned

FONTS = '/usr/share/fonts/opentype/noto/NotoSansCJK-Bold.ttc'

SEAL = (-4.37, -2.91, 135.18, 133.32)
LOW, HIGH, HIGHER = (0.51, 36.79, 132.03, 95.08), (0.51, 22.79, 132.03, 106.08), (0.51, 23.79, 132.03, 107.08)
# name, language, colour, extent, lines of text
STAMPS = [
    ('Approved', 'zh-CN', 'blue', SEAL, ['通过']),
    ('Approved', 'en', 'blue', LOW, ['APPROVED']),
    ('NotApproved', 'zh-CN', 'red', SEAL, ['驳回']),
    ('NotApproved', 'en', 'red', HIGH, ['NOT', 'APPROVED']),
    ('Final', 'en', 'blue', HIGHER, ['FINAL']),
    ('Draft', 'en', 'blue', HIGH, ['DRAFT']),
    ('Completed', 'en', 'blue', LOW, ['COMPLETED']),
    ('Void', 'en', 'red', HIGHER, ['VOID']),
    ('Agreed', 'zh-CN', 'blue', SEAL, ['同意']),
    ('Qualified', 'zh-CN', 'blue', SEAL, ['合格']),
    ('Read', 'zh-CN', 'blue', SEAL, ['已阅']),
    ('NotAgreed', 'zh-CN', 'red', SEAL, ['不同意']),
]


class OutlinePen(BasePen):
    def __init__(self, glyphs):
        super().__init__(glyphs)
        self.path = []

    def _moveTo(self, point):
        self.path.append([point])

    def _lineTo(self, point):
        self.path[-1].append(point)

    def _curveToOne(self, *points):
        self.path[-1].append(points)


def outlines(text):
    font = next(f for f in TTCollection(FONTS).fonts if 'SC' in f['name'].getDebugName(4))
    glyphs, cmap = font.getGlyphSet(), font.getBestCmap()
    path, x = [], 0
    for character in text:
        glyph = glyphs[cmap[ord(character)]]
        pen = OutlinePen(glyphs)
        glyph.draw(pen)
        path += mapped(pen.path, lambda px, py: (px + x, py))
        x += glyph.width
    return path


# ---- Wear ----

def distance(p, a, b):
    (x, y), (x0, y0), (x1, y1) = p, a, b
    dx, dy = x1 - x0, y1 - y0
    length = dx * dx + dy * dy
    t = max(0, min(1, ((x - x0) * dx + (y - y0) * dy) / length)) if length else 0
    return math.hypot(x - x0 - t * dx, y - y0 - t * dy)


def depth(point, edges):
    """How far inside the ink a point lies; 0 outside."""
    x, y = point
    winding, nearest = 0, math.inf
    for a, b in edges:
        nearest = min(nearest, distance(point, a, b))
        if (a[1] <= y) != (b[1] <= y) and a[0] + (y - a[1]) * (b[0] - a[0]) / (b[1] - a[1]) > x:
            winding += 1 if b[1] > a[1] else -1
    return nearest if winding else 0


def worn(path, count, most, rng):
    """Adds holes where the stamp took up no ink. They lie wholly inside, as the non-zero rule wants them."""
    edges = []
    for subpath in path:
        points = flattened(subpath)
        edges += zip(points, points[1:] + points[:1])
    left, bottom, right, top = extent(path)
    holes, tries = [], 0
    while len(holes) < count and tries < 40000:
        tries += 1
        centre = (rng.uniform(left, right), rng.uniform(bottom, top))
        if any(math.hypot(centre[0] - x, centre[1] - y) < r + most for x, y, r in holes):
            continue
        radius = min(depth(centre, edges) * 0.85, most * rng.uniform(0.35, 1))
        if radius < 0.28:
            continue
        holes.append((*centre, radius))
    for x, y, radius in holes:
        start, corners = rng.uniform(0, 360), rng.choice([5, 6, 7])
        path.append([point_on((x, y), radius * rng.uniform(0.55, 1), start - i * 360 / corners) for i in range(corners)])
    return path


def ragged_ring(centre, outer, inner, rough, count, rng):
    def edge(radius):
        radii = [radius + rng.uniform(-rough, rough) for _ in range(count)]
        points = [point_on(centre, r, i * 360 / count) for i, r in enumerate(radii)]
        result = [points[0]]
        for i in range(count):
            before, a, b, after = (points[(i + k) % count] for k in (-1, 0, 1, 2))
            result.append(((a[0] + (b[0] - before[0]) / 6, a[1] + (b[1] - before[1]) / 6),
                           (b[0] - (after[0] - a[0]) / 6, b[1] - (after[1] - a[1]) / 6), b))
        return result
    return [edge(outer), reverse(edge(inner))]


def ragged_box(left, bottom, right, top, rough, step, rng):
    """A rectangle with uneven sides; its corners are cut a little."""
    corners = [(left, bottom), (right, bottom), (right, top), (left, top)]
    points = []
    for i, (x0, y0) in enumerate(corners):
        x1, y1 = corners[(i + 1) % 4]
        length = math.hypot(x1 - x0, y1 - y0)
        ux, uy = (x1 - x0) / length, (y1 - y0) / length
        at = 0.9
        while at < length - 0.5:
            off = rng.uniform(0, rough)
            points.append((x0 + ux * at - uy * off, y0 + uy * at + ux * off))
            at += step * rng.uniform(0.5, 1.5)
    return points


# ---- Pictures ----

def seal_frame(rng):
    centre = ((SEAL[0] + SEAL[2]) / 2, (SEAL[1] + SEAL[3]) / 2)
    path = ragged_ring(centre, 67.2, 59.4, 0.5, 48, rng)
    path += ragged_ring(centre, 56.6, 54.9, 0.18, 32, rng)
    path += [circle(centre, 51.8), reverse(circle(centre, 51))]
    for side in (-1, 1):
        x = centre[0] + side * 47
        path.append([(x - 2.6, centre[1] - 1.3), (x + 2.6, centre[1] - 1.1), (x + 2.5, centre[1] + 1.2), (x - 2.5, centre[1] + 1.3)])
    return path


def box_frame(box, rng):
    left, bottom, right, top = box
    path = [ragged_box(left, bottom, right, top, 0.35, 6, rng),
            reverse(ragged_box(left + 4.2, bottom + 4.2, right - 4.2, top - 4.2, -0.35, 6, rng))]
    path += [ragged_box(left + 6.6, bottom + 6.6, right - 6.6, top - 6.6, 0.15, 9, rng),
             reverse(ragged_box(left + 8.1, bottom + 8.1, right - 8.1, top - 8.1, -0.15, 9, rng))]
    return path


def frame(box, rng):
    path = fit(seal_frame(rng), SEAL) if box == SEAL else fit(box_frame(box, rng), box)
    return worn(path, 45, 1.7, rng)


def word(box, lines, rng):
    """The lettering, in the middle of the frame."""
    left, bottom, right, top = box
    if box == SEAL:
        centre = ((left + right) / 2, (bottom + top) / 2)
        path = outlines(lines[0])
        l, b, r, t = extent(path)
        scale = min((82 if len(lines[0]) == 2 else 87) / (r - l), 42 / (t - b))
        path = mapped(path, lambda x, y: (centre[0] + (x - (l + r) / 2) * scale, centre[1] + (y - (b + t) / 2) * scale))
        return worn(turned(path, centre, 8), 26, 1.1, rng)

    path, margin, gap = [], 12.5, 4.5
    height = (top - bottom - 2 * margin - gap * (len(lines) - 1)) / len(lines)
    for i, line in enumerate(lines):
        shape = outlines(line)
        l, b, r, t = extent(shape)
        # Letters may be narrowed and stretched a little to fill the frame.
        width = min(right - left - 2 * margin - 2, (r - l) * height / (t - b) * 1.1)
        tall = min(height, width * (t - b) / (r - l) * 1.55)
        x, y = (left + right) / 2, top - margin - i * (height + gap) - height / 2
        path += fit(shape, (x - width / 2, y - tall / 2, x + width / 2, y + tall / 2))
    return worn(path, 30, 1.2, rng)


# ---- Without a frame, in the annotation's colour ----

TICK = fit([polygon((34, 0), (50, 0), (140, 80), (123, 97), (45, 28), (39, 28), (17, 48), (0, 31))],
           (2.36, 17.36, 129.64, 104.33))
CROSS = fit([polygon((0, 14), (14, 0), (116, 102), (102, 116)), polygon((102, 0), (116, 14), (14, 116), (0, 102))],
            (8.37, 8.87, 123.63, 124.13))
