#pragma once

// Graphics that were painted one after the other and together make a ground, such as the strips of a shade or
// the tiles of a pattern. The run grows element by element.

#include <optional>

#include "layout/basics/box_grid.h"
#include "layout/elements/element_access.h"
#include "layout/generators/backgrounds/element_stack.h"

namespace layout {

class CJXQDFLR_BackgroundRun {
 public:
  // The runs are sought among `elements`, in that order. `sorted_by_kind`: it is not the painting order.
  CJXQDFLR_BackgroundRun(ElementSpan elements, bool sorted_by_kind, GroundSearch search);

  bool IsOpen() const { return !members_.empty(); }
  CJXQDFLR_IntRange positions() const { return positions_; }  // of its members in the list
  void Reset();

  // Returns whether the element goes on with the run, which is open.
  bool Accepts(const CJXQDFLR_ContentElement& candidate) const;
  void Append(const CJXQDFLR_ContentElement& element, int position);

  // Returns whether the candidate lies on members as something else. The two searches judge alike but for
  // identical boxes and for rules without a colour.
  bool ConflictsWith(const CJXQDFLR_ContentElement& candidate) const;

  // Returns whether nothing was painted between the page object and the run but what has been set aside.
  bool AcceptsPageIndex(int index) const;
  // Returns whether something opaque was painted over the candidate's place between the two.
  bool IsHiddenBetween(const CJXQDFLR_ContentElement& member, const CJXQDFLR_ContentElement& candidate) const;

 private:
  struct Member {
    const CJXQDFLR_ContentElement* element;
    CJXQDFLR_Rect box;  // on the page
    int painted;        // the index of its page object
    bool is_normal;     // its blend mode
  };
  // The candidate, and what is found out about it on the way.
  struct Question;

  std::vector<int> MembersNear(const CJXQDFLR_Rect& box) const;
  bool AllHaveOneColor() const;
  bool ConflictsWithMember(Question& question, const Member& member) const;
  bool ConflictsWithAllBeneath(Question& question, const std::vector<int>& near) const;
  bool MayEnclose(const CJXQDFLR_ContentElement& candidate) const;

  CJXQDFLR_RecognizeContext& context_;
  const CJXQDFLR_Rect page_;
  const GroundSearch search_;
  const bool sorted_by_kind_;
  ElementList painted_;  // all elements in painting order, if the list is in another

  std::vector<Member> members_;
  CJXQDFLR_IntRange positions_;
  CJXQDFLR_IntRangeSet indices_;  // of their page objects
  CJXQDFLR_Rect box_;
  float area_ = 0;                 // the sum of the members'
  std::optional<BoxGrid> places_;  // of the members, once there are many

  // How many members have been compared with the first one's colour, and whether all were like it.
  mutable size_t compared_ = 0;
  mutable bool has_one_color_ = true;
};

}  // namespace layout
