/*
 * Estimates the font size at which a text appears on the page. The scaled size from the text
 * object passes through three corrections in a fixed order, by the face, for tiny sizes and by the
 * measured heights, and each starts from the result of the one before. The heights of the span and
 * the line must be found first, as the corrections compare with them. Drawings and pictures get a
 * size from the box of their recognised characters. The averages are taken over these single sizes
 * and leave out elements that have none.
 */
#include "layout/elements/text/font_size.h"

#include "layout/basics/typical_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// How large a font size may be for a height that was measured.
constexpr float kLeastPerHeight = 0.25f;
// The lower the glyphs, the larger the size may be for the same height. For a height of 10 the
// limits are 18, 28 and 35.
constexpr float kMostPerTallGlyphs = 1.8f;
constexpr float kMostPerAnyGlyphs = 2.8f;
constexpr float kMostPerFlatGlyphs = 3.5f;

// A size of up to one unit is taken for a mistake.
constexpr float kNominalSize = 1;

// What is known of one text. Heights are across the line, and 0 where there is none.
struct TextFacts {
  const CJXQDFLR_TextElement& text;
  const CJXQPDF_Font& font;
  Axis line_axis;
  CJXQDFLR_Rect font_box;
  // Members are initialised in the order in which they are declared, and this one reads the axis
  // and the box, so both must stay above it.
  float font_height = HeightOf(font_box);
  bool in_slanted_block = false;
  const CJXQDFLR_StructureElement* line = nullptr;
  bool is_held = false;  // by a span or a line whose height says something about the text
  float span_height = 0, line_height = 0;

  float HeightOf(const CJXQDFLR_Rect& box) const {
    return box.IsEmpty() ? 0 : Across(box, line_axis).Length();
  }
  bool IsType3() const { return font.GetKind() == FontKind::kType3; }
};

float HeightOfHolder(const CJXQDFLR_StructureElement& holder) {
  // A null box may have a negative length, and fmax makes that 0, as it does with NaN.
  return std::fmax(holder.GetOrientation().Unturned().GetBlockRange(holder.GetBBox()).Length(), 0.0f);
}

bool StartsInARow(const CJXQDFLR_StructureElement& line) {
  const CJXQDFLR_IntRange rows = line.GetAttr(attr::kRowColSpan).rows;
  return !rows.IsEmpty() && rows.begin >= 0;
}

// The section and the line around a text. Those of one leaf have the same, and a tree may be deep.
class Surroundings {
 public:
  // `owner` is the text's.
  void Find(const CJXQDFLR_StructureElement& owner, const CJXQDFLR_TextElement& text) {
    // Only the last owner is remembered, which pays when elements of one leaf follow each other.
    // The tree must not change while the same object is in use, or the old section and line are
    // returned.
    if (owner_ == &owner) return;
    owner_ = &owner;
    section_ = FindAncestor(text, StructureType::kSection);
    line_ = FindAncestor(owner, StructureType::kLine);
  }
  const CJXQDFLR_StructureElement* section() const { return section_; }
  const CJXQDFLR_StructureElement* line() const { return line_; }

 private:
  const CJXQDFLR_StructureElement *owner_ = nullptr, *section_ = nullptr, *line_ = nullptr;
};

void FindHolders(TextFacts& facts, Surroundings& around) {
  const CJXQDFLR_StructureElement* owner = facts.text.GetOwner();
  // Without an owner the text is not held, and its own boxes are used later.
  if (!owner) return;
  around.Find(*owner, facts.text);
  const CJXQDFLR_StructureElement* block = around.section();
  facts.in_slanted_block =
      block && block->GetContentsKind() == ContentsKind::kFlow && block->GetAttr(attr::kRotation) >= 1;
  if (facts.in_slanted_block) return;  // its boxes say nothing about heights

  const ContentsKind kind = owner->GetContentsKind();
  if (owner->Is(StructureType::kSpan) && (kind == ContentsKind::kUnified || kind == ContentsKind::kTextRun)) {
    facts.span_height = HeightOfHolder(*owner);
    facts.is_held = true;
  }
  const CJXQDFLR_StructureElement* line = around.line();
  if (line && line->GetContentsKind() == ContentsKind::kFlow && StartsInARow(*line)) {
    facts.line = line;
    facts.line_height = HeightOfHolder(*line);
    // A text can be held by the span alone or by the line alone; the height of the other then
    // stays 0.
    facts.is_held = true;
  }
}

// ---- What the characters say

// Whether there are visible characters, and all of them pass.
bool AllVisibleChars(const CJXQDFLR_TextElement& text, bool (*test)(char32_t)) {
  // Needed because a text of blanks alone must not pass.
  bool any = false;
  const auto [begin, end] = text.GetCharIntRange();
  for (int i = begin; i < end; ++i) {
    const char32_t character = text.GetCharCodePoint(i);
    if (IsSpaceChar(character)) continue;
    if (!test(character)) return false;
    any = true;
  }
  return any;
}

bool IsTall(char32_t c) {
  using enum base::CharClass;
  const base::CharClass kind = GetCharClass(c);
  if (MajorOf(kind) == base::MajorClass::Symbol) return true;
  if (kind == Digit || kind == UpperLetter || kind == LetterNumber) return true;
  if (MajorOf(kind) == base::MajorClass::Punctuation && kind != OtherPunctuation) return true;
  // What is left, such as a small Latin letter, is tall only if it is wide or one of these few
  // signs.
  return WidthGroupOf(c) == base::WidthGroup::Wide ? !IsLeaderChar(c) : IsOneOf(c, U"%&/·");
}

bool IsFlatText(const CJXQDFLR_TextElement& text) {
  // Also true for a text without characters.
  return std::ranges::all_of(text.GetText(), [](char32_t c) { return IsLeaderChar(c) || IsThaiChar(c); });
}

// A line that is one dash is as low as the dash, at any size.
bool IsLoneLeader(const TextFacts& facts) {
  if (!kFullOnly[facts.text.GetVersion()] || !facts.line) return false;
  const CJXQ_WideString characters = facts.text.GetText();
  if (characters.size() != 1 || !IsLeaderChar(characters[0])) return false;
  // Walks the whole line, so it comes after the cheap tests.
  const ElementList content = GetContentElementsDeep(*facts.line);
  return content.size() == 1 && content[0] == &facts.text;
}

// ---- Three corrections, in this order

// A size that does not fit the boxes is moved towards the height of the face.
float CorrectByFace(const TextFacts& facts, float size) {
  // The greatest height decides, so a font box that is too low does no harm if the line or the
  // span is higher.
  const float height = std::max(facts.font_height, std::max(facts.span_height, facts.line_height));
  const auto fits = [&](float most) { return size >= height * kLeastPerHeight && size <= height * most; };
  const CJXQ_Font& face = facts.font.GetFace();
  // Without a usable box or units there is nothing to compare with; zero units would also be a
  // divisor below.
  if (!facts.font_box.HasArea() || fits(kMostPerTallGlyphs) || face.GetUnitsPerEm() == 0) return size;

  const bool tall = AllVisibleChars(facts.text, base::IsCjk) || AllVisibleChars(facts.text, IsTall);
  const float most = tall ? kMostPerTallGlyphs : kMostPerAnyGlyphs;
  if (fits(most)) return size;

  const int face_units = std::abs(face.GetFaceAscender()) + std::abs(face.GetFaceDescender());
  float face_height = static_cast<float>(face_units) / face.GetUnitsPerEm() * size;
  // A face that claims to be far higher than its size is not believed, and the size stands in for
  // it.
  if (face_height > size * most) face_height = size;
  face_height = std::max(face_height, size * kLeastPerHeight);
  if (face_height <= kNominalSize) return size;
  // Above the limit a size can only shrink, otherwise only grow. For other than tall glyphs with a
  // height of 10, size 40 is above 28; a face of 700 up and 200 down in 1000 units gives 36, and
  // that is taken.
  return size > most * facts.font_height ? std::min(size, face_height) : std::max(size, face_height);
}

// Fonts without a face, mostly Type 3, may draw large glyphs at a tiny size.
float CorrectTinySize(const TextFacts& facts, float size) {
  constexpr float kTwoThirds = 0.67f, kThreeHalves = 1.5f;
  const float font_height = facts.font_height;
  // Tiny means below one unit and below a quarter of the font box: 0.1 with a box of 12 is
  // corrected, as a quarter of that is 3.
  if (facts.font.GetFace().HasFace() || !(size < kNominalSize && font_height * kLeastPerHeight > size)) {
    return size;
  }
  if (AllVisibleChars(facts.text, IsPunctuation)) {
    // The height of punctuation says little about the size, so just the least plausible one is
    // taken.
    size = font_height * kLeastPerHeight;
  } else if (facts.IsType3()) {
    const float ink = facts.text.GetFontClippedBBox().ShortSide();
    if (font_height > ink * kTwoThirds && font_height < ink * kThreeHalves) size = font_height;
    // Overrides the line above when the ink is a little lower than the font box: 12 and ink of 10
    // give 10, while 8 and ink of 10 keep 8. If the two are far apart neither line applies, and
    // the size ends up as one unit.
    if (font_height > ink && font_height * kTwoThirds < ink) size = ink;
  }
  return std::max(size, kNominalSize);
}

// A size far above or below the heights on the page is replaced by one of them.
float CorrectByHeights(const TextFacts& facts, float size) {
  constexpr float kLeastTellingHeight = 3.5f;  // points
  constexpr float kType3MostPerFontHeight = 1.5f, kType3LeastFontHeightShare = 0.39f;

  // Compares line with span if the text is held, otherwise font box with ink. A holder that is
  // missing counts as 0: with a span of 10 and no line, size 50 becomes 10, but a small size is
  // not raised.
  const float outer = facts.is_held ? facts.line_height : facts.font_height;
  if (size >= outer * kLeastPerHeight && size <= outer * kMostPerAnyGlyphs) return size;
  const float inner = facts.is_held ? facts.span_height : facts.HeightOf(facts.text.GetFontClippedBBox());
  // The pair holds references, so `inner` and `outer` must remain named variables; temporaries
  // would be gone by the next line.
  const auto [low, high] = std::minmax(inner, outer);
  if (high <= kLeastTellingHeight) return size;

  // With heights of 10 and 12 a size above 33.6 becomes 12, but for flat text only one above 42.
  if (size > high * kMostPerAnyGlyphs && !IsLoneLeader(facts) &&
      (size > high * kMostPerFlatGlyphs || !IsFlatText(facts.text))) {
    return high;
  }
  if (!(size < low * kLeastPerHeight)) return size;
  const float font_height = facts.font_height;
  // For Type 3 the font box wins if it is clearly lower than both heights but not out of
  // proportion: 5 against 10 is taken, 3 against 10 is not.
  const bool font_box_is_better = facts.IsType3() && low > font_height * kType3MostPerFontHeight &&
                                  font_height > low * kType3LeastFontHeightShare;
  return font_box_is_better ? font_height : low;
}

// TeX's Type 3 fonts have letters of 80 units and more, and are shown at a size of 0.12.
float EmSizeOf(const CJXQPDF_Font& font) {
  const CJXQPDF_Type3Font* const type3 = font.AsType3Font();
  // A factor for the scaled size; 1 leaves it as it is.
  return type3 && type3->IsEmSizeKnown() ? std::fabs(type3->GetEmSize()) : 1;
}

std::optional<float> SizeOfText(const CJXQDFLR_TextElement& text, Surroundings& around) {
  if (!text.GetFont()) return std::nullopt;
  TextFacts facts{text, *text.GetFont(), text.IsVertical() ? Axis::Y : Axis::X,
                  text.GetFontBoxOfTextObject(Space::kPage)};
  FindHolders(facts, around);
  const float size =
      CorrectTinySize(facts, CorrectByFace(facts, GetScaledFontSize(*text.link()) * EmSizeOf(facts.font)));
  // Boxes in a slanted block do not show the height of a line, so the last correction is left out
  // there.
  return facts.in_slanted_block ? size : CorrectByHeights(facts, size);
}

std::optional<float> SizeOfRecognisedChars(const CJXQDFLR_ContentElement& element) {
  if (element.GetPartCount() == 0) return std::nullopt;
  const CJXQDFLR_Rect box = element.GetBBox();
  // A single character may be narrow, so its longer side is taken. Several stand in a row, and a
  // box of 60 by 10 gives 10.
  const float size = element.GetPartCount() == 1 ? box.LongSide() : box.ShortSide();
  return size > kNominalSize ? std::optional(size) : std::nullopt;
}

std::optional<float> SizeOf(const CJXQDFLR_ContentElement& element, Surroundings& around) {
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) return SizeOfText(*text, around);
  return element.IsPath() || element.IsImage() ? SizeOfRecognisedChars(element) : std::nullopt;
}

}  // namespace

std::optional<float> GetElementFontSize(const CJXQDFLR_ContentElement& element) {
  Surroundings around;
  return SizeOf(element, around);
}

std::vector<float> CollectElementFontSizes(ElementSpan elements) {
  std::vector<float> sizes;
  sizes.reserve(elements.size());
  Surroundings around;
  for (const CJXQDFLR_ContentElement* element : elements) {
    // Elements without a size are left out, so the result can be shorter than the input and its
    // indices do not match.
    if (const std::optional<float> size = SizeOf(*element, around)) sizes.push_back(*size);
  }
  return sizes;
}

float AverageElementSize(StructureSpan elements) {
  float sum = 0;
  int count = 0;
  const auto add = [&](float size) {
    // A text without a size arrives here as NaN, which would spoil the whole sum.
    if (std::isnan(size)) return;
    sum += size;
    ++count;
  };
  for (const CJXQDFLR_StructureElement* element : elements) {
    if (!element->Is(StructureType::kActualText)) {
      ForEachContentElement(*element, [&](const CJXQDFLR_ContentElement& content) {
        if (content.IsText()) add(GetElementFontSize(content).value_or(kNaN));
      });
    } else if (const CJXQDFLR_ElementPartList* parts = element->FindPartList()) {
      // Recognised parts bring their own line height, which is used in place of a font size.
      for (const CJXQDFLR_ElementPart& part : parts->parts()) add(part.line_height);
    }
  }
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

std::optional<float> MeanFontSize(ElementSpan elements) {
  const float mean = TrimmedMeanOfValues(CollectElementFontSizes(elements));
  // NaN stands for no mean and becomes an empty result.
  return std::isnan(mean) ? std::nullopt : std::optional(mean);
}

std::optional<float> MeanFontSize(const CJXQDFLR_StructureElement& element) {
  return element.IsLeaf() ? MeanFontSize(Content(element)) : MeanFontSize(GetContentElementsDeep(element));
}

}  // namespace layout
