#!/usr/bin/python3
"""Keeps the layout trees of many files, and shows the pages on which two such sets differ.

    layout_trees.py save FOLDER SET [--pages N] [--single] [--only NAME] [--pdfhost PROGRAM]
    layout_trees.py diff OLD_SET NEW_SET [--boxes] [--list] [--only NAME]

`save` writes the trees of the first pages (5) of each PDF in FOLDER and below it, in both editions, as text. A file's
pages are read in a row, or each by itself with --single. `diff` shows the first 60 changed lines of each page that reads
otherwise, blanks aside; --boxes also what only lies elsewhere, --list names and counts alone. JOBS says how many programs
run at once.
"""
import argparse
import difflib
import json
import os
import pathlib
import subprocess
from concurrent.futures import ThreadPoolExecutor

PDFHOST = pathlib.Path(__file__).parents[2] / 'build/release/bin/pdfhost'
SHOWN_APART = {'kind', 'box', 'text', 'children', 'key'}


def lines_of(part, depth=0):
    """One line for each part, indented; its place comes last, behind an @."""
    words = [part['kind']]
    words += [f'{name}={value}' for name, value in part.items() if name not in SHOWN_APART]
    if 'text' in part:
        words.append(json.dumps(part['text'], ensure_ascii=False))
    place = ','.join(f'{edge:.0f}' for edge in part['box'] or [])
    yield '  ' * depth + ' '.join(words) + ' @' + place
    for child in part.get('children', []):
        yield from lines_of(child, depth + 1)


def read_trees(output):
    decoder, position = json.JSONDecoder(), 0
    while position < len(output.rstrip()):
        page, position = decoder.raw_decode(output, position)
        position += 1  # the line end
        yield f"== page {page['page']}"
        if page['tree']:
            yield from lines_of(page['tree'])


def save(arguments):
    def save_one(job):
        path, lite = job
        name = f"{path.stem}.{'lite' if lite else 'full'}"
        info = subprocess.run([arguments.pdfhost, 'info', path], capture_output=True, text=True)
        if info.returncode != 0:
            return
        last = min(json.loads(info.stdout)['pages'], arguments.pages)
        ranges = [str(page) for page in range(1, last + 1)] if arguments.single else [f'1-{last}']
        lines = []
        for pages in ranges:
            run = subprocess.run([arguments.pdfhost, 'layout', path, pages] + ['--lite'] * lite,
                                 capture_output=True, text=True)
            lines += read_trees(run.stdout)
            if run.returncode != 0:
                lines.append('== failed: ' + run.stderr.strip())
        (arguments.set / name).write_text('\n'.join(lines) + '\n')

    arguments.set.mkdir(parents=True, exist_ok=True)
    paths = [path for path in sorted(arguments.folder.rglob('*.pdf')) if arguments.only in path.name]
    with ThreadPoolExecutor(int(os.environ.get('JOBS', os.cpu_count()))) as pool:
        list(pool.map(save_one, [(path, lite) for path in paths for lite in (False, True)]))


def pages_of(path, with_places):
    pages, page = {}, None
    for line in path.read_text().splitlines() if path.exists() else []:
        if line.startswith('== '):
            page = pages.setdefault(line, [])
        else:
            page.append(line if with_places else line.rsplit(' @', 1)[0])
    return pages


def without_blanks(line):
    head, quote, text = line.partition('"')
    return head + quote + text.replace(' ', '')


def diff(arguments):
    count = 0
    for path in sorted(arguments.folder.iterdir()):
        if arguments.only not in path.name:
            continue
        new_pages = pages_of(arguments.set / path.name, arguments.boxes)
        for page, old in pages_of(path, arguments.boxes).items():
            new = new_pages.get(page, [])
            shown = {without_blanks(line): line for line in old + new}
            old, new = [[without_blanks(line) for line in lines] for lines in (old, new)]
            if old == new:
                continue
            changes = list(difflib.unified_diff(old, new, lineterm='', n=2))[2:]
            changes = [line[0] + shown.get(line[1:], line[1:]) for line in changes]
            changed = sum(line[0] in '+-' for line in changes)
            print(f'{path.name} {page[3:]}: {changed} lines')
            count += 1
            if not arguments.list:
                print('\n'.join(line[:200] for line in changes[:60]))
    print(f'{count} pages differ')


def main():
    parser = argparse.ArgumentParser(description=__doc__, usage=argparse.SUPPRESS,
                                     formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('action', choices=['save', 'diff'])
    parser.add_argument('folder', type=pathlib.Path)
    parser.add_argument('set', type=pathlib.Path)
    parser.add_argument('--pages', type=int, default=5)
    parser.add_argument('--only', default='')
    parser.add_argument('--pdfhost', default=PDFHOST)
    for switch in '--single', '--boxes', '--list':
        parser.add_argument(switch, action='store_true')
    arguments = parser.parse_args()
    (save if arguments.action == 'save' else diff)(arguments)


if __name__ == '__main__':
    main()
