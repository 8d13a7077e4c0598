#!/usr/bin/python3
"""Compares the characters of `pdfhost layout` with those of mutool and with the words of `pdftotext -bbox`.

    tools/compare/character_boxes.py [--pages N] [--pdfhost PROGRAM] [--verbose] FILE...

The two programs give a character's cell: from its origin to the end of its advance, as high as the font says.
Layout's box begins with the ink, may end with it, and is often only as high. So like is held against like:
cells against `mutool draw -F stext`, boxes against the outlines in `mutool draw -F svg`. Prints, by kind of
font, the shares that agree within one unit:

    cell    origin and end of the advance; for a word, the first origin and the last end
    box     ours holds the outline, and along the line each end is the outline's or the cell's
    text    after compatibility folding
    naive   our box against their cell, both ends along the line: it shows how far the measures differ

Left out are slanted text, pages that layout turns, and characters for which mutool has no text; and, for `box`,
those of which it has no outline. Needs python3-pikepdf.
"""

import argparse
import collections
import concurrent.futures
import html
import json
import os
import re
import subprocess
import unicodedata
from xml.etree import ElementTree

import pikepdf

TOLERANCE = 1.0
SECONDS = 20
CELL = 20  # of the grid in which neighbours are looked for
TESTS = ("cell", "box", "text", "naive")
# In vertical text mutool counts a cell upwards from the baseline, which is usually 0.88 em below its top.
VERTICAL_CELL_SHIFT = 0.12
NUMBER = r"-?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?"

# Boxes are (left, bottom, right, top); `axis` is 0 for a line that runs along x, 1 along y. `cell` is the box with
# the ends of the advance.
Piece = collections.namedtuple("Piece", "text box font axis cell", defaults=(None, 0, None))


def run(*command):
    return subprocess.run(command, capture_output=True, check=True, timeout=SECONDS).stdout.decode(errors="replace")


def our_characters(element):
    for child in element.get("children", ()):
        yield from our_characters(child)
    if "characters" in element and element["angle"] % 90 == 0:
        axis = (element["angle"] // 90 + (element["font"] == "vertical CID")) % 2
        for text, box, advance in element["characters"]:
            if box and advance and box[0] < box[2] and box[1] < box[3] and not text.isspace():
                cell = [(advance if i % 2 == axis else box)[i] for i in range(4)]
                yield Piece(text, box, element["font"], axis, cell)


def box_around(points):
    xs, ys = zip(*points)
    return min(xs), min(ys), max(xs), max(ys)


def numbers(text):
    return [float(number) for number in re.findall(NUMBER, text)]


def mutool_page(path, number):
    output = run("mutool", "draw", "-F", "stext", "-O", "preserve-ligatures", "-o", "-", path, str(number))
    height = float(re.search(r'<page [^>]*height="([^"]*)"', output)[1])
    characters = []
    for vertical, line in re.findall(r'<line [^>]*wmode="(.)"(.*?)</line>', output, re.S):
        for quad, x, y, text in re.findall(r'<char quad="([^"]*)" x="([^"]*)" y="([^"]*)"[^>]*? c="([^"]*)"', line):
            values = numbers(quad)
            box = list(box_around(zip(values[0::2], (height - y for y in values[1::2]))))
            if vertical == "0":  # the cell of a leaning letter leans too: take its ends on the baseline
                origin, advance = (float(x), height - float(y)), (values[2] - values[0], values[1] - values[3])
                axis = int(abs(advance[1]) > abs(advance[0]))
                box[axis::2] = sorted((origin[axis], origin[axis] + advance[axis]))
            left, bottom, right, top = box
            shift = VERTICAL_CELL_SHIFT * (top - bottom) * int(vertical)
            if not html.unescape(text).isspace():
                characters.append(Piece(html.unescape(text), (left, bottom - shift, right, top - shift)))
    return height, characters


def path_points(path):
    x = y = 0
    for command, operands in re.findall(r"([MLCHV])([^A-Z]*)", path):
        values = numbers(operands)
        points = ([(value, y) for value in values] if command == "H" else
                  [(x, value) for value in values] if command == "V" else list(zip(values[0::2], values[1::2])))
        x, y = points[-1]
        yield from points


def corners(box):
    return [(x, y) for x in box[0::2] for y in box[1::2]]


def transformed(points, node):
    a, b, c, d, e, f = numbers(node.get("transform", "1 0 0 1 0 0"))
    return [(a * x + c * y + e, b * x + d * y + f) for x, y in points]


def glyph_points(node):
    """Of an outline, or of the paths and bitmaps of a Type 3 glyph."""
    tag = node.tag.rpartition("}")[2]
    if tag == "path":
        return transformed(path_points(node.get("d", "")), node)
    if tag in ("rect", "image"):
        return transformed(corners((0, 0, float(node.get("width")), float(node.get("height")))), node)
    return transformed([point for child in node for point in glyph_points(child)], node) if tag == "g" else []


def mutool_outlines(path, number, height):
    output = run("mutool", "draw", "-F", "svg", "-o", "-", path, str(number))
    nodes = list(ElementTree.fromstring(re.sub(r'data-text="[^"]*"', "", output)).iter())
    glyphs = {"#" + node.get("id"): glyph_points(node) for node in nodes if node.get("id", "").startswith("font_")}
    boxes = {name: box_around(points) for name, points in glyphs.items() if points}
    for node in nodes:
        if box := boxes.get(node.get("{http://www.w3.org/1999/xlink}href")):
            yield Piece("", box_around((x, height - y) for x, y in transformed(corners(box), node)))


def poppler_words(path, number, height):
    output = run("pdftotext", "-bbox", "-cropbox", "-f", str(number), "-l", str(number), path, "-")
    for *edges, text in re.findall(r'<word xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)</word>', output):
        left, top, right, bottom = map(float, edges)
        yield Piece(html.unescape(text), (left, height - bottom, right, height - top))


def centre(box):
    return (box[0] + box[2]) / 2, (box[1] + box[3]) / 2


class Grid:
    def __init__(self, pieces):
        self.cells = collections.defaultdict(list)
        for piece in pieces:
            x, y = centre(piece.box)
            self.cells[x // CELL, y // CELL].append(piece)

    def near(self, box):
        columns, rows = (range(int(box[i] // CELL) - 1, min(int(box[i + 2] // CELL) + 2, 1000)) for i in (0, 1))
        return [piece for x in columns for y in rows for piece in self.cells.get((x, y), ())]


def folded(text):
    return unicodedata.normalize("NFKD", text).replace(" ", "")


def close(a, b):
    return abs(a - b) <= TOLERANCE


def same_ends(a, b, axis):
    return close(a[axis], b[axis]) and close(a[axis + 2], b[axis + 2])


def fits_outline(piece, outline, cell):
    holds = all(piece.box[i] <= outline[i] + TOLERANCE and piece.box[i + 2] >= outline[i + 2] - TOLERANCE for i in (0, 1))
    return holds and all(close(piece.box[i], outline[i]) or close(piece.box[i], cell[i])
                         for i in (piece.axis, piece.axis + 2))


def judge(ours, theirs, same_text, outlines=()):
    """In the order of TESTS; None where a test does not apply."""
    fits = any(fits_outline(ours, outline.box, theirs.box) for outline in outlines) if outlines else None
    return same_ends(ours.cell, theirs.box, ours.axis), fits, same_text, same_ends(ours.box, theirs.box, ours.axis)


def compare_characters(ours, theirs, outlines):
    grid, outline_grid = Grid(theirs), Grid(outlines)
    for piece in ours:
        def distance(other):
            ends = sum(abs(piece.cell[i] - other.box[i]) for i in (piece.axis, piece.axis + 2))
            apart = max(piece.box[1 - piece.axis] - other.box[3 - piece.axis],
                        other.box[1 - piece.axis] - piece.box[3 - piece.axis], 0)
            middles = abs(centre(piece.box)[1 - piece.axis] - centre(other.box)[1 - piece.axis])
            return ends + 5 * apart + middles / 2 + (0 if same_text(other) else 2 * TOLERANCE)

        def same_text(other):  # mutool gives the box of a ligature to its first letter
            return folded(piece.text).startswith(folded(other.text))

        other = min(grid.near(piece.box), key=distance, default=None)
        if other is None:
            yield piece, other, (False,) * len(TESTS)
        elif other.text != "\ufffd":
            yield piece, other, judge(piece, other, same_text(other), outline_grid.near(piece.box))


def compare_words(ours, words):
    grid = Grid(ours)
    for word in words:
        inside = [piece for piece in grid.near(word.box)
                  if all(word.box[i] <= centre(piece.box)[i] <= word.box[i + 2] for i in (0, 1))]
        if not inside:
            continue
        joined = inside[0]._replace(text="".join(piece.text for piece in inside),
                                    box=box_around(point for piece in inside for point in corners(piece.box)),
                                    cell=box_around(point for piece in inside for point in corners(piece.cell)))
        yield joined, word, judge(joined, word, sorted(folded(joined.text)) == sorted(folded(word.text)))


def compare_file(path, options):
    counts, examples = collections.Counter(), {}
    try:
        with pikepdf.open(path) as pdf:
            turns = [int(page.obj.get("/Rotate", 0)) % 360 for page in pdf.pages[:options.pages]]
    except Exception:  # pikepdf raises many kinds
        return counts, examples
    for number, turn in enumerate(turns, 1):
        try:
            page = json.loads(run(options.pdfhost, "layout", path, str(number), "--characters", "--after",
                                  "ParsingProcessor"), strict=False)
            ours = list(our_characters(page["tree"] or {}))
            if not ours or page["rotation"] != turn:
                continue
            height, theirs = mutool_page(path, number)
            words = list(poppler_words(path, number, height))
            outlines = list(mutool_outlines(path, number, height))
        except (subprocess.SubprocessError, ElementTree.ParseError) as error:
            print(f"{os.path.basename(path)} page {number}: skipped, {str(error)[:60]}", flush=True)
            continue
        counts["pages"] += 1
        for unit, results in (("characters", compare_characters(ours, theirs, outlines)),
                              ("words", compare_words(ours, words))):
            for piece, other, verdicts in results:
                counts[unit, piece.font] += 1
                for test, agrees in zip(TESTS, verdicts):
                    counts[unit, piece.font, test, agrees] += 1
                    if agrees is False and test != "naive":
                        examples.setdefault(f"{unit} {test}", []).append((number, piece, other))
    return counts, examples


def print_table(counts):
    def share(unit, group, test):
        yes, no = (sum(counts[unit, font, test, agrees] for font in group) for agrees in (True, False))
        return f"{yes / (yes + no):8.1%}" if yes + no else "-".rjust(8)

    print(f"{counts['pages']} pages".ljust(26) + "count".rjust(8) + "".join(test.rjust(8) for test in TESTS))
    fonts = sorted({key[1] for key in counts if key != "pages"})
    for unit in ("characters", "words"):
        for name, group in [(font, [font]) for font in fonts] + [("all", fonts)]:
            total = sum(counts[unit, font] for font in group)
            print(f"{unit}, {name}".ljust(26) + f"{total:8}" + "".join(share(unit, group, test) for test in TESTS))


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
    parser.add_argument("files", nargs="+")
    parser.add_argument("--pages", type=int, default=2, help="how many pages of each file")
    parser.add_argument("--pdfhost", default="build/dev/bin/pdfhost")
    parser.add_argument("--jobs", type=int, default=2)
    parser.add_argument("--verbose", action="store_true", help="an example of each file's differences")
    options = parser.parse_args()

    total = collections.Counter()
    with concurrent.futures.ProcessPoolExecutor(options.jobs) as pool:
        results = pool.map(compare_file, options.files, [options] * len(options.files))
        for path, (counts, examples) in zip(options.files, results):
            total.update(counts)
            for test, found in examples.items() if options.verbose else ():
                number, ours, theirs = found[len(found) // 2]
                shown = theirs and (theirs.text, [round(edge, 2) for edge in theirs.box])
                print(f"{len(found)} {test} {os.path.basename(path)} page {number}: {tuple(ours)} {shown}")
    print_table(total)


if __name__ == "__main__":
    main()
