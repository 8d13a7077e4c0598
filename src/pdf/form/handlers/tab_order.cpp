#include "pdf/form/handlers/tab_order.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <sstream>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "pdf/annot/annotation.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/handlers/xfa_tab_order.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace pdf {

namespace {

// How a row of a page is visited; columns are rows of a page that lies on its side.
struct InReadingFrame {
  float near, far;     // along the row: where it starts and ends
  float upper, lower;  // across it, growing in the order of the rows
};

InReadingFrame FrameOf(const CJXQ_FloatRect& rect, TabOrder order) {
  if (order == TabOrder::Rows) return {rect.left, rect.right, -rect.top, -rect.bottom};
  return {-rect.top, -rect.bottom, rect.left, rect.right};
}

}  // namespace

std::vector<size_t> SortForTab(const std::vector<CJXQ_FloatRect>& rects, TabOrder order) {
  std::vector<size_t> rest(rects.size());
  std::iota(rest.begin(), rest.end(), size_t{0});
  if (order == TabOrder::AsListed) return rest;

  std::vector<InReadingFrame> frames;
  for (const CJXQ_FloatRect& rect : rects) frames.push_back(FrameOf(rect, order));
  std::ranges::stable_sort(rest, {}, [&](size_t i) { return std::pair(frames[i].upper, frames[i].near); });

  // The first that is left begins a row. All whose middle lies within it follow, in their order along it.
  std::vector<size_t> sorted;
  std::vector<bool> is_taken(rects.size());
  for (size_t at = 0; at < rest.size(); ++at) {
    const size_t head = rest[at];
    if (is_taken[head]) continue;
    sorted.push_back(head);
    const size_t row = sorted.size();
    for (size_t i = at + 1; i < rest.size() && frames[rest[i]].upper < frames[head].lower; ++i) {
      const InReadingFrame& frame = frames[rest[i]];
      const float middle = (frame.upper + frame.lower) / 2;
      if (is_taken[rest[i]] || middle <= frames[head].upper || middle >= frames[head].lower) continue;
      is_taken[rest[i]] = true;
      sorted.push_back(rest[i]);
    }
    std::stable_sort(sorted.begin() + row, sorted.end(),
                     [&](size_t a, size_t b) { return frames[a].near < frames[b].near; });
    // One that only rounding has put above its neighbours takes its place among them.
    constexpr float kLevel = 1;
    const auto after = std::find_if(sorted.begin() + row, sorted.end(),
                                    [&](size_t i) { return frames[i].near >= frames[head].near; });
    if (std::all_of(sorted.begin() + row, after,
                    [&](size_t i) { return frames[i].upper < frames[head].upper + kLevel; }))
      std::rotate(sorted.begin() + row - 1, sorted.begin() + row, after);
  }
  return sorted;
}

}  // namespace pdf

namespace {

// Nobody can type into what is not to be seen, nor into a signature.
bool TakesTab(CPDFSDK_Annot& annot) {
  const CPDFSDK_Widget* const widget = annot.AsWidget();
  if (!widget) return true;
  if (!IsWidgetVisible(*widget)) return false;
  const CJXQPDF_Object* const type = GetFieldAttrInherited(annot.GetAnnotDict(), "FT");
  const std::string_view name = type ? type->GetConstString() : std::string_view();
  return name == "Ch" || name == "Btn" || (name == "Tx" && !IsWidgetReadOnly(*widget));
}

std::string_view TabsOf(const CPDFSDK_ViewPage& view) {
  const CJXQPDF_Page* const page = view.PageViewGetPDFPage();
  return page && page->GetDict() ? page->GetDict()->GetConstStringFor("Tabs") : "";
}

pdf::TabOrder TabOrderOf(const CPDFSDK_ViewPage& view) {
  const std::string_view tabs = TabsOf(view);
  return tabs == "R" ? pdf::TabOrder::Rows : tabs == "C" ? pdf::TabOrder::Columns : pdf::TabOrder::AsListed;
}

// Puts the annotations into the order in which the document's structure names them (ISO 32000-1, 14.7.4.3).
// Those that it doesn't name come last.
void SortByStructure(std::vector<CPDFSDK_Annot*>& annots, const CJXQPDF_Document& document) {
  std::unordered_map<const CJXQPDF_Object*, size_t> places;
  std::unordered_set<const CJXQPDF_Object*> visited;
  std::vector<const CJXQPDF_Object*> rest;  // the next is at its end
  if (document.GetRoot()) rest.push_back(document.GetRoot()->GetDictFor("StructTreeRoot"));
  while (!rest.empty()) {
    const CJXQPDF_Object* const part = rest.back();
    rest.pop_back();
    if (!part || !visited.insert(part).second) continue;
    if (const CJXQPDF_Array* const kids = part->AsArray()) {
      for (size_t i = kids->size(); i > 0; --i) rest.push_back(kids->GetDirectObjectAt(i - 1));
    } else if (const CJXQPDF_Dictionary* const element = part->GetDict()) {
      if (const CJXQPDF_Object* const object = element->GetDictFor("Obj"))
        places.try_emplace(object, places.size());
      rest.push_back(element->GetDirectObjectFor("K"));
    }
  }
  std::ranges::stable_sort(annots, {}, [&](const CPDFSDK_Annot* annot) {
    const auto place = places.find(annot->GetAnnotDict());
    return place == places.end() ? places.size() : place->second;
  });
}

}  // namespace

CBA_AnnotIterator::CBA_AnnotIterator(const CPDFSDK_ViewPage& view, std::string_view types) {
  std::istringstream words{std::string(types)};
  const std::vector<std::string> names(std::istream_iterator<std::string>(words), {});
  std::vector<CPDFSDK_Annot*> annots;
  std::vector<CJXQ_FloatRect> rects;
  for (int i = 0; i < view.PageViewGetAnnotCount(); ++i) {
    CPDFSDK_Annot* const annot = view.PageViewGetAnnotByIndex(i);
    if (!annot || std::ranges::find(names, annot->GetType()) == names.end()) continue;
    // A script may have hidden the field in use, or led to a signature. Tab goes on from there.
    if (!TakesTab(*annot) && annot != view.GetFocusAnnotIfOnPage()) continue;
    annots.push_back(annot);
    rects.push_back(annot->GetRect());
  }
  // This asks for no rows or columns, so the rectangles don't matter.
  if (TabsOf(view) == "S") SortByStructure(annots, view.GetSDKDocument().GetPDFDocument());
  for (const size_t index : pdf::SortForTab(rects, TabOrderOf(view))) order_.push_back(annots[index]);
  order_ = pdf::FollowXfaForm(view, std::move(order_));
}

CPDFSDK_Annot* CBA_AnnotIterator::GetNextAnnot(const CPDFSDK_Annot* annot) const {
  const auto found = std::ranges::find(order_, annot);
  if (found == order_.end()) return nullptr;
  return found + 1 == order_.end() ? order_.front() : found[1];
}

CPDFSDK_Annot* CBA_AnnotIterator::GetPrevAnnot(const CPDFSDK_Annot* annot) const {
  const auto found = std::ranges::find(order_, annot);
  if (found == order_.end()) return nullptr;
  return found == order_.begin() ? order_.back() : found[-1];
}
