#pragma once

// Watermarks, backgrounds, headers and footers of the document that a scripted host shows.

#include <memory>

#include "editors/page_elements/background_editor.h"
#include "editors/page_elements/header_footer_editor.h"
#include "editors/page_elements/watermark_editor.h"

namespace host {

struct Stamps {
  explicit Stamps(CPDFDoc_Environment& environment);

  CVQZ_PdfPageWatermarkEditor watermarks;
  CVQZ_PdfPageBackgroundEditor backgrounds;
  CVQZ_PdfPageHeaderFooterEditor headers;

 private:
  explicit Stamps(const std::shared_ptr<editors::PageSource>& source)
      : watermarks(source), backgrounds(source), headers(source) {}
};

}  // namespace host
