/*
 * Turns lines that were taken for plain text, lists or titles into table of contents entries when
 * their surroundings speak for it. RepairContentsLines measures the run of one-line entries once
 * and goes on only if it is dense; three passes then treat the line just above the run, the lines
 * between a title and the run, and the inside of the run. All passes share the record table: they
 * look up candidates there, and ReplaceByEntry stores the new entry, so that later lookups find it
 * as a neighbour.
 */
#include "layout/paragraph/organizers/contents_repair.h"

#include "layout/elements/element_access.h"
#include "layout/paragraph/contents/contents_recognizer.h"
#include "layout/paragraph/types/outline_level.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;
using enum RecordType;

bool IsContents(const CJXQDFLR_TBPRecord& record) { return record.TypeCode() == kContents; }

// What an entry may have been taken for.
bool MayBeEntry(const CJXQDFLR_TBPRecord& record) {
  return record.TypeCode() == kSingleLine || record.TypeCode() == kParagraph || record.TypeCode() == kList ||
         record.TypeCode() == kTitle;
}

CJXQDFLR_IntRange OneLine(int index) { return {index, index + 1}; }

// Handles ranges of one or two lines only, since any length other than one goes to
// CreateTwoLineRecord.
void ReplaceByEntry(Block& block, CJXQDFLR_IntRange lines, RecordTable& records) {
  if (!block.contents_recognizer) return;
  // The cast is unchecked, so the contents recognizer of a block has to be a
  // CJXQDFLR_TBPTOCRecognizer.
  auto& recognizer = static_cast<CJXQDFLR_TBPTOCRecognizer&>(*block.contents_recognizer);
  RecordRef entry =
      lines.Length() == 1 ? recognizer.CreateSingleLineRecord(lines) : recognizer.CreateTwoLineRecord(lines);
  // If the recognizer makes no entry, the old record stays in place.
  if (entry) records.Set(lines, std::move(entry));
}

// ---- The entries of one line each

struct EntryRun {
  int first = -1, last = -1, count = 0;

  int Length() const { return last - first + 1; }
  bool IsDense() const {
    constexpr int kFewest = 5;
    // The product is cut to a whole number: 5 and 6 lines both need 4 entries (4.8 becomes 4), 10
    // lines need 8.
    return first >= 0 && last > 0 && Length() >= kFewest && count >= static_cast<int>(0.8f * Length());
  }
};

// Looks only at records of exactly one line. Lines in the middle without such an entry still add
// to the length, and so lower the density.
EntryRun FindEntries(const RecordTable& records) {
  EntryRun run;
  for (int i = 0; i < records.LineCount(); ++i) {
    const CJXQDFLR_TBPRecord* record = records.Find(OneLine(i));
    if (!record || !IsContents(*record)) continue;
    if (run.first < 0) run.first = i;
    run.last = i;
    ++run.count;
  }
  return run;
}

// ---- Is there room for an entry between two others?

CJXQDFLR_FloatRange RecordCrossExtent(const Block& block, const CJXQDFLR_TBPRecord& record) {
  CJXQDFLR_FloatRange extent;
  for (int i = record.lines.begin; i < record.lines.end; ++i)
    extent.Union(block.frame.Across(block.lines[i]->bbox));
  return extent;
}

bool FitsBetween(const Block& block, const EntryRun& run, const CJXQDFLR_TBPRecord& candidate,
                 const CJXQDFLR_TBPRecord& above, const CJXQDFLR_TBPRecord& below) {
  constexpr float kLeastShare = 0.5f, kLeastShareInLongRun = 0.15f;
  CJXQDFLR_RangeList extents;
  extents.InsertRange(RecordCrossExtent(block, above));
  extents.InsertRange(RecordCrossExtent(block, below));
  // The gap lies between the neighbours' extents across the lines. If it has no length, there is
  // no room and the candidate is refused.
  const CJXQDFLR_FloatRange gap = extents.GapAt(0), extent = RecordCrossExtent(block, candidate);
  if (!gap.HasLength() || !extent.HasLength()) return false;

  // True from 6 entries on: 6 is more than 0.85 * 7 = 5.95, while 5 is less than 0.85 * 6 = 5.1.
  const bool is_long_run = static_cast<float>(run.count) > 0.85f * static_cast<float>(run.count + 1);
  const float share = is_long_run && gap.Contains(extent) ? kLeastShareInLongRun : kLeastShare;
  const float margin = extent.Length() / 3;
  // The candidate must fill enough of the gap and may stick out by a third of its own extent. In a
  // gap of 20, an extent of 12 passes the usual share of 10; an extent of 4 passes only in a long
  // run and wholly inside the gap, where the share is 3.
  if (extent.Length() > share * gap.Length() && gap.Inflated(margin, margin).Contains(extent)) return true;
  // A link gets a second chance with a looser size limit, as long as it overlaps the gap well.
  return block.lines[candidate.lines.begin]->is_link && gap.Length() < 3 * extent.Length() &&
         FloatRangesOverlapByRatio(gap, extent, 0.9f);
}

// ---- Above the run

// Whether nothing but what has been set aside, or its own background, comes before the block on the page.
bool OpensPage(const Block& block) {
  // Without a result root the answer is no, and a root that holds only set-aside children gives
  // yes.
  const CJXQDFLR_StructureElement* root = block.context->result_root;
  if (!root) return false;
  const auto is_on_background = [&](const CJXQDFLR_StructureElement& group) {
    const StructureSpan children = Children(group);
    if (!group.Is(StructureType::kGroup) || children.size() != 2) return false;
    // If the block is not the first child, index 1 is tried, and the comparison below rejects a
    // group that does not hold the block at all.
    const int own = children[0] == block.element ? 0 : 1;
    return children[own] == block.element && children[1 - own]->Is(StructureType::kFigure) &&
           HasCode(*children[1 - own], attr::kPlacement, Placement::kBackground);
  };
  bool is_seen = false;
  for (const CJXQDFLR_StructureElement* child : Children(*root)) {
    const Decoration decoration = child->GetAttr(attr::kDecoration);
    const bool is_set_aside = child->Is(StructureType::kArtifacts) ||
                              (child->Is(StructureType::kDecoration) &&
                               (decoration == Decoration::kWatermark || decoration == Decoration::kHeader ||
                                decoration == Decoration::kFooter));
    if (is_set_aside) continue;
    // Once one child with content has been seen, any further one that is not the block's own
    // element gives no, even if it is a group with a background.
    if (child != block.element && (is_seen || !is_on_background(*child))) return false;
    is_seen = true;
  }
  return !Children(*root).empty();
}

void RepairHeading(Block& block, RecordTable& records, const EntryRun& run) {
  if (run.first != 1) return;
  const CJXQDFLR_TBPRecord* heading = records.Find(OneLine(0));
  const Line &above = *block.lines[0], &line = *block.lines[1];
  if (heading && heading->TypeCode() == kParagraph && block.LineGapBefore(1) <= 0.65f * line.font_size &&
      std::fabs(above.font_size - line.font_size) <= 2.5f && !above.text.empty() &&
      std::abs(above.indent_level - line.indent_level) < 2 && OpensPage(block)) {
    ReplaceByEntry(block, OneLine(0), records);
  }
}

// Between the line "Contents" and a run that begins soon after it.
void RepairLinesBelowTitle(Block& block, RecordTable& records, const EntryRun& run) {
  if (run.first * 10 >= run.last) return;
  int title = run.first - 1;
  for (; title >= 0; --title) {
    const CJXQDFLR_TBPRecord* record = records.Find(OneLine(title));
    // Every line between title and run needs a one-line record that could be an entry; otherwise
    // nothing is changed.
    if (!record || !MayBeEntry(*record)) return;
    if (block.lines[title]->has_caption_keyword) break;
  }
  if (title < 0) return;
  for (int i = title + 1; i < run.first; ++i) {
    // Looked up afresh for each line, going down, so that an entry made for the line above already
    // serves as the upper neighbour.
    const CJXQDFLR_TBPRecord *record = records.Find(OneLine(i)), *above = records.Find(OneLine(i - 1)),
                             *below = records.Find(OneLine(i + 1));
    if (!record || !above || !below) return;
    if (FitsBetween(block, run, *record, *above, *below)) ReplaceByEntry(block, OneLine(i), records);
  }
}

// ---- Within the run

// Replaces the record for these lines when it stands between two entries.
void RepairBetweenEntries(Block& block, RecordTable& records, const EntryRun& run, CJXQDFLR_IntRange lines) {
  const CJXQDFLR_TBPRecord* record = records.Find(lines);
  if (!record || !MayBeEntry(*record)) return;
  // Leaves the lines alone if an entry already starts on the first of them or ends with it.
  if (records.ShortestFrom(lines.begin, IsContents) || records.LongestUpTo(lines.begin + 1, IsContents))
    return;
  const CJXQDFLR_TBPRecord* above = records.LongestUpTo(lines.begin, IsContents);
  const CJXQDFLR_TBPRecord* below = records.ShortestFrom(lines.end, IsContents);
  if (above && below && FitsBetween(block, run, *record, *above, *below))
    ReplaceByEntry(block, lines, records);
}

// Such records are kept as they are. The cast below relies on every kList record being an
// ItemRecord.
bool IsHeadingOrLongItem(const Block& block, const CJXQDFLR_TBPRecord& record) {
  if (record.TypeCode() == kTitle) return GetRangeOutlineLevel(block, record.lines) >= 1;
  if (record.TypeCode() != kList) return false;
  const auto& segments = static_cast<const ItemRecord&>(record).segments;
  return segments.size() != 1 || segments.front().lines.Length() != 1;
}

// A short number at the start or end of the line above it.
bool IsTailOf(const Block& block, const Line& tail, const Line& line) {
  constexpr size_t kLongestNumber = 4;
  if (line.has_caption_keyword || tail.has_caption_keyword || line.is_short_number || !tail.is_short_number ||
      tail.text.size() > kLongestNumber) {
    return false;
  }
  const CJXQDFLR_FloatRange whole = block.frame.Along(line.bbox), end = block.frame.Along(tail.bbox);
  const float height = std::max(line.line_height, tail.line_height);
  // With a line height of 10, a tail 30 wide needs a line at least 240 wide above it and must
  // start or end within 10 of that line's start or end.
  return end.Length() * 8 <= whole.Length() && end.Length() <= 4 * height &&
         std::min(std::fabs(whole.lo - end.lo), std::fabs(whole.hi - end.hi)) <= height;
}

// Stays strictly between the first and last entry of the run, so there is an entry on either side
// to measure against.
void RepairRun(Block& block, RecordTable& records, const EntryRun& run) {
  for (int i = run.first + 1; i < run.last; ++i) {
    const CJXQDFLR_TBPRecord* record = records.Find(OneLine(i));
    if (record && !block.lines[i]->has_caption_keyword && !IsHeadingOrLongItem(block, *record))
      RepairBetweenEntries(block, records, run, OneLine(i));
  }
  // Pairs come second: where the first loop has turned line i into an entry, RepairBetweenEntries
  // leaves the pair alone.
  for (int i = run.first + 1; i + 1 < run.last; ++i) {
    const CJXQDFLR_TBPRecord* record = records.Find({i, i + 2});
    if (record && record->TypeCode() != kList && record->TypeCode() != kTitle &&
        IsTailOf(block, *block.lines[i + 1], *block.lines[i])) {
      RepairBetweenEntries(block, records, run, {i, i + 2});
    }
  }
}

}  // namespace

void RepairContentsLines(Block& block, RecordTable& records) {
  const EntryRun run = FindEntries(records);
  if (!run.IsDense()) return;
  RepairHeading(block, records, run);
  RepairLinesBelowTitle(block, records, run);
  RepairRun(block, records, run);
}

}  // namespace layout
