#include "editors/paths/shading_editor.h"

#include "pdf/core/objects/object.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/shading_object.h"

// The shading with its functions, unless a page still names it.
bool CJXQPDF_ShadingEditor::ReleaseObjectResources(Handle* handle) {
  const CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  const CJXQPDF_ShadingObject* const shading = object ? object->AsShading() : nullptr;
  const CJXQPDF_Object* const source =
      shading && shading->shading ? shading->shading->shading_object() : nullptr;
  if (!source || !source->GetDict()) return false;
  if (IsResourceObjectShared(source, "Shading", /*any_use=*/true)) return true;
  editors::SetReleased(GetEnvironment(), source, true);
  const CJXQPDF_Object* const function = source->GetDict()->GetDirectObjectFor("Function");
  if (!function || !function->GetDict()) return true;
  editors::SetReleased(GetEnvironment(), function, true);
  const CJXQPDF_Array* const parts = function->GetDict()->GetArrayFor("Functions");
  for (size_t i = 0; parts && i < parts->size(); ++i)
    editors::SetReleased(GetEnvironment(), parts->GetDirectObjectAt(i), true);
  return true;
}
