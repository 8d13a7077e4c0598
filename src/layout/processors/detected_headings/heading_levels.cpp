// Which level has a heading? Those before it tell: one that looks like another, stands like it and is
// numbered like it has its level. The levels that no heading has yet lie between the others in size and
// indent.

#include <algorithm>
#include <array>
#include <cmath>

#include "layout/processors/detected_headings/heading_blocks.h"

namespace layout {
namespace {

using Heading = JXQDFLR_HeadingCandidate;

constexpr int kLevels = 6;

// From 100 for no difference down to 0.
float Likeness(float difference) { return 100 - 100 * std::tanh(0.1f * difference); }

class HeadingLevelAssigner {
 public:
  explicit HeadingLevelAssigner(const CJXQDFLR_OutlineData::LastHeadings& known) : slots_(known) {
    FillExpectedSizes();
  }

  const std::optional<Heading>& At(int level) const { return slots_[level]; }
  void Set(int level, const Heading& heading) {
    slots_[level] = heading;
    FillExpectedSizes();
  }

  int ChooseLevel(const Heading& heading) const {
    const int best = BestByLook(heading);
    if (!heading.numbering) return best;
    for (int level = 1; level <= kLevels; ++level) {
      if (const std::optional<int> found = LevelByNumbering(heading.numbering, level)) return *found;
    }
    // It is the first that is numbered so, and belongs below what is numbered in another way.
    const auto is_free = [this](int level) { return !slots_[level] || !slots_[level]->numbering; };
    if (is_free(best) || best == kLevels) return best;
    if (is_free(best + 1)) return best + 1;
    for (int level = best + 2; level <= kLevels; ++level) {
      if (!slots_[level]) return level;
    }
    return best;
  }

 private:
  int HighestTaken() const {
    for (int level = kLevels; level > 0; --level) {
      if (slots_[level]) return level;
    }
    return 0;
  }

  // Spreads the sizes of the levels that no heading has between those of their neighbours.
  void FillExpectedSizes() {
    float smallest = 9.8f, largest = 21.8f;
    int taken = 0;
    for (int level = 1; level <= kLevels; ++level) {
      if (!slots_[level]) continue;
      expected_[level] = slots_[level]->size;
      smallest = std::min(smallest, slots_[level]->size);
      largest = std::max(largest, slots_[level]->size);
      ++taken;
    }
    for (int first = 1; first <= kLevels; ++first) {
      if (slots_[first]) continue;
      int next = first;
      while (next <= kLevels && !slots_[next]) ++next;
      const float above = first > 1 ? slots_[first - 1]->size : largest;
      const float below = next <= kLevels ? slots_[next]->size : smallest;
      float top = std::max(above, below);
      float step = (top - std::min(above, below)) / static_cast<float>(next - first);
      if (step <= 0 && taken == 1) {
        step = 2;
        top += 2 * static_cast<float>(HighestTaken());
      }
      if (first == 1 && next > first + 1) {
        step *= static_cast<float>(next - first) / static_cast<float>(next - first - 1);
        top += step;
      }
      for (int level = first; level < next; ++level) {
        expected_[level] = top - step * static_cast<float>(level - first + 1);
      }
      first = next;
    }
  }

  int BestByLook(const Heading& heading) const {
    int best = 0;
    float best_score = 0;
    for (int level = 1; level <= kLevels; ++level) {
      const float score =
          0.3f * SizeScore(heading, level) + 0.3f * PlaceScore(heading, level) + 0.4f * OrderScore(level);
      if (score <= best_score) continue;
      best = level;
      best_score = score;
    }
    return best;
  }

  float SizeScore(const Heading& heading, int level) const {
    const float expected = expected_[level];
    const bool is_beyond =
        (level == 1 && heading.size > expected) || (level == kLevels && heading.size < expected);
    return is_beyond ? 100 : Likeness(std::fabs(heading.size - expected));
  }

  // Levels are rarely left out.
  float OrderScore(int level) const {
    if (level == 1 && !slots_[1]) return 100;
    constexpr float kScores[] = {90, 65, 30};
    const int skipped = std::max(0, level - HighestTaken() - 1);
    return skipped < 3 ? kScores[skipped] : 0;
  }

  float PlaceScore(const Heading& heading, int level) const {
    const float score = slots_[level] ? PlaceLike(heading, *slots_[level]) : PlaceBetween(heading, level);
    const bool is_title = heading.alignment == HeadingAlignment::kCentred && level == 1;
    return is_title ? std::min(score + 20, 100.0f) : score;
  }

  static float PlaceLike(const Heading& heading, const Heading& other) {
    using enum HeadingAlignment;
    switch (heading.alignment) {
      case kUnknown:
        return 0;
      case kCentred:
        return other.alignment == kCentred || other.alignment == kFlush ? 100 : 0;
      case kFlush:
        if (other.alignment == kCentred) return 100;
        break;
      case kEnd:
      case kIndented:
        if (other.alignment > kFlush && other.alignment != heading.alignment) return 0;
        break;
    }
    if (other.alignment == kUnknown) return 0;
    const float shift =
        std::min(std::fabs(heading.start - other.start), std::fabs(heading.indent - other.indent));
    return Likeness(shift / (std::min(heading.size, other.size) + kEpsilon));
  }

  // Lower levels are indented a little more.
  float PlaceBetween(const Heading& heading, int level) const {
    constexpr float kIndent = 1.5f;  // font sizes
    const auto is_aligned = [this](int other) {
      return slots_[other] && slots_[other]->alignment != HeadingAlignment::kCentred;
    };
    int above = level - 1, below = level + 1;
    while (above > 0 && !is_aligned(above)) --above;
    while (below <= kLevels && !is_aligned(below)) ++below;
    const Heading* upper = above > 0 ? &*slots_[above] : nullptr;
    const Heading* lower = below <= kLevels ? &*slots_[below] : nullptr;

    float size = heading.size, indent = 0;
    if (upper) size = std::min(size, upper->size);
    if (lower) size = std::min(size, lower->size);
    if (upper && lower) {
      indent = upper->indent + static_cast<float>(level - above) * (lower->indent - upper->indent) /
                                   static_cast<float>(below - above);
    } else if (upper) {
      indent = upper->indent + static_cast<float>(level - above) * kIndent * size;
    } else if (lower) {
      indent = lower->indent - static_cast<float>(below - level) * kIndent * size;
    }
    return Likeness(std::fabs(heading.indent - indent) / std::max(size, kEpsilon));
  }

  // By the heading that has a level, if it is numbered in the same way: "2.1" belongs below "1.".
  std::optional<int> LevelByNumbering(const ListLabelCode& own, int level) const {
    if (!slots_[level]) return {};
    const ListLabelCode& other = slots_[level]->numbering;
    if (!other || other.form != own.form || other.kind != own.kind) return {};
    if (own.form == LabelForm::kMultiLevel) return std::clamp(level + own.detail - other.detail, 1, kLevels);
    if (own.form == LabelForm::kOrdinal && own.detail != other.detail) return {};
    return level;
  }

  CJXQDFLR_OutlineData::LastHeadings slots_;  // the first stays empty
  std::array<float, kLevels + 1> expected_{};
};

}  // namespace

void AssignHeadingLevels(const std::vector<HeadingCandidate*>& headings, CJXQDFLR_OutlineData& outline) {
  HeadingLevelAssigner levels(outline.last_headings);
  for (HeadingCandidate* heading : headings) {
    const int level = levels.ChooseLevel(*heading);
    if (level <= 0) continue;
    heading->level = level;
    // How the level is numbered is remembered past a heading without a number.
    Heading remembered = *heading;
    if (!remembered.numbering && levels.At(level)) remembered.numbering = levels.At(level)->numbering;
    levels.Set(level, remembered);
    outline.last_headings[level] = std::move(remembered);
  }
}

}  // namespace layout
