/*
 * Finds content that carries an artifact mark and takes it out of a list of elements, and judges
 * texts by their paleness and slant. The search climbs from an element through its chain of page
 * object links, so that what a marked form draws ends up in one group. The elements that are left
 * keep their order, and the tree itself is not changed here.
 */
#include "layout/processors/artifacts/marked_artifacts.h"

#include <unordered_map>

#include "graphics/bitmap/pixel_format.h"
#include "layout/basics/turns.h"
#include "layout/elements/artifact_marks.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/text_element.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page_object.h"

namespace layout {
namespace {

// The outermost, where forms with such a mark are nested. Null when there is none.
const CJXQDFLR_PageObjectElement* FindMarkedForm(const CJXQDFLR_ContentElement& element, ArtifactMark mark) {
  const CJXQDFLR_PageObjectElement* found = nullptr;
  // Climbs to the end of the chain instead of stopping at the first match, so an outer form
  // replaces an inner one.
  for (const CJXQDFLR_PageObjectElement* link = element.link().Get(); link; link = link->GetParent()) {
    if (link->GetType() == LinkType::kForm && PageObjectHasArtifactMark(link->GetPageObject(), mark)) {
      found = link;
    }
  }
  return found;
}

// A gray of 12 gives 0.047 and still passes as black; 13 gives 0.051 and is faint, as is any
// colour with an alpha below 255.
bool IsFaint(Argb color) {
  constexpr float kNearlyBlack = 0.05f;
  return pdf::AlphaOf(color) < 255 || static_cast<float>(pdf::GrayOf(color)) / 255 > kNearlyBlack;
}

}  // namespace

bool PageObjectHasArtifactMark(const CJXQPDF_PageObject* object, ArtifactMark mark) {
  const CJXQPDF_Dictionary* properties = GetArtifactProperties(object);
  if (!properties) return false;
  const std::string_view kind = properties->GetConstStringFor("Subtype");
  return mark == ArtifactMark::kWatermark ? kind == "Watermark" : kind == "Header" || kind == "Footer";
}

ElementList TakeElementsUnderPageObject(const CJXQDFLR_PageObjectElement& target, ElementList& elements) {
  return TakeElementsIf(elements, [&](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_PageObjectElement* link = element.link().Get();
    while (link && link != &target) link = link->GetParent();
    // `link` is null when the climb ended without meeting `target`. Otherwise it is `target`
    // itself, so a target that is the page takes nothing.
    return link && link->GetType() != LinkType::kPage;
  });
}

ElementGroups CollectMarkedArtifactGroups(ElementList& elements, ArtifactMark mark) {
  ElementGroups annotations, forms, objects;
  std::unordered_map<const CJXQPDF_Annot*, size_t> group_of_annotation;  // of those with several elements
  std::unordered_map<const CJXQDFLR_PageObjectElement*, size_t> group_of;
  ElementList rest;
  for (CJXQDFLR_ContentElement* element : elements) {
    // An appearance of nothing but text is read like the page's own content.
    const CJXQPDF_Annot* annotation = element->link() ? element->link()->GetOwningAnnot() : nullptr;
    if (mark == ArtifactMark::kWatermark && annotation && AnnotGetSubtype(*annotation) == "Watermark") {
      // The size is read before the group is appended, so it is the index of the new group; a
      // known annotation keeps its old one.
      const auto [known, is_new] = group_of_annotation.try_emplace(annotation, annotations.size());
      if (is_new) annotations.emplace_back();
      annotations[known->second].push_back(element);
    } else if (const CJXQDFLR_PageObjectElement* form = FindMarkedForm(*element, mark)) {
      const auto [known, is_new] = group_of.try_emplace(form, forms.size());
      if (is_new) forms.emplace_back();
      forms[known->second].push_back(element);
    } else if (PageObjectHasArtifactMark(element->GetPageObject(), mark)) {
      objects.push_back({element});
    } else {
      rest.push_back(element);
    }
  }
  elements = std::move(rest);
  std::ranges::move(forms, std::back_inserter(annotations));
  std::ranges::move(objects, std::back_inserter(annotations));
  return annotations;
}

bool IsFaintTextColor(const CJXQDFLR_ContentElement& element) {
  if (!element.IsText()) return false;
  bool is_painted = false;
  for (const std::optional<Argb> color :
       {GetTextFillColor(*element.link()), GetTextStrokeColor(*element.link())}) {
    // A colour with zero alpha has no say: a text with a transparent fill is judged by its stroke
    // alone, and one with neither painted is not faint.
    if (!color || *color >> 24 == 0) continue;
    if (!IsFaint(*color)) return false;
    is_painted = true;
  }
  return is_painted;
}

int SlantOfText(const CJXQDFLR_TextElement& text) {
  // Whole quarter turns drop out: 90 gives 0 and 135 gives 45.
  return MatrixQuarterTurnAngle(text.GetMatrixToPage()) % 90;
}

}  // namespace layout
