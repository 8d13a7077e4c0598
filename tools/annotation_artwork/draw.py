#!/usr/bin/python3
"""Writes src/pdf/annot/appearance/artwork.inc: the pictures of stamps, notes and file attachments.

Needs the Debian packages python3-fonttools and fonts-noto-cjk. sheet.py shows the result.
"""

import pathlib
import random

import icons
import stamps
from paths import text_of

TARGET = pathlib.Path(__file__).resolve().parents[2] / 'src/pdf/annot/appearance/artwork.inc'
FRAMES = {stamps.SEAL: 'kSeal', stamps.LOW: 'kLowFrame', stamps.HIGH: 'kHighFrame'}


def raw(text):
    return f'R"({text})"'


def first_point(path):
    return path[0][0]


def stamp_lines(rng):
    # The two high frames differ in their place only.
    lines, origins = [], {}
    for box, name in FRAMES.items():
        path = stamps.frame(box, rng)
        origins[box] = first_point(path)
        lines.append(f'constexpr std::string_view {name} = {raw(text_of(path, origin=origins[box]))};\n')
    x, y = origins[stamps.HIGH]
    origins[stamps.HIGHER] = (x, y + stamps.HIGHER[1] - stamps.HIGH[1])

    lines.append('constexpr FramedStamp kFramedStamps[] = {')
    for name, language, colour, box, words in stamps.STAMPS:
        x, y = origins[box]
        frame = FRAMES[stamps.HIGH if box == stamps.HIGHER else box]
        letters = text_of(stamps.word(box, words, rng), origin=(x, y))
        lines.append(f'    {{"{name}", "{language}", k{colour.title()}, {{{x:.2f}f, {y:.2f}f}}, {frame}, {raw(letters)}}},')
    return lines + ['};\n', f'constexpr std::string_view kTick = {raw(text_of(stamps.TICK))};',
                    f'constexpr std::string_view kCross = {raw(text_of(stamps.CROSS))};\n']


def note_lines():
    lines = ['constexpr NoteIcon kNoteIcons[] = {']
    for name in icons.EXTENTS:
        sizes = [[raw(text_of(path)) for path in icons.note(name, size)] for size in (0, 1)]
        lines.append(f'    {{"{name}", {{{", ".join(sizes[0])}}}, {{{", ".join(sizes[1])}}}}},')
    return lines + ['};\n']


def attachment_lines():
    lines = ['constexpr AttachmentIcon kAttachmentIcons[] = {']
    for name, draw in icons.ATTACHMENTS.items():
        before, after = draw()
        lines.append(f'    {{"{name}", {raw(before)}, {raw(after)}}},')
    return lines + ['};']


if __name__ == '__main__':
    rng = random.Random(7)
    content = stamp_lines(rng) + note_lines() + attachment_lines()
    TARGET.write_text('// Made by tools/annotation_artwork/draw.py. Do not edit.\n\n' + '\n'.join(content) + '\n')
