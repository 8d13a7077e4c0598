#pragma once

// What scripts reach as "xfa.host", "xfa.layout", "xfa.event" …: objects without nodes.

#include <span>

#include "xfa/script/members/lists.h"

namespace xfa {

std::span<const ElementMembers> GetHostMembers();
std::span<const ElementMembers> GetLayoutMembers();
std::span<const ElementMembers> GetEventModelMembers();  // also those that do nothing
std::span<const ElementMembers> GetSignatureMembers();

}  // namespace xfa
