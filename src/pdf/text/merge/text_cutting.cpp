#include "pdf/text/merge/text_cutting.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page_objects.h"
#include "pdf/page/path_edges.h"
#include "pdf/page/text_object.h"

namespace pdf {
namespace {

// Returns the items that stand first behind an upright rule.
std::vector<int> FindCuts(const CJXQPDF_TextObject& text, const PathEdges& rules) {
  constexpr float kLeastGap = 0.5f;  // of the text's height; a framed word within a line is closer
  const CJXQ_FloatRect& line = text.GetPaintedBox();
  std::vector<float> crossing;
  for (const CJXQ_FloatRect& rule : rules) {
    if (rule.left > line.left && rule.left < line.right && rule.bottom <= line.bottom && rule.top >= line.top)
      crossing.push_back(rule.left);
  }
  const CJXQ_Matrix matrix = text.GetTextMatrix();
  const bool is_upright = matrix.a > 0 && std::abs(matrix.b) < 0.01f * matrix.a;
  if (crossing.empty() || !is_upright) return {};
  std::vector<int> cuts;
  std::optional<float> end;  // of the last letter
  for (int i = 0; i < text.CountItems(); ++i) {
    const std::optional<TextCharBox> letter = text.GetCharBox(i);
    if (!letter || text.GetItems()[i].IsKerning() || letter->box.Width() <= 0) continue;
    const bool is_apart = end && letter->box.left - *end > kLeastGap * line.Height();
    if (is_apart && std::ranges::any_of(crossing, [&](float x) { return x > *end && x < letter->box.left; }))
      cuts.push_back(i);
    end = std::max(end.value_or(letter->box.right), letter->box.right);
  }
  return cuts;
}

}  // namespace

std::vector<CJXQPDF_TextObject*> CutText(CJXQPDF_PageObjects& holder, CJXQPDF_TextObject& text,
                                         std::vector<int> cuts) {
  const std::optional<size_t> place = holder.GetObjectIndex(&text);
  if (!place || cuts.empty()) return {};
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
  text.KeepItems(0, cuts.front());
  text.RecalcBBox();
  return tails;
}

void CutTextsAtRules(CJXQPDF_PageObjects& page) {
  PathEdges rules;
  std::vector<CJXQPDF_TextObject*> texts;
  for (const auto& object : page.GetObjects()) {
    if (object->IsText()) texts.push_back(object->AsText());
    if (!object->IsPath()) continue;
    for (const CJXQ_FloatRect& edge : EdgesOf(*object->AsPath(), {})) {
      if (edge.Height() > edge.Width()) rules.push_back(edge);
    }
  }
  constexpr size_t kMostRules = 5000;  // a drawing, not a table
  if (rules.empty() || rules.size() > kMostRules) return;
  for (CJXQPDF_TextObject* const text : texts) CutText(page, *text, FindCuts(*text, rules));
}

}  // namespace pdf
