#pragma once

#include <optional>
#include <vector>

#include "layout/elements/content_element.h"
#include "layout/framework/fonts/code_text.h"

class CJXQPDF_Font;

namespace layout {

// Consecutive characters of one text object, without blanks at either end. Indices count the items of the
// text object, kernings included; outside the element's range they give the null box, no text, or 0.
class CJXQDFLR_TextElement final : public CJXQDFLR_ContentElement {
 public:
  static constexpr ElementKind kKind = ElementKind::kText;

  // A range that holds none of the object's characters, such as the null range, stands for all of them.
  CJXQDFLR_TextElement(LinkRef link, CJXQDFLR_IntRange range, CJXQDFLR_StructureElement* owner);

  const CJXQPDF_TextObject& GetTextObject() const { return object_; }
  CJXQDFLR_FontUtils& GetFontUtils() const { return fonts_; }
  CJXQPDF_Font* GetFont() const { return font_; }
  bool IsVertical() const { return is_vertical_; }
  // Leads from object space to the page's user space.
  CJXQ_Matrix GetMatrixToPage() const;

  // ---- Characters

  CJXQDFLR_IntRange GetCharIntRange() const override { return range_; }
  int GetCharCount() const { return range_.Length(); }
  int GetLastCharIndex() const { return range_.end - 1; }
  int CountCodedChars() const;        // without the kernings
  int FindNthCodedChar(int n) const;  // among those that have a code point; -1 when there are too few

  // Returns -1 for a kerning, and outside the text object.
  int GetCharCode(int index) const;
  // A character's text may be several letters; its code point is the one that stands for them, or 0.
  CJXQ_WideString GetCharText(int index) const;
  char32_t GetCharCodePoint(int index) const {
    const CodeText* text = FindCharText(index);
    return text ? text->code_point : 0;
  }
  // Returns one text for each item of the range; null for a kerning.
  std::span<const CodeText* const> GetCharTexts() const {
    return char_texts_.subspan(range_.begin, range_.Length());
  }
  // Returns whether any character's code point passes.
  template <class Test>
  bool HasChar(Test test) const {
    return std::ranges::any_of(GetCharTexts(),
                               [&](const CodeText* text) { return text && test(text->code_point); });
  }
  CJXQ_WideString GetAllText() const;        // the texts
  CJXQ_WideString GetText() const override;  // the code points

  // ---- Boxes

  CJXQDFLR_Rect CalcBBox(Space space) const override { return MeasureRange(Measure::kGlyphs, space); }
  CJXQDFLR_Rect CalcFontClippedBBox(Space space) const override {
    return MeasureRange(Measure::kFontClipped, space);
  }

  // Returns where the characters of the range lie in the text object.
  const CharRangeExtent& GetExtent() const;
  // The rectangle is in object space, where a blank has a left and a right edge but NaN for the others.
  CJXQDFLR_Rect GetCharRect(int index, Measure measure = Measure::kGlyphs) const;
  const CJXQDFLR_Rect& GetCoreRect() const;          // the middle tenth of the height
  const CJXQDFLR_Rect& GetCoreRectInObject() const;  // ... of the whole text object, along these characters
  // The box is in page space, where a blank has the null box.
  CJXQDFLR_Rect GetCharBBox(int index, Measure measure = Measure::kGlyphs) const {
    if (!range_.ContainsValue(index)) return {};
    std::optional<CJXQDFLR_Rect>& box = KeptCharBox(index, measure);
    if (!box) box = CalcCharBBox(index, measure);
    return *box;
  }
  CJXQDFLR_Rect GetCharRotatedBBox(int index, const ElementRectRotation& rotation,
                                   Measure measure = Measure::kGlyphs) const;
  CJXQDFLR_Rect GetRangeBBox(CJXQDFLR_IntRange range) const;

  CJXQDFLR_Rect GetCharFontClippedBBox(int index) const { return GetCharBBox(index, Measure::kFontClipped); }
  CJXQDFLR_Rect GetCharRotatedFontClippedBBox(int index, const ElementRectRotation& rotation) const {
    return GetCharRotatedBBox(index, rotation, Measure::kFontClipped);
  }

  // The font's own box at the size of the text.
  CJXQDFLR_Rect GetFontBoxOfTextObject(Space space) const;

  // Returns the range from the first to the last inked character of which `share` lies in `rect`.
  std::optional<CJXQDFLR_IntRange> FindCharRangeInRect(
      const CJXQDFLR_Rect& rect, float share, const std::optional<ElementRectRotation>& rotation = {}) const;
  // The blanks on which `rect` falls, when it touches no ink.
  std::optional<CJXQDFLR_IntRange> FindCharRangeAtGap(
      const CJXQDFLR_Rect& rect, const std::optional<ElementRectRotation>& rotation = {}) const;

  // ---- Splitting. The index lies inside the range. The new element has the same owner, which does not list
  // it yet.

  CJXQDFLR_TextElement& SplitOffTail(int index);  // it gets the characters from `index` on
  CJXQDFLR_TextElement& SplitOffHead(int index);  // it gets those before
  // Covers other characters of its text object from now on, without the blanks at their ends.
  void SetCharRange(CJXQDFLR_IntRange range);

 private:
  std::optional<CJXQDFLR_Rect>& KeptCharBox(int index, Measure measure) const {
    auto& boxes = link()->KeptCharBoxes(measure);
    if (boxes.size() <= static_cast<size_t>(index)) boxes.resize(range_.end);
    return boxes[index];
  }
  CJXQDFLR_Rect CalcCharBBox(int index, Measure measure) const;
  const CodeText* FindCharText(int index) const {
    return range_.begin <= index && index < range_.end ? char_texts_[index] : nullptr;
  }
  CJXQDFLR_Rect MeasureRange(Measure measure, Space space) const;
  CJXQDFLR_Rect CharBox(int index, const std::optional<ElementRectRotation>& rotation) const;
  CJXQDFLR_TextElement& Split(CJXQDFLR_IntRange kept, CJXQDFLR_IntRange given);

  const CJXQPDF_TextObject& object_;
  CJXQPDF_Font* const font_;
  const bool is_vertical_;
  CJXQDFLR_FontUtils& fonts_;
  const std::span<const CodeText* const> char_texts_;  // of the whole text object
  CJXQDFLR_IntRange range_;
  mutable std::optional<CharRangeExtent> extent_;
  mutable std::optional<CJXQDFLR_Rect> core_rect_, core_in_object_;
  mutable std::optional<CJXQDFLR_Rect> font_box_;  // in page space
};

inline auto* AsTextElement(auto* element) { return ElementCast<CJXQDFLR_TextElement>(element); }

// Returns the box of any characters of `text` in its object space, measured by the job that `element` comes
// from.
CJXQDFLR_Rect GetElementCharRangeRect(const CJXQDFLR_ContentElement& element, const CJXQPDF_TextObject& text,
                                      CJXQDFLR_IntRange range);

// Returns GetCharOrigin of a character of `element`, in the glyph units of `frame`. It is (0, 0) unless both
// are text.
CJXQDFLR_Point GetCharOriginInElement(const CJXQDFLR_ContentElement& frame,
                                      const CJXQDFLR_ContentElement& element, int index,
                                      bool vertical_origin);

// The font size in page space, across the line; 0 for what is no text.
float GetScaledFontSize(const CJXQDFLR_PageObjectElement& link);

}  // namespace layout
