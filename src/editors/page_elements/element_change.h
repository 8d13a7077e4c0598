#pragma once

#include <memory>
#include <vector>

#include "editors/page_elements/element_kind.h"
#include "editors/page_elements/page_entries.h"
#include "editors/page_elements/page_source.h"
#include "pdf/interaction/change.h"
#include "pdf/page/page_objects.h"

namespace editors {

// Elements that come on pages and go from them, all in one step of the undo stack.
class ElementChange final : public IJXQPDF_EditUndoRedo {
 public:
  struct ChangedPage {
    uint32_t number = 0;  // of its dictionary
    PageEntries before, after;
  };

  ElementChange(const std::shared_ptr<PageSource>& source, const ElementKind& kind,
                std::vector<ChangedPage> pages)
      : source_(source), kind_(kind), pages_(std::move(pages)) {}

  bool Undo() override { return Show(&ChangedPage::after, &ChangedPage::before); }
  bool Redo() override { return Show(&ChangedPage::before, &ChangedPage::after); }
  bool CollectPageIndices(std::set<int>& pages) override;

 private:
  using State = PageEntries ChangedPage::*;

  bool Show(State from, State to);
  void ShowOn(PageSource& source, CJXQPDF_Dictionary& page, CJXQPDF_Page* page_in_use,
              const PageEntries& from, const PageEntries& to);
  // `page_in_use` is null unless it has its objects.
  void ExchangeInNewContent(PageSource& source, CJXQPDF_Dictionary& page, CJXQPDF_Page* page_in_use,
                            const PageEntries& to);
  void ExchangeElements(PageSource& source, CJXQPDF_Page& page, const PageEntries& wanted);

  const std::weak_ptr<PageSource> source_;  // it goes with the document
  const ElementKind& kind_;
  const std::vector<ChangedPage> pages_;
};

// Returns whether a page object is an element of this kind: marked as one, or a form with the note of one.
bool IsElement(const CJXQPDF_PageObject& object, const ElementKind& kind);

}  // namespace editors
