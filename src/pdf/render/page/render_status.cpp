/*
 * Walks lists of page objects and paints each on the device. An object passes the visibility
 * tests, pays for its estimated work and sets its clip before it is drawn, either through a group
 * or by the method for its type; a form starts a nested status one level deeper on the same
 * device. Budgets and the stop flag live in the shared run, so a stop deep inside a form is seen
 * by the lists around it. ContinueObject takes one object at a time and can pause within an image.
 */
#include "pdf/render/page/render_status.h"

#include "base/limits.h"
#include "graphics/device/render_device.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/page/text_object.h"
#include "pdf/render/page/doc_render_data.h"
#include "pdf/render/page/image_renderer.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/transfer_functions.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFF;

// Hairlines and smoothed glyphs reach a little beyond the box of their object.
constexpr float kInkMargin = 2;  // pixels

// What drawing roughly costs, in units of the budget, before the device charges for edges and pixels.
constexpr int kObjectWork = 400;
constexpr int kCulledObjectWork = 4;
constexpr int kPointWork = 40;
constexpr int kGlyphWork = 100;

// Charged before drawing: a text of 50 items costs 400 + 50 * 100 = 5400 units. Forms pay only the
// flat price here, as their objects are charged one by one in the nested list.
int64_t EstimateWork(const CJXQPDF_PageObject& object) {
  if (const CJXQPDF_TextObject* text = object.AsText())
    return kObjectWork + int64_t{text->CountItems()} * kGlyphWork;
  if (const CJXQPDF_PathObject* path = object.AsPath())
    return kObjectWork + path->path.GetPoints().size() * kPointWork;
  return kObjectWork;
}

pdf::Argb PlainColor(const pdf::Paint& paint) {
  // Zero has no alpha either, so a paint without colour leaves no mark, where opaque black would.
  if (paint.value == pdf::kNoColorValue) return 0;
  return ArgbFromColorRef(std::clamp(base::ToIntClamped(paint.opacity * 255), 0, 255), paint.value);
}

}  // namespace

// While the status lives, the device charges its own work to the budget of this level. The
// destructor puts the previous budget back, so statuses on one device must end in the reverse
// order of their start.
CJXQPDF_RenderStatus::CJXQPDF_RenderStatus(pdf::RenderRun& run, CJXQ_RenderDevice& device,
                                           const pdf::RenderSetup& setup)
    : run_(run),
      device_(device),
      setup_(setup),
      clip_(device),
      outer_budget_(device.ExchangeBudget(&run.BudgetAt(setup.level))) {}

CJXQPDF_RenderStatus::~CJXQPDF_RenderStatus() { device_.ExchangeBudget(outer_budget_); }

// ---- The walk ----

CJXQ_FloatRect CJXQPDF_RenderStatus::VisibleArea(const CJXQ_Matrix& matrix) const {
  CJXQ_FloatRect area = CJXQ_FloatRect::FromIntRect(device_.GetClipBox());
  area.Inflate(kInkMargin, kInkMargin);  // thin lines fill pixels beside their boxes
  // The margin was added in pixels before this transformation, so it stays two pixels wide at any
  // zoom.
  return matrix.InverseOrIdentity().TransformRect(area);
}

void CJXQPDF_RenderStatus::DrawObjectList(const CJXQPDF_PageObjects& objects, const CJXQ_Matrix& matrix) {
  // Content that was cut off in parsing is reported, but what is left of it is still drawn; only
  // too deep nesting ends the list here.
  if (setup_.level > base::limits::kMaxRenderLevel || objects.HasLostContent()) run_.NoteLostContent();
  if (setup_.level > base::limits::kMaxRenderLevel) return;
  // Skipping costs time too, so a nested list pays for all its objects in advance, 4000 units for
  // 1000 of them. If the budget refuses, none is drawn.
  if (setup_.level > 0 && !run_.budget.Spend(objects.CountObjects() * kCulledObjectWork)) return;
  const CJXQ_FloatRect view = VisibleArea(matrix);
  // Objects of a knockout group replace the earlier ones instead of covering them, so the picture
  // from before the first object is kept.
  const std::unique_ptr<CJXQ_DIBitmap> initial = setup_.knockout ? device_.GetBitmap().Clone() : nullptr;
  for (const std::unique_ptr<CJXQPDF_PageObject>& object : objects.GetObjects()) {
    // The flag belongs to the run and stays set: when the stop object lies inside a form, the
    // lists around it return at their next object.
    run_.stopped |= object.get() == setup_.stop_object;
    if (run_.stopped) return;
    if (!pdf::IsInView(object->GetPaintedBox(), view)) continue;
    if (options().HideBackgroundArtifacts && run_.context.hidden_artifacts_.contains(object.get())) continue;
    if (initial) KnockOut(*object, matrix, *initial);
    DrawOneObject(*object, matrix);
  }
}

// False if the object is not to be drawn; else its clip is in force.
bool CJXQPDF_RenderStatus::BeginObject(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix) {
  // Hidden objects are dropped before they cost anything; the clip comes last because it changes
  // the device.
  if (options().OptionalContent && !options().OptionalContent->UpdateObjectVisibility(&object)) return false;
  if (!run_.BudgetAt(setup_.level).Spend(EstimateWork(object))) return false;
  clip_.ApplyObjectClip(object.clip_path, matrix, options());
  return !device_.GetClipBox().IsEmpty();
}

void CJXQPDF_RenderStatus::DrawOneObject(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix) {
  const base::BudgetScope budget(run_.budget);
  if (BeginObject(object, matrix) && !DrawWithGroup(object, matrix)) DrawObjectByType(object, matrix);
}

// Returns true while an image is unfinished; the caller then has to come back with the same
// object, whose checks, charge and clip are not repeated. Other types are drawn in one call,
// without asking the pause.
bool CJXQPDF_RenderStatus::ContinueObject(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix,
                                          IJXQ_Pause* pause) {
  const base::BudgetScope budget(run_.budget);  // also at the top: one dear colour must not cost the rest
  // Background artifacts are recorded as well as skipped, because DrawObjectList only looks them
  // up in this set.
  if (options().HideBackgroundArtifacts && object.IsForm() && object.IsBackgroundArtifact()) {
    run_.context.hidden_artifacts_.insert(&object);
    return false;
  }
  if (!unfinished_image_) {
    if (!BeginObject(object, matrix) || DrawWithGroup(object, matrix)) return false;
    if (!object.IsImage()) {
      DrawObjectByType(object, matrix);
      return false;
    }
    unfinished_image_ = std::make_unique<CJXQPDF_ImageRenderer>(*this, *object.AsImage(), matrix);
    unfinished_image_->Start();
  }
  if (unfinished_image_->Continue(pause)) return true;
  unfinished_image_.reset();
  return false;
}

void CJXQPDF_RenderStatus::DrawObjectByType(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix) {
  switch (object.GetType()) {
    case pdf::PageObjectType::Text:
      // Editors don't offer what nobody can see.
      object.SetVisible(object.AsText()->GetFont() || object.AsText()->GetItems().empty());
      return DrawTextObject(*object.AsText(), matrix);
    case pdf::PageObjectType::Path:
      return DrawPathObject(*object.AsPath(), matrix);
    case pdf::PageObjectType::Image:
      return DrawImageObject(*object.AsImage(), matrix);
    case pdf::PageObjectType::Shading:
      return ProcessShading(*object.AsShading(), matrix);
    case pdf::PageObjectType::Form:
      return DrawFormObject(*object.AsForm(), matrix);
  }
}

// Rounds outwards, so that partly covered pixels count: a box from 10.5 to 20.2 grows to 8.5 to
// 22.2 and gives 8 to 23. The result is empty if the object lies outside the clip.
CJXQ_IntRect CJXQPDF_RenderStatus::GetClippedDeviceRect(const CJXQPDF_PageObject& object,
                                                        const CJXQ_Matrix& matrix) const {
  CJXQ_FloatRect box = matrix.TransformRect(object.GetPaintedBox());
  box.Inflate(kInkMargin, kInkMargin);
  return box.GetOuterRect().Intersected(device_.GetClipBox());
}

// ---- Colours ----

pdf::Paint CJXQPDF_RenderStatus::GetPaint(const CJXQPDF_PageObject& object, pdf::PaintUse use,
                                          const CJXQ_Matrix& matrix) const {
  const bool fills = use == pdf::PaintUse::Fill;
  // Starts from the paint handed down by the enclosing form; the object's own colour replaces it
  // only if it has a colour space and own colours count.
  pdf::Paint paint = fills ? setup_.fill : setup_.stroke;
  if (const CJXQPDF_ColorStateData* state = object.color_state.Get(); state && !setup_.uncolored) {
    if (const CJXQPDF_Color& color = fills ? state->fill_color : state->stroke_color; color.space()) {
      paint.value = fills ? state->fill_value : state->stroke_value;
      // A pattern that a form has inherited stays where it was.
      if (color.GetPattern().get() != paint.pattern) paint.pattern_owner_to_device = matrix;
      paint.pattern = color.GetPattern().get();
      if (color.IsPattern() && !paint.pattern) paint.value = pdf::kNoColorValue;
    }
  }
  // kNoColorValue is a marker and no colour, so it must not go through the tables.
  if (const auto tables = GetTransferTables(object); tables && paint.value != pdf::kNoColorValue) {
    paint.value = tables->TranslateColor(paint.value);
  }
  const float own_opacity =
      fills ? object.general_state.GetFillAlpha() : object.general_state.GetStrokeAlpha();
  // Replaces the opacity that came with an inherited paint: 0.5 of the object under 0.5 of the
  // setup gives 0.25.
  paint.opacity = setup_.shape_only ? 1 : own_opacity * setup_.opacity;
  return paint;
}

pdf::Argb CJXQPDF_RenderStatus::GetFillColor(const pdf::Paint& paint, pdf::PageObjectType type) const {
  return type == pdf::PageObjectType::Text ? options().TranslateTextColor(PlainColor(paint))
                                           : GetStrokeColor(paint, type);
}

pdf::Argb CJXQPDF_RenderStatus::GetStrokeColor(const pdf::Paint& paint, pdf::PageObjectType type) const {
  // White paths mostly imitate the paper, and so take its new colour.
  if (type == pdf::PageObjectType::Path && paint.value == kWhite &&
      options().ColorScheme == CJXQPDF_ColorScheme::MirroredLightness) {
    // TranslateColor would turn white into black here, which need not be the background colour.
    return ArgbFromColorRef(pdf::AlphaOf(PlainColor(paint)), options().BackgroundColor);
  }
  return options().TranslateColor(PlainColor(paint));
}

std::shared_ptr<const CJXQPDF_TransferTables> CJXQPDF_RenderStatus::GetTransferTables(
    const CJXQPDF_PageObject& object) const {
  const CJXQPDF_Object* function = object.general_state ? object.general_state->transfer_function : nullptr;
  if (!function || !run_.context.document()) return nullptr;
  auto tables = run_.context.document()->GetDocRenderData().GetTransferTables(*function);
  // Null also stands for tables that change nothing, so callers skip the mapping with one test.
  return tables && !tables->identity ? tables : nullptr;
}

// White paper takes the background colour and black ink that of the foreground; inverted, the other way
// round.
void CJXQPDF_RenderStatus::ApplyColorScheme(CJXQ_DIBitmap& bitmap) const {
  if (options().ColorScheme == CJXQPDF_ColorScheme::Gray) {
    bitmap.MapToColorRange(options().BackgroundColor, options().ForegroundColor);
  } else if (options().ColorScheme == CJXQPDF_ColorScheme::Inverted) {
    bitmap.MapToColorRange(options().ForegroundColor, options().BackgroundColor);
  }
}

// ---- Paths ----

const CJXQ_StrokeStyleData& CJXQPDF_RenderStatus::GetStrokeStyle(const CJXQPDF_PageObject& object) const {
  static const CJXQ_StrokeStyleData kDefaultStyle;
  return object.stroke_style ? *object.stroke_style : kDefaultStyle;
}

void CJXQPDF_RenderStatus::DrawPathObject(const CJXQPDF_PathObject& object, const CJXQ_Matrix& matrix) {
  const CJXQ_Matrix to_device = object.matrix * matrix;
  if (!object.path || !IsMatrixDrawable(to_device)) return;

  const CJXQ_StrokeStyleData* style = object.stroke ? &GetStrokeStyle(object) : nullptr;
  CJXQ_StrokeStyleData hairline;
  if (style && options().Has(pdf::render_flag::kThinLines)) {
    hairline = *style;
    hairline.line_width = 0;
    style = &hairline;
  }
  // Patterns get the matrix of the list and not to_device, since the path's own matrix must not
  // move them.
  const pdf::Paint fill = object.IsFilled() ? GetPaint(object, pdf::PaintUse::Fill, matrix) : pdf::Paint{};
  const pdf::Paint stroke = style ? GetPaint(object, pdf::PaintUse::Stroke, matrix) : pdf::Paint{};
  const pdf::FillRule plain_fill = fill.pattern ? pdf::FillRule::None : object.fill_rule;
  const CJXQ_StrokeStyleData* plain_stroke = stroke.pattern ? nullptr : style;

  // Fills come before strokes, whichever of the two has a pattern, so the stroke ends up on top. A
  // part with a pattern is left out of the plain call below, or it would be painted twice.
  if (fill.pattern) DrawWithPattern(fill, *object.path, to_device, object.fill_rule, nullptr);
  if (plain_fill != pdf::FillRule::None || plain_stroke) {
    const pdf::FillMode mode{.rule = plain_fill,
                             .full_cover = options().Has(pdf::render_flag::kFullCoverPaths),
                             .no_rect_shortcut = options().Has(pdf::render_flag::kSmoothRectangles),
                             .group = plain_stroke != nullptr,
                             .text = setup_.in_glyph,
                             .aliased = options().Has(pdf::render_flag::kAliasedPaths)};
    device_.DrawPath(*object.path, &to_device, plain_stroke,
                     plain_fill != pdf::FillRule::None ? GetFillColor(fill, object.GetType()) : 0,
                     plain_stroke ? GetStrokeColor(stroke, object.GetType()) : 0, mode);
  }
  if (stroke.pattern) DrawWithPattern(stroke, *object.path, to_device, pdf::FillRule::None, style);
}

// Strokes if there is a style, else fills.
void CJXQPDF_RenderStatus::DrawWithPattern(const pdf::Paint& paint, const CJXQ_PathData& path,
                                           const CJXQ_Matrix& path_to_device, pdf::FillRule rule,
                                           const CJXQ_StrokeStyleData* stroke) {
  // The pattern is painted over the whole clip box, and the path, set as clip, gives it its shape.
  // The state is restored even if clipping fails, so that later objects do not inherit the clip.
  device_.SaveState();
  const pdf::FillMode mode{.rule = rule, .aliased = options().Has(pdf::render_flag::kAliasedPaths)};
  if (stroke ? device_.ClipToStrokedPath(path, &path_to_device, *stroke)
             : device_.ClipToFilledPath(path, &path_to_device, mode)) {
    DrawPatternColorObject(paint, CJXQ_IntRect(device_.GetClipBox()));
  }
  device_.RestoreState();
}

void CJXQPDF_RenderStatus::DrawPatternColorObject(const pdf::Paint& paint, const CJXQ_IntRect& area) {
  // The pattern must be set, as DrawPathObject makes sure; one that fails to load leaves the area
  // unpainted.
  if (area.IsEmpty() || !paint.pattern->Load()) return;
  if (CJXQPDF_TilingPattern* tiling = paint.pattern->AsTiling())
    return DrawTilingPattern(*tiling, paint, area);
  DrawShading(*paint.pattern->AsShading(), paint.pattern->pattern_matrix() * paint.pattern_owner_to_device,
              area, paint.opacity);
}

// ---- Forms and images ----

void CJXQPDF_RenderStatus::DrawFormObject(const CJXQPDF_FormObject& object, const CJXQ_Matrix& matrix) {
  if (!object.form) return;
  const CJXQPDF_Dictionary* dictionary = object.form->GetDict();
  IJXQPDF_OCContext* optional_content = options().OptionalContent;
  if (dictionary && optional_content && !optional_content->IsGroupVisible(dictionary->GetDictFor("OC")))
    return;

  pdf::RenderSetup setup = setup_.Child();
  setup.form_resources = object.form->GetResources();
  // Resolved here, these paints serve the objects in the form that set no colour of their own.
  setup.fill = GetPaint(object, pdf::PaintUse::Fill, matrix);
  setup.stroke = GetPaint(object, pdf::PaintUse::Stroke, matrix);
  // Without a DIB_Argb32 device, or where only shapes count, the group is drawn as an ordinary
  // one, its objects over each other.
  setup.knockout = object.form->GetTransparency().knockout && !setup_.shape_only &&
                   device_.GetBitmap().format() == DIB_Argb32;
  CJXQPDF_RenderStatus(run_, device_, setup).DrawObjectList(*object.form, object.matrix * matrix);
}

void CJXQPDF_RenderStatus::DrawImageObject(const CJXQPDF_ImageObject& image, const CJXQ_Matrix& matrix) {
  CJXQPDF_ImageRenderer renderer(*this, image, matrix);
  renderer.Start();
  // Drives the renderer that ContinueObject uses to its end at once, with no pause to ask.
  while (renderer.Continue(nullptr)) {
  }
}
