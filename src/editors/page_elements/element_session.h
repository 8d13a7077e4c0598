#pragma once

// What the editors of watermarks, backgrounds, and headers and footers have in common. There is one of each
// for a document. A change takes effect at once, on all its pages, and is one step of the application's undo
// stack.

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "editors/page_elements/element_kind.h"
#include "editors/page_elements/element_writer.h"
#include "editors/page_elements/page_range.h"
#include "editors/page_elements/page_source.h"
#include "editors/page_elements/placement.h"
#include "editors/undo/undoable.h"
#include "pdf/api/document_helpers.h"
#include "pdf/interaction/change.h"

namespace editors {

using UndoItem = std::unique_ptr<IJXQPDF_EditUndoRedo>;

// Several changes as one step.
class ChangeSequence final : public IJXQPDF_EditUndoRedo {
 public:
  explicit ChangeSequence(std::vector<UndoItem> changes) : changes_(std::move(changes)) {}

  bool Undo() override;
  bool Redo() override;
  bool CollectPageIndices(std::set<int>& pages) override;

 private:
  const std::vector<UndoItem> changes_;
};

// Returns null if all are.
UndoItem JoinChanges(std::vector<UndoItem> changes);
template <class... Items>
UndoItem JoinChanges(UndoItem first, Items... more) {
  std::vector<UndoItem> changes;
  changes.push_back(std::move(first));
  (changes.push_back(std::move(more)), ...);
  return JoinChanges(std::move(changes));
}

}  // namespace editors

class CVQZ_PdfPageFormEditor : public pdf::PageElementEditor {
 public:
  CVQZ_PdfPageFormEditor(std::shared_ptr<editors::PageSource> source, const editors::ElementKind& kind)
      : source_(std::move(source)), kind_(kind) {}
  CVQZ_PdfPageFormEditor(const CVQZ_PdfPageFormEditor&) = delete;
  CVQZ_PdfPageFormEditor& operator=(const CVQZ_PdfPageFormEditor&) = delete;

  // Pages come with their elements, so there is nothing to add.
  void OnPageLoaded(CVQZ_PDFPage&) override {}

  // Removes those too that the document brought with it. Always true.
  bool RemoveAllPageElements();
  bool RemoveAllPageElementsWithoutUndo();
  bool IsPageElement(const CJXQPDF_PageObject& object) const;
  // Must be called before the document is saved: its new fonts get their glyphs.
  bool CommitChanges();
  // Returns how far the pages of a change are prepared, in per cent. Any thread may ask. The last page is
  // counted once the change begins.
  int GetProgress() const { return progress_; }

 protected:
  using Undoable = editors::Undoable;
  enum class OldElements : bool { Go, Stay };
  using BuildPageElementsForPage =
      std::function<std::vector<editors::PlacedForm>(const editors::PageFrame& page)>;

  editors::PageSource& GetSource() const { return *source_; }
  const std::shared_ptr<editors::PageSource>& ShareSource() const { return source_; }
  const editors::ElementKind& GetKind() const { return kind_; }
  std::vector<int> SelectPages(const editors::PageRange& range) const;

  // Returns null if no page would change. With `build` empty, elements only go. Old ones go from all pages.
  editors::UndoItem MakeChange(const editors::PageRange& range, const BuildPageElementsForPage& build,
                               OldElements old_elements);
  // Returns the change that removes what else goes with the elements; may be null.
  virtual editors::UndoItem RemoveOtherElements() { return nullptr; }
  // Without an undo stack the change is made all the same.
  void Make(editors::UndoItem change, Undoable undoable);
  // Returns false if a page was refused when the change was prepared: then nothing changes.
  bool MakeUnlessRefused(editors::UndoItem change, Undoable undoable);

 private:
  const std::shared_ptr<editors::PageSource> source_;
  const editors::ElementKind& kind_;
  bool has_refused_page_ = false;
  std::atomic<int> progress_ = 0;
};

namespace editors {

// An editor whose elements follow from a record of settings.
template <class Settings>
class ElementEditor : public CVQZ_PdfPageFormEditor {
 public:
  using CVQZ_PdfPageFormEditor::CVQZ_PdfPageFormEditor;

  // Returns false, and changes nothing, for settings that are refused, and when a page is beyond the limits
  // of reading.
  virtual bool AddPageElements(const Settings& settings) {
    return CheckSettings(settings) == 0 &&
           MakeUnlessRefused(Build(settings, OldElements::Stay), Undoable::Yes);
  }
  // The new elements take the place of all present ones; false also if there would be none.
  bool ReplacePageElements(const Settings& settings) {
    if (CheckSettings(settings) != 0 || SelectPages(settings.pages).empty()) return false;
    return MakeUnlessRefused(JoinChanges(Build(settings, OldElements::Go), RemoveOtherElements()),
                             Undoable::Yes);
  }
  // Adds elements as AddPageElements does, but for good.
  bool ApplyPageElements(const Settings& settings) {
    return CheckSettings(settings) == 0 &&
           MakeUnlessRefused(Build(settings, OldElements::Stay), Undoable::No);
  }

  virtual int CheckSettings(const Settings& settings) = 0;  // 0: they can be used
  virtual std::string WriteSettingsXml(const Settings& settings) const = 0;

 protected:
  virtual UndoItem Build(const Settings& settings, OldElements old_elements) = 0;
};

}  // namespace editors
