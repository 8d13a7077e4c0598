#pragma once

// The application's tool for the text of pages: a click puts the caret into the text that was recognised
// there.

#include <optional>
#include <string>
#include <vector>

#include "editors/section/controller/section_controller.h"

class SectionEditCtrlHolder;

namespace host {

// Pages whose content an XFA form lays out, and those that were not read whole, have no text for it.
class TextTool {
 public:
  explicit TextTool(CPDFDoc_Environment& environment);

  bool IsChosen() const;
  void Choose();

  // Opens every text box of a page and writes it back, as if its text had been changed. That can be undone.
  void Rewrite(CPDFSDK_ViewPage& page);

  // The places of a text on a page, a box for each line that it stands on. `options` are those of
  // pdf::find_option. With a replacement, it now stands there instead; each changed block is an undo item.
  using Boxes = std::vector<CJXQ_FloatRect>;
  std::vector<Boxes> Find(CPDFSDK_ViewPage& page, std::u16string_view text, int options,
                          const std::optional<std::u16string>& replacement);

  void Click(CPDFSDK_ViewPage& page, CJXQ_PointF at, pdf::EventFlags flags, int times);
  void RightClick(CPDFSDK_ViewPage& page, CJXQ_PointF at, pdf::EventFlags flags);
  void Drag(CPDFSDK_ViewPage& page, CJXQ_PointF from, CJXQ_PointF to, pdf::EventFlags flags);
  void Press(CPDFSDK_ViewPage& page, int key, pdf::EventFlags flags);
  void Type(CPDFSDK_ViewPage& page, char32_t character);
  void Compose(CPDFSDK_ViewPage& page, std::u16string_view text, int caret);
  // Returns what could not be set in the font around the caret, since the last call.
  std::vector<CJXQPDF_SectionFontNotice> TakeFontNotices();
  bool SetFormat(const CJXQPDF_SectionTextFormat& format);
  void Commit();
  // Writes the content of all pages whose text was changed. They stay open. False if one can't be written.
  bool WriteEditedPages();

 private:
  CJXQPDF_PageSectionEditCtrl& Controller();
  // Recognises the page's text, the first time. Null if the page has none that may be written back.
  CJXQPDF_PageSectionEditCtrl* OpenPage(CPDFSDK_ViewPage& page);

  CPDFDoc_Environment& environment_;
  SectionEditCtrlHolder* holder_;  // the environment owns it
};

}  // namespace host
