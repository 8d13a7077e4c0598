#pragma once

// The text of one note while somebody types into it: a free text, a callout, or text that was typed on the
// bare page. All that changes is written into the annotation, with a new appearance, when the event has
// ended.

#include <memory>
#include <optional>
#include <vector>

#include "editors/section/section_edit.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/free_text/callout.h"
#include "pdf/annot/free_text/free_text_appearance.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/edit_events.h"
#include "pdf/sdk/sdk_annotation.h"

// Returns the key under which annotations remember that they were typed into the blanks of a printed form.
const void* GetFillInMarkerKey();

namespace editors {

// What lies between a note's edges and the plate into which its text is set.
struct NoteInsets {
  float left = 0, bottom = 0, right = 0, top = 0;

  CJXQ_FloatRect Around(const CJXQ_FloatRect& plate) const {
    return {plate.left - left, plate.right + right, plate.bottom - bottom, plate.top + top};
  }
};

}  // namespace editors

class CJXQPDF_FreetextEdit final : public CJXQPDF_PageSectionEdit {
 public:
  // The box is upright.
  CJXQPDF_FreetextEdit(CPDFSDK_ViewPage& page_view, const CJXQ_FloatRect& box, CPDFSDK_Annot& annot)
      : CJXQPDF_PageSectionEdit(page_view, box), annot_(&annot), shared_annot_(annot.ShareAnnot()) {}

  CPDFSDK_Annot* GetAnnot() const override { return annot_; }
  CJXQPDF_Annot& GetPDFAnnot() const { return *shared_annot_; }
  bool IsCallout() const;
  bool IsTypewriter() const;  // it has no box
  // As the file's own appearance draws them.
  void SetColors(pdf::FreeTextColors colors) { colors_ = std::move(colors); }
  bool HasBoxOfItsOwn() override { return !IsTypewriter(); }
  std::optional<CJXQ_FloatRect> GetColumn(const CJXQ_FloatRect& box) override;

  // The text goes into the box, within its border.
  void SetBox(const CJXQ_FloatRect& box) override;
  // The same for text that is there already and stays in its place.
  void SetBoxAroundText(const CJXQ_FloatRect& box);
  // The plate with which the note gets this box.
  CJXQ_FloatRect PlateFor(const CJXQ_FloatRect& box) const;

  // ---- The line of a callout; all upright ----
  CalloutGeometry GetCalloutGeometry() const;
  void SetCalloutGeometry(const CalloutGeometry& geometry);

  // ---- Writing it back; free_text_write_back.cpp ----
  void StoreChanges(ChangedBy by = ChangedBy::Event) override;  // if there are any
  void WriteBackAnnot();
  void MarkStale() { is_stale_ = true; }
  void RememberText();  // it is as the annotation has it

  // ---- On the page, and off it ----
  void MarkDeleted() override;
  bool RestoreAnnot() override;
  bool DeleteAnnot() override;  // for good; the editor is of no use then
  void ReportToHost(pdf::AnnotationEvent event) const;
  // A note without text leaves the page, but comes back when its text does.
  void Vanish() override;
  bool HasLostText() const { return GetTotalWords() <= 0 && !stays_without_text_; }
  // Keeps the undo item of a new note until something is typed.
  void RecordWithText(std::unique_ptr<IJXQPDF_EditUndoRedo> addition) { addition_ = std::move(addition); }
  // The file has the note without text, as a frame or to cover something.
  void StayWithoutText() { stays_without_text_ = true; }

  void Draw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device, const CJXQ_Matrix& turn,
            uint32_t selection_color, bool draw_caret) override;
  void Repaint() const { Repaint(GetRect()); }
  void GetFreeTextProps(CJXQPDF_FreeTextProps& props) const override;
  bool CommitToAnnot(CPDFSDK_ViewPage& page, bool quiet) override;
  void ClearModified() override;
  void ResetFontSizeIfEmpty() override;

  // ---- What the edit engine reports ----
  void OnContentRect(const CJXQ_FloatRect& content) override;
  void OnInsertWord(const Place& caret, const Place& old_caret) override;
  void OnInsertReturn(const Place& caret, const Place& old_caret) override;
  void OnBackspace(const Place& caret, const Place& old_caret) override;
  void OnDelete(const Place& caret, const Place& old_caret) override;
  void OnClear(const Place& begin, const Place& end) override;
  void OnInsertText(const Place& caret, const Place& old_caret) override;
  void OnReplaceRange(const Place& begin, const Place& end) override;
  void OnAddUndo(IJXQ_Edit_UndoItem& item) override;

 private:
  struct TextState {
    Words words;
    std::vector<CJXQPVT_SecProps> paragraphs;
    CJXQ_FloatRect plate;
    float angle;
  };
  void DrawLetters(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                   const CJXQ_Matrix& turn) override;
  TextState GetTextState();
  bool IsTextAsOpened();
  bool IsShownByAppearance() { return IsTextAsOpened() && !GetEdit().IsSelected(); }
  void RestoreEntries();
  std::optional<CJXQ_FloatRect> FindColumn(const CJXQ_FloatRect& box);
  float EndOfTypedLines(const CJXQ_FloatRect& plate);
  CJXQ_FloatRect BesideBorder(CJXQ_FloatRect text, const CJXQ_FloatRect& box);
  CJXQ_FloatRect FrameAround(const CJXQ_FloatRect& content) const;
  void RememberEntries();
  // Repaints all of the page for callouts, whose line may lie anywhere.
  void Repaint(const CJXQ_FloatRect& area) const;
  void KeepBaseline();
  void KeepTextOnPage();
  void WriteRect();
  void MakeRoomForLetters(const Objects& letters);
  void WriteAppearance();

  CPDFSDK_Annot* annot_;  // null once it has been deleted for good
  const pdf::AnnotPtr shared_annot_;
  editors::NoteInsets insets_;
  bool is_stale_ = false;
  bool is_off_page_ = false, has_vanished_ = false;
  bool stays_without_text_ = false;
  std::unique_ptr<IJXQPDF_EditUndoRedo> addition_;
  std::vector<pdf::AnnotPtr> companions_;      // that have left the page with it
  std::vector<pdf::AnnotPtr> closed_windows_;  // among them
  std::optional<TextState> opened_text_;
  struct FirstLetter {
    float size, baseline, line_height;
  };
  std::optional<FirstLetter> first_letter_;  // as the latest event left it
  float text_height_ = 0;                    // likewise
  struct Rise {
    float top, by;  // where the plate stands since
  };
  std::optional<Rise> rise_;                           // over the foot of the page
  std::optional<pdf::FreeTextColors> colors_;          // else the annotation's entries tell them
  std::unique_ptr<CJXQPDF_Dictionary> first_entries_;  // before anything was written
  std::vector<CJXQ_PointF> first_line_;
  bool is_line_changed_ = false;
};
