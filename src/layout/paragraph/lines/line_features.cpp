// Fills a line's statistics: the list of questions, in the order in which they build on each other.

#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"
#include "pdf/font/fonts/font_types.h"

namespace layout {

LineMeasures::LineMeasures(CJXQDFLR_StructureElement* element) : element(element) {}
// Defined here, where line_content.h is included, because destroying content_ needs the complete
// type of LineContent.
LineMeasures::~LineMeasures() = default;

// Runs the groups of questions in turn, each free to read what earlier ones stored. content_ has
// to exist before the first of them, since they take elements, characters and frame from it. A
// null element leaves the line untouched.
void CJXQDFLR_StatisticLine::ComputeFeatures(const CJXQDFLR_TextBlockProcessorState& block) {
  if (!element) return;
  content_ = std::make_unique<LineContent>(*this, block);
  bbox = BoxOf(*element);
  upright_box = BoxOf(*element, block.rotation);
  // A line without content still has its two boxes, but the other features keep their initial
  // values. Later questions may therefore count on at least one element.
  if (content_->Elements().empty()) return;

  Measure();
  ReadText();
  FindWhatStandsInIt();
  FindPageNumber();
  FindLabels();
  Classify();
  CompareWithPrevious();
}

void LineMeasures::Measure() {
  CollectFontFacts();
  MeasureSize();
  ComputeLineExtents();
  DetectFixedPitch();
  DetectEmphasis();
}

// ReadFirstPart needs both the part ranges and the line's text, so it stands after the two steps
// that build them.
void LineWording::ReadText() {
  BuildRuns();
  BuildPartRanges();
  BuildLineText();
  BuildItemRanges();
  BuildInkRanges();
  ReadFirstPart();
  BuildRunText();
  ClassifyScripts();
}

void LineMakeup::FindWhatStandsInIt() {
  DetectColumnGaps();
  DetectAnswerBracket();
  DetectFormulaLine();
  DetectLetterSpacing();
  DetectLinkLine();
  CountSmallLinks();
  DetectNonTextLine();
  DetectMostlyNonText();
  DetectRuleLine();
  DetectBannerLine();
}

// Here the order matters: `has_leader` and `is_contents_entry` are first thoughts, on which the later
// questions improve.
void LineEntry::FindPageNumber() {
  DetectLeaderLine();
  DetectLeaderRuns();
  DetectContentsPageNumber();
  // Reads has_leader and is_contents_entry as they are at this point. What DetectUnderlineFill
  // changes in them later does not alter is_short_number.
  DetectShortNumber();
  MatchContentsEntry();
  StoreContentsInfo();
  DetectTrailingPageNumber();
  DetectTrailingNumberAfterGap();
  DetectContinuousLine();
  DetectUnderlineFill();
  DetectCodeLine();
}

void LineHead::FindLabels() {
  DetectBulletLabel();
  DetectChapterNumber();
  DetectNumberedLabel();
  DetectSectionNumberLabel();
  LabelFirstChild();
  DetectDotBulletLabel();
  if (content_->block().edition() == Edition::Full) DetectPartLabel();
  DetectBracketNumber();
  DetectFalseNumberLabel();
  DetectLeadingDash();

  DetectOpenQuote();
  MeasureFirstToken();
  MeasureLeadLabel();
  MeasureDotLineFirstWord();
  DetectCaptionKeyword();
  DetectCaptionNumberLine();
  DetectHeadingNumberByRuns();
  DetectHeadingNumberByMarks();
  // Writes has_heading_number and has_caption_number into the element, so it has to follow the
  // questions about captions and headings.
  StoreTitleFlags();
  DetectOptionMarkers();
  DetectOptionLabel();
  DetectCoverLabels();
}

void CJXQDFLR_StatisticLine::Classify() {
  const bool is_full = content_->block().edition() == Edition::Full;
  DetectSentenceEnd();
  DetectLineEndMarks();
  DetectOrganisationName();

  DetectDialogue();
  // Works only on lines already marked as dialogue, so it comes after DetectDialogue.
  FindColon();
  ClassifyNumbers();
  DetectPercentageLine();
  // Reads is_number_list, which ClassifyNumbers has just set.
  if (is_full) DetectSpacedNumberRow();
  DetectPersonNames();
  DetectContactLine();
  DetectChineseDate();
  DetectDictionaryEntry();
  if (is_full) DetectTwoWordLine();
  DetectCheckboxPair();
  DetectDrawnBox();
  ClassifyWholeText();
}

void CJXQDFLR_StatisticLine::CompareWithPrevious() {
  CompareStyleWithPrevious();
  DetectBracketContinuation();
  DetectAlignedRowWithPrevious();
  CompareWithPreviousText();
  DetectSemicolonList();
  DetectAfterTableRow();
}

// ---- Fonts and sizes

void LineMeasures::CollectFontFacts() {
  constexpr int kUpright = 0, kSlanted = 5;
  constexpr float kSizeMargin = 0.5f, kTinySizeMargin = 0.1f;  // the second as a share of the size
  // Widens the three colour ranges by one point. A line in a single colour ends with ranges of no
  // width, and a missing colour adds nothing.
  const auto add_color = [this](std::optional<Argb> color) {
    if (!color) return;
    // The shift binds tighter than the mask, so this takes red, green and blue in turn and leaves
    // the alpha out.
    const LabColor lab = RgbToLab(*color >> 16 & 0xFF, *color >> 8 & 0xFF, *color & 0xFF);
    color_l_range.Union(MakePointRange(lab.l));
    color_a_range.Union(MakePointRange(lab.a));
    color_b_range.Union(MakePointRange(lab.b));
  };

  CJXQDFLR_FontUtils& fonts = content_->fonts();
  const CJXQDFLR_PageObjectElement* last_link = nullptr;
  for (const CJXQDFLR_ContentElement* content : content_->Elements()) {
    const CJXQDFLR_TextElement* piece = AsTextElement(content);
    // Compares with the object counted last, not with all before it. Should an object turn up
    // again after another, its colours and size are added once more, which leaves the ranges as
    // they were.
    if (!piece || piece->link().Get() == last_link) continue;  // pieces of one text object count once
    last_link = piece->link().Get();
    const CJXQPDF_TextObject& object = piece->GetTextObject();

    const int weight = fonts.GetFontWeight(object);
    const bool is_bold =
        fonts.IsBoldFont(object, StyleBy::kFontData) || fonts.IsBoldFont(object, StyleBy::kName);
    // A font found to be bold by its data or name counts with at least the bold weight, even if
    // its stated weight is lower.
    font_weight_range.AddIndex(is_bold ? std::max(weight, pdf::kBoldWeight) : weight);
    // A line that mixes upright and slanted text gets a range from 0 to 5.
    italic_range.AddIndex(fonts.IsItalicText(object, StyleBy::kName) ? kSlanted : kUpright);
    add_color(GetTextFillColor(*last_link));
    add_color(GetTextStrokeColor(*last_link));

    const float size = GetElementFontSize(*piece).value_or(0);
    // Size 12 gives the range 11.5 to 12.5. At 0.4 a margin of 0.5 would reach below zero, so a
    // tenth is used there: 0.36 to 0.44. An unknown size counts as 0.
    const float margin = size > kSizeMargin ? kSizeMargin : kTinySizeMargin * size;
    font_size_range.Union({size - margin, size + margin});
    has_unmapped_font |= fonts.LacksUnicodeMapping(piece->GetFont());
  }
}

void LineMeasures::MeasureSize() {
  const ReadingFrame& frame = content_->frame();
  line_height = frame.Across(bbox).Length();

  const ElementList plain = CollectChildContentElementsNoForm(*element, Formulas::kLeftOut);
  const bool has_formula_child = std::ranges::any_of(
      MainChildren(*element), [](const auto* child) { return child->Is(StructureType::kFormula); });
  // With a formula among the children, or no plain content at all, the line's own height stands in
  // for the font size. Only the second case without a formula counts as having no content.
  if (plain.empty() || has_formula_child) {
    has_no_content = plain.empty() && !has_formula_child;
    content_box = bbox;
    font_size = line_height;
  } else {
    content_box = BoxOf(plain);
    // Falls back on the height of the plain content if no mean size can be had.
    font_size = MeanFontSize(plain).value_or(frame.Across(content_box).Length());
  }
}

// ---- The text as a whole

void LineWording::ReadFirstPart() {
  // With a single part, or none, the first part is the whole text.
  first_part_text = part_ranges.Count() > 1 ? content_->TextIn(part_ranges.Front()) : text;
}

void LineEntry::DetectLeaderRuns() {
  constexpr int kLongRun = 6, kNoticeableRun = 3;
  int run = 0;
  for (const char16_t c : text) {
    const int weight = LeaderWeight(c);
    // A long run counts once another character follows it, so leaders that end the text do not set
    // has_leader_run. With a weight of 1 for each dot, six dots before a number are enough and
    // five are not. Leaders at either end are told by the two flags below.
    if (weight == 0 && run >= kLongRun) {
      has_leader_run = true;
      break;
    }
    run = weight == 0 ? 0 : run + weight;
  }
  has_leading_leaders = CountLeaderWeight(text, /*from_start=*/true) >= kNoticeableRun;
  has_trailing_leaders = CountLeaderWeight(text, /*from_start=*/false) >= kNoticeableRun;
}

void LineHead::DetectOpenQuote() {
  const std::span<const LineChar> characters = content_->Chars();
  // The first character must belong to the first run and have a text object; the emptiness test
  // has to come first, as front() needs a character.
  starts_with_open_quote = !characters.empty() && characters.front().run == 0 && characters.front().text &&
                           IsOneOf(characters.front().code_point, U"（“《");
}

void LineMakeup::DetectMostlyNonText() {
  constexpr float kLeastLength = 50, kMostOfLine = 0.6f;
  const float children = child_ranges.TotalLength();
  // If the children take up 100 and the characters 30, the other 70 are more than 60 and the flag
  // is set. Children of 50 or less in total never set it.
  is_mostly_non_text =
      children - char_ranges.TotalLength() > kMostOfLine * children && children > kLeastLength;
}

void LineHead::LabelFirstChild() {
  const StructureSpan children = Children(*element);
  if (children.empty()) return;
  if (children.front()->Is(StructureType::kGroup)) labels.push_back({.code = label_code::kGroup});
  if (children.front()->Is(StructureType::kFigure)) labels.push_back({.code = label_code::kFigure});
}

void LineEntry::DetectShortNumber() {
  constexpr size_t kLongest = 4;
  // The leader and contents flags are still first thoughts here. Up to four digits pass, so 1024
  // does and 10245 does not.
  is_short_number = !has_leader && !is_link && !is_contents_entry && text.size() <= kLongest &&
                    AllCharsMatch(text, IsUnicodeDigit) && !ContainsNonTextContent(*element);
}

void CJXQDFLR_StatisticLine::ClassifyNumbers() {
  is_bracketed_number_only = AllCharsMatch(
      text, [](char32_t c) { return IsUnicodeDigit(c) || IsLeaderChar(c) || IsOneOf(c, U"()（）[]【】"); });
  // An empty run_text passes this test, as all_of holds for an empty range.
  is_digits_and_punct = std::ranges::all_of(run_text, [](char32_t c) {
    return IsColonChar(c) || IsLeaderChar(c) || IsSpaceChar(c) || IsPunctuation(c) || IsDigitOfAnyWidth(c);
  });
  is_number_list = IsDigitCommaDashLine(text_runs, content_->Chars());
}

void CJXQDFLR_StatisticLine::FindColon() {
  if (!is_dialogue) return;
  const auto index_in = [](std::u16string_view in) {
    const auto found = std::ranges::find_if(in, IsColonChar);
    return found == in.end() ? -1 : static_cast<int>(found - in.begin());
  };
  colon_index = index_in(text);
  if (colon_index >= 0) return;
  // Works on a copy, so run_text keeps its spaces. An index found here counts characters without
  // spaces, unlike one found in the text above; -1 means no colon in either.
  CJXQ_WideString dense = run_text;
  LowerCaseWithoutSpaces(dense);
  colon_index = index_in(dense);
}

void LineHead::DetectOptionLabel() {
  // The length is tested before the characters are read, which keeps the indexes in range. "b) no"
  // is a label, while "b)" alone is too short.
  is_option_label = !HasOptions() && text.size() >= 3 && IsOneOf(text[0], U"ABCDabcd") &&
                    (IsDotLeaderChar(text[1]) || IsOneOf(text[1], U")）"));
}

void CJXQDFLR_StatisticLine::DetectSpacedNumberRow() {
  constexpr int kFewGaps = 3;
  // At least four gaps are needed in a line already known to have spaced letters.
  if (!is_spaced_letters || ink_ranges.GapCount() <= kFewGaps) return;
  const ReadingFrame& frame = content_->frame();
  const bool fills_block =
      FloatNearlyEqual(frame.Along(content_->block().block_rect).Length(), frame.Along(bbox).Length());
  // A list of numbers qualifies at any width; other digits, dots and colons must come from a line
  // as long as its block.
  is_spaced_number_row =
      is_number_list || (fills_block && std::ranges::all_of(text, [](char32_t c) {
                           return IsDotLeaderChar(c) || IsColonChar(c) || c == U'∶' || IsDigitOfAnyWidth(c);
                         }));
}

void CJXQDFLR_StatisticLine::ClassifyWholeText() {
  const Edition edition = content_->block().edition();
  looks_like_url = LooksLikeUrl(text);
  is_symmetric_decoration = IsFramedText(text, edition);
  // In other editions the text is not examined and the flag is false.
  is_order_note = edition == Edition::Full && IsOrderNoteText(text);
}

// ---- What stands in it

void LineMeasures::DetectFixedPitch() {
  if (element->IsLeaf()) return;
  // Follows the first child down until content is reached. An empty group on the way gives null,
  // and the line then counts as not fixed in pitch, just as when the first content is not text.
  const IJXQDFLR_Element* first = element;
  while (first && !first->AsContentElement()) first = first->AsStructureElement()->GetContents().At(0);
  const CJXQDFLR_TextElement* inked = first ? AsTextElement(first->AsContentElement()) : nullptr;
  first_font_fixed_pitch = inked && content_->fonts().IsFixedPitch(inked->GetTextObject());
}

void LineMakeup::DetectRuleLine() {
  // This would hold for no elements as well, but ComputeFeatures returns before that can happen.
  is_rule_line = std::ranges::all_of(content_->Elements(), [](const CJXQDFLR_ContentElement* content) {
    return content->IsPath() && BoxOf(*content).IsRuleLike();
  });
}

// ---- What later steps read from the line itself

void LineEntry::StoreContentsInfo() {
  // A negative number means that no page number was found, and then the attribute is not written.
  if (contents_info.number < 0) return;
  element->SetAttr(attr::kTociInfo,
                   {.title = is_known_contents_entry ? contents_info.title : ExtractLeadingText(),
                    .page_number = contents_info.number,
                    .page_text = contents_info.number_text,
                    .flags = contents_info.is_roman});
}

void LineHead::StoreTitleFlags() {
  // A number that belongs to a caption does not make the line a numbered heading.
  const bool is_numbered = has_heading_number && !has_caption_number;
  // Written only if at least one flag is true, so this method leaves a plain line without the
  // attribute.
  if (is_emphasized || is_numbered) element->SetAttr(attr::kTitleFlag, {is_emphasized, is_numbered});
}

}  // namespace layout
