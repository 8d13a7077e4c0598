#!/usr/bin/python3
"""Checks that a word typed at the head of a paragraph leaves all others of its page as they were.

    script/build dev pdfhost
    tools/compare/typed_words.py [--keep FOLDER] [--jobs 4] CORPUS [NAME...]

On the first page of every sound file with text, `pdfhost play` types a word before the first one of the longest
paragraph that can be edited. As pdftotext reads the saved page, every other word must then stand where it stood, or further down with
all around it, or follow the typed one in its old order. Prints what fails, and then exits with 1.
"""

import argparse
import collections
import concurrent.futures
import csv
import html
import json
import os
import re
import subprocess
import sys
import tempfile
import unicodedata

TYPED = "Zebu"
SAME_PLACE = 1.5  # units
FEWEST_LINES = 2
FEWEST_WORDS = 12
SECONDS = 60

Word = collections.namedtuple("Word", "text left top right bottom")


def run(*command):
    try:
        return subprocess.run(command, capture_output=True, stdin=subprocess.DEVNULL, timeout=SECONDS)
    except subprocess.TimeoutExpired:
        return subprocess.CompletedProcess(command, -1, b"", b"out of time")


def blocks(path):
    """The first page's blocks: lists of lines of words, from the page's top left corner."""
    page = run("pdftotext", "-bbox-layout", "-cropbox", "-l", "1", path, "-").stdout.decode(errors="replace")
    pattern = r'<word xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)</word>'

    def words(line):
        return [Word(unicodedata.normalize("NFKC", html.unescape(w[4])), *map(float, w[:4]))
                for w in re.findall(pattern, line)]
    return [[words(line) for line in block.split("<line ")[1:]] for block in page.split("<block ")[1:]]


def first_word_of_longest_paragraph(page):
    """The word, or None if the page has no paragraph of plain words that run to the right."""
    def is_plain(block):
        heights = [w.bottom - w.top for line in block for w in line]
        letters = "".join(w.text for line in block for w in line)
        return (len(block) >= FEWEST_LINES and len(heights) >= FEWEST_WORDS and max(heights) < 2 * min(heights) and
                sum(c.isascii() and c.isalpha() for c in letters) > 0.7 * len(letters) and
                all(a[0].top < b[0].top for a, b in zip(block, block[1:])))
    plain = [block for block in page if is_plain(block)]
    return max(plain, key=lambda block: sum(map(len, block)))[0][0] if plain else None


def in_reading_order(words):
    """As one text. What a hyphen or slash has parted at a line's end may be joined behind it, and the hyphen may go."""
    rows = []
    for word in sorted(words, key=lambda w: w.bottom):
        if not rows or word.bottom - rows[-1][0].bottom > 0.4 * (word.bottom - word.top):
            rows.append([])
        rows[-1].append(word)
    text = " ".join(w.text for row in rows for w in sorted(row, key=lambda w: w.left))
    return re.sub("([/\u2013\u2014]) ", r"\1", re.sub("[-\u00ad\u2010] ?", "", text)).split()


def in_place(word, words):
    """Those that stand where the word stood and spell it; pdftotext may part letters of a heading. [] if it has gone."""
    pieces = sorted((w for w in words if w.text in word.text and w.left > word.left - SAME_PLACE and w.right < word.right + SAME_PLACE and
                     abs(w.bottom - word.bottom) < max(SAME_PLACE, word.bottom - word.top)), key=lambda w: w.left)
    whole = [w for w in pieces if w.text == word.text and abs(w.bottom - word.bottom) < SAME_PLACE][:1]
    return whole or (pieces if "".join(w.text for w in pieces) == word.text else [])


def ways_down(before, after):
    """How far the text has moved that makes room for the typed word, the most frequent way first."""
    def alone(lines):
        words = [word for line in lines for word in line]
        counts = collections.Counter(word.text for word in words)
        return {word.text: word for word in words if counts[word.text] == 1}
    old, new = alone(before), alone(after)
    ways = collections.Counter(round(new[text].bottom - word.bottom, 1) for text, word in old.items()
                               if text in new and abs(new[text].left - word.left) < SAME_PLACE)
    return [way for way, count in ways.most_common(4) if count > 2] or [0]


def line_without_next_cell(line, left):
    """Where cells stand close, the next one's words count as the end of the line. They stay, and are taken out of `left`."""
    line = sorted(line, key=lambda word: word.left)
    while len(line) > 1:
        same = in_place(line[-1], left)
        if not same:
            break
        line.pop()
        left[:] = [word for word in left if word not in same]
    return line


def compare(before, after):
    """What is wrong with the lines after typing, or an empty text."""
    left, moved = [word for line in after for word in line], []
    ways = ways_down(before, after)
    for line in sorted(before, key=lambda line: -sum(len(word.text) for word in line)):  # a digit may be mistaken
        for way in ways:
            same = [in_place(word._replace(top=word.top + way, bottom=word.bottom + way), left) for word in line]
            if [] not in same:
                left = [w for w in left if not any(w in pieces for pieces in same)]
                break
        else:
            moved += line_without_next_cell(line, left)
    if sum(w.text.count(TYPED) for w in left) != 1:
        return "the typed word is not there once"
    old, new = in_reading_order(moved), [w for w in in_reading_order(left) if w != TYPED]
    if sorted(old) != sorted(new):
        lost, strange = (list((collections.Counter(a) - collections.Counter(b)).elements()) for a, b in ((old, new), (new, old)))
        return f"lost: {' '.join(lost[:6])}; instead: {' '.join(strange[:6])}"
    if old != new:
        place = next(i for i, pair in enumerate(zip(old, new)) if pair[0] != pair[1])
        return f"out of order: {' '.join(new[max(0, place - 1):place + 5])}"
    return ""


def check(host, path, keep):
    """(file, None if nothing can be typed there, or what is wrong)"""
    name = os.path.basename(path)
    page = blocks(path)
    target = first_word_of_longest_paragraph(page)
    info = run("pdfinfo", "-box", path).stdout.decode(errors="replace")
    crop = re.search(r"CropBox: +(\S+) +(\S+) +(\S+) +(\S+)", info)
    if not target or not crop or not re.search(r"Page rot: +0", info):
        return name, None
    left, _, _, top = map(float, crop.groups())
    at = [round(left + target.left + 0.3, 2), round(top - (target.top + target.bottom) / 2, 2)]
    events = [{"do": "tool", "name": "text"}, {"do": "click", "page": 1, "at": at}, {"do": "key", "name": "Home"},
              {"do": "type", "text": TYPED + " "}, {"do": "commit"}]
    with tempfile.TemporaryDirectory() as folder:
        script = os.path.join(folder, "events")
        with open(script, "w", encoding="utf-8") as file:
            file.writelines(json.dumps(event) + "\n" for event in events)
        saved = os.path.join(keep or folder, name)
        played = run(host, "play", path, script, saved)
        if played.returncode != 0:
            return name, f"at {at}: " + (played.stderr.decode(errors="replace").strip().splitlines() or ["failed"])[-1]
        if b'"caret"' not in played.stdout:  # letters that are pictures, or part of a watermark
            return name, None
        wrong = compare([line for b in page for line in b], [line for b in blocks(saved) for line in b])
    return name, f"at {at}, before \"{target.text}\": {wrong}" if wrong else ""


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("corpus")
    parser.add_argument("names", nargs="*", help="parts of file names; all files without them")
    parser.add_argument("--keep", metavar="FOLDER", help="the saved files stay there")
    parser.add_argument("--jobs", type=int, default=4)
    options = parser.parse_args()
    if options.keep:
        os.makedirs(options.keep, exist_ok=True)
    host = os.environ.get("PDFHOST", os.path.join(os.path.dirname(__file__), "../../build/dev/bin/pdfhost"))
    with open(os.path.join(options.corpus, "index.tsv"), encoding="utf-8", newline="") as file:
        rows = [row for row in csv.DictReader(file, delimiter="\t", quoting=csv.QUOTE_NONE)
                if row["state"] == "sound" and "text" in row["exercises"].split() and
                not {"encrypted", "picture-page-with-text"} & set(row["exercises"].split()) and
                (not options.names or any(name in row["file"] for name in options.names))]
    with concurrent.futures.ThreadPoolExecutor(options.jobs) as pool:
        results = list(pool.map(lambda row: check(host, os.path.join(options.corpus, row["file"]), options.keep), rows))
    typed = [(name, wrong) for name, wrong in results if wrong is not None]
    for name, wrong in typed:
        if wrong:
            print(f"{name} {wrong}")
    failed = sum(bool(wrong) for _, wrong in typed)
    print(f"{len(typed)} pages typed into, {failed} with other words than before")
    sys.exit(failed > 0)


if __name__ == "__main__":
    main()
