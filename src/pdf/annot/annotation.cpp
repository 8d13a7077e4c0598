/*
 * Finds, parses, rewrites and shares the appearance streams of annotations. The mode and the
 * annotation's state select a stored stream, an unstored one may take its place, and the form
 * parsed from the result is cached under the stream's address. Because of that key, the cache has
 * to be cleared before a stream is rewritten. A stream is changed in place only if it is listed in
 * own_streams; otherwise it is copied first, and sharing one takes it off that list. The
 * annotation's mutex guards this state and is recursive, because the functions call each other
 * while they hold it.
 */
#include "pdf/annot/annotation.h"

#include <algorithm>

#include "base/digests.h"
#include "base/number_text.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"

using pdf::AppearanceMode;

namespace {

// Checked maps to "N" like Normal, because it is a state within the normal appearance and has no
// key of its own.
std::string_view KeyOf(AppearanceMode mode) {
  return mode == AppearanceMode::Down ? "D" : mode == AppearanceMode::Rollover ? "R" : "N";
}

// An "AS" entry wins and is returned without a look at the states. The field's value "V" counts
// only if a state has that name: with the states "Yes" and "Off", a value "Blue" gives "Off".
CJXQ_ByteString PresentState(const CJXQPDF_Dictionary& annotation, const CJXQPDF_Dictionary& states) {
  if (CJXQ_ByteString state = annotation.GetStringFor("AS"); !state.empty()) return state;
  const CJXQPDF_Dictionary* parent = annotation.GetDictFor("Parent");
  if (parent && parent->KeyExist("AS")) return parent->GetStringFor("AS");  // some writers put it there
  CJXQ_ByteString value = annotation.GetStringFor("V");
  if (value.empty() && parent) value = parent->GetStringFor("V");
  return !value.empty() && states.KeyExist(value) ? value : CJXQ_ByteString("Off");
}

std::shared_ptr<CJXQPDF_Form> NewForm(CJXQPDF_Annot& annot, const CJXQPDF_Page& page,
                                      CJXQPDF_Stream& stream) {
  struct FormWithStream {
    FormWithStream(CJXQPDF_Annot& annot, const CJXQPDF_Page& page, CJXQPDF_Stream& stream)
        : unstored(annot.appearances.unstored ? annot.appearances.unstored->stream : nullptr),
          form(annot.GetDocument(), &stream, {.page = page.GetResources()}) {}

    // Declared before the form, so that it is destroyed after the form that was made from it.
    std::shared_ptr<CJXQPDF_Stream> unstored;  // no document keeps this one alive
    CJXQPDF_Form form;
  };
  const auto whole = std::make_shared<FormWithStream>(annot, page, stream);
  // The returned pointer points to the form but shares ownership of the whole struct, so whoever
  // holds the form keeps the unstored stream alive too, even after the annotation has dropped it.
  return {whole, &whole->form};
}

// The annotation must have a look: two empty looks compare equal, so without one this would find
// any annotation that is not a stamp. AnnotShareSiblingAppearance checks that first.
CJXQPDF_Annot* FindAlikeWithAppearance(const CJXQPDF_Annot& annot) {
  if (!annot.GetOwnerList()) return nullptr;
  const std::optional<std::string> look = AnnotGetStampLook(annot);
  for (const auto& sibling : annot.GetOwnerList()->GetAnnots()) {
    if (AnnotGetStampLook(*sibling) == look && sibling->GetDict().GetDictFor("AP")) return sibling.get();
  }
  return nullptr;
}

// Null if a stored one shows, or none.
const pdf::UnstoredAppearance* ShownUnstored(const CJXQPDF_Annot& annot, const CJXQPDF_Stream* stored) {
  const std::optional<pdf::UnstoredAppearance>& unstored = annot.appearances.unstored;
  // A stored stream gives way only while replaces_stored is set; without a stored one the flag
  // does not matter.
  return unstored && unstored->stream && (!stored || unstored->replaces_stored) ? &*unstored : nullptr;
}

}  // namespace

CJXQPDF_Document* CJXQPDF_Annot::GetDocument() const { return owner_ ? owner_->GetDocument() : nullptr; }

CJXQPDF_Stream* AnnotGetAppearanceStream(const CJXQPDF_Dictionary& annotation, AppearanceMode mode) {
  const CJXQPDF_Dictionary* appearances = annotation.GetDictFor("AP");
  if (!appearances) return nullptr;
  // An annotation without a picture of its own for "D" or "R" shows the normal one in that mode.
  const std::string_view key = appearances->KeyExist(KeyOf(mode)) ? KeyOf(mode) : "N";
  const CJXQPDF_Dictionary* states = appearances->GetDictObjectFor(key);
  // The entry is either a dictionary with one stream for each state or a single stream for all of
  // them.
  return states ? states->GetStreamFor(PresentState(annotation, *states)) : appearances->GetStreamFor(key);
}

CJXQ_FloatRect AnnotGetShownRect(const CJXQPDF_Annot& annot) {
  const pdf::UnstoredAppearance* const unstored =
      ShownUnstored(annot, AnnotGetAppearanceStream(annot.GetDict()));
  return unstored ? unstored->rect : AnnotGetRectFromDict(annot);
}

std::shared_ptr<CJXQPDF_Form> AnnotGetAppearanceForm(CJXQPDF_Annot& annot, const CJXQPDF_Page& page,
                                                     AppearanceMode mode) {
  const std::scoped_lock lock(annot.GetMutex());
  if (!annot.GetOwnerList()) return nullptr;
  pdf::AppearanceCache& cache = annot.appearances;
  CJXQPDF_Stream* stream = AnnotGetAppearanceStream(annot.GetDict(), mode);
  if (const pdf::UnstoredAppearance* const unstored = ShownUnstored(annot, stream))
    stream = unstored->stream.get();
  if (!stream) return nullptr;
  // The key is the stream alone, so the page's resources matter only on the first call for a
  // stream. The lock is held through the parsing, which keeps two threads from parsing the same
  // stream twice.
  for (const auto& [parsed_stream, form] : cache.forms) {
    if (parsed_stream == stream) return form;
  }
  const std::shared_ptr<CJXQPDF_Form> form = NewForm(annot, page, *stream);
  form->ParseContent();
  cache.forms.emplace_back(stream, form);
  return form;
}

// Forms that callers still hold stay alive through their own pointers. The unstored appearance is
// kept for when no stored one exists, but it no longer hides one, and own_streams is untouched
// because ownership does not depend on parsing.
void AnnotClearAppearanceCache(CJXQPDF_Annot& annot) {
  const std::scoped_lock lock(annot.GetMutex());
  annot.appearances.forms.clear();
  annot.appearances.border_form.reset();
  if (annot.appearances.unstored) annot.appearances.unstored->replaces_stored = false;
}

CJXQPDF_Stream* AnnotOwnAppearanceStream(CJXQPDF_Annot& annot, AppearanceMode mode) {
  const std::scoped_lock lock(annot.GetMutex());
  CJXQPDF_Document* document = annot.GetDocument();
  if (!document) return nullptr;

  const bool is_state = mode == AppearanceMode::Checked;
  CJXQPDF_Dictionary& appearances = pdf::OwnDictionary(annot.GetDict(), "AP");
  // The checked state goes to "AP", "N", "Yes"; the other modes go straight into "AP", for example
  // Down to "AP", "D".
  CJXQPDF_Dictionary& holder = is_state ? pdf::OwnDictionary(appearances, "N") : appearances;
  const std::string_view key = is_state ? "Yes" : KeyOf(mode);

  CJXQPDF_Stream* present = holder.GetStreamFor(key);
  std::vector<const CJXQPDF_Stream*>& own_streams = annot.appearances.own_streams;
  if (present && std::ranges::count(own_streams, present) > 0) return present;

  // Others may refer to the present stream, so the change goes to a copy under a new object
  // number, and only this annotation's entry is pointed to it. Later calls find the copy in
  // own_streams and return it as it is.
  CJXQPDF_Stream* own = document->AddIndirectObject(present ? present->Clone() : NewPdfStream())->AsStream();
  holder.SetReferenceFor(key, document, own->GetObjNum());
  own_streams.push_back(own);
  return own;
}

void AnnotSetAppearanceStream(CJXQPDF_Annot& annot, AppearanceMode mode, std::string_view content) {
  const std::scoped_lock lock(annot.GetMutex());
  // Has to happen although the stream may stay the same object: the cache would find its address
  // again and return the form of the old content.
  AnnotClearAppearanceCache(annot);
  CJXQPDF_Stream* stream = AnnotOwnAppearanceStream(annot, mode);
  if (!stream) return;

  std::string data(content);
  if (AnnotIsInkML(annot)) {
    // The content must end with white space, or the closing operator would run into its last word.
    data = "q\n" + data + "Q";
    stream->GetDict()->SetRectFor("BBox", CJXQ_FloatRect::FromCorners(0, 0, 1, 1));
    // The digest covers the wrapped text, exactly as it is stored below, and not the content that
    // was passed in.
    annot.GetDict().GetDictFor("InkML")->SetStringFor("Md5", AnnotInkMLDigest(data));
  }
  stream->SetData(base::Bytes(data.begin(), data.end()));
}

std::optional<std::string> AnnotGetStampLook(const CJXQPDF_Annot& annot) {
  const CJXQ_ByteString name = AnnotGetName(annot);
  if (!AnnotIsStamp(annot) || name == "Check" || name == "Cross") return std::nullopt;
  // A stamp "Draft" with the language "de" gives "Draft/de", so the same stamp in another language
  // is not taken for a match.
  return name + "/" + annot.GetDict().GetStringFor("Lang");
}

bool AnnotShareSiblingAppearance(CJXQPDF_Annot& annot) {
  if (!AnnotGetStampLook(annot)) return false;
  if (AnnotHasNormalAppearance(annot)) return true;
  CJXQPDF_Annot* sibling = FindAlikeWithAppearance(annot);
  if (!sibling) return false;

  // Both mutexes are taken in one step, which avoids a deadlock when two threads share between the
  // same stamps in opposite directions.
  const std::scoped_lock lock(annot.GetMutex(), sibling->GetMutex());
  const CJXQPDF_Dictionary& source = *sibling->GetDict().GetDictFor("AP");
  bool has_shared = false;
  // Rollover is left out; without an "R" entry that mode falls back to "N".
  for (const std::string_view key : {"N", "D"}) {
    const CJXQPDF_Stream* stream = source.GetStreamFor(key);
    if (!stream) continue;
    pdf::OwnDictionary(annot.GetDict(), "AP").SetFor(key, stream->ReferenceOrClone(annot.GetDocument()));
    // Two annotations now show this stream, so the sibling may no longer rewrite it in place and
    // gets a copy at its next change. This annotation does not list it as its own either.
    std::erase(sibling->appearances.own_streams, stream);
    has_shared = true;
  }
  return has_shared;
}

std::string AnnotInkMLDigest(std::string_view content) {
  CJXQ_ByteString digits = base::ToHex(base::AsText(Md5Digest(base::AsBytes(content))));
  // The case of the digits is fixed so that equal content gives equal text.
  digits.MakeLower();
  return digits;
}
