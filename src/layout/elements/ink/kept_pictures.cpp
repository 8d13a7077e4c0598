/*
 * Settles how an element is to be looked at and keeps what has been rendered of it. AreaToJudge
 * and ScaleToJudgedPixels choose the place and the fineness, while IsUnpainted and IsPlainText
 * answer from the element's state where no picture is needed. PictureOf and InkBoxOf look up a
 * view built by ViewOf and do the costly work when it is not there yet. Pictures count towards a
 * limit on bytes; ink boxes have a map of their own and don't.
 */
#include "layout/elements/ink/kept_pictures.h"

#include "base/limits.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/ink/render_objects.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page_object.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

constexpr size_t kLargestKeptPicture = 256 << 10;  // bytes
// Added to the bytes of a kept picture, so that many tiny ones reach the limit too: a thousand of
// 100 bytes count as 356,000.
constexpr size_t kBytesOfAnEntry = 256;

bool IsTransparent(const CJXQDFLR_ContentElement& element) {
  return element.GetOpacity(Paint::kFill) == 0 && element.GetOpacity(Paint::kStroke) == 0;
}

// Whether a clip, a mask or a transfer function may hide some of an object, or of a form around it.
bool MayBeMasked(const CJXQDFLR_PageObjectElement& object) {
  // Climbs from the object through its forms and stops at the page, so the chain of parents must
  // end in a page link. An annotation counts as masked without a closer look.
  for (const auto* link = &object; link->GetType() != LinkType::kPage; link = link->GetParent()) {
    if (link->GetType() == LinkType::kAnnotation || HasClipPath(*link)) return true;
    const CJXQPDF_GeneralState& state = link->GetPageObject()->general_state;
    if (!state.IsNull() && (state->soft_mask || state->transfer_function)) return true;
  }
  return false;
}

}  // namespace

float ScaleToJudgedPixels(const CJXQDFLR_Rect& rect) {
  // An area of 4000 gives the root of 4, hence a scale of 0.5 and about 1000 pixels. Areas up to
  // 1000 stay at 1, so nothing is enlarged.
  return 1 / std::max(1.0f, std::sqrt(rect.Area() / kJudgedPixels));
}

CJXQDFLR_Rect AreaToJudge(const CJXQDFLR_Rect& box, const CJXQDFLR_RecognizeContext& context,
                          const CJXQDFLR_Rect& clip) {
  // The box grows before it is cut to the page, so the added unit can't reach beyond the page's
  // edge.
  const CJXQDFLR_Rect area = (box.HasArea() ? box : box.Inflated(1, 1)).Intersection(context.GetPageRect());
  return clip.IsEmpty() ? area : area.Intersection(clip);
}

bool IsUnpainted(const CJXQDFLR_ContentElement& element) {
  if (element.IsText()) {
    const pdf::TextRenderMode mode = RenderModeOf(*element.link());
    // Text in Clip mode is not judged by its opacity. A font size that is missing, zero or not a
    // number counts as unpainted.
    return mode == pdf::TextRenderMode::Invisible ||
           (mode != pdf::TextRenderMode::Clip && IsTransparent(element)) ||
           !(GetElementFontSize(element).value_or(0) > 0);
  }
  if (const auto* path = AsPathElement(&element)) return !path->IsStrokedPath() && !path->IsFilledPath();
  return element.IsAnnotation() ? !IsAnnotElementVisible(element) : IsTransparent(element);
}

bool IsPlainText(const CJXQDFLR_ContentElement& element) {
  constexpr float kLegibleSize = 3;  // pixels
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  // False just means that rendering has to decide. The size test is negated so that a size that is
  // not a number fails it too.
  if (!text || text->GetOpacity(Paint::kFill) != 255 || !GetOnlyTextColor(*text->link()) ||
      !(GetScaledFontSize(*text->link()) >= kLegibleSize) || MayBeMasked(*text->link())) {
    return false;
  }
  const CJXQPDF_ColorState& colors = text->GetTextObject().color_state;
  // Without a colour state the fill is unknown, which is treated like a pattern. The null test
  // must come first, since the second half reads the state.
  const bool has_pattern = colors.IsNull() || colors->fill_color.IsPattern();
  // The glyphs of a Type 3 font may have boxes without ink.
  return !has_pattern && text->GetFont() && !text->GetFont()->AsType3Font() &&
         text->GetRecognizeContext().GetPageRect().Contains(BoxOf(*text));
}

// The floats are compared exactly as map keys. A NaN would upset the map's order, so both callers
// turn it away before they get here.
KeptPictures::View KeptPictures::ViewOf(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& rect,
                                        float scale) {
  const CJXQDFLR_IntRange range = element.GetCharIntRange();
  return {element.link().Get(),
          element.GetRecognizeContext().rotation,
          range.begin,
          range.end,
          rect.left,
          rect.right,
          rect.bottom,
          rect.top,
          scale};
}

KeptPictures::Picture KeptPictures::PictureOf(const CJXQDFLR_ContentElement& element,
                                              const CJXQDFLR_Rect& rect, float scale, Need need) {
  if (rect.IsInvalid() || !(scale > 0)) return nullptr;
  scale = CappedScale(rect, scale);
  // The key holds whole pixels, so areas that differ by a fraction can share a picture. At a scale
  // of 0.5, edges at 10.2 and 20.6 and edges at 10.4 and 21 both round outward to 5 and 11.
  const CJXQDFLR_Rect pixels = RoundRectOutward(ScaleRectCapped(rect, scale), /*keep_one_pixel=*/true);
  if (pixels.HasNaN()) return nullptr;
  const View view = ViewOf(element, pixels, scale);
  const auto found = pictures_.find(view);
  // A picture with colours serves both needs, a silhouette just kAlpha. If colours are wanted
  // later, the view is rendered again and replaces the silhouette.
  if (found != pictures_.end() && (found->second.has_colors || need == Need::kAlpha)) {
    return found->second.picture;
  }

  ++render_count_;
  const bool has_colors = need == Need::kColors || !IsOpaqueImage(element);
  std::optional<ElementPicture> made = has_colors ? RenderElementToBitmap(element, rect, scale)
                                                  : RenderElementSilhouette(element, rect, scale);
  // A failure is not kept, so the next request tries again; it is counted in render_count_ all the
  // same.
  if (!made) return nullptr;
  const Picture picture = std::make_shared<CJXQ_DIBitmap>(std::move(made->bitmap));

  const size_t bytes = picture->GetBuffer().size();
  if (!element.link() || bytes > kLargestKeptPicture) return picture;
  // Checked before the new picture is added, so the total may pass the limit until the next one
  // comes. Callers that still hold a picture share its ownership and are not affected by the
  // clearing.
  if (kept_bytes_ > base::limits::kMaxKeptPictureBytes) {
    pictures_.clear();
    kept_bytes_ = 0;
  }
  kept_bytes_ += bytes + kBytesOfAnEntry;
  pictures_[view] = {element.link(), picture, has_colors};
  return picture;
}

std::optional<CJXQDFLR_Rect> KeptPictures::InkBoxOf(
    const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& within,
    base::FunctionRef<std::optional<CJXQDFLR_Rect>()> measure) {
  if (!element.link() || within.HasNaN()) return measure();
  const auto [place, is_new] = ink_boxes_.try_emplace(ViewOf(element, within, 1));
  // An empty answer is kept like any other, so an element without ink is measured once for this
  // area.
  if (is_new) place->second = {.link = element.link(), .ink_box = measure()};
  return place->second.ink_box;
}

}  // namespace layout
