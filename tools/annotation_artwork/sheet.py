#!/usr/bin/python3
"""Draws a page with annotations of every kind, none of which has a stored appearance.

usage: sheet.py PDFHOST OUT.png [SCALE]

Needs the Debian package python3-pikepdf. The page itself is kept beside the picture, as OUT.pdf.
"""

import pathlib
import subprocess
import sys

import pikepdf
from pikepdf import Array, Dictionary, Name

import icons
import stamps

WIDTH, GAP = 720, 10
ENDINGS = ['OpenArrow', 'ClosedArrow', 'ROpenArrow', 'RClosedArrow', 'Butt', 'Diamond', 'Square', 'Slash', 'Circle']
RED, YELLOW, BLUE = [0.8, 0.1, 0.1], [1, 0.85, 0.2], [0.2, 0.4, 0.9]
CLOUDS = {'BE': Dictionary(S=Name.C, I=1)}


def two_lines(left, bottom, right, top):
    middle = (bottom + top) / 2
    return [left, top, right, top, left, middle + 3, right, middle + 3, left, middle, right, middle, left, bottom, right, bottom]


def diamond(left, bottom, right, top):
    return [left, (bottom + top) / 2, (left + right) / 2, top, right, (bottom + top) / 2, (left + right) / 2, bottom]


def rising_line(left, bottom, right, top):
    return [left + 5, bottom + 5, right - 5, top - 5]


def scribble(left, bottom, right, top):
    return [[left, bottom, left + 10, top, left + 20, bottom, left + 30, top, right, bottom + 9], [right - 4, top]]


def brush(left, bottom, right, top):
    return [[left, bottom, .5, left + 12, top - 9, 2, left + 24, top - 14, 3, left + 36, bottom, 2, right, top, .2]]


def annotations():
    """(width, height, subtype, colour, entries); an entry may be a function of the annotation's box."""
    for subtype in ('Highlight', 'Underline', 'StrikeOut', 'Squiggly'):
        yield 100, 36, subtype, YELLOW if subtype == 'Highlight' else RED, {'QuadPoints': two_lines}
    yield 20, 36, 'Caret', RED, {}
    yield 60, 36, 'Ink', RED, {'InkList': scribble, 'BS': Dictionary(W=2)}
    yield 60, 36, 'Ink', RED, {'InkList': [[0]], 'InkListBrush': brush}
    for ending in ENDINGS:
        yield 50, 40, 'Line', RED, {'L': rising_line, 'LE': [Name('/' + ending)] * 2, 'IC': YELLOW, 'BS': Dictionary(W=1.5)}
    for words, place, width in [('37.5 mm', 'Inline', 130), ('长度 12', 'Top', 130), ('too long', 'Inline', 24)]:
        yield width, 40, 'Line', RED, {
            'L': lambda left, bottom, right, top: [left, bottom, right, bottom], 'IT': Name.LineDimension, 'LL': 20, 'LLE': 4,
            'LE': [Name.OpenArrow] * 2, 'Contents': words, 'CP': Name('/' + place)}
    for subtype in ('Square', 'Circle'):
        yield 60, 50, subtype, RED, {'BS': Dictionary(W=3), 'IC': YELLOW}
        yield 60, 50, subtype, RED, {'BS': Dictionary(W=2, S=Name.D, D=[4, 2])}
        yield 60, 50, subtype, RED, {'IC': YELLOW, **CLOUDS}
    yield 60, 50, 'PolyLine', RED, {'Vertices': diamond, 'LE': [Name.OpenArrow, Name.Circle]}
    yield 60, 50, 'Polygon', RED, {'Vertices': diamond, 'IC': YELLOW}
    yield 60, 50, 'Polygon', RED, {'Vertices': diamond, **CLOUDS}
    for large in (False, True):
        for name in icons.EXTENTS:
            yield 48, 48, 'Text', YELLOW, {'Name': Name('/' + name), 'HighDpi': large}
    for name in icons.ATTACHMENTS:
        yield 80, 80, 'FileAttachment', YELLOW, {'Name': Name('/' + name)}
    for name in ('Check', 'Cross'):
        yield 80, 80, 'Stamp', BLUE, {'Name': Name('/' + name)}
    for name, language, *_ in stamps.STAMPS:
        yield 132, 132, 'Stamp', RED, {'Name': Name('/' + name), 'Lang': language}


def main(program, picture, scale='2'):
    left, top, row = GAP, GAP, 0
    placed = []
    for width, height, subtype, colour, entries in annotations():
        if left + width > WIDTH - GAP:
            left, top, row = GAP, top + row + GAP, 0
        placed.append((left, top, width, height, subtype, colour, entries))
        left, row = left + width + GAP, max(row, height)

    pdf = pikepdf.new()
    page_height = top + row + GAP
    pdf.add_blank_page(page_size=(WIDTH, page_height))
    pdf.pages[0].Annots = Array([])
    for left, top, width, height, subtype, colour, entries in placed:
        box = [left, page_height - top - height, left + width, page_height - top]
        values = {key: value(*box) if callable(value) else value for key, value in entries.items()}
        pdf.pages[0].Annots.append(Dictionary({
            '/Subtype': Name('/' + subtype), '/Rect': box, '/C': colour, **{'/' + key: value for key, value in values.items()}}))
    file = pathlib.Path(picture).with_suffix('.pdf')
    pdf.save(file)
    subprocess.run([program, 'render', file, '1', scale, picture], check=True)


if __name__ == '__main__':
    if len(sys.argv) < 3:
        sys.exit(__doc__)
    main(*sys.argv[1:])
