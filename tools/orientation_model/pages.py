"""A page set: a folder of upright grey pictures, 416 by 416, listed in its index.csv."""
import csv
import hashlib
from dataclasses import astuple, dataclass, fields
from pathlib import Path

from PIL import Image

TURNS = range(4)


@dataclass
class Page:
    file: Path
    document: str
    kind: str
    script: str
    split: str  # train, val or test
    look: str  # clean or scan-sim
    source: str

    def picture(self):
        return Image.open(self.file).convert('L')


def turned(picture, turns):
    """Class k is a page that looks turned clockwise by k quarter turns."""
    return picture.rotate(-90 * turns, expand=True)


def split_of(document):
    """Whole documents are held out: two pages of one are too alike to test with."""
    percentile = int(hashlib.md5(('s' + document).encode()).hexdigest()[:6], 16) % 100
    return 'test' if percentile < 9 else 'val' if percentile < 12 else 'train'


def read(folders, split):
    pages = []
    for folder in folders:
        with open(folder / 'index.csv', newline='') as index:
            pages += [Page(**{**row, 'file': folder / row['file']}) for row in csv.DictReader(index)]
    chosen = [page for page in pages if page.split == split]
    if not chosen:
        raise SystemExit(f'no "{split}" pages in these sets')
    return chosen


def write_index(folder, pages):
    with open(folder / 'index.csv', 'w', newline='') as index:
        csv.writer(index).writerows([[field.name for field in fields(Page)], *map(astuple, pages)])
