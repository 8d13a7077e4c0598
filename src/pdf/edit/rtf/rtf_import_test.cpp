/*
 * Runs short RTF documents through RtfParserRun and checks the text and looks that come out.
 * Describe folds the runs into one string, such as "[b:bold][ plain]", so a single comparison
 * covers text, look and where runs split. The code page cases join the text of the runs instead
 * and leave looks aside. The last test nests groups a million deep.
 */
#include "pdf/edit/rtf/rtf_import.h"

#include <gmock/gmock.h>

#include "base/utf8.h"

namespace {

// Each run as its text, with what sets it apart in front.
std::string Describe(const pdf::RtfText& text) {
  // The order here is the order of the letters in the expected strings. kHighlight has no letter:
  // a highlight shows by its colour alone.
  constexpr std::pair<uint32_t, const char*> kFlags[] = {
      {pdf::rtf_flag::kBold, "b"},      {pdf::rtf_flag::kItalic, "i"},      {pdf::rtf_flag::kUnderline, "u"},
      {pdf::rtf_flag::kStrikeOut, "s"}, {pdf::rtf_flag::kSuperscript, "^"}, {pdf::rtf_flag::kSubscript, "_"}};
  std::string all;
  for (const JXQRTFTextRun& run : text.runs) {
    std::string look;
    for (const auto& [flag, name] : kFlags) {
      if (run.flags & flag) look += name;
    }
    // to_string writes six decimals, so 10 becomes "10.000000" and is cut to "10.0".
    if (run.font_size != 12) look += std::to_string(run.font_size).substr(0, 4);
    if (run.text_color) look += CJXQ_ByteString::Format("#%06X", run.text_color);
    if (run.highlight_color != pdf::kNoRtfColor)
      look += CJXQ_ByteString::Format("!%06X", run.highlight_color);
    if (!run.font_name.empty()) look += Utf16ToUtf8String(run.font_name);
    all += "[" + look + (look.empty() ? "" : ":") + Utf16ToUtf8String(run.text) + "]";
  }
  return all;
}

TEST(RtfImport, ReadsWordsAndTheirLook) {
  const std::pair<const char*, const char*> cases[] = {
      {"", ""},
      {"{\\rtf1 a\\par b}", "[a\r\nb]"},
      {"{\\rtf1 {\\b bold\\b0  plain}\\i x}", "[b:bold][ plain][i:x]"},
      {"{\\rtf1\\b a {\\b b}{\\b0\\fs20 c} d}", "[b:a b][10.0:c][b: d]"},  // a group leaves nothing behind
      {"{\\rtf1 \\trowd a\\cell b\\nestcell\\cell\\row\\b c}", "[a b  \r\n][b:c]"},
      {"{\\rtf1 don\\rquote t \\ldblquote x\\rdblquote  1\\endash 2}", "[don’t “x” 1–2]"},
      {"{\\rtf1 co\\-op 1\\_2 \\{\\}\\\\ a\\~b}", "[coop 1‑2 {}\\ a b]"},
      {"{\\rtf1{\\colortbl;\\red255\\green0\\blue0;}{\\cf1 a}{\\highlight1 b\\highlight0 c}{\\chcbpat1 d}}",
       "[#FF0000:a][!FF0000:b][c][!FF0000:d]"},
      {"{\\rtf1{\\stylesheet{\\s1\\b\\fs28 Heading;}{\\*\\cs3\\i Quote;}}\\s1 a\\pard b}", "[b14.0:a][b]"},
      {"{\\rtf1{\\*\\anything x}{\\pict\\bin3 }}}y}{\\info{\\title t}}z}", "[z]"},
      {"{\\rtf1{\\field{\\*\\fldinst HYPERLINK \"u\"}{\\fldrslt\\ul link}}.}", "[u:link][.]"},
      {"{\\rtf1{\\listtext 1.\\tab}one\\tab two}", "[1.one    two]"},
      {"{\\rtf1{\\pntext 1.\\tab}one\\sect two}", "[1.one\r\ntwo]"},
      {"{\\rtf1\\ul a\\ulnone b{\\super 2}{\\sub 3}\\strike c}", "[u:a][b][^:2][_:3][s:c]"},
      {"\\u99999999999999999999 a}}}{{{", nullptr},
  };
  for (const auto& [rtf, expected] : cases) {
    const std::string read = Describe(RtfParserRun(rtf));
    // A null expectation asks only that reading comes to an end; the empty string of the first
    // case is still compared.
    if (expected) {
      EXPECT_EQ(read, expected) << rtf;
    }
  }
}

TEST(RtfImport, ReadsTheBytesOfEveryCodePage) {
  const std::pair<const char*, const char*> cases[] = {
      {"\\f1 \\'c4\\'e3\\'ba\\'c3", "你好"},
      {"\\f1 \\'c4\n\\'e3", "你"},
      {"\\f2 \\'cf\\'f0", "Пр"},
      {"\\f3 \\'83A", "ア"},  // the second byte looks like a letter
      {"\\f4 \\'88\\'61", "가"},
      {"\\'e9t\\'e9", "été"},
      {"\\uc1\\u20320?\\u22909 ?x", "你好x"},
      {"\\uc2\\u20320\\'c4\\'e3\\u22909\\'ba\\'c3x", "你好x"},  // for both
      {"\\uc0\\u8364 x{\\uc1\\u8364?}\\u8364 y", "€x€€y"},
      {"\\u8364{x}", "€x"},
      {"\\u-10179?\\u-8704?", "😀"},
  };
  // The outer group stays open; the brace added behind each case closes it. The charset of the
  // chosen font decides how bytes are read: behind \f1, C4 E3 is one character.
  const std::string fonts =
      "{\\rtf1\\ansi\\ansicpg1252{\\fonttbl{\\f1\\fcharset134 SimSun;}{\\f2\\fcharset204 Arial;}"
      "{\\f3\\fcharset128 Mincho;}{\\f4\\fcharset130 Batang;}}";
  for (const auto& [rtf, expected] : cases) {
    std::u16string text;
    for (const JXQRTFTextRun& run : RtfParserRun(fonts + rtf + "}").runs) text += run.text;
    EXPECT_EQ(Utf16ToUtf8String(text), expected) << rtf;
  }
  const auto named = RtfParserRun(
      "{\\rtf1{\\fonttbl{\\f0\\fnil\\fcharset134 \\'cb\\'ce\\'cc\\'e5{\\*\\falt SimSun};}}\\f0 x}");
  ASSERT_EQ(named.runs.size(), 1u);
  EXPECT_EQ(named.runs[0].font_name, u"宋体");
  EXPECT_EQ(named.runs[0].charset, 134);
}

TEST(RtfImport, DeepGroupsEnd) {
  // Beyond some depth the reader only counts groups, so the closing braces must use up that count
  // exactly; otherwise the last b would still be bold.
  const std::string deep =
      "{\\rtf1 " + std::string(1'000'000, '{') + "\\b a" + std::string(1'000'000, '}') + "b}";
  EXPECT_EQ(Describe(RtfParserRun(deep)), "[b:a][b]");
}

}  // namespace
