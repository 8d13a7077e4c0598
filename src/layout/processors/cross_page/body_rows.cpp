/*
 * Measures how the lines of text are spaced and which size and weight the page mostly uses, so
 * that a row near an edge can be judged against the body. The constructor gathers both once, and
 * the queries then only read them. Spacing comes from all upright text, the usual type just from
 * text outside both strips.
 */
#include "layout/processors/cross_page/body_rows.h"

#include "layout/elements/element_access.h"
#include "layout/generators/header_footer/band_lines.h"
#include "layout/processors/cross_page/page_tree.h"

namespace layout {
namespace {

// Keeps the middle half, so that touching rows stay separate: rows from 100 to 112 and from 112 to
// 124 become 103 to 109 and 115 to 121, with a gap of 6.
CJXQDFLR_FloatRange MiddleOf(const CJXQDFLR_Rect& row) {
  const float quarter = row.Height() / 4;
  return {row.bottom + quarter, row.top - quarter};
}

}  // namespace

BodyRows::BodyRows(const PageFrame& page, PageBand band) : band_(band) {
  constexpr size_t kEnoughTexts = 500;
  ElementList texts = CollectPageContentElements(page.root, SetAside::kLeftOut);
  std::erase_if(texts, [](const auto* element) {
    return !element->IsText() || !BoxOf(*element).HasArea() || !IsUprightText(*element);
  });
  for (const CJXQDFLR_ContentElement* text : texts) rows_.InsertRange(MiddleOf(BoxOf(*text)));

  std::erase_if(texts, [&](const auto* text) {
    return page.header_band.Intersects(BoxOf(*text)) || page.footer_band.Intersects(BoxOf(*text));
  });
  if (texts.size() > kEnoughTexts) texts.resize(kEnoughTexts);
  // Text lengths are added up by size and weight, and the pair with the most wins. Without such
  // text the size stays 0, and no line counts as larger or bolder.
  std::map<std::pair<float, int>, size_t> lengths;
  size_t longest = 0;
  for (const JXQDFLR_CrossPageText& line : MakeBandLines(GroupTextIntoLines(texts), BandLineText::kWhole)) {
    size_t& length = lengths[{line.size, line.weight}];
    length += line.text.size();
    if (length <= longest) continue;
    longest = length;
    usual_size_ = line.size;
    usual_weight_ = line.weight;
  }
}

std::vector<float> BodyRows::GapsFrom(const CJXQDFLR_Rect& row, int count) const {
  std::vector<float> gaps;
  int i = rows_.FindContainingRange(CJXQDFLR_FloatRange::At(row.Vertical().Center()));
  for (; i >= 0 && std::ssize(gaps) < count; i += band_.IsHeader() ? -1 : 1) {
    const float gap = rows_.GapAt(band_.IsHeader() ? i - 1 : i).Length();
    if (!(gap > 0)) break;
    gaps.push_back(gap);
  }
  return gaps;
}

bool BodyRows::StandsApart(const CJXQDFLR_Rect& row) const {
  constexpr int kNeighbours = 6;
  constexpr float kClearlyMore = 1.2f;
  const std::vector<float> gaps = GapsFrom(row, kNeighbours);
  // With fewer than two gaps there is nothing to compare, so the row counts as apart. If the
  // others are at most 6, the first must exceed 7.2.
  return gaps.size() < 2 || gaps[0] > kClearlyMore * *std::max_element(gaps.begin() + 1, gaps.end());
}

bool BodyRows::GoesOn(const CJXQDFLR_Rect& row) const {
  constexpr float kEven = 0.08f;
  constexpr int kLinesOfText = 4;
  const int inwards = band_.IsHeader() ? -1 : 1;
  const int own = rows_.FindContainingRange(CJXQDFLR_FloatRange::At(row.Vertical().Center()));
  if (own < 0) return false;
  const auto step = [&](int i) { return std::fabs(rows_.At(i + inwards).Center() - rows_.At(i).Center()); };
  const float first = step(own);
  // With a first step of 14, others may differ by less than 1.12. Four rows, thus three such
  // steps, make running text.
  const auto is_even = [&](int i) { return std::fabs(step(i) - first) < kEven * first; };
  int first_line = own, last_line = own;
  while (is_even(last_line)) last_line += inwards;
  while (is_even(first_line - inwards)) first_line -= inwards;
  return std::abs(last_line - first_line) + 1 >= kLinesOfText;
}

bool BodyRows::IsLarger(const JXQDFLR_CrossPageText& line) const {
  constexpr float kLarger = 0.9f;
  return usual_size_ > 0 && line.size > usual_size_ + kLarger;
}

bool BodyRows::StandsOut(const JXQDFLR_CrossPageText& line) const {
  constexpr int kBolder = 150;
  return IsLarger(line) || (usual_size_ > 0 && line.weight > usual_weight_ + kBolder);
}

}  // namespace layout
