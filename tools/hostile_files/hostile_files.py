#!/usr/bin/python3
"""Makes small files that ask for endless work or memory, and checks that pdfhost gets over each in time.

usage: hostile_files.py FOLDER [PDFHOST [PATTERN]]

Writes the files into FOLDER, where they also serve as seeds for the fuzzers. With PDFHOST, runs every verb
on those whose names match PATTERN and marks runs that crash, or take more than 5 s of CPU or 1 GiB.
"""
import argparse
import os
import re
import resource
import subprocess
import sys
import tempfile
import zlib

SECONDS, MEBIBYTES = 5, 1024
GIVE_UP_SECONDS, GIVE_UP_BYTES = 12, 3 << 30
VERBS = ('render {0} 1 1 {1}', 'text {0} 1', 'layout {0} 1', 'scan {0}')
EVENTS = {  # each is played by itself, and the result saved
    'rewrite': '{"do": "rewrite", "page": 1}',
    'tables': '{"do": "tables", "page": 1}',
    'change': '{"do": "change", "page": 1, "what": "path", "move": [5, 5]}',
    'stamp': '{"do": "stamp", "kind": "header", "text": ".", "margin": 3}',
    'click': '{"do": "click", "page": 1, "at": [99, 99]}',
    'draw': '{"do": "draw", "page": 1, "to": "/dev/null"}',
}

FILL = b'0 0 612 792 re f '
SLANT = b'0 0 m 612 9 l 600 792 l 9 780 l '
PAINT = b'/Pattern cs /P scn ' + FILL
DOTS = b'1 1 1 1 re f '
GRADIENT = '<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 600 9]/Function<</FunctionType 2/Domain[0 1]/N 1>>>>'


def stream(entries, data):
    if len(data) > 2000:
        entries, data = entries + '/Filter/FlateDecode', zlib.compress(data, 1)
    return f'<<{entries}/Length {len(data)}>>stream\n'.encode() + data + b'\nendstream'


def form(data, entries=''):
    return stream('/Subtype/Form/BBox[0 0 612 792]' + entries, data)


def tile(data, entries='/BBox[0 0 612 792]/XStep 612/YStep 792'):
    return stream('/PatternType 1/PaintType 1/TilingType 1' + entries, data)


def image(side):
    return stream(f'/Subtype/Image/Width {side}/Height {side}/BitsPerComponent 8/ColorSpace/DeviceGray',
                  bytes(side * side))


def mask(number):
    return f'<</SMask<</S/Luminosity/G {number} 0 R>>>>'


def type3(number):
    """A font whose 200 glyphs are all that stream."""
    names = [f'/g{code}' for code in range(200)]
    glyphs = ''.join(f'{name} {number} 0 R' for name in names)
    return (f'<</Subtype/Type3/FontMatrix[.001 0 0 .001 0 0]/FontBBox[0 0 1000 1000]'
            f'/Encoding<</Differences[0{"".join(names)}]>>/CharProcs<<{glyphs}>>>>')


def pdf(content, resources='', objects=(), page=''):
    """One page. `objects` are numbered from 5; /F is Helvetica unless the resources name fonts."""
    if '/Font' not in resources:
        resources += '/Font<</F<</Subtype/Type1/BaseFont/Helvetica>>>>'
    if '/MediaBox' not in page:
        page += '/MediaBox[0 0 612 792]'
    bodies = ['<</Type/Catalog/Pages 2 0 R>>', '<</Type/Pages/Count 1/Kids[3 0 R]>>',
              f'<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<<{resources}>>{page}>>',
              stream('', content), *objects]
    file, table = b'%PDF-1.7\n', f'xref\n0 {len(bodies) + 1}\n0000000000 65535 f \n'
    for number, body in enumerate(bodies, 1):
        table += f'{len(file):010} 00000 n \n'
        file += b'%d 0 obj\n%s\nendobj\n' % (number, body.encode() if isinstance(body, str) else body)
    return file + f'{table}trailer<</Size {len(bodies) + 1}/Root 1 0 R>>\nstartxref\n{len(file)}\n%%EOF'.encode()


def annotations(count):
    return '/Annots[' + '<</Subtype/Stamp/Rect[0 0 612 792]/AP<</N 5 0 R>>>>' * count + ']'


def chain(make, resources, content):
    """Objects 5 to 28, each of which uses the next ten times."""
    return [make(content * 10, '/Resources<<' + resources(number + 1) + '>>') for number in range(5, 29)]


def many_fonts(count, entries):
    """Resources with that many fonts, and text in each of them; `entries` may contain # for the number."""
    fonts = ''.join(f'/F{i}<<{entries.replace("#", str(i))}>>' for i in range(count))
    return b'BT ' + numbered(b'/F# 9 Tf (a) Tj ', count) + b'ET', f'/Font<<{fonts}>>'


def many_pages(count, content, resources='', objects=()):
    """The same page again and again, each with a dictionary of its own. `objects` are numbered from 5."""
    first = 5 + len(objects)
    page = f'<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<<{resources}>>>>'
    file = pdf(content, '', [*objects, *[page] * count])
    kids = ' '.join(f'{first + i} 0 R' for i in range(count))
    return file.replace(b'/Count 1/Kids[3 0 R]', f'/Count {count}/Kids[{kids}]'.encode())  # found by repairing


def numbered(pattern, count):
    return b''.join(pattern.replace(b'#', b'%d' % i) for i in range(count))


def jbig2(side):
    """A region far larger than its image, spelt in a few bytes."""
    size = side.to_bytes(4, 'big')
    region = size + size + bytes(9) + b'\0\3\xff\xfd\xff\2\xfe\xfe\xfe' + b'\x5a' * 99
    data = bytes(4) + b'\x26\0\1' + len(region).to_bytes(4, 'big') + region
    return stream('/Subtype/Image/Width 200/Height 150/BitsPerComponent 1/ColorSpace/DeviceGray'
                  '/Filter/JBIG2Decode', data)


def cases():
    forms = lambda number: f'/XObject<</X {number} 0 R>>'
    patterns = lambda number: f'/Pattern<</P {number} 0 R>>'
    masks = lambda number: f'/ExtGState<</M{mask(number)}>>'
    page_tile = lambda data, entries: tile(data, '/BBox[0 0 612 792]/XStep 612/YStep 792' + entries)
    all_glyphs = b'BT /T 9 Tf 9 9 Td <' + bytes(range(200)).hex().encode() + b'> Tj ET'
    line = b'(' + b'W' * 60 + b') Tj '
    blanks = b'0 g ' * 8_000_000
    sines = b'{ mul ' + b'977 mul sin ' * 20_000 + b'}'
    slow_function = stream('/FunctionType 4/Domain[0 1 0 1]/Range[0 1]', sines)
    slow_shading = '/Shading<</S<</ShadingType 1/ColorSpace/DeviceGray/Matrix[612 0 0 792 0 0]/Function 5 0 R>>>>'
    composite = '/Subtype/Type0/BaseFont/X/Encoding %s/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/X%s>>]'
    padding = bytes(200 << 20)
    spaces = lambda kind, count: '/ColorSpace<<' + ''.join(f'/C{i}[{kind} {5 + i} 0 R]' for i in range(count)) + '>>'
    return {
        'form_chain': pdf(b'/X Do', forms(5), chain(form, forms, FILL + b'/X Do ')),
        'group_chain': pdf(b'/X Do', forms(5), chain(
            lambda data, entries: form(data, '/Group<</S/Transparency/K true>>' + entries), forms, b'/X Do ')),
        'pattern_chain': pdf(PAINT, patterns(5), chain(page_tile, patterns, PAINT)),
        'mask_chain': pdf(b'/M gs ' + FILL, masks(5), chain(form, masks, b'/M gs 1 g ' + FILL)),
        'form_in_itself': pdf(b'/X Do', forms(5), [form(b'/X Do ' * 20)]),
        'pattern_in_itself': pdf(PAINT, patterns(5), [page_tile(PAINT * 20, f'/Resources<<{patterns(5)}>>')]),
        'mask_in_itself': pdf(b'/M gs ' + FILL, masks(5), [form(b'/M gs 1 g ' + FILL * 20)]),
        'glyph_in_itself': pdf(all_glyphs, '/Font<</T 6 0 R>>', [stream('', b'9 0 d0 ' + all_glyphs), type3(5)]),
        'tiny_steps': pdf(PAINT * 50, patterns(5), [tile(FILL, '/BBox[0 0 9 9]/XStep .0001/YStep .0001')]),
        'huge_cell': pdf(PAINT * 50, patterns(5),
                         [tile(FILL, '/BBox[-999999999 -999999999 999999999 999999999]/XStep 3/YStep 999999999')]),
        'huge_page': pdf(b'0 0 999999 999999 re f', page='/MediaBox[0 0 1000000 1000000]'),
        'large_page_of_masks': pdf(b'10 0 0 10 0 0 cm /M gs ' + FILL, masks(5), chain(form, masks, b'/M gs 1 g ' + FILL),
                                   '/MediaBox[0 0 5000 5000]'),
        'large_page_of_patterns': pdf(b'/Pattern cs /P scn ' + b'0 0 10000 10000 re f ' * 999, patterns(5),
                                      [tile(DOTS, '/BBox[0 0 9 9]/XStep 9/YStep 9')], '/MediaBox[0 0 10000 10000]'),

        'heavy_appearances': pdf(b'', '', [form(DOTS * 300_000)], annotations(999)),
        'blank_appearances': pdf(b'', '', [form(blanks)], annotations(999)),
        'endless_appearances': pdf(b'', '', [form(PAINT, f'/Resources<<{patterns(6)}>>'),
                                             *chain(page_tile, lambda n: patterns(n + 1), PAINT)], annotations(999)),
        'heavy_glyphs': pdf(all_glyphs, '/Font<</T 6 0 R>>', [stream('', b'9 0 d0 ' + DOTS * 300_000), type3(5)]),
        'blank_glyphs': pdf(all_glyphs, '/Font<</T 6 0 R>>',
                            [stream('', b'9 0 0 0 999 999 d1 ' + blanks), type3(5)]),
        'heavy_cells': pdf(numbered(b'q 1 0 0 1 .# 0 cm /X Do Q ', 999), forms(5) + patterns(6),
                           [form(PAINT), tile(DOTS * 300_000)]),
        'heavy_masks': pdf(numbered(b'/M# gs ' + FILL, 99),
                           '/ExtGState<<' + ''.join(f'/M{i}{mask(6 + i)}' for i in range(99)) + '>>' + forms(5),
                           [form(DOTS * 300_000), *[form(b'/X Do')] * 99]),
        'heavy_meshes': pdf(b'/S sh ' * 9999, '/Shading<</S 5 0 R>>', [stream(
            '/ShadingType 4/ColorSpace/DeviceGray/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8'
            '/Decode[0 612 0 792 0 1]', b'\0\0\0\0\0\xff\0\x80\0\0\xff\xff' * 99_999)]),

        'many_fills': pdf(FILL * 900_000),
        'many_faint_fills': pdf(b'/G gs ' + (SLANT + b'f ') * 900_000, '/ExtGState<</G<</ca .5>>>>'),
        'many_blends': pdf(b'/G gs ' + FILL * 99_999, '/ExtGState<</G<</BM/Hue>>>>'),
        'many_wide_strokes': pdf(b'999 w 1 j ' + (SLANT + b'S ') * 900_000),
        'many_dashes': pdf(b'[.1 .1] 0 d 1 J ' + (SLANT * 9 + b'S ') * 9999),
        'many_shadings': pdf(b'/S sh ' * 99_999, f'/Shading<</S{GRADIENT}>>'),
        'many_images': pdf(b'612 9 9 792 0 0 cm ' + b'/X Do ' * 99_999, forms(5), [image(4000)]),
        'many_different_images': pdf(b'612 0 0 792 0 0 cm ' + numbered(b'/X# Do ', 30),
                                     '/XObject<<' + ''.join(f'/X{i} {5 + i} 0 R' for i in range(30)) + '>>',
                                     [image(9000)] * 30),
        'many_clips': pdf((SLANT + b'W n ' + DOTS) * 5000),
        'many_repeated_clips': pdf((SLANT + b'W n ') * 200 + (b'q ' + SLANT + b'W n ' + FILL + b'Q ') * 9999),
        'many_large_glyphs': pdf(b'BT /F 900 Tf -849 Tc ' + line * 99_999),
        'many_small_glyphs': pdf(b'BT /F 40 Tf -37 Tc 9 9 Td ' + line * 300_000),
        'many_stroked_glyphs': pdf(b'BT 2 Tr /F 40 Tf -37.76 Tc 9 9 Td ' + line * 99_999),
        'many_equal_texts': pdf(b'BT /F 9 Tf 9 9 Td ' + b'0 0 Td (a) Tj ' * 300_000),
        'many_texts_in_a_pile': pdf(b'BT ' + b'/F 6 Tf 1 0 0 1 9 9 Tm (a) Tj /F 14 Tf 0 -3 Td (b) Tj ' * 19_999),
        'many_lines': pdf(b'BT /F 9 Tf 0.002 TL 9 780 Td ' + b"(ab)' " * 300_000),
        'many_marks_beside_hebrew': pdf(b'BT /H 9 Tf .05 Tz 9 9 Td (\310' + b'%' * 99_999 + b'1\310\310) Tj ET', (
            '/Font<</H<</Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[200/afii57664]>>>>>>')),
        'long_scribble': pdf(b'0 0 m ' + b'612 792 l 0 1 l ' * 2_000_000 + b'B*'),
        'many_scribbles': pdf((b'0 0 m ' + b'612 792 l 0 1 l ' * 500 + b'f* ') * 5000),
        'many_saved_states': pdf(b'q ' * 50_000_000),

        # Where each font, image or page keeps within its bounds, but there are many.
        'slow_shading': pdf(b'/S sh', slow_shading, [slow_function]),
        'slow_image': pdf(b'612 0 0 792 0 0 cm /X Do', forms(6), [slow_function, stream(
            '/Subtype/Image/Width 2000/Height 2000/BitsPerComponent 8/ColorSpace[/DeviceN[/A/B]/DeviceGray 5 0 R]',
            bytes(i * 7 % 251 for i in range(8_000_000)))]),
        'slow_jbig2_images': pdf(b'612 0 0 792 0 0 cm ' + numbered(b'/X# Do ', 99),
                                 '/XObject<<' + ''.join(f'/X{i} {5 + i} 0 R' for i in range(99)) + '>>',
                                 [jbig2(7700)] * 99),
        'slow_pages': many_pages(100, b'/S sh', slow_shading, [slow_function]),
        'huge_tounicodes': pdf(*many_fonts(400, '/Subtype/Type1/BaseFont/Helvetica/ToUnicode 5 0 R'), [
            stream('', b'9 beginbfrange ' + b'<0000><ffff><0041> ' * 999_999)]),
        'huge_cmaps': pdf(*many_fonts(3000, composite % ('5 0 R', '')), [
            stream('', b'1 begincidrange <0000><ffff> 0 endcidrange')]),
        'huge_widths': pdf(*many_fonts(3000, composite % ('/Identity-H', '/W 5 0 R')), ['[' + '0 1 2 ' * 250_000 + ']']),
        'padded_fonts': pdf(*many_fonts(9, '/Subtype/TrueType/BaseFont/X/FontDescriptor<</FontFile2 5 0 R>>'), [
            stream('', b'\0\1\0\0' + padding)]),
        'padded_colour_tables': pdf(numbered(b'/C# cs 1 sc 0 0 9 9 re f ', 9), spaces('/Indexed/DeviceRGB 255', 9),
                                    [stream('', padding)] * 9),
        'padded_functions': pdf(numbered(b'/C# cs 1 sc 0 0 9 9 re f ', 40), spaces('/Separation/X/DeviceGray', 40), [
            stream('/FunctionType 0/Domain[0 1]/Range[0 1]/Size[60000000]/BitsPerSample 8', padding[:60_000_000])] * 40),
    }


def run(command):
    """The exit code, CPU seconds and peak MiB."""
    def limit():
        resource.setrlimit(resource.RLIMIT_CPU, (GIVE_UP_SECONDS, GIVE_UP_SECONDS))
        resource.setrlimit(resource.RLIMIT_DATA, (GIVE_UP_BYTES, GIVE_UP_BYTES))

    process = subprocess.Popen(command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL, preexec_fn=limit)
    _, status, use = os.wait4(process.pid, 0)
    return os.waitstatus_to_exitcode(status), use.ru_utime + use.ru_stime, use.ru_maxrss >> 10


def check(host, path):
    figures, passed = [], True
    with tempfile.TemporaryDirectory() as folder:
        commands = {verb.split()[0]: verb.format(path, f'{folder}/picture.png').split() for verb in VERBS}
        for name, event in EVENTS.items():
            with open(f'{folder}/{name}', 'w') as events:
                events.write(event)
            commands[name] = ['play', path, events.name, f'{folder}/saved.pdf']
        for name, command in commands.items():
            code, seconds, mebibytes = run([host] + command)
            good = code in (0, 1) and seconds <= SECONDS and mebibytes <= MEBIBYTES
            figures.append(f'{name} {seconds:4.1f} s {mebibytes:4} MiB {"    " if good else "FAIL"}')
            passed &= good
    print(f'{os.path.basename(path):28}', *figures, flush=True)
    return passed


def main():
    parser = argparse.ArgumentParser(description=__doc__, usage=argparse.SUPPRESS,
                                     formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument('folder')
    parser.add_argument('pdfhost', nargs='?')
    parser.add_argument('pattern', nargs='?', default='')
    arguments = parser.parse_args()
    folder = arguments.folder
    if not arguments.pdfhost or not os.path.isdir(folder):
        os.makedirs(folder, exist_ok=True)
        for name, file in cases().items():
            with open(os.path.join(folder, name + '.pdf'), 'wb') as out:
                out.write(file)
    if arguments.pdfhost:
        names = [name for name in sorted(os.listdir(folder)) if re.search(arguments.pattern, name)]
        sys.exit(0 if all([check(arguments.pdfhost, os.path.join(folder, name)) for name in names]) else 1)


if __name__ == '__main__':
    main()
