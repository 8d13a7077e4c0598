// What a link's content is, for telling whether two pages show the same picture or stamp.

#include <deque>

#include "base/limits.h"
#include "base/number_text.h"
#include "layout/elements/page_object_link.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"

namespace layout {
namespace {

// The limit is tested on what was gathered before, so the stream that crosses it is still added
// whole and the next one is refused.
bool AppendStream(const CJXQPDF_Stream* stream, std::string& bytes) {
  // An appearance may show one large image any number of times.
  if (!stream || bytes.size() > base::limits::kMaxDigestedBytes) return false;
  bytes += CJXQPDF_StreamReader(stream).GetText();
  return true;
}

// The numbers run together with no separator: the box [0 0 99 99] adds "009999". A missing
// dictionary or array adds nothing.
void AppendNumbers(const CJXQPDF_Dictionary* dictionary, std::string_view key, std::string& bytes) {
  const CJXQPDF_Array* numbers = dictionary ? dictionary->GetArrayFor(key) : nullptr;
  for (size_t i = 0; numbers && i < numbers->size(); ++i) bytes += FloatToChars(numbers->GetNumberAt(i));
}

bool AppendFormContentBytes(const CJXQPDF_Form* form, std::string& bytes) {
  if (!form || !AppendStream(form->GetFormStream(), bytes)) return false;
  // The stream is known to exist here, since AppendStream refuses null.
  AppendNumbers(form->GetFormStream()->GetDict(), "BBox", bytes);
  return true;
}

// Goes breadth first through the forms inside the outermost one, whose own bytes the caller has to
// add. An image shown twice is added twice, and a single stream that fails ends the whole walk.
bool AppendNestedStreams(const CJXQPDF_Form& outermost, std::string& bytes) {
  for (std::deque<const CJXQPDF_Form*> forms{&outermost}; !forms.empty(); forms.pop_front()) {
    for (const std::unique_ptr<CJXQPDF_PageObject>& object : forms.front()->GetObjects()) {
      if (const CJXQPDF_FormObject* nested = object->AsForm()) {
        if (!AppendFormContentBytes(nested->form.get(), bytes)) return false;
        forms.push_back(nested->form.get());
      } else if (const CJXQPDF_ImageObject* picture = object->AsImage()) {
        if (!picture->image || !AppendStream(picture->image->GetStream(), bytes)) return false;
      }
    }
  }
  return true;
}

}  // namespace

std::optional<std::string> CJXQDFLR_PageObjectElement::GetContentBytes() const {
  std::string bytes;
  if (!AppendStream(GetStream(), bytes)) return std::nullopt;
  if (type_ == LinkType::kImage) {
    const CJXQPDF_Stream* soft_mask = GetDictionary()->GetStreamFor("SMask");
    // The result is left aside, as a picture with neither mask still has content. A soft mask goes
    // before a plain one.
    AppendStream(soft_mask ? soft_mask : GetDictionary()->GetStreamFor("Mask"), bytes);
  }
  return bytes;
}

std::optional<std::string> CJXQDFLR_PageObjectElement_Annot::GetContentBytes() const {
  std::string bytes;
  // This fails on a null appearance, so the dereference below is reached only with one.
  if (!AppendFormContentBytes(source_.normal_appearance, bytes)) return std::nullopt;
  AppendNumbers(source_.dictionary, "Rect", bytes);
  if (!AppendNestedStreams(*source_.normal_appearance, bytes)) return std::nullopt;
  return bytes;
}

}  // namespace layout
