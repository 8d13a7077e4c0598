// "xfa.layout": on which pages things stand, and how big they are.

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "xfa/layout/layout_item.h"
#include "xfa/model/document.h"
#include "xfa/model/node_lists.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/script/models/models.h"

namespace xfa {
namespace {

// For a script that tries to assign to "ready".
constexpr int kMessageReady = 21;

// Dereferenced without a check, so a document must give a processor even if nothing was laid out.
// Such a form has no pages, and the functions below answer with 0, -1 or an empty list.
IXFA_DocLayout& LayoutOf(CXFA_Object& model) { return *model.GetDocument().EnsureLayoutProcessor(); }

// Both conditions are needed: before the first layout there are no pages, and after a change the
// old pages are still there. A script that adds a row reads false until the next layout is done.
bool IsReady(CXFA_Object& model) {
  return LayoutOf(model).GetPageCount() > 0 && !LayoutOf(model).IsLayoutPending();
}

int GetAllPageCount(CXFA_Object& model, Arguments) { return LayoutOf(model).GetPageCount(); }
int GetNumberedPageCount(CXFA_Object& model, Arguments) {
  int count = 0;
  for (int i = 0; i < LayoutOf(model).GetPageCount(); ++i) {
    const IXFA_LayoutPage* const page = LayoutOf(model).GetPageAt(i);
    // Adds 1 for a page whose page area has a "numbered" other than 0, and 0 for the others or for
    // a missing page.
    count += page && page->GetPageAreaNode().GetIntegerOrZero(XfaAttribute::kNumbered) != 0;
  }
  return count;
}

// ---- Of one node ----

struct PageRange {
  // Counted from 0, both ends included; -1 means on no page.
  int first = -1, last = -1;
};

int PageOf(CXFA_LayoutItem& item) {
  const IXFA_LayoutPage* const page = item.GetPageOfItem();
  return page ? page->IndexOfPage() : -1;
}

// Nothing for what is no node of this document; -1 for one that is on no page.
std::optional<PageRange> FindPages(CXFA_Object& model, CXFA_Object* object) {
  // The object comes from a script and can be null, a list or a node of another form. The callers
  // turn the missing result into undefined.
  const CXFA_Node* const node = object ? object->AsNode() : nullptr;
  if (!node || &node->GetDocument() != &model.GetDocument()) return std::nullopt;
  CXFA_LayoutItem* const item = LayoutOf(model).GetLayoutItemOf(*node);
  if (!item) return PageRange();
  CXFA_ContentLayoutItem* const content = item->AsContent();
  // An item that is not content has no pieces, so it begins and ends on the same page. Content can
  // be split: a subform with rows on pages 0, 1 and 2 gives 0 and 2.
  if (!content) return PageRange{PageOf(*item), PageOf(*item)};
  return PageRange{PageOf(*content->GetFirstPiece()), PageOf(*content->GetLastPiece())};
}

// Counts from 1, while GetPageIndex counts from 0: a field on the third page has page 3 and
// absPage 2. The test for -1 keeps "on no page" from becoming 0.
Value GetPage(CXFA_Object& model, CXFA_Object* node) {
  const std::optional<PageRange> pages = FindPages(model, node);
  if (!pages) return {};
  return pages->first < 0 ? -1 : pages->first + 1;
}
Value GetPageIndex(CXFA_Object& model, CXFA_Object* node) {
  const std::optional<PageRange> pages = FindPages(model, node);
  return pages ? Value(pages->first) : Value();
}
Value GetPageSpan(CXFA_Object& model, CXFA_Object* node) {
  const std::optional<PageRange> pages = FindPages(model, node);
  if (!pages) return {};
  // First and last are both counted, so pages 0 to 2 span 3. Without the test, a node on no page
  // would give -1 - -1 + 1 = 1.
  return pages->first < 0 ? -1 : pages->last - pages->first + 1;
}

// In its parent, in points or the unit asked for. A node that was split has several pieces.
template <float Box::*kSide>
Value Measure(CXFA_Object& model, CXFA_Object* object, std::optional<CJXQ_WideString> unit,
              std::optional<int> piece) {
  // One body for h, w, x and y; the template argument picks the side of the box. A node without a
  // layout item gives undefined, a missing piece gives 0.
  const CXFA_Node* const node = object ? object->AsNode() : nullptr;
  CXFA_LayoutItem* const item = node ? LayoutOf(model).GetLayoutItemOf(*node) : nullptr;
  if (!item) return {};
  CXFA_ContentLayoutItem* content = item->AsContent();
  // Pieces count from 0, and a negative number means the first as well. Walking past the last
  // leaves null, so piece 1 of a field that was not split measures 0.
  for (int i = piece.value_or(0); i > 0 && content; --i) content = content->GetNextPiece();
  if (!content) return 0;
  const XfaMeasurement side = {content->GetItemRect(true).*kSide, XfaUnit::kPoint};
  const XfaUnit target = unit && !unit->empty() ? XfaGetMeasurementUnit(*unit) : XfaUnit::kPoint;
  // Rounded to three decimals, in double so that the float's own error does not show: 72 points
  // are 1 inch, 10 points 0.139. A side that can't be converted gives 0.
  return std::round(double{side.ConvertTo(target).value_or(0.0f)} * 1000) / 1000;
}

// ---- What a page holds ----

class PageContent {
 public:
  // Gathers nodes in the order in which they are met. The list names the elements that AddBelow
  // takes; an empty one makes it take nothing.
  explicit PageContent(std::vector<XfaElement> wanted) : wanted_(std::move(wanted)) {}

  // Takes the node without asking for its element or whether it was met before; for page areas and
  // content areas, which are not in the wanted list.
  void Add(CXFA_Node& node) { nodes_.push_back(&node); }
  // The item and all below it; each node once, however many pieces it has.
  void AddBelow(CXFA_LayoutItem& item) {
    CXFA_Node& node = item.GetFormNode();
    // The element is tested before the node goes into seen_. A node that isn't wanted is passed
    // over, but its children are still visited, so asking for "field" finds fields inside
    // subforms.
    if (item.AsContent() && std::ranges::count(wanted_, node.GetElementId()) && seen_.insert(&node).second)
      Add(node);
    for (CXFA_LayoutItem* child = item.GetFirstChild(); child; child = child->GetNextSibling())
      AddBelow(*child);
  }
  // Moves the list out, so it is the last call on the object.
  std::vector<CXFA_Node*> Take() { return std::move(nodes_); }

 private:
  std::vector<XfaElement> wanted_;
  std::unordered_set<const CXFA_Node*> seen_;
  std::vector<CXFA_Node*> nodes_;
};

// An empty type asks for everything, one of the four boxes for that element, "pageArea" and
// "contentArea" for just those nodes, and any other name gives an empty list.
std::vector<CXFA_Node*> CollectPageContent(IXFA_LayoutPage& page, CJXQ_WideView type, bool on_page_area) {
  using enum XfaElement;
  const bool is_all = type.empty();
  const XfaElementInfo* const element = XfaFindElementInfoByName(type);
  const std::vector<XfaElement> boxes = {kField, kDraw, kSubform, kArea};
  const bool is_box = element && std::ranges::count(boxes, element->id);
  PageContent content(is_box ? std::vector{element->id} : is_all ? boxes : std::vector<XfaElement>());

  if (is_all || type == u"pageArea") content.Add(page.GetPageAreaNode());
  // The page's interface and the layout item are separate types, so the cast looks at the object
  // itself. If the page is no layout item the loop has nothing to visit.
  auto* const page_item = dynamic_cast<CXFA_LayoutItem*>(&page);
  for (CXFA_LayoutItem* item = page_item ? page_item->GetFirstChild() : nullptr; item;
       item = item->GetNextSibling()) {
    const bool is_content_area = item->GetFormNode().Is(kContentArea);
    if (is_content_area && (is_all || type == u"contentArea")) content.Add(item->GetFormNode());
    // The flag chooses between two places. Without it, what lies in the content areas is taken and
    // what stands on the page area itself is skipped; with it, the other way round. So
    // pageContent(0, 'field', 1) is empty if all fields flow through the content area.
    if (is_content_area == on_page_area || (!is_all && !is_box)) continue;
    if (!is_content_area) {
      content.AddBelow(*item);
      continue;
    }
    for (CXFA_LayoutItem* child = item->GetFirstChild(); child; child = child->GetNextSibling())
      content.AddBelow(*child);
  }
  return content.Take();
}

CXFA_Object* GetPageContent(CXFA_Object& model, int page_index, std::optional<CJXQ_WideString> type,
                            std::optional<int> on_page_area) {
  XfaDocument& document = model.GetDocument();
  // Pages count from 0 here. A number out of range gives an empty list and not undefined, so a
  // script can read its length at once.
  const bool exists = page_index >= 0 && page_index < LayoutOf(model).GetPageCount();
  IXFA_LayoutPage* const page = exists ? LayoutOf(model).GetPageAt(page_index) : nullptr;
  // The document takes ownership of the list, and the script gets a reference to it.
  return &document.Keep(std::make_unique<CXFA_ArrayNodeList>(
      document,
      page ? CollectPageContent(*page, type.value_or(CJXQ_WideString()), on_page_area.value_or(0) != 0)
           : std::vector<CXFA_Node*>()));
}

void Relayout(CXFA_Object& model, Arguments) {
  const CXFA_Node* const form = model.GetDocument().GetPacket(u"form");
  if (!form) return;
  // A form without children has no container to name, but is marked as a whole all the same.
  if (form->GetFirstChild()) LayoutOf(model).MarkContainerChanged(*form->GetFirstChild());
  LayoutOf(model).MarkAllChanged();
}

// Two names are one operation; errors name the first.
template <Value (*kFunction)(CXFA_Object&, CXFA_Object*), char16_t const* kName>
Value CallAs(CXFA_Object& model, Arguments arguments) {
  // Takes the raw arguments, so it has to count them itself. The name in the error is that of the
  // template: sheet() without an argument complains about "absPage".
  if (arguments.size() != 1) ThrowScriptError(kMessageArgumentCount, {kName});
  return kFunction(model, arguments[0].AsObject());
}
// Named arrays, because a template argument can't point to a string literal.
constexpr char16_t kAbsPage[] = u"absPage", kPageSpan[] = u"pageSpan";

constexpr XfaElement kLayouts[] = {XfaElement::kLayoutPseudoModel};
// The names for sheets and batches share the functions of the absolute pages. pageCount stands
// apart: it leaves out pages that are not numbered.
constexpr Member kLayoutMembers[] = {
    ReadOnly<IsReady>(u"ready", kMessageReady),
    Call<Measure<&Box::height>>(u"h"),
    Call<Measure<&Box::width>>(u"w"),
    Call<Measure<&Box::x>>(u"x"),
    Call<Measure<&Box::y>>(u"y"),
    Call<GetNumberedPageCount>(u"pageCount"),
    Call<GetAllPageCount>(u"absPageCount"),
    Call<GetAllPageCount>(u"sheetCount"),
    Call<GetAllPageCount>(u"absPageCountInBatch"),
    Call<GetAllPageCount>(u"sheetCountInBatch"),
    Call<GetPage>(u"page"),
    Call<GetPageIndex>(u"absPage"),
    Call<CallAs<GetPageIndex, kAbsPage>>(u"sheet"),
    Call<GetPageIndex>(u"absPageInBatch"),
    Call<GetPageIndex>(u"sheetInBatch"),
    Call<GetPageSpan>(u"pageSpan"),
    Call<CallAs<GetPageSpan, kPageSpan>>(u"absPageSpan"),
    Call<GetPageContent>(u"pageContent"),
    Call<Relayout>(u"relayout"),
    IdleMethod(u"relayoutPageArea"),
};
constexpr ElementMembers kLayoutElementMembers[] = {{kLayouts, kLayoutMembers}};

}  // namespace

std::span<const ElementMembers> GetLayoutMembers() { return kLayoutElementMembers; }

}  // namespace xfa
