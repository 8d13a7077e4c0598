#include "layout/generators/text/marks/decoration_pass.h"

#include <limits>

#include "layout/elements/layers/element_groups.h"
#include "layout/generators/text/line_merging.h"
#include "layout/generators/text/marks/mark_types.h"

namespace layout {
namespace {

constexpr float kBeyondAll = std::numeric_limits<float>::infinity();

// A line with its neighbours.
class LinePlace {
 public:
  LinePlace(std::vector<CJXQDFLR_TextLine>& lines, size_t index) : line_(lines[index]) {
    const CJXQDFLR_Rect& box = line_.text_box();
    const float near = 2 * box.Height();
    reach_ = {-kBeyondAll, kBeyondAll};
    if (index > 0) {
      above_ = lines[index - 1].text_box();
      full_above_ = lines[index - 1].full_box();
      if (!full_above_.IsEmpty()) reach_.hi = std::max(box.top + near, full_above_.bottom);
    }
    if (index + 1 < lines.size()) {
      below_ = lines[index + 1].text_box();
      full_below_ = lines[index + 1].full_box();
      if (!full_below_.IsEmpty()) reach_.lo = std::min(box.bottom - near, full_below_.top);
    }
  }

  // False for marks so far away that other lines are nearer.
  bool Reaches(const CJXQDFLR_Rect& mark) const { return mark.bottom <= reach_.hi && mark.top >= reach_.lo; }
  CJXQDFLR_TextLine& line() const { return line_; }
  Place PlaceOf(const CJXQDFLR_Rect& mark, Edition edition) const {
    return {mark,
            line_.text_box(),
            above_,
            below_,
            full_above_,
            full_below_,
            line_.GetReadingRanges(),
            line_.is_large_initial,
            edition};
  }

 private:
  CJXQDFLR_TextLine& line_;
  CJXQDFLR_Rect above_, below_, full_above_, full_below_;
  CJXQDFLR_FloatRange reach_;
};

std::vector<LinePlace> PlacesOfLines(std::vector<CJXQDFLR_TextSection>& sections) {
  std::vector<LinePlace> places;
  for (CJXQDFLR_TextSection& section : sections) {
    for (size_t i = 0; i < section.lines.size(); ++i) {
      if (section.lines[i].text_box().HasArea()) places.emplace_back(section.lines, i);
    }
  }
  return places;
}

// The first line that takes the mark; null when it must stand alone.
CJXQDFLR_TextLine* FindLineFor(ElementSpan mark, MarkKind kind, std::span<const LinePlace> places) {
  for (const LinePlace& place : places) {
    const ReadingFrame& frame = place.line().frame();
    const CJXQDFLR_Rect box = frame.Turn(BoxOf(mark, frame));
    if (box.IsEmpty() || !place.Reaches(box)) continue;
    const Place at = place.PlaceOf(box, mark.front()->GetVersion());
    for (const MarkType& type : MarkTypesOf(kind)) {
      if (type.recognize(at)) return type.gets_own_line ? nullptr : &place.line();
    }
  }
  return nullptr;
}

// Returns the lines of those that stand alone.
std::vector<CJXQDFLR_TextLine> AttachKindElements(std::vector<CJXQDFLR_TextSection>& sections,
                                                  const std::map<MarkKind, ElementList>& signs) {
  const std::vector<LinePlace> places = PlacesOfLines(sections);
  std::vector<CJXQDFLR_TextLine> new_lines;
  for (const auto& [kind, elements] : signs) {
    for (CJXQDFLR_ContentElement* element : elements) {
      if (CJXQDFLR_TextLine* line = FindLineFor({&element, 1}, kind, places)) {
        line->AttachDecoration(static_cast<int>(kind), {element});
      } else {
        new_lines.emplace_back(sections.front().frame).AddElement(*element);
      }
    }
  }
  return new_lines;
}

void ClassifyCandidates(std::vector<CJXQDFLR_TextSection>& sections, MarkKind kind,
                        std::vector<Mark>& marks) {
  std::erase_if(marks, [&](const Mark& mark) {
    CJXQDFLR_TextLine* const line = FindLineFor(mark.elements, kind, PlacesOfLines(sections));
    if (line) line->AddElements(mark.elements);
    return line != nullptr;
  });
}

}  // namespace

void AttachAnnotationGroups(std::vector<AnnotationText>& texts, MarkLists& marks) {
  constexpr float kInside = 0.9f;
  const auto boxes = marks.find(MarkKind::kBoxed);
  if (boxes == marks.end()) return;
  for (AnnotationText& text : texts) {
    const CJXQDFLR_Rect text_box = BoxOf(text.elements);
    const CJXQDFLR_IntRangeSet painted = CollectElementIndexRanges(text.elements);
    std::erase_if(boxes->second, [&](const Mark& box) {
      CJXQDFLR_IntRangeSet together = painted;
      together.AddAll(CollectElementIndexRanges(box.elements));
      if (together.Count() > painted.Count() || !BoxOf(box.elements).NearlyContains(text_box, kInside))
        return false;
      text.elements.insert(text.elements.end(), box.elements.begin(), box.elements.end());
      return true;
    });
  }
  if (boxes->second.empty()) marks.erase(boxes);
}

void RunDecorationPass(std::vector<CJXQDFLR_TextSection>& sections, SectionContent& content,
                       MarkLists& marks) {
  constexpr size_t kMostNewLines = 100;
  if (sections.empty()) return;
  std::vector<CJXQDFLR_TextLine> new_lines = AttachKindElements(sections, content.signs);
  content.signs.clear();
  for (auto& [kind, list] : marks) ClassifyCandidates(sections, kind, list);
  std::erase_if(marks, [](const auto& entry) { return entry.second.empty(); });

  if (new_lines.size() > kMostNewLines) {
    for (CJXQDFLR_TextLine& line : new_lines)
      std::ranges::copy(line.TakeElements(), std::back_inserter(content.others));
  } else {
    MergeOverlappingLines(new_lines);
    std::ranges::move(new_lines, std::back_inserter(sections.front().lines));
  }
}

}  // namespace layout
