/*
 * Finds the dictionary entries that edits have made untrue, so that they can be left out of a
 * saved file. The constructor does the whole search: it parses an edited page with its first
 * contents and with its present ones, compares what the marked-content sequences show, and notes
 * the structure elements concerned. Usage rights and the form's request for new appearances are
 * added. Contains and CopyWithout only look up the result. It is keyed by the addresses of
 * dictionaries, so these have to stay alive meanwhile.
 */
#include "host/outdated_entries.h"

#include <initializer_list>
#include <memory>
#include <string>

#include "base/utf8.h"
#include "pdf/core/navigation/number_tree.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/appearance/drawn_frame.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/page/form.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/writing/replaced_content.h"

namespace host {
namespace {

// What a marked-content sequence shows. Its place and colour don't matter.
struct Shown {
  // Drawings are noted by the numbers of their source streams: stream 12 and then an object
  // without a stream give "/12/0".
  std::string letters, drawings;
  bool operator==(const Shown&) const = default;
};
using MarkedContent = std::map<int, Shown>;  // by "MCID"

std::optional<int> MarkOf(const CJXQPDF_PageObject& object) {
  for (const CJXQPDF_MarkedContentItem& mark : object.content_marks.GetItems()) {
    const CJXQPDF_Dictionary* const properties = mark.GetProperties();
    if (properties && properties->KeyExist("MCID")) return properties->GetIntegerFor("MCID");
  }
  return std::nullopt;
}

void Describe(const CJXQPDF_PageObject& object, Shown& shown) {
  if (const CJXQPDF_TextObject* const text = object.AsText()) {
    for (const pdf::TextItem& item : text->GetItems()) {
      if (item.IsKerning() || !text->GetFont()) continue;
      const CJXQ_WideString letters = text->GetFont()->UnicodeFromCharCode(item.code);
      // Spaces are left out, so new spacing alone is no change. A code without Unicode counts by
      // its number, such as "65", so that exchanging it is still noticed.
      if (letters != u" ")
        shown.letters += letters.empty() ? std::to_string(item.code) : Utf16ToUtf8String(letters);
    }
  } else if (const CJXQPDF_FormObject* const form = object.AsForm(); form && form->form) {
    for (const auto& inner : form->form->GetObjects()) Describe(*inner, shown);
  } else {
    const CJXQPDF_Stream* const source = object.GetSourceStream();
    shown.drawings += '/' + std::to_string(source ? source->GetObjNum() : 0);
  }
}

MarkedContent ReadMarkedContent(CJXQPDF_Document& document, CJXQPDF_Dictionary& dictionary) {
  CJXQPDF_Page page;
  page.Load(&document, &dictionary, /*create_render_cache=*/false);
  page.ParseContent();
  MarkedContent content;
  for (const auto& object : page.GetObjects()) {
    if (const std::optional<int> mark = MarkOf(*object)) Describe(*object, content[*mark]);
  }
  return content;
}

// The elements that the page's marked content belongs to, by "MCID" (ISO 32000-1, 14.7.4.4).
const CJXQPDF_Array* ElementsOf(const CJXQPDF_Dictionary& page, const CJXQPDF_Dictionary* structure) {
  if (!structure || !page.KeyExist("StructParents")) return nullptr;
  const int key = page.GetIntegerFor("StructParents");
  const auto entry = CJXQPDF_NumberTree(structure->GetDictFor("ParentTree")).LookupAtOrBelow(key);
  // The lookup may return a lower key, whose elements belong to something else: with 4 and 7 in
  // the tree, 5 finds 4.
  return entry && entry->key == key && entry->value ? entry->value->AsArray() : nullptr;
}

// A kid is either the bare number or a dictionary with "MCID", whose own "Pg" goes before that of
// the element. Numbers repeat from page to page, so a different page rules the kid out. If neither
// names a page, the number alone decides.
bool HoldsMark(const CJXQPDF_Dictionary& element, const CJXQPDF_Dictionary& page, int mark) {
  const CJXQPDF_Object* const kids = element.GetDirectObjectFor("K");
  const CJXQPDF_Array* const list = kids ? kids->AsArray() : nullptr;
  const auto is_mark = [&](const CJXQPDF_Object* kid) {
    const CJXQPDF_Dictionary* const reference = kid ? kid->AsDictionary() : nullptr;
    const CJXQPDF_Dictionary& owner = reference && reference->KeyExist("Pg") ? *reference : element;
    const CJXQPDF_Dictionary* const own_page = owner.GetDictFor("Pg");
    if (own_page && own_page != &page) return false;
    return reference ? reference->KeyExist("MCID") && reference->GetIntegerFor("MCID") == mark
                     : kid && kid->IsNumber() && kid->GetInteger() == mark;
  };
  // "K" may hold a single kid without an array. If it is missing, the null kid counts as no match.
  if (!list) return is_mark(kids);
  for (size_t i = 0; i < list->size(); ++i) {
    if (is_mark(list->GetDirectObjectAt(i))) return true;
  }
  return false;
}

// Some programs write parent trees in which the marks have other numbers than on the page.
const CJXQPDF_Dictionary* ElementOf(const CJXQPDF_Array& elements, const CJXQPDF_Dictionary& page, int mark) {
  const auto holds_mark = [&](const CJXQPDF_Dictionary* element) {
    return element && HoldsMark(*element, page, mark);
  };
  // Normally the mark is the index, but the element has to confirm it; otherwise the whole array
  // is searched.
  if (const CJXQPDF_Dictionary* const element = elements.GetDictAt(mark); holds_mark(element)) return element;
  for (size_t i = 0; i < elements.size(); ++i) {
    if (const CJXQPDF_Dictionary* const element = elements.GetDictAt(i); holds_mark(element)) return element;
  }
  return nullptr;
}

// Descriptions of a whole table or section still hold when a part of it has changed, and those of a chart
// when a word in it was corrected.
void AddWordsFor(const CJXQPDF_Dictionary& element, const Shown& before, const Shown& now,
                 OutdatedEntries::Keys& keys) {
  constexpr int kMostLevels = 100;  // a damaged tree may lead in a circle
  const bool is_other_drawing = before.drawings != now.drawings;
  keys[&element].insert({"ActualText", "E"});
  // With "/12" before and now, only letters have changed, and the description of the drawing
  // stays. Where there were no drawings before, it can only have told of the letters, and goes.
  if (is_other_drawing || before.drawings.empty()) keys[&element].insert({"Alt", "T"});
  const CJXQPDF_Dictionary* above = element.GetDictFor("P");
  for (int level = 0; above && level < kMostLevels; ++level, above = above->GetDictFor("P")) {
    // "ActualText" stands for everything below its element, so that of the ancestors is outdated,
    // too.
    keys[above].insert({"ActualText", "E"});
    const std::string_view kind = above->GetConstStringFor("S");
    if (kind == "Formula" || (kind == "Figure" && is_other_drawing)) keys[above].insert("Alt");
  }
}

}  // namespace

OutdatedEntries::OutdatedEntries(CJXQPDF_Document& document) {
  const CJXQPDF_Dictionary* const root = document.GetRoot();
  const CJXQPDF_Dictionary* const structure = root ? root->GetDictFor("StructTreeRoot") : nullptr;
  for (const auto& [number, contents] : document.GetService<pdf::ReplacedContent>().GetFirstContents()) {
    const CJXQPDF_Object* const object = document.GetIndirectObject(number);
    CJXQPDF_Dictionary* const page = object ? object->AsDictionary() : nullptr;
    if (!page) continue;
    keys_[page] = {"Thumb", "PieceInfo"};
    const CJXQPDF_Array* const elements = ElementsOf(*page, structure);
    if (!elements) continue;
    // The copy stands for the page before the edits, while the page itself stays as it is.
    const std::unique_ptr<CJXQPDF_Dictionary> first_page = page->CloneDict();
    first_page->SetFor("Contents", contents->Clone());
    MarkedContent now = ReadMarkedContent(document, *page);
    for (const auto& [mark, shown] : ReadMarkedContent(document, *first_page)) {
      const CJXQPDF_Dictionary* const element = mark < 0 ? nullptr : ElementOf(*elements, *page, mark);
      // A deleted mark gets an empty entry here and so differs from what it showed. Marks found
      // only in the new content aren't compared, as the loop goes over the first ones.
      if (element && now[mark] != shown) AddWordsFor(*element, shown, now[mark], keys_);
    }
  }

  // The signature behind usage rights covers the bytes of the file. Readers may lock a form whose rights do
  // not hold, but not one that has none (ISO 32000-1, 12.8.4).
  if (const CJXQPDF_Dictionary* const permissions = root ? root->GetDictFor("Perms") : nullptr)
    keys_[permissions] = {"UR", "UR3"};

  // Readers take the form's own font, which may lack letters that the stored appearances have.
  CJXQPDF_InterForm form(document);
  // The flag has to stay while some value isn't drawn, since it is what makes readers draw it.
  if (form.InterFormNeedsAppearances() && pdf::ShowsAllValues(form))
    keys_[form.GetFormDict()].insert("NeedAppearances");
}

bool OutdatedEntries::Contains(const CJXQPDF_Dictionary& dictionary, std::string_view key) const {
  const auto keys = keys_.find(&dictionary);
  return keys != keys_.end() && keys->second.contains(key);
}

// Works from the inside out: if the catalog holds the permissions directly, their copy without
// "UR" replaces them in a copy of the catalog. Anything but a dictionary gives null, so arrays are
// kept as they are, with their contents.
pdf::ObjectPtr OutdatedEntries::CopyWithout(const CJXQPDF_Object& object) const {
  const CJXQPDF_Dictionary* const dictionary = object.AsDictionary();
  if (!dictionary || keys_.empty()) return nullptr;
  std::unique_ptr<CJXQPDF_Dictionary> copy;
  const auto change = [&]() -> CJXQPDF_Dictionary& {
    if (!copy) copy = dictionary->CloneDict();
    return *copy;
  };
  // Goes over the original, since dictionaries in the copy have addresses that the keys don't
  // know.
  for (const auto& [key, value] : *dictionary) {
    if (pdf::ObjectPtr part = CopyWithout(*value)) change().SetFor(key, std::move(part));
  }
  if (const auto keys = keys_.find(dictionary); keys != keys_.end()) {
    for (const std::string_view key : keys->second) change().RemoveFor(key);
  }
  return copy;
}

}  // namespace host
