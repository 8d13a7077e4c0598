/*
 * The behaviour that kinds of handles share unless they override it: access to page and form, flag
 * bits, and a hit test on the box from GetObjectRect.
 */
#include "editors/handles/edit_handle.h"

#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

void SetFlagBits(uint32_t& flags, uint32_t bits) { flags |= bits; }
void ClearFlagBits(uint32_t& flags, uint32_t bits) { flags &= ~bits; }
void SetEditDirtyFlags(CJXQPDF_EditHandle& handle, uint32_t bits) { SetFlagBits(handle.flags, bits); }

CJXQPDF_EditHandle::~CJXQPDF_EditHandle() = default;

CJXQPDF_Page* CJXQPDF_EditHandle::GetPDFPage() const { return page ? page->PageViewGetPDFPage() : nullptr; }

CJXQ_Matrix CJXQPDF_EditHandle::GetFormMatrix() const { return form ? form->matrix : CJXQ_Matrix{}; }

bool CJXQPDF_EditHandle::IsRemoved() const {
  using namespace editors::handle_flag;
  // Either bit is enough, since Has tests for any of them.
  return Has(kDeleted | kHidden);
}

CJXQPDF_EditHandle::Hit CJXQPDF_EditHandle::HitRect(const CJXQ_FloatRect& rect, CJXQ_PointF point,
                                                    float band) {
  // An empty box is never hit; grown by the band it could catch points.
  if (rect.IsEmpty()) return {};
  CJXQ_FloatRect outer = rect, inner = rect;
  outer.Inflate(band, band);
  inner.Inflate(-band, -band);
  // A box thinner than twice the band has no inner part and is all frame: with 0.5, one that is
  // 0.8 high.
  const bool in_inner = !inner.IsEmpty() && inner.ContainsPoint(point.x, point.y);
  return {.inside = rect.ContainsPoint(point.x, point.y),
          .on_frame = outer.ContainsPoint(point.x, point.y) && !in_inner};
}

CJXQPDF_EditHandle::Hit CJXQPDF_EditHandle::HitTest(CJXQ_PointF point, float) const {
  return HitRect(GetObjectRect(), point, kFrameBand);
}

int CJXQPDF_EditHandle::GetObjectIndex(bool) const {
  const CJXQPDF_Page* const pdf_page = GetPDFPage();
  // The page's list has the form, not what is inside it.
  const CJXQPDF_PageObject* const shown = GetParentFormObject() ? GetParentFormObject() : GetPageObject();
  if (!pdf_page || !shown) return 0;
  const std::optional<size_t> index = pdf_page->GetObjectIndex(shown);
  return index ? static_cast<int>(*index) : -1;
}
