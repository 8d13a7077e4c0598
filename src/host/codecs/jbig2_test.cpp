// Any bytes at all are valid arithmetic data, so noise behind a sound header takes a decoder through
// all its contexts. What another decoder makes of the same stream is the answer.

#include <gmock/gmock.h>

#include <bitset>
#include <random>
#include <set>

#include "base/pause.h"
#include "graphics/bitmap/bitmap.h"
#include "host/codecs/jbig2/huffman.h"
#include "host/codecs/jbig2/segment.h"
#include "host/codecs/jbig2/symbol_reader.h"
#include "host/codecs/own_codecs.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace host::jbig2 {
namespace {

constexpr int kWidth = 200, kHeight = 120, kPitch = kWidth / 8;

// The most significant byte comes first: Number(0x1002, 2) gives 0x10, 0x02. Negative values wrap
// around to their two's complement.
std::string Number(uint32_t value, int size = 4) {
  std::string bytes;
  while (size-- > 0) bytes += static_cast<char>(value >> 8 * size);
  return bytes;
}

// Negative values become their two's complement, so -1 is the byte 0xFF.
std::string Bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }

// Without 0xFF, which could start a marker.
std::string Noise(size_t size, unsigned seed = 1) {
  // A fixed seed gives the same bytes on every run, so a failure can be repeated.
  std::mt19937 random(seed);
  std::string bytes;
  while (bytes.size() < size) bytes += static_cast<char>(random() % 255);
  return bytes;
}

// From zeros and ones, filled up to whole bytes.
std::string Bits(std::string text) {
  // Spaces only group the digits for the reader. "0 0000  0 0100" has ten digits, which are filled
  // up to sixteen and become 0x01, 0x00.
  std::erase(text, ' ');
  text.resize((text.size() + 7) / 8 * 8, '0');
  std::string bytes;
  for (size_t at = 0; at < text.size(); at += 8)
    bytes += static_cast<char>(std::stoi(text.substr(at, 8), nullptr, 2));
  return bytes;
}

// The head of each region's data. Page information starts with the same fields, so Stream uses
// this for it too, with the page's flags as the last byte.
std::string Place(int width, int height, int x, int y, int combination = 0) {
  return Number(width) + Number(height) + Number(x) + Number(y) + Number(combination, 1);
}

// `referred` holds the numbers of other segments, one byte each.
struct Part {
  SegmentType type;
  std::string data;
  std::string referred = {};
};

// The parts become the segments 1, 2 and so on.
std::string Stream(std::vector<Part> parts, int page_flags = 0x40) {
  // The page information takes number 0, which is why the parts count from 1.
  parts.insert(parts.begin(),
               {SegmentType::PageInformation, Place(kWidth, kHeight, 0, 0, page_flags) + Number(0, 2)});
  std::string stream;
  for (int number = 0; const Part& part : parts) {
    // The upper three bits of one byte count the referred segments, so two of them give 2 << 5 =
    // 0x40. Their numbers follow, then the page, which is 1, and the length of the data.
    stream += Number(number++) + Number(static_cast<int>(part.type), 1) +
              Number(part.referred.size() << 5, 1) + part.referred + Number(1, 1) + Number(part.data.size()) +
              part.data;
  }
  return stream;
}

// Returns nothing unless the decoder finishes. With a `pause` it is resumed as often as it stops.
std::optional<base::Bytes> Decode(std::string_view stream, IJXQ_Pause* pause = nullptr) {
  base::Bytes pixels(kPitch * kHeight);
  const auto decoder =
      kJbig2Codec.CreateDecoder(base::AsBytes(stream), {}, {kWidth, kHeight, pixels, kPitch});
  Jbig2Status status = Jbig2Status::Paused;
  while (status == Jbig2Status::Paused) status = decoder->Continue(pause);
  return status == Jbig2Status::Finished ? std::optional(pixels) : std::nullopt;
}

struct Case {
  std::string what;
  std::string stream;
};

// Stops the decoder whenever it asks, so that the comparisons also cover resuming from saved
// state.
struct AlwaysPause : IJXQ_Pause {
  bool NeedToPauseNow() override { return true; }
};

// Poppler is for the few things that mupdf does not implement.
enum class Judge { Mupdf, Poppler };

// Puts all cases into one document, a page for each, so that the other decoder is started only
// once. The result is the pixels of all images on end, in the order of the cases.
std::string DecodeAllWith(Judge judge, const std::vector<Case>& cases) {
  test::PdfBuilder pdf;
  std::string numbers;
  for (const Case& c : cases) {
    const std::string image = pdf.AddStream(
        "/Subtype/Image/Width 200/Height 120/BitsPerComponent 1/ColorSpace/DeviceGray/Filter/JBIG2Decode",
        c.stream);
    pdf.AddPage("/I Do", "/Resources<</XObject<</I " + image + ">>>>");
    // The reference begins with the object's number, and stoi stops behind it.
    numbers += " " + std::to_string(std::stoi(image));
  }
  const test::ScratchFolder folder;
  const std::string file = folder.Path("in.pdf"), out = folder.Path("out");
  test::WriteFile(file, pdf.Build());
  if (judge == Judge::Mupdf)
    return test::RunCommand("mutool show -b " + file + numbers + " 2>/dev/null").output;

  // Each image file has a header of its own; its last 3000 bytes are the pixels, 25 bytes for each
  // of 120 rows.
  std::string pixels =
      test::RunCommand("pdfimages -q " + file + " " + out + " && tail -q -c 3000 " + out + "*").output;
  // These files store black as 1, whereas DeviceGray has it as 0.
  for (char& byte : pixels) byte = ~byte;
  return pixels;
}

void ExpectSameAs(Judge judge, const std::vector<Case>& cases) {
  constexpr size_t kSize = kPitch * kHeight;
  const std::string answers = DecodeAllWith(judge, cases);
  // The offsets below rely on complete answers; a tool that is absent or gives up on an image is
  // noticed here.
  ASSERT_EQ(answers.size(), cases.size() * kSize);
  AlwaysPause pause;
  for (size_t i = 0; i < cases.size(); ++i) {
    const std::string expected = answers.substr(i * kSize, kSize);
    // An answer of one colour throughout would match a decoder that draws nothing, so such a case
    // proves little.
    EXPECT_NE(expected, std::string(kSize, expected[0])) << cases[i].what << " shows nothing";
    EXPECT_TRUE(Decode(cases[i].stream, &pause) == base::ToBytes(base::AsBytes(expected))) << cases[i].what;
  }
}

// Four offsets, each an x and a y: (3, -1), (-3, -1), (2, -2) and (-2, -2).
const std::string kNominalPixels = Bytes({3, -1, -3, -1, 2, -2, -2, -2});

// The zero byte between place and pixels is the region's flags: template 0, coded arithmetically.
Part NoisyRegion(SegmentType type, const std::string& place, unsigned seed) {
  return {type, place + Bytes({0}) + kNominalPixels + Noise(5000, seed)};
}

TEST(Jbig2, GenericRegions) {
  std::vector<Case> cases;
  for (int shape = 0; shape < 4; ++shape) {
    // Template 0 has four movable pixels and the others have one, so their headers take eight
    // bytes or two.
    const std::string nominal = shape == 0 ? kNominalPixels : Bytes({shape == 1 ? 3 : 2, -1});
    // Cut to the same length; for templates 1 to 3 only the offset (-7, 0) remains.
    const std::string moved = Bytes({-7, 0, 9, -3, 0, -5, -20, -1}).substr(0, nominal.size());
    for (int variant = 0; variant < 4; ++variant) {
      // Odd variants move the pixels, and variants 2 and 3 set bit 3. Template 2 with variant 3
      // thus has the flags 4 | 8 = 12.
      const std::string header = Number(shape << 1 | variant / 2 << 3, 1) + (variant % 2 ? moved : nominal);
      cases.push_back(
          {"template " + std::to_string(shape) + ", variant " + std::to_string(variant),
           Stream({{SegmentType::Generic, Place(189, 110, 5, 3) + header + Noise(3000, variant + 1)}})});
    }
  }
  // The second region starts inside the first and runs off the page, to 218 across and 139 down,
  // so clipping is covered along with each way to combine.
  for (int combination = 0; combination < 5; ++combination) {
    cases.push_back({"combination " + std::to_string(combination),
                     Stream({NoisyRegion(SegmentType::Generic, Place(150, 60, 3, 3, 4), 1),
                             NoisyRegion(SegmentType::Generic, Place(101, 99, 117, 40, combination), 2)},
                            /*page_flags=*/0x44)});
  }
  ExpectSameAs(Judge::Mupdf, cases);
}

TEST(Jbig2, RefinementRegions) {
  const std::string page = Place(kWidth, kHeight, 0, 0);
  // A refinement that refers to no segment starts from what the page shows, so a generic region
  // has to fill the page first.
  const auto of_the_page = [&](const char* what, const std::string& header) {
    return Case{what, Stream({NoisyRegion(SegmentType::Generic, page, 2),
                              {SegmentType::Refinement, page + header + Noise(6000, 3)}})};
  };
  ExpectSameAs(Judge::Mupdf,
               {of_the_page("template 0", Bytes({0, -1, -1, -1, -1})),
                of_the_page("moved pixels", Bytes({0, -3, 0, 2, 2})), of_the_page("template 1", Bytes({1})),
                of_the_page("predicted rows", Bytes({2, -1, -1, -1, -1}))});

  const std::string part = Place(61, 40, 9, 2);
  // Here the refinement names segment 1 as its reference. Both have the same place and size.
  ExpectSameAs(
      Judge::Poppler,
      {{"of an intermediate region",
        Stream({{SegmentType::IntermediateGeneric, part + Bytes({0}) + kNominalPixels + Noise(400, 2)},
                {SegmentType::Refinement, part + Bytes({1}) + Noise(400, 3), Bytes({1})}})}});
}

// The rows' marks share the context of a lone pixel of the reference: the middle one for us, its right
// neighbour for mupdf. Broad bands have no lone pixels, so all else can be compared.
TEST(Jbig2, PredictedRowsOfTheSmallRefinementTemplate) {
  const auto bands = CJXQ_DIBitmap::Make(kWidth, kHeight, DIB_Mask1);
  // Bands of four rows, alternately zeros and ones.
  for (int y = 0; y < kHeight; ++y) std::ranges::fill(bands->GetWritableScanline(y), y / 4 % 2 ? 0xFF : 0);
  const std::string page = Place(kWidth, kHeight, 0, 0);
  const std::string encoded(base::AsText(kJbig2Codec.Encode(*bands).value()));
  // The page information starts with the same width and height, so the search begins behind that
  // segment. What is left is the region's own data, from its place onwards.
  const std::string region = encoded.substr(encoded.find(page, Stream({}).size()));
  ExpectSameAs(Judge::Mupdf, {{"", Stream({{SegmentType::Generic, region},
                                           {SegmentType::Refinement, page + Bytes({3}) + Noise(6000, 3)}})}});
}

TEST(Jbig2, Halftones) {
  std::vector<Case> cases;
  for (int shape = 0; shape < 4; ++shape) {
    // Patterns are 5 wide and 6 high, and 7 is the greatest index, so there are eight of them.
    const std::string patterns = Bytes({shape << 1, 5, 6}) + Number(7) + Noise(100, shape + 1);
    // The grid has 25 by 12 cells, placed in units of 1/256 pixel. It starts about 11.7 pixels to
    // the left of the region and 30 down; a step of about 5.1 by 0.8 pixels tilts it.
    const std::string grid =
        Number(25) + Number(12) + Number(-3000) + Number(30 << 8) + Number(1300, 2) + Number(200, 2);
    // Odd templates also set bit 3, and templates 2 and 3 set bit 5: template 3 has the flags 6 |
    // 8 | 32 = 46.
    cases.push_back({"template " + std::to_string(shape),
                     Stream({{SegmentType::PatternDictionary, patterns},
                             {SegmentType::Halftone,
                              Place(190, 110, 1, 1) + Bytes({shape << 1 | shape % 2 << 3 | shape / 2 << 5}) +
                                  grid + Noise(500),
                              Bytes({1})}})});
  }
  ExpectSameAs(Judge::Mupdf, cases);
}

// Four symbols, 3 pixels high and 5, 6, 8 and 8 wide, side by side in 11 bytes of MMR data.
const Part kHuffmanSymbols{SegmentType::SymbolDictionary,
                           Number(1, 2) + Number(4) + Number(4) +
                               Bits("110  1110 010  10  110  0  111111  0 1011") +
                               Bits("001 0111 11  001 0111 011  001 000111 00011  001 1000 0010"
                                    "010 1 011 000010 1 0000010 000011 010 1  1 011 0001 1 1 1 1 1") +
                               Bits("0 0000  0 0100")};
// All four ids get codes of two bits.
const std::string kIdCode = Bits("0000 0000 0001" + std::string(32 * 4, '0') + "0000");

// Random codes. Their lengths come from our tables, so another decoder loses its way if one is wrong.
class RandomCodes {
 public:
  // For fields that are stored as plain bits, where any value will do.
  void AddPlain(size_t count) { bits_ += Draw(count); }

  // False if it was the code that ends a list.
  bool Add(int table, int64_t greatest_magnitude) {
    // Draws again until the value is small enough. The code that ends a list counts as 0 and
    // therefore passes.
    for (;;) {
      const std::string bits = Draw(48), bytes = Bits(bits);
      pdf::BitCursor cursor(base::AsBytes(bytes));
      const std::optional<int64_t> value = HuffmanTable::Standard(table).Read(cursor);
      if (std::abs(value.value_or(0)) > greatest_magnitude) continue;
      // Keeps only the bits that the table consumed, so the next code follows directly.
      bits_ += bits.substr(0, cursor.Position());
      return value.has_value();
    }
  }

  // Leaves nothing behind, so the next region starts with no bits.
  std::string Take() { return Bits(std::exchange(bits_, {})); }

 private:
  std::string Draw(size_t count) {
    // Up to eight ones come first, then even chances. Without them, a code that starts with many
    // ones would hardly turn up.
    const int leading_ones = random_() % 9;  // they lead to the rare codes
    std::string bits(leading_ones, '1');
    while (bits.size() < count) bits += random_() % 2 ? '1' : '0';
    return bits.substr(0, count);
  }

  // One generator with a fixed seed serves all variants, so changing one of them changes the codes
  // of those after it.
  std::mt19937 random_{1};
  std::string bits_;
};

// Many short regions, since chance soon leads a long one off the page.
TEST(Jbig2, HuffmanText) {
  RandomCodes codes;
  std::vector<Case> cases;
  for (int variant = 0; variant < 24; ++variant) {
    // The last three are added to 6, 8 and 11 to get the standard tables. Their cycles of 2, 3 and
    // 9 variants mix them with the strip sizes.
    const int strip_bits = variant / 8, first_s = variant % 2, step_s = variant % 3, step_t = variant / 3 % 3;
    // From the lowest bit: Huffman coding, the strip size, all eight mixes of the anchors and the
    // direction, the combination, and a signed spacing. Variant 6 has 30 as its spacing bits,
    // which means 14 - 16 = -2.
    const int flags = 1 | strip_bits << 2 | variant % 8 << 4 | 2 << 7 | (variant * 5 % 32) << 10;
    // The selectors must name the same tables that the codes below are drawn from.
    const std::string header =
        Place(kWidth, kHeight, 0, 0, 2) + Number(flags, 2) + Number(first_s | step_s << 2 | step_t << 4, 2);
    std::vector<Part> parts{kHuffmanSymbols};
    // The dictionary counts as a part, so 59 regions follow it, all referring to segment 1.
    while (parts.size() < 60) {
      int count = 0;
      // The step that comes before the first strip, which the decoder negates.
      codes.Add(11 + step_t, 8);
      for (int strip = 0; strip < 2; ++strip) {
        codes.Add(11 + step_t, 200);
        codes.Add(6 + first_s, 5000);
        do {
          // The place within the strip, if it is more than a pixel across, and then an id of two
          // bits.
          codes.AddPlain(strip_bits + 2);
          ++count;
        } while (codes.Add(8 + step_s, 5000));
      }
      // The number of instances is known only now, since chance decides how long each strip gets.
      // The last strip also ends with its end code, which the decoder reads.
      parts.push_back({SegmentType::Text, header + Number(count) + kIdCode + codes.Take(), Bytes({1})});
    }
    cases.push_back({"variant " + std::to_string(variant), Stream(parts)});
  }
  ExpectSameAs(Judge::Mupdf, cases);
}

// Every line of the two tables that let symbols get lower (B.5) and narrower (B.3).
TEST(Jbig2, HuffmanSymbolsThatShrink) {
  // The lines without a limit at the far end of a table carry 32 more bits.
  const auto open = [](int value) { return std::bitset<32>(value).to_string(); };
  const std::string end_of_class = "111110  0 0000";  // and its pixels are not compressed
  // The widths add up to 392 pixels, so a row is exactly 49 bytes and the noise fills all 280
  // rows.
  std::string symbols = Bits("111110" + open(204) +   // 280 high; 270, 10, 4, 16, 21, 23, 24 and 24 wide
                             "1111110" + open(195) + "11111111" + open(3) +
                             "11111110 11111010  11110 000001  1110 010  110  10  0" + end_of_class) +
                        Noise(280 * 49);
  // Each step is paired with the height that it leads to. The first takes 260 off the 280, down to
  // 20.
  const std::pair<std::string, int> heights[] = {{"1111111" + open(4), 20},
                                                 {"1111110 11110101", 10},
                                                 {"11110 000001", 23},
                                                 {"1110 001", 28},
                                                 {"110", 31},
                                                 {"10", 33},
                                                 {"0", 34}};
  // Each of these classes has a single symbol, 8 wide, so a row is one byte.
  for (const auto& [step, height] : heights)
    symbols += Bits(step + "1110 101" + end_of_class) + Noise(height);
  // The flags 0x15 set the selectors for height and width to 1, which picks tables 5 and 3. Of the
  // two runs at the end, 0 are left out and 15 are kept.
  const Part dictionary{SegmentType::SymbolDictionary,
                        Number(0x15, 2) + Number(15) + Number(15) + symbols + Bits("0 0000  0 1111")};

  // Side by side, the widest last. All ids get codes of four bits.
  const std::string id_code = Bits("0000 0000 0000 0000 0001" + std::string(30 * 4 + 15, '0'));
  // Both strip steps are 1, and the first is negated, so the strip lies at 0.
  std::string instances = "0 0  00 0000000";
  // Every step is 1, so each symbol touches the one before it; "01" ends the strip. The first
  // fourteen take up 178 pixels, so the last one, 270 wide, is cut off at the page's edge.
  for (int id = 14; id >= 0; --id) instances += std::bitset<4>(id).to_string() + (id > 0 ? "00 1" : "01");
  const Part text{
      SegmentType::Text,
      Place(kWidth, kHeight, 0, 0) + Number(0x11, 2) + Number(0, 2) + Number(15) + id_code + Bits(instances),
      Bytes({1})};
  ExpectSameAs(Judge::Mupdf, {{"", Stream({dictionary, text})}});
}

TEST(Jbig2, HuffmanRefinementAndCustomTable) {
  // One line for 40 to 55, and the ranges below and above it.
  const Part table{SegmentType::HuffmanTable,
                   Bytes({0x22}) + Number(40) + Number(56) + Bits("01 100  10  10")};
  // The table flags 3 are the selector for a custom table in FirstS; all other fields keep their
  // first standard table.
  const std::string header =
      Place(kWidth, kHeight, 0, 0) + Number(0x8013, 2) + Number(3, 2) + Number(2) + kIdCode;
  // FirstS is read from the custom table as 40 + 5 = 45. The first instance refines symbol 2, with
  // a size of 8 bytes: the six of noise and the two behind them. The second is symbol 1 as it is.
  const std::string instances = Bits("0  1101 1  0 0101  10 1  111 110 101 0  0 1000") + Noise(6) +
                                Bytes({0xFF, 0xAC}) + Bits("100 0011  01 0  01");
  ExpectSameAs(
      Judge::Poppler,
      {{"", Stream({kHuffmanSymbols, table, {SegmentType::Text, header + instances, Bytes({1, 2})}})}});
}

// Writes the numbers of symbol dictionaries and text regions, and whatever bits are to pass for pixels.
class ArithmeticWriter {
 public:
  ArithmeticWriter& Put(Field field, std::optional<int> value) {
    // Each bit has a context numbered by the bits before it. The leading 1 keeps histories of
    // different lengths apart.
    unsigned history = 1;
    const auto put = [&](unsigned bit) {
      encoder_.Encode(fields_[static_cast<size_t>(field)][history], bit);
      history = history << 1 | bit;
    };
    const int magnitude = std::abs(value.value_or(0));  // up to 19
    // The end of a list is written as minus zero: a set sign and a magnitude of 0.
    put(value.value_or(-1) < 0);
    // Below 4, a zero and two bits follow the sign. From 4 to 19 it is a one, a zero and four bits
    // for the rest, so 19 becomes 0 1 0 1111.
    if (magnitude >= 4) put(1);
    put(0);
    for (int bit = magnitude >= 4 ? 3 : 1; bit >= 0; --bit)
      put((magnitude >= 4 ? magnitude - 4 : magnitude) >> bit & 1);
    return *this;
  }

  ArithmeticWriter& PutId(unsigned id) {  // one of eight
    // The context is a 1 followed by the bits already written. Id 4, which is 100, goes through
    // the contexts 1, 3 and 6.
    for (int bit = 2; bit >= 0; --bit) encoder_.Encode(ids_[(8 | id) >> (bit + 1)], id >> bit & 1);
    return *this;
  }

  std::string Finish() { return std::string(base::AsText(encoder_.Finish())); }

 private:
  ArithmeticEncoder encoder_;
  // The contexts adapt as numbers are written, so each segment needs a writer of its own, just as
  // its reader starts afresh.
  std::array<IntegerContexts, kFieldCount> fields_{};
  std::array<Estimate, 8> ids_{};
};

TEST(Jbig2, SymbolsMadeOfSymbols) {
  using enum Field;
  ArithmeticWriter made;
  // One new symbol, 9 high and 19 wide, made of two parts.
  made.Put(HeightStep, 9)
      .Put(WidthStep, 19)
      .Put(PartCount, 2)
      .Put(StripStep, 0)
      .Put(StripStep, 1)
      .Put(FirstS, 2);
  // Symbol 1 is 6 wide and covers 2 to 7. The step of 3 leads to 10, where symbol 3, 8 wide,
  // reaches up to 17. The end code is needed although both parts are done.
  made.PutId(1).Put(IsRefined, 0).Put(StepS, 3).PutId(3).Put(IsRefined, 0).Put(StepS, std::nullopt);
  // Ends the class, then leaves out none and keeps all five, the four inherited symbols among
  // them.
  made.Put(WidthStep, std::nullopt).Put(ExportRun, 0).Put(ExportRun, 5);

  // The last instance is a refinement, whose pixels are whatever the end of the data spells.
  ArithmeticWriter text;
  // The strip lies at 5 + 7 = 12. Symbol 4 is the one made above; it covers 11 to 29, and the next
  // instance starts at 38.
  text.Put(StripStep, -5)
      .Put(StripStep, 7)
      .Put(FirstS, 11)
      .PutId(4)
      .Put(IsRefined, 0)
      .Put(StepS, 9)
      .PutId(4)
      .Put(IsRefined, 1);
  // The refined instance is 19 - 3 = 16 wide and 9 + 5 = 14 high. Its reference is moved by -2 + 1
  // = -1 across and 2 - 1 = 1 down.
  text.Put(RefinedWidth, -3).Put(RefinedHeight, 5).Put(RefinedX, 1).Put(RefinedY, -1);

  const Part dictionary{SegmentType::SymbolDictionary,
                        Number(0x1002, 2) + kNominalPixels + Number(5) + Number(1) + made.Finish(),
                        Bytes({1})};
  // Referring to segment 2 is enough, since that exports the symbols of segment 1 as well. Five
  // symbols give ids of three bits, as PutId writes them.
  const Part region{SegmentType::Text,
                    Place(kWidth, kHeight, 0, 0) + Number(0x8012, 2) + Number(2) + text.Finish(), Bytes({2})};
  ExpectSameAs(Judge::Mupdf, {{"", Stream({kHuffmanSymbols, dictionary, region})}});
}

TEST(Jbig2, EncodedBitmapComesBack) {
  const auto bitmap = CJXQ_DIBitmap::Make(kWidth, kHeight, DIB_Mask1);
  base::Bytes expected;
  // Rows 10 and 11, for example, both have 5 bytes of noise and 20 of white; every ninth pair is
  // white throughout.
  for (int y = 0; y < kHeight; ++y) {
    // Rows come in equal pairs, with long white stretches.
    const std::string row = Noise(y / 2 % 9, y / 2) + std::string(kPitch - y / 2 % 9, '\xFF');
    std::ranges::copy(row, bitmap->GetWritableScanline(y).begin());
    base::Append(expected, base::AsBytes(row));
  }
  const std::string stream(base::AsText(kJbig2Codec.Encode(*bitmap).value()));
  EXPECT_TRUE(Decode(stream) == expected);
  // A mistake shared by our encoder and decoder would survive the round trip, so another decoder
  // has to agree.
  ExpectSameAs(Judge::Mupdf, {{"", stream}});
}

TEST(Jbig2, RefusesWhatAsksTooMuch) {
  const std::string text = Place(kWidth, kHeight, 0, 0) + Number(0, 2);
  // Each stream must be refused, not cut short. The instances exceed the limit of 2^26 in
  // DecodeTextRegion, and without symbols there is no id that ReadSymbol accepts.
  const Case cases[] = {
      {"giant region", Stream({NoisyRegion(SegmentType::Generic, Place(60000, 60000, 0, 0), 1)})},
      {"endless instances",
       Stream({kHuffmanSymbols, {SegmentType::Text, text + Number(0x7FFFFFFF), Bytes({1})}})},
      {"text without symbols", Stream({{SegmentType::Text, text + Number(1) + Noise(20)}})},
      {"endless symbols",
       Stream({{SegmentType::SymbolDictionary, Number(0, 2) + kNominalPixels + Number(-1) + Number(-1)}})},
      {"endless patterns", Stream({{SegmentType::PatternDictionary, Bytes({0, 1, 1}) + Number(-1)}})},
  };
  for (const Case& c : cases) EXPECT_FALSE(Decode(c.stream)) << c.what;
}

// A wrong prefix length leaves some bits without a meaning, or shadows the codes after it.
TEST(Jbig2, StandardTablesReachEveryValue) {
  for (int number = 1; number <= 15; ++number) {
    std::set<int64_t> values;
    // Tries every pattern of 14 leading bits, moved to the top of four bytes; zeros follow.
    for (uint32_t bits = 0; bits < 1 << 14; ++bits) {
      const std::string bytes = Number(bits << 18);
      pdf::BitCursor cursor(base::AsBytes(bytes));
      // The code that ends a list has no value and is counted as 1.
      values.insert(HuffmanTable::Standard(number).Read(cursor).value_or(1));
    }
    EXPECT_THAT(values, testing::IsSupersetOf({1, 2})) << "table " << number;
  }
}

}  // namespace
}  // namespace host::jbig2
