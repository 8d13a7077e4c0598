/*
 * Finds the images, paths and shadings on a page, edits them, adds pictures and shapes, and
 * switches the document between content and form editing. The functions that work on a page fetch
 * the edit manager from the host's environment, open the page, hold an EditScope until they
 * return, and ask MayModify before an editor gets the work. Those for the mouse's selection share
 * ForSelection, which starts from the focus handle instead of a page.
 */
#include "host/session/object_edits.h"

#include <charconv>

#include "base/file_stream.h"
#include "base/limits.h"
#include "base/memory_stream.h"
#include "editors/images/image_editor.h"
#include "editors/manager/edit_manager.h"
#include "editors/page_objects/shape_object.h"
#include "editors/paths/clip_path_editor.h"
#include "editors/paths/path_editor.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "host/session/scripted_host.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/editable_page.h"

namespace host {
namespace {

using editors::Undoable;

// Splits `which` at its first blank: "image 2" gives the name "image" and nth 2, while "path" has
// no blank, so nth stays 0 and every path is taken. It also stays 0 if no number follows the
// blank. A number above the count of matches gives an empty list.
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
    // Removed handles are skipped before counting. If the second of three images was removed,
    // "image 2" means the third.
    if (handle->IsRemoved() || !(is_kind || (is_object && name == "object"))) continue;
    // The count goes up before it is compared, so numbering starts at 1, and it counts only the
    // kind asked for.
    if (++count == nth || nth == 0) found.push_back(handle);
  }
  return found;
}

// JPEG and PNG files are stored as they are.
editors::PictureSource PictureFromFile(const std::string& path) {
  // If ReadWholeFile returns nothing, empty bytes take its place. They match neither signature
  // below and so go to DecodeImage.
  const base::Bytes file =
      base::ReadWholeFile(path, base::limits::kMaxPictureFileBytes).value_or(base::Bytes());
  const bool is_png = base::AsText(file).starts_with(pdf::kPngSignature);
  editors::PictureSource source;
  // FF D8 are the bytes that open a JPEG. The leading bytes decide the kind, not the file's name;
  // what is neither PNG nor JPEG becomes a bitmap.
  if (!is_png && !base::AsText(file).starts_with("\xFF\xD8")) {
    source.bitmap = DecodeImage(file);
    return source;
  }
  source.file_kind = is_png ? pdf::PictureFile::Png : pdf::PictureFile::Jpeg;
  source.file = std::make_shared<CJXQ_MemoryStream>(file);
  return source;
}

// Removes before it sets, so an edit that asks for both ends with the new clip. The other way
// round, the removal would come after the new clip.
void EditClip(CJXQPDF_EditManager& manager, CJXQPDF_EditHandle& handle, const ObjectEdit& edit) {
  namespace step = editors::clip_step;
  IJXQPDF_EditorBase& editor = *manager.GetEditorByKind(editors::Kind::ClipPath);
  if (edit.remove_clip) editor.ExecuteCommand(&handle, ClipPathEditParams(step::kRemove), handle.page);
  if (!edit.clip_to) return;
  const CJXQ_FloatRect& box = *edit.clip_to;
  ClipPathEditParams clip(step::kRectangle | step::kFinish);
  // Two opposite corners describe the rectangle: a box from 10 to 110 across and 20 to 70 up gives
  // (10, 20) and (110, 70).
  clip.shape.points = {{box.left, box.bottom}, {box.right, box.top}};
  clip.apply = true;
  editor.ExecuteCommand(&handle, clip, handle.page);
}

// Applies the parts of the edit that are set, one after another on the same handle, so each step
// starts from what the earlier ones left.
void EditObject(CJXQPDF_EditManager& manager, IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle,
                const ObjectEdit& edit) {
  if (edit.move_by) {
    // Move wants the rectangle to end at, not the distance. A left edge at 10 moved by 5 is passed
    // as 15.
    CJXQ_FloatRect rect = handle.GetObjectRect();
    rect.Translate(edit.move_by->x, edit.move_by->y);
    editor.Move(&handle, rect, /*bind_to_table=*/true, Undoable::Yes);
  }
  if (edit.resize_to)
    editor.Resize(&handle, handle.GetObjectRect(), *edit.resize_to, /*bind_to_table=*/true, Undoable::Yes);
  if (edit.turn_by != 0)
    editor.Rotate(&handle, edit.turn_by, handle.GetPageObject()->GetPaintedBox(), {}, /*bind_to_table=*/true,
                  Undoable::Yes);
  if (edit.mirror_horizontally) editor.Flip(&handle, /*vertical=*/false, Undoable::Yes);
  if (edit.mirror_vertically) editor.Flip(&handle, /*vertical=*/true, Undoable::Yes);
  if (edit.align) editor.AlignToPage(&handle, *edit.align, editors::AlignmentReference::Page);
  if (edit.opacity) editor.SetOpacity(&handle, *edit.opacity, Undoable::Yes);
  EditClip(manager, handle, edit);
  // The cast gives null for an editor that is not a path editor, and the six settings below are
  // then passed over without an error.
  if (auto* const paths = dynamic_cast<CJXQPDF_PathEditor*>(&editor)) {
    if (edit.fill) paths->SetFillColor(&handle, {*edit.fill, false}, Undoable::Yes);
    if (edit.stroke) paths->SetStrokeColor(&handle, {*edit.stroke, false}, Undoable::Yes);
    if (edit.line_width) paths->SetLineWidth(&handle, *edit.line_width, Undoable::Yes);
    if (edit.dashes) paths->SetDashPattern(&handle, *edit.dashes, Undoable::Yes);
    if (edit.line_cap) paths->SetLineCap(&handle, *edit.line_cap, Undoable::Yes);
    if (edit.line_join) paths->SetLineJoin(&handle, *edit.line_join, Undoable::Yes);
  }
  // The position in this table is cast to a LayerMove, so it must follow the order of that enum:
  // "backward" becomes the value 2. A text that is not listed changes nothing.
  constexpr std::string_view kOrders[] = {"front", "back", "backward", "forward"};
  for (int i = 0; i < 4; ++i) {
    if (edit.order == kOrders[i]) editor.ChangeLayer(&handle, static_cast<editors::LayerMove>(i));
  }
  if (!edit.picture.empty() && handle.IsImageHandle()) {
    ImageCommandRecord replacement(editors::image_step::kReplace);
    replacement.source = PictureFromFile(edit.picture);
    editor.ExecuteCommand(&handle, replacement, handle.page);
  }
  // Deletion comes last, because all the steps above need the object.
  if (edit.remove) editor.DeleteObject(&handle);
}

// What the mouse has selected, or nothing.
bool ForSelection(ScriptedHost& host,
                  const std::function<bool(IJXQPDF_EditorBase&, CJXQPDF_EditHandle&)>& edit) {
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  const editors::EditScope scope(manager);
  CJXQPDF_EditHandle* const selection = manager.GetFocusHandle();
  IJXQPDF_EditorBase* const editor = manager.GetEditorOf(selection);
  // The order matters: the editor and the selection are only dereferenced once both tests have
  // passed. If either fails, the callback never runs and the result is false.
  return editor && manager.MayModify() && edit(*editor, *selection);
}

editors::AlignmentReference ReferenceFor(bool on_page) {
  return on_page ? editors::AlignmentReference::Page : editors::AlignmentReference::Selection;
}

}  // namespace

// Ends the running edit and resets the tool before the mode changes. A caller that wants a certain
// tool must therefore set it after this call, as ChooseContentTool does.
void SetContentEditing(ScriptedHost& host, bool on) {
  CPDFSDK_FormFillDoc& document = host.GetEnvironment().EnvGetSDKDocument();
  document.EndEditing();
  document.ResetEditTool();
  document.SetEditMode(on ? pdf::EditMode::Content : pdf::EditMode::Annotations);
  if (on) FormFillEnvGetEditManager(host.GetEnvironment());
}

bool MayEditContent(ScriptedHost& host) {
  return FormFillEnvGetEditManager(host.GetEnvironment()).MayModify();
}

bool MayAddNotes(ScriptedHost& host) {
  // Bit 6 of the PDF permission flags, counted from 1: 1 << 5 is 0x20.
  constexpr uint32_t kAnnotate = 0x20;
  return host.GetEnvironment().EnvGetSDKDocument().CheckPermission(kAnnotate);
}

bool IsEditingContent(ScriptedHost& host) {
  const CPDFSDK_FormFillDoc& document = host.GetEnvironment().EnvGetSDKDocument();
  const pdf::EditMode mode = document.GetEditMode();
  // A chosen shape tool is enough by itself, so this is true even in Annotations mode while such a
  // tool is picked.
  return (mode != pdf::EditMode::Annotations && mode != pdf::EditMode::Boxes) ||
         pdf::ShapeOfTool(document.GetEditTool()) != pdf::ShapeTool::None;
}

std::string WhyUneditable(ScriptedHost& host, int page) {
  if (host.HasFormPages()) return "an XFA form lays out the pages, so they have no content to be edited";
  // Pages count from 0 in the code and from 1 in the messages, so page 0 is reported as "page 1".
  const std::string number = std::to_string(page + 1);
  switch (pdf::OpenForEditing(*host.OpenPage(page).PageViewGetPDFPage())) {
    case pdf::Editable::NotRead:
      return "page " + number + " can't be edited, since part of it can't be read";
    case pdf::Editable::TooMuch:
      return "page " + number + " asks for too much work or memory to be edited";
    case pdf::Editable::Yes:
      break;
  }
  return {};
}

int EditObjects(ScriptedHost& host, int page, std::string_view which, const ObjectEdit& edit) {
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  CPDFSDK_ViewPage& view = host.OpenPage(page);
  const editors::EditScope scope(manager);
  manager.OpenPage(view);
  // The list is complete before the first edit, so a deletion or a change of layer can't shift
  // which object "image 2" means. The shared pointers keep the handles alive throughout the loop.
  const auto objects = FindObjects(manager, view, which);
  for (const auto& handle : objects) {
    if (IJXQPDF_EditorBase* const editor = manager.GetEditorOf(handle.get()); editor && manager.MayModify())
      EditObject(manager, *editor, *handle, edit);
  }
  // Counts what was found, not what was changed: three paths give 3 even if MayModify refuses.
  return static_cast<int>(objects.size());
}

bool AddPicture(ScriptedHost& host, int page, const std::string& path, const CJXQ_FloatRect& box) {
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  CPDFSDK_ViewPage& view = host.OpenPage(page);
  const editors::EditScope scope(manager);
  manager.OpenPage(view);
  ImageCommandRecord insertion(editors::image_step::kInsert);
  insertion.source = PictureFromFile(path);
  insertion.rect = box;
  // No object exists yet, so the handle is null and the view tells the editor which page to use.
  return manager.MayModify() &&
         manager.GetEditorByKind(editors::Kind::Image)->ExecuteCommand(nullptr, insertion, &view);
}

bool AddShape(ScriptedHost& host, int page, editors::Shape shape, const CJXQ_FloatRect& box) {
  // Indexed by the value of `shape`, so the entries must stay in the order of editors::Shape, and
  // a new shape needs its entry here.
  constexpr uint32_t kSteps[] = {editors::path_step::kInsertLine, editors::path_step::kInsertRectangle,
                                 editors::path_step::kInsertEllipse};
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  CPDFSDK_ViewPage& view = host.OpenPage(page);
  const editors::EditScope scope(manager);
  manager.OpenPage(view);
  PathCommandRecord insertion(kSteps[static_cast<int>(shape)]);
  insertion.shape.points = {{box.left, box.bottom}, {box.right, box.top}};
  return manager.MayModify() &&
         manager.GetEditorByKind(editors::Kind::Path)->ExecuteCommand(nullptr, insertion, &view);
}

bool AlignSelection(ScriptedHost& host, editors::PageAlignment alignment, bool on_page) {
  // ForSelection runs the lambda before it returns, so capturing by reference is enough.
  return ForSelection(host, [&](IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& selection) {
    return editor.AlignToPage(&selection, alignment, ReferenceFor(on_page));
  });
}

bool SpaceSelection(ScriptedHost& host, bool across, bool on_page) {
  // Command numbers that AlignByCommand takes; they can't be changed here alone.
  constexpr int kAcross = 7, kDown = 8;
  return ForSelection(host, [&](IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& selection) {
    return editor.AlignByCommand(&selection, across ? kAcross : kDown, ReferenceFor(on_page));
  });
}

void ChooseContentTool(ScriptedHost& host, ContentTool tool) {
  // Must come before SetEditTool, since it resets the tool.
  SetContentEditing(host, true);
  host.GetEnvironment().GetHost().SetCurrentPage(host.OpenPage(0).page);
  host.GetEnvironment().EnvGetSDKDocument().SetEditTool(
      tool == ContentTool::Paths ? editors::tool::kFirstForPaths : editors::tool::kText);
}

}  // namespace host
