/*
 * Shrinks the box of a text to a thin stripe or a small centred box and carries it on to pixels.
 * TextCoreRect and ElementTextCoreRect work out one core, PlaceTextCores clips the cores of many
 * elements to a grid, and PaintTextCoresToBitmap turns the placed ones into a picture.
 * FewTextCoresInColumns and MarkBandsWithText go the other way: they take pixel columns and tell
 * which placed texts stand there.
 */
#include "layout/elements/order/text_cores.h"

#include "layout/elements/element_access.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/characters/script_checks.h"

namespace layout {
namespace {

// Shares of the text's box.
constexpr float kStripeThickness = 0.15f;
// Applied to both sides, so about 56% of the area is left.
constexpr float kGlyphCore = 0.75f;
// Of the short side to the long one: a squarer box shows no direction.
constexpr float kSquareRatio = 0.58f;

CJXQDFLR_Rect Narrowed(const CJXQDFLR_Rect& box, float share, Axis axis) {
  return NarrowRectAroundCentre(box, share * Along(box, axis).Length(), axis);
}

CJXQDFLR_Rect CoreOfBox(const CJXQDFLR_Rect& box, int characters, bool runs_down) {
  if (runs_down) return Narrowed(box, kStripeThickness, Axis::X);
  if (characters == 1 || box.ShortSide() / box.LongSide() > kSquareRatio)
    return Narrowed(Narrowed(box, kGlyphCore, Axis::X), kGlyphCore, Axis::Y);
  return Narrowed(box, kStripeThickness, box.Width() <= box.Height() ? Axis::X : Axis::Y);
}

bool ElementRunsDown(const CJXQDFLR_ContentElement& element) {
  return RunsDown(MatrixQuarterTurnAngle(element.GetMatrix()));
}

}  // namespace

CJXQDFLR_Rect NarrowRectAroundCentre(const CJXQDFLR_Rect& rect, float size, Axis axis) {
  const float centre = Along(rect, axis).Center();
  return CJXQDFLR_Rect::FromRanges(axis, {centre - size / 2, centre + size / 2}, Across(rect, axis));
}

std::optional<TextCore> TextCoreRect(const CJXQDFLR_TextElement& text,
                                     const std::optional<ElementRectRotation>& rotation) {
  const bool runs_down = ElementRunsDown(text);
  const bool is_sideways = runs_down && TextElementIsWestern(text);
  // Sideways Western text takes its box without the rotation that the caller passes in.
  const CJXQDFLR_Rect box = is_sideways ? BoxOf(text) : BoxOf(text, rotation);
  const int characters = text.CountCodedChars();
  if (!box.HasArea() || characters == 0) return std::nullopt;
  // Mongolian that runs down gets the upright stripe too, but is not marked as sideways. Other
  // text that runs down is left to the shape of its box.
  return TextCore{CoreOfBox(box, characters, is_sideways || (runs_down && IsMostlyMongolianElement(text))),
                  TextElementHasCjkChar(text), is_sideways};
}

std::optional<TextCore> ElementTextCoreRect(const CJXQDFLR_ContentElement& element,
                                            const std::optional<ElementRectRotation>& rotation) {
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) return TextCoreRect(*text, rotation);
  const CJXQDFLR_ElementPartList* parts = element.FindPartList();
  if (!parts) return std::nullopt;

  const CJXQ_WideString text = parts->CollectEntryTexts();
  // There is no test for Mongolian here, so recognised text that is not Western goes by the shape
  // of its box.
  const bool is_sideways = ElementRunsDown(element) && IsWesternText(text, element.GetVersion());
  const CJXQDFLR_Rect box = is_sideways ? BoxOf(element) : BoxOf(element, rotation);
  if (!box.HasArea() || text.empty()) return std::nullopt;
  return TextCore{CoreOfBox(box, text.GetLength(), is_sideways), HasCjkCharacter(text), is_sideways};
}

std::vector<PlacedCore> PlaceTextCores(const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                                       const std::optional<ElementRectRotation>& rotation) {
  std::vector<PlacedCore> placed;
  if (!PixelsOfGrid(grid)) return placed;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const std::optional<TextCore> core = ElementTextCoreRect(*element, rotation);
    const std::optional<PixelRect> pixels = core ? ClipRectToGrid(grid, core->rect) : std::nullopt;
    if (pixels) placed.push_back({*core, *pixels, element->IsText()});
  }
  return placed;
}

TrimmedBitmap PaintTextCoresToBitmap(std::span<const PlacedCore> cores) {
  std::vector<KeyStroke> strokes;
  strokes.reserve(cores.size());
  for (const PlacedCore& core : cores) strokes.push_back({core.pixels, kKeyText});
  const PixelRect box = BoxAround(strokes);
  return {PaintStrokes(box, strokes), {box.x, box.y}};
}

bool FewTextCoresInColumns(std::span<const PlacedCore> cores, CJXQDFLR_IntRange columns) {
  const auto reaches_in = [&](const PlacedCore& core) {
    return core.is_text && core.pixels.Columns().Intersects(columns);
  };
  // Counts graphics out. Columns that no text reaches also give true, but a single column gives
  // false.
  return columns.Length() >= 2 && std::ranges::count_if(cores, reaches_in) < 3;
}

std::vector<BandMarks> MarkBandsWithText(const CJXQDFLR_IntRangeSet& column_bands,
                                         std::span<const PlacedCore> cores) {
  // A band in which no text lies keeps the defaults, so it counts as all sideways and without CJK.
  std::vector<BandMarks> marks(column_bands.Count());
  for (const PlacedCore& core : cores) {
    const int band = column_bands.FlipIndex(column_bands.FindContainingRange(core.pixels.Columns()));
    if (band < 0 || !core.is_text) continue;
    marks[band].has_cjk |= core.has_cjk;
    marks[band].all_sideways &= core.is_sideways;
  }
  return marks;
}

}  // namespace layout
