#pragma once

// Axes and sides as values, so that what holds for rows and for columns is written once.

#include <array>
#include <cstddef>
#include <cstdint>

namespace base {

enum class Axis : uint8_t { X, Y };
enum class Side : uint8_t { Left, Bottom, Right, Top };

inline constexpr std::array kAxes{Axis::X, Axis::Y};
inline constexpr std::array kSides{Side::Left, Side::Bottom, Side::Right, Side::Top};

constexpr Axis Other(Axis axis) { return axis == Axis::X ? Axis::Y : Axis::X; }
constexpr Side Opposite(Side side) { return kSides[(static_cast<size_t>(side) + 2) % 4]; }

// The axis on which a side has its coordinate.
constexpr Axis AxisOf(Side side) { return side == Side::Left || side == Side::Right ? Axis::X : Axis::Y; }

// The sides with the smaller and the greater coordinate in user space, where y grows upwards.
constexpr Side LowSide(Axis axis) { return axis == Axis::X ? Side::Left : Side::Bottom; }
constexpr Side HighSide(Axis axis) { return Opposite(LowSide(axis)); }

// The member `left`, `bottom`, `right` or `top` of any kind of rectangle.
template <class Rect>
constexpr auto& EdgeOf(Rect& rect, Side side) {
  if (AxisOf(side) == Axis::X) return side == Side::Left ? rect.left : rect.right;
  return side == Side::Bottom ? rect.bottom : rect.top;
}

template <class T>
struct PerAxis {
  T x{}, y{};

  bool operator==(const PerAxis&) const = default;
  constexpr T& operator[](Axis axis) { return axis == Axis::X ? x : y; }
  constexpr const T& operator[](Axis axis) const { return axis == Axis::X ? x : y; }
};

template <class T>
struct PerSide {
  T left{}, bottom{}, right{}, top{};

  bool operator==(const PerSide&) const = default;
  constexpr T& operator[](Side side) { return EdgeOf(*this, side); }
  constexpr const T& operator[](Side side) const { return EdgeOf(*this, side); }
};

}  // namespace base
