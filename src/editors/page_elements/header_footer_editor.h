#pragma once

#include <array>

#include "editors/page_elements/element_session.h"
#include "editors/page_elements/slot_text.h"
#include "editors/page_elements/text_look.h"

namespace editors {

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

}  // namespace editors

class CVQZ_PdfPageHeaderFooterEditor final : public editors::ElementEditor<editors::HeaderFooterSettings> {
 public:
  explicit CVQZ_PdfPageHeaderFooterEditor(std::shared_ptr<editors::PageSource> source)
      : ElementEditor(std::move(source), editors::kHeadersAndFooters) {}

  // Returns 2 if no font can show some of the text.
  int CheckSettings(const editors::HeaderFooterSettings& settings) override;
  std::string WriteSettingsXml(const editors::HeaderFooterSettings& settings) const override;

 private:
  editors::UndoItem Build(const editors::HeaderFooterSettings& settings, OldElements old_elements) override;
  editors::NumberedPages NumberPages(const editors::PageRange& range) const;
};
