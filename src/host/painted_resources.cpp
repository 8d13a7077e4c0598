/*
 * Holds back references to replaced objects until visited content names them. Visit notes the
 * lists of resources and the contents that may use them, Postpone keeps back a reference that
 * stands in such a list, and TakeNamed searches the contents for its name and releases it if
 * found. What is released may lead to further contents, so visiting and taking alternate until
 * nothing more comes.
 */
#include "host/painted_resources.h"

#include <algorithm>
#include <utility>

#include "pdf/core/file/char_type.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/page.h"
#include "pdf/writing/replaced_content.h"

namespace host {
namespace {

// Every name in the text counts, also one in a string or an inline image.
std::set<std::string, std::less<>> NamesIn(std::string_view content) {
  std::set<std::string, std::less<>> names;
  // "/Im1 Do /A#42 Do" gives "Im1" and "AB": escapes are decoded because the names are compared
  // with dictionary keys.
  for (size_t start = content.find('/'); start != std::string_view::npos; start = content.find('/', start)) {
    size_t end = ++start;
    while (end < content.size() && pdf::IsWordByte(static_cast<uint8_t>(content[end]))) ++end;
    names.emplace(PdfNameDecode(content.substr(start, end - start)));
  }
  return names;
}

}  // namespace

PaintedResources::PaintedResources(CJXQPDF_Document& document)
    : replaced_(document.GetService<pdf::ReplacedContent>().GetNumbers()) {}

void PaintedResources::Visit(const CJXQPDF_Object& object) {
  if (replaced_.empty()) return;
  const CJXQPDF_Dictionary& dictionary = *object.GetDict();
  for (const char* const type : pdf::kPaintedResources) {
    if (const CJXQPDF_Dictionary* const entries = dictionary.GetDictFor(type)) lists_.insert(entries);
  }
  const CJXQPDF_Dictionary* const resources = dictionary.GetDictFor("Resources");
  const CJXQPDF_Object* const page_content = dictionary.GetDirectObjectFor("Contents");
  if (object.IsStream()) {
    if (resources || dictionary.GetConstStringFor("Subtype") == "Form") AddContent(&object, resources, true);
  } else if (const CJXQPDF_Dictionary* const glyphs = dictionary.GetDictFor("CharProcs")) {
    // The glyphs of a Type 3 font are content streams that share the font's resources.
    for (const auto& [name, glyph] : *glyphs) AddContent(glyph->GetDirect(), resources, true);
  } else if (page_content) {
    const CJXQPDF_Object* const inherited =
        CJXQPDF_Page::GetInheritableAttr(const_cast<CJXQPDF_Dictionary*>(&dictionary), "Resources");
    AddContent(page_content, inherited ? inherited->GetDict() : nullptr, false);
  }
}

void PaintedResources::AddContent(const CJXQPDF_Object* streams, const CJXQPDF_Dictionary* resources,
                                  bool may_borrow) {
  const auto add = [&](const CJXQPDF_Object* stream) {
    if (stream && stream->IsStream()) contents_.push_back({stream->AsStream(), resources, may_borrow});
  };
  const CJXQPDF_Array* const parts = streams ? streams->AsArray() : nullptr;
  if (!parts) return add(streams);
  // Reading the parts one by one is enough, as a page's content may only be divided between
  // tokens.
  for (const pdf::ObjectPtr& part : *parts) add(part->GetDirect());
}

bool PaintedResources::Postpone(const CJXQPDF_Dictionary& dictionary, const CJXQPDF_Object& value) {
  const CJXQPDF_Reference* const reference = value.AsReference();
  if (!reference || !replaced_.contains(reference->GetRefObjNum())) return false;
  // The structure tree has pictures that are no longer shown (ISO 32000-1, 14.7.4.3).
  const bool is_structure = dictionary.GetConstStringFor("Type") == "OBJR";
  if (!is_structure && !lists_.contains(&dictionary)) return false;
  postponed_.emplace(reference->GetRefObjNum(), reference);
  // A reference from the structure tree opens no list, so it alone doesn't bring the picture into
  // the file.
  if (!is_structure) open_lists_.insert(&dictionary);
  return true;
}

std::vector<const CJXQPDF_Object*> PaintedResources::TakeNamed() {
  std::vector<const CJXQPDF_Object*> taken;
  for (const CJXQPDF_Dictionary* const list : open_lists_) {
    for (const auto& [name, value] : *list) {
      const CJXQPDF_Reference* const reference = value->AsReference();
      const auto postponed = reference ? postponed_.find(reference->GetRefObjNum()) : postponed_.end();
      if (postponed == postponed_.end()) continue;
      if (std::ranges::none_of(contents_, [&](Content& content) { return Uses(content, *list, name); }))
        continue;
      taken.push_back(postponed->second);
      // The target is released now, so a second name for it in these lists finds nothing more to
      // take.
      postponed_.erase(postponed);
    }
  }
  return taken;
}

bool PaintedResources::Uses(Content& content, const CJXQPDF_Dictionary& list, std::string_view name) {
  // Content that may borrow or has no resources can use any list to begin with. An entry of its
  // own with the same name hides the list, unless it is in that very list: a page with its own
  // "Im1" doesn't use the "Im1" of another page.
  bool sees_list = content.may_borrow || !content.resources;
  for (const char* const type : pdf::kPaintedResources) {
    const CJXQPDF_Dictionary* const own = content.resources ? content.resources->GetDictFor(type) : nullptr;
    if (own == &list) {
      sees_list = true;
      break;
    }
    if (own && own->KeyExist(name)) sees_list = false;
  }
  if (!sees_list) return false;
  // Each content is decoded at most once, and only when it can see a list. If that fails, the
  // names stay unset and count as a match for everything, so that no picture in use gets lost.
  if (!std::exchange(content.is_read, true)) {
    const CJXQPDF_StreamReader reader(content.stream);
    if (reader.GetStream() && !reader.HasFailedToDecode()) content.names = NamesIn(reader.GetText());
  }
  return !content.names || content.names->contains(name);
}

}  // namespace host
