#!/usr/bin/python3
"""Compares the characters of `pdfhost layout` with `mutool draw -F stext` and `pdftotext -bbox`.

    tools/compare/character_boxes.py [--pages N] [--pdfhost PROGRAM] [--verbose] FILE...

Each of our inked characters is held against the nearest one of mutool, and each word of pdftotext against
our characters within it. Prints, by kind of font, the shares that agree:

    along   both ends along the line, within one unit. We begin with the ink, they at the origin; and we
            leave out the blank in the cell of a fullwidth mark.
    placed  along the line, one end within one unit, or our box within theirs
    inside  across the line, our box lies within theirs, give or take one unit
    edges   all four edges within one unit. This must stay low: they take the font's ascent and descent, and
            layout often the glyphs.
    text    after compatibility folding

Left out are slanted text, pages that layout turns, and characters for which mutool has no text. Needs
python3-pikepdf.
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

import pikepdf

TOLERANCE = 1.0
SECONDS = 20
CELL = 20  # of the grid in which neighbours are looked for
TESTS = ("along", "placed", "inside", "edges", "text")

# Boxes are (left, bottom, right, top); `axis` is 0 for a line that runs along x, 1 along y.
Piece = collections.namedtuple("Piece", "text box font axis", defaults=(None, 0))


def run(*command):
    return subprocess.run(command, capture_output=True, check=True, timeout=SECONDS).stdout.decode(errors="replace")


def our_characters(element):
    for child in element.get("children", ()):
        yield from our_characters(child)
    if "characters" in element and element["angle"] % 90 == 0:
        axis = (element["angle"] // 90 + (element["font"] == "vertical CID")) % 2
        for text, box in element["characters"]:
            if box and box[0] < box[2] and box[1] < box[3] and not text.isspace():
                yield Piece(text, box, element["font"], axis)


def mutool_page(path, number):
    output = run("mutool", "draw", "-F", "stext", "-O", "preserve-ligatures", "-o", "-", path, str(number))
    height = float(re.search(r'<page [^>]*height="([^"]*)"', output)[1])
    characters = []
    for quad, text in re.findall(r'<char quad="([^"]*)"[^>]*? c="([^"]*)"', output):
        corners = [float(value) for value in quad.split()]
        xs, ys = corners[0::2], corners[1::2]
        if not html.unescape(text).isspace():
            characters.append(Piece(html.unescape(text), (min(xs), height - max(ys), max(xs), height - min(ys))))
    return height, characters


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


def judge(ours, theirs, same_text):
    along, across = ours.axis, 1 - ours.axis
    close = [abs(a - b) <= TOLERANCE for a, b in zip(ours.box, theirs.box)]
    inside = [ours.box[i] >= theirs.box[i] - TOLERANCE and ours.box[i + 2] <= theirs.box[i + 2] + TOLERANCE
              for i in (0, 1)]
    ends = close[along], close[along + 2]
    return all(ends), any(ends) or inside[along], inside[across], all(close), same_text


def compare_characters(ours, theirs):
    grid = Grid(theirs)
    for piece in ours:
        def distance(other):
            ends = sum(abs(piece.box[i] - other.box[i]) for i in (piece.axis, piece.axis + 2))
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
            yield piece, other, judge(piece, other, same_text(other))


def compare_words(ours, words):
    grid = Grid(ours)
    for word in words:
        inside = [piece for piece in grid.near(word.box)
                  if all(word.box[i] <= centre(piece.box)[i] <= word.box[i + 2] for i in (0, 1))]
        if not inside:
            continue
        box = [pick(piece.box[i] for piece in inside) for i, pick in enumerate((min, min, max, max))]
        joined = inside[0]._replace(text="".join(piece.text for piece in inside), box=box)
        yield joined, word, judge(joined, word, sorted(folded(joined.text)) == sorted(folded(word.text)))


def compare_file(path, options):
    counts, examples = collections.Counter(), {}
    try:
        with pikepdf.open(path) as pdf:
            turns = [int(page.obj.get("/Rotate", 0)) % 360 for page in pdf.pages[:options.pages]]
    except Exception:  # pikepdf raises many kinds
        return counts, examples
    for index, turn in enumerate(turns):
        try:
            page = json.loads(run(options.pdfhost, "layout", path, str(index), "--characters", "--after",
                                  "ParsingProcessor"), strict=False)
            ours = list(our_characters(page["tree"] or {}))
            if not ours or page["rotation"] != turn:
                continue
            height, theirs = mutool_page(path, index + 1)
            words = list(poppler_words(path, index + 1, height))
        except subprocess.SubprocessError as error:
            print(f"{os.path.basename(path)} page {index}: skipped, {error.cmd[0]} failed", flush=True)
            continue
        counts["pages"] += 1
        for unit, results in (("characters", compare_characters(ours, theirs)), ("words", compare_words(ours, words))):
            for piece, other, verdicts in results:
                counts[unit, piece.font] += 1
                for test, agrees in zip(TESTS, verdicts):
                    counts[unit, piece.font, test] += agrees
                    if not agrees and unit == "characters" and test in ("placed", "text"):
                        examples.setdefault(test, []).append((index, piece, other))
    return counts, examples


def print_table(counts):
    print(f"{counts['pages']} pages".ljust(26) + "count".rjust(8) + "".join(test.rjust(8) for test in TESTS))
    fonts = sorted({key[1] for key in counts if key != "pages"})
    for unit in ("characters", "words"):
        for name, group in [(font, [font]) for font in fonts] + [("all", fonts)]:
            total = sum(counts[unit, font] for font in group)
            shares = (sum(counts[unit, font, test] for font in group) / max(total, 1) for test in TESTS)
            print(f"{unit}, {name}".ljust(26) + f"{total:8}" + "".join(f"{share:8.1%}" for share in shares))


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
                index, ours, theirs = found[len(found) // 2]
                shown = theirs and (theirs.text, [round(edge, 2) for edge in theirs.box])
                print(f"{len(found)} {test} {os.path.basename(path)} page {index}: {tuple(ours[:3])} {shown}")
    print_table(total)


if __name__ == "__main__":
    main()
