#pragma once

// The annotations of one page, in the order of its "Annots".
//
//   CJXQPDF_AnnotList list(page);
//   for (const auto& annot : list.GetAnnots()) Use(AnnotGetSubtype(*annot), AnnotGetAppearanceForm(*annot,
//   page));

#include <memory>
#include <mutex>
#include <vector>

#include "pdf/annot/annotation.h"

namespace pdf {

// Whether a list goes on holding an annotation that it gives up, for an undo to insert it again.
enum class KeepRemoved : bool { No, Yes };

using AnnotPtr = std::shared_ptr<CJXQPDF_Annot>;

}  // namespace pdf

class CJXQPDF_AnnotList {
 public:
  // The page must outlive the list. The context is handed back with every annotation that is drawn.
  explicit CJXQPDF_AnnotList(CJXQPDF_Page& page, int display_context = 0);
  CJXQPDF_AnnotList(const CJXQPDF_AnnotList&) = delete;
  CJXQPDF_AnnotList& operator=(const CJXQPDF_AnnotList&) = delete;
  ~CJXQPDF_AnnotList();

  const std::vector<pdf::AnnotPtr>& GetAnnots() const { return annots_; }
  // The first annotation over this very dictionary, or null.
  pdf::AnnotPtr Find(const CJXQPDF_Dictionary* dictionary) const;

  CJXQPDF_Page& GetPage() const { return page_; }
  CJXQPDF_Document* GetDocument() const;
  int GetDisplayContext() const { return display_context_; }
  std::recursive_mutex& GetMutex() const { return mutex_; }

  // Turns the direct dictionaries of "Annots" into numbered ones, at the same addresses.
  void NumberDirectAnnots();

  // These change the list, not the page's dictionary. A position past the end appends. They return the
  // position as given; that of an annotation that is listed already; -1 for null or one that is absent.
  friend int AnnotListInsertAt(CJXQPDF_AnnotList& list, pdf::AnnotPtr annot, int position);
  friend int AnnotListAppend(CJXQPDF_AnnotList& list, pdf::AnnotPtr annot);
  friend int AnnotListIndexOf(const CJXQPDF_AnnotList& list, const CJXQPDF_Annot* annot);
  friend void AnnotListRemove(CJXQPDF_AnnotList& list, const CJXQPDF_Annot* annot, pdf::KeepRemoved keep);

 private:
  void Load();
  void Adopt(CJXQPDF_Annot& annot);
  static void LetGo(CJXQPDF_Annot& annot);

  mutable std::recursive_mutex mutex_;
  CJXQPDF_Page& page_;
  const int display_context_;
  std::vector<pdf::AnnotPtr> annots_;
  std::vector<pdf::AnnotPtr> removed_;
};
