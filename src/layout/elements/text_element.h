#pragma once

#include <optional>
#include <vector>

#include "layout/elements/content_element.h"

class CJXQPDF_Font;

namespace layout {

// Consecutive characters of one text object, without blanks at either end. Indices count the items of the
// text object, kernings included; outside the element's range they give the null box, no text, or 0.
class CJXQDFLR_TextElement final : public CJXQDFLR_ContentElement {
 public:
  static constexpr ElementKind kKind = ElementKind::kText;

  // A range that holds none of the object's characters, such as the null range, stands for all of them.
  CJXQDFLR_TextElement(LinkRef link, CJXQDFLR_IntRange range, CJXQDFLR_StructureElement* owner);

  const CJXQPDF_TextObject& GetTextObject() const;
  CJXQPDF_Font* GetFont() const;
  bool IsVertical() const;
  // From object space to the page's user space.
  CJXQ_Matrix GetMatrixToPage() const;

  // ---- Characters

  CJXQDFLR_IntRange GetCharIntRange() const override { return range_; }
  int GetCharCount() const { return range_.Length(); }
  int GetLastCharIndex() const { return range_.end - 1; }
  int CountCodedChars() const;        // without the kernings
  int FindNthCodedChar(int n) const;  // among those that have a code point; -1 when there are too few

  // -1 for a kerning, and outside the text object.
  int GetCharCode(int index) const;
  // A character's text may be several letters; its code point is the one that stands for them, or 0.
  CJXQ_WideString GetCharText(int index) const;
  char32_t GetCharCodePoint(int index) const;
  CJXQ_WideString GetAllText() const;        // the texts
  CJXQ_WideString GetText() const override;  // the code points

  // ---- Boxes

  CJXQDFLR_Rect CalcBBox(Space space) const override;
  CJXQDFLR_Rect CalcFontClippedBBox(Space space) const override;

  // In object space.
  CJXQDFLR_Rect GetCharRect(int index, Measure measure = Measure::kGlyphs) const;
  const CJXQDFLR_Rect& GetCoreRect() const;  // the middle tenth of the height
  // In page space.
  CJXQDFLR_Rect GetCharBBox(int index, Measure measure = Measure::kGlyphs) const;
  CJXQDFLR_Rect GetCharRotatedBBox(int index, const ElementRectRotation& rotation,
                                   Measure measure = Measure::kGlyphs) const;
  CJXQDFLR_Rect GetRangeBBox(CJXQDFLR_IntRange range) const;

  // The font's own box at the size of the text.
  CJXQDFLR_Rect GetFontBoxOfTextObject(Space space) const;

  // From the first to the last inked character of which `share` lies in `rect`.
  std::optional<CJXQDFLR_IntRange> FindCharRangeInRect(
      const CJXQDFLR_Rect& rect, float share, const std::optional<ElementRectRotation>& rotation = {}) const;
  // The blanks on which `rect` falls, when it touches no ink.
  std::optional<CJXQDFLR_IntRange> FindCharRangeAtGap(
      const CJXQDFLR_Rect& rect, const std::optional<ElementRectRotation>& rotation = {}) const;

  // ---- Splitting. The index lies inside the range. The new element has the same owner, which does not list
  // it yet.

  CJXQDFLR_TextElement& SplitOffTail(int index);  // it gets the characters from `index` on
  CJXQDFLR_TextElement& SplitOffHead(int index);  // it gets those before

 private:
  struct CharCache {
    std::array<std::optional<CJXQDFLR_Rect>, 2> rects;  // by Measure
    std::optional<CJXQ_WideString> text;
  };

  // Trims the range and forgets all measurements.
  void Refresh();

  CJXQDFLR_IntRange range_;
  mutable std::vector<CharCache> chars_;  // empty until a single character is asked about
  mutable std::optional<CJXQDFLR_Rect> core_rect_;
};

inline auto* AsTextElement(auto* element) { return ElementCast<CJXQDFLR_TextElement>(element); }

}  // namespace layout
