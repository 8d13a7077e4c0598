#pragma once

// What is known of one line of a text block. From these facts the recognisers tell paragraphs, lists and
// tables apart.
//
// A length that is NaN, a null box or a null range has not been measured, or does not apply. "Along" is the
// direction in which the lines of the block run, and indents grow inwards.

#include <memory>
#include <vector>

#include "base/wide_string.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"
#include "layout/input/text_element_walker.h"
#include "layout/paragraph/fwd.h"

namespace layout {

// What may be the label of a list item or of a heading.
struct LineLabel {
  int ordinalLabel = 0;        // packed, of a label such as 第三章; else 0
  int code = 0;                // the sort of label, -1 for an ordinal one
  int form = 0;                // how it is written
  std::vector<int> numbers{};  // "2.1.3" has three
};

// What a line of a table of contents tells.
struct ContentsLineInfo {
  int number = -1;
  int numberRun = -1, numberChar = -1;  // where the number begins: the item of `textRuns`, and the character
  CJXQ_WideString numberText;
  bool isRoman = false;
  CJXQ_WideString title;
};

class CJXQDFLR_StatisticLine {
 public:
  explicit CJXQDFLR_StatisticLine(CJXQDFLR_StructureElement* element);
  ~CJXQDFLR_StatisticLine();

  // Fills in all that one line tells, in the light of the line above it. To be called once, when the block
  // holds the lines above and not yet this one. A line without content gets its boxes only.
  void ComputeFeatures(const CJXQDFLR_TextBlockProcessorState& block);
  // Whether the text flows around a figure that stands in the line. To be asked when the block has its
  // figures.
  void DetectRegionInGap();

  // Makes it an entry of a table of contents whose page number is the Roman number at its end. To be asked
  // when the block shows that such numbers are meant.
  void TakeRomanPageNumber(const CJXQ_WideString& number);

  // The characters behind the facts. Only for a line whose features have been computed.
  const LineContent& content() const { return *content_; }

  // The items of `textRuns` that lie in a part of the line.
  std::vector<CJXQDFLR_TextWalkItem> SelectRunsInRange(CJXQDFLR_FloatRange along) const;
  // Whether a part of the line reads like a reference to a page: "12-14", "Index", "A3.1".
  bool IsPageReferenceText(CJXQDFLR_FloatRange along) const;
  // Its title, if it is a line of a table of contents: what stands before the leader or the widest gap.
  CJXQ_WideString ExtractLeadingText() const;

  char16_t FirstChar() const { return text.empty() ? u'\0' : text.front(); }
  char16_t LastChar() const { return text.empty() ? u'\0' : text.back(); }
  bool HasLabels() const { return !labels.empty(); }
  // Whether it belongs to a row of answers to choose from, such as "A. yes   B. no".
  bool HasOptions() const { return optionsABC || optionsAB || optionsCD; }

  CJXQDFLR_StructureElement* const element;
  bool isUsed = false;  // it belongs to a paragraph, list or other element that has been built

  // ---- Boxes and sizes

  CJXQDFLR_Rect bbox;
  CJXQDFLR_Rect uprightBox;                // levelled, when the block is slanted
  CJXQDFLR_Rect contentBox;                // of what stands in the line, without its decorations
  float lineHeight = kNaN;                 // the extent of `bbox` across the line
  float fontSize = kNaN;                   // the usual size of its text; of a line without text, its height
  bool hasNoContent = false;               // nothing but decorations
  float lineStart = kNaN, lineEnd = kNaN;  // coordinates
  float startIndent = kNaN, endIndent = kNaN;                // from the edges of the block
  float cellStartIndent = kNaN, cellEndIndent = kNaN;        // from those of the table cell around it
  float articleStartIndent = kNaN, articleEndIndent = kNaN;  // from those of the page; lite edition only
  int indentLevel = -1;  // among the places where the lines of the block start, 1 the outermost

  // ---- Style

  CJXQDFLR_IntRange fontWeightRange;  // bold text counts as 700 at least
  CJXQDFLR_IntRange italicRange;      // holds 5 for slanted text and 0 for upright text
  CJXQDFLR_FloatRange fontSizeRange;  // the sizes, each with a margin
  CJXQDFLR_FloatRange colorLRange, colorARange, colorBRange;
  bool hasUnmappedFont = false;  // there is text of which nobody knows what it says
  bool firstFontFixedPitch = false;
  bool isEmphasized = false;  // bold or decorated as a whole

  // ---- Its text, and where the pieces lie along the line

  std::vector<CJXQDFLR_TextWalkItem> textRuns;
  CJXQ_WideString text;             // without spaces and in small letters, unless the line is a leaf
  CJXQ_WideString runText;          // with one space for each gap
  CJXQ_WideString firstPartText;    // up to the first gap
  CJXQDFLR_RangeList partRanges;    // words, and whatever touches them
  CJXQDFLR_RangeList childRanges;   // spans, links and the like
  CJXQDFLR_RangeList charRanges;    // the characters of `text`
  CJXQDFLR_RangeList inkRanges;     // characters that stand closer than in spaced text
  CJXQDFLR_RangeList coarseRanges;  // the same with the gaps between words closed

  // ---- How it continues the line above

  bool sameStyleAsPrevious = true;
  bool sameColorAsPrevious = true;
  bool closesOpenBracket = false;       // one that the line above left open
  bool narrowBlockRepeat = false;       // in a narrow block, the same mark with text beside it again
  bool repeatsPreviousLine = false;     // begins like it, or differs in a few characters
  bool continuesSemicolonList = false;  // "a …;" after it "b …;"
  bool followsTableRow = false;         // short, below a row of three columns or more
  bool gapMeetsPrevStart = false;       // the line above starts where a wide gap of this one ends
  bool gapMeetsNextStart = false;       // so does the line below

  // ---- How it begins

  float firstTokenLength = kNaN;        // from the line's start to the end of its first word; 0 without one
  float firstTokenSize = kNaN;          // the size of that word's text
  float linkExtent = kNaN;              // the length of a leading link, or of a label such as "(2a)"
  float dotLineFirstWordLength = kNaN;  // when a middle dot follows soon
  std::vector<LineLabel> labels;
  bool hasHeadingNumber = false;
  bool isFalseNumberLabel = false;  // what looks like a label is a quantity, a year or running text
  bool ordinalLabelWithUnit = false;
  bool chapterLabelUnderlined = false;
  bool startsWithNumeral = false;
  bool startsWithBracketNumber = false;  // "(12)"
  bool isBracketNumberNote = false;      // such a number that stands apart
  bool startsWithOpenQuote = false;      // or with a fullwidth bracket
  bool startsWithDash = false, startsWithDoubleDash = false;
  bool hasCaptionKeyword = false;
  bool hasCaptionNumber = false;     // "Figure 3", "Table 2.1" and the like
  bool isCaptionNumberLine = false;  // such a word with a number, placed like a caption
  bool isContentsTitle = false;
  bool hasCoverFieldLabel = false;  // "Author", "Title" and the like on a title page
  bool startsWithAbstractLabel = false;
  bool isOptionLabel = false;  // "A."

  // ---- How it ends

  bool endsWithSentenceMark = false;
  bool endsWithColon = false;
  bool endsWithHyphen = false;  // that parts a word
  bool isCreditLine = false;    // "translated by …"
  bool endsWithOrganisationWord = false;
  bool hasEquationNumber = false;
  bool trailingNumberAfterGap = false;

  // ---- Contents entries and leaders

  bool isTocEntry = false;       // it ends with a page number
  bool tocEntryMatched = false;  // which the document knows
  ContentsLineInfo tocInfo;
  bool pageMarkEnd = false;   // a leader, or a picture in the place of the number
  bool pageMarkEnd2 = false;  // that leader is drawn
  bool hasLeaderRun = false, hasLeadingLeaders = false, hasTrailingLeaders = false;

  // ---- What stands in it

  bool hasNoText = false, hasFormula = false, hasFigureChild = false;
  bool isRuleLine = false;       // nothing but rules
  bool isMostlyNonText = false;  // its text covers less than half of it
  bool isLink = false, linkCoversLine = false;
  bool partialLinkLine = false;  // running text with a few links
  int linkCount = 0;             // links that are lower than the line
  bool hasFullUnderline = false;
  bool isBannerLine = false;          // on a ground of its own
  bool columnGapLine = false;         // gaps as between columns
  bool widestGapHoldsRegion = false;  // a figure around which the text flows
  bool answerBracketLine = false;     // "(   )"
  bool checkboxPair = false;
  bool optionsAB = false, optionsCD = false, optionsABC = false;  // "A. … B. …"
  bool hasRomanChoiceRow = false;
  bool isSpacedLetters = false;    // gaps as wide as the line is high
  bool isSpacedNumberRow = false;  // the same of digits, over the whole block

  // ---- What kind of text it is

  bool latinOnly = false, arabicOnly = false, isAscii = false;
  bool isDialogue = false;  // "Name: …"
  int colonIndex = -1;      // of such a line
  bool isShortNumber = false, isNumberList = false, isPercentageLine = false;
  bool isDigitsAndPunct = false;
  bool isBracketedNumberOnly = false;  // digits, leaders and brackets
  bool isBracketEnclosed = false;
  bool isCodeLine = false;
  bool looksLikeUrl = false;
  bool looksLikePersonNames = false;
  bool isContactLine = false;
  bool isChineseDate = false;
  bool isDictionaryEntry = false;
  bool isTwoWordLine = false;          // two equally long words, set apart
  bool isOrderNote = false;            // "(in no particular order)", in Chinese
  bool isSymmetricDecoration = false;  // "--- 5 ---"

 private:
  // What ComputeFeatures asks, by subject. Each question reads what earlier ones have found.

  // line_features.cpp
  void CollectFontFacts();
  void MeasureSize();
  void ReadFirstPart();
  void DetectLeaderRuns();
  void DetectOpenQuote();
  void DetectMostlyNonText();
  void LabelFirstChild();
  void ClassifyNumbers();
  void StoreContentsInfo();
  void DetectFixedPitch();
  void FindColon();
  void StoreTitleFlags();
  void DetectOptionLabel();
  void DetectRuleLine();
  void DetectSpacedNumberRow();
  void ClassifyWholeText();
  void DetectSemicolonList();

  // line_ranges.cpp
  void BuildRuns();
  void BuildPartRanges();
  CJXQDFLR_RangeList BuildWordRanges() const;
  void BuildLineText();
  void BuildRunText();
  void BuildItemRanges();
  void BuildInkRanges();

  // line_labels.cpp
  void DetectBulletLabel();
  void DetectNumberedLabel();
  void DetectSectionNumberLabel();
  void DetectDotBulletLabel();
  void DetectPartLabel();

  // chapter_labels.cpp
  void DetectChapterNumber();
  void DetectFalseNumberLabel();

  // heading_numbers.cpp
  void DetectLeadingDash();
  void DetectBracketNumber();
  void DetectHeadingNumberByRuns();
  void DetectHeadingNumberByMarks();

  // column_gaps.cpp, leader_lines.cpp
  void DetectColumnGaps();
  void DetectAnswerBracket();
  void DetectFormulaLine();
  void DetectLeaderLine();

  // captions.cpp
  void DetectBracketContinuation();
  void DetectCaptionKeyword();
  void DetectCaptionNumberLine();
  void DetectTrailingPageNumber();
  void DetectEmphasis();

  // line_links.cpp, line_decorations.cpp
  void DetectNonTextLine();
  void DetectLinkLine();
  void DetectBannerLine();
  void DetectUnderlineFill();

  // contents_entries.cpp, contents_reasons.cpp
  void MatchOutlineTitle();
  void DetectTocPageNumber();
  void MatchTocEntry();
  void DetectTrailingNumberAfterGap();
  void DetectCodeLine();

  // line_continuity.cpp
  bool IsSameStyleAsPrevious() const;
  bool IsSameColorAsPrevious() const;
  void CompareStyleWithPrevious();
  void CompareWithPreviousText();
  void DetectAlignedRowWithPrevious();
  void DetectAfterTableRow();

  // line_measures.cpp
  void ComputeLineExtents();
  void MeasureFirstToken();
  void MeasureLeadLabel();
  void MeasureDotLineFirstWord();
  void DetectLetterSpacing();
  void DetectContinuousLine();
  void CountSmallLinks();

  // line_kinds.cpp
  void ClassifyScripts();
  void DetectSentenceEnd();
  void DetectLineEndMarks();
  void DetectDialogue();
  void DetectOptionMarkers();
  void DetectCheckboxPair();
  void DetectPersonNames();
  void DetectPercentageLine();
  void DetectOrganisationName();
  void DetectTwoWordLine();
  void DetectContactLine();
  void DetectChineseDate();
  void DetectCoverLabels();
  void DetectDictionaryEntry();

  std::unique_ptr<LineContent> content_;
};

}  // namespace layout
