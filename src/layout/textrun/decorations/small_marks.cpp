// Keeps marks that belong to single characters, such as drawn accents, from decorating the line.

#include <unordered_set>

#include "layout/elements/element_factory.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/textrun/decorations/decoration_steps.h"

namespace layout {
namespace {

// ---- Marks of single characters

// A candidate of one content element.
struct Piece {
  CJXQDFLR_StructureElement* block;
  CJXQDFLR_Rect box;
  CJXQDFLR_FloatRange along;
  // Pieces drawn by the same page object share this number, which is how the parts of one drawing
  // are brought together.
  int page_object;
  size_t place;  // among the candidates
  bool is_dot;
  bool is_taken = false;
};

// Finds the pieces beside a character without trying them all.
class PieceFinder {
 public:
  // Gathers the candidates that may be marks: decorations of a single content element with a valid
  // box. Typed underlines are left out.
  explicit PieceFinder(const DecoratedLine& line) : line_(line) {
    for (size_t i = 0; i < line.candidates.size(); ++i) {
      CJXQDFLR_StructureElement& block = *line.candidates[i];
      if (!block.Is(StructureType::kDecoration)) continue;
      const ElementList content = GetContentElementsDeep(block);
      const bool is_typed =
          HasCode(block, attr::kDecoration, Decoration::kUnderline) && HasOnly(content, {ElementKind::kText});
      if (content.size() != 1 || is_typed) continue;
      const CJXQDFLR_Rect box = BoxOf(block, line.frame);
      if (box.IsInvalid()) continue;
      pieces_.push_back(
          {&block, box, line.Along(box), content[0]->GetPageObjectIndex(), i, box.IsDotLike(-1)});
    }
    // Collect searches by where a piece starts, so the order is needed there. The positions in
    // by_object_ are taken after the sort because they would not hold before it.
    std::ranges::stable_sort(pieces_, {}, [](const Piece& piece) { return piece.along.lo; });
    for (size_t i = 0; i < pieces_.size(); ++i) by_object_[pieces_[i].page_object].push_back(i);
  }

  bool IsEmpty() const { return pieces_.empty(); }

  // Takes those that belong to the character.
  void Collect(const CJXQDFLR_Rect& character, StructureList& found) {
    // A piece can belong to the character in three ways: by having no length and touching it, as
    // part of a drawing that lies within its box, or as one of a few thin dots. The last two are
    // decided after the loop, because they depend on several pieces together.
    constexpr float kMostOfPiece = 0.8f, kNearlyAll = 0.9f, kHalf = 0.5f;
    const CJXQDFLR_FloatRange extent = line_.Along(character);
    const float width = extent.Length(), height = line_.Across(character).Length();
    // Longer pieces can only belong to it as parts of a drawing, which are found by their page object.
    const float reach = std::max(kDefaultFontSize / 2, width / kMostOfPiece);
    std::map<int, size_t> drawings;  // of pieces in the character: up to which candidate
    std::vector<Piece*> thin;
    CJXQDFLR_RangeList thin_cover;
    auto piece = std::ranges::lower_bound(pieces_, extent.lo - reach, {},
                                          [](const Piece& other) { return other.along.lo; });
    // A piece counted as within the character is shorter than its width divided by 0.8. For a
    // width of 8 that is 10, so looking back by the reach misses no such piece. Beyond the
    // character's end the sorted order lets the loop stop.
    for (; piece != pieces_.end() && piece->along.lo <= extent.hi; ++piece) {
      if (piece->is_taken) continue;
      // Without a length there is no share to compare, so touching is enough.
      if (piece->along.Length() <= 0) {
        if (extent.Intersects(piece->along)) Take(*piece, found);
        continue;
      }
      const CJXQDFLR_FloatRange common = extent.Intersection(piece->along);
      if (!common.HasLength()) continue;
      // The piece has to lie nearly whole in the character's box and be shorter along the line
      // than the character, so a rule as wide as the character is no mark by this test.
      if (character.NearlyContains(piece->box, kNearlyAll) && common.Length() < width &&
          common.Length() > kMostOfPiece * piece->along.Length()) {
        // A new entry starts at 0 and rises to the latest candidate of this page object that was
        // found in the character.
        size_t& last = drawings[piece->page_object];
        last = std::max(last, piece->place);
      } else if (line_.Across(piece->box).Length() < kHalf * height && piece->is_dot) {
        thin_cover.InsertRange(common);
        thin.push_back(&*piece);
      }
    }
    for (const auto& [page_object, last] : drawings) {
      std::vector<Piece*> drawing;
      CJXQDFLR_RangeList cover;
      // Takes in the object's pieces up to that candidate even where they lie outside the
      // character. The piece that set the limit is still free and passes, so the drawing is never
      // empty below.
      for (const size_t i : by_object_[page_object]) {
        if (pieces_[i].is_taken || pieces_[i].place > last) continue;
        drawing.push_back(&pieces_[i]);
        if (pieces_[i].is_dot) cover.InsertRange(extent.Intersection(pieces_[i].along));
      }
      // Several pieces make a mark at once. A single one must be a dot covering less than half of
      // the character: at a width of 10, a dot over 4 is a mark and one over 5 is not.
      const bool is_mark = drawing.size() > 1 || (drawing[0]->is_dot && cover.TotalLength() < kHalf * width);
      if (!is_mark) continue;
      for (Piece* part : drawing) Take(*part, found);
    }
    // The dots are judged by what they cover together. From half of the width on they may be a
    // dotted line, and all of them stay candidates.
    if (!(thin_cover.TotalLength() < kHalf * width)) return;
    for (Piece* part : thin) {
      // A dot may have been taken just above as part of a drawing.
      if (!part->is_taken) Take(*part, found);
    }
  }

 private:
  void Take(Piece& piece, StructureList& found) {
    // Pieces are flagged and not erased, which keeps the positions in by_object_ right and stops
    // the next character from taking them again.
    piece.is_taken = true;
    found.push_back(piece.block);
  }

  const DecoratedLine& line_;
  std::vector<Piece> pieces_;  // along the line
  // Positions in pieces_ for each page object, in ascending order.
  std::map<int, std::vector<size_t>> by_object_;
};

// ---- Typed underlines that are none

bool IsTypedWithDots(const CJXQDFLR_ContentElement* element) {
  // The element must be a text. One without characters passes too.
  const std::vector<MeasuredChar> characters = MeasuredChars(*AsTextElement(element));
  return std::ranges::all_of(characters, [](const auto& c) { return IsDotLeaderChar(c.code_point); });
}

bool IsLinkBlock(const CJXQDFLR_StructureElement& element) {
  if (!element.Is(StructureType::kAnnotation)) return false;
  const ElementList content = GetContentElementsDeep(element);
  return std::ranges::all_of(
      content, [](const auto* item) { return item->IsAnnotation() && IsLinkAnnotationItself(*item); });
}

// True when an underline cut from the text should go back to it: when it is not typed as one, when
// it is made of dots and meets a link, or when it is made of something else and has no run near
// it.
bool IsNoUnderline(const CJXQDFLR_StructureElement& cut, std::span<const CJXQDFLR_Rect> runs,
                   const DecoratedLine& line) {
  const ElementList content = GetContentElementsDeep(cut);
  if (!HasCode(cut, attr::kDecoration, Decoration::kUnderline) || content.empty() || !content[0]->IsText())
    return true;
  const CJXQDFLR_Rect box = BoxOf(cut, line.frame);
  if (IsTypedWithDots(content[0])) {
    return std::ranges::any_of(line.candidates, [&](const CJXQDFLR_StructureElement* other) {
      return IsLinkBlock(*other) && BoxOf(*other, line.frame).Meets(box);
    });
  }
  return !FindRunsNearRect(runs, box, line.frame).HasLength();
}

}  // namespace

// Moves the marks of single characters out of the line's candidates and returns them, leaving the
// runs as they are.
StructureList CollectDecorationsForLines(const StructureList& runs, DecoratedLine& line) {
  StructureList found;
  PieceFinder pieces(line);
  if (pieces.IsEmpty()) return found;
  for (const CJXQDFLR_StructureElement* run : runs) {
    if (!run->Is(StructureType::kSpan)) continue;
    ForEachContentElement(*run, [&](const CJXQDFLR_ContentElement& element) {
      const auto* text = AsTextElement(&element);
      if (!text) return;
      const auto [begin, end] = text->GetCharIntRange();
      for (int i = begin; i < end; ++i) {
        const CJXQDFLR_Rect box = line.CharBox(*text, i);
        // Characters without an area, which leave nothing to compare with, are passed over.
        if (box.HasArea()) pieces.Collect(box, found);
      }
    });
  }
  PruneDetachedChildren(found, line.candidates);
  return found;
}

void ReturnCutCandidatesToRuns(const StructureList& cut, StructureList& runs, DecoratedLine& line) {
  if (cut.empty() || runs.empty()) return;
  // The runs are sorted in a copy, so the caller's list keeps its order and just grows at the end.
  StructureList sorted = runs;
  line.Sort(sorted);
  std::vector<CJXQDFLR_Rect> boxes;
  for (const CJXQDFLR_StructureElement* run : sorted) boxes.push_back(BoxOf(*run, line.frame));
  StructureList returned;
  // Decides on all underlines before moving one, because the test looks at the candidates and
  // should see the same ones each time.
  for (CJXQDFLR_StructureElement* underline : cut) {
    if (IsNoUnderline(*underline, boxes, line)) returned.push_back(underline);
  }
  for (CJXQDFLR_StructureElement* underline : returned) {
    // What is not among the candidates is not turned into a run.
    if (std::erase(line.candidates, underline) == 0) continue;
    underline->RemoveAttr(attr::kDecoration);
    underline->RemoveAttr(attr::kUnderlineValues);
    underline->SetType(StructureType::kSpan);
    runs.push_back(underline);
  }
}

bool CheckCandidateLoad(const StructureList& runs, const DecoratedLine& line) {
  constexpr size_t kFew = 100;
  constexpr float kMost = 0.75f, kMargin = 0.1f;
  // Up to 100 candidates pass, and so do more if they are at most three quarters of the children.
  // With 120 candidates, 160 children pass at once, while 150 give a limit of 112.5 and lead to
  // the closer look.
  if (line.candidates.size() <= kFew || line.candidates.size() <= kMost * line.children.size()) return true;
  // A tenth comes off at both ends, 0 to 10 becoming 1 to 9, so that mere contact at the edges
  // does not count as meeting.
  const auto shrunk_extent = [&](const CJXQDFLR_StructureElement* element) {
    const CJXQDFLR_FloatRange extent = line.Along(BoxOf(*element, line.frame));
    return extent.Deflate(kMargin * extent.Length(), kMargin * extent.Length());
  };
  CJXQDFLR_RangeList bands;
  for (const CJXQDFLR_StructureElement* candidate : line.candidates)
    bands.InsertRange(shrunk_extent(candidate));
  // One run that meets a candidate is enough to pass, and so is a run without a valid extent.
  return std::ranges::any_of(runs, [&](const CJXQDFLR_StructureElement* run) {
    const CJXQDFLR_FloatRange extent = shrunk_extent(run);
    if (!extent.IsValid()) return true;
    const std::span<const CJXQDFLR_FloatRange> stored = bands.Stored();
    // The first band that ends at or after the run's start is the one to test: those before it end
    // too early, and if it starts behind the run, so do the later ones.
    const auto band = std::ranges::lower_bound(stored, extent.lo, {}, &CJXQDFLR_FloatRange::hi);
    return band != stored.end() && band->lo <= extent.hi;
  });
}

// Takes the removed elements out of the list and out of the children of those listed, one level
// down. What is left without children is retired.
void PruneDetachedChildren(const StructureList& removed, StructureList& elements) {
  const std::unordered_set<const CJXQDFLR_StructureElement*> gone(removed.begin(), removed.end());
  std::erase_if(elements, [&](CJXQDFLR_StructureElement* element) {
    if (gone.contains(element)) return true;
    if (element->IsLeaf()) return false;
    StructureList left(Children(*element).begin(), Children(*element).end());
    const size_t count = left.size();
    std::erase_if(left, [&](const CJXQDFLR_StructureElement* child) { return gone.contains(child); });
    // An element that had no children to begin with does not stop here and is retired below.
    if (left.size() == count && count > 0) return false;
    TakeChildren(*element);
    if (left.empty()) {
      Retire(*element);
      return true;
    }
    // A single child left is folded into its parent, which keeps its own type and takes over the
    // child's contents, their kind and orientation.
    CJXQDFLR_StructureElement& only = *left[0];
    CJXQDFLR_StructureContents& contents = element->GetContents();
    if (left.size() > 1) {
      StoreChildren(*element, std::move(left));
    } else if (only.IsLeaf()) {
      contents.SetChildren(TakeContentElements(only), only.GetContentsKind(), only.GetOrientation());
      Retire(only);
    } else {
      contents.SetStructureChildren(TakeChildren(only), only.GetContentsKind(), only.GetOrientation());
      Retire(only);
    }
    return false;
  });
}

}  // namespace layout
