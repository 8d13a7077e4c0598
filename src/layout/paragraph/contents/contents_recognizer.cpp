/*
 * Turns ranges of lines into records of contents, and keeps records of other kinds from swallowing
 * entries. The Create methods share one path: they refuse bare lines, measure the range into
 * `facts_`, take a unit from EntryShapeTest and build the record with it. Only CreateRecord also
 * judges the range by its block; the other two take exactly one or two lines and say so in the
 * kind of range they pass on. As `facts_` is measured anew in each call, it describes the latest
 * range only.
 */
#include "layout/paragraph/contents/contents_recognizer.h"

#include "layout/paragraph/contents/entry_items.h"
#include "layout/paragraph/contents/entry_lines.h"
#include "layout/paragraph/contents/entry_shape.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

bool IsOutsideText(RegionKind region) { return region != RegionKind::kNone && region != RegionKind::kTable; }

// A leader that was drawn instead of typed is weaker evidence and does not count here.
bool IsSureEntry(const CJXQDFLR_TextBlockProcessorState& block, const Line& line) {
  return line.is_contents_entry && IsLeaderLine(block, line) && !line.has_drawn_leader;
}

}  // namespace

RecordRef CJXQDFLR_TBPTOCRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  // Set before any return, so that it holds for refused ranges too. It is already true at
  // kMaxLinesOfEntry lines, a length that is itself still tried.
  gives_up_ = lines.Length() >= kMaxLinesOfEntry ||
              (block_.edition() == Edition::Full && IsOutsideText(block_.region_kind));
  if (!lines.HasLength() || lines.Length() > kMaxLinesOfEntry || block_.HasBareLine(lines)) return nullptr;
  if (block_.edition() == Edition::Full && IsOutsideText(block_.region_kind)) return nullptr;
  facts_.Measure(lines);
  const std::optional<float> unit = EntryShapeTest(facts_);
  if (!unit || !is_contents_(facts_, *unit)) return nullptr;
  return BuildContentsRecord(facts_, *unit, ContentsRange::kFound, *this);
}

RecordRef CJXQDFLR_TBPTOCRecognizer::CreateSingleLineRecord(CJXQDFLR_IntRange lines) {
  if (lines.Length() != 1 || block_.HasBareLine(lines)) return nullptr;
  facts_.Measure(lines);
  const std::optional<float> unit = EntryShapeTest(facts_);
  return unit ? BuildContentsRecord(facts_, *unit, ContentsRange::kOneLineBetween, *this) : nullptr;
}

RecordRef CJXQDFLR_TBPTOCRecognizer::CreateTwoLineRecord(CJXQDFLR_IntRange lines) {
  if (lines.Length() != 2 || block_.HasBareLine(lines)) return nullptr;
  facts_.Measure(lines);
  const std::optional<float> unit = EntryShapeTest(facts_);
  return unit ? BuildContentsRecord(facts_, *unit, ContentsRange::kTwoLinesBetween, *this) : nullptr;
}

bool CJXQDFLR_TBPTOCRecognizer::AcceptRecord(const CJXQDFLR_TBPRecord& record) {
  if (record.TypeCode() == RecordType::kContents) return true;
  const bool skips_last = block_.edition() == Edition::Full && record.TypeCode() == RecordType::kParagraph;
  const CJXQDFLR_IntRangeSet covered = record.CollectLines();
  for (const CJXQDFLR_IntRange range : covered) {
    for (int i = range.begin; i < range.end - skips_last; ++i) {
      if (IsSureEntry(block_, *block_.lines[i])) return false;
    }
  }

  // Two columns, far apart, whose lines begin with entries.
  const auto begins_with_entry = [&](const CJXQDFLR_IntRange& range) {
    return IsEntryLine(block_, range.begin);
  };
  if (!std::ranges::all_of(covered, begins_with_entry)) return true;
  CJXQDFLR_RangeList extents;
  for (int i = record.lines.begin; i < record.lines.end; ++i) extents.AddAll(block_.lines[i]->child_ranges);
  // Refused only for exactly two columns at least three line heights apart: at a height of 10, a
  // gap of 30 is refused and one of 29 accepted.
  return extents.Count() != 2 || extents.GapAt(0).Length() < 3 * block_.MeanLineHeight(record.lines);
}

}  // namespace layout
