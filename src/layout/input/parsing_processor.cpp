/*
 * Turns a parsed page into links and then into a root with content elements. The stages run in a
 * fixed order and share the context and the step's state, whose cursor, walker and flags let a
 * paused run go on where it stopped. Objects and annotations are linked first, then texts are
 * corrected, and only when turn and slant are settled are elements made from the links. Reading
 * images and paths comes last, as it needs the root.
 */
#include "layout/input/parsing_processor.h"

#include <algorithm>

#include "base/numbers.h"
#include "layout/elements/content_element.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/paths/path_shapes.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/input/corrected_texts.h"
#include "layout/input/page_levelling.h"
#include "layout/input/text_direction_vote.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/render/page/optional_content.h"

namespace layout {
namespace {

constexpr int kObjectsBetweenPauses = 100;

// An object may stand in a layer by its marked content; forms and images may also name one themselves.
bool IsInShownLayer(CJXQPDF_PageObject& object, IJXQPDF_OCContext* layers_or_null) {
  if (!layers_or_null) return true;
  IJXQPDF_OCContext& layers = *layers_or_null;
  if (!layers.UpdateObjectVisibility(&object)) return false;
  if (const CJXQPDF_FormObject* form = object.AsForm()) {
    const CJXQPDF_Dictionary* dictionary = form->form ? form->form->GetDict() : nullptr;
    // A form without a dictionary names no layer and passes, whereas an image object without its
    // resource counts as hidden below.
    return !dictionary || layers.IsGroupVisible(dictionary->GetDictFor("OC"));
  }
  const CJXQPDF_ImageObject* image = object.AsImage();
  return !image || (image->image && layers.IsGroupVisible(image->image->optional_content()));
}

bool ShowsWithinClip(CJXQPDF_PageObject& object, const CJXQDFLR_PageObjectElement& owner) {
  const CJXQDFLR_RecognizeContext& context = owner.GetRecognizeContext();
  if (context.options.clip.IsEmpty()) return true;
  const CJXQDFLR_Rect box = CJXQDFLR_Rect::FromFloatRect(
      CJXQ_FloatRect::FromIntRect(object.GetBBoxRect(&owner.GetMatrix())).Normalized());
  const CJXQDFLR_Rect part = box.Intersection(CJXQDFLR_Rect::FromFloatRect(context.options.clip));
  // A box that reaches into the clip is not enough, because the object may paint nothing in that
  // part.
  return part.HasArea() && !PageObjectRegionIsBlank(context.page, object, owner.GetMatrix(), box, part);
}

// On a page of nothing but paths the small ones are likely to be glyphs, and do not count.
int CountPathPoints(const std::vector<LinkRef>& links) {
  constexpr size_t kMaxPointsOfGlyph = 450;
  const bool only_paths =
      std::ranges::all_of(links, [](const LinkRef& link) { return link->GetType() == LinkType::kPath; });
  int64_t total = 0;
  for (const LinkRef& link : links) {
    const CJXQPDF_PathObject* path = GetPathObjectOfElement(*link);
    const size_t points = path ? path->path.GetPoints().size() : 0;
    if (!only_paths || points > kMaxPointsOfGlyph) total += points;
  }
  return base::ToIntClamped(total);
}

CJXQDFLR_StructureElement& BuildRoot(CJXQDFLR_RecognizeContext& context) {
  ElementList content;
  content.reserve(context.object_links.size());
  for (const LinkRef& link : context.object_links) {
    // Links for which no element is made are left out; the others keep the order of the links.
    if (auto* element = CreateContentElementForPageObject(*link, nullptr)) content.push_back(element);
  }
  return NewLeaf(context, StructureType::kRoot, std::move(content));
}

}  // namespace

Status CJXQDFLR_ParsingProcessor::Run(IJXQDFLR_CallBack* callback) {
  return RunStages(state_->cursor,
                   {
                       [&] { return ParsePage(callback); },
                       [&] { return CollectPageObjects(); },
                       [&] { return ReadDocumentLinks(); },
                       [&] { ReadOutlineAndLabels(); },
                       [&] { return CollectAnnotations(); },
                       [&] { RecoverMissingUnicode(); },
                       [&] { return DecideFonts(); },
                       [&] { TakeActualTexts(context()); },
                       [&] { JoinAccents(context()); },
                       [&] { return OrientPageAndBuildRoot(callback); },
                       [&] { RecognizeImageText(); },
                       [&] { return RecognizePathText(); },
                   },
                   callback);
}

Status CJXQDFLR_ParsingProcessor::ParsePage(IJXQDFLR_CallBack* callback) {
  CJXQPDF_Page& page = context().page;
  page.StartParse();
  if (page.GetParseState() == pdf::ParseState::Parsing) page.ContinueParse(callback);
  if (page.GetParseState() == pdf::ParseState::Parsed) return kFinished;
  // A page still being parsed can be continued only if there is a callback; without one this is a
  // failure, like any other state.
  return page.GetParseState() == pdf::ParseState::Parsing && callback ? kToBeContinued : kFailure;
}

StageResult CJXQDFLR_ParsingProcessor::CollectPageObjects() {
  // Only the first call may do this: pushing the page again with a later batch would link its
  // objects twice.
  if (!state_->page_link) {
    state_->page_link = CreatePageElement(context());
    state_->walker.PushList(state_->page_link);
  }
  // The walker keeps its place between calls. With 250 objects, two calls return kMore and the
  // third kDone.
  for (int i = 0; i < kObjectsBetweenPauses; ++i) {
    CJXQPDF_PageObject* const object = state_->walker.Next();
    if (!object) return kDone;
    LinkObject(*object);
  }
  return kMore;
}

// A form that is turned away here is never pushed, so its content is skipped with it.
void CJXQDFLR_ParsingProcessor::LinkObject(CJXQPDF_PageObject& object) {
  if (!IsInShownLayer(object, context().options.optional_content)) return;
  const LinkRef& owner = state_->walker.owner();
  if (object.IsText() && !object.AsText()->GetFont()) return;
  if (!ShowsWithinClip(object, *owner)) return;

  std::vector<LinkRef>& object_links = context().object_links;
  // The index is the place the link will take in `object_links`. A form takes none: after three
  // linked objects it gets 3, and so does the next object linked.
  LinkRef link = CreatePageObjectElement(owner, object, static_cast<int>(object_links.size()));
  // Pushing may move the walker's frames and leave `owner` dangling, so `owner` must not be used
  // from here on. The walker gets its own reference, as `link` is moved away below.
  if (object.IsForm()) state_->walker.PushList(link);
  (object.IsForm() ? context().form_links : object_links).push_back(std::move(link));
}

Status CJXQDFLR_ParsingProcessor::OrientPageAndBuildRoot(IJXQDFLR_CallBack* callback) {
  if (!state_->vote_done) {
    context().PerJob<PathShapeCache>().SetPageTotal(CountPathPoints(context().object_links));
    // Rotation counts quarter turns: 3 with a vote of 2 gives 1. The vote is added to the present
    // value, so a second run could turn the page once more.
    context().rotation = (context().rotation + VoteOnTextDirection(context())) % 4;
    LevelPage(context());
    state_->vote_done = true;  // the vote must not run again after a pause
    if (callback) {
      callback->Report(context().rotation);
      // The pause falls after the report and before the root is made; the resumed call skips this
      // block and only builds the root.
      if (callback->NeedToPauseNow()) return kToBeContinued;
    }
  }
  context().result_root = &BuildRoot(context());
  return kFinished;
}

}  // namespace layout
