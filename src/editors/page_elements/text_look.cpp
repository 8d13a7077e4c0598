/*
 * Lays out text as lines of positioned glyphs and writes them as PDF content. The constructor does
 * the whole layout: it picks a font, splits the text at line feeds and fills lines_, which the
 * measuring and writing methods then read. If no font is found the lines stay empty, so check
 * HasFont before using the rest. WriteLine names fonts by the keys that MakeFontResources puts in
 * its dictionary, so content and resources belong together.
 */
#include "editors/page_elements/text_look.h"

#include <algorithm>
#include <cstdio>
#include <ranges>

#include "base/text/unicode_classes.h"
#include "base/utf8.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/writing/text_shaper.h"
#include "services/engine_context.h"

namespace editors {
namespace {

constexpr float kPerEm = 1000;
// For the font size 1.
constexpr float kUnderlineDepth = 0.1f, kUnderlineThickness = 0.0206375f;

bool IsLayoutControl(char32_t character) { return character == '\r' || character == '\t' || character < ' '; }

// Both the Tf operator and the font resources take the name from here; if they differed, the text
// would lose its font.
std::string FontKey(int index) { return "JXQF" + std::to_string(index + 1); }

void AppendHexCode(std::string& text, const CJXQPDF_Font& font, uint32_t code) {
  char digits[16];
  // Each byte of a code needs two hex digits, leading zeros included: 0x41 is written as 0041 in a
  // font with two-byte codes. At most 8 digits are asked for, which fits the buffer.
  const int length = std::clamp(font.GetCodeByteLength(code), 1, 4);
  std::snprintf(digits, sizeof digits, "%0*x", 2 * length, code);
  text += digits;
}

}  // namespace

TextLook::TextLook(std::u16string_view text, const TextStyle& style, CPWL_FontMap& fonts)
    : style_(style), fonts_(fonts) {
  const auto [character, charset] = pdf::CharsetOfText(text);
  is_shaped_ = charset == pdf::FontCharset::kThai && IsContextFeatureEnabled();
  font_ = is_shaped_ ? fonts.GetScriptFontIndex(style.font_name, charset)
                     : fonts.FontIndexForCharName(style.font_name, character);
  // A font that covers the whole text is kept. One that has the deciding character but lacks
  // others is kept too, since LayOut finds a font for each of those by itself. Only a font without
  // that character is replaced, with the fallback font as the last resort.
  if (!is_shaped_ && !fonts.CoversText(font_, text)) {
    if (!fonts.CoversChar(font_, character)) font_ = fonts.GetTextFontIndex(text, font_);
    if (font_ < 0) font_ = fonts.GetFallbackFontIndex(character);
  }
  if (!HasFont()) return;
  for (const CJXQ_WideString& line : SplitWideText(text, u'\n'))
    is_shaped_ ? LayOutShaped(line) : LayOut(line);
  // Even a text without lines gets one empty line, so that it has a height.
  if (lines_.empty()) LayOut({});
}

// Expects x as a shift from the end of the line so far, and turns it into a distance from the
// start of the line. The advance and the box come from the font in thousandths of the font size:
// at size 12, an advance of 500 is 6.
void TextLook::Add(TextLine& line, TextLine::Glyph glyph) {
  const pdf::FontPtr font = fonts_.GetFontByIndex(glyph.font);
  const float scale = style_.size / kPerEm;
  glyph.advance = static_cast<float>(font->GetCharAdvance(glyph.code)) * scale;
  const pdf::GlyphBox box = font->GetCharBox(glyph.code);
  const float low = glyph.rise + static_cast<float>(box.bottom) * scale;
  const float high = glyph.rise + static_cast<float>(box.top) * scale;
  // The first glyph sets both bounds, so the values from before don't count as ink.
  line.low = line.glyphs.empty() ? low : std::min(line.low, low);
  line.high = line.glyphs.empty() ? high : std::max(line.high, high);
  // This must come before the width grows, or the glyph would stand one advance too far right.
  glyph.x += line.width;
  line.width += glyph.advance;
  line.glyphs.push_back(glyph);
}

// Hebrew and Arabic are written as they are read, and stand from right to left. Arabic letters join.
void TextLook::LayOut(std::u16string_view text) {
  TextLine& line = lines_.emplace_back();
  CJXQPDF_Text_Layout layout;
  layout.Reorder(text, CJXQPDF_Text_Layout::Paragraph::ByFirstLetter);
  std::vector<int> order;
  // From here on the text is walked as it is displayed, from left to right, by index into the
  // original text.
  layout.GetDisplayOrder(0, static_cast<int>(text.size()), 0, order);
  std::u16string joined;  // letters that have not been added yet, as they are read
  int joined_by = -1;
  const auto add_joined = [&] {
    if (!joined.empty()) AddJoined(line, joined_by, joined);
    joined.clear();
  };
  for (const int index : order) {
    auto next = static_cast<size_t>(index);
    // A surrogate pair has two places in the order. The low half is passed over, and the high half
    // reads the whole character, so it is added once.
    if (next > 0 && base::IsLowSurrogate(text[next]) && base::IsHighSurrogate(text[next - 1])) continue;
    char32_t character = base::NextCodePoint(text, next);
    const bool runs_left = layout.IsRightToLeft(index);
    // An opening bracket in right-to-left text is drawn as a closing one.
    if (runs_left) character = MirroredChar(character);
    const bool may_join = runs_left && IsArabicBlockChar(character);
    // Waiting letters stand to the left of this character, so they are added before it, even if it
    // turns out to have no glyph.
    if (!may_join) add_joined();
    if (IsLayoutControl(character)) continue;
    int font = font_;
    if (!fonts_.CoversChar(font, character))
      font = fonts_.GetCharFontIndex(character, pdf::FontCharset::kDefault, font_);
    // A character that no font covers is left out, without a placeholder.
    if (font < 0 || !fonts_.CoversChar(font, character)) continue;
    // The shaper returns glyph ids, so only a font whose codes are glyph ids can take joined
    // letters. In other fonts the letters are added one by one, unjoined.
    if (may_join && fonts_.GetFontByIndex(font)->UsesGlyphIdCodes()) {
      if (font != joined_by) add_joined();
      joined_by = font;
      // The walk meets a right-to-left word from its last letter to its first. Putting each letter
      // in front restores the reading order that the shaper needs: 3, then 23, then 123.
      joined.insert(joined.begin(), static_cast<char16_t>(character));
      continue;
    }
    add_joined();
    Add(line, {.font = font, .code = fonts_.GetCharCodeInFont(font, character)});
  }
  add_joined();
  // An empty line has no ink to measure, so it is made as high as the font size and still takes up
  // room.
  if (line.width < 1e-6f) line.low = 0, line.high = style_.size;
}

void TextLook::AddJoined(TextLine& line, int font_index, std::u16string_view letters) {
  const pdf::FontPtr font = fonts_.GetFontByIndex(font_index);
  const float scale = style_.size / kPerEm;
  const std::vector<CJXQ_ShapedCluster> shaped = CJXQ_FontShaper(font->GetFace()).ShapeText(letters);
  // The clusters are taken from the back, so that the end of the word stands on the left.
  for (const CJXQ_ShapedCluster& cluster : shaped | std::views::reverse) {
    // A joined form or ligature has a glyph of its own, so its letters are recorded with the font
    // for searching and copying.
    if (!cluster.characters.empty()) font->SetToUnicodeText(cluster.glyph, cluster.characters);
    // Add widens the line by the font's own advance, but here the shaper's advance counts. The end
    // is worked out beforehand and put back after Add.
    const float end = line.width + static_cast<float>(cluster.x_advance) * scale;  // marks take no room
    Add(line, {.font = font_index,
               .code = static_cast<uint32_t>(cluster.glyph),
               .x = static_cast<float>(cluster.x_offset) * scale,
               .rise = static_cast<float>(cluster.y_offset) * scale});
    line.width = end;
  }
}

// The whole line goes to the shaper in a single font, with no search for missing characters.
// Unlike in AddJoined, the font's own advances decide the width.
void TextLook::LayOutShaped(std::u16string_view text) {
  TextLine& line = lines_.emplace_back();
  const pdf::FontPtr font = fonts_.GetFontByIndex(font_);
  const float scale = style_.size / kPerEm;
  for (const CJXQ_ShapedGlyph& glyph : CJXQ_FontShaper(font->GetFace()).ShapeThaiText(text)) {
    if (glyph.cluster >= 0 && static_cast<size_t>(glyph.cluster) < text.size())
      font->AddUnicodeForCode(glyph.glyph, text[glyph.cluster]);
    Add(line, {.font = font_,
               .code = static_cast<uint32_t>(glyph.glyph),
               .x = static_cast<float>(glyph.x_offset) * scale,
               .rise = static_cast<float>(glyph.y_offset) * scale});
  }
  if (line.width < 1e-6f) line.low = 0, line.high = style_.size;
}

float TextLook::GetWidth() const {
  float width = 0;
  for (const TextLine& line : lines_) width = std::max(width, line.width);
  return width;
}

// For the first of three lines this is the height of the second and third together; for the last
// line it is 0.
float TextLook::GetHeightBelow(size_t line) const {
  float height = 0;
  for (size_t i = line + 1; i < lines_.size(); ++i) height += lines_[i].Height();
  return height;
}

float TextLook::GetLineHeight() const {
  const CJXQ_Font& face = fonts_.GetFontByIndex(font_)->GetFace();
  const int units = face.GetUnitsPerEm();
  if (units <= 0) return style_.size;
  // The descender is normally negative, so subtracting it adds the part below the baseline: 900
  // and -300 in 1000 units give 12 at size 10. The result is never less than the font size.
  const int height = face.GetFaceAscender() - face.GetFaceDescender();
  return std::max(style_.size, style_.size * static_cast<float>(height) / static_cast<float>(units));
}

float TextLook::GetMeanAdvance() const {
  float width = 0;
  size_t count = 0;
  for (const TextLine& line : lines_) {
    width += line.width;
    count += line.glyphs.size();
  }
  // Without glyphs, half the font size stands in and the division by zero is avoided.
  return count == 0 ? 0.5f * style_.size : width / static_cast<float>(count);
}

CJXQ_Matrix TextLook::GetTextMatrix() const {
  // The tangent of the angle: a point 10 above the baseline moves about 2.7 to the right.
  constexpr float kSlant = 0.267949f;  // 15 degrees
  return {1, 0, style_.italic ? kSlant : 0, 1, 0, 0};
}

// The operator decides whether the colour is for filling or for stroking. WriteLine sets no colour
// itself, so write the text's colour before it.
void TextLook::WriteColor(pdf::ContentText& content, std::string_view operation) const {
  for (const uint8_t channel : style_.color) content.Number(static_cast<float>(channel) / UINT8_MAX, 6);
  content.Operator(operation);
}

// What follows its neighbour as the font has it needs no position of its own.
void TextLook::WriteLine(pdf::ContentText& content, const TextLine& line, CJXQ_PointF start) const {
  constexpr float kRoundingNoise = 1e-3f;
  int font = -1;
  std::string codes;
  const auto flush = [&] {
    if (!codes.empty()) content.Raw("<" + codes + "> ").Operator("Tj");
    codes.clear();
  };
  float pen = 0;
  const TextLine::Glyph* previous = nullptr;
  for (const TextLine::Glyph& glyph : line.glyphs) {
    // The first glyph has no neighbour and so gets a position. Later ones get one if the shaper
    // has shifted them, the width differs from the font's, or the rise changes.
    const bool follows = previous && std::abs(glyph.x - pen) < kRoundingNoise && glyph.rise == previous->rise;
    // Codes gathered so far belong to the old font and position, so they must go out before either
    // changes.
    if (!follows || glyph.font != font) flush();
    if (glyph.font != font) content.Name(FontKey(glyph.font)).Number(style_.size).Operator("Tf");
    if (!follows) {
      CJXQ_Matrix matrix = GetTextMatrix();
      matrix.Translate(start.x + glyph.x, start.y + glyph.rise, /*prepend=*/true);
      content.Matrix(matrix).Operator("Tm");
    }
    font = glyph.font;
    AppendHexCode(codes, *fonts_.GetFontByIndex(font), glyph.code);
    pen = glyph.x + glyph.advance;
    previous = &glyph;
  }
  flush();
}

// Draws a path, which PDF doesn't allow inside a text object, so call it outside BT and ET. At
// size 10 the line runs 1 below the baseline and is about 0.2 thick.
void TextLook::WriteUnderline(pdf::ContentText& content, CJXQ_PointF baseline, float length) const {
  const CJXQ_PointF from{baseline.x, baseline.y - kUnderlineDepth * style_.size};
  WriteColor(content, "RG");
  content.Number(style_.size * kUnderlineThickness, 4).Operator("w");
  content.Move(from).Line({from.x + length, from.y}).Operator("S");
}

float TextLook::GetDepth() const {
  // How far the last line reaches below its baseline: a low of -2 gives 2.
  const float depth = lines_.empty() ? 0 : -lines_.back().low;
  return style_.underline ? std::max(depth, (kUnderlineDepth + kUnderlineThickness) * style_.size) : depth;
}

std::unique_ptr<CJXQPDF_Dictionary> TextLook::MakeFontResources(CJXQPDF_Document& document) const {
  std::unique_ptr<CJXQPDF_Dictionary> fonts = NewPdfDictionary();
  // Goes by the glyphs rather than font_, because single characters may have come from other
  // fonts. Each font is entered once, however many glyphs use it.
  for (const TextLine& line : lines_) {
    for (const TextLine::Glyph& glyph : line.glyphs) {
      if (fonts->KeyExist(FontKey(glyph.font))) continue;
      const CJXQPDF_Dictionary* const font = fonts_.GetFontByIndex(glyph.font)->GetFontDict();
      fonts->SetFor(FontKey(glyph.font), font->ReferenceOrClone(&document));
    }
  }
  return fonts;
}

}  // namespace editors
