/*
 * Takes elements off pages and puts them back for undo and redo. Show goes through the pages, and
 * ShowOn compares the content of each with the state it is leaving. If they match, the stored
 * entries go back as they are; if not, ExchangeInNewContent swaps only the elements and writes the
 * content anew. A page in use that has its objects gets these exchanged as well, so that they
 * agree with the dictionary.
 */
#include "editors/page_elements/element_change.h"

#include "editors/page_elements/element_writer.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/replaced_content.h"

namespace editors {
namespace {

// Pages are known by object number, so one that has moved is still found. For one that is no
// longer in the document, the index is negative and the result null.
CJXQPDF_Dictionary* FindPage(CJXQPDF_Document& document, uint32_t number, int& index) {
  index = document.GetPageIndex(number);
  return index < 0 ? nullptr : document.GetPage(index);
}

// The resources may be inherited from a parent in the page tree, and so be shared with other
// pages.
CJXQPDF_Dictionary* ResourcesOf(CJXQPDF_Dictionary& page) {
  return pdf::As<CJXQPDF_Dictionary>(CJXQPDF_Page::GetInheritableAttr(&page, "Resources"));
}

bool IsFormElement(const CJXQPDF_PageObject& object, const ElementKind& kind) {
  return object.IsForm() && IsElement(object, kind);
}

}  // namespace

// The properties of an artifact take precedence over the note. An object that is no form can also
// pass, if the kind needs no note; IsFormElement rules that out.
bool IsElement(const CJXQPDF_PageObject& object, const ElementKind& kind) {
  const CJXQPDF_Stream* const stream = object.IsForm() ? object.GetSourceStream() : nullptr;
  const CJXQPDF_Dictionary* const form = stream ? stream->GetDict() : nullptr;
  const CJXQPDF_MarkedContentItem* const artifact = object.content_marks.LookupMark("Artifact");
  if (const CJXQPDF_Dictionary* const properties = artifact ? artifact->GetProperties() : nullptr)
    return kind.IsArtifact(properties->GetConstStringFor("Subtype"), form);
  return kind.IsOwnerOf(form);
}

bool ElementChange::CollectPageIndices(std::set<int>& pages) {
  pages.clear();
  const std::shared_ptr<PageSource> source = source_.lock();
  if (!source) return false;
  for (const ChangedPage& page : pages_) {
    if (const int index = source->GetDocument().GetPageIndex(page.number); index >= 0) pages.insert(index);
  }
  return true;
}

// Fails if the document is gone or none of the pages is left. Single missing pages are skipped.
bool ElementChange::Show(State from, State to) {
  const std::shared_ptr<PageSource> source = source_.lock();
  if (!source) return false;
  std::vector<int> changed;
  for (const ChangedPage& page : pages_) {
    int index = -1;
    CJXQPDF_Dictionary* const dictionary = FindPage(source->GetDocument(), page.number, index);
    if (!dictionary) continue;
    ShowOn(*source, *dictionary, source->GetWholePageInUse(index), page.*from, page.*to);
    changed.push_back(index);
  }
  if (!changed.empty()) source->OnPagesChanged(changed);
  return !changed.empty();
}

void ElementChange::ShowOn(PageSource& source, CJXQPDF_Dictionary& page, CJXQPDF_Page* page_in_use,
                           const PageEntries& from, const PageEntries& to) {
  auto& replaced = source.GetDocument().GetService<pdf::ReplacedContent>();
  replaced.Keep(from.contents.get());
  replaced.Keep(to.contents.get());
  // Parsing under way is carried on first, before the entries are changed beneath it.
  if (page_in_use && page_in_use->GetParseState() == pdf::ParseState::Parsing) page_in_use->ContinueParse();
  const bool has_objects = page_in_use && page_in_use->GetParseState() == pdf::ParseState::Parsed;
  // Storing the old entries over content written since would lose the edits made there.
  if (!PageEntries::Of(page).HasSameContent(from))
    return ExchangeInNewContent(source, page, has_objects ? page_in_use : nullptr, to);
  to.StoreIn(page);
  if (!page_in_use) return;
  // Must follow StoreIn, which may have put other resources into the dictionary.
  page_in_use->SetResources(ResourcesOf(page));
  if (has_objects) ExchangeElements(source, *page_in_use, to);
}

// An editor has written the page anew meanwhile: only the elements may go back.
void ElementChange::ExchangeInNewContent(PageSource& source, CJXQPDF_Dictionary& page,
                                         CJXQPDF_Page* page_in_use, const PageEntries& to) {
  // Stands in for a page that is not in use or has no objects yet. It must live as long as
  // `shown`, which may refer to it.
  CJXQPDF_Page own_page;
  if (!page_in_use) {
    own_page.Load(&source.GetDocument(), &page, /*create_render_cache=*/false);
    own_page.ParseContent();
  }
  CJXQPDF_Page& shown = page_in_use ? *page_in_use : own_page;
  ExchangeElements(source, shown, to);
  // If the content can be written from the objects, nothing is left to do. Otherwise the elements
  // are handed to ElementWriter as forms with their matrices.
  if (CJXQPDF_ContentGenerator(&shown).GenerateContent()) return;
  // Of an overlong page the objects are not all of its content.
  std::vector<PlacedForm> elements;
  for (const auto& object : shown.GetObjects()) {
    if (IsFormElement(*object, kind_)) elements.push_back({object->GetSourceStream(), *object->GetMatrix()});
  }
  ElementWriter(source.GetDocument(), kind_).Write(page, elements, /*keeps_old=*/false).StoreIn(page);
  shown.SetResources(ResourcesOf(page));
}

// Elements that lay before all other content come there again, and so on.
void ElementChange::ExchangeElements(PageSource& source, CJXQPDF_Page& page, const PageEntries& wanted) {
  // Goes backwards, so that a removal does not shift the objects still to be looked at.
  for (size_t i = page.CountObjects(); i-- > 0;) {
    if (!IsFormElement(*page.GetObjectAtIndex(i), kind_)) continue;
    // The source takes over the removed objects, so they outlive this call.
    source.retired.push_back(page.RemoveObject(i));
  }
  // The wanted entries go into a copy, which is parsed as a page of its own to get the elements as
  // objects. The copy is declared before the model and so outlives it.
  const std::unique_ptr<CJXQPDF_Dictionary> dictionary = page.GetDict()->CloneDict();
  wanted.StoreIn(*dictionary);
  CJXQPDF_Page model;
  model.Load(page.GetDocument(), dictionary.get(), /*create_render_cache=*/false);
  model.ParseContent();
  const size_t count = model.CountObjects();
  std::vector<size_t> places;
  for (size_t i = 0; i < count; ++i) {
    if (IsFormElement(*model.GetObjectAtIndex(i), kind_)) places.push_back(i);
  }
  const size_t others = count - places.size(), present = page.CountObjects();
  std::vector<std::unique_ptr<CJXQPDF_PageObject>> elements;
  // Taken from the back, so that the remaining places stay valid, and put in front, so that the
  // order is kept.
  for (size_t i = places.size(); i-- > 0;) elements.insert(elements.begin(), model.RemoveObject(places[i]));
  for (size_t i = 0; i < elements.size(); ++i) {
    const size_t before = places[i] - i;  // other objects beneath it
    const size_t behind = others - before;
    // Counts from the nearer end of the page. Say the model had 10 other objects and the page now
    // has 12: an element above all 10 goes to 12 - 0 = 12, on top again, and one with a single
    // object above it goes to 11. Adding `i` allows for the elements already inserted, and
    // std::min for pages that have fewer objects now.
    page.InsertObject(
        i + (before <= behind ? std::min(before, present) : present - std::min(behind, present)),
        std::move(elements[i]));
  }
}

}  // namespace editors
