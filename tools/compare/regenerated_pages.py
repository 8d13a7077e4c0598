#!/usr/bin/python3
"""Checks that pages whose content is written anew lose nothing.

    script/build dev regenerate_pages
    tools/compare/regenerated_pages.py [--forms] [--keep FOLDER] CORPUS [NAME...]

The first, the middle and the last page of every sound file are parsed, generated again and saved. pdftoppm must
draw them as before, `qpdf --check` may find nothing new, and a second round must give the same content. With
--forms the forms that the pages show are written anew too. Prints what fails, and then exits with 1.
"""

import argparse
import collections
import concurrent.futures
import csv
import io
import os
import re
import shutil
import subprocess
import sys
import tempfile

import numpy as np
from PIL import Image

MOST_DIFFERING_PIXELS = 0.005  # by any amount
SECONDS = 30
LONGEST_SIDE = 3000  # pixels; more is cut off


def run(*command):
    try:
        return subprocess.run(command, capture_output=True, stdin=subprocess.DEVNULL, timeout=SECONDS)
    except subprocess.TimeoutExpired:
        return subprocess.CompletedProcess(command, -1, b"", b"out of time")


def picture(path, page, password):
    number, side = str(page + 1), str(LONGEST_SIDE)
    drawn = run("pdftoppm", "-r", "72", "-f", number, "-l", number, "-W", side, "-H", side,
                "-upw", password, "-opw", password, path)
    return np.asarray(Image.open(io.BytesIO(drawn.stdout))) if drawn.stdout else None


def mupdf_picture(path, page, password):
    drawn = run("mutool", "draw", "-p", password, "-F", "ppm", "-o", "-", path, str(page + 1))
    return np.asarray(Image.open(io.BytesIO(drawn.stdout))) if drawn.stdout else None


def differing_share(before, after):
    return (before != after).any(axis=2).mean() if before is not None and np.shape(after) == before.shape else 1


def complaints(path, password):
    """What qpdf finds wrong, without the file's name and positions; None if it finds nothing."""
    checked = run("qpdf", "--check", "--password=" + password, path)
    if checked.returncode == 0:
        return None
    lines = checked.stderr.decode(errors="replace").replace(path, "").splitlines()
    return {re.sub(r"\d+", "N", line) for line in lines}


def check_file(row, options):
    """Answers (verdict, detail) pairs."""
    original, password, count = os.path.join(options.corpus, row["file"]), row["password"], int(row["pages"])
    pages = sorted({0, count // 2, count - 1})
    with tempfile.TemporaryDirectory() as folder:
        first, second, password_file = (os.path.join(folder, name) for name in ("1.pdf", "2.pdf", "password"))
        with open(password_file, "w") as file:
            file.write(password)
        arguments = [*map(str, pages), "--password-file", password_file] + ["--forms"] * options.forms
        rounds = [run(options.program, *paths, *arguments) for paths in ((original, first), (first, second))]
        if any(done.returncode for done in rounds):
            return [("file failed", (rounds[0].stderr + rounds[1].stderr).decode(errors="replace").strip())]

        found = []
        if faults := complaints(first, password):
            new = faults - (complaints(original, password) or set())
            found.append(("qpdf complains", min(new)) if new else ("ok: qpdf complains as before", ""))
        for page, once, twice in zip(pages, *(done.stdout.splitlines() for done in rounds)):
            if once.endswith(b"refused"):
                found.append(("refused", f"page {page}"))
                continue
            if once != twice:
                found.append(("second round differs", f"page {page}"))
            before, after = picture(original, page, password), picture(first, page, password)
            if before is None:
                found.append(("ok: pdftoppm cannot draw the original", ""))
                continue
            share = differing_share(before, after)
            if share >= MOST_DIFFERING_PIXELS:
                # pdftoppm snaps glyphs and images to pixels, so a shift by a millionth can move a whole line.
                other = differing_share(*(mupdf_picture(path, page, password) for path in (original, first)))
                found.append(("looks different", f"page {page}: {share:.2%} (mupdf: {other:.2%})"))
            else:
                found.append(("ok: nearly the same" if share else "ok: the very same", ""))
        if options.keep and any(detail for _, detail in found):
            shutil.copy(first, os.path.join(options.keep, row["file"]))
            shutil.copy(second, os.path.join(options.keep, row["file"] + ".second"))
        return found


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
    parser.add_argument("corpus")
    parser.add_argument("names", nargs="*")
    parser.add_argument("--forms", action="store_true")
    parser.add_argument("--keep", help="where the saved files of failures go")
    parser.add_argument("--jobs", type=int, default=2)
    parser.add_argument("--program", default="build/dev/bin/regenerate_pages")
    options = parser.parse_args()
    with open(os.path.join(options.corpus, "index.tsv")) as index:
        rows = [row for row in csv.DictReader(index, delimiter="\t", quoting=csv.QUOTE_NONE)
                if row["state"] == "sound" and (not options.names or row["file"] in options.names)]

    totals = collections.Counter()
    with concurrent.futures.ThreadPoolExecutor(options.jobs) as pool:
        for row, found in zip(rows, pool.map(lambda row: check_file(row, options), rows)):
            for verdict, detail in found:
                totals[verdict] += 1
                if not verdict.startswith("ok"):
                    print(f"{row['file']}: {verdict}: {detail}", flush=True)
    for verdict, count in totals.most_common():
        print(f"{count:5} {verdict}")
    return any(not verdict.startswith("ok") for verdict in totals)


if __name__ == "__main__":
    sys.exit(main())
