#pragma once

// The engine behind everything that people type into: form fields, notes and the text of pages. It keeps a
// caret and a selection in a variable text, changes it, can undo that, and tells its owner what to show. A
// "section" is a paragraph here, and a "word" one UTF-16 unit (see text/records.h).
//
//   CJXQ_Edit edit;
//   edit.SetFontMap(&fonts);
//   edit.SetNotify(this);
//   edit.SetPlateRect(box);
//   edit.SetFontSize(12);
//   edit.Initialize();
//   edit.SetText(u"To whom");
//   edit.MoveEnd(false, true);
//   edit.InsertText(u" it may concern");
//
// Settings take effect with the next change; `paint` brings it about. Points and rectangles are those of the
// page, as the text is scrolled. Changes return whether there was one; before Initialize() there is none.

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

#include "pdf/edit/edit_iterator.h"
#include "pdf/edit/edit_notify.h"
#include "pdf/edit/edit_provider.h"
#include "pdf/edit/edit_undo.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/edit/text_format.h"

class CJXQ_FontShaper;

namespace pdf {

class JoinedLetters;

struct TextMatch {
  CJXQPVT_WordPlace begin, end;       // the first and the last word
  std::vector<CJXQ_FloatRect> rects;  // one for each line
};

// Bits for searches.
namespace find_option {
constexpr int kMatchCase = 0x1;
constexpr int kWholeWords = 0x2;
}  // namespace find_option

struct CharacterBox {
  char16_t character = 0;  // a line feed between sections
  CJXQ_FloatRect rect;     // not scrolled
};

}  // namespace pdf

class CJXQ_Edit {
 public:
  using Place = CJXQPVT_WordPlace;
  using Range = CJXQPVT_WordRange;
  using Charset = pdf::FontCharset;

  CJXQ_Edit();
  ~CJXQ_Edit();
  CJXQ_Edit(const CJXQ_Edit&) = delete;
  CJXQ_Edit& operator=(const CJXQ_Edit&) = delete;

  // ---- What it works with; all of it borrowed ----

  void SetFontMap(IJXQ_Edit_FontMap* fonts);
  IJXQ_Edit_FontMap* GetFontMap() const { return provider_ ? &provider_->GetFontMap() : nullptr; }
  // Takes the place of a font map. Many small texts can share one. Returns the previous one.
  IJXQPDF_VariableText_Provider* SetProvider(IJXQPDF_VariableText_Provider* provider);
  void SetNotify(IJXQ_Edit_Notify* notify) { notify_ = notify; }
  void SetOprNotify(IJXQ_Edit_OprNotify* notify) { operation_notify_ = notify; }
  void SetOwnerData(void* data) { owner_data_ = data; }
  void* GetOwnerData() const { return owner_data_; }

  CJXQPDF_VariableText& GetVariableText() { return text_; }
  const CJXQPDF_VariableText& GetVariableText() const { return text_; }
  CJXQ_Edit_Iterator GetIterator() { return CJXQ_Edit_Iterator(*this); }

  // ---- Settings ----

  // The first, empty paragraph. To be called after the settings and before the text is set.
  void Initialize();

  void SetPlateRect(const CJXQ_FloatRect& rect, bool paint = false);  // scrolls back to the start
  void SetAlignment(pdf::TextAlignment alignment, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetAlignment, alignment, paint);
  }
  void SetVerticalAlignment(pdf::VerticalAlignment alignment, bool paint = false);
  pdf::VerticalAlignment GetVerticalAlignment() const { return vertical_alignment_; }
  // Nothing that was typed before can be undone then, nor what is typed while it is set.
  void SetPasswordChar(char16_t shown, bool paint = false);
  void SetLimitChar(int count, bool paint = false) { Set(&CJXQPDF_VariableText::SetLimitChar, count, paint); }
  void SetCharArray(int cells, bool paint = false) { Set(&CJXQPDF_VariableText::SetCharArray, cells, paint); }
  void SetCharSpace(float space, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetCharSpace, space, paint);
  }
  void SetHorzScale(int percent, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetHorzScale, percent, paint);
  }
  void SetLineLeading(float leading, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetLineLeading, leading, paint);
  }
  void SetMultiLine(bool allowed, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetMultiLine, allowed, paint);
  }
  void SetAutoReturn(bool wraps, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetAutoReturn, wraps, paint);
  }
  void SetWordRoom(float width, bool paint = false) { Set(&CJXQPDF_VariableText::SetWordRoom, width, paint); }
  void SetAutoFontSize(bool fits, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetAutoFontSize, fits, paint);
  }
  void SetFontSize(float size, bool paint = false) { Set(&CJXQPDF_VariableText::SetFontSize, size, paint); }
  void SetUserValue(int value) { text_.SetUserValue(value); }
  void SetUserFloat(float value, bool paint = false) {
    Set(&CJXQPDF_VariableText::SetUserFloat, value, paint);
  }
  void SetRichText(bool rich, bool paint = false) { Set(&CJXQPDF_VariableText::SetRichText, rich, paint); }
  void EnableScroll(bool enabled, bool paint = false);
  // Text may leave the plate: it is never full, and all of it counts as visible.
  void EnableOverflow(bool enabled, bool paint = false);
  // From now on, after each change, the font size shrinks until the text fits, and grows back to what it is
  // now.
  void SetAutoFit(bool enabled);

  void SetGateFlag(bool enabled) { reports_rects_ = enabled; }  // off: nothing is told to be repainted
  void EnableUndo(bool enabled) { undo_enabled_ = enabled; }
  void EnableRefresh(bool enabled) { refresh_enabled_ = enabled; }  // off: no reports of what is shown
  void EnableOprNotify(bool enabled) { operation_notify_enabled_ = enabled; }  // off at first
  void EnableCaretNotify(bool enabled) { caret_notify_enabled_ = enabled; }

  CJXQ_FloatRect GetPlateRect() const { return text_.GetPlateRect(); }
  int GetUserValue() const { return text_.GetUserValue(); }
  float GetFontSize() const { return text_.GetFontSize(); }
  char16_t GetPasswordChar() const { return text_.GetPasswordChar(); }
  int GetCharArray() const { return text_.GetCharArray(); }
  int GetHorzScale() const { return text_.GetHorzScale(); }
  float GetCharSpace() const { return text_.GetCharSpace(); }
  bool IsRichText() const { return text_.IsRichText(); }
  bool IsUndoEnabled() const { return undo_enabled_; }

  // ---- Typing ----
  // Fonts come from the font map where no properties are given. Nothing goes in when the text is full.

  // From now on, rich text that comes without properties looks like what it takes the place of, else like
  // what stands beside it; where there is nothing, it looks like this.
  void SetTypingLook(const CJXQPVT_WordProps& look) { typing_look_ = look; }

  // Puts the character beside the selection. Half a surrogate pair waits for the other half.
  bool InsertWord(char32_t character, Charset charset = Charset::kDefault,
                  const CJXQPVT_WordProps* props = nullptr);
  // These replace the selection.
  bool InsertReturn(const CJXQPVT_SecProps* section = nullptr, const CJXQPVT_WordProps* words = nullptr,
                    float first_spacing = 0);
  enum class ThaiInput : uint8_t { AsGiven, IntoClusters };  // the latter: for a single typed character
  bool InsertText(std::u16string_view text, Charset charset = Charset::kDefault,
                  const CJXQPVT_SecProps* section = nullptr, const CJXQPVT_WordProps* words = nullptr,
                  ThaiInput thai_input = ThaiInput::AsGiven);
  bool InsertWords(const std::vector<CJXQPVT_Word>& words, bool undo = true);

  bool Backspace();
  bool Delete();  // a whole cluster
  bool Clear();   // the selection

  // Returns whether the text has reached its limit or fills the plate.
  bool IsTextFull() const;
  bool IsOverflow() const;

  // ---- Setting the whole text; none of it can be undone ----

  void SetText(std::u16string_view text, Charset charset = Charset::kDefault,
               const CJXQPVT_SecProps* section = nullptr, const CJXQPVT_WordProps* words = nullptr);
  // Words as GetAllWords returns them, in the order of the page. A CR LF without character codes begins the
  // next section, an LF CR the next line. Without a direction, most letters tell it.
  void SetRichContent(const std::vector<CJXQPVT_Word>& words, const std::vector<CJXQPVT_SecProps>& sections,
                      const std::vector<CJXQPVT_LineProps>& lines,
                      std::optional<CJXQPDF_Text_Layout::Paragraph> direction = {});
  void AppendRichWords(const std::vector<CJXQPVT_Word>& words, const CJXQPVT_SecProps& section,
                       const CJXQPVT_LineProps& line, bool replace_all, bool paint);
  void DeleteAll();  // does not paint

  // ---- Caret ----

  Place GetCaretWordPlace() const { return caret_; }
  int GetCaretIndex() const { return WordPlaceToWordIndex(caret_); }
  void SetCaretByIndex(int index);
  bool IsCaretSet() const { return caret_set_; }
  bool IsCaretLineChanged() const;
  struct CaretLine {
    CJXQ_PointF head, foot;
  };
  CaretLine GetCaretLine();

  void OnMouseDown(CJXQ_PointF point, bool shift = false, bool control = false);
  void OnMouseMove(CJXQ_PointF point) { ExtendSelectionToPoint(point); }
  void MoveUp(bool shift = false) { MoveVertically(shift, &CJXQPDF_VariableText::GetUpWordPlace); }
  void MoveDown(bool shift = false) { MoveVertically(shift, &CJXQPDF_VariableText::GetDownWordPlace); }
  void MoveLeft(bool shift = false) { MoveSideways(/*to_left=*/true, shift); }
  void MoveRight(bool shift = false) { MoveSideways(/*to_left=*/false, shift); }
  void MoveHome(bool shift = false, bool control = false);  // control: of the whole text
  // Whether something that is not of this text stands in a gap of a line. Then the line goes on behind it.
  using IsFilled = std::function<bool(const CJXQ_FloatRect& gap)>;
  void MoveEnd(bool shift = false, bool control = false, const IsFilled& is_filled = {});

  // ---- Selection ----

  bool IsSelected() const { return selection_begin_ != selection_end_; }
  Range GetSelectWordRange() const;                                    // in order
  const Place& GetSelectionBegin() const { return selection_begin_; }  // where it was begun; may lie behind
  struct IndexRange {
    int begin = -1, end = -1;
  };
  IndexRange GetSel() const;  // without a selection both are the caret's
  void SetSel(const Place& begin, const Place& end);
  void SetSelByIndex(int begin, int end);  // (0, -1): all; (-1, 0): nothing
  void SelectAll();
  void SelectNone();
  void ExtendSelectionToPoint(CJXQ_PointF point);
  // These two tell nobody.
  bool SelectWordAtPoint(CJXQ_PointF point);
  void SelectSectionAtPoint(CJXQ_PointF point);
  std::vector<Place> GetSelectedLinePlaces();

  // ---- Places ----

  bool IsReady() const { return text_.IsValid(); }
  int GetTotalWords() const { return text_.GetTotalWords(); }
  int GetTotalLines() const;
  int GetSectionCount() const { return text_.GetSectionCount(); }
  Place SearchWordPlace(CJXQ_PointF point) const { return text_.SearchWordPlace(EditToTextPoint(point)); }
  int WordPlaceToWordIndex(const Place& place) const {
    return IsReady() ? text_.WordPlaceToWordIndex(place) : -1;
  }
  Place WordIndexToWordPlace(int index) const {
    return IsReady() ? text_.WordIndexToWordPlace(index) : Place{};
  }
  Place GetLineBeginPlace(const Place& place) const { return text_.GetLineBeginPlace(place); }
  Place GetLineEndPlace(const Place& place) const { return text_.GetLineEndPlace(place); }
  Place GetSectionBeginPlace(const Place& place) const { return text_.GetSectionBeginPlace(place); }
  Place GetSectionEndPlace(const Place& place) const { return text_.GetSectionEndPlace(place); }
  Range GetWholeWordRange() const { return {text_.GetBeginWordPlace(), text_.GetEndWordPlace()}; }
  Range GetVisibleWordRange() const;

  // ---- Reading ----

  CJXQ_WideString GetText() const { return CJXQ_WideString(text_.GetText(GetWholeWordRange())); }
  CJXQ_WideString GetSelText() const;
  // `drop_hyphens`: those at the ends of lines.
  CJXQ_WideString GetRangeText(const Range& range, bool drop_hyphens = false) const;
  CJXQ_WideString GetRangeUnicodeText(const Range& range);  // as the fonts understand it

  // Breaks between sections are a CR and an LF without character codes. `in_page_order`: right-to-left words
  // as they stand from left to right, which SetRichContent takes.
  std::vector<CJXQPVT_Word> GetAllWords(bool in_page_order = false);        // makes the text rich
  std::vector<CJXQPVT_Word> GetSelectionWords(bool in_page_order = false);  // not scrolled
  std::optional<CJXQPVT_Word> GetWordAt(Place place);
  std::optional<CJXQPVT_Word> GetCaretWord();      // or the next
  CJXQ_FloatRect GetWordRect(const Place& place);  // or that of a word beside it; not scrolled
  std::vector<pdf::CharacterBox> GetTextWithRects();
  bool SelectionHasRightToLeft();
  int GetTextAngle();  // in degrees; -1 for an empty text
  std::optional<float> GetBaselineOffset(Place place);

  std::optional<CJXQPVT_SecProps> GetCaretSectionInfo() const { return text_.GetSecProps(caret_.section); }
  std::optional<CJXQPVT_LineProps> GetCaretLineProps() const;
  std::optional<std::vector<CJXQPVT_LineProps>> GetSectionLineProps(int section) const {
    return text_.GetSectionLineProps(section);
  }
  pdf::TextAlignment GetSectionAlignment(const Place& place) const;
  float GetSectionLineSpacing(const Place& place) const;
  float GetSectionIndentLevel(const Place& place) const;
  float GetFirstLineIndentLevel(const Place& place) const;  // against the section's other lines
  float GetLineHeightAt(const Place& place);

  // ---- Properties of rich text ----

  // Changes the selection, and what is typed where a selected section begins.
  bool SetRichTextProp(pdf::TextProperty property, const CJXQPVT_SecProps* section,
                       const CJXQPVT_WordProps* words);
  bool SetRichLineSpacing(float spacing);
  bool SetRichSectionIndent(float indent);
  bool SetRichAlignment(pdf::TextAlignment alignment);
  bool SetRichFontIndex(int font_index);
  bool SetRichFontSize(float size);
  bool SetRichTextColor(uint32_t argb);
  bool SetRichScript(pdf::ScriptKind kind);
  bool SetRichUnderline(bool on);
  bool SetRichStrikeOut(bool on);
  bool SetRichCharSpace(float space);
  bool SetRichHorzScale(int percent);
  bool SetRichBold(bool on);
  bool SetRichItalic(bool on);

  // Changes the selected words only. Characters that the new font lacks get another, or keep theirs.
  bool SetSelWordProps(pdf::TextProperty property, const CJXQPVT_WordProps& props);
  bool SetSelFontAndSize(int font_index, float size);  // index 0 changes the size only
  bool SetSelFontPair(int font_index, int vertical_font_index);
  void SetWordPropsByIndex(
      const std::map<int, CJXQPVT_WordProps>& props);  // by the index of the place behind the word
  // All that the mask names, as one step of undo. `vertical_font_index` may be -1.
  void SetTextFormat(const CJXQPDF_SectionTextFormat& format, int vertical_font_index = -1);
  int FindPlainFontIndex(int font_index);  // of a bold or italic face; -1 if there is none

  // How selected lines are indented. AddWithinOthers: by no more than the lines behind the first are
  // indented.
  enum class IndentMode : uint8_t { Set, Add, AddWithinOthers };
  bool SetIndent(float value, IndentMode mode, bool first_lines_only, bool paint = true);
  bool SetLineSpacing(float spacing, bool paint = true);  // 1: line to line
  bool SetLineProps(int section, int line, const CJXQPVT_LineProps& props) {
    return text_.SetLineProps(section, line, props);
  }
  // The kinds 2 to 10 are bullets, 13 to 18 numbers. All sections get them.
  void SetBulletsOrList(int list_kind, int first_number = 0);
  // The same for the sections of a range, counted from the first of them. `look` is that of a label without
  // text behind it; null: the usual one.
  void MakeList(const Range& items, int list_kind, int first_number, const CJXQPVT_WordProps* look);

  // ---- The text box ----

  void MoveText(const CJXQ_FloatRect& old_plate, const CJXQ_FloatRect& new_plate,
                const CJXQ_FloatRect& old_content, const CJXQ_FloatRect& new_content, bool undo);
  // Turns each word by the matrix; the text is then set into the new box.
  bool RotateText(const CJXQ_FloatRect& new_plate, const CJXQ_Matrix& matrix, bool undo);
  bool SetWordMatrix(const Place& place, const CJXQ_Matrix& matrix);

  // ---- For undo items: see pdf::TypesetState ----

  pdf::TypesetState GetTypesetState() const { return text_.GetTypesetState(); }
  void RestoreTypesetState(const pdf::TypesetState& state);

  // ---- Searching ----

  std::vector<pdf::TextMatch> FindAll(std::u16string_view pattern, int options);
  // Looks behind `start`, among the words inside the area, which is not scrolled. Hyphens count.
  std::optional<pdf::TextMatch> FindNext(const Place& start, const CJXQ_FloatRect& area,
                                         std::u16string_view pattern, int options);
  // The same, and moves `start` behind the replacement.
  bool FindAndReplaceNext(Place& start, const CJXQ_FloatRect& area, std::u16string_view pattern,
                          std::u16string_view replacement, int options, CJXQ_Edit_GroupUndoItem* group);
  // Replaces the text from the first word to the last. With a group, undo goes there.
  bool ReplaceRange(const Place& first, const Place& last, const std::vector<CJXQPVT_Word>& words,
                    CJXQ_Edit_GroupUndoItem* group = nullptr);
  // The new text looks like the first word.
  bool ReplaceRange(const Place& first, const Place& last, std::u16string_view text,
                    CJXQ_Edit_GroupUndoItem* group = nullptr);
  static bool IsSameChar(int options, char16_t a, char16_t b);
  static bool IsHyphenChar(char16_t unit) { return unit == u'-' || unit == 0xFFFE; }
  // Returns whether no letter or digit adjoins what was found, if whole words are asked for.
  bool IsWordIsolated(int options, const Place& first, const Place& last);

  // ---- Undo ----

  bool CanUndo() const { return undo_enabled_ && undo_.CanUndo(); }
  bool CanRedo() const { return undo_enabled_ && undo_.CanRedo(); }
  bool Undo() { return undo_enabled_ && undo_.Undo(); }
  bool Redo() { return undo_enabled_ && undo_.Redo(); }
  bool IsModified() const { return undo_enabled_ && undo_.IsModified(); }
  void AddUndoItem(std::unique_ptr<IJXQ_Edit_UndoItem> item);      // past an open group
  void AddEditUndoItem(std::unique_ptr<IJXQ_Edit_UndoItem> item);  // into it
  // All that is recorded in between is one step. Pairs may be nested.
  void BeginGroupUndo(const CJXQ_WideString& text = {});
  void EndGroupUndo();

  // ---- Showing ----

  void Paint();  // typesets the text and reports everything
  void SetScrollPos(CJXQ_PointF position);
  CJXQ_PointF GetScrollPos() const { return scroll_; }
  void UpdateScrollInfo();
  CJXQ_FloatRect GetContentRect() const;
  void InvalidateRangeLines(Range range);
  CJXQ_PointF EditToTextPoint(CJXQ_PointF point) const { return point + ScrollOffset(); }
  CJXQ_PointF TextToEditPoint(CJXQ_PointF point) const { return point - ScrollOffset(); }
  CJXQ_FloatRect TextToEditRect(CJXQ_FloatRect rect) const;

 private:
  friend class pdf::EditChange;
  friend class pdf::TextChange;
  friend class pdf::SectionChange;
  friend class CEU_MoveText;

  using Notification = void (IJXQ_Edit_OprNotify::*)(const Place&, const Place&);

  template <class T>
  void Set(void (CJXQPDF_VariableText::*setter)(T), std::type_identity_t<T> value, bool paint) {
    (text_.*setter)(value);
    if (paint) Paint();
  }

  // ---- Caret and selection ----
  void MoveCaretTo(const Place& place);
  void Collapse() { selection_begin_ = selection_end_ = caret_; }
  void ShowMove(bool with_anchor);
  void FinishMove(const Place& target, bool shift, bool with_anchor);
  void MoveVertically(bool shift, Place (CJXQPDF_VariableText::*search)(const Place&, CJXQ_PointF) const);
  void MoveSideways(bool to_left, bool shift);
  Place StepBack(Place from, bool skip_clusters) const;
  Place StepOn(const Place& from, bool skip_clusters) const;
  void MoveToEdge(const Place& target, bool shift, bool to_begin);
  Place EndOfTextInLine(const IsFilled& is_filled);
  void UpdatePlaces();
  pdf::CaretState GetCaretState() const { return {caret_, {selection_begin_, selection_end_}}; }
  void SetCaretState(const pdf::CaretState& state);

  // ---- Changes ----
  enum class Fit : uint8_t { None, Shrink, Grow };
  struct Replacement {
    Range removed;  // places of the old text
    int removed_length = 0;
    Place begin, end;  // what stands there now
  };
  // Puts what `insert` makes in the place of a range; `insert` is told where, and returns where that ends.
  // Shows the change, keeps it for undo and leaves the caret behind it. Nothing if nothing changed.
  using Insert = std::function<Place(const Place&)>;
  std::optional<Replacement> Replace(Range range, const Insert& insert, Fit fit, bool undo = true);
  void ReportReplacement(const Replacement& done);
  Range SelectionOrCaret();
  // With properties, characters that no font shows are left out.
  Place InsertTextAt(Place place, std::u16string_view text, Charset charset, const CJXQPVT_SecProps* section,
                     const CJXQPVT_WordProps* words);
  Place InsertRecords(Place place, const std::vector<CJXQPVT_Word>& words);
  bool ReplaceWith(const Place& first, const Place& last, const Insert& insert,
                   CJXQ_Edit_GroupUndoItem* group);
  // Nothing unless SetTypingLook was called.
  std::optional<CJXQPVT_WordProps> LookForTyping(const Place& place);
  Charset CharsetOf(char32_t character, Charset charset) const;
  bool ClearRange(const Range& range);
  Place PreviousCharacter(const Place& place) const;
  Place NextCharacter(const Place& place) const;
  void Report(Notification notification, const Place& a, const Place& b);
  void FinishSetText();
  // Puts one piece of text where undo or redo expects another, and returns what stood there; leaves the text
  // alone if it is not there.
  std::optional<pdf::TextSlice> ReplayText(Place begin, const pdf::TextSlice& expected,
                                           const pdf::TextSlice& replacement, const pdf::CaretState& state);

  // ---- Fitting ----
  bool TextOverflows() const;
  void AutoFit(Fit fit);
  void SetSizeOfAll(float size);

  // ---- Shaping ----
  // Arabic letters and Thai marks look as their neighbours ask. False if the range has none.
  bool Shape(Range range);
  void ShapeRun(const Range& run, int font_index, bool is_arabic);
  CJXQ_FontShaper& ShaperFor(const pdf::FontPtr& font);
  struct ArabicWord;
  Place FindWordToJoin(Place place) const;
  Place FindEndToJoin(Place place) const;
  bool JoinsLetters(int font_index, std::u16string_view word);
  bool TakeEmbeddedGlyphs(const ArabicWord& word);
  int FindJoiningFont(const ArabicWord& word);
  void TakeJoiningFont(const Range& range);

  // ---- Properties ----
  // These call `change` for each word of a range, or each of some sections, and keep what it changed for
  // undo. They show nothing. `change` returns whether it did anything.
  bool ChangeWords(const Range& range, const std::function<bool(CJXQPVT_Word&)>& change);
  bool ChangeSections(const std::vector<int>& sections, const std::function<bool(int)>& change);
  void ShowPropChange(const Range& range);
  bool SetRichWordProp(pdf::TextProperty property, const CJXQPVT_WordProps& props) {
    return SetRichTextProp(property, nullptr, &props);
  }
  Range NormalizedSelection() const;
  // `change` is given a line's head, the old properties of its section's lines, and its own.
  using LineChange =
      std::function<bool(const Place&, const std::vector<CJXQPVT_LineProps>&, CJXQPVT_LineProps&)>;
  bool ChangeSelectedLines(bool first_lines_only, const LineChange& change, bool paint);
  std::vector<CJXQPVT_LineProps> LinePropsOf(int section) const;

  pdf::FontPtr FontOf(const CJXQPVT_WordProps& props) const;
  bool SetSyntheticStyle(CJXQPVT_WordProps& props, bool bold, bool on) const;
  bool LeaveStyledFace(CJXQPVT_Word& word, bool bold);
  bool ChangeFont(CJXQPVT_Word& word, int font_index, std::vector<pdf::FontFallback>& fallbacks);
  bool HasGlyphFor(int font_index, char32_t character) const;
  void SetAlignmentOfFormat(pdf::TextAlignment alignment);
  CJXQ_FloatRect PageBox() const;
  bool WillAllAlign(pdf::TextAlignment alignment) const;
  CJXQ_FloatRect BoxFor(pdf::TextAlignment alignment, const CJXQ_FloatRect& first);
  CJXQ_FloatRect AdjustPlateForAlignment(pdf::TextAlignment alignment, const CJXQ_FloatRect& page,
                                         float margin) const;

  struct CountedLabel {
    std::u16string label, above;  // and that of the item above
  };
  std::u16string GetItemLabel(int section);
  std::u16string GetPartedLabel(int section);
  std::u16string GetTouchingLabel(int section);
  std::u16string GetLabelBelow(int section);  // that of the next item
  bool IsListItem(int section);
  // Returns whether the label of a paragraph can be one of a list, where numbers follow each other. Times,
  // prices and dates don't. Nothing if no other paragraph nearby has a number of this form.
  std::optional<bool> IsCounted(int section);
  // Returns the paragraph with the label of the item that this one belongs to; itself if it is in none.
  int FindItemWith(int section);
  bool IsAtEmptyItem();
  bool IsBehindOfferedLabel() const;
  bool LeaveList();
  // Returns the place before the text of an item; nothing if it has no label or no text.
  std::optional<Place> FindTextOfItem(int section);
  // Takes the label off an item and counts back those below. The text stays where it is, and the caret there.
  bool TakeLabel(int section);
  bool IsBeforeTextOfItem();
  // `insert` makes a new paragraph, which becomes the next item of a list.
  std::optional<Replacement> BeginParagraph(const Insert& insert, bool undo = true);
  struct ItemsBelow {
    std::vector<int> items;
    CountedLabel next;  // which would stand below them
  };
  // Returns the items that count on from `next` below a section; nothing if they could not have other
  // numbers.
  std::optional<ItemsBelow> FindItemsBelow(int section, CountedLabel next);
  bool GoesOnElsewhere(const CountedLabel& next);
  bool IsAmongOtherNumbers(int item);
  void Renumber(const std::vector<int>& items, CountedLabel next);
  // What Enter has written into a new item is an offer, for as long as the caret stays there.
  struct OfferedLabel {
    int section = 0;
    std::u16string text = {};  // with the blanks behind it
    size_t counted_on = 0;     // so many items below
  };
  void PreferTypedLabel(const OfferedLabel& offer);
  bool InsertItems(const Range& range, const std::vector<CJXQPVT_Word>& items);
  // An item whose text was deleted. Once its paragraph goes too, those below take its number.
  struct DeletedItem {
    int section = 0;
    CountedLabel label, next;  // `next` is that of the item below
    bool keeps_paragraph = false;
  };
  // BackSpace first takes the drawn bullet that Enter has given a paragraph.
  bool LeaveDrawnList();
  std::optional<DeletedItem> FindDeletedItem(const Range& range);
  // Deletes what somebody chose to, and calls `report` before the items below are counted on.
  bool DeleteText(Range range, Fit fit, const std::function<void()>& report);
  bool GoesOnFromAbove(std::u16string_view label, int section);
  void CountBack(int section, const std::optional<OfferedLabel>& offer, const CountedLabel& label);
  std::vector<CJXQPVT_Word> LabelWords(const Place& begin, size_t count);
  void Relabel(std::vector<CJXQPVT_Word>& words, size_t old_size, std::u16string_view label);
  void KeepWidth(std::vector<CJXQPVT_Word>& label, float width);
  std::vector<CJXQPVT_Word> LabelForNewItem(const Place& at);
  bool HasWideGapBehind(int section, size_t label);
  bool HasBehindGap(int section, std::u16string_view label);
  float WidthInFonts(std::span<const CJXQPVT_Word> words);
  // The number that an item begins with.
  struct NumberOfItem {
    int size = 0, text = 0;  // the latter is the first word behind the gap
    float width = 0;         // with the gap
    float gap = 0;           // in font sizes
  };
  std::optional<NumberOfItem> FindNumber(int section);
  // Returns the number that a range lies in, if the text behind it has a place of its own.
  std::optional<NumberOfItem> FindNumberAround(const Range& range);
  // A number that gets longer or shorter leaves the text in place, so far from the line's head as before. It
  // begins further left if the gap gets too narrow.
  void FitGapBehindNumber(int section, float width);
  // Gives the blank behind a label of that size the look of the text that follows it, which begins at `text`.
  void FitGapBehindLabel(std::vector<CJXQPVT_Word>& words, size_t label, float start,
                         const CJXQPVT_Word& text);
  // Returns the place behind the label, which may be empty.
  Place InsertItemLabel(int item_above, const Place& place, const std::vector<CJXQPVT_Word>& label,
                        bool is_before_item);
  // Both return the width of the label.
  float RemoveLabel(int section, int list_kind, size_t page_label);
  float InsertLabel(int section, int list_kind, int number, const CJXQPVT_WordProps* look);

  // ---- Showing ----
  CJXQ_PointF ScrollOffset() const;
  // Calls a report, unless one is under way or the owner wants none.
  template <class Call>
  void Notify(Call call);
  void RelayoutAll();
  void ShowChange();
  void Refresh();
  void SetScrollPosX(float x);
  void SetScrollPosY(float y);
  void ClampScrollPos();
  void ScrollToCaret();
  void UpdateCaretAnchor();
  void NotifyCaret();
  CaretLine TextCaretLine(CJXQ_PointF* anchor = nullptr);

  CJXQPDF_VariableText text_;
  std::unique_ptr<CJXQ_Edit_Provider> provider_;
  IJXQ_Edit_Notify* notify_ = nullptr;
  IJXQ_Edit_OprNotify* operation_notify_ = nullptr;
  void* owner_data_ = nullptr;

  std::optional<CJXQPVT_WordProps> typing_look_;
  struct RemovedLook {
    Place place;
    CJXQPVT_WordProps look;
  };
  std::optional<RemovedLook> removed_look_;  // by the last change
  std::optional<OfferedLabel> offered_label_;
  std::optional<DeletedItem> deleted_item_;  // for as long as the caret stays in its paragraph
  struct AlignedBox {
    CJXQ_FloatRect before, since;
  };
  AlignedBox aligned_box_;  // the text's box before and since lines were centred, or set to one side

  Place caret_, old_caret_;
  Place selection_begin_, selection_end_;  // the first is where the selection was begun, and may lie behind
  CJXQ_PointF caret_anchor_;               // whose column moves up and down keep
  bool caret_set_ = false;

  CJXQ_PointF scroll_;  // the point of the text that shows at the plate's top left corner
  std::vector<CJXQ_FloatRect> shown_lines_;  // at the last refresh, from top to bottom
  pdf::VerticalAlignment vertical_alignment_ = pdf::VerticalAlignment::Top;
  bool scroll_enabled_ = false;
  bool overflow_enabled_ = false;
  bool reports_rects_ = true;
  bool refresh_enabled_ = true;
  bool operation_notify_enabled_ = false;
  bool caret_notify_enabled_ = true;
  bool is_reporting_ = false;

  pdf::FontPtr shaped_font_;
  std::unique_ptr<CJXQ_FontShaper> shaper_;                                     // of that font
  std::map<pdf::FontPtr, std::unique_ptr<pdf::JoinedLetters>> joined_letters_;  // of embedded fonts

  bool auto_fit_ = false;
  float largest_fit_ = 12;

  CJXQ_Edit_Undo undo_;
  bool undo_enabled_ = true;
  std::unique_ptr<CJXQ_Edit_GroupUndoItem> open_group_;
  CJXQ_Edit_GroupUndoItem* caller_group_ = nullptr;  // takes what is recorded during one call
  int group_depth_ = 0;
};

// The name under which owners hold it.
using IJXQ_Edit = CJXQ_Edit;

// A new engine over a new text.
inline std::unique_ptr<CJXQ_Edit> CreateEditEngine() { return std::make_unique<CJXQ_Edit>(); }
