#pragma once

#include "base/geometry.h"
#include "editors/fwd.h"
#include "pdf/sdk/fwd.h"

// Copying and pasting as the keyboard asks for it. This one has no clipboard.
class EditClipboard {
 public:
  virtual ~EditClipboard() = default;
  virtual bool Copy(CJXQPDF_EditHandle&) { return false; }
  virtual bool Cut(CJXQPDF_EditHandle&) { return false; }
  // At a point of the page.
  virtual bool Paste(CPDFSDK_ViewPage&, CJXQ_PointF, bool /*plain_text*/) { return false; }
  virtual bool PasteIntoText(CJXQPDF_EditHandle&, bool /*plain_text*/) { return false; }
  virtual bool CanPasteIntoText() { return false; }
  virtual bool HoldsTable() { return false; }  // a copied one, or one in HTML
};
