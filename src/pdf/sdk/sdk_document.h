#pragma once

// What is in use of a document: its page views, its form, and the annotation that has the focus.

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "pdf/core/objects/fwd.h"
#include "pdf/edit/text_format.h"
#include "pdf/interaction/field_event.h"
#include "pdf/sdk/fwd.h"

class CJXQPDF_AnnotList;
class CJXQPDF_Font;
class IJXQ_Page;

namespace pdf {

struct SuppliedFont;

// Which editor the document is open for.
enum class EditMode {
  Annotations = 0,  // and forms
  Sections = 1,
  PageObjects = 2,
  Boxes = 3,
  PathObjects = 4,
  ShadingObjects = 5,
  Content = 7,
};

}  // namespace pdf

// Returns whether an image that the document's pages name, other than `except`, has this one as its mask.
bool IsImageUsedAsMask(CJXQPDF_Document& document, const CJXQPDF_Stream& image,
                       const CJXQPDF_Stream* except = nullptr);

class CPDFSDK_FormFillDoc {
 public:
  CPDFSDK_FormFillDoc(CPDFDoc_Environment& environment, CJXQPDF_Document& document,
                      CPDFXFA_Document* xfa_document);
  CPDFSDK_FormFillDoc(const CPDFSDK_FormFillDoc&) = delete;
  CPDFSDK_FormFillDoc& operator=(const CPDFSDK_FormFillDoc&) = delete;
  ~CPDFSDK_FormFillDoc();

  CPDFDoc_Environment& GetEnvironment() const { return environment_; }
  CJXQPDF_Document& GetPDFDocument() const { return document_; }
  CPDFXFA_Document* GetXFADocument() const { return xfa_document_; }
  void DetachXFADocument() { xfa_document_ = nullptr; }  // its owner takes it away
  bool IsFullXfa() const;                                // an XFA form lays out its own pages
  bool IsMixedForm() const;                              // an XFA form lies over PDF fields

  CPDFSDK_InterForm& FormFillGetOrCreateInterForm();
  CPDFSDK_InterForm* GetInterFormIfMade() const { return form_.get(); }
  CPWL_FontMap& FormFillGetOrCreateFontMap();

  int GetPageCount() const;
  void SetChanged();
  // Returns whether there is anything to save, also what is still being typed. Undoing and saving do not
  // reset it: CPDFDoc_Environment::SetChanged does.
  bool IsDocumentChanged() const;
  // Returns whether the user may do any of this; see ISO 32000-1, table 22.
  bool CheckPermission(uint32_t permissions) const;

  // ---- Page views ----
  // Null for a null page, and for one without a view unless it is to be created.
  CPDFSDK_ViewPage* FormFillEnvGetPageView(IJXQ_Page* page, bool create,
                                           CJXQPDF_AnnotList* annotations = nullptr);
  CPDFSDK_ViewPage* GetPageViewIfAny(IJXQ_Page* page) const;
  // These ask the application for the page. The first never creates a view.
  CPDFSDK_ViewPage* GetPageViewByIndex(int index) const;
  CPDFSDK_ViewPage* GetCurrentPageView();
  IJXQ_Page* GetPageByIndex(int index) const;
  void RemovePageView(IJXQ_Page* page);
  void RemoveAllPageViews();
  // Repaints the box of an annotation that shows on several pages, except on this one.
  void RepaintOnOtherPages(IJXQ_Page* page, const CPDFSDK_Annot& annot) const;
  // In the order in which they were opened, so that what is written for them always gets the same numbers.
  template <class Function>
  void ForEachPageView(Function function) const {
    for (CPDFSDK_ViewPage* const view : std::vector(views_in_order_)) function(*view);
  }

  // ---- Focus ----
  CPDFSDK_Annot* GetFocusAnnot() const { return focus_; }
  // Both return whether the focus has changed as asked: what has it may refuse to let go.
  bool FormFillEnvSetFocusAnnot(CPDFSDK_Annot* annot, pdf::EventFlags flags = 0);
  // Returns false also when nothing had the focus. A value that a script refuses is dropped, and does not
  // keep the focus unless the script asks for that.
  bool KillFocusAnnot(pdf::EventFlags flags = 0);
  // Stores what was chosen in the list or combo box in use, which stays in use. Must be called before the
  // user undoes or redoes anything: that would else take an older change, for a list stores its choice only
  // when it is left. Letters in text fields are undone one by one.
  void StoreChoice();
  // For what takes notes along. What was typed into a field can be undone while that is in use.
  void LeaveNote();
  void ForgetFocus(const CPDFSDK_Annot& annot);

  // ---- Editing of pages ----
  pdf::EditMode GetEditMode() const { return edit_mode_; }
  void SetEditMode(pdf::EditMode mode);  // the editor that is left puts back what it has open
  int GetEditTool() const { return edit_tool_; }
  void SetEditTool(int tool);
  void ResetEditTool() { edit_tool_ = 0; }
  // Returns whether notes fill in the blanks of a printed form: each keeps its text in the middle of its box.
  bool IsFillInMode() const { return is_fill_in_mode_; }
  void SetFillInMode(bool is_on) { is_fill_in_mode_ = is_on; }
  // Returns how text looks that is typed with the present tool.
  CJXQPDF_SectionTextFormat GetTextStyleFor() const;
  // Embeds the font. Null if it lacks anything, or is none.
  std::shared_ptr<CJXQPDF_Font> AddFontByDescriptor(const pdf::SuppliedFont& supplied);
  bool IsPageObjectMode() const {
    return edit_mode_ == pdf::EditMode::PathObjects || edit_mode_ == pdf::EditMode::ShadingObjects;
  }
  bool IsPageObjectTool() const { return IsPageObjectMode() || (edit_tool_ >= 5 && edit_tool_ <= 21); }
  // Asks whatever the page is being edited with; see PageEditor::RouteEdit.
  bool PageViewRouteEditTarget(CPDFSDK_ViewPage& view);
  // The editor that the document is open for: it gets the events. Null for annotations and forms.
  pdf::PageEditor* GetPageEditorInUse() const;
  void EndEditing();

 private:
  IJXQ_Page* KeyOf(IJXQ_Page* page) const;
  void EndPageEditing();

  CPDFDoc_Environment& environment_;
  CJXQPDF_Document& document_;
  CPDFXFA_Document* xfa_document_;
  std::unique_ptr<CPDFSDK_InterForm> form_;
  std::unique_ptr<CPWL_FontMap> fonts_;
  std::map<IJXQ_Page*, std::unique_ptr<CPDFSDK_ViewPage>> views_;
  std::vector<CPDFSDK_ViewPage*> views_in_order_;
  CPDFSDK_Annot* focus_ = nullptr;
  pdf::EditMode edit_mode_ = pdf::EditMode::Annotations;
  int edit_tool_ = 0;
  bool is_fill_in_mode_ = false;
};
