/*
 * Joins a table, list, code or contents record with the paragraph that serves as its caption.
 * Organize tries the longest such record from each line, lets FindCaption choose between the
 * paragraphs above and below, and puts a record over both into the same table, where it must beat
 * the score of one already there. BuildElements later has each part built by its own creator and
 * relies on the parts being in reading order.
 */
#include "layout/paragraph/organizers/caption_organizer.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/paragraph/types/line_elements.h"

namespace layout {
namespace {

using enum RecordType;

bool MayHaveCaption(const CJXQDFLR_TBPRecord& record) {
  switch (record.TypeCode()) {
    case kTextTable:
    case kList:
    case kCode:
    case kContents:
    case kListInContents:
      return true;
    default:
      return false;
  }
}

bool IsParagraph(const CJXQDFLR_TBPRecord& record) { return record.TypeCode() == kParagraph; }

// Of captions above and below, the closer one. One that overlaps is as close as can be.
bool TakesUpper(float gap_above, float gap_below) {
  // If both overlap, the smaller overlap wins and a tie goes to the upper one: -1 above and -3
  // below takes the upper.
  if (gap_above < 0 && gap_below < 0) return !(gap_below > gap_above);
  if (gap_above >= 0 && gap_below >= 0) return gap_above <= gap_below;
  // Only one gap is negative here. With 4 above and -1 below the lower caption is taken.
  return gap_above <= 0;
}

}  // namespace

CJXQDFLR_TBPRecord* CJXQDFLR_TBPCaptionOrganizer::FindCaption(const RecordTable& records,
                                                              const CJXQDFLR_TBPRecord& main) const {
  constexpr float kFar = 7;  // mean line gaps
  CJXQDFLR_TBPRecord* above = records.LongestUpTo(main.lines.begin, IsParagraph);
  if (above) {
    const CJXQDFLR_StatisticLine& first = *block_.lines[above->lines.begin];
    // The keyword must be on the first line of the longest paragraph that ends here; shorter
    // paragraphs are not tried instead.
    if (!first.has_caption_keyword || first.is_caption_number_line) above = nullptr;
  }
  CJXQDFLR_TBPRecord* below = records.LongestFrom(main.lines.end, IsParagraph);
  const bool is_named_above = main.TypeCode() == kList || main.TypeCode() == kContents;
  // Lists and contents take a caption from above only. For the others the limit of distance
  // applies just below: with a mean gap of 3, a paragraph more than 21 away is dropped.
  if (below && (is_named_above || !block_.lines[below->lines.begin]->has_caption_keyword ||
                block_.LineGapBefore(below->lines.begin) > kFar * block_.block_mean_line_gap)) {
    below = nullptr;
  }
  if (!above || !below) return above ? above : below;
  return TakesUpper(block_.LineGapBefore(main.lines.begin), block_.LineGapBefore(below->lines.begin)) ? above
                                                                                                      : below;
}

void CJXQDFLR_TBPCaptionOrganizer::Organize(RecordTable& records) {
  for (int i = 0; i < records.LineCount(); ++i) {
    CJXQDFLR_TBPRecord* main = records.LongestFrom(i, MayHaveCaption);
    CJXQDFLR_TBPRecord* caption = main ? FindCaption(records, *main) : nullptr;
    if (!caption) continue;
    CJXQDFLR_IntRange lines = caption->lines;
    lines.Union(main->lines);
    const auto record = MakeCounted<CJXQDFLR_TBPCaptionOrganizerRecord>(*this, lines);
    record->parts = {RecordRef(caption), RecordRef(main)};
    // BuildElements recognises a caption above by its coming first, so the parts have to follow
    // the order of their lines.
    if (main->lines.begin < caption->lines.begin) std::swap(record->parts[0], record->parts[1]);
    std::vector<int> levels;
    record->CollectEvidence(levels);
    record->score = CombineEvidenceScore(levels, lines.Length(), block_.StateGetItemCount());
    const CJXQDFLR_TBPRecord* other = records.Find(lines);
    // On equal scores the record already in the table stays.
    if (!other || record->score > other->score) records.Set(lines, record);
  }
}

void CJXQDFLR_TBPCaptionOrganizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  StructureList parts;
  for (const RecordRef& part : static_cast<const CJXQDFLR_TBPCaptionOrganizerRecord&>(record).parts) {
    StructureList built;
    part->creator.BuildElements(*part, built);
    CJXQDFLR_StructureElement* element = UniteElements(built);
    if (!element) continue;
    if (IsParagraph(*part)) element->SetType(StructureType::kCaption);
    const bool takes_caption = element->Is(StructureType::kContents) || element->Is(StructureType::kList);
    // Only a caption built before its list or contents moves inside, as the first child. It is
    // then taken off the parts, or it would appear twice in the tree. Tables and code keep theirs
    // beside them.
    if (takes_caption && !parts.empty() && parts.back()->Is(StructureType::kCaption)) {
      StructureList children = {parts.back()};
      children.insert(children.end(), MainChildren(*element).begin(), MainChildren(*element).end());
      StoreChildren(*element, std::move(children));
      parts.pop_back();
    }
    parts.push_back(element);
  }
  elements.insert(elements.end(), parts.begin(), parts.end());
}

}  // namespace layout
