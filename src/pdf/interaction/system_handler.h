#pragma once

// What controls see of the application. It belongs to the form-fill environment of a document.

#include <map>

#include "pdf/font/fonts/font_types.h"
#include "pdf/interaction/field_event.h"
#include "pdf/interaction/host_entries.h"

namespace pdf {

// A page as it is shown at present. All page views derive from this.
struct ShownPage {
  IJXQ_Page* page = nullptr;
  CJXQ_Matrix view_matrix;  // from the page to the device on which it was drawn last
};

enum class RectSpace { Page, Device };

}  // namespace pdf

class CJXQ_SystemHandler {
 public:
  explicit CJXQ_SystemHandler(pdf::HostEntries& host) : host_(host) {}
  CJXQ_SystemHandler(const CJXQ_SystemHandler&) = delete;
  CJXQ_SystemHandler& operator=(const CJXQ_SystemHandler&) = delete;

  pdf::HostEntries& GetHost() const { return host_; }

  // ---- Repainting ----

  // In page space, `top` is the smaller y. The view may be null.
  void ReportPageRect(const pdf::ShownPage* view, const CJXQ_IntRect& rect, pdf::RectSpace space);
  void RepaintRect(IJXQ_Page* page, const CJXQ_FloatRect& rect);
  // Until this is undone, nothing is repainted. Calls may lie inside each other.
  void SuspendRepaint() {
    if (suspensions_++ == 0) held_back_.clear();
  }
  void ResumeRepaint() { --suspensions_; }
  bool IsRepaintEnabled() const { return suspensions_ == 0; }
  // What would have been repainted since the outermost suspension began: an area for each page.
  const std::map<IJXQ_Page*, CJXQ_FloatRect>& GetHeldBack() const { return held_back_; }

  bool CanReportControlRect() const { return host_.WantsControlRects(); }
  void ReportControlRect(IJXQ_Page* page, const CJXQ_Matrix& control_to_page, const CJXQ_FloatRect& rect);

  // ---- The rest of the window system ----

  std::u16string GetPageObjectText() { return host_.GetClipboardText(); }  // for pasting
  bool SetPageObjectText(std::u16string_view text) { return host_.SetClipboardText(text); }

  void SetCursor(int cursor) { host_.SetCursor(cursor); }
  int TrackPopupMenu(const std::vector<pdf::MenuItem>& items, IJXQ_Page* page, CJXQ_PointF point) {
    return page ? host_.ShowPopupMenu(items, *page, point) : 0;
  }
  std::optional<int> SetTimer(int milliseconds, std::function<void()> on_tick) {
    return host_.SetTimer(milliseconds, std::move(on_tick));
  }
  void KillTimer(int id) { host_.KillTimer(id); }
  pdf::LocalTime GetHostTimeRecord() { return host_.GetLocalTime(); }

  static bool IsShiftKeyDown(pdf::EventFlags flags) { return (flags & pdf::kShiftKey) != 0; }
  static bool IsCtrlKeyDown(pdf::EventFlags flags) { return (flags & pdf::kCtrlKey) != 0; }
  static bool IsAltKeyDown(pdf::EventFlags flags) { return (flags & pdf::kAltKey) != 0; }

  // What an input method writes belongs to its charset. kDefault: no input method.
  pdf::FontCharset GetCharsetOverride() const { return charset_override_; }
  void SetCharsetOverride(pdf::FontCharset charset) { charset_override_ = charset; }

 private:
  pdf::HostEntries& host_;
  int suspensions_ = 0;
  std::map<IJXQ_Page*, CJXQ_FloatRect> held_back_;
  pdf::FontCharset charset_override_ = pdf::FontCharset::kDefault;
};
