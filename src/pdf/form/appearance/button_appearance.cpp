// Push buttons, check boxes and radio buttons.

#include <algorithm>

#include "pdf/core/objects/object.h"
#include "pdf/edit/edit_provider.h"
#include "pdf/form/appearance/marks.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/model/form_field.h"

namespace pdf {
namespace {

// Taken from the background colour while the button is held down.
constexpr float kPressedShade = 0.25f;

// The character of the ZapfDingbats font that would draw the mark.
CPWL_GlyphStyle MarkStyleOf(const CJXQPDF_FormControl& control) {
  // Just the first character counts. A missing or unknown one falls to the default, which depends
  // on the type of the field.
  const CJXQ_WideString caption = control.GetCharacteristics().WidgetCharacteristicsGetCaption("CA");
  switch (caption.empty() ? u'\0' : caption[0]) {
    case u'4':
      return CPWL_GlyphStyle::Check;
    case u'l':
      return CPWL_GlyphStyle::Circle;
    case u'8':
      return CPWL_GlyphStyle::Cross;
    case u'u':
      return CPWL_GlyphStyle::Diamond;
    case u'n':
      return CPWL_GlyphStyle::Square;
    case u'H':
      return CPWL_GlyphStyle::Star;
    default:
      return control.GetField().FormFieldGetPublicType() == FieldType::RadioButton ? CPWL_GlyphStyle::Circle
                                                                                   : CPWL_GlyphStyle::Check;
  }
}

// The circle sits 1 inside the largest square in the middle of the window, which leaves room for
// the outer half of its line.
void DrawRoundFrame(Canvas& canvas, const WidgetLook& look, bool is_down) {
  CJXQ_FloatRect circle = FloatRectDeflatedCopy(FloatRectCenterSquare(look.window), 1);
  WidgetBorder border = look.border;
  const bool is_beveled = border.style == CPWL_BorderStyle::Beveled;
  // Pressed() swaps the bevel colours, so this has to be set before it: the darker shade is at the
  // bottom right while the button is up and at the top left while it is down. That is why a
  // beveled button keeps its plain background when pressed.
  if (is_beveled) border.right_bottom = ColorSubtract(look.background, kPressedShade);
  canvas.Fill(BuildCirclePath(circle),
              is_down && !is_beveled ? ColorSubtract(look.background, kPressedShade) : look.background);
  DrawCircleBorder(canvas, circle, is_down ? border.Pressed() : border);
}

// ---- Push buttons ----

// What a push button shows in one of its states.
struct Face {
  CJXQ_WideString caption;
  const CJXQPDF_Stream* icon = nullptr;
  const char* icon_name = "";  // for an icon without a name

  // An icon alone is enough for a face; DrawPushButton replaces an empty one.
  bool IsEmpty() const { return caption.empty() && !icon; }
};

Face ReadFace(const CJXQPDF_WidgetCharacteristics& characteristics, ButtonState state) {
  // The state is used as the index, so the rows must keep the order of ButtonState.
  constexpr struct {
    const char *caption, *icon, *icon_name;
  } kKeys[] = {{"CA", "I", "ImgA"}, {"RC", "RI", "ImgB"}, {"AC", "IX", "ImgC"}};
  const auto& keys = kKeys[static_cast<int>(state)];
  return {characteristics.WidgetCharacteristicsGetCaption(keys.caption), characteristics.GetIcon(keys.icon),
          keys.icon_name};
}

// DrawFace casts the number stored in the form to this type, so the order is fixed: 0 is Alone and
// 6 is OverIcon.
enum class CaptionPosition { Alone, None, BelowIcon, AboveIcon, RightOfIcon, LeftOfIcon, OverIcon };

struct FaceLayout {
  CJXQ_FloatRect caption, icon;  // empty: it does not show
};

// A caption of automatic size takes a third of the button, any other what it needs. If that leaves nothing to
// the icon, the caption stands alone.
FaceLayout LayOutFace(const CJXQ_FloatRect& rect, CaptionPosition position, TextSize caption,
                      bool auto_size) {
  constexpr float kCaptionShare = 1.0f / 3;
  // In a button 90 wide and 30 high, an automatic caption gets a height of 10 and a width of at
  // least 30, or more if its text is wider.
  const float height = auto_size ? rect.Height() * kCaptionShare : caption.height;
  float width = caption.width;
  if (auto_size) width = std::max(width, rect.Width() * kCaptionShare);
  FaceLayout layout{.caption = rect, .icon = rect};
  switch (position) {
    case CaptionPosition::Alone:
      return {.caption = rect, .icon = {}};
    case CaptionPosition::None:
      return {.caption = {}, .icon = rect};
    case CaptionPosition::OverIcon:
      return layout;
    case CaptionPosition::BelowIcon:
      // Caption and icon share this edge: with a height of 10 in a rectangle from 0 to 30, the
      // caption takes 0 to 10 and the icon 10 to 30.
      layout.caption.top = layout.icon.bottom = rect.bottom + height;
      break;
    case CaptionPosition::AboveIcon:
      layout.caption.bottom = layout.icon.top = rect.top - height;
      break;
    case CaptionPosition::RightOfIcon:
      layout.caption.left = layout.icon.right = rect.right - width;
      break;
    case CaptionPosition::LeftOfIcon:
      layout.caption.right = layout.icon.left = rect.left + width;
      break;
  }
  // A caption 40 high below an icon in a button 30 high would put the icon's bottom above its top.
  // Such an icon is dropped and the caption gets the whole rectangle.
  return layout.icon.IsEmpty() ? FaceLayout{.caption = rect, .icon = {}} : layout;
}

// Each direction decides for itself whether it scales. With 40 by 20 of room, an icon of 80 by 20
// and WhenBigger, the factors are 0.5 and 1; a proportional fit then uses 0.5 for both.
CJXQ_PointF IconScale(const CJXQ_FloatRect& rect, TextSize icon, const CJXQPDF_IconFitDict& fit) {
  const CJXQ_FloatRect plate = FloatRectDeflatedCopy(rect, 1);
  const auto scale_along = [&](float room, float size) {
    const ScaleWhen when = fit.IconFitGetScaleWhen();
    const bool scales = when == ScaleWhen::Always || (when == ScaleWhen::WhenBigger && room < size) ||
                        (when == ScaleWhen::WhenSmaller && room > size);
    // The lower limit of 1 keeps an icon with an empty box from causing a division by zero.
    return scales ? room / std::max(size, 1.0f) : 1.0f;
  };
  const CJXQ_PointF scale{scale_along(plate.Width(), icon.width), scale_along(plate.Height(), icon.height)};
  if (!fit || !fit.IconFitIsProportional()) return scale;
  return {std::min(scale.x, scale.y), std::min(scale.x, scale.y)};
}

void DrawIcon(ContentCanvas& canvas, const CJXQ_FloatRect& rect, const Face& face,
              const CJXQPDF_IconFitDict& fit) {
  if (!face.icon || rect.IsEmpty()) return;
  const CJXQPDF_Dictionary& dictionary = *face.icon->GetDict();
  const CJXQ_FloatRect box = dictionary.GetRectFor("BBox").Normalized();
  const CJXQ_PointF scale = IconScale(rect, {box.Width(), box.Height()}, fit);
  // The room left over is shared out by the alignment: 60 free with a share of 0.5 puts 30 on the
  // left. It is negative for an icon that is larger than the rectangle and isn't scaled down.
  const CJXQ_PointF free{rect.Width() - box.Width() * scale.x, rect.Height() - box.Height() * scale.y};
  const CJXQ_PointF share = fit.IconFitGetAlignment();
  // A viewer applies the form's own matrix whenever it draws the form. Putting the inverse in
  // front cancels that, so the placement works on the plain box.
  const CJXQ_Matrix upright = dictionary.GetMatrixFor("Matrix").InverseOrIdentity();
  const CJXQ_Matrix placement{
      scale.x, 0, 0, scale.y, rect.left + free.x * share.x, rect.bottom + free.y * share.y};
  const CJXQ_ByteString name = dictionary.GetStringFor("Name");
  // The clip lasts as long as this object, so it needs a name that lives to the end of the
  // function. It cuts off what an unscaled icon has outside the rectangle.
  const auto clip = canvas.Clip(rect);
  canvas.Form(name.empty() ? std::string_view(face.icon_name) : std::string_view(name), *face.icon,
              upright * placement);
}

// The caption is laid out twice: first in the whole rectangle to learn its size, which decides how
// caption and icon share the room, and then in the part that it gets.
void DrawFace(ContentCanvas& canvas, const CJXQ_FloatRect& rect, const Face& face, const WidgetLook& look,
              const CJXQPDF_WidgetCharacteristics& characteristics, CBA_FontMap& fonts) {
  constexpr int kLastPosition = static_cast<int>(CaptionPosition::OverIcon);
  const int stored = characteristics.GetTextPosition();
  // Numbers outside the known range count as 0, the caption alone.
  auto position = static_cast<CaptionPosition>(stored >= 0 && stored <= kLastPosition ? stored : 0);
  // Without an icon the caption gets all the room, but a form that asks for no caption still gets
  // none.
  if (!face.icon && position != CaptionPosition::None) position = CaptionPosition::Alone;

  CJXQ_Edit_Provider provider(fonts);
  CJXQPDF_VariableText text;
  text.SetProvider(&provider);
  text.SetPlateRect(rect);
  text.SetAlignment(TextAlignment::Centre);
  text.SetFontSize(look.font_size);
  text.SetAutoFontSize(look.font_size == 0);
  text.Initialize();
  text.SetText(face.caption);
  CJXQ_FloatRect content = text.RearrangeAll();
  const FaceLayout layout =
      LayOutFace(rect, position, {content.Width(), content.Height()}, look.font_size == 0);

  DrawIcon(canvas, layout.icon, face, characteristics.GetIconFit());
  if (layout.caption.IsEmpty()) return;
  text.SetPlateRect(layout.caption);
  content = text.RearrangeAll();
  // The text starts at the top of its part. Content 10 high in a part 30 high gives -10, which
  // moves it down to the middle.
  const float to_middle = (content.Height() - layout.caption.Height()) / 2;
  const auto clip = canvas.Clip(rect);
  canvas.Text(GetTextRuns(text, fonts, {.offset = {0, to_middle}}), fonts, look.text_color);
}

}  // namespace

// A radio button is round only if its mark is a circle; with another mark it gets the rectangular
// frame of a check box. The mark comes last, so that it lies on top of the background.
void DrawCheckable(ContentCanvas& canvas, const CJXQPDF_FormControl& control, bool is_checked, bool is_down) {
  const WidgetLook look = ReadWidgetLook(control);
  const CPWL_GlyphStyle mark = MarkStyleOf(control);
  const bool is_radio = control.GetField().FormFieldGetPublicType() == FieldType::RadioButton;
  if (is_radio && mark == CPWL_GlyphStyle::Circle) {
    DrawRoundFrame(canvas, look, is_down);
  } else {
    canvas.FillRect(look.window, is_down ? ColorSubtract(look.background, kPressedShade) : look.background);
    DrawBorder(canvas, look.window, is_down ? look.border.Pressed() : look.border);
  }
  if (is_checked) DrawMark(canvas, look.client, mark, look.text_color, is_radio);
}

void DrawPushButton(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                    ButtonState state) {
  constexpr float kUsualSize = 12;  // where the form names no font
  const CJXQPDF_WidgetCharacteristics characteristics = control.GetCharacteristics();
  WidgetLook look = ReadWidgetLook(control);
  // A size of 0 would mean automatic to DrawFace, so this must be set before the face is laid out.
  if (!control.FormControlGetDefaultAppearance().DAStringHasFont()) look.font_size = kUsualSize;
  const bool is_down = state == ButtonState::Down;
  canvas.FillRect(look.window, is_down ? ColorSubtract(look.background, kPressedShade) : look.background);
  DrawBorder(canvas, look.window, is_down ? look.border.Pressed() : look.border);

  Face face = ReadFace(characteristics, state);
  // A state without a caption and icon of its own shows those of the Up state, on the background
  // and border of the current state.
  if (face.IsEmpty()) face = ReadFace(characteristics, ButtonState::Up);
  // If the form asks for it, the face uses the whole window and may cover the border, which is
  // drawn before it.
  const bool covers_border = characteristics.GetIconFit().IconFitGetFittingBounds();
  DrawFace(canvas, covers_border ? look.window : look.client, face, look, characteristics, fonts);
}

}  // namespace pdf
