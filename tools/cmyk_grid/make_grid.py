#!/usr/bin/env python3
"""Prints src/graphics/bitmap/cmyk_grid.inc: the sRGB look of nine levels of each process ink.

Halftone dots overlap at random, so a tint is a mix of the sixteen ways to print solid inks over each
other (Neugebauer's model). Its numbers were fitted to how other viewers show coated paper. The result is
then bent through the colours that people know the inks by.
"""
import itertools
import math

LEVELS = 9
# Cyan, magenta, yellow, black: red, green, blue. Some lie beyond what a screen can show.
OVERPRINTS = {
    (0, 0, 0, 0): (255, 255, 256),
    (0, 0, 0, 1): (34, 30, 31),
    (0, 0, 1, 0): (261, 242, 5),
    (0, 0, 1, 1): (28, 26, -6),
    (0, 1, 0, 0): (236, 6, 140),
    (0, 1, 0, 1): (36, -10, 2),
    (0, 1, 1, 0): (236, 27, 36),
    (0, 1, 1, 1): (33, -8, -12),
    (1, 0, 0, 0): (-32, 173, 238),
    (1, 0, 0, 1): (-10, 17, 34),
    (1, 0, 1, 0): (-12, 166, 75),
    (1, 0, 1, 1): (-10, 20, -3),
    (1, 1, 0, 0): (49, 46, 145),
    (1, 1, 0, 1): (-2, -12, 6),
    (1, 1, 1, 0): (57, 52, 55),
    (1, 1, 1, 1): (-5, -8, -8),
}
# Dots spread. For each ink and for red, green and blue: a tint t covers t + t (1 - t) (a + b t).
DOT_GAIN = [
    [(-0.13, 0.1), (0.18, -0.01), (0.52, -0.32)],
    [(0.52, -0.7), (0.04, -0.43), (0.12, -0.07)],
    [(0.66, -0.45), (0.12, 0.16), (-0.01, -0.26)],
    [(0.07, -0.25), (0.04, -0.28), (0.04, -0.31)],
]
KNOWN = {
    (0, 0, 0, 0): (255, 255, 255),
    (8, 0, 0, 0): (0, 174, 239),
    (0, 8, 0, 0): (237, 0, 140),
    (0, 0, 8, 0): (255, 241, 0),
    (0, 0, 0, 8): (34, 30, 31),
    (8, 8, 8, 8): (0, 0, 0),
    (4, 4, 4, 4): (82, 74, 71),  # last: bending here leaves the sides of the grid where they are
}


def printed(point, channel):
    covered = []
    for level, gain in zip(point, DOT_GAIN):
        tint, (a, b) = level / (LEVELS - 1), gain[channel]
        covered.append(tint + tint * (1 - tint) * (a + b * tint))
    mix = sum(colour[channel] * math.prod(c if solid else 1 - c for c, solid in zip(covered, inks))
              for inks, colour in OVERPRINTS.items())
    return min(255, max(0, mix))


def nearness(point, known):
    return math.prod(1 - abs(p - k) / max(k, LEVELS - 1 - k) for p, k in zip(point, known))


def main():
    grid = {point: [printed(point, channel) for channel in range(3)]
            for point in itertools.product(range(LEVELS), repeat=4)}
    for known, colour in KNOWN.items():
        error = [want - have for want, have in zip(colour, grid[known])]
        for point in grid:
            grid[point] = [v + e * nearness(point, known) for v, e in zip(grid[point], error)]
    values = [str(min(255, max(0, round(v)))) for colour in grid.values() for v in colour]
    print("// Made by tools/cmyk_grid/make_grid.py. One line for each mix of cyan, magenta and yellow.")
    for start in range(0, len(values), 3 * LEVELS):
        print(",".join(values[start:start + 3 * LEVELS]) + ",")


main()
