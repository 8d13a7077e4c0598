#pragma once

// Drives the editing of notes on the pages of one document: free text, callouts and text that is typed on the
// bare page. A note gets an editor when it is first pressed; until then, and while another one has the focus,
// its stored appearance shows.
//
//   free_text_controller.cpp   editors, the focus, leaving
//   free_text_creation.cpp     new notes
//   free_text_pointer.cpp      the mouse
//   callout_dragging.cpp       what a drag ends as
//   free_text_drawing.cpp      frames, grips and what is being dragged

#include <optional>
#include <string>

#include "editors/free_text/free_text_edit.h"
#include "editors/free_text/note_drag.h"
#include "editors/section/controller/section_controller.h"
#include "pdf/interaction/drag.h"
#include "pdf/sdk/text_styles.h"

namespace editors {

// Tools of the application for notes; see CPDFSDK_FormFillDoc::GetEditTool.
namespace note_tool {
inline constexpr int kTextBox = 1, kCallout = 2, kTypewriter = 3;
}

}  // namespace editors

class CJXQPDF_FreetextEditCtrl final : public CJXQPDF_PageSectionEditCtrl {
 public:
  using Note = CJXQPDF_FreetextEdit;

  explicit CJXQPDF_FreetextEditCtrl(CPDFDoc_Environment& environment);

  // ---- Notes and their editors ----
  Note* FindEditor(const CPDFSDK_Annot* annot) const;
  // Returns null if the text cannot be edited.
  Note* OpenAnnotEditor(CPDFSDK_Annot& annot);
  // Opens all notes of the page that people may edit.
  bool ConvertPageTextBoxes(Page* page) override;
  // The topmost note that a press at this point would take hold of.
  CPDFSDK_Annot* FindNoteAt(Page& page, Point point);
  bool IsOnNote(CPDFSDK_Annot& annot, Point point);
  void ForgetAnnot(const CPDFSDK_Annot& annot);  // somebody else has removed it
  Note* GetFocusNote() const { return static_cast<Note*>(GetFocusEdit()); }
  bool DeleteNotes(Page& page, const std::vector<CPDFSDK_Annot*>& annots);  // can be undone
  // Changes the text of a note, or of the focused one.
  bool ApplyTextCommand(const CJXQPDF_SectionTextFormat& format, CPDFSDK_Annot* annot);
  // The editor under the pointer, or the focused one if it is dragged; for the handler's drawing.
  void DrawNote(Note& note, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device);
  // The outline of a note that is marked or under the pointer, while another one or none has the focus.
  void DrawFrame(const CPDFSDK_Annot& annot, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device);
  void RepaintFrame(const CPDFSDK_Annot& annot);
  void DrawNewNote(Page& page, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device);

  // ---- Events ----
  bool OnKeyDown(Page* page, int key, Flags flags, Point point) override;
  bool OnChar(Page* page, char32_t character, Flags flags) override;
  bool OnTextInput(Page* page, std::u16string_view text, bool composing, int caret) override;
  bool SetTextStyle(const CJXQPDF_SectionTextFormat& format) override;

  // ---- The focus, and leaving ----
  bool SetFocusEdit(Page* page, Section* section) override;
  bool KillFocus() override;
  bool ExitEditing(bool keep) override;
  bool DropEmptyFocus() override { return KillFocus(); }
  bool CommitPage(Page* page, CommitMode mode) override;
  bool ReleasePage(Page* page) override;
  bool ReleaseSections(Page*) override { return true; }
  void PurgeEmptySections() override;
  // The application has changed the annotation: from now on the note looks as its entries say.
  bool ShowEntries(CPDFSDK_Annot& annot);
  bool FocusAnnotSection(Page* page, CPDFSDK_Annot* annot) override;
  int GetEditState() override;

  // Notes are no part of the page's content.
  bool WriteSectionsToContent(Page*) override { return false; }
  bool RemoveGeneratedObjects(Page*, Section*) override { return true; }
  bool PlaceGeneratedObjects(Page*, Section*) override { return true; }
  int GetActiveEditorKind(Page* page) override;

  // ---- New notes ----
  Section* CreateSection(Page* page, const Rect& rect, CPDFSDK_Annot* annot, bool fill) override;
  CPDFSDK_Annot* CreateSectionAnnot(Page* page, Point point, const Rect& rect, bool is_pasted,
                                    bool is_plain) override;
  Section* CreateSectionAtPoint(Page* page, Point point) override;
  bool CreateAndFocusSectionAt(Page* page, Point point) override;
  Rect GetNewSectionRect(Page* page, const CJXQ_Matrix& matrix, Point point, float height) override;
  void GetFreeTextProps(const Section* section, CJXQPDF_FreeTextProps& props) override;
  void SetNewSectionProps(const CJXQPDF_FreeTextProps& props, std::string_view intent) override;
  void LoadSectionIntent(Section* section) override;

  // ---- Frames and grips; of the focused note ----
  void ComputeHandleRects(const Rect& rect) override;
  bool SetFocusRect(const Rect& rect) override;
  int HitTestHandles(Point point) override;  // 8 and 9 are the knee and the tip of a callout
  bool IsOnRotateHandle(Point) override { return false; }
  Section* HitTestSections(Page* page, Point point) override;

 protected:
  bool OnMouseMove(Page* page, Flags flags, Point point) override;
  bool OnButtonDown(Page* page, Flags flags, Point point, bool left_button) override;
  bool OnLButtonUp(Page* page, Flags flags, Point point) override;
  bool OnLButtonDblClk(Page* page, Flags flags, Point point) override;
  bool OnRButtonUp(Page* page, Flags flags, Point point) override;
  bool MayEdit() const override;  // that is, annotate
  std::optional<MenuOffer> OfferCommands(Page* page, Point point) override;

 private:
  using Geometry = CalloutGeometry;

  editors::PageItem FrameOf(const CPDFSDK_Annot& annot) const;
  editors::NoteHit HitNote(Note& note, Point point);
  void TypeIntoEmptyNote();
  void FocusNote(Note& note);
  void LeaveNote();  // the focused one
  void PressNote(Note& note, const editors::NoteHit& hit, Flags flags, Point point);
  void BeginDrag(Note& note, const editors::NoteHit& hit, Point upright);
  void StepDrag(Point upright);
  void FinishDrag(Point upright);
  bool RecordNoteDrag(Note& note, const Geometry& before, const Geometry& after);
  void ShowDrag(const Note& note, const Geometry& geometry);
  void HideDrag();
  void ShowNewCallout(Page& page);
  void SetHoverCursor(Page& page, Point point);
  void SetGripCursor(const Note& note, int grip);
  float Reach(const Page& page) const;  // beside a frame
  void StoreFocus();
  void Close(Page* page, Note& note, bool delete_annot);
  Rect NewCalloutBox(Page& page) const;
  void ApplyNewStyle(CJXQPDF_Annot& annot, Page& page, int tool, bool is_pasted, const Rect& rect,
                     Point point);

  bool text_editing_ = false;
  bool touch_ = false;

  // The part that is dragged, and how.
  std::optional<pdf::Drag<Geometry>> note_drag_;
  editors::NoteHit dragged_;
  std::array<Rect, 2> line_grips_;  // knee and tip

  // A new box or callout, from the press to the release.
  bool is_creating_ = false;
  bool has_tool_back_ = false;  // since the last one was undone
  Rect band_;                   // on the page
  Point anchor_;

  CJXQPDF_FreeTextProps new_props_;  // for pasted notes
  std::optional<std::string> new_intent_;
};
