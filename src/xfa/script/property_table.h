#pragma once

// Which names scripts may use at an object: those of its element, then its attributes, then those of all
// objects of its kind.

#include "xfa/script/members/member.h"

namespace xfa {

// A method or a property. Null if there is none of that name.
const Member* FindScriptMember(XfaElement element, CJXQ_WideView name);

}  // namespace xfa

// A property.
const xfa::Member* XfaFindScriptAttribute(XfaElement element, CJXQ_WideView name);
