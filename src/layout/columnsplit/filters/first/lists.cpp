// In a list the labels stand in a narrow column of their own, or the texts below them are indented. The blank
// between both looks like a gutter.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/item_columns.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

// ---- A column of labels

// "REQ-1", "REQ-2", "REQ-3", maybe below a heading. Larger words beside two of them may join these.
bool AreCountedCodes(std::span<const CJXQ_WideString> texts) {
  constexpr size_t kFewest = 3;
  size_t counted = 0;
  bool counts_on = false;
  for (size_t i = 1; i < texts.size(); ++i) {
    const CJXQ_WideString &above = texts[i - 1], &code = texts[i];
    const bool is_next = base::MajorOf(GetCharClass(code.front())) == base::MajorClass::Letter &&
                         code.front() == above.front() && IsDigitOfAnyWidth(code.back()) &&
                         MarkersFollow(above, code);
    // The first link of a chain counts both its codes, each further link one. "REQ-1", "REQ-2",
    // "REQ-3" gives 2 + 1 = 3, which is just enough.
    if (is_next) counted += counts_on ? 1 : 2;
    counts_on = is_next;
  }
  // More than half of the texts must take part: three codes below one heading pass with 3 of 4,
  // but three among six do not.
  return counted >= kFewest && 2 * counted > texts.size();
}

// Judges the gaps of one run. The call operator accepts a gap at once or, behind a column of plain
// numbers, sets it aside in numbered_, since that depends on how many such columns there are.
// GapsBehindNumberLabels therefore has to be called after every gap was tested. The object refers
// to the run and its region and must not outlive them.
class LabelColumns {
 public:
  explicit LabelColumns(const GapRun& run)
      : run_(run),
        region_(run.Region()),
        unit_(GetContextMinUnit(region_)),
        is_column_(FollowsParentColumns(region_, run.Ranges(), run.Blocks(), /*loose=*/true)) {}

  bool operator()(const Gap& gap) {
    constexpr PerEdition<float> kNarrowText{.full = 7, .lite = 5};
    constexpr float kTabStop = 37;  // points: half an inch, and the white before a letter
    const ColumnBlock &labels = gap.Before(), &texts = gap.After();
    const float width = labels.extent.Length(), text_width = texts.extent.Length();
    // Texts must be three times as wide as the labels, but 300 points are enough: labels of 40
    // need 120, labels of 150 need 300 rather than 450. A wide gap is accepted only while the
    // texts begin within a tab stop of where the labels begin.
    if (width < 0.2f * unit_ || std::min(3 * width, 300.0f) > text_width ||
        (gap.Width() > 2.5f * unit_ && texts.extent.lo - labels.extent.lo > kTabStop) ||
        AreValuesBehindText(labels, texts)) {
      return false;
    }
    // Keeps the label rows that have text beside them. Headings that stand alone drop out, so the
    // tests below look at the rows from the first to the last real label.
    const CJXQDFLR_RangeList facing = RangeListKeepOverlapping(labels.profile, texts.profile);
    const bool all_face = facing.Count() == labels.profile.Count();
    const CJXQDFLR_FloatRange rows = facing.Extent();
    // Wrapped in a lambda because it reads the words of the column, and most paths through this
    // method do not need the answer.
    const auto are_codes = [&] {
      return DoLabelsPass(
          rows, labels, [](std::u16string_view) { return true; }, AreCountedCodes);
    };
    // Beyond 4 units the left side is more likely a column of text, unless it holds counted codes.
    // If some rows face nothing, a heading may have made it wide, and the width is measured again
    // below.
    if ((width > 4 * unit_ && all_face && !are_codes()) ||
        !AreRowsBaselineAlignedAcrossGap(region_, gap.RowsAcross(), gap.Range())) {
      return false;
    }
    // Narrow texts in a region that is one of several columns might be a column themselves. The
    // gap must then be bridged by the flow of the text in at least 66% of the pairs, and such flow
    // must not be just as common across the parent section.
    if (is_column_ && text_width < kNarrowText[run_.edition()] * unit_ &&
        (FlowJoinedPairRatio(region_, gap.Range(), GetBlocksSpan(run_.Blocks()), /*or_mixed=*/false).Share() <
             0.66f ||
         ParentSectionFlowJoinedRatio(region_).Share() > 0.66f)) {
      return false;
    }
    const float label_width = all_face || width > 4 * unit_ ? width : WidestBeside(labels, texts);
    // One of four proofs is enough: labels so narrow that their content does not matter, list
    // numbers, digits that count on, or counted codes. With a unit of 10, labels of 15 need texts
    // at least 45 wide for the first.
    if (!(label_width <= 2 * unit_ && text_width >= 3 * label_width && StandInLinesOf(facing, texts)) &&
        !DoLabelsPass(rows, labels, IsListNumberText) &&
        !DoLabelsPass(rows, labels, IsAllDigitsText, StringsAreConsecutiveNumbers) && !are_codes()) {
      return false;
    }
    if (NeighbourColumnGapMatches(region_, run_.Ranges(), gap.Index())) return false;
    // False here may be provisional: the gap is remembered and can still be closed through
    // GapsBehindNumberLabels.
    if (!IsColumnOfNumbers(labels, texts, rows)) return true;
    numbered_.push_back(gap.Index());
    return false;
  }

  // Those behind plain numbers. One such column numbers a list, several make a table.
  std::vector<int> GapsBehindNumberLabels() const {
    // The numbers must stand in the leftmost block, hence gap 0. A second column of numbers
    // empties the result for both.
    const bool is_first = numbered_.size() == 1 && numbered_[0] == 0;
    return is_first && AreFirstNumbersLabels() ? numbered_ : std::vector<int>();
  }

 private:
  using TextsTest = bool(std::span<const CJXQ_WideString>);

  // The first test sees one word at a time, the second the whole list, and a null second test
  // passes. Both are plain function pointers, so a lambda given for either cannot capture
  // anything.
  bool DoLabelsPass(const CJXQDFLR_FloatRange& rows, const ColumnBlock& labels,
                    bool test(std::u16string_view), TextsTest* test_all = nullptr) const {
    return AllSpanWordsSatisfy(
        region_, rows, labels.extent, [&](const CJXQ_WideString& text) { return test(text); },
        [&](const std::vector<CJXQ_WideString>& texts) { return !test_all || test_all(texts); });
  }

  // Numbers and ticks to the left of Arabic text are columns of a table: its labels stand on the other side.
  bool AreValuesBehindText(const ColumnBlock& values, const ColumnBlock& texts) const {
    using enum base::MajorClass;
    const auto is_value = [](std::u16string_view text) {
      return std::ranges::all_of(text, [](char16_t c) {
        return base::MajorClassOf(c) == Number || base::MajorClassOf(c) == Symbol;
      });
    };
    const CJXQDFLR_FloatRange rows = values.cross_extent;
    // Cheap way out: a single word with a letter in it shows that the left side holds more than
    // values.
    if (!DoLabelsPass(rows, values, is_value)) return false;
    int from_right = 0, from_left = 0;
    for (const ColumnTextLine& line : CollectLinesOverlappingSpan(region_, rows)) {
      for (const LineItem& item : ItemsOver(line, texts.extent)) {
        for (const char16_t c : item.text) {
          // Digits and signs occur in both kinds of text, so just the letters vote on the
          // direction.
          if (base::MajorClassOf(c) != Letter) continue;
          ++(CharOrientationCode(c) == PageDirection::kLeft ? from_right : from_left);
        }
      }
    }
    // A tie is a no, which covers texts without letters.
    return from_right > from_left;
  }

  // A short line between two headings, such as "None", begins where their numbers do, and stands beside
  // nothing.
  float WidestBeside(const ColumnBlock& labels, const ColumnBlock& texts) const {
    float widest = 0;
    for (const ColumnTextLine& line : CollectLinesOverlappingSpan(region_, labels.cross_extent)) {
      // A line counts if it also has something in the column of texts; a heading alone is passed
      // over. If no line does, the width stays 0.
      if (RangeListSpanOverlapping(line.profile, texts.extent).IsValid())
        widest = std::max(widest, RangeListSpanOverlapping(line.profile, labels.extent).Length());
    }
    return widest;
  }

  bool StandInLinesOf(const CJXQDFLR_RangeList& labels, const ColumnBlock& texts) const {
    const float shared = IntersectRangeLists(labels, texts.profile).TotalLength();
    // Measured by height: of 100 points of label rows, more than 85 must lie in rows of the texts.
    // Even then the blank is a gutter if the region is a column and an ancestor is divided in the
    // same way.
    return shared > 0.85f * labels.TotalLength() &&
           !(is_column_ && ColumnsAgreeWithAncestor(region_, run_.Ranges(), run_.Blocks()));
  }

  // One number a line, each with its text.
  bool IsColumnOfNumbers(const ColumnBlock& labels, const ColumnBlock& texts,
                         const CJXQDFLR_FloatRange& rows) const {
    // Label rows higher than 1.2 font sizes would be several lines run together, and then numbers
    // and texts could not be matched one to one.
    return labels.profile.ExtremeLength(Extreme::kLargest) < 1.2f * labels.font_size &&
           AreBlocksLineAligned(labels, texts, 0.85f, {.same_count = true, .check_sizes = true}) &&
           DoLabelsPass(rows, labels, IsAllDigitsText);
  }

  bool AreFirstNumbersLabels() const {
    // Plain numbers are doubted only where the blank also continues the parent's columns by the
    // strict comparison. There they must count on and must not lie in the rows of a table.
    if (!is_column_ || !FollowsParentColumns(region_, run_.Ranges(), run_.Blocks(), /*loose=*/false)) {
      return true;
    }
    const ColumnBlock& labels = run_.Blocks().front();
    return DoLabelsPass(labels.cross_extent, labels, IsAllDigitsText, StringsAreConsecutiveNumbers) &&
           !IsGapInsideTableRows(region_, GetBlocksSpan(run_.Blocks()), run_.Ranges().GapAt(0));
  }

  const GapRun& run_;
  const ColumnContext& region_;
  const float unit_;
  const bool is_column_;       // of several
  std::vector<int> numbered_;  // gaps behind columns of plain numbers
};

// ---- Items with indented lines

bool IsListOfItemBlocks(const GapRun& run) {
  const ColumnContext& region = run.Region();
  const float unit = GetContextMinUnit(region);
  // The widest gap decides for the whole run, because the caller closes all gaps or none.
  if (run.Blocks().empty() || IsInColumnSection(region) ||
      run.Ranges().ExtremeGap(Extreme::kLargest) > unit) {
    return false;
  }
  constexpr PerEdition<int> kFewestItems{.full = 1, .lite = 2};
  int items = 0, others = 0;
  CJXQDFLR_FloatRange starts, list, indented;
  for (const ColumnBlock& band :
       CollectBlocksOverlapping(region, GetBlocksSpan(run.Blocks()), Other(run.Blocks().front().axis))) {
    if (IsListItemBlock(region, band)) {
      ++items;
      starts.AddValue(band.cross_extent.lo);
      list.Union(band.cross_extent);
    } else if (!band.text_profile.IsEmpty() && band.extent.Length() > std::max(0.25f * unit, 3.0f)) {
      ++others;
      indented.Union(band.cross_extent);
    }
  }
  // The items must share a left edge to within 0.3 units, and the margin between them and the
  // other texts must be one to 2.5 units. A smaller one is no indentation, a larger one may be a
  // column.
  return items >= kFewestItems[run.edition()] && starts.Length() <= 0.3f * unit && items >= others &&
         GapWithinRange(indented, list, {unit, 2.5f * unit}, Margin::Lower);
}

// Most lines are list lines, and the gaps lie within them.
bool IsListOfListLines(const GapRun& run) {
  constexpr int kLongestBreak = 3;  // lines that belong to the item above
  const ColumnContext& region = run.Region();
  if (run.Blocks().empty() || FollowsParentColumns(region, run.Ranges(), run.Blocks(), /*loose=*/false)) {
    return false;
  }
  const std::span<const ColumnTextLine> lines =
      CollectLinesOverlappingSpan(region, GetBlocksSpan(run.Blocks()));
  if (lines.empty()) return false;

  int list_lines = 0, run_of_others = 0, longest_run = 0, with_several_labels = 0;
  CJXQDFLR_FloatRange list, counted;
  for (const ColumnTextLine& line : lines) {
    // A line must have both the inline gap and the look of a list line; otherwise it adds to the
    // current break.
    if (!LineHasRObjSucInlineGap(region, line) || !IsListLine(region, line)) {
      ++run_of_others;
      continue;
    }
    ++list_lines;
    // Otherwise the count goes on: shorter breaks add up.
    if (run_of_others > longest_run) longest_run = std::exchange(run_of_others, 0);
    list.Union(line.cross_extent);
    with_several_labels += line.labels.are_several;
    if (line.labels.are_several && line.labels.count_on) counted.Union(line.cross_extent);
  }
  const float count = static_cast<float>(lines.size());
  // At least half of the lines, rounded up, must be list lines: 3 of 5.
  if (list_lines < std::ceil(0.5f * count)) return false;
  const CJXQDFLR_FloatRange gaps = RangeListGapEnvelope(run.Ranges());
  // As soon as one line has several labels, the plain list tests no longer apply: the gaps must
  // lie within the stretch of lines whose labels count on.
  if (with_several_labels > 0) return counted.Contains(gaps);
  // Stricter without such lines: of 10 lines more than 7 must be list lines. The last break is
  // compared too, because no list line followed to store it in longest_run.
  return list_lines > std::ceil(0.66f * count) && list.Contains(gaps) &&
         std::max(longest_run, run_of_others) < kLongestBreak;
}

// ---- Lists side by side

bool PartsLists(const RegionLists& found, const Gap& gap) {
  // Gutter and gap must share both some width and some rows, as the same position further down the
  // page may divide something else.
  return std::ranges::any_of(found.gutters, [&](const ListGutter& gutter) {
    return RangesOverlap(gutter.gap, gap.Range(), Touching::DoesNotCount) &&
           RangesOverlap(gutter.rows, gap.RowsAcross(), Touching::DoesNotCount);
  });
}

// Behind the labels, or between words: where items are short, these blanks may lie below each other.
bool IsInsideList(const RegionLists& found, const Gap& gap) {
  const CJXQDFLR_FloatRange rows = gap.RowsAcross(), before = gap.Before().extent;
  const bool is_blank = gap.Width() < 0.8f * GetContextMinUnit(gap.Region());
  return std::ranges::any_of(found.lists, [&](const ItemColumn& list) {
    // With a unit of 10, a blank of 7 may lie anywhere to the right of the labels' left edge, but
    // one of 9 only directly behind the labels. The list must also fill more than half of the
    // gap's rows.
    return list.labels.lo <= before.lo && (is_blank || list.labels.Contains(before)) &&
           list.rows.Intersection(rows).Length() > 0.5f * rows.Length();
  });
}

// Nothing but one text, maybe behind a label, which stands above or below both lists.
bool RunsAcross(const ColumnTextLine& line, const CJXQDFLR_FloatRange& gutter) {
  constexpr float kLabel = 2;  // in font sizes
  const CJXQDFLR_RangeList& items = line.profile;
  // A first item narrower than two font sizes passes as a label: 18 at size 10, but not 20. An
  // empty line fails here, which keeps the index below from becoming -1.
  const bool is_one_text =
      items.Count() == 1 || (items.Count() == 2 && items.At(0).Length() < kLabel * line.font_size);
  return is_one_text && items.At(items.Count() - 1).Contains(gutter);
}

// ---- Captions side by side

bool BeginsCaption(const ColumnTextLine& line, const CJXQDFLR_FloatRange& column) {
  CJXQ_WideString text;
  for (const LineItem& item : line.items) {
    // Items that reach beyond the column are left out, so a line of text across both columns does
    // not begin a caption in either.
    if (column.Contains(item.extent)) text += item.text;
  }
  // Brings the text into one form before the test: "Fig. 1 The harbour" becomes "fig.1theharbour".
  std::erase(text, u' ');
  text.MakeLower();
  return IsNumberedCaption(text);
}

// "Fig. 1 The harbour" beside "Fig. 2 The lake", with no text below them.
bool PartsCaptions(const Gap& gap) {
  constexpr ptrdiff_t kLongestCaption = 5;  // lines
  const auto lines = CollectLinesOverlappingSpan(gap.Region(), gap.RowsAcross());
  const auto are_captions = [&](const ColumnTextLine& line) {
    return BeginsCaption(line, gap.Before().extent) && BeginsCaption(line, gap.After().extent);
  };
  // The last lines first: few regions need more.
  const auto last = lines.end() - std::min(std::ssize(lines), kLongestCaption);
  // Of 8 lines, one of the last 5 must hold both captions and none of the first 3 may. With 5
  // lines or fewer the second range is empty and passes.
  return std::any_of(last, lines.end(), are_captions) && std::none_of(lines.begin(), last, are_captions);
}

// ---- Labels that count on from line to line

bool IsListSymbolSequence(std::span<const ColumnTextLine* const> lines, const CJXQDFLR_FloatRange& labels) {
  int counted = 0, run = 0, longest = 0;
  CJXQ_WideString previous;
  for (const ColumnTextLine* line : lines.subspan(1)) {
    // A line without a marker leaves an empty string, which then stands as the predecessor of the
    // next line.
    CJXQ_WideString marker = ExtractListMarker(*line, labels).value_or(CJXQ_WideString());
    if (MarkersFollow(previous, marker)) {
      // A new run counts both of its markers, a continued one just the new marker. A break resets
      // run, but what was counted before remains.
      const int more = run == 0 ? 2 : 1;
      counted += more;
      run += more;
      longest = std::max(longest, run);
    } else {
      run = 0;
    }
    previous = std::move(marker);
  }
  const float count = static_cast<float>(lines.size());
  // Scattered pairs are not enough: of 10 lines, 5 must be counted and one run must hold at least
  // 4.
  return counted + kEpsilon > 0.5f * count && longest > 0.3f * count;
}

bool HasListSymbolColumn(const Gap& gap) {
  const ColumnBlock& labels = gap.Before();
  std::vector<const ColumnTextLine*> lines;
  int short_texts = 0;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(gap.Region(), labels.cross_extent)) {
    const CJXQDFLR_FloatRange text = RangeListSpanOverlapping(line.profile, labels.extent);
    if (!text.IsValid()) continue;
    lines.push_back(&line);
    // Short means less than three font sizes, the room a marker takes, as opposed to running text.
    short_texts += 3 * line.font_size > text.Length();
  }
  // The test for more than 0 has to come first: with no lines the second one would pass, and the
  // sequence test takes a subspan that needs at least one line.
  return short_texts > 0 && short_texts >= 0.5f * lines.size() && IsListSymbolSequence(lines, labels.extent);
}

// ---- Verse

int CountCharacters(const ColumnTextLine& line) {
  int count = 0;
  for (const LineItem& item : line.items) count += item.text.GetLength();
  return count;
}

// Chinese poems have lines of five or seven characters, printed in pairs.
bool HasLengthOfVerse(const ColumnTextLine& line, const CJXQDFLR_FloatRange& gap) {
  bool has_punctuation = false;
  for (const RangeGap& blank : Gaps(line.item_ranges)) {
    // Looks at the last character before the blank, as a mark that closes the first half stands
    // there.
    has_punctuation |= RangesOverlap(blank.range, gap, Touching::Counts) &&
                       IsPunctuationOrEnclosedNumberChar(line.items[blank.index].LastChar());
  }
  const int count = CountCharacters(line);
  // Two halves of five or seven characters make 10 or 14. A mark after each half adds two: 12 or
  // 16.
  return has_punctuation ? count == 12 || count == 16 : count == 10 || count == 14;
}

// All its lines are equally long, and parted at the gap.
bool IsVerse(std::span<const ColumnTextLine> lines, const CJXQDFLR_FloatRange& gap) {
  int length = 0;
  for (const ColumnTextLine& line : lines) {
    if (line.items.empty()) continue;
    const int count = CountCharacters(line);
    // The length includes the marks, so a line of 10 and one of 12 do not go together. Zero means
    // that no line was measured yet.
    if ((length > 0 && count != length) || !HasLengthOfVerse(line, gap)) return false;
    length = count;
  }
  return true;
}

}  // namespace

void PartListsSideBySide(GapRun& run) {
  const ColumnContext& region = run.Region();
  // Gutters between lists are upright, so just runs of blocks that stand side by side along X are
  // looked at.
  if (run.Blocks().empty() || run.Blocks().front().axis != Axis::X) return;
  const RegionLists& found = ListsIn(region);
  // Gaps on a gutter are claimed first, for the whole run; blanks inside the lists are closed
  // after that.
  for (int i = 0; i < run.Ranges().GapCount(); ++i) {
    if (PartsLists(found, run.GapAt(i))) run.Claim(run.Ranges().GapAt(i));
  }
  // The region may be one of several lists that were parted before.
  const bool is_list = found.lists.size() == 1 && IsInColumnSection(region) &&
                       found.lists[0].rows.Length() > 0.5f * region.box.Height();
  // Without a gutter or a list that fills more than half of the region's height, there is no
  // ground to close anything.
  if (found.gutters.empty() && !is_list) return;

  const std::vector<int> gaps = run.Find([&](const Gap& gap) { return IsInsideList(found, gap); });
  // The first column of a table may be numbered too.
  if (!found.gutters.empty() || std::ssize(gaps) == run.Ranges().GapCount()) run.Close(gaps);
}

void PartCaptionsSideBySide(GapRun& run) {
  if (run.Blocks().empty() || run.Blocks().front().axis != Axis::X) return;
  for (int i = 0; i < run.Ranges().GapCount(); ++i) {
    if (PartsCaptions(run.GapAt(i))) run.Claim(run.Ranges().GapAt(i));
  }
}

void KeepTextFromListsSideBySide(GapRun& run) {
  const ColumnContext& region = run.Region();
  const RegionLists& found = ListsIn(region);
  for (int i = 0; i < run.Ranges().GapCount(); ++i) {
    const Gap gap = run.GapAt(i);
    const bool parts = std::ranges::any_of(found.gutters, [&](const ListGutter& gutter) {
      const auto holds_list = [&](const ColumnBlock& block) {
        return RangesOverlap(block.extent, gutter.rows, Touching::DoesNotCount);
      };
      // The gap must have lists on one side and none on the other. If both or neither reach into
      // the gutter's rows, it does not divide text from lists.
      if (holds_list(gap.Before()) == holds_list(gap.After())) return false;
      const bool is_below = holds_list(gap.Before());
      const std::span<const ColumnTextLine> lines =
          CollectLinesOverlappingSpan(region, (is_below ? gap.After() : gap.Before()).extent);
      // The line next to the lists decides: the first of a text below them, the last of a text
      // above. It has to run over the gutter, which shows that it belongs to neither list.
      return !lines.empty() && RunsAcross(is_below ? lines.front() : lines.back(), gutter.gap);
    });
    if (parts) run.Claim(gap.Range());
  }
}

void CJXQDFLR_ListNorm_FOFilter(GapRun& run) {
  LabelColumns labels(run);
  // The lambda refers to the one LabelColumns object, because the gaps it sets aside during this
  // search are read by the next call.
  std::vector<int> gaps = run.Find([&](const Gap& gap) { return labels(gap); });
  const std::vector<int> behind_numbers = labels.GapsBehindNumberLabels();
  gaps.insert(gaps.end(), behind_numbers.begin(), behind_numbers.end());
  run.Close(gaps);
}

void CJXQDFLR_ListItem_FOFilter(GapRun& run) {
  // Both tests speak for the run as a whole, so no gap is judged alone.
  if (IsListOfItemBlocks(run) || (run.edition() == Edition::Full && IsListOfListLines(run))) run.CloseAll();
}

void CJXQDFLR_MixListGap_LG_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  if (FollowsParentColumns(region, run.Ranges(), run.Blocks(), /*loose=*/false)) return;
  run.CloseIf([&](const Gap& gap) {
    // Three signs must agree: text rows that align, lines that are not clean at the gap, and
    // markers on the left that count on. Aligned rows alone would also fit two columns of equal
    // line spacing.
    return AreBlocksLineAligned(gap.Before(), gap.After(), 0.7f,
                                {.allow_unmatched = true, .profile = Profile::kText}) &&
           !IsGapCleanAcrossLines(region, gap.RowsAcross(), gap.Range()) && HasListSymbolColumn(gap);
  });
}

void CJXQDFLR_Poem_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const CJXQDFLR_RangeList& halves = run.Ranges();
  // Exactly two halves of nearly equal width: 100 beside 96 passes, 100 beside 94 does not.
  if (halves.Count() != 2 || FollowsParentColumns(region, halves, run.Blocks(), /*loose=*/true) ||
      !AreBlocksLineAligned(run.Blocks().front(), run.Blocks().back(), 0.75f,
                            {.same_count = run.edition() == Edition::Full, .check_sizes = true}) ||
      0.95f * halves.ExtremeLength(Extreme::kLargest) > halves.ExtremeLength(Extreme::kSmallest)) {
    return;
  }
  const CJXQDFLR_FloatRange rows = GetBlocksSpan(run.Blocks()), gap = halves.GapAt(0);
  const float straight = 0.2f * GetContextMinUnit(region);
  for (const CJXQDFLR_FloatRange& half : halves) {
    // Every line must fill its half from edge to edge, which lines with the same number of equally
    // wide characters do.
    if (LineEdgeAlignRatio(region, half, rows, Align::StartsAndEnds, straight).Share() + kEpsilon < 1) return;
  }
  // The text must run on across the gap in all lines, as a verse is read over both halves, whereas
  // columns are read one after the other.
  if (FlowJoinedPairRatio(region, gap, rows, /*or_mixed=*/false).Share() + kEpsilon < 1) return;
  if (IsVerse(CollectLinesOverlappingSpan(region, rows), gap)) run.CloseAll();
}

}  // namespace layout::ColumnSplit
