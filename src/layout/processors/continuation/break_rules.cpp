/*
 * Decides by fixed rules whether the paragraph before a break and the one after it are one. Five
 * stages look at the same measured facts in turn, and the first that reaches a verdict ends the
 * search. The first stage can only keep the two apart, so the later ones may assume lines of
 * similar size without a clear obstacle. The stages for content and lists can go either way, the
 * one for captions only separates, and the last one only merges. If none decides, the answer is
 * kNone and the question stays open for the caller.
 */
#include "layout/processors/continuation/break_rules.h"

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/text_likeness.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/continuation/block_checks.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using ParaLine = CJXQDFLR_ParaLine;
using base::CharClass;

// The shorter of the two paragraphs decides.
bool HasManyLines(const BreakFacts& facts, size_t least) {
  return std::min(facts.tail.paragraph->lines.size(), facts.head.paragraph->lines.size()) >= least;
}

// ---- What keeps them apart

bool IsIrregularLine(const BreakSide& side, bool is_tail) {
  // The tail must be longer than the head, since the last line before a break is normally full
  // while the first after it may hold just the rest of a sentence. At a height of 12 the tail
  // needs 30 points and the head 8; at a height of 4 they need 18 and 5. A line much taller than
  // its type holds something besides plain text.
  constexpr float kLeastSize = 3;  // of type, in points
  const ParaLine& line = *side.line;
  const float height = line.Frame().Across(line.box).Length();
  const float least_length = is_tail ? std::min(30.0f, 4.5f * height) : std::min(8.0f, 1.25f * height);
  return line.type == StructureType::kContentsItem || side.size < kLeastSize || height > 1.75f * side.size ||
         line.Length() < least_length || line.text.size() < (is_tail ? 3u : 2u) ||
         std::fabs(side.next_start) > std::min(4.5f * side.size, 50.0f);
}

// Between 1 and 1.5 points the paint order decides: 10 against 11.2 is accepted if the lines are
// linked, and kept apart if other text was painted in between.
bool HasOtherSize(const BreakFacts& facts) {
  constexpr float kLeastSize = 2.5f, kOther = 1, kClearlyOther = 1.5f;  // in points
  const float difference = std::fabs(facts.tail.size - facts.head.size);
  return facts.tail.size < kLeastSize || facts.head.size < kLeastSize || difference > kClearlyOther ||
         (difference > kOther && !facts.is_linked);
}

bool HasOtherColor(const BreakFacts& facts) {
  const BreakSide &tail = facts.tail, &head = facts.head;
  if (ColorDistance(tail.last_color, head.first_color) <= ColorDistanceThreshold) return false;
  // A change of colour is tolerated with the same font at the break, or for linked lines in
  // columns of similar width. Even then each line must not be of one colour throughout: two plain
  // lines in different colours are kept apart, whereas a coloured word at the break is not held
  // against them.
  const bool may_differ = facts.same_edge_font || (facts.is_linked && facts.ColumnWidthDifference() <=
                                                                          std::min(5 * tail.size, 40.0f));
  return !may_differ || (tail.first_color == tail.last_color && head.first_color == head.last_color);
}

bool HasPunctuation(const CJXQ_WideString& text) {
  return std::ranges::any_of(text, [](char16_t c) { return IsPunctuationOrEnclosedNumberChar(c); });
}

// Two single lines are rather entries of a list.
bool AreSeparateLines(const BreakFacts& facts) {
  const BreakSide &tail = facts.tail, &head = facts.head;
  if (!tail.IsOneLine() || !head.IsOneLine()) return false;
  // Lines from a list-like section are separate unless paint order and column width both speak for
  // a connection. At size 10 the widths may differ by 20 points.
  if ((tail.is_list_like || head.is_list_like) &&
      !(facts.is_linked && facts.ColumnWidthDifference() <= std::min(3 * tail.size, 20.0f))) {
    return true;
  }
  const bool tail_is_alone = IsOnlyChild(tail.paragraph->element),
             head_is_alone = IsOnlyChild(head.paragraph->element);
  // If both paragraphs stand alone in their blocks they are apart. If just one does, a link in
  // paint order saves the pair. If neither does, the punctuation decides.
  if (tail_is_alone ? head_is_alone || !facts.is_linked : head_is_alone && !facts.is_linked) return true;
  // Running text has some punctuation sooner or later; two lines with none at all read like
  // entries.
  return !HasPunctuation(tail.line->text) && !HasPunctuation(head.line->text);
}

// The other column must be much wider than both this side's column and the line itself, by 80
// points at size 10. The second comparison spares a line that is long although its column was
// measured as narrow.
bool IsIsolatedShortLine(const BreakSide& side, const BreakSide& other) {
  const float much = std::max(8 * side.size, 70.0f);
  return side.IsOneLine() && side.is_list_like && std::fabs(other.column_width - side.column_width) > much &&
         std::fabs(other.column_width - side.length) > much;
}

// Applies only when both paragraphs have at most three lines and are the only ones in their
// blocks. They are spared if the tail's last line is full: at size 10 it may stop 9 points before
// the edge and differ by 15 from the line before.
bool AreShortBlocksApart(const BreakFacts& facts) {
  const BreakSide& tail = facts.tail;
  const size_t longest = std::max(tail.paragraph->lines.size(), facts.head.paragraph->lines.size());
  return longest <= 3 && IsOnlyChild(tail.paragraph->element) && IsOnlyChild(facts.head.paragraph->element) &&
         !(tail.line->end_indent <= std::max(0.9f * tail.size, 8.0f) &&
           std::fabs(tail.next_end) <= std::max(1.5f * tail.size, 15.0f));
}

bool HasWideGap(const BreakSide& side) {
  const ElementList content = CollectChildContentElementsNoForm(*side.line->element);
  // Without content there is nothing to go on with, so this counts as a gap and keeps the two
  // apart.
  if (content.empty()) return true;
  const CJXQDFLR_RangeList covered = ProjectBoxes(content, side.line->Frame().LineAxis());
  // The boxes are projected onto the line, so pieces that overlap or touch leave no gap. At size
  // 12 a hole of 24 points is enough, as between the cells of a table row.
  return covered.Count() > 1 && covered.ExtremeGap(Extreme::kLargest) >= std::max(20.0f, 2 * side.size);
}

// A full stop at the end of a line that is not full, or that begins with an indent.
bool EndsAtFullStop(const BreakFacts& facts) {
  const BreakSide& tail = facts.tail;
  const CJXQ_WideString& text = tail.line->text;
  if (text.empty() || !IsOneOf(text.back(), U".。．")) return false;
  constexpr float kSticksOut = 5;  // in points
  const float slack = std::min(0.5f * tail.size, 5.0f);
  if (!tail.IsOneLine()) {
    // The last line is set against the one before it. If it sticks out by more than 5 points, or
    // at size 10 falls short by more than 10, the full stop closes the paragraph whatever the
    // indents are.
    if (tail.next_end < -kSticksOut || tail.next_end > std::min(tail.size, 12.0f)) return true;
    // From here on the last line is about as full as the one before it, and an indented opening
    // line leaves the case to the later rules.
    if (tail.paragraph->First()->start_indent >= slack) return false;
  }
  return !(tail.line->start_indent >= slack);
}

// The head's last line stands in the middle of its column, as under a poem.
bool EndsInCentredLine(const BreakFacts& facts) {
  // The last line must keep its distance from both edges and also from both ends of the line
  // before, 22.5 points at size 10. Without the second demand a block whose lines are all narrow
  // would count as well.
  const std::vector<ParaLine>& lines = facts.head.paragraph->lines;
  if (lines.size() <= 2 || facts.head.ends_paragraph) return false;
  const ParaLine &last = lines.back(), &before = lines[lines.size() - 2];
  const float much = std::max(2.25f * facts.head.size, 20.0f);
  return last.start_indent > much && last.end_indent > much &&
         std::fabs(last.line_start - before.line_start) > much &&
         std::fabs(last.line_end - before.line_end) > much;
}

// One rule that holds is enough, and none of them can speak for a merge. The last one acts on
// unlinked lines only if the head opens with one particular character; other unlinked pairs go on
// to the next stages.
constexpr Rule<bool(const BreakFacts&)> kApartByLines[] = {
    {"an irregular line at the break",
     [](const BreakFacts& facts) {
       return IsIrregularLine(facts.tail, /*is_tail=*/true) || IsIrregularLine(facts.head, /*is_tail=*/false);
     }},
    {"other sizes at the break", HasOtherSize},
    {"other colours at the break", HasOtherColor},
    {"single lines at the break", AreSeparateLines},
    {"a short line at the break",
     [](const BreakFacts& facts) {
       return IsIsolatedShortLine(facts.tail, facts.head) || IsIsolatedShortLine(facts.head, facts.tail);
     }},
    {"short blocks at the break", AreShortBlocksApart},
    {"a wide gap at the break",
     [](const BreakFacts& facts) { return HasWideGap(facts.tail) || HasWideGap(facts.head); }},
    {"a full stop at the break", EndsAtFullStop},
    {"a centred last line", EndsInCentredLine},
    {"other text was painted in between",
     [](const BreakFacts& facts) { return !facts.is_linked && facts.head.line->text.starts_with(u'当'); }},
};

// kNone means just that nothing here speaks against a merge.
MergeVerdict DecideByLines(const BreakFacts& facts) {
  const CJXQDFLR_RecognizeContext& context = facts.tail.paragraph->element.GetRecognizeContext();
  return AnyOf(context, kApartByLines, facts) ? MergeVerdict::kApart : MergeVerdict::kNone;
}

// ---- By what the lines say

// A long paragraph in two full columns that goes on in the middle of a sentence.
bool IsAlignedLongPair(const BreakFacts& facts) {
  const BreakSide &tail = facts.tail, &head = facts.head;
  const CJXQ_WideString &opening = tail.paragraph->First()->text, &text = head.line->text;
  // The length is tested before the first characters are read, so neither text can be empty there.
  // As the head must begin with a small letter, the class match at the break also demands a letter
  // at the tail's end: a comma or a hyphen there fails this test.
  if (!HasManyLines(facts, 8) || tail.ends_paragraph || !facts.edge_class_match ||
      !facts.dominant_class_match || std::min(opening.size(), text.size()) <= 9 ||
      GetCharClass(opening[0]) != CharClass::UpperLetter || GetCharClass(text[0]) != CharClass::LowerLetter) {
    return false;
  }
  // At size 10 the starts of all four lines may be off by 1.5 points, which rules out indents. The
  // right edge gets up to 10 points, enough for text that is not justified.
  const float slack = std::min(0.15f * tail.size, 1.5f);
  return head.line->start_indent <= slack && tail.line->start_indent <= slack &&
         std::fabs(head.next_start) <= slack && std::fabs(tail.next_start) <= slack &&
         std::fabs(tail.next_end) <= std::min(1.5f * tail.size, 10.0f) &&
         facts.ColumnWidthDifference() <= std::max(tail.size, 10.0f);
}

MergeVerdict DecideByContent(const BreakFacts& facts) {
  // The wording is trusted as evidence only where style and paint order already agree.
  if (!facts.is_linked || !facts.IsSameStyleBreak()) return MergeVerdict::kNone;
  const BreakSide &tail = facts.tail, &head = facts.head;
  const CJXQ_WideString &last = tail.line->text, &first = head.line->text;
  // Leader dots belong to entries of a table of contents, which stand for themselves.
  if (HasLeaderDots(last) || HasLeaderDots(first)) return MergeVerdict::kApart;
  if (last.ends_with(u'研') && first.starts_with(u'究')) return MergeVerdict::kMerge;  // one word
  if (IsAlignedLongPair(facts)) return MergeVerdict::kMerge;
  const float slack = std::min(0.8f * tail.size, 8.0f);
  // An unfinished sentence in lines that fit their neighbours looks like running text, so a
  // repeated word at the start is not held against it.
  if (!tail.ends_paragraph && std::fabs(tail.next_end) <= slack && std::fabs(head.next_start) <= slack)
    return MergeVerdict::kNone;
  // Both begin with the same word: entries of one kind.
  const CJXQ_WideString& opening = tail.paragraph->First()->text;
  // Two equal characters are enough only for ideographs, where they usually make a word: "第一条" and
  // "第一章" count as repeated, "The" and "Then" do not.
  const bool is_repeated = opening.size() >= 2 && first.size() >= 2 && opening[0] == first[0] &&
                           opening[1] == first[1] && IsCjkScript(GetUnicodeScript(first[0])) &&
                           IsCjkScript(GetUnicodeScript(first[1]));
  return is_repeated ? MergeVerdict::kApart : MergeVerdict::kNone;
}

// ---- Lists

// The text begins with a graphic that is no mark on text.
bool BeginsWithGraphic(const Element& line) {
  // Goes from the line's start to the first thing that decides: an image or a drawn shape such as
  // a bullet gives true, text gives false. Underlines, backgrounds and the like are passed over,
  // since they often lie under the first word. A line without content counts as beginning with a
  // graphic, one with nothing but such marks does not.
  ElementList content = GetContentElementsDeep(line);
  SortElementsByOrientation(content, ReadingFrame(line.GetOrientation()), kLineStart);
  for (const CJXQDFLR_ContentElement* element : content) {
    if (element->IsImage()) return true;
    if (!element->IsPath()) return false;
    const Decoration kind =
        element->GetOwner() ? element->GetOwner()->GetAttr(attr::kDecoration) : Decoration::kNone;
    if (kind != Decoration::kBackground && kind != Decoration::kLineThrough &&
        kind != Decoration::kOverline && kind != Decoration::kUnderline) {
      return true;
    }
  }
  return content.empty();
}

// A false answer makes the list stage keep the two apart.
bool IsPlainHeadLine(const BreakFacts& facts) {
  const BreakSide &tail = facts.tail, &head = facts.head;
  if (head.line->type == StructureType::kListItem) {
    const float much = std::max(head.size, 10.0f);
    // A head that was taken for a list item may still be the rest of a paragraph, but only if it
    // has several lines, its second line starts about where the first does, and the tail's last
    // line was not left short.
    if (head.IsOneLine() || std::fabs(head.next_start) > std::max(0.75f * head.size, 5.0f) ||
        (tail.line->end_indent > much && std::fabs(tail.next_end) > much)) {
      return false;
    }
  }
  if (BeginsWithGraphic(*head.line->element)) return false;
  // The first line starts with a digit near the paragraph's edge while the second is set further
  // in: a numbered item that was not recognised as one.
  const bool has_hanging_number =
      head.next_start > std::max(head.size, 8.0f) && head.in_paragraph < std::max(0.5f * head.size, 40.0f) &&
      head.line->text.size() > 6 && GetCharClass(head.line->text[0]) == CharClass::Digit;
  return !has_hanging_number;
}

// The number with which an item begins, perhaps in brackets; 0 without one.
int ParseLeadingNumber(const CJXQ_WideString& text) {
  // "(12) Scope" gives 12: the opening bracket is skipped and the closing one ends the number.
  // "3.1" gives 3. Digits of full width are read like plain ones. An item numbered 0 cannot be
  // told from one without a number.
  int number = 0;
  for (const char16_t c : text) {
    const CharClass kind = GetCharClass(c);
    if (kind == CharClass::Digit) {
      number =
          AppendDigit(number, IsDigitOfAnyWidth(c) ? static_cast<int>(FullwidthDigitToAscii(c)) - '0' : 0);
    } else if (!IsOneOf(c, U"([（") && kind != CharClass::Space) {
      break;
    }
  }
  return number;
}

// The list that the line is in, or that follows its paragraph at the top of a section.
const Element* FindListOfLine(const Element& line) {
  const Element* paragraph = line.GetOwner();
  const Element* above = paragraph ? paragraph->GetOwner() : nullptr;
  if (!above) return nullptr;
  // A line inside an item belongs to the list right above that item, and an item outside a list
  // has none.
  if (paragraph->Is(StructureType::kListItem)) return above->Is(StructureType::kList) ? above : nullptr;
  const StructureSpan siblings = Children(*above);
  // The paragraph must be the very first child and the list the second, so that nothing stands
  // between the rest of an item and the items after it.
  const bool is_followed = paragraph->Is(StructureType::kParagraph) && above->Is(StructureType::kSection) &&
                           siblings.size() >= 2 && siblings[0] == paragraph &&
                           siblings[1]->Is(StructureType::kList);
  return is_followed ? siblings[1] : nullptr;
}

// How far the further lines of an item are indented; nothing where the items are not so.
std::optional<float> ListMarkerIndent(const Element& list) {
  // The first item with two or more lines speaks for the list, and items of one line say nothing.
  // Its first line must start at the list's edge, and the inset of its last line is the result: a
  // marker line at 0 and a last line at 18 give 18.
  constexpr float kInLine = 5;  // points
  const ReadingFrame frame(list.GetOrientation());
  for (const Element* item : Children(list)) {
    if (!item->Is(StructureType::kListItem)) return std::nullopt;
    const StructureSpan lines = Children(*item);
    if (lines.size() < 2) continue;
    const CJXQDFLR_Rect box = BoxOf(list), first = BoxOf(*lines.front()), last = BoxOf(*lines.back());
    if (!lines.front()->Is(StructureType::kLine) || !lines.back()->Is(StructureType::kLine) ||
        !(std::fabs(frame.Inset(first, box, kLineStart)) <= kInLine)) {
      return std::nullopt;
    }
    return std::fabs(frame.Inset(last, box, kLineStart));
  }
  return std::nullopt;
}

// Item 3 goes on in the next column, and there item 4 follows.
bool IsNumberSequence(const BreakFacts& facts) {
  constexpr float kSmallestText = 5, kLargestText = 15;  // in points
  const BreakSide &tail = facts.tail, &head = facts.head;
  // The number stands in the first line of the tail, which may be far above the break.
  const ParaLine& item = *tail.paragraph->First();
  const int number = item.type == StructureType::kListItem ? ParseLeadingNumber(item.text) : 0;
  const float slack = std::min(0.5f * tail.size, 2.5f);
  // The tail's line must be full, and size, font and column width must agree, because a matching
  // number alone could come from another list. At size 10 the slack is 2.5 points.
  if (number == 0 || head.line->type != StructureType::kParagraph || tail.size < kSmallestText ||
      tail.size > kLargestText || !(std::fabs(tail.size - head.size) <= 0.1f) || !facts.same_edge_font ||
      !(tail.line->end_indent <= slack) ||
      !(facts.ColumnWidthDifference() <= std::min(1.5f * tail.size, 15.0f))) {
    return false;
  }
  const Element* list = FindListOfLine(*head.line->element);
  if (!list) return false;
  // A tail of several lines shows by itself how far the further lines of the item are set in. A
  // tail of one line has only its marker line, so the indent is taken from the list that follows
  // the head. If that list has no visible indent, nothing can be compared.
  float indent = tail.line->start_indent;
  if (tail.IsOneLine()) {
    const std::optional<float> marker = ListMarkerIndent(*list);
    if (!marker || *marker < slack) return false;
    indent = *marker;
  }
  const Element* next = Children(*list).empty() ? nullptr : Children(*list)[0];
  // If item 3 has its further lines at 18 and the head starts at 17, the indents agree within 2.5;
  // the list after it must then open with item 4.
  return std::fabs(indent - head.line->start_indent) <= slack && next && next->Is(StructureType::kListItem) &&
         !Children(*next).empty() && ParseLeadingNumber(TextOfLine(*Children(*next)[0])) == number + 1;
}

MergeVerdict DecideByList(const BreakFacts& facts) {
  using enum MergeVerdict;
  const BreakSide &tail = facts.tail, &head = facts.head;
  // Comes first, so a head with a bullet or a number of its own is kept apart even where the
  // numbers would fit.
  if (!IsPlainHeadLine(facts)) return kApart;
  // 90 points at size 9, and between 80 and 100 for any size. In two columns this narrow, short
  // paragraphs are more likely cells or labels than text that flows on.
  const float narrow = std::clamp(10 * tail.size, 80.0f, 100.0f);
  if (!HasManyLines(facts, 4) && tail.column_width < narrow && head.column_width < narrow &&
      !head.ends_paragraph)
    return kApart;
  // Comes before the colon test below, so that a matching number outweighs it.
  if (IsNumberSequence(facts)) return kMerge;
  if (tail.paragraph->element.Is(StructureType::kListItem)) {
    const float much = std::max(0.8f * tail.size, 6.0f);
    // A last line that stops short of the edge and of the line before it shows that the item is
    // finished.
    if (!tail.IsOneLine() && tail.line->end_indent > much && std::fabs(tail.next_end) > much) return kApart;
    // A single line that ends in a colon introduces something new.
    if (head.IsOneLine() && IsColonChar(head.line->text.back())) return kApart;
  }
  // Without a second line on both sides there is no hanging indent to compare.
  if (tail.IsOneLine() || head.IsOneLine()) return kNone;
  const float hanging = std::max(1.1f * tail.size, 8.0f);
  // The tail's last line is set in against the line before it, and the head's second line against
  // its first, by nearly the same amount. With 20 and 18 at size 10 both pass the limit of 11 and
  // differ by less than 5: the head is the next item of the same shape.
  const bool both_hang = -tail.next_start > hanging && head.next_start > hanging &&
                         std::fabs(-tail.next_start - head.next_start) < std::min(0.5f * tail.size, 5.0f);
  return both_hang ? kApart : kNone;
}

// ---- Captions

// The section follows a table, a figure or a drawing of some size.
bool IsNextToFigure(const ParaLine& line, float size) {
  const Element* section = FindTextBlockAround(*line.element);
  const Element* group = section ? section->GetOwner() : nullptr;
  // The children must be stacked for the one before the section to be the one above it.
  if (!group || !group->Is(StructureType::kGroup) || !ChildrenHaveNoSpan(*group, SpanAxis::kColumns))
    return false;
  const StructureSpan children = Children(*group);
  const auto place = std::ranges::find(children, section);
  // The section needs something before it, and it must be a direct child of the group; otherwise
  // the step back below would leave the children.
  if (place == children.begin() || place == children.end()) return false;
  Element& before = **(place - 1);
  if (!before.Is(StructureType::kGroup))
    return !before.Is(StructureType::kDecoration) && IsFigureLikeElement(before);
  // The search stops at each figure it finds, so parts inside a table or figure are not looked at
  // by themselves.
  const StructureList figures = CollectStructureElementsDepthFirst(before, [](const Element& element) {
    return IsFigureLikeElement(element) ? Taken::kOnly : Taken::kNotButInside;
  });
  // Charts count at any size. Other figures must be more than 80 points on their shorter side at
  // size 10, which leaves out icons and small frames.
  return std::ranges::any_of(figures, [size](const Element* figure) {
    const Decoration kind = figure->GetAttr(attr::kDecoration);
    return kind == Decoration::kAxisChart || kind == Decoration::kFlowChart ||
           kind == Decoration::kPieChart || BoxOf(*figure).ShortSide() > std::max(8 * size, 80.0f);
  });
}

// The defaults describe a line that is no caption. `is_plain` turns false only for a label next to
// a figure.
struct CaptionFacts {
  bool is_plain = true, has_label = false;
};

CaptionFacts LookForCaption(const BreakSide& side) {
  // A caption is a single line or ends its sentence, and it is long enough to be confused with
  // text: at least 100 points at size 10. Other lines are left to the other rules.
  if ((!side.IsOneLine() && !side.ends_paragraph) || std::max(10 * side.size, 100.0f) > side.length)
    return {};
  const ParaLine& first = *side.paragraph->First();
  if (!StartsWithCaptionLabel(first.text)) return {};
  return {!IsNextToFigure(first, side.size), true};
}

MergeVerdict DecideByCaption(const BreakFacts& facts) {
  const CaptionFacts tail = LookForCaption(facts.tail), head = LookForCaption(facts.head);
  // A caption at its figure is never joined to anything, and two labelled lines are two captions.
  // One label away from any figure decides nothing, since a sentence may begin with such a word.
  return tail.is_plain && head.is_plain && !(tail.has_label && head.has_label) ? MergeVerdict::kNone
                                                                               : MergeVerdict::kApart;
}

// ---- The last words of a paragraph often stand alone at the top of the next column

MergeVerdict DecideByLastLine(const BreakFacts& facts) {
  const BreakSide &tail = facts.tail, &head = facts.head;
  // At size 10 the head must start within 1.5 points of the edge and the tail must fill its line
  // as closely. The head has to end a sentence, or else the tail's line must end level with the
  // one before it, which holds by itself for a tail of one line. The columns may differ by 10
  // points and need 80 each, so that narrow cells are not joined.
  const float slack = std::min(0.15f * head.size, 1.5f);
  const bool goes_on = facts.is_linked && head.IsOneLine() && facts.IsSameStyleBreak() &&
                       head.line->start_indent <= slack && tail.line->end_indent <= slack &&
                       !(tail.is_list_like && head.is_list_like) &&
                       (head.ends_paragraph || std::fabs(tail.next_end) < slack) &&
                       facts.ColumnWidthDifference() <= std::min(head.size, 10.0f) &&
                       std::min(tail.column_width, head.column_width) >= std::max(8 * head.size, 80.0f);
  return goes_on ? MergeVerdict::kMerge : MergeVerdict::kNone;
}

}  // namespace

MergeVerdict DecideBreak(const BreakFacts& facts) {
  // The order is part of the rules: an obstacle in the lines outweighs fitting words or numbers,
  // and a merge found by content or by a number sequence is not questioned by the caption test.
  for (const auto decide :
       {DecideByLines, DecideByContent, DecideByList, DecideByCaption, DecideByLastLine}) {
    if (const MergeVerdict verdict = decide(facts); verdict != MergeVerdict::kNone) return verdict;
  }
  return MergeVerdict::kNone;
}

}  // namespace layout
