/*
 * Turns page elements into ARGB pictures. The public functions first settle what is to be drawn
 * and within which boxes, then hand it to an Easel, which is set up once, drawn on and finally
 * emptied by Take. Work is limited twice: by the budget of the recognising job, charged before
 * each drawing, and by the render run that the job's pictures share. When either is used up, the
 * element functions give no picture rather than a partial one. Page coordinates grow upwards and
 * bitmap rows downwards, so the Easel flips between them.
 */
#include "layout/elements/ink/element_rendering.h"

#include "base/limits.h"
#include "base/numbers.h"
#include "graphics/device/render_device.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/render_objects.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_walk.h"
#include "pdf/page/page_objects.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_status.h"

namespace layout {
namespace {

using base::limits::kMaxElementPicturePixels;
using base::limits::kMaxElementPictureSide;

// Further out a float no longer tells neighbouring pixels apart.
constexpr float kFarthestPixel = 1 << 23;

// What rendering takes from the page's budget.
constexpr int kWorkPerElement = 100;
// An element whose box takes 100 by 100 pixels costs 100 + 10000 / 16 = 725 units.
constexpr int kPixelsPerWorkUnit = 16;

constexpr uint32_t kImageCacheBytes = 2 << 20;

// All pictures of a job are one rendering, or each element could use up a whole budget.
struct PageRendering {
  explicit PageRendering(CJXQPDF_Page& page) : context(page) {}
  explicit PageRendering(CJXQDFLR_RecognizeContext& job) : PageRendering(job.page) {}

  // Must stay declared before `run`, which is built from it: members are initialised in the order
  // of their declaration.
  CJXQPDF_RenderContext context;
  pdf::RenderRun run{context};
};

CJXQDFLR_Rect Scaled(const CJXQDFLR_Rect& rect, float scale) {
  return {rect.left * scale, rect.right * scale, rect.bottom * scale, rect.top * scale};
}

// ListInPaintingOrder stores a box already cut to the clip and to the regions around the element.
// ListDrawable stores the whole box, since DrawTogether cuts to the region instead. The element is
// not owned.
struct BoxedElement {
  const CJXQDFLR_ContentElement* element;
  CJXQDFLR_Rect box;
};

// A picture while it is being drawn.
class Easel {
 public:
  // Has to succeed before anything is drawn, because the origin, the scale and the bitmap all come
  // from here. `!(scale > 0)` also turns down NaN, while an infinite scale passes and is lowered
  // by CappedScale. The check against kFarthestPixel comes before the conversion to int, so that
  // the origin is exact.
  bool Setup(const CJXQDFLR_Rect& rect, float scale, uint32_t flags) {
    if (rect.IsInvalid() || !(scale > 0)) return false;
    scale_ = CappedScale(rect, scale);
    const CJXQDFLR_Rect pixels = PixelsAround(rect);
    if (!CJXQDFLR_Rect{0, 0, 0, 0}.Inflated(kFarthestPixel, kFarthestPixel).Contains(pixels)) return false;

    setup_.options.flags |= pdf::render_flag::kLimitImageCache | pdf::render_flag::kNoTextRepair | flags;
    setup_.options.CacheByteLimit = kImageCacheBytes;
    picture_.x = base::ToIntClamped(pixels.left);
    picture_.y = base::ToIntClamped(pixels.bottom);
    const auto side = [](float length) {
      // CappedScale limits the length before rounding. Rounding outward can still add pixels, so
      // the side is cut once more.
      return std::min(base::ToIntClamped(length), kMaxElementPictureSide);
    };
    return picture_.bitmap.Create(side(pixels.Width()), side(pixels.Height()), DIB_Argb32) &&
           device_.Attach(&picture_.bitmap);
  }

  // Paints only the pixels around `box`.
  void Draw(pdf::RenderRun& run, const RenderObjects& objects, const CJXQDFLR_Rect& box) {
    // Scales, flips and moves the origin to the picture's upper left corner. For a rect with left
    // 20, right 30, bottom 40, top 50 at scale 2, the picture has x 40, y 80 and height 20, so
    // Top() is 100: the point (20, 50) lands on (0, 0) and (20, 40) on (0, 20).
    const CJXQ_Matrix to_device = objects.to_page * CJXQ_Matrix{.a = scale_,
                                                                .d = -scale_,
                                                                .e = static_cast<float>(-picture_.x),
                                                                .f = static_cast<float>(Top())};
    device_.SaveState();
    device_.SetClipRect(OnDevice(box));
    {
      // The inner block ends the status before the device gets its former state back.
      CJXQPDF_RenderStatus status(run, device_, setup_);
      if (objects.own) status.DrawOneObject(*objects.own, to_device);
      for (const auto& object : objects.made) status.DrawOneObject(*object, to_device);
    }
    device_.RestoreState();
  }

  // False when the page has cost enough.
  bool DrawElement(const CJXQDFLR_ContentElement& element, RenderObjects objects, const CJXQDFLR_Rect& box) {
    CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
    const CJXQ_IntRect pixels = OnDevice(box);
    // Paid before drawing and by the size of the box, not of the whole picture. A hidden
    // annotation pays too, but then counts as drawn, so that it does not spoil a picture it shares
    // with others.
    if (!context.budget.Spend(kWorkPerElement +
                              int64_t{pixels.Width()} * pixels.Height() / kPixelsPerWorkUnit)) {
      return false;
    }
    if (element.IsAnnotation() && IsAnnotElementHidden(element)) return true;
    // Changes `objects`, which is why this method takes them by value.
    WrapInEnclosingForms(element, objects);
    pdf::RenderRun& run = context.PerJob<PageRendering>().run;
    Draw(run, objects, box);
    // The run may give out during this very drawing. The callers then drop the picture, as it may
    // lack something.
    return !run.IsOutOfWork();
  }

  // The same for several elements that share their forms.
  bool DrawTogether(std::span<const BoxedElement> elements, const CJXQDFLR_Rect& region) {
    // `elements` must not be empty; RenderElementsToBitmap checks that first.
    CJXQDFLR_RecognizeContext& context = elements.front().element->GetRecognizeContext();
    // Everything is drawn with the whole region as its clip, so the pixels are paid once and not
    // by element: three elements in a picture of 60 by 50 cost 300 + 3000 / 16 = 487 units.
    const int64_t pixels = int64_t{picture_.bitmap.width()} * picture_.bitmap.height();
    if (!context.budget.Spend(kWorkPerElement * std::ssize(elements) + pixels / kPixelsPerWorkUnit))
      return false;
    // Filled completely before the first drawing, since elements added later may belong to a form
    // that is already there.
    SharedForms forms;
    for (const auto& [element, box] : elements) {
      if (element->IsAnnotation() && IsAnnotElementHidden(*element)) continue;
      forms.Add(*element, AddElementRenderObjects(*element, element->GetCharIntRange()));
    }
    pdf::RenderRun& run = context.PerJob<PageRendering>().run;
    for (const RenderObjects& objects : forms.drawn()) Draw(run, objects, region);
    return !run.IsOutOfWork();
  }

  // Moves the bitmap out, so this is the last call on an easel. The blend mode is only noted in
  // the picture, for whoever lays it on a page.
  ElementPicture Take(BlendType blend = BlendType::Normal) {
    picture_.blend = blend;
    return std::move(picture_);
  }

 private:
  int Top() const { return picture_.y + picture_.bitmap.height(); }
  CJXQDFLR_Rect PixelsAround(const CJXQDFLR_Rect& box) const {
    return RoundRectOutward(Scaled(box, scale_), /*keep_one_pixel=*/true);
  }
  // Gives left, top, right, bottom in bitmap rows. With x 40 and Top() 100 at scale 2, a box with
  // left 22, right 25, bottom 41, top 43 becomes {4, 14, 10, 18}. It rounds just as Setup does, so
  // the box a picture was made for covers all of it.
  CJXQ_IntRect OnDevice(const CJXQDFLR_Rect& box) const {
    const CJXQDFLR_Rect pixels = PixelsAround(box);
    return {base::ToIntClamped(pixels.left) - picture_.x, Top() - base::ToIntClamped(pixels.top),
            base::ToIntClamped(pixels.right) - picture_.x, Top() - base::ToIntClamped(pixels.bottom)};
  }

  // The device draws into this bitmap by pointer. Being declared later, it is destroyed first.
  ElementPicture picture_;
  CJXQ_GeDevice device_;
  pdf::RenderSetup setup_;
  float scale_ = 1;
};

// How it meets the page. A transparency group that is isolated, or blends itself, has the last word.
BlendType BlendOf(const CJXQDFLR_ContentElement& element) {
  if (element.IsNormalBlend()) return BlendType::Normal;
  if (!element.GetPageObject()) return BlendType::Multiply;  // an annotation that blends, such as a highlight
  BlendType blend = element.GetPageObject()->general_state.GetBlendMode();
  for (const CJXQDFLR_PageObjectElement* link : CollectEnclosingForms(element)) {
    const CJXQPDF_PageObjects* form = link->GetObjectHolder();
    // A form that is no transparency group leaves the blend mode of its content as it is.
    if (!form || !form->GetTransparency().group) continue;
    const BlendType of_group = link->GetPageObject()->general_state.GetBlendMode();
    // An object with Screen inside an isolated group that is itself Normal comes out as Normal,
    // because it blends only within that group. In a Normal group that is not isolated it keeps
    // Screen.
    if (form->GetTransparency().isolated || of_group != BlendType::Normal) blend = of_group;
  }
  return blend;
}

// Relies on the order of ElementKind: region kinds after kFigure do not count, and without a link
// they get no picture.
bool IsDrawnThroughChildren(const CJXQDFLR_ContentElement& element) {
  return element.IsRegion() && element.GetKind() <= ElementKind::kFigure;
}

std::optional<ElementPicture> RenderAlone(const CJXQDFLR_ContentElement& element, RenderObjects objects,
                                          const CJXQDFLR_Rect& rect, float scale, uint32_t flags) {
  Easel easel;
  // The order matters: the budget is looked at before a bitmap is allocated, and `objects` is
  // moved only once the easel stands.
  if (HasCostEnough(element) || !easel.Setup(rect.NullIfZero(), scale, flags) ||
      !easel.DrawElement(element, std::move(objects), rect)) {
    return std::nullopt;
  }
  return easel.Take(BlendOf(element));
}

// Adds what is to be drawn within `clip`. False when that is nothing, or anything that cannot be drawn.
bool ListInPaintingOrder(ElementSpan elements, const CJXQDFLR_Rect& clip, std::vector<BoxedElement>& listed) {
  ElementList sorted(elements.begin(), elements.end());
  SortInPaintingOrder(sorted);
  // `listed` may already hold elements of outer calls, so only growth tells whether this call
  // found something.
  const size_t before = listed.size();
  for (const CJXQDFLR_ContentElement* element : sorted) {
    const CJXQDFLR_Rect box = BoxOf(*element).Intersection(clip);
    if (box.IsInvalid()) continue;
    if (IsDrawnThroughChildren(*element)) {
      // The cut box becomes the clip of the children, so they never reach beyond their region. One
      // nested region without anything to draw makes the whole list fail; a region that misses the
      // clip was skipped above.
      if (!ListInPaintingOrder(AsAIContentElement(element)->children(), box, listed)) return false;
    } else if (element->link()) {
      listed.push_back({element, box});
    } else {
      return false;
    }
  }
  return listed.size() > before;
}

// Adds what can be drawn in `region`. Detected regions consist of what is in them; the lite edition knows
// fewer kinds.
void ListDrawable(ElementSpan elements, const CJXQDFLR_Rect& region, std::vector<BoxedElement>& listed) {
  constexpr PerEdition<ElementKind> kLastRegion{.full = ElementKind::kBibliography,
                                                .lite = ElementKind::kChemFormula};
  ElementList sorted(elements.begin(), elements.end());
  SortInPaintingOrder(sorted);
  for (const CJXQDFLR_ContentElement* element : sorted) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!box.Meets(region)) continue;
    if (element->IsRegion() && element->GetKind() <= kLastRegion[element->GetVersion()]) {
      // Unlike ListInPaintingOrder, this passes the region on unchanged, and a child is taken even
      // where it lies outside its parent's box. An element that cannot be drawn is passed over
      // without failing the rest.
      ListDrawable(AsAIContentElement(element)->children(), region, listed);
    } else if (element->link()) {
      listed.push_back({element, box});
    }
  }
}

}  // namespace

bool HasCostEnough(const CJXQDFLR_ContentElement& element) {
  CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  // Two separate limits: the budget holds what was charged in advance, the run what rendering
  // really took.
  return context.budget.IsExhausted() || context.PerJob<PageRendering>().run.IsOutOfWork();
}

// Takes the smallest of the wanted scale, the one that fits the longer side and the one that fits
// the area. A side of zero makes the area limit infinite, which leaves the choice to the other
// two; an infinite side brings the scale down to 0. Doubles keep the product of the sides from
// overflowing.
float CappedScale(const CJXQDFLR_Rect& rect, float scale) {
  const double width = double{rect.right} - rect.left;
  const double height = double{rect.top} - rect.bottom;
  const double for_side = kMaxElementPictureSide / std::max(width, height);
  const double for_area = std::sqrt(kMaxElementPicturePixels / (width * height));
  return static_cast<float>(std::min<double>({scale, for_side, for_area}));
}

CJXQDFLR_Rect ScaleRectCapped(const CJXQDFLR_Rect& rect, float scale) {
  return Scaled(rect, CappedScale(rect, scale));
}

// Only edges on the same whole number give an empty side: 5 to 5.2 already becomes 5 to 6, while 5
// to 5 needs `keep_one_pixel` to become 5 to 6. A reversed rect stays reversed.
CJXQDFLR_Rect RoundRectOutward(const CJXQDFLR_Rect& rect, bool keep_one_pixel) {
  CJXQDFLR_Rect whole{std::floor(rect.left), std::ceil(rect.right), std::floor(rect.bottom),
                      std::ceil(rect.top)};
  if (keep_one_pixel && whole.right == whole.left) ++whole.right;
  if (keep_one_pixel && whole.top == whole.bottom) ++whole.top;
  return whole;
}

std::optional<ElementPicture> RenderElementToBitmap(const CJXQDFLR_ContentElement& element,
                                                    CJXQDFLR_IntRange range, const CJXQDFLR_Rect& rect,
                                                    float scale, uint32_t flags) {
  // Here `range` plays no part, and `rect` serves as a clip: the picture shrinks to what the
  // children take of it.
  if (IsDrawnThroughChildren(element)) {
    return RenderElementsToBitmap(AsAIContentElement(&element)->children(), rect, scale, flags);
  }
  if (!element.link()) return std::nullopt;
  return RenderAlone(element, AddElementRenderObjects(element, range), rect, scale, flags);
}

std::optional<ElementPicture> RenderElementToBitmap(const CJXQDFLR_ContentElement& element,
                                                    const CJXQDFLR_Rect& rect, float scale) {
  return RenderElementToBitmap(element, element.GetCharIntRange(), rect, scale);
}

std::optional<ElementPicture> RenderElementSilhouette(const CJXQDFLR_ContentElement& element,
                                                      const CJXQDFLR_Rect& rect, float scale) {
  return IsOpaqueImage(element) ? RenderAlone(element, SilhouetteOfImage(element), rect, scale, 0)
                                : RenderElementToBitmap(element, rect, scale);
}

std::optional<ElementPicture> RenderElementsToBitmap(ElementSpan elements, const CJXQDFLR_Rect& clip,
                                                     float scale, uint32_t flags) {
  std::vector<BoxedElement> listed;
  // Success means that at least one element was listed, so front() below has something to return.
  if (!ListInPaintingOrder(elements, clip, listed)) return std::nullopt;
  CJXQDFLR_Rect all;
  for (const BoxedElement& entry : listed) all.Union(entry.box);

  Easel easel;
  if (HasCostEnough(*elements.front()) || !easel.Setup(all, scale, flags)) {
    return std::nullopt;
  }
  for (const auto& [element, box] : listed) {
    // Each element brings its own copy of the forms around it. One failure gives up the whole
    // picture, as the elements still to come would be missing.
    if (!easel.DrawElement(*element, AddElementRenderObjects(*element, element->GetCharIntRange()), box)) {
      return std::nullopt;
    }
  }
  return easel.Take();
}

std::optional<ElementPicture> RenderElementsToBitmap(ElementSpan elements, const CJXQDFLR_Rect& region,
                                                     float scale, Drawn) {
  std::vector<BoxedElement> listed;
  ListDrawable(elements, region, listed);
  Easel easel;
  // The test for an empty list has to come first: it guards both front() here and the one in
  // DrawTogether.
  if (listed.empty() || HasCostEnough(*elements.front()) ||
      !easel.Setup(region.NullIfZero(), scale, /*flags=*/0) || !easel.DrawTogether(listed, region)) {
    return std::nullopt;
  }
  return easel.Take();
}

std::optional<ElementPicture> RenderStructureElementToBitmap(const CJXQDFLR_StructureElement& element,
                                                             const CJXQDFLR_Rect& region, float scale) {
  // The list is a temporary that lasts until the call returns; the picture keeps nothing of it.
  return RenderElementsToBitmap(GetContentElementsDeep(element), region, scale, Drawn::kTogether);
}

std::optional<ElementPicture> RenderPageObjectToBitmap(CJXQPDF_Page& page, CJXQPDF_PageObject& object,
                                                       const CJXQ_Matrix& matrix, const CJXQDFLR_Rect& rect,
                                                       float scale, uint32_t flags) {
  Easel easel;
  if (!easel.Setup(rect, scale, flags)) return std::nullopt;
  // A rendering of its own, so nothing is charged to a recognising job. It is built only after
  // Setup has accepted the rect.
  PageRendering rendering(page);
  easel.Draw(rendering.run, {.own = &object, .to_page = matrix}, rect);
  return easel.Take();
}

}  // namespace layout
