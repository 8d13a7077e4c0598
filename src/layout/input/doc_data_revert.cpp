/*
 * Notes a document's object count and cache moment, then drops idle resources newer than that
 * moment once a limit is passed.
 */
#include "layout/input/doc_data_revert.h"

#include "pdf/core/objects/document.h"

namespace layout {

void CJXQDFLR_DocDataRevert::SetDocument(CJXQPDF_Document& document) {
  document_ = &document;
  loaded_objects_ = document.GetLoadedObjectNumbers().size();
  moment_ = document.GetDocPageData().Now();
}

bool CJXQDFLR_DocDataRevert::Revert(size_t threshold) {
  // With 100 objects at the start and a threshold of 50, 150 change nothing and 151 cause a drop.
  if (document_->GetLoadedObjectNumbers().size() <= loaded_objects_ + threshold) return false;
  document_->GetDocPageData().DropIdleSince(moment_);
  return true;
}

bool CJXQDFLR_DocDataRevert::RevertCaches(int threshold) {
  if (document_->GetDocPageData().CountFonts() <= threshold) return false;
  document_->GetDocPageData().DropIdleSince(moment_);
  return true;
}

}  // namespace layout
