#pragma once

#include <array>

#include "editors/page_elements/element_session.h"
#include "editors/page_elements/slot_text.h"
#include "editors/page_elements/text_look.h"

namespace officecomp {

struct HeaderFooterSettings {
  enum Slot { HeaderLeft = 0, HeaderCentre, HeaderRight, FooterLeft, FooterCentre, FooterRight };

  PageRange pages = {};
  TextStyle style = {};  // neither bold nor italic
  std::array<HeaderFooterSlot, 6> slots = {};
  float margin_top = 36, margin_bottom = 36, margin_left = 36, margin_right = 36;
  bool fixed_print = false;  // then it is on no layer

  // These only travel with the document.
  int shrink = 0;
  int page_offset = 1;
  int page_number_format = 0;
  int date_format = 0;
};

}  // namespace officecomp

class CVQZ_PdfPageHeaderFooterEditor final
    : public officecomp::ElementEditor<officecomp::HeaderFooterSettings> {
 public:
  explicit CVQZ_PdfPageHeaderFooterEditor(std::shared_ptr<officecomp::PageSource> source)
      : ElementEditor(std::move(source), officecomp::kHeadersAndFooters) {}

  // 2 if no font can show some of the text.
  int CheckSettings(const officecomp::HeaderFooterSettings& settings) override;
  std::string WriteSettingsXml(const officecomp::HeaderFooterSettings& settings) const override;

 private:
  officecomp::UndoItem Build(const officecomp::HeaderFooterSettings& settings,
                             OldElements old_elements) override;
  officecomp::NumberedPages NumberPages(const officecomp::PageRange& range) const;
};
