/*
 * Marks the resource behind a shading as excluded in the document's RemovedObjects, unless the
 * page still shows it, be it in a nested form, or IsResourceObjectShared reports it as shared.
 */
#include "editors/paths/shading_editor.h"

#include <algorithm>

#include "pdf/core/objects/document.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"

namespace {

// Resources are compared by address, and forms within forms are searched too.
bool ShowsShading(const CJXQPDF_PageObjects& list, const CJXQPDF_Object* shading) {
  return std::ranges::any_of(list.GetObjects(), [&](const auto& object) {
    const CJXQPDF_FormObject* const form = object->AsForm();
    return object->GetResource() == shading || (form && form->form && ShowsShading(*form->form, shading));
  });
}

}  // namespace

// What this page shows or others name stays in use.
bool CJXQPDF_ShadingEditor::ReleaseObjectResources(Handle* handle) {
  const CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  const CJXQPDF_Object* const source = object && object->IsShading() ? object->GetResource() : nullptr;
  if (!source || !source->GetDict()) return false;
  const CJXQPDF_Page* const page = handle->GetPDFPage();
  // While the shading itself is in the page's list it counts as shown, so it must be taken out
  // first for its resource to be excluded. The result is true either way.
  if (!(page && ShowsShading(*page, source)) && !IsResourceObjectShared(source, "Shading"))
    GetEnvironment().EnvGetPDFDocument().GetService<pdf::RemovedObjects>().SetResourceExcluded(*source, true);
  return true;
}
