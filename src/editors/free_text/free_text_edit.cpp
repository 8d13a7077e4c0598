/*
 * Keeps the text editor of a free-text note and its PDF annotation in step. Three rectangles
 * matter: the plate, in which text is laid out; the frame, which is the plate or the content plus
 * insets_; and, for a callout, the outer Rect that also takes in the line. SetBox derives the
 * plate from a given box, SetBoxAroundText derives the margins from text that already stands, and
 * OnContentRect lets the frame follow while someone types. Edits set is_stale_, and CommitToAnnot
 * writes the note back unless it is deleted. MarkDeleted takes the annotation off the page
 * together with its replies and pop-ups, and RestoreAnnot brings them back in reverse order.
 */
#include "editors/free_text/free_text_edit.h"

#include <algorithm>
#include <cmath>

#include "editors/section/controller/section_controller.h"
#include "editors/section/page_content.h"
#include "editors/section/room_beside.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/free_text/free_text_appearance.h"
#include "pdf/annot/free_text_entries.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/edit_iterator.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/text_styles.h"

using Note = CJXQPDF_FreetextEdit;
using Base = CJXQPDF_PageSectionEdit;
namespace section_flag = editors::section_flag;

namespace {

// Margins that differ by less than half a unit count as equal, so rounding in a file does not
// change how a box is treated.
constexpr float kSamePlace = 0.5f;

// Points go through matrices on their way to the page and back, so an exact comparison would
// report changes that are mere rounding.
bool IsSamePoint(CJXQ_PointF a, CJXQ_PointF b) {
  constexpr float kSame = 0.001f;
  return std::abs(a.x - b.x) < kSame && std::abs(a.y - b.y) < kSame;
}

// Returns the page in the axes of the text.
CJXQ_FloatRect PageAround(const Note& note) {
  return note.GetTurnedBox().FromPage().TransformRect(note.GetPDFPage()->GetBBox());
}

// Returns whether the page has something in line with the first line of `text` that ends before `right` or
// begins behind the text's left side.
bool HasContentInLine(const Note& note, const CJXQ_FloatRect& text, float right) {
  const CJXQ_Matrix from_page = note.GetTurnedBox().FromPage();
  // The middle of the first line: with a top at 700 and a font size of 12, y is 694, and an object
  // from 690 to 702 is in line.
  const float y = text.top - note.GetEdit().GetFontSize() / 2;
  const auto is_beside = [&](const editors::PlacedObject& placed) {
    const CJXQ_FloatRect box = placed.GetBoxIn(from_page);
    // With text.left and `right` both at 100, a label from 40 to 90 counts, and so does a column
    // from 300 to 400. A panel from 50 to 500 does not, since it starts before the text and ends
    // after it.
    return box.bottom < y && y < box.top && (box.right < right || text.left < box.left);
  };
  // The objects exist only once the page has been parsed, so this comes before ContentOf.
  note.GetPDFPage()->ParseContent();
  return std::ranges::any_of(editors::ContentOf(*note.GetPDFPage()), is_beside);
}

}  // namespace

// The address is the key, and it is unique within the process; the value stored there has no
// meaning.
const void* GetFillInMarkerKey() {
  static constexpr char kKey = 0;
  return &kKey;
}

bool Note::IsCallout() const { return AnnotIsFreeTextCallout(*shared_annot_); }
// What is neither a text box nor a callout by its annotation still is not a typewriter note if its
// colours give it a box. Without colors_ the annotation alone decides.
bool Note::IsTypewriter() const {
  return !AnnotIsFreeTextOrCallout(*shared_annot_) && !(colors_ && colors_->HasBox());
}

// ---- The box ----

// Text beside something has no column: a label of a form, another column, a rule of a cell.
std::optional<CJXQ_FloatRect> Note::FindColumn(const CJXQ_FloatRect& box) {
  // Passing box.left as the limit makes everything that ends to the left of the box count as a
  // neighbour, however far away it is.
  if (!IsTypewriter() || opened_text_ || HasContentInLine(*this, box, box.left)) return std::nullopt;
  return editors::ColumnAround(box, editors::MarginsOf(box, {}, PageAround(*this)));
}

// What has been typed into a box for an answer stays there, unless it was aligned before: then it fills its
// column. Frames and panels around titles are wider than two thirds of that.
std::optional<CJXQ_FloatRect> Note::GetColumn(const CJXQ_FloatRect& box) {
  const std::optional<CJXQ_FloatRect> column = FindColumn(box);
  // Text that was aligned before is recognised by a plate that reaches the right side of the box
  // and a first paragraph that is not left-aligned.
  const bool fills_column = GetEdit().GetPlateRect().right == box.right &&
                            GetEdit().GetSectionAlignment({0, 0, -1}) != pdf::TextAlignment::Left;
  const bool is_answer = column && !fills_column && GetTotalWords() > 0 &&
                         HasContentInLine(*this, box, column->right - column->Width() / 3);
  return is_answer ? std::nullopt : column;
}

// Those that begin at the left margin end at the right one, and others at the edge of the page.
float Note::EndOfTypedLines(const CJXQ_FloatRect& plate) {
  // The comparison is exact: a plate that starts even slightly beside the column's left margin
  // runs on to the edge of the page.
  const std::optional<CJXQ_FloatRect> column = FindColumn(plate);
  return column && column->left == plate.left ? column->right : PageAround(*this).right;
}

void Note::SetBox(const CJXQ_FloatRect& box) {
  const float inset = IsTypewriter() ? 0 : pdf::FreeTextInset(*shared_annot_);
  // Must precede PlateFor, which reads insets_. With an inset of 3, a box from 100 to 230 gives a
  // plate from 103 to 227. A typed line has no insets, so its plate is the box, which the next
  // step may shorten but not lengthen.
  insets_ = {inset, inset, inset, inset};
  CJXQ_FloatRect plate = PlateFor(box);
  if (IsTypewriter()) plate.right = std::min(plate.right, EndOfTypedLines(plate));
  SetPlateRect(plate, /*refresh=*/true);
  // Comes after the plate, because the new width can break the lines differently and so change the
  // content rectangle.
  SetRect(FrameAround(GetContentRect()), /*notify=*/false);
}

// Returns `text`, which begins in `box`, moved out from under the border if that hides letters of it.
CJXQ_FloatRect Note::BesideBorder(CJXQ_FloatRect text, const CJXQ_FloatRect& box) {
  constexpr float kAboveLetters = 0.2f;  // of the font size
  CJXQ_Edit_Iterator words(GetEdit());
  // With no border to hide anything, or no word to be hidden, the text stays where it is.
  if ((colors_ && colors_->border.empty()) || !words.NextWord()) return text;
  // Margins lie within the border, but for those of a callout.
  const CJXQ_FloatRect outer =
      IsCallout() ? box : GetTurnedBox().FromPage().TransformRect(AnnotGetRectFromDict(*shared_annot_));
  const float border = AnnotGetBorderWidth(*shared_annot_), inset = pdf::FreeTextInset(*shared_annot_);
  // Say the outer edge is at 100, the border is 2 wide and the inset 3. Text at 101 lies 1 unit
  // under the border, more than kSamePlace, and moves to 103. At the top more overlap is allowed,
  // 2.4 units for a font size of 12, as letters do not reach the top of their line.
  if (outer.left + border - text.left > kSamePlace ||
      text.top + border - outer.top > kAboveLetters * words.GetWord()->font_size) {
    // The max with zero means that text moves right and down, but not back towards the border. Its
    // size stays the same.
    text.Translate(std::max(outer.left + inset - text.left, 0.0f),
                   -std::max(text.top + inset - outer.top, 0.0f));
  }
  return text;
}

void Note::SetBoxAroundText(const CJXQ_FloatRect& box) {
  // Works the other way round from SetBox: the text keeps its place, and the margins follow from
  // where it stands in the box.
  CJXQ_FloatRect text = GetEdit().GetPlateRect();
  if (IsTypewriter()) {  // its lines may go on, unless they ended before
    // More lines than paragraphs means that at least one was wrapped, so the old right side was a
    // limit. Alignment other than left also depends on that side.
    bool ended_before = GetEdit().GetTotalLines() > GetSectionCount();
    for (int i = 0; i < GetSectionCount(); ++i)
      ended_before |= GetEdit().GetSectionAlignment({i, 0, -1}) != pdf::TextAlignment::Left;
    const float end = ended_before ? box.right : EndOfTypedLines(text);
    SetPlateRect({text.left, std::max(text.right, end), text.bottom, text.top}, /*refresh=*/true);
    return SetRect(FrameAround(GetContentRect()), /*notify=*/false);
  }
  const float border = AnnotGetBorderWidth(*shared_annot_), inset = pdf::FreeTextInset(*shared_annot_);
  text = BesideBorder(text, box);
  // Text that starts outside the box gets a margin of 0 there, not a negative one.
  const float left = std::max(text.left - box.left, 0.0f), top = std::max(box.top - text.top, 0.0f);
  // Text that stands in its box as SetBox places it also keeps its lines, which end before the inset.
  const bool is_inset = std::abs(left - inset) < kSamePlace && std::abs(top - inset) < kSamePlace;
  // If box and text start at 100 and 103 with an inset of 3, and the top matches too, the right
  // margin is 3 as well. Any other text may run up to the border.
  const float right = is_inset ? inset : border;
  // The margins are listed as left, bottom, right, top, unlike rectangles, which put right second.
  insets_ = {left, border, right, top};
  // The text may be typed on to the other edges.
  SetPlateRect({text.left, std::max(text.right, box.right - right),
                std::min(text.bottom, box.bottom + border), text.top},
               /*refresh=*/true);
  SetRect(FrameAround(GetContentRect()), /*notify=*/false);
}

// Takes off the margins that FrameAround puts on, so the two have to change together.
CJXQ_FloatRect Note::PlateFor(const CJXQ_FloatRect& box) const {
  return {box.left + insets_.left, box.right - insets_.right, box.bottom + insets_.bottom,
          box.top - insets_.top};
}

// The plate is the user's choice. A box that text has widened is as large as before once the text has gone.
CJXQ_FloatRect Note::FrameAround(const CJXQ_FloatRect& content) const {
  // For a typed line the frame is just its content. A box starts from the plate and can grow with
  // the text, but does not get narrower than 25 units, or 20 on a page turned sideways. A plate
  // from 103 to 110 thus becomes 103 to 128 before the margins are added.
  constexpr float kLeast = 1, kUsual = 2, kLeastUpright = 25, kLeastTurned = 20;
  CJXQ_FloatRect frame = content;
  if (!IsTypewriter()) {
    frame = GetEdit().GetPlateRect();
    frame.UnionNonEmpty(content);
    const bool is_turned = GetPDFPage() && GetPDFPage()->GetRotation() % 2 != 0;
    frame.right = std::max(frame.right, frame.left + (is_turned ? kLeastTurned : kLeastUpright));
    // The top stays and the bottom gives way, so an empty box has room for one line below its
    // start.
    frame.bottom = std::min(frame.bottom, frame.top - GetEdit().GetFontSize());
  }
  // Empty content would give a rectangle with no extent, which could be neither seen nor hit.
  if (frame.Width() < kLeast) frame.right = frame.left + kUsual;
  if (frame.Height() < kLeast) frame.top = frame.bottom + kUsual;
  return insets_.Around(frame);
}

void Note::OnContentRect(const CJXQ_FloatRect& content) {
  const CJXQ_FloatRect before = GetRect();
  const CJXQ_FloatRect frame = FrameAround(content);
  // Ends here when typing did not change the frame, so that the note is not marked as changed for
  // a mere layout.
  if (frame == before) return;
  SetRect(frame, /*notify=*/false);
  is_stale_ = true;
  // Old and new frame are repainted together; otherwise the old border would stay on screen after
  // the box shrinks.
  CJXQ_FloatRect area = before;
  area.UnionNonEmpty(frame);
  Repaint(area);
}

void Note::Repaint(const CJXQ_FloatRect& area) const {
  constexpr CJXQ_FloatRect kWholePage;
  // The line of a callout reaches beyond `area`, so the empty rectangle is passed, which stands
  // for the whole page.
  RepaintPageArea(GetPageView(), IsCallout() ? kWholePage : area, GetAngle());
}

// ---- The line ----

CalloutGeometry Note::GetCalloutGeometry() const {
  // The results are in the axes of the text, not in page coordinates; SetCalloutGeometry converts
  // them back. Without a line, the three points keep their defaults.
  CalloutGeometry geometry{.text_box = GetRect(), .rotation = GetAngle()};
  const editors::TurnedBox turn = GetTurnedBox();
  geometry.bounds = turn.FromPage().TransformRect(AnnotGetRectFromDict(*shared_annot_));
  const std::vector<CJXQ_PointF> line = AnnotGetCalloutLine(*shared_annot_);
  if (line.empty()) return geometry;
  geometry.arrow = turn.FromPage().Transform(line[0]);
  geometry.knee = turn.FromPage().Transform(line[1]);
  // Taking the last point also serves a line without a knee: with two points, knee and attach are
  // the same.
  geometry.attach = turn.FromPage().Transform(line.back());
  return geometry;
}

void Note::SetCalloutGeometry(const CalloutGeometry& geometry) {
  if (!IsCallout() || !GetPDFPage()) return;
  RememberEntries();
  // Kept once, before the first change overwrites it, as the line to compare with later.
  if (first_line_.empty()) first_line_ = AnnotGetCalloutLine(*shared_annot_);
  const editors::TurnedBox box(geometry.text_box, GetAngle(), *GetPDFPage());
  const std::vector<CJXQ_PointF> line{box.ToPage().Transform(geometry.arrow),
                                      box.ToPage().Transform(geometry.knee),
                                      box.ToPage().Transform(geometry.attach)};
  AnnotSetCalloutLine(*shared_annot_, line[0], line[1], line[2]);
  // The outer rectangle is computed from the line in the annotation, so the new line has to be
  // written first.
  const CJXQ_FloatRect inner = box.OnPage(), outer = ComputeCalloutRect(*shared_annot_, inner);
  shared_annot_->GetDict().SetRectFor("Rect", outer);
  AnnotSetInnerRect(*shared_annot_, outer, inner);
  // Compared with the first line and not the previous one, so dragging the line back to where it
  // was makes this false again.
  is_line_changed_ = first_line_.empty() || !IsSamePoint(line[0], first_line_[0]) ||
                     !IsSamePoint(line[1], first_line_[1]) || !IsSamePoint(line[2], first_line_.back());
  is_stale_ = true;
}

// ---- On the page, and off it ----

void Note::ReportToHost(pdf::AnnotationEvent event) const {
  // The index is looked up on the page, so the annotation has to be there: MarkDeleted reports
  // before taking it off, and RestoreAnnot after putting it back.
  GetEnvironment()->GetHost().OnAnnotationChanged(GetPageView()->PageViewGetPageIndex(),
                                                  GetPageView()->PageViewGetAnnotIndex(annot_), event);
}

void Note::MarkDeleted() {
  Base::MarkDeleted();
  // A second call has to end here, or it would clear the lists that RestoreAnnot needs.
  if (!annot_ || is_off_page_) return;
  RememberEntries();
  CPDFSDK_ViewPage& page = *GetPageView();
  const pdf::EventScope scope;
  companions_.clear();
  closed_windows_.clear();
  const auto add = [&](const CJXQPDF_Dictionary* dictionary) {
    const CJXQPDF_AnnotList* const list = page.GetAnnotList();
    const pdf::AnnotPtr companion = dictionary && list ? list->Find(dictionary) : nullptr;
    // Skips what is not on the page, the note itself, and what has been collected already.
    if (!companion || companion == shared_annot_ || std::ranges::count(companions_, companion) > 0) return;
    companions_.push_back(companion);
    if (companion->GetDict().GetConstStringFor("Subtype") == "Popup" &&
        dictionary->GetBooleanForOr("Open", false)) {
      // Closed while it is off the page; the list remembers which windows were open, so that no
      // others are opened on return.
      companion->GetDict().SetBooleanFor("Open", false);
      closed_windows_.push_back(companion);
    }
  };
  // Replies go with what they answer, and so do those to them.
  const auto add_replies = [&](const auto& self, const CJXQPDF_Dictionary& answered) -> void {
    if (!page.GetAnnotList()) return;
    for (const pdf::AnnotPtr& reply : std::vector(page.GetAnnotList()->GetAnnots())) {
      // Skipping replies that are already collected also ends the recursion if notes answer each
      // other in a circle.
      if (reply->GetDict().GetDictFor("IRT") != &answered || std::ranges::count(companions_, reply) > 0)
        continue;
      add(reply->GetDict().GetDictFor("Popup"));
      add(&reply->GetDict());
      self(self, reply->GetDict());
    }
  };
  add(shared_annot_->GetDict().GetDictFor("Popup"));
  add_replies(add_replies, shared_annot_->GetDict());
  // A note N with pop-up P and a reply R that has pop-up Q leaves as P, Q, R, N and returns as N,
  // R, Q, P.
  for (const pdf::AnnotPtr& companion : companions_) page.PageViewDeleteAnnot(*companion);
  ReportToHost(pdf::AnnotationEvent::Removed);
  is_off_page_ = page.PageViewDeleteAnnot(*shared_annot_);
}

bool Note::RestoreAnnot() {
  has_vanished_ = false;
  if (!annot_ || !is_off_page_) return false;
  CPDFSDK_ViewPage& page = *GetPageView();
  // If the page refuses, is_off_page_ and the lists stay as they are, so the call can be repeated.
  if (!page.PageViewRestoreAnnot(shared_annot_)) return false;
  is_off_page_ = false;
  ReportToHost(pdf::AnnotationEvent::Added);
  // The last to leave comes first, so that each finds its old place.
  while (!companions_.empty()) {
    page.PageViewRestoreAnnot(companions_.back());
    companions_.pop_back();
  }
  for (const pdf::AnnotPtr& window : std::exchange(closed_windows_, {}))
    window->GetDict().SetBooleanFor("Open", true);
  return true;
}

bool Note::DeleteAnnot() {
  if (!annot_ || !GetPageView()) return false;
  // Afterwards MarkDeleted and RestoreAnnot no longer touch the page. shared_annot_ still holds
  // the annotation.
  annot_ = nullptr;
  if (!is_off_page_) GetPageView()->PageViewRemoveAnnotWrapper(*shared_annot_);
  return true;
}

void Note::Vanish() {
  if (IsDeleted()) return;
  MarkDeleted();
  // Set last, and not for a note that was deleted before, so it tells a vanished note from other
  // deleted ones until RestoreAnnot clears it.
  has_vanished_ = true;
}

// ---- Drawing ----

void Note::Draw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_Matrix& turn,
                uint32_t selection_color, bool draw_caret) {
  if (!GetPDFPage()) return;
  // The file's appearance shows shapes and letters together. Once it no longer serves, just the
  // shapes come from the annotation and the editor draws the letters. A deleted note gets neither
  // from its annotation.
  if (annot_ && IsShownByAppearance()) {
    annot_->DrawAppearance(device, page_to_device, pdf::AppearanceMode::Normal, /*options=*/nullptr);
  } else if (annot_ && !IsDeleted()) {
    AnnotRenderShapesOnly(*shared_annot_, *GetPDFPage(), device, pdf::AppearanceMode::Normal,
                          {.user_matrix = page_to_device});
  }
  // Called in each case, because selection and caret come from the editor; DrawLetters leaves out
  // the letters that the appearance has shown.
  DrawText(device, page_to_device, turn, selection_color, /*clip=*/GetRect(), draw_caret);
}

// Until something has changed, the file's own appearance shows the text, however that was drawn. A selection
// would cover it.
void Note::DrawLetters(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                       const CJXQ_Matrix& turn) {
  if (!IsShownByAppearance()) Base::DrawLetters(device, page_to_device, turn);
}

// ---- How it looks ----

void Note::GetFreeTextProps(CJXQPDF_FreeTextProps& props) const {
  namespace prop = pdf::free_text_prop;
  // Starting from nothing, a set flag means that the property was read from this annotation. Text
  // and fill colour get theirs only if they are present.
  props = {};
  const CJXQPDF_Annot& annot = *shared_annot_;
  if (const pdf::DeviceColor color = AnnotGetDATextColor(annot); color.type != DAColorType::None) {
    props.flags |= prop::kTextColor;
    props.text_color = ColorToArgb(color, /*alpha=*/0);
  }
  if (const pdf::DeviceColor color = pdf::ReadDeviceColor(annot.GetDict().GetArrayFor("C"));
      color.type != DAColorType::None) {
    props.flags |= prop::kFillColor;
    props.fill_color = ColorToArgb(color, /*alpha=*/0);
  }
  props.flags |= prop::kBorderWidth | prop::kFontName | prop::kFontSize | prop::kBorderEffect | prop::kDash |
                 prop::kOpacity;
  props.border_width = AnnotGetBorderWidth(annot);
  props.font_name = CJXQ_WideString::FromUTF8(AnnotGetDAFontName(annot));
  props.font_size = AnnotGetDAFontSize(annot);
  // No effect becomes 255, which ApplyStyleToAnnot does not take for one, so it uses the dash.
  props.border_effect = static_cast<uint8_t>(AnnotGetBorderEffect(*shared_annot_).value_or(-1));
  props.dash = AnnotGetBorderDash(annot);
  props.opacity = AnnotAlphaByte(annot);
  if (!IsCallout()) return;

  props.flags |= prop::kLineEnding | prop::kSubject | prop::kRotation;
  const CJXQ_ByteString ending = AnnotGetCalloutLineEnding(annot);
  props.line_ending = CJXQ_WideString::FromUTF8(ending.empty() ? "None" : std::string_view(ending));
  props.subject = annot.GetDict().GetUnicodeTextFor("Subj");
  props.rotation = annot.GetDict().GetNumberFor("Rotate");
  const std::vector<CJXQ_PointF> line = AnnotGetCalloutLine(annot);
  if (line.empty()) return;
  props.flags |= prop::kArrowPoint | prop::kKneePoint | prop::kAttachPoint;
  // These are page coordinates, as the annotation stores them; the controller's method of the same
  // name turns them into offsets.
  props.arrow_point = line[0];
  props.knee_point = line[1];
  props.attach_point = line.back();
}

bool Note::CommitToAnnot(CPDFSDK_ViewPage& /*page*/, bool quiet) {
  SetPlateRect(GetEdit().GetPlateRect(), /*refresh=*/!quiet);
  // A deleted note is not written back, and the call still counts as a success.
  if (!IsDeleted()) WriteBackAnnot();
  return true;
}

void Note::ResetFontSizeIfEmpty() {
  // Text that is there keeps its size; only an empty note returns to the size of its word
  // properties, if that is above zero.
  if (GetEdit().GetTotalWords() <= 0 && GetWordProps().font_size > 0)
    GetEdit().SetFontSize(GetWordProps().font_size, /*paint=*/true);
}

// ---- What was edited ----

void Note::OnInsertWord(const Place& caret, const Place& old_caret) {
  // Each handler from here to OnReplaceRange marks the note as changed before the base class acts.
  // A new kind of edit needs the same, or the note would still count as unchanged.
  is_stale_ = true;
  Base::OnInsertWord(caret, old_caret);
}
void Note::OnInsertReturn(const Place& caret, const Place& old_caret) {
  is_stale_ = true;
  Base::OnInsertReturn(caret, old_caret);
}
void Note::OnBackspace(const Place& caret, const Place& old_caret) {
  is_stale_ = true;
  Base::OnBackspace(caret, old_caret);
}
void Note::OnDelete(const Place& caret, const Place& old_caret) {
  is_stale_ = true;
  Base::OnDelete(caret, old_caret);
}
void Note::OnClear(const Place& begin, const Place& end) {
  is_stale_ = true;
  Base::OnClear(begin, end);
}
void Note::OnInsertText(const Place& caret, const Place& old_caret) {
  is_stale_ = true;
  Base::OnInsertText(caret, old_caret);
}
void Note::OnReplaceRange(const Place& begin, const Place& end) {
  is_stale_ = true;
  Base::OnReplaceRange(begin, end);
}
void Note::OnAddUndo(IJXQ_Edit_UndoItem& item) {
  // The addition is recorded ahead of the first edit, so undo takes back the text first and then
  // the note. Moving it out leaves addition_ empty, and later edits record just themselves.
  if (addition_) RecordSectionUndo(*GetEnvironment(), std::move(addition_));
  Base::OnAddUndo(item);
}
