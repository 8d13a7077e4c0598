#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "host/command_line/opened_document.h"
#include "pdf/page/page.h"

namespace xfa {
class DrawnPage;
class ReadForm;
}  // namespace xfa

namespace host {

class ScriptedHost;

// The pages that a person sees: those of the PDF file, or those that its XFA form lays out itself.
class ShownPages {
 public:
  explicit ShownPages(const OpenedDocument& opened);
  ~ShownPages();

  int CountPages() const;
  // See OpenedDocument::Pages.
  PageRange Pages(std::string_view operand) const;
  // Lasts until the next one is loaded. Null if the file lacks the page.
  CJXQPDF_Page* Load(int index, bool create_render_cache = true);
  // Whether the page would show more, had its form not asked for too much work. See
  // OpenedDocument::FailIfIncomplete.
  bool IsCutShort(int index) const;

 private:
  const OpenedDocument& opened_;
  std::unique_ptr<ScriptedHost> host_;  // runs the form
  xfa::ReadForm* form_ = nullptr;
  std::unique_ptr<xfa::DrawnPage> laid_out_page_;
  std::unique_ptr<CJXQPDF_Page> page_;
};

}  // namespace host
