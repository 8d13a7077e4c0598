/*
 * Turns segments into a page, one call of Decode at a time. Dictionaries, tables and intermediate
 * regions are kept by segment number for later segments to refer to, while other regions are drawn
 * onto the page at once. Segments must therefore come in stream order, since a reference finds
 * only what was decoded before it. One budget is shared by all of them and is never refilled. The
 * way back writes a whole page as two segments.
 */
#include "host/codecs/jbig2/page.h"

#include "base/limits.h"
#include "host/codecs/jbig2/text_region.h"

namespace host::jbig2 {
namespace {

constexpr uint64_t kWorkPerSegment = 2048;  // setting up its contexts
constexpr uint64_t kWorkPerSymbol = 4;

// Map nodes stay where they are when others are added, so the pointer holds until its own entry is
// replaced or removed.
template <class T>
const T* Find(const std::map<uint32_t, T>& results, uint32_t number) {
  const auto found = results.find(number);
  return found == results.end() ? nullptr : &found->second;
}

template <class T>
const T* FindReferred(const std::map<uint32_t, T>& results, const Segment& segment) {
  // The numbers may belong to results of other kinds, which this map doesn't hold; they are passed
  // over and the first match wins.
  for (const uint32_t number : segment.referred) {
    if (const T* result = Find(results, number)) return result;
  }
  return nullptr;
}

}  // namespace

// The leading 64-bit 1 keeps the product from overflowing int. The budget is declared before the
// page and so exists when the page draws on it.
PageDecoder::PageDecoder(int width, int height)
    : budget_(uint64_t{1} * width * height), page_(width, height, budget_) {}

void PageDecoder::Decode(const Segment& segment) {
  using enum SegmentType;
  // Charged before the type is looked at, so that segments which change nothing cost something
  // too.
  budget_.SpendWork(kWorkPerSegment);
  const ByteReader data(segment.data);
  switch (segment.type) {
    case PageInformation:
      return ReadPageInformation(data);
    case SymbolDictionary:
      // The right side is evaluated first: a segment that names itself doesn't find an empty
      // entry, and a failed one leaves none behind.
      symbol_dictionaries_[segment.number] =
          DecodeSymbolDictionary(data, CollectSymbolInputs(segment), budget_);
      return;
    case PatternDictionary:
      pattern_dictionaries_[segment.number] = DecodePatternDictionary(data, budget_);
      return;
    case HuffmanTable:
      // The enumerators in scope hide the class name, hence the qualifier. The class has no
      // default constructor, which operator[] would need.
      tables_.insert_or_assign(segment.number, jbig2::HuffmanTable::FromSegment(data, budget_));
      return;
    case IntermediateText:
    case Text:
    case LosslessText:
      return DecodeRegion(segment, RegionKind::Text, segment.type == IntermediateText);
    case IntermediateHalftone:
    case Halftone:
    case LosslessHalftone:
      return DecodeRegion(segment, RegionKind::Halftone, segment.type == IntermediateHalftone);
    case IntermediateGeneric:
    case Generic:
    case LosslessGeneric:
      return DecodeRegion(segment, RegionKind::Generic, segment.type == IntermediateGeneric);
    case IntermediateRefinement:
    case Refinement:
    case LosslessRefinement:
      return DecodeRegion(segment, RegionKind::Refinement, segment.type == IntermediateRefinement);
    default:  // ends of stripes, profiles and comments change no pixel
      return;
  }
}

void PageDecoder::ReadPageInformation(ByteReader data) {
  constexpr size_t kSizeAndResolution = 16;
  constexpr uint32_t kStartsBlack = 0x04;
  data.Take(kSizeAndResolution);
  if (!(data.Unsigned(1) & kStartsBlack)) return;
  // A stream can repeat this segment, so each fill is charged.
  budget_.SpendWork(page_.RowSize() * page_.Height());
  page_.FillBlack();
}

void PageDecoder::DecodeRegion(const Segment& segment, RegionKind kind, bool is_intermediate) {
  ByteReader data(segment.data);
  const uint32_t width = data.Unsigned(4);
  // A row count found after the data caps the height: a header with 0xFFFFFFFF and a count of 100
  // gives 100 rows. Without a count the header's height stands.
  const uint32_t height = std::min(data.Unsigned(4), segment.row_count.value_or(UINT32_MAX));
  const int32_t x = data.Signed32();
  const int32_t y = data.Signed32();
  const Combination combination = ToCombination(Flags(data.Unsigned(1)).Take(3));

  Bitmap region(width, height, budget_);
  switch (kind) {
    case RegionKind::Text: {
      const SymbolInputs inputs = CollectSymbolInputs(segment);
      DecodeTextSegment(data, inputs.symbols, inputs.tables, region, budget_);
      break;
    }
    case RegionKind::Halftone: {
      const Patterns* patterns = FindReferred(pattern_dictionaries_, segment);
      // Without patterns the region can't be drawn, whereas a refinement without a reference falls
      // back to the page.
      Require(patterns);
      DecodeHalftoneSegment(data, *patterns, region, budget_);
      break;
    }
    case RegionKind::Generic:
      DecodeGenericSegment(data, region);
      break;
    case RegionKind::Refinement:
      if (const Bitmap* earlier = FindReferred(intermediate_regions_, segment)) {
        DecodeRefinementSegment(data, {*earlier}, region);
      } else {
        DecodeRefinementSegment(data, {page_.Cut(x, y, width, height, budget_)}, region);
      }
      break;
  }

  if (is_intermediate) {
    // Only the bitmap is kept: its place and combination are dropped, and a later refinement
    // brings its own.
    intermediate_regions_.insert_or_assign(segment.number, std::move(region));
  } else {
    page_.Draw(region, x, y, combination, budget_);
  }
}

SymbolInputs PageDecoder::CollectSymbolInputs(const Segment& segment) {
  SymbolInputs inputs;
  for (const uint32_t number : segment.referred) {
    if (const HuffmanTable* table = Find(tables_, number)) inputs.tables.push_back(table);
    if (const SymbolDictionary* dictionary = Find(symbol_dictionaries_, number)) {
      const Symbols& more = dictionary->symbols;
      // Checked before the symbols are added. A dictionary that is referred to twice counts, and
      // is charged, twice.
      Require(inputs.symbols.size() + more.size() <= base::limits::kMaxJbig2Symbols);
      budget_.SpendWork(more.size() * kWorkPerSymbol);
      // Symbols are numbered in the order of the references: after a dictionary of 10, the next
      // one starts at index 10.
      inputs.symbols.insert(inputs.symbols.end(), more.begin(), more.end());
      inputs.last_dictionary = dictionary;
    }
  }
  return inputs;
}

base::Bytes EncodePage(const Bitmap& page) {
  constexpr uint8_t kLossless = 0x01;
  // Both start with the size, and go on with two zeros: no known resolution, and the region's place.
  base::Bytes information;
  for (const int value : {page.Width(), page.Height(), 0, 0}) AppendNumber(value, information);
  // Copied before the page's own flags go on, as from here the two differ.
  base::Bytes region = information;

  information.insert(information.end(), {kLossless, 0, 0});  // not striped
  // This byte completes the 17 that DecodeRegion reads before it hands on the rest.
  region.push_back(static_cast<uint8_t>(Combination::Or));
  base::Append(region, EncodeGenericSegment(page));

  base::Bytes stream;
  WriteSegment(0, SegmentType::PageInformation, information, stream);
  WriteSegment(1, SegmentType::LosslessGeneric, region, stream);
  return stream;
}

}  // namespace host::jbig2
