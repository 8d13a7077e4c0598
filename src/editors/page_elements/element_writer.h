#pragma once

// Writes elements into the content of pages, and cuts them out of it. The page's own content stays as it is:
// elements get streams of their own before or behind it.

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/geometry.h"
#include "editors/page_elements/element_kind.h"
#include "editors/page_elements/page_entries.h"
#include "pdf/core/objects/document.h"

namespace editors {

struct TextRange;

struct PlacedForm {
  const CJXQPDF_Stream* form = nullptr;  // a numbered object of the document
  CJXQ_Matrix matrix;
  std::u16string text = {};  // what it says, for the mark; may be empty
};

// One serves all pages of a change: what these have in common is stored once.
class ElementWriter {
 public:
  ElementWriter(CJXQPDF_Document& document, const ElementKind& kind) : document_(document), kind_(kind) {}

  // The entries with which the page shows the added elements, and without `keeps_old` only those of this
  // kind. The page itself does not change. A page beyond the limits of reading gets its entries back as they
  // are.
  PageEntries Write(CJXQPDF_Dictionary& page, const std::vector<PlacedForm>& added, bool keeps_old);
  bool HasRefused() const { return has_refused_; }  // a page, since the beginning

 private:
  struct Content;

  static void Mend(CJXQPDF_Stream& stream);
  std::optional<Content> ReadContent(const CJXQPDF_Object* contents) const;
  void CutOut(Content& content, const std::vector<TextRange>& cuts, bool stays_parted);
  pdf::ObjectPtr StreamOf(const std::string& text);
  // The resources with other names among the "XObject" ones. Returns the names of the forms.
  std::vector<std::string> ChangeResources(CJXQPDF_Dictionary& page, PageEntries& entries,
                                           const std::vector<std::string>& dropped,
                                           const std::vector<PlacedForm>& added);
  std::string MarkFor(const PlacedForm& element) const;

  struct Resources {
    CJXQPDF_Dictionary* dictionary = nullptr;
    std::map<const CJXQPDF_Stream*, std::string> names = {};
  };

  CJXQPDF_Document& document_;
  const ElementKind& kind_;
  std::map<std::string, uint32_t> streams_;  // by their text
  std::map<std::string, Resources> resources_;
  std::map<const CJXQPDF_Stream*, std::string> usual_names_;
  bool has_refused_ = false;
};

}  // namespace editors
