// Decorations that say what they are: by marked content tagged "Artifact", or, as office programs do for
// the forms and images that they add, in the stream's "PieceInfo".

#include "pdf/core/objects/object.h"
#include "pdf/page/page_object.h"

namespace {

const CJXQPDF_Dictionary* ArtifactProperties(const CJXQPDF_PageObject& object) {
  const CJXQPDF_MarkedContentItem* mark = object.content_marks.LookupMark("Artifact");
  return mark ? mark->GetProperties() : nullptr;
}

std::string_view ArtifactKind(const CJXQPDF_PageObject& object) {
  if (const CJXQPDF_Dictionary* properties = ArtifactProperties(object)) {
    return properties->GetConstStringFor("Subtype");
  }
  const CJXQPDF_Stream* stream = object.GetSourceStream();
  const CJXQPDF_Dictionary* piece_info = stream ? stream->GetDict()->GetDictFor("PieceInfo") : nullptr;
  const CJXQPDF_Dictionary* compound = piece_info ? piece_info->GetDictFor("ADBE_CompoundType") : nullptr;
  return compound ? compound->GetConstStringFor("Private") : std::string_view();
}

}  // namespace

bool CJXQPDF_PageObject::IsBackgroundArtifact() const { return ArtifactKind(*this) == "Background"; }

bool CJXQPDF_PageObject::IsWatermarkArtifact() const { return ArtifactKind(*this) == "Watermark"; }

bool CJXQPDF_PageObject::IsHeaderFooterArtifact() const {
  const CJXQPDF_Dictionary* properties = ArtifactProperties(*this);
  if (!properties) return false;
  const std::string_view kind = properties->GetConstStringFor("Subtype");
  return kind == "Header" || kind == "Footer";
}
