#include "editors/handles/edit_handle.h"

#include "pdf/sdk/page_view.h"

void SetFlagBits(uint32_t& flags, uint32_t bits) { flags |= bits; }
void ClearFlagBits(uint32_t& flags, uint32_t bits) { flags &= ~bits; }
void SetEditDirtyFlags(CJXQPDF_EditHandle& handle, uint32_t bits) { SetFlagBits(handle.flags, bits); }

CJXQPDF_EditHandle::~CJXQPDF_EditHandle() = default;

CJXQPDF_Page* CJXQPDF_EditHandle::GetPDFPage() const { return page ? page->PageViewGetPDFPage() : nullptr; }

bool CJXQPDF_EditHandle::IsRemoved() const {
  using namespace editors::handle_flag;
  return Has(kDeleted | kReserved | kHidden);
}
