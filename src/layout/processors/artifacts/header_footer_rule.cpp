// Recognises blocks of artifacts that are the header or footer of the page.

#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/header_footer_check.h"
#include "layout/processors/artifacts/marked_artifacts.h"
#include "layout/processors/artifacts/rule_helpers.h"
#include "pdf/page/page_object.h"

namespace layout {
namespace {

// The mark alone is not enough; it must also carry properties. Elements without a page object
// never match.
bool IsMarkedFigure(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_PageObject* object = element.GetPageObject();
  const CJXQPDF_MarkedContentItem* mark = object ? object->content_marks.LookupMark("Figure") : nullptr;
  return mark && mark->GetProperties();
}

// A logo between the edge of the page and its header belongs to that.
void CollectFigureArtifactsInBand(ElementList& content, ElementList& artifacts, const CJXQDFLR_Rect& page,
                                  GroupKind kind) {
  const CJXQDFLR_Rect box = BoxOf(artifacts);
  // Without a valid box there is no inner edge to end the band at.
  if (box.IsInvalid()) return;
  // The band runs from the edge of the page to the inner edge of the artifacts. If a header spans
  // 740 to 770 on a page 800 high, the band is 740 to 800, and a logo at 775 to 795 is taken.
  CJXQDFLR_Rect band = page;
  (kind == GroupKind::kHeader ? band.bottom : band.top) = kind == GroupKind::kHeader ? box.bottom : box.top;
  const ElementList figures = TakeElementsIf(content, [&](const CJXQDFLR_ContentElement& element) {
    return IsMarkedFigure(element) && band.NearlyContains(BoxOf(element), 0.9f);
  });
  artifacts.insert(artifacts.end(), figures.begin(), figures.end());
}

// A link goes with the text it covers, which it may reach over.
void TakeLinksOver(ElementList& content, ElementList& artifacts) {
  // The centre of the link decides, so one that sticks out a little still goes along.
  const CJXQDFLR_Rect box = BoxOf(artifacts);
  const ElementList links = TakeElementsIf(content, [&](const CJXQDFLR_ContentElement& element) {
    return element.IsAnnotation() && box.ContainsPoint(BoxOf(element).Center());
  });
  artifacts.insert(artifacts.end(), links.begin(), links.end());
}

bool IsLow(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& page) {
  return 0.5f * page.Height() > box.Height();
}

}  // namespace

void RecognizeMarkedHeaderFooter(CJXQDFLR_StructureElement& block, GroupKind kind, Partition& partition) {
  constexpr Editions kTakesFigures = kFullOnly;
  const CJXQDFLR_Rect page = block.GetRecognizeContext().GetPageRect();
  // Works on a copy, so each early return leaves the block as it was.
  ElementList content(Content(block).begin(), Content(block).end());
  ElementGroups groups = CollectMarkedArtifactGroups(content, ArtifactMark::kHeaderOrFooter);
  if (!groups.empty()) VerifyHeaderFooterGroups(content, groups, page, kind);
  if (groups.empty()) return;

  ElementList artifacts;
  for (const ElementList& group : groups) artifacts.insert(artifacts.end(), group.begin(), group.end());
  // Figures come before links, because they enlarge the box of the artifacts and a link over the
  // logo is then found too.
  if (kTakesFigures[block.GetVersion()]) CollectFigureArtifactsInBand(content, artifacts, page, kind);
  TakeLinksOver(content, artifacts);
  // Checked again here, since groups that are each low enough, with their figures and links, may
  // together fill half the page.
  if (!IsLow(BoxOf(artifacts), page)) return;
  partition.Add(kind, std::move(artifacts));
  partition.Divide(block, std::move(content));
}

// Looks at the first group alone, so the partition must have the header or footer in front.
bool IsHeaderOrFooter(const CJXQDFLR_StructureElement& root, const Partition& partition) {
  return !partition.groups().empty() &&
         IsLow(BoxOf(partition.groups().front().elements), root.GetRecognizeContext().GetPageRect());
}

}  // namespace layout
