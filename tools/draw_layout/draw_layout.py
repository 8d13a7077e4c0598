#!/usr/bin/python3
"""Draws what the layout engine recognises on a page: a frame around each part, in the colour of its kind.

    draw_layout.py FILE PAGE OUT.png [PDFHOST]

Needs python3-pil, and pdfhost as a release build.
"""
import argparse
import json
import pathlib
import subprocess
import tempfile

from PIL import Image, ImageDraw

SCALE = 1.25
COLOURS = {
    'P': 'royalblue', 'H': 'crimson', 'LI': 'seagreen', 'TOCI': 'olive', 'Caption': 'teal', 'Note': 'teal',
    'Table': 'darkviolet', 'TD': 'plum', 'TH': 'plum', 'Figure': 'darkorange', 'Formula': 'deeppink',
    'Decoration': 'grey', 'Chart': 'darkorange'}
CHARTS = {'axct', 'flwt', 'pict'}


def draw(pen, height, part, inside=None):
    """Only the outermost of nested parts is drawn, but for the cells of a table."""
    kind = 'Chart' if part.get('decoration') in CHARTS else part['kind']
    colour, is_cell = COLOURS.get(kind.rstrip('123456')), kind in ('TD', 'TH')
    if colour and part['box'] and (inside is None or inside == 'Table' and is_cell):
        left, bottom, right, top = (SCALE * value for value in part['box'])
        pen.rectangle([left - 2, height - top - 2, right + 2, height - bottom + 2], outline=colour, width=2)
        if not is_cell:
            width = pen.textlength(kind) + 4
            pen.rectangle([left - 2 - width, height - top - 2, left - 2, height - top + 10], fill=colour)
            pen.text((left - width, height - top - 2), kind, fill='white')
        inside = kind
    for child in part.get('children', []):
        draw(pen, height, child, inside)


def main():
    parser = argparse.ArgumentParser(description=__doc__, usage=argparse.SUPPRESS,
                                     formatter_class=argparse.RawDescriptionHelpFormatter)
    for operand in 'file', 'page', 'out':
        parser.add_argument(operand)
    parser.add_argument('pdfhost', nargs='?',
                        default=pathlib.Path(__file__).parents[2] / 'build/release/bin/pdfhost')
    arguments = parser.parse_args()
    file, page, out, pdfhost = arguments.file, arguments.page, arguments.out, arguments.pdfhost
    # The pages before it tell which heads and feet are repeated.
    output = subprocess.run([pdfhost, 'layout', file, f'1-{page}'], check=True, capture_output=True, text=True).stdout
    tree = json.loads(output[output.rindex('{"page"'):])['tree']
    with tempfile.NamedTemporaryFile(suffix='.png') as rendered:
        subprocess.run([pdfhost, 'render', file, page, str(SCALE), rendered.name], check=True)
        picture = Image.open(rendered.name).convert('RGB')
    draw(ImageDraw.Draw(picture), picture.height, tree)
    picture.quantize(64).save(out, optimize=True)


if __name__ == '__main__':
    main()
