#include "layout/paragraph/types/title_recognizer.h"

#include "layout/elements/document_outline.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/paragraph/types/line_elements.h"
#include "layout/paragraph/types/outline_level.h"
#include "layout/paragraph/types/range_rules.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

constexpr float kTail = 0.1f;  // of the block: the last word of a long heading

float ShareOfBlock(const RangeFacts& range, const Line& line) {
  return line.bbox.Width() / range.block.block_rect.Width();
}

// ---- Vetoes on headings that the outline does not name

bool OutlineNamesHeadings(const RangeFacts& range) {
  CJXQDFLR_OutlineData* outline = OutlineOf(range.block);
  if (!outline) return false;
  const std::lock_guard lock(outline->mutex);
  return outline->HasOutlines();
}

bool HasPlainLine(const RangeFacts& range) {
  return range.Any([&](const Line& line) {
    return !line.isEmphasized || line.isNumberList ||
           (!line.hasHeadingNumber && ShareOfBlock(range, line) > kTail);
  });
}

bool IsNoLineWithTail(const RangeFacts& range) {
  return range.Count() == 2 &&
         !(ShareOfBlock(range, range.First()) > 0.8f && ShareOfBlock(range, range.Last()) < kTail);
}

bool IsInCellOrDecoration(const RangeFacts& range) {
  return FindAncestorIf(*range.First().element, [](const CJXQDFLR_StructureElement& element) {
    return element.Is(StructureType::kDecoration) || element.Is(StructureType::kTableCell) ||
           element.Is(StructureType::kTableHeaderCell);
  });
}

// "1: text" in small print.
bool IsSmallLabel(const RangeFacts& range) {
  const Line& line = range.First();
  return range.IsWholeBlock() && range.Count() == 1 && line.lineHeight < 10 &&
         (line.text.size() < 7 || line.colonIndex == 1 || line.colonIndex == 2);
}

bool IsContentsLine(const RangeFacts& range) {
  const Block& block = range.block;
  if (block.region_kind == RegionKind::kHeaderOrFooter) return false;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    if (line.pageMarkEnd) return true;
    if (!line.isTocEntry && !line.tocEntryMatched) continue;
    if (line.inkRanges.GapCount() > 0 && line.inkRanges.ExtremeGap(Extreme::kLargest) > 3 * line.lineHeight)
      return true;
    for (int k = block.segment_lines.begin; k < i; ++k) {
      if (range.At(k).isContentsTitle) return true;
    }
  }
  return false;
}

constexpr RangeVeto kTitleVetoes[] = {
    {"heading: a plain line", HasPlainLine},
    {"heading: two full lines", IsNoLineWithTail},
    {"heading: the outline names the headings", OutlineNamesHeadings},
    {"heading: a bare line", [](const RangeFacts& range) { return range.block.HasBareLine(range.lines); }},
    {"heading: another direction", Fails<&Block::SameRotation>},
    {"heading: a line without text", Fails<&Block::AllLinesHaveText>},
    {"heading: overlapping lines", Fails<&Block::LinesDoNotOverlap>},
    {"heading: another weight", Fails<&Block::FontWeightContinuous>},
    {"heading: another colour", Fails<&Block::LinesJoinAsParagraph>},
    {"heading: the spacing", Fails<&Block::SpacingConsistent>},
    {"heading: in a cell or a decoration", IsInCellOrDecoration},
    {"heading: a small label", IsSmallLabel},
    {"heading: a line of contents", IsContentsLine},
};

bool IsTitleLines(const RangeFacts& range) {
  return range.Count() <= 2 && !AnyOf(*range.block.context, kTitleVetoes, range);
}

// Without a number, only the tail of a heading is one.
bool IsNumbered(const RangeFacts& range) {
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const bool is_tail = i == range.lines.begin + 1 && ShareOfBlock(range, range.At(i)) < kTail;
    if (!range.At(i).hasHeadingNumber && !is_tail) return false;
  }
  return true;
}

bool LooksLikeContents(const RangeFacts& range) {
  return range.Any([](const Line& line) { return line.element->marks.outline_flag != 0; }) &&
         range.Any([](const Line& line) { return line.isTocEntry || line.pageMarkEnd || line.isLink; });
}

// ---- Levels

constexpr int kUnknownLevel = 7;

StructureType HeadingLevelToStructType(int level) {
  if (level < 1 || level > 6) return StructureType::kHeading;
  return static_cast<StructureType>(static_cast<int>(StructureType::kHeading1) + level - 1);
}

// By comparison with the headings before it: smaller ones are a level deeper, and so are those of one size
// that begin further in where the document indents its headings. The caller holds the lock.
int EstimateTitleOutlineLevel(const CJXQDFLR_OutlineData& outline, const CJXQDFLR_OutlineEntry& heading) {
  constexpr float kSameHeight = 1.5f, kSameStart = 21;
  const std::vector<CJXQDFLR_OutlineEntry>& others = outline.entries;
  if (outline.is_frozen) return kUnknownLevel;
  if (others.empty()) return 1;
  const auto deeper = std::ranges::find_if(
      others, [&](const CJXQDFLR_OutlineEntry& other) { return other.level > others.front().level; });
  const bool are_indented = deeper != others.end() && deeper->start > others.front().start;
  for (size_t i = others.size(); i > 0; --i) {
    const CJXQDFLR_OutlineEntry& other = others[i - 1];
    const float larger = heading.height - other.height, further_in = heading.start - other.start;
    if (std::fabs(larger) < kSameHeight) {
      if (std::fabs(further_in) < kSameStart) return other.level;
      if (are_indented && further_in > 0) return other.level + 1;
    } else if (larger < 0) {
      return other.level + 1;
    }
  }
  return kUnknownLevel;
}

int AddToOutline(const Block& block, const CJXQDFLR_StructureElement& line) {
  CJXQDFLR_OutlineData* outline = OutlineOf(block);
  if (!outline) return kUnknownLevel;
  const ReadingFrame frame(line.GetOrientation());
  const CJXQDFLR_Rect box = BoxOf(line);
  CJXQDFLR_OutlineEntry heading;
  heading.height = frame.Across(box).Length();
  heading.start = frame.Edge(box, kLineStart);
  const std::lock_guard lock(outline->mutex);
  heading.level = EstimateTitleOutlineLevel(*outline, heading);
  if (!outline->is_frozen) outline->entries.push_back(heading);
  return heading.level;
}

}  // namespace

RecordRef CJXQDFLR_TBPTitleRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  if (!lines.HasLength()) return nullptr;
  facts_.Measure(lines);
  const int level = GetRangeOutlineLevel(block_, lines);
  gives_up_ = lines.Length() >= 2 && block_.NoOutlineLines({lines.begin, block_.segment_lines.end});
  if (level <= 0 && !(IsTitleLines(facts_) && IsNumbered(facts_))) return nullptr;

  const auto record = MakeCounted<CJXQDFLR_TBPTitleRecord>(*this, lines);
  record->outline_level = level;
  record->has_styled_lines = level > 0 && LooksLikeContents(facts_);
  constexpr int kLevels[] = {kStrongestEvidence};
  const bool is_sure = level > 0 && !record->has_styled_lines;
  record->score = is_sure ? 1 : CombineEvidenceScore(kLevels, lines.Length(), block_.StateGetItemCount());
  return record;
}

bool CJXQDFLR_TBPTitleRecognizer::IsSegmentMostlyTitleLines() const {
  constexpr float kMost = 0.95f;
  const CJXQDFLR_IntRange segment = block_.segment_lines;
  int emphasized = 0;
  for (int i = segment.begin; i < segment.end; ++i) emphasized += block_.lines[i]->isEmphasized;
  return emphasized >= static_cast<int>(kMost * static_cast<float>(segment.Length()));
}

bool CJXQDFLR_TBPTitleRecognizer::AcceptRecord(const CJXQDFLR_TBPRecord& record) {
  const RecordType type = record.TypeCode();
  const bool is_list = type == RecordType::kList;
  const int count = record.lines.Length();
  const Line &first = *block_.lines[record.lines.begin], &last = *block_.lines[record.lines.end - 1];
  if (type == RecordType::kTitle || !first.hasHeadingNumber || !first.isEmphasized) return true;
  if (count == 1) return is_list || type == RecordType::kContents || IsSegmentMostlyTitleLines();
  if (!is_list || count > 3 || last.endsWithSentenceMark || last.endsWithColon) return true;
  for (int i = record.lines.begin; i < record.lines.end; ++i) {
    if (!block_.lines[i]->isEmphasized) return true;
  }
  return IsSegmentMostlyTitleLines();
}

void CJXQDFLR_TBPTitleRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  int level = static_cast<const CJXQDFLR_TBPTitleRecord&>(record).outline_level;
  if (level == 0) level = AddToOutline(block_, *block_.lines[record.lines.begin]->element);
  elements.push_back(&PlainElementFromLines(block_, record.lines, HeadingLevelToStructType(level)));
}

}  // namespace layout
