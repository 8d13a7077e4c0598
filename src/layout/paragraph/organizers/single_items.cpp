#include "layout/paragraph/organizers/single_items.h"

#include "base/ascii.h"
#include "base/roman_numerals.h"
#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "base/utf8.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/verdicts.h"
#include "layout/paragraph/contents/entry_lines.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/types/item_record.h"
#include "layout/paragraph/types/range_facts.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;
using enum RecordType;

constexpr float kLarger = 1.08f;  // type of headings

bool IsList(const CJXQDFLR_TBPRecord& record) { return record.TypeCode() == kList; }

// ---- Bullets

// Bullets of symbol fonts often have no Unicode. So do all letters of some fonts, and signs such as a
// telephone.
bool BeginsWithUnknownBullet(std::u16string_view text) {
  return base::IsHighSurrogate(text[0]) && base::MajorClassOf(text[2]) == base::MajorClass::Letter &&
         std::ranges::count_if(text, base::IsHighSurrogate) == 1;
}

// One behind a bullet needs no others to show what it is.
bool IsBulletedItem(const Block& block, const CJXQDFLR_TBPRecord& item) {
  constexpr size_t kLongestSign = 2;  // "·n" may be a part of a formula
  const Line& line = *block.lines[item.lines.begin];
  return IsList(item) && line.HasLabels() && line.text.size() > kLongestSign &&
         (base::IsBullet(line.text.front()) || BeginsWithUnknownBullet(line.text));
}

// ---- Is the list next to it of the same kind?

// Two items, or single entries of contents, in the order of their lines.
struct Neighbours {
  const Block& block;
  int first, second;  // lines
  RecordType type;
  const Line& a = *block.lines[first];
  const Line& b = *block.lines[second];
};

// The signs of a telephone and of a mobile: where a font has no letters for its bullets, a list has one only.
bool HaveOtherIcons(const Neighbours& items) {
  const Line &a = items.a, &b = items.b;
  return base::IsHighSurrogate(a.FirstChar()) && base::IsHighSurrogate(b.FirstChar()) &&
         a.text.Left(2) != b.text.Left(2);
}

// Text hangs behind a bullet that has no Unicode. Without that, it may be a letter of a font that names none.
bool HaveSameUnknownBullet(const Neighbours& items) {
  const auto hangs = [&](int item) {
    const Line* next = items.block.StateGetItem(item + 1);
    return next && StartsBehindLabel(*items.block.lines[item], *next);
  };
  return base::IsHighSurrogate(items.a.FirstChar()) && items.a.text.Left(2) == items.b.text.Left(2) &&
         (hangs(items.first) || hangs(items.second));
}

// Slides set inner items smaller. Their bullets are typed, or drawn: then the text begins with a letter.
bool AreItemsOfTwoLevels(const Neighbours& items) {
  const auto has_bullet = [](const Line& line) {
    return line.HasLabels() && line.labels.front().code > label_code::kBullet;
  };
  const auto is_typed = [](const Line& line) {
    return base::IsBullet(line.FirstChar()) || IsOneOf(line.FirstChar(), U"-–—*");
  };
  const auto is_drawn = [](const Line& line) {
    return base::MajorClassOf(line.FirstChar()) == base::MajorClass::Letter;
  };
  const Line &a = items.a, &b = items.b;
  return has_bullet(a) && has_bullet(b) && ((is_typed(a) && is_typed(b)) || (is_drawn(a) && is_drawn(b)));
}

// Lines of a program, or notes, whose numbers are smaller than their text. They make the usual type of a
// short line smaller than that of a long one.
bool AreCountedInSmallType(const Neighbours& items) {
  constexpr float kSameSize = 0.25f;  // points
  return IsDigitOfAnyWidth(items.a.FirstChar()) && IsNextLabel(items.a, items.b) &&
         FloatNearlyEqual(items.a.font_size_range.hi, items.b.font_size_range.hi, kSameSize);
}

constexpr Rule<bool(const Neighbours&)> kItemsOfTwoSizes[] = {
    {"one list: items of two levels", AreItemsOfTwoLevels},
    {"one list: a bullet without Unicode, and text that hangs behind it", HaveSameUnknownBullet},
    {"one list: lines counted in small type", AreCountedInSmallType},
    {"one list: they count on, and the larger one has no number of a heading",
     [](const Neighbours& items) {
       const Line& larger = items.a.font_size > items.b.font_size ? items.a : items.b;
       return !larger.has_heading_number && IsNextLabel(items.a, items.b);
     }},
};

// "5.3 Results" below items.
bool IsHeadingBesideItem(const Neighbours& items) {
  return items.type == kList && FloatRatioMaxOverMin(items.a.font_size, items.b.font_size) > kLarger &&
         !AnyOf(*items.block.context, kItemsOfTwoSizes, items);
}

constexpr Rule<bool(const Neighbours&)> kStrangers[] = {
    {"two lists: initials of names", [](const Neighbours& items) { return AreNames(items.a, items.b); }},
    {"two lists: different icons", HaveOtherIcons},
    {"two lists: a heading beside an item", IsHeadingBesideItem},
};

// ---- Is it counted with others?

enum class Beside : std::uint8_t { kAnyLine, kItemAbove };

// The labels before and after this one: "2." and "4." for "3.", "(a)" and "(c)" for "(b)", and "h)", "j)" and
// "ii)" for "i)". Of an item above, the one before.
std::vector<CJXQ_WideString> LabelsBeside(std::u16string_view label, Beside wanted) {
  const auto is_inner = [](char16_t c) { return IsDigitOfAnyWidth(c) || base::IsAsciiLetter(c); };
  const auto begin = std::ranges::find_if(label, is_inner);
  const auto end = std::find_if_not(begin, label.end(), is_inner);
  const CJXQ_WideString before(label.begin(), begin), inner(begin, end), behind(end, label.end());
  std::vector<CJXQ_WideString> beside;
  const bool is_bare = behind.empty() && !inner.empty() && IsDigitOfAnyWidth(inner[0]);
  if (inner.empty() || (behind.empty() && !(is_bare && wanted == Beside::kItemAbove))) return beside;
  const auto add = [&](const std::string& text) {
    CJXQ_WideString label = CJXQ_WideString::FromLatin1(text);
    if (base::IsAsciiLower(inner[0])) label.MakeLower();
    beside.push_back(before + label + behind);
  };
  const std::optional<int> roman = ParseRomanNumeral(inner);
  for (const int step : {-1, 1}) {
    if (step > 0 && wanted == Beside::kItemAbove) break;
    if (IsDigitOfAnyWidth(inner[0])) {
      add(std::to_string(inner.GetInteger() + step));
      continue;
    }
    if (inner.size() == 1) add(std::string(1, static_cast<char>(inner[0] + step)));
    if (roman && *roman + step > 0) add(base::RomanNumeral(*roman + step));
  }
  return beside;
}

bool HasWordBehindLabel(const Line& line) {
  const size_t blank = line.run_text.find(u' ');
  return blank != line.run_text.npos &&
         base::MajorClassOf(CharAt(line.run_text, blank + 1)) == base::MajorClass::Letter;
}

// How the items around this one begin; nothing where its label does not tell. A dot between words begins no
// line of Japanese text.
std::vector<CJXQ_WideString> HeadsBeside(const Line& line, Beside wanted) {
  const std::u16string_view text = line.run_text;
  if (IsOneOf(line.FirstChar(), U"・･") && wanted == Beside::kItemAbove)
    return {CJXQ_WideString(text.substr(0, 1))};
  if (!HasWordBehindLabel(line)) return {};
  return LabelsBeside(text.substr(0, text.find(u' ')), wanted);
}

// Whether the items around this one stand in other blocks, as between pictures. In tables rows are numbered.
bool IsCountedOnPage(const Block& block, const Line& line, Beside wanted) {
  const CJXQDFLR_StructureElement* root = block.context->result_root;
  if (!root || block.region_kind == RegionKind::kTable) return false;
  const std::vector<CJXQ_WideString> beside = HeadsBeside(line, wanted);
  if (beside.empty()) return false;
  // In another column it stands at the same place of its block.
  const auto is_below = [&](const CJXQDFLR_StructureElement& other) {
    const CJXQDFLR_StructureElement* section = FindAncestor(other, StructureType::kSection);
    const float start = block.frame.Edge(BoxOf(other), kLineStart);
    const float indent = section ? block.frame.Inset(BoxOf(other), BoxOf(*section), kLineStart) : kNaN;
    return FloatNearlyEqual(start, line.line_start, line.font_size) ||
           FloatNearlyEqual(indent, line.start_indent, line.font_size);
  };
  return std::ranges::any_of(CollectDescendants(*root, StructureType::kLine), [&](const auto* other) {
    const bool may_count = wanted == Beside::kAnyLine || HasAncestorOfType(*other, StructureType::kListItem);
    if (!may_count || !is_below(*other)) return false;
    const CJXQ_WideString text = GetStructureElementText(*other);
    return std::ranges::any_of(beside, [&](const CJXQ_WideString& label) {
      const bool is_bare = IsDigitOfAnyWidth(label.back());  // "12 boats", but not "12.5"
      return text.starts_with(label) &&
             (!is_bare || base::MajorClassOf(CharAt(text, label.size())) == base::MajorClass::Letter);
    });
  });
}

// The first lines of items that directly follow each other.
std::vector<bool> FindItemsOfLists(const Block& block, const RecordTable& records) {
  std::vector<bool> is_item(records.LineCount());
  for (int i = 0; i < records.LineCount(); ++i) {
    records.ForEachFrom(i, [&](int end, const CJXQDFLR_TBPRecord& record) {
      if (IsList(record) && records.ShortestFrom(end, IsList) &&
          IsNextLabel(*block.lines[i], *block.lines[end])) {
        is_item[i] = is_item[end] = true;
      }
    });
  }
  return is_item;
}

// ---- Is it an item?

struct SingleItem {
  const Block& block;
  const RecordTable& records;
  const CJXQDFLR_TBPRecord& record;
  const std::vector<bool>& is_item;  // of each line: an item of several that directly follow each other
  CJXQDFLR_IntRange lines = record.lines;
  const Line& line = *block.lines[lines.begin];
  const Line& last = *block.lines[lines.end - 1];
};

bool IsBoldTitle(const SingleItem& item) {
  return item.line.is_emphasized && !IsLongSentence(item.block, item.lines);
}

bool HasColumns(const SingleItem& item) {
  const auto begin = item.block.lines.begin();
  return std::any_of(begin + item.lines.begin + 1, begin + item.lines.end,
                     [](const auto& line) { return line->has_column_gaps; });
}

// Whether it begins with a letter that is no label, such as "b)" or "iii.".
bool BeginsWithWord(const SingleItem& item) {
  const std::u16string_view text = item.line.text;
  const size_t mark = text.find_first_of(u".)");
  const bool has_label = mark != text.npos && (mark == 1 || ParseRomanNumeral(text.substr(0, mark)));
  return base::MajorClassOf(item.line.FirstChar()) == base::MajorClass::Letter && !has_label;
}

// Lines of a program have small numbers.
bool IsLargerThanTextBelow(const SingleItem& item) {
  constexpr float kOneSize = 2;  // points: the range has a margin at both ends
  const Line* below = item.block.StateGetItem(item.lines.end);
  return item.lines.Length() == 1 && below && item.line.font_size > kLarger * below->font_size &&
         item.line.font_size_range.Length() < kOneSize;
}

// "a) Who? …" whose further lines start behind the label.
bool HangsBehindLetter(const SingleItem& item) {
  constexpr size_t kLabel = 3;
  const std::u16string_view label = std::u16string_view(item.line.run_text).substr(0, kLabel - 1);
  const auto begin = item.block.lines.begin();
  return item.lines.Length() > 1 && std::ranges::any_of(label, base::IsAsciiLower) &&
         StartsBehindLabel(item.line, *item.block.lines[item.lines.begin + 1]) &&
         std::any_of(begin + item.lines.begin, begin + item.lines.end, [&](const auto& line) {
           const std::u16string_view text = line->run_text;
           return ContainsAny(text.substr(std::min(text.size(), kLabel)), U".?!。？！");
         });
}

// "12 % \begin{verse}" or "13 \def\ttdefault{cmtt}".
bool IsProgramLine(const Line& line) {
  const auto sign = std::ranges::find_if_not(line.text, IsDigitOfAnyWidth);
  return sign != line.text.begin() && sign != line.text.end() && IsOneOf(*sign, U"%\\{}#<");
}

bool IsNextItem(const Line& item, const Line& line) {
  constexpr float kSameSize = 0.5f;  // points
  return FloatNearlyEqual(item.line_start, line.line_start, line.font_size) &&
         FloatNearlyEqual(item.font_size, line.font_size, kSameSize) && IsNextLabel(item, line);
}

// Whether a list of several items leads to this one, or goes on from it, whatever stands between.
bool BelongsToList(const SingleItem& item) {
  const Block& block = item.block;
  const Line *above = &item.line, *below = above;
  const bool has_bullet = above->labels.front().code > label_code::kBullet;
  if (has_bullet) return IsCountedOnPage(block, *above, Beside::kItemAbove);  // titles may have one, too
  if (IsProgramLine(*above)) return false;
  for (int i = item.lines.end; i < std::ssize(item.is_item); ++i) {
    if (!IsNextItem(*below, *block.lines[i])) continue;
    if (item.is_item[i]) return true;
    below = block.lines[i].get();
  }
  for (int i = item.lines.begin - 1; i >= 0; --i) {
    if (!IsNextItem(*block.lines[i], *above)) continue;
    if (item.is_item[i]) return true;
    above = block.lines[i].get();
  }
  return IsCountedOnPage(block, *above, Beside::kItemAbove);
}

// A longer record with more items may begin with the same line.
bool IsWhole(const SingleItem& item) {
  return item.records.LongestFrom(item.lines.begin, IsList) == &item.record;
}

bool EndsSentence(const SingleItem& item) {
  return item.last.ends_with_sentence_mark || IsOneOf(item.last.LastChar(), U",;:，；：。");
}

// "3." between other text, where the block has "2." or "4." as well.
bool IsCountedInBlock(const SingleItem& item) {
  const Line& line = item.line;
  for (int i = 0; i < item.block.StateGetItemCount(); ++i) {
    const Line& other = *item.block.lines[i];
    if (!other.HasLabels() || other.labels.front().form != line.labels.front().form) continue;
    if (i < item.lines.begin ? IsNextLabel(other, line) : i >= item.lines.end && IsNextLabel(line, other))
      return true;
  }
  return false;
}

struct ItemRule {
  std::string_view name;
  bool (*holds)(const SingleItem&);
  bool is_item;
};

// Asked in order. What ends no sentence is rather a heading, unless it belongs to a list.
constexpr ItemRule kItemRules[] = {
    {"no item: an entry of contents", [](const SingleItem& item) { return !IsList(item.record); }, false},
    {"no item: the number of a section",
     [](const SingleItem& item) { return NumbersOfLabel(item.line).size() > 1; }, false},
    {"no item: a bold title", IsBoldTitle, false},
    {"no item: the mark of a note, or of a law's section",
     [](const SingleItem& item) { return IsOneOf(item.line.FirstChar(), U"*＊※§"); }, false},
    {"no item: rows with columns", HasColumns, false},
    {"no item: it begins with a word", BeginsWithWord, false},
    {"an item: its text hangs behind a letter",
     [](const SingleItem& item) {
       return IsWhole(item) && !IsLargerThanTextBelow(item) && HangsBehindLetter(item);
     },
     true},
    {"an item: a list leads to it",
     [](const SingleItem& item) {
       return IsWhole(item) && !IsLargerThanTextBelow(item) && BelongsToList(item);
     },
     true},
    {"no item: larger than the text below", IsLargerThanTextBelow, false},
    {"no item: a title that ends with a bracket",
     [](const SingleItem& item) {
       return item.lines.Length() == 1 &&
              GetCharClass(item.line.LastChar()) == base::CharClass::ClosePunctuation;
     },
     false},
    {"no item: it ends no sentence", [](const SingleItem& item) { return !EndsSentence(item); }, false},
    {"an item: its block counts on", IsCountedInBlock, true},
    {"an item: the page counts on",
     [](const SingleItem& item) { return IsCountedOnPage(item.block, item.line, Beside::kAnyLine); }, true},
    {"no item: nothing counts on", [](const SingleItem&) { return true; }, false},
};

bool IsItem(const SingleItem& item) {
  const ItemRule& rule =
      *std::ranges::find_if(kItemRules, [&](const ItemRule& other) { return other.holds(item); });
  NoteDecision(*item.block.context, rule.name);
  return rule.is_item;
}

// Calls `visit` for all lists and parts of contents that hold a single item; it may replace them.
template <class Visit>
void ForEachSingleItem(const Block& block, const RecordTable& records, Visit visit) {
  for (int i = 0; i < records.LineCount(); ++i) {
    std::vector<RecordRef> found;
    records.ForEachFrom(i, [&](int, CJXQDFLR_TBPRecord& record) {
      const bool has_items = record.TypeCode() == kList || record.TypeCode() == kContents;
      if (has_items && !IsBulletedItem(block, record) &&
          static_cast<const ItemRecord&>(record).segments.front().items.size() == 1)
        found.emplace_back(&record);
    });
    for (const RecordRef& record : found) visit(*record);
  }
}

bool IsHeading(const RecordRef& record) { return record && record->TypeCode() == kTitle; }

// What the lines of a lone item are after all: a heading such as "1. Introduction", or a paragraph. May be
// null.
RecordRef HeadingOrParagraph(Block& block, CJXQDFLR_IntRange lines) {
  RecordRef heading = block.title_recognizer ? block.title_recognizer->CreateRecord(lines) : nullptr;
  const bool is_heading = heading && std::ranges::all_of(block.recognizers, [&](const auto& recognizer) {
                            return recognizer->AcceptRecord(*heading);
                          });
  return is_heading ? std::move(heading) : block.paragraph_recognizer->CreateRecord(lines);
}

// Contents that consist of a single entry: in a frame, or as the only text of the page.
bool IsContentsOfOneEntry(const Block& block, const RecordTable& records) {
  const CJXQDFLR_StructureElement& section = *block.element;
  const int count = section.GetContents().Count();
  if (count == 1 && HasAncestorOfType(section, StructureType::kDecoration) &&
      !block.lines.front()->has_leader)
    return true;
  const CJXQDFLR_StructureElement* root = block.context->result_root;
  if (count >= 3 || !root || std::ranges::count_if(Children(*root), [](const auto* child) {
                               return child->Is(StructureType::kSection);
                             }) != 1) {
    return false;
  }
  int entries = 0;
  for (int i = 0; i < records.LineCount(); ++i) {
    const CJXQDFLR_TBPRecord* record = records.Find({i, i + 1});
    entries += record && record->TypeCode() == kContents && block.lines[i]->has_leader &&
               HasPageReference(*block.lines[i]);
  }
  return entries == 1;
}

}  // namespace

void DemoteLoneEntries(Block& block, RecordTable& records) {
  if (IsContentsOfOneEntry(block, records)) return;
  const std::vector<bool> is_item = FindItemsOfLists(block, records);
  ForEachSingleItem(block, records, [&](const CJXQDFLR_TBPRecord& item) {
    const RecordType type = item.TypeCode();
    const CJXQDFLR_IntRange lines = item.lines;
    const auto is_alike = [&](const CJXQDFLR_TBPRecord& record) {
      const auto [first, second] = std::minmax(lines.begin, record.lines.begin);
      return record.TypeCode() == type &&
             !AnyOf(*block.context, kStrangers, Neighbours{block, first, second, type});
    };
    const bool is_block_of_two = type == kList && block.StateGetItemCount() == 2 && lines.Length() == 2;
    if (is_block_of_two || records.ShortestFrom(lines.end, is_alike) ||
        records.LongestUpTo(lines.begin, is_alike))
      return;
    RecordRef record = HeadingOrParagraph(block, lines);
    if (!IsHeading(record) && IsItem({block, records, item, is_item})) return;
    const bool is_found = record != nullptr;
    records.Set(lines, std::move(record));
    for (int i = lines.begin; i < lines.end && !is_found; ++i) {
      const CJXQDFLR_IntRange line{i, i + 1};
      if (!records.Find(line)) records.Set(line, block.dumb_recognizer->CreateRecord(line));
    }
  });
}

void DemoteSingleItemRecords(Block& block, RecordTable& records) {
  const std::vector<bool> is_item = FindItemsOfLists(block, records);
  ForEachSingleItem(block, records, [&](const CJXQDFLR_TBPRecord& item) {
    const bool is_title = item.lines.Length() == 1 && block.lines[item.lines.begin]->is_contents_title;
    if (item.TypeCode() == kContents && !is_title) return;
    RecordRef record = HeadingOrParagraph(block, item.lines);
    if (record && (IsHeading(record) || !IsItem({block, records, item, is_item})))
      records.Set(item.lines, std::move(record));
  });
}

}  // namespace layout
