#include "pdf/form/handlers/xfa_tab_order.h"

#include <algorithm>
#include <map>
#include <optional>

#include "pdf/core/objects/object.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace pdf {

namespace {

using PlacesByName = std::map<std::u16string, size_t>;

// Passes over fields of the same page that cannot be used now.
std::optional<size_t> FindNextField(const CPDFSDK_Widget& widget, const PlacesByName& places) {
  const CPDFSDK_ViewPage& view = widget.GetPageView();
  const CPDFSDK_Widget* from = &widget;
  for (int step = 0; step < view.PageViewGetAnnotCount(); ++step) {
    const XfaWidget* const xfa = MixedXfaWidget(*from);
    const std::u16string name = xfa ? xfa->GetNextField() : CJXQ_WideString();
    if (const auto place = places.find(name); place != places.end()) return place->second;
    const std::vector<CPDFSDK_Widget*> widgets = widget.GetForm().GetWidgetsByName(name);
    const auto next =
        std::ranges::find(widgets, &view, [](const CPDFSDK_Widget* w) { return &w->GetPageView(); });
    if (name.empty() || next == widgets.end()) return std::nullopt;
    from = *next;
  }
  return std::nullopt;
}

}  // namespace

std::vector<CPDFSDK_Annot*> FollowXfaForm(const CPDFSDK_ViewPage& view, std::vector<CPDFSDK_Annot*> annots) {
  const CJXQPDF_Page* const page = view.PageViewGetPDFPage();
  if (!view.GetSDKDocument().IsMixedForm() || !page || !page->GetDict() || page->GetDict()->KeyExist("Tabs"))
    return annots;

  const size_t count = annots.size();
  PlacesByName places;
  for (size_t i = 0; i < count; ++i) {
    if (const CPDFSDK_Widget* const widget = annots[i]->AsWidget()) places.emplace(widget->GetName(), i);
  }
  std::vector<std::optional<size_t>> next(count);
  std::vector<bool> is_led_to(count), is_taken(count);
  for (size_t i = 0; i < count; ++i) {
    if (const CPDFSDK_Widget* const widget = annots[i]->AsWidget()) next[i] = FindNextField(*widget, places);
    if (next[i]) is_led_to[*next[i]] = true;
  }

  // A way begins at a field that no other leads to, unless it is a circle. Where one ends, the next begins
  // close behind it.
  std::vector<CPDFSDK_Annot*> order;
  size_t last = count - 1;
  const auto find_start = [&](bool may_be_led_to) -> std::optional<size_t> {
    for (size_t step = 1; step <= count; ++step) {
      const size_t i = (last + step) % count;
      if (!is_taken[i] && (may_be_led_to || !is_led_to[i])) return i;
    }
    return std::nullopt;
  };
  while (order.size() < count) {
    std::optional<size_t> at = find_start(/*may_be_led_to=*/false);
    if (!at) at = find_start(/*may_be_led_to=*/true);
    for (; at && !is_taken[*at]; at = next[*at]) {
      is_taken[*at] = true;
      order.push_back(annots[*at]);
      last = *at;
    }
  }
  return order;
}

}  // namespace pdf
