#pragma once

#include "pdf/edit/text/variable_text.h"

// Sets one section: breaks its words into lines and gives each a place.
class CTypeset {
 public:
  CTypeset(CJXQPDF_VariableText& text, int section)
      : text_(text), section_(*text.sections_[section]), index_(section) {}

  // Both return the section's extent, counted from its top left corner and the plate's left edge.
  pdf::InnerRect SetLines(bool justify);
  pdf::InnerRect LayoutCharArray();  // one word in each cell of a comb

  // Returns where the text of a list item begins behind its bullet or number, or a column behind its title:
  // the word, and how far that is from the start. 0 for other texts.
  // A plain number, as in "5  Text", opens no items, but text goes on below the one behind it.
  enum class Label : uint8_t { OfItem, OrNumber };
  int FindTextBehindLabel(Label kind = Label::OfItem) const;
  int FindTextOfItem(Label kind = Label::OfItem) const;  // the same without columns
  int FindTextBehindChosenLabel() const;  // the same for a label that was not typed, which has no blank
  float WidthOfLabel(Label kind = Label::OfItem) const;
  int FindTypedLabel() const;  // where the label itself begins: for inner items of new text, behind blanks
  bool BeginsList() const;
  bool IsBelowDay() const;  // such as "24. May"
  bool IsItem() const;
  float BeginOfGaps() const;  // from where the places of the section's gaps are counted
  bool StartsLeft() const;
  float Hang() const;  // how far behind the first line the others begin, if they start left

  // The widest line and the height of all, if the text had this font size. Changes nothing.
  struct Extent {
    float width = 0, height = 0;
  };
  Extent MeasureLines(float font_size) const;

 private:
  struct Breaker;
  struct SettingRules;
  struct RowText;

  // Calls `rules.finish` for each line; returns how many there are, with `line` before them. Nothing for a
  // section without words.
  template <class Rules>
  int BreakLines(const Rules& rules, int line = 0) const;

  pdf::TextAlignment Alignment() const;
  float Indent() const { return SecProps() ? SecProps()->indent : 0; }
  float FirstIndent() const { return section_.line_props.empty() ? 0 : section_.line_props[0].indent; }
  float Spacing() const { return SecProps() ? SecProps()->line_spacing : text_.line_leading_; }
  float PlateWidth() const { return text_.GetPlateRect().Width(); }
  float LineRoom() const;
  const CJXQPVT_SecProps* SecProps() const;
  void EnterLine(int line);  // of which LineRoom tells the width from then on
  CJXQPVT_LineProps& LinePropsAt(int line);
  bool IsCharMissing(int word) const;

  // Returns whether blanks at the end of a line take no room. Where text does not wrap, somebody may yet type
  // behind them.
  bool BlanksHangOver(bool is_last_line) const {
    return !is_last_line || (text_.rich_text_ && text_.auto_return_);
  }

  void SplitLines();
  void SetEmptyLine();
  void Show(int word, bool shows);  // one that may yield
  void ShortenLeader();
  CJXQPVT_LineHeight MeasureHeight(int begin, int end, bool is_last) const;
  float SizeOfEnlargedLetters(int begin, int end) const;
  CJXQPVT_LineHeight KeptHeight(int line, int begin, int end, bool is_last);
  void FinishLine(int line, int begin, int end, float width, bool is_last);
  void AdjustBaselineOffsets(int line_count);
  void AdjustLineOffsets(int line, float growth);
  pdf::InnerRect OutputLines(bool justify);
  float OutputLine(int line, float start, float section_left);
  float BaselineOf(const CJXQPVT_LineInfo& line, int word) const;
  float JustifiedWidth() const;
  void JustifyLine(pdf::TextAlignment alignment, int line);
  void SetJustifySpace(int word, float width);

  // ---- Text that a page had justified ----
  bool WasJustified() const;
  bool FillsLines() const;  // all but the last one of the paragraph
  // Returns the end of the line that begins with the word if it is as the page had it; else 0.
  int EndOfPageLine(int begin, float start) const;
  bool HasRoomFor(int word, float line_end) const;
  bool IsElastic(int word) const;  // a blank whose width is that of its line's others
  float LetterSizeBefore(int word) const;
  float LeastWidth(int word) const;
  bool HasMostlyIdeographs(int begin, int last) const;
  float SpreadLetters(int begin, int last, float room);
  float FitBlanks(int line, bool is_last);  // returns where the line ends

  // ---- Gaps before amounts ----
  bool IsGap(int word) const;
  int FindLastGap() const;               // -1: none
  int GapBehindBlanks(int first) const;  // also
  void SetGapWidth(int first_blank, int gap, float width);
  int FindAmount() const;  // the gap before the last one, such as a price or page number; else the end
  float LeastGap(int gap) const;
  void CloseGaps();
  void OpenGaps();

  // ---- Rows of which a text wraps in its column; see row_columns.cpp ----
  // The texts of a row and the room that each has there. None if the row is set as any other text.
  std::vector<RowText> FindRowColumns() const;
  std::vector<RowText> FindRowTexts() const;
  bool CanMoveOthers(const std::vector<RowText>& texts, size_t grown) const;
  int BreakColumns(const std::vector<RowText>& texts);  // returns the number of lines
  void OpenColumnGaps();

  CJXQPDF_VariableText& text_;
  CSection& section_;
  const int index_;
  pdf::RoomForPicture beside_;       // the line that is being filled
  const RowText* column_ = nullptr;  // which is being filled; null: the lines have all words
  std::vector<int> order_;           // of one line's words, from left to right
};
