/*
 * Draws instances of symbols into a bitmap, strip by strip. DecodeTextSegment turns the segment's
 * header into a TextLayout and starts a reader for its coding; DecodeTextRegion then runs the loop
 * over strips and instances. Symbol dictionaries call that loop too, with a reader that is already
 * under way and goes on being used afterwards, so it must consume exactly what belongs to the
 * region.
 */
#include "host/codecs/jbig2/text_region.h"

namespace host::jbig2 {
namespace {

constexpr uint64_t kWorkPerInstance = 32;

Bitmap ReadRefinedSymbol(SymbolReader& reader, const RefinementTemplate& neighbours, const Bitmap& symbol,
                         Budget& budget) {
  const int64_t more_width = reader.Read(Field::RefinedWidth);
  const int64_t more_height = reader.Read(Field::RefinedHeight);
  // Growth is shared between both sides, and the shift rounds down: 3 pixels less in width with an
  // X of 1 give -2 + 1 = -1. Braces keep the reads of X and Y in order.
  const Reference reference{symbol, (more_width >> 1) + reader.Read(Field::RefinedX),
                            (more_height >> 1) + reader.Read(Field::RefinedY)};
  Bitmap refined(symbol.Width() + more_width, symbol.Height() + more_height, budget);
  reader.ReadRefinement(neighbours, reference, refined);
  return refined;
}

// Returns the S of the instance's far edge.
int64_t Place(const Bitmap& instance, int64_t s, int64_t t, const TextLayout& layout, Bitmap& bitmap,
              Budget& budget) {
  // Only the anchor across the strip matters here; along it, an instance starts at `s` whatever
  // its corner. One that is 5 wide at 10 ends at 14, so a step of 1 puts the next right beside it.
  const int last_column = instance.Width() - 1, last_row = instance.Height() - 1;
  if (layout.runs_downward) {
    bitmap.Draw(instance, layout.anchored_at_right ? t - last_column : t, s, layout.combination, budget);
    return s + last_row;
  }
  bitmap.Draw(instance, s, layout.anchored_at_top ? t : t - last_row, layout.combination, budget);
  return s + last_column;
}

TableChoice ChooseTables(Flags flags, std::span<const HuffmanTable* const> custom_tables) {
  TableChoice tables(custom_tables);
  // These calls follow the order of the selector bits and also that of the custom tables.
  tables.Choose(Field::FirstS, flags, {6, 7});
  tables.Choose(Field::StepS, flags, {8, 9, 10});
  tables.Choose(Field::StripStep, flags, {11, 12, 13});
  for (const Field field : {Field::RefinedWidth, Field::RefinedHeight, Field::RefinedX, Field::RefinedY}) {
    tables.Choose(field, flags, {14, 15});
  }
  tables.Choose(Field::RefinedSize, flags, {1});
  return tables;
}

}  // namespace

void DecodeTextRegion(SymbolReader& reader, const TextLayout& layout, const Symbols& symbols, Bitmap& bitmap,
                      Budget& budget) {
  // This also bounds the sums below: far fewer than 2^27 steps of at most 2^36 each.
  Require(layout.instance_count >= 0 && layout.instance_count < 1 << 26);
  // The whole count is paid for before anything is drawn; the check above keeps this product below
  // 2^31.
  budget.SpendWork(layout.instance_count * kWorkPerInstance);

  const int strip_size = 1 << layout.strip_bits;
  // The first step counts backwards: -5 followed by 7 starts the first strip at 5 + 7 = 12, if
  // strips are one pixel across.
  int64_t strip_t = -reader.Read(Field::StripStep) * strip_size;
  int64_t first_s = 0;
  for (int64_t left = layout.instance_count; left > 0;) {
    strip_t += reader.Read(Field::StripStep) * strip_size;
    // Relative to the start of the strip before, not to its last instance.
    first_s += reader.Read(Field::FirstS);
    for (int64_t s = first_s;;) {
      const int64_t t = strip_t + (strip_size > 1 ? reader.ReadSmall(Field::TInStrip, layout.strip_bits) : 0);
      const Bitmap& symbol = reader.ReadSymbol(symbols);
      if (layout.refinement && reader.ReadSmall(Field::IsRefined, 1)) {
        s = Place(ReadRefinedSymbol(reader, *layout.refinement, symbol, budget), s, t, layout, bitmap,
                  budget);
      } else {
        s = Place(symbol, s, t, layout, bitmap, budget);
      }
      // Read after the last instance as well, because the end code has to be consumed before
      // whatever follows the region.
      const std::optional<int64_t> step = reader.ReadOrEnd(Field::StepS);
      if (--left == 0 || !step) break;
      s += *step + layout.spacing;
    }
  }
}

void DecodeTextSegment(ByteReader segment, const Symbols& symbols,
                       std::span<const HuffmanTable* const> custom_tables, Bitmap& bitmap, Budget& budget) {
  Flags flags(segment.Unsigned(2));
  TextLayout layout;
  const bool uses_huffman = flags.TakeBit();
  const bool refines = flags.TakeBit();
  layout.strip_bits = flags.Take(2);
  layout.anchored_at_top = flags.TakeBit();
  layout.anchored_at_right = flags.TakeBit();
  layout.runs_downward = flags.TakeBit();
  layout.combination = ToCombination(flags.Take(2));
  if (const bool starts_black = flags.TakeBit(); starts_black) bitmap.FillBlack();
  layout.spacing = flags.Take(4);
  // Together a signed number of five bits: all ones give 15 - 16 = -1.
  if (const bool is_negative = flags.TakeBit(); is_negative) layout.spacing -= 16;

  const Flags table_flags(uses_huffman ? segment.Unsigned(2) : 0);
  if (refines) layout.refinement = RefinementTemplate::Read(flags.TakeBit(), segment);
  layout.instance_count = segment.Unsigned(4);

  if (uses_huffman) {
    HuffmanSymbolReader reader(segment.Rest(), ChooseTables(table_flags, custom_tables), symbols.size());
    // The id code stands at the head of the data, so it must be read before any number.
    reader.ReadIdCode();
    DecodeTextRegion(reader, layout, symbols, bitmap, budget);
  } else {
    ArithmeticSymbolReader reader(segment.Rest(), symbols.size());
    DecodeTextRegion(reader, layout, symbols, bitmap, budget);
  }
}

}  // namespace host::jbig2
