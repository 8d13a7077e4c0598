#!/usr/bin/python3
"""Writes glyph_list.inc and encoding_tables.inc in src/pdf/font/fonts.

Needs the Debian packages aglfn (the Adobe Glyph List) and python3-reportlab (the glyph names of the
encodings in ISO 32000-1, Annex D). The tables hold no pointers, so loading the program relocates nothing.
"""

import pathlib
import textwrap

from reportlab.pdfbase._fontdata import encodings as annex_d

TARGET = pathlib.Path(__file__).resolve().parents[2] / "src/pdf/font/fonts"
LISTS = pathlib.Path("/usr/share/aglfn")
BANNER = "// Made by tools/font_tables/generate.py. Do not edit.\n"

# In the order of pdf::BaseEncoding.
ENCODINGS = ["WinAnsi", "MacRoman", "MacExpert", "Standard", "Symbol", "ZapfDingbats", "PDFDoc"]

# Mac OS Roman has these, though Annex D leaves them out.
MAC_SYMBOLS = {
    0xAD: "notequal", 0xB0: "infinity", 0xB2: "lessequal", 0xB3: "greaterequal", 0xB6: "partialdiff",
    0xB7: "summation", 0xB8: "product", 0xB9: "pi", 0xBA: "integral", 0xBD: "Omega", 0xC3: "radical",
    0xC5: "approxequal", 0xC6: "Delta", 0xD7: "lozenge", 0xF0: "apple",
}

SYMBOL_WITHOUT_PRIVATE_USE = {
    0x60: 0x203E, 0xA4: 0x2215, 0xA9: 0x2664, 0xB7: 0x2219, 0xBC: 0x22EF, 0xD2: 0xAE, 0xD3: 0xA9, 0xD4: 0x2122,
    **dict.fromkeys([0xA0, 0xBD, 0xBE, 0xC0, *range(0xE2, 0xE5), *range(0xE6, 0xF0), 0xF4, *range(0xF6, 0xFF)], 0),
}


def read_list(name):
    """Glyph name to Unicode, without the names that stand for several characters."""
    rows = [line.split(";") for line in (LISTS / name).read_text().splitlines() if not line.startswith("#")]
    return {glyph: int(value, 16) for glyph, value in rows if " " not in value}


def licence():
    lines = (LISTS / "glyphlist.txt").read_text().splitlines()
    end = lines.index(lines[0], 1)
    return "".join("//" + line[1:] + "\n" for line in lines[1:end])


def wrap(items, indent="    "):
    return textwrap.fill(" ".join(items), 110, initial_indent=indent, subsequent_indent=indent) + "\n"


def glyph_list(glyphs):
    names = sorted(glyphs)
    entries, offset = [], 0
    for name in names:
        entries.append(f"{{{offset},0x{glyphs[name]:04X}}},")
        offset += len(name) + 1
    return (BANNER + "//\n" + licence() + "\nconstexpr char kGlyphNames[] =\n"
            + wrap(f'"{name}\\0"' for name in names) + ";\n\nconstexpr ListedGlyph kGlyphList[] = {\n"
            + wrap(entries) + "};\n")


def encoding_tables(glyphs):
    names = {encoding: list(annex_d[encoding + "Encoding"]) for encoding in ENCODINGS}
    for code, name in MAC_SYMBOLS.items():
        names["MacRoman"][code] = name
    unicodes = {encoding: [glyphs[name] if name else 0 for name in names[encoding]] for encoding in ENCODINGS}
    unicodes["PDFDoc"][:0x18] = range(0x18)
    unicodes["Symbol without private use"] = [
        SYMBOL_WITHOUT_PRIVATE_USE.get(code, value) for code, value in enumerate(unicodes["Symbol"])]

    longest = max(len(name or "") for table in names.values() for name in table)
    text = BANNER + "\nconstexpr pdf::EncodingTable kEncodingUnicodes[] = {\n"
    for encoding, table in unicodes.items():
        text += f"    {{{{  // {encoding}\n" + wrap((f"0x{value:04X}," for value in table), 8 * " ") + "    }},\n"
    text += f"}};\n\nconstexpr char kEncodingGlyphNames[][pdf::kByteCodeCount][{longest + 1}] = {{\n"
    for encoding, table in names.items():
        text += f"    {{  // {encoding}\n" + wrap((f'"{name or ""}",' for name in table), 8 * " ") + "    },\n"
    return text + "};\n"


def main():
    glyphs = read_list("glyphlist.txt")
    (TARGET / "glyph_list.inc").write_text(glyph_list(glyphs))
    (TARGET / "encoding_tables.inc").write_text(encoding_tables(glyphs | read_list("zapfdingbats.txt")))


main()
