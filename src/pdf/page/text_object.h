#pragma once

#include <cstdint>
#include <optional>
#include <set>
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
template <class Text>
struct BasicTextSegment {
  Text text;
  float kerning = 0;
};
using TextSegment = BasicTextSegment<std::string_view>;
using WideTextSegment = BasicTextSegment<std::u16string_view>;

struct TextItemInfo {
  std::uint32_t code = 0;
  CJXQ_PointF origin;  // where the glyph is drawn, in text space; of a kerning, x is its amount
};

struct CharAndKerning {
  std::uint32_t code = 0;
  float kerning = 0;  // after the character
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

struct CJXQPDF_CharPlacement {
  std::uint32_t code = 0;
  CJXQ_PointF origin;  // in user space
};

struct CJXQPDF_TextStyleInfo {
  CJXQ_WideString font_name;
  float font_size = 0;      // in user space
  std::uint32_t color = 0;  // 0xAARRGGBB
  bool bold = false;
  bool italic = false;
};

// What one text operator shows: characters of one font along one line. An "item" index counts characters
// and kernings, a "char" index characters only. Without a font, queries return nothing or zero.
class CJXQPDF_TextObject final : public CJXQPDF_PageObject {
 public:
  CJXQPDF_TextObject() : CJXQPDF_PageObject(pdf::PageObjectType::Text) {}
  ~CJXQPDF_TextObject() override { ReportEnd(); }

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
  pdf::CharAndKerning GetCharCodeAndKerning(int char_index) const;
  std::vector<std::uint32_t> GetCharCodes() const;
  std::vector<pdf::CharAndKerning> GetCharCodesAndKernings() const;

  // The font cuts the strings into codes; the last segment's kerning is not kept. Call CalcPositions next.
  void SetSegments(std::span<const pdf::TextSegment> segments);
  // The same, but every UTF-16 unit is a code.
  void SetCharCodesFromWide(std::span<const pdf::WideTextSegment> segments);
  // The amount of codes[i] is kernings[i - 1], if that code is kKerningCode. Runs CalcPositions.
  void SetCharCodes(std::span<const std::uint32_t> codes, std::span<const float> kernings = {});
  // The same, keeping the item adjustments.
  void SetCharCodesFromVectors(std::span<const std::uint32_t> codes, std::span<const float> kernings = {});

  // Places the characters. Returns how far the text position moves, in text space.
  CJXQ_PointF CalcPositions(float horizontal_scale = 1);

  // One for each item; new codes drop them. Zero where there is none.
  void SetItemAdjustments(std::vector<pdf::TextItemAdjustment> adjustments);
  pdf::TextItemAdjustment GetItemAdjustment(int item_index) const;
  pdf::TextItemAdjustment GetCharAdjustment(int char_index) const;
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
  // Turns about the text's centre by its direction; the inverse makes the text level.
  CJXQ_Matrix GetRotationMatrix(bool inverse) const;

  // ---- Text and style ----

  CJXQ_WideString GetUnicodeText() const;
  // Returns one unit for each character; `escape` writes "<" and ">" as XML entities.
  CJXQ_WideString GetUnicodeTextEscaped(bool escape) const;
  CJXQPDF_TextStyleInfo GetStyleInfo() const;
  // These also see a style that is imitated.
  bool IsBold() const;
  bool IsItalic() const;
  // Returns whether more than blanks is painted, and the clip leaves some of `rect` (empty: the text's box).
  bool HasVisibleText(const CJXQ_FloatRect& rect = {}) const;

  // ---- Edits. They return whether anything changed. ----

  // The styles are imitated by a stroke and by a slant. A face that is bold or italic itself stays so.
  bool SetBold(bool bold);
  bool SetItalic(bool italic);
  // Puts each character where it is wanted along the line that begins at the first. Refuses more than 2047.
  bool SetCharsFromPositions(std::span<const CJXQPDF_CharPlacement> placements);
  // The others stay where they are, but blanks that would come first go, too. Never removes all.
  bool RemoveChars(const std::set<int>& item_indices);
  // Takes over the characters of a text with the same font, size, spacings and colour, where they are.
  // A spacing up to `spacing_limit` refuses it, unless it is zero.
  bool AppendTextObject(const CJXQPDF_TextObject& other, float spacing_limit);
  // Drops all items outside [first, end). The others stay where they are, and so does the painted box.
  bool KeepItems(int first, int end);

  // Stretches the text matrix along x; 0 for not at all. Copies do not take it over. Transform leaves it set
  // although the new matrix holds it already: then NormalizeHorizontalFactor takes it out of there.
  float horizontal_factor = 0;
  void NormalizeHorizontalFactor();

 private:
  void CopyFrom(const CJXQPDF_PageObject& other) override;
  CJXQ_FloatRect MeasurePaintedBox() const override;

  CJXQ_PointF position_;
  CJXQ_Matrix rest_of_matrix_{0, 0, 0, 0, 0, 0};
  std::vector<pdf::TextItem> items_;
  std::vector<pdf::TextItemAdjustment> adjustments_;
};
