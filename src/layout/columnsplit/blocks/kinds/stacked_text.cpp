/*
 * Finds characters set one below the other by gathering glyph boxes, in painting order, into runs
 * that go on vertically. A quick test on whole elements comes first, so that ordinary text is
 * turned away before its glyphs are visited. Runs that are narrow and hold several glyphs are
 * added to the result, which is returned only if they make up enough of the characters.
 */
#include "layout/columnsplit/blocks/kinds/stacked_text.h"

#include <algorithm>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_building.h"
#include "layout/elements/element_access.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kMostChars = 0.66f;

struct GlyphRun {
  CJXQDFLR_FloatRange down, across;
  float font_size = 0;
  int char_count = 0;

  // An empty run takes any glyph. After that a glyph must share some width with the run, lie clear
  // of its height so far, and be within one of the font size of the first glyph.
  bool Takes(const CJXQDFLR_Rect& glyph, float size) const {
    return char_count == 0 || (RangesOverlap(glyph.Horizontal(), across, Touching::DoesNotCount) &&
                               !RangesOverlap(glyph.Vertical(), down, Touching::DoesNotCount) &&
                               std::fabs(size - font_size) < 1);
  }
  void Add(const CJXQDFLR_Rect& glyph, float size) {
    if (char_count++ == 0) font_size = size;
    down.Union(glyph.Vertical());
    across.Union(glyph.Horizontal());
  }
};

}  // namespace

bool MayHoldStacks(const ColumnContext& context, ElementSpan elements) {
  constexpr int kEndsOfWord = 2;
  int chars = 0, at_ends = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const int count = GetElementSourceInfo(context, *element);
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    // An element of three or more characters that is no wider than high may be a stack by itself,
    // which settles the question.
    if (count > kEndsOfWord && !(box.Width() > box.Height())) return true;
    chars += count;
    at_ends += std::min(count, kEndsOfWord);
  }
  // Words of three characters pass with 2 / 3 = 0.667, words of five fail with 2 / 5 = 0.4. No
  // characters at all also pass, and are turned away later.
  return at_ends >= kMostChars * chars;
}

std::optional<StackedText> CollectStackedGlyphRuns(const ColumnContext& context, ElementSpan elements) {
  if (!MayHoldStacks(context, elements)) return std::nullopt;
  ElementList sorted(elements.begin(), elements.end());
  SortInPaintingOrder(sorted);

  StackedText text;
  GlyphRun run;
  const auto close_run = [&](float font_size) {
    const float width = run.across.Length();
    if (run.char_count > 1 && width < 1.5f * font_size) {
      text.stacked_chars += run.char_count;
      text.down.InsertRange(run.down);
      // A fifth is cut from each side, so a stack 10 wide leaves 6 and close neighbours stay apart
      // in the list.
      text.across.InsertRange(run.across.Deflate(0.2f * width, 0.2f * width));
    }
    run = {};
  };

  float size = 0, largest = 0;
  for (const CJXQDFLR_ContentElement* element : sorted) {
    size = GetElementCachedValue(context, *element);
    largest = std::max(largest, size);
    ForEachCharBox(context, *element, [&](const CJXQDFLR_Rect& glyph, int) {
      if (!glyph.HasArea()) return;
      ++text.char_count;
      if (!run.Takes(glyph, size)) close_run(size);
      run.Add(glyph, size);
    });
  }
  // The last run is still open when the glyphs end. The count is tested before Share, which would
  // otherwise divide by zero for text without glyphs.
  close_run(size);
  if (text.stacked_chars < 2 || text.Share() < kMostChars ||
      text.across.ExtremeLength(Extreme::kLargest) > 1.5f * largest) {
    return std::nullopt;
  }
  return text;
}

}  // namespace layout::ColumnSplit
