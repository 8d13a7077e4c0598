/*
 * Implements a block of page text that is open for editing, as a layer between user events and the
 * text engine in edit_. Mouse and key handlers pass events to the engine, which reports back
 * through the On... callbacks; these update the frame rect_, the caret on the page, the edit
 * counts and the undo records. word_props_ holds the look of the next typed text and is renewed on
 * clicks, caret reports and deletions. Geometry is kept upright and goes through the turned box
 * when it meets the page. Init has to succeed before text is set or typed, since it gives the
 * engine its fonts and connects the callbacks.
 */
#include "editors/section/section_edit.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>

#include "base/text/unicode_classes.h"
#include "editors/section/annotations_on_text.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/controller/section_undo.h"
#include "editors/section/moving.h"
#include "editors/section/text_converter.h"
#include "editors/section/typeset_gaps.h"
#include "editors/section/typing_properties.h"
#include "editors/section/word_order.h"
#include "pdf/edit/list_labels.h"
#include "pdf/form/appearance/text_runs.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/controls/painter.h"
#include "pdf/form/controls/text_painting.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/text_object.h"
#include "pdf/render/page/render_context.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using editors::SelectionKind;
using Section = CJXQPDF_PageSectionEdit;
namespace section_flag = editors::section_flag;

namespace {

// Counts up before returning, so the first section gets 1 and 0 is left free. The counter is
// atomic, so sections made on several threads at once still get different numbers.
editors::SectionId NextSectionId() {
  static std::atomic<editors::SectionId> last = 0;
  return ++last;
}

bool HasShift(pdf::EventFlags keys) { return (keys & pdf::kShiftKey) != 0; }
bool HasControl(pdf::EventFlags keys) { return (keys & pdf::kCtrlKey) != 0; }

// A selection is marked in a colour that lets the page shine through; behind text that is as well a lighter
// one.
pdf::DeviceColor OnPaper(uint32_t argb) {
  // Blends each channel over white: 0 alpha gives white, full alpha the colour itself. For
  // 0x80FF0000, alpha is 128 / 255, about 0.5, so red stays 1 while green and blue become 1 - 0.5
  // * (1 - 0), about 0.5: a light red.
  const auto channel = [&](int shift) { return static_cast<float>((argb >> shift) & 0xFF) / 255; };
  const float alpha = channel(24);
  return pdf::RgbColor(1 - alpha * (1 - channel(16)), 1 - alpha * (1 - channel(8)),
                       1 - alpha * (1 - channel(0)));
}

}  // namespace

// ---- Life ----

Section::CJXQPDF_PageSectionEdit(CPDFSDK_ViewPage& page_view, const CJXQ_FloatRect& rect)
    : id_(NextSectionId()), page_view_(&page_view), rect_(rect) {}

// Defaulted here and not in the header because the unique_ptr to AnnotationsOnText needs the
// complete type to delete it, and this file includes it.
Section::~CJXQPDF_PageSectionEdit() = default;

bool Section::Init(float default_font_size, CPWL_FontMap& fonts) {
  constexpr float kNoSize = 1e-6f, kUsualSize = 12;
  // Fails before anything is stored, so environment_ and fonts_ stay null after a first call
  // without a page. Other methods test these two pointers.
  if (!GetPDFPage()) return false;
  environment_ = &page_view_->GetEnvironment();
  fonts_ = &fonts;
  edit_.SetFontMap(&fonts);
  edit_.SetRichText(true);
  // Only sizes within a millionth of zero are replaced, so 0 becomes 12 and 9 stays 9.
  edit_.SetFontSize(std::abs(default_font_size) < kNoSize ? kUsualSize : default_font_size);
  edit_.SetPlateRect(rect_);
  edit_.SetAutoReturn(true);
  edit_.SetMultiLine(true);
  edit_.EnableOverflow(true);
  edit_.Initialize();
  // Connected last, so that on the first call nothing the setup above does comes back as a
  // callback, which would count as an edit or move rect_.
  edit_.SetNotify(this);
  edit_.SetOprNotify(this);
  edit_.EnableOprNotify(true);
  return true;
}

CJXQPDF_Page* Section::GetPDFPage() const { return page_view_ ? page_view_->PageViewGetPDFPage() : nullptr; }

// ---- Where it is ----

editors::TurnedBox Section::GetTurnedBox() const { return {rect_, angle_, *GetPDFPage()}; }

// Changes only the frame. The engine's plate stays where it is, and the next content report in
// OnContentChange overwrites rect_ again.
void Section::SetRect(const CJXQ_FloatRect& rect, bool notify) {
  rect_ = rect;
  if (notify) NotifyChanged();
}

CJXQ_FloatRect Section::GetContentRect() const { return edit_.GetContentRect(); }

// A plate that is given explicitly no longer runs on, so the mark is reset. The word room and
// is_in_cell_ stay as SetRunsOn left them; a caller that wants text to run on therefore calls
// SetRunsOn after this, not before.
void Section::SetPlateRect(const CJXQ_FloatRect& rect, bool refresh) {
  runs_on_ = RunsOn::Nothing;
  edit_.SetPlateRect(rect, refresh);
}

// Takes the smaller of the first letter's size and the engine's own. With an engine size of 12, a
// first letter of 8 gives 8 and one of 30 gives 12; without a letter, or with one of size 0, it is
// 12.
float Section::GetLetterSize() {
  const std::optional<CJXQPVT_Word> first = edit_.GetWordAt({0, 0, 0});
  return first && first->font_size > 0 ? std::min(first->font_size, edit_.GetFontSize())
                                       : edit_.GetFontSize();
}

void Section::SetRunsOn(RunsOn what) {
  runs_on_ = what;
  // Stays set once lines have run on, whatever is chosen later.
  has_free_lines_ = has_free_lines_ || what == RunsOn::Lines;
  const bool ends_at_plate = what == RunsOn::Nothing || what == RunsOn::LinesInCell;
  // No extra room makes words end at the plate, for plain text and for lines in a cell. The three
  // other kinds let a word reach beyond it without limit.
  edit_.SetWordRoom(ends_at_plate ? 0 : std::numeric_limits<float>::max());
  is_in_cell_ = what == RunsOn::Nothing;
  // Text that runs on nowhere counts as the text of a cell, whose depth is then unlimited so that
  // it can grow downwards.
  if (is_in_cell_) edit_.GetVariableText().SetDepth(std::numeric_limits<float>::max());
}

void Section::MoveTextBox(const CJXQ_FloatRect& old_rect, const CJXQ_FloatRect& new_rect,
                          const CJXQ_FloatRect& old_area, const CJXQ_FloatRect& new_area, Undoable undoable) {
  edit_.MoveText(old_rect, new_rect, old_area, new_area, undoable == Undoable::Yes);
}

// Two kinds of coordinates are moved here. Page objects, layout records, annotations, bullets and
// lines stand on the page and take `by` as it is; the glyph record, the frame and the plates are
// upright and take the same way seen from the turned box. In a section turned by 90 degrees, a way
// of (10, 0) on the page runs along the upright y axis.
void Section::MoveBy(CJXQ_PointF by) {
  CJXQPDF_Page* const page = GetPDFPage();
  if (!page) return;
  for (CJXQPDF_PageObject* const object : loan_.GetAll()) editors::MoveObject(*object, by);
  editors::MoveRecord(source_section_, *page, by);
  editors::MoveRecord(opened_from_, *page, by);
  if (annotations_on_text_) annotations_on_text_->OnMoved(by);
  bullets_.OnMoved(by);
  lines_on_words_.OnMoved(by);
  const CJXQ_PointF way = editors::TransformWay(GetTurnedBox().FromPage(), by);
  const auto moved = [way](CJXQ_FloatRect rect) {
    rect.Translate(way.x, way.y);
    return rect;
  };
  page_glyphs_.MoveBy(way);
  // Worked out before the plate is moved and stored after it, because setting the plate can make
  // the engine report its content, and OnContentChange would change rect_ in between. Moving rect_
  // afterwards could then shift it twice.
  const CJXQ_FloatRect rect = moved(rect_);
  saved_rect_ = moved(saved_rect_);
  // The remembered opening shifts by the same way, so its distance from the present plate stays
  // what it was before the move.
  if (opening_) opening_->plate = moved(opening_->plate);
  edit_.SetPlateRect(moved(edit_.GetPlateRect()), /*paint=*/true);
  rect_ = rect;
}

bool Section::TransformTextBox(const CJXQ_FloatRect& rect, const CJXQ_Matrix& matrix, Undoable undoable) {
  word_props_.text_matrix.Concat(matrix);  // of what is typed next
  return edit_.RotateText(rect, matrix, undoable == Undoable::Yes);
}

void Section::SetVertical(bool vertical) {
  is_vertical_ = vertical;
  edit_.SetOwnerData(vertical ? this : nullptr);  // by this the engine knows in which direction the text runs
}

// ---- Whole text ----

bool Section::SetRichText(const Words& words, const std::vector<CJXQPVT_SecProps>& paragraphs,
                          const std::vector<CJXQPVT_LineProps>& lines,
                          std::optional<CJXQPDF_Text_Layout::Paragraph> direction) {
  edit_.SetRichContent(words, paragraphs, lines, direction);
  return edit_.IsReady();
}

void Section::AppendSectionText(const Words& words, const CJXQPVT_SecProps& paragraph,
                                const CJXQPVT_LineProps& line, bool clear_first, bool notify) {
  edit_.AppendRichWords(words, paragraph, line, clear_first, notify);
}

Section::Words Section::GetWords(bool selected_only, bool in_page_order) {
  return selected_only ? edit_.GetSelectionWords(in_page_order) : edit_.GetAllWords(in_page_order);
}

int Section::GetTotalWords() const { return edit_.GetTotalWords(); }
int Section::GetSectionCount() const { return edit_.GetSectionCount(); }
CJXQ_WideString Section::GetSelectedText() const { return edit_.GetSelText(); }

CJXQ_WideString Section::GetRangeText(const CJXQPVT_WordRange& range) const {
  // A copy is put in order, since a range may be given with its end before its beginning, as when
  // it was selected backwards.
  CJXQPVT_WordRange ordered = range;
  ordered.Normalize();
  return edit_.GetRangeText(ordered);
}

std::optional<std::vector<CJXQPVT_LineProps>> Section::GetSectionLineProps(int section) const {
  return edit_.GetSectionLineProps(section);
}
pdf::TextAlignment Section::GetAlignmentAt(const Place& place) const {
  return edit_.GetSectionAlignment(place);
}

Section::Extent Section::GetWordAscentDescent(const CJXQPVT_Word& word) const {
  const pdf::LineMetrics metrics = edit_.GetVariableText().GetWordAscentDescent(word);
  return {metrics.ascent, metrics.descent};
}

// ---- Drawing ----

void Section::Draw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_Matrix& turn,
                   uint32_t selection_color, bool draw_caret) {
  if (!GetPDFPage()) return;
  // The mode decides what is shown. With annotations being edited, the selection is really
  // dropped, not just hidden, so drawing changes the state here. While content is edited, the
  // selection stays but gets no colour. The caret needs one of the two modes that take text.
  const pdf::EditMode mode = page_view_->GetSDKDocument().GetEditMode();
  if (mode == pdf::EditMode::Annotations) edit_.SelectNone();
  const bool takes_text = mode == pdf::EditMode::Sections || mode == pdf::EditMode::Content;
  DrawText(device, page_to_device, turn,
           mode != pdf::EditMode::Content ? std::optional(selection_color) : std::nullopt, /*clip=*/{},
           draw_caret && takes_text);
}

void Section::DrawText(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_Matrix& turn,
                       std::optional<uint32_t> selection_color, const CJXQ_FloatRect& clip, bool draw_caret) {
  // The turn applies first and brings upright points to the page; the second matrix brings them
  // from there to the device.
  pdf::ScreenCanvas canvas(device, turn * page_to_device);
  // The letters are drawn through a callback, so the engine's painter decides when they come in
  // relation to the selection. DrawLetters is virtual, and a derived section can draw them
  // otherwise.
  pdf::DrawRichEdit(canvas, edit_, clip, selection_color ? OnPaper(*selection_color) : pdf::DeviceColor{},
                    [&] { DrawLetters(device, page_to_device, turn); });
  if (draw_caret && has_focus_) ReportCaret();
}

// As the page will have them once the section is closed.
void Section::DrawLetters(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                          const CJXQ_Matrix& turn) {
  CJXQPDF_Page* const page = GetPDFPage();
  if (!page || !fonts_) return;
  // The layout that the conversion fills in is dropped at the end, and so are the objects that are
  // no text. Nothing of this reaches the page's own list.
  TextBoxBlock lines;
  CJXQPDF_SectionTextConverter::Objects objects;
  CJXQPDF_SectionTextConverter(*fonts_).ConvertSectionToObjects(*this, lines, objects, /*set_plate=*/false);
  CJXQPDF_PageObjects letters;
  for (std::unique_ptr<CJXQPDF_PageObject>& object : objects) {
    if (object->IsText()) letters.AppendObject(std::move(object));
  }
  // While the box is being turned, it stands otherwise than its text was set.
  const CJXQ_Matrix from_page =
      MakeRectCenterRotationMatrix(page->GetBBox(), GetAngle(), /*reverse=*/true) * turn;
  // The converted objects already stand at the section's angle. The reverse rotation takes them
  // back to upright, and `turn` sets them at the angle to be shown: with an angle of 30 and a turn
  // of 45 degrees, 15 remain. Where both agree, they cancel out.
  CJXQPDF_RenderContext(*page).AppendLayerAndRender(device, letters, from_page * page_to_device);
}

// The application draws the caret.
void Section::ReportCaret() {
  // The rectangle is put in order because the head of a turned caret can lie below its foot or
  // beside it.
  if (!environment_ || !GetPDFPage() || !caret_.visible) return;
  environment_->GetHost().OnCaretMoved(
      *page_view_->page,
      CJXQ_FloatRect{caret_.head.x, caret_.foot.x, caret_.foot.y, caret_.head.y}.Normalized());
}

// ---- The mouse ----

bool Section::OnLButtonDown(CJXQ_PointF point, pdf::EventFlags keys) {
  // Whatever an input method was composing ends before the click moves the caret, as its text is
  // tracked by positions in the present text.
  EndComposition(/*clear_composing=*/true);
  // A text that was not open has no caret from which a selection could reach here.
  edit_.OnMouseDown(point, HasShift(keys) && has_focus_, HasControl(keys));
  const Place caret = editors::ModelForTyping(edit_, edit_.GetCaretWordPlace());
  if (!composing_) TypeAsBefore(caret);
  const std::optional<float> offset = edit_.GetBaselineOffset(caret);
  if (offset) word_props_.baseline_offset = *offset;
  // False says that the engine found no baseline at the caret. The click has moved the caret all
  // the same.
  return offset.has_value();
}

// As the "th" of a date, also where its size or height is unusual.
static bool IsSmallOffTheBaseline(const CJXQPVT_WordProps& letter, const CJXQPVT_WordProps& beside) {
  constexpr float kSmall = 0.85f, kOff = 0.1f;  // in font sizes of the text beside it
  // Both conditions must hold. Beside text of 12, a letter of 8 that is raised by 4 passes, as 8 <
  // 10.2 and 4 > 1.2. A letter of 11 is too large, and one of 8 that is raised by 1 is too close
  // to the line.
  return letter.font_size < kSmall * beside.font_size &&
         std::abs(letter.baseline_offset - beside.baseline_offset) > kOff * beside.font_size;
}

void Section::TypeAt(const Place& caret) {
  // Comes first because the deleted look is measured against this neighbour and takes its spacing
  // from it. Without a remembered deletion at the caret, it is also the final result.
  TypeAsBefore(editors::ModelForTyping(edit_, caret));
  std::optional<CJXQPVT_WordProps> deleted = GetDeletedLook(caret);
  if (!deleted) return;
  // What kept the deleted letters in their places is of no use to others, unless they were raised or lowered.
  if (!IsSmallOffTheBaseline(*deleted, word_props_)) deleted->baseline_offset = word_props_.baseline_offset;
  deleted->char_space = word_props_.char_space;
  deleted->extra_advance = word_props_.extra_advance;
  word_props_ = *deleted;
}

void Section::TypeAsSelected() {
  if (const std::optional<CJXQPVT_WordProps> look = editors::PropsOfSelection(edit_)) word_props_ = *look;
}

void Section::TypeAsBefore(const Place& place) {
  const std::optional<CJXQPVT_WordProps> props = editors::PropsBefore(edit_, place);
  if (!props) return;
  // Size and font are saved before the neighbour's properties overwrite them; both may be put back
  // below.
  const float size = word_props_.font_size;
  const int font = word_props_.font_index;
  word_props_ = *props;
  const CJXQPVT_Word word = *edit_.GetWordAt(place);
  const bool is_bullet = word.props.HasStyle(pdf::word_style::kListLabel);  // these have a font of their own
  if (is_bullet) word_props_.font_index = font;
  const bool is_blank = word.character == u' ';
  // Only a blank with a size unlike the present one needs more care. A text that consists of
  // nothing but this blank keeps the blank's size.
  if (!is_blank || edit_.GetTotalWords() == 1 || size <= 0 || size == props->font_size) return;
  // A blank that joins two lines is smaller than their text.
  const auto before =
      place.word > 0 ? edit_.GetWordAt({place.section, place.line, place.word - 1}) : std::nullopt;
  word_props_.font_size = before ? std::max(props->font_size, before->props.font_size) : size;
}

bool Section::OnLButtonDblClk(CJXQ_PointF point, pdf::EventFlags /*keys*/) {
  return edit_.SelectWordAtPoint(point);
}

bool Section::OnLButtonTripleClk(CJXQ_PointF point, pdf::EventFlags /*keys*/) {
  edit_.SelectSectionAtPoint(point);
  return edit_.IsSelected();
}

void Section::OnMouseMove(CJXQ_PointF point, pdf::EventFlags /*keys*/, bool is_dragging_box,
                          bool is_button_down) {
  if (is_button_down && !is_dragging_box) edit_.ExtendSelectionToPoint(point);
}

// ---- Keys that type nothing ----

// An accent that is a glyph of its own goes with its letter. `begin` is the caret's index before both.
void Section::SelectAccentedLetter(int begin) {
  // Index n is the caret position behind the nth word, so the two words behind `begin` are begin +
  // 1 and begin + 2. Backspace passes the caret index minus 2, which is negative near the start of
  // the text; nothing is selected then.
  const std::optional<CJXQPVT_Word> first = edit_.GetWordAt(edit_.WordIndexToWordPlace(begin + 1)),
                                    second = edit_.GetWordAt(edit_.WordIndexToWordPlace(begin + 2));
  if (begin >= 0 && first && second && first->place.section == second->place.section &&
      editors::AreOneLetter(*first, *second))
    edit_.SetSelByIndex(begin, begin + 2);
}

bool Section::OnDeleteKey() {
  EndComposition(/*clear_composing=*/true);
  // An accented letter made of two glyphs becomes a selection, so the branch below removes both in
  // one go.
  if (!edit_.IsSelected()) SelectAccentedLetter(edit_.GetCaretIndex());
  if (edit_.IsSelected()) return DeleteSelection();
  // Passing the gaps can delete something too. The group lets one undo step bring back the gaps
  // and the letter together.
  edit_.BeginGroupUndo();
  PassGaps(editors::FindGapsBehind(edit_, edit_.GetCaretIndex()), /*forward=*/true);
  // The caret index is read again, as PassGaps may have moved the caret. A caret place names the
  // word before it, so the letter to delete is the next one.
  DeleteLetter(edit_.WordIndexToWordPlace(edit_.GetCaretIndex() + 1), &CJXQ_Edit::Delete);
  edit_.EndGroupUndo();
  return true;
}

bool Section::OnBackDeleteKey() {
  EndComposition(/*clear_composing=*/true);
  if (!edit_.IsSelected()) SelectAccentedLetter(edit_.GetCaretIndex() - 2);
  if (edit_.IsSelected()) return DeleteSelection();
  edit_.BeginGroupUndo();
  PassGaps(editors::FindGapsBefore(edit_, edit_.GetCaretIndex()), /*forward=*/false);
  // The word before the caret is the one that goes, so the caret's own place names it. This
  // equality is how DeleteLetter tells Backspace from Delete.
  DeleteLetter(edit_.GetCaretWordPlace(), &CJXQ_Edit::Backspace);
  edit_.EndGroupUndo();
  return true;
}

// A letter leaves its gaps to the next one that is typed there. Once its neighbour goes as well, so does the
// gap between the two.
void Section::PassGaps(const editors::GapRange& gaps, bool forward) {
  if (gaps.IsEmpty()) return;
  // Looks on the far side of the caret. Gaps there as well mean that the letter which stood
  // between the two is gone already.
  const bool was_letter_deleted =
      !(forward ? editors::FindGapsBefore(edit_, gaps.begin) : editors::FindGapsBehind(edit_, gaps.end))
           .IsEmpty();
  // Take a, gap, b, gap, c with b deleted, and the caret between the gaps. Another Delete finds
  // gaps on both sides, clears the one before c, and then c goes. With a gap on one side only, the
  // caret steps over it and the gap stays for the next letter.
  if (was_letter_deleted) {
    edit_.SetSelByIndex(gaps.begin, gaps.end);
    edit_.Clear();
  } else {
    edit_.SetCaretByIndex(forward ? gaps.end : gaps.begin);
  }
}

// Signs and raised numbers don't tell how words look.
bool Section::DeleteLetter(const Place& place, bool (CJXQ_Edit::*remove)()) {
  using enum base::MajorClass;
  const std::optional<CJXQPVT_Word> letter = edit_.GetWordAt(place);
  const base::MajorClass kind = letter ? base::MajorClassOf(letter->code_point) : Other;
  // Only a letter or a digit of normal script changes the remembered look. A missing word counts
  // as Other and leaves the look alone.
  const bool tells =
      (kind == Letter || kind == Number) && letter->props.script_kind == pdf::ScriptKind::Normal;
  const Place caret = edit_.GetCaretWordPlace();
  std::optional<CJXQPVT_WordProps> look = GetDeletedLook(caret);
  // Read before the removal, while the letter is still there. Backspace renews the look with each
  // letter, so the leftmost one decides in the end; Delete keeps the look of the first letter it
  // removed, as what is typed goes in its place.
  if (tells && (!look || place == caret)) look = editors::PropsBefore(edit_, place);
  return DeleteWithLook(look, remove);
}

// The end of a line parts two words as a blank does. Lines that are joined get one.
bool Section::DeleteKeepingBlank(bool (CJXQ_Edit::*remove)()) {
  CJXQPDF_VariableText& text = edit_.GetVariableText();
  const Place old = edit_.GetCaretWordPlace();
  const int old_count = edit_.GetSectionCount();
  // Has to be asked before the text changes. A caret before the first word has a negative word
  // index, and Backspace there joins its own paragraph to the one above. From elsewhere, Delete
  // joins the following one, hence the next index.
  const bool is_line_of_page =
      !edit_.IsSelected() && text.IsLineOfPage(old.word < 0 ? old.section : old.section + 1);
  edit_.BeginGroupUndo();
  const bool done = (edit_.*remove)();
  const Place caret = edit_.GetCaretWordPlace();
  const std::u16string above = text.GetText({edit_.GetSectionBeginPlace(caret), caret});
  const std::u16string below = text.GetText({caret, edit_.GetSectionEndPlace(caret)});
  const std::optional<CJXQPVT_WordProps> look = editors::PropsBefore(edit_, caret);
  // A blank is added only if exactly one paragraph break has gone, text follows that doesn't begin
  // with a blank, and the text above asks for one. Where the following paragraph was empty, there
  // is nothing to part.
  if (done && is_line_of_page && edit_.GetSectionCount() + 1 == old_count && look && !below.empty() &&
      below[0] != u' ' && editors::StandsForBlank(above)) {
    CJXQPVT_WordProps props = editors::TypingProps(*look);
    InsertTextAsWords(u" ", props);
    // After Delete at the end of "one", the caret returns before the new blank: "one| two". After
    // Backspace at the start of "two", it stays behind it: "one |two".
    if (old.word >= 0) edit_.SetCaretByIndex(edit_.WordPlaceToWordIndex(caret));
  }
  edit_.EndGroupUndo();
  return done;
}

bool Section::DeleteWithLook(const std::optional<CJXQPVT_WordProps>& look, bool (CJXQ_Edit::*remove)()) {
  if (!DeleteKeepingBlank(remove)) return false;
  // A look from an earlier deletion no longer fits the changed text, also when no new one replaces
  // it.
  deleted_look_.reset();
  if (!look || edit_.GetTotalWords() <= 0) return true;
  deleted_look_ = {edit_.GetCaretIndex(), edit_.GetTotalWords(), *look};
  // Caret reports during the removal came before the look was stored, so the typing look is worked
  // out once more.
  TypeAt(edit_.GetCaretWordPlace());
  return true;
}

// The look holds only while caret and length both match. Stored at index 4 with 9 words left, it
// is found again after the caret has gone elsewhere and come back, but not once a letter has been
// typed, which makes 10.
std::optional<CJXQPVT_WordProps> Section::GetDeletedLook(const Place& place) const {
  const bool is_here = deleted_look_ && deleted_look_->index == edit_.WordPlaceToWordIndex(place) &&
                       deleted_look_->words_left == edit_.GetTotalWords();
  return is_here ? std::optional(deleted_look_->props) : std::nullopt;
}

// True means that the key was one of the four arrows, not that the caret could move.
bool Section::OnArrowKey(int key, pdf::EventFlags keys) {
  const bool shift = HasShift(keys);
  switch (key) {
    case pdf::key::kLeft:
      edit_.MoveLeft(shift);
      return true;
    case pdf::key::kUp:
      edit_.MoveUp(shift);
      return true;
    case pdf::key::kRight:
      edit_.MoveRight(shift);
      return true;
    case pdf::key::kDown:
      edit_.MoveDown(shift);
      return true;
    default:
      return false;
  }
}

bool Section::OnHomeKey(pdf::EventFlags keys) {
  edit_.MoveHome(HasShift(keys), HasControl(keys));
  return true;
}

bool Section::OnEndKey(pdf::EventFlags keys) {
  edit_.MoveEnd(HasShift(keys), HasControl(keys), [&](const CJXQ_FloatRect& gap) { return IsFilled(gap); });
  return true;
}

// ---- Selection and caret ----

void Section::SetFocus(bool on) {
  // Set first, because OnCaret shows the caret only with the focus.
  has_focus_ = on;
  FindCompanions();  // without the focus, the frame may be dragged
  if (on) {
    EndBeforeNeighbours();
    StayOnPage();
    // Read after the two calls above, which may lay out the text anew and so move the line. The
    // caret is then reported by hand, as gaining the focus moves nothing in the engine.
    const CJXQ_Edit::CaretLine line = edit_.GetCaretLine();
    OnCaret(!edit_.IsSelected(), line.head, line.foot, edit_.GetCaretWordPlace());
  } else {
    // From there a click with Shift goes on.
    if (const Place begin = edit_.GetSelectionBegin(); edit_.IsSelected()) edit_.SetSel(begin, begin);
    // With the caret marked invisible, the next report with the focus counts as a move and reaches
    // the host even at the same place.
    caret_ = {};
  }
}

bool Section::SelectAll() {
  edit_.SelectAll();
  return true;
}
bool Section::SelectNone() {
  edit_.SelectNone();
  return true;
}
bool Section::DeleteSelection() {
  // Where the selection yields no look, the present typing look is remembered. The method returns
  // true also when nothing was selected.
  if (edit_.IsSelected())
    DeleteWithLook(editors::PropsOfSelection(edit_).value_or(word_props_), &CJXQ_Edit::Clear);
  return true;
}

SelectionKind Section::GetSelectionState() const {
  if (!edit_.IsSelected()) return SelectionKind::None;
  const CJXQPVT_WordRange selection = edit_.GetSelectWordRange(), whole = edit_.GetWholeWordRange();
  // Tested before the lines are compared, so a text of one line that is selected entirely counts
  // as the whole text.
  if (selection == whole) return SelectionKind::WholeText;
  const bool is_in_one_line =
      selection.begin.section == selection.end.section && selection.begin.line == selection.end.line;
  return is_in_one_line ? SelectionKind::InOneLine : SelectionKind::SeveralLines;
}

bool Section::IsSingleLine() const {
  const Place caret = edit_.GetCaretWordPlace();
  return caret.section == 0 && edit_.GetSectionEndPlace(caret).line == 0;
}

CJXQ_FloatRect Section::GetCaretRect() const {
  CJXQ_FloatRect rect{caret_.head.x, caret_.foot.x, caret_.foot.y, caret_.head.y};
  rect.Normalize();
  // Moved down by its own height, it is the area right below the caret: a caret from 8 to 20 gives
  // a rectangle from -4 to 8.
  rect.Translate(0, -rect.Height());
  return rect;
}

std::vector<CJXQ_PointF> Section::GetCaretPoints() const {
  if (HasFlag(section_flag::kBoxSelected) || !caret_.visible) return {};
  return {caret_.head, caret_.foot};
}

void Section::OnCaret(bool is_visible, CJXQ_PointF head, CJXQ_PointF foot, const Place& place) {
  constexpr float kNoHeight = 1e-5f, kMuchRoom = 2.1f, kUsualHeight = 12;
  const bool was_visible = caret_.visible;
  const editors::CaretState before = caret_;
  const float height = head.y - foot.y;
  if (edit_.GetTotalWords() <= 0) {  // the caret fills an empty box
    const bool has_no_height = word_props_.font_index < 0 && std::abs(height) < kNoHeight;
    // In an empty box 30 high, a caret of 12 leaves 18, more than 2.1, and is stretched to 28,
    // from 1 below the top to 1 above the bottom. Such a caret leaves 2 and is not replaced again.
    // One that is taller than the box shrinks to it.
    if (has_no_height || rect_.Height() - height > kMuchRoom || height > rect_.Height()) {
      head = {rect_.left, rect_.top - 1};
      foot = {rect_.left, rect_.bottom + 1};
    }
  } else if (!composing_) {
    TypeAt(place);
  }
  if (const auto offset = edit_.GetBaselineOffset(editors::ModelForTyping(edit_, place)))
    word_props_.baseline_offset = *offset;
  // A caret without height could not be seen, so its foot goes 12 below the head.
  if (std::abs(head.y - foot.y) < kNoHeight) foot.y = head.y - kUsualHeight;

  // The typing look above is brought up to date even without a page; only the caret on the page
  // needs one.
  if (!GetPDFPage()) return;
  const editors::TurnedBox box = GetTurnedBox();
  caret_ = {is_visible && has_focus_, box.ToPage().Transform(head), box.ToPage().Transform(foot)};
  // Becoming visible counts as a move. Otherwise the host hears only of a changed position, not of
  // each repeated report.
  const bool has_moved = caret_.head != before.head || caret_.foot != before.foot || !was_visible;
  if (!caret_.visible || !has_moved || !environment_) return;
  ReportCaret();
  const CJXQ_FloatRect caret = BoundingRectOfPoints(std::array{caret_.head, caret_.foot});
  // The host is asked to show the caret only where it lies wholly inside the page box.
  if (GetPDFPage()->GetBBox().ContainsRect(caret))
    environment_->GetHost().HostShowRect(page_view_->PageViewGetPageIndex(), caret);
}

// ---- Searching ----

std::vector<pdf::TextMatch> Section::FindAll(std::u16string_view text, int options) {
  return edit_.FindAll(text, options);
}

bool Section::FindTextInRect(Place& start, CJXQ_FloatRect area, std::u16string_view text,
                             std::u16string_view replacement, int options, CJXQ_Edit_GroupUndoItem* group) {
  area.Normalize();
  // One unit more on each side, so that rounding doesn't exclude a match at the edge of the area.
  area.Inflate(1, 1);
  const std::optional<pdf::TextMatch> match = edit_.FindNext(start, area, text, options);
  if (!match || !ReplaceMatch(match->begin, match->end, replacement, group)) return false;
  // The replacement is the selection now, and the search goes on behind it. Otherwise replacing
  // "a" with "aa" again and again would find its own result. On failure `start` stays as it was.
  start = edit_.GetSelectWordRange().end;
  return true;
}

// ---- Changes ----

void Section::NotifyChanged() {
  // Text that is still being composed is no change yet. The page is marked as edited only for text
  // of its own, not for a note, which has an annotation.
  if (composing_) return;
  modified_ = true;
  if (CJXQPDF_Page* const page = GetPDFPage(); page && !GetAnnot())
    page->SetKindEdited(pdf::EditedKind::Text, true);
}

void Section::MarkDeleted() {
  SetFlag(section_flag::kDeleted, true);
  NotifyChanged();
}

void Section::SetObjectPosition(int position, bool initial) {
  if (!initial) RememberOpening();
  // The mark stays even if a later call restores the old position; ClearModified resets it.
  if (!initial && position != object_position_) position_changed_ = true;
  object_position_ = position;
}

void Section::CountEdit(editors::EditCount kind, int amount) {
  if (controller_) controller_->CountEdit(kind, amount);
  if (observer_) observer_->CountEdit(kind, amount);
}

void Section::CountBetween(editors::EditCount kind, const Place& a, const Place& b, int least) {
  // The count is the distance between two caret places: from index 3 to 8 it is 5. Delete leaves
  // the caret where it was, a distance of 0, and therefore asks for at least 1.
  CountEdit(kind, std::max(std::abs(edit_.WordPlaceToWordIndex(a) - edit_.WordPlaceToWordIndex(b)), least));
}

void Section::NoteRemoval() {
  if (edit_.GetTotalWords() > 0) return;
  SetFlag(section_flag::kEmpty, true);
  // An emptied text has no letter to take a size from, so the engine gets the size of what would
  // be typed next.
  if (word_props_.font_size > 0) edit_.SetFontSize(word_props_.font_size);
}

void Section::OnInsertWord(const Place& caret, const Place& old_caret) { OnInsertText(caret, old_caret); }
void Section::OnInsertText(const Place& caret, const Place& old_caret) {
  NotifyChanged();
  SetFlag(section_flag::kEmpty, false);
  CountBetween(editors::EditCount::Inserted, caret, old_caret);
}
void Section::OnInsertReturn(const Place& caret, const Place& old_caret) {
  NotifyChanged();
  CountBetween(editors::EditCount::Inserted, caret, old_caret);
}
void Section::OnBackspace(const Place& caret, const Place& old_caret) { OnClear(caret, old_caret); }
void Section::OnClear(const Place& begin, const Place& end) {
  NotifyChanged();
  NoteRemoval();
  CountBetween(editors::EditCount::Deleted, begin, end);
}
void Section::OnDelete(const Place& caret, const Place& old_caret) {
  NotifyChanged();
  NoteRemoval();
  CountBetween(editors::EditCount::Deleted, caret, old_caret, /*least=*/1);
}
void Section::OnSetText(const Place& /*caret*/, const Place& /*old_caret*/) {
  // Filling in a text is not reported as a change, unlike the other callbacks; the section just
  // stops being empty.
  SetFlag(section_flag::kEmpty, false);
}
void Section::OnReplaceRange(const Place& begin, const Place& end) {
  NotifyChanged();
  SetFlag(section_flag::kEmpty, false);
  CountBetween(editors::EditCount::Replaced, begin, end);
}

void Section::OnAddUndo(IJXQ_Edit_UndoItem& /*item*/) {
  // Counted even if neither an observer nor a controller is there to record the step. An observer
  // takes precedence over the section's own record.
  ++undo_steps_;
  if (observer_) {
    observer_->RecordUndo(*this);
  } else if (environment_ && controller_) {
    RecordSectionUndo(*environment_, std::make_unique<CSectionEditUndoAction>(*this));
  }
  // Comes after the recording, because what is pushed away on the page is shared with the undo
  // item of this step.
  MakeRoomBelow();
}

CJXQ_FloatRect Section::GetPageRect() {
  if (observer_) return observer_->GetBoundsRect(*this);
  if (!GetPDFPage()) return {};
  // The box is turned about its centre by the rotation of the view. One of 600 by 800 from the
  // origin, turned by 90 degrees, reaches from -100 to 700 across and from 100 to 700 upwards.
  const CJXQ_FloatRect& box = GetPDFPage()->GetBBox();
  return MakeRectCenterRotationMatrix(box, page_view_->PageViewGetRotationDegrees(), /*reverse=*/true)
      .TransformRect(box);
}

// Returns what stands on a page beside a text. Some programs draw "5" and "." by themselves.
static std::vector<std::u16string> FindTexts(const CJXQPDF_Page& page, const CJXQ_Matrix& from_page,
                                             const std::vector<CJXQPDF_PageObject*>& own) {
  constexpr float kNear = 0.5f;  // in heights
  std::vector<std::u16string> texts;
  CJXQ_FloatRect last;
  for (const editors::PlacedObject& placed : editors::ContentOf(page)) {
    if (!placed.object->IsText() || std::ranges::find(own, placed.object) != own.end()) continue;
    const std::u16string letters(std::u16string_view(placed.object->AsText()->GetUnicodeText()));
    const CJXQ_FloatRect box = placed.GetBoxIn(from_page);
    // Goes on with the last text if both overlap in height and the new one starts within half a
    // height of where the last ended, 5 units at a height of 10. Only texts that follow each other
    // in the page's order, leaving out the section's own, are joined.
    const bool goes_on = !last.IsEmpty() && box.bottom < last.top && box.top > last.bottom &&
                         std::abs(box.left - last.right) < kNear * last.Height();
    if (!goes_on) texts.emplace_back();
    // Blanks are cut off while the joined text is still empty, so that a label stands at its very
    // beginning. A piece of blanks alone adds nothing there.
    texts.back() += texts.back().empty()
                        ? letters.substr(std::min(letters.find_first_not_of(u' '), letters.size()))
                        : letters;
    last = box;
  }
  return texts;
}

// Another column, or the text behind a picture, may go on with the next number. A list of its own has the one
// before, too. But there is one section "2.6": elsewhere, a running header repeats it.
bool Section::ListGoesOnElsewhere(std::u16string_view next, std::u16string_view label) {
  CJXQPDF_Page* const page = GetPDFPage();
  if (!page || GetAnnot()) return false;
  const std::vector<CJXQPDF_PageObject*> own = loan_.GetAll();
  // Dots at the end don't count: "3." becomes "3", a plain item, while "2.6." becomes "2.6", which
  // still has a dot inside and is a section number.
  const std::u16string_view number = label.substr(0, label.find_last_not_of(u'.') + 1);
  const bool is_section = number.find(u'.') != number.npos;
  int other_lists = 0;
  for (const std::u16string_view letters : FindTexts(*page, GetTurnedBox().FromPage(), own)) {
    const auto begins_with = [&](std::u16string_view start) {
      // The number of a drawn bullet stands alone, unlike that of the page in "4 / 12".
      if (std::ranges::all_of(start, IsNumberChar)) return letters == start;
      if (!letters.starts_with(start)) return false;
      // "2.5.1" is no item "2.5".
      std::u16string_view rest = letters.substr(start.size());
      if (rest.starts_with(u'.')) rest.remove_prefix(1);
      return rest.empty() || !IsNumberChar(rest[0]);
    };
    if (!is_section && begins_with(label)) ++other_lists;
    // Each other list with our label has a claim to one following number. Beside our "3.", a lone
    // "4." brings the count to -1 and the list goes on there; "3." and then "4." bring it to 1 and
    // back to 0, a list of its own. The order on the page matters, and the count drops only on a
    // match.
    if (begins_with(next) && --other_lists < 0) return true;
  }
  return false;
}

bool Section::StandsAmongOtherNumbers(std::u16string_view label) {
  CJXQPDF_Page* const page = GetPDFPage();
  if (!page || GetAnnot()) return false;
  const std::u16string_view own = pdf::WithoutSpareDot(label);
  const std::u16string form = pdf::LabelForm(own);
  std::u16string next;
  bool has_others = false;
  for (const std::u16string_view letters : FindTexts(*page, GetTurnedBox().FromPage(), loan_.GetAll())) {
    const std::u16string_view number =
        pdf::WithoutSpareDot(letters.substr(0, letters.find_first_not_of(u"0123456789.()")));
    if (number == own || pdf::LabelForm(number) != form) continue;  // a running header repeats a section's
    // Two consecutive numbers elsewhere, or one that comes right before ours, speak for a real
    // list. For "12", finding "7" and "40" gives true; "7" and then "8", or an "11", gives false.
    // Without another number of the same form, the result is false as well.
    if (number == next) return false;
    next = GetNextLabel(number, {});
    if (next == own) return false;
    has_others = true;
  }
  return has_others;
}

void Section::OnInvalidateRect(const CJXQ_FloatRect& rect) {
  // A selection covers the blanks at the ends of lines, too, which `rect` leaves out.
  CJXQ_FloatRect area = rect, selected;
  if (edit_.IsSelected()) {
    for (const CJXQ_FloatRect& word : pdf::GetSelectionRects(
             edit_.GetVariableText(), edit_.GetSelectWordRange(), edit_.TextToEditPoint({})))
      selected.UnionNonEmpty(word);
  }
  // The selection painted last time is repainted as well, or its colour would remain where words
  // are no longer selected. The present one is stored for the next call.
  area.UnionNonEmpty(std::exchange(repainted_selection_, selected));
  area.UnionNonEmpty(selected);
  RepaintPageArea(page_view_, area, angle_);
}

void Section::OnContentChange(CJXQ_FloatRect content, const CJXQ_FloatRect& dirty) {
  constexpr float kNoWidth = 0.0001f, kLeastWidth = 0.1f, kRounded = 1;
  const int text_angle = edit_.GetTextAngle();  // in whole degrees
  // The remainder compares the angles around the circle, so 0 and 359.6 differ by 0.4 and count as
  // equal. One degree is allowed because the engine reports whole degrees. A negative text angle
  // leaves the section's angle alone.
  const bool is_turned =
      text_angle >= 0 && std::abs(std::remainder(static_cast<float>(text_angle) - angle_, 360.0f)) > kRounded;
  CJXQ_FloatRect area = dirty;
  area.UnionNonEmpty(rect_);
  // The first report only makes the frame follow the text: the rectangle is taken as it comes, and
  // the angle is kept.
  if (!HasFlag(section_flag::kFollowsText)) {
    if (!is_turned) RepaintPageArea(page_view_, area, angle_);
    SetFlag(section_flag::kFollowsText, true);
    rect_ = content;
    return;
  }
  // Set before the repaint below, which uses the angle.
  if (is_turned) angle_ = static_cast<float>(text_angle);
  if (content != rect_) RepaintPageArea(page_view_, area, angle_);
  if (content.Width() < kNoWidth) {
    // Content without width gets 0.1, so that the frame can still be seen. It grows to the right
    // where its left edge is that of the engine's content, as from 50 to 50.1, and to the left
    // otherwise.
    if (std::abs(content.left - edit_.GetContentRect().left) < kNoWidth) {
      content.right += kLeastWidth;
    } else {
      content.left -= kLeastWidth;
    }
  }
  rect_ = content;
}

// ---- The objects that it stands for ----

void Section::SetSourceSection(TextBoxBlock section) {
  // The generated objects show the text as laid out until now, so they go before another layout
  // takes its place.
  DestroyGeneratedObjects();
  source_section_ = std::move(section);
}

void Section::AddReplacedObjects(std::span<CJXQPDF_PageObject* const> objects) {
  // Without a page nothing is borrowed, and the objects stay where they are.
  if (CJXQPDF_Page* const page = GetPDFPage()) loan_.Take(*page, objects);
}
