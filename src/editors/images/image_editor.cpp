#include "editors/images/image_editor.h"

#include "base/file_stream.h"
#include "editors/manager/edit_manager.h"
#include "editors/objects/object_change.h"
#include "editors/objects/placement.h"
#include "editors/objects/run_command.h"
#include "editors/objects/shared_resources.h"
#include "editors/undo/object_undo.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using editors::PictureSource;

bool CJXQPDF_ImageEditor::EntersForm(const CJXQPDF_FormObject& form) const {
  return !form.IsWatermarkArtifact() && !form.IsBackgroundArtifact();
}

// ---- Commands ----

bool CJXQPDF_ImageEditor::ExecuteCommand(Handle* handle, const editors::EditCommand& command,
                                         CPDFSDK_ViewPage* page) {
  namespace step = editors::image_step;
  using Editor = CJXQPDF_ImageEditor;
  using Record = ImageCommandRecord;
  constexpr editors::CommandStep<Editor, Record> kSteps[] = {
      {step::kOpacity, [](Editor& editor, Handle* h,
                          const Record& r) { return editor.SetOpacity(h, r.opacity, Undoable::Yes); }},
      {step::kRotate,
       [](Editor& editor, Handle* h, const Record& r) {
         return editor.Rotate(h, r.clockwise ? -r.angle : r.angle, h->GetPageObject()->GetPaintedBox(), {},
                              /*bind_to_table=*/true, Undoable::Yes);
       }},
      {step::kFlip, [](Editor& editor, Handle* h,
                       const Record& r) { return editor.Flip(h, r.flip_vertically, Undoable::Yes); }},
      {step::kDelete,
       [](Editor& editor, Handle* h, const Record&) { return editor.DeleteObject(h, /*flag=*/false); }},
      {step::kReplace,
       [](Editor& editor, Handle* h, const Record& r) {
         return editor.ReplaceImage(h, r, /*keep_opacity=*/false, Undoable::Yes);
       }},
      {step::kReplaceKeepingOpacity,
       [](Editor& editor, Handle* h, const Record& r) {
         return editor.ReplaceImage(h, r, /*keep_opacity=*/true, Undoable::Yes);
       }},
      {step::kLayer,
       [](Editor& editor, Handle* h, const Record& r) { return editor.ChangeLayer(h, r.layer); }},
  };
  const auto* const record = dynamic_cast<const Record*>(&command);
  if (!record) return false;
  if (record->mask & step::kInsert) return InsertImage(page, record->source, record->rect);
  if ((record->mask & step::kDelete) && record->target && GetManager())
    handle = GetManager()->GetRegistry().FindHandle(page, record->target, editors::Kind::Image);
  return handle && handle->IsValid() && editors::RunCommand(*this, handle, command, kSteps);
}

bool CJXQPDF_ImageEditor::QueryProperties(Handle* handle, editors::EditProperties& properties) {
  namespace step = editors::image_step;
  auto* const record = dynamic_cast<ImagePropertyRecord*>(&properties);
  if (!record || !handle || !handle->IsValid() || !handle->GetPageObject()) return false;
  bool complete = true;
  if (record->mask & step::kOpacity) record->opacity = GetOpacity(handle).value_or(1.0f);
  if (record->mask & step::kRotate) {
    record->angle = static_cast<float>(MatrixAngle(*handle->GetPageObject()));
    complete = handle->IsImageHandle();
  }
  if (record->mask & step::kRect) record->rect = handle->GetObjectRect();
  if (record->mask & step::kPicture) {
    record->picture = ExportImageBitmap(handle, record->export_options);
    complete = complete && record->picture;
  }
  return complete;
}

// ---- Opacity ----

bool CJXQPDF_ImageEditor::SetOpacity(Handle* handle, float opacity, Undoable undoable) {
  editors::ObjectChange change(*this, handle, undoable);
  auto* const image = change.Object<CJXQPDF_ImageObject>();
  if (!image || !(opacity >= 0 && opacity <= 1)) return false;
  editors::ObjectState state_before = editors::ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  const float before = image->general_state.GetStrokeAlpha();
  CJXQPDF_ExtGStateData& state = image->general_state.GetModify();  // other objects keep theirs
  state.stroke_alpha = state.fill_alpha = opacity;
  return editors::DoneExactly<CJXQPDF_ObjOpacityUndoAction>(change, *this, *handle, undoable,
                                                            std::move(state_before), before, opacity);
}

std::optional<float> CJXQPDF_ImageEditor::GetOpacity(Handle* handle) {
  if (!handle || !handle->IsValid() || !handle->GetPageObject()) return std::nullopt;
  return handle->GetPageObject()->general_state.GetStrokeAlpha();
}

bool CJXQPDF_ImageEditor::HitMoveArea(Handle* handle, CJXQ_PointF point) {
  return handle && handle->IsValid() && handle->HitTest(MapPointToObject(handle, point)).on_frame;
}

// ---- New images ----

std::unique_ptr<CJXQPDF_ImageObject> CJXQPDF_ImageEditor::CreateImage(CPDFSDK_ViewPage& page,
                                                                      const PictureSource& source,
                                                                      const CJXQ_FloatRect& rect) const {
  CJXQPDF_Document& document = GetEnvironment().EnvGetPDFDocument();
  const float degrees = page.PageViewGetRotationDegrees();
  if (source.bitmap) {
    const pdf::ImageWriteOptions options{.compression = source.stores_jpeg ? pdf::ImageCompression::Lossy
                                                                           : pdf::ImageCompression::Lossless};
    return CreateImageObjectFromBitmap(document, *source.bitmap, rect, degrees, options);
  }
  const std::shared_ptr<IJXQ_FileRead> file =
      source.file || source.path.empty() ? source.file : CreateFileReadFromPath(source.path);
  if (!file) return nullptr;
  return CreateImageObject(document, source.file_kind, file, rect, degrees, source.decoded_pixels);
}

bool CJXQPDF_ImageEditor::InsertImage(CPDFSDK_ViewPage* page, const PictureSource& source,
                                      const CJXQ_FloatRect& rect) {
  if (!page || !page->PageViewGetPDFPage() || rect.IsEmpty()) return false;
  std::unique_ptr<CJXQPDF_ImageObject> image = CreateImage(*page, source, rect);
  if (!image) return false;
  const auto handle = std::make_shared<CJXQPDF_ImageEditHandle>(page);
  handle->object = image.get();
  handle->off_page = std::move(image);
  if (!AddNewObject(handle)) return false;
  if (!IsBatchMode()) NotifyChanged(handle.get());
  InvalidateArea(page, handle->GetObjectRect());
  return true;
}

bool CJXQPDF_ImageEditor::ReplaceImage(Handle* handle, const ImageCommandRecord& record, bool keep_opacity,
                                       Undoable undoable) {
  editors::ObjectChange change(*this, handle, undoable);
  const auto* const old_image = change.Object<CJXQPDF_ImageObject>();
  if (!old_image || !GetManager()) return false;
  editors::GiveOwnForm(*this, *handle);
  const CJXQ_FloatRect rect = record.rect.IsEmpty() ? change.OldRect() : record.rect;
  std::unique_ptr<CJXQPDF_ImageObject> image = CreateImage(*handle->page, record.source, rect);
  if (!image) return false;

  if (keep_opacity && old_image->general_state) {
    CJXQPDF_ExtGStateData& state = image->general_state.GetModify();
    state.stroke_alpha = state.fill_alpha = old_image->general_state.GetStrokeAlpha();
  }
  if (old_image->general_state.GetBlendMode() == BlendType::Multiply)
    image->general_state.GetModify().SetBlendMode("Multiply");

  const auto replacement = std::make_shared<CJXQPDF_ImageEditHandle>(handle->page);
  CJXQPDF_FormObject* const form = handle->GetParentFormObject();
  if (form) {
    image->matrix = image->matrix * handle->GetFormMatrix().InverseOrIdentity();
    image->CalcBoundingBox();
    replacement->form = form;
    replacement->matrix = form->matrix;
    replacement->form_depth = handle->form_depth;
  }
  replacement->object = image.get();
  replacement->off_page = std::move(image);
  replacement->SetLayer(handle->layer);
  replacement->owner = handle->owner;

  const HandlePtr keep = handle->shared_from_this();
  size_t index = 0;
  if (!Delete(handle, /*mark=*/true, Undoable::No, &index)) return false;
  if (form) {
    replacement->PutObjectBack(index);
    editors::RefreshForm(*replacement);
    GetManager()->GetLayerOrder().AddAndSort(replacement);
  } else {
    GetManager()->GetLayerOrder().InsertAtLayer(replacement, /*keep_layer=*/true);
  }
  if (Handle* const owner = handle->GetOwner(); owner && owner->IsTableHandle()) {
    if (IJXQPDF_EditorBase* const tables = GetManager()->GetEditorByKind(editors::Kind::Table))
      tables->UpdateTableBinding(owner, replacement.get());
  }
  Handle* const focus = GetFocusHandle();
  auto* const selection =
      focus && focus->IsMixedHandle() ? static_cast<CJXQPDF_MixedEditHandle*>(focus) : nullptr;
  if (selection && selection->RemoveMember(handle)) selection->AddMember(replacement.get());
  if (undoable == Undoable::No) return true;
  RecordUndo(
      handle->page,
      std::make_unique<CJXQPDF_ObjReplaceUndoAction>(*this, *handle, *replacement, keep_opacity, selection),
      kind_);
  if (!IsBatchMode()) {
    const editors::NoRefresh no_refresh(*this);
    NotifyChanged(replacement.get());
  }
  CJXQ_FloatRect area = change.OldRect();
  area.UnionNonEmpty(replacement->GetObjectRect());
  InvalidateArea(replacement->page, area);
  return true;
}

// ---- Pasting ----

bool CJXQPDF_ImageEditor::PlaceImageAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point, int pixel_width,
                                            int pixel_height, const PictureSource& source) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const ImageExportOptions& settings = SharedImageExportSettings();
  const float density = settings.ResamplesToPage() ? settings.Density() : 1;
  const float width = static_cast<float>(pixel_width) / density;
  const float height = static_cast<float>(pixel_height) / density;
  if (!(width > editors::kTolerance) || !(height > editors::kTolerance)) return false;
  const CJXQ_FloatRect rect =
      editors::PictureRectAt(page->PageViewGetPDFPage()->GetBBox(),
                             static_cast<int>(page->PageViewGetRotationDegrees()), point, width, height);
  if (!InsertImage(page, source, rect)) return false;
  if (GetManager()) ScrollIntoView(GetManager()->GetFocusHandle(), rect, /*notify=*/false);
  return true;
}

bool CJXQPDF_ImageEditor::PasteBitmapAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point,
                                             std::shared_ptr<const CJXQ_DIBSource> bitmap) {
  if (!bitmap) return false;
  const int width = bitmap->width(), height = bitmap->height();
  PictureSource source;
  source.bitmap = std::move(bitmap);
  return PlaceImageAtPoint(page, point, width, height, source);
}

bool CJXQPDF_ImageEditor::PasteImageFileAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point, int pixel_width,
                                                int pixel_height, const PictureSource& source) {
  return source.file && PlaceImageAtPoint(page, point, pixel_width, pixel_height, source);
}

bool CJXQPDF_ScannedImageEditor::RecordUndo(CPDFSDK_ViewPage* page,
                                            std::unique_ptr<IJXQPDF_EditUndoRedo> item, editors::Kind kind,
                                            bool at_front) {
  const auto* const exact = dynamic_cast<const editors::ExactUndo*>(item.get());
  const auto* const change = dynamic_cast<const ObjectUndoItem*>(item.get());
  const HandlePtr handle = exact ? exact->handle() : change ? change->handle() : nullptr;
  const bool recorded = CJXQPDF_ImageEditor::RecordUndo(page, std::move(item), kind, at_front);
  if (!handle || !handle->Has(editors::handle_flag::kRestoreState)) return recorded;
  return CJXQPDF_ImageEditor::RecordUndo(page, std::make_unique<CJXQPDF_ObjRestoreRedoUndo>(*this, *handle),
                                         editors::Kind::ScannedImage, at_front) &&
         recorded;
}
