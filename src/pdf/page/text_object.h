#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/wide_string.h"
#include "pdf/page/page_object.h"

namespace pdf {

inline constexpr std::uint32_t kKerningCode = 0xFFFFFFFF;

// A character of a text object, or a kerning between two of them.
struct TextItem {
  bool IsKerning() const { return code == kKerningCode; }

  std::uint32_t code = 0;
  // A character: its distance from the first one along the writing direction, in text space.
  // A kerning: the number of the "TJ" array, thousandths of the font size, backwards.
  float position = 0;
};

// A string of a "TJ" array and the kerning after it.
struct TextSegment {
  std::string_view text;
  float kerning = 0;
};

struct TextItemInfo {
  std::uint32_t code = 0;
  CJXQ_PointF origin;  // where the glyph is drawn, in text space; of a kerning, x is its amount
};

// What an editor wants of single items when the content is written again.
struct TextItemAdjustment {
  CJXQ_PointF offset;
  int flag = 0;
};

struct TextCharBox {
  TextItemInfo item;
  CJXQ_FloatRect box;  // like `origin` through the matrix; both zero for a kerning
  CJXQ_PointF origin;
};

// How a character is measured across the line.
enum class CharExtent : std::uint8_t {
  Font,   // from the font's descent to its ascent
  Glyph,  // by its own outline
};

}  // namespace pdf

// What one text operator shows: characters of one font along one line. An "item" index counts characters
// and kernings, a "char" index characters only. Without a font, queries return nothing or zero.
class CJXQPDF_TextObject final : public CJXQPDF_PageObject {
 public:
  CJXQPDF_TextObject() : CJXQPDF_PageObject(pdf::PageObjectType::Text) {}

  void Transform(const CJXQ_Matrix& matrix) override;
  CJXQ_FloatRect GetBBox(const CJXQ_Matrix* matrix = nullptr) const override;

  CJXQPDF_Font* GetFont() const { return text_state.GetFont(); }
  float GetFontSize() const { return text_state.IsNull() ? 0 : text_state->font_size; }
  // The matrix leads from text space, in which a glyph is as high as the font size, to user space.
  CJXQ_Matrix GetTextMatrix() const;
  // What the numbers of the content say beyond single precision. It is lost in the direction in which the
  // text is moved.
  const CJXQ_Matrix& GetRestOfMatrix() const { return rest_of_matrix_; }
  void SetRestOfMatrix(const CJXQ_Matrix& rest) { rest_of_matrix_ = rest; }
  CJXQ_PointF GetPosition() const { return position_; }
  // Moves the painted box along.
  void SetPosition(CJXQ_PointF position);

  // ---- Items ----

  std::span<const pdf::TextItem> GetItems() const { return items_; }
  int CountItems() const { return static_cast<int>(items_.size()); }
  int CountChars() const;
  // Returns code 0 at the origin when there is no such item or character.
  pdf::TextItemInfo GetItemInfo(int item_index) const;
  pdf::TextItemInfo GetCharInfo(int char_index) const;
  std::vector<std::uint32_t> GetCharCodes() const;

  // The font cuts the strings into codes; the last segment's kerning is not kept. Call CalcPositions next.
  void SetSegments(std::span<const pdf::TextSegment> segments);
  // The amount of codes[i] is kernings[i - 1], if that code is kKerningCode. Runs CalcPositions.
  void SetCharCodes(std::span<const std::uint32_t> codes, std::span<const float> kernings = {});
  // The same, keeping the item adjustments.
  void SetCharCodesFromVectors(std::span<const std::uint32_t> codes, std::span<const float> kernings = {});

  // Places the characters. Returns how far the text position moves, in text space.
  CJXQ_PointF CalcPositions(float horizontal_scale = 1);

  // One for each item; new codes drop them. Zero where there is none.
  void SetItemAdjustments(std::vector<pdf::TextItemAdjustment> adjustments);
  pdf::TextItemAdjustment GetItemAdjustment(int item_index) const;
  bool HasItemOffsets() const;

  // ---- Geometry. A null matrix stands for the text matrix. ----
  // CalcTextBox and GetCharBox widen the font's ascent and descent to the glyphs they meet.

  // With CharExtent::Font the characters count with their advances, else with their outlines.
  CJXQ_FloatRect CalcTextBox(const CJXQ_Matrix* matrix = nullptr,
                             pdf::CharExtent extent = pdf::CharExtent::Font) const;
  std::optional<pdf::TextCharBox> GetCharBox(int item_index, const CJXQ_Matrix* matrix = nullptr,
                                             pdf::CharExtent extent = pdf::CharExtent::Glyph) const;
  // The box is in text space; that of a kerning is the gap between its neighbours.
  std::optional<CJXQ_FloatRect> GetCharRect(int item_index) const;
  std::optional<CJXQ_Quad> GetRangeQuad(int first_item, int item_count,
                                        const CJXQ_Matrix* matrix = nullptr) const;
  // The item at or next to `point`, on a line whose box is `line`.
  std::optional<int> HitTestChar(CJXQ_PointF point, const CJXQ_FloatRect& line) const;
  float GetCharAdvance(std::uint32_t code) const;
  // Only bottom and top are set: descent and ascent in text space.
  CJXQ_FloatRect GetFontExtentBox(const CJXQPDF_Font& font) const;

  // ---- Text ----

  CJXQ_WideString GetUnicodeText() const;
  // Returns whether more than blanks is painted, and the clip leaves some of `rect` (empty: the text's box).
  bool HasVisibleText(const CJXQ_FloatRect& rect = {}) const;

  // Drops all items outside [first, end). The others stay where they are, and so does the painted box.
  // Returns whether there were any.
  bool KeepItems(int first, int end);

 private:
  void CopyFrom(const CJXQPDF_PageObject& other) override;
  CJXQ_FloatRect MeasurePaintedBox() const override;

  CJXQ_PointF position_;
  CJXQ_Matrix rest_of_matrix_{0, 0, 0, 0, 0, 0};
  std::vector<pdf::TextItem> items_;
  std::vector<pdf::TextItemAdjustment> adjustments_;
};
