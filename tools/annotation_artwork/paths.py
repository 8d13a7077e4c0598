"""Closed shapes made of lines and cubic curves, and their content-stream text.

A path is a list of subpaths, a subpath a list of segments: the start point first, then an end point for a line or
three points for a curve. Ink runs counter-clockwise and holes run clockwise, so the non-zero rule fills both
right.
"""

import math


def arc(centre, radius, start, sweep, radius_y=None):
    """Curves along an ellipse, in degrees counter-clockwise; the start point is left out."""
    radius_y = radius_y or radius
    count = max(1, math.ceil(abs(sweep) / 90 - 1e-9))
    step = math.radians(sweep / count)
    handle = 4 / 3 * math.tan(step / 4)
    segments = []
    for i in range(count):
        a = math.radians(start) + i * step
        b = a + step
        points = [(math.cos(a) - handle * math.sin(a), math.sin(a) + handle * math.cos(a)),
                  (math.cos(b) + handle * math.sin(b), math.sin(b) - handle * math.cos(b)),
                  (math.cos(b), math.sin(b))]
        segments.append(tuple((centre[0] + x * radius, centre[1] + y * radius_y) for x, y in points))
    return segments


def point_on(centre, radius, angle):
    return (centre[0] + radius * math.cos(math.radians(angle)), centre[1] + radius * math.sin(math.radians(angle)))


def circle(centre, radius, radius_y=None):
    return [(centre[0] + radius, centre[1])] + arc(centre, radius, 0, 360, radius_y)


def polygon(*corners):
    return list(corners)


def rectangle(left, bottom, right, top):
    return polygon((left, bottom), (right, bottom), (right, top), (left, top))


def rounded(left, bottom, right, top, radius):
    """A rectangle whose corners are quarter circles."""
    path = [(left + radius, bottom), (right - radius, bottom)]
    path += arc((right - radius, bottom + radius), radius, -90, 90) + [(right, top - radius)]
    path += arc((right - radius, top - radius), radius, 0, 90) + [(left + radius, top)]
    path += arc((left + radius, top - radius), radius, 90, 90) + [(left, bottom + radius)]
    path += arc((left + radius, bottom + radius), radius, 180, 90)
    return path


def ends(subpath):
    return [s if isinstance(s[0], (int, float)) else s[-1] for s in subpath]


def reverse(subpath):
    """The same shape, run through the other way: ink becomes a hole."""
    points = ends(subpath)
    result = [points[-1]]
    for i in range(len(subpath) - 1, 0, -1):
        segment = subpath[i]
        is_line = isinstance(segment[0], (int, float))
        result.append(points[i - 1] if is_line else (segment[1], segment[0], points[i - 1]))
    return result


def mapped(path, function):
    def convert(segment):
        return function(*segment) if isinstance(segment[0], (int, float)) else tuple(function(*p) for p in segment)
    return [[convert(s) for s in subpath] for subpath in path]


def all_points(path):
    return [p for subpath in path for s in subpath for p in ([s] if isinstance(s[0], (int, float)) else s)]


def extent(path):
    xs, ys = zip(*all_points(path))
    return min(xs), min(ys), max(xs), max(ys)


def fit(path, box):
    """Scales and moves the path so that its points fill the box (left, bottom, right, top)."""
    l, b, r, t = extent(path)
    sx, sy = (box[2] - box[0]) / (r - l), (box[3] - box[1]) / (t - b)
    return mapped(path, lambda x, y: (box[0] + (x - l) * sx, box[1] + (y - b) * sy))


def turned(path, centre, degrees):
    c, s = math.cos(math.radians(degrees)), math.sin(math.radians(degrees))
    return mapped(path, lambda x, y: (centre[0] + (x - centre[0]) * c - (y - centre[1]) * s,
                                      centre[1] + (x - centre[0]) * s + (y - centre[1]) * c))


def flattened(subpath, steps=6):
    points = [subpath[0]]
    for segment in subpath[1:]:
        if isinstance(segment[0], (int, float)):
            points.append(segment)
            continue
        (x0, y0), ((x1, y1), (x2, y2), (x3, y3)) = points[-1], segment
        for i in range(1, steps + 1):
            t = i / steps
            a, b, c, d = (1 - t) ** 3, 3 * t * (1 - t) ** 2, 3 * t * t * (1 - t), t ** 3
            points.append((a * x0 + b * x1 + c * x2 + d * x3, a * y0 + b * y1 + c * y2 + d * y3))
    return points


def stroke(start, *segments, width):
    """The outline of a line with flat ends. A segment is ('line', end) or ('arc', centre, sweep)."""
    left, right, at = [], [], start
    for kind, *values in segments:
        if kind == 'line':
            (x0, y0), (x1, y1) = at, values[0]
            length = math.hypot(x1 - x0, y1 - y0)
            nx, ny = -(y1 - y0) / length * width / 2, (x1 - x0) / length * width / 2
            if not left:
                left, right = [(x0 + nx, y0 + ny)], [(x0 - nx, y0 - ny)]
            left.append((x1 + nx, y1 + ny))
            right.append((x1 - nx, y1 - ny))
            at = values[0]
        else:
            centre, sweep = values
            radius = math.hypot(at[0] - centre[0], at[1] - centre[1])
            start_angle = math.degrees(math.atan2(at[1] - centre[1], at[0] - centre[0]))
            inner = -width / 2 if sweep > 0 else width / 2
            if not left:
                left = [point_on(centre, radius + inner, start_angle)]
                right = [point_on(centre, radius - inner, start_angle)]
            left += arc(centre, radius + inner, start_angle, sweep)
            right += arc(centre, radius - inner, start_angle, sweep)
            at = point_on(centre, radius, start_angle + sweep)
    return right + reverse(left)


def grown(corners, distance):
    """A polygon whose sides lie further out."""
    result = []
    for before, at, after in zip(corners[-1:] + corners[:-1], corners, corners[1:] + corners[:1]):
        a, b = (math.atan2(q[1] - p[1], q[0] - p[0]) for p, q in ((before, at), (at, after)))
        turn = (b - a + math.pi) % (2 * math.pi) - math.pi
        length = distance / math.cos(turn / 2)
        result.append((at[0] + length * math.sin(a + turn / 2), at[1] - length * math.cos(a + turn / 2)))
    return result


def number(value):
    text = f'{value:.2f}'.rstrip('0').rstrip('.')
    return '0' if text == '-0' else text


def text_of(path, close=True, origin=(0, 0)):
    """Content-stream lines."""
    def point(p):
        return f'{number(p[0] - origin[0])} {number(p[1] - origin[1])}'
    lines = []
    for subpath in path:
        lines.append(point(subpath[0]) + ' m')
        for segment in subpath[1:]:
            if isinstance(segment[0], (int, float)):
                lines.append(point(segment) + ' l')
            else:
                lines.append(' '.join(map(point, segment)) + ' c')
        if close:
            lines.append('h')
    return '\n'.join(lines) + '\n'
