// From a point to a character, and from one character to another.

#include <algorithm>
#include <cmath>
#include <span>

#include "base/ascii.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/text_page.h"

using pdf::StepDirection;

namespace {

using Records = std::span<const PageCharRecord>;

// The search starts from this distance, so a hit has to be nearer to count.
constexpr float kFarthestHit = 10000;
constexpr float kPointBoxMargin = 0.001f;

bool Holds(Records records, int index) { return index >= 0 && index < std::ssize(records); }

float DistanceToEdges(float value, float low, float high) {
  return std::min(std::abs(value - low), std::abs(value - high));
}

// A generated blank is a place to stop at, a generated line break is not.
bool IsSteppedOver(const PageCharRecord& record) {
  return record.IsGenerated() ? record.unicode == u'\r' || record.unicode == u'\n' : record.item_marker != 0;
}

int StepSideways(Records records, int index, int step) {
  // Steps at least once and may leave the records; StepCharIndex turns an index outside into its
  // result codes.
  do index += step;
  while (Holds(records, index) && IsSteppedOver(records[index]));
  return index;
}

CJXQ_FloatRect NonEmptyBox(const PageCharRecord& record) {
  CJXQ_FloatRect box = record.box;
  if (box.IsEmpty()) box.Inflate(kPointBoxMargin, kPointBoxMargin);
  return box;
}

bool IsOnOtherLine(const PageCharRecord& a, const PageCharRecord& b) {
  // With heights of 10 and 4, baselines more than 5 apart are different lines.
  return std::abs(a.origin.y - b.origin.y) > std::max(a.box.Height(), b.box.Height()) / 2;
}

// The character of the next line that lies nearest above or below. Lines are told by their baselines: the
// outlines of a comma and a letter hardly overlap.
int StepToLine(Records records, int index, int step) {
  const PageCharRecord& from = records[index];
  // Generated characters neither begin the next line nor end it.
  const auto marks_a_line = [&](int i) { return !records[i].IsGenerated(); };
  do index += step;
  while (Holds(records, index) && !(marks_a_line(index) && IsOnOtherLine(records[index], from)));
  if (!Holds(records, index)) return index;

  const PageCharRecord& first = records[index];
  const auto offset = [&](int i) { return std::abs(records[i].origin.x - from.origin.x); };
  int nearest = index;
  for (; Holds(records, index); index += step) {
    // A raised figure has another baseline, but stays in the line if its box overlaps that of the
    // line's first character enough.
    const bool shares_line =
        !IsOnOtherLine(records[index], first) ||
        NonEmptyBox(records[index]).VerticalOverlapAtLeast(NonEmptyBox(first), pdf::kCoveringOverlap);
    if (!shares_line && marks_a_line(index)) break;
    // Ties keep the one met first, which is the later character when stepping up.
    if (shares_line && !IsSteppedOver(records[index]) && offset(index) < offset(nearest)) nearest = index;
  }
  return nearest;
}

}  // namespace

int CJXQPDF_TextPage::HitTestChar(float x, float y, float x_tolerance, float y_tolerance) const {
  if (!HasRecords()) return pdf::kNotAvailable;
  int nearest = pdf::kNoIndex;
  float least_distance = kFarthestHit;
  for (int i = 0; i < CountRecords(); ++i) {
    const CJXQ_FloatRect& box = chars_.records[i].box;
    // The first box that holds the point wins, so tolerances matter only where none does.
    if (box.ContainsPoint(x, y)) return i;
    CJXQ_FloatRect reach = box;
    reach.Inflate(std::max(x_tolerance, 0.0f), std::max(y_tolerance, 0.0f));
    if (!reach.ContainsPoint(x, y)) continue;
    // A point 3 from the nearer side and 2 above the box is 5 away: the side counts even if the
    // point lies between both.
    const float distance = DistanceToEdges(x, box.left, box.right) + DistanceToEdges(y, box.bottom, box.top);
    if (distance < least_distance) {
      least_distance = distance;
      nearest = i;
    }
  }
  return nearest;
}

int CJXQPDF_TextPage::StepCharIndex(int index, StepDirection direction) const {
  if (!HasRecords()) return pdf::kNotAvailable;
  const int step = direction == StepDirection::Left || direction == StepDirection::Up ? -1 : 1;
  // Lets -1 and the count stand for the places before and after the text, so that Right from -1
  // finds the first character.
  index = std::clamp(index, -1, CountRecords());
  if (direction == StepDirection::Left || direction == StepDirection::Right) {
    index = StepSideways(chars_.records, index, step);
  } else if (RecordAt(index)) {
    // Up and down need a record to start from; without one the index stays outside and becomes a
    // result code.
    index = StepToLine(chars_.records, index, step);
  }
  return index < 0 ? pdf::kNoIndex : index >= CountRecords() ? pdf::kBeyondTheEnd : index;
}

int CJXQPDF_TextPage::GetAsciiWordEdge(int index, StepDirection direction) const {
  if (!RecordAt(index)) return pdf::kNoIndex;
  const auto is_letter = [this](int i) { return RecordAt(i) && base::IsAsciiLetter(RecordAt(i)->unicode); };
  if (direction == StepDirection::Right) {
    while (is_letter(index)) ++index;
    // This may be the count of records, one behind the last, where RecordAt is null and ends the
    // loop.
    return index;
  }
  if (direction != StepDirection::Left) return pdf::kNoIndex;
  if (is_letter(index)) {
    do --index;
    while (index > 0 && is_letter(index));
  }
  return index;
}
