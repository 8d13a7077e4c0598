#pragma once

// One block of text that is open for editing: text of a page, or of a note that was typed on it. It wraps an
// edit engine, and stands on the page in place of the objects that had drawn the text. The editors call such
// a block a section. To the edit engine a section is a paragraph, as in GetSectionCount, and a word is one
// UTF-16 unit.
//
//   CJXQPDF_PageSectionEdit section(view, rect);
//   section.Init(12, fonts);
//   section.SetRichText(words, paragraphs, lines);
//   section.SetFocus(true);
//   section.InsertText(u"corrected");
//
// Points and rectangles are upright: those of the page before the section is turned by its angle (see
// TurnedBox).

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "editors/section/drawn_bullets.h"
#include "editors/section/fwd.h"
#include "editors/section/lines_on_words.h"
#include "editors/section/object_loan.h"
#include "editors/section/page_glyphs.h"
#include "editors/section/room_below/room_below.h"
#include "editors/section/turned_box.h"
#include "editors/undo/undoable.h"
#include "pdf/annot/fwd.h"
#include "pdf/edit/edit.h"
#include "pdf/interaction/field_event.h"
#include "pdf/sdk/fwd.h"
#include "pdf/text/merge/merge_records.h"

class CJXQ_RenderDevice;

namespace editors {

// Undo items remember sections by these: a section may have been closed when its change is undone.
using SectionId = uint64_t;

// Bits of CJXQPDF_PageSectionEdit::GetFlags.
namespace section_flag {
inline constexpr uint32_t kEmpty = 0x1;        // no text is left
inline constexpr uint32_t kBoxSelected = 0x2;  // the box is selected, not the text: no caret, no typing
inline constexpr uint32_t kFollowsText = 0x4;  // the rectangle is that of the content
inline constexpr uint32_t kMarked = 0x8;       // one of several selected sections
inline constexpr uint32_t kDeleted = 0x10;     // kept for undo
}  // namespace section_flag

enum class EditCount : uint8_t { Inserted = 0, Deleted = 1, Replaced = 2 };
enum class SelectionKind : uint8_t { None = 0, InOneLine = 1, WholeText = 2, SeveralLines = 3 };

struct CaretState {
  bool visible = false;
  CJXQ_PointF head, foot;  // on the page
};

}  // namespace editors

// Text could not be set in the font that was asked for.
struct CJXQPDF_SectionFontNotice {
  enum class Kind : uint8_t {
    CannotRender = 1,  // the font is embedded or drawn by the document, and has no such character
    Substituted = 2,
    Other = 3,
  };
  Kind kind = Kind::Substituted;
  std::u16string text = {};
  std::u16string requested_name = {}, used_name = {};

  bool operator==(const CJXQPDF_SectionFontNotice&) const = default;
};

// Takes over what a section would tell the host.
class IJXQPDF_SectionEditObserver {
 public:
  virtual ~IJXQPDF_SectionEditObserver() = default;
  virtual void RecordUndo(CJXQPDF_PageSectionEdit& section) = 0;  // one step of the section's edit engine
  virtual void CountEdit(editors::EditCount, int /*amount*/) {}
  virtual CJXQ_FloatRect GetBoundsRect(const CJXQPDF_PageSectionEdit& section) = 0;
  virtual editors::TextsAround GetTextsAround(const CJXQPDF_PageSectionEdit& section) = 0;
  // Whether the annotation belongs to another text, which may be about to move away from under this one.
  virtual bool BelongsToOther(const CJXQPDF_PageSectionEdit& /*section*/, const CJXQPDF_Annot& /*annot*/) {
    return false;
  }
};

class CJXQPDF_PageSectionEdit : public IJXQ_Edit_Notify, public IJXQ_Edit_OprNotify {
 public:
  using Place = CJXQPVT_WordPlace;
  using Words = std::vector<CJXQPVT_Word>;
  using Undoable = editors::Undoable;
  using Objects = editors::ObjectLoan::Objects;

  CJXQPDF_PageSectionEdit(CPDFSDK_ViewPage& page_view, const CJXQ_FloatRect& rect);
  CJXQPDF_PageSectionEdit(const CJXQPDF_PageSectionEdit&) = delete;
  CJXQPDF_PageSectionEdit& operator=(const CJXQPDF_PageSectionEdit&) = delete;
  // What the section has borrowed from the page and not replaced goes back.
  ~CJXQPDF_PageSectionEdit() override;

  // Must be called first. A size of 0 stands for 12. Returns false without a page.
  bool Init(float default_font_size, CPWL_FontMap& fonts);

  editors::SectionId GetId() const { return id_; }
  uint32_t& GetFlags() { return flags_; }
  bool HasFlag(uint32_t flags) const { return (flags_ & flags) != 0; }
  void SetFlag(uint32_t flags, bool on) { flags_ = on ? flags_ | flags : flags_ & ~flags; }

  // ---- Where it is ----
  CPDFSDK_ViewPage* GetPageView() const { return page_view_; }
  void SetPageView(CPDFSDK_ViewPage* page_view) { page_view_ = page_view; }
  CJXQPDF_Page* GetPDFPage() const;  // null once the page has gone
  CPDFDoc_Environment* GetEnvironment() const { return environment_; }
  const CJXQ_FloatRect& GetRect() const { return rect_; }
  void SetRect(const CJXQ_FloatRect& rect, bool notify);
  const CJXQ_FloatRect& GetSavedRect() const { return saved_rect_; }  // for whoever drags the section
  void SetSavedRect(const CJXQ_FloatRect& rect) { saved_rect_ = rect; }
  float GetAngle() const { return angle_; }  // degrees
  void SetAngle(float degrees) { angle_ = degrees; }
  editors::TurnedBox GetTurnedBox() const;  // of the rectangle; the section has a page
  CJXQ_FloatRect GetContentRect() const;
  void SetPlateRect(const CJXQ_FloatRect& rect, bool refresh);
  // Whether the text of a cell has lines of its own, which would break elsewhere if it filled the cell.
  bool KeepsWidth() const { return keeps_width_; }
  void SetKeepsWidth(bool keeps) { keeps_width_ = keeps; }
  // That of the first letter, if it is small. The plate has at least room for one.
  float GetLetterSize();
  // Lines that run on have a plate that reaches to the edge of the page; words, only where they are wider
  // than the plate. Once somebody is about to change the text, both end before what stands beside it.
  // Those set to the right get the room on their left then, and several lines that are centred or set to the
  // right get the width of their table cell.
  enum class RunsOn : uint8_t { Nothing, Words, Lines, LinesToTheLeft, LinesInCell };
  void SetRunsOn(RunsOn what);
  void MoveTextBox(const CJXQ_FloatRect& old_rect, const CJXQ_FloatRect& new_rect,
                   const CJXQ_FloatRect& old_area, const CJXQ_FloatRect& new_area, Undoable undoable);
  bool TransformTextBox(const CJXQ_FloatRect& rect, const CJXQ_Matrix& matrix, Undoable undoable);
  // Takes everything along, also what the page gets back without a change. `by` is a way on the page.
  void MoveBy(CJXQ_PointF by);

  // ---- Room on the page; see section_room.cpp ----
  // Moves down, after a change of the text, what it would cover, as far as there is room, and back when it
  // has shrunk again. Undo items move the same by themselves.
  void MakeRoomBelow();
  void TakeCompanionsAlong();  // annotations and bullets, to where their words stand now
  void FindAnnotationsOnText();
  bool TakesAlong(const void* annotation) const;  // the dictionary of one
  void RepeatPushes(const editors::Pushes& pushes, bool back);

  // ---- Whole text ----
  // See CJXQ_Edit::SetRichContent.
  bool SetRichText(const Words& words, const std::vector<CJXQPVT_SecProps>& paragraphs,
                   const std::vector<CJXQPVT_LineProps>& lines,
                   std::optional<CJXQPDF_Text_Layout::Paragraph> direction = {});
  // Adds text at the end of the first paragraph, or in place of all.
  void AppendSectionText(const Words& words, const CJXQPVT_SecProps& paragraph, const CJXQPVT_LineProps& line,
                         bool clear_first, bool notify);
  Words GetWords(bool selected_only, bool in_page_order = false);
  int GetTotalWords() const;  // with one for each break between paragraphs; -1 without a text
  int GetSectionCount() const;
  CJXQ_WideString GetSelectedText() const;
  CJXQ_WideString GetRangeText(const CJXQPVT_WordRange& range) const;
  std::optional<std::vector<CJXQPVT_LineProps>> GetSectionLineProps(int section) const;
  pdf::TextAlignment GetAlignmentAt(const Place& place) const;
  float GetLeadingAt(const Place& place) const { return edit_.GetSectionLineSpacing(place); }
  struct Extent {
    float ascent, descent;  // the latter is negative
  };
  Extent GetWordAscentDescent(const CJXQPVT_Word& word) const;

  // ---- Drawing ----
  // `turn` brings the upright text to its place on the page. Tall letters reach out of their box.
  virtual void Draw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_Matrix& turn,
                    uint32_t selection_color, bool draw_caret);

  // ---- The mouse ----
  bool OnLButtonDown(CJXQ_PointF point, pdf::EventFlags keys);
  bool OnLButtonDblClk(CJXQ_PointF point, pdf::EventFlags keys);
  bool OnLButtonTripleClk(CJXQ_PointF point, pdf::EventFlags keys);
  void OnMouseMove(CJXQ_PointF point, pdf::EventFlags keys, bool is_dragging_box, bool is_button_down);

  // ---- Typing; see section_input.cpp. All return whether anything was done. ----
  bool OnChar(char32_t character, const CJXQPDF_SectionTextFormat& style);
  bool InsertText(std::u16string_view text);
  bool InsertTextWithFont(std::u16string_view font_name, std::u16string_view text);
  bool InsertWords(Words words);
  // Shows what an input method writes until it is done. The caret stands so far from the text's start.
  bool SetCompositionText(std::u16string_view text, int caret);
  bool EndComposition(bool clear_composing);
  bool IsComposing() const { return composing_; }
  bool Paste(bool plain_only);
  bool CopyToClipboard();  // the selected text; false if there is none
  bool OnDeleteKey();
  bool OnBackDeleteKey();
  bool OnArrowKey(int key, pdf::EventFlags keys);  // false for any other key
  bool OnHomeKey(pdf::EventFlags keys);
  bool OnEndKey(pdf::EventFlags keys);
  static bool IsLineBreakOrTab(char32_t character) {
    return character == '\t' || character == '\n' || character == '\r';
  }
  // Returns those not yet taken.
  std::vector<CJXQPDF_SectionFontNotice> TakeFontNotices();
  // Finds words for the HTML or RTF on a clipboard; nothing if there is nothing to read.
  Words ConvertRichPaste(std::u16string_view html, std::string_view rtf);

  // ---- Selection and caret ----
  bool HasFocus() const { return has_focus_; }
  virtual void SetFocus(bool on);
  bool SelectAll();
  bool SelectNone();
  bool DeleteSelection();
  editors::SelectionKind GetSelectionState() const;
  bool IsSingleLine() const;  // the first paragraph, which has the caret
  CJXQ_FloatRect GetCaretRect() const;
  std::vector<CJXQ_PointF> GetCaretPoints() const;  // none while the box is selected

  // ---- Searching ----
  std::vector<pdf::TextMatch> FindAll(std::u16string_view text, int options);
  bool ReplaceMatch(const Place& first, const Place& last, std::u16string_view text,
                    CJXQ_Edit_GroupUndoItem* group = nullptr);
  // Replaces the next match behind `start` that lies inside the area, and moves `start` behind the new text.
  bool FindTextInRect(Place& start, CJXQ_FloatRect area, std::u16string_view text,
                      std::u16string_view replacement, int options, CJXQ_Edit_GroupUndoItem* group = nullptr);

  // ---- How text looks; see section_format.cpp ----
  // Fills in what the selection has in common, or what holds at the caret. Of the mask, kWholeText is a
  // request: only the first word is looked at.
  bool GetTextFormat(CJXQPDF_SectionTextFormat& format);
  bool ApplyTextFormat(const CJXQPDF_SectionTextFormat& format, Undoable undoable);
  // Sets how that looks which is typed next.
  void SetWordFormat(const CJXQPDF_SectionTextFormat& format, const CJXQ_Matrix* text_matrix = nullptr,
                     const CJXQ_Matrix* italic_matrix = nullptr);
  int GetCurrentAlignment();
  CJXQPVT_WordProps& GetWordProps() { return word_props_; }  // of what is typed next
  void SetWordProps(const CJXQPVT_WordProps& props) { word_props_ = props; }
  virtual void ResetFontSizeIfEmpty() {}
  bool IsVertical() const { return is_vertical_; }
  void SetVertical(bool vertical);

  // ---- Changes ----
  void NotifyChanged();
  bool IsModified() const { return modified_ || HasFlag(editors::section_flag::kDeleted); }
  virtual void ClearModified() { modified_ = position_changed_ = false; }
  virtual void MarkDeleted();
  bool IsDeleted() const { return HasFlag(editors::section_flag::kDeleted); }
  // Undo items call the first before a change, and the second after an undone one: once nothing is left of
  // any change, the section is as it was opened, and the page gets its own objects back.
  void RememberOpening() {
    if (!opening_) opening_ = Opening{edit_.GetPlateRect(), angle_, GetAlignmentAt({0, 0, 0})};
  }
  void ForgetUndoneChanges();
  bool HasUndoItems() const { return opening_.has_value(); }
  bool WasMoved() const;  // or turned or aligned, since it was opened, and not put back
  // What the latest step of its text pushes away on the page is shared with the step's undo item. Once
  // something else has changed the section, only the next step may push again.
  std::shared_ptr<editors::Pushes> BeginPushes() { return pushes_ = std::make_shared<editors::Pushes>(); }
  void EndPushes() { pushes_.reset(); }
  void CountEdit(editors::EditCount kind, int amount);
  // Called when an event or an undo item has changed the section. Notes are written into their annotation
  // then. Of what an item does, the edit engine tells nobody.
  enum class ChangedBy { Event, UndoItem };
  virtual void StoreChanges(ChangedBy) {}
  void OnContentChange(CJXQ_FloatRect content, const CJXQ_FloatRect& dirty);

  // ---- The objects that it stands for ----
  // Their layout, from which the section was made, or which its text has on the page now.
  TextBoxBlock& GetSourceSection() { return source_section_; }
  void SetSourceSection(TextBoxBlock section);  // destroys the generated objects
  // The text box that it is made from: its layout while the section's own objects show it.
  void OpenFrom(TextBoxBlock box) { SetSourceSection(opened_from_ = std::move(box)); }
  const TextBoxBlock& GetOpenedFrom() const { return opened_from_; }
  void RestoreSourceSection() { SetSourceSection(opened_from_); }
  // The objects that have drawn the text come off the page.
  void AddReplacedObjects(std::span<CJXQPDF_PageObject* const> objects);
  std::span<const std::unique_ptr<CJXQPDF_PageObject>> GetReplacedObjects() const {
    return loan_.GetObjects();
  }
  // Their glyphs, by the words that were made from them.
  void SetPageGlyphs(editors::PageGlyphs glyphs) { page_glyphs_ = std::move(glyphs); }
  const editors::PageGlyphs& GetPageGlyphs() const { return page_glyphs_; }
  // The objects that the section has replaced go back to their places on the page.
  void ReleaseReplacedObjects() { loan_.GiveBack(); }
  // Returns those made from the present text.
  const std::vector<CJXQPDF_PageObject*>& GetGeneratedObjects() const { return loan_.GetStandIns(); }
  void SetGeneratedObjects(Objects objects, const editors::ObjectLoan::Places& places = {}) {
    loan_.SetStandIns(std::move(objects), places);
  }
  void DestroyGeneratedObjects() { loan_.SetStandIns({}); }
  editors::ObjectLoan& GetLoan() { return loan_; }
  // Returns whether the page draws the text, from objects in its list; else the section has to.
  bool IsShownByPage() const { return loan_.IsShown(); }
  // Returns where its new objects go: with 0 to the place of the old ones, with -1 right below the topmost
  // text that it overlaps, with -2 below the next one. See also editors::kBottomPosition.
  int GetObjectPosition() const { return object_position_; }
  void SetObjectPosition(int position, bool initial);
  bool IsPositionChanged() const { return position_changed_; }

  // ---- Notes typed on the page; text of the page itself has none ----
  virtual CPDFSDK_Annot* GetAnnot() const { return nullptr; }
  virtual void GetFreeTextProps(CJXQPDF_FreeTextProps&) const {}
  virtual bool RestoreAnnot() { return false; }
  virtual void Vanish() {}  // until an undo item brings its text back
  virtual bool DeleteAnnot() { return true; }
  virtual bool CommitToAnnot(CPDFSDK_ViewPage&, bool /*quiet*/) { return false; }
  // Gives a new section without text its place. The angle is known.
  virtual void SetBox(const CJXQ_FloatRect& box) { SetPlateRect(box, /*refresh=*/false); }
  bool IsFillIn() const { return is_fill_in_; }
  void SetFillIn(bool fill_in) { is_fill_in_ = fill_in; }

  // ---- What it works with ----
  CJXQ_Edit& GetEdit() { return edit_; }
  const CJXQ_Edit& GetEdit() const { return edit_; }
  CPWL_FontMap* GetFontMap() const { return fonts_; }
  CJXQPDF_PageSectionEditCtrl* GetController() const { return controller_; }
  void SetController(CJXQPDF_PageSectionEditCtrl* controller) { controller_ = controller; }
  void SetObserver(IJXQPDF_SectionEditObserver* observer) { observer_ = observer; }

  // ---- What the edit engine reports ----
  void OnCaret(bool is_visible, CJXQ_PointF head, CJXQ_PointF foot, const Place& place) override;
  void OnContentRect(const CJXQ_FloatRect& content) override { OnContentChange(content, content); }
  void OnInvalidateRect(const CJXQ_FloatRect& rect) override;
  void OnInsertWord(const Place& caret, const Place& old_caret) override;
  void OnInsertReturn(const Place& caret, const Place& old_caret) override;
  void OnBackspace(const Place& caret, const Place& old_caret) override;
  void OnDelete(const Place& caret, const Place& old_caret) override;
  void OnClear(const Place& begin, const Place& end) override;
  void OnInsertText(const Place& caret, const Place& old_caret) override;
  void OnSetText(const Place& caret, const Place& old_caret) override;
  void OnReplaceRange(const Place& begin, const Place& end) override;
  void OnAddUndo(IJXQ_Edit_UndoItem& item) override;
  bool ListGoesOnElsewhere(std::u16string_view next, std::u16string_view label) override;
  bool StandsAmongOtherNumbers(std::u16string_view label) override;
  CJXQ_FloatRect GetPageRect() override;
  std::optional<CJXQ_FloatRect> GetColumn(const CJXQ_FloatRect& box) override;
  void OnFontFallback(const std::vector<pdf::FontFallback>& characters) override;

 protected:
  // Without a selection colour, none is shown.
  void DrawText(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_Matrix& turn,
                std::optional<uint32_t> selection_color, const CJXQ_FloatRect& clip, bool draw_caret);

  virtual void DrawLetters(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                           const CJXQ_Matrix& turn);

 private:
  void ReportCaret();
  void TypeAsBefore(const Place& place);  // the next text will look like that before the place
  // The next text will look like what was deleted there, as people delete words key by key to type others;
  // else like that before the caret.
  void TypeAt(const Place& caret);
  void TypeAsSelected();                                       // if anything is selected
  void PassGaps(const editors::GapRange& gaps, bool forward);  // before a letter there is deleted
  void SelectAccentedLetter(int begin);
  bool DeleteLetter(const Place& place, bool (CJXQ_Edit::*remove)());
  bool DeleteKeepingBlank(bool (CJXQ_Edit::*remove)());
  bool DeleteWithLook(const std::optional<CJXQPVT_WordProps>& look, bool (CJXQ_Edit::*remove)());
  std::optional<CJXQPVT_WordProps> GetDeletedLook(const Place& place) const;
  void CountBetween(editors::EditCount kind, const Place& a, const Place& b, int least = 0);
  void NoteRemoval();

  // ---- section_room.cpp ----
  int CountLines() const;
  float GetOutgrowth() const;                   // by how much the text reaches beyond the bottom of its box
  editors::TextsAround GetTextsAround() const;  // its own objects are among theirs
  std::vector<editors::Neighbour> GetNeighbours() const;
  CJXQ_FloatRect GetOldBox() const;
  editors::Surroundings GetSurroundings(std::span<const editors::Neighbour> neighbours) const;
  bool MakeRoomFor(float growth);
  bool CoversNeighbour(float old_right);
  editors::TextOnPage LookAround(RunsOn runs_on);
  void EndBeforeNeighbours();
  void RunOnIn(const editors::RoomBeside& room, const editors::TextOnPage& text);
  bool IsFilled(const CJXQ_FloatRect& gap) const;
  void StayOnPage();
  void FindCompanions();
  std::vector<std::shared_ptr<CJXQPDF_Annot>> GetAnnotationsOnText() const;

  // ---- section_input.cpp ----
  bool AcceptsText() const;  // a selected box only takes text that replaces a selection
  Words InsertTextAsWords(std::u16string_view text, CJXQPVT_WordProps& props);
  Words WordsLike(std::u16string_view text, const Place& at, CJXQPVT_WordProps& props);
  void TurnForVertical(char32_t character, CJXQPVT_WordProps& props) const;
  void RememberFont(int requested, CJXQPVT_WordProps& props) const;
  void RecordFontsOf(const Words& words, const CJXQPVT_WordProps& look);
  void RecordFontSubstitution(std::u16string_view text, int requested_font, const CJXQPVT_WordProps& props);
  bool DeleteComposition();

  const editors::SectionId id_;
  CPDFSDK_ViewPage* page_view_;
  CPDFDoc_Environment* environment_ = nullptr;
  CPWL_FontMap* fonts_ = nullptr;
  CJXQPDF_PageSectionEditCtrl* controller_ = nullptr;
  IJXQPDF_SectionEditObserver* observer_ = nullptr;

  CJXQ_Edit edit_;
  editors::CaretState caret_;
  CJXQPVT_WordProps word_props_;
  struct DeletedLook {
    int index, words_left;  // of the text, for as long as nothing else has changed there
    CJXQPVT_WordProps props;
  };
  std::optional<DeletedLook> deleted_look_;
  CJXQ_FloatRect rect_, saved_rect_, repainted_selection_;
  float angle_ = 0;
  uint32_t flags_ = 0;
  bool has_focus_ = false;
  bool modified_ = false;
  int undo_steps_ = 0;  // that were recorded
  struct Opening {
    CJXQ_FloatRect plate;
    float angle;
    pdf::TextAlignment alignment;
  };
  std::optional<Opening> opening_;
  std::shared_ptr<editors::Pushes> pushes_;
  editors::RoomBelow room_below_;
  editors::WordMarks word_marks_;
  std::unique_ptr<editors::AnnotationsOnText> annotations_on_text_;
  // Dictionaries of annotations that the text reached by its latest change. They don't go with its words.
  std::unordered_set<const void*> reached_;
  editors::DrawnBullets bullets_;
  editors::LinesOnWords lines_on_words_;
  bool knows_companions_ = false;                         // bullets and lines
  float right_ = 0;                                       // of its longest line, before the latest change
  float free_width_ = std::numeric_limits<float>::max();  // from its left edge to what stands beside it
  bool is_in_cell_ = false;                               // of a table that is edited, and grows with it
  bool keeps_width_ = false;
  bool has_free_lines_ = false;       // with room behind them, at first
  RunsOn runs_on_ = RunsOn::Nothing;  // to the edge of the page
  bool is_vertical_ = false;
  bool is_fill_in_ = false;
  int object_position_ = 0;
  bool position_changed_ = false;

  editors::ObjectLoan loan_;
  editors::PageGlyphs page_glyphs_;
  TextBoxBlock source_section_, opened_from_;

  bool composing_ = false;
  int composition_begin_ = 0, composition_end_ = 0;
  std::vector<CJXQPDF_SectionFontNotice> font_notices_;
};
