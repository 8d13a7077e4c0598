/*
 * Stores what later pages are compared with: the page's header, footer and watermark. Groups
 * already set apart are recorded first, as recognised. Where there is none, what lies in a strip,
 * or could be a watermark in the body between, is recorded as a mere candidate, so the order of
 * these steps matters. Pictures of recognised watermarks also gather in the thumbnail that the
 * history holds. The helpers at the end judge a picture, a path, an angle or a colour.
 */
#include "layout/processors/cross_page/page_recording.h"

#include "base/digests.h"
#include "graphics/bitmap/pixel_format.h"
#include "layout/basics/turns.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/color_sampling.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/header_footer/band_lines.h"
#include "layout/processors/cross_page/page_tree.h"

namespace layout {
namespace {

// Adds what the watermark paints where nothing was painted so far.
void AddToThumbnail(const CJXQ_DIBitmap& picture, CJXQ_DIBitmap& thumbnail) {
  constexpr int kSameSize = 3;  // pixels
  // The thumbnail keeps the size of the page it was made for. A picture may be up to 3 pixels off
  // in width or height, and then just the part common to both is copied.
  if (std::abs(picture.width() - thumbnail.width()) > kSameSize ||
      std::abs(picture.height() - thumbnail.height()) > kSameSize) {
    return;
  }
  for (int y = 0; y < std::min(picture.height(), thumbnail.height()); ++y) {
    const auto* from = reinterpret_cast<const Argb*>(picture.RowAt(y));
    auto* to = reinterpret_cast<Argb*>(thumbnail.RowAt(y));
    for (int x = 0; x < std::min(picture.width(), thumbnail.width()); ++x) {
      // Zero is a wholly transparent pixel; opaque black is 0xFF000000. Ink from earlier pages is
      // thus kept.
      if (to[x] == 0) to[x] = from[x];
    }
  }
}

std::vector<JXQDFLR_CrossPageBox> MakeWatermarkItems(const ElementList& elements) {
  std::vector<JXQDFLR_CrossPageBox> items = MakeBandItems(elements);
  // Relies on MakeBandItems giving one item for each element, in the same order.
  for (size_t i = 0; i < items.size(); ++i) items[i].picture = PictureDigest(*elements[i]);
  return items;
}

void RecordWatermark(const PageFrame& page, const CJXQDFLR_StructureElement& watermark,
                     JXQDFLR_CrossPageRecord& record) {
  const auto picture = RenderStructureElementToBitmap(watermark, page.page_box, page.thumbnail_scale);
  // Without a picture this group leaves the watermark unrecognised, and RecordCurrentPage may
  // still look for candidates.
  if (!picture) return;
  if (CJXQ_DIBitmap* thumbnail = page.history.watermark_thumbnail.get()) {
    AddToThumbnail(picture->bitmap, *thumbnail);
    // Measured on all the ink gathered so far; a blank thumbnail leaves the earlier grey in place.
    page.history.watermark_grey = ThumbnailInkGrayLevel(*thumbnail).value_or(page.history.watermark_grey);
  }
  record.watermark = {
      .is_recognised = true, .items = MakeWatermarkItems(GetContentElementsDeep(watermark)), .lines = {}};
  record.watermark_angle = CommonTextAngle(watermark);
}

std::vector<JXQDFLR_CrossPageText> LinesOf(const ElementList& elements) {
  return MakeBandLines(GroupBandElementsIntoLines(elements), BandLineText::kWithoutPunctuation);
}

void RecordMarkedGroups(const PageFrame& page, JXQDFLR_CrossPageRecord& record) {
  for (const CJXQDFLR_StructureElement* child : Children(page.root)) {
    if (!child->Is(StructureType::kArtifacts) && !child->Is(StructureType::kFigure) &&
        !child->Is(StructureType::kDecoration)) {
      continue;
    }
    const Decoration kind = child->GetAttr(attr::kDecoration);
    if (kind == Decoration::kWatermark && !record.watermark.is_recognised)
      RecordWatermark(page, *child, record);
    if (kind != Decoration::kHeader && kind != Decoration::kFooter) continue;
    RepeatedContent& band = kind == Decoration::kHeader ? record.header : record.footer;
    // The first group of a kind wins; a second header does not replace it.
    if (band.is_recognised) continue;
    const ElementList elements = GetContentElementsDeep(*child);
    band = {.is_recognised = true, .items = MakeBandItems(elements), .lines = LinesOf(elements)};
  }
}

void RecordBandCandidates(const CJXQDFLR_Rect& strip, const ElementList& elements, RepeatedContent& band) {
  if (band.is_recognised) return;
  ElementList inside;
  std::ranges::copy_if(elements, std::back_inserter(inside),
                       [&](const auto* element) { return LiesMostlyIn(strip, BoxOf(*element)); });
  // Made before specks are removed, so the lines are built from all that lies in the strip, while
  // the items leave out dot-like drawings.
  band.lines = LinesOf(inside);
  std::erase_if(inside,
                [](const auto* element) { return !element->IsText() && BoxOf(*element).IsDotLike(); });
  band.items = MakeBandItems(inside);
}

bool MayBeWatermark(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& body) {
  constexpr float kSmall = 12;  // points
  const CJXQDFLR_Rect box = BoxOf(element);
  // Specks, rules and anything shorter than 12 points are out, as is what covers the whole body,
  // such as a page background.
  if (box.IsInvalid() || (!element.IsText() && box.IsDotLike()) || box.LongSide() < kSmall ||
      box.IsRuleLike() || !LiesMostlyIn(body, box) || box.Contains(body)) {
    return false;
  }
  // An image may be opaque; a path must be translucent or blended, and anything else must let
  // content show through.
  if (element.IsPath() ? !IsTranslucentPath(element)
                       : !element.IsImage() && !element.LetsContentShowThrough())
    return false;
  // A red stamp with nearly equal sides, say 90 by 91, does not count.
  return !(std::fabs(box.Width() - box.Height()) < 2 && IsRedStampElement(element));
}

}  // namespace

void RecordCurrentPage(const PageFrame& page) {
  constexpr size_t kRecordedPages = 2;
  if (page.history.FindPage(page.PageIndex())) return;
  JXQDFLR_CrossPageRecord record;
  record.page_index = page.PageIndex();
  record.page_box = page.page_box;
  RecordMarkedGroups(page, record);

  const ElementList elements = CollectPageContentElements(page.root, SetAside::kNarrowToo);
  RecordBandCandidates(page.header_band, elements, record.header);
  RecordBandCandidates(page.footer_band, elements, record.footer);
  if (!record.watermark.is_recognised) {
    const CJXQDFLR_Rect body{page.page_box.left, page.page_box.right, page.footer_band.top,
                             page.header_band.bottom};
    ElementList candidates;
    std::ranges::copy_if(elements, std::back_inserter(candidates),
                         [&](const auto* element) { return MayBeWatermark(*element, body); });
    record.watermark.items = MakeWatermarkItems(candidates);
  }

  // Oldest first, at most two. The second lets left and right pages match: page 3 can still be
  // compared with page 1.
  std::deque<JXQDFLR_CrossPageRecord>& records = page.history.records;
  while (records.size() >= kRecordedPages) records.pop_front();
  records.push_back(std::move(record));
}

std::optional<ContentDigest> PictureDigest(const CJXQDFLR_ContentElement& element) {
  if (!element.IsImage() || !element.link()) return std::nullopt;
  // Each page may show it within a form of its own, so only the image itself counts.
  const std::optional<std::string> bytes = element.link()->GetContentBytes();
  return bytes ? std::optional(Sha1Digest(base::AsBytes(*bytes))) : std::nullopt;
}

bool IsTranslucentPath(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path) return false;
  // A path that is filled is judged by its fill, even if it has a stroke too.
  return element.GetOpacity(path->IsFilledPath() ? Paint::kFill : Paint::kStroke) < kTranslucentAlpha ||
         !element.IsNormalBlend();
}

// Turns near a multiple of 90 count as none, so 88 and 92 both give 0, while 45 and 135 both give
// 45.
int TextAngleWithinQuarter(const CJXQDFLR_ContentElement& text) {
  const int angle = MatrixQuarterTurnAngle(text.GetMatrix()) % 90;
  return angle < 5 || angle > 85 ? 0 : angle;
}

// Zero also stands for no common angle: for empty content, for content with an element that is not
// text, and for mixed angles.
int CommonTextAngle(const CJXQDFLR_StructureElement& element) {
  const ElementList content = GetContentElementsDeep(element);
  if (content.empty() || !content[0]->IsText()) return 0;
  const int angle = TextAngleWithinQuarter(*content[0]);
  const bool is_common = std::ranges::all_of(content, [angle](const auto* text) {
    return text->IsText() && TextAngleWithinQuarter(*text) == angle;
  });
  return is_common ? angle : 0;
}

std::optional<InkMean> MeanInkColor(const CJXQ_DIBitmap& bitmap) {
  int64_t red = 0, green = 0, blue = 0, count = 0;
  for (int y = 0; y < bitmap.height(); ++y) {
    const auto* row = reinterpret_cast<const Argb*>(bitmap.RowAt(y));
    for (const Argb pixel : std::span(row, bitmap.width())) {
      // Wholly transparent pixels would pull the mean towards black. The others count alike,
      // however faint: reds of 10 and 13 give 23 / 2 = 11.
      if (pixel >> 24 == 0) continue;
      red += pixel >> 16 & 0xFF;
      green += pixel >> 8 & 0xFF;
      blue += pixel & 0xFF;
      ++count;
    }
  }
  if (count == 0) return std::nullopt;
  return InkMean{static_cast<int>(red / count), static_cast<int>(green / count),
                 static_cast<int>(blue / count)};
}

std::optional<int> ThumbnailInkGrayLevel(const CJXQ_DIBitmap& bitmap) {
  const std::optional<InkMean> mean = MeanInkColor(bitmap);
  if (!mean) return std::nullopt;
  return pdf::GrayOf(mean->red, mean->green, mean->blue);
}

}  // namespace layout
