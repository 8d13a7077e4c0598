// Plans, maps and posters: sheets of more than a metre with thousands of strokes. Cut into tiles of 22
// inches, they cost no more than as many ordinary pages. A table of that size has to stay whole.

#include <cmath>
#include <map>
#include <set>

#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {
namespace {

constexpr float kTileSide = 1584;  // points
constexpr float kLargeSide = 2 * kTileSide;
constexpr size_t kManyElements = 6500;

// Where rules stand along one axis. Those less than some units apart are one.
class RulePositions {
 public:
  void Add(int position) {
    constexpr int kSameRule = 4;
    extent_.AddIndex(position);
    const auto near = positions_.lower_bound(position - kSameRule);
    if (near == positions_.end() || *near - position > kSameRule) positions_.insert(position);
  }
  size_t Count() const { return positions_.size(); }
  bool Spans(float length) const { return extent_.IsValid() && extent_.Length() > 0.85f * length; }

 private:
  std::set<int> positions_;
  CJXQDFLR_IntRange extent_;
};

struct SheetRules {
  explicit SheetRules(ElementSpan content) {
    for (const CJXQDFLR_ContentElement* element : content) {
      if (element->IsText()) continue;
      ++graphics;
      Add(BoxOf(*element));
    }
  }

  void Add(const CJXQDFLR_Rect& box) {
    const bool is_dot = box.IsDotLike();
    if (!is_dot && !box.IsRuleLike()) return;
    ++count;
    area.Union(box);
    const bool lies = box.Width() > box.Height();
    if (is_dot || lies) rows.Add(base::CeilToInt((box.bottom + box.top) * 0.5f));
    if (is_dot || !lies) columns.Add(base::CeilToInt((box.left + box.right) * 0.5f));
  }

  int graphics = 0;
  int count = 0;  // the rules among them
  CJXQDFLR_Rect area;
  RulePositions rows, columns;
};

// Rows and columns all over the sheet, more of them along its longer side.
bool IsGridOverAll(const SheetRules& rules, const CJXQDFLR_Rect& sheet) {
  if (!rules.rows.Spans(sheet.Height()) || !rules.columns.Spans(sheet.Width())) return false;
  if (rules.rows.Count() <= 3 || rules.columns.Count() <= 3) return false;
  return sheet.Height() > sheet.Width() ? rules.columns.Count() < rules.rows.Count()
                                        : rules.rows.Count() < rules.columns.Count();
}

bool IsRuledSheet(ElementSpan content, const CJXQDFLR_Rect& sheet) {
  constexpr double kMostlyRules = 0.65, kManyRules = 0.6, kSomeRules = 0.55;
  constexpr size_t kTooManyForTable = 20'000;
  const SheetRules rules(content);
  // Text, rules and some shading: a spreadsheet or a web page on one long sheet.
  constexpr double kFewDrawings = 0.1;
  if (rules.graphics - rules.count < kFewDrawings * content.size()) return true;
  if (!(rules.area.Area() > 0.9f * sheet.Area())) return false;
  const double share = static_cast<double>(rules.count) / content.size();
  if (share > kMostlyRules) return true;
  return IsGridOverAll(rules, sheet) &&
         (share > kManyRules || (share > kSomeRules && content.size() < kTooManyForTable));
}

// Tiles are counted from the left, then from the top.
struct Tiles {
  using Place = std::pair<double, double>;  // column and row

  bool Contains(Place place, const CJXQDFLR_Rect& box) const {
    const auto [column, row] = place;
    const CJXQDFLR_Rect tile{static_cast<float>(sheet.left + column * kTileSide),
                             std::min(sheet.right, static_cast<float>(sheet.left + (column + 1) * kTileSide)),
                             std::max(sheet.bottom, static_cast<float>(sheet.top - (row + 1) * kTileSide)),
                             static_cast<float>(sheet.top - row * kTileSide)};
    return column >= 0 && row >= 0 && tile.Contains(box);
  }
  // A line on the border of two tiles belongs to the first.
  std::optional<Place> Holding(const CJXQDFLR_Rect& box) const {
    if (box.IsInvalid()) return std::nullopt;
    const double column = std::floor((box.left - sheet.left) / kTileSide);
    const double row = std::floor((sheet.top - box.top) / kTileSide);
    for (const double c : {column - 1, column}) {
      for (const double r : {row - 1, row}) {
        if (Contains({c, r}, box)) return Place{c, r};
      }
    }
    return std::nullopt;
  }

  CJXQDFLR_Rect sheet;
};

bool IsMostlyText(ElementSpan elements) {
  float all = 0, text = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (element->IsAnnotation()) continue;  // such as the links of the text
    const float area = BoxOf(*element).Area();
    all += area;
    if (element->IsText()) text += area;
  }
  return text > 0.75f * all;
}

}  // namespace

void SplitLargeDrawing(CJXQDFLR_StructureElement& block, Partition& partition) {
  const ElementSpan content = Content(block);
  if (content.size() <= kManyElements) return;
  const CJXQDFLR_Rect sheet = BoxOf(content).Intersection(block.GetRecognizeContext().GetPageRect());
  if (!(sheet.LongSide() > kLargeSide) || IsRuledSheet(content, sheet)) return;

  const Tiles tiles{sheet};
  std::map<Tiles::Place, ElementList> filled;
  ElementList others;
  for (CJXQDFLR_ContentElement* element : content) {
    const std::optional<Tiles::Place> place = tiles.Holding(BoxOf(*element));
    (place ? filled[*place] : others).push_back(element);
  }
  if (filled.empty()) return;
  for (auto& [place, elements] : filled) {
    const GroupKind kind = IsMostlyText(elements) ? GroupKind::kContent : GroupKind::kGraphic;
    partition.Add(kind, std::move(elements));
  }
  partition.Add(GroupKind::kContent, std::move(others));
  partition.Divide(block);
}

}  // namespace layout
