/*
 * Decides whether a range of lines is, as a whole, one heading of the document's outline, and on
 * which level. GetRangeOutlineLevel first rules out ranges without marked lines, then trusts the
 * links that the lines share, and compares the text with a title when the lines are not all marked
 * alike. The mutex is held just while the outline is asked whether it has entries; levels, links
 * and titles are read from the elements of the lines.
 */
#include "layout/paragraph/types/outline_level.h"

#include "layout/elements/document_outline.h"
#include "layout/framework/document_memory.h"

namespace layout {
namespace {

using Block = CJXQDFLR_TextBlockProcessorState;

// Nothing when the lines do not all belong to entries of one level.
std::optional<std::vector<std::vector<LinkEntry>>> EntriesOfLines(const Block& block,
                                                                  CJXQDFLR_IntRange lines) {
  // Holds one list of links per line, in line order. The level of the first line sets the measure
  // for the others, so the range must not be empty.
  std::vector<std::vector<LinkEntry>> entries;
  const int level = block.lines[lines.begin]->element->GetOutlineLevel();
  for (int i = lines.begin; i < lines.end; ++i) {
    const CJXQDFLR_StructureElement& line = *block.lines[i]->element;
    if (line.GetOutlineLevel() <= 0 || line.GetOutlineLevel() != level) return std::nullopt;
    entries.push_back(line.GetOutlineLinks());
    if (entries.back().empty()) return std::nullopt;
  }
  return entries;
}

// Tries the links of the first line in turn: {A, B}, {B} and {B, C} share B, while {A} and {B}
// share nothing. There must be at least one list.
bool ShareOne(const std::vector<std::vector<LinkEntry>>& entries) {
  return std::ranges::any_of(entries.front(), [&](const LinkEntry& entry) {
    return std::ranges::all_of(
        entries, [&](const auto& of_line) { return std::ranges::find(of_line, entry) != of_line.end(); });
  });
}

// The largest gap between the lines may be half their mean height: with three lines of height 10,
// a gap of 5 passes and one of 6 does not.
bool AreOneBlock(const Block& block, CJXQDFLR_IntRange lines) {
  CJXQDFLR_RangeList extents;
  float sum = 0;
  for (int i = lines.begin; i < lines.end; ++i) {
    const CJXQDFLR_FloatRange extent = block.frame.Across(block.lines[i]->bbox);
    extents.InsertRange(extent);
    sum += extent.Length();
  }
  return extents.GapCount() == 0 ||
         extents.ExtremeGap(Extreme::kLargest) <= 0.5f * sum / static_cast<float>(lines.Length());
}

}  // namespace

CJXQDFLR_OutlineData* OutlineOf(const Block& block) {
  const DocumentMemory* memory = block.context->options.memory;
  return memory ? memory->outline.get() : nullptr;
}

int GetRangeOutlineLevel(const Block& block, CJXQDFLR_IntRange lines) {
  constexpr size_t kShortestTitle = 30;
  CJXQDFLR_OutlineData* outline = OutlineOf(block);
  if (!outline || !lines.HasLength()) return 0;
  // Most ranges are settled without a look at the outline.
  if (block.NoOutlineLines(lines)) return 0;
  {
    const std::lock_guard lock(outline->mutex);
    if (!outline->HasOutlines()) return 0;
  }
  if (lines.Length() == 1) return block.lines[lines.begin]->element->GetOutlineLevel();
  // Once all lines carry links of one level, the links decide alone. Neighbouring headings of the
  // same level without a common link give 0 here and never reach the comparison of texts.
  if (const auto entries = EntriesOfLines(block, lines)) {
    return ShareOne(*entries) ? block.lines[lines.begin]->element->GetOutlineLevel() : 0;
  }

  // A long title may have been found by its first line only.
  const CJXQDFLR_StructureElement* marked = nullptr;
  CJXQ_WideString text;
  for (int i = lines.begin; i < lines.end; ++i) {
    if (!marked && block.lines[i]->element->GetOutlineLevel() > 0) marked = block.lines[i]->element;
    text += block.lines[i]->text;
  }
  const std::span<const CJXQ_WideString> titles = marked->GetOutlineTitles();
  const bool is_heading = !titles.empty() && titles.front().size() >= kShortestTitle &&
                          IsTextNearlyEqual(titles.front(), text) && AreOneBlock(block, lines);
  return is_heading ? marked->GetOutlineLevel() : 0;
}

// Texts of equal length are compared place by place; otherwise the shorter one must be contained
// in the longer one, in order but with gaps. The swap makes the result the same for both orders of
// the arguments. Of 40 characters, 39 that agree are enough and 37 are not.
bool IsTextNearlyEqual(std::u16string_view a, std::u16string_view b) {
  constexpr size_t kTooShort = 4;
  constexpr float kMost = 0.95f;
  if (a.size() > b.size()) std::swap(a, b);
  if (a.size() <= kTooShort) return false;
  size_t same = 0;
  if (a.size() == b.size()) {
    for (size_t i = 0; i < a.size(); ++i) same += a[i] == b[i];
  } else {
    // The longer text has all characters of the shorter one, in order.
    for (const char16_t c : b) same += same < a.size() && a[same] == c;
    // When all of the shorter text was found, `same` is its length, so the last test compares the
    // two lengths.
    if (same < a.size()) return false;
  }
  return static_cast<float>(same) > kMost * static_cast<float>(b.size());
}

}  // namespace layout
