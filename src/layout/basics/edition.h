#pragma once

// The engine has a full and a lite edition. They are one program with small differences, so the edition is a
// value: the recognition context holds it, and a function without context or element takes it last.

#include <cstdint>

namespace layout {

enum class Edition : uint8_t { Lite = 8, Full = 11 };

inline constexpr Edition kEditions[] = {Edition::Full, Edition::Lite};

// A value on which the editions differ. It stands beside the only code that reads it.
template <class T>
struct PerEdition {
  T full, lite;

  constexpr const T& operator[](Edition edition) const { return edition == Edition::Lite ? lite : full; }
};

// Which editions have a row of a list of rules or passes.
using Editions = PerEdition<bool>;
inline constexpr Editions kBothEditions{.full = true, .lite = true};
inline constexpr Editions kFullOnly{.full = true, .lite = false};
inline constexpr Editions kLiteOnly{.full = false, .lite = true};

}  // namespace layout

namespace JXQDFLR_11 = layout;
namespace JXQDFLR_LT = layout;
