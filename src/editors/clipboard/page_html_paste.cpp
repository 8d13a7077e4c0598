// Pastes HTML onto a page. Its texts, pictures and tables are placed below each other, starting at the given
// point.

#include "base/ascii.h"
#include "base/base64.h"
#include "editors/clipboard/edit_clipboard.h"
#include "editors/clipboard/pasted_table.h"
#include "editors/clipboard/rich_paste.h"
#include "editors/html_paste/html_reader.h"
#include "editors/images/image_editor.h"
#include "editors/manager/edit_manager.h"
#include "editors/text/text_editor.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using editors::Kind;

namespace {

constexpr float kGap = 5, kGapBelowTable = 10;

// Computes the place of the next object.
class PasteColumn {
 public:
  PasteColumn(const CPDFSDK_ViewPage& page, CJXQ_PointF point)
      : rotation_(static_cast<int>(page.PageViewGetRotationDegrees())), point_(point) {}

  CJXQ_PointF Next() const { return point_; }
  // The rectangle is in page coordinates, so "below" depends on how the page is turned. At 0
  // degrees a text 20 high moves the point from y 350 to 325 with a gap of 5. At 90 degrees the
  // width on the page is the visible height, and x grows instead.
  void GoBelow(const CJXQ_FloatRect& rect, float gap) {
    const float by = (rotation_ % 180 == 0 ? rect.Height() : rect.Width()) + gap;
    if (rotation_ == 0) point_.y -= by;
    if (rotation_ == 90) point_.x += by;
    if (rotation_ == 180) point_.y += by;
    if (rotation_ == 270) point_.x -= by;
  }

 private:
  const int rotation_;
  CJXQ_PointF point_;
};

bool IsWebAddress(std::string_view address) {
  // Without a colon the whole address is taken as the scheme, so a bare path doesn't match.
  const std::string_view scheme = address.substr(0, address.find(':'));
  return base::EqualsNoCase(scheme, "http") || base::EqualsNoCase(scheme, "https");
}

// Places the upper left corner of the text at the point.
void MoveTo(CJXQPDF_TextEditor& editor, CJXQPDF_EditHandle& text, CJXQ_PointF point) {
  // The point is mapped into the coordinates of the text first, because its rectangle is in these
  // and a text may be turned.
  const CJXQ_PointF corner = editor.MapPointToObject(&text, point);
  CJXQ_FloatRect rect = text.GetObjectRect(/*expand=*/false);
  rect.Translate(corner.x - rect.left, corner.y - rect.top);
  editor.Move(&text, rect, /*bind_to_table=*/false, editors::Undoable::No);
}

}  // namespace

bool EditClipboard::PasteHtmlImage(CPDFSDK_ViewPage& page, CJXQ_PointF point, const HtmlImage& image) {
  if (image.is_embedded) return PastePicture(page, point, Base64Decode(image.source));
  auto* const editor = dynamic_cast<CJXQPDF_ImageEditor*>(manager_.GetEditorByKind(Kind::Image));
  // The address is tested before the host is asked, so one that isn't on the web never gets there.
  return editor && IsWebAddress(image.source) &&
         editor->PasteBitmapAtPoint(&page, point, GetHost().HostFetchHtmlImage(image.source));
}

bool EditClipboard::PasteHtml(CPDFSDK_ViewPage& page, CJXQ_PointF point, std::u16string_view html) {
  auto* const text_editor = dynamic_cast<CJXQPDF_TextEditor*>(manager_.GetEditorByKind(Kind::Text));
  auto* const table_editor = dynamic_cast<CJXQPDF_TableEditor*>(manager_.GetEditorByKind(Kind::Table));
  std::vector<HtmlPasteItem> items =
      CJXQPDF_HtmlPasteReader(html).ReadItems(page.PageViewGetPDFPage()->GetBBox().Width());
  if (!text_editor || items.empty()) return false;
  CPWL_FontMap& fonts = manager_.GetEnvironment().EnvGetSDKDocument().FormFillGetOrCreateFontMap();
  PasteColumn column(page, point);
  std::vector<HandlePtr> pasted;
  editors::RichText text{.format = editors::PasteFormat::Html};
  const bool is_turned = !editors::IsNearZero(page.PageViewGetRotationDegrees());
  bool was_refused = false;
  // What could not be pasted leaves the column where it is, so that no hole appears in its place.
  const auto place = [&](HandlePtr handle, float gap) {
    if (!handle) return;
    column.GoBelow(handle->GetBoundingRect(/*with_owner=*/false), gap);
    pasted.push_back(std::move(handle));
  };
  // Turns the runs gathered so far into one block and empties the list for the next. It has to be
  // called before each table or picture, and once more at the end.
  const auto place_text = [&] {
    // Line breaks around tables and pictures are ignored.
    const auto trim = [](std::u16string& run) { run.erase(0, run.find_first_not_of(u'\n')); };
    // Leading runs of nothing but blanks and line breaks go entirely. The first run that remains
    // has some other character, so trimming its line breaks can't empty it.
    while (!text.runs.empty() && text.runs.front().text.find_first_not_of(u"\n ") == std::u16string::npos)
      text.runs.erase(text.runs.begin());
    if (text.runs.empty()) return;
    trim(text.runs.front().text);
    const HandlePtr handle = text_editor->PasteAsNewBlock(page, column.Next(), text, {});
    if (handle) MoveTo(*text_editor, *handle, column.Next());
    place(handle, kGap);
    text.runs.clear();
  };
  const auto place_table = [&](HtmlTable& table) {
    if (!table_editor) return;
    if (!is_turned) {
      return place(editors::PasteTable(*table_editor, page, std::move(table), column.Next(), fonts,
                                       editors::Undoable::Yes),
                   kGapBelowTable);
    }
    // The host is told once per paste, however many tables the HTML has.
    if (!std::exchange(was_refused, true))
      GetHost().HostNotifyUnsupported(pdf::UnsupportedEdit::TableOnTurnedPage);
    table_editor->ReportScriptEvent({{"eventname", "pdf_dialog_pop"}, {"funcname", "NotSupportTableInsert"}});
  };

  // A single table is pasted into the one that is being edited.
  Handle* const target =
      items.size() == 1 && std::holds_alternative<HtmlTable>(items[0]) ? GetTargetTable(page) : nullptr;
  if (target && table_editor && !is_turned) {
    // Pasting the source table can move the focus, so it is kept here and restored before the
    // cells go into the target. The shared pointer keeps the handle alive meanwhile.
    const HandlePtr focus = manager_.GetFocusHandle()->shared_from_this();
    // The HTML first becomes a table of its own on the page, from which the cells are taken over.
    // It is just a means to this end, so it isn't recorded for undo and is hidden again below.
    const auto source = editors::PasteTable(*table_editor, page, std::move(std::get<HtmlTable>(items[0])),
                                            point, fonts, editors::Undoable::No);
    if (!source) return false;
    manager_.SetFocusHandle(focus.get());
    // A focused text counts as the caret in a cell. Otherwise the last pointer position has to lie
    // in a cell of the target.
    const bool has_cell = focus->IsTextHandle() || static_cast<CJXQPDF_TableEditHandle*>(target)->CellAtPoint(
                                                       manager_.GetLastPointerPoint());
    const bool done = table_editor->PasteTableIntoTable(source.get(), target);
    table_editor->SetTableShown(*source, false);
    if (done) text_editor->ReportScriptEvent(editors::PasteReport(editors::PasteFormat::Html));
    return done || has_cell;  // words don't stand in for cells that the page has no room for
  }

  {
    const editors::NoRefresh no_refresh(*text_editor);
    manager_.SetFocusHandle(nullptr);
    text_editor->BeginUndoGroup();
    for (HtmlPasteItem& item : items) {
      if (HtmlRun* const run = std::get_if<HtmlRun>(&item)) {
        text.runs.push_back(std::move(*run));
        continue;
      }
      // Text that came before this table or picture has to be placed first, or it would end up
      // below it.
      place_text();
      if (HtmlTable* const table = std::get_if<HtmlTable>(&item)) {
        place_table(*table);
      } else if (PasteHtmlImage(page, column.Next(), std::get<HtmlImage>(item))) {
        // The last object is on top.
        place(manager_.GetRegistry().GetPageHandles(&page).back(), kGap);
      }
    }
    place_text();
    // Done before the group is closed, so that the selection belongs to the same undo step as the
    // pasted objects.
    SelectPasted(page, pasted);
    text_editor->EndUndoGroup(/*reverse_undo=*/false, /*last_item_last=*/false);
  }
  text_editor->InvalidateArea(&page, {});
  // A refused table counts as handled even if nothing else was pasted, because the host has
  // already been told.
  if (pasted.empty() && !was_refused) return false;
  text_editor->ReportScriptEvent(editors::PasteReport(editors::PasteFormat::Html));
  return true;
}
