// Text fields, combo boxes and list boxes.

#include <algorithm>

#include "base/numbers.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/edit_provider.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/rich_field_text.h"
#include "pdf/form/appearance/styled_text.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/model/form_field.h"

namespace pdf {
namespace {

constexpr float kListFontSize = 12;
constexpr float kNarrowestCell = 0.5f;  // a comb with narrower cells would be a grey box

// Text that is set in a box of a widget, and then drawn.
class FieldText {
 public:
  FieldText(const CJXQ_FloatRect& box, CBA_FontMap& fonts) : fonts_(fonts), provider_(fonts) {
    text.SetProvider(&provider_);
    text.SetPlateRect(box);
  }

  void SetFontSize(float size) {
    text.SetFontSize(size);
    text.SetAutoFontSize(size == 0);
  }

  void Set(std::u16string_view value) {
    text.Initialize();
    text.SetText(value);
    text.RearrangeAll();
  }

  float Height() const { return text.GetContentRect().Height(); }

  void Draw(ContentCanvas& canvas, const DeviceColor& color, const TextRunOptions& options = {}) {
    canvas.Text(GetTextRuns(text, fonts_, options), fonts_, color);
  }

  CJXQPDF_VariableText text;

 private:
  CBA_FontMap& fonts_;
  CJXQ_Edit_Provider provider_;
};

// With the marks of field text, and clipped if it does not fit.
void DrawFieldText(ContentCanvas& canvas, CJXQPDF_VariableText& text, CBA_FontMap& fonts,
                   const WidgetLook& look, VerticalAlignment alignment, bool word_by_word = false) {
  TextRunOptions options{.offset = {0, -text.GetRoomAbove(alignment)}, .word_by_word = word_by_word};
  options.offset.y += GetShiftForLetters(text, fonts, alignment, options.offset.y, look.border.width);
  if (GetTextRuns(text, fonts, options).empty()) return;
  const auto mark = canvas.MarkFieldText();
  const CJXQ_FloatRect content = text.GetContentRect(), box = text.GetPlateRect();
  // Accents may reach into the border of a low field.
  if (content.Width() <= box.Width() && content.Height() <= box.Height())
    return DrawStyledText(canvas, text, fonts, look.text_color, options);
  CJXQ_FloatRect shown = box;
  if (HasOneLine(text)) shown.Inflate(0, look.border.width);
  const auto clip = canvas.Clip(shown);
  DrawStyledText(canvas, text, fonts, look.text_color, options);
}

void DrawRichFieldText(ContentCanvas& canvas, const RichFieldText& rich, CBA_FontMap& fonts,
                       const WidgetLook& look, bool has_lines, VerticalAlignment alignment) {
  CJXQ_Edit edit;
  edit.SetFontMap(&fonts);
  edit.SetPlateRect(look.client);
  edit.SetMultiLine(has_lines);
  edit.SetAutoReturn(has_lines);
  edit.EnableOverflow(true);
  edit.Initialize();
  rich.Put(edit, /*undo=*/false);
  DrawFieldText(canvas, edit.GetVariableText(), fonts, look, alignment);
}

void DrawCombLines(Canvas& canvas, const WidgetLook& look, int cells) {
  const bool has_lines =
      look.border.style == CPWL_BorderStyle::Solid || look.border.style == CPWL_BorderStyle::Dashed;
  const float cell_width = look.client.Width() / static_cast<float>(cells);
  if (!has_lines || cell_width < kNarrowestCell || look.border.width <= 0) return;
  CJXQ_PathData lines;
  for (int i = 1; i < cells; ++i) {
    const float x = look.client.left + cell_width * static_cast<float>(i);
    lines.MoveTo(x, look.client.bottom);
    lines.LineTo(x, look.client.top);
  }
  LineStyle line{.width = look.border.width};
  if (look.border.style == CPWL_BorderStyle::Dashed) line.dash = {3, 3};
  canvas.Stroke(lines, look.border.color, line);
}

}  // namespace

void DrawTextField(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                   ShownValue value, const TextPlacement& placement) {
  const CJXQPDF_FormField& field = control.GetField();
  WidgetLook look = ReadWidgetLook(control);
  DrawFrame(canvas, look);
  const bool has_lines = field.HasFlag(field_flag::kMultiLine);
  const int most_chars = field.FormFieldGetMaxLen();
  const bool is_comb = most_chars > 0 && field.HasFlag(field_flag::kComb);
  if (!is_comb) look.client = placement.ApplyTo(look.client, look.window, has_lines);

  if (const auto rich = RichFieldText::Of(control, fonts, value))
    return DrawRichFieldText(canvas, *rich, fonts, look, has_lines, placement.GetVertical(has_lines));
  FieldText shown(look.client, fonts);
  shown.text.SetAlignment(look.alignment);
  shown.text.SetMultiLine(has_lines);
  shown.text.SetAutoReturn(has_lines);
  if (field.HasFlag(field_flag::kPassword)) shown.text.SetPasswordChar(u'*');

  // A format may add signs for which there are no cells.
  if (is_comb && value && std::ssize(*value) > most_chars) value.reset();
  const CJXQ_WideString own_value = value ? CJXQ_WideString(*value) : field.FormFieldGetValue();
  float font_size = look.font_size;
  if (is_comb) {
    shown.text.SetCharArray(most_chars);
    if (font_size == 0) font_size = CombFontSize(fonts.GetFontByIndex(0).get(), look.client, most_chars);
    DrawCombLines(canvas, look, most_chars);
  } else if (most_chars > 0) {  // a formatted value may be longer than what can be typed
    shown.text.SetLimitChar(value ? std::max<int>(own_value.GetLength(), 1) : most_chars);
  }
  shown.SetFontSize(font_size);
  shown.Set(own_value);
  DrawFieldText(canvas, shown.text, fonts, look, placement.GetVertical(has_lines), is_comb);
}

void DrawComboBox(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts,
                  ShownValue value) {
  const CJXQPDF_FormField& field = control.GetField();
  const WidgetLook look = ReadWidgetLook(control);
  DrawFrame(canvas, look);

  CJXQ_FloatRect box = look.client;
  box.left += look.border.width;
  box.right -= look.border.width;
  box.Normalize();
  FieldText shown(box, fonts);
  shown.SetFontSize(look.font_size);
  const int option = field.FormFieldGetSelectionAt(0);
  shown.Set(value         ? CJXQ_WideString(*value)
            : option >= 0 ? field.FormFieldGetOptionLabel(option)
                          : field.FormFieldGetValue());
  DrawFieldText(canvas, shown.text, fonts, look, VerticalAlignment::Middle);
}

int FirstShownOption(const CJXQPDF_FormControl& control, const std::vector<int>& selection, float height,
                     float row_height) {
  const CJXQPDF_FormField& field = control.GetField();
  const CJXQPDF_Dictionary& widget = control.GetWidget();
  if (GetFieldAttrInherited(&widget, "TI")) {
    return std::max(widget.KeyExist("TI") ? widget.GetIntegerFor("TI") : field.FormFieldGetTopIndex(), 0);
  }
  const int chosen = selection.empty() ? 0 : *std::ranges::min_element(selection);
  const int before_it = std::max(chosen - 1, 0);
  const int rows = base::ToIntClamped(height / row_height);
  return std::max(std::min(before_it, field.FormFieldCountOptions() - rows), 0);
}

int DrawListBox(ContentCanvas& canvas, const CJXQPDF_FormControl& control, CBA_FontMap& fonts) {
  constexpr DeviceColor kSelected = RgbColor(230.0f / 255, 230.0f / 255, 230.0f / 255);
  const CJXQPDF_FormField& field = control.GetField();
  const WidgetLook look = ReadWidgetLook(control);
  DrawFrame(canvas, look);

  FieldText row({look.client.left, look.client.right, 0, 0}, fonts);
  row.SetFontSize(look.font_size == 0 ? kListFontSize : look.font_size);
  const std::vector<int> selection = field.GetSelection();
  row.Set(u" ");
  if (row.Height() <= 0) return 0;
  const int first = FirstShownOption(control, selection, look.client.Height(), row.Height());
  const int count = field.FormFieldCountOptions();
  if (first >= count) return first;

  // As in the list in use, the last row stands at the foot of what is scrolled to its end.
  int i = count;
  float room = look.client.Height();
  while (i > 0 && room > 0) {
    row.Set(field.FormFieldGetOptionLabel(--i));
    room -= row.Height();
  }
  float y = look.client.top - std::min(room, 0.0f);
  if (first <= i) i = first, y = look.client.top;

  const auto mark = canvas.MarkFieldText();
  const auto clip = canvas.Clip(look.client);
  for (; i < count && y > look.client.bottom; ++i) {
    row.Set(field.FormFieldGetOptionLabel(i));
    const bool is_selected = std::ranges::count(selection, i) > 0;
    if (is_selected) canvas.FillRect({look.client.left, look.client.right, y - row.Height(), y}, kSelected);
    row.Draw(canvas, is_selected ? GrayColor(0) : look.text_color, {.offset = {0, y}});
    y -= row.Height();
  }
  return first;
}

}  // namespace pdf
