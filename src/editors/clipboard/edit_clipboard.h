#pragma once

// Copies and pastes page content. Complete copies of the objects are kept here, while the host's clipboard
// gets text, HTML and a picture of them. Paste uses the kept copies as long as nobody else has changed the
// clipboard.
//
// Files that pasted content refers to are never opened. Pictures are on the clipboard themselves, or the
// application loads them from the web.

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "editors/clipboard/clipboard_data.h"
#include "editors/fwd.h"
#include "pdf/sdk/fwd.h"

struct HtmlImage;

class EditClipboard {
 public:
  using Handle = CJXQPDF_EditHandle;
  using HandlePtr = std::shared_ptr<CJXQPDF_EditHandle>;

  explicit EditClipboard(CJXQPDF_EditManager& manager) : manager_(manager) {}
  EditClipboard(const EditClipboard&) = delete;
  EditClipboard& operator=(const EditClipboard&) = delete;

  // Both take the selected characters of a text that is being edited, and else the whole object. They return
  // false, and leave the clipboard as it is, if there is nothing to copy.
  bool Copy(Handle& handle);
  bool Cut(Handle& handle);
  // Pastes with the upper left corner at `point`.
  bool Paste(CPDFSDK_ViewPage& page, CJXQ_PointF point, bool plain_text);
  bool PasteIntoText(Handle& text, bool plain_text);
  bool CanPasteIntoText() const;
  bool HoldsTable() const;  // copied here, or in HTML

 private:
  struct HeldCopy {
    HandlePtr handle = nullptr;  // has no page, since that may be closed
    CJXQ_FloatRect rect;         // on its page
    CJXQ_PointF corner;          // the upper left corner of an upright text, on the page
    int rotation = 0;            // of the page when it was copied, in degrees
  };
  struct Outgoing;

  pdf::HostEntries& GetHost() const;
  bool IsOwn(const ClipboardData& data) const { return !copies_.empty() && data == sent_; }
  // `report` is the name under which a copied table is reported.
  bool CopyAll(Handle& handle, std::string_view report);
  void CopyOne(Handle& handle, bool whole, Outgoing& out);
  // Returns the table that is being edited on the page, if no cells are selected in it; else null.
  Handle* GetTargetTable(const CPDFSDK_ViewPage& page) const;
  bool PasteIntoTable(Handle& table, HeldCopy& copy);
  bool PasteCopies(CPDFSDK_ViewPage& page, CJXQ_PointF point);
  // Tables are pasted with their upper left corner at `table_corner`, if there is one; all else is moved
  // `by`.
  HandlePtr PasteCopy(const HeldCopy& copy, CPDFSDK_ViewPage& page, CJXQ_PointF by,
                      std::optional<CJXQ_PointF> table_corner);
  bool PastePicture(CPDFSDK_ViewPage& page, CJXQ_PointF point, std::string_view file);
  bool PasteHtmlImage(CPDFSDK_ViewPage& page, CJXQ_PointF point, const HtmlImage& image);
  // Pastes texts, pictures and tables one below the other; see page_html_paste.cpp.
  bool PasteHtml(CPDFSDK_ViewPage& page, CJXQ_PointF point, std::u16string_view html);
  // What several things become is one selection, and one step to be undone.
  void SelectPasted(CPDFSDK_ViewPage& page, const std::vector<HandlePtr>& pasted);

  CJXQPDF_EditManager& manager_;
  std::vector<HeldCopy> copies_;
  ClipboardData sent_;  // as the host gives it back
};
