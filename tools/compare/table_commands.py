#!/usr/bin/python3
"""Edits the largest table of many pages, and says on which ones words are lost, covered or leave their cells.

    table_commands.py FILE_OR_FOLDER... [--count N] [--seed N] [--only COMMAND] [--pdfhost PROGRAM] [--keep FOLDER]

Each command runs on a table by itself; then somebody clicks elsewhere, undoes it, clicks, and does it again. Of a folder,
N pages (60) are taken at random. --keep stores the edited files and their pictures. JOBS says how many programs run at
once. Needs pdftotext, mutool, numpy and Pillow.
"""
import argparse
import collections
import html
import json
import os
import pathlib
import random
import re
import subprocess
import tempfile
from concurrent.futures import ThreadPoolExecutor

import numpy
from PIL import Image

PDFHOST = pathlib.Path(__file__).parents[2] / 'build/release/bin/pdfhost'
SCALE = 2
PAGES = 5  # are searched for a table
# What the command is called here, the cells that it selects, and the command. R and C are in the middle of the table.
COMMANDS = {
    'columns even': ('all', {'column-width': 0}),
    'rows even': ('all', {'row-height': 0}),
    'column width': ('column', {'column-width': 1.4}),
    'narrow column': ('column', {'column-width': 0.7}),
    'row height': ('row', {'row-height': 1.5}),
    'row above': ('row', {'row-above': True}),
    'row below': ('row', {'row-below': True}),
    'column left': ('column', {'column-left': True}),
    'column right': ('column', {'column-right': True}),
    'delete rows': ('row', {'delete-rows': True}),
    'delete columns': ('column', {'delete-columns': True}),
    'merge': ('pair', {'merge': True}),
    'split': ('cell', {'split': True}),
    'clear': ('cell', {'clear': True}),
    'clear format': ('all', {'clear-format': True}),
    'colour': ('row', {'colour': '#ffee99'}),
    'borders': ('all', {'borders': 255}),
    'align right': ('column', {'align': 32}),
    'align centre': ('all', {'align': 16}),
    'align middle': ('all', {'align': 2}),
    'padding': ('all', {'padding': [3, 3, 3, 3]}),
    'font size': ('all', {'font-size': 1}),
    'calculate': ('column', {'calculate': 2}),
}

Word = collections.namedtuple('Word', 'text left bottom right top')


def letters_of(text):
    return collections.Counter(re.sub(r'[\W_]', '', text))


def play(pdfhost, file, events, out):
    """Returns the lines that tell of cells, a list for each time that somebody asked."""
    script = out.with_suffix('.txt')
    script.write_text('\n'.join(json.dumps(event) for event in events))
    run = subprocess.run([pdfhost, 'play', file, script, out], capture_output=True, text=True, timeout=120)
    if run.returncode != 0:
        raise RuntimeError(f'ends with {run.returncode}: {run.stderr.strip()[-200:]}')
    answers = [[]]
    for line in run.stdout.splitlines():
        cell = json.loads(line) if line.startswith('{"table"') else None
        if not cell:
            continue
        place = cell['table'], cell['row'], cell['column']
        if answers[-1] and place <= answers[-1][-1]['place']:
            answers.append([])
        answers[-1].append(cell | {'place': place})
    return answers


def words_of(file, page):
    """The words as another program reads them, in the coordinates of the page as shown, from its top left."""
    run = subprocess.run(['pdftotext', '-bbox', '-f', str(page), '-l', str(page), file, '-'], capture_output=True,
                         text=True, errors='replace')
    size = re.search(r'<page width="([\d.]+)" height="([\d.]+)"', run.stdout)
    words = re.findall(r'<word xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)">(.*?)</word>',
                       run.stdout)
    words = [Word(html.unescape(text), float(left), float(top), float(right), float(bottom))
             for left, top, right, bottom, text in words]
    return [word for word in words if re.search(r'\w', word.text)], float(size[1]), float(size[2])


def faults_of(picture, words, width, height):
    """The words that nobody can read: off the page, hidden, or under others."""
    pixels = numpy.asarray(Image.open(picture).convert('RGB')).astype(int)
    faults = collections.defaultdict(list)
    for word in words:
        if word.left < -1 or word.right > width + 1 or word.bottom < -1 or word.top > height + 1:
            faults['off the page'].append(word.text)
            continue
        left, right, top, bottom = (max(round(edge * SCALE), 0)
                                    for edge in (word.left, word.right, word.bottom, word.top))
        part = pixels[top:bottom + 1, left:right + 1].reshape(-1, 3)
        if len(part) and (part.max(axis=0) - part.min(axis=0)).max() < 40:
            faults['hidden'].append(word.text)
    rows = sorted(words, key=lambda word: word.bottom)
    for i, one in enumerate(rows):
        for other in rows[i + 1:]:
            if other.bottom >= one.top:
                break
            across = min(one.right, other.right) - max(one.left, other.left)
            down = min(one.top, other.top) - other.bottom
            least = min(one.top - one.bottom, other.top - other.bottom)
            if across > 1.5 and down > 0.45 * least and one.text != other.text:
                faults['on each other'].append(f'{one.text}/{other.text}')
    return faults


def strays_of(cells, words, height):
    """The letters of cells that stand outside them."""
    strays = []
    for cell in cells:
        left, bottom, right, top = cell['box']
        inside = letters_of(''.join(
            word.text for word in words
            if left - 2 < (word.left + word.right) / 2 < right + 2 and
            bottom - 2 < height - (word.bottom + word.top) / 2 < top + 2))
        missing = letters_of(cell['text']) - inside
        if missing.total() > 0.2 * letters_of(cell['text']).total():
            strays.append(cell['text'][:20])
    return strays


def difference(one, other):
    first, second = (numpy.asarray(Image.open(each).convert('L')).astype(int) for each in (one, other))
    return int((abs(first - second) > 40).sum()) if first.shape == second.shape else first.size


def largest_table(cells):
    by_table = collections.defaultdict(list)
    for cell in cells:
        by_table[cell['table']].append(cell)
    tables = [(len(each), number) for number, each in by_table.items()
              if max(cell['row'] for cell in each) > 2 and max(cell['column'] for cell in each) > 1]
    return by_table[max(tables)[1]] if tables else None


def command_on(table, page, selection, command):
    rows, columns = max(cell['row'] for cell in table), max(cell['column'] for cell in table)
    row, column = (rows + 1) // 2 + 1 if rows > 3 else 2, (columns + 1) // 2
    selected = {'all': [1, 1, rows, columns], 'row': [row, 1, row, columns], 'column': [1, column, rows, column],
                'cell': [row, column, row, column], 'pair': [row, column, row, min(column + 1, columns)]}[selection]
    command = dict(command)
    # A merged cell does not tell how wide or high its column or row is.
    boxes = [cell['box'] for cell in table
             if selected[0] <= cell['row'] <= selected[2] and selected[1] <= cell['column'] <= selected[3]]
    if isinstance(command.get('column-width'), float):
        least = min((right - left for left, _, right, _ in boxes), default=50)
        command['column-width'] = round(least * command['column-width'], 1)
    if isinstance(command.get('row-height'), float):
        least = min((top - bottom for _, bottom, _, top in boxes), default=15)
        command['row-height'] = round(least * command['row-height'], 1)
    if 'font-size' in command:
        command['font-size'] = round(command['font-size'] + table[0]['size'], 1)
    return {'do': 'table', 'page': page, 'table': table[0]['table'], 'cells': selected} | command


def test(pdfhost, file, page, table, name, folder):
    """Returns what is wrong after a command, by kind."""
    out = folder / f'{file.stem}-{page}-{name.replace(" ", "-")}.pdf'
    pictures = [out.with_suffix(f'.{state}.png') for state in ('before', 'edited', 'undone', 'redone')]
    command = command_on(table, page, *COMMANDS[name])
    draw = [{'do': 'draw', 'page': page, 'scale': SCALE, 'to': str(picture)} for picture in pictures]
    cells, click = {'do': 'tables', 'page': page}, {'do': 'click', 'page': page, 'at': [4, 4]}
    try:
        before, *after = play(pdfhost, file, [{'do': 'edit'}, cells, draw[0], command, cells, click, draw[1],
                                              {'do': 'undo'}, draw[2], click, {'do': 'redo'}, draw[3]], out)
    except (RuntimeError, subprocess.TimeoutExpired) as error:
        return {'fails': [str(error)]}
    wrong = {}
    if difference(pictures[0], pictures[2]):
        wrong['undo'] = [f'{difference(pictures[0], pictures[2])} pixels']
    if difference(pictures[1], pictures[3]) > 20:
        wrong['redo'] = [f'{difference(pictures[1], pictures[3])} pixels']
    old, width, height = words_of(file, page)
    new, *_ = words_of(out, page)
    old_faults, new_faults = faults_of(pictures[0], old, width, height), faults_of(pictures[3], new, width, height)
    for kind, faults in new_faults.items():
        if len(faults) > len(old_faults[kind]):
            known = collections.Counter(old_faults[kind])
            wrong[kind] = list((collections.Counter(faults) - known).elements())
    if after:
        strays = collections.Counter(strays_of(after[0], new, height))
        strays -= collections.Counter(strays_of(before, old, height))
        if strays:
            wrong['outside'] = list(strays)
    # What a command takes out or adds is gone from or new in its cells.
    old_letters = letters_of(''.join(word.text for word in old))
    gone = letters_of(''.join(cell['text'] for cell in before))
    gone -= letters_of(''.join(cell['text'] for cell in after[0])) if after else {}
    lost = old_letters - letters_of(''.join(word.text for word in new)) - gone
    if lost.total() > 2:
        wrong['lost'] = [''.join(lost.elements())[:40]]
    return wrong


def letter_sizes(file, page, table):
    run = subprocess.run(['mutool', 'draw', '-F', 'stext', '-o', '-', file, str(page)], capture_output=True, text=True,
                         errors='replace')
    _, height = re.search(r'<page .*?width="([\d.]+)" height="([\d.]+)"', run.stdout).groups()
    left, bottom, right, top = (pick(cell['box'][side] for cell in table)
                                for side, pick in enumerate((min, min, max, max)))
    sizes = []
    for size, letters in re.findall(r'<font [^>]*size="([\d.]+)">(.*?)</font>', run.stdout, re.DOTALL):
        for x, y in re.findall(r' x="([-\d.]+)" y="([-\d.]+)"', letters):
            if left < float(x) < right and bottom < float(height) - float(y) < top:
                sizes.append(float(size))
    return sorted(sizes)


def find_table(pdfhost, file, folder):
    """Returns the first page that has a table of three rows, and that table."""
    out = folder / f'{file.stem}.find.pdf'
    for page in range(1, PAGES + 1):
        try:
            answers = play(pdfhost, file, [{'do': 'edit'}, {'do': 'tables', 'page': page}], out)
        except (RuntimeError, subprocess.TimeoutExpired):
            return None
        table = largest_table(answers[0])
        if table:
            sizes = letter_sizes(file, page, table)
            if sizes:
                table[0]['size'] = sizes[len(sizes) // 2]
                return file, page, table
    return None


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('files', nargs='+', type=pathlib.Path)
    parser.add_argument('--count', type=int, default=60)
    parser.add_argument('--seed', type=int, default=1)
    parser.add_argument('--only', action='append', choices=COMMANDS)
    parser.add_argument('--pdfhost', default=PDFHOST)
    parser.add_argument('--keep', type=pathlib.Path)
    arguments = parser.parse_args()
    files = []
    for each in arguments.files:
        files += sorted(each.glob('*.pdf')) if each.is_dir() else [each]
    random.Random(arguments.seed).shuffle(files)
    with tempfile.TemporaryDirectory() as temporary, ThreadPoolExecutor(int(os.environ.get('JOBS', 4))) as pool:
        folder = arguments.keep or pathlib.Path(temporary)
        folder.mkdir(parents=True, exist_ok=True)
        found = []
        while files and len(found) < arguments.count:
            some, files = files[:16], files[16:]
            found += filter(None, pool.map(lambda file: find_table(arguments.pdfhost, file, folder), some))
        found = found[:arguments.count]
        for name in arguments.only or COMMANDS:
            results = list(pool.map(lambda each: test(arguments.pdfhost, *each, name, folder), found))
            kinds = collections.Counter(kind for wrong in results for kind in wrong)
            print(f'{name}: {sum(map(bool, results))} of {len(found)} wrong',
                  *(f'{kind} {count}' for kind, count in kinds.items()), sep=', ', flush=True)
            for (file, page, _), wrong in sorted(zip(found, results), key=lambda each: each[0][0].name):
                for kind, faults in wrong.items():
                    print(f'    {file.stem} page {page}: {kind}: {len(faults)}: {"; ".join(faults[:4])}')


if __name__ == '__main__':
    main()
