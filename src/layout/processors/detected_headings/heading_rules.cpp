/*
 * Decides which candidates are headings, and collects the numbered ones that are none. A short
 * line worth asking about meets the rules for headings first, then the objections, and the model
 * is asked only when no rule spoke for the line and nothing was held against it. The rules for
 * headings may mark a line as a caption, and the objections read that mark, so this order must
 * stay. An objection outweighs a rule that spoke for the heading. The verdict is written into the
 * candidate itself.
 */
#include "layout/processors/detected_headings/heading_rules.h"

#include <algorithm>

#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {

// Removes U+0020 only, so tabs and other blanks stay. The caller's text is untouched, since `text`
// is a copy.
CJXQ_WideString WithoutBlanks(CJXQ_WideString text) {
  text.Remove(u' ');
  return text;
}

namespace {

using Candidate = HeadingCandidate;
using SizeStep = HeadingCandidate::SizeStep;

// ---- What is a heading

bool IsNearObject(const Candidate& line) {
  return line.near_table != Nearness::kApart || line.near_figure != Nearness::kApart;
}
bool IsPlainText(const Candidate& line) { return line.is_pure && line.is_text_only; }

// "Table 3" beside a table, "Figure 2" beside a figure or alone.
bool IsCaption(Candidate& line) {
  if (!IsPlainText(line)) return false;
  const CJXQ_WideString text = WithoutBlanks(line.text);
  if (line.near_table != Nearness::kApart && StartsWithTableCaption(text)) {
    // The mark outlives this call: CheckNonHeadingRules excuses a line that carries it from the
    // tests of text and gaps.
    line.near_table = Nearness::kCaption;
    return true;
  }
  if ((line.near_figure != Nearness::kApart || line.line_count == 1) && StartsWithFigureCaption(text)) {
    line.near_figure = Nearness::kCaption;
    return true;
  }
  return false;
}

bool StandsOutInMiddle(const Candidate& line) {
  if (!IsPlainText(line) || line.changes_font || line.alignment != HeadingAlignment::kCentred) return false;
  if (line.all_bold && line.is_large) return true;
  if (!line.all_bold && !line.is_large) return false;
  // From here on exactly one of bold and large holds. Large type is content with smaller text
  // below it, while bold type of ordinary size must also not be the last on the page. The second
  // case covers large type beside a table or figure, where the size step is unknown.
  return (line.size_step == SizeStep::kSmallerBelow && (line.is_large || !line.is_last_on_page)) ||
         (line.is_large && line.size_step == SizeStep::kUnknown && IsNearObject(line) &&
          line.word_count > 1 && line.line_count < 3);
}

bool IsLargeAndNumbered(const Candidate& line) {
  return IsPlainText(line) && line.IsNumbered() && line.is_large &&
         (line.size_step == SizeStep::kSmallerBelow || line.is_last_on_page ||
          (line.size_step == SizeStep::kUnknown && IsNearObject(line)));
}

// "第三章" alone.
bool IsChapterNumber(const Candidate& line) {
  return line.body_length == 0 && line.numbering.form == LabelForm::kOrdinal;
}

bool IsShortLastLine(const Candidate& line) {
  return IsPlainText(line) && !line.IsNumbered() && line.is_last_on_page && line.all_bold && line.is_large &&
         line.body_length < 10;
}

bool IsHeadingByRules(Candidate& line) {
  // IsCaption comes first, so that no other rule can end the chain before the caption mark is set.
  return IsCaption(line) || StandsOutInMiddle(line) || IsLargeAndNumbered(line) ||
         (IsChapterNumber(line) && !line.next_line) || IsShortLastLine(line);
}

// ---- What is none

enum class Objection : uint8_t {
  kNone,
  kNoHeading,  // but it may be a numbered item
  // Neither a heading nor a numbered item.
  kNothing,
};

}  // namespace

bool LineGapsWithinLimit(const CJXQDFLR_StructureElement& line, float size, HeadingAlignment alignment,
                         int label_length) {
  // `!(size > 0)` also turns away a size that is not a number. A child that is no line fails here,
  // and with it the whole paragraph in DecideHeading.
  if (!line.Is(StructureType::kLine) || !(size > 0) || alignment == HeadingAlignment::kUnknown) return false;
  const ReadingFrame frame(line.GetOrientation());
  CJXQDFLR_RangeList covered;
  CJXQDFLR_FloatRange label;
  int length = 0;  // of the text so far
  for (const CJXQDFLR_ContentElement* element : CollectChildContentElementsNoForm(line)) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (box.IsInvalid()) return false;
    covered.InsertRange(frame.Along(box));
    length += element->GetText().GetLength();
    // An element belongs to the label only if all text up to its end fits into it. With a label of
    // 2, "1." followed by a separate "Intro" does; a single element "1.Intro" has length 7 and
    // does not.
    if (length <= label_length) label.Union(frame.Along(box));
  }
  const auto wide = std::ranges::count_if(Gaps(covered), [&](const RangeGap& gap) {
    const bool is_behind_label = gap.before.Intersects(label) && !gap.after.Intersects(label);
    // At size 20, a gap counts as wide above 26. The one that parts the label from the body is
    // forgiven at any width.
    return gap.Width() > 1.3f * size && !is_behind_label;
  });
  return wide == 0 || (wide == 1 && alignment == HeadingAlignment::kCentred);
}

namespace {

bool HasOptions(std::u16string_view text) {  // "A. yes   B. no"
  int options = 0;
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    if (text[i] < 'A' || text[i] > 'D') continue;
    // The increment takes the character behind the letter, and the loop bound keeps it inside the
    // text. One hit is not enough: "Vitamin A." gives 1, while the two options above give 2.
    if (text[++i] == '.') ++options;
  }
  return options > 1;
}

bool SaysNoHeading(const Candidate& line, std::u16string_view body) {
  constexpr CharSet kNotAfterLabels = U":\uFF1A\u039B\u3001+=%\u25C7\u25CE\u6C35";
  constexpr CharSet kClauseEnds = U",\uFF0C\u3011\uFF0E";
  const std::u16string_view text = line.text;
  // The test for empty text must stay in front, because `text.back()` needs a character.
  return text.empty() || (!body.empty() && kNotAfterLabels(body.front())) || kClauseEnds(text.back()) ||
         ContainsDateText(text) || LooksLikeNumberOrFormula(text) || HasOptions(text) ||
         ContainsPageMarker(text) || LooksLikeCode(text) ||
         (line.IsNumbered() &&
          (!LabelNumberIsNonZero(text, line.numbering) ||
           (line.numbering.form == LabelForm::kMultiLevel && IsPercentageNoLabel(text))));
}

// "3. Wash your hands."
bool IsListSentence(const Candidate& line) {
  constexpr CharSet kEnds = U",.?\u3002\uFF1F\u2026";
  const CJXQDFLR_StructureElement* block = line.element->GetOwner();
  const bool is_inside_paragraph = block && block->Is(StructureType::kParagraph) &&
                                   !Children(*block).empty() && Children(*block)[0] != line.element;
  // Needs a text that is not empty; CheckNonHeadingRules calls this only after SaysNoHeading has
  // turned empty ones away.
  return is_inside_paragraph || kEnds(line.text.back()) || line.has_symbol;
}

Objection CheckNonHeadingRules(const Candidate& line) {
  // No objection is not yet a yes: a chapter number above size 23.5 with a line after it matches
  // no chapter rule and can still go to the model.
  if (line.body_length < 3 && line.word_count < 2) {
    return IsChapterNumber(line) && (!line.next_line || line.size > 23.5f) ? Objection::kNone
                                                                           : Objection::kNothing;
  }
  if (line.is_decorated) return Objection::kNothing;
  if (line.near_figure == Nearness::kCaption || line.near_table == Nearness::kCaption)
    return Objection::kNone;
  const CJXQDFLR_StructureElement* block = line.element->GetOwner();
  if (block && block->Is(StructureType::kListItem) && !line.all_bold) return Objection::kNothing;

  const std::u16string_view text = line.text;
  // The body is counted from the end of the text. `min` keeps the start from wrapping below zero
  // if body_length is larger than the text.
  const std::u16string_view body = text.substr(text.size() - std::min<size_t>(line.body_length, text.size()));
  const auto is_digit = [](char16_t c) { return ClassifyNumberingChar(c) == NumberingKind::kDigit; };
  // `all_of` also holds for an empty body, so a bare label that gets this far is nothing.
  if (SaysNoHeading(line, body) || std::ranges::all_of(body, is_digit)) return Objection::kNothing;

  const bool is_dotted = line.numbering.form == LabelForm::kMultiLevel;
  if (is_dotted && line.numbering.detail == 1 && !line.all_bold) {
    if (IsListSentence(line)) return Objection::kNothing;
  } else if (line.all_bold && line.changes_font && !line.is_large && line.size_step == SizeStep::kNone &&
             line.size > 20 && !line.IsNumbered()) {
    return Objection::kNoHeading;
  }
  // Single lines are measured here; the lines of a paragraph were measured in DecideHeading. A
  // bold one-line text with a multi-level label may have wide gaps.
  const bool passes = !line.element->Is(StructureType::kLine) ||
                      LineGapsWithinLimit(*line.element, line.size, line.alignment) ||
                      (is_dotted && line.all_bold && line.line_count == 1);
  return passes ? Objection::kNone : Objection::kNoHeading;
}

bool IsHeadingByModel(const Candidate& line, CJXQDF_MachineLearning_Module& model) {
  constexpr int kHeading = 1;
  // The model gets bare numbers and can tell them apart by position only, so their order is fixed.
  // The numeric values of SizeStep are part of the input too.
  const float features[] = {static_cast<float>(line.is_pure),         static_cast<float>(line.is_text_only),
                            static_cast<float>(line.all_bold),        static_cast<float>(line.some_bold),
                            static_cast<float>(line.changes_font),    static_cast<float>(line.has_symbol),
                            static_cast<float>(line.has_punctuation), static_cast<float>(line.IsNumbered()),
                            static_cast<float>(line.is_decorated),    static_cast<float>(line.is_large),
                            static_cast<float>(line.size_step),       line.size,
                            static_cast<float>(line.word_count)};
  const std::optional<ModelVerdict> verdict = model.Predict(features);
  // Without a verdict the line is no heading, and a probability of exactly 0.5 is not enough.
  return verdict && verdict->label == kHeading && verdict->probability > 0.5f;
}

// Decides about one line. Returns whether it may still be listed as a numbered item.
bool DecideHeading(Candidate& line, CJXQDF_MachineLearning_Module& model) {
  const bool is_paragraph = line.element->Is(StructureType::kParagraph);
  if (is_paragraph && !std::ranges::all_of(Children(*line.element), [&](const auto* child) {
        return LineGapsWithinLimit(*child, line.size, line.alignment);
      })) {
    // One line with wide gaps rules out the paragraph both as a heading and as a numbered item,
    // before any rule can mark it as a caption.
    return false;
  }
  const bool stands_out = IsHeadingByRules(line);
  const Objection objection = CheckNonHeadingRules(line);
  if (objection != Objection::kNone) return objection == Objection::kNoHeading;
  // The model is asked only if no rule has spoken for the line.
  line.is_heading = stands_out || IsHeadingByModel(line, model);
  return !line.is_heading;
}

}  // namespace

// The returned pointers are borrowed from `candidates` and hold only as long as its entries live.
std::vector<HeadingCandidate*> DecideHeadings(const HeadingCandidates& candidates,
                                              CJXQDF_MachineLearning_Module& model) {
  std::vector<HeadingCandidate*> items;
  for (const auto& line : candidates) {
    if (!line->IsWorthAsking() || !line->IsShort()) continue;
    // DecideHeading stands on the left because it must also run for lines without a number, for
    // its effect on the candidate.
    if (DecideHeading(*line, model) && line->IsNumbered()) items.push_back(line.get());
  }
  return items;
}

}  // namespace layout
