/*
 * Measures both sides of a possible paragraph break and sets them against each other. `Of` takes
 * the last lines of the tail and the first lines of the head, has each side measured by the same
 * helper, and then compares characters, fonts and paint order across the break. The result serves
 * in two ways: as named facts, such as the same-style test, and as a flat vector of numbers for a
 * model. Each side keeps pointers to its paragraph and line, so the paragraph arrays passed to
 * `Of` must outlive the result and keep their lines in place.
 */
#include "layout/processors/continuation/break_facts.h"

#include <map>

#include "layout/basics/value_clusters.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/processors/continuation/block_checks.h"
#include "layout/processors/continuation/text_marks.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;
using base::CharClass;

// kTail is the paragraph that stops at the break, kHead the one that starts after it.
enum class BreakEnd : uint8_t { kTail, kHead };

// The line at the break, and the one next to it if there is one.
std::vector<const CJXQDFLR_ParaLine*> LinesAtBreak(const CJXQDFLR_ParaLineArray& paragraph, BreakEnd end) {
  const size_t count = std::min<size_t>(paragraph.lines.size(), 2);
  std::vector<const CJXQDFLR_ParaLine*> lines;
  for (size_t i = 0; i < count; ++i)
    lines.push_back(&paragraph.lines[end == BreakEnd::kHead ? i : paragraph.lines.size() - 1 - i]);
  return lines;
}

// ---- Fonts

std::optional<float> GetDominantEdgeFontSize(const std::vector<const CJXQDFLR_ParaLine*>& lines) {
  // Pools the sizes of both lines and groups those that lie close together, so that rounding does
  // not split one size into several. If either line yields no size, or no group is dominant
  // enough, there is no answer and the caller falls back on the font size at the line's edge.
  std::vector<float> sizes;
  for (const CJXQDFLR_ParaLine* line : lines) {
    const ElementList text = CollectChildContentElementsNoForm(*line->element, Formulas::kLeftOut);
    const std::vector<float> own =
        BoxOf(text).IsInvalid() ? std::vector<float>() : CollectElementFontSizes(text);
    if (own.empty()) return std::nullopt;
    sizes.insert(sizes.end(), own.begin(), own.end());
  }
  const std::vector<int> clusters = ValueClusterAssign(sizes, 0.1f);
  const std::optional<int> dominant = ValueClusterDominant(clusters, 0.6f);
  if (!dominant) return std::nullopt;
  // `clusters` runs parallel to `sizes`, so the place of the first member gives a size that really
  // occurs in the text, not an average.
  return sizes[std::ranges::find(clusters, *dominant) - clusters.begin()];
}

// Content is sorted from the line's start, and turned round for the tail, so the first text object
// met is the one nearest to the break. Images and paths at the edge are passed over. Null means
// that the line has no text object.
const CJXQPDF_Font* GetLineEdgeFont(const Element& line, BreakEnd end) {
  ElementList content = GetContentElementsDeep(line);
  SortElementsByOrientation(content, ReadingFrame(line.GetOrientation()), kLineStart);
  if (end == BreakEnd::kTail) std::ranges::reverse(content);
  for (const CJXQDFLR_ContentElement* element : content) {
    if (const CJXQPDF_TextObject* text = GetElementTextObject(*element)) return text->GetFont();
  }
  return nullptr;
}

// ---- Characters

char16_t GetLastCharNormalised(const CJXQ_WideString& text) {
  // Zero stands for an empty text; `Of` gives up on it.
  if (text.empty()) return 0;
  const char16_t last = text.back();
  // A Chinese full stop is often stored as a ring that is some other sign.
  if (IsOneOf(last, U"Ooō◎") && text.size() >= 2 && IsCjkScript(GetUnicodeScript(text[text.size() - 2]))) {
    // The character before decides: "中o" ends in a full stop, while "Zoo" keeps its o.
    return u'.';
  }
  // The stroke sign that looks like an enumeration comma is turned into that comma, which `Of`
  // then recognises as a sign that the sentence goes on.
  return last == u'丶' ? u'、' : last;
}

struct CharacterKind {
  CharClass char_class;
  base::Script script;
};

// Of most characters near the break.
std::optional<CharacterKind> GetDominantClassAndScript(const std::vector<const CJXQDFLR_ParaLine*>& lines) {
  // With this many ideographs the text counts as ideographic even if Latin letters outnumber them,
  // as in a Chinese line with long foreign names.
  constexpr int kManyIdeographs = 6;
  std::map<CharClass, int> classes;
  std::map<base::Script, int> scripts;
  for (const CJXQDFLR_ParaLine* line : lines) {
    bool has_any = false;
    for (const char16_t c : line->text) {
      const CharClass kind = GetCharClass(c);
      if (IsPunctuationOrEnclosedNumberChar(c) || kind == CharClass::Space || kind == CharClass::Digit)
        continue;
      ++classes[kind];
      ++scripts[GetUnicodeScript(c)];
      has_any = true;
    }
    // One line with only digits, spaces and punctuation discards the whole count. `Of` then judges
    // by the single characters at the break.
    if (!has_any) return std::nullopt;
  }
  // Of equal counts the preferred kind wins.
  const auto commonest = [](const auto& counts, auto is_preferred) {
    auto best = counts.end();
    for (auto entry = counts.begin(); entry != counts.end(); ++entry) {
      // A kind seen only once cannot win, so a few stray characters give no answer. With two Latin
      // and two ideographic characters the tie goes to the ideographic ones, wherever they stand
      // in the map.
      if (entry->second > 1 && (best == counts.end() || entry->second > best->second ||
                                (entry->second == best->second && is_preferred(entry->first)))) {
        best = entry;
      }
    }
    return best;
  };
  const auto script = commonest(scripts, IsCjkScript);
  const auto kind = commonest(classes, [](CharClass c) { return c == CharClass::OtherLetter; });
  if (script == scripts.end() || kind == classes.end()) return std::nullopt;
  // Indexing may add an entry of zero to the map, which leaves the iterator `kind` valid. With 40
  // small letters and 6 ideographs the class becomes OtherLetter, while the script stays that of
  // the commonest characters.
  const bool is_ideographic = classes[CharClass::OtherLetter] >= kManyIdeographs;
  return CharacterKind{is_ideographic ? CharClass::OtherLetter : kind->first, script->first};
}

// A change between capital and small letters may happen inside a word; a step from a letter to a
// digit or a sign does not pass. Equal classes pass whatever they are, two digits included.
bool AreLettersOfOneWord(CharClass a, CharClass b) {
  return a == b || (a == CharClass::UpperLetter && b == CharClass::LowerLetter) ||
         (a == CharClass::LowerLetter && b == CharClass::UpperLetter);
}

// ---- Surroundings

bool IsListLikeSect(Element& line) {
  // A real list, or any paragraph of more than four lines, rules the section out at once.
  // Otherwise three single lines are needed, and they must be at least half of the paragraphs: 3
  // of 6 pass, 3 of 7 do not.
  const Element* section = FindTextBlockAround(line);
  if (!section) return false;
  int paragraphs = 0, single_lines = 0;
  for (const Element* child : Children(*section)) {
    if (child->Is(StructureType::kList)) return false;
    // Relies on the order of the enumeration: the paragraph and heading types must stay between
    // these two values.
    if (child->GetType() < StructureType::kParagraph || child->GetType() > StructureType::kHeading6) continue;
    const size_t lines = ChildLines(*child).size();
    if (lines > 4) return false;
    ++paragraphs;
    single_lines += lines == 1;
  }
  return single_lines >= 3 && 2 * single_lines >= paragraphs;
}

// The paragraph must have at least one line, which `Of` checks beforehand. With only one line,
// `line` and `next` are the same, so both distances to the next line are 0. The frame's sign turns
// differences of coordinates into distances along the reading direction, so that the rules can use
// one sign for text in any orientation.
BreakSide MeasureSide(const CJXQDFLR_ParaLineArray& paragraph, BreakEnd end) {
  // Heavier weights are cut to this value, so that they compare as equal.
  constexpr int kHeaviest = 1000;
  // Takes the place of a colour of 0, which then compares as equal to opaque black.
  constexpr Argb kBlack = 0xFF000000;
  const std::vector<const CJXQDFLR_ParaLine*> lines = LinesAtBreak(paragraph, end);
  const CJXQDFLR_ParaLine& line = *lines[0];
  const CJXQDFLR_ParaLine& next = *lines.back();
  const ReadingFrame frame = line.Frame();
  const CJXQDFLR_Rect box = BoxOf(paragraph.element);
  const bool is_tail = end == BreakEnd::kTail;
  // Always from the last line of the paragraph. For the head this is its far end and not the
  // break: it tells whether the head finishes a sentence.
  const char16_t last = GetLastCharNormalised(paragraph.lines.back().text);
  return {.paragraph = &paragraph,
          .line = &line,
          .size = GetDominantEdgeFontSize(lines).value_or(is_tail ? line.font_end : line.font_start),
          .in_paragraph = is_tail ? (line.line_end - frame.Edge(box, kLineEnd)) * frame.Sign(kLineStart)
                                  : (line.line_start - frame.Edge(box, kLineStart)) * frame.Sign(kLineStart),
          .next_start = (next.line_start - line.line_start) * frame.Sign(kLineStart),
          .next_end = (next.line_end - line.line_end) * frame.Sign(kLineStart),
          .length = std::fabs(line.line_end - line.line_start),
          .paragraph_width = frame.Along(box).Length(),
          .column_width = frame.Along(GetLineColumnRect(*line.element)).Length(),
          .first_weight = std::min(line.first_weight, kHeaviest),
          .last_weight = std::min(line.last_weight, kHeaviest),
          .first_color = line.first_color ? line.first_color : kBlack,
          .last_color = line.last_color ? line.last_color : kBlack,
          .last_character = last,
          .ends_paragraph = IsParagraphEndChar(last),
          .is_list_like = IsListLikeSect(*line.element)};
}

}  // namespace

std::optional<CJXQDFLR_CrossPara_InPageFeatureData> CJXQDFLR_CrossPara_InPageFeatureData::Of(
    const CJXQDFLR_ParaLineArray& tail, const CJXQDFLR_ParaLineArray& head,
    const CJXQDFLR_IntRangeSet& texts) {
  // Must come before the measuring, which reads the first and last line without a check.
  if (tail.lines.empty() || head.lines.empty()) return std::nullopt;
  const BreakSide before = MeasureSide(tail, BreakEnd::kTail), after = MeasureSide(head, BreakEnd::kHead);
  // Guards the access to the head's first character below, and lets the rules read the first and
  // last character of the head's line.
  if (!before.last_character || !after.last_character || after.line->text.empty()) return std::nullopt;

  const char16_t last = before.last_character, first = after.line->text[0];
  const CharClass last_class = GetCharClass(last), first_class = GetCharClass(first);
  const base::Script last_script = GetUnicodeScript(last), first_script = GetUnicodeScript(first);
  // Two lines give a steadier picture than one character, which may be a quotation mark or a
  // digit. The character at the break is used only when the count gives nothing.
  const CharacterKind before_kind = GetDominantClassAndScript(LinesAtBreak(tail, BreakEnd::kTail))
                                        .value_or(CharacterKind{last_class, last_script});
  const CharacterKind after_kind = GetDominantClassAndScript(LinesAtBreak(head, BreakEnd::kHead))
                                       .value_or(CharacterKind{first_class, first_script});
  // Being neighbours in paint order is not enough for a link: the head must also not begin before
  // the tail, so a column painted earlier is no continuation.
  const CJXQDFLR_IntRange painted = GetLineCharIndexRange(*before.line->element);
  const CJXQDFLR_IntRange painted_after = GetLineCharIndexRange(*after.line->element);
  // Fonts are compared by address, and a missing font on the tail's side matches nothing, so two
  // lines without text objects do not pass as alike.
  const CJXQPDF_Font* font = GetLineEdgeFont(*before.line->element, BreakEnd::kTail);
  return CJXQDFLR_CrossPara_InPageFeatureData{
      .tail = before,
      .head = after,
      .is_linked = painted_after.begin >= painted.begin && AreIntRangesLinked(texts, painted, painted_after),
      .ends_open = IsContinuationPunct(last) || IsOneOf(last, U"_、"),
      .bracket_open = HasBracketOpenInTailClosedInHead(before.line->text, after.line->text),
      .edge_class_match = AreLettersOfOneWord(last_class, first_class),
      .dominant_class_match = before_kind.char_class == after_kind.char_class,
      .edge_script_match = last_script == first_script,
      .dominant_script_match = before_kind.script == after_kind.script,
      .same_edge_font = font && font == GetLineEdgeFont(*after.line->element, BreakEnd::kHead)};
}

// Weight and colour are compared where the lines would join: the end of the tail's line with the
// start of the head's. A bold word at the start of the tail's line therefore does no harm.
bool CJXQDFLR_CrossPara_InPageFeatureData::IsSameStyleBreak() const {
  return same_edge_font && dominant_class_match && dominant_script_match &&
         std::fabs(tail.size - head.size) < 0.1f && tail.last_weight == head.first_weight &&
         tail.last_color == head.first_color;
}

// The position of a value is its only label, so the order must stay the one the model was trained
// with. A value left out would go unnoticed, as the array fills up with zeros at its end; one too
// many does not compile.
std::array<float, CJXQDFLR_CrossPara_InPageFeatureData::kFeatureCount>
CJXQDFLR_CrossPara_InPageFeatureData::GetFeatureVector() const {
  const CJXQDFLR_ParaLine &last = *tail.line, &first = *head.line;
  const auto number = [](auto value) { return static_cast<float>(value); };
  return {last.font_start,
          last.font_end,
          first.font_start,
          first.font_end,
          std::fabs(last.font_end - first.font_start),
          tail.size,
          head.size,
          std::fabs(tail.size - head.size),
          last.start_indent,
          last.end_indent,
          first.start_indent,
          first.end_indent,
          tail.in_paragraph,
          head.in_paragraph,
          tail.next_end,
          head.next_start,
          number(tail.IsOneLine()),
          number(head.IsOneLine()),
          tail.length,
          head.length,
          tail.paragraph_width,
          head.paragraph_width,
          tail.column_width,
          head.column_width,
          number(tail.first_weight),
          number(tail.last_weight),
          number(head.first_weight),
          number(head.last_weight),
          number(tail.first_color),
          number(tail.last_color),
          number(head.first_color),
          number(head.last_color),
          number(last.type == first.type),
          number(is_linked),
          number(tail.ends_paragraph),
          number(head.ends_paragraph),
          number(ends_open),
          number(bracket_open),
          number(edge_class_match),
          number(dominant_class_match),
          number(edge_script_match),
          number(dominant_script_match),
          number(same_edge_font),
          number(tail.is_list_like),
          number(head.is_list_like)};
}

}  // namespace layout
