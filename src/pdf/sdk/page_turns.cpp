#include "pdf/sdk/page_turns.h"

#include <algorithm>
#include <utility>

#include "base/scope_exit.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

namespace pdf {
namespace {

using Objects = CJXQPDF_PageObjects::ObjectList;

Objects TakeObjects(CJXQPDF_PageObjects& page) {
  Objects objects;
  objects.reserve(page.CountObjects());
  while (page.CountObjects() > 0) objects.push_back(page.RemoveObject(page.CountObjects() - 1));
  std::ranges::reverse(objects);
  return objects;
}

ObjectPtr CopyOfEntry(const CJXQPDF_Dictionary* dictionary, std::string_view key) {
  const CJXQPDF_Object* const entry = dictionary ? dictionary->GetObjectFor(key) : nullptr;
  return entry ? entry->Clone() : nullptr;
}

// Whoever writes a page gives it contents with a new number.
ObjectPtr ContentsOf(const CJXQPDF_Page& page) { return CopyOfEntry(page.GetDict(), "Contents"); }

bool AreEqual(const ObjectPtr& one, const ObjectPtr& other) {
  return one ? one->Equals(other.get()) : !other;
}

// Editors fit the box of a form around its objects, which may have become fewer for them.
struct FormBox {
  CJXQPDF_Dictionary* form;
  ObjectPtr box;
};

void AddFormBoxes(const Objects& objects, std::vector<FormBox>& boxes) {
  for (const std::unique_ptr<CJXQPDF_PageObject>& object : objects) {
    const CJXQPDF_FormObject* const shown = object->AsForm();
    if (!shown || !shown->form || !shown->form->GetDict()) continue;
    boxes.push_back({shown->form->GetDict(), CopyOfEntry(shown->form->GetDict(), "BBox")});
    AddFormBoxes(shown->form->GetObjects(), boxes);
  }
}

void RestoreFormBoxes(std::vector<FormBox> boxes) {
  for (FormBox& entry : boxes) {
    if (AreEqual(CopyOfEntry(entry.form, "BBox"), entry.box)) continue;
    entry.form->SetFor("BBox", std::move(entry.box));
    entry.form->MarkChanged();
  }
}

}  // namespace

struct PageTurns::Turn {
  CPDFSDK_ViewPage* page;  // null once that was closed
  PageEditorKind editor;

  // While another editor has the page:
  Objects objects;
  std::vector<FormBox> form_boxes;
  std::shared_ptr<void> open;  // what the editor needs to go on
  ObjectPtr contents;
  uint32_t edited_kinds = 0;
};

class PageTurns::Item final : public IJXQPDF_EditUndoRedo {
 public:
  Item(CPDFDoc_Environment& environment, std::unique_ptr<IJXQPDF_EditUndoRedo> item,
       std::shared_ptr<const Turns> turns, std::weak_ptr<void> alive)
      : environment_(environment),
        item_(std::move(item)),
        turns_(std::move(turns)),
        alive_(std::move(alive)) {}

  bool Undo() override { return Play(&IJXQPDF_EditUndoRedo::Undo); }
  bool Redo() override { return Play(&IJXQPDF_EditUndoRedo::Redo); }
  bool IsCovered() const override { return item_->IsCovered(); }
  bool CollectPageIndices(std::set<int>& pages) override {
    return !alive_.expired() && item_->CollectPageIndices(pages);
  }

 private:
  bool Play(bool (IJXQPDF_EditUndoRedo::*step)()) const {
    if (!Return()) return false;
    const base::ScopedValue playing(environment_.GetPageTurns().plays_undo_, true);
    return (item_.get()->*step)();
  }
  bool Return() const {
    if (alive_.expired()) return false;
    environment_.SetChanged(true);  // also if it was saved since
    for (const std::shared_ptr<Turn>& turn : *turns_) {
      if (turn->page) environment_.GetPageTurns().ReturnTo(turn);
    }
    return true;
  }

  CPDFDoc_Environment& environment_;
  const std::unique_ptr<IJXQPDF_EditUndoRedo> item_;
  const std::shared_ptr<const Turns> turns_;
  const std::weak_ptr<void> alive_;
};

PageTurns::PageTurns(CPDFDoc_Environment& environment) : environment_(environment) {}
PageTurns::~PageTurns() = default;

PageEditor* PageTurns::EditorOf(const Turn& turn) const { return environment_.GetPageEditor(turn.editor); }

bool PageTurns::HasOther(const CPDFSDK_ViewPage& page, PageEditorKind editor) const {
  const auto found = present_.find(&page);
  return found != present_.end() && found->second->editor != editor;
}

void PageTurns::Suspend(Turn& turn) {
  CJXQPDF_Page& page = *turn.page->PageViewGetPDFPage();
  if (PageEditor* const editor = EditorOf(turn)) turn.open = editor->Suspend(*turn.page);
  turn.contents = ContentsOf(page);
  turn.edited_kinds = page.edited_kinds;
  turn.objects = TakeObjects(page);
  turn.form_boxes.clear();
  AddFormBoxes(turn.objects, turn.form_boxes);
  noted_.reset();
}

void PageTurns::Take(CPDFSDK_ViewPage& page, PageEditorKind editor) {
  CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  if (!pdf_page) return;
  std::shared_ptr<Turn>& present = present_[&page];
  if (present && present->editor == editor) return;
  auto next = std::make_shared<Turn>();
  next->page = &page;
  next->editor = editor;
  if (present) {
    Suspend(*present);
    const bool has_changes = present.use_count() > 1;  // undo items share it
    for (std::unique_ptr<CJXQPDF_PageObject>& object : present->objects) {
      if (!has_changes) {
        pdf_page->AppendObject(std::move(object));
        continue;
      }
      pdf_page->AppendObject(object->Clone()).content_marks = object->content_marks;
    }
    std::erase_if(suspended_, [](const std::weak_ptr<Turn>& turn) { return turn.expired(); });
    if (has_changes) suspended_.push_back(present);
  }
  present = std::move(next);
  noted_.reset();
}

void PageTurns::PutBack(CPDFSDK_ViewPage& page) {
  const auto found = present_.find(&page);
  PageEditor* const editor = found == present_.end() ? nullptr : EditorOf(*found->second);
  if (editor) editor->Resume(page, editor->Suspend(page));
}

void PageTurns::ReturnTo(const std::shared_ptr<Turn>& turn) {
  std::shared_ptr<Turn>& present = present_[turn->page];
  if (present == turn) return;
  if (present) {
    Suspend(*present);
    suspended_.push_back(present);
  }
  CJXQPDF_Page& page = *turn->page->PageViewGetPDFPage();
  RestoreFormBoxes(std::exchange(turn->form_boxes, {}));
  for (std::unique_ptr<CJXQPDF_PageObject>& object : std::exchange(turn->objects, {}))
    page.AppendObject(std::move(object));
  present = turn;
  noted_.reset();
  if (AreEqual(ContentsOf(page), turn->contents)) {
    page.edited_kinds = turn->edited_kinds;
  } else {  // they were written from other objects
    page.SetKindEdited(EditedKind::Text, true);
  }
  if (PageEditor* const editor = EditorOf(*turn)) editor->Resume(*turn->page, std::exchange(turn->open, {}));
  turn->page->Repaint(page.GetBBox());
}

bool PageTurns::Record(std::unique_ptr<IJXQPDF_EditUndoRedo> item) {
  environment_.SetChanged(true);
  UndoRecorder* const recorder = environment_.GetHost().GetUndoRecorder();
  if (!recorder) return false;
  if (!noted_) {
    auto turns = std::make_shared<Turns>();
    for (const auto& [page, turn] : present_) turns->push_back(turn);
    noted_ = std::move(turns);
  }
  return recorder->Record(std::make_unique<Item>(environment_, std::move(item), noted_, alive_));
}

void PageTurns::Forget(const CPDFSDK_ViewPage& page) {
  const auto end = [&](const std::shared_ptr<Turn>& turn) {
    if (!turn || turn->page != &page) return;
    turn->page = nullptr;
    turn->open.reset();
    turn->objects.clear();
    turn->form_boxes.clear();
  };
  if (const auto present = present_.extract(&page)) end(present.mapped());
  for (const std::weak_ptr<Turn>& turn : suspended_) end(turn.lock());
  std::erase_if(suspended_, [](const std::weak_ptr<Turn>& turn) {
    const std::shared_ptr<Turn> left = turn.lock();
    return !left || !left->page;
  });
  noted_.reset();
}

}  // namespace pdf
