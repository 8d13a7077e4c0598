#pragma once

// What controls and editors ask of the application. What it does not override it does not support.

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "graphics/bitmap/fwd.h"
#include "pdf/interaction/edit_events.h"
#include "pdf/interaction/spell_checker.h"
#include "pdf/page/fwd.h"

namespace pdf {

class FontSurvey;
class UndoRecorder;
struct FontRequest;
struct SuppliedFont;
struct SurveyedFonts;

struct MenuItem {
  int command = 0;  // 0 for a line between groups of items, which has no label
  std::u16string label;
  bool enabled = true;
};

struct LocalTime {
  uint16_t year = 0, month = 0, day_of_week = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;
};

// Areas and points are in the coordinates of their page.
class HostEntries : public EditEvents {
 public:
  virtual void RepaintRect(IJXQ_Page&, const CJXQ_FloatRect& /*area*/) {}
  virtual bool WantsControlRects() const { return false; }
  virtual void ReportControlRect(IJXQ_Page&, const CJXQ_FloatRect& /*area*/) {}
  virtual void SetCursor(int /*cursor*/) {}

  // Returns nothing if there are no timers. The ids may be any number.
  virtual std::optional<int> SetTimer(int /*milliseconds*/, std::function<void()> /*on_tick*/) { return {}; }
  virtual void KillTimer(int /*id*/) {}
  virtual LocalTime GetLocalTime() { return {}; }
  virtual std::u16string GetUserName() { return {}; }  // the author of new annotations

  // Returns the chosen command, or 0.
  virtual int ShowPopupMenu(const std::vector<MenuItem>& /*items*/, IJXQ_Page&, CJXQ_PointF) { return 0; }
  // For text on pages an application may have a menu of its own. It is given the bits of the commands that it
  // may offer, and returns that of the chosen one: 0x4 cut, 0x8 copy, 0x10 paste, 0x20 delete, 0x40 select
  // all, 0x80 paste as plain text, 0x100 select all text of the page.
  virtual bool HasContextMenu() const { return false; }
  virtual unsigned HostShowContextMenu(unsigned /*commands*/, IJXQ_Page&, CJXQ_PointF) { return 0; }
  // The label of a menu item in the user's language.
  virtual std::u16string GetMenuLabel(int /*index*/) { return {}; }

  // Returns null if text isn't checked.
  virtual SpellChecker* GetSpellChecker() { return nullptr; }

  virtual std::u16string GetClipboardText() { return {}; }
  virtual bool SetClipboardText(std::u16string_view /*text*/) { return false; }
  // These serve other formats, by the names under which applications register them, such as "HTML Format".
  virtual std::string GetClipboardFormat(std::string_view /*name*/) { return {}; }
  // Replaces all that the clipboard holds.
  virtual bool SetClipboardData(std::u16string_view text,
                                const std::map<std::string, std::string>& /*formats*/) {
    return SetClipboardText(text);
  }

  // Returns null if changes cannot be undone.
  virtual UndoRecorder* GetUndoRecorder() { return nullptr; }
  // This is called for the menu of a text field. If the application has done nothing it returns false, and
  // the field does it.
  virtual bool UndoLastStep() { return false; }
  virtual bool RedoLastStep() { return false; }

  // Returns null for a page that the application does not show.
  virtual IJXQ_Page* GetShownPage(int /*index*/) { return nullptr; }
  virtual IJXQ_Page* GetCurrentPage() { return nullptr; }
  virtual void SetCurrentPage(IJXQ_Page* /*page, or null for none*/) {}

  // ---- Editing of page content ----
  virtual void HostShowRect(int /*page_index*/, const CJXQ_FloatRect&) {}  // brings the area into view
  virtual float GetViewZoom() { return 1; }
  virtual bool IsEditLocked() { return false; }  // while a longer command runs, input has no effect
  virtual int GetDrawMode() { return 0; }
  // A picture for copied HTML: a PNG file, written in Base64. Empty if the application writes none.
  virtual std::string GetPngAsBase64(const CJXQ_DIBitmap&) { return {}; }
  // Returns a picture of a pasted web page; null if the application does not load it. Only web addresses come
  // here, never paths of files.
  virtual std::shared_ptr<const CJXQ_DIBitmap> HostFetchHtmlImage(std::string_view /*address*/) {
    return nullptr;
  }
  // Tables were copied. Applications may add a picture of them to the clipboard, which has their text and
  // HTML already: these objects of the page, which last for this call, in this area.
  virtual void OnTablesCopied(IJXQ_Page&, const CJXQ_FloatRect& /*area*/,
                              const std::set<CJXQPDF_PageObject*>&) {}
  // Is asked for a font when one that was made from a scan lacks characters; see font_request.h.
  virtual std::optional<SuppliedFont> RequestFont(const FontRequest&);
  // An application that knows more of fonts than they tell says so first, and is then asked once for each
  // page whose text is edited; see font_survey.h.
  virtual bool HasFontSurveys() const { return false; }
  virtual std::shared_ptr<const FontSurvey> SurveyFonts(CJXQPDF_Page&, const SurveyedFonts&) {
    return nullptr;
  }
};

}  // namespace pdf
