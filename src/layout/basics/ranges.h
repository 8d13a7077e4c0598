#pragma once

// One-dimensional extents: of coordinates (closed) and of indices or pixels (half open).
//
// A range is *null* when both ends are missing, *empty* when it is null or inverted, and *valid* when it has
// both ends in order. A point is valid. A range that lacks one end is neither empty nor valid.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace layout {

// What marks a missing coordinate. Every comparison with it is false, and the rules count on that.
inline constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
inline constexpr int kNoIndex = std::numeric_limits<int>::max();

// Coordinates that differ by less are the same.
inline constexpr float kEpsilon = 1e-6f;

inline bool FloatNearlyEqual(float a, float b, float tolerance = kEpsilon) {
  return std::fabs(a - b) < tolerance;
}

// Returns how many times the larger size holds the smaller; 1e10 when one of them is next to nothing.
inline float FloatRatioMaxOverMin(float a, float b) {
  return a < 0.0001f || b < 0.0001f ? 1e10f : std::max(a, b) / std::min(a, b);
}

struct CJXQDFLR_FloatRange {
  using Value = float;

  float lo = kNaN, hi = kNaN;

  // The sliver that stands for one value among ranges.
  static constexpr CJXQDFLR_FloatRange At(float value) { return {value, value + kEpsilon}; }

  bool operator==(const CJXQDFLR_FloatRange&) const = default;  // a null range equals nothing

  constexpr float Low() const { return lo; }
  constexpr float High() const { return hi; }
  constexpr float Length() const { return hi - lo; }
  constexpr float Center() const { return (lo + hi) * 0.5f; }

  bool IsNull() const { return std::isnan(lo) && std::isnan(hi); }
  bool IsEmpty() const { return lo > hi || IsNull(); }
  constexpr bool IsValid() const { return lo <= hi; }
  constexpr bool HasLength() const { return lo < hi; }

  // Orders by the low end, then by the high end. With its tolerance this is no strict weak order: sort with
  // std::stable_sort, and only valid ranges.
  bool Less(const CJXQDFLR_FloatRange& other) const {
    if (IsEmpty() || other.IsEmpty()) return false;
    return FloatNearlyEqual(lo, other.lo) ? hi < other.hi - kEpsilon : lo <= other.lo;
  }
  // Returns whether their ends are. All ranges that are not valid are alike.
  bool NearlyEqual(const CJXQDFLR_FloatRange& other) const {
    if (!IsValid() || !other.IsValid()) return IsValid() == other.IsValid();
    return FloatNearlyEqual(lo, other.lo) && FloatNearlyEqual(hi, other.hi);
  }

  constexpr bool Contains(const CJXQDFLR_FloatRange& other) const {
    return other.IsValid() && lo <= other.lo && other.hi <= hi;
  }
  // The high end itself counts only from 32 up, where single precision swallows the sliver.
  constexpr bool ContainsValue(float value) const { return Contains(At(value)); }
  // Ranges that only touch do not intersect, unless one of them is a point.
  constexpr bool Intersects(const CJXQDFLR_FloatRange& other) const {
    const CJXQDFLR_FloatRange common = Intersection(other);
    return common.HasLength() || (common.IsValid() && !(HasLength() && other.HasLength()));
  }

  // The result is inverted when the two are apart: its length is then minus their distance.
  [[nodiscard]] constexpr CJXQDFLR_FloatRange Intersection(const CJXQDFLR_FloatRange& other) const {
    if (!IsValid() || !other.IsValid()) return {};
    return {std::max(lo, other.lo), std::min(hi, other.hi)};
  }
  constexpr void Intersect(const CJXQDFLR_FloatRange& other) { *this = Intersection(other); }

  void Union(const CJXQDFLR_FloatRange& other) {
    if (other.IsEmpty()) return;
    *this =
        IsEmpty() ? other : CJXQDFLR_FloatRange{other.lo > lo ? lo : other.lo, hi > other.hi ? hi : other.hi};
  }
  [[nodiscard]] CJXQDFLR_FloatRange United(const CJXQDFLR_FloatRange& other) const {
    CJXQDFLR_FloatRange both = *this;
    both.Union(other);
    return both;
  }
  void AddValue(float value) { Union(At(value)); }

  // Returns the range shrunk at both ends, at most to a point.
  [[nodiscard]] CJXQDFLR_FloatRange Deflate(float at_low, float at_high) const {
    if (std::isnan(lo) || std::isnan(hi)) return *this;
    const CJXQDFLR_FloatRange shrunk{lo + at_low, hi - at_high};
    return shrunk.lo > shrunk.hi ? CJXQDFLR_FloatRange{shrunk.Center(), shrunk.Center()} : shrunk;
  }
  void DeflateInPlace(float at_low, float at_high) { *this = Deflate(at_low, at_high); }
  [[nodiscard]] CJXQDFLR_FloatRange Inflated(float at_low, float at_high) const {
    return Deflate(-at_low, -at_high);
  }

  // The middle part that reaches up to `fraction` of the length: 0.55 (or 0.45) gives the middle tenth.
  [[nodiscard]] constexpr CJXQDFLR_FloatRange Subrange(float fraction) const {
    if (!HasLength() || fraction < 0 || fraction > 1) return {};
    const float reach = fraction >= 0.5f ? fraction : 1 - fraction;
    return {hi * (1 - reach) + lo * reach, hi * reach + lo * (1 - reach)};
  }
};

struct CJXQDFLR_IntRange {
  using Value = int;

  int begin = kNoIndex, end = kNoIndex;

  static constexpr CJXQDFLR_IntRange At(int index) {
    return {index, index == kNoIndex ? kNoIndex : index + 1};
  }

  bool operator==(const CJXQDFLR_IntRange&) const = default;

  constexpr int Low() const { return begin; }
  constexpr int High() const { return end; }
  constexpr int Length() const { return static_cast<int>(int64_t{end} - begin); }

  constexpr bool IsNull() const { return begin == kNoIndex && end == kNoIndex; }
  constexpr bool IsEmpty() const { return begin == kNoIndex ? end == kNoIndex : end < begin; }
  constexpr bool IsValid() const { return end != kNoIndex && begin <= end; }
  constexpr bool HasLength() const { return end != kNoIndex && begin < end; }

  // Returns false when either is empty, hence no strict weak order among ranges that may be.
  constexpr bool Less(const CJXQDFLR_IntRange& other) const {
    if (IsEmpty() || other.IsEmpty()) return false;
    return begin != other.begin ? begin < other.begin : end < other.end;
  }
  constexpr bool Equals(const CJXQDFLR_IntRange& other) const {
    return *this == other || (IsEmpty() && other.IsEmpty());
  }

  constexpr bool Contains(const CJXQDFLR_IntRange& other) const {
    return !IsEmpty() && !other.IsEmpty() && begin <= other.begin && other.end <= end;
  }
  constexpr bool ContainsValue(int index) const { return Contains(At(index)); }
  // Returns whether the two share an index.
  constexpr bool Intersects(const CJXQDFLR_IntRange& other) const { return Intersection(other).HasLength(); }

  // The result is inverted when the two are apart.
  [[nodiscard]] constexpr CJXQDFLR_IntRange Intersection(const CJXQDFLR_IntRange& other) const {
    if (!IsValid() || !other.IsValid()) return {};
    return {std::max(begin, other.begin), std::min(end, other.end)};
  }
  constexpr void Union(const CJXQDFLR_IntRange& other) {
    if (other.IsEmpty()) return;
    *this = IsEmpty() ? other : CJXQDFLR_IntRange{std::min(begin, other.begin), std::max(end, other.end)};
  }
  constexpr void AddIndex(int index) { Union(At(index)); }
};

}  // namespace layout
