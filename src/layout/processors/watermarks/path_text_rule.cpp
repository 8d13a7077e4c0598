// A publisher's notice in the margin, drawn as small faint outlines whose characters have been recognised.

#include "layout/elements/element_factory.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/watermarks/faint_line.h"
#include "layout/processors/watermarks/glyph_paths.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"

namespace layout {
namespace {

bool IsFaintPath(const CJXQDFLR_PathElement& path) {
  return IsFaint({path.IsFilledPath() ? GetPathFillColor(*path.link()) : std::nullopt,
                  path.IsStrokedPath() ? GetPathStrokeColor(*path.link()) : std::nullopt});
}

// In the outer 15 % of an upright page.
bool IsNoticeInMargin(const CJXQDFLR_Rect& page, const ElementList& group) {
  constexpr size_t kFewestLetters = 10;
  constexpr float kMargin = 0.15f, kMostOfPage = 0.1f, kDotSize = 18;
  const CJXQDFLR_Rect box = BoxOf(group);
  const CJXQDFLR_Rect body = page.Inflated(-kMargin * page.Width(), -kMargin * page.Height());
  return group.size() >= kFewestLetters && !(box.Area() > kMostOfPage * page.Area()) &&
         page.Width() <= page.Height() && !box.Meets(body) && !box.IsDotLike(kDotSize);
}

// The faint small paths, if there are not too many and they stand in one band.
ElementList CollectFaintPaths(const ExaminedLeaf& leaf, const ElementList& all) {
  constexpr float kLetterHeight = 20, kBandHeight = 100;  // points
  constexpr size_t kMaxLetters = 200;
  const BlockOrientation orientation = leaf.element.GetOrientation();
  ElementList letters;
  for (CJXQDFLR_ContentElement* element : all) {
    const CJXQDFLR_PathElement* path = AsPathElement(element);
    if (!path || orientation.GetBlockRange(BoxOf(*path)).Length() > kLetterHeight || !IsFaintPath(*path))
      continue;
    letters.push_back(element);
    if (letters.size() > kMaxLetters) return {};
  }
  return orientation.GetBlockRange(BoxOf(letters)).Length() > kBandHeight ? ElementList{} : letters;
}

}  // namespace

bool RecognizePathTextWatermark(ExaminedLeaf& leaf) {
  constexpr size_t kShortestText = 4;
  constexpr int kFewestWords = 2;
  const PaintedWithArtifacts all(leaf.context(), leaf.painted);
  if (std::ranges::none_of(all.elements, [](const auto* element) { return IsPathWithParts(*element); }))
    return false;

  const ElementGroups groups = MergeNearbyElements(CollectFaintPaths(leaf, all.elements));
  const auto found = std::ranges::find_if(
      groups, [&](const ElementList& group) { return IsNoticeInMargin(leaf.page, group); });
  if (found == groups.end()) return false;
  ElementList line = *found;
  SortByCentreX(line);
  const std::string text = CollectPathGlyphText(line);
  const std::string_view words[] = {"china",      "academic",  "journal",
                                    "rights",     "http",      "www",
                                    "publishing", "copyright", PublisherNoticeOf(leaf.context()).short_name};
  if (text.size() < kShortestText || CountWordsIn(text, words) < kFewestWords) return false;

  line = all.WithoutArtifacts(std::move(line));
  if (!AddImagesBesideLine(all.elements, line)) return false;
  MarkWatermark(leaf.element, {leaf.banner_glyphs, line});
  return true;
}

}  // namespace layout
