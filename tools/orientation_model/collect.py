#!/usr/bin/python3
"""Makes a page set from a folder of PDF files and page images, all of which must be upright."""
import argparse
from pathlib import Path

import numpy as np
from PIL import Image

import distortions
import engine
import pages

IMAGE_ENDINGS = {'.png', '.jpg', '.jpeg', '.tif', '.tiff'}
SCANNED_SHARE = 0.25
CLASSIFIER_SCALE, SCANNER_SCALE = 0.5, 2
LEAST_CONTRAST = 2  # a page whose grey values spread less than this is blank


def pictures_of(file, most_pages, random):
    """Pairs of a picture and its look."""
    if file.suffix.lower() in IMAGE_ENDINGS:
        yield Image.open(file), 'clean'
    elif file.suffix.lower() == '.pdf':
        for page in random.permutation(engine.count_pages(file))[:most_pages]:
            scanned = random.random() < SCANNED_SHARE
            if picture := engine.render(file, page, SCANNER_SCALE if scanned else CLASSIFIER_SCALE):
                yield (distortions.scanned(picture.convert('L'), random), 'scan-sim') if scanned else (picture, 'clean')


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument('documents', type=Path)
    parser.add_argument('page_set', type=Path, help='a new folder')
    parser.add_argument('--most-pages', type=int, default=8, help='of one document')
    parser.add_argument('--script', default='unknown', help='what these are written in, such as latin or arabic')
    options = parser.parse_args()

    options.page_set.mkdir(parents=True)
    shrink, random, collected = engine.Shrinker(), np.random.default_rng(0), []
    for file in sorted(options.documents.rglob('*')):
        document = str(file.relative_to(options.documents))
        for picture, look in pictures_of(file, options.most_pages, random):
            picture = shrink(picture)
            if np.asarray(picture).std() < LEAST_CONTRAST:
                continue
            name = f'{len(collected):06}.png'
            picture.save(options.page_set / name)
            collected.append(pages.Page(name, document, 'unknown', options.script, pages.split_of(document), look,
                                        options.documents.resolve().name))
    pages.write_index(options.page_set, collected)
    print(f'{len(collected)} pages in {options.page_set}')


if __name__ == '__main__':
    main()
