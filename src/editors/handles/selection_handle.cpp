// The handle of a selection that holds several objects of any kind.

#include <algorithm>
#include <cmath>

#include "editors/handles/edit_handle.h"

namespace {

using HandlePtr = std::shared_ptr<CJXQPDF_EditHandle>;

// A member that no longer exists locks to null and would equal a null handle, so callers have to
// rule out null themselves.
bool IsSame(const std::weak_ptr<CJXQPDF_EditHandle>& member, const CJXQPDF_EditHandle* handle) {
  return member.lock().get() == handle;
}

// Returns whether `a` stands after `b` for somebody who reads upwards and to the right.
bool StandsAfter(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kSameHeight = 0.0001f;
  // Overlapping rects have no order: neither stands after the other, whichever way round they are
  // passed.
  if (a.Overlaps(b)) return false;
  const float higher = a.Center().y - b.Center().y;
  // The lower one comes first, and at the same height the left one. With centres (20, 80) and (90,
  // 50) the first stands after the second; with (90, 50) and (20, 50) it does so because of x.
  return std::abs(higher) < kSameHeight ? a.Center().x > b.Center().x : higher > 0;
}

}  // namespace

// Members are held weakly and may be gone by now; those are left out. The returned pointers keep
// the others alive while the caller goes through them.
std::vector<HandlePtr> CJXQPDF_MixedEditHandle::GetMembers() const {
  std::vector<HandlePtr> present;
  present.reserve(members_.size());
  for (const auto& member : members_) {
    if (HandlePtr handle = member.lock()) present.push_back(std::move(handle));
  }
  return present;
}

// The index counts living members, so it can mean another handle once one before it is gone. The
// result is not kept alive by the selection.
CJXQPDF_EditHandle* CJXQPDF_MixedEditHandle::MemberAt(int index) const {
  const std::vector<HandlePtr> members = GetMembers();
  return index >= 0 && index < std::ssize(members) ? members[static_cast<size_t>(index)].get() : nullptr;
}

// Returns whether the handle is acceptable, which is not quite whether it was added: a mixed
// handle gives true but is not nested. Expired members are dropped from the end first, so that the
// last one can be locked for the page comparison.
bool CJXQPDF_MixedEditHandle::AddMember(CJXQPDF_EditHandle* handle) {
  if (!handle || !handle->IsValid()) return false;
  if (handle->IsMixedHandle()) return true;
  while (!members_.empty() && members_.back().expired()) members_.pop_back();
  // All members are to be on one page; comparing with the last one is enough as long as each has
  // passed this test.
  if (!members_.empty() && members_.back().lock()->page != handle->page) return false;
  SetFlagBits(handle->flags, editors::handle_flag::kActive);
  // The handle must be owned by a shared_ptr, or this yields an empty pointer that counts as
  // expired.
  members_.push_back(handle->weak_from_this());
  return true;
}

bool CJXQPDF_MixedEditHandle::RemoveMember(CJXQPDF_EditHandle* handle) {
  const auto member = std::ranges::find_if(members_, [&](const auto& each) { return IsSame(each, handle); });
  // The null test is needed even after a match, because the search for null finds an expired
  // member.
  if (!handle || member == members_.end()) return false;
  members_.erase(member);
  ClearFlagBits(handle->flags, editors::handle_flag::kActive);
  return true;
}

bool CJXQPDF_MixedEditHandle::ToggleMember(CJXQPDF_EditHandle* handle) {
  // Adding is tried only if nothing was removed. False means that the handle was no member and
  // could not become one either.
  return RemoveMember(handle) || AddMember(handle);
}

bool CJXQPDF_MixedEditHandle::HasMember(const CJXQPDF_EditHandle* handle) const {
  return handle && std::ranges::any_of(members_, [&](const auto& each) { return IsSame(each, handle); });
}

void CJXQPDF_MixedEditHandle::ClearMembers() {
  // The flags have to go first: once the list is cleared the members can no longer be reached from
  // here.
  for (const HandlePtr& member : GetMembers()) ClearFlagBits(member->flags, editors::handle_flag::kActive);
  members_.clear();
}

// Text handles of different kinds agree with each other, and so do image handles; the kind of the
// first member then stands for all. A text and an image give nothing, as does a selection without
// living members.
std::optional<editors::Kind> CJXQPDF_MixedEditHandle::GetCommonKind() const {
  const std::vector<HandlePtr> members = GetMembers();
  if (members.empty()) return {};
  const CJXQPDF_EditHandle& first = *members.front();
  const bool agree = std::ranges::all_of(members, [&](const HandlePtr& member) {
    return member->kind == first.kind || (member->IsTextHandle() && first.IsTextHandle()) ||
           (member->IsImageHandle() && first.IsImageHandle());
  });
  return agree ? std::optional(first.kind) : std::nullopt;
}

// This reorders the stored list too, so the indexes of MemberAt change with it.
std::vector<HandlePtr> CJXQPDF_MixedEditHandle::GetMembersByLayer() {
  SortMembersByLayer();
  return GetMembers();
}

void CJXQPDF_MixedEditHandle::SetMembersPage(CPDFSDK_ViewPage* new_page) {
  for (const HandlePtr& member : GetMembers()) member->SetPage(new_page);
}

void CJXQPDF_MixedEditHandle::MarkAllActive() {
  for (const HandlePtr& member : GetMembers()) SetFlagBits(member->flags, editors::handle_flag::kActive);
}

void CJXQPDF_MixedEditHandle::SortMembersByLayer() {
  std::vector<HandlePtr> members = GetMembers();
  // Members on the same layer keep their order. Writing the list back also drops the expired ones.
  std::ranges::stable_sort(members, {}, &CJXQPDF_EditHandle::layer);
  members_.assign(members.begin(), members.end());
}

// Overlapping neighbours keep their order, so this is no order that std::sort could use.
void CJXQPDF_MixedEditHandle::SortMembersByPosition() {
  struct Placed {
    HandlePtr handle;
    CJXQ_FloatRect rect;
  };
  std::vector<Placed> placed;
  for (HandlePtr& member : GetMembers()) {
    // The rects are computed once, before sorting, as they are compared many times. This one is
    // taken before the handle is moved from.
    const CJXQ_FloatRect rect = member->GetObjectRect();
    placed.push_back({std::move(member), rect});
  }
  // An insertion sort that compares direct neighbours only. Each member moves forward until the
  // one before it does not stand after it, so an overlapping neighbour stops it, even if others
  // further ahead would belong behind it.
  for (size_t i = 1; i < placed.size(); ++i) {
    for (size_t at = i; at > 0 && StandsAfter(placed[at - 1].rect, placed[at].rect); --at)
      std::swap(placed[at - 1], placed[at]);
  }
  members_.clear();
  for (const Placed& each : placed) members_.push_back(each.handle);
}

CJXQ_FloatRect CJXQPDF_MixedEditHandle::GetMembersRect() const {
  CJXQ_FloatRect rect;
  for (const HandlePtr& member : GetMembers()) {
    const CJXQ_FloatRect of_member = member->GetBoundingRect(/*with_owner=*/false);
    // The first rect is taken over as it is, so the empty starting rect at the origin does not
    // become part of the union.
    if (rect.IsEmpty()) {
      rect = of_member;
    } else {
      rect.Union(of_member);
    }
  }
  return rect;
}

// Puts back the selection's own state. The active flags of the members are not touched here;
// MarkAllActive sets them.
void CJXQPDF_MixedEditHandle::Restore(const Snapshot& snapshot) {
  page = snapshot.page;
  flags = snapshot.flags;
  layer = snapshot.layer;
  members_ = snapshot.members;
}

void CJXQPDF_MixedEditHandle::SetPage(CPDFSDK_ViewPage* new_page) {
  page = new_page;
  // The members follow to the new page, as AddMember compares their page with that of a new
  // handle.
  SetMembersPage(new_page);
}

CJXQ_FloatRect CJXQPDF_MixedEditHandle::GetObjectRect(bool) const { return GetMembersRect(); }
CJXQ_FloatRect CJXQPDF_MixedEditHandle::GetBoundingRect(bool) const { return GetMembersRect(); }

void CJXQPDF_MixedEditHandle::Reset() {
  page = nullptr;
  layer = 0;
  flags = 0;
  // Takes the active flag from the members as well, which clearing `flags` would not do.
  ClearMembers();
}

bool CJXQPDF_MixedEditHandle::IsEmpty() const {
  // True without members, and also when those still listed have all been destroyed.
  return std::ranges::all_of(members_, [](const auto& member) { return member.expired(); });
}
