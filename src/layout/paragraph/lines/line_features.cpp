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

CJXQDFLR_StatisticLine::CJXQDFLR_StatisticLine(CJXQDFLR_StructureElement* element) : element(element) {}
CJXQDFLR_StatisticLine::~CJXQDFLR_StatisticLine() = default;

void CJXQDFLR_StatisticLine::ComputeFeatures(const CJXQDFLR_TextBlockProcessorState& block) {
  using Line = CJXQDFLR_StatisticLine;
  struct Question {
    void (Line::*answer)();
    Editions editions = kBothEditions;
  };
  // Most read what others before them have found.
  static constexpr Question kQuestions[] = {
      {&Line::CollectFontFacts},
      {&Line::MeasureSize},
      {&Line::ComputeLineExtents},
      {&Line::CompareStyleWithPrevious},
      {&Line::BuildRuns},
      {&Line::BuildPartRanges},
      {&Line::BuildLineText},
      {&Line::BuildItemRanges},
      {&Line::BuildInkRanges},
      {&Line::DetectColumnGaps},
      {&Line::DetectAnswerBracket},
      {&Line::ReadFirstPart},
      {&Line::BuildRunText},
      {&Line::DetectLeaderLine},
      {&Line::DetectLeaderRuns},
      {&Line::DetectOpenQuote},
      {&Line::DetectSentenceEnd},
      {&Line::MeasureFirstToken},
      {&Line::DetectLinkLine},
      {&Line::DetectMostlyNonText},
      {&Line::DetectBracketContinuation},
      {&Line::DetectAlignedRowWithPrevious},
      {&Line::DetectBulletLabel},
      {&Line::DetectChapterNumber},
      {&Line::DetectNumberedLabel},
      {&Line::DetectSectionNumberLabel},
      {&Line::LabelFirstChild},
      {&Line::DetectDotBulletLabel},
      {&Line::DetectPartLabel, kFullOnly},
      {&Line::DetectTocPageNumber},
      {&Line::ClassifyNumbers},
      {&Line::MatchTocEntry},
      {&Line::StoreContentsInfo},
      {&Line::DetectTrailingPageNumber},
      {&Line::DetectCaptionKeyword},
      {&Line::DetectFixedPitch},
      {&Line::ClassifyScripts},
      {&Line::DetectDialogue},
      {&Line::FindColon},
      {&Line::DetectEmphasis},
      {&Line::DetectHeadingNumberByRuns},
      {&Line::DetectHeadingNumberByMarks},
      {&Line::StoreTitleFlags},
      {&Line::DetectNonTextLine},
      {&Line::DetectTrailingNumberAfterGap},
      {&Line::DetectFormulaLine},
      {&Line::CompareWithPreviousText},
      {&Line::DetectOptionMarkers},
      {&Line::DetectOptionLabel},
      {&Line::DetectContinuousLine},
      {&Line::DetectUnderlineFill},
      {&Line::DetectCodeLine},
      {&Line::MeasureDotLineFirstWord},
      {&Line::DetectLineEndMarks},
      {&Line::DetectLetterSpacing},
      {&Line::DetectChineseDate},
      {&Line::DetectCheckboxPair},
      {&Line::DetectCaptionNumberLine},
      {&Line::DetectPercentageLine},
      {&Line::DetectDictionaryEntry},
      {&Line::DetectTwoWordLine, kFullOnly},
      {&Line::DetectPersonNames},
      {&Line::DetectContactLine},
      {&Line::DetectRuleLine},
      {&Line::DetectOrganisationName},
      {&Line::DetectSpacedNumberRow, kFullOnly},
      {&Line::MeasureLeadLabel},
      {&Line::CountSmallLinks},
      {&Line::ClassifyWholeText},
      {&Line::DetectBannerLine},
      {&Line::DetectCoverLabels},
      {&Line::DetectBracketNumber},
      {&Line::DetectFalseNumberLabel},
      {&Line::DetectSemicolonList},
      {&Line::DetectLeadingDash},
      {&Line::DetectAfterTableRow},
  };

  if (!element) return;
  content_ = std::make_unique<LineContent>(*this, block);
  bbox = BoxOf(*element);
  uprightBox = BoxOf(*element, block.rotation);
  if (content_->Elements().empty()) return;
  for (const Question& question : kQuestions) {
    if (question.editions[block.edition()]) (this->*question.answer)();
  }
}

// ---- Fonts and sizes

void CJXQDFLR_StatisticLine::CollectFontFacts() {
  constexpr int kUpright = 0, kSlanted = 5;
  constexpr float kSizeMargin = 0.5f, kTinySizeMargin = 0.1f;  // the second as a share of the size
  const auto add_colour = [this](std::optional<Argb> colour) {
    if (!colour) return;
    const LabColour lab = RgbToLab(*colour >> 16 & 0xFF, *colour >> 8 & 0xFF, *colour & 0xFF);
    colorLRange.Union(MakePointRange(lab.l));
    colorARange.Union(MakePointRange(lab.a));
    colorBRange.Union(MakePointRange(lab.b));
  };

  CJXQDFLR_FontUtils& fonts = content_->fonts();
  const CJXQDFLR_PageObjectElement* last_link = nullptr;
  for (const CJXQDFLR_ContentElement* content : content_->Elements()) {
    const CJXQDFLR_TextElement* piece = AsTextElement(content);
    if (!piece || piece->link().Get() == last_link) continue;  // pieces of one text object count once
    last_link = piece->link().Get();
    const CJXQPDF_TextObject& object = piece->GetTextObject();

    const int weight = fonts.GetFontWeight(object);
    const bool is_bold =
        fonts.IsBoldFont(object, StyleBy::kFontData) || fonts.IsBoldFont(object, StyleBy::kName);
    fontWeightRange.AddIndex(is_bold ? std::max(weight, pdf::kBoldWeight) : weight);
    italicRange.AddIndex(fonts.IsItalicText(object, StyleBy::kName) ? kSlanted : kUpright);
    add_colour(GetTextFillColor(*last_link));
    add_colour(GetTextStrokeColor(*last_link));

    const float size = GetElementFontSize(*piece).value_or(0);
    const float margin = size > kSizeMargin ? kSizeMargin : kTinySizeMargin * size;
    fontSizeRange.Union({size - margin, size + margin});
    hasUnmappedFont |= fonts.LacksUnicodeMapping(piece->GetFont());
  }
}

void CJXQDFLR_StatisticLine::MeasureSize() {
  const ReadingFrame& frame = content_->frame();
  lineHeight = frame.Across(bbox).Length();

  const ElementList plain = CollectChildContentElementsNoForm(*element, Formulas::kLeftOut);
  const bool has_formula_child = std::ranges::any_of(
      MainChildren(*element), [](const auto* child) { return child->Is(StructureType::kFormula); });
  if (plain.empty() || has_formula_child) {
    hasNoContent = plain.empty() && !has_formula_child;
    contentBox = bbox;
    fontSize = lineHeight;
  } else {
    contentBox = BoxOf(plain);
    fontSize = MeanFontSize(plain).value_or(frame.Across(contentBox).Length());
  }
}

// ---- The text as a whole

void CJXQDFLR_StatisticLine::ReadFirstPart() {
  firstPartText = partRanges.Count() > 1 ? content_->TextIn(partRanges.Front()) : text;
}

void CJXQDFLR_StatisticLine::DetectLeaderRuns() {
  constexpr int kLongRun = 6, kNoticeableRun = 3;
  int run = 0;
  for (const char16_t c : text) {
    const int weight = LeaderWeight(c);
    if (weight == 0 && run >= kLongRun) {
      hasLeaderRun = true;
      break;
    }
    run = weight == 0 ? 0 : run + weight;
  }
  hasLeadingLeaders = CountLeaderWeight(text, /*from_start=*/true) >= kNoticeableRun;
  hasTrailingLeaders = CountLeaderWeight(text, /*from_start=*/false) >= kNoticeableRun;
}

void CJXQDFLR_StatisticLine::DetectOpenQuote() {
  const std::span<const LineChar> characters = content_->Chars();
  startsWithOpenQuote = !characters.empty() && characters.front().run == 0 && characters.front().text &&
                        IsOneOf(characters.front().code_point, U"（“《");
}

void CJXQDFLR_StatisticLine::DetectMostlyNonText() {
  constexpr float kLeastLength = 50, kMostOfLine = 0.6f;
  const float children = childRanges.TotalLength();
  isMostlyNonText = children - charRanges.TotalLength() > kMostOfLine * children && children > kLeastLength;
}

void CJXQDFLR_StatisticLine::LabelFirstChild() {
  const StructureSpan children = Children(*element);
  if (children.empty()) return;
  if (children.front()->Is(StructureType::kGroup)) labels.push_back({.code = label_code::kGroup});
  if (children.front()->Is(StructureType::kFigure)) labels.push_back({.code = label_code::kFigure});
}

void CJXQDFLR_StatisticLine::ClassifyNumbers() {
  constexpr size_t kLongestShortNumber = 4;
  isShortNumber = !pageMarkEnd && !isLink && !isTocEntry && text.size() <= kLongestShortNumber &&
                  AllCharsMatch(text, CharHasClass19) && !ContainsNonTextContent(*element);
  isBracketedNumberOnly = AllCharsMatch(
      text, [](char32_t c) { return CharHasClass19(c) || IsLeaderChar(c) || IsOneOf(c, U"()（）[]【】"); });
  isDigitsAndPunct = std::ranges::all_of(runText, [](char32_t c) {
    return IsColonChar(c) || IsLeaderChar(c) || IsSpaceChar(c) || IsCharClass4(c) || IsDigitOfAnyWidth(c);
  });
  isNumberList = IsDigitCommaDashLine(textRuns, content_->Chars());
  isAscii = content_->block().edition() == Edition::Full &&
            std::ranges::all_of(runText, [](char16_t c) { return c < 0x80; });
}

void CJXQDFLR_StatisticLine::FindColon() {
  if (!isDialogue) return;
  const auto index_in = [](std::u16string_view in) {
    const auto found = std::ranges::find_if(in, IsColonChar);
    return found == in.end() ? -1 : static_cast<int>(found - in.begin());
  };
  colonIndex = index_in(text);
  if (colonIndex >= 0) return;
  CJXQ_WideString dense = runText;
  LowerCaseWithoutSpaces(dense);
  colonIndex = index_in(dense);
}

void CJXQDFLR_StatisticLine::DetectOptionLabel() {
  isOptionLabel = !HasOptions() && text.size() >= 3 && IsOneOf(text[0], U"ABCDabcd") &&
                  (IsDotLeaderChar(text[1]) || IsOneOf(text[1], U")）"));
}

void CJXQDFLR_StatisticLine::DetectSpacedNumberRow() {
  constexpr int kFewGaps = 3;
  if (!isSpacedLetters || inkRanges.GapCount() <= kFewGaps) return;
  const ReadingFrame& frame = content_->frame();
  const bool fills_block =
      FloatNearlyEqual(frame.Along(content_->block().block_rect).Length(), frame.Along(bbox).Length());
  isSpacedNumberRow =
      isNumberList || (fills_block && std::ranges::all_of(text, [](char32_t c) {
                         return IsDotLeaderChar(c) || IsColonChar(c) || c == U'∶' || IsDigitOfAnyWidth(c);
                       }));
}

void CJXQDFLR_StatisticLine::ClassifyWholeText() {
  const Edition edition = content_->block().edition();
  looksLikeUrl = LooksLikeUrl(text);
  isSymmetricDecoration = IsFramedText(text, edition);
  isOrderNote = edition == Edition::Full && IsOrderNoteText(text);
}

// "a) …;" goes on with "b) …". The marks that part the items are sought in the last two lines.
void CJXQDFLR_StatisticLine::DetectSemicolonList() {
  constexpr size_t kShortestLine = 5;
  const auto& above = content_->block().lines;
  if (above.empty() || !HasLabels()) return;
  const char16_t mark = above.back()->LastChar(), first = FirstChar();
  if (mark != u';' && mark != u'；') return;
  for (size_t i = above.size(); i > 0 && i + 2 > above.size() && !continuesSemicolonList; --i) {
    const CJXQ_WideString& item = above[i - 1]->text;
    if (item.size() < kShortestLine) return;
    for (size_t j = 0; j + 1 < item.size(); ++j) {
      if (item[j] == mark && (item[j + 1] == first || item[j + 1] == first - 1))
        continuesSemicolonList = true;
    }
  }
}

// ---- What stands in it

void CJXQDFLR_StatisticLine::DetectFixedPitch() {
  if (element->IsLeaf()) return;
  const IJXQDFLR_Element* first = element;
  while (first && !first->AsContentElement()) first = first->AsStructureElement()->GetContents().At(0);
  const CJXQDFLR_TextElement* inked = first ? AsTextElement(first->AsContentElement()) : nullptr;
  firstFontFixedPitch = inked && content_->fonts().IsFixedPitch(inked->GetTextObject());
}

void CJXQDFLR_StatisticLine::DetectRuleLine() {
  isRuleLine = std::ranges::all_of(content_->Elements(), [](const CJXQDFLR_ContentElement* content) {
    return content->IsPath() && BoxOf(*content).IsRuleLike();
  });
}

// ---- What later steps read from the line itself

void CJXQDFLR_StatisticLine::StoreContentsInfo() {
  if (tocInfo.number < 0) return;
  element->SetAttr(attr::kTociInfo, {.title = tocEntryMatched ? tocInfo.title : ExtractLeadingText(),
                                     .page_number = tocInfo.number,
                                     .page_text = tocInfo.numberText,
                                     .flags = tocInfo.isRoman});
}

void CJXQDFLR_StatisticLine::StoreTitleFlags() {
  const bool is_numbered = hasHeadingNumber && !hasCaptionNumber;
  if (isEmphasized || is_numbered) element->SetAttr(attr::kTitleFlag, {isEmphasized, is_numbered});
}

}  // namespace layout
