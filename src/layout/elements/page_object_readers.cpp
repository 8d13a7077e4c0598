/*
 * Answers how an object is painted: its text direction, blend mode, opacity, colours and clip.
 * Opacity and blending start from the object's own state and then climb the parent links, where
 * only forms that are transparency groups count. The colour getters first check the link's kind,
 * and the stroke flag or text render mode where it matters, and then share one function that joins
 * the stored colour with that opacity. No results are kept between calls, so they may come in any
 * order.
 */
#include "layout/elements/page_object_readers.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "layout/elements/page_object_link.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/page/form_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Link = CJXQDFLR_PageObjectElement;

// The state of the form, if it is a transparency group: only then does it apply to its content as a whole.
const CJXQPDF_GeneralState* GroupStateOf(const Link& link) {
  const CJXQPDF_PageObjects* content = link.GetType() == LinkType::kForm ? link.GetObjectHolder() : nullptr;
  return content && content->GetTransparency().group ? &link.GetPageObject()->general_state : nullptr;
}

bool HasNormalBlendMode(const CJXQPDF_GeneralState& state) {
  return state.GetBlendMode() == BlendType::Normal;
}

// Calls HasOnlyNormalBlend for each object, which calls back here for a nested form, so the check
// reaches every depth. An empty list counts as normal.
bool AllBlendNormally(const CJXQPDF_PageObjects& objects) {
  return std::ranges::all_of(objects.GetObjects(),
                             [](const auto& each) { return HasOnlyNormalBlend(*each); });
}

float AlphaOf(const CJXQPDF_GeneralState& state, Paint paint) {
  return paint == Paint::kFill ? state.GetFillAlpha() : state.GetStrokeAlpha();
}

// The link must have a page object. The callers make sure of it by asking for a path or a text
// first, and so the alpha below has a value too.
std::optional<Argb> ColorOf(const Link& link, Paint paint) {
  const CJXQPDF_ColorState& colors = link.GetPageObject()->color_state;
  if (colors.IsNull()) return std::nullopt;
  const uint32_t bgr = paint == Paint::kFill ? colors->fill_value : colors->stroke_value;
  const uint32_t alpha = std::clamp(*GetPageObjectAlpha(link, paint), 0, 255);
  // The stored colour has red in its lowest byte, the result has blue there: 0x332211 with alpha
  // 255 becomes 0xFF112233.
  return alpha << 24 | (bgr & 0xFF) << 16 | (bgr & 0xFF00) | (bgr >> 16 & 0xFF);
}

}  // namespace

// Because a link that is no text reads as invisible, the text colour getters need no check of
// their own for the kind. A text without a state counts as filled.
pdf::TextRenderMode RenderModeOf(const Link& link) {
  const CJXQPDF_TextObject* text = GetTextObjectOfElement(link);
  if (!text) return pdf::TextRenderMode::Invisible;
  return text->text_state.IsNull() ? pdf::TextRenderMode::Fill : text->text_state->render_mode;
}

CJXQPDF_TextObject* GetTextObjectOfElement(const Link& link) {
  return link.GetType() == LinkType::kText ? link.GetPageObject()->AsText() : nullptr;
}

CJXQPDF_PathObject* GetPathObjectOfElement(const Link& link) {
  return link.GetType() == LinkType::kPath ? link.GetPageObject()->AsPath() : nullptr;
}

CJXQDFLR_FontUtils& GetElementFontUtils(const Link& link) { return FontUtilsOf(link.GetRecognizeContext()); }

int GetFormNestingDepth(const Link& link) {
  if (link.GetType() != LinkType::kForm) return -1;
  int depth = 0;
  // The page's own link is counted as well, so a form within a form on the page gets 2.
  for (const Link* outer = link.GetParent(); outer; outer = outer->GetParent()) ++depth;
  return depth;
}

PageDirection GetTextElementDirectionCode(const Link& link) {
  constexpr float kNoDistance = 0.0001f;
  constexpr float kSinFiveDegrees = 0.0872f;

  const CJXQPDF_TextObject* text = GetTextObjectOfElement(link);
  const int count = text ? text->CountChars() : 0;
  if (count < 2) return PageDirection::kUndetermined;

  const CJXQ_PointF first = link.GetMatrix().Transform(text->GetCharInfo(0).origin);
  const CJXQ_PointF last = link.GetMatrix().Transform(text->GetCharInfo(count - 1).origin);
  const float dx = last.x - first.x, dy = last.y - first.y;
  // Characters that share one origin have no direction, and the division by length below would
  // meet zero.
  if (std::fabs(dx) <= kNoDistance && std::fabs(dy) <= kNoDistance) return PageDirection::kUndetermined;

  const float length = std::hypot(dx, dy);
  // Dividing by the length gives the sine of the slant. A run of 100 across and 8 up gives 0.08
  // and still goes right; with 10 up it is 0.0995, and as the other axis fails too, the text is
  // oblique.
  if (std::fabs(dy / length) <= kSinFiveDegrees) return dx > 0 ? PageDirection::kRight : PageDirection::kLeft;
  if (std::fabs(dx / length) <= kSinFiveDegrees) return dy > 0 ? PageDirection::kUp : PageDirection::kDown;
  return PageDirection::kOblique;
}

// ---- Blending

bool BlendsNormally(const Link& link) { return ProbePageObjectVisibility(link).value_or(true); }

std::optional<bool> ProbePageObjectVisibility(const Link& link) {
  if (link.GetType() == LinkType::kAnnotation) {
    const CJXQPDF_Form* appearance =
        static_cast<const CJXQDFLR_PageObjectElement_Annot&>(link).GetNormalAppearance();
    // An annotation is judged by its appearance alone; the links around it are not asked.
    return appearance ? std::optional(AllBlendNormally(*appearance)) : std::nullopt;
  }
  const CJXQPDF_PageObject* object = link.GetPageObject();
  if (!object) return std::nullopt;
  if (!HasNormalBlendMode(object->general_state)) return false;
  for (const Link* outer = link.GetParent(); outer; outer = outer->GetParent()) {
    const CJXQPDF_GeneralState* group = GroupStateOf(*outer);
    if (group && !HasNormalBlendMode(*group)) return false;
  }
  return true;
}

bool HasOnlyNormalBlend(const CJXQPDF_PageObject& object) {
  if (!HasNormalBlendMode(object.general_state)) return false;
  const CJXQPDF_FormObject* form = object.AsForm();
  // A form object that holds no form counts as normal.
  return !form || !form->form || AllBlendNormally(*form->form);
}

// Asks the object's own state only; a group around it with this mode does not count.
bool UsesSaturationBlend(const Link& link) {
  const CJXQPDF_PageObject* object = link.GetPageObject();
  return object && object->general_state.GetBlendMode() == BlendType::Saturation;
}

std::optional<int> GetPageObjectAlpha(const Link& link, Paint paint) {
  const CJXQPDF_PageObject* object = link.GetPageObject();
  if (!object) return std::nullopt;
  int alpha = RoundFloatToInt(AlphaOf(object->general_state, paint) * 255);
  for (const Link* outer = link.GetParent(); outer; outer = outer->GetParent()) {
    const CJXQPDF_GeneralState* group = GroupStateOf(*outer);
    // An object at 0.8 starts at 204, and a group at 0.5 around it makes that 102. The value is
    // rounded to a whole number at each step.
    if (group) alpha = RoundFloatToInt(static_cast<float>(alpha) * AlphaOf(*group, paint));
  }
  return alpha;
}

// ---- Colours

std::optional<Argb> GetPathFillColor(const Link& link) {
  return GetPathObjectOfElement(link) ? ColorOf(link, Paint::kFill) : std::nullopt;
}

std::optional<Argb> GetPathStrokeColor(const Link& link) {
  const CJXQPDF_PathObject* path = GetPathObjectOfElement(link);
  return path && path->stroke ? ColorOf(link, Paint::kStroke) : std::nullopt;
}

std::optional<Argb> GetTextFillColor(const Link& link) {
  return pdf::Fills(RenderModeOf(link)) ? ColorOf(link, Paint::kFill) : std::nullopt;
}

std::optional<Argb> GetTextStrokeColor(const Link& link) {
  return IsTextStrokeRenderMode(link) ? ColorOf(link, Paint::kStroke) : std::nullopt;
}

std::optional<Argb> GetOnlyTextColor(const Link& link) {
  const pdf::TextRenderMode mode = RenderModeOf(link);
  const std::optional<Argb> fill = GetTextFillColor(link);
  // The colours are compared with their alpha, so a fill and an outline of the same hue but
  // different opacity count as two colours. Modes other than these two give nothing.
  const bool has_one = mode == pdf::TextRenderMode::Fill ||
                       (mode == pdf::TextRenderMode::FillStroke && GetTextStrokeColor(link) == fill);
  return has_one ? fill : std::nullopt;
}

bool IsTextStrokeRenderMode(const Link& link) { return pdf::Strokes(RenderModeOf(link)); }

LabColor RgbToLab(int red, int green, int blue) {
  // Black would make the brightness zero, which is a divisor below.
  if (red == 0 && green == 0 && blue == 0) return {};
  const auto r = static_cast<float>(red), g = static_cast<float>(green), b = static_cast<float>(blue);
  // These weights are the sums of the three rows below, as in 0.49 + 0.177 = 0.667, so each row is
  // measured as its share of the total. For a grey the level cancels out: 50 and 200 both give an
  // l near 1.3.
  const float brightness = 0.667f * r + 1.132f * g + 1.2f * b;
  const auto scaled = [&](float value, float of_white) {
    return std::pow(value / brightness / of_white, 1.0f / 3);
  };
  const float x = scaled(0.49f * r + 0.31f * g + 0.2f * b, 95.047f);
  const float y = scaled(0.177f * r + 0.812f * g + 0.01f * b, 100.0f);
  const float z = scaled(0.01f * g + 0.99f * b, 108.883f);
  return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

// ---- Clips

bool HasClipPath(const Link& link) {
  // A clip state that holds neither paths nor text counts as no clip.
  const CJXQPDF_PageObject* object = link.GetPageObject();
  if (!object || object->clip_path.IsNull()) return false;
  return !object->clip_path->paths.empty() || !object->clip_path->text_groups.empty();
}

CJXQDFLR_Rect GetPageObjectClipBox(const Link& link, Space space) {
  if (!HasClipPath(link)) return {};
  const CJXQPDF_PageObject& object = *link.GetPageObject();
  // The clip box is in the space of whatever contains the object. The parent's matrix therefore
  // takes it to the page, and the inverse of the object's own matrix takes it into object space.
  const CJXQ_Matrix matrix =
      space == Space::kPage ? link.GetParent()->GetMatrix() : OwnMatrixOf(object).InverseOrIdentity();
  return CJXQDFLR_Rect::FromFloatRect(matrix.TransformRect(object.clip_path.GetClipBox()));
}

}  // namespace layout
