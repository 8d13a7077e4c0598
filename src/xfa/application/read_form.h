#pragma once

// The XFA form of a PDF file, merged with its data and laid out, for those who only read it. No script runs.

#include <memory>
#include <string>
#include <vector>

#include "pdf/core/objects/fwd.h"
#include "xfa/fwd.h"
#include "xfa/layout/layout_item.h"

namespace xfa {

class DrawnPage;

class ReadForm {
 public:
  // Null for a file without a form that can be read.
  static std::unique_ptr<ReadForm> Open(CJXQPDF_Document& document);
  ~ReadForm();

  XfaDocument& GetXfaDocument();
  const IXFA_DocLayout& GetLayout();
  // Null if there is no such page.
  std::unique_ptr<DrawnPage> DrawPage(int index);

  struct Widget {
    int page = 0;  // from 0
    Box box;       // of the value alone, from the page's upper left corner
  };
  // Of a field that has been laid out; of a group, those of its members. Parts of a cut field stand one by
  // one.
  std::vector<Widget> GetWidgets(CXFA_Node& field);

 private:
  struct Parts;
  explicit ReadForm(CJXQPDF_Document& document);

  std::unique_ptr<Parts> parts_;
};

}  // namespace xfa
