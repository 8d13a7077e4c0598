/*
 * Turns the raised labels of a line into references to the notes with the same labels. PageNotes
 * maps the labels of the page's footnote blocks to their notes, and both public functions reach it
 * through NotesOf. IsFootnoteMark judges how far a part of the line is raised, FindIn looks for a
 * label in its text, and CutOutMark cuts that label out for MarkReference to tie to its note. The
 * blocks must have their sections, lists and paragraphs before the map is filled.
 */
#include "layout/processors/notes/footnotes.h"

#include <map>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/processors/notes/link_names.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsFootnoteBlock(const Element& element) {
  return element.Is(StructureType::kDecoration) && HasCode(element, attr::kDecoration, Decoration::kFootNote);
}

struct FoundNote {
  size_t begin, length;  // of the label, in the text of the mark
  Element* note;
  // Place of the label in the map's order, not on the page. FindIn also counts the labels it
  // passes over, so a note keeps its ordinal whatever text is searched.
  int ordinal;
};

// The notes of a page by their labels. Of equal labels the first counts.
class PageNotes {
 public:
  // Finds blocks right below the root or one level down in a group or column set, not deeper.
  // Without a root the map stays empty.
  explicit PageNotes(CJXQDFLR_RecognizeContext& context) {
    if (!context.result_root) return;
    for (const Element* child : Children(*context.result_root)) {
      if (IsFootnoteBlock(*child)) ReadBlock(*child);
      if (!child->Is(StructureType::kGroup) && !child->Is(StructureType::kColumnSet)) continue;
      for (const Element* block : Children(*child)) {
        if (IsFootnoteBlock(*block)) ReadBlock(*block);
      }
    }
  }

  bool IsEmpty() const { return notes_.empty(); }

  // The first label in the text that is not part of a longer number or word.
  std::optional<FoundNote> FindIn(std::u16string_view text) const {
    int ordinal = 0;
    for (const auto& [label, note] : notes_) {
      const size_t begin = text.find(label), end = begin + label.size();
      if (begin != text.npos) {
        // A neighbour of the same kind shows that the number or word goes on: label "3" is refused
        // in "23", but found in "word3" at begin 4 with length 1.
        const NumberingKind kind = ClassifyNumberingChar(label[0]);
        const bool goes_on = (begin > 0 && ClassifyNumberingChar(text[begin - 1]) == kind) ||
                             (end < text.size() && ClassifyNumberingChar(text[end]) == kind);
        if (!goes_on) return FoundNote{begin, label.size(), note, ordinal};
      }
      ++ordinal;
    }
    return std::nullopt;
  }
  // Looser than FindIn: with a note "3" the text "23" passes here and is turned down there.
  bool HasLabelIn(std::u16string_view text) const {
    return std::ranges::any_of(notes_,
                               [text](const auto& note) { return text.find(note.first) != text.npos; });
  }
  bool IsLabel(const CJXQ_WideString& text) const { return notes_.contains(text); }

 private:
  void ReadBlock(const Element& block) {
    for (const Element* section : Children(block)) {
      if (!section->Is(StructureType::kSection)) continue;
      for (Element* child : Children(*section)) {
        if (child->Is(StructureType::kList)) ReadList(*child);
        if (child->Is(StructureType::kParagraph)) ReadParagraph(*child);
      }
    }
  }
  void ReadList(const Element& list) {
    if (!MayNestBelow(list)) return;
    for (Element* item : Children(list)) {
      if (item->Is(StructureType::kList)) ReadList(*item);
      if (item->Is(StructureType::kListItem)) AddNote(*item, LabelOf(*item));
    }
  }
  // A paragraph is a note only if it begins with a star or the like.
  void ReadParagraph(Element& paragraph) {
    const CJXQ_WideString label = LabelOf(paragraph);
    // A paragraph "** text" has the label "**" and is kept under "*"; one that begins with "4" is
    // passed over.
    if (!label.empty() && IsOneOf(label[0], U"*＊∗⁎✱✲※✳❄")) AddNote(paragraph, label.Left(1));
  }
  static CJXQ_WideString LabelOf(const Element& note) {
    return Children(note).empty() ? CJXQ_WideString() : LeadingLabelOf(*Children(note)[0]);
  }
  void AddNote(Element& note, const CJXQ_WideString& label) {
    // An empty label would be found at the start of every text, and FindIn reads label[0].
    if (!label.empty()) notes_.try_emplace(label, &note);
  }

  std::map<CJXQ_WideString, Element*> notes_;
};

PageNotes& NotesOf(const Element& element) { return element.GetRecognizeContext().PerJob<PageNotes>(); }

// Whether it is raised like the mark of a note. What reads like one need not be raised as much.
bool IsFootnoteMark(const PageNotes& notes, const Element& element) {
  constexpr float kClearlyRaised = 0.25f, kRaised = 0.2f, kSlightlyRaised = 0.15f;  // of the line's height
  if (element.Is(StructureType::kLink) && !element.IsLeaf()) {
    return std::ranges::all_of(Children(element), [&](const Element* part) {
      return !part->Is(StructureType::kSpan) || !part->IsLeaf() || IsFootnoteMark(notes, *part);
    });
  }
  const float shift = element.GetAttr(attr::kBaselineShift), height = element.GetAttr(attr::kLineHeight);
  // Keeps out level and lowered text, and a height of zero, against which any shift would count as
  // clearly raised.
  if (shift < kEpsilon || height < kEpsilon) return false;
  if (shift > kClearlyRaised * height) return true;
  const CJXQ_WideString text = PlainTextOf(element);
  if (text.empty() || !notes.HasLabelIn(text)) return false;
  return shift > kRaised * height || (shift > kSlightlyRaised * height && notes.IsLabel(text)) ||
         ClassifyNumberingChar(text[0]) == NumberingKind::kEnclosed;
}

void MarkReference(Element& mark, const FoundNote& found) {
  mark.SetType(StructureType::kReference);
  mark.SetAttr(attr::kFootNoteRef, found.note);
  // Without a first child there is no line to number or to lead to, so the mark gets its type and
  // note but no name.
  if (Children(*found.note).empty()) return;
  const Element& first = *Children(*found.note)[0];
  NameReference(mark,
                LinkName("FootNote", {mark.GetRecognizeContext().GetPageIndex(), LineNumberForNames(first),
                                      found.ordinal}),
                DestinationAt(first));
}

// Makes a part of a span a reference. The part may reach beyond it.
void CutOutMark(Element& span, size_t span_begin, const FoundNote& found) {
  const size_t length = PlainTextOf(span).size(), span_end = span_begin + length;
  // Offsets count from the start of the whole mark. A label at 3 to 5 and a span at 4 to 6 share 4
  // to 5, which gives pieces of 0, 1 and 1 characters.
  const size_t begin = std::clamp(found.begin, span_begin, span_end);
  const size_t end = std::clamp(found.begin + found.length, span_begin, span_end);
  if (begin == end) return;
  const SpanPiece pieces[] = {
      {begin - span_begin}, {end - begin, StructureType::kReference}, {span_end - end}};
  for (Element* piece : CutSpan(span, pieces)) {
    if (piece->Is(StructureType::kReference)) MarkReference(*piece, found);
  }
}

// The label may be spread over several spans.
void LinkFootnotesInLink(const PageNotes& notes, const Element& link) {
  const StructureList parts(Children(link).begin(), Children(link).end());
  CJXQ_WideString text;
  for (const Element* part : parts) {
    // Any other kind of part leaves the whole link uncut. Annotations add no text, so they do not
    // move the offsets.
    if (!part->Is(StructureType::kSpan) && !part->Is(StructureType::kAnnotation)) return;
    text += PlainTextOf(*part);
  }
  const std::optional<FoundNote> found = notes.FindIn(text);
  if (!found) return;
  size_t begin = 0;
  for (Element* part : parts) {
    // Measured before the cut, which may change the part.
    const size_t length = PlainTextOf(*part).size();
    CutOutMark(*part, begin, *found);
    begin += length;
  }
}

}  // namespace

bool HasFootnotes(const CJXQDFLR_StructureElement& section) {
  const Element* block = FindAncestorIf(section, IsFootnoteBlock);
  return !block && GetRootStructureElement(section) && !NotesOf(section).IsEmpty();
}

void LinkFootnotes(CJXQDFLR_StructureElement& line) {
  const PageNotes& notes = NotesOf(line);
  // A copy, since cutting a span changes the children of the line.
  const StructureList parts(MainChildren(line).begin(), MainChildren(line).end());
  for (Element* part : parts) {
    if (!IsFootnoteMark(notes, *part)) continue;
    if (part->Is(StructureType::kLink) && !part->IsLeaf()) {
      LinkFootnotesInLink(notes, *part);
    } else if (part->Is(StructureType::kSpan)) {
      if (const std::optional<FoundNote> found = notes.FindIn(PlainTextOf(*part)))
        CutOutMark(*part, 0, *found);
    }
  }
}

}  // namespace layout
