// New notes: where they stand, and what is written for them.

#include <algorithm>
#include <utility>

#include "base/clock_and_ids.h"
#include "base/utf8.h"
#include "editors/free_text/free_text_controller.h"
#include "editors/section/controller/section_undo.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/free_text_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/model/default_appearance.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_FreetextEditCtrl;
using editors::note_tool::kCallout;
using editors::note_tool::kTextBox;
using editors::note_tool::kTypewriter;
namespace section_flag = editors::section_flag;

namespace {

constexpr int kInTextCursor = 208;
// Length in page units along the reading direction: NewTextBox spends it on x for an even number
// of quarter turns and on y for an odd one.
constexpr float kNewBoxWidth = 130;

// The mask keeps the result between 0 and 3, which the switches below rely on: five turns count as
// 1, and -1 as 3.
int QuarterTurns(const CPDFSDK_ViewPage& page) { return page.PageViewGetPDFPage()->GetRotation() & 3; }

// A click makes a box of one line, which begins at the point and runs as the page is read.
CJXQ_FloatRect NewTextBox(CJXQ_PointF at, int quarter_turns, float height) {
  // Rectangles are listed as left, right, bottom, top. A click at (100, 700) with a height of 12
  // gives 100 to 230 by 688 to 700 on an unturned page, and 100 to 112 by 700 to 830 after one
  // quarter turn. The click is thus the corner where the first line starts, whichever way the page
  // is turned.
  const auto [x, y] = at;
  switch (quarter_turns) {
    case 1:
      return {x, x + height, y, y + kNewBoxWidth};
    case 2:
      return {x - kNewBoxWidth, x, y, y + height};
    case 3:
      return {x - height, x, y - kNewBoxWidth, y};
    default:
      return {x, x + kNewBoxWidth, y - height, y};
  }
}

// The same, but what would leave the page ends at its edge. A line with its border is higher than its font.
CJXQ_FloatRect NewTextBoxOnPage(CJXQ_PointF at, int quarter_turns, float height, const CJXQ_FloatRect& page) {
  const CJXQ_FloatRect line = NewTextBox(at, quarter_turns, 2 * height);
  // The inner min is negative where the trial box passes the right or top edge; the outer max lets
  // the left and bottom edges win if the page is too small for both. On a page from 0 to 600, a
  // click at x = 550 tries 550 to 680, so it moves by -80 and the box starts at 470.
  const CJXQ_PointF back{std::max(std::min(page.right - line.right, 0.0f), page.left - line.left),
                         std::max(std::min(page.top - line.top, 0.0f), page.bottom - line.bottom)};
  // The box has its single height again, so the rest of the trial height stays free for the
  // border. The cut matters on a page narrower than the box: the shift stops at the left edge, and
  // what still sticks out is dropped.
  return page.Intersected(NewTextBox(at + back, quarter_turns, height));
}

// To the edge of the page.
CJXQ_FloatRect NewTypedLine(CJXQ_PointF at, int quarter_turns, float height, const CJXQ_FloatRect& page) {
  // Here the click lies in the middle of the line's height, not at a corner as in NewTextBox. At
  // (100, 700) with a height of 12 and a right edge at 600, the line takes 100 to 600 by 694 to
  // 706.
  const auto [x, y] = at;
  const float half = height / 2;
  switch (quarter_turns) {
    case 1:
      return {x - half, x + half, y, page.top};
    case 2:
      return {page.left, x, y - half, y + half};
    case 3:
      return {x - half, x + half, page.bottom, y};
    default: {
      const float bottom = std::max(y - half, 0.0f);
      return {x, page.right, bottom, bottom + height};
    }
  }
}

// Properties whose flag is not set leave the annotation as it is. Whoever wants a callout has to
// set the intent first, because the entries at the end are skipped for an annotation that does not
// yet count as one.
void ApplyStyleToAnnot(CJXQPDF_Annot& annot, const CJXQPDF_FreeTextProps& style) {
  namespace prop = pdf::free_text_prop;
  const auto utf8 = [](const std::u16string& text) { return WideStringToUtf8(text); };
  if (style.Has(prop::kTextColor)) AnnotSetDATextColor(annot, pdf::ColorFromRgb(style.text_color));
  if (style.Has(prop::kFillColor)) AnnotSetColor(annot, pdf::ColorFromRgb(style.fill_color));
  if (style.Has(prop::kBorderWidth)) AnnotSetBorderWidth(annot, style.border_width);
  if (style.Has(prop::kFontName)) AnnotSetDAFontName(annot, utf8(style.font_name));
  if (style.Has(prop::kFontSize)) AnnotSetDAFontSize(annot, style.font_size);
  if (style.Has(prop::kLineEnding)) AnnotSetCalloutLineEnding(annot, utf8(style.line_ending));
  // An effect of 1 or 2 takes precedence over the dash. Other values fall through to it, such as
  // the 255 that the note's own GetFreeTextProps stores when the annotation has no effect.
  if (style.Has(prop::kBorderEffect) && (style.border_effect == 1 || style.border_effect == 2)) {
    AnnotSetBorderEffect(annot, style.border_effect);
  } else if (style.Has(prop::kDash)) {
    AnnotSetBorderStyle(annot, style.dash);
  }
  if (style.Has(prop::kOpacity)) AnnotSetOpacity(annot, style.opacity);
  // Subject and rotation are held back here too, not just the three points of the line.
  if (!AnnotIsFreeTextCallout(annot)) return;
  if (style.Has(prop::kArrowPoint)) AnnotSetCalloutFirstPoint(annot, style.arrow_point);
  if (style.Has(prop::kKneePoint)) AnnotSetCalloutSecondPoint(annot, style.knee_point);
  if (style.Has(prop::kAttachPoint)) AnnotSetCalloutThirdPoint(annot, style.attach_point);
  if (style.Has(prop::kSubject)) AnnotSetSubject(annot, style.subject);
  if (style.Has(prop::kRotation)) AnnotSetCalloutRotate(annot, style.rotation);
}

// So that the note is known again when the file is opened.
void MarkAsFillIn(CJXQPDF_Document& document, CJXQPDF_Dictionary& annotation) {
  // PDF requires streams to be indirect objects, so the mark is registered with the document first
  // and AP holds a reference to it. The stream has no data: its dictionary carries the mark.
  auto mark = NewPdfDictionary();
  mark->SetStringFor("JXFormIn", "1");
  const CJXQPDF_Object* const stream = document.AddIndirectObject(NewPdfStream({}, std::move(mark)));
  annotation.GetOrCreateDictFor("AP")->SetReferenceFor("MetaData", &document, stream->GetObjNum());
}

}  // namespace

// ---- Styles ----

void Controller::GetFreeTextProps(const Section* section, CJXQPDF_FreeTextProps& props) {
  // The section gives the points of the line in page coordinates. For a callout they are replaced
  // by offsets from the centre of the text box, in the axes of the text; ApplyNewStyle adds them
  // to the centre of the new box, so a copied line keeps its shape wherever it lands. The cast
  // requires the section to be a Note.
  if (!section) return;
  section->GetFreeTextProps(props);
  const auto& note = static_cast<const Note&>(*section);
  if (!note.IsCallout()) return;
  // As seen from the centre of the box.
  namespace prop = pdf::free_text_prop;
  const CalloutGeometry geometry = note.GetCalloutGeometry();
  const CJXQ_PointF centre = geometry.text_box.Center();
  props.arrow_point = geometry.arrow - centre;
  props.knee_point = geometry.knee - centre;
  props.attach_point = geometry.attach - centre;
  props.flags |= prop::kFromCallout | prop::kArrowPoint | prop::kKneePoint | prop::kAttachPoint;
}

void Controller::SetNewSectionProps(const CJXQPDF_FreeTextProps& props, std::string_view intent) {
  // Storing an intent, even an empty one, is what makes a later paste use these properties. For an
  // empty one ApplyNewStyle then writes no IT entry.
  new_props_ = props;
  new_intent_ = std::string(intent);
}

void Controller::LoadSectionIntent(Section* section) {
  // Without an annotation the remembered style and intent stay as they were. Otherwise both are
  // replaced together, so a paste does not mix the intent of one note with the style of another.
  if (!section || !section->GetAnnot()) return;
  new_intent_ = AnnotGetIntent(static_cast<Note&>(*section).GetPDFAnnot());
  GetFreeTextProps(section, new_props_);
}

// ---- The place ----

Controller::Rect Controller::NewCalloutBox(Page& page) const {
  // The box is fitted with its border included: it grows by the border width, is fitted, and
  // shrinks by the same amount. Otherwise the border of a box at the edge could stick out of the
  // page. A style that names no width counts as 1.
  const int turns = QuarterTurns(page);
  const CJXQPDF_FreeTextProps style = pdf::GetNamedStyle("FreeTextCallout");
  const float border = style.Has(pdf::free_text_prop::kBorderWidth) ? style.border_width : 1;
  Rect box = pdf::MakeDefaultCalloutBox(anchor_, turns);
  box.Inflate(border, border);
  pdf::FitBoxIntoPage(page.PageViewGetPDFPage()->GetBBox(), down_point_, box);
  box.Inflate(-border, -border);
  return box;
}

// A band that was dragged out is taken as it is, while a mere click leaves it empty and gets a box
// of one line. A callout ignores `point`, since NewCalloutBox works from anchor_ and down_point_.
Controller::Rect Controller::GetNewSectionRect(Page* page, const CJXQ_Matrix& /*matrix*/, Point point,
                                               float height) {
  const int turns = QuarterTurns(*page);
  const CJXQ_FloatRect& page_box = page->PageViewGetPDFPage()->GetBBox();
  switch (page->GetSDKDocument().GetEditTool()) {
    case kTextBox:
      return band_.IsEmpty() ? NewTextBoxOnPage(point, turns, height, page_box) : band_;
    case kCallout:
      return NewCalloutBox(*page);
    default:
      return NewTypedLine(point, turns, height, page_box);
  }
}

// ---- The annotation ----

void Controller::ApplyNewStyle(CJXQPDF_Annot& annot, Page& page, int tool, bool is_pasted, const Rect& rect,
                               Point point) {
  // A paste without a remembered intent falls through to the current tool. In each branch that
  // writes IT, it goes in before the style, which depends on it. `rect` is the text box alone; for
  // a callout the Rect entry is widened at the end.
  CJXQPDF_Dictionary& entries = annot.GetDict();
  if (is_pasted && new_intent_) {
    if (!new_intent_->empty()) entries.SetNameFor("IT", *new_intent_);
    CJXQPDF_FreeTextProps style = new_props_;
    // In new_props_ these points are offsets from the centre of the box. Written as they stand,
    // they would put the line near the origin of the page, so they are masked out here and placed
    // below.
    style.flags &= ~(pdf::free_text_prop::kArrowPoint | pdf::free_text_prop::kKneePoint |
                     pdf::free_text_prop::kAttachPoint);
    ApplyStyleToAnnot(annot, style);
    if (!AnnotIsFreeTextCallout(annot)) return;
    // The line keeps its shape. A tip that would leave the page stops at its edge, with a new line.
    const CJXQ_PointF centre = rect.Center();
    const CJXQ_FloatRect& page_box = page.PageViewGetPDFPage()->GetBBox();
    // An empty rectangle has its centre at the origin, so this turns the offsets about (0, 0),
    // from the axes of the text to those of the page, before the centre is added.
    const CJXQ_Matrix turn = MakeRectCenterRotationMatrix({}, new_props_.rotation);
    const auto place = [&](CJXQ_PointF from_centre) { return centre + turn.Transform(from_centre); };
    const CJXQ_PointF tip = place(new_props_.arrow_point);
    if (new_props_.Has(pdf::free_text_prop::kArrowPoint) && page_box.ContainsPoint(tip.x, tip.y)) {
      AnnotSetCalloutLine(annot, tip, place(new_props_.knee_point), place(new_props_.attach_point));
    } else {
      constexpr float kArrowHead = 5;
      const CJXQ_FloatRect room = FloatRectDeflatedCopy(page_box, kArrowHead);
      // On a page 600 wide, a tip at x = 640 is pulled back to 595. The max keeps the upper bound
      // from falling below the lower one on a page less than 10 units wide, where std::clamp would
      // be undefined.
      const CJXQ_PointF kept_tip{std::clamp(tip.x, room.left, std::max(room.left, room.right)),
                                 std::clamp(tip.y, room.bottom, std::max(room.bottom, room.top))};
      WriteCalloutLine(annot, rect, rect, kept_tip, pdf::kCalloutKneeLength);
    }
  } else if (tool == kCallout) {
    entries.SetNameFor("IT", "FreeTextCallout");
    ApplyStyleToAnnot(annot, pdf::GetNamedStyle("FreeTextCallout"));
    WriteCalloutLine(annot, rect, rect, point, pdf::kCalloutKneeLength);
  } else if (tool == kTextBox) {
    ApplyStyleToAnnot(annot, pdf::GetNamedStyle("FreeText"));
  } else {
    entries.SetNameFor("IT", "FreeTextTypewriter");
  }
  if (!AnnotIsFreeTextCallout(annot)) return;
  // This has to follow the writing of the line, from which the outer rectangle is computed. Rect
  // then takes in line and box, and the inner rectangle records where the text stands.
  const CJXQ_FloatRect outer = ComputeCalloutRect(annot, rect);
  entries.SetRectFor("Rect", outer);
  AnnotSetInnerRect(annot, outer, rect);
}

// The checks come before the new dictionary is added, so a refusal leaves no stray object in the
// document. A null page is allowed and yields null.
CPDFSDK_Annot* Controller::CreateSectionAnnot(Page* page, Point point, const Rect& rect, bool is_pasted,
                                              bool is_plain) {
  constexpr int kPrinted = 4;
  constexpr float kLeading = 16.25f, kFontSize = 12;
  CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  CJXQPDF_Dictionary* const page_dictionary = pdf_page ? pdf_page->GetDict() : nullptr;
  if (!page_dictionary || !page->GetAnnotList() || !MayEdit()) return nullptr;
  CJXQPDF_Document& document = page->GetSDKDocument().GetPDFDocument();
  CJXQPDF_Array* const annotations = page_dictionary->GetOrCreateArrayFor("Annots");
  if (!annotations) return nullptr;

  CJXQPDF_Dictionary& entries = *document.AddIndirectObject(NewPdfDictionary());
  entries.SetNameFor("Type", "Annot");
  entries.SetNameFor("Subtype", "FreeText");
  entries.SetReferenceFor("P", &document, page_dictionary->GetObjNum());
  entries.SetRectFor("Rect", rect);
  entries.SetIntegerFor("F", kPrinted);
  entries.SetIntegerFor("Rotate", QuarterTurns(*page) * 90);
  entries.SetUnicodeTextFor("T", environment_.GetHost().GetUserName());
  entries.SetStringFor("NM", "{" + MakeUuidString() + "}");
  const auto annot = std::make_shared<CJXQPDF_Annot>(pdf_page, entries);
  // A plain note is a typed line whatever tool is chosen, and it is not treated as pasted, which
  // keeps the remembered style away from it.
  const int tool = is_plain ? kTypewriter : page->GetSDKDocument().GetEditTool();
  ApplyNewStyle(*annot, *page, tool, is_pasted && !is_plain, rect, point);
  CJXQPDF_DAString look(entries.GetStringFor("DA"));
  look.DAStringSetLeading(kLeading);
  look.DAStringSetFont("SimSun", kFontSize);
  entries.SetStringFor("DA", look.DAStringGetText());

  if (page->GetSDKDocument().IsFillInMode()) MarkAsFillIn(document, entries);

  // Only a whole annotation joins the page.
  annotations->AddReference(&document, entries.GetObjNum());
  annotations->MarkChanged();
  page_dictionary->MarkChanged();
  page->GetSDKDocument().SetChanged();
  AnnotListAppend(*page->GetAnnotList(), annot);
  CPDFSDK_Annot* const made = page->PageViewCreateAnnotWrapper(annot);
  // The host gets an index that is looked up by the wrapper, so without one there is no report.
  // The annotation has joined the page by then all the same.
  if (made) {
    environment_.GetHost().OnAnnotationChanged(
        page->PageViewGetPageIndex(), page->PageViewGetAnnotIndex(made), pdf::AnnotationEvent::Added);
  }
  return made;
}

// Takes no lock itself; CreateAndFocusSectionAt holds it. The box exists twice: on_page for the
// annotation, and upright, the same box turned back about the centre of the page, for the editor.
Controller::Section* Controller::CreateSectionAtPoint(Page* page, Point point) {
  if (!page || !page->PageViewGetPDFPage()) return nullptr;
  const CJXQ_FloatRect& page_box = page->PageViewGetPDFPage()->GetBBox();
  const float angle = page->PageViewGetRotationDegrees();
  const CJXQPDF_SectionTextFormat style = page->GetSDKDocument().GetTextStyleFor();
  const Rect on_page = GetNewSectionRect(page, {}, point, style.font_size);
  const bool is_callout = page->GetSDKDocument().GetEditTool() == kCallout;
  // For a callout, down_point_ becomes the tip of the arrow; ApplyNewStyle does not use the point
  // for the other tools.
  CPDFSDK_Annot* const annot = CreateSectionAnnot(page, is_callout ? down_point_ : point, on_page,
                                                  /*is_pasted=*/false, /*is_plain=*/false);
  const Rect upright = MakeRectCenterRotationMatrix(page_box, angle, /*reverse=*/true).TransformRect(on_page);
  auto* const note = static_cast<Note*>(CreateSection(page, upright, annot, /*fill=*/true));
  if (!note) return nullptr;
  // Angle and word format precede SetBox, which measures the page in the turned axes of the note
  // and makes a text box at least one font size high.
  note->SetAngle(angle);
  const CJXQ_Matrix text_matrix = MakeRectCenterRotationMatrix(page_box, angle), plain;
  note->SetWordFormat(style, &text_matrix, &plain);
  note->SetBox(upright);
  note->SetFlag(section_flag::kEmpty, true);
  if (!note->IsTypewriter()) note->WriteBackAnnot();
  SetCursor(kInTextCursor);
  return note;
}

bool Controller::CreateAndFocusSectionAt(Page* page, Point point) {
  const std::lock_guard lock(GetLock());
  auto* const note = static_cast<Note*>(CreateSectionAtPoint(page, point));
  if (!note) return false;
  FocusNote(*note);
  note->SetFlag(section_flag::kBoxSelected, false);
  note->SetFocus(true);
  text_editing_ = true;
  hover_rect_ = note->GetRect();
  CPDFSDK_FormFillDoc& document = page->GetSDKDocument();
  // Read before ResetEditTool, because the undo action needs the tool that made the note. A typed
  // line leaves its tool chosen and records no addition here.
  const int tool = document.GetEditTool();
  if (tool == kTextBox || tool == kCallout) {
    page_modified_ = true;
    document.ResetEditTool();
    auto addition = std::make_unique<CSectionAddUndoAction>(*this, *note, tool, has_tool_back_);
    // Who undoes a note and then just clicks can still do it again: this one counts once it has text.
    if (std::exchange(has_tool_back_, false)) {
      // The note holds the action until OnAddUndo reports the first edit, and records it ahead of
      // that edit.
      note->RecordWithText(std::move(addition));
    } else {
      RecordSectionUndo(environment_, std::move(addition));
    }
  }
  note->Repaint();
  return true;
}
