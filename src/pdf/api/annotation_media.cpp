// Which attached files and media come and go with an annotation.

#include <algorithm>
#include <initializer_list>
#include <vector>

#include "base/function_ref.h"
#include "pdf/api/annotation_handle.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/removed_objects.h"

using pdf::MediaSharing;

namespace {

// Takes one key after another, through references. The result is null as soon as a step is missing
// or leads to something without a dictionary, so callers need no checks on the way: {"FS", "EF",
// "F"} on an annotation without "FS" gives null.
const CJXQPDF_Object* Follow(const CJXQPDF_Object* start, std::initializer_list<std::string_view> keys) {
  for (const std::string_view key : keys) {
    const CJXQPDF_Dictionary* dictionary = start ? start->GetDict() : nullptr;
    start = dictionary ? dictionary->GetDirectObjectFor(key) : nullptr;
  }
  return start;
}

// Null also if the path ends at something other than a stream. Callers compare the results by
// address, so two paths to one indirect stream match.
const CJXQPDF_Object* StreamAt(const CJXQPDF_Object* start, std::initializer_list<std::string_view> keys) {
  return pdf::As<CJXQPDF_Stream>(Follow(start, keys));
}

// What two annotations may have in common; null for the kinds that are not compared.
const CJXQPDF_Object* MediaObjectOf(const CJXQPDF_Dictionary& annotation) {
  const std::string_view subtype = annotation.GetConstStringFor("Subtype");
  if (subtype == "Sound") return annotation.GetDirectObjectFor("Sound");
  return subtype == "RichMedia" ? annotation.GetDirectObjectFor("RichMediaContent") : nullptr;
}

using Objects = std::vector<const CJXQPDF_Object*>;  // some may be null

// A selector rendition ("SR") gives one entry for each choice in "R", and another kind gives a
// single one. Choices [<<>> <</C ...>>] give null and then the clip of the second.
Objects ClipsOf(const CJXQPDF_Object* rendition) {
  const auto clip_of = [](const CJXQPDF_Object* media) { return StreamAt(media, {"C", "D", "EF", "F"}); };
  const CJXQPDF_Object* kind = Follow(rendition, {"S"});
  if (!kind || kind->GetConstString() != "SR") return {clip_of(rendition)};

  Objects clips;
  const CJXQPDF_Array* choices = ToArray(Follow(rendition, {"R"}));
  for (size_t i = 0; choices && i < choices->size(); ++i) clips.push_back(clip_of(choices->GetObjectAt(i)));
  return clips;
}

// A file attachment gives its file specification as well as the embedded stream; the other kinds
// give streams alone. A subtype not named here gives an empty list if it has no
// "RichMediaContent".
Objects FilesOf(const CJXQPDF_Dictionary& annotation) {
  const std::string_view subtype = annotation.GetConstStringFor("Subtype");
  if (subtype == "FileAttachment")
    return {annotation.GetDictFor("FS"), StreamAt(&annotation, {"FS", "EF", "F"})};
  if (subtype == "Screen") return ClipsOf(Follow(&annotation, {"A", "R"}));
  if (subtype == "Sound") return {StreamAt(&annotation, {"Sound"})};
  if (subtype == "Movie") return {StreamAt(&annotation, {"Movie", "F", "EF", "F"})};

  Objects assets;
  const CJXQPDF_Array* names = ToArray(Follow(&annotation, {"RichMediaContent", "Assets", "Names"}));
  // "Names" alternates keys and values, so the values are at 1, 3, 5 and so on: in [(a) 6 0 R] the
  // file is at 1.
  for (size_t i = 1; names && i < names->size(); i += 2)
    assets.push_back(StreamAt(names->GetObjectAt(i), {"EF", "F"}));
  return assets;
}

// The appearance counts only if "N" is a stream. If it is a dictionary of states, null is added.
Objects AttachedObjectsOf(const CJXQPDF_Dictionary& annotation) {
  Objects objects = FilesOf(annotation);
  objects.push_back(StreamAt(&annotation, {"AP", "N"}));
  return objects;
}

// Reads the pages' dictionaries and not their annotation lists, so the pages need not be loaded.
// An annotation that two pages list is visited twice.
void ForEachListedAnnotation(
    CJXQPDF_Document& document,
    base::FunctionRef<void(const CJXQPDF_Dictionary& page, const CJXQPDF_Dictionary& annotation)> visit) {
  for (int index = 0; index < document.GetPageCount(); ++index) {
    const CJXQPDF_Dictionary* page = document.GetPage(index);
    const CJXQPDF_Array* entries = page ? page->GetArrayFor("Annots") : nullptr;
    for (size_t i = 0; entries && i < entries->size(); ++i) {
      if (const CJXQPDF_Dictionary* annotation = entries->GetDictObjectAt(i)) visit(*page, *annotation);
    }
  }
}

}  // namespace

MediaSharing CVQZ_PDFAnnotHandle::IsMediaShared() const {
  if (!GetPage()) return MediaSharing::None;
  const CJXQPDF_Object* media = MediaObjectOf(*GetDict());
  bool is_shared = false;
  int places = 0;
  ForEachListedAnnotation(*GetOwnerDocument(), [&](const auto& page, const auto& other) {
    if (&other == GetDict()) {
      // Another page weighs 2, so one place there is enough, even after the annotation has left
      // its own page. Two places on its own page make 2 as well, and a single one there makes 1.
      places += &page == page_->GetDict() ? 1 : 2;
    } else if (media && MediaObjectOf(other) == media) {
      is_shared = true;
    }
  });
  // This outranks sharing, because RegisterMediaObjects must then exclude nothing at all.
  if (places > 1) return MediaSharing::AnnotationRepeated;
  return is_shared ? MediaSharing::WithOtherAnnotation : MediaSharing::None;
}

// Detach calls this after the annotation has left "Annots" but while `page_` is still set, as
// GetPage is asked first. True means that the annotation is of a kind with media, even if nothing
// was excluded.
bool CVQZ_PDFAnnotHandle::RegisterMediaObjects(bool excluded) const {
  if (!GetPage() || !(IsMultimedia() || IsFileAttachment())) return false;
  Objects objects = AttachedObjectsOf(*GetDict());
  if (excluded) {
    if (IsMediaShared() == MediaSharing::AnnotationRepeated) return true;
    // Many annotations may show one icon, or lead to one file.
    ForEachListedAnnotation(*GetOwnerDocument(), [&](const auto&, const auto& other) {
      if (&other == GetDict()) return;
      // What another annotation uses is struck from the list: if both embed stream 4, {6, 4, 3}
      // shrinks to {6, 3}.
      for (const CJXQPDF_Object* const used : AttachedObjectsOf(other)) std::erase(objects, used);
    });
  }
  auto& removed = GetOwnerDocument()->GetService<pdf::RemovedObjects>();
  for (const CJXQPDF_Object* const object : objects) removed.SetExcluded(object, excluded);
  return true;
}

// Delete calls this once the annotation and its popup are off the page, so an icon that only those
// two show is excluded.
void CVQZ_PDFAnnotHandle::ExcludeIcon() const {
  const auto icon_of = [](const CJXQPDF_Dictionary& annotation) {
    return StreamAt(&annotation, {"MK", "I"});
  };
  const CJXQPDF_Object* const icon = icon_of(*GetDict());
  if (!icon) return;
  bool is_shared = false;
  ForEachListedAnnotation(*GetOwnerDocument(), [&](const auto&, const auto& other) {
    is_shared = is_shared || (&other != GetDict() && icon_of(other) == icon);
  });
  if (!is_shared) GetOwnerDocument()->GetService<pdf::RemovedObjects>().SetResourceExcluded(*icon, true);
}
