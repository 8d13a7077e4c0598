#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "base/geometry.h"
#include "base/private_data.h"
#include "pdf/page/page_objects.h"

class CJXQPDF_PageImageCache;

// What a PDF page and the page of an XFA form have in common.
class IJXQ_Page {
 public:
  virtual ~IJXQ_Page() = default;
  virtual CJXQPDF_Page* GetPDFPage() = 0;
  virtual IJXQ_Page* GetXFAPage() = 0;
  virtual bool IsPDFPage() const = 0;
};

namespace pdf {

// What an editor has changed on a page: bits of CJXQPDF_Page::edited_kinds.
enum class EditedKind : std::uint32_t { Text = 0x2, Image = 0x4, Path = 0x8, Shading = 0x10 };

}  // namespace pdf

// One page of a document: its box, its rotation and, once parsed, its objects.
//
//   CJXQPDF_Page page;
//   page.Load(&document, document.GetPage(0));
//   page.ParseContent();
class CJXQPDF_Page : public CJXQPDF_PageObjects, public CJXQ_PrivateData, public IJXQ_Page {
 public:
  CJXQPDF_Page();
  ~CJXQPDF_Page() override;

  // Reads boxes, rotation and resources; may be repeated after the dictionary has changed.
  void Load(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary, bool create_render_cache = true);

  // Does no work yet: ContinueParse does. Without `reparse` a page that has been started stays as it is.
  void StartParse(const CJXQPDF_ContentParseOptions& options = {}, bool reparse = false);
  void ParseContent(const CJXQPDF_ContentParseOptions& options = {}, bool reparse = false);

  // The entry of the dictionary or of its nearest ancestor in the page tree that has one.
  static CJXQPDF_Object* GetInheritableAttr(CJXQPDF_Dictionary* dictionary, std::string_view key);
  CJXQPDF_Object* GetInheritableAttr(std::string_view key) const;
  // Returns quarter turns clockwise, 0 to 3.
  int GetRotation() const;
  // "Rotate", in degrees, and "MediaBox" as the file has them; zero when missing.
  float GetRotateValue() const;
  CJXQ_FloatRect GetMediaBox() const;

  // The page as it is shown, after rotation, in points.
  float GetPageWidth() const { return width_; }
  float GetPageHeight() const { return height_; }
  // The matrix leads from user space to the shown page, whose lower left corner is the origin.
  const CJXQ_Matrix& GetPageMatrix() const { return page_matrix_; }
  // The matrix leads from user space to a box of a device whose y grows downwards, turned by `rotate` further
  // quarter turns clockwise. The identity for a page without an area.
  CJXQ_Matrix GetDisplayMatrix(int x, int y, int width, int height, int rotate = 0) const;

  // Returns null unless Load was asked to create it.
  CJXQPDF_PageImageCache* GetRenderCache() const { return render_cache_.get(); }

  void SetKindEdited(pdf::EditedKind kind, bool edited);
  bool IsKindEdited(pdf::EditedKind kind) const;

  CJXQPDF_Page* GetPDFPage() override { return this; }
  IJXQ_Page* GetXFAPage() override { return xfa_page ? xfa_page->GetXFAPage() : nullptr; }
  bool IsPDFPage() const override { return true; }

  std::uint32_t edited_kinds = 0;
  IJXQ_Page* xfa_page = nullptr;  // the wrapper that holds this page, if any

 private:
  static constexpr float kUnloadedSize = 100;

  float width_ = kUnloadedSize;
  float height_ = kUnloadedSize;
  CJXQ_Matrix page_matrix_;
  std::unique_ptr<CJXQPDF_PageImageCache> render_cache_;
};
