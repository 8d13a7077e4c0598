/*
 * Gathers the characters of a block into lines, apart for horizontal and vertical ones.
 * GroupCharacterData() turns each box into the frame of its line, then GroupInOrder() goes through
 * the characters in the order given and compares each with the latest group alone. Lines that this
 * leaves in pieces are put together afterwards, where MayJoinGroups() decides and TakeFrom()
 * joins. A group keeps its boxes, painting indices and covered columns up to date as it grows, and
 * the checks lean on these.
 */
#include "layout/generators/text/char_groups.h"

#include <cstdlib>

#include "layout/basics/rect_checks.h"
#include "layout/elements/element_factory.h"
#include "layout/generators/text/line_merging.h"
#include "layout/generators/text/row_merging.h"

namespace layout {
namespace {

using Group = CJXQDFLR_TextCharDataGroup;

bool WerePaintedTogether(const CJXQDFLR_CharData& a, const CJXQDFLR_CharData& b) {
  const int first = a.element->GetPageObjectIndex(), second = b.element->GetPageObjectIndex();
  return first >= 0 && second >= 0 && std::abs(first - second) <= 1;
}

// Into the longer list, since a page may have thousands of words in a heap.
template <class List>
void Unite(List& list, List& other) {
  if (list.Count() < other.Count()) std::swap(list, other);
  for (const auto& range : other.Stored()) list.InsertRange(range);
}

// How many ranges there would be if both lists were one. Each pair that touches makes one less.
int CountUnited(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  const auto& [shorter, longer] =
      std::minmax(a, b, [](const auto& x, const auto& y) { return x.Count() < y.Count(); });
  // This relies on the ranges within one list being apart. With 1 to 3 and 5 to 6 in one list and
  // 3 to 5 in the other, the sum is 3, both ranges of the longer list touch 3 to 5, and 1 is left.
  int count = a.Count() + b.Count();
  for (const CJXQDFLR_IntRange& range : shorter.Stored()) {
    const std::span<const CJXQDFLR_IntRange> others = longer.Stored();
    const auto first = std::ranges::lower_bound(others, range.begin, {}, &CJXQDFLR_IntRange::end);
    const auto last = std::ranges::upper_bound(others, range.end, {}, &CJXQDFLR_IntRange::begin);
    count -= static_cast<int>(last - first);
  }
  return count;
}

// ---- Does the character belong to the line?

bool ContinuesPainting(const Group& group, const CJXQDFLR_CharData& datum, const GroupingFacts& facts) {
  // With no bridges at all this is false, and AcceptsOverlapping() then stops at its strict tests.
  return std::ranges::any_of(facts.bridges, [&](const CJXQDFLR_IntRangeSet* bridge) {
    return IndexJoinsRangeSet(*datum.element, group.content_indices, *bridge);
  });
}

// Ideographs all have one height, so their middles must agree.
bool IdeographStandsInLine(const Group& group, const CJXQDFLR_CharData& datum) {
  constexpr float kOffMiddle = 0.4f, kFullSize = 0.7f;
  const CJXQDFLR_Rect& line = group.GetBox();
  if (!datum.is_cjk || !group.has_only_cjk || !(datum.box.Height() > kFullSize * line.Height())) return true;
  return std::fabs(datum.box.Vertical().Center() - line.Vertical().Center()) <= kOffMiddle * line.Height();
}

// For one that shares rows with the line.
bool AcceptsOverlapping(const Group& group, const CJXQDFLR_CharData& datum, const GroupingFacts& facts) {
  constexpr Editions kAlignsIdeographs = kLiteOnly;
  const Edition edition = datum.element->GetVersion();
  const CJXQDFLR_Rect line = group.GetRowBox();
  if (kAlignsIdeographs[edition] && !IdeographStandsInLine(group, datum)) return false;
  if (group.content_indices.ContainsRange(CJXQDFLR_IntRange::At(datum.element->GetPageObjectIndex())))
    return true;
  if (SameRow(line, datum.box, 1.0f)) return true;
  // The looser tests below count only if the painting went on from the line.
  if (!ContinuesPainting(group, datum, facts)) return false;
  if (datum.is_dot_like || datum.IsLeaderRule() || SameRow(line, datum.box, 0.7f)) return true;

  // A subscript, or the letter behind one: the larger of the two comes first.
  const auto touches = [&](const CJXQDFLR_CharData& other) {
    return WerePaintedTogether(other, datum) && RectsNear(other.box, datum.box);
  };
  const auto neighbour = std::ranges::find_if(group.characters, touches);
  if (neighbour == group.characters.end()) return false;
  constexpr float kLarger = 1.6f;
  const auto is_larger = [&](float size, float other) {
    constexpr Editions kExactlyToo = kFullOnly;
    // Sizes 16 and 10 are exactly at the limit, which is enough in the full edition alone.
    return size > kLarger * other || (kExactlyToo[edition] && size == kLarger * other);
  };
  if (neighbour->box.left < datum.box.left) return is_larger(neighbour->font_size, datum.font_size);
  return datum.box.left < neighbour->box.left && is_larger(datum.font_size, neighbour->font_size);
}

// For one that stands above or below it: a tilde over a letter belongs to the letter's line.
bool AcceptsStacked(const Group& group, const CJXQDFLR_CharData& datum) {
  constexpr float kGap = 0.3f, kBoth = 1.8f;  // of the letter's height
  // Exactly one side must be tildes: two letters in separate rows are two lines.
  if (group.has_only_tildes == datum.is_tilde_like) return false;
  const CJXQDFLR_Rect& tilde = datum.is_tilde_like ? datum.box : group.GetBox();
  const CJXQDFLR_Rect& letter = datum.is_tilde_like ? group.GetBox() : datum.box;
  // When the tildes came first they lie above; when the letter did, it is the letter that reaches higher.
  if (!(group.GetBox().top > datum.box.top)) return false;
  // For a letter from 0 to 10 and a tilde from 12 to 14, the gap of 2 is below 3 and the extent of
  // 14 below 18, so they join. A tilde from 14 to 16 leaves a gap of 4 and fails.
  const CJXQDFLR_RangeList rows{letter.Vertical(), tilde.Vertical()};
  return rows.Count() == 2 && rows.GapAt(0).Length() < kGap * letter.Height() &&
         rows.Extent().Length() < kBoth * letter.Height();
}

// Whether one of the two is a large initial before the other's text.
bool PartedByInitial(const Group& group, const CJXQDFLR_CharData& datum, float reference_size) {
  const CJXQDFLR_CharData& head = group.characters.front();
  const bool group_is_first = group.GetBox().left < datum.box.left;
  const CJXQDFLR_CharData &initial = group_is_first ? head : datum, &text = group_is_first ? datum : head;
  // At a reference size of 10, a 30 is parted from a 10, but a 10 is not parted from a 4, as it is
  // no larger than usual text.
  return initial.font_size > 2 * text.font_size && initial.font_size > 1.5f * reference_size &&
         CrossExtentExceeds(initial.box, text.box);
}

std::vector<Group> GroupInOrder(std::span<const CJXQDFLR_CharData> characters, const GroupingFacts& facts) {
  std::vector<Group> groups;
  for (const CJXQDFLR_CharData& datum : characters) {
    const auto joins = [&](const Group& group) {
      const CJXQDFLR_FloatRange common = group.GetRowBox().Vertical().Intersection(datum.box.Vertical());
      return (common.IsValid() ? AcceptsOverlapping(group, datum, facts) : AcceptsStacked(group, datum)) &&
             !PartedByInitial(group, datum, facts.reference_size);
    };
    // Add() follows at once, so no group here is without a first character. Earlier groups are not
    // tried again: a line that was interrupted comes out as two, left for MayJoinGroups().
    if (groups.empty() || !joins(groups.back())) groups.emplace_back();
    groups.back().Add(datum);
  }
  return groups;
}

// ---- Are two groups one line?

// Whether the one that starts first is a large initial, which is then marked.
bool IsLargeInitialGroup(Group& a, Group& b, float reference_size) {
  const bool a_is_first = a.GetBox().left < b.GetBox().left;
  Group &initial = a_is_first ? a : b, &text = a_is_first ? b : a;
  if (initial.is_large_initial) return true;
  if (text.is_large_initial) return false;
  if (!CrossExtentExceeds(initial.GetBox(), text.GetBox()) ||
      !(initial.characters.front().font_size >= 1.5f * reference_size)) {
    return false;
  }
  // Text may reach a tenth of the width under the initial: for one from 0 to 20, text that starts
  // at 19 is still beside it, text that starts at 17 is not.
  const CJXQDFLR_FloatRange columns =
      initial.GetBox().Horizontal().Deflate(0, 0.1f * initial.GetBox().Width());
  initial.is_large_initial = !columns.Intersects(text.GetBox().Horizontal());
  return initial.is_large_initial;
}

bool MayJoinGroups(Group& a, Group& b, float reference_size) {
  constexpr float kAlike = 0.2f;
  const CJXQDFLR_Rect row = a.GetRowBox(), other_row = b.GetRowBox();
  if (!row.Vertical().Intersection(other_row.Vertical()).IsValid()) return false;
  // Asked before the rows are compared, since an initial can share a row with the first line of
  // its text and would be joined to it.
  if (IsLargeInitialGroup(a, b, reference_size)) return false;
  if (SameRow(other_row, row, 1.0f)) return true;

  // Two texts of one length that barely share a row are two lines.
  const float length = a.reading_ranges.TotalLength(), other_length = b.reading_ranges.TotalLength();
  // Lengths 100 and 85 differ by 15, less than 20, and stay apart; 100 and 30 go on to the next
  // test.
  if (std::fabs(length - other_length) < kAlike * std::max(length, other_length)) return false;
  // Indices 4 to 6 and 6 to 7 unite to one range and pass, while 4 to 6 and 8 to 9 stay two, more
  // than either had.
  if (CountUnited(a.content_indices, b.content_indices) >
      std::max(a.content_indices.Count(), b.content_indices.Count())) {
    return false;  // something else was painted between them
  }
  return SameRow(other_row, row, 0.9f);
}

}  // namespace

const CJXQDFLR_Rect& CJXQDFLR_TextCharDataGroup::GetBox() const {
  if (box_.IsEmpty()) {
    for (const CJXQDFLR_CharData& datum : characters) box_.Union(datum.box);
  }
  return box_;
}

void CJXQDFLR_TextCharDataGroup::Add(const CJXQDFLR_CharData& datum) {
  if (!datum.is_tilde_like) {
    // Tildes that came before the first letter enter the box here; row_box_ leaves them out.
    GetBox();
    box_.Union(datum.box);
    row_box_.Add(datum.box);
  }
  characters.push_back(datum);
  has_only_tildes &= datum.is_tilde_like;
  has_only_cjk &= datum.is_cjk;
  content_indices.InsertRange(CJXQDFLR_IntRange::At(datum.element->GetPageObjectIndex()));
  reading_ranges.InsertRange(datum.box.Horizontal());
}

void CJXQDFLR_TextCharDataGroup::TakeFrom(CJXQDFLR_TextCharDataGroup& other) {
  // Both boxes must be settled before the characters move, since GetBox() may still have to work
  // them out from these. Afterwards `other` is spent: its lists may have been swapped with the
  // ones here.
  GetBox();
  box_.Union(other.GetBox());
  row_box_.Add(other.row_box_);
  characters.insert(characters.end(), other.characters.begin(), other.characters.end());
  other.characters.clear();
  has_only_tildes &= other.has_only_tildes;
  has_only_cjk &= other.has_only_cjk;
  Unite(content_indices, other.content_indices);
  Unite(reading_ranges, other.reading_ranges);
}

PerAxis<std::vector<CJXQDFLR_TextCharDataGroup>> GroupCharacterData(std::vector<CJXQDFLR_CharData> characters,
                                                                    const GroupingFacts& facts) {
  PerAxis<std::vector<CJXQDFLR_CharData>> by_axis;
  for (CJXQDFLR_CharData& datum : characters) {
    // The frame has to be that of the line's own axis. Once turned, Horizontal() runs along the
    // line for both kinds, so the checks need no separate cases.
    const Axis axis = facts.block_axis == Axis::Y || datum.runs_down ? Axis::Y : Axis::X;
    datum.box = facts.frames[axis].Turn(datum.box);
    by_axis[axis].push_back(datum);
  }
  PerAxis<std::vector<Group>> groups;
  for (const Axis axis : base::kAxes) {
    groups[axis] = GroupInOrder(by_axis[axis], facts);
    MergeRowsUntilStable(
        groups[axis], [](const Group& group) { return group.GetBox(); },
        [&](Group& a, Group& b) { return MayJoinGroups(a, b, facts.reference_size); },
        [](Group& a, Group& b) { a.TakeFrom(b); });
  }
  return groups;
}

}  // namespace layout
