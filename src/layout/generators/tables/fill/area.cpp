/*
 * Answers questions about a box of the picture, such as its lines, parts and text, and reuses an
 * answer until the border data change. Most methods ask Fresh for the set of answers that fits the
 * current edit count, and Keep measures only what that set still lacks. Strokes is worked out anew
 * on each call.
 */
#include "layout/generators/tables/fill/area.h"

namespace layout {

struct Area::Measured {
  int edits;
  PerAxis<std::optional<std::vector<int>>> lines;
  PerAxis<std::optional<std::vector<Area>>> parts;
  PerAxis<std::optional<CJXQDFLR_RangeList>> content;
  std::optional<TextRows> text, content_rows;
  std::optional<std::optional<CharSize>> characters;
  std::optional<bool> is_empty;
};

struct Area::Answers {
  // What was measured before a line was added is still in use by those who have asked for it.
  std::vector<std::unique_ptr<Measured>> measured;
};

namespace {

template <class Value, class Measure>
const Value& Keep(std::optional<Value>& answer, Measure measure) {
  if (!answer) answer = measure();
  return *answer;
}

}  // namespace

Area::Area(const CJXQDFLR_BorderInfoData& lines, RowContent content, const PixelRect& box)
    : lines_(&lines), content_(std::move(content)), box_(box), answers_(std::make_shared<Answers>()) {}

// A new edit count starts a new set and leaves the old one alone, since methods such as Lines and
// Text hand out references into it. The sets are held by pointer, so they stay in place when the
// vector grows.
Area::Measured& Area::Fresh() const {
  auto& measured = answers_->measured;
  if (measured.empty() || measured.back()->edits != lines_->edits()) {
    measured.push_back(std::make_unique<Measured>());
    measured.back()->edits = lines_->edits();
  }
  return *measured.back();
}

const std::vector<int>& Area::Lines(Axis axis) const& {
  return Keep(Fresh().lines[axis], [&] { return CollectLinesInRect(*lines_, axis, box_); });
}

std::vector<Area> Area::Between(Axis axis) const {
  return Keep(Fresh().parts[axis], [&] {
    const std::vector<int>& positions = Lines(axis);
    std::vector<Area> parts;
    // Lines at 10, 40 and 70 give the parts 10 to 40 and 40 to 70; fewer than two lines give none.
    for (size_t i = 1; i < positions.size(); ++i)
      parts.push_back(Part(Other(axis), {positions[i - 1], positions[i]}));
    return parts;
  });
}

std::vector<Stroke> Area::Strokes(Axis axis) const {
  const CJXQDFLR_IntRange along = Span(axis), across = Span(Other(axis));
  std::vector<Stroke> strokes;
  const LineRuns& lines = lines_->GetLinePixelSet(axis);
  // Lines on the edges of the box don't count: between 10 and 40, of lines at 10, 25 and 40 only
  // 25 is taken.
  for (auto line = lines.upper_bound(across.begin); line != lines.end() && line->first < across.end; ++line) {
    Stroke stroke{line->first, {}};
    for (const CJXQDFLR_IntRange& run : line->second) {
      if (run.Intersects(along)) stroke.runs.Insert(run.Intersection(along));
    }
    if (!stroke.runs.IsEmpty()) strokes.push_back(std::move(stroke));
  }
  return strokes;
}

Area Area::Part(Axis axis, CJXQDFLR_IntRange span) const {
  return At(PixelRect::FromRanges(axis, span, Span(Other(axis))));
}
Area Area::Before(Axis line_axis, int position) const {
  const Axis axis = Other(line_axis);
  return Part(axis, {Span(axis).begin, position});
}
Area Area::After(Axis line_axis, int position) const {
  const Axis axis = Other(line_axis);
  return Part(axis, {position, Span(axis).end});
}

bool Area::IsEmpty() const {
  return Keep(Fresh().is_empty, [&] { return MeasureIsEmpty(*this); });
}
const CJXQDFLR_RangeList& Area::Content(Axis axis) const& {
  return Keep(Fresh().content[axis], [&] { return MeasureContent(*this, axis); });
}
const TextRows& Area::Text() const& {
  return Keep(Fresh().text, [&] { return MeasureTextRows(*this); });
}
const TextRows& Area::ContentRows() const& {
  return Keep(Fresh().content_rows, [&] { return MeasureContentRows(*this); });
}
// The outer optional tells whether this was measured, the inner one holds the result, so that an
// empty result is remembered too.
std::optional<CharSize> Area::Characters() const {
  return Keep(Fresh().characters, [&] { return MeasureCharacters(*this); });
}

}  // namespace layout
