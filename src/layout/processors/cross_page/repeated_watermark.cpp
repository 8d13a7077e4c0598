/*
 * Finds this page's copy of the watermark recorded last and moves it into a decoration group under
 * the root. A first pass tests the collected elements for look and place and moves the matches
 * leaf by leaf. If the group then differs enough in number from the record, a second pass takes
 * elements inside the recorded box and confirms them against a thumbnail of painted watermark
 * pixels. WatermarkSearch carries the record, the page's texts and the group through both passes.
 * The tree is tidied after each pass, as moves can leave leaves empty.
 */
#include "layout/processors/cross_page/repeated_watermark.h"

#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/cross_page/page_recording.h"
#include "layout/processors/cross_page/page_tree.h"

namespace layout {
namespace {

// The last page's watermark, and where this page's copy of it is gathered.
struct WatermarkSearch {
  const PageFrame& page;
  // Refers into the page's history, so the list of records must not change while the search lives.
  const JXQDFLR_CrossPageRecord& record;
  CJXQDFLR_Rect box;  // of the recorded one
  // Must be filled before RepeatsWatermark runs, which asks whether a picture lies at some text.
  ElementList texts;  // of this page
  // Null until a group is found or the first move makes one; later moves join it.
  CJXQDFLR_StructureElement* group = nullptr;
};

// ---- What looks like a watermark

bool ShowsThrough(const CJXQDFLR_ContentElement& element) {
  if (element.IsPath()) return IsTranslucentPath(element);
  // The opacity set on the element can settle it before its colours are worked out. In those,
  // alpha is the top byte.
  if (element.GetOpacity(Paint::kFill) < kTranslucentAlpha) return true;
  ColorCounts counts;
  if (const std::optional<Argb> color = GetElementColor(element, {.cluster_counts = &counts}))
    return static_cast<int>(*color >> 24) < kTranslucentAlpha;
  int64_t all = 0, faint = 0;
  for (const auto& [color, count] : counts) {
    all += count;
    if (static_cast<int>(color >> 24) < kTranslucentAlpha) faint += count;
  }
  // More than eight tenths of what was counted must be faint: 81 of 100 passes, 80 doesn't.
  return faint * 10 > all * 8;
}

// A picture that merely stands at the same place on each page, as on slides, is content.
bool LiesBehindOrOverText(const CJXQDFLR_Rect& box, const ElementList& texts) {
  return std::ranges::any_of(texts, [&](const auto* text) {
    // The centre of the text must lie within the box on both axes; a text that merely overlaps an
    // edge doesn't count.
    const CJXQDFLR_Rect other = BoxOf(*text);
    return box.Horizontal().ContainsValue(other.Horizontal().Center()) &&
           box.Vertical().ContainsValue(other.Vertical().Center());
  });
}

// Images must show the same.
bool IsOfRecordedKind(const CJXQDFLR_ContentElement& element, const RepeatedContent& recorded) {
  if (!element.IsImage()) {
    return std::ranges::any_of(recorded.items,
                               [&](const auto& item) { return item.kind == element.GetKind(); });
  }
  // An image for which no digest can be made matches nothing.
  const std::optional<ContentDigest> picture = PictureDigest(element);
  return picture &&
         std::ranges::any_of(recorded.items, [&](const auto& item) { return item.picture == picture; });
}

// The tests run from look to place to kind, and the first that fails ends it. Images and shadings
// pass the translucency test at the top unexamined, and in return must meet the extra conditions
// at the end.
bool RepeatsWatermark(const CJXQDFLR_ContentElement& element, const WatermarkSearch& search) {
  constexpr int kFirstPainted = 20;
  constexpr float kSmall = 12, kSlender = 5;
  if (element.IsPath() ? !IsTranslucentPath(element)
                       : !element.IsImage() && !element.IsShading() && !element.LetsContentShowThrough()) {
    return false;
  }
  const CJXQDFLR_Rect box = BoxOf(element);
  // Page objects are painted in order of their index, so a high index means late painting. The
  // long side must be at least 12 and at most five times the short one: 100 by 20 passes, 101 by
  // 20 fails. A nearly square red element is taken for a stamp.
  if (element.GetPageObjectIndex() > kFirstPainted || !box.HasArea() || box.IsDotLike() || box.IsRuleLike() ||
      box.LongSide() < kSmall || box.LongSide() > kSlender * box.ShortSide() ||
      (std::fabs(box.Width() - box.Height()) < 2 && IsRedStampElement(element))) {
    return false;
  }
  const CJXQDFLR_Rect& page = search.page.page_box;
  const bool covers_page = box.Area() > 0.95f * page.Area();
  // A quarter is cut off each side: on a page of 600 by 800, the centre is the middle 300 by 400.
  // Inside it, or when covering the page, an element needn't be faint.
  const CJXQDFLR_Rect centre = page.Inflated(-page.Width() / 4, -page.Height() / 4);
  if (!covers_page && !centre.Contains(box) && !ShowsThrough(element)) return false;
  if (!LiesMostlyIn(search.box, box)) return false;
  const RepeatedContent& recorded = search.record.watermark;
  const auto has_place = [&](const JXQDFLR_CrossPageBox& item) {
    // What covers the page may match a recorded item of another kind; for images and shadings the
    // kind is still checked below.
    return (covers_page || item.kind == element.GetKind()) &&
           RectsMatchAcrossPages(item.box.NullIfZero(), box, recorded.is_recognised, 1.6f);
  };
  if (std::ranges::none_of(recorded.items, has_place)) return false;
  if (!element.IsImage() && !element.IsShading()) return true;
  // If the record is of a mere candidate, the picture or shading must also coincide with text.
  return (recorded.is_recognised || LiesBehindOrOverText(box, search.texts)) &&
         IsOfRecordedKind(element, recorded);
}

// ---- The rest of it, by what earlier watermarks painted

ElementList CollectElementsInsideWatermarkBox(const CJXQDFLR_StructureElement& leaf,
                                              const WatermarkSearch& search) {
  // Positions aren't compared item by item as in RepeatsWatermark, so the caller still has to
  // confirm the result by thumbnail. A recorded angle of 0 puts no demand on text; with 45, text
  // at 44 is refused.
  ElementList inside;
  for (CJXQDFLR_ContentElement* element : Content(leaf)) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    const int angle = search.record.watermark_angle;
    if (LiesMostlyIn(search.box, box) && !box.IsDotLike() && !box.IsRuleLike() &&
        !(element->IsText() && angle > 0 && TextAngleWithinQuarter(*element) != angle) &&
        IsOfRecordedKind(*element, search.record.watermark)) {
      inside.push_back(element);
    }
  }
  SortInPaintingOrder(inside);
  return inside;
}

bool HasWatermarkGrey(const CJXQ_DIBitmap& picture, int watermark_grey) {
  const std::optional<InkMean> mean = MeanInkColor(picture);
  if (!mean) return false;
  // Outside 71 to 234 the recorded grey sets no demand, and a picture with any visible pixel
  // passes.
  if (watermark_grey < 71 || watermark_grey > 234) return true;
  // The weights add up to 100, so this is a hundred times the grey level, and the limits mean 85
  // and 201. A mean of 200 in each channel gives 20000 and passes; 201 gives 20100 and fails.
  const int luminance = 30 * mean->red + 59 * mean->green + 11 * mean->blue;
  return luminance >= 8500 && luminance < 20100;
}

bool ConfirmByThumbnailOverlap(const CJXQDFLR_ContentElement& element, const PageFrame& page) {
  const CJXQ_DIBitmap* thumbnail = page.history.watermark_thumbnail.get();
  // Drawn at the thumbnail's scale, so that pixels can be compared one to one.
  const auto picture = RenderElementToBitmap(element, BoxOf(element), page.thumbnail_scale);
  if (!thumbnail || !picture || !HasWatermarkGrey(picture->bitmap, page.history.watermark_grey)) return false;
  const CJXQ_DIBitmap& bitmap = picture->bitmap;
  // The picture's y counts up from the bottom, while rows run down from the top. With a thumbnail
  // 200 high and a picture 40 high at y 30, its first row falls on row 130.
  const int top = thumbnail->height() - picture->y - bitmap.height();
  int painted = 0, shared = 0;
  for (int y = 0; y < bitmap.height(); ++y) {
    const auto* row = reinterpret_cast<const Argb*>(bitmap.RowAt(y));
    for (int x = 0; x < bitmap.width(); ++x) {
      if (row[x] >> 24 == 0) continue;
      ++painted;
      const PixelPoint place{picture->x + x, top + y};
      // Pixels beyond the thumbnail count as painted but not as shared, so they speak against a
      // match. The check also keeps the row and column read within the thumbnail.
      if (PixelRect{0, 0, thumbnail->width(), thumbnail->height()}.Contains(place))
        shared += reinterpret_cast<const Argb*>(thumbnail->RowAt(place.y))[place.x] >> 24 != 0;
    }
  }
  const int missed = painted - shared;
  // A picture that fills at least a fifth of its box needs half its pixels shared: at 40 by 10,
  // that is 80 painted and 40 shared. Otherwise it may miss up to 9 pixels if more than 30 are
  // painted, or a single one if more than 5 are.
  return (painted >= bitmap.width() * bitmap.height() / 5 && shared >= painted / 2) ||
         (missed < 10 && painted > 30) || (missed < 2 && painted > 5);
}

// ---- Moving it

// Where the watermark takes further content; null when it has no such place.
CJXQDFLR_StructureElement* PlaceFor(CJXQDFLR_StructureElement& group, bool may_join_figure) {
  // Elements can join a leaf group directly. In a composed group just the first figure is
  // considered, and it must be a leaf with content.
  if (group.IsLeaf()) return &group;
  const auto figure = std::ranges::find_if(
      Children(group), [](const auto* child) { return child->Is(StructureType::kFigure); });
  const bool is_usable =
      may_join_figure && figure != Children(group).end() && (*figure)->IsLeaf() && !Content(**figure).empty();
  return is_usable ? *figure : nullptr;
}

void MoveIntoWatermarkGroup(WatermarkSearch& search, CJXQDFLR_StructureElement& leaf,
                            const ElementList& elements, bool may_join_figure) {
  CJXQDFLR_StructureElement* place = search.group ? PlaceFor(*search.group, may_join_figure) : nullptr;
  // Must come before the leaf is emptied: without a place, the elements would be taken out and
  // have nowhere to go.
  if (elements.empty() || (search.group && !place)) return;
  const std::unordered_set<const CJXQDFLR_ContentElement*> moved(elements.begin(), elements.end());
  ElementList kept = TakeContentElements(leaf);
  std::erase_if(kept, [&](const auto* element) { return moved.contains(element); });
  StoreChildren(leaf, std::move(kept));
  if (place) {
    ContentEdit edit(*place);
    edit.items.insert(edit.items.end(), elements.begin(), elements.end());
    return;
  }

  CJXQDFLR_StructureElement& root = search.page.root;
  // Kept in the search, so that content from further leaves joins this group instead of founding a
  // second one.
  search.group = &NewLeaf(search.page.context, StructureType::kDecoration, elements);
  search.group->SetAttr(attr::kDecoration, Decoration::kWatermark);
  search.group->SetAttr(attr::kRepeatPage, search.record.page_index);
  search.group->SetAttr(attr::kLRMode, LRMode::kDetected);
  StructureList children;
  // The leaf worked on may be the root itself. As the root now needs structure children, what it
  // still holds is first wrapped in a group leaf; if nothing remained, the watermark becomes its
  // sole child.
  if (!root.IsLeaf()) {
    children.assign(MainChildren(root).begin(), MainChildren(root).end());
  } else if (ElementList content = TakeContentElements(root); !content.empty()) {
    children.push_back(&NewLeaf(search.page.context, StructureType::kGroup, std::move(content)));
  }
  children.push_back(search.group);
  root.GetContents().SetStructureChildren(std::move(children), ContentsKind::kComposed);
}

bool HasLikeSize(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  // At least 50 units of difference are allowed, and more for large boxes: short sides of 200 and
  // 260 allow 100.
  const float tolerance = std::max(50.0f, std::min(a.ShortSide(), b.ShortSide()) / 2);
  return std::fabs(a.Width() - b.Width()) <= tolerance && std::fabs(a.Height() - b.Height()) <= tolerance;
}

// Some of it was found, but not as much as the last page had.
bool IsPartMissing(const WatermarkSearch& search) {
  // From three recorded items on, a difference of one is enough; below that it takes two. So 4
  // recorded and 3 found passes, 2 and 1 doesn't. More found than recorded counts too, as with 1
  // and 3.
  const int found = CountDecorationGroupElements(search.page.root, Decoration::kWatermark);
  const auto recorded = static_cast<int>(search.record.watermark.items.size());
  return found > 0 && found != recorded && (recorded >= 3 || std::abs(found - recorded) >= 2);
}

}  // namespace

void RecognizeRepeatedWatermark(const PageFrame& page) {
  if (page.history.records.empty()) return;
  const JXQDFLR_CrossPageRecord& record = page.history.records.back();
  WatermarkSearch search{.page = page,
                         .record = record,
                         .box = UnionOfItemRects(record.watermark.items),
                         .texts = {},
                         .group = FindDecorationGroup(page.root, Decoration::kWatermark)};
  // The record must come from an earlier page. If a watermark group already exists and its size is
  // unlike the recorded one, the page is left as it is.
  if (record.page_index >= page.PageIndex() || !search.box.HasArea() ||
      (search.group && !HasLikeSize(BoxOf(*search.group), search.box))) {
    return;
  }
  const ElementList elements = CollectPageContentElements(page.root, SetAside::kLeftOut);
  if (IsStackOfImageStrips(elements, page.page_box)) return;
  std::ranges::copy_if(elements, std::back_inserter(search.texts), &CJXQDFLR_ContentElement::IsText);

  // Matches are gathered by leaf before anything moves, so the tests see an unchanged tree and
  // each leaf is emptied and refilled once in this pass.
  std::vector<std::pair<CJXQDFLR_StructureElement*, ElementList>> by_leaf;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (!RepeatsWatermark(*element, search)) continue;
    auto found =
        std::ranges::find(by_leaf, element->GetOwner(), [](const auto& entry) { return entry.first; });
    if (found == by_leaf.end()) found = by_leaf.insert(found, {element->GetOwner(), {}});
    found->second.push_back(element);
  }
  if (!by_leaf.empty()) NoteDecision(page.context, "a watermark that the last page had");
  for (const auto& [leaf, repeated] : by_leaf) MoveIntoWatermarkGroup(search, *leaf, repeated, true);
  TidyPage(page.root);

  if (!IsPartMissing(search)) return;
  // The leaves are listed afresh, as tidying may have removed some. The watermark group isn't
  // among them, so its own content isn't taken again.
  for (CJXQDFLR_StructureElement* leaf : QueueLeafStructureElements(page.root)) {
    ElementList confirmed = CollectElementsInsideWatermarkBox(*leaf, search);
    std::erase_if(confirmed, [&](const auto* element) { return !ConfirmByThumbnailOverlap(*element, page); });
    MoveIntoWatermarkGroup(search, *leaf, confirmed, false);
  }
  TidyPage(page.root);
}

bool IsStackOfImageStrips(ElementSpan elements, const CJXQDFLR_Rect& page_box) {
  if (elements.size() < 3 || !std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsImage)) return false;
  // Each image must give a row range of its own, so that none merge vertically, while across the
  // page they form a single range. Five strips 500 wide on a page of 600 pass the limit of 360.
  const CJXQDFLR_RangeList columns = ProjectBoxes(elements, Axis::X), rows = ProjectBoxes(elements, Axis::Y);
  return rows.Count() == static_cast<int>(elements.size()) && columns.Count() == 1 &&
         columns.Front().Length() > 0.6f * page_box.Width();
}

}  // namespace layout
