// Fonts and single codes: metrics and text.

#include "layout/framework/fonts/font_utils.h"

#include <algorithm>
#include <numbers>

#include "base/text/unicode_classes.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// Moves the left edge to the origin and adds the same bearing on the right: 50 to 550 becomes 0 to
// 600. A glyph that starts at or left of the origin stays as it is.
CJXQDFLR_Rect FromOrigin(CJXQDFLR_Rect box) {
  if (box.left > 0) box.right += std::exchange(box.left, 0);
  return box;
}

// The wider the space, the smaller the share of it that makes a gap. Type 3 fonts may count their widths in
// pixels, with a tiny font size: there only the width itself tells the scale.
int WordGapForSpaceWidth(int width) {
  constexpr int kWiderThanAnyGlyph = 3000;
  // This test must come before the next one, which would give these widths 150 as well: 4000
  // yields 800.
  if (width > kWiderThanAnyGlyph) return width / 5;
  if (width > 1000) return 150;
  if (width > 800) return width / 6;
  if (width > 650) return width / 5;
  // Some results of the steps: 900 gives 150, 700 gives 140, 500 gives 125 and 300 gives 150.
  return width > 400 ? width / 4 : width / 2;
}

CodeText MakeCodeText(CJXQ_WideString text, int source) {
  // Read before the next line moves the text away.
  const char32_t code_point = SingleCodePointOfText(text);
  return {std::move(text), code_point, source};
}

CJXQ_WideString TextOfUnit(char16_t unit) { return CJXQ_WideString(std::u16string_view(&unit, 1)); }

// Some fonts list an ideograph together with its radical or its variants.
bool IsSeveralIdeographs(std::u16string_view text) {
  // Works by UTF-16 units, so an ideograph stored as a surrogate pair does not count as two.
  return text.size() >= 2 &&
         std::ranges::all_of(text, [](char16_t unit) { return GetUnicodeScript(unit) == base::Script::Han; });
}

// Uses only what the font contains, not its address, so that another object for the same font gets
// the same key.
uint32_t HashOfFont(const CJXQPDF_Font& font) {
  constexpr size_t kMaxSampledBytes = 1024;
  uint32_t hash = 5381;
  const auto add = [&hash](uint32_t value) { hash = hash * 33 ^ value; };

  for (const char16_t unit : font.GetDisplayFontName()) add(unit);
  const pdf::GlyphBox& box = font.GetFontBBox();
  for (const int edge : {box.left, box.top, box.right, box.bottom}) {
    for (const char digit : std::to_string(edge)) add(digit);
  }
  const base::ByteSpan program = font.GetFace().GetFontData();
  const size_t samples = std::min(program.size(), kMaxSampledBytes);
  // The samples are spread over the program: of 10240 bytes every tenth is taken. An empty program
  // gives no samples, and the loop that would divide by their number does not run.
  for (size_t i = 0; i < samples; ++i) add(program[i * (program.size() / samples)]);
  return hash;
}

}  // namespace

FontRecord& CJXQDFLR_FontUtils::FindOrAddRecord(const CJXQPDF_Font& font) {
  // The record is built in place because it can be neither copied nor moved. It stays at its
  // address as the map grows, which last_record_ relies on.
  return records_.try_emplace(&font, font).first->second;
}

// ---- The font

CJXQ_ByteString CJXQDFLR_FontUtils::GetNormalizedFontName(const CJXQPDF_Font* font) {
  return font ? GetFontRecord(*font).name.family : CJXQ_ByteString();
}

bool CJXQDFLR_FontUtils::IsSymbolFont(const CJXQPDF_Font* font) {
  return font && GetFontRecord(*font).family_class.IsSymbol();
}

uint32_t CJXQDFLR_FontUtils::GetFontKey(const CJXQPDF_Font* font) const {
  if (!font) return 0;
  // Even for numbered fonts, odd for the others.
  const CJXQPDF_Dictionary* dictionary = font->GetFontDict();
  // Object number 0 means that the dictionary is not an indirect object and so has no number to
  // tell it by.
  if (!dictionary || dictionary->GetObjNum() == 0) return HashOfFont(*font) * 2 + 1;
  // Object 12 of generation 0 gives 24, and of generation 1 gives 8388632. Object numbers below
  // 4194304 do not reach the bits of the generation.
  return (uint32_t{dictionary->GetGenNum()} << 23) + 2 * dictionary->GetObjNum();
}

CJXQDFLR_Rect CJXQDFLR_FontUtils::GetFontBBoxOfFont(const CJXQPDF_Font* font) {
  return font ? GetFontRecord(*font).GetFontBox() : CJXQDFLR_Rect{0, 0, 0, 0};
}

CJXQDFLR_Rect CJXQDFLR_FontUtils::GetFontBBox(const CJXQPDF_TextObject& text) {
  return GetFontBBoxOfFont(text.GetFont());
}

// ---- Metrics of a code

CJXQDFLR_Rect CJXQDFLR_FontUtils::GetCharBBox(const CJXQPDF_Font* font, int code, bool from_origin) {
  if (!font) return {};
  FontRecord& record = GetFontRecord(*font);
  const CJXQDFLR_Rect& box = record.GetGlyphBox(record.GetGlyph(code));
  // Type 3 boxes are returned unshifted even if `from_origin` is set.
  return from_origin && font->GetKind() != FontKind::kType3 ? FromOrigin(box) : box;
}

int CJXQDFLR_FontUtils::GetCharWidthOfFont(const CJXQPDF_Font* font, int code) {
  if (!font) return 0;
  // Measuring goes back to the same record and may fill in other fields of this glyph. The
  // reference survives that, as entries do not move.
  std::optional<int>& width = GetFontRecord(*font).GetGlyph(code).width;
  if (!width) {
    const CJXQPDF_CIDFont* cid_font = font->AsCIDFont();
    width = cid_font ? MeasureCidWidth(*cid_font, code) : font->GetCharAdvance(code);
  }
  return *width;
}

// A narrow character that the font leaves at the default width of its ideographs is measured instead.
int CJXQDFLR_FontUtils::MeasureCidWidth(const CJXQPDF_CIDFont& font, int code) {
  constexpr int kLeastFullWidth = 800;
  const int stated = font.GetCharAdvance(code);
  // The character is looked up last, since that may mean reading the glyph's picture. A width that
  // the font states for this very code is believed.
  if (stated < kLeastFullWidth || !font.HasDefaultWidth(code) ||
      WidthGroupOf(GetCharUnicode(&font, code)) != base::WidthGroup::Narrow) {
    return stated;
  }
  if (font.GetFlags() & pdf::font_flag::kFixedPitch) {
    const CJXQDFLR_Rect cell = GetFontBBoxOfFont(&font);
    // A cell at least 800 wide is taken to hold two narrow characters: 1000 gives 500, while 600
    // stays 600.
    if (cell.HasArea()) return base::ToIntClamped(cell.Width() / (cell.Width() >= kLeastFullWidth ? 2 : 1));
  }
  // Counting from the origin includes the left bearing on both sides, so ink from 50 to 450 gives
  // a width of 500.
  return base::ToIntClamped(GetCharBBox(&font, code, true).Width());
}

int CJXQDFLR_FontUtils::GetCharWidth(const CJXQPDF_TextObject& text, int code) {
  return GetCharWidthOfFont(text.GetFont(), code);
}

int CJXQDFLR_FontUtils::GetWordGapThreshold(const CJXQPDF_TextObject& text) {
  const CJXQPDF_Font* font = text.GetFont();
  if (!font) return 0;
  FontRecord& record = GetFontRecord(*font);
  // 0 stands for "not yet known", so a threshold that comes out as 0 is worked out again on each
  // call.
  if (record.word_gap_threshold != 0) return record.word_gap_threshold;

  std::optional<int> sample = CharCodeFromUnicode(font, ' ', true);
  // TeX's bitmap fonts have no space, but may have a code for it.
  if (sample && font->AsType3Font() && GetCharWidthOfFont(font, *sample) == 0) sample.reset();
  // Without a space the first character of the text at hand serves as the sample. The result is
  // kept for the font, so it depends on which text asks first.
  if (!sample && text.CountChars() > 0) sample = text.GetCharInfo(0).code;
  // With no sample at all, the width of the font's box is used as if it were that of a space.
  record.word_gap_threshold = WordGapForSpaceWidth(sample ? GetCharWidthOfFont(font, *sample)
                                                          : base::ToIntClamped(record.GetFontBox().Width()));
  return record.word_gap_threshold;
}

// ---- Text of a code

const CodeText& CJXQDFLR_FontUtils::GetCodeTextSource(const CJXQPDF_Font* font, int code) {
  if (!font) return no_text_;
  std::optional<CodeText>& text = GetFontRecord(*font).GetGlyph(code).text;
  // Read once for each code; later calls return the kept text until ApplyMajorityCharText replaces
  // it or the caches are cleared.
  if (!text) text = ReadCodeText(*font, code);
  return *text;
}

CodeText CJXQDFLR_FontUtils::ReadCodeText(const CJXQPDF_Font& font, int code) {
  constexpr float kLeastConfidenceToChoose = 0.65f;

  // The sources are tried in order of preference: glyph pictures, the provider, the font itself,
  // and last a private code. If one has no answer, the next is asked. Source 1 marks text read
  // from a picture, 0 everything else.
  if (text_mode == GlyphTextSource::kGlyphOcr) {
    if (const auto read = RecognizeGlyphText(&font, code))
      return MakeCodeText(TextOfUnit(read->character), 1);
  }
  std::optional<CJXQ_WideString> text;
  if (text_mode == GlyphTextSource::kUnicodeProvider && unicode_provider) {
    text = unicode_provider->GetUnicode(font, code);
    if (text && unicode_provider->IsOcrApplied(font, code)) return MakeCodeText(std::move(*text), 1);
  }
  if (!text) {
    FontText own = GetCodeTextFromFont(font, code);
    text = own.IsUsable() ? std::move(own.text) : PrivateCodeText(code);
  }
  if (IsSeveralIdeographs(*text)) {
    const std::optional<GlyphReading> read = RecognizeGlyphText(&font, code);
    // An unsure reading leaves the font's list of ideographs as it is.
    if (read && read->confidence >= kLeastConfidenceToChoose) {
      // The imager can be used without a test, because RecognizeGlyphText gives no reading unless
      // there is one.
      const auto alike = std::ranges::find_if(
          *text, [&](char16_t unit) { return glyph_imager->LookAlike(unit, read->character); });
      // A listed character that looks like the reading is preferred to the reading itself, since
      // the font vouches for it.
      text = TextOfUnit(alike != text->end() ? *alike : read->character);
    }
  }
  // The source is 0 even where a picture decided between several ideographs.
  return MakeCodeText(std::move(*text), 0);
}

std::optional<int> CJXQDFLR_FontUtils::CharCodeFromUnicode(const CJXQPDF_Font* font, char32_t character,
                                                           bool verify) {
  constexpr char32_t kNoBreakSpace = 0xA0;
  if (!font) return std::nullopt;
  // Fonts answer with some code for spaces that they lack, so these are always checked.
  if (character != ' ') return FindCharCode(*font, character, verify || character == kNoBreakSpace);
  // A check would always fail for such a font, so a caller that does not insist on one gets the
  // unchecked code. It is not kept in space_code, which holds checked answers only.
  if (!verify && HasNoWayFromUnicode(*font)) return FindCharCode(*font, character, false);

  std::optional<int>& space = GetFontRecord(*font).space_code;
  // A failed search is stored as kNoCharCode, so that a font without a space is searched only
  // once.
  if (!space) space = FindCharCode(*font, character, true).value_or(kNoCharCode);
  return IsInvalidCharCode(*space) ? std::nullopt : space;
}

std::optional<int> CJXQDFLR_FontUtils::FindCharCode(const CJXQPDF_Font& font, char32_t character,
                                                    bool verify) {
  // The font is asked with a single UTF-16 unit, which a character above 0xFFFF does not fit.
  if (character > 0xFFFF || (verify && HasNoWayFromUnicode(font))) return std::nullopt;
  int code = static_cast<int>(font.CharCodeFromUnicode(static_cast<char16_t>(character)));
  // The codes of the two forms of phi.
  if ((code == 'f' || code == 'j') && IsSymbolWithoutToUnicode(font)) code = code == 'f' ? 'j' : 'f';
  // The code must read as the character it was found for. That check goes through
  // GetCodeTextSource, so the code's text is in the record afterwards.
  if (IsInvalidCharCode(code) || (verify && GetCharUnicode(&font, code) != character)) return std::nullopt;
  return code;
}

// ---- Text from pictures of glyphs

std::optional<GlyphReading> CJXQDFLR_FontUtils::RecognizeGlyphText(const CJXQPDF_Font* font, int code,
                                                                   const GlyphPose& pose) {
  return font && glyph_imager ? glyph_imager->Recognize(*font, code, pose) : std::nullopt;
}

bool CJXQDFLR_FontUtils::CountCharUse(const CJXQPDF_Font* font, int code, char16_t character) {
  if (!font || IsInvalidCharCode(code)) return false;
  // The first vote creates the entries, so no code in votes_ has an empty list.
  ++votes_[font][code][character];
  return true;
}

bool CJXQDFLR_FontUtils::ApplyMajorityCharText() {
  for (const auto& [font, codes] : votes_) {
    for (const auto& [code, votes] : codes) {
      FontRecord::Glyph& glyph = GetFontRecord(*font).GetGlyph(code);
      // A code whose text nobody has asked for has nothing to replace; if it is asked for later,
      // it is read in the usual way.
      if (!glyph.text) continue;
      // In a tie the first maximum wins, and the map is ordered by character: three votes each for
      // "0" and "O" give "0".
      const auto winner = std::ranges::max_element(votes, {}, [](const auto& vote) { return vote.second; });
      // SetText also discards the traits and extents, which follow from the old text; box and
      // width stay, as they come from the code. The source is carried over.
      glyph.SetText(MakeCodeText(TextOfUnit(winner->first), glyph.text->source));
    }
  }
  // True as soon as there are votes, even if no text was replaced.
  return !votes_.empty();
}

CJXQ_Matrix CJXQDFLR_FontUtils::GetGlyphTransform(const CJXQPDF_Font* font, int scale_x, int scale_y) const {
  using enum GlyphOrientation;
  constexpr float kHalfCircle = std::numbers::pi_v<float>;
  CJXQ_Matrix matrix;
  if (!font || !unicode_provider) return matrix;

  const GlyphOrientation orientation = unicode_provider->GetGlyphOrientation(*font);
  // A mirrored axis is undone by a negative scale: with kMirroredX, a scale_x of 2 becomes -2.
  matrix.Scale(static_cast<float>(scale_x) * (orientation == kMirroredX ? -1 : 1),
               static_cast<float>(scale_y) * (orientation == kMirroredY ? -1 : 1));
  // Half of the half circle is a quarter turn. A font has a single orientation, so a mirrored one
  // is not turned as well.
  if (orientation == kClockwise) matrix.Rotate(-kHalfCircle / 2);
  if (orientation == kHalfTurn) matrix.Rotate(kHalfCircle);
  if (orientation == kAnticlockwise) matrix.Rotate(kHalfCircle / 2);
  return matrix;
}

void CJXQDFLR_FontUtils::ClearCaches() {
  glyph_imager.reset();
  unicode_provider.reset();
  // GetFontRecord compares only the font's address and would go on returning the old record if
  // this were kept.
  last_record_ = nullptr;
  // Moving a map leaves its elements where they are, so references to code texts handed out
  // earlier remain valid. The old records therefore take up memory as long as this object lives.
  cleared_.push_back(std::exchange(records_, {}));
}

}  // namespace layout
