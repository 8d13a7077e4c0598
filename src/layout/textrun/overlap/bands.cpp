// Sorts text that overlaps into rows above each other.

#include <numeric>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/textrun/overlap/overlap_group.h"

namespace layout {
namespace {

// A mark that must not draw the words beside it into its column.
constexpr std::u16string_view kPunctuationApart =
    u",.:;?!-()[]{}'…。？！，、；：‘’“”（）〔〕【】—–．《》〈〉";

// Holds the box that PartitionOverlapGroup has measured, so that forming groups need not measure
// the element again. The element is borrowed, not owned.
struct Part {
  IJXQDFLR_Element* element;
  CJXQDFLR_Rect box;
};

CJXQDFLR_Rect PartBox(const IJXQDFLR_Element& element, const ReadingFrame& frame) {
  return BoxOf(element, frame, Measure::kFontClipped);
}

// One short side is enough: a box of 40 by 2 is thin, and so is one of 2 by 9.
bool IsThin(const CJXQDFLR_Rect& box) { return box.Width() < 2.5f || box.Height() < 2.5f; }

// Of what stands for its text: its own, or that of a run that consists of one element.
CJXQ_WideString TextOfPart(const IJXQDFLR_Element& element) {
  if (const CJXQDFLR_ContentElement* content = element.AsContentElement()) return content->GetText();
  const CJXQDFLR_StructureElement& structure = *element.AsStructureElement();
  // The size is tested before the first element is read. A run of no element or of several gives
  // an empty string, which StartsGroup does not take for a mark.
  const bool is_single = structure.Is(StructureType::kSpan) && Content(structure).size() == 1;
  return is_single ? Content(structure)[0]->GetText() : CJXQ_WideString();
}

// Lets Joins recognize a thin item that repeats the one before it. Two content elements are
// compared directly, two structures must also be of the same type, and a pair of one and the other
// is not the same.
bool CarrySameText(const IJXQDFLR_Element& a, const IJXQDFLR_Element& b) {
  if (const CJXQDFLR_ContentElement* first = a.AsContentElement(), *second = b.AsContentElement();
      first && second) {
    return first->IsText() && second->IsText() && first->GetText() == second->GetText();
  }
  const CJXQDFLR_StructureElement *first = a.AsStructureElement(), *second = b.AsStructureElement();
  if (!first || !second || first->GetType() != second->GetType()) return false;
  const auto text_of = [](const CJXQDFLR_StructureElement& element) {
    // Without a part list such a structure goes on to the test below, is no span there, and so
    // ends with an empty string.
    if (element.Is(StructureType::kActualText) && element.FindPartList()) {
      return element.FindPartList()->CollectEntryTexts();
    }
    const bool is_text = element.Is(StructureType::kSpan) &&
                         element.GetContentsKind() == ContentsKind::kTextRun &&
                         std::ranges::all_of(Content(element), &CJXQDFLR_ContentElement::IsText);
    return is_text ? TextOf(Content(element)) : CJXQ_WideString();
  };
  const CJXQ_WideString text = text_of(*first);
  // Empty stands for "nothing to compare". Without this test two runs that hold no text would
  // count as equal.
  return !text.empty() && text == text_of(*second);
}

// What stands by itself in any case: links, figures, clusters and the like, and text whose scripts have
// passes of their own.
bool StandsAlone(const IJXQDFLR_Element& element, LineTraits traits) {
  // The script tests are made just for lines whose traits announce such scripts; elsewhere text is
  // left to the partitioner.
  const bool has_scripts = traits & (kRightToLeft | kClusterScripts);
  if (const CJXQDFLR_ContentElement* content = element.AsContentElement()) {
    return has_scripts && content->IsText() &&
           (IsThaiElement(*content) || IsMostlyArabicElement(*content) || IsMostlyHebrewElement(*content));
  }
  const CJXQDFLR_StructureElement& structure = *element.AsStructureElement();
  switch (structure.GetType()) {
    case StructureType::kLink:
    case StructureType::kAnnotation:
    case StructureType::kEmphasisMarks:
    case StructureType::kCluster:
    case StructureType::kFigure:
    case StructureType::kFormula:
    case StructureType::kDecoration:
      return true;
    case StructureType::kSpan:
      return has_scripts && (IsThaiTextBlock(structure) || IsArabicTextBlock(structure));
    default:
      return false;
  }
}

// ---- Which part joins the one before it

class Partitioner {
 public:
  Partitioner(const ReadingFrame& frame, DivideInto partition) : frame_(frame), partition_(partition) {}

  // Makes one pass and compares a part with the last group alone, whose box grows with each part
  // it takes. The parts must therefore come sorted along the dividing axis. With a height of 10,
  // extents of 0-10, 5-20 and 30-40 give two groups, 0-20 and 30-40.
  std::vector<OverlapGroup> GroupOverlapping(const std::vector<Part>& parts) const {
    std::vector<OverlapGroup> groups;
    groups.reserve(parts.size());
    for (const auto& [element, box] : parts) {
      if (groups.empty() || StartsGroup(*element) || !Joins(*element, box, groups.back())) {
        groups.emplace_back(*element, box);
      } else {
        groups.back().items.push_back(element);
        groups.back().rect.Union(box);
      }
    }
    return groups;
  }

  // Each group takes those before it, as long as they follow closely.
  std::vector<OverlapGroup> MergeNeighbours(std::vector<OverlapGroup> groups) const {
    std::vector<OverlapGroup> merged;
    merged.reserve(groups.size());
    while (!groups.empty()) {
      OverlapGroup group = std::move(groups.back());
      groups.pop_back();
      // Decided once, before the group takes in others, and not again while it grows. A group that
      // begins with a structure element, or a column that is layered already, stays as it is.
      if (group.items.front()->AsContentElement() && !(IsColumns() && IsLayered(group))) {
        while (!groups.empty() && Follows(group, groups.back())) {
          // The absorbed items go behind those already there, so groups A, B and C that become one
          // list their items as C, B, A. AreSmallMarksInRow relies on this.
          group.items.insert(group.items.end(), groups.back().items.begin(), groups.back().items.end());
          group.rect.Union(groups.back().rect);
          groups.pop_back();
        }
      }
      merged.push_back(std::move(group));
    }
    // The groups were taken from the back, so turning them round restores the order of the input.
    std::ranges::reverse(merged);
    return merged;
  }

 private:
  bool IsColumns() const { return partition_ == DivideInto::kColumns; }
  // Extents on the axis by which the items are parted, and on the other.
  CJXQDFLR_FloatRange Extent(const CJXQDFLR_Rect& box) const {
    return IsColumns() ? frame_.Along(box) : frame_.Across(box);
  }
  CJXQDFLR_FloatRange OtherExtent(const CJXQDFLR_Rect& box) const {
    return IsColumns() ? frame_.Across(box) : frame_.Along(box);
  }

  // Such a mark opens a column even where it overlaps the one before. Parts after it may still
  // join it, and MergeNeighbours may still unite it with its neighbours.
  bool StartsGroup(const IJXQDFLR_Element& element) const {
    if (!IsColumns()) return false;
    const CJXQ_WideString text = TextOfPart(element);
    return text.size() == 1 && kPunctuationApart.find(text[0]) != kPunctuationApart.npos;
  }

  // How far boxes may overlap by chance.
  float Tolerance(const CJXQDFLR_Rect& box) const {
    // A word of 40 by 10 tolerates min(10, 3) = 3, a letter of 6 by 10 min(1.5, 3) = 1.5.
    return std::min(0.25f * frame_.Along(box).Length(), 0.3f * frame_.Across(box).Length());
  }

  bool Joins(const IJXQDFLR_Element& element, const CJXQDFLR_Rect& box, const OverlapGroup& group) const {
    const float own = Tolerance(box), others = Tolerance(group.rect);
    // For columns, a dot or thin box beside an ordinary one needs the larger tolerance. A dot of 2
    // by 2 tolerates 0.5 and a word of 40 by 10 tolerates 3; the dot cannot overlap by more than
    // its width of 2, so it gets a column of its own.
    const bool is_odd_pair =
        IsColumns() && (box.IsDotLike() != group.rect.IsDotLike() || IsThin(box) != IsThin(group.rect));
    const float tolerance = is_odd_pair ? std::max(own, others) : std::min(own, others);
    const CJXQDFLR_FloatRange common = Extent(box).Intersection(Extent(group.rect));
    if (common.HasLength() && common.Length() > tolerance) {
      // For a sliver the tolerance says little, so it must also share a fifth of the shorter
      // extent.
      return !IsSliver(box, group.rect) || SharesMuch(Extent(box), Extent(group.rect));
    }
    // Without enough overlap a part can still join as a repeated sliver: the boxes must nearly
    // agree on the other axis, and the text must equal that of the group's last item.
    return IsSliver(box, group.rect) && CoversMost(OtherExtent(box), OtherExtent(group.rect)) &&
           CarrySameText(*group.items.back(), element);
  }

  static bool IsSliver(const CJXQDFLR_Rect& box) {
    constexpr float kLongerThanThick = 5;
    return box.ShortSide() < thickest::kSlenderRule && box.LongSide() > kLongerThanThick * box.ShortSide();
  }
  static bool IsSliver(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) { return IsSliver(a) || IsSliver(b); }
  static bool SharesMuch(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) {
    return !(a.Intersection(b).Length() < 0.2f * std::min(a.Length(), b.Length()));
  }
  // Measured against the longer of the two: 0-8 covers most of 0-10, as 8 > 7.5, but 0-7 does not.
  static bool CoversMost(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) {
    return a.Intersection(b).Length() > 0.75f * std::max(a.Length(), b.Length());
  }

  // Whether a column holds things in several rows or over each other, rather than one word after the other.
  bool IsLayered(const OverlapGroup& group) const {
    constexpr float kCoveredTwice = 1.39f;
    if (group.items.size() < 2) return false;
    const bool is_content = group.items.front()->AsContentElement();
    CJXQDFLR_IntRangeSet rows;
    CJXQDFLR_FloatRange all;
    float sum = 0;
    for (const IJXQDFLR_Element* item : group.items) {
      const CJXQDFLR_Rect box = PartBox(*item, frame_);
      rows.Insert(RowOf(frame_.Across(box)));
      // A second row settles it, and so does a mixture of content and structure elements; the
      // widths then no longer matter.
      if (rows.Count() > 1 || (item->AsContentElement() != nullptr) != is_content) return true;
      sum += frame_.Along(box).Length();
      all.Union(frame_.Along(box));
    }
    // Words side by side at 0-20 and 20-40 sum to 40 over a length of 40 and are not layered. Two
    // words that both lie at 0-20 sum to 40 over 20, which is more than 27.8, and are.
    return sum > kCoveredTwice * (all.IsValid() ? all.Length() : 0);
  }

  // The core of the height in whole units.
  static CJXQDFLR_IntRange RowOf(CJXQDFLR_FloatRange across) {
    constexpr float kMargin = 0.1f;
    if (!across.IsValid()) return {};
    // Taking a tenth off both ends keeps rows apart that just touch: 50-60 becomes 51-59, and
    // 59-69 becomes 60-68.
    const CJXQDFLR_FloatRange core = across.Deflate(kMargin * across.Length(), kMargin * across.Length());
    const CJXQDFLR_IntRange row{base::ToIntClamped(std::ceil(core.lo)),
                                base::ToIntClamped(std::floor(core.hi))};
    // Low boxes may hold no whole unit: 50-51 shrinks to 50.1-50.9, which rounds to 51 and 50, so
    // the row at 50 stands for it.
    return row.HasLength() ? row : CJXQDFLR_IntRange::At(base::ToIntClamped(across.lo));
  }

  // Whether what stands before a group is near enough to be one with it.
  bool Follows(const OverlapGroup& group, const OverlapGroup& before) const {
    constexpr float kSmallGap = 0.39f;  // of the height
    if (!before.items.front()->AsContentElement()) return false;
    if (IsColumns() ? IsLayered(before) ||
                          !OverlapAcrossLinesByRatio(group.rect, before.rect, frame_.orientation(), 1)
                    : !MayMergeRows(group.rect, before.rect)) {
      return false;
    }
    const CJXQDFLR_FloatRange extent = Extent(group.rect), other = Extent(before.rect);
    // The second form serves groups whose coordinates fall in reading order. For extents that
    // overlap it is negative and passes the test below: 30-50 and 0-32 give 0 - 50 = -50. With
    // 0-27 the gap is 3, which a height of 10 allows, as 3 < 3.9.
    const float gap = extent.lo >= other.hi ? extent.lo - other.hi : other.lo - extent.hi;
    return gap < kSmallGap * frame_.Across(group.rect).Length() || AreSmallMarksInRow(group, before, gap);
  }

  // Rows that overlap are one; of those apart, only such as do not stand above each other.
  bool MayMergeRows(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) const {
    if (frame_.Across(a).Intersects(frame_.Across(b))) return true;
    const CJXQDFLR_FloatRange along = frame_.Along(a), other = frame_.Along(b);
    const CJXQDFLR_FloatRange common = along.Intersection(other);
    if (common.HasLength()) return false;
    // Boxes that merely touch, such as 0-20 and 20-40, stand beside each other. A box without
    // width at 10 lies inside 0-20, so it counts as standing above or below it.
    return !common.IsValid() || (along.HasLength() && other.HasLength());
  }

  // The dots of a leader may stand further apart.
  bool AreSmallMarksInRow(const OverlapGroup& group, const OverlapGroup& before, float gap) const {
    // The item at the back comes from the group absorbed last, the nearest to `before`. The box
    // around a whole row of dots would be too long to compare.
    const CJXQDFLR_Rect last = PartBox(*group.items.back(), frame_);
    return last.IsDotLike() && before.rect.IsDotLike() &&
           gap < 2 * std::min(Extent(last).Length(), Extent(before.rect).Length()) &&
           OtherExtent(group.rect).Intersection(OtherExtent(before.rect)).Length() >
               0.8f * std::max(OtherExtent(last).Length(), OtherExtent(before.rect).Length());
  }

  // Kept by reference, so the frame must outlive the partitioner.
  const ReadingFrame& frame_;
  const DivideInto partition_;
};

}  // namespace

// Sorts its own copy of the items. Those that stand alone come first in the result, each in its
// own group, and the merged groups follow, so the result as a whole is not in the order of the
// line.
std::vector<OverlapGroup> PartitionOverlapGroup(ItemList items, const ReadingFrame& frame,
                                                DivideInto partition, LineTraits traits) {
  std::vector<OverlapGroup> groups;
  if (items.size() == 1) {
    groups.emplace_back(*items[0], PartBox(*items[0], frame));
    return groups;
  }
  // GroupOverlapping needs this order, since it looks back at one group only.
  SortElementsByOrientation(items, frame, partition == DivideInto::kColumns ? kLineStart : kHead);
  std::vector<Part> parts;
  parts.reserve(items.size());
  for (IJXQDFLR_Element* item : items) {
    const CJXQDFLR_Rect box = PartBox(*item, frame);
    if (StandsAlone(*item, traits)) {
      groups.emplace_back(*item, box);
    } else {
      parts.push_back({item, box});
    }
  }
  const Partitioner partitioner(frame, partition);
  std::ranges::move(partitioner.MergeNeighbours(partitioner.GroupOverlapping(parts)),
                    std::back_inserter(groups));
  return groups;
}

}  // namespace layout
