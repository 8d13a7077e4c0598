/*
 * Gives a run of characters in one text object its text, its boxes and the answers to which
 * characters a rectangle covers. Characters go by their item index in the whole object, and
 * `range_` only selects among them, so texts and character boxes kept in the link serve the
 * elements split from one object alike. Boxes are measured in object space and carried to page
 * space by GetMatrix(). The extent, core rectangles and font box are worked out on first use and
 * dropped by SetCharRange, through which a later change of `range_` must go.
 */
#include "layout/elements/text_element.h"

#include "base/text/unicode_classes.h"
#include "base/utf8.h"
#include "layout/basics/range_list.h"
#include "layout/elements/char_texts.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/page_object_boxes.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// A blank has no height, and so no place on the page.
CJXQDFLR_Rect ToPageSpace(const CJXQDFLR_Rect& rect, const CJXQ_Matrix& matrix) {
  // The test comes before the transform because even a zero coefficient times NaN is NaN, which
  // would spoil the valid left and right edges too.
  return rect.HasNaN() ? CJXQDFLR_Rect{} : rect.Transformed(matrix);
}

// For ten items, {2, 1000} is cut to {2, 10}. {7, 4} and {5, 5} share no length with the object
// and become {0, 10}, and so does {-3, 5}: its overlap {0, 5} has a length, but a negative start
// marks the range as unset.
CJXQDFLR_IntRange RangeOrAll(CJXQDFLR_IntRange range, int count) {
  const CJXQDFLR_IntRange all{0, count}, common = range.Intersection(all);
  return range.begin >= 0 && common.HasLength() ? common : all;
}

}  // namespace

// Fills `kept` for the first element of a text object and hands later ones the same entries. The
// span points into the vector, which must therefore not grow or be cleared while an element holds
// it.
std::span<const CodeText* const> ReadCharTexts(CJXQDFLR_FontUtils& fonts, const CJXQPDF_TextObject& object,
                                               std::vector<const CodeText*>& kept) {
  if (kept.empty()) {
    kept.reserve(object.CountItems());
    for (const pdf::TextItem& item : object.GetItems()) {
      // A kerning gets a null entry instead of being left out, so that a position in `kept` equals
      // the item index.
      kept.push_back(item.IsKerning() ? nullptr : &fonts.GetCodeTextSource(object.GetFont(), item.code));
    }
  }
  return kept;
}

// Measures the whole object without an element, so blanks at its ends are not trimmed first. No
// matrix is applied: the box is in object space, and one with NaN edges becomes the null box.
CJXQDFLR_Rect MeasureTextObject(CJXQDFLR_RecognizeContext& context, const CJXQPDF_TextObject& text,
                                Measure measure) {
  CJXQDFLR_FontUtils& fonts = FontUtilsOf(context);
  const CJXQDFLR_IntRange all{0, text.CountItems()};
  const CJXQDFLR_Rect box = measure == Measure::kGlyphs ? fonts.GetCharRangeRect(text, all)
                                                        : fonts.GetCharRangeRectFontClipped(text, all);
  return box.HasNaN() ? CJXQDFLR_Rect{} : box;
}

// The link must stand for a text object, as the result of AsText() is dereferenced unchecked. The
// members are initialised in the order of their declaration, and `range_` comes last because
// trimming needs `fonts_` and `object_`. The texts are read through `this->link()` since the
// parameter `link` has been moved from by then.
CJXQDFLR_TextElement::CJXQDFLR_TextElement(LinkRef link, CJXQDFLR_IntRange range,
                                           CJXQDFLR_StructureElement* owner)
    : CJXQDFLR_ContentElement(kKind, std::move(link), owner),
      object_(*GetPageObject()->AsText()),
      font_(object_.GetFont()),
      is_vertical_(font_ && font_->IsVerticalCIDFont()),
      fonts_(FontUtilsOf(GetRecognizeContext())),
      char_texts_(ReadCharTexts(fonts_, object_, this->link()->KeptCharTexts())),
      range_(fonts_.TrimIgnorableChars(object_, RangeOrAll(range, object_.CountItems()))) {}

// Unlike the constructor, takes an empty range as it is, which is how an element can come to hold
// no characters. The measurements that depend on the range must go with it, or the element would
// keep its former box. The character boxes in the link stay, as a character does not move when the
// range changes.
void CJXQDFLR_TextElement::SetCharRange(CJXQDFLR_IntRange range) {
  range_ = fonts_.TrimIgnorableChars(object_, range);
  extent_.reset();
  core_rect_.reset();
  core_in_object_.reset();
  font_box_.reset();
  ForgetMeasurements();
}

CJXQ_Matrix CJXQDFLR_TextElement::GetMatrixToPage() const {
  // The left matrix applies first: object space to layout page space, then back through the page
  // matrix to user space.
  return GetMatrix() * GetPage().GetPageMatrix().InverseOrIdentity();
}

// ---- Characters

int CJXQDFLR_TextElement::CountCodedChars() const {
  // Characters without a code point count here, though FindNthCodedChar passes over them.
  return GetCharCount() - static_cast<int>(std::ranges::count(GetCharTexts(), nullptr));
}

// Counts `n` from 0 and returns an item index, not a position within the range. `n` goes down only
// at items with a code point, because && skips the second test otherwise. For H, a kerning, H and
// n = 1, item 0 lowers n to 0, item 1 is passed over and 2 is returned.
int CJXQDFLR_TextElement::FindNthCodedChar(int n) const {
  for (int i = range_.begin; i < range_.end; ++i) {
    if (GetCharCodePoint(i) != 0 && n-- == 0) return i;
  }
  return -1;
}

int CJXQDFLR_TextElement::GetCharCode(int index) const {
  // The bounds are those of the object, not of `range_`, so this also answers for characters that
  // the element does not cover.
  if (index < 0 || index >= object_.CountItems()) return kNoCharCode;
  return static_cast<int>(object_.GetItems()[index].code);
}

CJXQ_WideString CJXQDFLR_TextElement::GetCharText(int index) const {
  const CodeText* text = FindCharText(index);
  return text ? text->text : CJXQ_WideString();
}

CJXQ_WideString CJXQDFLR_TextElement::GetAllText() const {
  CJXQ_WideString all;
  for (const CodeText* text : GetCharTexts()) {
    if (text) all.append(text->text);
  }
  return all;
}

// Writes UTF-16 into a string that starts with one unit for each item; `length` counts the units
// written so far. Kernings and characters without a code point write nothing.
CJXQ_WideString CJXQDFLR_TextElement::GetText() const {
  CJXQ_WideString all;
  all.resize(GetCharCount());  // all that most texts need
  size_t length = 0;
  for (const CodeText* text : GetCharTexts()) {
    const char32_t character = text ? text->code_point : 0;
    if (character == 0) continue;
    if (character <= 0xFFFF) {
      all[length++] = static_cast<char16_t>(character);
      continue;
    }
    CJXQ_WideString units;
    base::AppendUtf16CodePoint(units, character);
    // Putting two units in the place of one makes the string longer by one, so a unit is still
    // left for each item to come.
    all.replace(length, 1, units);
    length += units.size();
  }
  // Cuts off the units that skipped items did not use.
  all.resize(length);
  return all;
}

// ---- Boxes

CJXQDFLR_Rect CJXQDFLR_TextElement::MeasureRange(Measure measure, Space space) const {
  // 345 degrees is a turn of 15 the other way, and cos 15° is 0.966: a length of 300 shrinks to
  // about 290 around the centre, 5 at each end. The height adds about a quarter of itself back,
  // which is why short texts lose nothing.
  constexpr int kAgainstItalicSlant = 345;  // degrees
  const CJXQDFLR_Rect rect = measure == Measure::kGlyphs
                                 ? BoxOfExtent(GetExtent(), object_)
                                 : fonts_.GetCharRangeRectFontClipped(object_, range_);
  if (space == Space::kObject || rect.IsEmpty()) return rect;

  const CJXQDFLR_Rect box = ToPageSpace(rect, GetMatrix());
  if (!fonts_.IsItalicText(object_, StyleBy::kName)) return box;
  // Draws in the ends of a long italic line, by up to 1.7 % of its length each: its outermost letters may
  // then stick out of its box. A word or two stay as they are.
  return box.Intersection(
      RotatedBBox(box, box.Center(), GetMatrix(), rect, kAgainstItalicSlant).NullIfZero());
}

CJXQDFLR_Rect CJXQDFLR_TextElement::GetCharRect(int index, Measure measure) const {
  return range_.ContainsValue(index) ? fonts_.GetCharRect(object_, index, measure) : CJXQDFLR_Rect{};
}

// The reference points into `extent_` and is good only until the next SetCharRange.
const CharRangeExtent& CJXQDFLR_TextElement::GetExtent() const {
  if (!extent_) extent_ = fonts_.MeasureCharRange(object_, range_);
  return *extent_;
}

const CJXQDFLR_Rect& CJXQDFLR_TextElement::GetCoreRect() const {
  // The first extent sets the ends along the line, the second the height whose middle tenth is
  // taken; here both are the element's own.
  if (!core_rect_) core_rect_ = fonts_.GetCharRangeCoreRect(object_, GetExtent(), GetExtent());
  return *core_rect_;
}

const CJXQDFLR_Rect& CJXQDFLR_TextElement::GetCoreRectInObject() const {
  if (!core_in_object_) {
    // The extent of the whole object is kept in the link, where the object's other elements find
    // it. The rectangle itself depends on `range_` and stays with the element.
    std::optional<CharRangeExtent>& all = link()->KeptTextExtent();
    if (!all) all = fonts_.MeasureCharRange(object_, {0, object_.CountItems()});
    core_in_object_ = fonts_.GetCharRangeCoreRect(object_, GetExtent(), *all);
  }
  return *core_in_object_;
}

// Runs when GetCharBBox finds no kept box. That method checks the index first; otherwise the null
// box of an index outside this element would be kept for the object's other elements as well. A
// blank's null box is kept like the rest and not measured again.
CJXQDFLR_Rect CJXQDFLR_TextElement::CalcCharBBox(int index, Measure measure) const {
  return ToPageSpace(GetCharRect(index, measure), GetMatrix());
}

CJXQDFLR_Rect CJXQDFLR_TextElement::GetCharRotatedBBox(int index, const ElementRectRotation& rotation,
                                                       Measure measure) const {
  const CJXQDFLR_Rect rect = GetCharRect(index, measure);
  if (rect.IsInvalid()) return {};
  // Without a given centre the turn is about the middle of the whole text object, not of this
  // element, so that the pieces of a split object keep their places relative to each other.
  const CJXQDFLR_Point centre =
      rotation.centre ? *rotation.centre : GetPageObjectBox(*link(), measure, Space::kPage).Center();
  return RotatedBBox(rect.Transformed(GetMatrix()), centre, GetMatrix(), rect, rotation.angle);
}

CJXQDFLR_Rect CJXQDFLR_TextElement::GetRangeBBox(CJXQDFLR_IntRange range) const {
  CJXQDFLR_Rect all;
  // A range that sticks out is refused, not cut: for an element covering {2, 5}, {3, 6} gives the
  // null box.
  if (!range_.Contains(range)) return all;
  for (int i = range.begin; i < range.end; ++i) all.Union(GetCharBBox(i));
  return all;
}

// Scales the box from glyph units, so at size 10 with 1000 units to the em by 0.01. Only the
// page-space box is kept; a null result is kept too.
CJXQDFLR_Rect CJXQDFLR_TextElement::GetFontBoxOfTextObject(Space space) const {
  if (space == Space::kPage && font_box_) return *font_box_;
  const float scale = object_.GetFontSize() / pdf::kGlyphUnitsPerEm;
  const CJXQDFLR_Rect box = fonts_.GetFontBBox(object_).Transformed({scale, 0, 0, scale, 0, 0});
  if (space == Space::kObject) return box.NullIfZero();
  return font_box_.emplace(box.Transformed(GetMatrix()).NullIfZero());
}

// ---- Which characters lie in a box

CJXQDFLR_Rect CJXQDFLR_TextElement::CharBox(int index,
                                            const std::optional<ElementRectRotation>& rotation) const {
  // Only the unrotated box is kept; a rotated one is worked out on every call.
  return rotation ? GetCharRotatedBBox(index, *rotation) : GetCharBBox(index);
}

std::optional<CJXQDFLR_IntRange> CJXQDFLR_TextElement::FindCharRangeInRect(
    const CJXQDFLR_Rect& rect, float share, const std::optional<ElementRectRotation>& rotation) const {
  constexpr float kDefaultShare = 0.5f;
  // Enough for a wide letter in large type, of which a narrow rectangle could hardly cover the
  // asked share. It has no counterpart for the height of vertical text.
  constexpr float kAlwaysEnoughWidth = kDefaultFontSize / 2;
  if (rect.Intersection(GetBBox().NullIfZero()).IsEmpty()) return std::nullopt;
  // Written as a negation so that NaN falls back to the default as well.
  if (!(share >= kEpsilon && share <= 1)) share = kDefaultShare;

  const bool vertical = IsVertical();
  CJXQDFLR_IntRange found;
  for (int i = range_.begin; i < range_.end; ++i) {
    const CJXQDFLR_Rect box = CharBox(i, rotation), inside = box.Intersection(rect);
    if (!inside.HasArea() || IsSpaceChar(GetCharCodePoint(i))) continue;
    if (vertical ? inside.Height() >= share * box.Height()
                 : inside.Width() >= std::min(share * box.Width(), kAlwaysEnoughWidth)) {
      // The range stretches to take in the index, so blanks and characters that failed the test
      // are included when they lie between two that passed.
      found.AddIndex(i);
    }
  }
  return found.IsNull() ? std::nullopt : std::optional(found);
}

// Works in two passes. The first collects the stretches of ink along the line and finds the gap
// that holds the whole of `rect`; the second walks the items to turn that gap into indices.
std::optional<CJXQDFLR_IntRange> CJXQDFLR_TextElement::FindCharRangeAtGap(
    const CJXQDFLR_Rect& rect, const std::optional<ElementRectRotation>& rotation) const {
  if (GetCharCount() < 2 || !GetBBox().NullIfZero().Intersects(rect)) return std::nullopt;
  const Axis axis = IsVertical() ? Axis::Y : Axis::X;

  // Vertical text runs downwards while y grows upwards, so its stretches are listed the other way
  // round.
  CJXQDFLR_RangeList runs(/*forward=*/axis == Axis::X);
  CJXQDFLR_Rect ink;
  for (int i = range_.begin; i < range_.end; ++i) {
    const CJXQDFLR_Rect box = CharBox(i, rotation);
    if (!box.HasArea() || IsSpaceChar(GetCharCodePoint(i))) continue;
    ink.Union(box);
    runs.InsertRange(Along(box, axis));
  }
  // Only the part of `rect` between the outer edges of the ink counts, so it may reach above or
  // below the line.
  const CJXQDFLR_Rect covered = rect.Intersection(ink);
  if (!covered.HasArea()) return std::nullopt;
  const int gap = runs.FlipGapIndex(runs.FindContainingGap(Along(covered, axis)));
  if (gap < 0) return std::nullopt;

  // The blanks between the last character before the gap and the next one that has a box.
  const CJXQDFLR_FloatRange before_gap = runs.Front().United(runs.At(gap));
  int first_blank = kNoIndex, next = range_.begin;
  for (; next < range_.end; ++next) {
    const CJXQDFLR_Rect box = CharBox(next, rotation);
    if (!box.HasArea()) continue;
    if (!before_gap.Contains(Along(box, axis))) break;
    // Moves past each inked character before the gap, while items without area leave it alone. For
    // two letters, three blanks and two letters it ends at 2, the loop stops at item 5, and the
    // result is {2, 5}. Letters that merely stand apart leave nothing between and give no range.
    first_blank = next + 1;
  }
  return first_blank < next ? std::optional(CJXQDFLR_IntRange{first_blank, next}) : std::nullopt;
}

// ---- Splitting

CJXQDFLR_TextElement& CJXQDFLR_TextElement::Split(CJXQDFLR_IntRange kept, CJXQDFLR_IntRange given) {
  // Both sides are trimmed, so blanks at the cut belong to neither. Cutting "ab cd ef" at 2 leaves
  // {3, 8} here, not {2, 8}.
  auto& piece = GetRecognizeContext().New<CJXQDFLR_TextElement>(link(), given, GetOwner());
  if (!given.HasLength()) piece.SetCharRange(given);  // or it would cover the whole object
  SetCharRange(kept);
  return piece;
}

CJXQDFLR_TextElement& CJXQDFLR_TextElement::SplitOffTail(int index) {
  // An index beyond either end is moved to that end, which leaves one of the two elements empty.
  index = std::clamp(index, range_.begin, range_.end);
  return Split({range_.begin, index}, {index, range_.end});
}

CJXQDFLR_TextElement& CJXQDFLR_TextElement::SplitOffHead(int index) {
  index = std::clamp(index, range_.begin, range_.end);
  // The new element precedes this one in the text, which matters to a caller that lists it with
  // the owner.
  return Split({index, range_.end}, {range_.begin, index});
}

// ---- Text objects seen through their elements

CJXQDFLR_Rect GetElementCharRangeRect(const CJXQDFLR_ContentElement& element, const CJXQPDF_TextObject& text,
                                      CJXQDFLR_IntRange range) {
  CJXQDFLR_FontUtils& fonts = element.GetFontUtils();
  // The mode stays set after the call, for every later user of the same font utilities.
  fonts.text_mode = GlyphTextSource::kNone;  // the job is over: no glyph is recognised any more
  return fonts.GetCharRangeRect(text, range);
}

// ---- Text objects seen through their elements

CJXQDFLR_Point GetCharOriginInElement(const CJXQDFLR_ContentElement& frame,
                                      const CJXQDFLR_ContentElement& element, int index,
                                      bool vertical_origin) {
  if (!frame.IsText() || !element.IsText()) return {0, 0};
  const CJXQPDF_TextObject& to = AsTextElement(&frame)->GetTextObject();
  const CJXQPDF_TextObject& from = AsTextElement(&element)->GetTextObject();
  const CJXQDFLR_Point origin = GetCharOrigin(from, index, vertical_origin);
  // Within one object the origin is already in the right units and needs no matrix.
  if (&from == &to) return origin;

  // Under a common parent the text matrices suffice, as whatever lies outside them applies to
  // both.
  const CJXQ_Matrix matrix = frame.GetParentPageObject() == element.GetParentPageObject()
                                 ? from.GetTextMatrix() * to.GetTextMatrix().InverseOrIdentity()
                                 : element.GetMatrix() * frame.GetMatrix().InverseOrIdentity();
  // Glyph units become object units at the size of `from`, and after the move glyph units again at
  // the size of `to`, which must not be 0.
  const CJXQ_PointF moved =
      matrix.Transform(CJXQ_PointF{origin.x, origin.y} * (from.GetFontSize() / pdf::kGlyphUnitsPerEm));
  const float unit = to.GetFontSize() / pdf::kGlyphUnitsPerEm;
  return {moved.x / unit, moved.y / unit};
}

float GetScaledFontSize(const CJXQDFLR_PageObjectElement& link) {
  const CJXQPDF_TextObject* text = link.GetPageObject() ? link.GetPageObject()->AsText() : nullptr;
  if (!text) return 0;
  const bool vertical = text->GetFont() && text->GetFont()->IsVerticalCIDFont();
  const CJXQ_Matrix& matrix = link.GetMatrix();
  // Takes the image of a unit step across the line: upwards for horizontal text, sideways for
  // vertical. Its length is the same at any angle and is positive for a negative font size, and
  // stretching along the line does not change it.
  const CJXQ_PointF across =
      (vertical ? CJXQ_PointF{matrix.a, matrix.b} : CJXQ_PointF{matrix.c, matrix.d}) * text->GetFontSize();
  return std::sqrt(across.x * across.x + across.y * across.y);
}

}  // namespace layout
