// Builds the appearance of check boxes.

#include <array>

#include "pdf/annot/annotation.h"
#include "pdf/annot/appearance/generators.h"
#include "pdf/core/objects/name_and_text_codec.h"

using pdf::Appearance;
using pdf::MaybeAppearance;

// Returns nothing, and changes nothing, unless the widget has "CheckBoxesType". Otherwise it makes
// the widget a ticked button and draws the mark in a fixed box of 18 by 18, whatever the size of
// the widget's rectangle.
MaybeAppearance AnnotBuildCheckBoxAppearance(CJXQPDF_Annot& annot) {
  constexpr CJXQ_FloatRect kBox{0, 18, 0, 18};
  constexpr float kFontSize = 14.532f;
  constexpr CJXQ_PointF kMarkOrigin{2.853f, 4.081f};

  CJXQPDF_Dictionary& widget = annot.GetDict();
  if (!widget.KeyExist("CheckBoxesType")) return std::nullopt;
  const char mark = static_cast<char>(widget.GetIntegerFor("CheckBoxesType"));
  const int rgb = widget.GetIntegerFor("CheckBoxesColor");
  // One byte each for red, green and blue, with red the highest: 0xFF8000 gives 1, 0.502 and 0.
  const std::array<float, 3> color{static_cast<float>(rgb >> 16 & 0xFF) / 255,
                                   static_cast<float>(rgb >> 8 & 0xFF) / 255,
                                   static_cast<float>(rgb & 0xFF) / 255};
  // Both entries have been read by now. Once they are gone a second call returns nothing, so the
  // wish is fulfilled once.
  widget.RemoveFor("CheckBoxesType");
  widget.RemoveFor("CheckBoxesColor");

  pdf::ContentText default_appearance(pdf::NumberFormat::Short);
  default_appearance.Raw("/Zadb 0 Tf ").Numbers(color).Raw("rg");
  widget.SetStringFor("DA", default_appearance.text());
  widget.SetNameFor("AS", "Yes");
  widget.SetNameFor("V", "Yes");
  widget.SetNameFor("FT", "Btn");
  const CJXQPDF_Dictionary* const present = widget.GetDictObjectFor("MK");  // may belong to other widgets too
  widget.SetFor("MK", present ? present->CloneDict() : NewPdfDictionary())->SetStringFor("CA", {&mark, 1});

  Appearance tick;
  tick.SetBox(kBox);
  auto font = NewPdfDictionary();
  font->SetNameFor("Type", "Font");
  font->SetNameFor("Subtype", "Type1");
  font->SetNameFor("BaseFont", "ZapfDingbats");
  font->SetNameFor("Name", "ZaDb");
  tick.AddResource("Font", "ZaDb", std::move(font));
  tick.content.Operator("q").Color(color, pdf::Ink::Fill).Operator("BT").Name("ZaDb").Number(kFontSize);
  // Raw, because the encoded string is PDF syntax already.
  tick.content.Operator("Tf").Point(kMarkOrigin).Operator("Td").Raw(PdfEncodeString({&mark, 1}));
  tick.content.Operator(" Tj").Operator("ET").Operator("Q");
  return tick;
}
