/*
 * Gives a drawn box at the start of a line a character, in two steps that take different bullets.
 * The first renders a span of loose content, reads the picture with the OCR models and, if a box
 * character comes out, turns the span into actual text with one part. The second takes a bullet
 * that is actual text already and swaps an ideograph for a box. Process lets neither run unless
 * both models are there and line OCR is not switched off.
 */
#include "layout/textrun/misreadings/list_style_organizer.h"

#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/model_modules.h"
#include "layout/input/glyph_ocr/character_cells.h"
#include "layout/input/glyph_ocr/glyph_recognition.h"
#include "layout/input/glyph_ocr/ocr_pictures.h"
#include "layout/textrun/misreadings/part_text.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool MayHaveBullet(const LineEdit& line) {
  const BlockOrientation orientation = line.element.GetOrientation();
  return orientation.GetRotation() != BlockRotation::kOblique &&
         (orientation.GetWritingDirection() == WritingDirection::kLeftToRight ||
          orientation.GetWritingDirection() == WritingDirection::kRightToLeft);
}

// The first child that is no decoration, if it shows loose content and is not the last.
Element* FindBullet(const LineEdit& line) {
  const auto first = std::ranges::find_if(
      line.children, [](const Element* child) { return !child->HasAttr(attr::kDecoration); });
  // The comparison with end() has to come first, as back() may not be called on an empty list. A
  // bullet that is the last child has no item text after it.
  if (first == line.children.end() || *first == line.children.back()) return nullptr;
  return (*first)->Is(StructureType::kSpan) && (*first)->GetContentsKind() == ContentsKind::kContent
             ? *first
             : nullptr;
}

// Both models must agree. A glyph that fills its small picture is shown to the second with a margin.
std::optional<LineReading> ReadOneCharacter(const CJXQ_DIBitmap& bitmap, const ModelModules& models) {
  constexpr int kSmall = 32, kWithMargin = 40;  // pixels
  std::optional<LineReading> reading = RecognizeTextLine(bitmap, *models.line_ocr);
  // Callers read text[0] and confidences[0] without a check, so a result of any other length must
  // end here.
  if (!reading || reading->text.size() != 1 || reading->confidences.size() != 1) return std::nullopt;
  std::optional<CJXQ_DIBitmap> wider;
  if (bitmap.width() <= kSmall && bitmap.height() <= kSmall && GlyphBitmapTouchesBorder(bitmap))
    wider = PadSourceToBitmap(bitmap, kWithMargin, kWithMargin);
  if (!AcceptSingleGlyphOcr(wider ? *wider : bitmap, *reading, *models.glyph_ocr)) return std::nullopt;
  return reading;
}

void RecogniseBoxBullet(LineEdit& line, const ModelModules& models) {
  constexpr CharSet kBoxes = U"⎕□▢▣▫◯◻☐☑☒⬜口";
  constexpr float kPixelsHigh = 25, kLeastConfidence = 0.6f;
  Element* bullet = FindBullet(line);
  if (!bullet) return;
  const CJXQDFLR_Rect box = BoxOf(*bullet);
  if (box.IsInvalid()) return;
  const float line_height = BoxOf(line.AsItWas()).Height();
  const float height = line_height > box.Height() ? line_height : box.Height();
  const float scale = height > kEpsilon ? kPixelsHigh / height : 1;
  const std::optional<ElementPicture> picture = RenderStructureElementToBitmap(*bullet, box, scale);
  const std::optional<CJXQ_DIBitmap> on_white =
      picture ? ConvertSourceToBitmap(picture->bitmap) : std::nullopt;
  const std::optional<LineReading> reading = on_white ? ReadOneCharacter(*on_white, models) : std::nullopt;
  if (!reading || reading->confidences[0] < kLeastConfidence || !kBoxes.Contains(reading->text[0])) return;

  auto parts = BuildOcrCharItems(picture->bitmap, GetContentElementsDeep(*bullet), reading->text, {&box, 1});
  // Up to here nothing has been changed, so a failed or refused reading leaves the bullet a plain
  // span. The type and the parts change together from here on.
  if (!parts) return;
  bullet->SetType(StructureType::kActualText);
  bullet->GetPartList().Clear();
  for (CJXQDFLR_ElementPart& part : *parts) bullet->GetPartList().Add(std::move(part));
}

void NormaliseBoxBullet(const LineEdit& line) {
  // Only a line made of just a bullet and one span is touched. In longer lines 口 may be a real
  // word, and there it stays.
  if (line.children.size() != 2 || !line.decorations.empty()) return;
  Element& bullet = *line.children[0];
  const bool is_one_drawing = bullet.Is(StructureType::kActualText) &&
                              bullet.GetContentsKind() == ContentsKind::kTextRun && bullet.FindPartList() &&
                              bullet.FindPartList()->Count() == 1;
  if (!is_one_drawing || !line.children[1]->Is(StructureType::kSpan)) return;
  if (bullet.FindPartList()->parts()[0].text == u"口") SetPartTexts(bullet, {{0, u'□'}});
}

}  // namespace

void CJXQDFLR_TextRun_ListStyleOrganizer::Process(LineEdit& line) {
  const ModelModules& models = ModelsOf(line.context());
  if (!models.line_ocr || !models.glyph_ocr || !MayHaveBullet(line) ||
      (line.context().options.line_ocr & CJXQDFLR_RecognizeOptions::kLineOcrOff)) {
    return;
  }
  RecogniseBoxBullet(line, models);
  NormaliseBoxBullet(line);
}

}  // namespace layout
