/*
 * Checks the stream decoders and the writer in three ways: against fixed byte strings, against
 * mutool and Ghostscript as independent programs, and by comparing whole decoding with decoding in
 * pieces. The helpers build compressed input and run the two ways of decoding over the same
 * dictionary entries, so that a test can demand equal output from both. Random input is generated
 * with fixed seeds, so a failure comes back on the next run. Large results are compared inside
 * EXPECT_TRUE, which keeps them out of the failure message.
 */
#include <gmock/gmock.h>

#include <map>
#include <random>

#include "pdf/core/filters/data_filter.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/filters/flate_writer.h"
#include "services/host_codecs.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using base::AsBytes;
using base::AsText;
using namespace std::string_literals;

std::string Deflated(std::string_view data) { return std::string(AsText(FlateEncode(AsBytes(data)))); }

// The size is the seed, so equal arguments give equal bytes. A small `kinds` makes data that
// compress well; 256 allows every byte value and leaves almost nothing to compress.
std::string Noise(size_t size, unsigned kinds) {
  std::mt19937 random(size);
  std::string bytes;
  while (bytes.size() < size) bytes += static_cast<char>(random() % kinds);
  return bytes;
}

// Gives nothing if the decoder refuses. If it succeeds but hands back no data of its own, the
// input stands for the result.
std::optional<std::string> DecodeWhole(const std::string& entries, std::string_view data) {
  const auto decoded = DecodeStreamData(AsBytes(data), *test::ParseDictionary("<<" + entries + ">>"));
  if (!decoded) return std::nullopt;
  return std::string(decoded->data ? AsText(*decoded->data) : data);
}

// Pieces are fed to the last one even if a filter has already met its end marker, so bytes behind
// the marker must add nothing to the output. Finish then brings out what the chain still holds.
std::string DecodeInPieces(const std::string& entries, std::string_view data, size_t piece_size) {
  const auto chain = CreateFilterChain(*test::ParseDictionary("<<" + entries + ">>"));
  base::Bytes output;
  for (size_t at = 0; at < data.size(); at += piece_size)
    chain->Input(AsBytes(data.substr(at, piece_size)), output);
  chain->Finish(output);
  return std::string(AsText(output));
}

// The stream is wrapped in a whole PDF file, as mutool takes no bare data. The command asks for
// object 3, so the builder has to give the added stream that number.
std::string DecodeWithMutool(const std::string& entries, std::string_view data) {
  test::PdfBuilder pdf;
  pdf.AddStream(entries, data);
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  return test::RunCommand("mutool show -b " + folder.Path("in.pdf") + " 3").output;
}

TEST(Filters, SimpleFiltersStopAtTheirEndMarkers) {
  struct Case {
    std::optional<pdf::Decoded> (*decode)(base::ByteSpan);
    std::string input, output;
    size_t consumed;
  };
  // Null parameters mean that no predictor is undone.
  const auto lzw = [](base::ByteSpan input) { return FlateOrLzwDecode(nullptr, true, input); };
  const auto flate = [](base::ByteSpan input) { return FlateOrLzwDecode(nullptr, false, input, 2); };
  // The estimate of 2 bytes is far below the 21 that come out, and must not cut them short.
  const Case cases[] = {
      {A85Decode, "87cU\nRz@/~> EI", "Hell\0\0\0\0a"s, 11},
      {A85Decode, "87cUR8", "Hell", 6},
      {A85Decode, "87cUR{87cUR", "Hell", 6},
      {HexDecode, "4a 6x B7> EI", "Jkp", 9},
      {RunLengthDecode, "\x01xy\xFEz\x80 EI", "xyzzz", 6},
      {RunLengthDecode, "\x03xy", "xy\0\0"s, 3},
      {lzw, "\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01 EI", "-----A---B", 9},
      {flate, Deflated("longer than estimated") + " EI", "longer than estimated",
       Deflated("longer than estimated").size()},
  };
  // `consumed` includes the end marker but not the " EI" behind it: the first case has 11 bytes up
  // to and including "~>". In the hexadecimal case x and the spaces are skipped and the odd last
  // digit 7 is filled up to 70, the letter p. The run of \x03 promises four bytes but only two
  // follow, so zeros take the place of the others.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.input);
    const pdf::Decoded decoded = c.decode(AsBytes(c.input)).value();
    EXPECT_EQ(AsText(decoded.data), c.output);
    EXPECT_EQ(decoded.consumed, c.consumed);
  }
}

TEST(Filters, ChainStopsAtImageFilters) {
  struct Case {
    const char* entries;
    bool for_image;
    std::string data;
    const char* filter;
    int mark;
  };
  // The input 0078 becomes a zero byte and an x after AHx. As run-length data that is one literal
  // byte, x, which the first case reaches because Crypt lets the data through. The second stops
  // before RL only because an image is wanted, and reports the full filter name with the
  // parameters at its own index. DCT stops the chain even if no image is asked for.
  const Case cases[] = {
      {"/Filter[/AHx/Crypt/RL]", false, "x", "", 0},
      {"/Filter[/AHx/RL]/DecodeParms[null<</Mark 1>>]", true, "\0x"s, "RunLengthDecode", 1},
      {"/Filter[/AHx/DCT/RL]", false, "\0x"s, "DCTDecode", 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.entries);
    // Held in a variable because the image parameters are still read after decoding.
    const auto dictionary = test::ParseDictionary("<<"s + c.entries + ">>");
    const pdf::DecodedStream decoded = DecodeStreamData(AsBytes("0078"), *dictionary, 0, c.for_image).value();
    EXPECT_EQ(AsText(*decoded.data), c.data);
    EXPECT_EQ(decoded.image_filter, c.filter);
    EXPECT_EQ(decoded.image_parameters ? decoded.image_parameters->GetIntegerFor("Mark") : 0, c.mark);
  }
}

TEST(Filters, DamagedFlateDataYieldsWhatCanBeRead) {
  const std::string text = Noise(200'000, 3);
  std::string data = Deflated(text);
  // The last byte belongs to the checksum, so the compressed blocks themselves stay intact.
  data.back() ^= 1;
  EXPECT_TRUE(DecodeWhole("/Filter/Fl", data) == text) << "a wrong checksum";

  // Half of evenly compressed data should give about half of the 200,000 bytes; the bound of
  // 90,000 leaves some room below that.
  const std::string start = DecodeWhole("/Filter/Fl", data.substr(0, data.size() / 2)).value();
  EXPECT_GT(start.size(), 90'000u);
  EXPECT_TRUE(text.starts_with(start));
}

TEST(Filters, RefusesSenselessParametersAndBombs) {
  // The third case needs 64-bit arithmetic: 65536 times 65536 is 2^32, which would wrap to 0 in 32
  // bits and look harmless. The last asks for a single row of 200 million bytes.
  for (const char* parameters :
       {"/Columns 0", "/Colors -1", "/Colors 65536/Columns 65536", "/Columns 200000000"}) {
    EXPECT_FALSE(DecodeWhole("/Filter/Fl/DecodeParms<</Predictor 12"s + parameters + ">>", Deflated("\2abc")))
        << parameters;
  }
  // Each pair of bytes 129, 129 means 257 - 129 = 128 copies, so these 327,680 bytes would grow to
  // 20 MiB.
  EXPECT_FALSE(RunLengthDecode(base::Bytes(2 * 163'840, 129)));
}

// A plain LZW encoder for the tests. The keys of the table are views into the caller's text, which
// stays in place while `text` shrinks from the front. `bits` holds one character of value 0 or 1
// for each bit.
std::string EncodeLzw(std::string_view text, bool early_change) {
  std::map<std::string_view, unsigned> table;
  std::string bits;
  const auto put = [&](unsigned code) {
    // The reader completes an entry only with the code after it and so lags one behind; hence 257
    // and not 258. With early change the width grows to 10 bits at 254 entries, as 257 + 254 + 1 =
    // 512, and without it at 255.
    const int width = std::bit_width(std::min<size_t>(257 + table.size() + early_change, 4095));
    for (int bit = width - 1; bit >= 0; --bit) bits += code >> bit & 1;
  };
  put(256);
  while (!text.empty()) {
    // Finds the longest known string. Growing by one byte at a time is enough, because an entry is
    // added only as a known string plus one byte. Single bytes are their own codes and are not in
    // the table.
    size_t size = 1;
    while (size < text.size() && table.contains(text.substr(0, size + 1))) ++size;
    put(size == 1 ? static_cast<uint8_t>(text[0]) : table[text.substr(0, size)]);
    table.emplace(text.substr(0, size + 1), 258 + table.size());
    text.remove_prefix(size);
    // The highest code given out is 258 + 3829 = 4087, so the table is cleared before the 12-bit
    // codes run out.
    if (table.size() < 3830) continue;
    put(256);
    table.clear();
  }
  put(257);
  std::string bytes((bits.size() + 7) / 8, 0);
  // The first bit goes to the top of a byte, and zeros fill up the last one.
  for (size_t i = 0; i < bits.size(); ++i) bytes[i / 8] |= bits[i] << (7 - i % 8);
  return bytes;
}

TEST(Filters, LzwWidensItsCodesAtTheRightMoment) {
  const std::string text = Noise(40'000, 4);
  for (const bool early : {true, false}) {
    const std::string entries = "/Filter/LZWDecode/DecodeParms<</EarlyChange " + std::to_string(early) + ">>";
    const std::string data = EncodeLzw(text, early);
    // Asserted first: if mutool cannot read the data, the encoder above is wrong and the decoders
    // are not to blame.
    ASSERT_TRUE(DecodeWithMutool(entries, data) == text);
    EXPECT_TRUE(DecodeWhole(entries, data) == text);
    // Seven bytes are 56 bits, no multiple of the first code width of 9, so codes are split
    // between pieces.
    EXPECT_TRUE(DecodeInPieces(entries, data, 7) == text);
  }
}

TEST(Filters, PredictorsAgreeWithMutoolOnEveryPath) {
  constexpr int kColumns = 24, kRows = 20;
  const std::pair<int, int> shapes[] = {{1, 1}, {3, 2}, {1, 4}, {1, 8}, {2, 8}, {3, 8}, {4, 8}, {3, 16}};
  for (const bool png : {false, true}) {
    for (const auto& [colors, bits] : shapes) {
      const std::string parameters = "<</Predictor "s + (png ? "15" : "2") + "/Columns 24/Colors " +
                                     std::to_string(colors) + "/BitsPerComponent " + std::to_string(bits) +
                                     ">>";
      SCOPED_TRACE(parameters);
      // With 24 columns each shape fills whole bytes, for example 24 * 1 * 1 / 8 = 3. PNG rows
      // have one more byte in front for their filter.
      const size_t stored_row = kColumns * colors * bits / 8 + png;
      std::string stored = Noise(stored_row * kRows, 256);
      // Cycles through all five PNG filters. The start depends on the shape, so different filters
      // meet the first row, which has no row above: one 8-bit colour starts with (0 + 8 + 1) % 5 =
      // 4, Paeth.
      for (int y = 0; png && y < kRows; ++y) stored[y * stored_row] = (y + bits + colors) % 5;
      const std::string entries = "/Filter/FlateDecode/DecodeParms" + parameters, data = Deflated(stored);

      const std::string expected = DecodeWithMutool(entries, data);
      EXPECT_TRUE(DecodeWhole(entries, data) == expected);
      EXPECT_TRUE(DecodeInPieces(entries, data, 5) == expected);

      // An image whose rows are not those of the predictor; data with a damaged end takes the slow way.
      const std::string longer = Deflated(stored + Noise(900, 256));
      // Noise hardly compresses, so the 100 bytes cut off come from the 900 added ones and the
      // rows under test survive.
      for (const std::string& variant : {data, longer.substr(0, longer.size() - 100)}) {
        // Both layouts hold 480 pixels: 24 * 20 for the predictor and 40 * 12 for the image, so
        // image rows begin in the middle of predictor rows.
        const auto rows = CreateFlateDecoder(AsBytes(variant), 40, kRows * kColumns / 40, colors, bits,
                                             test::ParseDictionary(parameters).get());
        std::string image;
        for (int y = 0; y < rows->GetHeight(); ++y) image += AsText(rows->GetScanline(y));
        EXPECT_TRUE(image == expected);
        // Asking for the first row after the last makes the decoder go back to its start. A row of
        // 40 pixels has 40 * colors * bits / 8 bytes, which is 5 * colors * bits.
        EXPECT_EQ(AsText(rows->GetScanline(0)), expected.substr(0, 5 * colors * bits));
      }
    }
  }
}

// Runs of every length up to 2700 in both colours, and rows that differ from the one above by a few pixels.
constexpr int kFaxColumns = 2803, kFaxRows = 400;

std::string FaxPicture() {
  constexpr int kRowSize = (kFaxColumns + 7) / 8;
  std::string picture(kRowSize * kFaxRows, '\xFF');
  for (int y = 0; y < kFaxRows; ++y) {
    // The first 64 rows have runs of 0 to 63 pixels. The next add multiples of 64: row 189 gets
    // 125 % 42 * 64 + 189 % 64 = 2624 + 61 = 2685. From row 300 on the length only varies between
    // 900 and 904.
    const int run = y < 64 ? y : y < 300 ? (y - 64) % 42 * 64 + y % 64 : 900 + y * y % 7;
    // Up to row 150 the white run in front is as long as `run`, later the black one is. From row
    // 300 on the left edge moves by at most 4 pixels from row to row, which suits codes that refer
    // to the row above.
    const int start = y < 150 ? run : y < 300 ? 1 : 40 + y * y % 5;
    // Odd rows below 150 stay black to the right edge, so rows that end in either colour occur.
    for (int x = start; x < std::min(y < 150 && y % 2 ? kFaxColumns : start + run, kFaxColumns); ++x) {
      // Black is a cleared bit. The 5 spare bits at the end of a row stay set, and the decoder has
      // to return them so, since whole bytes are compared.
      picture[y * kRowSize + x / 8] &= ~(0x80 >> x % 8);
    }
  }
  return picture;
}

TEST(Filters, FaxReadsWhatGhostscriptWrites) {
  if (test::RunCommand("command -v gs").status != 0) GTEST_SKIP() << "needs Ghostscript";
  const std::string picture = FaxPicture();
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("in"), picture);
  for (const char* kind :
       {"/K -1", "/K -1/EncodedByteAlign true", "/K 0", "/K 0/EncodedByteAlign true/BlackIs1 false",
        "/K 0/EndOfLine true/EncodedByteAlign true", "/K 4/EndOfLine true"}) {
    SCOPED_TRACE(kind);
    const std::string parameters = "<</Columns 2803/Rows 400"s + kind + ">>";
    // At the end of the input readstring gives false together with the last short block, so that
    // block is written before the loop exits.
    const std::string data =
        test::RunCommand("gs -q -dNODISPLAY -dBATCH -c '/f (%stdout) (w) file " + parameters +
                         "/CCITTFaxEncode filter def {(%stdin) (r) file 4096 string readstring exch f exch "
                         "writestring not {exit} if} loop f closefile' <" +
                         folder.Path("in"))
            .output;
    // Imitates an inline image: the operators behind the data must not count as consumed.
    const std::string followed = data + " EI Q";
    // Width and height are passed as 0, so the size has to come from Columns and Rows.
    const auto rows = CreateFaxDecoder(AsBytes(followed), 0, 0, test::ParseDictionary(parameters).get());
    std::string image;
    for (int y = 0; y < kFaxRows; ++y) image += AsText(rows->GetScanline(y));
    EXPECT_TRUE(image == picture);
    EXPECT_EQ(rows->GetConsumedSize(), data.size());
    EXPECT_TRUE(DecodeInPieces("/Filter/CCITTFaxDecode/DecodeParms" + parameters, data, 33) == picture);
  }
}

TEST(Filters, PiecesAreWrittenAsOneStream) {
  const std::string text = Noise(100'000, 200);
  CJXQPDF_FlateWriter writer;
  EXPECT_FALSE(writer.Write(AsBytes("too early")));
  ASSERT_TRUE(writer.Init());
  // The empty piece in the middle must neither end the stream nor fail.
  for (const std::string& piece : {text.substr(0, 70'000), ""s, text.substr(70'000)})
    ASSERT_TRUE(writer.Write(AsBytes(piece)));
  ASSERT_TRUE(writer.Finish());

  const auto stream = test::ParseStream("<</Filter/FlateDecode>>", AsText(writer.TakeOutput()));
  const auto filter = CreateStreamFilter(*stream, /*raw=*/false);
  std::string read;
  // 999 does not divide 100,000, so the last block is a short one before the 0 that ends the loop.
  std::array<uint8_t, 999> block;
  while (const size_t count = filter->ReadBlock(block)) read += AsText(std::span(block).first(count));
  EXPECT_TRUE(read == text);
}

TEST(Filters, PiecewiseDecodingStopsWhereTheDataEnd) {
  struct Case {
    const char* filters;
    std::string data, output;
  };
  // Several cases carry bytes behind the end, which must not show in the output. In the first, the
  // digit 6 is still pending when x ends the data, so it counts as 60, the backquote; HexDecode in
  // the first test skips such a byte instead. In the third, the inner filter ends at > although
  // the outer one still delivers digits.
  const Case cases[] = {
      {"/AHx", "4a 6x 50", "J`"},  // a stray byte ends the data
      {"[/A85/RunLengthDecode]", "!b#PJJ,~> and more", "abc"},
      {"[/Fl/AHx]", Deflated("4a6b>7070") + "rest", "Jk"},
      {"[/JPXDecode/AHx]", "4a>", "J"},  // which is left out
      {"/LZWDecode", "\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01 EI", "-----A---B"},
      {"/RunLengthDecode", "\x01xy\xFEz\x80 EI", "xyzzz"},
      {"/FlateDecode", "no zlib data", ""},
      {"/AHx", "", ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.filters);
    // With pieces of one byte each code, digit pair and group of five is split.
    EXPECT_EQ(DecodeInPieces("/Filter"s + c.filters, c.data, 1), c.output);
    const auto stream = test::ParseStream("<</Filter"s + c.filters + ">>", c.data);
    base::Bytes block(100);
    // A single call must fill the block as far as the data reach, since each expected output is
    // shorter than 100 bytes.
    block.resize(CreateStreamFilter(*stream, /*raw=*/false)->ReadBlock(block));
    EXPECT_EQ(AsText(block), c.output);
  }
  EXPECT_FALSE(CreateDataFilter("LZWDecode", test::ParseDictionary("<</Predictor 12/Columns 0>>").get()));
}

}  // namespace
