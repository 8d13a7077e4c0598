#include "pdf/form/appearance/rich_field_styles.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/utf8.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/form/appearance/styled_text.h"
#include "pdf/form/model/form_field.h"

namespace pdf {
namespace {

// What holds where the text says nothing.
RichCharStyle UsualStyleOf(const CJXQPDF_FormControl& control, const CJXQPDF_DAString& appearance) {
  const CJXQPDF_Object* const style = GetFieldAttrInherited(&control.GetWidget(), "DS");
  RichCharStyle usual = DefaultStyleOf(appearance, style ? style->GetString() : CJXQ_ByteString());
  const int alignment = std::clamp(control.FormControlGetAlignment(), 0, 2);
  if (alignment != 0) usual.text_align = alignment;
  return usual;
}

CJXQPDF_DAString StoredAppearanceOf(const CJXQPDF_FormControl& control) {
  return CJXQPDF_FormControl(control.GetField(), control.GetWidget()).FormControlGetDefaultAppearance();
}

// What looked as usual does so again.
void FollowUsual(const RichCharStyle& old_usual, const RichCharStyle& usual, const RichCharStyle& old_style,
                 RichCharStyle& style) {
  const auto follow = [&](auto RichCharStyle::*part) {
    if (old_style.*part == old_usual.*part) style.*part = usual.*part;
  };
  follow(&RichCharStyle::font_family);
  follow(&RichCharStyle::font_size);
  follow(&RichCharStyle::color);
  follow(&RichCharStyle::text_align);
}

// Adds what is missing for a style to look as wanted.
void AddDifferences(const RichCharStyle& wanted, const RichCharStyle& present, std::string& style) {
  constexpr uint32_t kRgb = 0xFFFFFF;
  constexpr const char* kAlignments[] = {"left", "center", "right", "justify"};
  const auto add = [&](const char* name, const std::string& value) {
    style = WithoutDeclaration(name, style);
    if (!style.empty() && !style.ends_with(';')) style += ';';
    style.append(name).append(":").append(value).append(";");
  };
  if (wanted.font_family != present.font_family)
    add("font-family", "'" + std::string(WideStringToUtf8(wanted.font_family)) + "'");
  if (wanted.font_size != present.font_size && wanted.font_size > 0)
    add("font-size", FloatToChars(wanted.font_size) + "pt");
  if (wanted.color != present.color) add("color", CJXQ_ByteString::Format("#%06x", wanted.color & kRgb));
  if (wanted.text_align != present.text_align) add("text-align", kAlignments[wanted.text_align]);
}

}  // namespace

std::vector<RichCharStyle> StylesInField(const CJXQPDF_FormControl& control, const RichText& rich) {
  const CJXQPDF_DAString stored = StoredAppearanceOf(control);
  const CJXQPDF_DAString present = control.FormControlGetDefaultAppearance();
  const RichCharStyle old_usual = UsualStyleOf(control, stored);
  std::vector<RichCharStyle> styles = StylesOf(rich, old_usual);
  if (present.DAStringGetText() == stored.DAStringGetText()) return styles;
  RichCharStyle usual = old_usual;
  usual.color = DefaultStyleOf(present, {}).color;
  for (RichCharStyle& style : styles) FollowUsual(old_usual, usual, style, style);
  return styles;
}

void ChangeRichTextLook(CJXQPDF_FormControl& control, const TextLookChange& change) {
  constexpr uint32_t kOpaque = 0xFF000000;
  CJXQPDF_Dictionary& widget = control.GetWidget();
  CJXQPDF_Dictionary& field = control.GetField().GetDict();
  const RichCharStyle old_usual = UsualStyleOf(control, StoredAppearanceOf(control));
  RichCharStyle usual = old_usual;
  if (change.font_name) usual.font_family = *change.font_name;
  if (change.font_size) usual.font_size = *change.font_size;
  if (change.color) usual.color = kOpaque | *change.color;
  if (change.alignment) usual.text_align = *change.alignment;

  if (const CJXQPDF_Object* const old_style = GetFieldAttrInherited(&widget, "DS")) {
    std::string style(old_style->GetString());
    AddDifferences(usual, old_usual, style);
    widget.SetStringFor("DS", style);
    widget.MarkChanged();
  }
  std::optional<RichText> rich = ReadRichText(WideStringToUtf8(field.GetUnicodeTextFor("RV")));
  if (!rich) return;
  const std::vector<RichCharStyle> old_styles = StylesOf(*rich, old_usual);
  const auto update = [&](const RichCharStyle& old_look, const RichCharStyle& look, std::string& style) {
    RichCharStyle wanted = look;
    FollowUsual(old_usual, usual, old_look, wanted);
    AddDifferences(wanted, look, style);
  };
  const RichText body{.text = {}, .style_of = {}, .styles = {""}, .body_style = rich->body_style};
  update(StylesOf(body, old_usual)[0], StylesOf(body, usual)[0], rich->body_style);
  const std::vector<RichCharStyle> styles = StylesOf(*rich, usual);
  for (size_t i = 0; i < styles.size(); ++i) update(old_styles[i], styles[i], rich->styles[i]);
  field.SetUnicodeTextFor("RV", WriteRichText(*rich));
  field.MarkChanged();
}

}  // namespace pdf
