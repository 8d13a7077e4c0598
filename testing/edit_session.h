/*
 * Opens the first page of a PDF for content editing, sends it mouse events and lets a test read
 * the result. The constructor needs its order: the view is opened, the mode is switched, and then
 * the edit manager gets the page. Undo steps and the kind of selection come back through the host
 * overrides into public members.
 */
#pragma once

// A page that is open for editing its content, for tests.

#include <string>
#include <string_view>

#include "editors/manager/edit_manager.h"
#include "host/session/undo_stack.h"
#include "pdf/writing/content_generator.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace test {

class EditSession : public FormSession {
 public:
  // Marks a string as a whole PDF file, to tell it from the other constructor's page content.
  struct File {
    std::string pdf;
  };
  explicit EditSession(std::string_view content, std::string_view page_entries = "")
      : EditSession(File{Build(content, page_entries)}) {}
  explicit EditSession(const File& file) : FormSession(file.pdf), view(Open(0)) {
    sdk().SetEditMode(pdf::EditMode::Content);
    manager().OpenPage(view);
  }

  CJXQPDF_EditManager& manager() { return FormFillEnvGetEditManager(*environment); }
  CJXQPDF_Page& page() { return *view.PageViewGetPDFPage(); }
  // Generated from the page's objects as they are now, so edits show without saving.
  std::string Content() { return CJXQPDF_ContentGenerator(&page()).GetContentText(); }
  // By the order in which the page painted them first.
  CJXQPDF_EditHandle& Handle(size_t index) {
    return *manager().GetRegistry().GetPageHandles(&view).at(index);
  }

  void Click(CJXQ_PointF at, pdf::EventFlags flags = 0) { Drag(at, at, flags); }
  void Drag(CJXQ_PointF from, CJXQ_PointF to, pdf::EventFlags flags = 0) {
    view.OnMouseMove(from, flags);
    view.OnLButtonDown(from, flags);
    // A click starts and ends at one point, so no move is sent while the button is down.
    if (to != from) view.OnMouseMove(to, flags);
    view.OnLButtonUp(to, flags);
  }

  pdf::UndoRecorder* GetUndoRecorder() override { return &undo; }
  void HostSelectionChanged(pdf::SelectionKind kind) override { selected = kind; }
  float GetViewZoom() override { return 0.75f; }  // one pixel for a unit of the page

  host::UndoStack undo;
  pdf::SelectionKind selected = pdf::SelectionKind::None;
  CPDFSDK_ViewPage& view;

 private:
  static std::string Build(std::string_view content, std::string_view page_entries) {
    PdfBuilder pdf;
    pdf.AddPage(content, page_entries);
    // A second, empty page, so that index 1 exists too.
    pdf.AddPage("");
    return pdf.Build();
  }
};

}  // namespace test
