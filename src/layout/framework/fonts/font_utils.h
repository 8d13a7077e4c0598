#pragma once

#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "layout/basics/orientation.h"
#include "layout/framework/fonts/char_range_extent.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/framework/fonts/font_record.h"
#include "layout/framework/fonts/glyph_readers.h"
#include "layout/framework/recognize_context.h"
#include "pdf/page/fwd.h"

namespace layout {

class CJXQDFLR_TextRecognizer;
enum class RecognizerKind : uint8_t;

// What a font's style is judged by: its name, or its descriptor, its face and how the text is painted.
enum class StyleBy : uint8_t { kName, kFontData };

enum class TextUnits : uint8_t {
  kTextSpace,   // in which a glyph is as high as the font size: the object space of text
  kGlyphUnits,  // thousandths of the font size
};

// Answers all that layout asks of fonts, and corrects what they get wrong. One for a job: see FontUtilsOf.
//
// Boxes and widths are in glyph units. Ranges count the items of a text object (`GetItems`), kernings
// included. Without a font the answer is false, 0, empty or null.
class CJXQDFLR_FontUtils {
 public:
  explicit CJXQDFLR_FontUtils(const CJXQDFLR_RecognizeContext& context)
      : text_mode(context.options.glyph_text) {}

  // The font must outlive the job.
  FontRecord& GetFontRecord(const CJXQPDF_Font& font) {
    if (!last_record_ || &last_record_->font != &font) last_record_ = &FindOrAddRecord(font);
    return *last_record_;
  }

  // ---- The font

  CJXQ_ByteString GetNormalizedFontName(const CJXQPDF_Font* font);
  bool IsSymbolFont(const CJXQPDF_Font* font);
  bool LacksUnicodeMapping(const CJXQPDF_Font* font) const { return font && HasNoWayFromUnicode(*font); }
  // The same for the same font on every page of a document.
  uint32_t GetFontKey(const CJXQPDF_Font* font) const;
  CJXQDFLR_Rect GetFontBBoxOfFont(const CJXQPDF_Font* font);  // all zero when it has none
  CJXQDFLR_Rect GetFontBBox(const CJXQPDF_TextObject& text);

  // ---- Style

  bool IsBoldFont(const CJXQPDF_TextObject& text, StyleBy by);
  int GetFontWeight(const CJXQPDF_TextObject& text);              // 400 is regular, 700 bold
  bool IsItalicText(const CJXQPDF_TextObject& text, StyleBy by);  // a slanted matrix counts either way
  bool IsFixedPitch(const CJXQPDF_TextObject& text);

  // ---- One code

  // All zero for a blank. `from_origin` adds the left side bearing on both sides.
  CJXQDFLR_Rect GetCharBBox(const CJXQPDF_Font* font, int code, bool from_origin = false);
  int GetCharWidthOfFont(const CJXQPDF_Font* font, int code);
  int GetCharWidth(const CJXQPDF_TextObject& text, int code);
  // Returns from which width on a gap separates words.
  int GetWordGapThreshold(const CJXQPDF_TextObject& text);

  // Returns PrivateCodeText where the font has no usable text.
  const CodeText& GetCodeTextSource(const CJXQPDF_Font* font, int code);
  const CJXQ_WideString& GetCodeText(const CJXQPDF_Font* font, int code) {
    return GetCodeTextSource(font, code).text;
  }
  char32_t GetCharUnicode(const CJXQPDF_Font* font, int code) {
    return GetCodeTextSource(font, code).code_point;
  }
  // Accepts, with `verify`, only a code that reads as that character again.
  std::optional<int> CharCodeFromUnicode(const CJXQPDF_Font* font, char32_t character, bool verify);

  // ---- Characters of a text object. Of the directions, kVerticalRightToLeft is vertical, kUndetermined is
  // the font's own, and all others are horizontal.

  static constexpr WritingDirection kOfFont = WritingDirection::kUndetermined;

  // Takes the height of the font where that is plausible, else that of the glyphs.
  CharRangeExtent MeasureCharRange(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range,
                                   WritingDirection direction = kOfFont);
  // Measures by the ink of the first and the last glyph, within the font's box.
  CharRangeExtent MeasureCharRangeFontClipped(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range,
                                              WritingDirection direction = kOfFont);

  // Blanks have an extent along the line, but NaN across it.
  CJXQDFLR_Rect GetCharRangeRect(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range,
                                 WritingDirection direction = kOfFont,
                                 TextUnits units = TextUnits::kTextSpace);
  CJXQDFLR_Rect GetCharRangeRectFontClipped(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range,
                                            WritingDirection direction = kOfFont,
                                            TextUnits units = TextUnits::kTextSpace);
  // Returns a box as long as `range`, but across the line only the middle tenth of `height_from`, which may
  // be other text.
  static CJXQDFLR_Rect GetCharRangeCoreRect(const CJXQPDF_TextObject& text, const CharRangeExtent& range,
                                            const CharRangeExtent& height_from,
                                            TextUnits units = TextUnits::kTextSpace);

  // The box of one character, in text space.
  CJXQDFLR_Rect GetCharRect(const CJXQPDF_TextObject& text, int index, Measure measure);

  // Returns whether an item is a kerning, a space or an inkless glyph.
  bool IsBlank(const CJXQPDF_TextObject& text, int index);
  // Without the blanks at both ends; has no length if there is nothing else.
  // Signs that say nothing, such as a bullet for which the font names a control character, stay unless asked
  // for.
  enum class Trim : uint8_t { kBlanks, kUnreadableToo };
  [[nodiscard]] CJXQDFLR_IntRange TrimIgnorableChars(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range,
                                                     Trim trim = Trim::kBlanks);

  // ---- Text from pictures of glyphs

  GlyphTextSource text_mode;
  std::unique_ptr<GlyphImager> glyph_imager;
  std::unique_ptr<UnicodeProvider> unicode_provider;

  std::optional<GlyphReading> RecognizeGlyphText(const CJXQPDF_Font* font, int code,
                                                 const GlyphPose& pose = {});
  // Counts a vote for what a code says. The second gives each code whose text has been asked for the
  // character with the most votes; false when nobody has voted.
  bool CountCharUse(const CJXQPDF_Font* font, int code, char16_t character);
  bool ApplyMajorityCharText();

  // Scales a picture of a glyph, and undoes the way in which the font's glyphs lie. The identity without a
  // font or a provider.
  CJXQ_Matrix GetGlyphTransform(const CJXQPDF_Font* font, int scale_x, int scale_y) const;
  // Hands the arguments to the imager; 0 without one.
  int CallGlyphImager(int a, int b, int c, int d, int e) {
    return glyph_imager ? glyph_imager->Call(a, b, c, d, e) : 0;
  }

  // Drops the imager and the provider, and finds out anew about every font; the votes stay.
  void ClearCaches();

  // See text_recognizers.h.
  std::unique_ptr<CJXQDFLR_TextRecognizer> CreateTextRecognizer(RecognizerKind kind);

 private:
  FontRecord& FindOrAddRecord(const CJXQPDF_Font& font);
  int MeasureCidWidth(const CJXQPDF_CIDFont& font, int code);
  CodeText ReadCodeText(const CJXQPDF_Font& font, int code);
  std::optional<int> FindCharCode(const CJXQPDF_Font& font, char32_t character, bool verify);

  using Records = std::unordered_map<const CJXQPDF_Font*, FontRecord>;
  Records records_;
  std::vector<Records> cleared_;  // elements still refer to the texts in them
  FontRecord* last_record_ = nullptr;
  // By code: how often it was read as each character.
  std::unordered_map<const CJXQPDF_Font*, std::map<int, std::map<char16_t, int>>> votes_;
  const CodeText no_text_;
};

using IJXQDFLR_FontUtils = CJXQDFLR_FontUtils;

inline CJXQDFLR_FontUtils& FontUtilsOf(CJXQDFLR_RecognizeContext& context) {
  return context.PerJob<CJXQDFLR_FontUtils>();
}

// The box that an extent in `text` spans.
CJXQDFLR_Rect BoxOfExtent(const CharRangeExtent& extent, const CJXQPDF_TextObject& text,
                          TextUnits units = TextUnits::kTextSpace);

// What kinds of characters a range holds.
struct GlyphStats {
  CJXQDFLR_Rect envelope;  // of the glyphs, all drawn at one origin
  int count = 0;
  bool has_full_height_char = false;  // a capital, a currency sign, an ideograph and the like
  bool all_flat_marks = true;         // dots, dashes and quotes
  bool all_text = true;               // none IsNonTextCode
};
GlyphStats CollectCharRangeGlyphStats(CJXQDFLR_FontUtils& fonts, const CJXQPDF_TextObject& text,
                                      CJXQDFLR_IntRange range);

// The origin is in glyph units: x is the way along the line. With `vertical_origin`, in a vertical font, y is
// minus that way, and both are moved by the glyph's vertical origin.
CJXQDFLR_Point GetCharOrigin(const CJXQPDF_TextObject& text, int index, bool vertical_origin);

}  // namespace layout
