// Two blocks whose content was written from one to the other, line by line, are not yet one text: tables are
// written that way too. They are when they also look like something that is known to have such a gap.
//
// So a gap must pass two tests. First the evidence: the lines on both sides are in line, and two thirds of
// them were written from one side to the other. Then one of the layouts in `kLayouts`, such as labels of a
// form, a note in the margin, or a paragraph that begins with an indent. What is known of the whole run, such
// as whether the region is one of several columns, is worked out once.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/list_section.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kMost = 0.67f;
constexpr float kLabelWidth = 5.5f;  // in font sizes, as that of the paragraph below
constexpr float kLeastIndent = 1.2f, kWidestIndent = 2.8f;

using TextsTest = base::FunctionRef<bool(std::span<const CJXQ_WideString>)>;

// What holds for all gaps of a run is worked out once.
class WrittenInOrder {
 public:
  explicit WrittenInOrder(const GapRun& run)
      : run_(run),
        region_(run.Region()),
        unit_(GetContextMinUnit(region_)),
        rows_(GetBlocksSpan(run.Blocks())) {}

  bool operator()(const Gap& gap) {
    return AreBlocksLineAligned(gap.Before(), gap.After(), 0.55f, {.allow_unmatched = true}) &&
           SucceedsAcrossGap(gap) && !IsInHeaderKeyRange(region_, rows_, gap.Range()) &&
           !HasCentredLabels(gap) && AnyOf(region_.job(), kLayouts, *this, gap);
  }

 private:
  static const Rule<bool(WrittenInOrder&, const Gap&)> kLayouts[9];

  // ---- Evidence

  bool SucceedsAcrossGap(const Gap& gap) {
    if (SubBlockSuccessionRatio(region_, gap.Range(), rows_).Share() + kEpsilon > kMost) return true;
    const ColumnBlock &a = gap.Before(), &b = gap.After();
    if (IsWithoutText(a) || IsWithoutText(b) || !gap.LinesAlign()) return false;
    const MatchCount joined = LineGapPredicateRatio(region_, gap.Range(), gap.WithBlocks(), gap.RowsAcross(),
                                                    IsPairJoinedByKnownGap);
    return joined.Share() + kEpsilon > kMost && joined.matched >= 2;
  }

  // Whether the region is one of several columns. Those that continue a table are not `strictly` so.
  bool IsColumnOfSeveral() {
    if (!is_column_) is_column_ = FollowsParentColumns(region_, run_.Ranges(), run_.Blocks(), /*loose=*/true);
    return *is_column_;
  }
  bool IsStrictlyColumnOfSeveral() {
    if (!is_strictly_column_) {
      is_strictly_column_ = FollowsParentColumns(region_, run_.Ranges(), run_.Blocks(), /*loose=*/false);
    }
    return *is_strictly_column_;
  }
  bool HasTwoColumns() const { return run_.Ranges().Count() == 2; }

  bool DoTextsPass(const ColumnBlock& block, TextsTest test) {
    return DoTextsPass(block.cross_extent, block.extent, test);
  }
  bool DoTextsPass(const CJXQDFLR_FloatRange& band, const CJXQDFLR_FloatRange& span, TextsTest test) {
    return AllSpanWordsSatisfy(
        region_, band, span, [](const CJXQ_WideString& text) { return !text.IsEmpty(); },
        [&](const std::vector<CJXQ_WideString>& texts) { return test(texts); });
  }

  // ---- A narrow block beside a wide one: a caption, a note in the margin

  bool IsNarrowCompanionBlock(const Gap& gap) {
    const bool is_after = gap.Before().extent.Length() > gap.After().extent.Length();
    const ColumnBlock &narrow = is_after ? gap.After() : gap.Before(),
                      &wide = is_after ? gap.Before() : gap.After();
    const float size = gap.FontSize(), width = narrow.extent.Length();
    if (width > LabelLimit(size, wide) || std::max(5 * size, 2 * width) > wide.extent.Length() ||
        IsStrictlyColumnOfSeveral() || NeighbourColumnGapMatches(region_, run_.Ranges(), gap.Index())) {
      return false;
    }
    const bool is_label = width <= 3.5f * size && HasTwoColumns();
    return region_.edition() == Edition::Lite ? IsCaption(narrow, wide, is_after, is_label)
                                              : IsMarginalNote(gap, narrow, wide, is_after, is_label);
  }

  float LabelLimit(float size, const ColumnBlock& block) const {
    return std::max(kLabelWidth * size, 0.2f * RegionLengthAlong(region_, block.axis));
  }

  bool IsCaption(const ColumnBlock& narrow, const ColumnBlock& wide, bool is_after, bool is_label) {
    return (is_label || (!is_after && DoTextsPass(wide, AnyTextHasSeparatorChar))) &&
           ((!is_after && !IsInColumnSection(region_)) || DoTextsPass(narrow, LinesShareFirstLastChar));
  }

  bool IsMarginalNote(const Gap& gap, const ColumnBlock& narrow, const ColumnBlock& wide, bool is_after,
                      bool is_label) {
    if (is_label) {
      if (!is_after &&
          (DoTextsPass(wide, AnyTextHasSeparatorChar) || DoTextsPass(narrow, LinesShareFirstLastChar) ||
           DoTextsPass(narrow, AreTableFigureCaptions))) {
        return false;
      }
    } else if (!is_after || DoTextsPass(narrow, LinesShareFirstLastChar)) {
      return false;
    }
    constexpr int kFewGaps = 3;
    return run_.Ranges().GapCount() <= kFewGaps || gap.IsFirst() || gap.IsLast() ||
           !HasOtherSucceedingTableGap(gap);
  }

  // Whether the text reads on across another gutter of a table too.
  bool HasOtherSucceedingTableGap(const Gap& gap) {
    if (!table_columns_) {
      table_columns_ = ReadTableRows(region_, CollectLinesOverlappingSpan(region_, rows_)).columns;
    }
    for (int other = 0; other < run_.Ranges().GapCount(); ++other) {
      if (other != gap.Index() && table_columns_->FindContainingGap(run_.Ranges().GapAt(other)) >= 0 &&
          SucceedsAcrossGap(gap.Other(other))) {
        return true;
      }
    }
    return false;
  }

  // ---- Labels

  // A label at half the height of its text would stand in the middle of it if they made one line. The full
  // edition has its own tests for that.
  bool HasCentredLabels(const Gap& gap) const {
    constexpr Editions kKeepsThemApart = kLiteOnly;
    constexpr float kMostOff = 0.35f;    // in font sizes
    constexpr float kLargerStep = 1.6f;  // from text to text, in steps from line to line
    const CJXQDFLR_RangeList &labels = gap.Before().text_profile, &lines = gap.After().text_profile;
    if (!kKeepsThemApart[region_.edition()] || labels.Count() < 2 || lines.Count() <= labels.Count())
      return false;

    const auto step_to = [&](int line) {
      return std::fabs(lines.At(line).Center() - lines.At(line - 1).Center());
    };
    float least = std::numeric_limits<float>::max();
    for (int i = 1; i < lines.Count(); ++i) least = std::min(least, step_to(i));

    int label = 0;
    CJXQDFLR_FloatRange text;
    for (int i = 0; i < lines.Count(); ++i) {
      text.Union(lines.At(i));
      if (i + 1 < lines.Count() && step_to(i + 1) <= kLargerStep * least) continue;
      if (label == labels.Count() ||
          std::fabs(labels.At(label++).Center() - text.Center()) > kMostOff * unit_)
        return false;
      text = {};
    }
    return label == labels.Count();
  }

  // "Name:  Anna"
  bool IsFormLabelPair(const Gap& gap) {
    const ColumnBlock &a = gap.Before(), &b = gap.After();
    const auto aligned = [&](const ColumnBlock& block, Align edge) {
      return LineEdgeAlignRatio(region_, block.extent, rows_, edge, 0.2f * unit_).Share();
    };
    if (aligned(a, Align::StartsOrEnds) < kMost) return false;
    if (has_form_labels_ && b.extent.Length() < kLabelWidth * unit_) return true;
    const auto are_labels = [&](std::span<const CJXQ_WideString> texts) {
      return HasFormLabelPrefixes(texts, region_.edition());
    };
    if (!DoTextsPass(gap.RowsAcross(), gap.WithBlocks(), are_labels)) return false;
    // Two columns of labels, each with its values.
    if (aligned(b, Align::Starts) > kMost && aligned(a, Align::Ends) < kMost && DoTextsPass(b, are_labels) &&
        DoTextsPass(a, are_labels)) {
      return false;
    }
    has_form_labels_ = true;
    return true;
  }

  // A column of indented labels that begin or end alike, or of names.
  bool IsLabelColumnPair(const Gap& gap) {
    const ColumnBlock &a = gap.Before(), &b = gap.After();
    if (!HasTwoColumns() || gap.FlowJoinShare() + kEpsilon < 1 || a.extent.Length() > LabelLimit(unit_, b) ||
        1.5f * a.extent.Length() > b.extent.Length()) {
      return false;
    }
    const LineGapPairs breaks = CollectLineGapsAtProbe(region_, gap.Range(), gap.WithBlocks(), rows_);
    if (std::ssize(breaks) >= a.text_profile.Count()) return false;

    CJXQDFLR_FloatRange starts, ends;
    std::vector<CJXQ_WideString> labels;
    for (const LineGapPair& pair : breaks) {
      starts.AddValue(pair.Left().extent.lo);
      ends.AddValue(pair.Left().extent.hi);
      labels.push_back(pair.Left().text);
    }
    const float straight = 0.25f * unit_;
    if ((starts.Length() > straight && ends.Length() > straight) ||
        !GapWithinRange({starts.lo, ends.hi}, a.extent, {kLeastIndent * unit_, kWidestIndent * unit_},
                        Margin::Lower)) {
      return false;
    }
    return LinesShareFirstLastChar(labels) ||
           std::ranges::count_if(labels, IsShortSurnameText) > 0.66f * labels.size();
  }

  // ---- Marks and lines

  // Bullets and small pictures in front of the lines, or behind them.
  bool IsDecorationColumn(const Gap& gap) {
    const bool is_after = !(gap.After().extent.Length() > gap.Before().extent.Length());
    const ColumnBlock &marks = is_after ? gap.After() : gap.Before(),
                      &text = is_after ? gap.Before() : gap.After();
    const float size = gap.FontSize();
    return size > gap.Width() && size > marks.extent.Length() && marks.text_profile.IsEmpty() &&
           marks.graphic_profile.IsEmpty() && !text.text_profile.IsEmpty() &&
           0.8f * size > marks.profile.ExtremeLength(Extreme::kLargest) &&
           RangeListsCorrespond(marks.line_profile, text.text_profile, Counts::kMayDiffer, 0.7f,
                                Unmatched::kRefused);
  }

  bool IsOneLineRow(const Gap& gap) {
    const float size = gap.FontSize();
    const float lower = std::min(gap.Before().cross_extent.Length(), gap.After().cross_extent.Length());
    return size > gap.Width() && IsBelowOneAndQuarterOf(size, lower) && !IsColumnOfSeveral();
  }

  bool IsInRuledTable(const Gap& gap) {
    if (gap.FlowJoinShare() < 0.75f || IsStrictlyColumnOfSeveral() || !gap.LinesAlign()) return false;
    const CJXQDFLR_StructureElement* table = FindAncestor(region_.region, StructureType::kTable);
    return table && HasCode(*table, attr::kLRMode, LRMode::kBordered);
  }

  // ---- Lists and paragraphs

  // A list whose labels stand in a column; its sentences run on behind them.
  bool IsTwoColumnSentenceList(const Gap& gap) {
    if (!HasTwoColumns() || IsStrictlyColumnOfSeveral()) return false;
    const LineBreaks breaks = CollectFirstLineGapsAtProbe(region_, gap.Range(), rows_);
    if (breaks.pairs.size() < 2 || breaks.Share() < 0.6f ||
        GetMatchingSegmentRatio(region_, breaks.pairs, IsPairJoinedInFlow).Share() + kEpsilon < 1) {
      return false;
    }

    int first_breaks = 0, first_phrase_ends = 0, starts = 0, ends = 0, both = 0;
    CJXQDFLR_FloatRange previous;
    for (const LineGapPair& pair : breaks.pairs) {
      const CJXQDFLR_FloatRange label = RangeListSpanOverlapping(pair.line->item_ranges, gap.Before().extent);
      if (label.IsValid()) {
        const auto is_in_line = [&](Align edge) {
          return RangesWithinDistance(previous, label, 0.2f * unit_, edge);
        };
        starts += is_in_line(Align::Starts);
        ends += is_in_line(Align::Ends);
        both += is_in_line(Align::StartsAndEnds);
        previous = label;
      }
      first_breaks += pair.index == 0;
      first_phrase_ends += GetLinePhraseSegments(region_, *pair.line).GapAt(0).Contains(pair.Range());
    }
    const float most = 0.66f * breaks.pairs.size();
    if (std::max(first_breaks, first_phrase_ends) <= most ||
        std::max({starts, ends, both}) <= std::max(most, 0.5f * breaks.lines.size()) - 1) {
      return false;
    }
    return HoldsSentences(breaks.lines, gap);
  }

  bool HoldsSentences(std::span<const ColumnTextLine> lines, const Gap& gap) {
    int sentences = 0, lines_before = 0, lines_after = 0;
    for (const ColumnTextLine& line : lines) {
      sentences += LineHasRObjSucInlineGap(region_, line) && IsSentenceEndChar(line.items.back().LastChar());
      lines_before += RangeListAnyOverlaps(line.item_ranges, gap.Before().extent, Touching::DoesNotCount);
      lines_after += RangeListAnyOverlaps(line.item_ranges, gap.After().extent, Touching::DoesNotCount);
    }
    return sentences > 0 && sentences > 0.5f * std::min(lines_before, lines_after);
  }

  bool IsListSection(const Gap&) {
    if (!is_list_) {
      is_list_ = false;
      if (HasTwoColumns() && !IsColumnOfSeveral()) {
        const std::vector<ListSectionColumn> columns = ParseListSection(region_, rows_);
        is_list_ = !columns.empty() &&
                   std::ranges::none_of(columns.begin(), columns.end() - 1,
                                        &ListSectionColumn::has_multi_cell_item) &&
                   std::ranges::any_of(columns, &ListSectionColumn::has_punctuation);
      }
    }
    return *is_list_;
  }

  // The gap runs through a paragraph that begins with an indent, or ends in a short line.
  bool IsIndentedParagraphAcross(const Gap& gap) {
    if (gap.FlowJoinShare() + kEpsilon < 1 || IsStrictlyColumnOfSeveral() || !gap.LinesAlign()) return false;
    const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(region_, gap.RowsAcross());
    CJXQDFLR_RangeList covered;
    for (const ColumnTextLine& line : lines) covered.AddAll(GetLinePieces(region_, line));
    const CJXQDFLR_FloatRange span = RangeListSpanOverlapping(covered, gap.Range());
    return region_.job().budget.Spend(std::ssize(lines)) && IsParagraphAcrossGap(region_, lines, span);
  }

  const GapRun& run_;
  const ColumnContext& region_;
  const float unit_;
  const CJXQDFLR_FloatRange rows_;  // that all blocks cover

  std::optional<bool> is_column_, is_strictly_column_, is_list_;
  std::optional<CJXQDFLR_RangeList> table_columns_;
  bool has_form_labels_ = false;  // some gap lies between such labels and their values
};

constexpr Rule<bool(WrittenInOrder&, const Gap&)> WrittenInOrder::kLayouts[] = {
    {"narrow companion", [](auto& self, const Gap& gap) { return self.IsNarrowCompanionBlock(gap); }},
    {"form labels", [](auto& self, const Gap& gap) { return self.IsFormLabelPair(gap); }},
    {"marks beside text", [](auto& self, const Gap& gap) { return self.IsDecorationColumn(gap); }},
    {"row of one line", [](auto& self, const Gap& gap) { return self.IsOneLineRow(gap); }},
    {"column of labels", [](auto& self, const Gap& gap) { return self.IsLabelColumnPair(gap); }, kFullOnly},
    {"ruled table", [](auto& self, const Gap& gap) { return self.IsInRuledTable(gap); }},
    {"list of sentences", [](auto& self, const Gap& gap) { return self.IsTwoColumnSentenceList(gap); }},
    {"list section", [](auto& self, const Gap& gap) { return self.IsListSection(gap); }},
    {"paragraph", [](auto& self, const Gap& gap) { return self.IsIndentedParagraphAcross(gap); }},
};

}  // namespace

void CJXQDFLR_SucObjIdxGapFilter(GapRun& run) {
  WrittenInOrder was_written_in_order(run);
  run.CloseIf([&](const Gap& gap) { return was_written_in_order(gap); });
}

}  // namespace layout::ColumnSplit
