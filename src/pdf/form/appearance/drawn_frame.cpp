/*
 * Reads stored appearances back by parsing them into page objects, to learn what they really show.
 * One use finds the frame drawn around check boxes and radio buttons and writes it into the
 * widget's dictionaries, where the form itself gave no colours. The other tells whether a
 * control's stored look shows its current value, by comparing the letters drawn with the text of
 * the field. Nothing is redrawn here.
 */
#include "pdf/form/appearance/drawn_frame.h"

#include <algorithm>
#include <array>
#include <optional>

#include "pdf/core/objects/object.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/page/form.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace pdf {
namespace {

// A colour without a value means that no such part was found, which is not the same as black.
struct DrawnFrame {
  std::optional<uint32_t> border, ground;  // 0x00BBGGRR
  float width = 0;
};

CJXQPDF_Stream* StoredLook(const CJXQPDF_FormControl& control, std::string_view state) {
  const CJXQPDF_Dictionary* const appearances = control.GetWidget().GetDictFor("AP");
  const CJXQPDF_Dictionary* const normal = appearances ? appearances->GetDictFor("N") : nullptr;
  // Null if any step on the way to the state's stream is missing.
  return normal ? normal->GetStreamFor(state) : nullptr;
}

// A frame is drawn as a line around the box, or as a ground of its colour with a smaller one on top.
DrawnFrame ReadFrame(const CJXQPDF_Form& look) {
  constexpr float kLeastShare = 0.75f;  // of the box, in each direction
  const CJXQ_FloatRect box = look.GetDict()->GetRectFor("BBox").Normalized();
  DrawnFrame frame;
  CJXQ_FloatRect ground;
  for (const auto& object : look.GetObjects()) {
    const CJXQPDF_PathObject* const path = object->AsPath();
    if (!path || path->color_state.IsNull()) continue;
    const CJXQ_FloatRect area = path->GetPaintedBox().Intersected(box);
    // Small shapes are parts of a mark, not a frame: in a box of 20 by 20, a shape must cover at
    // least 15 both ways.
    if (area.Width() < kLeastShare * box.Width() || area.Height() < kLeastShare * box.Height()) continue;
    if (path->IsFilled() && path->color_state->fill_value != kNoColorValue) {
      // Objects come in the order they are painted. A black fill starting at 0 and then a white
      // one starting at 1 give a black border of width 1 on a white ground. Once a border is
      // known, further fills change just the ground.
      if (frame.ground && !frame.border && area.left > ground.left) {
        frame.border = frame.ground;
        frame.width = area.left - ground.left;
      }
      frame.ground = path->color_state->fill_value;
      ground = area;
    }
    // Not an alternative to the fill: one path can give both ground and border. A stroked line
    // replaces a border worked out from two fills.
    if (path->stroke && path->color_state->stroke_value != kNoColorValue) {
      frame.border = path->color_state->stroke_value;
      frame.width = path->stroke_style.IsNull() ? 1 : path->stroke_style->line_width;
    }
  }
  return frame;
}

void SetColor(CJXQPDF_Dictionary& looks, const char* key, std::optional<uint32_t> color) {
  if (!color) return;
  CJXQPDF_Array& parts = *looks.SetFor(key, NewPdfArray());
  // Red is in the lowest byte, so shifting by 0, 8 and 16 gives red, green and blue: 0x000000FF
  // becomes 1, 0, 0.
  for (const int shift : {0, 8, 16}) parts.AddNumber(static_cast<float>(*color >> shift & 0xFF) / 255);
}

std::u16string LettersOf(const CJXQPDF_Form& look) {
  std::u16string letters;
  for (const auto& object : look.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text || !text->GetFont()) continue;
    // Character codes mean something only to their own font, so the font turns them into Unicode
    // before they can be compared with a value.
    for (const uint32_t code : text->GetCharCodes()) letters += text->GetFont()->UnicodeFromCharCode(code);
  }
  return WithoutBlanks(letters);
}

// Whoever ticks the box later must see the mark, too. Some readers draw none whose states are an object of
// their own, or that has no box.
bool HasMarkForAllReaders(const CJXQPDF_FormControl& control) {
  const CJXQPDF_Dictionary* const appearances = control.GetWidget().GetDictFor("AP");
  const CJXQPDF_Stream* const mark = StoredLook(control, control.FormControlGetOnState());
  // A mark that was found proves that appearances isn't null, so the order of these tests matters.
  return mark && mark->GetDict()->KeyExist("BBox") && appearances->GetObjectFor("N")->AsDictionary() &&
         !HasBlankMark(control);
}

}  // namespace

void KeepDrawnFrames(const CJXQPDF_FormField& field) {
  if (!field.IsCheckable()) return;
  for (const CJXQPDF_FormControl* const control : field.GetControls()) {
    const CJXQPDF_WidgetCharacteristics looks = control->GetCharacteristics();
    // The Off state is read because it has no mark that could be taken for part of the frame.
    CJXQPDF_Stream* const stored = StoredLook(*control, "Off");
    // If the form names either colour itself, its settings are left alone.
    if (looks.Has("BC") || looks.Has("BG") || !stored) continue;
    CJXQPDF_Form look(&field.GetForm().GetDocument(), stored);
    look.ParseContent();
    const DrawnFrame frame = ReadFrame(look);
    if (!frame.border && !frame.ground) continue;
    CJXQPDF_Dictionary& widget = control->GetWidget();
    SetColor(OwnDictionary(widget, "MK"), "BC", frame.border);
    SetColor(OwnDictionary(widget, "MK"), "BG", frame.ground);
    if (frame.border) OwnDictionary(widget, "BS").SetNumberFor("W", frame.width);
    widget.MarkChanged();
  }
}

bool HasBlankMark(const CJXQPDF_FormControl& control) {
  const CJXQ_ByteString state = control.FormControlGetOnState();
  CJXQPDF_Stream* const stored = state.empty() ? nullptr : StoredLook(control, state);
  // A missing stream doesn't count as blank; this is about one that exists but draws nothing.
  if (!stored) return false;
  CJXQPDF_Form look(&control.GetField().GetForm().GetDocument(), stored);
  look.ParseContent();
  return look.CountObjects() == 0;
}

// For a check box or radio button the mark decides, whether or not it is ticked now. Fields with
// neither typed text nor options have nothing to compare and count as shown.
bool ShowsValue(const CJXQPDF_FormControl& control) {
  const CJXQPDF_FormField& field = control.GetField();
  if (field.IsCheckable()) return HasMarkForAllReaders(control);
  const FieldType type = field.FormFieldGetPublicType();
  if (!HasTypedValue(type) && !field.IsChoice()) return true;
  // A list shows its options also when none is selected.
  const int option = std::max(field.FormFieldGetSelectionAt(0), type == FieldType::ListBox ? 0 : -1);
  // An option is shown by its label. With no selection the option is -1 and the field's value is
  // used, except in a list box, which falls back to its first option.
  const std::u16string value =
      WithoutBlanks(option >= 0 ? field.FormFieldGetOptionLabel(option) : field.FormFieldGetValue());
  // Nothing to show counts as shown, even without an appearance.
  if (value.empty()) return true;
  const CJXQPDF_Dictionary* const appearances = control.GetWidget().GetDictFor("AP");
  CJXQPDF_Stream* const stored = appearances ? appearances->GetStreamFor("N") : nullptr;
  // Without a stream the value isn't shown. Where GetOriginalAppearance gives 0, having a stream
  // is enough and its letters aren't compared.
  if (!stored || GetOriginalAppearance(control) == 0) return stored != nullptr;
  const CJXQPDF_Dictionary* const form = field.GetForm().GetFormDict();
  // The form's default resources are passed along for fonts that the stream names but doesn't hold
  // itself.
  CJXQPDF_Form look(&field.GetForm().GetDocument(), stored,
                    {.page = form ? form->GetDictFor("DR") : nullptr});
  look.ParseContent();
  const std::u16string shown = LettersOf(look);
  // A list box draws other options too, so the value just has to occur in its text. Elsewhere the
  // text must be equal: a drawn 123 doesn't show the value 12.
  return type == FieldType::ListBox ? shown.find(value) != shown.npos : shown == value;
}

bool ShowsAllValues(CJXQPDF_InterForm& form) {
  // Stops at the first control that fails; a form without fields gives true.
  return std::ranges::all_of(form.GetFields(), [](const CJXQPDF_FormField* field) {
    return std::ranges::all_of(field->GetControls(),
                               [](const CJXQPDF_FormControl* control) { return ShowsValue(*control); });
  });
}

}  // namespace pdf
