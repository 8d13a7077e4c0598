/*
 * Feeds short pieces of PDF syntax from memory to the parser and checks what comes back. Most
 * cases print the parsed object to text again and compare spellings, so they depend on the object
 * writer as well as on the parser. The remaining ones read out stream data or call the word search
 * directly.
 */
#include "pdf/core/file/syntax_parser.h"

#include <gmock/gmock.h>

#include "base/memory_stream.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/stream_reader.h"

namespace {

// Reads one object from offset 0; text after it is not looked at. The parser is gone on return, so
// the tests use objects that have outlived it.
pdf::ObjectPtr ParseFile(std::string_view text) {
  CJXQPDF_SyntaxParser syntax;
  syntax.InitParser(std::make_shared<CJXQ_MemoryStream>(text), 0);
  return syntax.GetObject(nullptr);
}

// "nothing" stands for a null pointer; a parsed PDF null object prints as "null".
std::string Reprinted(std::string_view text) {
  const pdf::ObjectPtr object = ParseFile(text);
  if (!object) return "nothing";
  std::string written;
  WritePdfObject(written, object.get());
  return written;
}

TEST(SyntaxParser, ReadsObjects) {
  // Bytes 0x80 and 0xFF part tokens as blanks do. In hex text the x is skipped and the odd last
  // digit becomes a high half, 4 to 0x40. In names #42 is B.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"[12 0 R 12 0 5%note\n-.5]", "[ 12 0 R  12 0 5 -0.5]"},
      {"[1\x80true\xFFnull]", "[ 1 true null]"},
      {"(a\\)(b)\\101\\7\\\r\n\\q\\t)", "(a\\)\\(b\\)A\aq\t)"},
      {"(never closed\\", "(never closed)"},
      {"<4 1x4>", "<4140>"},
      {"<</A 1/B>>", "<</A 1>>"},
      {"<</A 1 stray/A#42[2>>", "<</A 1/AB[ 2]>>"},
      {"<</A 1/B endobj 2 0 obj<</C 3>>", "<</A 1>>"},
      {"<</A 1", "nothing"},
      {"word", "nothing"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(Reprinted(text), expected) << text;
}

TEST(SyntaxParser, BoundsWordsAndNesting) {
  // Of 300 letters 255 are kept, and the other 45 vanish instead of starting a token of their own.
  EXPECT_EQ(Reprinted("[/" + std::string(300, 'n') + " 1]"), "[/" + std::string(255, 'n') + " 1]");
  EXPECT_TRUE(Reprinted(std::string(100'000, '[')).starts_with(std::string(65, '[') + ']'));
}

TEST(SyntaxParser, ReadsTheSameWhereverItsWindowEnds) {
  const std::string object = "<</Key[123 0 R(a\\051b)<4142>]/Length 9%c\n>>stream\r\nabc\r\nendstream";
  const std::string expected = "<</Key[ 123 0 R (a\\)b)<4142>]/Length 3>>stream\r\nabc\r\nendstream";
  // The object is 65 bytes long, so these shifts put each of its bytes at offset 4096 once: its
  // last with 4032 blanks, its first with 4096. The wrong length 9 is printed as the real 3.
  for (size_t blanks = 4000; blanks < 4100; ++blanks) {
    ASSERT_EQ(Reprinted(std::string(blanks, ' ') + object + std::string(5000, ' ')), expected) << blanks;
  }
  const std::string long_string(300'000, 'x');
  EXPECT_EQ(ParseFile("(" + long_string + ") ")->GetConstString(), long_string);
}

TEST(SyntaxParser, FindsTheFirstOfSeveralWords) {
  const std::string_view words[] = {"/Form", "stream"};
  // The result is the index of the word met first in the text, whatever its place in the list. "
  // stream" has 9 bytes, so a limit of 8 cuts its last letter off, while 0 sets no limit.
  const std::tuple<std::string_view, int64_t, std::optional<size_t>> cases[] = {
      {"streams /Subtype/Form>>stream", 0, 0},
      {"/Formal stream /Form", 0, 1},
      {"/Formal streams", 0, {}},
      {"   stream", 8, {}},
      {"   stream", 9, 1},
  };
  for (const auto& [text, limit, found] : cases)
    EXPECT_EQ(CJXQPDF_SyntaxParser(text).SearchMultiWord(words, limit), found) << text;
}

TEST(SyntaxParser, FindsTheEndOfAStream) {
  // A length holds if endstream follows the data it spans, as with 13, which takes in an inner
  // endstream. Otherwise the data end at a closing keyword, less the line break before it.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"<</Length 13>>stream\na\nendstream\nb\nendstream", "a\nendstream\nb"},
      {"<</Length 2>>stream\r\n\n\nendstream", "\n\n"},
      {"<</Length 1>>stream \ra\nendstream", "a"},
      {"<</Length 2>>stream\nabc\r\nendstream", "abc"},
      {"<</Length 2147483647>>stream\nabc\nendstream", "abc"},
      {"<</Length -1>>stream\nendstrendstream\nendobj", "endstr"},
      {"<<>>stream\nendstreams\nendobj\nendstream", "endstreams"},
      {"<<>>stream\nendstream", ""},
  };
  for (const auto& [text, data] : cases) {
    const pdf::ObjectPtr stream = ParseFile(text);
    ASSERT_TRUE(stream) << text;
    EXPECT_EQ(CJXQPDF_StreamReader(stream->AsStream()).GetText(), data) << text;
  }
  EXPECT_FALSE(ParseFile("<</Length 99>>stream\ncut off"));
}

}  // namespace
