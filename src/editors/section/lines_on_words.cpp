/*
 * Keeps underlines, strike-throughs and fraction bars with their words while the text changes.
 * Find compares thin paths of the page with the shown words, in the axes of the text, and stores
 * for each match the marks of its words and the path's first shape and matrix. Follow looks these
 * marks up in the present text and redraws the path from that first state, in a piece for each
 * line of text. Both compare the painted box with the last one stored, so whatever shifts a path
 * must shift the stored places too, as OnMoved does.
 */
#include "editors/section/lines_on_words.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "pdf/page/path_object.h"

namespace editors {
namespace {

// At font size 10 a line must be less than 2 thick, and one that is 1.5 thick must be longer than
// 3. This also makes sure that the width is above zero, by which Cover divides.
bool IsThin(const CJXQ_FloatRect& line, float font_size) {
  constexpr float kThickest = 0.2f;  // of the font size
  return line.Height() < kThickest * font_size && line.Width() > 2 * line.Height();
}

bool AreSame(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kRounding = 0.01f;
  return std::abs(a.left - b.left) < kRounding && std::abs(a.right - b.right) < kRounding &&
         std::abs(a.bottom - b.bottom) < kRounding && std::abs(a.top - b.top) < kRounding;
}

// The words above and below the bar of a fraction, which stand in one line of text; none if it is no such
// bar.
std::span<const PlacedWord> FindFraction(const CJXQ_FloatRect& bar, std::span<const PlacedWord> words) {
  // From baselines to the bar, in font sizes.
  constexpr float kMostAbove = 0.6f, kMostBelow = 1.2f, kLeastBelow = 0.4f;
  const float height = bar.Center().y;
  // With a bar at height 100 and words of size 10, baselines between 88 and 106 belong to it.
  const auto is_at_bar = [&](const PlacedWord& word) {
    const float middle = std::midpoint(word.at.x, word.right);
    return middle > bar.left && middle < bar.right && word.at.y < height + kMostAbove * word.size &&
           word.at.y > height - kMostBelow * word.size;
  };
  const auto first = std::ranges::find_if(words, is_at_bar);
  // Takes one unbroken run within a line of text. If no word is at the bar, `first` is the end
  // already and isn't read.
  const auto end = std::find_if(first, words.end(), [&](const PlacedWord& word) {
    return !is_at_bar(word) || word.place.section != first->place.section ||
           word.place.line != first->place.line;
  });
  const std::span<const PlacedWord> found(first, end);
  const auto is_above = [&](const PlacedWord& word) { return word.at.y > height; };
  // A struck-through word isn't taken for a denominator: at size 10 its baseline may lie 3 below
  // the line, but a denominator's lies more than 4 below.
  const auto is_below = [&](const PlacedWord& word) { return word.at.y < height - kLeastBelow * word.size; };
  return std::ranges::any_of(found, is_above) && std::ranges::any_of(found, is_below)
             ? found
             : std::span<const PlacedWord>();
}

}  // namespace

CJXQ_FloatRect LinesOnWords::BoxOf(std::span<const Word> words) {
  // Heights are those of baselines, so the box of words in one line of text has no height. The
  // first word is read at once: `words` must not be empty.
  CJXQ_FloatRect box{words[0].at.x, words[0].right, words[0].at.y, words[0].at.y};
  for (const Word& word : words) {
    box.left = std::min(box.left, word.at.x);
    box.right = std::max(box.right, word.right);
    box.bottom = std::min(box.bottom, word.at.y);
    box.top = std::max(box.top, word.at.y);
  }
  return box;
}

std::optional<LinesOnWords::Line> LinesOnWords::Match(const PlacedObject& placed,
                                                      const CJXQ_FloatRect& upright,
                                                      std::span<const Word> words, const TurnedBox& box) {
  const auto is_on = [&](const Word& word) {
    constexpr float kLowest = 0.45f, kHighest = 0.5f;  // below and above the baseline, in font sizes
    const float middle = std::midpoint(word.at.x, word.right), height = upright.Center().y - word.at.y;
    return middle > upright.left && middle < upright.right && height > -kLowest * word.size &&
           height < kHighest * word.size;
  };
  // The first unbroken run of words on the line. A further word on it behind that run makes the
  // match fail below.
  auto first = std::ranges::find_if(words, is_on), end = std::find_if_not(first, words.end(), is_on);
  if (const std::span<const Word> fraction = FindFraction(upright, words); !fraction.empty()) {
    // `fraction` is a part of `words`, so its offset gives the iterators. Its words replace the
    // run found above, which may lack those whose baselines are too far from the bar.
    first = words.begin() + (fraction.data() - words.data());
    end = first + std::ssize(fraction);
  }
  if (first == words.end() || std::any_of(end, words.end(), is_on) || !IsThin(upright, first->size))
    return {};
  // The bar of a fraction may lie on the sign that holds its place in the line.
  if (end - first == 1 && upright.bottom > first->at.y) return {};
  // Rules of tables, or below headings, are longer than the words above them.
  constexpr float kSameEnd = 0.35f;  // in font sizes; a blank may be underlined, too
  const CJXQ_FloatRect covered = BoxOf({first, end});
  // An ornament below a title stands lower than most underlines, and ends anywhere.
  constexpr float kBelowLetters = 0.35f, kSameEndThere = 0.1f;
  const bool is_low = covered.bottom - upright.Center().y > kBelowLetters * first->size;
  const float same_end = (is_low ? kSameEndThere : kSameEnd) * first->size;
  if (std::abs(covered.left - upright.left) > same_end || std::abs(covered.right - upright.right) > same_end)
    return {};

  const CJXQPDF_PathObject& path = *placed.object->AsPath();
  // `goes_on` needs a line that reaches the end of the text under more than half of its words: the
  // last 6 of 10 are enough, the last 5 aren't.
  Line line = {.object = placed.object,
               .forms = placed.forms,
               .words = {},
               .first = first->mark,
               .last = std::prev(end)->mark,
               .before = first == words.begin() ? 0 : std::prev(first)->mark,
               .behind = end == words.end() ? 0 : end->mark,
               .goes_on = end == words.end() && 2 * (end - first) > std::ssize(words),
               .shape = {path.path, path.clip_path},
               .matrix = path.matrix,
               .begin = box.ToPage().Transform({covered.left, covered.bottom}),
               .end = box.ToPage().Transform({covered.right, covered.bottom}),
               .to_text = path.matrix * placed.forms.ToPage() * box.FromPage(),
               .upright = upright,
               .covered = covered,
               .last_box = path.GetPaintedBox()};
  for (auto word = first; word != end; ++word) line.words.insert(word->mark);
  return line;
}

void LinesOnWords::Find(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_PageObjects& page,
                        const std::unordered_set<const CJXQPDF_PageObject*>& owned, WordMarks& marks) {
  // A path that others have changed is dropped here, so that Has no longer knows it and the loop
  // below can match it afresh.
  std::erase_if(lines_, [&](const Line& line) {
    return !line.forms.Hold(page, line.object) || !AreSame(line.object->GetPaintedBox(), line.last_box);
  });
  // The results are dropped: this is called for its effect on the words, and must come before they
  // are copied, as lines are stored by the marks in that copy.
  for (auto it = text.GetIterator(); it.NextWord();) marks.Of(it);
  const std::vector<Word> words = ShownWordsOf(text);
  if (words.empty()) return;
  CJXQ_FloatRect around = BoxOf(words);
  const float largest = std::ranges::max(words, {}, &Word::size).size;
  // A line on words is less than half a font size from their baselines, or lies between those of a
  // fraction, so this margin loses none.
  around.Inflate(largest, largest);

  std::vector<Line> found;
  std::vector<CJXQ_FloatRect> rules;  // the others
  for (const PlacedObject& placed : ContentOf(page)) {
    if (!placed.object->IsPath() || Has(placed.object) || owned.contains(placed.object)) continue;
    const CJXQ_FloatRect upright = box.FromPage().TransformRect(placed.GetShownBox());
    // The lesser side is measured, so upright rules pass as well. They match no words, but are
    // needed among `rules` to recognise tables.
    if (std::min(upright.Width(), upright.Height()) > kThickestRule || !around.Overlaps(upright)) continue;
    if (std::optional<Line> line = Match(placed, upright, words, box)) {
      found.push_back(std::move(*line));
    } else {
      rules.push_back(upright);
    }
  }

  // One that goes on in a rule, or carries one, is a piece of a table or form.
  const auto goes_on = [&](const Line& line) {
    constexpr float kTouching = 1;
    CJXQ_FloatRect reach = line.upright;
    reach.Inflate(kTouching, kTouching / 2);
    return std::ranges::any_of(rules, [&](const CJXQ_FloatRect& rule) { return rule.Overlaps(reach); });
  };
  // A piece that is turned down becomes a rule itself and may turn down others that touch it, even
  // ones already looked at, so the search starts over. Each round removes one piece, which ends
  // it.
  for (auto piece = std::ranges::find_if(found, goes_on); piece != found.end();
       piece = std::ranges::find_if(found, goes_on)) {
    rules.push_back(piece->upright);
    found.erase(piece);
  }
  std::ranges::move(found, std::back_inserter(lines_));
}

bool LinesOnWords::Has(const void* object) const {
  return std::ranges::any_of(lines_, [&](const Line& line) { return line.object == object; });
}

// Where its first or last letter is gone, what stands there now was typed in its place.
std::span<const LinesOnWords::Word> LinesOnWords::CoveredBy(const Line& line, std::span<const Word> words) {
  const auto find = [&](uint32_t mark) { return std::ranges::find(words, mark, &Word::mark); };
  const auto is_own = [&](const Word& word) { return line.words.contains(word.mark); };
  auto begin = find(line.first);
  // If words 3 and 4 are underlined and 3 is replaced, the line begins behind word 2, at what was
  // typed. If word 2 is gone as well, it begins at the first of its own words that is left.
  if (begin == words.end()) {
    const auto before = find(line.before);
    begin = line.before == 0        ? words.begin()
            : before != words.end() ? std::next(before)
                                    : std::ranges::find_if(words, is_own);
  }
  // If words 3 and 4 are both deleted and nothing is typed, `begin` and `end` both come to word 5,
  // and nothing is covered.
  auto end = find(line.last);
  if (end != words.end()) {
    ++end;
  } else if (line.behind != 0) {
    end = find(line.behind);
    if (end == words.end()) end = std::find_if(words.rbegin(), words.rend(), is_own).base();
  }
  // Takes in what is typed behind a title, up to the end of its section.
  while (line.goes_on && end != words.begin() && end != words.end() &&
         end->place.section == std::prev(end)->place.section)
    ++end;
  return begin < end ? std::span(begin, end) : std::span<const Word>();
}

bool LinesOnWords::IsAsAtFirst(const Line& line, std::span<const Word> words, const TurnedBox& box) {
  constexpr float kSamePlace = 0.3f;  // places of words are rounded when their text is set
  // The number of words and the two ends decide: other words that fill the same place leave the
  // path as it was.
  if (words.size() != line.words.size()) return false;
  const CJXQ_FloatRect covered = BoxOf(words);
  // Compared on the page, because `box` may differ from the one that Find was given.
  const CJXQ_PointF begin = box.ToPage().Transform({covered.left, covered.bottom});
  const CJXQ_PointF end = box.ToPage().Transform({covered.right, covered.bottom});
  return std::abs(begin.x - line.begin.x) < kSamePlace && std::abs(begin.y - line.begin.y) < kSamePlace &&
         std::abs(end.x - line.end.x) < kSamePlace && std::abs(end.y - line.end.y) < kSamePlace;
}

// Draws the line for each line of text anew.
void LinesOnWords::Cover(const Line& line, std::span<const Word> words, const TurnedBox& box,
                         CJXQPDF_PathObject& path) {
  // Without an inverse the path stays in the first state that Follow has just restored.
  const std::optional<CJXQ_Matrix> from_text = (line.matrix * line.forms.ToPage() * box.FromPage()).Inverse();
  if (!from_text) return;
  CJXQ_PathData pieces;
  for (size_t begin = 0, end = 0; begin < words.size(); begin = end) {
    // `end` equals `begin` here, so at least one word is taken, which BoxOf needs and which keeps
    // the outer loop going forward.
    while (end < words.size() && words[end].place.section == words[begin].place.section &&
           words[end].place.line == words[begin].place.line)
      ++end;
    CJXQ_FloatRect piece = BoxOf(words.subspan(begin, end - begin));
    // What the line stood out beyond its words, or fell short of them, is kept at its outer ends;
    // where the text breaks, pieces end with their words.
    if (begin == 0) piece.left += line.upright.left - line.covered.left;
    if (end == words.size()) piece.right += line.upright.right - line.covered.right;
    const float scale = piece.Width() / line.upright.Width();
    // Stretches along the line only, so the thickness stays. A line from 50 to 150 that goes to a
    // piece from 20 to 60 gets a scale of 0.4 and no shift: 50 becomes 20, and 150 becomes 60.
    const CJXQ_Matrix to_piece{
        scale, 0, 0, 1, piece.left - scale * line.upright.left, piece.bottom - line.covered.bottom};
    // From the path to the axes of the text, on to the piece, and back to the path's own points,
    // so the path's matrix needn't change.
    const CJXQ_Matrix matrix = line.to_text * to_piece * *from_text;
    pieces.Append(*line.shape.path, &matrix);
  }
  // Without words there are no pieces and nothing is drawn. The line still has its first shape, so
  // it shows again once its words are back.
  path.path.GetModify() = std::move(pieces);
}

bool LinesOnWords::Follow(CJXQPDF_VariableText& text, const TurnedBox& box, CJXQPDF_PageObjects& page) {
  if (lines_.empty()) return false;
  bool has_changed = false;
  const std::vector<Word> words = ShownWordsOf(text);
  for (Line& line : lines_) {
    CJXQPDF_PathObject* const path = line.forms.Hold(page, line.object) ? line.object->AsPath() : nullptr;
    if (!path) continue;
    const std::span<const Word> covered = CoveredBy(line, words);
    // Starts from the first state each time: rounding doesn't add up over many edits, and words
    // that return to their place get the very path they had.
    path->path = line.shape.path;
    path->clip_path = line.shape.clip;
    path->matrix = line.matrix;
    if (!IsAsAtFirst(line, covered, box)) Cover(line, covered, box, *path);
    path->CalcBoundingBox();
    const CJXQ_FloatRect& painted = path->GetPaintedBox();
    // Widens the clip, which would otherwise cut the line off at its new place.
    if (!path->clip_path.IsNull() && !covered.empty()) path->clip_path.UniteRectClips(painted);
    line.forms.ForgetBoxes();
    has_changed = has_changed || !AreSame(painted, line.last_box);
    line.last_box = painted;
  }
  return has_changed;
}

void LinesOnWords::OnMoved(CJXQ_PointF by) {
  for (Line& line : lines_) {
    // `matrix` and `last_box` are in the units of the form around the path: in one drawn at twice
    // its size, a move by 10 on the page is a way of 5. Were `last_box` left behind, Find would
    // take the moved line for one that others have changed.
    const CJXQ_PointF way = TransformWay(line.forms.ToPage().InverseOrIdentity(), by);
    line.begin = line.begin + by;
    line.end = line.end + by;
    line.matrix.Concat({1, 0, 0, 1, way.x, way.y});
    line.last_box.Translate(way.x, way.y);
  }
}

}  // namespace editors
