// The document's short ways to its resource cache.

#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"

// Needs no lock of its own: GetDocPageData makes the cache on first use under the lock, and
// GetFont locks again.
std::shared_ptr<CJXQPDF_Font> CJXQPDF_Document::LoadFont(CJXQPDF_Dictionary* dictionary) {
  return GetDocPageData().GetFont(dictionary);
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_Document::FindFont(const CJXQPDF_Dictionary* dictionary) {
  return GetDocPageData().FindFont(dictionary);
}

void CJXQPDF_Document::DetachFont(const CJXQPDF_Dictionary* dictionary) {
  GetDocPageData().DetachFont(dictionary);
}

// The same name can give different spaces when `resources` differ.
pdf::ColorSpacePtr CJXQPDF_Document::LoadColorSpace(const CJXQPDF_Object* object,
                                                    const CJXQPDF_Dictionary* resources) {
  return GetDocPageData().GetColorSpace(object, resources);
}

// The matrix must match bit for bit to get the same pattern again.
std::shared_ptr<CJXQPDF_Pattern> CJXQPDF_Document::LoadPattern(CJXQPDF_Object* object,
                                                               pdf::PatternSource source,
                                                               const CJXQ_Matrix& parent_matrix) {
  return GetDocPageData().GetPattern(object, source, parent_matrix);
}

// The cache does not keep the image alive, so the caller must hold the pointer to have it shared.
std::shared_ptr<CJXQPDF_Image> CJXQPDF_Document::LoadImage(CJXQPDF_Stream* stream) {
  return GetDocPageData().GetImage(stream);
}
