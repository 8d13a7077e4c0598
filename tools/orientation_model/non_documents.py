"""Made-up pictures without writing. No turn of them is the right one, and the network must learn to say so:
having seen only documents, it is sure of photographs and drawings without reason."""
import numpy as np
from PIL import Image, ImageDraw, ImageFilter

import distortions
import engine
import pages

PAPER_SHAPES = (0.707, 0.773, 0.75, 1)  # the shorter side by the longer one


def _log_uniform(low, high, random):
    return np.exp(random.uniform(np.log(low), np.log(high)))


def _tone(random):
    return int(np.clip(random.uniform(-50, 280), 0, 255))


def _paper(size, random):
    return Image.new('L', size, 255 if random.random() < 0.75 else _tone(random))


def _in_tones(values, random):
    """Spreads any values between two tones."""
    shares = (values - values.min()) / (np.ptp(values) + 1e-6)
    first, last = _tone(random), _tone(random)
    return Image.fromarray(np.uint8(first + shares * (last - first)))


def _waves(size, random):
    """Noise with detail at every scale, as in nature; often drawn out in one direction."""
    down, across = np.fft.fftfreq(size[1])[:, None], np.fft.rfftfreq(size[0])
    frequency = np.hypot(down, across * _log_uniform(0.3, 3, random)) + 1 / max(size)
    spectrum = random.normal(size=(*frequency.shape, 2)) @ [1, 1j] / frequency ** random.uniform(0.6, 2.2)
    values = np.fft.irfft2(spectrum, size[::-1])
    return values / (values.std() + 1e-6)


def _draw_shape(pen, centre, radius, fill, outline, width, random):
    reach = radius * np.array([1, 1 if random.random() < 0.4 else _log_uniform(0.15, 3, random)])
    box = [*(centre - reach), *(centre + reach)]
    corners = centre + reach * random.uniform(-1, 1, (random.integers(3, 8), 2))
    match random.integers(7):
        case 0 | 1:
            pen.rectangle(box, fill, outline, width)
        case 2 | 3:
            pen.ellipse(box, fill, outline, width)
        case 4:
            pen.polygon(list(corners.flat), fill, outline)
        case 5:
            pen.line(list(corners[:random.integers(2, 6)].flat), outline or fill or 0, width)
        case 6:
            pen.arc(box, *random.uniform(0, 360, 2), outline or fill or 0, width)


def _pen_style(random):
    """Fill, outline and line width."""
    fill, outline = [(_tone(random), None), (None, _tone(random) // 2), (_tone(random), 0)][random.integers(3)]
    return fill, outline, round(_log_uniform(1, 8, random))


def _drawing(size, random):
    """From one small mark on an empty page to a tangle."""
    picture, style = _paper(size, random), _pen_style(random)
    pen, largest = ImageDraw.Draw(picture), _log_uniform(0.08, 0.6, random) * max(size)
    for _ in range(int(_log_uniform(1, 80, random))):
        style = style if random.random() < 0.6 else _pen_style(random)
        _draw_shape(pen, random.uniform(0.1, 0.9, 2) * size, largest * _log_uniform(0.1, 1, random), *style, random)
    return picture


def _photograph(size, random):
    """Things of all sizes that hide each other, with grain and uneven light on them."""
    picture = _gradient(size, random)
    pen = ImageDraw.Draw(picture)
    radii = max(size) * (0.004 + 0.3 * random.random(int(_log_uniform(5, 400, random))) ** 5)
    for radius in np.sort(radii)[::-1]:
        _draw_shape(pen, random.random(2) * size, radius, int(random.integers(256)), None, 2, random)
    values = np.asarray(picture.filter(ImageFilter.GaussianBlur(_log_uniform(0.3, 3, random))), np.float32)
    grain = _waves(size, random) * random.uniform(0, 50) * np.roll(values, size[1] // 3, 0) / 128
    return Image.fromarray(np.uint8(np.clip(values * random.uniform(0.5, 1) + grain + random.uniform(0, 60), 0, 255)))


def _gradient(size, random):
    down, across = np.ogrid[:size[1], :size[0]]
    down, across = down / max(size) - random.random(), across / max(size) - random.random()
    distance = [down + 0 * across, down * random.normal() + across, np.hypot(down, across)][random.integers(3)]
    return _in_tones(np.sin(distance * _log_uniform(1, 20, random)), random)


def _texture(size, random):
    """Clouds, blots or contour lines."""
    values = _waves(size, random)
    bend = [values, np.tanh(8 * (values - random.normal())), np.abs(values) ** 0.4, np.sin(4 * values)]
    return _in_tones(bend[random.integers(len(bend))], random)


def _tiles(size, random):
    side = int(_log_uniform(6, 120, random))
    tile = np.asarray(_motif((side, side), random))
    return Image.fromarray(np.tile(tile, (size[1] // side + 1, size[0] // side + 1))[:size[1], :size[0]])


def _motif(size, random):
    return random.choice([_drawing, _photograph, _gradient, _texture], p=[0.4, 0.35, 0.1, 0.15])(size, random)


def _plates(size, random):
    """One picture somewhere on the paper, or several in rows and columns."""
    picture = _paper(size, random)
    counts = (1, 1) if random.random() < 0.5 else random.integers(1, 5, 2)
    step = np.array(size) * random.uniform(0.2, 1, 2) / counts
    corner = (size - step * counts) * random.choice([0, 0.1, 0.5, 0.9, 1, random.random()], 2)
    plate_size = tuple(np.maximum(step * random.uniform(0.7, 1), 4).astype(int))
    plate = _motif(plate_size, random)
    for place in np.ndindex(*counts):
        picture.paste(plate, tuple((corner + step * place).astype(int)))
        plate = plate if random.random() < 0.5 else _motif(plate_size, random)
    return picture


def make(side, random):
    """A grey square of `side` pixels, as the engine would show it: a sheet in any turn, padded with white."""
    # Small sheets arrive blurred; large ones with lines finer than a pixel.
    height = int(engine.SIDE * random.choice([0.2, 0.4, 0.7, 1, 1.5], p=[0.07, 0.13, 0.15, 0.4, 0.25]))
    width = int(height * random.choice([*PAPER_SHAPES, random.uniform(0.3, 1)]))
    sheet = random.choice([_motif, _plates, _tiles], p=[0.55, 0.39, 0.06])((width, height), random)

    square = Image.new('L', (height, height), 255)
    square.paste(sheet, ((height - width) // 2, 0))
    square = pages.turned(square, int(random.integers(4))).resize((side, side), Image.BILINEAR)
    return distortions.damaged(square, random) if random.random() < 0.3 else square
