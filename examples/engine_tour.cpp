// Shows how a program uses the engine itself: it draws a page on a device of its own, selects text, finds
// tables and decodes a stream piece by piece. As an application with a window, it also lets somebody type
// into a form or a page.

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file_stream.h"
#include "base/utf8.h"
#include "editors/documents/office_helpers.h"
#include "editors/manager/edit_manager.h"
#include "editors/section_merge/section_merge.h"
#include "graphics/device/render_device.h"
#include "graphics/device/render_device_driver.h"
#include "graphics/raster/path_data.h"
#include "host/file_writer.h"
#include "host/own_host.h"
#include "host/session/undo_stack.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/filters/data_filter.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/page/page.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/text/device_text.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/text/text_page.h"
#include "xfa/application/engine.h"
#include "xfa/application/store_form.h"
#include "xfa/script/form_scripts.h"

namespace {

// A device that lists what is drawn. A real one would pass it on to a printer or a window, and would also
// clip.
class ListingDriver final : public IJXQ_RenderDeviceDriver {
 public:
  ListingDriver(int width, int height) : width_(width), height_(height) {}

  int GetDeviceCaps(pdf::DeviceCap cap) const override {
    switch (cap) {
      case pdf::DeviceCap::Class:
        return pdf::kDisplayDevice;
      case pdf::DeviceCap::Width:
        return width_;
      case pdf::DeviceCap::Height:
        return height_;
      case pdf::DeviceCap::BitsPerPixel:
        return 32;
      default:
        return 0;  // no transparency, no blending: the engine brings such parts as opaque pictures
    }
  }
  void SaveState() override {}
  void RestoreState(bool) override {}
  bool ClipToFilledPath(const CJXQ_PathData&, const CJXQ_Matrix*, pdf::FillMode) override { return true; }

  bool DrawPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix, const CJXQ_StrokeStyleData* style,
                pdf::PaintColor fill_color, pdf::PaintColor stroke_color, pdf::FillMode, BlendType) override {
    CJXQ_FloatRect box = path.GetBoundingBox();
    if (matrix) box.Transform(*matrix);
    std::printf("  %s #%06X from (%.0f, %.0f) to (%.0f, %.0f)\n", style ? "line" : "area",
                (style ? stroke_color : fill_color).word & 0xFFFFFF, box.left, box.bottom, box.right,
                box.top);
    return true;
  }
  bool DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top, pdf::PaintColor, BlendType) override {
    std::printf("  picture of %d x %d pixels at (%d, %d)\n", bitmap.width(), bitmap.height(), left, top);
    return true;
  }
  bool DrawStretchedBitmap(const CJXQ_DIBSource&, int left, int top, int width, int height, pdf::PaintColor,
                           pdf::ScaleOptions, BlendType) override {
    std::printf("  picture stretched to %d x %d pixels at (%d, %d)\n", width, height, left, top);
    return true;
  }
  bool DrawDeviceText(std::span<const pdf::PositionedGlyph> glyphs, float font_size, const CJXQ_Matrix&,
                      pdf::PaintColor) override {
    std::printf("  %zu glyphs of size %.0f\n", glyphs.size(), font_size);
    return true;
  }

 private:
  const int width_, height_;
};

void Draw(CJXQPDF_Page& page) {
  const int width = static_cast<int>(page.GetPageWidth()), height = static_cast<int>(page.GetPageHeight());
  CJXQ_RenderDevice device;
  if (!device.SetDeviceDriver(std::make_unique<ListingDriver>(width, height))) return;
  std::puts("drawn:");
  CJXQPDF_RenderContext(page).AppendLayerAndRender(device, page, page.GetDisplayMatrix(0, 0, width, height));
}

// The rectangle is in the page's own units, whose y grows upwards.
void SelectText(CJXQPDF_Page& page, const CJXQ_FloatRect& rect) {
  CJXQPDF_TextPage text(&page);
  text.ExtractPage();
  const pdf::CharRange range = text.CountCharsCenteredInRect(rect);
  std::printf("selected: %s\n", Utf16ToUtf8String(text.GetRangeText(range.start, range.count)).c_str());
  for (const pdf::SelectionRect& line : text.GetRangeRects(range.start, range.count))
    std::printf("  %.0f wide, starts at %.0f\n", line.rect.Width(), line.rect.left);
}

void ExportTables(CJXQPDF_Page& page) {
  CPDFSDK_LrSectionMerge merge;
  merge.SetMergeOption(&page);
  merge.Merge(&page, pdf::merge_mode::kTables);
  for (const LayoutTableHtml& table : merge.TakeTableLayouts())
    std::printf("table of %zu rows:\n%s\n", table.table.rows.size(), Utf16ToUtf8String(table.html).c_str());
}

// Needs little memory, however large the stream is.
void DecodeContent(const CJXQPDF_Page& page) {
  const CJXQPDF_Stream* const stream = page.GetDict()->GetStreamFor("Contents");
  if (!stream) return;  // it may also be an array of streams
  const std::unique_ptr<CJXQPDF_StreamFilter> filter = CreateStreamFilter(*stream, /*raw=*/false);
  uint8_t block[64];
  size_t total = 0, pieces = 0;
  while (const size_t size = filter->ReadBlock(block)) total += size, ++pieces;
  std::printf("content: %zu bytes in %zu pieces\n", total, pieces);
}

// An application whose window shows the first page. Its clipboard, menus and clock would be further
// callbacks; each may be left out, and so may the list of changes.
class Application {
 public:
  explicit Application(const char* path) : document_(helpers_) {
    if (!pdf::HasOpenPages(document_.OpenFile(std::string(path)))) return;
    document_.SetHostCallbacks(
        {.on_area_changed =
             [this](int page, const CJXQ_FloatRect& area) {
               if (page == 0) stale_.push_back(area);
             },
         .on_caret_moved =
             [this](int page, const CJXQ_FloatRect& caret) {
               caret_ = {page, caret};
             },
         .on_edit_notify = [this](const pdf::EditNotifyEvent& event) { KeepSelection(event); }});
    FormFillEnvironment& form = editors::FormOf(document_);
    form.SetUndoRecorder(&changes_);
    environment_ = std::dynamic_pointer_cast<CPDFDoc_Environment>(form.ShareEnvironment());
    FormFillOpenDocument(
        environment_);  // starts the document's scripts: fields calculate with their functions
    page_.emplace(document_.GetPage(0));
    if (!page_->IsComplete() || !form.EnsurePageView(*document_.GetPage(0), /*create=*/true)) return;
    view_ = Editing().FormFillEnvGetPageView((*page_)->GetSdkKey(), /*create=*/false);
    const pdf::PageSize size = (*page_)->GetSize();
    const int width = static_cast<int>(size.width), height = static_cast<int>(size.height);
    picture_.Create(width, height, DIB_Rgb32);
    // An XFA form may lay out its own pages. They have no other content, and their points count from the top.
    if (Content()) to_window_ = Content()->GetDisplayMatrix(0, 0, width, height);
    stale_.push_back(to_window_.InverseOrIdentity().TransformRect(
        CJXQ_FloatRect::FromCorners(0, 0, size.width, size.height)));
  }
  ~Application() {
    if (environment_) editors::FormOf(document_).SetUndoRecorder(nullptr);
  }

  bool IsOpen() const { return view_ != nullptr; }

  // Paints anew what the engine has named since the last time, and then what lies over the page: the caret,
  // which blinks, and what is selected of the page's text. In fields, the engine paints the selection.
  void Show() {
    std::printf("shown: %zu areas", stale_.size());
    for (const CJXQ_FloatRect& area : std::exchange(stale_, {})) PaintPage(area);

    window_ = std::move(*picture_.Clone());
    CJXQ_GeDevice device;
    device.Attach(&window_);
    for (const pdf::EditFrameRecord& frame : selection_)
      device.FillRect(ToWindow(frame.quad.GetBoundingRect()), frame.color);
    if (caret_.page == 0) device.FillRect(ToWindow(caret_.box), pdf::kOpaqueBlack);
    if (caret_.page == 0) std::printf(", caret at %.0f", caret_.box.left);
    std::printf(", %zu texts selected\n", selection_.size());
  }

  // The field at this place gets the keys; where there is none, the text of the page.
  void Click(CJXQ_PointF at) {
    const auto click = [&] {
      const pdf::EventScope event;  // stands around whatever a user does
      view_->OnMouseMove(at, 0);
      view_->OnLButtonDown(at, 0);
      view_->OnLButtonUp(at, 0);
    };
    Editing().SetEditMode(pdf::EditMode::Annotations);  // while text is edited, fields get no clicks
    click();
    if (Editing().GetFocusAnnot()) return;
    Editing().SetEditMode(pdf::EditMode::Content);
    FormFillEnvGetEditManager(*environment_);  // the first call registers the editor
    click();
  }
  void DoubleClick(CJXQ_PointF at) {  // selects a word
    const pdf::EventScope event;
    view_->OnLButtonDblClk(at, 0);
    view_->OnLButtonUp(at, 0);
  }
  void Type(std::u16string_view text) {
    for (const char16_t letter : text) {
      const pdf::EventScope event;
      view_->OnChar(letter, 0);
    }
  }
  bool Undo() {
    const pdf::EventScope event;
    Editing().StoreChoice();  // of a list in use
    return changes_.Undo();
  }
  // Reads what the page says now. A paragraph that somebody has clicked into is missing from it until the
  // edited pages are written.
  void ReadPage() {
    const pdf::EventScope event;
    if (!Content() || !FormFillEnvGetEditManager(*environment_).WriteEditedPages()) return;
    CJXQPDF_TextPage text(Content());
    text.ExtractPage();
    std::printf("page says: %s\n", Utf16ToUtf8String(text.GetRangeText(0, pdf::kToTheEnd)).c_str());
  }

  bool Save(const char* path) {
    const pdf::EventScope event;
    Editing().KillFocusAnnot();  // a field stores what was typed when it is left, and others calculate
    Editing().EndEditing();
    if (!FormFillEnvGetEditManager(*environment_).WriteEditedPages()) return false;
    if (!xfa::StoreForm(document_)) return false;  // does nothing for other forms
    pdf::AddedFonts::Of(*document_.GetDocument()).Refresh();
    return static_cast<bool>(host::SaveDocument(*document_.GetDocument(), path));
  }

 private:
  CPDFSDK_FormFillDoc& Editing() const { return environment_->EnvGetSDKDocument(); }
  CJXQPDF_Page* Content() const { return (*page_)->GetEnginePage(); }
  CJXQ_IntRect ToWindow(const CJXQ_FloatRect& area) const {
    return to_window_.TransformRect(area).GetOuterRect();
  }

  void PaintPage(const CJXQ_FloatRect& area) {
    CJXQ_GeDevice device;
    device.Attach(&picture_);
    const CJXQ_IntRect clip = ToWindow(area);
    device.SetClipRect(clip);
    device.FillRect(clip, pdf::kOpaqueWhite);
    if (Content()) CJXQPDF_RenderContext(*Content()).AppendLayerAndRender(device, *Content(), to_window_);
    FormFillDraw(environment_, device, (*page_)->GetSdkKey(), (*page_)->GetAnnotList(), clip, to_window_);
  }

  // The engine tells of all frames on a page at once, and again whenever they change.
  void KeepSelection(const pdf::EditNotifyEvent& event) {
    if (event.code != pdf::EditNotice::SetFrames && event.code != pdf::EditNotice::SetEmptyFrame) return;
    selection_ = std::get<std::vector<pdf::EditFrameRecord>>(event.payload);
    std::erase_if(selection_, [](const pdf::EditFrameRecord& frame) { return !frame.is_selection; });
  }

  struct Caret {
    int page = -1;  // there is none
    CJXQ_FloatRect box;
  };

  std::vector<CJXQ_FloatRect> stale_;
  Caret caret_;
  std::vector<pdf::EditFrameRecord> selection_;
  editors::OfficeHelpers helpers_;
  CVQZ_PDFDocument document_;
  host::UndoStack changes_;  // the engine tells what can be undone, and the application keeps it
  std::shared_ptr<CPDFDoc_Environment> environment_;
  std::optional<pdf::PageLoad> page_;  // keeps it loaded
  CPDFSDK_ViewPage* view_ = nullptr;
  CJXQ_DIBitmap picture_, window_;  // the page alone, and what the user sees
  CJXQ_Matrix to_window_;
};

// Types a text, one letter too many.
bool TypeAndSave(const char* path, CJXQ_PointF at, std::string_view text, const char* output) {
  // Without an engine for them, XFA forms open as plain PDF pages, and their values are not kept up to date.
  GetXFAApp().SetXFAEngine(std::make_unique<xfa::Engine>(CreateScriptContext));
  Application application(path);
  if (!application.IsOpen()) return false;
  application.Show();
  application.Click(at);
  application.Show();
  application.Type(CJXQ_WideString::FromUTF8(text) + u"?");
  application.Show();
  if (application.Undo()) application.Show();
  application.ReadPage();
  application.DoubleClick(at);
  application.Show();
  return application.Save(output);
}

}  // namespace

int main(int count, char** words) {
  if (count != 6 && count != 8)
    return std::fputs("usage: engine_tour FILE.pdf LEFT BOTTOM RIGHT TOP [TEXT OUTPUT.pdf]\n", stderr), 2;
  host::InstallOwnHost();  // codecs and fonts; an application may bring its own

  CJXQPDF_Parser parser;
  const std::shared_ptr<IJXQ_FileRead> file = CreateFileReadFromPath(words[1]);
  if (!file || parser.StartParse(file) != pdf::ParseStatus::Success)
    return std::fprintf(stderr, "%s: cannot be opened\n", words[1]), 1;
  CJXQPDF_Document& document = *parser.GetDocument();
  CJXQPDF_Dictionary* const dictionary = document.GetPage(0);
  if (!dictionary) return std::fprintf(stderr, "%s: has no page\n", words[1]), 1;

  CJXQPDF_Page page;
  page.Load(&document, dictionary);
  page.ParseContent();
  Draw(page);
  const auto number = [&](int index) { return std::strtof(words[index], nullptr); };
  const CJXQ_FloatRect rect = CJXQ_FloatRect::FromCorners(number(2), number(3), number(4), number(5));
  SelectText(page, rect);
  DecodeContent(page);
  ExportTables(page);  // last: it may cut text objects where a cell ends
  if (count == 8 && !TypeAndSave(words[1], rect.Center(), words[6], words[7]))
    return std::fprintf(stderr, "%s: cannot be edited, or not be saved\n", words[1]), 1;
}
