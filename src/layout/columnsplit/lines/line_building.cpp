// Text lines from the elements of a region.
//
// Content is filed by its height on the page. What is printed as one line may fall into several bands there:
// a raised number beside small letters, reading aids above Chinese characters. Such bands are merged; then
// each line is divided into items and its words and phrases are told apart by the width of their blanks.

#include "layout/columnsplit/lines/line_building.h"

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/band_joins.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// ---- First: elements into bands

void FileElements(ColumnContext& context, ElementSpan elements) {
  // The lines and the ranges of `text_extents.y` run in parallel from here on: line i belongs to
  // band i. A step that removes or merges one has to do the same to the other.
  const CJXQDFLR_RangeList& bands = context.text_extents.y;
  std::vector<ColumnTextLine>& lines = context.lines;
  lines.clear();
  lines.resize(bands.Count());

  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    // An element that no band holds, or whose horizontal range is not valid, goes into no line at
    // all.
    const int band = IndexOfRangeHolding(bands, box.Vertical());
    if (band < 0 || !box.Horizontal().IsValid()) continue;

    ColumnTextLine& line = lines[band];
    line.index_range.Union(PageObjectOf(*element));
    line.index_set.Insert(PageObjectOf(*element));
    line.profile.InsertRange(box.Horizontal());
    line.elements.push_back(element);
    const ElementSummary summary = SummariseElement(context, *element);
    if (summary.char_count < 1) continue;
    // Until MeasureBands divides it, `font_size` is a sum weighted by characters, not a size. Ten
    // characters of size 12 and two of size 6 add up to 132, which later becomes 132 / 12 = 11.
    line.font_size += summary.char_count * summary.size;
    line.char_count += summary.char_count;
  }
}

// A band whose elements have no place on the line is none.
void DropEmptyBands(ColumnContext& context) {
  // Going backwards keeps the indices still to be visited valid after a removal. The lines are
  // erased only afterwards, since this loop looks them up by band index.
  for (int i = context.text_extents.y.Count() - 1; i >= 0; --i) {
    if (context.lines[i].elements.empty()) context.text_extents.y.RemoveAt(i);
  }
  std::erase_if(context.lines, [](const ColumnTextLine& line) { return line.elements.empty(); });
}

// Must run again whenever elements are added to the profile, as UniteLines does. FindWords later
// widens the profile without a new measurement, so these figures go on describing the elements'
// boxes alone.
void MeasureCoverage(ColumnTextLine& line) {
  line.cross_extent = line.profile.Extent();
  line.covered_length = line.profile.TotalLength();
  line.coverage = line.profile.CoverageRatio();
}

// Runs once, after the empty bands are gone: the index and extent are read by position, and a
// second run would divide the font size again.
void MeasureBands(ColumnContext& context) {
  for (int i = 0; i < context.text_extents.y.Count(); ++i) {
    ColumnTextLine& line = context.lines[i];
    line.index = i;
    line.extent = context.text_extents.y.At(i);
    line.region_cross_extent = context.box.Horizontal();
    // A line without characters, such as one of pictures, keeps the size 0. Later steps have to
    // cope with that.
    if (line.char_count > 0) line.font_size /= line.char_count;
    MeasureCoverage(line);
  }
}

// ---- Second: bands into printed lines

// The smaller text of the two, by how much of the line it covers.
struct LinePair {
  const ColumnTextLine* small;
  const ColumnTextLine* large;
};

// A low strip close to a much higher line, written in its midst: the dots of an "i", an accent, a raised
// number.
bool IsStripOfLine(const ColumnTextLine& a, const ColumnTextLine& b, float unit) {
  // The distance is negative when the two overlap. With a unit of 10, extents 100 to 112 and 113
  // to 116 are 1 apart; the strip's 3 is at most 3.5 and at most half of 12, so it belongs to the
  // line if the index ranges meet as well.
  const float distance = std::max(a.extent.lo, b.extent.lo) - std::min(a.extent.hi, b.extent.hi);
  // The braces matter: they choose the overload of minmax that returns values, where the other one
  // would return references to temporaries.
  const auto [low, high] = std::minmax({a.extent.Length(), b.extent.Length()});
  return distance <= 0.3f * unit && low <= 0.35f * unit && high > 0.35f * unit && low <= 0.5f * high &&
         DoIndexRangesMeet(a.index_range, b.index_range);
}

// Raised or lowered letters and digits between which the larger text goes on.
bool AreLinesIndexInterleaved(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b,
                              LinePair pair, float unit) {
  // The caller passes `a` as the band just before `b`, so the outer neighbours are the one before
  // `a` and the one after `b`. If either has indices within the joint range of the pair, the
  // page's order runs through that line too and proves nothing about these two. A neighbour that
  // does not exist is no obstacle.
  CJXQDFLR_IntRange both = a.index_range;
  both.Union(b.index_range);
  const auto is_written_within = [&](const ColumnTextLine* outer) {
    return outer && DoIndexRangesMeet(both, outer->index_range);
  };
  if (is_written_within(NeighbourLine(context, a, Neighbour::kBefore))) return false;
  if (is_written_within(NeighbourLine(context, b, Neighbour::kAfter))) return false;
  // The smaller text must also be lower by a tenth of the unit, so two bands of equal height are
  // never taken for text and its raised digits.
  return DoIndexRangesMeet(a.index_range, b.index_range) &&
         pair.small->extent.Length() + 0.1f * unit <= pair.large->extent.Length() &&
         AverageOverElementsBy(pair.small->elements, CharHasClassInSet).share >= 0.75f;
}

// Reading aids, such as small hiragana above a line.
bool IsThinBandJoinable(const ColumnContext& context, LinePair pair, float unit) {
  const float thickness = pair.small->extent.Length();
  if (thickness < 0.5f * unit && thickness < 0.65f * pair.large->extent.Length() &&
      AverageOverElementsBy(pair.small->elements, IsNonSpacingMarkOrHiragana).share > 0.75f) {
    return true;
  }
  CJXQDFLR_RangeList bands(context.text_extents.y.forward);
  bands.InsertRange(pair.small->extent);
  bands.InsertRange(pair.large->extent);
  ElementList elements = pair.small->elements;
  elements.insert(elements.end(), pair.large->elements.begin(), pair.large->elements.end());
  return IsRubyBandGroup(context, elements, bands);
}

// A strip passes without a look at the blanks. All others must first be close in index, and then
// every gap among their joint indices must be known to join; only after that do the shapes of the
// two decide.
bool AreOnePrintedLine(const ColumnContext& context, const ColumnTextLine& a, const ColumnTextLine& b,
                       float unit) {
  if (IsStripOfLine(a, b, unit)) return true;
  if (!DoIndexRangesMeet(a.index_range, b.index_range) &&
      !AreRangesJoinableByGap(context, a.index_range, b.index_range)) {
    return false;
  }
  CJXQDFLR_IntRangeSet indices = a.index_set;
  indices.AppendAll(b.index_set);
  if (!AreAllJoinedByKnownGaps(context, indices)) return false;
  // When both cover the same length, `b` counts as the smaller one.
  const LinePair pair = a.covered_length < b.covered_length ? LinePair{&a, &b} : LinePair{&b, &a};
  return AreLinesIndexInterleaved(context, a, b, pair, unit) || IsThinBandJoinable(context, pair, unit);
}

// Brings `line` to the state it would have had if both bands had been filed as one, except for its
// index, which MergeLineBands sets anew. The elements are just appended; BuildItemsOfLine sorts
// them later.
void UniteLines(ColumnTextLine& line, const ColumnTextLine& other) {
  const int char_count = line.char_count + other.char_count;
  if (char_count > 0) {
    // Needs the old `char_count` of the line, so it stands before the assignment below. Twenty
    // characters of size 10 with four of size 5 give 220 / 24, about 9.2.
    line.font_size = (line.font_size * line.char_count + other.font_size * other.char_count) / char_count;
  }
  line.char_count = char_count;
  line.extent.Union(other.extent);
  line.index_range.Union(other.index_range);
  line.index_set.AppendAll(other.index_set);
  line.profile.AddAll(other.profile);
  line.elements.insert(line.elements.end(), other.elements.begin(), other.elements.end());
  MeasureCoverage(line);
}

// Works in rounds: all pairs are judged on the lines as they stand, then the joined ones are
// merged together. A merged line may fit a neighbour that neither part fitted, hence another
// round, until one joins nothing.
void MergeLineBands(ColumnContext& context) {
  CJXQDFLR_RangeList& bands = context.text_extents.y;
  const float unit = GetContextMinUnit(context);
  // The widest gap that may be closed is the line gap, held between 0.2 and 0.4 of the unit. With
  // a unit of 10, a line gap of 3 stays 3, while 1 becomes 2 and 12 becomes 4.
  const float widest = std::max(0.2f * unit, std::min(context.line_gap, 0.4f * unit));

  // A pair is asked again only when one of the two, or a neighbour, has changed.
  std::vector<bool> changed(bands.Count(), true);
  while (true) {
    std::vector<int> joined;
    for (int i = 0; i < bands.GapCount(); ++i) {
      const int first = std::max(i - 1, 0), last = std::min(i + 2, bands.Count() - 1);
      if (std::none_of(changed.begin() + first, changed.begin() + last + 1, std::identity())) continue;
      if (bands.GapAt(i).Length() <= widest &&
          AreOnePrintedLine(context, context.lines[i], context.lines[i + 1], unit)) {
        joined.push_back(i);
      }
    }
    if (joined.empty()) return;

    // Carries the flags over to the numbering after the merge, one per remaining line, and so has
    // to run before the bands change. Five bands with gaps 1 and 2 joined leave three lines with
    // the flags false, true, false.
    std::vector<bool> now_changed;
    for (int i = 0, next = 0; i < bands.Count(); ++i) {
      const bool joins_previous = next > 0 && joined[next - 1] == i - 1;
      const bool joins_next = next < static_cast<int>(joined.size()) && joined[next] == i;
      if (!joins_previous) now_changed.push_back(joins_next);
      if (joins_next) ++next;
    }
    changed = std::move(now_changed);
    MergeAcross(bands, context.lines, joined, UniteLines);
    // ComputeJoinGapLimit uses the index to find the gaps beside a line, so it must match the
    // merged bands.
    for (int i = 0; i < bands.Count(); ++i) context.lines[i].index = i;
  }
}

// ---- Third: items, words and phrases

void BuildItemsOfLine(const ColumnContext& context, ColumnTextLine& line) {
  line.item_ranges = WithoutGapsBelow(line.profile, 0.2f * line.font_size);
  line.items.resize(line.item_ranges.Count());
  for (int i = 0; i < line.item_ranges.Count(); ++i) line.items[i].extent = line.item_ranges.At(i);

  // Item texts are built by appending, so the elements must come from left to right. Being stable,
  // the sort keeps the order of those that begin at the same place.
  std::ranges::stable_sort(line.elements, {}, [&](const CJXQDFLR_ContentElement* element) {
    return BoxOf(context, *element).left;
  });
  const float fallback_size = context.recipe_unit < kEpsilon ? kDefaultFontSize : context.recipe_unit;
  const float formula_size = line.font_size < kEpsilon ? fallback_size : line.font_size;
  int64_t latin = 0, total = 0;
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    const int item = IndexOfRangeHolding(line.item_ranges, BoxOf(context, *element).Horizontal());
    if (item < 0) continue;
    // This is a reference to the growing text, so after the call below the characters from
    // `length` on are those this element added. Elements outside the content class add their text
    // but have no say in whether the line is Latin.
    const CJXQ_WideString& text = line.items[item].text;
    const size_t length = text.size();
    AddElementToItem(context, *element, formula_size, line.items[item]);
    if (!IsContentClassElement(context, *element)) continue;
    total += text.size() - length;
    latin += std::count_if(text.begin() + length, text.end(), IsLatinLetterOrFullwidth);
  }
  line.is_latin = total > 0 && latin > 0.6f * total;
}

// Colons, commas and the like leave a blank beside them that is none between words, above all in Chinese,
// where each takes the place of a full character. So they count as wide as a usual character.
CJXQDFLR_RangeList CollectNarrowCharRanges(const ColumnContext& context, const ColumnTextLine& line) {
  const float narrow = std::max(0.7f * line.char_width, 0.3f * line.font_size);
  const float full = std::max(line.char_width, 0.5f * line.font_size);
  constexpr CharSet kColons = U":：", kOpenToTheRight = U"“）";

  CJXQDFLR_RangeList widened;
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    const CJXQDFLR_Rect element_box = BoxOf(context, *element);
    ForEachCharBox(context, *element, [&](const CJXQDFLR_Rect& box, int i) {
      const CJXQDFLR_FloatRange along = box.Horizontal();
      if (along.Length() >= narrow || !box.HasArea()) return;
      if (element_box.HasArea() && !element_box.Intersects(box)) return;

      const char32_t c = text->GetCharCodePoint(i);
      // These characters are widened on one side only, starting from their ink. With ink of 2 and
      // a `narrow` of 7, 5 are added.
      if (kOpenToTheRight(c)) {
        const CJXQDFLR_FloatRange ink = context.frame.Turn(text->GetCharBBox(i)).Horizontal();
        widened.InsertRange(ink.Inflated(0, std::max(narrow - ink.Length(), 0.0f)));
        return;
      }
      // At a character width and font size of 10, `narrow` is 7 and `full` is 10. An ASCII comma 3
      // wide grows by 2 on each side, a Chinese one by 3.5.
      const float target = kColons(c) || c > 0x7F ? full : narrow;
      const float margin = (target - along.Length()) / 2;
      widened.InsertRange(along.Inflated(margin, margin));
    });
  }
  return widened;
}

// Up to which width a blank lies inside a word or a phrase. A line that stands alone and holds little text
// may be set wide.
float ComputeJoinGapLimit(const ColumnContext& context, const ColumnTextLine& line) {
  const CJXQDFLR_RangeList& bands = context.text_extents.y;
  const float size = line.font_size;
  // With size 10 and a line gap of 4, the usual distance is 6. It stays between half the size and
  // twice the size.
  const float usual_distance = std::min(2 * size, std::max(1.5f * context.line_gap, 0.5f * size));
  const auto is_far = [&](int gap) {
    // The first line has no gap before it and the last none after it; both cases count as far.
    return gap < 0 || gap >= bands.GapCount() || usual_distance < bands.GapAt(gap).Length();
  };
  const bool is_isolated = is_far(line.index - 1) && is_far(line.index) && size > line.covered_length;

  const int enough = line.is_latin ? 3 : 8;
  const auto average = is_isolated ? RangeListAverageGap : RangeListSmoothedGap;
  // At size 10, blanks of 2 to 12 are averaged first, and an average of 3 gives a limit of 4. If
  // too few are found, smaller blanks count too and the margin grows to 2; if they are still too
  // few, the limit is their average, but at most 5.
  AverageGap blanks = average(line.profile, {0.2f * size, 1.2f * size});
  float margin = 0.1f * size;
  if (blanks.count < enough) {
    blanks = average(line.profile, {0, 1.2f * size});
    margin = 0.2f * size;
  }
  const float limit = blanks.count < enough ? std::min(blanks.width, 0.5f * size) : blanks.width + margin;
  // At size 10 an isolated line thus gets a limit of at least 7.5, any other line one of at most
  // 12.
  return is_isolated ? std::max(limit, 0.75f * size) : std::min(limit, 1.2f * size);
}

// Whether nothing was painted between two neighbouring items but what has been set aside.
bool IsReadingBreak(const ColumnContext& context, const LineItem& left, const LineItem& right) {
  if (context.edition() == Edition::Lite) {
    return !AreRangesJoinableByGap(context, left.index_range, right.index_range);
  }
  return !SpanCoveredByContent(context.job(), left.last_index, right.first_index);
}

// Turns the line's profile into its words and phrases by closing small gaps. Breaks between items
// are found first, because no gap at a break may be closed, however small.
void FindWords(const ColumnContext& context, ColumnTextLine& line) {
  const CJXQDFLR_RangeList punctuation = CollectNarrowCharRanges(context, line);

  std::vector<bool> is_break(line.item_ranges.GapCount());
  CJXQDFLR_RangeList breaks;
  for (int i = 0; i < line.item_ranges.GapCount(); ++i) {
    is_break[i] = IsReadingBreak(context, line.items[i], line.items[i + 1]);
    if (is_break[i]) breaks.InsertRange(line.item_ranges.GapAt(i));
  }
  // Splitting at the breaks keeps a widened comma from bridging one. The limit is measured after
  // this, on blanks already narrowed by the punctuation.
  line.profile.AddAll(RangeListSplitByGaps(punctuation, breaks));
  line.profile.AddAll(line.item_ranges);

  line.join_gap_limit = ComputeJoinGapLimit(context, line);
  std::vector<int> closed;
  for (int i = 0; i < line.profile.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = line.profile.GapAt(i);
    if (gap.Length() > line.join_gap_limit) continue;
    const int item_gap = IndexOfGapHolding(line.item_ranges, gap);
    if (item_gap < 0 || !is_break[item_gap]) closed.push_back(i);
  }
  // The gaps are closed together, since their numbers refer to the profile as it was during the
  // loop.
  RangeListMergeAtGaps(line.profile, closed);
}

void BuildLineItems(const ColumnContext& context, ColumnTextLine& line) {
  line.char_width = MeasureCharWidth(context, line.elements, 0.3f * line.font_size);
  // A line without measurable characters has a width of 0 here and gets half its size, 5 at size
  // 10. This has to be settled before FindWords, which judges narrow characters by it.
  if (line.char_width > line.font_size || line.char_width < 0.3f * line.font_size) {
    line.char_width = 0.5f * line.font_size;
  }
  BuildItemsOfLine(context, line);
  FindWords(context, line);
}

}  // namespace

void ForEachCharBox(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                    base::FunctionRef<void(const CJXQDFLR_Rect& box, int index)> visit) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text) {
    for (int i = 0; i < element.GetPartCount(); ++i) visit(context.frame.Turn(element.GetPart(i)->box), i);
    return;
  }
  // The index passed on is the text element's own character number, not a count from zero, so a
  // visitor can use it to ask for the code point.
  const auto [begin, end] = text->GetCharIntRange();
  for (int i = begin; i < end; ++i) {
    visit(context.frame.Turn(text->GetCharFontClippedBBox(i).NullIfZero()), i);
  }
}

// Expects `text_extents.y` and `box` of the context to be set. The order is fixed: the merge needs
// measured bands, and items come last because UniteLines does not combine them.
void BuildColumnTextLines(ColumnContext& context, ElementSpan elements) {
  FileElements(context, elements);
  DropEmptyBands(context);
  MeasureBands(context);
  MergeLineBands(context);
  for (ColumnTextLine& line : context.lines) BuildLineItems(context, line);
}

bool AddElementToItem(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                      float formula_size, LineItem& item) {
  const bool is_formula =
      element.GetKind() == ElementKind::kFormula || element.GetKind() == ElementKind::kChemFormula;
  const bool has_text =
      element.IsText() ? element.GetCharIntRange().HasLength() : HasPathOrImageParts(element);
  if (!is_formula && !has_text) return false;

  const CJXQDFLR_Rect box = BoxOf(context, element);
  item.profile.InsertRange(box.Vertical());
  item.extent.Union(box.Horizontal());
  // The last size and index are overwritten by each element, so callers have to add elements in
  // reading order.
  item.last_font_size = is_formula ? formula_size : GetElementCachedValue(context, element);
  item.last_index = element.GetPageObjectIndex();
  item.index_range.Union(PageObjectOf(element));
  // The first size stays open while it is 0, so an element without a size leaves the first place
  // to the next one.
  if (item.first_font_size < kEpsilon) {
    item.first_font_size = item.last_font_size;
    item.first_index = item.last_index;
  }
  item.text.append(GetElementText(element));
  return true;
}

float MeasureCharWidth(const ColumnContext& context, ElementSpan elements, float least) {
  double sum = 0;
  int count = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!IsContentClassElement(context, *element)) continue;
    ForEachCharBox(context, *element, [&](const CJXQDFLR_Rect& box, int) {
      // Narrow characters would pull the average down: widths of 10, 10 and 2 give 10 with a
      // `least` of 3, but about 7.3 if all counted.
      if (!box.HasArea() || box.Width() < least) return;
      sum += box.Width();
      ++count;
    });
  }
  return count > 0 ? static_cast<float>(sum / count) : 0;
}

}  // namespace layout::ColumnSplit
