#include "layout/paragraph/lists/list_recognizer.h"

#include "layout/basics/range_gaps.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lists/list_range.h"
#include "layout/paragraph/types/line_elements.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Segments = std::vector<CJXQDFLR_ListSegment>;

// ---- Cutting the range at large gaps

bool IsCutBefore(const RangeFacts& range, int index, float unit) {
  constexpr float kLargeGap = 1.8f, kLargeGapOfLooseText = 2;
  const bool is_loose =
      range.mean_gap > 1.9f * range.mean_height || range.At(index - 1).IsWrappedBefore(range.At(index));
  return range.block.LineGapBefore(index) > (is_loose ? kLargeGapOfLooseText : kLargeGap) * unit;
}

Segments SplitListSegments(const RangeFacts& range, float unit) {
  Segments segments;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    if (segments.empty() || IsCutBefore(range, i, unit)) {
      segments.push_back(
          {.lines = {i, i + 1}, .level = line.indent_level, .unit = unit, .min_end_indent = line.end_indent});
    } else {
      CJXQDFLR_ListSegment& segment = segments.back();
      segment.lines.end = i + 1;
      if (!(line.end_indent > segment.min_end_indent)) segment.min_end_indent = line.end_indent;
    }
  }
  return segments;
}

// ---- One item a segment

// How far from the end of the block the text of an item may reach. What other columns have beside its first
// line, behind a wide blank, lies further out than that.
float TextEdge(const RangeFacts& range, const CJXQDFLR_ListSegment& segment) {
  constexpr float kColumnGap = 2;  // in font sizes
  const Line& first = range.At(segment.lines.begin);
  if (segment.lines.Length() < 2 || !first.has_column_gaps) return segment.min_end_indent;
  float below = kNaN;
  for (int i = segment.lines.begin + 1; i < segment.lines.end; ++i) {
    if (!(below <= range.At(i).end_indent)) below = range.At(i).end_indent;
  }
  const CJXQDFLR_RangeList parts = WithoutGapsBelow(first.part_ranges, kColumnGap * first.font_size);
  for (const RangeGap& gap : Gaps(parts)) {
    const auto [beyond, before] =
        std::minmax({std::fabs(first.line_end - gap.range.lo), std::fabs(first.line_end - gap.range.hi)});
    if (first.end_indent + beyond < below) return std::min(first.end_indent + before, below);
  }
  return segment.min_end_indent;
}

// Whether a line stops before the edge although the next word would have fitted on it.
bool HasEarlyEnd(const RangeFacts& range, const CJXQDFLR_ListSegment& segment) {
  constexpr PerEdition<float> kEarly{.full = 1.77f, .lite = 1.75f};
  const float edge = TextEdge(range, segment);
  for (int i = segment.lines.begin + 1; i < segment.lines.end; ++i) {
    if (range.block.ReadsOn(i)) continue;
    const Line &above = range.At(i - 1), &line = range.At(i);
    const float room = above.end_indent - edge;
    if (!(room > kEarly[range.edition()] * segment.unit) || !(room > 1.4f * line.first_token_length))
      continue;
    if (IsOneOf(above.LastChar(), U",，") || (above.starts_with_dash && line.starts_with_dash)) continue;
    if (range.edition() == Edition::Full && line.is_digits_and_punct) continue;
    if (!(line.lead_label_width >= room)) return true;
  }
  return false;
}

// A label on a line of its own takes the text that is indented below it.
void ExtendListItemIntoNext(const RangeFacts& range, CJXQDFLR_ListSegment& segment,
                            CJXQDFLR_ListSegment& next) {
  if (next.level <= segment.level || range.block.LineGapBefore(next.lines.begin) > 1.2f * segment.unit)
    return;
  const float edge = std::min(segment.min_end_indent, next.min_end_indent);
  const int count = next.lines.Length();
  const float uneven = (count <= 3 ? 1.0f : count <= 6 ? 1.3f : 2.0f) * segment.unit;
  while (next.lines.HasLength()) {
    const float room = std::fabs(range.At(next.lines.begin - 1).end_indent - edge);
    if (room > uneven && room > range.At(next.lines.begin).first_token_length) break;
    segment.lines.end = segment.items.back().end = ++next.lines.begin;
  }
}

// The lines of a program are numbered whatever follows: "7 }", "8", "9 // Opens the gate". -1 for none.
int NumberAtHead(const Line& line) {
  const auto end = std::ranges::find_if_not(line.run_text, IsDigitOfAnyWidth);
  const bool is_bare = end != line.run_text.begin() && (end == line.run_text.end() || !IsPunctuation(*end));
  return is_bare ? CJXQ_WideString(line.run_text.begin(), end).GetInteger() : -1;
}

// The number with which a line begins if neither a dot nor a bracket follows. -1 for none.
int BareNumberOf(const Line& line) {
  const auto is_drawn = [](const LineLabel& label) { return label.code == label_code::kFigure; };
  if (!line.HasLabels() || std::ranges::any_of(line.labels, is_drawn)) return -1;
  if (const int quantity = QuantityOf(line); quantity > 0) return quantity;
  const bool is_bare = std::ranges::any_of(line.labels, [](const LineLabel& label) {
    return label.code == label_code::kNumber && label.form == number_form::kApart;
  });
  return is_bare ? NumberAtHead(line) : -1;
}

// "35 Mill Lane", "10 minutes from the station": a bare number that no other line of the block counts on
// from, or to. One that is set small is that of a note. Items may be counted in tens: what could have a label
// is none only if the block has two such lines, as the address and the date of a letter.
bool CountsNothing(const CJXQDFLR_TextBlockProcessorState& block, const Line& item) {
  const int number = BareNumberOf(item);
  const bool has_quantity = QuantityOf(item) > 0;
  const bool is_note = block.region_kind == RegionKind::kFootnote || (FindSmallHead(item) && !has_quantity);
  if (number < 0 || is_note) return false;
  const bool may_have_label = !has_quantity && item.labels.front().code == label_code::kOrdinal;
  const auto has_number = [](const auto& line) { return BareNumberOf(*line) >= 0; };
  if (may_have_label && std::ranges::count_if(block.lines, has_number) != 2) return false;
  return std::ranges::none_of(block.lines, [&](const auto& line) {
    const int other = std::max(BareNumberOf(*line), has_quantity ? NumberAtHead(*line) : -1);
    return other >= 0 && std::abs(other - number) == 1;
  });
}

// ". . . . ." of a leader, or an arrow with its number in a diagram. "2." may have its text beside it.
bool HoldsOnlySigns(const Line& line) {
  const auto is_sign = [](char16_t c) {
    const base::MajorClass kind = base::MajorClassOf(c);
    return c == u' ' || kind == base::MajorClass::Punctuation || kind == base::MajorClass::Symbol;
  };
  const auto sign = std::ranges::find_if_not(line.text, IsDigitOfAnyWidth);
  const auto count = line.text.end() - sign;
  const bool is_label = line.text.size() < 2 || count == 0 ||
                        (count < 3 && base::MajorClassOf(*sign) != base::MajorClass::Symbol);
  return !is_label && std::all_of(std::ranges::find_if_not(line.run_text, IsDigitOfAnyWidth),
                                  line.run_text.end(), is_sign);
}

// False when a segment is no item.
bool MakeListSegmentItems(const RangeFacts& range, Segments& segments) {
  const CJXQDFLR_TextBlockProcessorState& block = range.block;
  for (size_t i = 0; i < segments.size(); ++i) {
    CJXQDFLR_ListSegment& segment = segments[i];
    const bool is_preset =
        range.edition() == Edition::Full && IsPresetListRange(block.preset_list_ranges, segment.lines);
    if (!range.At(segment.lines.begin).HasLabels() && !is_preset) return false;
    if (HasEarlyEnd(range, segment) || HoldsOnlySigns(range.At(segment.lines.begin))) return false;
    if (!is_preset && CountsNothing(block, range.At(segment.lines.begin))) return false;
    if (i > 0 && !is_preset && AreNames(range.At(segments[i - 1].lines.begin), range.At(segment.lines.begin)))
      return false;
    segment.items = {segment.lines};
    if (segment.lines.Length() > 1 || i + 1 == segments.size()) continue;
    ExtendListItemIntoNext(range, segment, segments[i + 1]);
    if (!segments[i + 1].lines.HasLength()) segments.erase(segments.begin() + i + 1);
  }
  return true;
}

}  // namespace

RecordRef CJXQDFLR_TBPListRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  gives_up_ = false;
  if (!lines.HasLength() || block_.HasBareLine(lines)) return nullptr;
  if (block_.edition() == Edition::Full && !block_.preset_list_ranges.empty()) {
    if (!IsPresetListRange(block_.preset_list_ranges, lines)) return nullptr;
    facts_.Measure(lines);
    return BuildListRecord();
  }
  gives_up_ = !block_.lines[lines.begin]->HasLabels();
  if (gives_up_) return nullptr;
  facts_.Measure(lines);
  gives_up_ = HasLastingListVeto(facts_);
  return gives_up_ || !IsListRange(facts_) ? nullptr : BuildListRecord();
}

RecordRef CJXQDFLR_TBPListRecognizer::BuildListRecord() {
  const CJXQDFLR_IntRange lines = facts_.lines;
  const bool has_unit = lines.Length() > 1 && block_.preset_list_ranges.empty();
  const auto record = MakeCounted<CJXQDFLR_TBPListRecord>(*this, lines);
  record->segments = SplitListSegments(facts_, has_unit ? block_.SmallestLineHeight(lines) : kNaN);
  if (!MakeListSegmentItems(facts_, record->segments) || !record->HasOneLevel()) return nullptr;

  std::vector<int> levels;
  record->CollectEvidence(levels);
  record->score =
      CombineEvidenceScore(levels, lines.Length(), block_.StateGetItemCount()) + facts_.BonusForCloseLines();
  return record;
}

void CJXQDFLR_TBPListRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  StructureList items;
  for (const CJXQDFLR_ListSegment& segment : static_cast<const CJXQDFLR_TBPListRecord&>(record).segments) {
    for (const CJXQDFLR_IntRange lines : segment.items) {
      items.push_back(&PlainElementFromLines(block_, lines, StructureType::kListItem));
    }
  }
  elements.push_back(&PlainGroup(block_, std::move(items), StructureType::kList));
}

}  // namespace layout
