// Decides which lines belong to the footnotes that were detected.

#include <algorithm>

#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/notes/notes.h"
#include "layout/processors/detection/notes/page_number_text.h"
#include "layout/processors/detection/notes/separator_lines.h"
#include "layout/processors/detection/notes/strokes.h"

namespace layout {
namespace {

// Asked both ways round, so that a short range lying within a tall one counts as level with it,
// whichever comes first.
bool AreLevel(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) {
  return FloatRangesOverlapByRatio(a, b, kNearlyAll) || FloatRangesOverlapByRatio(b, a, kNearlyAll);
}
// Ranges that do not meet intersect in an inverted range of negative length: 10 to 20 and 26 to 40
// give 26 to 20, so the gap is 6. Where they overlap, the gap is negative.
float GapBetween(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) { return -a.Intersection(b).Length(); }

// ---- Text in lines

struct TextPart {
  ElementList elements;
  CJXQDFLR_Rect box;
  CJXQDFLR_FloatRange band;  // that all its pieces have in common

  // The box grows while the band shrinks, so a line that is matched by its band does not drift up
  // or down as pieces at slightly different heights join it.
  void Add(const TextPart& other) {
    elements.insert(elements.end(), other.elements.begin(), other.elements.end());
    box.Union(other.box);
    band.Intersect(other.band);
  }
};
using TextParts = std::vector<TextPart>;

// Adds to the first part that is level and no further away.
void AddToParts(TextParts& parts, TextPart added, float widest_gap, bool by_box) {
  // The first match wins even if a later part is nearer, so the result depends on the order in
  // which the parts were added.
  const auto part = std::ranges::find_if(parts, [&](const TextPart& each) {
    return AreLevel(by_box ? each.box.Vertical() : each.band, added.box.Vertical()) &&
           GapBetween(each.box.Horizontal(), added.box.Horizontal()) <= widest_gap;
  });
  if (part == parts.end()) {
    parts.push_back(std::move(added));
  } else {
    part->Add(added);
  }
}

TextParts MergeRowFragments(const TextParts& fragments) {
  constexpr float kWidestGap = 16;  // points
  TextParts lines;
  for (const TextPart& fragment : fragments) AddToParts(lines, fragment, kWidestGap, /*by_box=*/false);
  return lines;
}

// Columns of about the same width, at about the same distance.
bool AreRegularColumns(const CJXQDFLR_RangeList& columns, const CJXQDFLR_Rect& whole) {
  constexpr float kWidthSpread = 0.4f, kOffsetSpread = 9;
  const float pitch = whole.Width() / static_cast<float>(columns.Count());
  // How far a column starts from where equal division puts it. Three columns in 60 to 360 have a
  // pitch of 100, so column 1 is expected at 160 and has an offset of 5 if it starts at 165.
  const auto offset = [&](int i) { return columns.At(i).lo - (static_cast<float>(i) * pitch + whole.left); };
  for (int i = 1; i < columns.Count(); ++i) {
    // Fails only when width and offset are both out of step: columns 100 and 150 wide still pass
    // if their offsets differ by no more than 9.
    const float width = columns.At(i).Length(), before = columns.At(i - 1).Length();
    if (std::abs(width - before) > kWidthSpread * std::min(width, before) &&
        std::abs(offset(i) - offset(i - 1)) > kOffsetSpread) {
      return false;
    }
  }
  return columns.Count() > 1;
}

TextParts SplitIntoLines(ElementSpan elements) {
  constexpr float kWordGap = 9.5f, kFlat = 15, kLow = 5;
  std::vector<ObjectPieces> objects = GroupByPageObject(elements);
  std::ranges::stable_sort(objects, std::greater(),
                           [](const ObjectPieces& object) { return object.box.left; });
  TextParts fragments;
  for (ObjectPieces& object : objects) {
    if (object.box.IsInvalid()) continue;
    AddToParts(fragments, {std::move(object.elements), object.box, object.box.Vertical()}, kWordGap,
               /*by_box=*/true);
  }
  CJXQDFLR_RangeList columns;
  // Flat fragments are dropped: 90 by 4 goes, 60 by 4 stays. The others get their full height back
  // as band, since the pass above narrowed it and the next one starts from whole fragments.
  std::erase_if(fragments, [&](TextPart& fragment) {
    const CJXQDFLR_Rect& box = fragment.box;
    if (box.Width() > kFlat * box.Height() && box.Height() < kLow) return true;
    fragment.band = box.Vertical();
    columns.InsertRange(box.Horizontal());
    return false;
  });
  if (!AreRegularColumns(columns, BoxOf(elements))) return MergeRowFragments(fragments);

  TextParts lines;
  // Merging goes on within one column at a time; otherwise text at the same height in neighbouring
  // columns could end up in one line.
  for (const CJXQDFLR_FloatRange& column : columns) {
    TextParts own;
    std::ranges::copy_if(fragments, std::back_inserter(own), [&](const TextPart& fragment) {
      return column.Contains(fragment.box.Horizontal());
    });
    std::ranges::move(MergeRowFragments(own), std::back_inserter(lines));
  }
  return lines;
}

// ---- Which separator a line stands under

bool StandsUnder(const CJXQDFLR_Rect& line, const CJXQDFLR_Rect& rule, const SeparatorLine* next_rule) {
  constexpr float kReach = 0.05f, kIndent = 0.7f, kSameColumn = 0.35f, kCovered = 0.4f;
  const CJXQDFLR_FloatRange along = line.Horizontal(), extent = rule.Horizontal();
  const auto cover = [](CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b, float ratio) {
    return FloatRangesOverlapByRatio(a, b, ratio) || FloatRangesOverlapByRatio(b, a, ratio);
  };
  // Heights grow upwards. Under a rule 200 long, a line may stand off sideways by 10, or by kClose
  // if that is more, and may start up to 140 from the rule's left end.
  if (GapBetween(along, extent) > std::max(kReach * extent.Length(), kClose) ||
      std::abs(along.lo - extent.lo) > kIndent * extent.Length() || line.bottom > rule.bottom ||
      line.top >= rule.top + rule.Height()) {
    return false;
  }
  // A line that is also below the next separator of the same column belongs to that one. Only the
  // separator that follows in the list is looked at, so their order matters.
  const bool is_under_next = next_rule && cover(next_rule->box.Horizontal(), extent, kSameColumn) &&
                             line.top < next_rule->box.top + next_rule->box.Height();
  return !is_under_next && cover(extent, along, kCovered);
}

// A line beside the last one is no page number.
bool IsPageNumberLine(const TextPart& line, const TextPart& before) {
  constexpr size_t kLongest = 5;
  if (line.box.Vertical().Intersection(before.box.Vertical()).IsValid() &&
      !line.box.Horizontal().Intersection(before.box.Horizontal()).IsValid()) {
    return false;
  }
  CJXQ_WideString text;
  for (const CJXQDFLR_ContentElement* element : line.elements) {
    if (element->IsText()) text += element->GetText();
  }
  return IsPageNumberText(text, kLongest);
}

// The lines right below each separator, up to a gap or a page number.
std::vector<ElementList> GroupFootnotes(ElementSpan elements, const CJXQDFLR_Rect& page) {
  constexpr float kLineGap = 1.6f;
  const std::vector<SeparatorLine> separators = FindSeparatorLines(elements, page);
  // Runs parallel to the separators. The first one that fits takes the line, and a line that fits
  // none is in no group.
  std::vector<TextParts> lines(separators.size());
  for (TextPart& line : SplitIntoLines(DivideAtSeparators(elements, separators).below)) {
    for (size_t i = 0; i < separators.size(); ++i) {
      if (!StandsUnder(line.box, separators[i].box,
                       i + 1 < separators.size() ? &separators[i + 1] : nullptr)) {
        continue;
      }
      lines[i].push_back(std::move(line));
      break;
    }
  }
  std::vector<ElementList> groups;
  for (TextParts& own : lines) {
    std::ranges::stable_sort(own, std::greater(), [](const TextPart& line) { return line.box.top; });
    ElementList group;
    for (size_t i = 0; i < own.size(); ++i) {
      if (i > 0 && (IsPageNumberLine(own[i], own[i - 1]) ||
                    std::abs(own[i - 1].box.bottom - own[i].box.top) >
                        std::max(own[i - 1].box.Height(), own[i].box.Height()) + kLineGap)) {
        break;
      }
      AppendElements(group, own[i].elements);
    }
    if (!group.empty()) groups.push_back(std::move(group));
  }
  return groups;
}

}  // namespace

// Groups are built from the separators first and matched with the detected boxes afterwards, so a
// box takes a group as a whole or not at all.
void CollectFootnotes(Claim& claim) {
  constexpr float kLowerHalf = 0.5f, kLowerQuarter = 0.25f, kTouches = 0.001f, kMostlySame = 0.5f;
  const CJXQDFLR_Rect& page = claim.page.box;
  // On a page from 0 to 800, a box is dropped when its top is above 400 or its bottom above 200.
  // This has to come before `members` is sized, as its indices are those of the boxes.
  std::erase_if(claim.boxes, [&](const CJXQDFLR_DetectedBox& box) {
    return box.rect.top > page.bottom + kLowerHalf * page.Height() ||
           box.rect.bottom - page.bottom > kLowerQuarter * page.Height();
  });
  if (claim.boxes.empty()) return;
  ElementList notes = TakeElements(claim.leaf.loose, [&](const CJXQDFLR_ContentElement& element) {
    return claim.candidates.contains(&element) && !IsPageBackground(element, page);
  });
  std::vector<ElementList> members(claim.boxes.size());
  std::unordered_set<const CJXQDFLR_ContentElement*> taken;
  for (const ElementList& group : GroupFootnotes(notes, page)) {
    const CJXQDFLR_Rect around = BoxOf(group);
    const auto box = std::ranges::find_if(claim.boxes, [&](const CJXQDFLR_DetectedBox& each) {
      // The shared area is measured against the box around both: a group of 3000 inside a box of
      // 4000 passes, as 3000 is more than 2000.
      const float common = IntersectionArea(each.rect, around);
      return common >= kTouches && common > kMostlySame * (each.rect.United(around).Area() + 1e-5f);
    });
    if (box == claim.boxes.end()) continue;
    AppendElements(members[box - claim.boxes.begin()], group);
    taken.insert(group.begin(), group.end());
  }
  // What no box claimed goes back to the loose elements, or the leaf would lose it.
  std::erase_if(notes, [&](const auto* element) { return taken.contains(element); });
  AppendElements(claim.leaf.loose, notes);
  for (ElementList& elements : members)
    claim.leaf.regions.push_back({Decoration::kFootNote, std::move(elements)});
}

}  // namespace layout
