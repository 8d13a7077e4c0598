// Small kana above a word, or to the right of one in vertical text, tell how it is read:
//
//            にほん
//       私は 日本 の文章をよみます
//
// Text over other text is taken apart character by character; both must stay whole.

#include <unordered_set>

#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/kana.h"
#include "layout/textrun/overlap/overlap_group.h"

namespace layout {
namespace {

struct Reading {
  ElementList texts;
  CJXQDFLR_Rect box;
  float font_size = 0;
};

// Dots that stress a word are no reading.
bool IsLetterOrNumber(char32_t c) {
  const base::MajorClass kind = base::MajorOf(GetCharClass(c));
  return kind == base::MajorClass::Letter || kind == base::MajorClass::Number;
}

// Kana that follow each other closely at one height.
std::vector<Reading> FindRowsOfKana(const ItemList& items, const ReadingFrame& frame) {
  constexpr float kAlike = 0.9f, kWidestGap = 0.6f;  // the second in font sizes
  ElementList kana;
  for (IJXQDFLR_Element* item : items) {
    CJXQDFLR_ContentElement* content = item->AsContentElement();
    if (!content || !content->IsText() || !BoxOf(*content, frame).HasArea()) continue;
    const CJXQ_WideString text = content->GetText();
    if (IsKanaText(text) && std::ranges::any_of(text, IsLetterOrNumber)) kana.push_back(content);
  }
  SortElementsByOrientation(kana, frame, kLineStart);
  std::vector<Reading> rows;
  for (CJXQDFLR_ContentElement* text : kana) {
    const CJXQDFLR_Rect box = BoxOf(*text, frame);
    const float size = GetElementFontSize(*text).value_or(0);
    const auto goes_on = [&](const Reading& row) {
      return std::min(size, row.font_size) > kAlike * std::max(size, row.font_size) &&
             frame.Across(row.box).ContainsValue(frame.Across(box).Center()) &&
             frame.GapAlong(row.box, box) < kWidestGap * size;
    };
    const auto row = std::ranges::find_if(rows, goes_on);
    if (row == rows.end()) {
      rows.push_back({{text}, box, size});
    } else {
      row->texts.push_back(text);
      row->box.Union(box);
    }
  }
  return rows;
}

struct ReadCharacter {
  CJXQDFLR_TextElement* text;
  int index;
  float place;  // along the line
  bool is_kana;
};

// The characters that the reading is for, in the order of the line. Kana beside them need none, but may stand
// below its ends.
std::vector<ReadCharacter> FindWord(const Reading& reading, const ItemList& items,
                                    const ReadingFrame& frame) {
  constexpr float kGreatestSize = 0.65f, kTouching = 0.5f;  // of the word's font size
  constexpr float kShorter = 0.6f;  // of its own: a word may begin before its reading, and end behind it
  const float shorter = kShorter * reading.font_size;
  const CJXQDFLR_FloatRange along = frame.Along(reading.box).Inflated(shorter, shorter);
  std::vector<ReadCharacter> word;
  for (IJXQDFLR_Element* item : items) {
    CJXQDFLR_TextElement* text = AsTextElement(item->AsContentElement());
    const float size = text ? GetElementFontSize(*text).value_or(0) : 0;
    if (!(reading.font_size <= kGreatestSize * size) ||
        std::fabs(frame.GapAcross(reading.box, BoxOf(*text, frame))) > kTouching * size) {
      continue;
    }
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const CJXQDFLR_Rect box =
          frame.rotation() ? text->GetCharRotatedBBox(i, *frame.rotation()) : text->GetCharBBox(i);
      const float place = frame.Along(box).Center();
      const char32_t c = text->GetCharCodePoint(i);
      if (box.HasArea() && along.ContainsValue(place))
        word.push_back({text, i, place * frame.Sign(kLineStart), !IsLetterOrNumber(c) || IsKana(c)});
    }
  }
  std::ranges::stable_sort(word, {}, &ReadCharacter::place);
  while (!word.empty() && word.back().is_kana) word.pop_back();
  word.erase(word.begin(), std::ranges::find(word, false, &ReadCharacter::is_kana));
  if (std::ranges::any_of(word, &ReadCharacter::is_kana)) word.clear();
  return word;
}

// Cuts the word out of its texts. The pieces around it become items.
ElementList CutOut(const std::vector<ReadCharacter>& word, ItemList& items) {
  std::vector<std::pair<CJXQDFLR_TextElement*, CJXQDFLR_IntRange>> parts;  // bold text may be printed twice
  for (const ReadCharacter& character : word) {
    const auto part = std::ranges::find(parts, character.text, [](const auto& p) { return p.first; });
    if (part == parts.end()) {
      parts.push_back({character.text, {character.index, character.index + 1}});
    } else {
      part->second = {std::min(part->second.begin, character.index),
                      std::max(part->second.end, character.index + 1)};
    }
  }
  ElementList pieces;
  for (auto [text, range] : parts) {
    if (range.begin > text->GetCharIntRange().begin) {
      text = &text->SplitOffTail(range.begin);
      items.push_back(text);
    }
    if (range.end < text->GetCharIntRange().end) items.push_back(&text->SplitOffTail(range.end));
    pieces.push_back(text);
  }
  return pieces;
}

}  // namespace

std::vector<RunPlan> TakeReadings(ItemList& items, const ReadingFrame& frame) {
  std::vector<RunPlan> stacks;
  std::unordered_set<const IJXQDFLR_Element*> taken;
  for (Reading& reading : FindRowsOfKana(items, frame)) {
    const std::vector<ReadCharacter> characters = FindWord(reading, items, frame);
    if (characters.empty()) continue;
    const ElementList word = CutOut(characters, items);
    taken.insert(word.begin(), word.end());
    taken.insert(reading.texts.begin(), reading.texts.end());
    stacks.push_back({.rows = {PlanRow(std::move(reading.texts), frame), PlanRow(word, frame)}});
    std::erase_if(items, [&](const IJXQDFLR_Element* item) { return taken.contains(item); });
  }
  return stacks;
}

}  // namespace layout
