/*
 * Tests how the font maps choose a font for each character: the field's own font first, then one
 * that the document has, then an added one that looks like it. Most tests build a small document
 * or dictionary, put its font into a map and ask for a character that the font has or lacks. Where
 * a true subset is needed, a first document embeds a few letters and is saved, and a second one is
 * read back from that file. The expected results are entry numbers, -1 for no font, and names,
 * weights or sizes of the faces found.
 */
#include <gmock/gmock.h>

#include "host/file_writer.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/field_font_map.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/writing/edited_font_writer.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

// Returns the index of the font that a test has stored in the document, as another program leaves it.
int AddSubset(CPWL_FontMap& fonts, CJXQPDF_Document& document) {
  // The font lies under a key of the catalog, outside any page or form, so the test has to enter
  // it in the map by hand.
  return fonts.GetOrAddFont(document.GetDocPageData().GetFont(document.GetRoot()->GetDictFor("Sub")));
}

using pdf::FontCharset;

TEST(CharacterSets, CharactersTextsAndFontsTellTheirScript) {
  // Neighbours may differ: the fullwidth comma 0xFF0C counts as Chinese, the fullwidth hyphen
  // 0xFF0D as Japanese. The euro sign gives kSymbol although many Latin fonts have it, so this
  // answer alone does not tell whether a font covers a character. An emoji falls back to kAnsi.
  const std::pair<char32_t, FontCharset> characters[] = {
      {U'A', FontCharset::kAnsi},         {U'é', FontCharset::kAnsi},
      {U'ź', FontCharset::kEastEuropean}, {0xFF0C, FontCharset::kGb2312},
      {0xFF0D, FontCharset::kShiftJis},   {0x20AC, FontCharset::kSymbol},
      {0x1EA0, FontCharset::kVietnamese}, {0xFEFC, FontCharset::kArabic},
      {0x1F600, FontCharset::kAnsi}};
  for (const auto& [character, charset] : characters) EXPECT_EQ(CharsetOfChar(character), charset);
  // The second argument is a preference: the fullwidth comma, which Korean text uses too, follows
  // it, while a plain Latin letter does not.
  EXPECT_EQ(CharsetOfChar(0xFF0C, FontCharset::kHangul), FontCharset::kHangul);
  EXPECT_EQ(CharsetOfChar('A', FontCharset::kHangul), FontCharset::kAnsi);

  // The result also carries the character that decided, here the Cyrillic one after two Latin
  // letters.
  EXPECT_EQ(pdf::CharsetOfText(u"ab\u0416c").character, 0x416u);
  // A circled digit beside a Latin letter settles on no script, so the charset stays kDefault.
  EXPECT_EQ(pdf::CharsetOfText(u"\u2460a").charset, FontCharset::kDefault);
  EXPECT_EQ(CharsetOfFontName(u"Arial Unicode MS"), FontCharset::kGb2312);
  EXPECT_EQ(CharsetOfFontName(u"Helvetica"), FontCharset::kAnsi);
}

TEST(FontMap, KeepsTheFieldsFontAndAddsWhatItLacks) {
  test::TestDocument document;
  // The key says Helvetica but its font is the bold one, so a map that went by the standard name
  // instead of the form's resources would fail below.
  document->GetRoot()->SetFor(
      "AcroForm",
      test::ParseDictionary("<</DR<</Font<</Helv<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold"
                            "/Encoding/WinAnsiEncoding>>>>>>>>"));
  const auto widget = test::ParseDictionary("<</Subtype/Widget/DA(/Helv 0 Tf)>>");
  CBA_FontMap fonts(*document, *widget);
  const auto font_for = [&](char32_t character) {
    return fonts.GetCharFontIndex(character, FontCharset::kDefault, 0);
  };
  EXPECT_EQ(fonts.GetFontAlias(0), "Helv");
  EXPECT_EQ(font_for(U'a'), 0);
  // WinAnsiEncoding has the euro sign, so the field's font serves although the character's charset
  // is kSymbol.
  EXPECT_EQ(font_for(U'€'), 0);
  // WinAnsiEncoding lacks this letter, so a second entry is needed.
  const int added = font_for(U'ź');
  EXPECT_GT(added, 0);
  // The next Polish letter must reuse that entry; otherwise each letter would bring a font of its
  // own.
  EXPECT_EQ(font_for(U'Ł'), added);
  EXPECT_TRUE(fonts.GetFontByIndex(added)->GetFace().IsBold());
  // The search finds the field's own font and returns its entry 0 instead of entering it twice.
  EXPECT_EQ(fonts.FindFormFontIndex(pdf::ParseFaceName(u"Helvetica,Bold")), 0);
  // The form has the bold face alone, and a weight that differs is no match.
  EXPECT_EQ(fonts.FindFormFontIndex(pdf::ParseFaceName(u"Helvetica")), -1);
  const int light = fonts.GetOrAddFont(GetStockStandardFont("Helvetica"));
  // The bold font added above has this letter too, but the search starts from a plain one and must
  // not end there.
  const int added_light = fonts.GetCharFontIndex(U'ź', FontCharset::kDefault, light);
  EXPECT_FALSE(fonts.GetFontByIndex(added_light)->GetFace().IsBold());
  EXPECT_NE(font_for(U'東'), added);
  // This code point is a noncharacter, so no font is found, and -1 is returned instead of an entry
  // that would draw an empty box.
  EXPECT_EQ(font_for(0x10FFFF), -1);

  // Other fields share what was added.
  CBA_FontMap others(*document, *widget);
  EXPECT_EQ(others.GetFontByIndex(others.GetCharFontIndex(U'ź', FontCharset::kDefault, 0)),
            fonts.GetFontByIndex(added));
  // A document that is only read gets nothing, and nobody who writes finds what is shown there.
  const uint32_t last = document->GetLastObjNum();
  CBA_FontMap readers(*document, *widget, pdf::FontAccess::Read);
  // A Thai letter, so that neither the field's font nor the one added for Polish can serve and a
  // new one must be found.
  const int shown = readers.GetCharFontIndex(U'\u0E01', FontCharset::kDefault, 0);
  ASSERT_GT(shown, 0);
  EXPECT_EQ(document->GetLastObjNum(), last);
  const pdf::FontPtr font = readers.GetFontByIndex(shown);
  // Maps that write look for fonts in this list. If the shown font were in it, they could use one
  // that the file does not contain.
  for (const pdf::FontPtr& known :
       document->GetDocPageData().GetFontList({}, CJXQPDF_DocPageData::FontName::Base))
    EXPECT_NE(known, font);
}

TEST(FontMap, LettersThatAPlainFontLacksAreNotBold) {
  test::TestDocument document;
  // The form offers nothing but a bold font, which has the letter wanted below and would be the
  // easy choice.
  document->GetRoot()->SetFor(
      "AcroForm",
      test::ParseDictionary("<</DR<</Font<</HeBo<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold"
                            "/Encoding/WinAnsiEncoding>>>>>>>>"));
  // The field's own font states widths for codes 97 and 98 alone, so it covers "a" and "b" but not
  // the letter asked for.
  const auto widget = test::ParseDictionary(
      "<</Subtype/Widget/DA(/F0 12 Tf)/DR<</Font<</F0<</Type/Font/Subtype/TrueType/BaseFont/Arial"
      "/Encoding/WinAnsiEncoding/FirstChar 97/LastChar 98/Widths[556 556]/FontDescriptor<</Flags "
      "32>>>>>>>>>>");
  CBA_FontMap fonts(*document, *widget);
  const int found = fonts.GetCharFontIndex(U'ë', FontCharset::kDefault, 0);
  ASSERT_GT(found, 0);
  EXPECT_FALSE(fonts.GetFontByIndex(found)->GetFace().IsBold());
}

// The lines of Liberation Sans are 1.15 ems high.
TEST(FontMap, LinesAreAsHighAsThoseOfTheFontUnlessTheFileStatesFarMore) {
  // With Ascent 1000 the stated lines are 1000 + 300 = 1300 high, below 1.4 * 1150 = 1610, and
  // stay. With 1400 they are 1700 high, so the face's own ascent of 905 is taken.
  for (const auto& [stated, ascent] : {std::pair(1000, 1000), std::pair(1400, 905)}) {
    test::TestDocument document;
    const auto font = test::ParseDictionary(
        "<</Type/Font/Subtype/TrueType/BaseFont/Zebu/FontDescriptor<</Flags 32/FontBBox[0 -300 1000 "
        "1000]/Descent -300"
        "/Ascent " +
        std::to_string(stated) + ">>>>");
    CJXQ_Font face;
    face.LoadSubstitute({.name = u"Liberation Sans"});
    CJXQPDF_Object* const program = document.Add(NewPdfStream(base::ToBytes(face.GetFontData())));
    // The font must carry its program, since the stated extent of one without a file is never
    // replaced.
    font->GetDictFor("FontDescriptor")->SetReferenceFor("FontFile2", document.get(), program->GetObjNum());
    // Without a default appearance the first entry is Helvetica, so the font under test gets its
    // own entry, whose index is asked for.
    const auto widget = test::ParseDictionary("<</Subtype/Widget>>");
    CBA_FontMap fonts(*document, *widget);
    const int index = fonts.GetOrAddFont(document->GetDocPageData().GetFont(font.get()));
    EXPECT_EQ(fonts.GetFontExtent(index).ascent, ascent);
  }
}

TEST(FontMap, TakesTheFontThatItsFieldHasNow) {
  test::TestDocument document;
  // The document has no form, so the key is resolved by the table of standard names.
  const auto widget = test::ParseDictionary("<</Subtype/Widget/DA(/Helv 0 Tf)>>");
  CBA_FontMap fonts(*document, *widget);
  const int polish = fonts.GetCharFontIndex(U'ź', FontCharset::kDefault, 0);
  const pdf::FontPtr added = fonts.GetFontByIndex(polish);
  // The round passes through a font without Latin letters, beside which Helvetica is entered, and
  // ends at the first font again. None of these changes may move the entry added for Polish.
  for (const auto& [key, name] :
       {std::pair("Cour", "Courier"), {"ZaDb", "ZapfDingbats"}, {"Helv", "Helvetica"}}) {
    // The map refers to this dictionary rather than copying it, but takes note of the change only
    // when UpdateDefaultFont is called.
    widget->SetStringFor("DA", "/" + std::string(key) + " 0 Tf");
    fonts.UpdateDefaultFont();
    EXPECT_EQ(fonts.GetFontByIndex(0)->GetBaseFont(), name);
    // Callers keep indices in text already laid out, so an entry must not come to mean another
    // font.
    EXPECT_EQ(fonts.GetFontByIndex(polish), added);
    EXPECT_EQ(fonts.GetFontAlias(0), key);
  }
}

TEST(FontMap, FindsFontsByName) {
  test::TestDocument document;
  CPWL_FontMap fonts(*document);
  // The alias drops the spaces and ends with the charset as two hexadecimal digits: 86 for the
  // Chinese that this name stands for, 00 for kAnsi.
  EXPECT_EQ(CPWL_FontMap::MakeFontAlias(u"Arial Unicode MS"), "ArialUnicodeMS_86");
  EXPECT_EQ(CPWL_FontMap::MakeFontAlias(u"Helvetica"), "Helvetica_00");
  const pdf::FontPtr courier = fonts.GetFontForText(u"Courier", u"abc");
  ASSERT_TRUE(courier);
  // A font obtained for a text is also found by its name, in the same list.
  EXPECT_EQ(fonts.GetFontByIndex(fonts.FontIndexForFontName(u"Courier")), courier);
  // A font that has an entry keeps it, even when it is offered again under another alias.
  EXPECT_EQ(fonts.GetOrAddFontWithAlias("Other", courier), 0);
  EXPECT_EQ(fonts.GetFontAlias(fonts.GetOrAddFontWithAlias("Mine", GetStockStandardFont("Symbol"))), "Mine");
}

TEST(FontMap, FontsOfOneNameAreNumbered) {
  test::TestDocument document;
  const auto widget = test::ParseDictionary("<</Subtype/Widget>>");
  CBA_FontMap fonts(*document, *widget);
  // Keeps the dictionaries alive for the whole test, because the fonts are made from them. The
  // pointers keep the addresses steady while the vector grows.
  std::vector<std::unique_ptr<CJXQPDF_Dictionary>> dictionaries;
  const auto add = [&] {
    // A dictionary of its own each time, so that the document makes a new font instead of
    // returning the one it already has.
    dictionaries.push_back(test::ParseDictionary("<</Type/Font/Subtype/Type1/BaseFont/Courier>>"));
    return document->GetDocPageData().GetFont(dictionaries.back().get());
  };
  const auto alias_of = [&](const pdf::FontPtr& font) {
    return fonts.GetFontAlias(fonts.GetOrAddFont(font));
  };
  const pdf::FontPtr first = add(), second = add(), third = add();
  const std::string name = alias_of(first);
  EXPECT_EQ(alias_of(second), name + "_1");
  EXPECT_EQ(alias_of(third), name + "_2");
  fonts.RemoveFont(*second);
  // The number that the removed font left free is given out again, so the next alias is "_1" and
  // not "_3".
  EXPECT_EQ(alias_of(add()), name + "_1");
}

// Many programs mark every subset so.
void CallItselfBold(base::Bytes& program) {
  constexpr size_t kOffset = 8, kSelection = 62;  // in the directory's entry, and in the table
  // An entry of the table directory is a tag of 4 bytes, a checksum of 4 and then the table's
  // offset, which is why the offset is read 8 bytes after the tag.
  const size_t entry = base::AsText(program).find("OS/2");
  ASSERT_NE(entry, std::string_view::npos);
  const size_t at = base::BigEndian(base::ByteSpan(program).subspan(entry + kOffset, 4));
  // The selection flags are a big-endian number of 16 bits, so the bold bit 0x20 lies in the
  // second byte.
  program[at + kSelection + 1] |= 0x20;
}

// A page often has its font in several subsets.
TEST(FontMap, ALetterIsTakenFromAFontOfTheSameNameAndWeight) {
  // The other font always has the letter; what varies is whether it passes for the plain one.
  // Names that differ in a size at the end, such as "Zebu10" and "Zebu17", match unless the flags
  // say bold (0x40020 is 0x40000, forced bold, and 0x20, nonsymbolic). In "F1" and "F2" or
  // "TT2121O00" the digits are mere numbering, so those fonts have nothing to do with each other.
  const struct {
    const char* font;  // that has the letter
    bool is_taken;
    const char* plain = "Helvetica";
    int flags = 32;
    bool says_bold = false;
  } cases[] = {{"Helvetica", true},
               {"Helvetica", true, "Helvetica", 32, /*says_bold=*/true},
               {"Helvetica-Bold", false},
               {"Times-Roman", false},
               {"Zebu10", true, "Zebu17"},            // as drawn for smaller text
               {"Zebu10", false, "Zebu17", 0x40020},  // bold
               {"Zebu", true, "Zebu"},
               {"Zebu", false, "Zebu", 0x40020},
               {"F2", false, "F1"},
               {"TT2124O00", false, "TT2121O00"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.font);
    test::TestDocument document;
    const auto widget = test::ParseDictionary("<</Subtype/Widget>>");
    CBA_FontMap fonts(*document, *widget);
    // The plain font has no program or descriptor, so its name is what the other one can be
    // compared with.
    const auto plain = test::ParseDictionary("<</Type/Font/Subtype/Type1/BaseFont/" + std::string(c.plain) +
                                             ">>"),
               other = test::ParseDictionary("<</Type/Font/Subtype/TrueType/BaseFont/" + std::string(c.font) +
                                             "/Encoding<</Differences[65/lslash]>>"
                                             "/FontDescriptor<</Flags " +
                                             std::to_string(c.flags) + ">>>>");
    CJXQ_Font face;
    // Each case embeds the same regular face, so the outlines never decide between the cases.
    face.LoadSubstitute({.name = u"Liberation Sans"});
    base::Bytes data = base::ToBytes(face.GetFontData());
    // Changes the bytes before they are stored, so that the program claims to be bold while name
    // and flags do not.
    if (c.says_bold) CallItselfBold(data);
    CJXQPDF_Object* const program = document.Add(NewPdfStream(std::move(data)));
    other->GetDictFor("FontDescriptor")->SetReferenceFor("FontFile2", document.get(), program->GetObjNum());
    const int first = fonts.GetOrAddFont(document->GetDocPageData().GetFont(plain.get()));
    const int second = fonts.GetOrAddFont(document->GetDocPageData().GetFont(other.get()));
    // The lookup adds nothing: where no entry of the map fits, it returns -1 and leaves the choice
    // to the caller.
    EXPECT_EQ(fonts.GetAlternateFontIndex(U'ł', first), c.is_taken ? second : -1);
  }
}

// The file's font names every letter in its encoding, but has the outlines of few.
TEST(FontMap, ASubsetShowsOnlyItsOwnLetters) {
  const test::ScratchFolder folder;
  {
    // This first document exists to write the file. Its font still knows the whole face, so the
    // subset has to be read back by another document.
    test::PdfBuilder builder;
    builder.AddPage("");
    test::TestDocument document(builder.Build());
    const pdf::FontPtr font = pdf::AddedFonts::Of(*document).Get({.name = u"Liberation Sans"});
    // Encoding a text tells the font which letters to embed, here three.
    font->EncodeText(u"abc");
    // Writes the embedded program and the dictionaries, and so must come before the font is stored
    // in the form and saved.
    pdf::AddedFonts::Of(*document).Refresh();
    document->GetRoot()
        ->GetOrCreateDictFor("AcroForm")
        ->GetOrCreateDictFor("DR")
        ->GetOrCreateDictFor("Font")
        ->SetFor("Sub", font->GetFontDict()->ReferenceOrClone(document.get()));
    ASSERT_TRUE(host::SaveDocument(*document, folder.Path("subset.pdf")));
  }
  test::TestDocument document(test::ReadFile(folder.Path("subset.pdf")));
  const auto widget = test::ParseDictionary("<</Subtype/Widget/DA(/Sub 0 Tf)>>");
  CBA_FontMap fonts(*document, *widget);
  // The order of the letters does not matter, as long as each one was embedded.
  EXPECT_TRUE(fonts.CoversText(0, u"cab"));
  EXPECT_FALSE(fonts.CoversChar(0, U'd'));
  EXPECT_FALSE(fonts.CoversChar(0, U' ')) << "which would be as wide as the font is high";
  // The missing letter must come from another entry, not from the first one as an empty glyph.
  EXPECT_GT(fonts.GetCharFontIndex(U'd', FontCharset::kDefault, 0), 0);
}

// Documents with right-to-left text may call the glyph of "(" the other bracket.
TEST(FontMap, BracketsLookAsTypedWhereTheDocumentNamesThemByWhatTheyMean) {
  test::TestDocument document;
  const auto add = [&](base::ByteSpan data) {
    return document.Add(NewPdfStream(base::ToBytes(data)))->GetObjNum();
  };
  CJXQ_Font face;
  face.LoadSubstitute({.name = u"Liberation Sans"});
  const auto font = test::ParseDictionary(
      "<</Type/Font/Subtype/TrueType/BaseFont/Arial/Encoding/WinAnsiEncoding/FontDescriptor<</Flags 32>>>>");
  font->GetDictFor("FontDescriptor")->SetReferenceFor("FontFile2", document.get(), add(face.GetFontData()));
  // The map turns the brackets round: code 28 reads as U+0029 and code 29 as U+0028, although
  // WinAnsiEncoding draws "(" for 28.
  font->SetReferenceFor("ToUnicode", document.get(),
                        add(base::AsBytes("1 begincodespacerange <00> <FF> endcodespacerange "
                                          "2 beginbfchar <28> <0029> <29> <0028> endbfchar")));
  CPWL_FontMap fonts(*document);
  const int index = fonts.GetOrAddFont(document->GetDocPageData().GetFont(font.get()));
  // The encoding decides here. Going by ToUnicode would write code 29 and draw the bracket the
  // wrong way round.
  EXPECT_EQ(fonts.GetCharCodeInFont(index, U'('), '(');
}

// All characters of such a font are as wide as its ideographs, unless it says otherwise.
TEST(FontMap, LettersWithoutTheirWidthComeFromAnotherFont) {
  for (const bool has_widths : {false, true}) {
    SCOPED_TRACE(has_widths);
    // Without widths, PDF gives each character 1000 units. The array sets 500 for the characters 1
    // to 95, which in this Korean collection are the printable ASCII ones, "a" being number 66.
    const auto widget = test::ParseDictionary(
        "<</Subtype/Widget/DA(/F0 12 Tf)/DR<</Font<</F0<</Type/Font/Subtype/Type0/BaseFont/Batang"
        "/Encoding/UniKS-UTF16-H/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/Batang"
        "/CIDSystemInfo<</Registry(Adobe)/Ordering(Korea1)/Supplement 1>>" +
        std::string(has_widths ? "/W[1 95 500]" : "") + ">>]>>>>>>>>");
    test::TestDocument document;
    CBA_FontMap fonts(*document, *widget);
    // Hangul syllables fill a whole em, so the default width suits them in both cases.
    EXPECT_TRUE(fonts.CoversText(0, u"서울"));
    EXPECT_EQ(fonts.CoversChar(0, U'a'), has_widths);
  }
}

// Many files state widths only for what their text has. The next character would stand on the others.
TEST(FontMap, CharactersWithoutAWidthComeFromAnotherFont) {
  // The widths belong to the codes 40 to 45: "(" has 0, ")" 333, "*", "+" and the accent at 44
  // have 0, and "-" has 333. The letter "a" at 97 lies beyond the last one.
  const auto widget = test::ParseDictionary(
      "<</Subtype/Widget/DA(/F0 12 Tf)/DR<</Font<</F0<</Type/Font/Subtype/TrueType/BaseFont/Arial"
      "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[44/acutecomb]>>"
      "/FirstChar 40/LastChar 45/Widths[0 333 0 0 0 333]/FontDescriptor<</Flags 32>>>>>>>>>>");
  test::TestDocument document;
  CBA_FontMap fonts(*document, *widget);
  EXPECT_TRUE(fonts.CoversText(0, u")-"));
  // A stated width of 0 and a code outside the range are both reasons to look for another font.
  for (const char32_t character : {U'(', U'+', U'a'}) EXPECT_FALSE(fonts.CoversChar(0, character));
  // The accent has the width 0 as well, but for a combining mark that is right, so it must still
  // count as covered.
  EXPECT_TRUE(fonts.CoversChar(0, U'\u0301')) << "which is to stand on a letter";
}

TEST(FontMap, EmbeddedLettersAreAsWideAsTheirFontSays) {
  for (const bool has_widths : {false, true}) {
    SCOPED_TRACE(has_widths);
    test::TestDocument document;
    const pdf::FontPtr whole = pdf::AddedFonts::Of(*document).Get({.name = u"Liberation Sans"});
    whole->EncodeText(u"M");  // five sixths of an em, which it would fill without "W"
    pdf::AddedFonts::Of(*document).Refresh();
    CJXQPDF_Dictionary& dictionary = *whole->GetFontDict();
    CJXQPDF_Dictionary& descendant = *dictionary.GetArrayFor("DescendantFonts")->GetDictAt(0);
    // Without DW the default width is 1000, while the letter's outline calls for about 833. This
    // leaves W as the one place that can state the true width.
    descendant.RemoveFor("DW");
    if (!has_widths) descendant.RemoveFor("W");
    CPWL_FontMap fonts(*document);
    // Reads the changed dictionary into a new font, because the first one was made before the
    // widths were removed.
    const pdf::FontPtr subset = CreatePdfFont(document.get(), &dictionary);
    EXPECT_EQ(fonts.CoversChar(fonts.GetOrAddFont(subset), U'M'), has_widths);
  }
}

// Neither the name nor the flags of the subset tell what it looks like.
TEST(FontMap, LettersThatASubsetLacksAreOfItsKind) {
  // Each case names what differs from the usual one. Flags 4 say symbolic, 6 add serifs, and 7
  // also a fixed pitch, which is untrue of the sans face tried with them. The Greek capitals look
  // like the Latin H, T and P, so a face can be judged by them too.
  const struct {
    const char16_t* name;
    const char* found;  // in the name of the font that helps out
    int stem_width = 80;
    const char16_t* letters = u"film";
    bool has_widths = true;
    char32_t missing = U'Z';
    int flags = 4;
  } cases[] = {
      {u"Liberation Serif", "Serif|Roman"},
      {u"Liberation Serif", "Serif|Roman", 80, u"film", false},
      {u"Liberation Mono", "Mono", 80, u"film", false},
      {u"Liberation Serif", "Serif|Roman", 80, u"film", true, U'\u201C'},  // CJK fonts have it, but wide
      {u"Liberation Serif", "Serif|Roman", 80, u"ΗΤΡ"},
      {u"Liberation Sans", "Sans", 80, u"ΗΤΡ", true, U'Z', 6},
      {u"Liberation Sans Bold", "Sans.*Bold", 80, u"2023"},
      {u"Liberation Sans", "Sans", 80, u"film", true, U'Z', 7},  // said to have serifs and a fixed pitch
      {u"Liberation Sans", "Sans"},
      {u"Liberation Mono", "Mono"},
      {u"DejaVu Sans Mono", "LiberationMono"},  // Courier is too thin
      {u"Liberation Sans Italic", "Sans.*(Italic|Oblique)"},
      {u"Liberation Serif Italic", "(Serif|Roman).*Italic"},
      {u"Liberation Sans Bold", "Sans.*Bold"},
      {u"Liberation Sans", "Sans(-Regular)?$", 144},
      {u"Liberation Serif", "Serif|Roman", 80, u"Agenda for 2015"},
      {u"Liberation Sans", "Sans", 80, u"Agenda for 2015"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(CJXQ_WideString(c.name).UTF8Encode());
    const test::ScratchFolder folder;
    {
      test::PdfBuilder builder;
      builder.AddPage("");
      test::TestDocument document(builder.Build());
      const pdf::FontPtr font = pdf::AddedFonts::Of(*document).Get({.name = c.name});
      // These few letters are all that the second document will have to judge the face by.
      font->EncodeText(c.letters);
      pdf::AddedFonts::Of(*document).Refresh();
      CJXQPDF_Dictionary& whole = *font->GetFontDict();
      CJXQPDF_Dictionary& part = *whole.GetArrayFor("DescendantFonts")->GetDictAt(0);
      CJXQPDF_Dictionary& descriptor = *part.GetDictFor("FontDescriptor");
      // The family name is replaced in each of the three places that carry it, or the search could
      // simply go by the name.
      whole.SetNameFor("BaseFont", "ABCDEF+F1");
      part.SetNameFor("BaseFont", "ABCDEF+F1");
      descriptor.SetNameFor("FontName", "ABCDEF+F1");
      descriptor.SetIntegerFor("Flags", c.flags);
      // Upright is stated even for the italic faces, so the slant has to be seen in the outlines.
      descriptor.SetIntegerFor("ItalicAngle", 0);
      // Likewise the stem width is 80 for bold faces, and 144 for one regular face.
      descriptor.SetIntegerFor("StemV", c.stem_width);
      // Without widths a fixed pitch cannot be read from the dictionary either.
      if (!c.has_widths) part.RemoveFor("W");
      document->GetRoot()->SetFor("Sub", whole.ReferenceOrClone(document.get()));
      ASSERT_TRUE(host::SaveDocument(*document, folder.Path("subset.pdf")));
    }
    test::TestDocument document(test::ReadFile(folder.Path("subset.pdf")));
    CPWL_FontMap fonts(*document);
    const int subset = AddSubset(fonts, *document);
    // Unlike the search for a font of the same name, this one may add a font, so it should find
    // one in each case.
    const pdf::FontPtr found = fonts.GetFontByIndex(fonts.GetLookalikeFontIndex(c.missing, subset));
    ASSERT_TRUE(found);
    // The patterns are loose because different installed families may serve. The one that ends in
    // "$" refuses any style after "Sans", so that a wrong StemV cannot lead to a bold face.
    EXPECT_THAT(std::string(found->GetBaseFont()), testing::ContainsRegex(c.found));
  }
}

// A subset without "ToUnicode", whose codes only its encoding names. Its "StemV" is that of a bold one.
TEST(FontMap, LettersBesideThoseOfARegularSubsetAreNotBold) {
  CJXQ_Font face;
  ASSERT_TRUE(face.LoadSubstitute({.name = u"Liberation Sans"}));
  std::string no_others;
  // Gives the 75 codes from "0" to "z" the name of the space. Otherwise they would stand for the
  // digits and letters of the embedded face, which is complete.
  for (char code = '0'; code <= 'z'; ++code) no_others += "/space";
  test::PdfBuilder pdf;
  // The codes 1 to 3 stand for H, i and l, with the widths that the regular face has. Those and
  // the outlines speak against the bold stem width of 144.
  pdf.AddToCatalog(
      "/Sub<</Type/Font/Subtype/TrueType/BaseFont/ABCDEF+F1/FirstChar 1/LastChar 3/Widths[722 222 222]"
      "/Encoding<</Differences[1/H/i/l 48" +
      no_others +
      "]>>/FontDescriptor<</Type/FontDescriptor/FontName/ABCDEF+F1/Flags 32"
      "/StemV 144/FontFile2 " +
      pdf.AddStream("", base::AsText(face.GetFontData())) + ">>>>");
  test::TestDocument document(pdf.Build());
  CPWL_FontMap fonts(*document);
  const pdf::FontPtr found =
      fonts.GetFontByIndex(fonts.GetLookalikeFontIndex(U'Ł', AddSubset(fonts, *document)));
  ASSERT_TRUE(found);
  EXPECT_FALSE(found->GetFace().IsBold());
}

// They were embedded larger or smaller than the installed face has them.
TEST(FontMap, LettersBesideThoseThatStoodInForOthersAreAsLarge) {
  const test::ScratchFolder folder;
  // Outlives the block, so that the size at which the letters were embedded can be compared after
  // the file is read again.
  int units_per_em = 0;
  {
    test::PdfBuilder builder;
    builder.AddPage("");
    test::TestDocument document(builder.Build());
    const pdf::FontPtr font =
        pdf::AddedFonts::Of(*document).Get({.name = u"Nimbus Sans", .letter_size = 0.8f});
    font->EncodeText(u"Ç");  // of which nobody measures the height
    pdf::AddedFonts::Of(*document).Refresh();
    // A changed letter size shows in the units per em of the face, so equal units mean letters of
    // equal size.
    units_per_em = font->GetFace().GetUnitsPerEm();
    document->GetRoot()->SetFor("Sub", font->GetFontDict()->ReferenceOrClone(document.get()));
    ASSERT_TRUE(host::SaveDocument(*document, folder.Path("subset.pdf")));
  }
  test::TestDocument document(test::ReadFile(folder.Path("subset.pdf")));
  CPWL_FontMap fonts(*document);
  const int subset = AddSubset(fonts, *document);
  const pdf::FontPtr found = fonts.GetFontByIndex(fonts.GetLookalikeFontIndex(U'x', subset));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->GetFace().GetUnitsPerEm(), units_per_em);
}

// Other programs embed the letters of each script on their own, and say of regular ones that they are bold.
TEST(FontMap, ASubsetWhoseLettersTellNothingIsLikeTheOthersOfItsFace) {
  const test::ScratchFolder folder;
  {
    test::PdfBuilder builder;
    builder.AddPage("");
    test::TestDocument document(builder.Build());
    // Two fonts with separate letters: a capital with a cedilla, whose height tells little, and a
    // word with plain capitals and small letters.
    for (const auto& [key, letters] : {std::pair("Mute", u"Ç"), {"Telling", u"Hill"}}) {
      const auto font =
          CreateCIDFontFromSubstitute(*document, {.name = u"Liberation Sans", .letter_size = 0.6f});
      font->AddFlags(pdf::font_state::kGlyphIdCodes | pdf::font_state::kWidthsFromFace);
      font->EncodeText(letters);
      // Writes the program and the widths into the dictionary now; the names and the stem width
      // below are changed after that.
      ASSERT_TRUE(UpdateEditedCIDFont(*font, /*force=*/true));
      CJXQPDF_Dictionary& whole = *font->GetFontDict();
      CJXQPDF_Dictionary& part = *whole.GetArrayFor("DescendantFonts")->GetDictAt(0);
      // Both subsets get the same name, which is what shows that they belong to one face.
      whole.SetNameFor("BaseFont", "ABCDEF+F1");
      part.SetNameFor("BaseFont", "ABCDEF+F1");
      // Both claim to be bold, so the weight must be taken from the outlines of the telling one.
      part.GetDictFor("FontDescriptor")->SetIntegerFor("StemV", 144);
      document->GetRoot()->SetFor(key, whole.ReferenceOrClone(document.get()));
    }
    ASSERT_TRUE(host::SaveDocument(*document, folder.Path("subsets.pdf")));
  }
  test::TestDocument document(test::ReadFile(folder.Path("subsets.pdf")));
  CPWL_FontMap fonts(*document);
  const auto add = [&](const char* key) {
    return fonts.GetOrAddFont(document->GetDocPageData().GetFont(document->GetRoot()->GetDictFor(key)));
  };
  const int mute = add("Mute");
  // Its index is not needed. It has to be in the map so that the search can compare the mute one
  // with it.
  add("Telling");
  const pdf::FontPtr found = fonts.GetFontByIndex(fonts.GetLookalikeFontIndex(U'Z', mute));
  ASSERT_TRUE(found);
  const CJXQ_Font& face = found->GetFace();
  EXPECT_FALSE(face.IsBold());
  // The capital H of this face is 688 units high in full size, so at 0.6 it should reach about
  // 413.
  EXPECT_NEAR(face.GetGlyphBBox(face.GlyphOfCode('H')).top, 0.6 * 688, 15);
}

// In many fonts these are smaller or larger than Latin ones would let expect.
TEST(FontMap, LettersOfOtherScriptsAreAsLargeAsThoseOfTheirSubset) {
  constexpr float kSize = 0.8f;
  const test::ScratchFolder folder;
  {
    test::PdfBuilder builder;
    builder.AddPage("");
    test::TestDocument document(builder.Build());
    const auto font = CreateCIDFontFromSubstitute(*document, {.name = u"DejaVu Sans", .letter_size = kSize});
    font->AddFlags(pdf::font_state::kGlyphIdCodes | pdf::font_state::kWidthsFromFace);
    // Alef and beh: the size must be found from Arabic letters, as the subset has no Latin ones.
    font->EncodeText(u"\u0627\u0628");
    ASSERT_TRUE(UpdateEditedCIDFont(*font, /*force=*/true));
    // With the family name gone, the size and face have to come from what is embedded.
    font->GetFontDict()->SetNameFor("BaseFont", "ABCDEF+F1");
    font->GetFontDict()->GetArrayFor("DescendantFonts")->GetDictAt(0)->SetNameFor("BaseFont", "ABCDEF+F1");
    document->GetRoot()->SetFor("Sub", font->GetFontDict()->ReferenceOrClone(document.get()));
    ASSERT_TRUE(host::SaveDocument(*document, folder.Path("subset.pdf")));
  }
  test::TestDocument document(test::ReadFile(folder.Path("subset.pdf")));
  CPWL_FontMap fonts(*document);
  const int subset = AddSubset(fonts, *document);
  const int first = fonts.GetLookalikeFontIndex(0x0643, subset);
  const pdf::FontPtr found = fonts.GetFontByIndex(first);
  ASSERT_TRUE(found);
  const CJXQ_Font& face = found->GetFace();
  // Measured on the alef, which the subset has too: 760 units in full size, 608 at 0.8.
  EXPECT_NEAR(face.GetGlyphBBox(face.GlyphOfCode(0x0627)).top, kSize * 760, 15);
  // Starting from the font found for the first letter, the next one must stay in it, or a typed
  // word would be split among fonts.
  EXPECT_EQ(fonts.GetLookalikeFontIndex(0x0644, first), first) << "as the letter typed before";
}

// Subsets often draw more letters than their "ToUnicode" has.
TEST(FontMap, IdeographsHaveTheFormsOfTheTextAroundThem) {
  // The letters are hexadecimal code points. Kana and Hangul tell the language outright, and some
  // ideographs are written so in one region alone, such as 99C5 in Japan or 8FD9 on the mainland.
  // 76F4 is shared by all and drawn differently in each, so it decides nothing. Text without
  // ideographs gets the mainland forms.
  const struct {
    const char* what;
    std::string letters, forms;
  } cases[] = {
      {"Japanese", "<3042> <76F4> <89D2>", "CJKjp"},  {"Japanese without kana", "<99C5> <89D2>", "CJKjp"},
      {"Taiwanese", "<5167> <76F4> <5011>", "CJKtc"}, {"Korean", "<AC00> <76F4>", "CJKkr"},
      {"of the mainland", "<8FD9> <76F4>", "CJKsc"},  {"English", "<0041>", "CJKsc"}};
  // Makes a font without a program, so that its ToUnicode map is all that tells which characters
  // it has. The codes from 0001 on stand for the letters in their order.
  const auto font_with = [](test::PdfBuilder& pdf, const std::string& letters) {
    return "<</Type/Font/Subtype/Type0/BaseFont/Some/Encoding/Identity-H/DescendantFonts[<</Type/Font/Subtype"
           "/CIDFontType2/BaseFont/Some/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>>>]"
           "/ToUnicode " +
           pdf.AddStream("", "1 beginbfrange <0001> <0009> [" + letters + "] endbfrange") + ">>";
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    const std::string usual = font_with(pdf, c.letters), foreign = font_with(pdf, "<3044> <6D77>");
    // The second font lies beside the page's resources, not in them, so it does not count as text
    // of the page.
    pdf.AddPage("", "/Resources<</Font<</F " + usual + ">>>>/Foreign " + foreign);
    test::TestDocument document(pdf.Build());
    CPWL_FontMap fonts(*document);
    const auto face_of = [&](int index) { return std::string(fonts.GetFontByIndex(index)->GetBaseFont()); };
    // This ideograph is in none of the maps above and differs by region, so the face found shows
    // which forms were chosen.
    EXPECT_THAT(face_of(fonts.GetFallbackFontIndex(U'\u9AA8')), testing::HasSubstr(c.forms));
    const int quoted =
        fonts.GetOrAddFont(document->GetDocPageData().GetFont(document->GetPage(0)->GetDictFor("Foreign")));
    // Next to a Japanese quotation the forms follow that font, even in a Chinese or Korean
    // document.
    EXPECT_THAT(face_of(fonts.GetLookalikeFontIndex(U'\u9AA8', quoted)), testing::HasSubstr("CJKjp"));
  }
}

TEST(FontMap, WhatAFontOfTheDocumentIsTaughtIsStored) {
  // The file's font knows one character at first: code 0024 is "A".
  const std::string map =
      "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange 1 beginbfchar <0024> <0041> endbfchar "
      "endcmap";
  test::PdfBuilder builder;
  const std::string to_unicode = builder.AddStream("", map);
  const std::string font =
      builder.Add("<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+F/Encoding/Identity-H/ToUnicode " + to_unicode +
                  "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/ABCDEF+F"
                  "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>>>]>>");
  builder.AddPage("", "/Resources<</Font<</F " + font + ">>>>");
  test::TestDocument document(builder.Build());
  CJXQPDF_Dictionary* const dictionary =
      document->GetPage(0)->GetDictFor("Resources")->GetDictFor("Font")->GetDictFor("F");
  pdf::AddedFonts& fonts = pdf::AddedFonts::Of(*document);
  // Adds "B" for code 0025 to a font that the document already had, not to one that was added.
  fonts.Teach(document->GetDocPageData().GetFont(dictionary), 0x25, u"B");
  // Puts what was taught into the document; the check below relies on this.
  fonts.Refresh();
  // A new font is made from the dictionary, since the one in use knows the letter from memory and
  // would prove nothing about the file.
  const auto reopened = CreatePdfFont(document.get(), dictionary);
  ASSERT_TRUE(reopened);
  // The length is given because the codes contain zero bytes, at the first of which the text would
  // otherwise end.
  EXPECT_EQ(reopened->DecodeText(std::string_view("\0\x24\0\x25", 4)), u"AB");
}

TEST(FontMap, LettersThatStandInAreSelectedAsHighAsTheirLine) {
  test::TestDocument document;
  // The lines are stated as 1300 + 700 = 2000 units high, far more than usual. As the font has no
  // program, nothing replaces these values.
  document->GetRoot()->SetFor(
      "AcroForm",
      test::ParseDictionary("<</DR<</Font<</High<</Type/Font/Subtype/TrueType/BaseFont/High"
                            "/Encoding/WinAnsiEncoding/FontDescriptor<</Type/FontDescriptor"
                            "/FontName/High/Flags 32/Ascent 1300/Descent -700/FontBBox[0 -700 999 1300]"
                            ">>>>>>>>>>"));
  const auto widget = test::ParseDictionary("<</Subtype/Widget/DA(/High 0 Tf)>>");
  CBA_FontMap fonts(*document, *widget);
  const pdf::FontPtr added = fonts.GetFontByIndex(fonts.GetLookalikeFontIndex(U'ź', 0));
  ASSERT_TRUE(added);
  // The font needs a letter in use before there is anything to embed.
  added->EncodeText(u"ź");
  fonts.RefreshEmbeddedFonts();
  const CJXQPDF_Dictionary& stated =
      *added->GetFontDict()->GetArrayFor("DescendantFonts")->GetDictAt(0)->GetDictFor("FontDescriptor");
  // The added font states the extent of the field's font, not its own, so a selection across both
  // has one height.
  EXPECT_EQ(stated.GetIntegerFor("Ascent"), 1300);
  EXPECT_EQ(stated.GetIntegerFor("Descent"), -700);
}

// Many programs draw letters in pixels, and embed only those that their text has.
TEST(FontMap, AType3FontGetsLettersThatItLacks) {
  test::PdfBuilder builder;
  // The letter is a plain rectangle from 5 to 55 and 69 high, with an advance of 60. The font
  // matrix of .01 makes this 690 high and 600 wide in thousandths of an em.
  const std::string letter = builder.AddStream("", "60 0 5 0 55 69 d1 5 0 50 69 re f");
  const std::string font = builder.Add(
      "<</Type/Font/Subtype/Type3/FontBBox[0 0 60 69]/FontMatrix[.01 0 0 .01 0 0]/FirstChar 72/LastChar "
      "72/Widths[60]"
      "/Encoding<</Differences[72/H]>>/CharProcs<</H " +
      letter + ">>>>");
  builder.AddPage("", "/Resources<</Font<</T " + font + ">>>>");
  const test::TestDocument document(builder.Build());
  CPWL_FontMap fonts(*document);
  const CJXQPDF_Dictionary* const resources =
      document->GetPage(0)->GetDictFor("Resources")->GetDictFor("Font");
  const int few = fonts.GetOrAddFont(document->GetDocPageData().GetFont(resources->GetDictFor("T")));
  // If the font had the letter already, the lookups below would show nothing.
  ASSERT_FALSE(fonts.CoversChar(few, U'Z'));
  // Both lookups start from the original font, once for a Latin letter and once for a Polish one.
  const int more = fonts.GetLetterFontIndex(U'Z', few), most = fonts.GetLetterFontIndex(U'ź', few);
  ASSERT_GE(more, 0);
  // One entry must hold all three letters, the drawn "H" among them, so that a word need not
  // change fonts midway.
  EXPECT_TRUE(fonts.CoversText(most, u"HZź"));
  // Asking again gives the same entry, so typing a letter twice does not add another font.
  EXPECT_EQ(fonts.GetLetterFontIndex(U'Z', few), more);
  const pdf::FontPtr added = fonts.GetFontByIndex(more);
  const pdf::GlyphBox box = added->GetCharBox(fonts.GetCharCodeInFont(more, U'Z'));
  // The margin leaves room for the true shape of the letter, as the size can be taken from no more
  // than the one rectangle.
  EXPECT_NEAR(box.top, 690, 60) << "as high as the other letters";
  EXPECT_NEAR(box.bottom, 0, 20);
  EXPECT_NEAR(added->GetCharAdvance(fonts.GetCharCodeInFont(more, U'Z')), 600, 100);
}

}  // namespace
