#pragma once

#include <cstdint>
#include <string_view>

// The runtime's name of a built-in function, which scripts may write in any case; empty if it is none.
std::u16string_view MatchBuiltInFunction(std::u16string_view name);

// Returns which arguments a method of the form's objects takes as objects rather than as their values: one
// bit each, the first argument in the lowest.
uint32_t ObjectArgumentMask(std::u16string_view method);
