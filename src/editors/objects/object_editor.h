#pragma once

// What the editors of images, paths and shadings have in common: each has one kind of object, with a matrix,
// which lies on the page or in a form on it.

#include <functional>

#include "editors/manager/editor_base.h"

namespace editors {

class ObjectEditor : public IJXQPDF_EditorBase {
 public:
  ObjectEditor(Kind kind, CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
      : IJXQPDF_EditorBase(environment, manager), kind_(kind) {}

  bool RebuildPageHandles(CPDFSDK_ViewPage* page) override;
  // Only for this object. False if it is not there, or is of another kind.
  bool AddHandlesForObjects(CPDFSDK_ViewPage* page, CJXQPDF_PageObject* object) override;
  // The copy looks as the object does, outside of its form too.
  HandlePtr CreateEditHandle(Handle* handle) override;
  HandlePtr MakeHandle(CPDFSDK_ViewPage* page) const;

  bool Delete(Handle* handle, bool mark, bool record, size_t* index = nullptr) override;
  // Destroys what was deleted, and gives up the resources that nothing else shows.
  bool ApplyEdits(Handle* handle) override { return handle && handle->IsValid() && CommitHandle(handle); }
  bool CommitHandle(Handle* handle) override;
  // The resources need not be saved any more.
  bool ReleaseObjectResources(Handle* handle) override;
  bool HasTextInput() const override { return false; }

 protected:
  // Which objects, and in which forms, can be edited.
  virtual bool IsEditable(const CPDFSDK_ViewPage&, const CJXQPDF_PageObject&) const { return true; }
  virtual bool EntersForm(const CJXQPDF_FormObject&) const { return true; }
  // A new object at the top of its page, which is one step to be undone.
  bool AddNewObject(const HandlePtr& handle);

  const Kind kind_;

 private:
  void ForEachObject(CPDFSDK_ViewPage& page,
                     const std::function<void(CJXQPDF_PageObject&, CJXQPDF_FormObject*)>& visit) const;
  HandlePtr HandleOf(CPDFSDK_ViewPage& page, CJXQPDF_PageObject& object, CJXQPDF_FormObject* form) const;
};

// Streams and dictionaries that a committed removal leaves unused. With `released` false they are wanted
// again.
void SetReleased(CPDFDoc_Environment& environment, const CJXQPDF_Object* object, bool released);
// An image that nothing shows any more, and its mask unless others have the same.
bool ReleaseImageStreams(CPDFDoc_Environment& environment, const CJXQPDF_PageObject& image);

}  // namespace editors
