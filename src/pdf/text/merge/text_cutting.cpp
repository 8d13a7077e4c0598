/*
 * Clones the text once per cut, trims each clone to its own items and inserts it behind the
 * original.
 */
#include "pdf/text/merge/text_cutting.h"

#include <memory>
#include <optional>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page_objects.h"
#include "pdf/page/text_object.h"

namespace pdf {

std::vector<CJXQPDF_TextObject*> CutText(CJXQPDF_PageObjects& holder, CJXQPDF_TextObject& text,
                                         std::vector<int> cuts) {
  const std::optional<size_t> place = holder.GetObjectIndex(&text);
  if (!place || cuts.empty()) return {};
  // Ends the last range: with 10 items, cuts 3 and 7 give tails of items 3 to 6 and 7 to 9.
  cuts.push_back(text.CountItems());
  std::vector<CJXQPDF_TextObject*> tails;
  const bool runs_down = text.GetFont() && text.GetFont()->IsVerticalCIDFont();
  for (size_t i = 0; i + 1 < cuts.size(); ++i) {
    std::unique_ptr<CJXQPDF_PageObject> tail = text.Clone();
    const float start = text.GetItems()[cuts[i]].position;
    tail->AsText()->KeepItems(cuts[i], cuts[i + 1]);
    tail->RecalcBBox();
    tail->AsText()->SetPosition(
        text.GetTextMatrix().Transform(runs_down ? CJXQ_PointF{0, start} : CJXQ_PointF{start, 0}));
    tails.push_back(tail->AsText());
    holder.InsertObject(*place + 1 + i, std::move(tail));
  }
  // Must follow the loop, which clones the whole text and reads positions of items dropped here.
  text.KeepItems(0, cuts.front());
  text.RecalcBBox();
  return tails;
}

}  // namespace pdf
