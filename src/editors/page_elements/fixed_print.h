#pragma once

// Watermarks as annotations, which are printed in the same size and place whatever the paper.

#include <memory>
#include <vector>

#include "editors/page_elements/element_session.h"
#include "editors/page_elements/watermark_look.h"

namespace editors {

// The annotation is numbered, and on no page yet.
CJXQPDF_Dictionary* CreateFixedPrintAnnotation(const WatermarkForm& form, const CJXQ_Matrix& placement,
                                               const WatermarkSettings& settings, ElementForms& forms);

// Annotations that come on pages or go from them.
class AnnotationChange final : public IJXQPDF_EditUndoRedo {
 public:
  struct Entry {
    uint32_t page = 0, annotation = 0;  // object numbers
    size_t position = SIZE_MAX;         // in "Annots"
  };
  enum class Kind { Adds, Removes };

  AnnotationChange(const std::shared_ptr<PageSource>& source, Kind kind, std::vector<Entry> entries)
      : source_(source), kind_(kind), entries_(std::move(entries)) {}

  bool Undo() override { return Apply(kind_ == Kind::Removes); }
  bool Redo() override { return Apply(kind_ == Kind::Adds); }
  bool CollectPageIndices(std::set<int>& pages) override;

 private:
  bool Apply(bool adds);

  const std::weak_ptr<PageSource> source_;
  const Kind kind_;
  const std::vector<Entry> entries_;
};

// Collects those of all pages that show a form, as ours do.
std::vector<AnnotationChange::Entry> CollectWatermarkAnnotations(CJXQPDF_Document& document);

}  // namespace editors
