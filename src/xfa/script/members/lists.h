#pragma once

// All members that scripts find at the objects of a form, by the kinds of objects that have them.

#include <span>

#include "xfa/script/members/member.h"

namespace xfa {

struct ElementMembers {
  std::span<const XfaElement> elements;  // which have these
  std::span<const Member> members;
};

// Members of one element hide those of its class. In the lists that follow, the first one of a name counts.
std::span<const ElementMembers> GetInstanceMembers();
std::span<const ElementMembers> GetEventMembers();
std::span<const ElementMembers> GetChoiceMembers();
std::span<const ElementMembers> GetValueMembers();
std::span<const ElementMembers> GetPacketMembers();

// ---- Classes, from the general to the special ----
std::span<const Member> GetObjectMembers();
std::span<const Member> GetListMembers();       // any list
std::span<const Member> GetNamedListMembers();  // a list of nodes
std::span<const Member> GetTreeMembers();
std::span<const Member> GetNodeMembers();
std::span<const Member> GetFragmentMembers();  // more of each node
std::span<const Member> GetContainerMembers();
std::span<const Member> GetModelMembers();
std::span<const Member> GetTextNodeMembers();

// An attribute as XML knows it. Null when scripts do not see it at this element.
const Member* FindAttributeMember(XfaElement element, CJXQ_WideView name);

}  // namespace xfa
