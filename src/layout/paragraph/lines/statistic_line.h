#pragma once

// What is known of one line of a text block. From these facts the recognisers tell paragraphs, lists and
// tables apart.
//
// The facts build on each other, so they come in layers: each class derives from the one whose facts it
// needs, and its questions can't read what is found only later. Within a layer the order is that of its list
// in line_features.cpp. Functions take the layer that they need, readers of a complete line its last.
//
// A length that is NaN, a null box or a null range has not been measured, or does not apply. "Along" is the
// direction in which the lines of the block run, and indents grow inwards.

#include <memory>
#include <span>
#include <vector>

#include "base/text/unicode_classes.h"
#include "base/wide_string.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"
#include "layout/input/text_element_walker.h"
#include "layout/paragraph/fwd.h"

namespace layout {

struct LineChar;

// What may be the label of a list item or of a heading.
struct LineLabel {
  int ordinal_label = 0;       // packed, of a label such as 第三章; else 0
  int code = 0;                // the sort of label, -1 for an ordinal one
  int form = 0;                // how it is written
  std::vector<int> numbers{};  // "2.1.3" has three
};

// What a line of a table of contents tells.
struct ContentsLineInfo {
  int number = -1;
  int number_run = -1,
      number_char = -1;  // where the number begins: the item of `text_runs`, and the character
  CJXQ_WideString number_text;
  bool is_roman = false;
  CJXQ_WideString title;
};

// Where the line lies, and how its text is set.
class LineMeasures {
 public:
  // The characters behind the facts. Only for a line whose features have been computed.
  const LineContent& content() const { return *content_; }

  CJXQDFLR_StructureElement* const element;

  CJXQDFLR_Rect bbox;
  CJXQDFLR_Rect upright_box;                 // levelled, when the block is slanted
  CJXQDFLR_Rect content_box;                 // of what stands in the line, without its decorations
  float line_height = kNaN;                  // the extent of `bbox` across the line
  float font_size = kNaN;                    // the usual size of its text; of a line without text, its height
  bool has_no_content = false;               // nothing but decorations
  float line_start = kNaN, line_end = kNaN;  // coordinates
  float start_indent = kNaN, end_indent = kNaN;  // from the edges of the block

  CJXQDFLR_IntRange font_weight_range;  // bold text counts as 700 at least
  CJXQDFLR_IntRange italic_range;       // holds 5 for slanted text and 0 for upright text
  CJXQDFLR_FloatRange font_size_range;  // the sizes, each with a margin
  CJXQDFLR_FloatRange color_l_range, color_a_range, color_b_range;
  bool has_unmapped_font = false;  // there is text of which nobody knows what it says
  bool first_font_fixed_pitch = false;
  bool is_emphasized = false;  // bold or decorated as a whole

 protected:
  explicit LineMeasures(CJXQDFLR_StructureElement* element);
  ~LineMeasures();
  void Measure();

  std::unique_ptr<LineContent> content_;

 private:
  void CollectFontFacts();
  void MeasureSize();
  void ComputeLineExtents();
  void DetectFixedPitch();
  void DetectEmphasis();
};

// Its text, and where the pieces lie along the line.
class LineWording : public LineMeasures {
 public:
  // The items of `text_runs` that lie in a part of the line.
  std::vector<CJXQDFLR_TextWalkItem> SelectRunsInRange(CJXQDFLR_FloatRange along) const;
  // Returns whether a part of the line reads like a reference to a page: "12-14", "Index", "A3.1".
  bool IsPageReferenceText(CJXQDFLR_FloatRange along) const;

  char16_t FirstChar() const { return text.empty() ? u'\0' : text.front(); }
  char16_t LastChar() const { return text.empty() ? u'\0' : text.back(); }
  bool BeginsWith(base::CharClass letter) const {
    return !run_text.empty() && GetCharClass(run_text.front()) == letter;
  }

  std::vector<CJXQDFLR_TextWalkItem> text_runs;
  // Without spaces and in small letters, unless the line is a leaf. What is printed over itself, to look
  // bold, is left out: a line of nothing else has a `run_text`, but no `text`.
  CJXQ_WideString text;
  CJXQ_WideString run_text;          // with one space for each gap
  CJXQ_WideString first_part_text;   // up to the first gap
  CJXQDFLR_RangeList part_ranges;    // words, and whatever touches them
  CJXQDFLR_RangeList child_ranges;   // spans, links and the like
  CJXQDFLR_RangeList char_ranges;    // the characters of `text`
  CJXQDFLR_RangeList ink_ranges;     // characters that stand closer than in spaced text
  CJXQDFLR_RangeList coarse_ranges;  // the same with the gaps between words closed
  bool latin_only = false, arabic_only = false, is_ascii = false;

 protected:
  using LineMeasures::LineMeasures;
  void ReadText();

 private:
  void BuildRuns();
  void BuildPartRanges();
  CJXQDFLR_RangeList BuildWordRanges() const;
  void BuildLineText();
  void BuildItemRanges();
  void BuildInkRanges();
  void ReadFirstPart();
  void BuildRunText();
  void ClassifyScripts();
};

// What stands in it beside text, and what its wide gaps mean.
class LineMakeup : public LineWording {
 public:
  bool has_no_text = false, has_formula = false, has_figure_child = false;
  bool is_rule_line = false;        // nothing but rules
  bool is_mostly_non_text = false;  // its text covers less than half of it
  bool is_link = false, link_covers_line = false;
  int link_count = 0;                // links that are lower than the line
  bool is_banner_line = false;       // on a ground of its own
  bool has_column_gaps = false;      // gaps as between columns
  bool answer_bracket_line = false;  // "(   )"
  bool has_equation_number = false;
  bool is_spaced_letters = false;  // gaps as wide as the line is high

 protected:
  using LineWording::LineWording;
  void FindWhatStandsInIt();

 private:
  void DetectColumnGaps();
  void DetectAnswerBracket();
  void DetectFormulaLine();
  void DetectLetterSpacing();
  void DetectLinkLine();
  void CountSmallLinks();
  void DetectNonTextLine();
  void DetectMostlyNonText();
  void DetectRuleLine();
  void DetectBannerLine();
};

// Whether it is an entry of a table of contents, with a leader and a page number.
class LineEntry : public LineMakeup {
 public:
  // Makes it an entry of a table of contents whose page number is the Roman number at its end. To be asked
  // when the block shows that such numbers are meant.
  void TakeRomanPageNumber(const CJXQ_WideString& number);
  // Its title, if it is a line of a table of contents: what stands before the leader or the widest gap.
  CJXQ_WideString ExtractLeadingText() const;

  bool is_contents_entry = false;        // it ends with a page number
  bool is_known_contents_entry = false;  // which the document knows
  ContentsLineInfo contents_info;
  bool has_leader = false;        // a leader, or a picture in the place of the number
  bool has_drawn_leader = false;  // that leader is drawn
  bool has_leader_run = false, has_leading_leaders = false, has_trailing_leaders = false;
  bool has_full_underline = false;
  bool partial_link_line = false;  // running text with a few links
  bool trailing_number_after_gap = false;
  bool is_short_number = false;
  bool is_code_line = false;

 protected:
  using LineMakeup::LineMakeup;
  void FindPageNumber();
  // Returns the characters before the first leader that is drawn, or the first very wide gap.
  std::span<const LineChar> CollectCharsFromRuns() const;

 private:
  void DetectLeaderLine();
  void DetectLeaderRuns();
  void DetectContentsPageNumber();
  void MatchOutlineTitle();
  void DetectShortNumber();
  void MatchContentsEntry();
  void StoreContentsInfo();
  void DetectTrailingPageNumber();
  void DetectTrailingNumberAfterGap();
  void DetectContinuousLine();
  void DetectUnderlineFill();
  void DetectCodeLine();
};

// How it begins: the labels of items and headings, and words that tell what follows.
class LineHead : public LineEntry {
 public:
  bool HasLabels() const { return !labels.empty(); }
  // Returns whether it belongs to a row of answers to choose from, such as "A. yes   B. no".
  bool HasOptions() const { return options_abc || options_ab || options_cd; }
  // Returns the room that its first word would have needed behind the line above, with the blank before it.
  float RoomNeededBehind(const LineMeasures& above) const {
    constexpr float kBlank = 0.3f;  // in font sizes
    return first_token_length + kBlank * above.font_size;
  }

  float first_token_length = kNaN;  // from the line's start to the end of its first word; 0 without one
  float first_token_size = kNaN;    // the size of that word's text
  float lead_label_width = kNaN;    // the length of a leading link, or of a label such as "(2a)"
  float dot_line_first_word_length = kNaN;  // when a middle dot follows soon
  std::vector<LineLabel> labels;
  bool has_heading_number = false;
  bool is_false_number_label = false;  // what looks like a label is a quantity, a year or running text
  bool has_marked_number = false;
  bool chapter_label_underlined = false;
  bool starts_with_numeral = false;
  bool starts_with_bracket_number = false;  // "(12)"
  bool is_bracket_number_note = false;      // such a number that stands apart
  bool is_bracket_enclosed = false;
  bool starts_with_open_quote = false;  // or with a fullwidth bracket
  bool starts_with_dash = false, starts_with_double_dash = false;
  bool has_caption_keyword = false;
  bool has_caption_number = false;      // "Figure 3", "Table 2.1" and the like
  bool is_caption_number_line = false;  // such a word with a number, placed like a caption
  bool is_contents_title = false;
  bool has_cover_field_label = false;  // "Author", "Title" and the like on a title page
  bool starts_with_abstract_label = false;
  bool is_option_label = false;                                      // "A."
  bool options_ab = false, options_cd = false, options_abc = false;  // "A. … B. …"
  bool has_roman_choice_row = false;

 protected:
  using LineEntry::LineEntry;
  void FindLabels();

 private:
  void DetectBulletLabel();
  void DetectChapterNumber();
  void DetectNumberedLabel();
  void DetectSectionNumberLabel();
  void LabelFirstChild();
  void DetectDotBulletLabel();
  void DetectPartLabel();
  void DetectBracketNumber();
  void DetectFalseNumberLabel();
  void DetectLeadingDash();
  void DetectOpenQuote();
  void MeasureFirstToken();
  void MeasureLeadLabel();
  void MeasureDotLineFirstWord();
  void DetectCaptionKeyword();
  void DetectCaptionNumberLine();
  void DetectHeadingNumberByRuns();
  void DetectHeadingNumberByMarks();
  void StoreTitleFlags();
  void DetectOptionMarkers();
  void DetectOptionLabel();
  void DetectCoverLabels();
};

// All that is known of it: also how it ends, what kind of text it is, and how it continues the line above.
class CJXQDFLR_StatisticLine : public LineHead {
 public:
  explicit CJXQDFLR_StatisticLine(CJXQDFLR_StructureElement* element) : LineHead(element) {}

  // Fills in all that one line tells, in the light of the line above it. To be called once, when the block
  // holds the lines above and not yet this one. A line without content gets its boxes only.
  void ComputeFeatures(const CJXQDFLR_TextBlockProcessorState& block);
  // Finds out whether the text flows around a figure that stands in the line. To be asked when the block has
  // its figures.
  void DetectRegionInGap();
  // Returns whether the first word of the line below would have fitted behind its text, so that a paragraph
  // may have ended here. The text may be set `narrower` than the block.
  bool HasRoomFor(const LineHead& below, float narrower = 0) const {
    return end_indent - narrower > below.RoomNeededBehind(*this);
  }
  // Returns whether its text goes on below, however wide the gap is: it fills the line, and ends no sentence.
  bool IsWrappedBefore(const CJXQDFLR_StatisticLine& below) const;

  // ---- How it ends

  bool ends_with_sentence_mark = false;
  bool ends_with_colon = false;
  bool ends_with_hyphen = false;  // that parts a word
  bool is_credit_line = false;    // "translated by …"
  bool ends_with_organisation_word = false;

  // ---- What kind of text it is

  bool is_dialogue = false;  // "Name: …"
  int colon_index = -1;      // of such a line
  bool is_number_list = false, is_percentage_line = false;
  bool is_digits_and_punct = false;
  bool is_bracketed_number_only = false;  // digits, leaders and brackets
  bool is_spaced_number_row = false;  // digits with gaps as wide as the line is high, over the whole block
  bool looks_like_url = false;
  bool looks_like_person_names = false;
  bool is_contact_line = false;
  bool is_chinese_date = false;
  bool is_dictionary_entry = false;
  bool is_two_word_line = false;  // two equally long words, set apart
  bool checkbox_pair = false;
  bool has_drawn_box = false;            // to tick, before its text
  bool is_order_note = false;            // "(in no particular order)", in Chinese
  bool is_symmetric_decoration = false;  // "--- 5 ---"

  // ---- How it continues the line above

  bool same_style_as_previous = true;
  bool same_color_as_previous = true;
  bool closes_open_bracket = false;       // one that the line above left open
  bool narrow_block_repeat = false;       // in a narrow block, the same mark with text beside it again
  bool repeats_previous_line = false;     // begins like it, or differs in a few characters
  bool continues_semicolon_list = false;  // "a …;" after it "b …;"
  bool follows_table_row = false;         // short, below a row of three columns or more

  // ---- What is known only when the block has all its lines

  float cell_start_indent = kNaN, cell_end_indent = kNaN;        // from the edges of the table cell around it
  float article_start_indent = kNaN, article_end_indent = kNaN;  // from those of the page; lite edition only
  int indent_level = -1;              // among the places where the lines of the block start, 1 the outermost
  bool gap_meets_prev_start = false;  // the line above starts where a wide gap of this one ends
  bool gap_meets_next_start = false;  // so does the line below
  bool widest_gap_holds_region = false;  // a figure around which the text flows
  bool is_used = false;  // it belongs to a paragraph, list or other element that has been built

 private:
  void Classify();
  void DetectSentenceEnd();
  void DetectLineEndMarks();
  void DetectOrganisationName();
  void DetectDialogue();
  void FindColon();
  void ClassifyNumbers();
  void DetectPercentageLine();
  void DetectSpacedNumberRow();
  void DetectPersonNames();
  void DetectContactLine();
  void DetectChineseDate();
  void DetectDictionaryEntry();
  void DetectTwoWordLine();
  void DetectCheckboxPair();
  void DetectDrawnBox();
  void ClassifyWholeText();

  void CompareWithPrevious();
  void CompareStyleWithPrevious();
  bool IsSameStyleAsPrevious() const;
  bool IsSameColorAsPrevious() const;
  void DetectBracketContinuation();
  void DetectAlignedRowWithPrevious();
  void CompareWithPreviousText();
  void DetectSemicolonList();
  void DetectAfterTableRow();
};

}  // namespace layout
