/*
 * Ties small shapes on a page to lines of an edited text, then keeps them in step as that text is
 * set anew. Find measures the text's lines, picks the shapes that stand where a bullet would, and
 * stores with each the marks of the line's words and the line's start on the page. Follow looks up
 * those marks in the new lines, and hides, shows, moves or copies the shapes accordingly. Both
 * rely on the same WordMarks, and on the item that Find hands to the text, by which paragraphs are
 * recognised as sharing a bullet. OnMoved shifts the stored positions when text and shapes were
 * moved together.
 */
#include "editors/section/drawn_bullets.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <ranges>
#include <utility>

#include "editors/section/drawn_table.h"
#include "editors/section/word_order.h"
#include "pdf/page/path_object.h"

namespace editors {
namespace {

// One set line that has at least one character other than a blank. Positions are in the text's own
// coordinates, not those of the page.
struct LineOfText {
  CJXQPVT_WordPlace place;  // its head
  std::vector<uint32_t> marks;
  float font_size = 0;  // the largest
  CJXQ_PointF begin;    // of its baseline, where it is read from
  float end = 0;        // where its last letter ends
  bool runs_to_left = false;
  std::optional<float> number_end;  // of one that it begins with
};

// Takes the unbroken run of number characters at the start and gives the right edge of its last
// one; without such a run there is none. LinesOf has dropped the blanks, so a run goes on across
// them.
std::optional<float> EndOfFirstNumber(std::span<const CJXQPVT_Word> words) {
  const auto end = std::ranges::find_if_not(words, IsNumberChar, &CJXQPVT_Word::character);
  if (end == words.begin()) return std::nullopt;
  return std::prev(end)->x + std::prev(end)->width;
}

// Walks the text once and closes a line when the first letter of the next one turns up, so the
// last needs a call of its own. Lines of nothing but blanks get no entry: the index in the result
// may differ from the line's number in its paragraph.
std::vector<LineOfText> LinesOf(CJXQPDF_VariableText& text, WordMarks& marks) {
  std::vector<LineOfText> lines;
  std::vector<CJXQPVT_Word> words;
  std::optional<CJXQPVT_Line> line;
  std::optional<CJXQPVT_Word> head;  // the first one of a line, or a blank before it
  float head_end = 0;
  const auto end_of = [](const CJXQPVT_Word& word) { return word.x + word.width; };
  const auto end_line = [&] {
    if (words.empty()) return;
    LineOfText& ended = lines.back();
    ended.runs_to_left = RunsToTheLeft(words);
    // Lines further in than others are as wide as these, if they run to the left.
    const float right = std::max(head_end, std::ranges::max(words | std::views::transform(end_of)));
    ended.begin = {ended.runs_to_left ? right : line->x, line->y};
    ended.end = ended.runs_to_left ? std::ranges::min(words, {}, &CJXQPVT_Word::x).x : right;
    if (!ended.runs_to_left) ended.number_end = EndOfFirstNumber(words);
    words.clear();
  };
  for (auto it = text.GetIterator(); it.NextWord();) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;
    // Set before blanks are skipped, so that a leading blank still counts for the right edge of a
    // line that runs to the left.
    if (!head || head->place.section != word->place.section || head->place.line != word->place.line)
      head = word;
    if (word->character == u' ') continue;
    if (words.empty() || word->place.section != lines.back().place.section ||
        word->place.line != lines.back().place.line) {
      // Must come before the new entry is added, as it completes lines.back() and empties the
      // words.
      end_line();
      line = it.GetLine();
      // The words are empty here, so the next letter tries again to open a line.
      if (!line) continue;
      lines.emplace_back().place = line->line_place;
      head_end = end_of(*head);
    }
    words.push_back(*word);
    lines.back().marks.push_back(marks.Of(it));
    lines.back().font_size = std::max(lines.back().font_size, word->font_size);
  }
  end_line();
  return lines;
}

// Discs, squares, ticks and small pictures. The number of an item may stand on them, but not all of a line:
// that is its ground.
bool IsBulletOf(const LineOfText& line, const CJXQ_FloatRect& shape) {
  constexpr float kSmallest = 0.15f, kLargest = 1.5f, kFarthest = 3, kWithin = 0.5f;  // in font sizes
  constexpr float kLongest = 2;                       // for its other side; rules and dashes are longer
  constexpr float kMiddle = 0.3f, kOffMiddle = 0.4f;  // above the baseline, in font sizes
  const float size = line.font_size, shorter = std::min(shape.Width(), shape.Height()),
              longer = std::max(shape.Width(), shape.Height());
  // With a font size of 10, the shorter side is at least 1.5 and the longer at most 15, and no
  // more than twice the shorter.
  if (shorter < kSmallest * size || longer > kLargest * size || longer > kLongest * shorter) return false;
  const auto [first, last] = std::minmax(line.begin.x, line.end);
  if (shape.left < first && last < shape.right) return false;
  const CJXQ_PointF centre = shape.Center();
  // Counted against the reading direction, so it is positive for a shape in front of the line.
  // With a font size of 10 and a line from x = 100 to the right, the centre may lie between 70 and
  // 105, and from 1 below the baseline to 7 above it.
  const float before = line.runs_to_left ? centre.x - line.begin.x : line.begin.x - centre.x;
  return std::abs(centre.y - line.begin.y - kMiddle * size) < kOffMiddle * size && before > -kWithin * size &&
         before < kFarthest * size;
}

// The number must lie within the shape from side to side; the height was checked by IsBulletOf.
// Lines that run to the left have no number_end and so never match.
bool BearsNumberOf(const LineOfText& line, const CJXQ_FloatRect& shape) {
  return line.number_end && shape.left < line.begin.x && shape.right > *line.number_end;
}

bool LooksLike(const CJXQPDF_PageObject& a, const CJXQPDF_PageObject& b) {
  constexpr float kSameSize = 0.05f;
  const CJXQ_FloatRect &first = a.GetPaintedBox(), &second = b.GetPaintedBox();
  return a.GetType() == b.GetType() && a.GetResource() == b.GetResource() &&
         std::abs(first.Width() - second.Width()) < kSameSize &&
         std::abs(first.Height() - second.Height()) < kSameSize;
}

// Compares one corner, which is enough to notice that a shape was moved since its box was stored.
bool IsSamePlace(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kRounding = 0.01f;
  return std::abs(a.left - b.left) < kRounding && std::abs(a.bottom - b.bottom) < kRounding;
}

}  // namespace

// May be called repeatedly: bullets already known are kept with their words and ways, and new ones
// are added.
void DrawnBullets::Find(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_PageObjects& page,
                        std::span<CJXQPDF_PageObject* const> own, WordMarks& marks) {
  // Hidden bullets stay, since they are off the page and their record owns the object. For the
  // others, Hold comes first: the object may be gone, and its box must not be read then.
  std::erase_if(bullets_, [&](const Bullet& bullet) {
    return !bullet.hidden && (!bullet.forms.Hold(page, bullet.object) ||
                              !IsSamePlace(bullet.object->GetPaintedBox(), bullet.last_box));
  });
  const std::vector<LineOfText> lines = LinesOf(text, marks);
  std::map<const CJXQPDF_PageObjects*, GroundsInRows> grounds;  // mostly there are no bullets
  for (const PlacedObject& placed : ContentOf(page)) {
    CJXQPDF_PageObject* const object = placed.object;
    if (object->IsText() || Has(object) || std::ranges::find(own, object) != own.end()) continue;
    const CJXQ_FloatRect shown = placed.GetShownBox();
    const CJXQ_FloatRect shape = box.FromPage().TransformRect(shown);
    const auto line =
        std::ranges::find_if(lines, [&](const LineOfText& other) { return IsBulletOf(other, shape); });
    if (line == lines.end()) continue;
    // The grounds of a list are gathered once, when the first candidate path in it turns up.
    if (object->IsPath() &&
        grounds.try_emplace(placed.list, *placed.list).first->second.Contains(*object->AsPath()))
      continue;
    const bool bears_number = line->place.line == 0 && BearsNumberOf(*line, shape);
    // One may be drawn as a ground and its outline.
    const auto is_below = [&](const Bullet& other) {
      return !other.hidden && other.begins_paragraph && line->place.line == 0 &&
             other.forms.ToPage()
                 .TransformRect(other.last_box)
                 .ContainsPoint(shown.Center().x, shown.Center().y);
    };
    const auto first_shape = std::ranges::find_if(bullets_, is_below);
    // Shapes drawn on one another share the item of the first, so that the text sees one bullet.
    // It is copied here because push_back may invalidate first_shape.
    const void* const item = first_shape == bullets_.end() ? object : first_shape->item;
    bullets_.push_back({.object = object,
                        .forms = placed.forms,
                        .words = {line->marks.begin(), line->marks.end()},
                        .begins_paragraph = line->place.line == 0,
                        .line = box.ToPage().Transform(line->begin),
                        .last_box = object->GetPaintedBox(),
                        .item = item,
                        .bears_number = bears_number});
    // Shapes beside later lines move with their words, but the text isn't told of them and they
    // are never repeated.
    if (line->place.line != 0) continue;
    text.SetDrawnBullet(line->place.section, item, bears_number);
    const bool is_before_text = line->runs_to_left ? shape.left > line->begin.x : shape.right < line->begin.x;
    // Two alike in front of different paragraphs, or both beneath numbers, mark each other as
    // repeated, which lets Follow copy them for new items.
    for (Bullet& other : bullets_) {
      if ((!is_before_text && !bears_number) || other.hidden || other.object == object ||
          !other.begins_paragraph || other.bears_number != bears_number || !LooksLike(*other.object, *object))
        continue;
      other.is_repeated = bullets_.back().is_repeated = true;
    }
  }
}

bool DrawnBullets::Has(const void* object) const {
  return std::ranges::any_of(bullets_, [&](const Bullet& bullet) {
    return bullet.object == object ||
           std::ranges::find(bullet.copies, object, &Copy::object) != bullet.copies.end();
  });
}

// Does nothing if the bullet is already as wanted or its list is gone. While hidden, the object
// belongs to the bullet.
bool DrawnBullets::Show(Bullet& bullet, bool on, CJXQPDF_Page& page) {
  CJXQPDF_PageObjects* const list = bullet.forms.FindList(page);
  if (on == !bullet.hidden || !list) return false;
  CJXQPDF_PageObjects* const form = list == &page ? nullptr : list;
  if (on) {
    ObjectLoan::PutBack(page, bullet.hidden, form);
    bullet.place.reset();
  } else if (const std::optional<size_t> index = list->GetObjectIndex(bullet.object)) {
    // The place has to be noted while the object is still in the list.
    bullet.place = ObjectLoan::KeepPlace(page, *bullet.object, form);
    bullet.hidden = list->RemoveObject(*index);
  }
  bullet.forms.ForgetBoxes();
  return true;
}

// Puts a copy at the end of each of these ways from where the bullet stood at first.
bool DrawnBullets::CopyForItems(Bullet& bullet, const std::vector<CJXQ_PointF>& ways, CJXQPDF_Page& page) {
  // If there are ways, the bullet itself must be on the page, as it is what gets cloned; Follow
  // checks this before.
  bool has_changed = false;
  CJXQPDF_PageObjects* const list = bullet.forms.FindList(page);
  std::erase_if(bullet.copies, [&](const Copy& copy) { return !list || !list->GetObjectIndex(copy.object); });
  for (; bullet.copies.size() > ways.size(); bullet.copies.pop_back(), has_changed = true)
    list->RemoveObject(*list->GetObjectIndex(bullet.copies.back().object));
  while (bullet.copies.size() < ways.size()) {
    ObjectLoan::Objects copy;
    copy.push_back(bullet.object->Clone());
    // The clone stands where the bullet stands now, so it starts with the bullet's way. The
    // pointer is taken before the object is handed over to the page.
    bullet.copies.push_back({copy[0].get(), bullet.way});
    const CJXQPDF_PageObject* const beside[] = {bullet.object};
    ObjectLoan::PutBeside(page, std::move(copy), beside, /*above=*/true, list == &page ? nullptr : list);
    has_changed = true;
  }
  for (size_t i = 0; i < ways.size(); ++i) {
    // Moves by the difference alone: a copy at (0, -20) that belongs at (0, -40) goes down by 20.
    const CJXQ_PointF more = ways[i] - std::exchange(bullet.copies[i].way, ways[i]);
    if (more.x == 0 && more.y == 0) continue;
    bullet.forms.Move(*bullet.copies[i].object, more);
    has_changed = true;
  }
  if (has_changed) bullet.forms.ForgetBoxes();
  return has_changed;
}

// Expects the text to be set already, since it compares the present lines with the stored ones.
// Bullets are handled one by one: first whether it shows, then its line, its own move, and last
// its copies.
bool DrawnBullets::Follow(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_Page& page,
                          WordMarks& marks) {
  if (bullets_.empty()) return false;
  bool has_changed = false;
  const std::vector<LineOfText> lines = LinesOf(text, marks);
  const auto head_of = [&](int section) {
    return std::ranges::find_if(lines, [&](const LineOfText& line) { return line.place.section == section; });
  };
  for (Bullet& bullet : bullets_) {
    const auto has_its_words = [&](const LineOfText& line) {
      return std::ranges::any_of(line.marks, [&](uint32_t mark) { return bullet.words.contains(mark); });
    };
    const auto is_its_item = [&](int section) { return text.GetDrawnBullet(section) == bullet.item; };
    auto line = std::ranges::find_if(lines, has_its_words);
    if (bullet.begins_paragraph) {
      const bool opens_paragraph =
          line != lines.end() && line->place.line == 0 && bullet.words.contains(line->marks[0]);
      // If its first words are gone or no longer open a paragraph, the bullet still shows as long
      // as some paragraph carries its item.
      bool has_item = opens_paragraph;
      for (int i = 0; i < text.GetSectionCount() && !has_item; ++i) has_item = is_its_item(i);
      has_changed |= Show(bullet, has_item, page);
    }
    if (line == lines.end() && bullet.is_repeated) {  // other items share it
      line = std::ranges::find_if(lines,
                                  [&](const LineOfText& other) { return is_its_item(other.place.section); });
    }
    if (line == lines.end() || !bullet.forms.Hold(page, bullet.object)) {  // deleted
      has_changed |= CopyForItems(bullet, {}, page);
      continue;
    }
    // What was typed before its first word may have sent that to the next line.
    if (bullet.begins_paragraph) line -= std::min<ptrdiff_t>(line->place.line, line - lines.begin());
    const auto way_to = [&](const LineOfText& other) -> CJXQ_PointF {
      constexpr float kSamePlace = 0.3f;  // places of lines are rounded when their text is set
      constexpr float kSteps = 64;        // of a unit: such sums are exact
      // Measured from where the line began at first, not from the last position, so that roundings
      // don't add up over many edits. A way of 12.34 becomes 790/64 = 12.34375, and comparing
      // differences with zero is reliable.
      const CJXQ_PointF way = box.ToPage().Transform(other.begin) - bullet.line;
      if (std::abs(way.x) < kSamePlace && std::abs(way.y) < kSamePlace) return {};
      return {std::round(way.x * kSteps) / kSteps, std::round(way.y * kSteps) / kSteps};
    };
    const CJXQ_PointF way = way_to(*line), more = way - bullet.way;
    if (more.x != 0 || more.y != 0) {
      bullet.forms.Move(*bullet.object, more);
      bullet.way = way;
      // Otherwise the next Find would take this move for somebody else's and drop the bullet.
      bullet.last_box = bullet.object->GetPaintedBox();
      has_changed = true;
    }
    // An empty paragraph ends the list, and so does one without a number where the others have one.
    std::vector<CJXQ_PointF> ways;
    // Goes outward from the bullet's own paragraph while the neighbours carry its item. With the
    // bullet at paragraph 3 and its item on 2 to 5, the ways are those of 2, 4 and 5. Without
    // repetition there are none, and copies left over are removed.
    for (const int step : {-1, 1}) {
      for (int i = line->place.section + step; bullet.is_repeated && is_its_item(i); i += step) {
        const auto head = head_of(i);
        if (head == lines.end() || (bullet.bears_number && !head->number_end)) break;
        ways.push_back(way_to(*head));
      }
    }
    // Comes after the bullet's own move, because new copies start from its present place and way.
    has_changed |= CopyForItems(bullet, ways, page);
  }
  return has_changed;
}

// Changes the records alone, as the shapes have moved already. Without the new line Follow would
// move them a second time, and without the new box Find would drop them. The box is in the
// coordinates of the bullet's form, so the way is converted for it.
void DrawnBullets::OnMoved(CJXQ_PointF by) {
  for (Bullet& bullet : bullets_) {
    bullet.line = bullet.line + by;
    const CJXQ_PointF way = TransformWay(bullet.forms.ToPage().InverseOrIdentity(), by);
    bullet.last_box.Translate(way.x, way.y);
  }
}

}  // namespace editors
