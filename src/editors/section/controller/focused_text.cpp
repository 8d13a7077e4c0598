// The text of the focused section: its caret, its selection and its characters.

#include <set>

#include "editors/clipboard/words_html.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/controller/text_picking.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/sdk/page_view.h"

using Controller = CJXQPDF_PageSectionEditCtrl;

namespace {

// Keeps the order of the stretches, so that GetSelectionRects can return levels that match the
// rectangles by position.
std::vector<CJXQ_FloatRect> RectsOf(const std::vector<editors::TextStretch>& stretches) {
  std::vector<CJXQ_FloatRect> rects;
  rects.reserve(stretches.size());
  for (const editors::TextStretch& stretch : stretches) rects.push_back(stretch.rect);
  return rects;
}

}  // namespace

// Gives the focused section only if it lies on this page, and null for a null page. It takes no
// lock itself; a caller that needs one holds it already.
Controller::Section* Controller::FocusOn(const Page* page) const {
  return page && focus_ && focus_->GetPageView() == page ? focus_ : nullptr;
}

std::u16string Controller::GetSelectedText() {
  const std::lock_guard lock(GetLock());
  // The returned string is built before the lock is released, so the caller owns its text whatever
  // happens to the section afterwards.
  return focus_ ? std::u16string(focus_->GetSelectedText()) : std::u16string();
}

std::optional<std::u16string> Controller::GetFocusHtml(Page* /*page*/) {
  const std::lock_guard lock(GetLock());
  if (!focus_) return {};
  return editors::GetWordsHtml(focus_->GetWords(/*selected_only=*/false), fonts_);
}

bool Controller::GetTextFormat(CJXQPDF_SectionTextFormat& format) {
  const std::lock_guard lock(GetLock());
  return focus_ && focus_->GetTextFormat(format);
}

std::optional<Controller::Rect> Controller::GetCaretRect(Page* page) {
  const std::lock_guard lock(GetLock());
  const Section* section = FocusOn(page);
  if (!section) return {};
  // An empty rectangle means that the box is selected as a whole and shows no caret, while no
  // value means that the page has no focused section. Callers have to tell the two apart.
  return section->HasFlag(editors::section_flag::kBoxSelected) ? Rect{} : section->GetCaretRect();
}

std::vector<Controller::Point> Controller::GetFocusCaretPoints(Page* page) {
  const std::lock_guard lock(GetLock());
  const Section* section = FocusOn(page);
  return section ? section->GetCaretPoints() : std::vector<Point>();
}

int Controller::GetCharIndexAtPoint(Page* /*page*/, Point point) {
  if (!focus_) return -1;
  const CJXQ_Edit& edit = focus_->GetEdit();
  // The result is a word index, the same numbering that GetRangeText and GetCharRect turn back
  // into a place. Without a focus it is -1, which must not be passed on to them as an index.
  return edit.WordPlaceToWordIndex(edit.SearchWordPlace(point));
}

std::u16string Controller::GetRangeText(Page* /*page*/, int start, int end) {
  if (!focus_) return {};
  const CJXQ_Edit& edit = focus_->GetEdit();
  CJXQPVT_WordRange range;
  range.Set(edit.WordIndexToWordPlace(start), edit.WordIndexToWordPlace(end));
  return std::u16string(edit.GetRangeText(range));
}

Controller::Rect Controller::GetCharRect(Page* /*page*/, int index) {
  return focus_ ? focus_->GetEdit().GetWordRect(focus_->GetEdit().WordIndexToWordPlace(index)) : Rect{};
}

bool Controller::IsFocusSingleLine() {
  const std::lock_guard lock(GetLock());
  return focus_ && focus_->IsSingleLine();
}

editors::SelectionKind Controller::GetFocusSelectionKind(Page* page) {
  const Section* section = FocusOn(page);
  return section ? section->GetSelectionState() : editors::SelectionKind::None;
}

int Controller::GetFocusParagraphCount() { return focus_ ? focus_->GetSectionCount() : 0; }
// A negative total is reported as 0, so callers can use the count as a size.
int Controller::GetFocusWordCount() { return focus_ ? std::max(focus_->GetTotalWords(), 0) : 0; }

// ---- Caret and selection, by index ----

std::optional<int> Controller::GetCaretIndex() {
  if (!focus_) return {};
  return focus_->GetEdit().GetCaretIndex();
}

bool Controller::SetCaretIndex(int index) {
  if (!focus_) return false;
  // The index goes to the edit as it is; true says only that there was a section to receive it,
  // not that the caret moved.
  focus_->GetEdit().SetCaretByIndex(index);
  return true;
}

void Controller::SetSelection(Page* page, int start, int end) {
  Section* section = FocusOn(page);
  if (!section) return;
  section->GetEdit().SetSelByIndex(start, end);
  // The edit is changed directly, so the section is repainted here to show the new selection.
  RepaintSection(*section);
}

std::optional<Controller::WordSpan> Controller::GetSelection(Page* page) {
  if (!page || !focus_) return {};
  const CJXQ_Edit::IndexRange selection = focus_->GetEdit().GetSel();
  // The edit may hold the ends in either order, so they are sorted: a selection from 9 back to 4
  // comes out as 4 to 9.
  return WordSpan{std::min(selection.begin, selection.end), std::max(selection.begin, selection.end)};
}

std::vector<Controller::Rect> Controller::GetSelectionRects(std::vector<int>* levels) {
  if (!focus_) return {};
  const std::vector<editors::TextStretch> stretches = editors::StretchesOfSelection(focus_->GetEdit());
  if (levels) {
    // Adds 1 for a right-to-left stretch and 0 for another. The vector is not cleared first, so
    // the levels line up with the rectangles only if the caller passes it empty.
    for (const editors::TextStretch& stretch : stretches) levels->push_back(stretch.right_to_left);
  }
  return RectsOf(stretches);
}

std::vector<Controller::Rect> Controller::GetTextRects() {
  return focus_ ? RectsOf(editors::StretchesOfText(focus_->GetEdit())) : std::vector<Rect>();
}

std::optional<Controller::WordSpan> Controller::GetWordAtPoint(Page* /*page*/, Point point) {
  if (!focus_) return {};
  // Word search works on the upright text, so the point is first turned back by way of the
  // section.
  const auto span = editors::WordAtPoint(focus_->GetEdit(), UprightPoint(*focus_, point));
  if (!span) return {};
  return WordSpan{span->first, span->last};
}

// ---- Fonts ----

std::vector<std::u16string> Controller::GetFontNames() {
  if (!focus_) return {};
  // Many words share a font, so the indices are gathered first and each font is looked up once.
  std::set<int> indices;
  for (const CJXQPVT_Word& word : focus_->GetWords(/*selected_only=*/false)) indices.insert(word.font_index);
  // Different indices can lead to the same display name; the set drops such repeats and returns
  // the names sorted. An index without a font is left out.
  std::set<std::u16string> names;
  for (const int index : indices) {
    if (const pdf::FontPtr font = fonts_.GetFontByIndex(index)) {
      names.insert(std::u16string(font->GetDisplayFontName()));
    }
  }
  return {names.begin(), names.end()};
}
