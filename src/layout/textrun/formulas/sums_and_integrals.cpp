// Joins signs of sums and integrals with their limits.

#include "layout/textrun/formulas/formula_passes.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr bool IsSumSign(char32_t c) { return c == U'∑'; }
constexpr bool IsIntegralSign(char32_t c) { return c >= 0x222B && c <= 0x2233; }

bool MeetAlong(const LineEdit& line, const Element& a, const Element& b) {
  return line.Along(a).Intersection(line.Along(b)).HasLength();
}

// What belongs to a sign, without the sign itself; nothing when the sign stands alone.
template <class FindCompanions>
void BuildSignFormulas(LineEdit& line, bool (*is_sign)(char32_t), FindCompanions find_companions) {
  bool has_built = false;
  for (Element* sign : StructureList(line.children)) {
    // A formula may have taken it in meanwhile.
    if (std::ranges::find(line.children, sign) == line.children.end() || !IsRunOf(*sign, is_sign)) continue;
    StructureList members = find_companions(*sign);
    if (members.empty()) continue;
    members.push_back(sign);
    MakeFormula(line, members, ContentsKind::kSideBySide);
    has_built = true;
  }
  if (has_built) line.Sort();
}

// Limits right above each other have become a stack before.
bool IsPairOfLimits(const Element& child) {
  return child.Is(StructureType::kSpan) && child.GetContentsKind() == ContentsKind::kStacked &&
         Children(child).size() == 2;
}

}  // namespace

void BuildSumFormulas(LineEdit& line) {
  constexpr float kMostOfIt = 0.6f;
  BuildSignFormulas(line, IsSumSign, [&](const Element& sign) {
    return line.Gather([&](const Element& child) {
      return &child != &sign && child.IsLeaf() && MeetAlong(line, sign, child);
    });
  });
  for (Element* stack : line.children) {
    if (stack->GetContentsKind() != ContentsKind::kStacked) continue;
    const bool has_sum = std::ranges::any_of(Children(*stack), [&](const Element* row) {
      return IsRunOf(*row, IsSumSign) && line.Along(*row).Length() > kMostOfIt * line.Along(*stack).Length();
    });
    if (has_sum) stack->SetType(StructureType::kFormula);
  }
}

void BuildIntegralFormulas(LineEdit& line) {
  BuildSignFormulas(line, IsIntegralSign, [&](Element& sign) {
    const float width = line.Along(sign).Length();
    StructureList limits = line.Gather([&](const Element& child) {
      Element* const one[] = {const_cast<Element*>(&child)};
      return &child != &sign && (child.IsLeaf() || IsPairOfLimits(child)) && HasNoVisibleCjk(one) &&
             std::fabs(line.Gap(sign, child)) < 0.5f * width && line.IsAfter(child, sign) &&
             line.Along(child).Length() < 5 * width;
    });
    // A single one is rather what is integrated.
    if (limits.size() == 1 && limits[0]->IsLeaf() && !MeetAlong(line, sign, *limits[0])) limits.clear();
    return limits;
  });
}

}  // namespace layout
