// What does a line look like, and what does its text say?

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "layout/basics/typical_size.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_parts.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/processors/detected_headings/heading_candidate.h"

namespace layout {
namespace {

constexpr CharSet kHeadingPunctuation =
    U"!\",.:;?"
    U"\u2010\u2011\u2012\u2013\u2014\u2015\u2018\u2019\u201A\u201B\u201C\u201D\u201F\u2032\u2033\u2034"
    U"\u2035\u2036\uFE50\uFE51\uFE52\uFE54\uFE55\uFE56\uFE57\uFF01\uFF02\uFF07\uFF0C\uFF0E\uFF1A\uFF1B\uFF1F"
    U"\uFF40\uFF61\uFF64\uFF05[({\u3008\u300A\u300C\u300E\u3010\u3014\u3016\u3018\u301A\uFE59\uFE5B\uFE5D"
    U"\uFE64\u00FE\uFF08\uFF1C\uFF3B\uFF5B\uFF5F\uFF62])}\u3009\u300B\u300D\u300F\u3011\u3015\u3017\u3019"
    U"\u301B\uFE5A\uFE5C\uFE5E\uFE65\uFF09\uFF1E\uFF3D\uFF5D\uFF60\uFF63";
constexpr CharSet kHeadingSymbols =
    U"#$&'*+-/<=>@\\^|~\uFE58\uFE5F\uFE60\uFE61\uFE62\uFE63\uFE64\uFE65\uFE66\uFE68\uFE69\uFE6A\uFE6B\uFF03"
    U"\uFF04\uFF05\uFF06\uFF0A\uFF0B\uFF0D\uFF0F\uFF1C\uFF1D\uFF1E\uFF20\uFF3C\uFF3E\uFF3F\uFF5C\uFF5E\u3002";

constexpr CharSet kDashes = U"-\u2010\u2011\u2012\u2013\u2014\u2015 ";
constexpr CharSet kNumbers = U"0123456789.() ";

// Gathers the features of one candidate from its elements, which must come in reading order
// because texts, gaps and font changes build on what was read before. Size() is meant for the end,
// when all sizes are in.
class LineReader {
 public:
  explicit LineReader(HeadingCandidate& candidate)
      : line_(candidate), frame_(candidate.element->GetOrientation()) {}

  void Read(const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_StructureElement* holder = element.GetOwner();
    if (!holder) return;
    const ContentsKind kind = holder->GetContentsKind();
    // Once cleared, the flag stays so: one element held by another kind of contents is enough.
    if (kind != ContentsKind::kUnified && kind != ContentsKind::kTextRun) line_.is_pure = false;
    if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
      ReadText(*text, *holder);
    } else if (!holder->Is(StructureType::kActualText)) {
      line_.is_text_only = false;
    } else if (element.IsPath() || element.IsImage()) {
      ReadDrawnText(*holder);
    }
  }

  // Superscripts and subscripts count only in a line that has nothing else, so that a footnote
  // mark does not pull the size down.
  float Size() const { return TrimmedMeanOfValues(sizes_.empty() ? script_sizes_ : sizes_); }

 private:
  void ReadText(const CJXQDFLR_TextElement& text, const CJXQDFLR_StructureElement& holder) {
    // What is printed over itself is read once.
    const bool is_unified =
        holder.Is(StructureType::kSpan) && holder.GetContentsKind() == ContentsKind::kUnified;
    // The first text element of a unified span stands for the whole span, and the others are
    // dropped before they can double the text.
    if (is_unified && !read_.insert(&holder).second) return;

    CJXQDFLR_FontUtils& fonts = text.GetFontUtils();
    const CJXQPDF_TextObject& object = text.GetTextObject();
    // A unified span counts as bold whatever its font says. Each element then moves one flag: a
    // bold one sets some_bold, a plain one clears all_bold.
    const bool is_bold = fonts.IsBoldFont(object, StyleBy::kName) ||
                         fonts.IsBoldFont(object, StyleBy::kFontData) || is_unified;
    (is_bold ? line_.some_bold : line_.all_bold) = is_bold;
    // A dash may come from another font, and word processors number bold titles in plain type.
    const bool is_number =
        std::ranges::all_of(text.GetText(), kNumbers) && std::ranges::all_of(line_.text, kNumbers);
    // `line_.text` does not hold this element yet, so only a number at the start of the line is
    // forgiven. A plain "1.2 " before a bold "Results" clears all_bold but not looks_bold; a plain
    // "12" after it clears both.
    if (!is_bold && !is_number && !std::ranges::all_of(text.GetText(), kDashes)) line_.looks_bold = false;

    const auto shines_through = [](const std::optional<Argb>& color) {
      constexpr Argb kNearlyOpaque = 200;
      // The top byte is the opacity: 0x80 is 128 and shines through, 0xFF is 255 and does not. A
      // missing colour does not count as translucent.
      return color && (*color >> 24) < kNearlyOpaque;
    };
    if (shines_through(GetTextFillColor(*text.link())) || shines_through(GetTextStrokeColor(*text.link()))) {
      line_.is_translucent = true;
    }

    std::optional<float> size = GetElementFontSize(text);
    // Where no font size is known, the extent across the reading direction takes its place. If the
    // box is invalid too, the characters are left out of the text.
    if (!size) {
      const CJXQDFLR_Rect box = BoxOf(text);
      if (box.IsInvalid()) return;
      size = frame_.Across(box).Length();
    }
    CompareFont(text.GetFont(), fonts);

    const Script script = holder.GetAttr(attr::kScriptValue);
    const bool is_script =
        holder.Is(StructureType::kSpan) && (script == Script::kSuperscript || script == Script::kSubscript);
    const CJXQ_WideString characters = text.GetText();
    std::vector<float>& sizes = is_script ? script_sizes_ : sizes_;
    // One entry for each character lets long runs weigh more in the mean than a short label does.
    sizes.insert(sizes.end(), characters.size(), *size);
    line_.text += characters;
    AddSpaced(text, *size);
  }

  void AddSpaced(const CJXQDFLR_TextElement& text, float size) {
    constexpr float kWordGap = 0.17f;  // smaller ones part kerned letters
    const CJXQDFLR_IntRange range = text.GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const CJXQDFLR_Rect box = text.GetCharFontClippedBBox(i);
      if (box.IsInvalid()) continue;
      if (!last_box_.IsInvalid()) {
        const float gap = frame_.GapAlong(last_box_, box);
        // Two texts are spaced by different measures. At size 12 behind a box 12 high, a gap of 4
        // exceeds 0.17 * 12 = 2.04 and can part `words`, but it stays below 0.45 * 12 = 5.4 and
        // adds no blank to `spaced_text`.
        if ((size > 1 && gap > 0.9f * size) || gap > 0.45f * last_box_.Height()) line_.spaced_text += u' ';
        // Inside a text element, only a kerning can part words.
        const bool may_begin_word = i == range.begin || text.GetCharCode(i - 1) < 0;
        if (may_begin_word && gap > kWordGap * size) line_.words += u' ';
      }
      line_.spaced_text += text.GetCharText(i);
      line_.words += text.GetCharText(i);
      // The box is kept across elements, so the gap between two of them is measured as well. A
      // character with an invalid box is skipped and leaves it unchanged.
      last_box_ = box;
    }
  }

  // Text that is drawn, and whose characters have been recognised.
  void ReadDrawnText(const CJXQDFLR_StructureElement& holder) {
    const CJXQDFLR_ElementPartList* parts = holder.FindPartList();
    // Several paths or images can share one holder, so its parts are read only the first time.
    // They add to `text` and `spaced_text`, but not to `words`.
    if (parts && read_.insert(&holder).second) {
      for (const CJXQDFLR_ElementPart& part : parts->parts()) {
        line_.text += part.text;
        // Here a whole part gives one size, however many characters it has.
        sizes_.push_back(part.line_height);
        if (!last_part_box_.IsInvalid() && part.line_height > 1 &&
            frame_.GapAlong(last_part_box_, part.box) > 1.1f * part.line_height) {
          line_.spaced_text += u' ';
        }
        line_.spaced_text += part.text;
        last_part_box_ = part.box;
      }
    }
    // Drawn text has no font to compare, so behind text with a font it counts as a change.
    if (font_) line_.changes_font = true;
  }

  void CompareFont(const CJXQPDF_Font* font, CJXQDFLR_FontUtils& fonts) {
    if (!font || font == font_) return;
    // Both the normalized name and the key must differ. Two fonts that agree in either are taken
    // as the same, and the newer one becomes the reference.
    if (font_ && fonts.GetNormalizedFontName(font) != fonts.GetNormalizedFontName(font_) &&
        fonts.GetFontKey(font) != fonts.GetFontKey(font_)) {
      line_.changes_font = true;
    } else {
      font_ = font;
    }
  }

  HeadingCandidate& line_;
  const ReadingFrame frame_;
  // Holders that have been read: unified spans and those of drawn text.
  std::unordered_set<const CJXQDFLR_StructureElement*> read_;
  const CJXQPDF_Font* font_ = nullptr;
  // Kept apart, so a gap is measured between two characters or between two drawn parts, but not
  // from one to the other.
  CJXQDFLR_Rect last_box_, last_part_box_;
  std::vector<float> sizes_, script_sizes_;
};

}  // namespace

// Returns false for a leaf, for a line without text and for one without a finite size. Numbering
// and body are worked out only after all elements are read, since they need the complete text.
bool ComputeLineFeatures(HeadingCandidate& candidate) {
  const CJXQDFLR_StructureElement& line = *candidate.element;
  if (line.IsLeaf()) return false;
  candidate.is_decorated =
      std::ranges::any_of(LeadingChildren(line), [](const auto* child) { return IsLineDecoration(*child); });
  LineReader reader(candidate);
  for (const CJXQDFLR_ContentElement* element : CollectChildContentElementsNoForm(line))
    reader.Read(*element);
  candidate.size = reader.Size();
  if (candidate.text.IsEmpty() || !std::isfinite(candidate.size)) return false;
  candidate.numbering = ParseListLabel(candidate.text);
  // "1 Introduction", where the blank is no character.
  const CJXQ_WideString& spaced = candidate.spaced_text;
  // The second try works on the text with blanks put in for gaps: "1Introduction" may yield no
  // label where "1 Introduction" does.
  if (!candidate.numbering && !spaced.IsEmpty() &&
      ClassifyNumberingChar(spaced.front()) == NumberingKind::kDigit) {
    candidate.numbering = ParseMultiLevelNumberLabel(spaced);
  }
  const std::u16string_view text = candidate.text;
  // `min` keeps a label longer than the text from making `substr` throw; the body is then empty.
  const std::u16string_view body = text.substr(std::min<size_t>(candidate.LabelLength(), text.size()));
  candidate.has_symbol = std::ranges::any_of(body, kHeadingSymbols);
  candidate.has_punctuation = std::ranges::any_of(body, kHeadingPunctuation);
  // Both start as the number of characters: "1.Intro" with a label of 2 gives 5.
  candidate.body_length = candidate.word_count = static_cast<int>(body.size());
  // A line that is only drawn has no plain text to clear all_bold, so some_bold is needed as proof
  // that bold type was there at all.
  candidate.all_bold = candidate.all_bold && candidate.some_bold;
  candidate.looks_bold = candidate.looks_bold && candidate.some_bold;
  return true;
}

}  // namespace layout
