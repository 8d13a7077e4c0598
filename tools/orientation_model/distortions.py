"""What scanners and chance do to a page. All take and give grey pictures."""
import io

import numpy as np
from PIL import Image, ImageFilter


def _from_values(values):
    return Image.fromarray(np.rint(np.clip(values, 0, 1) * 255).astype(np.uint8))


def _values(picture):
    return np.asarray(picture, np.float32) / 255


def _through_jpeg(picture, random):
    file = io.BytesIO()
    picture.save(file, 'JPEG', quality=int(random.integers(20, 76)))
    return Image.open(file)


def _uneven_light(picture, random):
    across, down = (np.linspace(-1, 1, size) * random.uniform(-0.2, 0.2) for size in picture.size)
    return _from_values(_values(picture) * (1 + across[None] + down[:, None]))


def _noise(picture, random):
    values = _values(picture)
    return _from_values(values + random.normal(0, random.uniform(0.01, 0.06), values.shape))


def _blur(picture, random):
    return picture.filter(ImageFilter.GaussianBlur(random.uniform(0.2, 0.8)))


def _sharpen(picture, random):
    return picture.filter(ImageFilter.UnsharpMask(1, int(random.integers(30, 150)), 0))


def _gamma(picture, random):
    return _from_values(_values(picture) ** np.exp(random.uniform(-0.8, 0.9)))


def _low_contrast(picture, random):
    black, white = random.uniform(0, 0.4), random.uniform(0.6, 1)
    return _from_values(black + _values(picture) * (white - black))


def _low_resolution(picture, random):
    side = int(picture.width * random.uniform(0.55, 0.9))
    return picture.resize((side, side), Image.BOX).resize(picture.size, Image.BILINEAR)


def _negative(picture, _):
    return _from_values(1 - _values(picture))


# In the order in which they happen, each with its chance.
_DAMAGES = [(0.07, _low_resolution), (0.15, _blur), (0.1, _sharpen), (0.4, _gamma), (0.4, _low_contrast),
            (0.15, _uneven_light), (0.06, _negative), (0.22, _noise), (0.08, _through_jpeg)]


def damaged(picture, random):
    for chance, damage in _DAMAGES:
        if random.random() < chance:
            picture = damage(picture, random)
    return picture


def scanned(picture, random):
    """For a page at a scanner's resolution, before it is shrunk."""
    picture = picture.rotate(random.normal(0, 0.8), Image.BICUBIC, fillcolor=255)
    for damage in (_blur, _gamma, _uneven_light, _noise, _through_jpeg):
        picture = damage(picture, random)
    return picture


def _window(picture, size, centre, zoom, degrees):
    cos, sin = np.cos(np.radians(degrees)) / zoom, np.sin(np.radians(degrees)) / zoom
    matrix = (cos, sin, centre[0] - (cos + sin) * size / 2, -sin, cos, centre[1] + (sin - cos) * size / 2)
    return picture.transform((size, size), Image.AFFINE, matrix, Image.BILINEAR, fillcolor=255)


def training_view(picture, size, gentle_share, random):
    """A square of `size` pixels from a page. A gentle one is nearly what the engine would see."""
    gentle = random.random() < gentle_share
    zoom = random.uniform(0.96, 1.03) if gentle else random.uniform(0.75, 1.9 if random.random() < 0.25 else 1.12)
    degrees = random.normal(0, 0.25 if gentle else 1.2)
    reach = max(0, picture.width - size / zoom) / 2 + 10

    # Of a few places the busiest: an empty margin says nothing about the turn.
    centres = picture.width / 2 + random.uniform(-reach, reach, (3, 2))
    views = [_window(picture, size, centre, zoom, degrees) for centre in centres]
    view = max(views, key=lambda candidate: np.asarray(candidate)[::4, ::4].std())
    return view if gentle else damaged(view, random)
