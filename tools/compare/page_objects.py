#!/usr/bin/python3
"""Compares `pdfhost objects` with `mutool draw -F trace`, page by page.

    tools/compare/page_objects.py [--pages N] [--pdfhost PROGRAM] FILE...

Both lists are flattened into fills, strokes, single glyphs, images and shadings, which must agree in number,
order and kind, in their path points and in their glyph origins. Prints the first difference of each page that
has one, and exits with 1 if there was any. Needs python3-pikepdf.
"""

import argparse
import collections
import concurrent.futures
import decimal
import json
import os
import re
import subprocess
import sys
import tempfile

import pikepdf

PATH_TOLERANCE = 0.01
GLYPH_TOLERANCE = 0.05
MUTOOL_SECONDS = 10
FLOAT_PRECISION = 1e-6  # far from the page, single precision is coarser than the tolerances

Mark = collections.namedtuple("Mark", "kind points")

# mutool shows a pattern fill as a clip and the pattern's content. Every pattern is therefore replaced by this
# shading, by which such a clip can be told from a real one.
MARKER_START = "1234 4321"
MARKER_PATTERN = (b"<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceGray/Coords[%s 0 0]"
                  b"/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>" % MARKER_START.encode())


def truncate_widths(widths):
    """Our glyph widths are truncated to whole thousandths and mutool's rounded, which adds up along a line."""
    for i, width in enumerate(widths):
        if isinstance(width, pikepdf.Array):
            truncate_widths(width)
        elif isinstance(width, decimal.Decimal):
            widths[i] = int(width)


def simplify(value, marker):
    """Takes out of a direct object what mutool would draw besides the page's own objects."""
    if isinstance(value, pikepdf.Array):
        children = list(value)
    elif isinstance(value, (pikepdf.Dictionary, pikepdf.Stream)):
        for key in ("/Annots", "/OCProperties", "/OC", "/UserUnit", "/Rotate"):
            if key in value:
                del value[key]
        if isinstance(value.get("/SMask"), pikepdf.Dictionary):
            del value["/SMask"]
        if isinstance(value.get("/Pattern"), pikepdf.Dictionary):
            value["/Pattern"] = pikepdf.Dictionary({name: marker for name in value["/Pattern"].keys()})
        for key in ("/Widths", "/W"):
            if isinstance(value.get(key), pikepdf.Array) and "/BaseFont" in value:
                truncate_widths(value[key])
        children = [value[key] for key in value.keys()]
    else:
        return
    for child in children:
        if isinstance(child, pikepdf.Object) and not child.is_indirect:
            simplify(child, marker)


def write_simplified(path, copy, count):
    """Writes some pages, evenly spread, and answers their indices."""
    with pikepdf.open(path) as pdf:
        total = len(pdf.pages)
        indices = sorted({i * total // count for i in range(count)}) if total else []
        marker = pdf.make_indirect(pikepdf.Object.parse(MARKER_PATTERN))
        for value in pdf.objects:
            simplify(value, marker)
        pdf.save(copy, compress_streams=False, stream_decode_level=pikepdf.StreamDecodeLevel.none)
        return indices


def near(a, b, tolerance):
    return all(abs(p - q) <= tolerance + FLOAT_PRECISION * abs(p) for p, q in zip(a, b))


def outline(figures):
    """The points of a path without what the two programs write differently: repeats, closings, lone points."""
    points = []
    for figure in figures:
        kept = figure[:1]
        for point in figure[1:]:
            if not near(point, kept[-1], PATH_TOLERANCE / 100):
                kept.append(point)
        if len(kept) > 1 and near(kept[-1], kept[0], PATH_TOLERANCE / 100):
            kept.pop()
        if len(kept) > 1:
            points += kept
    return points


def our_marks(pdfhost, path, index):
    run = subprocess.run([pdfhost, "objects", path, str(index + 1)], capture_output=True, check=True)
    for line in run.stdout.splitlines():
        entry = json.loads(line)
        if entry["kind"] == "text":
            yield from (Mark("glyph", [origin]) for origin in entry["glyphs"])
        elif entry["kind"] == "path":
            figures = []
            for letter, point in zip(entry["ops"].replace("h", ""), entry["points"]):
                if letter == "m":
                    figures.append([])
                figures[-1].append(point)
            yield from (Mark(kind, outline(figures)) for kind in ("fill", "stroke") if entry[kind])
        elif entry["kind"] != "form":
            yield Mark(entry["kind"], [])


def trace_elements(path, index):
    """The drawing calls as (tag, attributes, inner elements). The trace is not always well-formed XML."""
    command = ["mutool", "draw", "-q", "-D", "-F", "trace", path, str(index + 1)]  # -D keeps blank texts
    trace = subprocess.run(command, capture_output=True, timeout=MUTOOL_SECONDS)
    elements = []
    for tag, rest in re.findall(r"^\s*<(\w+)(.*)", trace.stdout.decode(errors="replace"), re.MULTILINE):
        attributes = dict(re.findall(r'(\w+)="([^"]*)"', rest))
        if tag in ("moveto", "lineto", "curveto", "g"):
            elements[-1][2].append((tag, attributes))
        elif re.match("(fill|stroke|clip|ignore)_", tag):
            elements.append((tag, attributes, []))
    return elements


def their_marks(path, index, page_box):
    def place(call, attributes, suffix=""):
        a, b, c, d, e, f = map(float, call["transform"].split())
        x, y = float(attributes["x" + suffix]), float(attributes["y" + suffix])
        return (a * x + c * y + e + page_box[0], page_box[3] - (b * x + d * y + f))

    def is_marker(element):
        return element[0] == "fill_shade" and element[1].get("start") == MARKER_START

    elements = trace_elements(path, index)
    for i, (tag, call, inner) in enumerate(elements):
        has_pattern = i + 1 < len(elements) and is_marker(elements[i + 1])
        if tag.endswith("_text"):
            # Text that is filled, stroked and clipped with comes up to three times.
            before = [e for e in elements[max(i - 2, 0):i] if not is_marker(e)][-1:]
            if not any(e[0] != tag and e[2] == inner for e in before):
                yield from (Mark("glyph", [place(call, glyph)]) for _, glyph in inner if "glyph" in glyph)
        elif tag in ("fill_path", "stroke_path") or (tag.endswith("_path") and has_pattern):
            figures = []
            for segment, attributes in inner:
                if segment == "moveto":
                    figures.append([])
                figures[-1] += [place(call, attributes, n) for n in ("123" if segment == "curveto" else [""])]
            yield Mark("stroke" if "stroke" in tag else "fill", outline(figures))
        elif tag in ("fill_image", "fill_image_mask") or (tag == "clip_image_mask" and has_pattern):
            yield Mark("image", [])
        elif tag == "fill_shade" and not is_marker(elements[i]):
            yield Mark("shading", [])


def first_difference(ours, theirs):
    ours, theirs = ([m for m in marks if m.points or m.kind in ("image", "shading")] for marks in (ours, theirs))
    for number, (our, their) in enumerate(zip(ours, theirs)):
        if our.kind != their.kind or len(our.points) != len(their.points):
            return (f"mark {number}: {our.kind} of {len(our.points)} points against "
                    f"{their.kind} of {len(their.points)}")
        for a, b in zip(our.points, their.points):
            if not near(a, b, GLYPH_TOLERANCE if our.kind == "glyph" else PATH_TOLERANCE):
                return f"mark {number}: {our.kind} at ({a[0]:.3f}, {a[1]:.3f}) against ({b[0]:.3f}, {b[1]:.3f})"
    return None if len(ours) == len(theirs) else f"{len(ours)} marks against {len(theirs)}"


def compare_file(path, options):
    """A (page index, difference or None) for each page compared."""
    with tempfile.TemporaryDirectory() as folder:
        copy = os.path.join(folder, "simplified.pdf")
        try:
            indices = write_simplified(path, copy, options.pages)
        except Exception as error:  # pikepdf raises many kinds
            print(f"{os.path.basename(path)}: skipped, {str(error)[-80:]}")
            return []
        info = subprocess.run([options.pdfhost, "info", copy], capture_output=True)
        results = []
        for index in indices:
            try:
                info.check_returncode()
                theirs = their_marks(copy, index, json.loads(info.stdout)["boxes"][index])
                results.append((index, first_difference(our_marks(options.pdfhost, copy, index), theirs)))
            except subprocess.TimeoutExpired:
                print(f"{os.path.basename(path)} page {index + 1}: skipped, mutool does not end", flush=True)
            except subprocess.CalledProcessError as error:
                results.append((index, f"pdfhost failed: {error.stderr.decode(errors='replace').strip()}"))
        return results


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
    parser.add_argument("files", nargs="+")
    parser.add_argument("--pages", type=int, default=3, help="how many pages of each file")
    parser.add_argument("--pdfhost", default="build/dev/bin/pdfhost")
    parser.add_argument("--jobs", type=int, default=4)
    options = parser.parse_args()

    compared = different = 0
    with concurrent.futures.ProcessPoolExecutor(options.jobs) as pool:
        for path, results in zip(options.files, pool.map(compare_file, options.files, [options] * len(options.files))):
            for index, difference in results:
                compared += 1
                if difference:
                    different += 1
                    print(f"{os.path.basename(path)} page {index + 1}: {difference}", flush=True)
    print(f"{compared - different} of {compared} pages agree")
    return 1 if different else 0


if __name__ == "__main__":
    sys.exit(main())
