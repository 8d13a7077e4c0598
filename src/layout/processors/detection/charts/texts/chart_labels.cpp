/*
 * Gathers the texts that belong to a chart, one side after the other, and moves them from the
 * loose content into the chart. For each side a Search widens the chart's box, lets it grow over
 * texts nearby, goes on further out by rules of that side, and gives back what makes the result
 * implausible. The font size tells labels from the page's text. The sides share what they learn
 * through the collector: the size of the labels and the corner of those at the left, so their
 * order matters.
 */
#include "layout/processors/detection/charts/texts/chart_labels.h"

#include <algorithm>
#include <map>

#include "base/ascii.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/processors/detection/analyzer_raster.h"

namespace layout {
namespace {

constexpr float kClose = 2.5f;  // points

CJXQDFLR_Rect Including(CJXQDFLR_Rect box, CJXQDFLR_Point point) {
  box.AddPoint(point.x, point.y);
  return box;
}

// Where the boxes are apart, the common extent is negative and its amount is the gap. For a label
// 60 wide and 10 high, 3 points sideways and 2.5 up or down are near. The measure is `b`, so the
// arguments cannot be swapped.
bool AreNear(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kReach = 0.05f;
  const CJXQDFLR_Rect common = a.Intersection(b);
  return common.Height() >= -std::max(kReach * b.Height(), kClose) &&
         common.Width() >= -std::max(kReach * b.Width(), kClose);
}

// "Figure 3", "Fig. 3" or "图3": the caption belongs to the text.
bool HasCaption(std::u16string_view text) {
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    if (text[i] == u'图' && base::IsAsciiDigit(text[i + 1])) return true;
    // Setting bit 0x20 makes ASCII capitals small. The word is looked for throughout the row, not
    // just at its start.
    if (i + 3 >= text.size() || (text[i] | 0x20) != u'f' || (text[i + 1] | 0x20) != u'i' ||
        (text[i + 2] | 0x20) != u'g') {
      continue;
    }
    size_t next = i + 3;
    while (next < text.size() &&
           (base::IsAsciiLetter(text[next]) || text[next] == u'.' || text[next] == u' '))
      ++next;
    if (next < text.size() && base::IsAsciiDigit(text[next])) return true;
  }
  return false;
}

}  // namespace

struct CJXQDFLR_ChartTextCollector::LabelSide {
  Side side;
  float reach;            // how far outside the chart the search begins, as a share of its size
  float body_margin;      // labels are smaller than the page's text by more than this
  float growing, beyond;  // how much a label's size may differ: next to the chart, further out
  float largest;          // labels that make the area larger than this many charts are given back
  float widest;           // the same for its width
};

// CollectLabels goes through these in order. Left comes first, since it sets the corner that Top
// starts from; Bottom comes last, since it measures against the chart with its other labels.
const CJXQDFLR_ChartTextCollector::LabelSide CJXQDFLR_ChartTextCollector::kFullSides[4] = {
    {Side::Left, 0.08f, 0.96f, 2.05f, 0.99f, 1.60f, HUGE_VALF},
    {Side::Top, 0.08f, 0.99f, 1.99f, 0.49f, 1.35f, HUGE_VALF},
    {Side::Right, 0.07f, 0.99f, 0.99f, 0.99f, 1.80f, HUGE_VALF},
    {Side::Bottom, 0.10f, 0.99f, 1.99f, 0.96f, 1.97f, 1.6f},
};

const CJXQDFLR_ChartTextCollector::LabelSide CJXQDFLR_ChartTextCollector::kLiteSides[4] = {
    {Side::Left, 0.08f, 0.96f, 2.05f, 0.99f, 1.60f, HUGE_VALF},
    {Side::Top, 0.05f, 0.99f, 0.99f, 0.49f, 1.15f, HUGE_VALF},
    {Side::Right, 0.07f, 0.99f, 0.99f, 0.99f, 1.80f, HUGE_VALF},
    {Side::Bottom, 0.10f, 0.99f, 1.99f, 0.96f, 1.97f, 1.4f},
};

// One side of one chart.
class CJXQDFLR_ChartTextCollector::Search {
 public:
  Search(CJXQDFLR_ChartTextCollector& collector, const LabelSide& side, const CJXQDFLR_Rect& chart,
         float size, LooseContent& content)
      : collector_(collector), side_(side), chart_(chart), texts_(content.texts), size_(size), area_(chart) {
    // 0 means that the size is not known. The left side then finds it by itself, the others begin
    // with what was found before.
    if (side.side != Side::Left && size_ == 0) size_ = collector.chosen_size_;
    // Needed before the texts are searched: TakeAbove and TakeBelow stop at this rule.
    if (AxisOf(side.side) == Axis::Y) FindBoundingRule(content.paths);
    Widen();
  }

  ElementList Run(const ElementList& chart_elements) {
    // This settles the size of the labels, which the walks further out compare with.
    GrowBesideChart();
    switch (side_.side) {
      case Side::Left:
        TakeColumnFurtherOut();
        break;
      case Side::Top:
        TakeAbove();
        break;
      case Side::Right:
        TakeToTheRight();
        break;
      case Side::Bottom:
        // Labels gathered across the rule are released, so that TakeBelow can choose again with
        // the rule as its limit.
        if (IsBeyondRule(BoxOfTaken())) GiveBack([](const Label&) { return true; });
        // By now `chart_elements` holds the labels of the other three sides, because CollectLabels
        // appends them after each search.
        TakeBelow(BoxOf(chart_elements));
        GiveBackCaption();
        break;
    }
    // A side is taken or refused as a whole.
    if (!IsAccepted()) GiveBack([](const Label&) { return true; });
    ElementList labels;
    for (const Label& label : taken_) labels.push_back(label.element);
    return labels;
  }

 private:
  struct Label {
    CJXQDFLR_ContentElement* element;
    CJXQDFLR_Rect box;
  };

  // The rule next to the chart: labels stand on its near side.
  void FindBoundingRule(const ElementList& paths) {
    constexpr PerEdition<float> kSameMiddle{.full = 50, .lite = HUGE_VALF};
    constexpr float kWide = 0.8f;
    float nearest = 1e6f;
    for (const CJXQDFLR_ContentElement* path : paths) {
      const CJXQDFLR_Rect box = GetElementBox(*path);
      // Negative for a rule that lies inside the chart or on its other side; such a rule is passed
      // over below.
      const float distance = side_.side == Side::Top ? box.bottom - chart_.top : chart_.bottom - box.top;
      const bool is_upright = box.Height() > box.Width() && box.Width() < kWide * chart_.Width();
      if (!(distance >= 0 && distance < nearest) || !box.IsRuleLike() || is_upright ||
          std::abs(box.Center().x - chart_.Center().x) > kSameMiddle[edition()]) {
        continue;
      }
      nearest = distance;
      rule_ = box;
    }
  }

  // The added point lies level with the chart's middle, so the box grows in one direction only: a
  // chart 200 wide reaches 16 points further left.
  void Widen() {
    const CJXQDFLR_Point centre = chart_.Center();
    const float x = side_.reach * chart_.Width(), y = side_.reach * chart_.Height();
    switch (side_.side) {
      case Side::Left:
        return area_.AddPoint(chart_.left - x, centre.y);
      case Side::Right:
        return area_.AddPoint(chart_.right + x, centre.y);
      case Side::Bottom:
        return area_.AddPoint(centre.x, chart_.bottom - y);
      case Side::Top:
        area_.AddPoint(centre.x, chart_.top + y);
        // The labels at the left may rise above the chart. With their corner included, the search
        // above starts over them too.
        if (collector_.label_corner_) area_ = Including(area_, *collector_.label_corner_);
    }
  }

  Edition edition() const { return collector_.context_.edition(); }

  float SizeOf(const CJXQDFLR_ContentElement& element) { return collector_.GetElementSize(element); }
  bool HasLabelSize(const CJXQDFLR_ContentElement& element, float tolerance) {
    return std::abs(SizeOf(element) - size_) < tolerance;
  }

  // The area grows at once, so the next text is measured from this label, not from the chart.
  void Take(CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
    area_.Union(box);
    taken_.push_back({&element, box});
  }

  // Returned texts go to the end of the list. `area_` keeps its growth, so later steps still
  // measure from there.
  void GiveBack(auto test) {
    std::erase_if(taken_, [&](const Label& label) {
      if (!test(label)) return false;
      texts_.push_back(label.element);
      return true;
    });
  }

  CJXQDFLR_Rect BoxOfTaken() const {
    CJXQDFLR_Rect box;
    for (const Label& label : taken_) box.Union(label.box);
    return box;
  }

  // Text next to the area, which grows by it. The order counts, since the first small text says how large
  // labels are.
  void GrowBesideChart() {
    constexpr PerEdition<float> kReachToTheLeft{.full = 0.015f, .lite = 0};
    bool has_smaller = false;
    for (size_t i = 0; i < texts_.size(); ++i) {
      CJXQDFLR_ContentElement& element = *texts_[i];
      CJXQDFLR_Rect box = GetElementBox(element);
      // A label that begins a little to the right of the area still counts as near; the wider box
      // is also what the area grows by.
      if (side_.side == Side::Bottom)
        box.left = std::max(box.left - kReachToTheLeft[edition()] * area_.Width(), 0.0f);
      if (box.IsInvalid() || !AreNear(area_, box)) continue;
      const float size = SizeOf(element);
      // The size is lowered once, by the first near text that is smaller. Doing so each time would
      // let it slide down to footnotes and the like.
      if (!has_smaller && size < size_) {
        size_ = size;
        has_smaller = true;
      }
      // With a body size of 10 and a margin of 0.99, a near text of size 8 sets the size of the
      // labels. `chosen_size_` passes it on to the sides that follow.
      if (size_ == 0 && collector_.body_size_ - size > side_.body_margin)
        collector_.chosen_size_ = size_ = size;
      if (!HasLabelSize(element, side_.growing)) continue;
      // The cost is the number of texts looked at since the last start. When the budget is spent,
      // what was taken so far stays.
      if (!collector_.context_.budget.Spend(static_cast<int64_t>(i) + 1)) return;
      Take(element, box);
      texts_.erase(texts_.begin() + static_cast<ptrdiff_t>(i));
      // The area has grown, so texts passed over before may be near now. The increment wraps this
      // to 0. As each round removes a text, the loop ends.
      i = SIZE_MAX;  // once more from the start
    }
  }

  // Walks the texts outwards, as long as they have the size of a label.
  void Scan(auto edge, bool is_descending, auto is_elsewhere, auto is_over) {
    // The texts are put in order where they are, so the caller's list keeps the new order.
    std::ranges::stable_sort(texts_, {}, [&](const auto* element) {
      const float place = edge(GetElementBox(*element));
      // NaN has no place in an order and would break the sort; such boxes go to the end.
      return std::isnan(place) ? HUGE_VALF : is_descending ? -place : place;
    });
    bool has_ended = false;
    TakeElements(texts_, [&](CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_Rect box = GetElementBox(element);
      // A text that lies elsewhere is skipped and the walk goes on. One that is over the limit or
      // of another size ends it, even if labels follow.
      if (has_ended || box.IsInvalid() || is_elsewhere(box)) return false;
      has_ended = is_over(box) || !HasLabelSize(element, side_.beyond);
      if (!has_ended) Take(element, box);
      return !has_ended;
    });
  }

  // The title of the vertical axis. A block of text is none.
  void TakeColumnFurtherOut() {
    constexpr float kWidest = 15, kMostWide = 1.2f, kInside = 0.9f;
    // The corner before the title is tried, to fall back on if that is given back.
    const CJXQDFLR_Point corner{area_.left, area_.top};
    CJXQDFLR_Rect column;
    TakeElements(texts_, [&](CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_Rect box = GetElementBox(element);
      // The text must lie within the area's height and left of it. As the area grows, each further
      // one has to stand left of those before it.
      if (!(box.top < area_.top && box.bottom > area_.bottom && box.right < area_.left) ||
          !HasLabelSize(element, side_.beyond)) {
        return false;
      }
      column.Union(box);
      Take(element, box);
      return true;
    });
    // A column 12 wide and 80 high stays. One 40 wide is too wide, and one 12 wide and 9 high lies
    // flat; both are given back. Without a text the column is empty and passes.
    if (column.Width() > kWidest || column.Width() > kMostWide * column.Height()) {
      GiveBack([&](const Label& label) { return column.NearlyContains(label.box, kInside); });
      collector_.label_corner_ = corner;
    } else {
      collector_.label_corner_ = CJXQDFLR_Point{area_.left, area_.top};
    }
  }

  void TakeAbove() {
    constexpr float kOverlap = 0.05f, kFurthest = 0.35f;
    constexpr PerEdition<float> kLargerByOne{.full = 1.5f, .lite = HUGE_VALF};
    // From the lowest upper edge upwards. The gap is measured from the last label taken, so a
    // title may follow a row of labels; at a chart 200 high it may be 70 points. In the full
    // edition, a text that makes the area half as large again ends the walk.
    Scan([](const CJXQDFLR_Rect& box) { return box.top; }, /*is_descending=*/false,
         [&](const CJXQDFLR_Rect& box) {
           return box.bottom < area_.top - kOverlap * area_.Height() ||
                  box.bottom - area_.top > kFurthest * chart_.Height();
         },
         [&](const CJXQDFLR_Rect& box) {
           return (rule_ && box.bottom > rule_->bottom) ||
                  area_.United(box).Area() > kLargerByOne[edition()] * area_.Area();
         });
  }

  void TakeToTheRight() {
    constexpr float kBeyond = 0.1f, kOverlap = 0.05f;
    // Only texts level with the chart count, with a tenth of its height to spare: 20 points for
    // one 200 high. Here nothing but another size ends the walk.
    Scan([](const CJXQDFLR_Rect& box) { return box.left; }, /*is_descending=*/false,
         [&](const CJXQDFLR_Rect& box) {
           const float y = kBeyond * chart_.Height();
           return box.bottom > area_.top + y || box.top < area_.bottom - y ||
                  box.left < area_.right - kOverlap * chart_.Width();
         },
         [](const CJXQDFLR_Rect&) { return false; });
  }

  // `chart` includes the labels of the other sides.
  void TakeBelow(const CJXQDFLR_Rect& chart) {
    constexpr float kBeyond = 0.1f, kOverlap = 0.12f, kFurthest = 0.3f;
    Scan([](const CJXQDFLR_Rect& box) { return box.top; }, /*is_descending=*/true,
         [&](const CJXQDFLR_Rect& box) {
           const float x = kBeyond * chart_.Width();
           // At the left a text is skipped only when it lies outside both the area and the chart
           // with its other labels, so what stands under the numbers of the axis can still be
           // taken.
           return (box.right < area_.left - x && box.right < chart.left) || box.left > area_.right + x ||
                  box.top > area_.bottom + kOverlap * chart_.Height() ||
                  area_.bottom - box.top > kFurthest * chart_.Height();
         },
         [&](const CJXQDFLR_Rect& box) { return rule_ && box.top < rule_->bottom; });
  }

  bool IsBeyondRule(const CJXQDFLR_Rect& labels) const {
    return rule_ && !labels.IsNull() && (rule_->bottom > labels.top || rule_->Meets(labels));
  }

  void GiveBackCaption() {
    constexpr float kSameRow = 5, kNear = 2.15f;  // points
    // By the font's box: the ink of a point or a g lies lower than that of an h.
    const auto middle = [](const Label& label) {
      const CJXQDFLR_TextElement* text = AsTextElement(label.element);
      return (text ? text->GetFontBoxOfTextObject(Space::kPage) : label.box).Vertical().Center();
    };
    // The key is the middle of the first label of a row. A label less than 5 points from several
    // rows joins each of them, so a caption is found whichever row it is read with.
    std::map<float, std::vector<Label>> rows;
    for (const Label& label : taken_) {
      bool has_row = false;
      for (auto& [y, row] : rows) {
        if (std::abs(y - middle(label)) >= kSameRow) continue;
        row.push_back(label);
        has_row = true;
      }
      if (!has_row) rows[middle(label)] = {label};
    }
    for (auto& [y, row] : rows) {
      // "Fig." and "3" may be two elements, in the order they were taken; from left to right they
      // read as a caption.
      std::ranges::stable_sort(row, {}, [](const Label& label) { return label.box.left; });
      CJXQ_WideString text;
      for (const Label& label : row) {
        if (label.element->IsText()) text += label.element->GetText();
      }
      if (!HasCaption(text)) continue;
      // Narrower than the row that was read: with a caption at 100, a label at 104 was part of its
      // text but stays with the chart. Only the lowest caption is given back.
      GiveBack([&, caption = y](const Label& label) { return std::abs(middle(label) - caption) < kNear; });
      return;
    }
  }

  bool IsAccepted() const {
    constexpr float kOffCentre = 0.59f, kFewLarger = 1.18f;
    constexpr size_t kFew = 6;
    // `area_` includes the reach that Widen added and what was given back meanwhile.
    if (area_.Area() > side_.largest * chart_.Area() || area_.Width() > side_.widest * chart_.Width())
      return false;
    if (side_.side == Side::Left && !taken_.empty()) {
      // For a chart 200 high, the middle of the labels may be 59 points off: labels that stand at
      // one end only are not those of an axis.
      const float distance = std::abs(BoxOfTaken().Center().y - chart_.Center().y);
      return distance <= kOffCentre * chart_.Height() / 2;
    }
    // Above the chart, an area more than 1.18 times as large is accepted with up to five labels;
    // more of them are rather a paragraph.
    return side_.side != Side::Top || area_.Area() <= kFewLarger * chart_.Area() || taken_.size() < kFew;
  }

  CJXQDFLR_ChartTextCollector& collector_;
  const LabelSide& side_;
  const CJXQDFLR_Rect chart_;
  // The caller's list of loose texts: what is taken leaves it, what is given back returns.
  ElementList& texts_;
  float size_;  // of the labels; 0 until it is known
  CJXQDFLR_Rect area_;
  std::optional<CJXQDFLR_Rect> rule_;
  std::vector<Label> taken_;
};

float CJXQDFLR_ChartTextCollector::GetElementSize(const CJXQDFLR_ContentElement& element) {
  // Remembered by address, since the searches ask for the same texts again and again. An element
  // without a font size counts as 0 and is not asked twice.
  const auto [found, is_new] = sizes_.try_emplace(&element, 0.0f);
  if (is_new) found->second = GetElementFontSize(element).value_or(0);
  return found->second;
}

void CJXQDFLR_ChartTextCollector::CollectLabels(ElementList& chart, float label_size, LooseContent& content) {
  // Measured once, before labels join, so the shares of each side refer to the bare chart.
  const CJXQDFLR_Rect box = BoxOf(chart);
  const bool is_full = context_.edition() == Edition::Full;
  for (const LabelSide& side : is_full ? kFullSides : kLiteSides) {
    // Each side starts from the same `label_size`; if that is 0, what one side found reaches the
    // next through `chosen_size_`.
    const ElementList labels = Search(*this, side, box, label_size, content).Run(chart);
    AppendElements(chart, labels);
  }
}

}  // namespace layout
