/*
 * Checks how fonts are created, taught, embedded and described, largely by what other programs say
 * of a saved file. TypedPage holds a document of one page: Write adds a line of codes in a given
 * font, and Read saves the document and runs a shell command on the file. Tests of editable fonts
 * create a font, set its flags with MakeTeachable, encode text, which teaches it the characters,
 * and then have its dictionaries written; what is encoded later needs another update. Tests of
 * width arrays, text maps, Type 1 programs and shaping call the code directly and save nothing.
 * Many expected values depend on fonts installed on the machine.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>

#include "host/file_writer.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/writing/edited_font_writer.h"
#include "pdf/writing/font_programs.h"
#include "pdf/writing/system_font_writer.h"
#include "pdf/writing/text_shaper.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace pdf {
namespace {

using namespace std::string_view_literals;
using testing::ContainsRegex;
using testing::HasSubstr;

constexpr char kLatinFile[] = "/usr/share/fonts/truetype/liberation/LiberationSerif-Regular.ttf";

// A file that does not load fails the test and shows its path, but the face is returned all the
// same, so the caller runs on.
CJXQ_Font FaceIn(const char* path) {
  CJXQ_Font face;
  EXPECT_TRUE(face.LoadFromMemory(base::AsBytes(test::ReadFile(path)))) << path;
  return face;
}

// A document of one empty page, on which lines are written and which other programs then read.
class TypedPage {
 public:
  TypedPage() : document_(EmptyPage()) {}
  // What `earlier` has saved, opened again.
  explicit TypedPage(const TypedPage& earlier)
      : document_(test::ReadFile(earlier.folder_.Path("typed.pdf"))),
        content_(earlier.content_),
        lines_(earlier.lines_) {}

  CJXQPDF_Document& document() { return *document_; }

  void Write(const CJXQPDF_Font& font, std::string_view codes, int size = 14) {
    const std::string name = std::to_string(++lines_);
    CJXQPDF_Dictionary& page = *document_->GetPage(0);
    // The page refers to the font by object number, so the font's dictionary must already be an
    // indirect object of this document.
    page.GetOrCreateDictFor("Resources")
        ->GetOrCreateDictFor("Font")
        ->SetReferenceFor(name, &document(), font.GetFontDict()->GetObjNum());
    content_ += CJXQ_ByteString::Format("BT /%s %d Tf 10 %d Td ", name.c_str(), size, 200 - 30 * lines_);
    // Codes may hold zero bytes or parentheses, so the object writer puts them down as a proper
    // PDF string instead of pasting them into the text.
    WritePdfObject(content_, NewPdfString(codes, true).get());
    content_ += " Tj ET\n";
    // SetData replaces the whole stream, which is why content_ keeps all earlier lines.
    page.GetStreamFor("Contents")->SetData(base::ToBytes(base::AsBytes(content_)));
  }

  // `command` names the saved file as $f; what it complains of is part of the answer.
  std::string Read(const std::string& command) {
    // The document is saved on every call, so two calls with a change between them see two
    // different files under the same name.
    EXPECT_TRUE(host::SaveDocument(document(), folder_.Path("typed.pdf")));
    const test::CommandResult result =
        test::RunCommand("f=" + folder_.Path("typed.pdf") + "; " + command + " 2>&1");
    EXPECT_EQ(result.status, 0) << command << "\n" << result.output;
    return result.output;
  }

  // Without an output name pdftoppm writes the picture to standard output. The result is a PGM
  // file with its header, so pictures of different sizes are never equal.
  std::string Picture() { return Read("pdftoppm -gray $f"); }

 private:
  // It is static because it supplies the bytes for document_, the first member to be built, when
  // no other member exists yet.
  static std::string EmptyPage() {
    test::PdfBuilder builder;
    builder.AddPage("");
    return builder.Build();
  }

  test::TestDocument document_;
  test::ScratchFolder folder_;
  std::string content_;
  // A page that is opened again takes over this count along with content_. Starting from 0 would
  // give a new font the name and the place of an old line.
  int lines_ = 0;
};

// This comes before any text is encoded, so that codes are glyph numbers from the first character
// on.
void MakeTeachable(CJXQPDF_Font& font) {
  font.AddFlags(font_state::kGlyphIdCodes | font_state::kWidthsFromFace);
}

TEST(EditedFont, ASubsetDrawsLikeTheWholeFaceAndGivesItsTextBack) {
  struct Case {
    std::u16string family;
    FontCharset charset;
    CJXQ_WideString first_line, second_line;
    // A pattern for the font's row in the pdffonts list: kind of program, encoding, and whether it
    // is embedded.
    const char* listed_as;
  };
  const Case cases[] = {
      {u"Noto Sans CJK SC", FontCharset::kGb2312, u"页面方向", u"需要旋转。", "CID Type 0C +Identity-H +yes"},
      {u"Liberation Serif", FontCharset::kAnsi, u"Größe", u"Wavy €5", "CID TrueType +Identity-H +yes"}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.listed_as);
    TypedPage page;
    const auto font = CreateCIDFontFromSubstitute(page.document(), {.name = c.family, .charset = c.charset});
    ASSERT_TRUE(font);
    MakeTeachable(*font);
    page.Write(*font, font->EncodeText(c.first_line));
    // The font is written after the first line and again after the second. Both lines must come
    // back, so the later update has to add the new characters without losing the old ones.
    ASSERT_TRUE(FinalizeEditedFont(*font));
    page.Write(*font, font->EncodeText(c.second_line));
    ASSERT_TRUE(UpdateEditedCIDFont(*font, false));

    page.Read("qpdf --check $f");
    EXPECT_THAT(page.Read("pdffonts $f"), ContainsRegex(c.listed_as));
    EXPECT_EQ(page.Read("pdftotext -raw -nopgbrk $f -"),
              c.first_line.UTF8Encode() + "\n" + c.second_line.UTF8Encode() + "\n");
    EXPECT_LT(page.Read("cat $f").size(), 150'000u);  // the whole CJK face has 16 MB

    const std::string with_subset = page.Picture();
    // Two blank pictures would also be equal, so the comparison below counts for something only if
    // there is ink.
    EXPECT_GT(std::ranges::count(with_subset, '\0'), 100);
    CJXQPDF_Dictionary& descriptor =
        *font->GetFontDict()->GetArrayFor("DescendantFonts")->GetDictAt(0)->GetDictFor("FontDescriptor");
    // The program is replaced by one made without a set of glyphs, which holds the whole face. It
    // goes under the key already in use: FontFile2 holds TrueType, FontFile3 the CFF programs.
    SetIndirectFor(descriptor, descriptor.KeyExist("FontFile2") ? "FontFile2" : "FontFile3", page.document(),
                   EmbedFontSubset(font->GetFace(), nullptr));
    // Comparing inside EXPECT_TRUE keeps a failure from printing the raw bytes of both pictures.
    EXPECT_TRUE(page.Picture() == with_subset);
  }
}

// Lets the edges of letters be a little lighter or darker.
bool LookAlike(std::string_view picture, std::string_view other) {
  constexpr int kSlight = 40;
  // The casts matter where char is signed: 250 and 10 would be read as -6 and 10, only 16 apart,
  // and pass as alike. Pictures of different length are never alike.
  return std::ranges::equal(picture, other, [](char value, char other_value) {
    return std::abs(static_cast<uint8_t>(value) - static_cast<uint8_t>(other_value)) <= kSlight;
  });
}

TEST(EditedFont, LettersThatAreEmbeddedLargerLookLikeThoseOfALargerSize) {
  for (const std::u16string family : {u"Nimbus Sans", u"Liberation Serif"}) {  // CFF and TrueType
    SCOPED_TRACE(CJXQ_WideString(family).UTF8Encode());
    const auto picture_of = [&](float letter_size, int font_size) {
      TypedPage page;
      const auto font =
          CreateCIDFontFromSubstitute(page.document(), {.name = family, .letter_size = letter_size});
      MakeTeachable(*font);
      page.Write(*font, font->EncodeText(u"W"), font_size);
      EXPECT_TRUE(UpdateEditedCIDFont(*font, /*force=*/true));
      return page.Picture();
    };
    const std::string picture = picture_of(1, 48);  // 100 pixels
    // Letters enlarged 1.6 times at size 30 are as large as plain ones at 30 × 1.6 = 48. The next
    // check leaves out the enlargement and must fail to match, which shows that the tolerance does
    // not let everything pass.
    EXPECT_TRUE(LookAlike(picture_of(1.6f, 30), picture));
    EXPECT_FALSE(LookAlike(picture_of(1, 30), picture));
  }
}

TEST(EditedFont, AFaceIsTakenFromTheFileThatIsNamed) {
  TypedPage page;
  // Both faces come from one file, so just the index tells them apart: the names below are those
  // of the jp and the sc face.
  for (const int index : {0, 2}) {  // of a collection
    const auto font = CreateCIDFontFromData(page.document(),
                                            {"/usr/share/fonts/opentype/noto/NotoSerifCJK-Bold.ttc", index});
    ASSERT_TRUE(font);
    MakeTeachable(*font);
    page.Write(*font, font->EncodeText(u"页面"));
    ASSERT_TRUE(UpdateEditedCIDFont(*font, false));
  }
  EXPECT_EQ(page.Read("pdftotext -raw -nopgbrk $f -"), "页面\n页面\n");
  const std::string fonts = page.Read("pdffonts $f");
  EXPECT_THAT(fonts, HasSubstr("NotoSerifCJKjp-Bold"));
  EXPECT_THAT(fonts, HasSubstr("NotoSerifCJKsc-Bold"));
  // A file that cannot be opened gives null instead of a font without a face.
  EXPECT_FALSE(CreateCIDFontFromData(page.document(), {"/no/such/font.ttf"}));
}

// Glyph numbers mean the same only in the very face that was embedded.
TEST(EditedFont, LaterSessionsAddToTheSubsetOfTheSameFace) {
  struct Case {
    const char* what;
    void (*change)(CJXQPDF_Document&, CJXQPDF_Dictionary& descendant);
    // How many embedded programs the second file should have, as wc prints it: 1 if the sessions
    // share a subset, 2 if the later one had to embed its own.
    const char* programs;
  };
  const Case cases[] = {{"widths of its own",
                         [](CJXQPDF_Document&, CJXQPDF_Dictionary& font) {
                           // Three numbers in a W array are a range: the CIDs 9998 to 9999 get the
                           // width 500. The font then no longer has just the widths of the face,
                           // so the next session must leave it alone.
                           for (const int value : {9998, 9999, 500}) font.GetArrayFor("W")->AddInteger(value);
                         },
                         "2\n"},
                        {"the same font", [](CJXQPDF_Document&, CJXQPDF_Dictionary&) {}, "1\n"},
                        {"another program",
                         [](CJXQPDF_Document& document, CJXQPDF_Dictionary& font) {
                           // The dictionaries still name the regular face while the program is the
                           // bold one. Sharing therefore has to depend on the program itself, not
                           // on the name.
                           const CJXQ_Font bold =
                               FaceIn("/usr/share/fonts/truetype/liberation/LiberationSerif-Bold.ttf");
                           SetIndirectFor(*font.GetDictFor("FontDescriptor"), "FontFile2", document,
                                          EmbedFontSubset(bold, nullptr));
                         },
                         "2\n"}};
  const auto write = [](TypedPage& page, const CJXQ_WideString& line) {
    const auto font = CreateCIDFontFromSubstitute(page.document(), {.name = u"Liberation Serif"});
    MakeTeachable(*font);
    page.Write(*font, font->EncodeText(line));
    EXPECT_TRUE(UpdateEditedCIDFont(*font, /*force=*/true));
    // The descendant is handed back so that a case can change it before the file is saved.
    return font->GetFontDict()->GetArrayFor("DescendantFonts")->GetDictAt(0);
  };
  std::string apart;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TypedPage first;
    c.change(first.document(), *write(first, u"Größe"));
    // The command does nothing; the call is there for the saving. The second page is built from
    // that file and would miss the change without it.
    first.Read("true");
    TypedPage second(first);
    write(second, u"Wavy €5");
    // Length1 stands in the dictionary of each embedded TrueType program, and grep prints each
    // find on a line of its own, so the lines count the programs.
    EXPECT_EQ(second.Read("grep -ao /Length1 $f | wc -l"), c.programs);
    EXPECT_EQ(second.Read("qpdf --check $f > /dev/null && pdftotext -raw -nopgbrk $f -"), "Größe\nWavy €5\n");
    // The order of the cases matters. The first keeps the picture drawn from two separate subsets,
    // and the second must draw the same from one shared subset.
    if (&c == &cases[0]) apart = second.Picture();
    if (&c == &cases[1]) {
      EXPECT_TRUE(second.Picture() == apart);
    }
  }
}

TEST(EditedFont, AProgramIsEmbeddedOnlyIfItsLicenceAllows) {
  for (const bool restricted : {false, true}) {
    std::string program = test::ReadFile(kLatinFile);
    // An entry in the table directory is a tag, a checksum, an offset and a length of four bytes
    // each, so the offset of the table stands 8 bytes after the start of its tag.
    const size_t os2_table = ReadBigEndianU32(program, program.find("OS/2") + 8);
    // Bytes 8 and 9 of the OS/2 table are the embedding permissions, high byte first. The value 2
    // forbids embedding and 0 allows it.
    program[os2_table + 9] = restricted ? 2 : 0;

    TypedPage page;
    const int glyph = FaceIn(kLatinFile).GetServiceGlyph('f');
    const auto font =
        CreateCIDFontFromFontData(page.document(), u"", base::AsBytes(program), {{glyph, u"ffi"}}, false);
    MakeTeachable(*font);
    // The code is written by hand as two bytes, a zero and the glyph number, so the glyph must be
    // below 256. EncodeText is not used, as the glyph of f here stands for the text ffi.
    page.Write(*font, font->EncodeText(u"o") + std::string{0, static_cast<char>(glyph)});
    ASSERT_TRUE(FinalizeEditedFont(*font));
    EXPECT_THAT(page.Read("pdffonts $f"), ContainsRegex(restricted ? "Identity-H +no" : "Identity-H +yes"));
    // The o is followed by the glyph taught as ffi. The text has to be found in both cases, for it
    // does not depend on an embedded program.
    EXPECT_THAT(page.Read("pdftotext $f -"), HasSubstr("offi"));
  }
}

TEST(EditedFont, ASimpleFontBecomesCompositeUnlessItsFaceIsType1) {
  const std::pair<const char*, const char*> cases[] = {
      {kLatinFile, "CID TrueType +Custom +yes"},
      {"/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf", "CID Type 0C.* +Custom +yes"},
      {"/usr/share/fonts/type1/urw-base35/NimbusRoman-Regular.t1", "Type 1 +WinAnsi +yes"}};
  for (const auto& [file, listed_as] : cases) {
    TypedPage page;
    const auto font = page.document().LoadFont(page.document().AddIndirectObject(
        test::ParseDictionary("<</Type/Font/Subtype/Type1/BaseFont/Times-Roman/Encoding/WinAnsiEncoding>>")));
    font->GetFace() = FaceIn(file);
    // The face has just been exchanged under a font that was already loaded, so its glyphs are
    // settled again before anything is taught or written.
    font->ReapplyGlyphOverrides();
    font->AddUnicodeForCode('W', u'W');
    ASSERT_TRUE(FinalizeEditedFont(*font));
    // The same single byte is written in all three cases: the font that became composite must
    // still understand the code it had as a simple font.
    page.Write(*font, "W");
    EXPECT_THAT(page.Read("pdffonts $f"), ContainsRegex(listed_as));
    // The line starts at 10 with size 14, and W is 0.944 of the size wide: 10 + 14 × 0.944 =
    // 23.216.
    EXPECT_THAT(page.Read("pdftotext -bbox $f -"), ContainsRegex(R"(xMax="23\.2[0-9]*"[^>]*>W<)"));
  }
}

TEST(FontDictionaries, WidthsAreRangesWhereTheyRepeat) {
  // A range is first, last and width; a list is the first number and an array. In the last case
  // CID 2 is missing, so equal widths on both sides may not be joined, or CID 2 would get one too.
  const std::pair<std::map<int, int>, const char*> cases[] = {
      {{{1, 500}, {2, 500}, {3, 500}}, "[1 3 500]"},
      {{{1, 500}, {2, 600}, {3, 700}}, "[1 [500 600 700]]"},
      {{{1, 500}, {2, 600}, {3, 600}, {4, 600}, {5, 1}}, "[1 [500] 2 4 600 5 [1]]"},
      {{{1, 500}, {3, 500}}, "[1 [500] 3 [500]]"}};
  for (const auto& [widths, array] : cases)
    EXPECT_TRUE(BuildWidthArray(widths)->Equals(test::ParseObject(array).get())) << array;
}

TEST(FontDictionaries, ToUnicodeComesInBlocksOfAHundred) {
  CodeTexts texts;
  for (uint32_t code = 1; code <= 150; ++code) texts[code] = u"é";
  const auto stream = BuildToUnicodeStream(texts);
  const std::string cmap(CJXQPDF_StreamReader(stream.get()).GetText());
  // Code 100 is 0064 in hexadecimal and must close the first block; the remaining 150 - 100 = 50
  // codes make the second.
  EXPECT_THAT(cmap, HasSubstr("100 beginbfchar\n<0001> <00E9>\n"));
  EXPECT_THAT(cmap, HasSubstr("<0064> <00E9>\nendbfchar\n50 beginbfchar\n"));
}

TEST(FontPrograms, APfbFileLosesItsSegmentMarks) {
  // Each segment starts with 80, a kind and a length of four bytes, lowest first. The last one
  // claims 255 bytes where three are left, so it is dropped whole. The literal needs its sv
  // suffix, as a plain string would end at the first zero byte.
  const auto stream = BuildType1Program(
      base::AsBytes("\x80\1\2\0\0\0ab\x80\2\3\0\0\0xyz\x80\1\1\0\0\0!\x80\1\xFF\0\0\0cut"sv));
  EXPECT_EQ(CJXQPDF_StreamReader(stream.get()).GetText(), "abxyz!");
  EXPECT_EQ(stream->GetDict()->GetIntegerFor("Length1"), 2);
  EXPECT_EQ(stream->GetDict()->GetIntegerFor("Length2"), 3);
  EXPECT_EQ(stream->GetDict()->GetIntegerFor("Length3"), 1);
}

TEST(SystemFont, OtherProgramsReadTextInEveryCharset) {
  struct Case {
    LogicalFont font;
    CJXQ_WideString text;
    const char* listed_as;
  };
  // The Japanese text mixes lengths: A and the halfwidth katakana take one byte in Shift JIS, the
  // two kanji take two bytes each.
  const Case cases[] = {
      {{u"Liberation Sans", FontCharset::kAnsi, 700, true},
       u"€uro",
       "LiberationSans,BoldItalic +TrueType +WinAnsi"},
      {{u"Liberation Sans", FontCharset::kCyrillic}, u"Поворот", "LiberationSans +TrueType +Custom"},
      {{u"Noto Sans CJK JP", FontCharset::kShiftJis}, u"A回転ｶ", "90ms-RKSJ-H"},
      {{u"Noto Sans CJK KR", FontCharset::kHangul}, u"회전", "KSCms-UHC-H"}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.listed_as);
    TypedPage page;
    const auto font = AddWindowsFont(page.document(), c.font, false, true);
    ASSERT_TRUE(font);
    const CJXQ_ByteString codes = font->EncodeText(c.text);
    page.Write(*font, codes);
    EXPECT_THAT(page.Read("pdffonts $f"), ContainsRegex(c.listed_as));
    EXPECT_THAT(page.Read("pdftotext $f -"), HasSubstr(c.text.UTF8Encode()));
    const uint32_t first = font->CharCodeFromUnicode(c.text[0]);
    // The comparison runs for €, П and A, whose codes have one byte. The Korean syllable has a
    // code of two bytes and is passed over.
    if (first < 0x100) {
      EXPECT_EQ(font->GetCharAdvance(first), font->GetFaceAdvance(first));
    }
  }
}

TEST(SystemFont, ACharacterBeyondTheCodePageAsksForAUnicodeCMap) {
  test::TestDocument document;
  // The probe decides between the encodings: 页 is in the GBK code page, while the Hangul syllable
  // is not and needs the Unicode CMap. Both names end in V because vertical writing is asked for.
  const auto encoding_for = [&](char16_t probe) {
    return AddFont(*document, FaceIn(kLatinFile), FontCharset::kGb2312, true, probe)
        ->GetFontDict()
        ->GetStringFor("Encoding");
  };
  EXPECT_EQ(encoding_for(u'页'), "GBK-EUC-V");
  EXPECT_EQ(encoding_for(u'회'), "UniGB-UTF16-V");
  // An empty face gives null, not a font without a program.
  EXPECT_FALSE(AddFont(*document, CJXQ_Font(), FontCharset::kAnsi, false));
}

TEST(TextShaper, ArabicJoinsAndComesInReadingOrder) {
  const CJXQ_Font face = FaceIn("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  const CJXQ_FontShaper shaper(face);
  const std::pair<std::u16string_view, std::vector<std::u16string>> cases[] = {
      {u"\u0628\u064A\u062A", {u"\u0628", u"\u064A", u"\u062A"}},
      {u"\u0633\u0644\u0627\u0645", {u"\u0633", u"\u0644\u0627", u"\u0645"}},  // lam and alef are one glyph
      {u"\u0633\u0644\u0627", {u"\u0633", u"\u0644\u0627"}}};
  for (const auto& [text, expected] : cases) {
    const std::vector<CJXQ_ShapedCluster> clusters = shaper.ShapeText(text);
    std::vector<std::u16string> characters;
    for (const CJXQ_ShapedCluster& cluster : clusters) {
      characters.push_back(cluster.characters);
      EXPECT_EQ(cluster.x_advance, face.GetGlyphAdvance(cluster.glyph));
    }
    // The clusters follow the order of the characters in the text, though the line is drawn from
    // right to left. Two characters that share a glyph come as one cluster.
    EXPECT_EQ(characters, expected);
    // The first letter joins the next one, so its glyph must differ from the one the face gives
    // for the letter alone.
    EXPECT_NE(clusters[0].glyph, face.GetServiceGlyph(text[0]));
  }
}

TEST(TextShaper, ThaiMarksTakeNoRoomAndPairsAreCut) {
  const CJXQ_Font face = FaceIn("/usr/share/fonts/truetype/tlwg/Loma.ttf");
  const CJXQ_FontShaper shaper(face);
  const std::vector<CJXQ_ShapedGlyph> glyphs = shaper.ShapeThaiText(u"ที่ฤๅ");
  // The text has five characters: a consonant, a vowel mark, a tone mark and then the pair. Each
  // gives one glyph.
  ASSERT_EQ(glyphs.size(), 5u);
  EXPECT_EQ(glyphs[0].x_advance, face.GetGlyphAdvance(glyphs[0].glyph));
  EXPECT_EQ(glyphs[2].x_advance, 0);
  EXPECT_EQ(glyphs[2].cluster, 2);
  // The second half of the pair begins a piece of its own, and clusters count from the start of
  // their piece, so this is 0 and not 4.
  EXPECT_EQ(glyphs[4].cluster, 0);

  std::vector<bool> continues;
  for (const CJXQ_ShapedCluster& cluster : shaper.ShapeThaiClusters(u"ที่น"))
    continues.push_back(cluster.continues_cluster);
  // The two marks continue the cluster of the first consonant, and the second consonant opens a
  // new one.
  EXPECT_EQ(continues, (std::vector{false, true, true, false}));
  // Without a face there is still a cluster for the character, with glyph 0.
  EXPECT_EQ(CJXQ_FontShaper(CJXQ_Font()).ShapeText(u"a").at(0).glyph, 0);
}

}  // namespace
}  // namespace pdf
