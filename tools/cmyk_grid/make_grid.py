#!/usr/bin/env python3
"""Prints src/pdf/render/bitmap/cmyk_grid.inc: the sRGB look of nine levels of each process ink.

    make_grid.py /usr/share/color/icc/colord/SWOP_TR003_coated_3.icc     (Debian's colord-data)

The profile gives the shape. It is then bent, smoothly, through the colours that people know the inks by.
"""
import ctypes
import itertools
import math
import sys

LEVELS = 9
KNOWN = {
    (0, 0, 0, 0): (255, 255, 255),
    (8, 0, 0, 0): (0, 174, 239),
    (0, 8, 0, 0): (237, 0, 140),
    (0, 0, 8, 0): (255, 241, 0),
    (0, 0, 0, 8): (34, 30, 31),
    (8, 8, 8, 8): (0, 0, 0),
    (4, 4, 4, 4): (82, 74, 71),  # last: bending here leaves the corners where they are
}
TYPE_CMYK_16, TYPE_RGB_8, RELATIVE_COLORIMETRIC, BLACK_POINT_COMPENSATION = 0x60022, 0x40019, 1, 0x2000


def through_profile(path, points):
    lcms = ctypes.CDLL("liblcms2.so.2")
    for function in (lcms.cmsOpenProfileFromFile, lcms.cmsCreate_sRGBProfile, lcms.cmsCreateTransform):
        function.restype = ctypes.c_void_p
    inks = ctypes.c_void_p(lcms.cmsOpenProfileFromFile(path.encode(), b"r"))
    screen = ctypes.c_void_p(lcms.cmsCreate_sRGBProfile())
    transform = lcms.cmsCreateTransform(inks, TYPE_CMYK_16, screen, TYPE_RGB_8, RELATIVE_COLORIMETRIC,
                                        BLACK_POINT_COMPENSATION)
    source = (ctypes.c_uint16 * (4 * len(points)))(*(v * 65535 // (LEVELS - 1) for p in points for v in p))
    out = (ctypes.c_uint8 * (3 * len(points)))()
    lcms.cmsDoTransform(ctypes.c_void_p(transform), source, out, len(points))
    return {p: out[3 * i:3 * i + 3] for i, p in enumerate(points)}


def nearness(point, known):
    return math.prod(1 - abs(p - k) / max(k, LEVELS - 1 - k) for p, k in zip(point, known))


def main():
    grid = through_profile(sys.argv[1], list(itertools.product(range(LEVELS), repeat=4)))
    for known, colour in KNOWN.items():
        error = [want - have for want, have in zip(colour, grid[known])]
        for point in grid:
            grid[point] = [v + e * nearness(point, known) for v, e in zip(grid[point], error)]
    values = [str(min(255, max(0, round(v)))) for colour in grid.values() for v in colour]
    print("// Made by tools/cmyk_grid/make_grid.py. One line for each mix of cyan, magenta and yellow.")
    for start in range(0, len(values), 3 * LEVELS):
        print(",".join(values[start:start + 3 * LEVELS]) + ",")


main()
