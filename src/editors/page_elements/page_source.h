#pragma once

#include <memory>
#include <vector>

#include "pdf/core/objects/fwd.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/host_entries.h"
#include "pdf/page/page_object.h"

class CPDFDoc_Environment;
class CPWL_FontMap;

namespace editors {

// A document whose pages get elements, and who uses it.
class PageSource {
 public:
  explicit PageSource(CPDFDoc_Environment& environment) : environment_(environment) {}
  virtual ~PageSource() = default;

  CJXQPDF_Document& GetDocument() const;
  CPWL_FontMap& GetWidgetFontMap() const;
  void MakeUndoable(std::unique_ptr<IJXQPDF_EditUndoRedo> change) const;  // and makes it
  pdf::LocalTime GetLocalTime() const;

  // Returns null for a page that nobody has loaded.
  virtual CJXQPDF_Page* GetPageInUse(int index) const;
  // The same, with all texts on the page that are open in an editor.
  CJXQPDF_Page* GetWholePageInUse(int index) const;
  virtual void OnPagesChanged(const std::vector<int>& indices);

  // An annotation has come into the page's "Annots", or gone from there.
  void OnAnnotationChanged(int page_index, CJXQPDF_Dictionary& annotation, bool is_there) const;

  // Page objects that are gone from their pages: editors may still point to them.
  std::vector<std::unique_ptr<CJXQPDF_PageObject>> retired;

 protected:
  CPDFDoc_Environment& environment_;
};

}  // namespace editors
