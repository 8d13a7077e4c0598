/*
 * Grows a run of graphics that together make one ground, and judges whether the next element goes
 * on with it or lies on it as something else. The caller asks Accepts of an open run, then adds
 * the element with Append, or calls Reset to begin anew. A candidate is held against single
 * members first, then against all members beneath it together, and last against the size of the
 * run. Colours, painting order and the page indices gathered by Append feed these tests, and a
 * shared budget limits their cost.
 */
#include "layout/generators/backgrounds/background_run.h"

#include <algorithm>
#include <numeric>

#include "layout/basics/range_places.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/backgrounds/painting_classes.h"

namespace layout {
namespace {

// Serve in two directions: for a candidate against the member beneath it, and for the run against
// a larger candidate.
constexpr double kNearlyWholeSide = 0.85f, kGoodPartOfArea = 0.35f;
constexpr size_t kManyMembers = 64;

// 0 for an element of several colours.
Argb ColorOf(const CJXQDFLR_ContentElement& element) { return GetElementColor(element).value_or(0); }

// A colour of 0 or with an alpha below 6 never clashes, so callers must deal with missing colours
// themselves.
bool Clash(Argb a, Argb b) {
  constexpr Argb kLeastSeen = 0x06000000;  // by its alpha
  return a >= kLeastSeen && b >= kLeastSeen && ColorsDiffer(a, b);
}

bool IsVector(const CJXQDFLR_ContentElement& element) { return element.IsPath() || element.IsShading(); }

// Against a whole of 100 by 100, a strip of 90 by 6 is large by its side and a box of 60 by 60 by
// its area. A strip of 90 by 4 is neither.
bool IsLargeAgainst(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& whole) {
  constexpr double kNoSliver = 0.05f;
  return (box.Width() >= kNearlyWholeSide * whole.Width() && box.Height() > kNoSliver * whole.Height()) ||
         (box.Height() >= kNearlyWholeSide * whole.Height() && box.Width() > kNoSliver * whole.Width()) ||
         box.Area() >= kGoodPartOfArea * whole.Area();
}

}  // namespace

// Lives for one call of ConflictsWith, in which the run does not change. Colour and page order are
// costly, so each is looked up at the first need and kept for the other members.
struct CJXQDFLR_BackgroundRun::Question {
  explicit Question(const CJXQDFLR_ContentElement& candidate)
      : element(candidate),
        box(BoxOf(candidate)),
        painted(candidate.GetPageObjectIndex()),
        is_normal(candidate.IsNormalBlend()) {}

  Argb Color() {
    // An unset colour differs from 0, which is a finished answer: the element has no single
    // colour.
    if (!color) color = ColorOf(element);
    return *color;
  }
  bool FollowsIn(const CJXQDFLR_BackgroundRun& run) {
    if (!follows) follows = run.AcceptsPageIndex(painted);
    return *follows;
  }
  // What is blended takes its colour from what was painted before it.
  bool IsBlendedOver(const Member& member) const { return !is_normal && painted > member.painted; }

  const CJXQDFLR_ContentElement& element;
  const CJXQDFLR_Rect box;
  const int painted;
  const bool is_normal;
  std::optional<Argb> color;
  std::optional<bool> follows;
};

// Reads the context from the first element, so the list must not be empty.
CJXQDFLR_BackgroundRun::CJXQDFLR_BackgroundRun(ElementSpan elements, bool sorted_by_kind, GroundSearch search)
    : context_(elements.front()->GetRecognizeContext()),
      page_(context_.GetPageRect()),
      search_(search),
      sorted_by_kind_(sorted_by_kind) {
  // A list in painting order needs no copy. `painted_` then stays empty, and IsHiddenBetween
  // answers false.
  if (!sorted_by_kind) return;
  painted_.assign(elements.begin(), elements.end());
  SortInPaintingOrder(painted_);
}

// Clears what came from the members, the colour comparison included, which would otherwise speak
// for members that are gone. `painted_` belongs to the list and stays.
void CJXQDFLR_BackgroundRun::Reset() {
  members_.clear();
  positions_ = {};
  indices_.Clear();
  box_.SetNull();
  area_ = 0;
  places_.reset();
  compared_ = 0;
  has_one_color_ = true;
}

void CJXQDFLR_BackgroundRun::Append(const CJXQDFLR_ContentElement& element, int position) {
  constexpr size_t kCells = 256;
  const int painted = element.GetPageObjectIndex();
  // Cut to the page, so that parts outside it enlarge neither the box nor the area of the run.
  const CJXQDFLR_Rect box = BoxOf(element).Intersection(page_);
  members_.push_back({&element, box, painted, element.IsNormalBlend()});
  positions_.AddIndex(position);
  indices_.InsertRange(CJXQDFLR_IntRange::At(painted));
  box_.Union(box);
  // Overlapping members count twice, so the sum can exceed the area of the box.
  area_ += box.Area();
  if (places_) {
    places_->Add(box);
  } else if (members_.size() == kManyMembers) {
    places_.emplace(page_, kCells);
    for (const Member& member : members_) places_->Add(member.box);
  }
}

std::vector<int> CJXQDFLR_BackgroundRun::MembersNear(const CJXQDFLR_Rect& box) const {
  // Below 64 members the whole run is returned, near or not, so callers test for themselves
  // whether boxes meet.
  if (places_) return places_->Meeting(box);
  std::vector<int> all(members_.size());
  std::iota(all.begin(), all.end(), 0);
  return all;
}

bool CJXQDFLR_BackgroundRun::AcceptsPageIndex(int index) const {
  const CJXQDFLR_IntRange span = indices_.Extent();
  if (members_.empty() || index == span.end) return true;
  const CJXQDFLR_IntRange own = CJXQDFLR_IntRange::At(index);
  // With members at 3 and 7, index 5 passes at once in a list sorted by kind, since its neighbours
  // may come later. In painting order it has to be reached through the content in between.
  if (sorted_by_kind_ ? span.Contains(own) : indices_.ContainsRange(own)) return true;
  const auto reaches = [&](int other) { return SpanCoveredByContent(context_, index, other); };
  const int gap = IndexOfGapHolding(indices_, own);
  // Inside a gap it is enough to reach the members on one side.
  if (gap >= 0) return reaches(indices_.GapAt(gap).begin) || reaches(indices_.GapAt(gap).end);
  return (index < span.begin && reaches(span.begin)) || (index > span.end && reaches(span.end));
}

bool CJXQDFLR_BackgroundRun::IsHiddenBetween(const CJXQDFLR_ContentElement& member,
                                             const CJXQDFLR_ContentElement& candidate) const {
  constexpr double kMostOfIt = 0.85f;
  // The two bounds leave out the member, the candidate and whatever shares their page objects.
  // They rely on `painted_` being sorted by index.
  const auto begin = std::ranges::upper_bound(painted_, member.GetPageObjectIndex(), {},
                                              &CJXQDFLR_ContentElement::GetPageObjectIndex);
  const auto end = std::ranges::lower_bound(painted_, candidate.GetPageObjectIndex(), {},
                                            &CJXQDFLR_ContentElement::GetPageObjectIndex);
  // Nothing is in between when the candidate was painted first. A spent budget also gives false,
  // so the blend is then taken at its word.
  if (begin >= end || !context_.budget.Spend(end - begin)) return false;
  const CJXQDFLR_Rect box = BoxOf(candidate);
  return std::any_of(begin, end, [&](const CJXQDFLR_ContentElement* between) {
    const CJXQDFLR_Rect common = BoxOf(*between).Intersection(box);
    // One element must cover 85 percent of the candidate by itself; several smaller ones do not
    // add up.
    return common.HasArea() && common.Area() >= kMostOfIt * box.Area() &&
           !between->LetsContentShowThroughIn(box);
  });
}

// ---- Does the candidate lie on the run?

bool CJXQDFLR_BackgroundRun::AllHaveOneColor() const {
  // Goes on where the last call stopped, so each member is compared once over the life of the run.
  // The first is compared with itself, which catches a first member without a colour. After a
  // mismatch the answer stays false until Reset.
  for (; has_one_color_ && compared_ < members_.size(); ++compared_) {
    const Argb color = ColorOf(*members_[compared_].element);
    has_one_color_ = color != 0 && !ColorsDiffer(ColorOf(*members_.front().element), color);
  }
  return has_one_color_;
}

bool CJXQDFLR_BackgroundRun::ConflictsWithMember(Question& question, const Member& member) const {
  // A run of one colour is solid when its summed area reaches 0.86 of its box. In a box of 100 by
  // 100, an area of 9,000 is solid and the copy is examined further, while 5,000 is a pattern and
  // the copy belongs to it.
  constexpr double kDense = 0.86f;
  const CJXQDFLR_Rect &box = question.box, &beneath = member.box;
  if (!beneath.Intersects(box) || !NearlyCovers(beneath, box)) return false;

  // Copies of one box are a pattern, unless the run is one solid thing.
  if (search_ == GroundSearch::kBeforeColumns && NearlyCovers(box, beneath) && question.FollowsIn(*this) &&
      (!AllHaveOneColor() || kDense * box_.Area() > area_)) {
    return false;
  }
  // The blend explains a different colour, unless something opaque was painted in between and the
  // candidate takes its colour from that.
  if (question.IsBlendedOver(member) && !IsHiddenBetween(*member.element, question.element)) return false;

  const Argb color = question.Color(), under = ColorOf(*member.element);
  // One of the two has a single colour and the other has several, so they are not of one kind.
  if ((color == 0) != (under == 0)) return true;
  if (IsLineAgainst(box, beneath)) {
    if (color != 0) return Clash(color, under);
    constexpr Editions kRulesJoinTheirKind = kFullOnly;
    // Reached when neither has a single colour. Before columns such a rule always conflicts;
    // afterwards it may join members of its own kind that it follows, where the edition allows it.
    return search_ == GroundSearch::kBeforeColumns || !kRulesJoinTheirKind[context_.edition()] ||
           !question.FollowsIn(*this) || member.element->GetKind() != question.element.GetKind();
  }
  // Comes after the test for lines. What takes up much of the member is a further coat of the
  // ground, even in another colour.
  if (IsLargeAgainst(box, beneath)) return false;
  return color != 0 ? Clash(color, under) : !question.FollowsIn(*this);
}

// Several members of one colour may together be the ground of the candidate.
bool CJXQDFLR_BackgroundRun::ConflictsWithAllBeneath(Question& question, const std::vector<int>& near) const {
  constexpr double kGoodPart = 0.45f, kWholeSide = 0.85;
  const CJXQDFLR_Rect& box = question.box;
  std::optional<Argb> ground;
  float covered = 0;
  for (const int index : near) {
    const Member& member = members_[index];
    const CJXQDFLR_Rect common = member.box.Intersection(box);
    if (!common.HasArea()) continue;
    // One member that the candidate is blended over ends the test, because the candidate's colour
    // no longer speaks for itself.
    if (question.IsBlendedOver(member)) return false;
    const Argb color = ColorOf(*member.element);
    // Members of different colours, or one without a colour, are no common ground to stand out
    // from.
    if (color == 0 || (ground && ColorsDiffer(*ground, color))) return false;
    if (!ground) ground = color;
    covered += common.Area();
  }
  // A candidate of 10 by 10 needs 45 of its 100 covered. Overlapping members are counted more than
  // once.
  if (!ground || kGoodPart * box.Area() > covered) return false;
  if (question.Color() != 0) return Clash(*ground, question.Color());

  // What has several colours may still have one in its first half, or else in its second.
  const bool is_tall = box.Height() >= kWholeSide * box_.Height();
  // Without one colour, a candidate that spans neither side of the run is something on the ground,
  // such as a small picture.
  if (!is_tall && box.Width() < kWholeSide * box_.Width()) return true;
  const Axis axis = is_tall ? Axis::X : Axis::Y;
  const CJXQDFLR_FloatRange along = Along(box, axis);
  const auto color_within = [&](float low, float high) {
    return GetElementColorInRect(question.element,
                                 CJXQDFLR_Rect::FromRanges(axis, {low, high}, Across(box, axis)));
  };
  // A tall candidate is split into left and right halves, a wide one into lower and upper. The
  // second half is asked only if the first gives no answer.
  std::optional<Argb> half = color_within(along.lo, along.Center());
  if (!half) half = color_within(along.Center(), along.hi);
  return !half || *half == 0 || Clash(*ground, *half);
}

bool CJXQDFLR_BackgroundRun::ConflictsWith(const CJXQDFLR_ContentElement& candidate) const {
  Question question(candidate);
  const std::vector<int> near = MembersNear(question.box);
  // With the budget spent the candidate counts as a conflict, so the run ends rather than grow
  // unexamined.
  if (!context_.budget.Spend(std::ssize(near))) return true;
  return std::ranges::any_of(near,
                             [&](int index) { return ConflictsWithMember(question, members_[index]); }) ||
         ConflictsWithAllBeneath(question, near);
}

// ---- Does it go on with the run?

// What is much larger than the run is a ground of its own, unless it looks the same.
bool CJXQDFLR_BackgroundRun::MayEnclose(const CJXQDFLR_ContentElement& candidate) const {
  const CJXQDFLR_Rect box = BoxOf(candidate);
  if (!NearlyCovers(box, box_)) return true;
  // A run 160 wide within a candidate 180 wide passes, since 0.85 of 180 is 153. A run that is a
  // mere line against the candidate does not get this exemption.
  if (!IsLineAgainst(box_, box) &&
      (box_.Width() >= kNearlyWholeSide * box.Width() || box_.Height() >= kNearlyWholeSide * box.Height() ||
       box_.Area() >= kGoodPartOfArea * box.Area())) {
    return true;
  }
  const int painted = candidate.GetPageObjectIndex();
  const auto is_blended_over_it = [&](const Member& member) {
    return !member.is_normal && member.painted >= painted;
  };
  // A blended member painted after the candidate, or with it, takes its colour from it, so the two
  // belong together.
  if (std::ranges::any_of(members_, is_blended_over_it)) return true;
  const Argb color = ColorOf(candidate);
  // What is left must match in colour with each member, and an element without a single colour
  // fails this on either side.
  return color != 0 && std::ranges::all_of(members_, [&](const Member& member) {
           const Argb own = ColorOf(*member.element);
           return own != 0 && !ColorsDiffer(own, color);
         });
}

bool CJXQDFLR_BackgroundRun::Accepts(const CJXQDFLR_ContentElement& candidate) const {
  // Reads the last member, so the run must be open. Going from paths and shadings to other kinds,
  // or back, is accepted only where the boxes meet on the page.
  const bool changes_sort = IsVector(candidate) != IsVector(*members_.back().element);
  if (changes_sort && !box_.Intersects(BoxOf(candidate).Intersection(page_))) return false;
  return !ConflictsWith(candidate) && MayEnclose(candidate);
}

}  // namespace layout
