#include "layout/paragraph/organizers/contents_repair.h"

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
#include "layout/paragraph/contents/contents_recognizer.h"
#include "layout/paragraph/contents/entry_lines.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/types/outline_level.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;
using enum RecordType;

bool IsContents(const CJXQDFLR_TBPRecord& record) { return record.TypeCode() == kContents; }

// What an entry may have been taken for.
bool MayBeEntry(const CJXQDFLR_TBPRecord& record) {
  return record.TypeCode() == kSingleLine || record.TypeCode() == kParagraph || record.TypeCode() == kList ||
         record.TypeCode() == kTitle;
}

CJXQDFLR_IntRange OneLine(int index) { return {index, index + 1}; }

void ReplaceByEntry(Block& block, CJXQDFLR_IntRange lines, RecordTable& records) {
  if (!block.contents_recognizer) return;
  auto& recognizer = static_cast<CJXQDFLR_TBPTOCRecognizer&>(*block.contents_recognizer);
  RecordRef entry =
      lines.Length() == 1 ? recognizer.CreateSingleLineRecord(lines) : recognizer.CreateTwoLineRecord(lines);
  if (entry) records.Set(lines, std::move(entry));
}

// ---- The entries of one line each

struct EntryRun {
  int first = -1, last = -1, count = 0;

  int Length() const { return last - first + 1; }
  bool IsDense() const {
    constexpr int kFewest = 5;
    return first >= 0 && last > 0 && Length() >= kFewest && count >= static_cast<int>(0.8f * Length());
  }
};

EntryRun FindEntries(const RecordTable& records) {
  EntryRun run;
  for (int i = 0; i < records.LineCount(); ++i) {
    const CJXQDFLR_TBPRecord* record = records.Find(OneLine(i));
    if (!record || !IsContents(*record)) continue;
    if (run.first < 0) run.first = i;
    run.last = i;
    ++run.count;
  }
  return run;
}

// ---- Is there room for an entry between two others?

CJXQDFLR_FloatRange RecordCrossExtent(const Block& block, const CJXQDFLR_TBPRecord& record) {
  CJXQDFLR_FloatRange extent;
  for (int i = record.lines.begin; i < record.lines.end; ++i)
    extent.Union(block.frame.Across(block.lines[i]->bbox));
  return extent;
}

bool FitsBetween(const Block& block, const EntryRun& run, const CJXQDFLR_TBPRecord& candidate,
                 const CJXQDFLR_TBPRecord& above, const CJXQDFLR_TBPRecord& below) {
  constexpr float kLeastShare = 0.5f, kLeastShareInLongRun = 0.15f;
  CJXQDFLR_RangeList extents;
  extents.InsertRange(RecordCrossExtent(block, above));
  extents.InsertRange(RecordCrossExtent(block, below));
  const CJXQDFLR_FloatRange gap = extents.GapAt(0), extent = RecordCrossExtent(block, candidate);
  if (!gap.HasLength() || !extent.HasLength()) return false;

  const bool is_long_run = static_cast<float>(run.count) > 0.85f * static_cast<float>(run.count + 1);
  const float share = is_long_run && gap.Contains(extent) ? kLeastShareInLongRun : kLeastShare;
  const float margin = extent.Length() / 3;
  if (extent.Length() > share * gap.Length() && gap.Inflated(margin, margin).Contains(extent)) return true;
  return block.lines[candidate.lines.begin]->is_link && gap.Length() < 3 * extent.Length() &&
         FloatRangesOverlapByRatio(gap, extent, 0.9f);
}

// ---- Above the run

// Whether nothing but what has been set aside, or its own background, comes before the block on the page.
bool OpensPage(const Block& block) {
  const CJXQDFLR_StructureElement* root = block.context->result_root;
  if (!root) return false;
  const auto is_on_background = [&](const CJXQDFLR_StructureElement& group) {
    const StructureSpan children = Children(group);
    if (!group.Is(StructureType::kGroup) || children.size() != 2) return false;
    const int own = children[0] == block.element ? 0 : 1;
    return children[own] == block.element && children[1 - own]->Is(StructureType::kFigure) &&
           HasCode(*children[1 - own], attr::kPlacement, Placement::kBackground);
  };
  bool is_seen = false;
  for (const CJXQDFLR_StructureElement* child : Children(*root)) {
    const Decoration decoration = child->GetAttr(attr::kDecoration);
    const bool is_set_aside = child->Is(StructureType::kArtifacts) ||
                              (child->Is(StructureType::kDecoration) &&
                               (decoration == Decoration::kWatermark || decoration == Decoration::kHeader ||
                                decoration == Decoration::kFooter));
    if (is_set_aside) continue;
    if (child != block.element && (is_seen || !is_on_background(*child))) return false;
    is_seen = true;
  }
  return !Children(*root).empty();
}

void RepairHeading(Block& block, RecordTable& records, const EntryRun& run) {
  if (run.first != 1) return;
  const CJXQDFLR_TBPRecord* heading = records.Find(OneLine(0));
  const Line &above = *block.lines[0], &line = *block.lines[1];
  if (heading && heading->TypeCode() == kParagraph && block.LineGapBefore(1) <= 0.65f * line.font_size &&
      std::fabs(above.font_size - line.font_size) <= 2.5f && !above.text.empty() &&
      std::abs(above.indent_level - line.indent_level) < 2 && OpensPage(block)) {
    ReplaceByEntry(block, OneLine(0), records);
  }
}

// Between the line "Contents" and a run that begins soon after it.
void RepairLinesBelowTitle(Block& block, RecordTable& records, const EntryRun& run) {
  if (run.first * 10 >= run.last) return;
  int title = run.first - 1;
  for (; title >= 0; --title) {
    const CJXQDFLR_TBPRecord* record = records.Find(OneLine(title));
    if (!record || !MayBeEntry(*record)) return;
    if (block.lines[title]->has_caption_keyword) break;
  }
  if (title < 0) return;
  for (int i = title + 1; i < run.first; ++i) {
    const CJXQDFLR_TBPRecord *record = records.Find(OneLine(i)), *above = records.Find(OneLine(i - 1)),
                             *below = records.Find(OneLine(i + 1));
    if (!record || !above || !below) return;
    if (FitsBetween(block, run, *record, *above, *below)) ReplaceByEntry(block, OneLine(i), records);
  }
}

// ---- Within the run

// Replaces the record for these lines when it stands between two entries.
void RepairBetweenEntries(Block& block, RecordTable& records, const EntryRun& run, CJXQDFLR_IntRange lines) {
  const CJXQDFLR_TBPRecord* record = records.Find(lines);
  if (!record || !MayBeEntry(*record)) return;
  if (records.ShortestFrom(lines.begin, IsContents) || records.LongestUpTo(lines.begin + 1, IsContents))
    return;
  const CJXQDFLR_TBPRecord* above = records.LongestUpTo(lines.begin, IsContents);
  const CJXQDFLR_TBPRecord* below = records.ShortestFrom(lines.end, IsContents);
  if (above && below && FitsBetween(block, run, *record, *above, *below))
    ReplaceByEntry(block, lines, records);
}

bool IsHeadingOrLongItem(const Block& block, const CJXQDFLR_TBPRecord& record) {
  if (record.TypeCode() == kTitle) return GetRangeOutlineLevel(block, record.lines) >= 1;
  if (record.TypeCode() != kList) return false;
  const auto& segments = static_cast<const ItemRecord&>(record).segments;
  return segments.size() != 1 || segments.front().lines.Length() != 1;
}

// A short number at the start or end of the line above it.
bool IsTailOf(const Block& block, const Line& tail, const Line& line) {
  constexpr size_t kLongestNumber = 4;
  if (line.has_caption_keyword || tail.has_caption_keyword || line.is_short_number || !tail.is_short_number ||
      tail.text.size() > kLongestNumber) {
    return false;
  }
  const CJXQDFLR_FloatRange whole = block.frame.Along(line.bbox), end = block.frame.Along(tail.bbox);
  const float height = std::max(line.line_height, tail.line_height);
  return end.Length() * 8 <= whole.Length() && end.Length() <= 4 * height &&
         std::min(std::fabs(whole.lo - end.lo), std::fabs(whole.hi - end.hi)) <= height;
}

void RepairRun(Block& block, RecordTable& records, const EntryRun& run) {
  for (int i = run.first + 1; i < run.last; ++i) {
    const CJXQDFLR_TBPRecord* record = records.Find(OneLine(i));
    if (record && !block.lines[i]->has_caption_keyword && !IsHeadingOrLongItem(block, *record))
      RepairBetweenEntries(block, records, run, OneLine(i));
  }
  for (int i = run.first + 1; i + 1 < run.last; ++i) {
    const CJXQDFLR_TBPRecord* record = records.Find({i, i + 2});
    if (record && record->TypeCode() != kList && record->TypeCode() != kTitle &&
        IsTailOf(block, *block.lines[i + 1], *block.lines[i])) {
      RepairBetweenEntries(block, records, run, {i, i + 2});
    }
  }
}

// ---- Single items

// Bullets of symbol fonts often have no Unicode. So do all letters of some fonts, and signs such as a
// telephone.
bool BeginsWithUnknownBullet(std::u16string_view text) {
  return base::IsHighSurrogate(text[0]) && base::MajorClassOf(text[2]) == base::MajorClass::Letter &&
         std::ranges::count_if(text, base::IsHighSurrogate) == 1;
}

// One behind a bullet needs no others to show what it is.
bool IsBulletedItem(const Block& block, const CJXQDFLR_TBPRecord& item) {
  constexpr size_t kFewestLetters = 3;
  const Line& line = *block.lines[item.lines.begin];
  return item.TypeCode() == kList && line.HasLabels() && line.text.size() > kFewestLetters &&
         (base::IsBullet(line.text.front()) || BeginsWithUnknownBullet(line.text));
}

constexpr float kLarger = 1.08f;  // type of headings

// What hangs behind the label of an item may be smaller, too. Lines of a program have small numbers.
bool IsLargerThanTextBelow(const Block& block, CJXQDFLR_IntRange lines) {
  constexpr float kOneSize = 2;  // points: the range has a margin at both ends
  if (lines.Length() != 1 || lines.end >= block.StateGetItemCount()) return false;
  const Line &line = *block.lines[lines.begin], &below = *block.lines[lines.end];
  return line.font_size > kLarger * below.font_size && line.font_size_range.Length() < kOneSize &&
         !StartsBehindLabel(line, below);
}

// "1. Summary (draft)", or a numbered line in larger type than the text below it.
bool IsRatherHeading(const Block& block, CJXQDFLR_IntRange lines) {
  return IsLargerThanTextBelow(block, lines) ||
         (lines.Length() == 1 &&
          GetCharClass(block.lines[lines.begin]->LastChar()) == base::CharClass::ClosePunctuation);
}

// The signs of a telephone and of a mobile: where a font has no letters for its bullets, a list has one only.
bool HaveOtherIcons(const Line& a, const Line& b) {
  return base::IsHighSurrogate(a.FirstChar()) && base::IsHighSurrogate(b.FirstChar()) &&
         a.text.Left(2) != b.text.Left(2);
}

// Text hangs behind a bullet that has no Unicode. Without that, it may be a letter of a font that names none.
bool HaveSameUnknownBullet(const Block& block, int first, int second) {
  const Line &a = *block.lines[first], &b = *block.lines[second];
  const auto hangs = [&](int item) {
    const Line* next = block.StateGetItem(item + 1);
    return next && StartsBehindLabel(*block.lines[item], *next);
  };
  return base::IsHighSurrogate(a.FirstChar()) && a.text.Left(2) == b.text.Left(2) &&
         (hangs(first) || hangs(second));
}

// Slides set inner items smaller. Their bullets are typed, or drawn: then the text begins with a letter.
bool AreItemsOfTwoLevels(const Line& a, const Line& b) {
  const auto has_bullet = [](const Line& line) {
    return line.HasLabels() && line.labels.front().code > label_code::kBullet;
  };
  const auto is_typed = [](const Line& line) {
    return base::IsBullet(line.FirstChar()) || IsOneOf(line.FirstChar(), U"-–—*");
  };
  const auto is_drawn = [](const Line& line) {
    return base::MajorClassOf(line.FirstChar()) == base::MajorClass::Letter;
  };
  return has_bullet(a) && has_bullet(b) && ((is_typed(a) && is_typed(b)) || (is_drawn(a) && is_drawn(b)));
}

// Lines of a program, or notes, whose numbers are smaller than their text. They make the usual type of a
// short line smaller than that of a long one.
bool AreCountedInSmallType(const Line& a, const Line& b) {
  constexpr float kSameSize = 0.25f;  // points
  return IsDigitOfAnyWidth(a.FirstChar()) && IsNextLabel(a, b) &&
         FloatNearlyEqual(a.font_size_range.hi, b.font_size_range.hi, kSameSize);
}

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
  const auto is_list = [](const CJXQDFLR_TBPRecord& record) { return record.TypeCode() == kList; };
  std::vector<bool> is_item(records.LineCount());
  for (int i = 0; i < records.LineCount(); ++i) {
    records.ForEachFrom(i, [&](int end, const CJXQDFLR_TBPRecord& record) {
      if (is_list(record) && records.ShortestFrom(end, is_list) &&
          IsNextLabel(*block.lines[i], *block.lines[end])) {
        is_item[i] = is_item[end] = true;
      }
    });
  }
  return is_item;
}

bool IsNextItem(const Line& item, const Line& line) {
  constexpr float kSameSize = 0.5f;  // points
  return FloatNearlyEqual(item.line_start, line.line_start, line.font_size) &&
         FloatNearlyEqual(item.font_size, line.font_size, kSameSize) &&
         item.is_emphasized == line.is_emphasized && IsNextLabel(item, line);
}

// "12 % \begin{verse}" or "13 \def\ttdefault{cmtt}".
bool IsProgramLine(const Line& line) {
  const auto sign = std::ranges::find_if_not(line.text, IsDigitOfAnyWidth);
  return sign != line.text.begin() && sign != line.text.end() && IsOneOf(*sign, U"%\\{}#<");
}

// Whether a list of several items leads to this one, or goes on from it, whatever stands between.
bool BelongsToList(const Block& block, CJXQDFLR_IntRange lines, const std::vector<bool>& is_item) {
  const Line *above = block.lines[lines.begin].get(), *below = above;
  const bool has_bullet = above->labels.front().code > label_code::kBullet;
  if (has_bullet) return IsCountedOnPage(block, *above, Beside::kItemAbove);  // titles may have one, too
  if (IsProgramLine(*above)) return false;
  for (int i = lines.end; i < std::ssize(is_item); ++i) {
    if (!IsNextItem(*below, *block.lines[i])) continue;
    if (is_item[i]) return true;
    below = block.lines[i].get();
  }
  for (int i = lines.begin - 1; i >= 0; --i) {
    if (!IsNextItem(*block.lines[i], *above)) continue;
    if (is_item[i]) return true;
    above = block.lines[i].get();
  }
  return IsCountedOnPage(block, *above, Beside::kItemAbove);
}

// "a) Who? …" whose further lines start behind the label.
bool HangsBehindLetter(const Block& block, CJXQDFLR_IntRange lines) {
  const Line& line = *block.lines[lines.begin];
  const std::u16string_view label = std::u16string_view(line.run_text).substr(0, 2);
  return lines.Length() > 1 && block.region_kind != RegionKind::kTable &&
         std::ranges::any_of(label, base::IsAsciiLower) &&
         StartsBehindLabel(line, *block.lines[lines.begin + 1]) &&
         std::any_of(block.lines.begin() + lines.begin, block.lines.begin() + lines.end,
                     [](const auto& line) {
                       const std::u16string_view text = line->run_text;
                       return ContainsAny(text.substr(std::min<size_t>(text.size(), 3)), U".?!。？！");
                     });
}

// "b)" or "iii.".
bool HasLetterLabel(const Line& line) {
  const std::u16string_view text = line.text;
  const size_t mark = text.find_first_of(u".)");
  return mark != text.npos && (mark == 1 || ParseRomanNumeral(text.substr(0, mark)));
}

// "3." between other text, where the block or the page has "2." or "4." as well. What ends no sentence is
// rather a heading, unless it belongs to a list. What begins with an asterisk is a note, and what begins with
// "§" the title of a law's section. Rows with columns go on with no item.
bool IsCounted(const Block& block, const RecordTable& records, const CJXQDFLR_TBPRecord& item,
               const std::vector<bool>& is_item) {
  const Line &line = *block.lines[item.lines.begin], &last = *block.lines[item.lines.end - 1];
  if (item.TypeCode() != kList || NumbersOfLabel(line).size() > 1 ||
      (line.is_emphasized && !IsLongSentence(block, item.lines)) || IsOneOf(line.FirstChar(), U"*＊※§")) {
    return false;
  }
  for (int i = item.lines.begin + 1; i < item.lines.end; ++i) {
    if (block.lines[i]->has_column_gaps) return false;
  }
  if (base::MajorClassOf(line.FirstChar()) == base::MajorClass::Letter && !HasLetterLabel(line)) return false;
  const CJXQDFLR_TBPRecord* whole =
      records.LongestFrom(item.lines.begin, [](const auto& record) { return record.TypeCode() == kList; });
  if (whole == &item && !IsLargerThanTextBelow(block, item.lines) &&
      (HangsBehindLetter(block, item.lines) || BelongsToList(block, item.lines, is_item))) {
    return true;
  }
  if (IsRatherHeading(block, item.lines) ||
      !(last.ends_with_sentence_mark || IsOneOf(last.LastChar(), U",;:，；：。"))) {
    return false;
  }
  for (int i = 0; i < block.StateGetItemCount(); ++i) {
    const Line& other = *block.lines[i];
    if (!other.HasLabels() || other.labels.front().form != line.labels.front().form) continue;
    if (i < item.lines.begin ? IsNextLabel(other, line) : i >= item.lines.end && IsNextLabel(line, other))
      return true;
  }
  return IsCountedOnPage(block, line, Beside::kAnyLine);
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
    const CJXQDFLR_TBPRecord* record = records.Find(OneLine(i));
    entries +=
        record && IsContents(*record) && block.lines[i]->has_leader && HasPageReference(*block.lines[i]);
  }
  return entries == 1;
}

}  // namespace

void RepairContentsLines(Block& block, RecordTable& records) {
  const EntryRun run = FindEntries(records);
  if (!run.IsDense()) return;
  RepairHeading(block, records, run);
  RepairLinesBelowTitle(block, records, run);
  RepairRun(block, records, run);
}

void DemoteLoneEntries(Block& block, RecordTable& records) {
  if (IsContentsOfOneEntry(block, records)) return;
  const std::vector<bool> is_item = FindItemsOfLists(block, records);
  ForEachSingleItem(block, records, [&](const CJXQDFLR_TBPRecord& item) {
    const RecordType type = item.TypeCode();
    const CJXQDFLR_IntRange lines = item.lines;
    const auto is_alike = [&](const CJXQDFLR_TBPRecord& record) {
      const auto [first, second] = std::minmax(lines.begin, record.lines.begin);
      const Line &a = *block.lines[first], &b = *block.lines[second];
      const Line& larger = a.font_size > b.font_size ? a : b;
      const bool is_heading_beside =
          type == kList && !AreItemsOfTwoLevels(a, b) && !HaveSameUnknownBullet(block, first, second) &&
          (larger.has_heading_number || !IsNextLabel(a, b)) &&
          FloatRatioMaxOverMin(a.font_size, b.font_size) > kLarger && !AreCountedInSmallType(a, b);
      return record.TypeCode() == type && !AreNames(a, b) && !HaveOtherIcons(a, b) &&
             !is_heading_beside;  // "5.3 Results" below items
    };
    const bool is_block_of_two = type == kList && block.StateGetItemCount() == 2 && lines.Length() == 2;
    if (is_block_of_two || records.ShortestFrom(lines.end, is_alike) ||
        records.LongestUpTo(lines.begin, is_alike))
      return;
    RecordRef record = HeadingOrParagraph(block, lines);
    if (IsCounted(block, records, item, is_item) && !IsHeading(record)) return;
    const bool is_found = record != nullptr;
    records.Set(lines, std::move(record));
    for (int i = lines.begin; i < lines.end && !is_found; ++i) {
      if (!records.Find(OneLine(i))) records.Set(OneLine(i), block.dumb_recognizer->CreateRecord(OneLine(i)));
    }
  });
}

void DemoteSingleItemRecords(Block& block, RecordTable& records) {
  const std::vector<bool> is_item = FindItemsOfLists(block, records);
  ForEachSingleItem(block, records, [&](const CJXQDFLR_TBPRecord& item) {
    const bool is_title = item.lines.Length() == 1 && block.lines[item.lines.begin]->is_contents_title;
    if (item.TypeCode() == kContents && !is_title) return;
    const CJXQDFLR_IntRange lines = item.lines;
    RecordRef record = HeadingOrParagraph(block, lines);
    if (record && (IsHeading(record) || !IsCounted(block, records, item, is_item)))
      records.Set(lines, std::move(record));
  });
}

}  // namespace layout
