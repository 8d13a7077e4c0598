/*
 * Checks text extraction, navigation, ranges, search and link detection on small pages written as
 * PDF operators. MakePage supplies a fixed set of fonts whose widths make positions easy to
 * reckon, Extracted puts operators on such a page and extracts its text, and Shown makes line
 * breaks and hyphen markers visible for comparison. Expected texts therefore follow from the
 * coordinates in the operators, so a changed font width or starting point would upset many tests
 * at once. Larger layouts are put together in loops that build the operators and the expected text
 * side by side.
 */
#include "pdf/text/text_page.h"

#include <gmock/gmock.h>

#include <array>
#include <climits>
#include <ctime>

#include "base/utf8.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/form_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/link_extraction.h"
#include "pdf/text/missing_unicode.h"
#include "pdf/text/text_search.h"
#include "testing/test_rendering.h"

namespace {

using testing::ElementsAre;

// /M is Courier, 6 wide at size 10. So is /U, whose letters mean other things: a, b, c are Hebrew, B and L
// the Arabic beh and lam-alef, S a Phoenician letter, F the ligature fi, X, Y Chinese, E and e are É, é, ^ is
// an accent for the letter before it. /H claims to be twice as high as it is. /P is made of pixels, 50 to the
// em. /G is a composite font that knows the letter of one of its glyphs: B. /A is Courier too: ' is an
// accent, i has no dot, x, y are Hebrew, _ is a vowel sign, z a Thai one, M, W its halves, T, N are Thai, |
// and the blank A0 are called tabs, % a radical, and # an arrow of Wingdings. /D is Symbol, where # is a long
// dash. /E is TeX's font for the sign of the euro. /T has a Thai sign, S, that is painted before its origin.
test::TestContent MakePage(const std::string& content, const std::string& form = "") {
  test::PdfBuilder pdf;
  // The number before beginbfchar is that of the entries, here 13, and has to grow with them. L
  // and S matter for their length: L stands for two characters, S for one that takes two UTF-16
  // units.
  const std::string map = pdf.AddStream(
      "",
      "1 begincodespacerange <00> <FF> endcodespacerange 13 beginbfchar <A0> <00A0> <5E> <0302> <61> <05D0> "
      "<42> <0628> <62> <05D1> "
      "<63> <05D2> "
      "<4C> <06440627> <53> <D802DD00> <46> <FB01> <58> <4E2D> <59> <6587> <45> <00C9> <65> <00E9> "
      "endbfchar");
  const std::string courier = "/Type/Font/Subtype/Type1/BaseFont/Courier";
  // Ascent and descent add up to 2272 thousandths, so a line of size 10 claims a height of 22.7.
  // The only width belongs to code 42, the asterisk, which is why texts in this font consist of
  // asterisks.
  const std::string high =
      "/Type/Font/Subtype/TrueType/BaseFont/Marks/FirstChar 42/Widths[600]/FontDescriptor"
      "<</Type/FontDescriptor/FontName/Marks/Flags 32/Ascent 1841/Descent -431/FontBBox[0 -431 600 1841]>>";
  const std::string accents =
      pdf.AddStream("",
                    "15 beginbfchar <54> <0E1E> <53> <0E31> <4E> <0E19> <23> <F0D8> "
                    "<25> <2F64> <27> <00B4> <69> <0131> <78> <05D0> <79> <05D1> "
                    "<7A> <0E33> <4D> <0E4D> <57> <0E32> <5F> <05B8> <7C> <0009> <A0> <0009> endbfchar");
  const std::string dash = pdf.AddStream("", "1 beginbfchar <23> <F0BE> endbfchar");
  // Only code 0041 has an entry, and it reads as B, not A. Any other code, such as 02C6, stays
  // without a letter and shows as U+FFFD.
  const std::string few_letters = pdf.AddStream("", "1 beginbfchar <0041> <0042> endbfchar endcmap");
  const std::string composite =
      "/Type/Font/Subtype/Type0/BaseFont/Glyphs/Encoding/Identity-H/DescendantFonts[<</Type/Font/Subtype"
      "/CIDFontType2/BaseFont/Glyphs/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/DW "
      "600>>]"
      "/ToUnicode " +
      few_letters;
  const std::string glyph = pdf.AddStream("", "30 0 0 0 25 35 d1 0 0 25 35 re f");
  // With the identity as font matrix, a glyph 30 wide measures 6 at size .2, as much as a Courier
  // letter at size 10. Kernings count in thousandths of the size: 2000 steps back by .4, and
  // -20000 leaves a gap of 4, enough for a blank.
  const std::string pixels =
      "/Type/Font/Subtype/Type3/FontBBox[0 0 0 0]/FontMatrix[1 0 0 1 0 0]/FirstChar 97/Widths[30 30]"
      "/Encoding<</Differences[97/a/b]>>/CharProcs<</a " +
      glyph + "/b " + glyph + ">>";
  // Code 2 has a glyph name that tells no letter, and there is no ToUnicode. At size 10 the glyph
  // is 30 * .02 * 10 = 6 wide.
  const std::string nameless =
      "/Type/Font/Subtype/Type3/FontBBox[0 0 50 50]/FontMatrix[.02 0 0 .02 0 0]/FirstChar 2/Widths[30]"
      "/Encoding<</Differences[2/g2]>>/CharProcs<</g2 " +
      glyph + ">>";
  // The width is 0 and the ink lies between -300 and 0, thus wholly before the origin, so the sign
  // sits above whatever was painted last.
  const std::string sign = pdf.AddStream("", "0 0 -300 600 0 750 d1 -300 600 300 150 re f");
  const std::string signs =
      "/Type/Font/Subtype/Type3/FontBBox[-300 0 0 800]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 83/Widths[0]"
      "/Encoding<</Differences[83/S]>>/CharProcs<</S " +
      sign + ">>/ToUnicode " + accents;
  const std::string fonts = "/Font<</T<<" + signs + ">>/S<<" + nameless + ">>/P<<" + pixels + ">>/M<<" +
                            courier + ">>/U<<" + courier + "/ToUnicode " + map + ">>/A<<" + courier +
                            "/ToUnicode " + accents +
                            ">>/D<</Type/Font/Subtype/Type1/BaseFont/Symbol/ToUnicode " + dash +
                            ">>/E<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+TeX-feymr10>>/H<<" + high +
                            ">>/G<<" + composite + ">>>>";
  // The form is in the resources even if the content never paints it; without `form` it is empty.
  const std::string x = pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]", form);
  return test::TestContent(content, fonts + "/XObject<</X " + x + ">>", pdf);
}

// The operators start at 20, 150 in Courier of size 10, so letter n of the first line begins at 20
// + 6 * n, counted from 0. A `matrix` stands before BT and moves or turns all of the text.
struct Extracted {
  explicit Extracted(const std::string& operators, const TextPageOptions& options = {},
                     const std::string& matrix = "")
      : page(MakePage(matrix + " BT /M 10 Tf 20 150 Td " + operators + " ET")), text(&*page, options) {
    text.ExtractPage();
  }

  // Declared before `text`, which keeps a pointer to the page and so has to be built after it and
  // destroyed before it.
  test::TestContent page;
  CJXQPDF_TextPage text;
};

// With "|" for a line break and "~" for a hyphen marker.
std::string Shown(CJXQ_WideString text) {
  // Only the pair becomes a bar; a single CR or LF would stay and make the comparison fail.
  text.Replace(u"\r\n", u"|");
  std::ranges::replace(text, pdf::kHyphenMarkerText, u'~');
  return Utf16ToUtf8String(text);
}

std::string TextOf(const CJXQPDF_TextPage& page) { return Shown(page.GetRangeText(0, pdf::kToTheEnd)); }

// Each case is read in six ways that must agree: with records, as text only, a second time by the
// same object, and on three turned pages.
TEST(TextPage, ReadsWhatThePageShows) {
  struct Case {
    const char *what, *operators, *text;
  };
  // Td moves from the start of the previous line, not from the end of what was shown. So (on), 12
  // wide, followed by 12.5 0 Td leaves a gap of .5 and makes one word, while 16 0 Td leaves 4 and
  // makes two. In the same way "(l) Tj 6 0 Td (l) Tj" is a double letter, but "(hi) Tj .3 0 Td
  // (hi) Tj" lies upon itself and is read once. Right-to-left cases are painted in the order seen
  // from the left and expected in the order of reading.
  const Case cases[] = {
      {"nothing", "", ""},
      {"a word in two objects", "(on) Tj 12.5 0 Td (e) Tj", "one"},
      {"a gap between objects", "(on) Tj 16 0 Td (e) Tj", "on e"},
      {"a narrow space object", "(on) Tj 12 0 Td ( ) Tj 1 0 Td (e) Tj", "on e"},
      {"one in other type", "(on) Tj 12 0 Td /M 5 Tf ( ) Tj 1 0 Td /M 10 Tf (e) Tj", "on e"},
      {"kerning and a word gap", "[(o) -30 (n) -300 (e)] TJ", "on e"},
      {"letter spacing", "4 Tc (wid) Tj 30 0 Td (e) Tj", "wide"},
      {"runs of spaces", "(a   b) Tj", "a b"},
      {"words set closely", "/D 10 Tf (a) Tj 7.81 0 Td (b) Tj", "\u03B1 \u03B2"},
      {"a line drawn backwards", "24 0 Td (two) Tj -24 0 Td (one) Tj", "one two"},
      {"lines drawn upwards", "(low) Tj 0 12 Td (high) Tj", "high|low"},
      {"columns", "(a1) Tj 0 -12 Td (a2) Tj 100 12 Td (b1) Tj 0 -12 Td (b2) Tj", "a1|a2|b1|b2"},
      {"bullets painted after two columns",
       "(one) Tj 0 -12 Td (two) Tj 100 12 Td (b1) Tj 0 -12 Td (b2) Tj -112 12 Td (\\267 ) Tj 0 -12 Td (\\267 "
       ") Tj",
       "• one|• two|b1|b2"},
      {"values above neighbouring bars", "(67.5) Tj 24.5 3 Td (68.5) Tj 24.5 -1.5 Td (61) Tj",
       "67.5 68.5 61"},
      {"a number in two objects, and one along a curve",
       "(19) Tj 12.3 .3 Td (85) Tj 40 0 Td (1) Tj 6 1.5 Td (9) Tj 6 1.5 Td (85) Tj", "1985 1985"},
      {"a superscript", "(ab) Tj 12 4 Td /M 6 Tf (2) Tj 3.6 -4 Td /M 10 Tf (c) Tj", "ab2c"},
      {"kernings of pixels", "/P .2 Tf [(a) 2000 (b) -20000 (a) 2000 (b)] TJ", "ab ab"},
      {"accents whose origins lie behind the next text",
       "/U 10 Tf (in) Tj 12.5 .1 Td [600 (^)] TJ -.5 -.1 Td (on) Tj 13 .1 Td [600 (^)] TJ -1 -.1 Td (i) Tj",
       "in\u0302on\u0302i"},
      {"a Thai sign that lies mostly behind its letter",
       "/A 10 Tf (T) Tj /T 10 Tf 7.5 0 Td (S) Tj /A 10 Tf -1.5 0 Td (N) Tj", "\u0E1E\u0E31\u0E19"},
      {"a power above a low letter that begins the line",
       "(and so) Tj 0 -22 Td (x) Tj /M 6 Tf 6 5 Td (2) Tj /M 10 Tf 6 -5 Td (+) Tj 9 0 Td (y) Tj",
       "and so|x2 + y"},
      {"a power of one letter", "(x) Tj /M 6 Tf 6 3.5 Td (2) Tj /M 10 Tf 3.6 -3.5 Td ( is) Tj", "x2 is"},
      {"an exponent behind an index",
       "(SO) Tj /M 6 Tf 12 -2 Td (4) Tj 3.6 6 Td (2-) Tj /M 10 Tf 7.2 -4 Td ( is) Tj", "SO42- is"},
      {"a raised number behind a full stop",
       "(end) Tj 18 0 Td (.) Tj /M 6 Tf 6 4.5 Td (1) Tj /M 10 Tf 3.6 -4.5 Td ( Then) Tj", "end.1 Then"},
      {"a label halfway between its rows", "0 -6 Td (name) Tj 60 6 Td (row 1) Tj 0 -12 Td (row 2) Tj",
       "name row 1|row 2"},
      {"two rows beside a high label, painted word by word",
       "/M 14 Tf (HI) Tj /M 9 Tf 23 4.5 Td (both) Tj 27 0 Td (the) Tj 21.6 0 Td (high) Tj 27 0 "
       "Td (Hill) Tj 27 0 Td (and) Tj 21.6 0 Td (that) Tj -124.2 -9 Td (flat) Tj 27 0 Td "
       "(fields) Tj 37.8 0 Td (below) Tj 32.4 0 Td (are) Tj 21.6 0 Td (wet) Tj",
       "HI both the high Hill and that|flat fields below are wet"},
      {"a label painted last", "60 0 Td (yes) Tj 60 0 Td (no) Tj -120 0 Td (wet?) Tj", "wet? yes no"},
      {"bullets that claim the line above",
       "/H 10 Tf (*) Tj /M 10 Tf 12 0 Td (on) Tj 12 0 Td (e) Tj "
       "/H 10 Tf -24 -14 Td (*) Tj /M 10 Tf 12 0 Td (tw) Tj 12 0 Td (o) Tj",
       "* one|* two"},
      {"ink at different heights of one line", "(-) Tj 6 0 Td (,) Tj 6 0 Td (a) Tj", "-,a"},
      {"bold by repeating", "(hi) Tj .3 0 Td (hi) Tj", "hi"},
      {"a shadow painted letter by letter, and a column beside it",
       "(h) Tj 6 0 Td (i) Tj -5.3 .3 Td (h) Tj 6 0 Td (i) Tj -6.7 -20 Td (one) Tj 60 0 Td (two) Tj 0 -12 Td "
       "(too) Tj",
       "hi|one two|too"},
      {"a double letter", "(l) Tj 6 0 Td (l) Tj", "ll"},
      {"a hyphen", "(hy-) Tj 0 -12 Td (phen) Tj", "hy~phen"},
      {"a minus", "(19-) Tj 0 -12 Td (20) Tj", "19-|20"},
      {"turned, by letters", "0 1 -1 0 50 50 Tm (u) Tj 6 0 Td (p) Tj -6 -12 Td (on) Tj", "up|on"},
      {"upside down", "-1 0 0 -1 150 50 Tm (one) Tj 24 0 Td (two) Tj", "one two"},
      {"a scan whose letters are squeezed to the width of their words",
       "/M 8 Tf (no) Tj 60 0 Td 10 Tz (a) Tj 100 Tz -60 -9 Td (so) Tj", "no a|so"},
      {"a skewed scan", "1 -.002 0 1 20 150 Tm (one) Tj 1 .002 0 1 20 138 Tm (two) Tj", "one|two"},
      {"lines askew that rise into each other",
       "1 .05 -.05 1 20 100 Tm (a long line of text) Tj 1 .05 -.05 1 20.6 88 Tm (and the next one) Tj",
       "a long line of text|and the next one"},
      {"lines askew in a font that claims more than their distance",
       "/H 20 Tf 1 .08 -.08 1 20 100 Tm (***) Tj 1 .08 -.08 1 21.7 84 Tm (************) Tj",
       "***|************"},
      {"a replacement", "/Span<</ActualText(ten)>>BDC (1) Tj (0) Tj EMC (th) Tj", "tenth"},
      {"a bullet and a blank replaced by one without width",
       "(o) Tj /Span<</ActualText<FEFF200B>>>BDC ( ) Tj EMC 30 0 Td (one) Tj", "o one"},
      {"tabs as replacements",
       "(To:) Tj /Span<</ActualText<FEFF0009>>>BDC 0 -12 Td ( ) Tj EMC 60 0 Td (one) Tj "
       "/Span<</ActualText<FEFF0009>>>BDC -60 -12 Td ( ) Tj EMC 60 0 Td (two) Tj",
       "To:|one|two"},
      {"a ligature", "/U 10 Tf (Fn) Tj", "fin"},
      {"a glyph without a letter", "/G 10 Tf <004102C6> Tj", "B\uFFFD"},
      {"an accent painted before its letter", "/A 10 Tf [(r) (') 600 (ev) 10 (') 600 (e)] TJ",
       "r\u00E9v\u00E9"},
      {"accents that are texts of their own",
       "/A 10 Tf (jard) Tj 24 .1 Td (') Tj 0 -.1 Td (in ) Tj 24 .1 Td (') Tj 0 -.1 Td (el) Tj",
       "jard\u00EDn \u00E9l"},
      {"an accent that stands for an apostrophe", "/A 10 Tf (no's) Tj", "no\u00B4s"},
      {"letters painted one by one, and spaced out",
       "(w) Tj 8 0 Td (i) Tj 8 0 Td (d) Tj 8 0 Td (e) Tj 8 0 Td ( ) Tj 8 0 Td (o) Tj 8 0 Td (n) Tj",
       "wide on"},
      {"a spaced-out word below spaced-out words",
       "(a) Tj 9 0 Td (n) Tj 9 0 Td ( ) Tj 9 0 Td (o) Tj 9 0 Td (x) Tj "
       "-36 -12 Td (w) Tj 9 0 Td (i) Tj 9 0 Td (d) Tj 9 0 Td (e) Tj",
       "an ox|wide"},
      {"letters spaced out by kernings", "[(w) -200 (i) -200 (d) -200 (e) -200 ( ) -200 (o) -200 (n)] TJ",
       "wide on"},
      {"figures in columns", "30 Tc [(10) 900 (2) ] TJ 0 Tc 130 0 Td (4) Tj", "1 0 2 4"},
      {"single letters in columns", "(a) Tj 12 0 Td (b) Tj 12 0 Td (c) Tj 12 0 Td (d) Tj 12 0 Td (e) Tj",
       "a b c d e"},
      {"a vowel sign painted before the text of its letter", "/A 10 Tf (xy) Tj 12 0 Td (_) Tj 0 0 Td (xy) Tj",
       "\u05D1\u05D0\u05B8\u05D1\u05D0"},
      {"a blank called a tab", "/A 10 Tf (on\\240e) Tj", "on e"},
      {"a sign called a tab", "/A 10 Tf (on|e) Tj", "on\uFFFDe"},
      {"a bullet of Wingdings in another font", "/A 10 Tf (# one) Tj", "\u27A2 one"},
      {"a radical in place of its ideograph", "/A 10 Tf (%) Tj", "\u7528"},
      {"a bullet of Symbol", "/D 10 Tf (#) Tj /M 10 Tf ( one) Tj", "\u23AF one"},
      {"a euro of TeX", "/E 10 Tf (e) Tj /M 10 Tf (5) Tj", "\u20AC5"},
      {"a blank painted beneath a ligature", "/U 10 Tf [(F) 600 ( ) (n)] TJ", "fin"},
      {"a blank that is the ring of a Thai vowel", "/A 10 Tf (k z) Tj", "k\u0E33"},
      {"a sign at the code of a hyphen marker", "/S 10 Tf (\\002) Tj", "\uFFFD"},
      {"the title, the heads of a table and the foot painted last, or first",
       "0 -60 Td (foot) Tj 0 36 Td (a1) Tj 60 0 Td (b1) Tj -60 -12 Td (a2) Tj 60 0 Td (b2) Tj "
       "-60 24 Td (A) Tj 60 0 Td (B) Tj -60 14 Td (the title) Tj",
       "the title|A B|a1 b1|a2 b2|foot"},
      {"the last row of a roomy table, and a note painted after it",
       "(some text above the table) Tj 0 -40 Td (a1) Tj 60 0 Td (b1) Tj -60 -30 Td (a2) Tj 60 0 Td (b2) Tj "
       "-60 -30 Td (a3) Tj 60 0 Td (b3) Tj 40 80 Td (note) Tj",
       "some text above the table|a1 b1|a2 b2|a3 b3|note"},
      {"the page number below one of the columns, painted after that",
       "(a1) Tj 0 -12 Td (a2) Tj 0 -60 Td (9) Tj 40 72 Td (b1) Tj 0 -12 Td (b2) Tj", "a1|a2|b1|b2|9"},
      {"headings painted after the text of their columns",
       "(left) Tj 0 -12 Td (text) Tj 0 30 Td (Head) Tj 90 -18 Td (right) Tj 0 -12 Td (too) Tj 0 30 Td (Two) "
       "Tj",
       "Head|left|text|Two|right|too"},
      {"the end of a line painted after the next lines",
       "(one) Tj 0 -12 Td (two and more) Tj 0 -12 Td (three) Tj 18 24 Td (end) Tj 100 0 Td (b1) Tj 0 -12 Td "
       "(b2) Tj",
       "oneend|two and more|three|b1|b2"},
      {"a column within a table painted last",
       "(a1) Tj 60 0 Td (c1) Tj 30 0 Td (d1) Tj 30 0 Td (e1) Tj -120 -12 Td (a2) Tj 60 0 Td (c2) Tj 30 0 Td "
       "(d2) Tj "
       "30 0 Td (e2) Tj -90 12 Td (b1) Tj 0 -12 Td (b2) Tj",
       "a1 b1 c1 d1 e1|a2 b2 c2 d2 e2"},
      {"a caption beside the narrow lines of a sentence",
       "/M 5 Tf (a lake that lay below) Tj 0 -6 Td (which all the boats of) Tj 0 -6 Td (the old town lay in "
       "rows, and slept.) Tj 73 6 Td (a boat at dusk) Tj",
       "a lake that lay below|which all the boats of|the old town lay in rows, and slept.|a boat at dusk"},
      {"a number behind a line of a sentence",
       "/M 5 Tf (a lake that lay below) Tj 0 -6 Td (which all the boats of) Tj 0 -6 Td (the old town lay in "
       "rows, and slept.) Tj 73 6 Td (12) Tj",
       "a lake that lay below|which all the boats of 12|the old town lay in rows, and slept."},
      {"labels painted after the values of all rows",
       "60 0 Td (1) Tj 0 -12 Td (2) Tj 0 -12 Td (3) Tj -60 24 Td (a) Tj 0 -12 Td (b) Tj 0 -12 Td (c) Tj",
       "a 1|b 2|c 3"},
      {"what was filled in painted after all labels",
       "(Name:) Tj 0 -12 Td (Town:) Tj 90 12 Td (Ann) Tj 0 -12 Td (Lock) Tj", "Name: Ann|Town: Lock"},
      {"labels beside a paragraph, which is not what was filled in",
       "/M 5 Tf (Name:) Tj 0 -12 Td (Town:) Tj 60 12 Td (Whoever takes a boat out) Tj 0 -6 Td "
       "(signs here first, and says) Tj 0 -6 Td (when it will be back.) Tj",
       "Name:|Town:|Whoever takes a boat out|signs here first, and says|when it will be back."},
      {"a row whose last cell was painted before the one in the middle",
       "(a1) Tj 120 0 Td (c1) Tj -60 0 Td (b1) Tj", "a1 b1 c1"},
      {"a text painted after the one on its right",
       "90 0 Td (the bell) Tj 0 -12 Td (and half) Tj 0 -12 Td (told all) Tj -90 24 Td (One hill) Tj 0 -12 "
       "Td (by a lake) Tj 0 -12 Td (held it) Tj",
       "One hill|by a lake|held it|the bell|and half|told all"},
      {"a label that runs up beside its figures, and a note in the margin",
       "(head) Tj 60 0 Td (of) Tj 0 1 -1 0 12 60 Tm (note) Tj 1 0 0 1 60 100 Tm (9) Tj 60 0 Td (8) Tj "
       "0 1 -1 0 50 60 Tm (high) Tj 1 0 0 1 20 50 Tm (some) Tj 80 0 Td (text) Tj",
       "head of|9 8|high|some text|note"},
      {"right to left", "/U 10 Tf (c 12 ba) Tj", "אב 12 ג"},
      {"a date does not turn the line", "/U 10 Tf (1/2/93 :ba) Tj", "\u05D0\u05D1: 1/2/93"},
      {"right to left within a line", "/U 10 Tf (i j c ba k) Tj", "i j אב ג k"},
      {"a Latin phrase on a right-to-left page", "/U 10 Tf (ba ba ba) Tj 0 -12 Td (i j a) Tj",
       "אב אב אב|א i j"},
      {"the units of a glyph keep their order", "/U 10 Tf (SLa) Tj", "\u05D0\u0644\u0627\U00010900"},
      {"brackets as they look", "/U 10 Tf (\\(b\\) a) Tj", "\u05D0 (\u05D1)"},
      {"brackets as they are meant", "/U 10 Tf (\\)b\\( a) Tj", "\u05D0 (\u05D1)"},
      {"one bracket as it is meant, and one as it looks", "/U 10 Tf (b\\( \\(1) Tj", "1) (\u05D1"},
      {"right to left, stepping back", "/U 10 Tf 50 0 Td [(a) 1200 (b) 1600 (c)] TJ", "אב ג"},
      {"a blank for a joiner, stepping back", "/U 10 Tf 50 0 Td [(B) 1200 ( ) 550 (b) 1200 (c)] TJ", "ب בג"},
      {"a blank for a joiner", "/U 10 Tf [(cb ) 600 (B)] TJ", "ب בג"},
      {"a blank below a letter of its word", "/U 10 Tf [(cb ) 600 (a)] TJ", "אבג"},
      {"the same, stepping back", "/U 10 Tf 50 0 Td [(a) 1200 ( ) 600 (b) 1200 (c)] TJ", "אבג"},
      {"a blank behind a vowel sign, stepping back", "/A 10 Tf 50 0 Td [(x) 800 (_) 1300 (y) 1200 (x)] TJ",
       "\u05D0\u05B8 \u05D1\u05D0"},
      {"one letter among marks, stepping back", "/U 10 Tf 50 0 Td [(\") 1200 (a) 1200 (\\() 1200 (.)] TJ",
       "\"\u05D0)."},
      {"an item's number on the right", "/U 10 Tf 100 0 Td (\\(1) Tj -70 0 Td (.ba) Tj", "1) \u05D0\u05D1."},
      {"a Latin name in brackets that are as they are meant, or only one of them",
       "/U 10 Tf (ba ba ba ba) Tj 0 -12 Td (\\)ij k\\() Tj 0 -12 Td (\\)ij k\\)) Tj",
       "אב אב אב אב|(ij k)|(ij k)"},
      {"cells from the right, each before a no-break space",
       "/U 10 Tf 100 0 Td (ba) Tj -6 0 Td (\\240) Tj -54 0 Td (12) Tj -6 0 Td (\\240) Tj -30 0 Td (cc) Tj",
       "אב 12 גג"},
      {"the same, painted from the left",
       "/U 10 Tf 10 0 Td (cc) Tj -6 0 Td (\\240) Tj 96 0 Td (ba) Tj -6 0 Td (\\240) Tj", "אב גג"},
      {"cells from the right", "/U 10 Tf 100 0 Td (ba) Tj -100 0 Td (cc) Tj", "אב גג"},
      {"cells with thousands",
       "/U 10 Tf 100 0 Td (ba) Tj -50 0 Td (12 617) Tj -50 0 Td (45) Tj 0 -12 Td (120 20 a) Tj "
       "100 -12 Td (ba) Tj -90 0 Td (1 234 617,50 ) Tj",
       "אב 12 617 45|א 20 120|אב 1 234 617,50 "},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Extracted extracted(c.operators);
    EXPECT_EQ(TextOf(extracted.text), c.text);
    // Without records the text has to be the same, though nothing is reserved or kept for single
    // characters.
    EXPECT_EQ(TextOf(Extracted(c.operators, {.text_only = true}).text), c.text);
    // A second extraction must begin afresh; leftovers of the first would double the text.
    extracted.text.ExtractPage();
    EXPECT_EQ(TextOf(extracted.text), c.text);
    // The turns keep the square from 0 to 200 in its place: the first takes the starting point 20,
    // 150 to 50, 20. Reading has to undo them, so the expected text does not change.
    for (const char* const turn : {"0 1 -1 0 200 0 cm", "-1 0 0 -1 200 200 cm", "0 -1 1 0 0 200 cm"})
      EXPECT_EQ(TextOf(Extracted(c.operators, {}, turn).text), c.text) << turn;
  }
}

TEST(TextPage, ReadsTheLabelsOfAChartBelowItsUprightTitle) {
  // The sideways labels have 21 letters and the title 3, and still the page is read upright: first
  // the two labels at height 100 from left to right, then the two at 40. Were the page taken as
  // turned, "river" would stand before "north" in one line.
  const std::string operators =
      "/M 12 Tf (Map) Tj /M 6 Tf 0 1 -1 0 30 100 Tm (north) Tj 0 1 -1 0 50 100 Tm (south) Tj "
      "0 1 -1 0 30 40 Tm (river) Tj 0 1 -1 0 50 40 Tm (valley) Tj";
  EXPECT_EQ(TextOf(Extracted(operators).text), "Map|north|south|river|valley");
}

// Both are painted row by row. Sentences go on below each other, the entries of a table don't.
TEST(TextPage, ReadsColumnsOneByOneAndTablesAcross) {
  struct Case {
    const char* what;
    std::vector<std::array<std::string, 2>> rows;
    const char* text;
  };
  // At size 5 a letter is 3 wide, so lines of 17 letters or more exceed the 50 that sentences.cpp
  // calls long. By its IsRunningText, the left column has four broken lines and all four go on
  // with a small letter; the right one has three of four, because of "October." In the table each
  // entry begins with a capital, so none goes on.
  const Case cases[] = {
      {"two columns",
       {{"The harbour is so old", "Up in the hills there"},
        {"that all its stones are", "is hardly any soil, and"},
        {"green, and when the tide", "people keep sheep until"},
        {"falls nobody can walk", "the first snow comes in"},
        {"there.", "October."}},
       "The harbour is so old|that all its stones are|green, and when the tide|falls nobody can walk|there.|"
       "Up in the hills there|is hardly any soil, and|people keep sheep until|the first snow comes "
       "in|October."},
      {"a table",
       {{"Ferry to the islands", "Every hour until seven"},
        {"Train to the hills", "Every day but Sundays"},
        {"Bus along the coast", "Only from May to June"},
        {"Boats with a skipper", "After a telephone call"}},
       "Ferry to the islands Every hour until seven|Train to the hills Every day but Sundays|"
       "Bus along the coast Only from May to June|Boats with a skipper After a telephone call"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::string operators = "/M 5 Tf";
    // Painting goes across, left cell and then right cell 90 further on, and then back and down by
    // 6. The order of painting thus speaks for rows in both cases.
    for (const auto& [left, right] : c.rows)
      operators += " (" + left + ") Tj 90 0 Td (" + right + ") Tj -90 -6 Td";
    EXPECT_EQ(TextOf(Extracted(operators).text), c.text);
  }
}

TEST(TextPage, KeepsTextsWholeThatStandSideBySide) {
  // A block of `count` lines whose first baseline is at `y` and whose others follow `distance`
  // apart. A line listed in `blank` keeps its place: with a distance of 6 its neighbours stand 12
  // apart.
  struct Lines {
    int x, y, distance, count;
    std::vector<int> blank = {};  // lines that are left out
  };
  struct Case {
    const char* what;
    std::vector<Lines> painted;
    // Indexes into `painted`, in the order in which the blocks are to be read.
    std::vector<size_t> read;
  };
  const Case cases[] = {
      {"a payment slip painted before the letter above it",
       {{20, 50, 10, 4}, {120, 47, 11, 4}, {20, 190, 20, 2}, {20, 150, 6, 5}},
       {2, 3, 0, 1}},
      {"the right one of two columns painted first, and with blank lines",
       {{110, 180, 6, 15, {5, 10}}, {20, 179, 10, 8}},
       {1, 0}},
      {"a box in the upper right corner, painted before the text below it",
       {{110, 190, 6, 4}, {20, 160, 6, 12}},
       {0, 1}},
      {"a box with blank lines beside one that begins lower, and another below it",
       {{120, 190, 6, 17, {1, 6, 9, 13}}, {20, 110, 6, 9, {1}}, {105, 75, 6, 4}},
       {0, 1, 2}},
      {"the right one painted first, and the left one ending lower behind a blank line",
       {{76, 180, 6, 9, {3}}, {20, 190, 6, 20, {4, 9, 14}}},
       {1, 0}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::string operators = "/M 5 Tf";
    std::vector<std::string> texts;
    for (const Lines& lines : c.painted) {
      // The reference holds only until the next block is added, and is not used beyond that.
      std::string& text = texts.emplace_back();
      for (int i = 0; i < lines.count; ++i) {
        if (std::ranges::find(lines.blank, i) != lines.blank.end()) continue;
        // Names block and line, so a failure shows which lines got mixed. It has 16 or 17 letters,
        // 48 or 51 wide at size 5; in the last case the left block therefore ends at 68 or 71,
        // close to the right one at 76.
        const std::string line = "text " + std::to_string(texts.size()) + " at line " + std::to_string(i);
        // Tm sets the place outright, so blocks do not depend on where the one before them ended.
        operators += " 1 0 0 1 " + std::to_string(lines.x) + " " +
                     std::to_string(lines.y - i * lines.distance) + " Tm (" + line + ") Tj";
        text += line + "|";
      }
    }
    std::string expected;
    for (const size_t i : c.read) expected += texts[i];
    // Every expected line ends with a bar, the extracted text does not, hence the one added here.
    EXPECT_EQ(TextOf(Extracted(operators).text) + "|", expected);
  }
}

// The longest of the names reach a little into the gutter.
TEST(TextPage, ReadsAColumnOfNamesBesideAnArticleWhole) {
  std::string operators = "/M 4 Tf", names, article;
  const auto add = [&](int x, int y, const std::string& text, std::string& column) {
    operators += " 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + text + ") Tj";
    column += text + "|";
  };
  for (int i = 0; i < 44; ++i) add(10, 190 - 4 * i, i == 6 ? "Thomas Reeds" : "Anna Berger", names);
  add(60, 173, "The club at the lock", article);
  std::string foot;
  // Painted between the title of the article and its other lines, the foot would land in the
  // middle if the order of painting decided. It stands at 6, below the last name at 18, and is
  // read last.
  add(24, 6, "Who helps?", foot);
  add(90, 163, "This week", article);
  for (int i = 0; i < 12; ++i) add(60, 153 - 5 * i, "and some text of the club", article);
  EXPECT_EQ(TextOf(Extracted(operators).text) + "|", names + article + foot);
}

// The title of the right one stands higher than all else, and the left one ends lower.
TEST(TextPage, ReadsLongColumnsWholeInWhicheverOrderTheyWerePainted) {
  constexpr int kLines = 21;
  // The right column begins at 110 with its title at 150 and its lines from 140 down to 40. The
  // left one is painted after it.
  std::string operators = "/M 5 Tf 90 0 Td (the title) Tj 0 -10 Td", left, right = "the title";
  for (int i = 0; i < kLines; ++i) {
    operators += " (some text on the right) Tj 0 -5 Td";
    right += "|some text on the right";
  }
  // Goes from 110, 35 to 20, 137, so the left column starts 3 below the first line of the right
  // one and no baselines agree at the top.
  operators += " -90 102 Td";
  for (int i = 0; i < kLines; ++i) {
    // The step before the last line is 12 instead of 5: the lines run from 137 to 42, and the last
    // stands alone at 30, below the end of the right column.
    operators += " (and other on the left) Tj 0 " + std::string(i + 2 == kLines ? "-12" : "-5") + " Td";
    left += "and other on the left|";
  }
  EXPECT_EQ(TextOf(Extracted(operators).text), left + right);
}

TEST(TextPage, ReadsTheHeadsOfColumnsBelowATitleWithTheirOwn) {
  // The title is 31 letters or 111.6 wide at size 6 and reaches from 20 to 131.6, thus over both
  // columns, which begin at 30 and 90.
  constexpr int kLines = 12;
  std::string operators = "(the two long lists of this town) Tj 30 -7 Td",
              text = "the two long lists of this town";
  for (const std::string name : {"A", "B"}) {
    // Each head stands 20 to the right of its column's edge and 14 above its first line.
    operators += " (" + name + ") Tj -20 -14 Td";
    text += "|" + name;
    for (int i = 0; i < kLines; ++i) {
      operators += " (" + name + " in line) Tj 0 -9 Td";
      text += "|" + name + " in line";
    }
    // After twelve lines the position is 30, 21; this leads to 110, 143, the height of the first
    // head. The heads A and B thus form a row of their own, which must not be read across.
    operators += " 80 122 Td";
  }
  EXPECT_EQ(TextOf(Extracted("/M 6 Tf " + operators).text), text);
}

// Design programs keep the texts of a page in the order in which they were made. Its number, made first, is
// still read last.
TEST(TextPage, ReadsColumnsWholeThatWereMadePartByPart) {
  constexpr int kParts = 4, kLines = 4;
  // The number is painted first and stands at 5, far below the last lines at 35 and 65.
  std::string operators = " 1 0 0 1 40 5 Tm (7) Tj", left, right;
  for (int part = 0; part < kParts; ++part) {
    for (const bool is_left : {true, false}) {
      // Four lines of one side are painted before four of the other, so that each column arrives
      // in four pieces.
      for (int i = part * kLines; i < (part + 1) * kLines; ++i) {
        const std::string text = (is_left ? "a dish on the left " : "one on the right ") + std::to_string(i);
        // The left lines are 9 apart and the right ones 7. They share a baseline at 170 and at
        // 107, while the others stand at different heights, so neither rows nor painting order
        // lead through the columns.
        operators += " 1 0 0 1 " + std::string(is_left ? "20 " : "110 ") +
                     std::to_string(170 - (is_left ? 9 : 7) * i) + " Tm (" + text + ") Tj";
        (is_left ? left : right) += text + "|";
      }
    }
  }
  EXPECT_EQ(TextOf(Extracted("/M 5 Tf" + operators).text), left + right + "7");
}

// It was painted last, and a column without it could be read first.
TEST(TextPage, ReadsARunningHeadAboveTheRightColumnFirst) {
  std::string operators = "/M 5 Tf", text = "The paper";
  for (const char* const column : {"20 ", "110 "}) {
    for (int i = 0; i < 6; ++i) {
      // The columns reach from 20 to 59 and from 110 to 149, both with lines from 150 down to 120.
      // They are alike, so nothing but the head could put one before the other.
      operators += " 1 0 0 1 " + std::string(column) + std::to_string(150 - 6 * i) + " Tm (and some text) Tj";
      text += "|and some text";
    }
  }
  // At 130, 175 the head lies over the right column only. Were it taken as part of that column,
  // the left one would come first and the head would end up in the middle.
  EXPECT_EQ(TextOf(Extracted(operators + " 1 0 0 1 130 175 Tm (The paper) Tj").text), text);
}

// The table was painted first, and its last column begins where the widest lines end. One of the lines beside
// it ends with a sentence.
TEST(TextPage, KeepsTheRowsOfATableBesideAParagraphApart) {
  // 81 letters of 16.2 reach from 200 to 1512, just past the last column of the table at 1510. The
  // narrow line of 47 letters ends at 961, before the table at 1100.
  const std::string wide =
      "the boats are kept in a long shed behind the church and each of them has a number";
  const std::string narrow = "and whoever borrows one writes his name into it";
  std::string operators = "/M 27 Tf", text;
  for (int i = 0; i < 4; ++i) {
    // The rows lie at 1430, 1396, 1362 and 1328, each 2 below one of the narrow lines. Line and
    // row look like one, yet the gap between them has to keep them apart.
    const std::string y = std::to_string(1430 - 34 * i);
    operators += " 1 0 0 1 1100 " + y + " Tm (2011) Tj 1 0 0 1 1250 " + y + " Tm (231) Tj 1 0 0 1 1510 " + y +
                 " Tm (1.0) Tj";
    text += "2011 231 1.0|";
  }
  // Two wide lines, five narrow ones beside the table, two wide ones below it. The one with the
  // full stop is at 1364, next to the third row.
  const std::string lines[] = {wide, wide, narrow, narrow, narrow + ".", narrow, narrow, wide, wide};
  int y = 1500;
  for (const std::string& line : lines) {
    operators += " 1 0 0 1 200 " + std::to_string(y) + " Tm (" + line + ") Tj";
    // The loop has to go by reference, since the last line is known by its address; it gets no
    // bar, as nothing follows it.
    text += line + (&line == std::end(lines) - 1 ? "" : "|");
    y -= 34;
  }
  // The page is scaled to a tenth, so the type is of size 2.7. Distances must be judged relative
  // to the type and not in fixed units.
  EXPECT_EQ(TextOf(Extracted(operators, {}, ".1 0 0 .1 0 0 cm").text), text);
}

TEST(TextPage, KeepsPricesInTheirRowsBelowTheSenderInTheMargin) {
  std::string operators = "/M 5 Tf", items, notes, sender;
  const auto add = [&](int x, int y, const std::string& text) {
    operators += " 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + text + ") Tj";
  };
  for (int i = 0; i < 4; ++i) {
    // Items and prices are 110 apart in the rows from 130 to 112.
    add(20, 130 - 6 * i, "an item");
    add(130, 130 - 6 * i, "9.95");
    items += "an item 9.95|";
  }
  for (int i = 0; i < 7; ++i) {
    // Goes on from 106 with the same distance of 6, so that only the missing prices tell the notes
    // from the items.
    add(20, 106 - 6 * i, "and a note");
    notes += i == 0 ? "and a note" : "|and a note";
  }
  for (int i = 0; i < 10; ++i) {
    // The sender fills the heights from 190 to 145 at the left edge of the prices, whose first
    // stands 15 below. It must not draw the prices out of their rows, though it is painted last
    // and read first.
    add(130, 190 - 5 * i, "the sender");
    sender += "the sender|";
  }
  EXPECT_EQ(TextOf(Extracted(operators).text), sender + items + notes);
}

TEST(TextPage, HeedsItsOptions) {
  // With this option the two halves are joined by a plain hyphen, without it by a hyphen marker.
  EXPECT_EQ(TextOf(Extracted("(hy-) Tj 0 -12 Td (phen) Tj", {.keep_hyphens = true}).text), "hy-phen");
  EXPECT_EQ(TextOf(Extracted("(a   b) Tj", {.compact_mode = false}).text), "a   b");
  // The point lies in the letter, so only the lack of records keeps it from being found.
  EXPECT_EQ(Extracted("(a) Tj", {.text_only = true}).text.HitTestChar(22, 152, 5, 5), pdf::kNotAvailable);

  // The gaps are 4 before "e", which begins at 36, and 74 before "far" at 116. The base class puts
  // a blank into both. The fixed one puts nothing into the first, and breaks the line at the
  // second.
  const Extracted plain("(on) Tj 16 0 Td (e) Tj 80 0 Td (far) Tj");
  const auto fixed = CJXQPDF_TextPageFixedCreate(&*plain.page, {});
  fixed->ExtractPage();
  EXPECT_EQ(TextOf(plain.text), "on e far");
  EXPECT_EQ(TextOf(*fixed), "one|far");
}

TEST(TextPage, AsksTheDocumentsProviderForMissingUnicode) {
  // Says what a code means if all text lies where it should; each code is one too low.
  struct Provider final : pdf::MissingUnicodeProvider {
    struct Mapper final : pdf::CharacterMapper {
      CJXQ_WideString GetUnicode(const CJXQPDF_Font&, uint32_t code) override {
        // Turns n, m, d into o, n, e. For the hyphen it returns nothing, and then the font's own
        // reading has to stay.
        return code == '-' ? CJXQ_WideString() : CJXQ_WideString(1, static_cast<char16_t>(code + 1));
      }
    };
    std::unique_ptr<pdf::CharacterMapper> MakeMapper(const CJXQPDF_Page&,
                                                     const pdf::TextsByFont& texts) override {
      const auto& [text, to_page] = *texts.begin()->second.begin();
      // 20 of the text's own start and 7 from the matrix before the form make 27. Were the form's
      // matrix left out, there would be no mapper and the text would remain "nm-d".
      return to_page.e == 27 ? std::make_unique<Mapper>() : nullptr;
    }
  };
  const test::TestContent page = MakePage("1 0 0 1 7 0 cm /X Do", "BT /M 10 Tf 20 150 Td (nm-d) Tj ET");
  CJXQPDF_TextPage text(&*page);
  page.document().GetService<pdf::MissingUnicodeService>().provider = std::make_shared<Provider>();
  // The same object is used twice, since the switch has to take effect with the next extraction.
  for (const auto& [use, expected] : {std::pair(false, "nm-d"), std::pair(true, "on-e")}) {
    text.SetUseMissingUnicodeProvider(use);
    text.ExtractPage();
    EXPECT_EQ(TextOf(text), expected);
  }
}

// A chart, whose axis is painted before its legend, beside other text.
TEST(TextPage, ReadsTheLabelsOfAFigureAsPainted) {
  // The axis is at the foot of the figure, at 60 on the page, the legend above it at 110, 98 and
  // 86. Sorted by height the legend would come first.
  const char* const chart =
      "BT /M 10 Tf 0 0 Td (0) Tj 20 0 Td (1) Tj 20 0 Td (2) Tj -40 50 Td (k) Tj 0 -12 Td (l) Tj 0 -12 Td (m) "
      "Tj ET";
  // The lines beside the figure stand at 120 to 72 and overlap its heights, the title is at 180
  // and the foot at 30. The foot is painted first and has to be read last.
  const test::TestContent page = MakePage(
      "BT /M 10 Tf 20 30 Td (foot) Tj ET q 1 0 0 1 120 60 cm /X Do Q BT /M 10 Tf 20 120 Td (some) Tj "
      "0 -12 Td (text) Tj 0 -12 Td (beside) Tj 0 -12 Td (a) Tj 0 -12 Td (chart) Tj 0 108 Td (a title) Tj ET",
      chart);
  CJXQPDF_TextPage text(&*page);
  text.ExtractPage();
  EXPECT_EQ(TextOf(text), "a title|some|text|beside|a|chart|0 1 2|k|l|m|foot");
}

TEST(TextPage, ReadsAWatermarkBehindTheColumnsThatItLiesOn) {
  // The apostrophe operator goes to the next line, 12 lower. From 20, 114 the step 100 36 leads to
  // 120, 150, the top of the second column. The watermark is 96 wide and starts at 10, 120, so it
  // lies across the left column and could tear it apart.
  const test::TestContent page = MakePage(
      "BT /M 10 Tf 12 TL 20 150 Td (one two) Tj (three) ' (four) ' (five) ' 100 36 Td (six) Tj (seven) ' "
      "(eight) ' (nine) ' ET /Artifact<</Subtype/Watermark>>BDC /X Do EMC",
      "BT /M 40 Tf 10 120 Td (Copy) Tj ET");
  CJXQPDF_TextPage text(&*page);
  text.ExtractPage();
  EXPECT_EQ(TextOf(text), "one two|three|four|five|six|seven|eight|nine Copy");
}

TEST(TextPage, ReadsTheLinesOfACrookedScan) {
  // From the first to the last word of a line x grows by 140. At a slope of -0.07 the line falls
  // by 9.8, nearly the 12 between lines, so the last "a" word stands close to the height of the
  // first "b" word.
  for (const float slope : {-0.07f, -0.03f, 0.0f, 0.03f}) {
    std::string words;
    for (int i = 0; i < 24; ++i) {  // in three lines, unseen
      const float x = static_cast<float>(i % 8) * 20 + 20,
                  y = 150 - static_cast<float>(i / 8) * 12 + slope * x;
      // Each word is set level and only its place follows the slope, so the matrices tell nothing
      // of the skew.
      words += "1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + "abc"[i / 8] + "o) Tj ";
    }
    // Rendering mode 3 paints no ink, as in the text layer of a scan.
    EXPECT_EQ(TextOf(Extracted("3 Tr " + words).text),
              "ao ao ao ao ao ao ao ao|bo bo bo bo bo bo bo bo|co co co co co co co co")
        << slope;
  }
}

TEST(TextPage, ReadsEachUseOfAFormAndLeavesItAlone) {
  const test::TestContent page = MakePage("/X Do 1 0 0 1 0 -50 cm /X Do", "BT /M 10 Tf 20 150 Td (hi) Tj ET");
  CJXQPDF_TextPage text(&*page);
  text.ExtractPage();
  EXPECT_EQ(TextOf(text), "hi|hi");
  // The extraction must not take the form's objects apart or add to them.
  EXPECT_EQ(page.Form(1).form->CountObjects(), 1u);
  // The records are h, i, the two of the line break, and then the second h at 4. It belongs to the
  // second use of the form, which is painted 50 lower: 150 - 50 = 100.
  const std::vector<pdf::SelectionRect> rects = text.GetRangeRects(4, 2);
  ASSERT_EQ(rects.size(), 1u);
  EXPECT_NEAR(rects[0].rect.bottom, 100, 0.5);
  EXPECT_NEAR(rects[0].quad.corners[0].y, 100, 0.5);
}

TEST(TextPage, RangesCountCharactersAndKeepGlyphsWhole) {
  // The records are x, the control character, f, i, n, CR, LF, n, o, numbered 0 to 8. The page
  // text leaves out number 1, so from there on text positions are one less.
  const Extracted extracted("/U 10 Tf (x\\003Fn) Tj 0 -12 Td (no) Tj");
  const CJXQPDF_TextPage& text = extracted.text;
  EXPECT_EQ(text.CharIndexToTextPos(1), pdf::kNoIndex);
  EXPECT_EQ(text.TextPosToCharIndex(1), 2);
  EXPECT_EQ(text.GetRangeText(1, 1), u"");
  // Three records end within the ligature, whose i is added. The next range begins within it and
  // gets its f.
  EXPECT_EQ(text.GetRangeText(0, 3), u"xfi");
  EXPECT_EQ(text.GetRangeText(3, 2), u"fin");
  // The count is cut to what there is, without running over when added to the start.
  EXPECT_EQ(Shown(text.GetRangeText(4, INT_MAX)), "n|no");
  // Here 4 is a character index, that of the n, even with kToTheEnd.
  EXPECT_THAT(text.GetTextRuns(4, pdf::kToTheEnd), ElementsAre(u"n\r\n", u"no"));
  EXPECT_EQ(text.GetRangeUnicode(0, 4), (std::u16string_view(u"x\u0003fi")));
  EXPECT_TRUE(text.IsSameLine(0, 4));
  // 7 is on the next line, 5 belongs to the generated line break, and 99 does not exist.
  EXPECT_FALSE(text.IsSameLine(0, 7) || text.IsSameLine(0, 5) || text.IsSameLine(0, 99));
}

TEST(TextPage, PointsAndSteps) {
  using enum pdf::StepDirection;
  // The records are a, b, comma, blank, c, d at 0 to 5, the line break at 6 and 7, and e, full
  // stop, g, h at 8 to 11.
  const Extracted extracted("(ab, cd) Tj 0 -12 Td (e.gh) Tj");  // the second line begins at 8
  const CJXQPDF_TextPage& text = extracted.text;
  // b reaches from 26 to 32. The point at 160 is above its box and found only with a tolerance in
  // height.
  EXPECT_EQ(text.HitTestChar(29, 152, 0, 0), 1);
  EXPECT_EQ(text.HitTestChar(29, 160, 0, 0), pdf::kNoIndex);
  EXPECT_EQ(text.HitTestChar(29, 160, 1, 5), 1);
  // Steps over both records of the line break.
  EXPECT_EQ(text.StepCharIndex(5, Right), 8);
  EXPECT_EQ(text.StepCharIndex(11, Right), pdf::kBeyondTheEnd);
  // The comma begins at 32, as the g does in the line below; in the other direction the full stop
  // and the b both begin at 26.
  EXPECT_EQ(text.StepCharIndex(2, Down), 10);
  EXPECT_EQ(text.StepCharIndex(9, Up), 1);
  EXPECT_EQ(text.StepCharIndex(1, Up), pdf::kNoIndex);
  // The edges are the comma behind "ab" and the blank before "cd".
  EXPECT_EQ(text.GetAsciiWordEdge(0, Right), 2);
  EXPECT_EQ(text.GetAsciiWordEdge(5, Left), 3);
}

TEST(TextPage, GoesBetweenRectanglesAndRanges) {
  Extracted extracted("(one) Tj 24 0 Td (two) Tj -24 -12 Td (three) Tj");
  CJXQPDF_TextPage& text = extracted.text;
  // Records 2 to 10 are e, a generated blank, "two", the line break, t and h. The blank belongs to
  // the first rectangle, the line break at 7 and 8 to none.
  const std::vector<pdf::SelectionRect> rects = text.GetRectsWithCharIndexes(2, 9);
  ASSERT_EQ(rects.size(), 2u);
  EXPECT_THAT(rects[0].char_indexes, ElementsAre(2, 3, 4, 5, 6));
  EXPECT_THAT(rects[1].char_indexes, ElementsAre(9, 10));

  // The members are left, right, bottom and top. The second letter of each line ends at 32, so the
  // right edge at 32.2 takes in two letters of each.
  const CJXQ_FloatRect first_letters{19, 32.2f, 130, 165};
  EXPECT_EQ(Shown(text.GetTextInRect(first_letters)), "on|th");
  // The range runs from the first letter inside to the last, record 10, and so includes what lies
  // outside between them. The segments below split it into records 0 and 1, and 9 and 10.
  EXPECT_EQ(text.CountCharsInRect(first_letters), (pdf::CharRange{0, 11}));
  EXPECT_EQ(text.ComputeRectSegments(first_letters, /*contain=*/true), 2);
  EXPECT_EQ(text.GetRectSegment(1), (pdf::CharRange{9, 2}));
  // The text runs upwards, which is three quarters of a turn clockwise.
  EXPECT_EQ(Extracted("0 1 -1 0 50 50 Tm (up) Tj").text.GetRectBaselineAngle({0, 200, 0, 200}), 270);
}

TEST(TextPage, TellsEditorsOfItsFonts) {
  const Extracted extracted("(ab) Tj 1 0 0 rg /U 12 Tf (\\(a) Tj /M 10 Tf (c) Tj");
  // The range holds only the a, but placements cover what the whole page shows in its font: a, b
  // and c, although c is painted after a text in /U.
  const pdf::GlyphUsage usage = extracted.text.CollectGlyphUsage(0, 1);
  ASSERT_EQ(usage.placements.size(), 1u);
  EXPECT_EQ(usage.placements.begin()->second.size(), 3u);

  const std::vector<pdf::FontAndColor> styles = extracted.text.GetTextStyles();
  ASSERT_EQ(styles.size(), 3u);
  // The second text is the one in /U, whose size and red colour were set just before it.
  EXPECT_EQ(std::pair(styles[1].font_size, styles[1].red), (std::pair<float, uint8_t>(12, 255)));
}

// /G is a composite font that knows one letter of two, /M knows its letters by its encoding.
TEST(TextPage, TeachesFontsWhatTheirCodesMean) {
  struct Provider final : pdf::MissingUnicodeProvider {
    struct Mapper final : pdf::CharacterMapper {
      CJXQ_WideString GetUnicode(const CJXQPDF_Font&, uint32_t code) override {
        // A is known to the font already, so "wrong" must not replace it. The single character for
        // the ligature in D has to come out as the two letters f and i.
        return code == 'A'   ? u"wrong"
               : code == 'C' ? u"ffi"
               : code == 'D' ? u"\uFB01"
                             : CJXQ_WideString(1, static_cast<char16_t>(code));
      }
    };
    std::unique_ptr<pdf::CharacterMapper> MakeMapper(const CJXQPDF_Page&, const pdf::TextsByFont&) override {
      return std::make_unique<Mapper>();
    }
  };
  // The three texts are number 0 to 2 of the page. The font of the last is of Type 3 and has to
  // remain as it is.
  const Extracted page("(m) Tj /G 10 Tf <004100430044> Tj /P .2 Tf (a) Tj");
  page.page.document().GetService<pdf::MissingUnicodeService>().provider = std::make_shared<Provider>();
  CJXQPDF_TextPage text(&*page.page);
  text.SetUseMissingUnicodeProvider(true);
  // Works without ExtractPage on this object, since it goes by the fonts of the page.
  text.RefreshFontUnicode();

  // The z does not occur on the page, yet the font's encoding knows it, and the table that is
  // written has to include it.
  for (const auto& [index, code, expected] :
       {std::tuple(0, 'm', u"m"), std::tuple(0, 'z', u"z"), std::tuple(1, 'A', u"B"),
        std::tuple(1, 'C', u"ffi"), std::tuple(1, 'D', u"fi")}) {
    CJXQPDF_Font& font = *page.page.Text(index).GetFont();
    EXPECT_EQ(font.UnicodeFromCharCode(code), expected);
    // Reads the table again from the document, so that the next check does not see what the font
    // merely has in memory.
    font.ReloadToUnicode();
    EXPECT_EQ(font.GetToUnicodeMap()->Lookup(code), expected) << "in the document";
  }
  EXPECT_FALSE(page.page.Text(2).GetFont()->GetFontDict()->KeyExist("ToUnicode")) << "a Type 3 font";
}

TEST(TextPage, OddQuestionsGetPlainAnswers) {
  // Four ways to have little or nothing: an empty page, a short text, one without records, and no
  // page at all.
  Extracted nothing(""), some("(one) Tj"), units("(one) Tj", {.text_only = true});
  CJXQPDF_TextPage gone(nullptr);
  gone.ExtractPage();
  for (CJXQPDF_TextPage* text : {&nothing.text, &some.text, &units.text, &gone}) {
    // The first index behind the characters. With 0 for those without records, the same questions
    // ask for something absent in all four.
    const int count = text == &some.text ? 3 : 0;
    EXPECT_EQ(text->GetCharGlyph(count), std::nullopt);
    EXPECT_EQ(text->GetAsciiWordEdge(-1, pdf::StepDirection::Right), -1);
    EXPECT_TRUE(text->GetTextRunsWithRects(count, 5).empty());
    // Start and count together exceed the range of int and must not overflow.
    EXPECT_TRUE(text->GetRectsWithCharIndexes(INT_MAX, INT_MAX).empty());
    EXPECT_EQ(text->CountCharsInRect({}).count, 0);
    EXPECT_EQ(text->GetRectBaselineAngle({300, 310, 300, 310}), std::nullopt);
    // -1 without records, 0 where the range is empty.
    EXPECT_LE(text->ComputeRangeRects(-1, 1), 0);
    EXPECT_FALSE(text->GetCachedRect(0) || text->GetCachedRectBaselineAngle(-1) || text->GetRectSegment(0));
    EXPECT_TRUE(text->CollectGlyphUsage(count, 1).glyphs.empty());
    text->RefreshFontUnicode();
  }
  // The page has letters within the rectangle, but without records the answer is -1 and not 0.
  EXPECT_EQ(units.text.ComputeRectSegments({0, 200, 0, 200}, true), -1);
}

// Each is the worst case of some search: one column, one row, one heap, and beyond the merge.
TEST(TextPage, TakesNoLongerPerObjectOnHugePages) {
  std::string columns_below_heading = "(a heading that is as wide as both of the columns below) Tj 0 -20 Td ";
  for (int line = 0; line < 5; ++line)
    columns_below_heading += "(the left column goes on) Tj 170 0 Td (and so does the right) Tj -170 -12 Td ";
  // The numbers count in steps of two texts. The first string has eleven, so its 2200 repetitions
  // make 24200 texts; the others have two, so there the number is that of the texts. Steps like
  // -30.01 shift each pair a little, so that edges do not coincide.
  const std::pair<int, std::string> cases[] = {{4400, columns_below_heading},
                                               {19000, "(a) Tj 30 0 Td (b) Tj -30.01 -9 Td "},
                                               {19000, "(a) Tj -6 0 Td (b) Tj -6 0 Td "},
                                               {39000, "(a) Tj .01 -9 Td (b) Tj -.02 -9 Td "},
                                               {39000, "(a) Tj -6 0 Td (b) Tj 6 0 Td "},
                                               {100000, "(a) Tj (b) Tj "}};
  for (const auto& [count, two_objects] : cases) {
    SCOPED_TRACE(two_objects);
    std::string operators;
    for (int i = 0; i < count; i += 2) operators += two_objects;
    const test::TestContent page = MakePage("BT /M 10 Tf " + operators + " ET");
    CJXQPDF_TextPage text(&*page);
    const std::clock_t start = std::clock();
    text.ExtractPage();
    // Measures processor time, which other programs on the machine affect less than the time of
    // day.
    EXPECT_LT(std::clock() - start, 4 * CLOCKS_PER_SEC);
    const int last = text.GetCharCount() - 1;
    // Going from the last character to its text position and back shows that the tables reach to
    // the end of a huge page.
    EXPECT_EQ(text.TextPosToCharIndex(text.CharIndexToTextPos(last)), last);
  }
}

TEST(TextSearch, FindsTheSameForwardsAndBackwards) {
  // Lines are 12 apart and some end with a hyphen, so words go on across line breaks. In /U, XY
  // are two Chinese characters and E, e the accented letters, which tests case beyond ASCII.
  const Extracted extracted(
      "12 TL (The cat scatters; a) Tj (Cat con-) ' (cat well-) ' (known e-mail aaa) ' /U 10 Tf (Et- XY) ' "
      "(XEt-) ' (e) '");
  struct Case {
    const char16_t* phrase;
    pdf::SearchFlags flags;
    std::vector<std::string> found;
  };
  // A line break matches a blank, as in "a|Cat", or nothing between Chinese characters. Hyphens at
  // a line's end may be left out or written, so both "concat" and "well-known" are found. In "aaa"
  // the phrase "aa" is found once, and twice with `consecutive`, where matches may overlap. As
  // whole words "cat" leaves out "scatters" and "con~cat".
  const Case cases[] = {
      {u"cat", {}, {"cat", "cat", "Cat", "cat"}},
      {u"Cat", {.match_case = true}, {"Cat"}},
      {u"cat", {.whole_words = true}, {"cat", "Cat"}},
      {u"MA\u0130L", {}, {"mail"}},
      {u"a cat", {}, {"a|Cat"}},
      {u"the scatters", {}, {}},
      {u"concat", {.whole_words = true}, {"con~cat"}},
      {u"con\uFFFEcat", {}, {"con~cat"}},  // as it is copied
      {u"well-known", {}, {"well~known"}},
      {u"email", {}, {"e-mail"}},
      {u" a", {.whole_words = true}, {" a"}},
      {u" cat scat", {}, {" cat scat"}},
      {u"at ", {}, {"at", "at", "at"}},
      {u"aa", {}, {"aa"}},
      {u"aa", {.consecutive = true}, {"aa", "aa"}},
      {u"ÉTÉ", {}, {"Ét~é"}},
      {u"t", {.whole_words = true}, {}},
      {u"中文中", {}, {"中文|中"}},
      {u"", {}, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(Utf16ToUtf8String(c.phrase));
    CJXQPDF_TextPageFind find(extracted.text);
    const auto match = [&] {
      // Reads the match from the page instead of repeating the phrase, so that case, line breaks
      // and hyphen markers show up in `found`.
      return Shown(extracted.text.GetRangeText(find.GetMatchCharStart(), find.GetMatchCharCount()));
    };
    std::vector<std::string> forwards, backwards;
    find.StartSearch(c.phrase, c.flags);
    while (find.SearchForward()) forwards.push_back(match());
    // Matches now arrive from the last to the first; inserting each in front restores the order of
    // the page.
    find.StartSearch(c.phrase, c.flags, pdf::kFromTheEnd);
    while (find.SearchBackward()) backwards.insert(backwards.begin(), match());
    EXPECT_EQ(forwards, c.found);
    EXPECT_EQ(backwards, c.found);
  }
}

TEST(TextSearch, FindsSaraAmAlsoWhereOneSideHasItAsTwoLetters) {
  // The word is at 0 with the vowel as two letters, M and W, and at 6 with it as one, z. The
  // single N at 4 must not match either phrase.
  const Extracted extracted("/A 10 Tf (NMW N NzT) Tj");
  for (const char16_t* const phrase : {u"\u0E19\u0E33", u"\u0E19\u0E4D\u0E32"}) {
    CJXQPDF_TextPageFind find(extracted.text);
    std::vector<int> starts;
    find.StartSearch(phrase);
    while (find.SearchForward()) starts.push_back(find.GetMatchCharStart());
    EXPECT_THAT(starts, ElementsAre(0, 6)) << Utf16ToUtf8String(phrase);
  }
}

// The phrase is red and all else black.
TEST(TextSearch, BoxesLieOnTheDrawnWords) {
  for (const std::string matrix :
       {"1 0 0 1 20 150", "0 1 -1 0 50 20", "-1 0 0 -1 180 50", "1.4 0 0 2 10 90"}) {
    SCOPED_TRACE(matrix);
    // Tm replaces the starting point of Extracted. The phrase is spread over three texts, with a
    // kerning within the first word and a line break within the second, hence the two rectangles.
    const Extracted extracted(
        matrix + " Tm /M 14 Tf 18 TL (an ) Tj 1 0 0 rg [(lo) 40 (ng hy-)] TJ (phen) ' 0 g ( end) Tj");
    CJXQPDF_TextPageFind find(extracted.text);
    find.StartSearch(u"long hyphen");
    ASSERT_TRUE(find.SearchForward());
    ASSERT_EQ(find.GetResultRects().size(), 2u);

    CJXQPDF_RenderOptions without_fringes;
    without_fringes.flags = pdf::render_flag::kThirdPixelText;
    const CJXQ_DIBitmap picture = test::Render(*extracted.page, without_fringes);
    int red = 0;
    std::vector<std::pair<int, int>> misplaced;
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        const bool is_red = test::Shows(picture, {x, y, 0xFF0000, 120});
        // Pixels that are neither red nor black are background, or edges too pale to judge, and
        // are left out.
        if (!is_red && !test::Shows(picture, {x, y, 0, 120})) continue;
        const bool is_covered = std::ranges::any_of(find.GetResultRects(), [&](pdf::SelectionRect piece) {
          // One unit more on each side allows for smoothed edges; the pixel is tested at its
          // centre, half a unit from its corner.
          piece.rect.Inflate(1, 1);
          return piece.rect.ContainsPoint(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
        });
        red += is_red;
        // Catches both faults: red ink outside the boxes, and black ink of the neighbouring words
        // inside.
        if (is_red != is_covered) misplaced.emplace_back(x, y);
      }
    }
    // Without any ink nothing could be misplaced, and the next check would pass on an empty
    // picture.
    EXPECT_GT(red, 30);
    EXPECT_THAT(misplaced, testing::IsEmpty());
  }
}

TEST(LinkExtract, FindsAddressesInSentences) {
  struct Case {
    const char *text, *url, *printed;
  };
  const Case cases[] = {
      {"see http://a.org/X.", "http://a.org/X", "http://a.org/X"},
      {"[WWW.a.org], too", "http://WWW.a.org", "[WWW.a.org"},
      {"https://old.org/http://www.a.org ", "https://old.org/http://www.a.org",
       "https://old.org/http://www.a.org"},
      {"www.my-) Tj 0 -12 Td (site.org", "http://www.my-site.org", "www.my~site.org"},
      {"at www.a. ) Tj 0 -12 Td (org/x/y.html.", "http://www.a.org/x/y.html", "www.a. |org/x/y.html"},
      {"www.a.org/ ) Tj 0 -12 Td (b/c/ ) Tj 0 -12 Td (d.html is", "http://www.a.org/b/c/d.html",
       "www.a.org/ |b/c/ |d.html"},
      {"at www.a.org/ ) Tj 0 -12 Td (and more", "http://www.a.org/", "www.a.org/"},
      {"at www.a.org/x) Tj 0 -12 Td (12 others", "http://www.a.org/x", "www.a.org/x"},
      {"at www.a.org/x.html.) Tj /M 6 Tf 0 -12 Td (2) Tj /M 10 Tf 3.6 -2 Td (Raymond",
       "http://www.a.org/x.html", "www.a.org/x.html"},
      {"to Joe.Doe@a-b.org;", "mailto:joe.doe@a-b.org", "Joe.Doe@a-b.org"},
      {"'jean-luc+o'hara@a.org'", "mailto:jean-luc+o'hara@a.org", "’jean-luc+o’hara@a.org"},
      {"joe@site.org/x", "mailto:joe@site.org", "joe@site.org"},
      {"mailto:joe@site.org", "mailto:joe@site.org", "mailto:joe@site.org"},
      {"joe.@site.org j.d@site @site.org joe@si$te.org www.a", nullptr, nullptr},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    const Extracted extracted(std::string("(") + c.text + ") Tj");
    CJXQPDF_LinkExtract links;
    // Before DetectLinks the count is -1, which differs from the 0 of a text without links.
    EXPECT_EQ(links.GetLinkCount(), -1);
    links.DetectLinks(&extracted.text);
    ASSERT_EQ(links.GetLinkCount(), c.url ? 1 : 0);
    if (!c.url) continue;
    EXPECT_EQ(Shown(links.GetLinkUrl(0)), c.url);
    EXPECT_EQ(Shown(extracted.text.GetRangeText(links.GetLinkRange(0)->start, links.GetLinkRange(0)->count)),
              c.printed);
  }
}

TEST(LinkExtract, BoxCoversTheAddressOnly) {
  // The address is letters 3 to 11 of the line, each 6 wide, so its box runs from 38 to 92. The
  // comma behind it would add 6 more and fail the check.
  const Extracted extracted("(at www.a.org, or) Tj");
  CJXQPDF_LinkExtract links;
  links.DetectLinks(&extracted.text);
  const std::vector<CJXQ_FloatRect> rects = links.GetLinkRects(0);
  ASSERT_EQ(rects.size(), 1u);
  EXPECT_NEAR(rects[0].left, 20 + 3 * 6, 1);
  EXPECT_NEAR(rects[0].right, 20 + 12 * 6, 1);
}

}  // namespace
