/*
 * Answers questions about an annotation from the entries of its dictionary and writes changes back
 * to the same entries, so a later question sees them at once. The setters keep related entries in
 * step: new quads widen the rectangle, a plain or dashed style ends the clouds, and clouds get
 * room through the margins in "RD". Besides the dictionary, the border functions share
 * `cloud_inset`, which is kept on the annotation itself.
 */
#include "pdf/annot/annotation_entries.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/model/field_type.h"
#include "pdf/page/page.h"

namespace {

constexpr float kOpaque = 255;

bool HasSubtype(const CJXQPDF_Annot& annot, std::string_view subtype) {
  return annot.GetDict().GetConstStringFor("Subtype") == subtype;
}

bool IsFreeTextWithIntent(const CJXQPDF_Annot& annot, std::string_view intent) {
  return HasSubtype(annot, "FreeText") && AnnotGetIntent(annot) == intent;
}

CJXQPDF_Dictionary& DictionaryToWrite(CJXQPDF_Annot& annot, std::string_view key) {
  CJXQPDF_Dictionary* present = annot.GetDict().GetDictFor(key);
  return present ? *present : *annot.GetDict().SetFor(key, NewPdfDictionary());
}

const CJXQPDF_Dictionary& HolderOfRect(const CJXQPDF_Dictionary& annotation) {
  // A field whose widgets are separate kids may have no rectangle itself; then the first widget
  // kid with one stands in. The annotation's own Rect wins, and without either the annotation
  // itself is returned.
  const CJXQPDF_Array* kids = annotation.KeyExist("Rect") ? nullptr : annotation.GetArrayFor("Kids");
  for (size_t i = 0; kids && i < kids->size(); ++i) {
    const CJXQPDF_Dictionary* kid = kids->GetDictAt(i);
    if (kid && kid->GetConstStringFor("Subtype") == "Widget" && kid->KeyExist("Rect")) return *kid;
  }
  return annotation;
}

// The baseline's two ends come first. On an upright page a tall box is taken for vertical writing.
std::array<float, 8> QuadCorners(const CJXQ_FloatRect& rect, int quarter_turns) {
  const auto [left, right, bottom, top] = rect;
  // More than twice as high as wide: 10 by 21 is tall, 10 by 20 is not. The sizes are taken
  // without sign, as the rectangle is not normalised here.
  const bool is_tall = std::abs(rect.Height()) > 2 * std::abs(rect.Width());
  if (quarter_turns == 3 || (quarter_turns == 0 && is_tall)) {
    return {right, top, right, bottom, left, top, left, bottom};
  }
  if (quarter_turns == 1) return {left, top, left, bottom, right, top, right, bottom};
  return {left, bottom, right, bottom, left, top, right, top};
}

std::optional<float> CloudInset(int intensity) {
  constexpr float kSmallClouds = 5.0876799f;
  constexpr float kLargeClouds = 9.277040f;
  if (intensity != 1 && intensity != 2) return std::nullopt;
  return intensity == 1 ? kSmallClouds : kLargeClouds;
}

// The text box stays where it is; "Rect" grows where the clouds around the box need room.
void MakeRoomAroundCallout(CJXQPDF_Dictionary& callout, float inset) {
  CJXQ_FloatRect rect = callout.GetRectFor("Rect").Normalized();
  const CJXQ_FloatRect margins = callout.GetRectFor("RD");
  const CJXQ_FloatRect box = CJXQ_FloatRect{rect.left + margins.left, rect.right - margins.right,
                                            rect.bottom + margins.bottom, rect.top - margins.top}
                                 .Normalized();
  CJXQ_FloatRect clouds = box;
  clouds.Inflate(inset, inset);
  // With Rect from 0 to 100, margins of 2 and an inset of 9.28, the box is 2 to 98 and the clouds
  // reach from -7.28 to 107.28. Rect grows to that and the margins become 9.28. Where the margins
  // are already as wide as the inset, nothing grows. The union also keeps whatever else Rect
  // enclosed, such as the callout's line.
  rect.Union(clouds);
  callout.SetRectFor("Rect", rect);
  callout.SetRectFor(
      "RD", {box.left - rect.left, rect.right - box.right, box.bottom - rect.bottom, rect.top - box.top});
}

}  // namespace

CJXQ_FloatRect AnnotGetRectFromDict(const CJXQPDF_Annot& annot) {
  return HolderOfRect(annot.GetDict()).GetRectFor("Rect").Normalized();
}

CJXQ_ByteString AnnotGetSubtype(const CJXQPDF_Annot& annot) {
  return annot.GetDict().GetStringFor("Subtype");
}
int AnnotGetFlags(const CJXQPDF_Annot& annot) { return annot.GetDict().GetIntegerFor("F"); }
CJXQ_ByteString AnnotGetIntent(const CJXQPDF_Annot& annot) { return annot.GetDict().GetStringFor("IT"); }
CJXQ_ByteString AnnotGetName(const CJXQPDF_Annot& annot) { return annot.GetDict().GetStringFor("Name"); }

int AnnotGetPageRotate(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary* const page =
      annot.GetOwnerList() ? annot.GetOwnerList()->GetPage().GetDict() : nullptr;
  return page ? page->GetIntegerFor("Rotate") : 0;
}

CJXQPDF_Annot* AnnotGetInReplyTo(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary* target = annot.GetDict().GetDictFor("IRT");
  // The result is a plain pointer that does not keep the annotation alive. It is null also where
  // the target is not in this list.
  return target && annot.GetOwnerList() ? annot.GetOwnerList()->Find(target).get() : nullptr;
}

bool AnnotHasNormalAppearance(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary* appearances = annot.GetDict().GetDictFor("AP");
  return appearances && appearances->GetDictFor("N");
}

void AnnotAddQuadPoints(CJXQPDF_Annot& annot, const CJXQ_FloatRect& rect) {
  CJXQPDF_Dictionary& dictionary = annot.GetDict();
  CJXQPDF_Array* points = dictionary.GetArrayFor("QuadPoints");
  if (!points) points = dictionary.SetFor("QuadPoints", NewPdfArray());
  const int quarter_turns = annot.GetPage() ? annot.GetPage()->GetRotation() : 0;
  // Each call adds eight numbers behind those already there, which makes one quad more.
  for (const float coordinate : QuadCorners(rect, quarter_turns)) points->AddNumber(coordinate);

  CJXQ_FloatRect whole = rect;
  // Rect has to enclose the new quad as well: 0 to 50 with a quad from 40 to 80 becomes 0 to 80.
  // Without a Rect the quad's own box is taken.
  if (dictionary.KeyExist("Rect")) whole.Union(dictionary.GetRectFor("Rect"));
  dictionary.SetRectFor("Rect", whole);
}

bool AnnotIsCircle(const CJXQPDF_Annot& annot) { return HasSubtype(annot, "Circle"); }
bool AnnotIsSquare(const CJXQPDF_Annot& annot) { return HasSubtype(annot, "Square"); }
bool AnnotIsPolygon(const CJXQPDF_Annot& annot) { return HasSubtype(annot, "Polygon"); }
bool AnnotIsStamp(const CJXQPDF_Annot& annot) { return HasSubtype(annot, "Stamp"); }
bool AnnotIsRedact(const CJXQPDF_Annot& annot) { return HasSubtype(annot, "Redact"); }
bool AnnotIsWidget(const CJXQPDF_Annot& annot) { return HasSubtype(annot, "Widget"); }

bool AnnotIsInkML(const CJXQPDF_Annot& annot) {
  return annot.GetDict().GetDictFor("InkML") && annot.GetDict().GetDictFor("MK");
}

bool AnnotIsFreeText(const CJXQPDF_Annot& annot) {
  return IsFreeTextWithIntent(annot, "") || IsFreeTextWithIntent(annot, "FreeText");
}

bool AnnotIsFreeTextCallout(const CJXQPDF_Annot& annot) {
  return IsFreeTextWithIntent(annot, "FreeTextCallout");
}

bool AnnotIsFreeTextTypewriter(const CJXQPDF_Annot& annot) {
  return IsFreeTextWithIntent(annot, "FreeTextTypewriter");
}

// Typewriter text is left out, so AnnotSetBorderStyle does not touch its border effect.
bool AnnotIsFreeTextOrCallout(const CJXQPDF_Annot& annot) {
  return AnnotIsFreeText(annot) || AnnotIsFreeTextCallout(annot);
}

bool AnnotIsCheckBoxWidget(const CJXQPDF_Annot& annot) {
  return AnnotIsWidget(annot) && FieldTypeOfDictionary(&annot.GetDict()) == pdf::FieldType::CheckBox;
}

bool AnnotIsFormControlWidget(const CJXQPDF_Annot& annot) {
  if (!AnnotIsWidget(annot)) return false;
  const pdf::FieldType type = FieldTypeOfDictionary(&annot.GetDict());
  return type != pdf::FieldType::Unknown && type != pdf::FieldType::Signature;
}

bool AnnotIsUnsignedSignatureWidget(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary& widget = annot.GetDict();
  // This goes by the presence of V alone; whether a signature is valid is not looked at.
  return AnnotIsWidget(annot) && widget.GetConstStringFor("FT") == "Sig" && !widget.KeyExist("V");
}

float AnnotGetBorderWidth(const CJXQPDF_Annot& annot) {
  constexpr size_t kWidthInBorder = 2;  // behind the two corner radii
  const CJXQPDF_Dictionary* style = annot.GetDict().GetDictFor("BS");
  // A BS without W does not settle it, and the search goes on to Border. `/Border[0 0 3]` gives 3;
  // a shorter array or none gives the default of 1.
  if (style && style->KeyExist("W")) return style->GetNumberFor("W");
  const CJXQPDF_Array* border = annot.GetDict().GetArrayFor("Border");
  return border && border->size() > kWidthInBorder ? border->GetNumberAt(kWidthInBorder) : 1;
}

void AnnotSetBorderWidth(CJXQPDF_Annot& annot, float width) {
  // Border may keep an old width, since AnnotGetBorderWidth asks BS first.
  DictionaryToWrite(annot, "BS").SetNumberFor("W", width);
}

std::vector<int> AnnotGetBorderDash(const CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary* style = annot.GetDict().GetDictFor("BS");
  const CJXQPDF_Array* lengths = style ? style->GetArrayFor("D") : nullptr;
  std::vector<int> dashes;
  for (size_t i = 0; lengths && i < lengths->size(); ++i) dashes.push_back(lengths->GetIntegerAt(i));
  return dashes;
}

void AnnotSetBorderStyle(CJXQPDF_Annot& annot, std::span<const int> dashes) {
  // A plain or dashed line ends the clouds: the inset goes to zero and the intensity is removed,
  // or AnnotGetBorderEffect would still find them.
  annot.cloud_inset = 0;
  const bool may_be_cloudy = AnnotIsPolygon(annot) || AnnotIsSquare(annot) || AnnotIsCircle(annot) ||
                             AnnotIsFreeTextOrCallout(annot);
  if (CJXQPDF_Dictionary* effect = may_be_cloudy ? annot.GetDict().GetDictFor("BE") : nullptr) {
    effect->RemoveFor("I");
    effect->SetNameFor("S", "S");
  }

  CJXQPDF_Dictionary& style = DictionaryToWrite(annot, "BS");
  style.SetNameFor("S", dashes.empty() ? "S" : "D");
  // Dashes of 3 and 2 make the style D and the array [3 2]. With no dashes `lengths` is never
  // used, as the loop has nothing to add.
  CJXQPDF_Array* lengths = style.SetFor("D", dashes.empty() ? nullptr : NewPdfArray());
  for (const int length : dashes) lengths->AddInteger(length);
}

std::optional<int> AnnotGetBorderEffect(CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary* effect = annot.GetDict().GetDictFor("BE");
  const int intensity = effect ? effect->GetIntegerFor("I") : 0;
  const std::optional<float> inset = CloudInset(intensity);
  if (!inset) return std::nullopt;
  // This getter also writes: it puts the inset on the annotation, which is why it takes a
  // non-const one. Where there are no clouds, the earlier inset stays.
  annot.cloud_inset = *inset;
  return intensity;
}

void AnnotSetBorderEffect(CJXQPDF_Annot& annot, int intensity) {
  const std::optional<float> inset = CloudInset(intensity);
  if (!inset) return;
  // Only the style goes; the width and the dash lengths stay in BS.
  if (CJXQPDF_Dictionary* style = annot.GetDict().GetDictFor("BS")) style->RemoveFor("S");
  CJXQPDF_Dictionary& effect = DictionaryToWrite(annot, "BE");
  effect.SetNameFor("S", "C");
  effect.SetIntegerFor("I", intensity);

  if (AnnotIsFreeTextCallout(annot)) {
    annot.cloud_inset = *inset;
    MakeRoomAroundCallout(annot.GetDict(), *inset);
  } else {
    // Rect stays as it is here, so the margins take the room from the inside. A callout keeps its
    // text box and grows outwards.
    annot.GetDict().SetRectFor("RD", {*inset, *inset, *inset, *inset});
  }
}

float AnnotOpacityFraction(const CJXQPDF_Annot& annot) { return annot.GetDict().GetNumberForOr("CA", 1); }

uint8_t AnnotAlphaByte(const CJXQPDF_Annot& annot) {
  // CA comes from the document and may be out of range: 2 gives 510 and is held at 255, where a
  // bare cast to a byte would wrap to 254.
  return static_cast<uint8_t>(
      std::clamp(base::ToIntClamped(AnnotOpacityFraction(annot) * kOpaque), 0, UINT8_MAX));
}

void AnnotSetOpacity(CJXQPDF_Annot& annot, uint8_t alpha) {
  // `kOpaque` is a float, so 51 gives 0.2; whole-number division would give 0 for everything below
  // 255.
  annot.GetDict().SetNumberFor("CA", alpha / kOpaque);
}
