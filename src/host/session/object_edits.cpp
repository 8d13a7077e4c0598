#include "host/session/object_edits.h"

#include <charconv>

#include "editors/manager/edit_manager.h"
#include "editors/paths/path_editor.h"
#include "host/session/scripted_host.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace host {
namespace {

std::vector<std::shared_ptr<CJXQPDF_EditHandle>> FindObjects(CJXQPDF_EditManager& manager,
                                                             CPDFSDK_ViewPage& page, std::string_view which) {
  const size_t blank = which.find(' ');
  const std::string_view name = which.substr(0, blank);
  int nth = 0;  // all
  if (blank != std::string_view::npos)
    std::from_chars(which.data() + blank + 1, which.data() + which.size(), nth);
  std::vector<std::shared_ptr<CJXQPDF_EditHandle>> found;
  int count = 0;
  for (const auto& handle : manager.GetRegistry().GetPageHandles(&page)) {
    const bool is_kind = (handle->IsImageHandle() && name == "image") ||
                         (handle->IsPathHandle() && name == "path") ||
                         (handle->IsShadingHandle() && name == "shading");
    const bool is_object = handle->IsImageHandle() || handle->IsPathHandle() || handle->IsShadingHandle();
    if (handle->IsRemoved() || !(is_kind || (is_object && name == "object"))) continue;
    if (++count == nth || nth == 0) found.push_back(handle);
  }
  return found;
}

void EditObject(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle, const ObjectEdit& edit) {
  if (edit.move_by) {
    CJXQ_FloatRect rect = handle.GetObjectRect();
    rect.Translate(edit.move_by->x, edit.move_by->y);
    editor.Move(&handle, rect, true, true);
  }
  if (edit.resize_to) editor.Resize(&handle, handle.GetObjectRect(), *edit.resize_to, true, true);
  if (edit.turn_by != 0) editor.Rotate(&handle, edit.turn_by, handle.GetPageObject()->bbox, {}, true, true);
  if (edit.mirror_horizontally) editor.Flip(&handle, false, true);
  if (edit.mirror_vertically) editor.Flip(&handle, true, true);
  if (edit.opacity) editor.SetOpacity(&handle, *edit.opacity, true);
  if (auto* const paths = dynamic_cast<CJXQPDF_PathEditor*>(&editor)) {
    if (edit.fill) paths->SetFillColor(&handle, {*edit.fill, false}, true);
    if (edit.stroke) paths->SetStrokeColor(&handle, {*edit.stroke, false}, true);
    if (edit.line_width) paths->SetLineWidth(&handle, *edit.line_width, true);
  }
  constexpr std::string_view kOrders[] = {"front", "back", "backward", "forward"};
  for (int i = 0; i < 4; ++i) {
    if (edit.order == kOrders[i]) editor.ChangeLayer(&handle, static_cast<editors::LayerMove>(i));
  }
  if (edit.remove) editor.DeleteObject(&handle);
}

}  // namespace

void SetContentEditing(ScriptedHost& host, bool on) {
  CPDFSDK_FormFillDoc& document = host.GetEnvironment().EnvGetSDKDocument();
  document.EndEditing();
  document.SetEditMode(on ? pdf::EditMode::Content : pdf::EditMode::Annotations);
  if (on) FormFillEnvGetEditManager(host.GetEnvironment());
}

bool MayEditContent(ScriptedHost& host) {
  return FormFillEnvGetEditManager(host.GetEnvironment()).MayModify();
}

int EditObjects(ScriptedHost& host, int page, std::string_view which, const ObjectEdit& edit) {
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  CPDFSDK_ViewPage& view = host.OpenPage(page);
  const editors::EditScope scope(manager);
  manager.OpenPage(view);
  const auto objects = FindObjects(manager, view, which);
  for (const auto& handle : objects) {
    if (IJXQPDF_EditorBase* const editor = manager.GetEditorOf(handle.get()); editor && manager.MayModify())
      EditObject(*editor, *handle, edit);
  }
  return static_cast<int>(objects.size());
}

}  // namespace host
