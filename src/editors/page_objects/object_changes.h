/*
 * Undo and redo call the object's own operations, either with a stored state or by putting it on
 * the page and taking it off. Creating an item changes nothing; it just records what to do later.
 * Both kinds return false once the object is gone, and otherwise pass on the operation's result.
 */
#pragma once

// Undo items of single page objects. Once the object's page is closed they do nothing.

#include <memory>
#include <utility>
#include <vector>

#include "editors/page_objects/shape_object.h"
#include "editors/page_objects/text_editing.h"
#include "pdf/interaction/change.h"

namespace pdf {

// Leads an object from one state to another through one of its own operations.
template <auto kApply>
class PageObjectChange;

// Object and State are deduced from the method, so an alias names nothing but the operation. It
// must return bool and take one argument; for anything else the template stays undefined and does
// not compile.
template <class Object, class State, bool (Object::*kApply)(State)>
class PageObjectChange<kApply> final : public IJXQPDF_EditUndoRedo {
 public:
  using Value = std::remove_cvref_t<State>;
  // The object must already be owned by a shared_ptr, or shared_from_this throws.
  PageObjectChange(Object& object, Value before, Value after)
      : object_(std::static_pointer_cast<Object>(object.shared_from_this())),
        before_(std::move(before)),
        after_(std::move(after)) {}

  bool Undo() override { return Apply(before_); }
  bool Redo() override { return Apply(after_); }

 private:
  bool Apply(const Value& state) {
    const std::shared_ptr<Object> object = object_.lock();
    return object && ((*object).*kApply)(state);
  }

  // Held weakly, so the history does not keep objects alive. An object taken off the page can come
  // back only while something else still owns it.
  const std::weak_ptr<Object> object_;
  const Value before_, after_;
};

// An object that comes to the page, or goes.
template <bool kComes>
class PresenceChange : public IJXQPDF_EditUndoRedo {
 public:
  explicit PresenceChange(CPDFSDK_PageObject& object) : object_(object.weak_from_this()) {}

  // For an object that came, undo removes and redo inserts; for one that went, the reverse.
  bool Undo() override { return Put(!kComes); }
  bool Redo() override { return Put(kComes); }

 private:
  bool Put(bool on_page) {
    const std::shared_ptr<CPDFSDK_PageObject> object = object_.lock();
    return object && (on_page ? object->InsertIntoPage() : object->RemoveFromPage());
  }

  const std::weak_ptr<CPDFSDK_PageObject> object_;
};

}  // namespace pdf

using CPDFSDK_GeomMatrix_UndoAction = pdf::PageObjectChange<&CPDFSDK_GeometryPageObject::SetMatrix>;
using CPDFSDK_GeomNew_UndoAction = pdf::PresenceChange<true>;
using CPDFSDK_GeomDelete_UndoAction = pdf::PresenceChange<false>;
using CPDFSDK_TextModify_UndoAction = pdf::PageObjectChange<&CPDFSDK_TextPageObject::ApplyState>;
using CPDFSDK_TextDelete_UndoAction = pdf::PresenceChange<false>;
using CPDFSDK_TextMove_UndoAction = pdf::PageObjectChange<&CPDFSDK_TextPageObject::SetPosition>;
using CPDFSDK_TextColor_UndoAction = pdf::PageObjectChange<&CPDFSDK_TextPageObject::ApplyColors>;
using CPDFSDK_Font_UndoAction = pdf::PageObjectChange<&CPDFSDK_TextPageObject::ApplyFont>;
using CPDFSDK_FontSize_UndoAction = pdf::PageObjectChange<&CPDFSDK_TextPageObject::ApplyFontSize>;
