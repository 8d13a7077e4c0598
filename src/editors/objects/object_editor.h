#pragma once

// The common base of the editors of images, paths and shadings. Their objects have a matrix, and lie on the
// page or in a form on it.

#include <functional>

#include "editors/manager/editor_base.h"

namespace editors {

class ObjectEditor : public IJXQPDF_EditorBase {
 public:
  ObjectEditor(Kind kind, CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
      : IJXQPDF_EditorBase(environment, manager), kind_(kind) {}

  bool RebuildPageHandles(CPDFSDK_ViewPage* page) override;
  // Makes the handle of this object. Returns false if it is not on the page, or is of another kind.
  bool AddHandlesForObjects(CPDFSDK_ViewPage* page, CJXQPDF_PageObject* object) override;
  // The copy is independent of the form that contains the object, but looks the same.
  HandlePtr CreateEditHandle(Handle* handle) override;
  HandlePtr MakeHandle(CPDFSDK_ViewPage* page) const;

  bool Delete(Handle* handle, bool mark, Undoable undoable, size_t* index = nullptr) override;
  // Both destroy a deleted object, and release the resources that only it used.
  bool ApplyEdits(Handle* handle) override { return handle && handle->IsValid() && CommitHandle(handle); }
  bool CommitHandle(Handle* handle) override;
  bool ReleaseObjectResources(Handle* handle) override;
  bool HasTextInput() const override { return false; }

 protected:
  // Tells whether the objects of a form can be edited.
  virtual bool EntersForm(const CJXQPDF_FormObject&) const { return true; }
  // Adds a new object at the top of its page as one undo step.
  bool AddNewObject(const HandlePtr& handle);

  const Kind kind_;

 private:
  void ForEachObject(CPDFSDK_ViewPage& page,
                     const std::function<void(CJXQPDF_PageObject&, CJXQPDF_FormObject*)>& visit) const;
  HandlePtr HandleOf(CPDFSDK_ViewPage& page, CJXQPDF_PageObject& object, CJXQPDF_FormObject* form) const;
};

// Notes that the stream of an image is no longer used, and its soft mask unless other images share it.
// Returns false for an object without such a stream.
bool ReleaseImageStreams(CPDFDoc_Environment& environment, const CJXQPDF_PageObject& image);

}  // namespace editors
