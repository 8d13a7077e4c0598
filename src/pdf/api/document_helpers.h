#pragma once

// What the wrappers ask of the layers above them: editors, forms, text. Each class here is also the answer
// for a program that has none of these.

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/api/fwd.h"
#include "pdf/interaction/font_request.h"
#include "pdf/page/fwd.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/fwd.h"
#include "pdf/text/fwd.h"

namespace pdf {

// The elements of a page, in the order in which their editors learn of a page.
enum class PageElement { Watermark, Background, HeaderFooter };

class PageElementEditor {
 public:
  virtual ~PageElementEditor() = default;
  virtual void OnPageLoaded(CVQZ_PDFPage& page) = 0;
};

// Makes a document's form-fill environment on first use, and tells it of pages.
class FormFillHolder {
 public:
  virtual ~FormFillHolder() = default;
  virtual std::shared_ptr<FormEnvironment> ShareEnvironment() { return nullptr; }
  // May be told many times of one page.
  virtual void OnPageInUse(CVQZ_PDFPage&) {}
  virtual void OnPageUnloading(CVQZ_PDFPage&) {}
  virtual CPDFSDK_Annot* GetSdkAnnot(CVQZ_PDFPage&, CJXQPDF_Annot&) { return nullptr; }
  // Called while the application can still be told.
  virtual void StopTimers() {}
  // A script that is still running may need the holder for a while, but the wrapper may be gone.
  virtual void OnDocumentClosed() {}
};

// A search on the text of a page.
class PageTextFind {
 public:
  virtual ~PageTextFind() = default;
  virtual CJXQPDF_TextPageFind* GetFinder() { return nullptr; }
};

// The text of a page: for reading, selecting and searching it, and for the addresses that it prints.
class PageText {
 public:
  virtual ~PageText() = default;
  // Drops what it had read before.
  virtual bool Load(CJXQPDF_Page& page) = 0;
  virtual std::unique_ptr<PageTextFind> MakeFind() = 0;
  // Returns null until a page is loaded.
  virtual const CJXQPDF_TextPage* GetTextPage() const { return nullptr; }
  // Returns null for a page without text.
  virtual const CJXQPDF_LinkExtract* GetLinks() const { return nullptr; }
};

class DocumentHelpers : public StandardAppearances {
 public:
  virtual CPDFXFA_App& GetXfaApp();
  virtual std::unique_ptr<FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument&) {
    return std::make_unique<FormFillHolder>();
  }
  virtual std::unique_ptr<PageElementEditor> MakeEditor(PageElement, CVQZ_PDFDocument&) { return nullptr; }
  virtual std::unique_ptr<PageText> MakePageText(CVQZ_PDFDocument&) { return nullptr; }
  // Returns false if the name is refused or taken.
  virtual bool SetFieldFullName(const CVQZ_PDFAnnotHandle& /*widget*/, std::u16string_view /*name*/) {
    return false;
  }
  // Drops whatever is kept per document elsewhere. The document can still be read.
  virtual void OnDocumentClosing(CVQZ_PDFDocument&) {}
};

struct ObjectEvent {
  int kind = 0;
  std::vector<int> page_indices;
};

// Any entry may be empty. While a field is filled in, each may close the document. While notes or page
// content are edited, none may, for whoever has called it still works on the pages: the application waits
// until the event has ended. While page text is edited, none may click, type, change the mode or write pages
// either; painting is fine.
struct HostCallbacks {
  // On the pages of a dynamic XFA form the area counts from the top.
  std::function<void(int page_index, const CJXQ_FloatRect& area)> on_area_changed{};
  std::function<void(int page_index, CJXQ_Matrix& matrix)> get_page_matrix{};  // given the identity
  std::function<void(int page_index)> on_content_changed{};
  std::function<void(const ObjectEvent& event)> on_object_event{};

  // Forms ask for these; see FormHost, whose entries of the same sense they serve.
  std::function<std::optional<int>(int milliseconds, std::function<void()> on_tick)> start_timer{};
  std::function<void(int id)> stop_timer{};  // also called for all that run when the document closes
  std::function<void(int page_index, int annotation_index, AnnotationEvent event)> on_annotation_changed{};
  std::function<void(int page_index, int annotation_index)> on_field_value_changed{};
  std::function<void(int page_index, ZoomMode mode, std::span<const float> parameters)> go_to_destination{};
  std::function<void(const PrintJob& job)> print{};
  std::function<void(int cursor)> set_cursor{};
  // The application draws the caret of whatever is typed into. Page -1: there is none any longer. Also called
  // while a page is drawn.
  std::function<void(int page_index, const CJXQ_FloatRect& caret)> on_caret_moved{};
  std::function<std::u16string()> get_clipboard_text{};
  std::function<bool(std::u16string_view text)> set_clipboard_text{};
  // Returns the command of the item that was chosen, or 0.
  std::function<int(const std::vector<MenuItem>& items, int page_index, CJXQ_PointF at)> show_menu{};
  std::function<std::u16string(int index)> get_menu_label{};
  std::function<bool()> undo{};  // chosen in the menu of a text field
  std::function<bool()> redo{};
  std::function<std::u16string()> get_user_name{};
  std::function<void(int mode)> on_edit_mode_chosen{};
  std::function<void(int page_index, int annotation_index, std::string_view subtype)> on_media{};
  std::function<void(int page_index, PageViewEvent event)> on_page_view_event{};  // of a dynamic XFA form
  std::function<void(int page_index)> set_current_page{};                         // the same
  std::function<int()> get_current_page{};                                        // the same; -1 for none
  // The application asks its user before it opens anything.
  std::function<void(std::u16string_view url, bool append)> open_url{};
  std::function<std::vector<std::u16string>(const FileDialog& dialog)> choose_files{};

  // Editors of page content ask for these; see EditEvents and HostEntries.
  std::function<void(const EditNotifyEvent& event)> on_edit_notify{};  // frames, grips and guides to be drawn
  std::function<void(SelectionKind kind)> on_selection_changed{};
  std::function<void(UnsupportedEdit reason)> on_edit_refused{};
  std::function<void(int page_index)> on_page_changed{};  // by undoing, while no page is open for editing
  std::function<void(int page_index, const CJXQ_FloatRect& area)> show_area{};
  std::function<unsigned(unsigned commands, int page_index, CJXQ_PointF at)> show_edit_menu{};
  std::function<float()> get_zoom{};
  std::function<std::optional<SuppliedFont>(const FontRequest& request)> request_font{};
  std::function<std::shared_ptr<const CJXQ_DIBitmap>(std::string_view address)> fetch_html_image{};
  std::function<std::shared_ptr<const FontSurvey>(CJXQPDF_Page& page, const SurveyedFonts& fonts)>
      survey_fonts{};
  std::function<int()> get_draw_mode{};
  std::function<std::string(std::string_view name)> get_clipboard_format{};
  // Without it, set_clipboard_text gets the text alone.
  std::function<bool(std::u16string_view text, const std::map<std::string, std::string>& formats)>
      set_clipboard_data{};
  std::function<std::string(const CJXQ_DIBitmap& picture)> get_png_as_base64{};
  std::function<void(int page_index, const CJXQ_FloatRect& area,
                     const std::set<CJXQPDF_PageObject*>& objects)>
      on_tables_copied{};
  std::function<void(const std::map<std::string, std::string>& report)> on_script_report{};
};

// Who runs the scripts of a document's form. May return null.
using ScriptMaker = std::function<std::unique_ptr<ScriptRuntime>(FormEnvironment&)>;

}  // namespace pdf
