#include "editors/objects/object_editor.h"

#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/objects/placement.h"
#include "editors/objects/shared_resources.h"
#include "editors/undo/object_undo.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace editors {
namespace {

pdf::PageObjectType TypeOf(Kind kind) {
  switch (kind) {
    case Kind::Path:
      return pdf::PageObjectType::Path;
    case Kind::Shading:
      return pdf::PageObjectType::Shading;
    default:
      return pdf::PageObjectType::Image;
  }
}

// As a form's own opacity is stored: in 255 steps.
float AlphaOfForm(float alpha) { return std::round(alpha * 255) / 255; }

}  // namespace

// Objects of nested forms can't be edited.
void ObjectEditor::ForEachObject(
    CPDFSDK_ViewPage& page,
    const std::function<void(CJXQPDF_PageObject&, CJXQPDF_FormObject*)>& visit) const {
  const pdf::PageObjectType type = TypeOf(kind_);
  const CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  if (!pdf_page) return;
  const auto is_editable = [&](const CJXQPDF_PageObject& object) {
    return object.GetType() == type && !GetManager()->IsTextDecoration(page, object);
  };
  for (const auto& object : pdf_page->GetObjects()) {
    if (is_editable(*object)) visit(*object, nullptr);
    CJXQPDF_FormObject* const form = object->AsForm();
    if (!form || !form->form || !EntersForm(*form)) continue;
    for (const auto& inner : form->form->GetObjects()) {
      if (is_editable(*inner)) visit(*inner, form);
    }
  }
}

IJXQPDF_EditorBase::HandlePtr ObjectEditor::MakeHandle(CPDFSDK_ViewPage* page) const {
  if (kind_ == Kind::Path) return std::make_shared<CJXQPDF_PathEditHandle>(page);
  if (kind_ == Kind::Shading) return std::make_shared<CJXQPDF_ShadingEditHandle>(page);
  return std::make_shared<CJXQPDF_ImageEditHandle>(page);
}

IJXQPDF_EditorBase::HandlePtr ObjectEditor::HandleOf(CPDFSDK_ViewPage& page, CJXQPDF_PageObject& object,
                                                     CJXQPDF_FormObject* form) const {
  HandlePtr handle = MakeHandle(&page);
  static_cast<CJXQPDF_ObjectEditHandle&>(*handle).object = &object;
  if (form) {
    handle->form = form;
    handle->matrix = form->matrix;
    handle->form_depth = 1;
  }
  return handle;
}

bool ObjectEditor::RebuildPageHandles(CPDFSDK_ViewPage* page) {
  if (!page || !page->PageViewGetPDFPage() || !GetManager()) return false;
  EditHandleRegistry& registry = GetManager()->GetRegistry();
  registry.RemoveHandlesOfKind(page, kind_);
  EditHandleRegistry::Handles handles;
  ForEachObject(*page, [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject* form) {
    handles.push_back(HandleOf(*page, object, form));
  });
  registry.AddHandles(page, std::move(handles));
  GetManager()->GetLayerOrder().NormalizeLayers(page);
  return true;
}

bool ObjectEditor::AddHandlesForObjects(CPDFSDK_ViewPage* page, CJXQPDF_PageObject* object) {
  if (!page || !object || !GetManager()) return false;
  HandlePtr found;
  ForEachObject(*page, [&](CJXQPDF_PageObject& each, CJXQPDF_FormObject* form) {
    if (&each == object) found = HandleOf(*page, each, form);
  });
  return found && GetManager()->GetLayerOrder().AddAndSort(found);
}

IJXQPDF_EditorBase::HandlePtr ObjectEditor::CreateEditHandle(Handle* handle) {
  CJXQPDF_PageObject* const source = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  if (!source || source->GetType() != TypeOf(kind_)) return nullptr;
  if (source->IsImage() && !source->GetSourceStream()) return nullptr;
  std::unique_ptr<CJXQPDF_PageObject> copy = source->Clone();
  if (const CJXQPDF_FormObject* const form = handle->GetParentFormObject()) {
    *MatrixForChange(*copy) = *source->GetMatrix() * handle->GetFormMatrix();
    if (copy->clip_path) copy->clip_path.Transform(handle->GetFormMatrix());
    copy->RecalcBBox();
    if (!source->IsImage()) {
      CJXQPDF_ExtGStateData& state = copy->general_state.GetModify();
      state.fill_alpha *= AlphaOfForm(form->general_state.GetFillAlpha());
      state.stroke_alpha *= AlphaOfForm(form->general_state.GetStrokeAlpha());
    }
  }
  HandlePtr result = MakeHandle(handle->page);
  auto& object_handle = static_cast<CJXQPDF_ObjectEditHandle&>(*result);
  object_handle.object = copy.get();
  object_handle.off_page = std::move(copy);
  result->SetLayer(handle->layer);
  return result;
}

bool ObjectEditor::AddNewObject(const HandlePtr& handle) {
  if (!GetManager() || !GetManager()->GetLayerOrder().InsertAtLayer(handle, /*keep_layer=*/false))
    return false;
  return RecordUndo(handle->page, std::make_unique<CJXQPDF_ObjAddUndoAction>(*this, *handle), kind_);
}

bool ObjectEditor::Delete(Handle* handle, bool mark, Undoable undoable, size_t* index) {
  if (!handle || !handle->IsValid()) return false;
  GiveOwnForm(*this, *handle);
  return IJXQPDF_EditorBase::Delete(handle, mark, undoable, index);
}

bool ReleaseImageStreams(CPDFDoc_Environment& environment, const CJXQPDF_PageObject& image) {
  const CJXQPDF_Stream* const stream = image.IsImage() ? image.GetSourceStream() : nullptr;
  if (!stream) return false;
  CJXQPDF_Document& document = environment.EnvGetPDFDocument();
  auto& removed = document.GetService<pdf::RemovedObjects>();
  removed.SetResourceExcluded(*stream, true);
  const CJXQPDF_Stream* const mask = stream->GetDict()->GetStreamFor("SMask");
  if (mask && IsImageUsedAsMask(document, *mask, stream)) removed.SetExcluded(mask, false);
  return true;
}

bool ObjectEditor::ReleaseObjectResources(Handle* handle) {
  const CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  return object && ReleaseImageStreams(GetEnvironment(), *object);
}

bool ObjectEditor::CommitHandle(Handle* handle) {
  if (!handle || !handle->IsValid() || !handle->GetPDFPage()) return false;
  if (!handle->IsRemoved()) return true;
  CJXQPDF_Page& page = *handle->GetPDFPage();
  // Returns whether no page names the stream of this object any more.
  const auto give_up = [&](const CJXQPDF_PageObject& object) {
    const CJXQPDF_Stream* const stream = object.GetSourceStream();
    if (!stream || IsShownOnPage(page, stream, &object)) return false;
    RemoveResourceEntry(&page, stream, "XObject");
    return !IsResourceObjectShared(stream, "XObject", /*any_use=*/true);
  };
  const auto& form = static_cast<CJXQPDF_ObjectEditHandle&>(*handle).form_off_page;
  if (form && give_up(*form)) {
    auto& removed = GetEnvironment().EnvGetPDFDocument().GetService<pdf::RemovedObjects>();
    removed.SetExcluded(form->GetSourceStream(), true);
  }
  if (give_up(*handle->GetPageObject())) ReleaseObjectResources(handle);
  handle->DestroyPageObject();
  return true;
}

}  // namespace editors
