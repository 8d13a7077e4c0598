#pragma once

// The editor of images, which inserts and replaces them, sets their opacity, and exports them as bitmaps.

#include <memory>
#include <string>

#include "base/bytes.h"
#include "editors/images/object_pictures.h"
#include "editors/objects/object_editor.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/writing/page_object_factories.h"

class IJXQ_FileRead;

namespace editors {

// A picture that is to be inserted: a bitmap, or a JPEG or PNG file.
struct PictureSource {
  std::shared_ptr<const CJXQ_DIBSource> bitmap;
  bool stores_jpeg = false;  // of a bitmap
  pdf::PictureFile file_kind = pdf::PictureFile::Jpeg;
  std::shared_ptr<IJXQ_FileRead> file;  // else the one at `path` is opened
  std::string path;
  base::ByteSpan decoded_pixels;  // of a PNG file, if they are at hand: blue, green, red, alpha
};

namespace image_step {
inline constexpr uint32_t kInsert = 0x1;
inline constexpr uint32_t kReplace = 0x2;
inline constexpr uint32_t kReplaceKeepingOpacity = 0x4;
inline constexpr uint32_t kRotate = 0x8;
inline constexpr uint32_t kDelete = 0x10;
inline constexpr uint32_t kFlip = 0x20;
inline constexpr uint32_t kOpacity = 0x40;
inline constexpr uint32_t kRect = 0x80;      // query only
inline constexpr uint32_t kPicture = 0x200;  // query only
inline constexpr uint32_t kLayer = 0x400;
}  // namespace image_step

}  // namespace editors

// Its mask is made of image_step's bits.
struct ImageCommandRecord final : editors::EditCommand {
  using EditCommand::EditCommand;
  editors::PictureSource source;
  float angle = 0;  // degrees, counter-clockwise unless `clockwise`
  bool clockwise = false;
  CJXQ_FloatRect rect;  // where a new picture lies; empty: where the old one was
  float opacity = 1;
  editors::LayerMove layer = editors::LayerMove::BringToFront;
  CJXQPDF_PageObject* target = nullptr;  // to be deleted in place of the handle
  bool flip_vertically = false;
};

struct ImagePropertyRecord final : editors::EditProperties {
  using EditProperties::EditProperties;
  float angle = 0;
  CJXQ_FloatRect rect;
  float opacity = 1;
  std::optional<ImageExportOptions> export_options;
  std::shared_ptr<CJXQ_DIBitmap> picture;
};

class CJXQPDF_ImageEditor : public editors::ObjectEditor {
 public:
  CJXQPDF_ImageEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
      : ObjectEditor(editors::Kind::Image, environment, manager) {}

  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;
  bool SetOpacity(Handle* handle, float opacity, Undoable undoable) override;
  std::optional<float> GetOpacity(Handle* handle) override;
  bool HitMoveArea(Handle* handle, CJXQ_PointF point) override;

  // Returns the image as the page shows it, or as the options ask for. Null if it can't be decoded.
  std::shared_ptr<CJXQ_DIBitmap> ExportImageBitmap(Handle* handle,
                                                   const std::optional<ImageExportOptions>& options = {});

  // The new image gets the layer of the old one, and its blend mode if that is "Multiply".
  bool ReplaceImage(Handle* handle, const ImageCommandRecord& record, bool keep_opacity, Undoable undoable);
  bool InsertImage(CPDFSDK_ViewPage* page, const editors::PictureSource& source, const CJXQ_FloatRect& rect);

  // `point` is the upper left corner as the page is shown. An image that would not fit on the page is made
  // smaller.
  bool PasteBitmapAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point,
                          std::shared_ptr<const CJXQ_DIBSource> bitmap);
  bool PasteImageFileAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point, int pixel_width, int pixel_height,
                             const editors::PictureSource& source);
  bool PlaceImageAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point, int pixel_width, int pixel_height,
                         const editors::PictureSource& source);

 protected:
  // Watermarks and backgrounds are edited as a whole.
  bool EntersForm(const CJXQPDF_FormObject& form) const override;

 private:
  std::unique_ptr<CJXQPDF_ImageObject> CreateImage(CPDFSDK_ViewPage& page,
                                                   const editors::PictureSource& source,
                                                   const CJXQ_FloatRect& rect) const;
};

// Scanned images are edited as other images are, and have the same handles. This editor does nothing.
class CJXQPDF_ScannedImageEditor final : public CJXQPDF_ImageEditor {
 public:
  using CJXQPDF_ImageEditor::CJXQPDF_ImageEditor;
  bool ReleaseObjectResources(Handle*) override { return false; }
  bool CommitHandle(Handle*) override { return false; }
  HandlePtr CreateEditHandle(Handle*) override { return nullptr; }
  bool SelectHandle(Handle*, bool) override { return false; }
  bool BeginTrack(Handle*) override { return false; }
  bool DeselectHandle(Handle*, bool) override { return false; }
  // An undone change of an edited scan makes its part of the scan be restored.
  bool RecordUndo(CPDFSDK_ViewPage* page, std::unique_ptr<IJXQPDF_EditUndoRedo> item, editors::Kind kind,
                  bool at_front = false) override;
};
