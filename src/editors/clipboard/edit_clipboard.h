#pragma once

// Copying and pasting of what the editors of page content edit. Copies are kept with all they have. The
// host's clipboard gets text, HTML and a picture of them; as long as it holds just that, pasting takes the
// copies.
//
// Nothing that others have put on the clipboard is opened: pictures come from it whole, or not at all.

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "editors/clipboard/clipboard_data.h"
#include "editors/fwd.h"
#include "pdf/sdk/fwd.h"

class EditClipboard {
 public:
  using Handle = CJXQPDF_EditHandle;
  using HandlePtr = std::shared_ptr<CJXQPDF_EditHandle>;

  explicit EditClipboard(CJXQPDF_EditManager& manager) : manager_(manager) {}
  EditClipboard(const EditClipboard&) = delete;
  EditClipboard& operator=(const EditClipboard&) = delete;

  // Of a text that is being edited, the selected characters. False, and the clipboard keeps what it has, if
  // there is nothing to copy.
  bool Copy(Handle& handle);
  bool Cut(Handle& handle);
  // With the upper left corner at the point.
  bool Paste(CPDFSDK_ViewPage& page, CJXQ_PointF point, bool plain_text);
  bool PasteIntoText(Handle& text, bool plain_text);
  bool CanPasteIntoText() const;
  bool HoldsTable() const;  // a copied one, or one in HTML

 private:
  struct HeldCopy {
    HandlePtr handle = nullptr;  // without a page: that may be closed in the meantime
    CJXQ_FloatRect rect;         // on its page
    CJXQ_PointF corner;          // where the upper left corner of an upright text was on the page
    int rotation = 0;            // by which the page was shown, in degrees
  };
  struct Outgoing;

  pdf::HostEntries& GetHost() const;
  bool IsOwn(const ClipboardData& data) const { return !copies_.empty() && data == sent_; }
  // `report`: the name under which a copied table is reported.
  bool CopyAll(Handle& handle, std::string_view report);
  void CopyOne(Handle& handle, bool whole, Outgoing& out);
  // The table that is being edited on the page, and has no selected cells; null if there is none.
  Handle* GetTargetTable(const CPDFSDK_ViewPage& page) const;
  bool PasteIntoTable(Handle& table, HeldCopy& copy);
  bool PasteCopies(CPDFSDK_ViewPage& page, CJXQ_PointF point);
  // A table goes to the corner for tables, if there is one.
  HandlePtr PasteCopy(const HeldCopy& copy, CPDFSDK_ViewPage& page, CJXQ_PointF by,
                      std::optional<CJXQ_PointF> table_corner);
  bool PastePicture(CPDFSDK_ViewPage& page, CJXQ_PointF point, std::string_view file);
  // The texts, pictures and tables of a page, one below the other; see page_html_paste.cpp.
  bool PasteHtml(CPDFSDK_ViewPage& page, CJXQ_PointF point, std::u16string_view html);
  // What several things become is one selection, and one step to be undone.
  void SelectPasted(CPDFSDK_ViewPage& page, const std::vector<HandlePtr>& pasted);

  CJXQPDF_EditManager& manager_;
  std::vector<HeldCopy> copies_;
  ClipboardData sent_;  // as the host gives it back
};
