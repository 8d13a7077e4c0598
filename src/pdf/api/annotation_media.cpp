// Which attached files and media come and go with an annotation.

#include <initializer_list>
#include <vector>

#include "pdf/api/annotation_handle.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/api/removed_objects.h"
#include "pdf/core/objects/document.h"

using pdf::MediaSharing;

namespace {

const CJXQPDF_Object* Follow(const CJXQPDF_Object* start, std::initializer_list<std::string_view> keys) {
  for (const std::string_view key : keys) {
    const CJXQPDF_Dictionary* dictionary = start ? start->GetDict() : nullptr;
    start = dictionary ? dictionary->GetDirectObjectFor(key) : nullptr;
  }
  return start;
}

const CJXQPDF_Stream* StreamAt(const CJXQPDF_Object* start, std::initializer_list<std::string_view> keys) {
  return pdf::As<CJXQPDF_Stream>(Follow(start, keys));
}

// What two annotations may have in common; null for the kinds that are not compared.
const CJXQPDF_Object* MediaObjectOf(const CJXQPDF_Dictionary& annotation) {
  const std::string_view subtype = annotation.GetConstStringFor("Subtype");
  if (subtype == "Sound") return annotation.GetDirectObjectFor("Sound");
  return subtype == "RichMedia" ? annotation.GetDirectObjectFor("RichMediaContent") : nullptr;
}

std::vector<const CJXQPDF_Stream*> ClipsOf(const CJXQPDF_Object* rendition) {
  const auto clip_of = [](const CJXQPDF_Object* media) { return StreamAt(media, {"C", "D", "EF", "F"}); };
  const CJXQPDF_Object* kind = Follow(rendition, {"S"});
  if (!kind || kind->GetConstString() != "SR") return {clip_of(rendition)};

  std::vector<const CJXQPDF_Stream*> clips;
  const CJXQPDF_Array* choices = ToArray(Follow(rendition, {"R"}));
  for (size_t i = 0; choices && i < choices->size(); ++i) clips.push_back(clip_of(choices->GetObjectAt(i)));
  return clips;
}

// Some may be null.
std::vector<const CJXQPDF_Stream*> MediaStreamsOf(const CJXQPDF_Dictionary& annotation) {
  const std::string_view subtype = annotation.GetConstStringFor("Subtype");
  if (subtype == "Screen") return ClipsOf(Follow(&annotation, {"A", "R"}));
  if (subtype == "Sound") return {StreamAt(&annotation, {"Sound"})};
  if (subtype == "Movie") return {StreamAt(&annotation, {"Movie", "F", "EF", "F"})};

  std::vector<const CJXQPDF_Stream*> assets;
  const CJXQPDF_Array* names = ToArray(Follow(&annotation, {"RichMediaContent", "Assets", "Names"}));
  for (size_t i = 1; names && i < names->size(); i += 2)
    assets.push_back(StreamAt(names->GetObjectAt(i), {"EF", "F"}));
  return assets;
}

}  // namespace

MediaSharing CVQZ_PDFAnnotHandle::IsMediaShared() const {
  if (!GetPage()) return MediaSharing::None;
  CJXQPDF_Document& document = *GetOwnerDocument();
  const CJXQPDF_Dictionary* own = GetDict();
  const CJXQPDF_Object* media = MediaObjectOf(*own);
  MediaSharing sharing = MediaSharing::None;
  int places = 0;
  for (int index = 0; index < document.GetPageCount(); ++index) {
    const CJXQPDF_Dictionary* page = document.GetPage(index);
    const CJXQPDF_Array* entries = page ? page->GetArrayFor("Annots") : nullptr;
    for (size_t i = 0; entries && i < entries->size(); ++i) {
      const CJXQPDF_Dictionary* other = entries->GetDictObjectAt(i);
      if (other == own) {
        if (page != page_->GetDict() || ++places > 1) return MediaSharing::AnnotationRepeated;
      } else if (other && media && MediaObjectOf(*other) == media) {
        sharing = MediaSharing::WithOtherAnnotation;
      }
    }
  }
  return sharing;
}

// What is shared stays in use when the annotation goes. When it comes, all of it is in use.
void CVQZ_PDFAnnotHandle::RegisterMediaObjects(bool excluded) const {
  if (!GetPage()) return;
  const MediaSharing sharing = excluded ? IsMediaShared() : MediaSharing::None;
  if (sharing == MediaSharing::AnnotationRepeated) return;
  auto& removed = GetOwnerDocument()->GetService<pdf::RemovedObjects>();
  removed.SetExcluded(StreamAt(GetDict(), {"AP", "N"}), excluded);
  if (sharing == MediaSharing::WithOtherAnnotation) return;
  for (const CJXQPDF_Stream* stream : MediaStreamsOf(*GetDict())) removed.SetExcluded(stream, excluded);
}

void CVQZ_PDFAnnotHandle::RegisterAttachedObjects(bool excluded) const {
  if (IsMultimedia()) RegisterMediaObjects(excluded);
  if (!IsFileAttachment()) return;
  auto& removed = GetOwnerDocument()->GetService<pdf::RemovedObjects>();
  removed.SetExcluded(GetDict()->GetDictFor("FS"), excluded);
  removed.SetExcluded(StreamAt(GetDict(), {"FS", "EF", "F"}), excluded);
  removed.SetExcluded(StreamAt(GetDict(), {"AP", "N"}), excluded);
}
