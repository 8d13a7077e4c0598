/*
 * Turns bracketed numbers in running text into named references, and later gives these names a
 * destination in the bibliography. For a line of text, spans that share a citation are joined, the
 * text is cut around the brackets and numbers, and each number is named after its page, line and
 * value. For a bibliography, the list items are gathered by number, and the targets still open in
 * the document's memory are matched against them. The two halves meet only through these names and
 * that shared map, which is locked while it is read and changed.
 */
#include "layout/processors/notes/citations.h"

#include <map>
#include <mutex>

#include "base/ascii.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/notes/link_names.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr size_t kNone = std::u16string_view::npos;
constexpr std::string_view kCitation = "EndNote";

bool IsOpeningBracket(char32_t c) { return IsOneOf(c, U"[［"); }
bool IsClosingBracket(char32_t c) { return IsOneOf(c, U"]］"); }
bool IsSeparator(char32_t c) { return IsOneOf(c, U",，-‐‒–—―_＿~～"); }
bool MayStandInCitation(char32_t c) { return IsNumberChar(c) || IsSeparator(c); }

// The number that a text consists of, in digits of any width.
std::optional<int> NumberOf(std::u16string_view text) {
  // Nine digits always fit an int; ten might not.
  constexpr size_t kMaxDigits = 9;
  if (text.empty() || text.size() > kMaxDigits) return std::nullopt;
  int value = 0;
  for (const char16_t c : text) {
    const char32_t digit = FullwidthDigitToAscii(c);
    if (!base::IsAsciiDigit(digit)) return std::nullopt;
    value = 10 * value + static_cast<int>(digit - '0');
  }
  return value;
}

// ---- One span for each citation

// From the first opening bracket of a text up to where its citation ends.
struct Bracketed {
  // An open citation has a begin but no end: the text stopped before a closing bracket or a
  // character that rules a citation out.
  enum State : uint8_t { kNoCitation, kOpen, kClosed } state = kNoCitation;
  size_t begin = kNone, end = kNone;  // behind the closing bracket
};

// Goes on with a citation that is open already.
Bracketed ReadOn(std::u16string_view text, size_t from) {
  // Leaves begin unset, as the bracket may stand in an earlier span. An empty text counts as still
  // open.
  for (size_t i = from; i < text.size(); ++i) {
    if (IsClosingBracket(text[i])) return {.state = Bracketed::kClosed, .end = i + 1};
    if (!MayStandInCitation(text[i])) return {};
  }
  return {.state = Bracketed::kOpen};
}

// Only the first opening bracket is tried. If what follows it is no citation, a later one in the
// same text is not looked for.
Bracketed FindBracketed(std::u16string_view text) {
  const auto opening = std::ranges::find_if(text, IsOpeningBracket);
  if (opening == text.end()) return {};
  const size_t begin = opening - text.begin();
  Bracketed found = ReadOn(text, begin + 1);
  found.begin = begin;
  return found;
}

// Earlier steps may have spread a citation over several spans.
void MergeSplitCitationSpans(Element& line) {
  const auto is_open = [](const Element* part) {
    return FindBracketed(PlainTextOf(*part)).state == Bracketed::kOpen;
  };
  if (std::ranges::none_of(MainChildren(line), is_open)) return;
  ChildEdit parts(line);
  // Reads on from an open part until the citation closes or fails: "[3,", "5" and "]" become one
  // span. An empty part or a foreign character ends the attempt, and the parts stay as they are.
  for (size_t i = 0; i + 1 < parts.items.size(); ++i) {
    if (!is_open(parts.items[i])) continue;
    size_t end = i + 1;
    Bracketed::State state = Bracketed::kOpen;
    while (state == Bracketed::kOpen && end < parts.items.size()) {
      const CJXQ_WideString text = PlainTextOf(*parts.items[end++]);
      state = text.empty() ? Bracketed::kNoCitation : ReadOn(text, 0).state;
    }
    if (state != Bracketed::kClosed) continue;

    Element& first = *parts.items[i];
    ElementList content(Content(first).begin(), Content(first).end());
    for (size_t j = i + 1; j < end; ++j) {
      // The content is taken out before the part is retired, so that it lives on in the first
      // span.
      const ElementList moved = TakeContentElements(*parts.items[j]);
      content.insert(content.end(), moved.begin(), moved.end());
      Retire(*parts.items[j]);
    }
    SortElementsByOrientation(content, ReadingFrame(first.GetOrientation().WithDefaults()), kLineStart);
    StoreChildren(first, std::move(content));
    parts.items.erase(parts.items.begin() + i + 1, parts.items.begin() + end);
  }
}

// ---- Citations

// Lowered text is an index, as in a formula.
bool StandsOnBaseline(const Element& span) {
  constexpr float kLowered = 0.05f;  // of the line's height
  const float shift = span.GetAttr(attr::kBaselineShift), height = span.GetAttr(attr::kLineHeight);
  // A raised span passes at once. At a line height of 12 the limit is 0.6, so text lowered by 0.5
  // still counts as on the baseline and by 0.7 does not. Without a height, only raised text
  // passes.
  return shift > kEpsilon || (height >= kEpsilon && -shift < kLowered * height);
}

void NameCitation(Element& reference, const Element& line) {
  const std::optional<int> number = NumberOf(TextOf(Content(reference)));
  if (!number) return;
  const int page = line.GetRecognizeContext().GetPageIndex();
  // ResolveCitations reads the page and the number back out of this name, so the page must stay
  // first and the number last.
  NameReference(reference, LinkName(kCitation, {page, LineNumberForNames(line), *number}), {});
}

enum class CutNumbers : bool { kNo, kYes };

// "as in [3,5] and [7]" is cut into "as in ", "[3,5]", " and ", "[7]"; with the numbers, also within the
// brackets.
std::vector<SpanPiece> PiecesAroundCitations(std::u16string_view text, CutNumbers cut_numbers) {
  std::vector<SpanPiece> pieces;
  // Positions count from the start of what is left of the text, which shrinks with each round. The
  // lengths add up to the whole text, and some may be 0: the example above gives 6, 5, 5, 3 and 0
  // without the numbers.
  for (Bracketed found = FindBracketed(text); found.state == Bracketed::kClosed;
       found = FindBracketed(text)) {
    pieces.push_back({found.begin});
    const size_t length = found.end - found.begin;
    const std::vector<SpanPiece> numbers = cut_numbers == CutNumbers::kYes
                                               ? CitationPieces(text.substr(found.begin, length))
                                               : std::vector<SpanPiece>();
    // Brackets that CitationPieces turns down, such as "[3,]", stay one piece even when numbers
    // are wanted.
    if (numbers.empty()) pieces.push_back({length});
    pieces.insert(pieces.end(), numbers.begin(), numbers.end());
    text.remove_prefix(found.end);
  }
  if (!pieces.empty()) pieces.push_back({text.size()});
  return pieces;
}

void CutCitations(const Element& line, CutNumbers cut_numbers) {
  // Copied, because cutting a span changes the children of the line during the loop.
  const StructureList parts(MainChildren(line).begin(), MainChildren(line).end());
  for (Element* part : parts) {
    // A lowered span is still cut around its brackets, but its numbers become no references.
    const bool may_cite = cut_numbers == CutNumbers::kYes && StandsOnBaseline(*part);
    const std::vector<SpanPiece> pieces =
        PiecesAroundCitations(PlainTextOf(*part), may_cite ? CutNumbers::kYes : CutNumbers::kNo);
    if (pieces.empty()) continue;
    for (Element* piece : CutSpan(*part, pieces)) {
      if (piece->Is(StructureType::kReference)) NameCitation(*piece, line);
    }
  }
}

// ---- The bibliography

using EntriesByNumber = std::map<int, Element*>;

void AddEntry(Element& item, EntriesByNumber& entries) {
  if (Children(item).empty() || !Children(item)[0]->Is(StructureType::kLine)) return;
  Element& line = *Children(item)[0];
  MergeSplitCitationSpans(line);
  // Cutting comes before the label is looked for, so that "[12]" at the start of the line is a
  // span of its own. The numbers stay uncut, as the brackets and the number are read together
  // below.
  CutCitations(line, CutNumbers::kNo);
  if (LeadingLabelOf(line).empty()) return;
  const Element& first = *MainChildren(line)[0];
  const CJXQDFLR_ElementPartList* recognized = first.FindPartList();
  const CJXQ_WideString text = first.Is(StructureType::kActualText) && recognized
                                   ? recognized->CollectEntryTexts()
                                   : PlainTextOf(first);
  std::u16string_view digits = text;
  if (digits.size() > 2 && IsOpeningBracket(digits.front()) && IsClosingBracket(digits.back()))
    digits = digits.substr(1, digits.size() - 2);
  // "[12]" and "12" both give 12, while "12." gives no entry. If a number occurs twice, the first
  // item keeps it.
  if (const std::optional<int> number = NumberOf(digits)) entries.try_emplace(*number, &item);
}

// A child that is neither an item nor a list ends the descent at once.
void CollectEntries(const Element& list, EntriesByNumber& entries) {
  if (!list.Is(StructureType::kList) || !MayNestBelow(list)) return;
  for (Element* item : Children(list)) {
    if (item->Is(StructureType::kListItem)) {
      AddEntry(*item, entries);
    } else {
      CollectEntries(*item, entries);
    }
  }
}

std::optional<int> ParseAsciiDecimal(std::string_view digits) {
  return NumberOf(CJXQ_WideString::FromLatin1(digits));
}

// Leads the open citations to the entries. One whose number has been passed over leads to its own page.
void ResolveCitations(const CJXQDFLR_RecognizeContext& context, const EntriesByNumber& entries) {
  const DocumentMemory* memory = context.options.memory;
  if (!memory || !memory->link_targets) return;
  const std::string prefix = "Reference_" + std::string(kCitation) + "_";
  const std::scoped_lock lock(memory->link_targets->mutex);
  auto& links = memory->link_targets->destinations;
  // The names are sorted, so those with the prefix follow each other and the loop can stop at the
  // first without it.
  for (auto link = links.lower_bound({.name = prefix}); link != links.end(); ++link) {
    const std::string_view name = link->first.name;
    if (!name.starts_with(prefix)) break;
    // A page index of -1 marks a target that is still open.
    if (link->second.page_index != -1) continue;
    const std::optional<int> number = ParseAsciiDecimal(name.substr(name.rfind('_') + 1));
    if (!number) continue;
    // The first entry with this number or a higher one. With entries 4, 5 and 7, citation 5 leads
    // to its entry, 6 to its own page, and 9 stays open.
    const auto entry = entries.lower_bound(*number);
    if (entry == entries.end()) continue;  // a later page may have it
    if (entry->first == *number) {
      const StructureList lines = CollectDescendants(*entry->second, StructureType::kLine);
      if (lines.empty()) continue;
      lines[0]->AppendLink({.name = link->first.name});
      link->second = DestinationAt(*lines[0]);
    } else {
      // The page is what stands between the prefix and the next underscore. If it can't be read,
      // the target stays open.
      const std::string_view page = name.substr(prefix.size(), name.find('_', prefix.size()) - prefix.size());
      link->second.page_index = ParseAsciiDecimal(page).value_or(-1);
    }
  }
}

void ReadBibliography(const Element& block) {
  EntriesByNumber entries;
  // Entries are gathered from all sections of the block before a citation is resolved. One section
  // at a time, a number that stands in a later section could seem to be passed over.
  for (const Element* section : Children(block)) {
    if (!section->Is(StructureType::kSection)) continue;
    for (const Element* child : Children(*section)) CollectEntries(*child, entries);
  }
  if (!entries.empty()) ResolveCitations(block.GetRecognizeContext(), entries);
}

const Element* FindDecorationAround(const Element& section, Decoration kind) {
  return FindAncestorIf(section, [kind](const Element& element) {
    return element.Is(StructureType::kDecoration) && HasCode(element, attr::kDecoration, kind);
  });
}

}  // namespace

void ResolveCitationsFrom(const Element& section) {
  if (const Element* bibliography = FindDecorationAround(section, Decoration::kBibliography))
    ReadBibliography(*bibliography);
}

bool MayHoldCitations(const Element& section) {
  return !FindDecorationAround(section, Decoration::kBibliography) &&
         !FindDecorationAround(section, Decoration::kFootNote);
}

std::vector<SpanPiece> CitationPieces(std::u16string_view text) {
  if (text.size() < 3 || !IsOpeningBracket(text.front())) return {};
  // Both brackets must have the same width, though FindBracketed also accepts a mixed pair.
  if (text.back() != (text.front() == u'[' ? u']' : u'］')) return {};
  std::vector<SpanPiece> pieces{{1}};
  bool in_number = false;
  for (const char16_t c : text.substr(1, text.size() - 2)) {
    if (IsNumberChar(c)) {
      // The first digit opens a reference of length 0, and each digit then adds one: "[12,5]"
      // gives the lengths 1, 2, 1, 1, 1.
      if (!std::exchange(in_number, true)) pieces.push_back({0, StructureType::kReference});
      ++pieces.back().length;
    } else {
      // A single separator stands between two numbers.
      if (!IsSeparator(c) || !std::exchange(in_number, false)) return {};
      pieces.push_back({1});
    }
  }
  // Catches a separator just before the closing bracket.
  if (!in_number) return {};
  pieces.push_back({1});
  return pieces;
}

void LinkCitations(CJXQDFLR_StructureElement& line) {
  // Most lines have no bracket at all.
  const auto may_cite = [](const Element* part) {
    return std::ranges::any_of(PlainTextOf(*part), IsOpeningBracket);
  };
  if (std::ranges::none_of(MainChildren(line), may_cite)) return;
  // Joining has to come first, since the cutting looks at one span at a time and would miss a
  // citation spread over several.
  MergeSplitCitationSpans(line);
  CutCitations(line, CutNumbers::kYes);
}

}  // namespace layout
