// A journal's name across the page, whose letters are drawn as outlines.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/path_element.h"
#include "layout/processors/watermarks/faint_line.h"
#include "layout/processors/watermarks/glyph_paths.h"
#include "layout/processors/watermarks/tilted_line.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"

namespace layout {
namespace {

// A whole path that is neither a plain shape nor a long bar or a panel.
bool MayBeLetter(const CJXQDFLR_ContentElement* element, const CJXQDFLR_Rect& page) {
  constexpr int kFewestLines = 6;
  constexpr float kLong = 0.6f, kThin = 0.1f, kPanel = 0.2f;  // of the page
  const CJXQDFLR_PathElement* path = AsPathElement(element);
  if (!path) return false;
  const auto [straight, curved, shapes] = path->GetPartCounts();
  // The three kinds must make up the whole range, and a path of straight parts alone needs six, so
  // a box of four lines is no letter.
  if (path->GetCharIntRange().Length() != straight + curved + shapes ||
      (curved == 0 && shapes == 0 && straight < kFewestLines))
    return false;
  const CJXQDFLR_Rect box = BoxOf(*path);
  const auto is_bar = [&](Axis axis) {
    // On a page of 600 by 800, a path that is more than 360 wide and less than 80 high is a bar.
    return Along(box, axis).Length() > kLong * Along(page, axis).Length() &&
           Across(box, axis).Length() < kThin * Across(page, axis).Length();
  };
  return IsBoxShapedRect(box) && !is_bar(Axis::X) && !is_bar(Axis::Y) && !(box.Area() > kPanel * page.Area());
}

// The publisher's line at the foot of the page.
std::optional<ElementList> FindPublisherNoticeLine(const ExaminedLeaf& leaf, ElementList letters) {
  constexpr PaintingReach kReach{.from_start = 50, .from_end = 25, .to_edge = 19};
  constexpr float kLeastPageHeight = 700, kFoot = 0.05f;
  const std::u32string& host = PublisherNoticeOf(leaf.context()).web_host;
  if (host.empty() || leaf.page.Height() < kLeastPageHeight) return std::nullopt;

  // Sorted by address for the binary search below. The list is a copy, so the caller's letters
  // keep their order.
  std::ranges::sort(letters);
  ElementList rest = leaf.painted;
  // The letters would use up the reach, which is counted in page objects. Erasing keeps the
  // painting order that FindFaintLine needs.
  std::erase_if(rest, [&](auto* element) { return std::ranges::binary_search(letters, element); });
  std::optional<ElementList> line = FindFaintLine(leaf.page, rest, kReach);
  // On a page 800 points high, the top of the line may be at 40 at most.
  if (!line || BoxOf(*line).top > kFoot * leaf.page.Height()) return std::nullopt;
  const std::u32string text = ConcatElementText(*line);
  if (text.find(U"ChinaAcademicJournalElectronic") == text.npos || text.find(host) == text.npos)
    return std::nullopt;
  // Adds to the line in place. If something else stands at its height, the whole line is given up.
  return AddImagesBesideLine(rest, *line) ? line : std::nullopt;
}

}  // namespace

bool RecognizeJournalGlyphWatermark(ExaminedLeaf& leaf) {
  constexpr size_t kFewestLetters = 4;
  ElementList letters;
  std::ranges::copy_if(leaf.painted, std::back_inserter(letters),
                       [&](const auto* element) { return MayBeLetter(element, leaf.page); });
  // Counted before any colour is worked out, and again after the colours have thinned out the
  // list.
  if (letters.size() < kFewestLetters) return false;
  // A letter shows the paper between its strokes, so it has no single colour.
  std::erase_if(letters, [](const auto* path) { return GetElementColor(*path).has_value(); });
  if (letters.size() < kFewestLetters) return false;

  const std::optional<std::vector<ElementGroups>> sets = GroupGlyphPathCandidates(leaf, letters);
  // There may be no sets because a publisher's banner was found. Its letters are then in the leaf,
  // although this rule reports nothing.
  if (!sets) return false;
  ElementGroups groups = SelectGlyphPathGroups(leaf, *sets);
  // With several groups it is not clear which one is the name, so none is marked.
  if (groups.size() != 1) return false;
  // The notice at the foot is optional and is marked together with the name as a second group.
  if (std::optional<ElementList> line = FindPublisherNoticeLine(leaf, groups[0])) groups.push_back(*line);
  MarkWatermark(leaf.element, groups);
  return true;
}

}  // namespace layout
