#pragma once

// Editors take turns on a page: only one of them has its objects at a time. When another one needs the page,
// all that is open there goes back onto it. As long as there are changes to be undone, the first editor keeps
// the objects with what it had open, and the other one gets copies. Undo gives it the page again.
//
//   environment.GetPageTurns().Take(page, pdf::PageEditorKind::Content);  // before it looks at the objects
//   ... change them ...
//   environment.GetPageTurns().Record(std::move(undo_item));

#include <map>
#include <memory>
#include <vector>

#include "pdf/interaction/change.h"
#include "pdf/sdk/fwd.h"
#include "pdf/sdk/page_editor.h"

namespace pdf {

class PageTurns {
 public:
  explicit PageTurns(CPDFDoc_Environment& environment);
  PageTurns(const PageTurns&) = delete;
  PageTurns& operator=(const PageTurns&) = delete;
  ~PageTurns();

  // The editor gets the page, unless it has it. Pointers to objects of the page are then no longer valid.
  void Take(CPDFSDK_ViewPage& page, PageEditorKind editor);
  // Returns whether another editor has the page. Who only draws it must not take it away.
  bool HasOther(const CPDFSDK_ViewPage& page, PageEditorKind editor) const;
  // What is open on the page goes back onto it, for somebody who is about to read or write all of it.
  void PutBack(CPDFSDK_ViewPage& page);

  // Hands an undo item of any editor of page content to the host. Before it is undone or redone, all pages go
  // back to those who have them now. False if nothing can be undone. The item may point to the editor: it is
  // no longer called once the document has closed.
  bool Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item);
  // Whether such an item is at work: of the page, some is then as before, and some as after the change.
  bool PlaysUndo() const { return plays_undo_; }

  // The page view closes, and its editors have given all back.
  void Forget(const CPDFSDK_ViewPage& page);
  // The document closes: no undo item is called any more.
  void EndUndo() { alive_.reset(); }

 private:
  struct Turn;
  using Turns = std::vector<std::shared_ptr<Turn>>;
  class Item;

  PageEditor* EditorOf(const Turn& turn) const;
  void Suspend(Turn& turn);
  void ReturnTo(const std::shared_ptr<Turn>& turn);

  CPDFDoc_Environment& environment_;
  std::map<const CPDFSDK_ViewPage*, std::shared_ptr<Turn>> present_;
  std::shared_ptr<const Turns> noted_;          // all present ones, for undo items; null after a change
  std::vector<std::weak_ptr<Turn>> suspended_;  // those that undo items may return to
  bool plays_undo_ = false;
  std::shared_ptr<void> alive_ = std::make_shared<char>();  // until the document closes
};

}  // namespace pdf
