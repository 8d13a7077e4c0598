// Finds fields by the label before them: "Name:" and room to write.

#include <algorithm>
#include <map>

#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/forms/form_field.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr char32_t kYear = U'年', kMonth = U'月', kDay = U'日';

constexpr bool IsColonChar(char32_t c) { return c == U':' || c == U'：'; }
constexpr bool IsOneOf(char32_t c, std::u32string_view characters) {
  return characters.find(c) != characters.npos;
}
constexpr bool IsOpeningBracket(char32_t c) { return IsOneOf(c, U"([{⸨（"); }
constexpr bool IsClosingBracket(char32_t c) { return IsOneOf(c, U")]}⸩）"); }

// A character with its box, the span that holds it and its place there, which CutOutFields() needs
// to cut it out.
struct LineChar {
  char32_t code_point;
  CJXQDFLR_Rect box;
  Element* span;
  FieldCharacter place;
};

// What a line that runs to the right has as ink.
struct LineInk {
  explicit LineInk(const Element& line);

  // Which ink holds the character, or -1.
  int IndexOf(const LineChar& character) const {
    return along.FindContainingRange(character.box.Horizontal());
  }

  // Stretches of ink from left to right and from foot to head. The gaps in `along` are the blanks
  // in which fields are sought.
  CJXQDFLR_RangeList along, across;
  // In reading order of the spans. Fields point into this list, so it must not change once they
  // are found.
  std::vector<LineChar> characters;
};

// Characters come only from spans without children. Other content counts as ink by its box, so it
// limits a blank but announces no field.
LineInk::LineInk(const Element& line) {
  const auto add = [this](const CJXQDFLR_Rect& box) {
    along.InsertRange(box.Horizontal());
    across.InsertRange(box.Vertical());
  };
  for (const Element* mark : LeadingChildren(line)) {
    const Decoration kind = mark->GetAttr(attr::kDecoration);
    if (kind == Decoration::kNone) continue;
    const bool is_rule = kind == Decoration::kSolid || kind == Decoration::kUnderline;
    // A rule or underline fills its stretch of the line, so the place above it does not count as
    // blank. Other marks, unless they are spans, add only to the height.
    if (is_rule || mark->Is(StructureType::kSpan)) along.InsertRange(BoxOf(*mark).Horizontal());
    across.InsertRange(BoxOf(*mark).Vertical());
  }
  for (Element* child : MainChildren(line)) {
    if (!child->Is(StructureType::kSpan) || !child->IsLeaf()) {
      add(BoxOf(*child));
      continue;
    }
    for (CJXQDFLR_ContentElement* element : Content(*child)) {
      const CJXQDFLR_TextElement* text = AsTextElement(element);
      if (!text) {
        add(BoxOf(*element));
        continue;
      }
      for (const MeasuredChar& character : MeasuredChars(*text)) {
        const CJXQDFLR_Rect box = character.Box();
        // Characters without an area leave no ink and are not listed, so the characters on both
        // sides of them become neighbours in the list.
        if (!box.HasArea()) continue;
        add(box);
        characters.push_back({character.code_point, box, child, {element, character.index}});
      }
    }
  }
}

// A blank to be filled in, tied to the character that announces it. The pointer leads into
// LineInk::characters, so the ink has to outlive the field.
struct AnnouncedField {
  const LineChar* character;
  CJXQDFLR_Rect box;
  float line_height;
};

class FieldFinder {
 public:
  explicit FieldFinder(const LineInk& ink) : ink_(ink), line_(ink.across.Extent()) {}

  // The three rules look at the same ink; a character announces one field at most.
  std::vector<AnnouncedField> Find() {
    FindColons();
    if (HasDateSigns()) FindDates();
    FindBrackets();
    // Gives the list away, so a finder serves for one call.
    return std::move(fields_);
  }

 private:
  void Add(const LineChar& character, CJXQDFLR_FloatRange along) {
    // The field takes the height of the whole line's ink, not that of the character.
    fields_.push_back({&character, {along.lo, along.hi, line_.lo, line_.hi}, line_.Length()});
  }

  void FindColons() {
    for (const LineChar& colon : ink_.characters) {
      if (!IsColonChar(colon.code_point)) continue;
      const int index = ink_.IndexOf(colon);
      // Two stretches of ink must come before the one with the colon, and one after it. In a table
      // cell, the edges added by AddCellEdges() count among them.
      if (index < 2 || index >= ink_.along.Count() - 1) continue;
      const CJXQDFLR_FloatRange next = ink_.along.At(index + 1);
      if (next.lo - colon.box.right < 6 * line_.Length()) continue;
      Add(colon, {colon.box.right, EndOfColonField(colon, next)});
    }
  }

  // A sign for the year that follows keeps room for the year itself.
  float EndOfColonField(const LineChar& colon, CJXQDFLR_FloatRange next_ink) const {
    const LineChar* next = &colon + 1;
    if (next == ink_.characters.data() + ink_.characters.size() || next->code_point != kYear ||
        !next->box.Horizontal().Intersects(next_ink)) {
      return next_ink.lo;
    }
    // The field ends halfway through the blank, or earlier if less than four widths would remain
    // up to the sign's right edge. With the colon ending at 100 and the sign at 200 to 210, the
    // middle is 150 and the latest end 170, so 150 it is. With 152 and a sign at 200 to 212, the
    // middle of 176 is past the latest end of 164, and the field ends at 164 - 6 = 158.
    const float middle = (colon.box.right + next_ink.lo) / 2, width = next->box.Width();
    const float latest = next->box.right - 4 * width;
    return middle <= latest ? middle : latest - width / 2;
  }

  bool HasDateSigns() const {
    constexpr char32_t kSigns[] = {kYear, kMonth, kDay};
    // The three signs must follow each other directly in the list. A date that is filled in has
    // digits between them and does not match.
    return !std::ranges::search(ink_.characters, kSigns, {}, &LineChar::code_point).empty();
  }

  void FindDates() {
    std::vector<const LineChar*> date;
    for (const LineChar& character : ink_.characters) {
      const char32_t sign = character.code_point;
      if (sign != kYear && sign != kMonth && sign != kDay) continue;
      const size_t place = sign == kYear ? 0 : sign == kMonth ? 1 : 2;
      // The size of the list is the place expected next: 0 for the year, 1 for the month, 2 for
      // the day. A sign out of turn empties it, so blanks are added only for a full set in order.
      if (date.size() != place) {
        date.clear();
        continue;
      }
      date.push_back(&character);
      if (place < 2) continue;
      for (const LineChar* each : date) AddBlankBefore(*each);
      date.clear();
    }
  }

  void AddBlankBefore(const LineChar& sign) {
    const int index = ink_.IndexOf(sign);
    if (index < 1) return;
    const float start = ink_.along.At(index - 1).hi, width = sign.box.Width();
    // Before a sign 12 wide, a blank of at least 24 is needed.
    if (ink_.along.At(index).lo - start < 2 * width) return;
    const bool is_year = sign.code_point == kYear;
    // The room for a year is at most four sign widths, so that text far to the left is not joined
    // to it; month and day take the blank from its start.
    Add(sign, {is_year ? std::max(start, sign.box.left - 4 * width) : start, sign.box.left});
  }

  void FindBrackets() {
    const LineChar* last = nullptr;
    for (const LineChar& character : ink_.characters) {
      const bool closes = IsClosingBracket(character.code_point);
      if (!closes && !IsOpeningBracket(character.code_point)) continue;
      // Only a closing bracket whose nearest bracket before it is an opening one makes a pair, so
      // of nested pairs the innermost counts. The two need not be of the same kind.
      if (closes && last && IsOpeningBracket(last->code_point)) AddBlankBetween(*last, character);
      last = &character;
    }
  }

  void AddBlankBetween(const LineChar& opening, const LineChar& closing) {
    constexpr float kMiddleThird = 2.0f / 3;
    const CJXQDFLR_Rect &first = opening.box, &second = closing.box;
    const CJXQDFLR_FloatRange blank{first.right, second.left};
    const int index = ink_.IndexOf(closing);
    // The brackets must be level with each other, and the blank at least two line heights long.
    // The negated comparison also turns down a length that is not a number.
    if (!first.Vertical().Subrange(kMiddleThird).Intersects(second.Vertical().Subrange(kMiddleThird)) ||
        !(blank.Length() >= 2 * line_.Length()) || index < 1 ||
        std::ranges::any_of(ink_.along, [&](const CJXQDFLR_FloatRange& ink) {
          return blank.Contains(ink) || ink.Contains(blank);
        })) {
      return;
    }
    // One bracket width stays free on either side, and the height is that of the closing bracket.
    const float margin = second.Width();
    fields_.push_back(
        {&closing,
         {ink_.along.At(index - 1).hi + margin, second.left - margin, second.bottom, second.top},
         line_.Length()});
  }

  const LineInk& ink_;
  const CJXQDFLR_FloatRange line_;  // from the foot to the head of its ink
  std::vector<AnnouncedField> fields_;
};

// Whether the line's ink stands in the cell. Then the blanks up to the cell's edges count, too.
bool AddCellEdges(const Element& cell, LineInk& ink) {
  const CJXQDFLR_Rect room = InsetByBorderThickness(cell);
  if (room.IsNull() || !room.Vertical().Contains(ink.across.Extent())) return false;
  // The edges go into `along` only, so the line height, which comes from `across`, stays that of
  // the ink.
  ink.along.InsertRange(CJXQDFLR_FloatRange::At(room.left));
  ink.along.InsertRange(CJXQDFLR_FloatRange::At(room.right));
  // Two of the four are the cell's edges where the ink stands clear of them.
  return ink.along.Count() >= 4;
}

// A label that ends in a colon at the start of a cell: the answer goes below it, if there is room.
CJXQDFLR_Rect ExtendColonFieldBelow(const CJXQDFLR_Rect& field, Element& cell, const Element& line) {
  const CJXQDFLR_Rect room = InsetByBorderThickness(cell), own = BoxOf(line);
  const float indent = own.left - room.left;
  // The label may be indented by up to a quarter of the cell's inner width.
  if (!(indent >= 0 && indent <= room.Width() / 4)) return field;

  const StructureList lines = CollectLineElements(cell);
  const auto place = std::ranges::find(lines, &line);
  if (place == lines.end()) return field;
  const bool is_last = place + 1 == lines.end();
  if (!is_last && place[1]->GetOrientation() != line.GetOrientation()) return field;
  // The room below reaches down to the next line or, after the last one, to the foot of the cell.
  const CJXQDFLR_FloatRange free{is_last ? room.bottom : BoxOf(*place[1]).top, own.bottom};
  if (!(free.Length() >= 3 * own.Height())) return field;
  const float margin = free.Length() / 20;
  return {own.left, field.right, free.lo + margin, free.hi - margin};
}

void CutOutFields(std::span<const AnnouncedField> fields) {
  std::map<uint32_t, std::vector<const AnnouncedField*>> by_span;  // in the order of creation: no addresses
  for (const AnnouncedField& field : fields) {
    by_span[field.character->span->GetCreationIndex()].push_back(&field);
  }
  for (auto& [_, own] : by_span) {
    // The rules add colons first, then dates, then brackets. The pointers lead into one vector, so
    // sorting by address restores the order in the line.
    std::ranges::sort(own, {}, &AnnouncedField::character);
    std::vector<FieldCharacter> places;
    for (const AnnouncedField* field : own) places.push_back(field->character->place);
    // The cuts in a span are made in one call, and the result is matched to the fields by index. A
    // place that could not be cut out comes back as null and gets no box.
    const std::vector<Element*> spans = CutOutCharacters(*own.front()->character->span, places);
    for (size_t i = 0; i < own.size(); ++i) {
      if (spans[i]) MarkTextBox(*spans[i], own[i]->box, own[i]->line_height);
    }
  }
}

void RecognizeLineFields(Element& line) {
  // Blanks are measured from left to right, so lines that run another way are left alone.
  if (TextDirection(line) != PageDirection::kRight) return;
  LineInk ink(line);
  if (ink.along.Count() < 2) return;
  Element* cell = FindAncestor(line, StructureType::kTableCell);
  if (cell && !AddCellEdges(*cell, ink)) return;

  std::vector<AnnouncedField> fields = FieldFinder(ink).Find();
  const auto is_colon = [](const AnnouncedField& field) { return IsColonChar(field.character->code_point); };
  // With several colons that have a field in the line, none of them is moved below it.
  if (cell && std::ranges::count_if(fields, is_colon) == 1) {
    AnnouncedField& colon = *std::ranges::find_if(fields, is_colon);
    // The colon must come last in three respects: among the inked characters, in the last child of
    // the line, and in the last element of that child. Otherwise something without listed
    // characters, such as a drawing, could follow it.
    const bool ends_line = colon.character == &ink.characters.back() &&
                           MainChildren(line).back() == colon.character->span &&
                           Content(*colon.character->span).back() == colon.character->place.text;
    if (ends_line) colon.box = ExtendColonFieldBelow(colon.box, *cell, line);
  }
  CutOutFields(fields);
}

}  // namespace

void RecognizeLineFieldsIn(Element& lines) {
  for (Element* line : CollectLineElements(lines)) RecognizeLineFields(*line);
}

}  // namespace layout
