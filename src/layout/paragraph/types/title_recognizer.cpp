/*
 * Recognises headings, either because the outline names the lines or because they are emphasized,
 * numbered and pass a row of vetoes. CreateRecord asks for the outline level first; a level above
 * 0 skips the vetoes and the limit of two lines. AcceptRecord works the other way round and turns
 * down records of other recognisers on lines that look like a heading. BuildElements takes the
 * heading type from the outline level or, failing that, from the font size.
 */
#include "layout/paragraph/types/title_recognizer.h"

#include "layout/elements/document_outline.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/paragraph/types/line_elements.h"
#include "layout/paragraph/types/outline_level.h"
#include "layout/paragraph/types/range_rules.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

float ShareOfBlock(const RangeFacts& range, const Line& line) {
  return line.bbox.Width() / range.block.block_rect.Width();
}

// Whether the second line is the rest of a long heading: its last word, or as much as did not fit on the
// first line while other text follows.
bool IsRestOfHeading(const RangeFacts& range, int index) {
  // In a block 400 wide, a second line of 30 (0.075) under a first line of 340 (0.85) counts as
  // the last word of the heading, whatever its style.
  constexpr float kTail = 0.1f, kFull = 0.8f;  // of the block
  if (index != range.lines.begin + 1) return false;
  const Line &first = range.First(), &line = range.At(index);
  if (ShareOfBlock(range, line) < kTail && ShareOfBlock(range, first) > kFull) return true;
  const Line* next = range.block.StateGetItem(index + 1);
  // An emphasized line without a number that follows speaks for a run of emphasized text rather
  // than for a heading that ends here.
  const bool goes_on = next && next->is_emphasized && !next->has_heading_number;
  // The break must have been forced: if the first line had room for more of this one, the two are
  // separate.
  return line.same_style_as_previous && !line.HasLabels() && !goes_on && !first.HasRoomFor(line);
}

// One number a heading: "2 Results" above "2.1 Books" are two of them.
bool IsPartOfHeading(const RangeFacts& range, int index) {
  // The first line must bring the number, and a later one must continue it.
  return index == range.lines.begin ? range.First().has_heading_number : IsRestOfHeading(range, index);
}

// Whether the outline leaves out most of the headings that look like this line. Many files have a bookmark or
// two that say nothing of the others.
bool OutlineNamesFewLike(const Block& block, const Line& heading) {
  // Lines of the block count as alike when they are emphasized, numbered and of nearly the same
  // size. With two of five named the outline is held to be sparse, with three of five it is not;
  // without any such line the answer is false.
  constexpr float kSameSize = 0.5f;  // points
  int named = 0, alike = 0;
  for (const auto& line : block.lines) {
    if (!line->is_emphasized || !line->has_heading_number ||
        !FloatNearlyEqual(line->font_size, heading.font_size, kSameSize))
      continue;
    ++alike;
    named += line->element->GetOutlineLevel() > 0;
  }
  return alike > 0 && 2 * named <= alike;
}

// ---- Vetoes on headings that the outline does not name

bool OutlineNamesHeadings(const RangeFacts& range) {
  // Serves lines to which the outline gives no level. If it names most headings of their look, its
  // silence means that they are none; if it names few, its silence says nothing. The lock is
  // released before the lines are counted.
  CJXQDFLR_OutlineData* outline = OutlineOf(range.block);
  if (!outline) return false;
  {
    const std::lock_guard lock(outline->mutex);
    if (!outline->HasOutlines()) return false;
  }
  return !OutlineNamesFewLike(range.block, range.First());
}

// One failing line is enough, be it for lack of emphasis, for being a list of numbers or for not
// belonging to the same heading.
bool HasPlainLine(const RangeFacts& range) {
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    if (!line.is_emphasized || line.is_number_list || !IsPartOfHeading(range, i)) return true;
  }
  return false;
}

// The ancestors of the first line stand for those of the whole range.
bool IsInCellOrDecoration(const RangeFacts& range) {
  return FindAncestorIf(*range.First().element, [](const CJXQDFLR_StructureElement& element) {
    return element.Is(StructureType::kDecoration) || IsTableCell(element);
  });
}

// "1: text" in small print.
bool IsSmallLabel(const RangeFacts& range) {
  // Applies when the line is the whole block. The colon may follow one or two characters, as in
  // "1: text" or "12: text"; a text of fewer than 7 characters needs none.
  const Line& line = range.First();
  return range.IsWholeBlock() && range.Count() == 1 && line.line_height < 10 &&
         (line.text.size() < 7 || line.colon_index == 1 || line.colon_index == 2);
}

// A leader is proof by itself. A line merely marked as a contents entry needs support: a wide gap
// within it, above 36 for a line height of 12, or a contents title further up.
bool IsContentsLine(const RangeFacts& range) {
  const Block& block = range.block;
  if (block.region_kind == RegionKind::kHeaderOrFooter) return false;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    if (line.has_leader) return true;
    if (!line.is_contents_entry && !line.is_known_contents_entry) continue;
    if (line.ink_ranges.GapCount() > 0 &&
        line.ink_ranges.ExtremeGap(Extreme::kLargest) > 3 * line.line_height)
      return true;
    // Starts at the segment and not at the range, as the title usually stands before the lines in
    // question. At() takes indices of the block, so this is allowed.
    for (int k = block.segment_lines.begin; k < i; ++k) {
      if (range.At(k).is_contents_title) return true;
    }
  }
  return false;
}

constexpr RangeVeto kTitleVetoes[] = {
    {"heading: a plain line", HasPlainLine},
    {"heading: a sentence", [](const RangeFacts& range) { return IsLongSentence(range.block, range.lines); }},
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
    {"heading: a caption", [](const RangeFacts& range) { return range.Any(&Line::has_caption_number); }},
    {"heading: a line of contents", IsContentsLine},
};

// The count is tested first, so longer ranges do not go through the vetoes.
bool IsTitleLines(const RangeFacts& range) {
  return range.Count() <= 2 && !AnyOf(*range.block.context, kTitleVetoes, range);
}

bool IsNumbered(const RangeFacts& range) {
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    if (!IsPartOfHeading(range, i)) return false;
  }
  return true;
}

// The two signs may come from different lines of the range.
bool LooksLikeContents(const RangeFacts& range) {
  return range.Any([](const Line& line) {
    return line.element->marks.outline_flag != 0;
  }) && range.Any([](const Line& line) { return line.is_contents_entry || line.has_leader || line.is_link; });
}

}  // namespace

RecordRef CJXQDFLR_TBPTitleRecognizer::CreateRecord(CJXQDFLR_IntRange lines) {
  if (!lines.HasLength()) return nullptr;
  facts_.Measure(lines);
  const int level = GetRangeOutlineLevel(block_, lines);
  // A printed list of figures names their captions.
  const auto is_listed_caption = [](const Line& line) {
    return line.has_caption_number && line.element->marks.outline_flag != 0;
  };
  // Captions with an outline mark are refused even though the outline gives them a level.
  if (level > 0 && facts_.Any(is_listed_caption)) return nullptr;
  // From two lines on, a longer range can be a heading by its outline level alone, since
  // IsTitleLines takes two lines at most. Without a marked line up to the end of the segment there
  // is nothing left to find.
  gives_up_ = lines.Length() >= 2 && block_.NoOutlineLines({lines.begin, block_.segment_lines.end});
  if (level <= 0 && !(IsTitleLines(facts_) && IsNumbered(facts_))) return nullptr;

  const auto record = MakeCounted<CJXQDFLR_TBPTitleRecord>(*this, lines);
  record->outline_level = level;
  record->has_styled_lines = level > 0 && LooksLikeContents(facts_);
  constexpr int kLevels[] = {kStrongestEvidence};
  // A level from the outline gives the full score, unless the lines also look like a table of
  // contents; then they are scored like headings found by their number.
  const bool is_sure = level > 0 && !record->has_styled_lines;
  record->score = is_sure ? 1 : CombineEvidenceScore(kLevels, lines.Length(), block_.StateGetItemCount());
  return record;
}

// The limit is rounded down: of ten lines nine must be emphasized, of three lines two.
bool CJXQDFLR_TBPTitleRecognizer::IsSegmentMostlyTitleLines() const {
  constexpr float kMost = 0.95f;
  const CJXQDFLR_IntRange segment = block_.segment_lines;
  int emphasized = 0;
  for (int i = segment.begin; i < segment.end; ++i) emphasized += block_.lines[i]->is_emphasized;
  return emphasized >= static_cast<int>(kMost * static_cast<float>(segment.Length()));
}

// Objects only where the first line is numbered and emphasized and the lines are no long sentence.
// In a segment that is emphasized almost throughout, emphasis does not set a heading apart, so the
// other record may stand there.
bool CJXQDFLR_TBPTitleRecognizer::AcceptRecord(const CJXQDFLR_TBPRecord& record) {
  const RecordType type = record.TypeCode();
  const bool is_list = type == RecordType::kList;
  const int count = record.lines.Length();
  const Line &first = *block_.lines[record.lines.begin], &last = *block_.lines[record.lines.end - 1];
  if (type == RecordType::kTitle || !first.has_heading_number || !first.is_emphasized ||
      IsLongSentence(block_, record.lines)) {
    return true;
  }
  if (count == 1) return is_list || type == RecordType::kContents || IsSegmentMostlyTitleLines();
  // What remains is a list of two or three lines without a closing mark or colon. If all its lines
  // are emphasized, it may be a heading taken for a list.
  if (!is_list || count > 3 || last.ends_with_sentence_mark || last.ends_with_colon) return true;
  for (int i = record.lines.begin; i < record.lines.end; ++i) {
    if (!block_.lines[i]->is_emphasized) return true;
  }
  return IsSegmentMostlyTitleLines();
}

void CJXQDFLR_TBPTitleRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  // The cast is unchecked and relies on being given a record that this recogniser has made.
  const int level = static_cast<const CJXQDFLR_TBPTitleRecord&>(record).outline_level;
  const Line& first = *block_.lines[record.lines.begin];
  const DocumentMemory* memory = block_.context->options.memory;
  const std::optional<float> size = MeanFontSize(*first.element);
  // A sparse outline is not followed even for a line that it names, so that headings of one look
  // get their type by the same measure, the font size.
  const StructureType type = level > 0 && !OutlineNamesFewLike(block_, first)
                                 ? HeadingOfOutline(memory, size, level)
                                 : HeadingOfSize(memory, size);
  elements.push_back(&PlainElementFromLines(block_, record.lines, type));
}

}  // namespace layout
