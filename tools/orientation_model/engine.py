"""The engine's own programs, so that the model learns from, and is judged by, the code that ships."""
import functools
import json
import struct
import subprocess
import tempfile
from pathlib import Path

import numpy as np
from PIL import Image

ROOT = Path(__file__).resolve().parents[2]
SIDE = 416
DESCRIPTION, WEIGHTS = 'orientation.param.bin', 'orientation.model.bin'


@functools.cache
def program(name):
    subprocess.run([ROOT / 'script/build', 'release', name], check=True)
    return ROOT / 'build/release/bin' / name


def count_pages(pdf):
    """0 for a file that the engine does not open."""
    run = subprocess.run([program('pdfhost'), 'info', pdf], stdin=subprocess.DEVNULL, capture_output=True)
    return json.loads(run.stdout)['pages'] if run.returncode == 0 else 0


def render(pdf, page, scale):
    """The picture of a page, counted from 0, or None."""
    with tempfile.TemporaryDirectory() as folder:
        png = Path(folder, 'page.png')
        command = [program('pdfhost'), 'render', pdf, str(page + 1), str(scale), png]
        run = subprocess.run(command, stdin=subprocess.DEVNULL, capture_output=True)
        return Image.open(png).convert('RGB') if run.returncode == 0 else None


class _Probe:
    def __init__(self, *arguments):
        command = [program('orientation_probe'), *arguments]
        self.process = subprocess.Popen(command, stdin=subprocess.PIPE, stdout=subprocess.PIPE)

    def ask(self, picture, count):
        pixels = picture.convert('RGBA').tobytes('raw', 'BGRA')
        self.process.stdin.write(struct.pack('=II', *picture.size) + pixels)
        self.process.stdin.flush()
        answer = self.process.stdout.read(4 * count)
        if len(answer) != 4 * count:
            raise SystemExit('orientation_probe gave no answer')
        return np.frombuffer(answer, np.float32)


class Shrinker(_Probe):
    """Turns a picture of any size into the model's input, as a grey picture."""

    def __init__(self):
        super().__init__('input')

    def __call__(self, picture):
        values = self.ask(picture, SIDE * SIDE * 3).reshape(SIDE, SIDE, 3)
        return Image.fromarray(np.rint(values * 255).astype(np.uint8)).convert('L')


class Runner(_Probe):
    """Gives the four scores of a picture of any size, by the model in a folder."""

    def __init__(self, model):
        super().__init__('scores', model / DESCRIPTION, model / WEIGHTS)

    def __call__(self, picture):
        return self.ask(picture, 4)
