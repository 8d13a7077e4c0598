/*
 * Keeps annotations on the words they were laid on. Add notes which words an annotation covers,
 * where these stood on the page, how far it reaches beyond them, and copies of its places. Follow
 * finds the words again by their marks and measures how far they went; MoveTo then shifts the
 * annotation, and Cover rebuilds its quads where the words no longer stand to each other as
 * before. Each way is reckoned from the first places kept in Follower, so OnMoved must be told of
 * moves made by others.
 */
#include "editors/section/annotations_on_text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "pdf/annot/annotation.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_moving.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/core/objects/object.h"

using editors::AnnotationsOnText;
using editors::PlacedWord;

namespace {

// Places of words are rounded when their text is set.
constexpr float kSamePlace = 0.3f;

bool IsNear(CJXQ_PointF a, CJXQ_PointF b) {
  return std::abs(a.x - b.x) < kSamePlace && std::abs(a.y - b.y) < kSamePlace;
}

CJXQ_PointF DirectionOf(const editors::TurnedBox& box) { return {box.ToPage().a, box.ToPage().b}; }

bool IsSameDirection(CJXQ_PointF a, CJXQ_PointF b) {
  constexpr float kRounding = 1e-4f;
  return std::abs(a.x - b.x) < kRounding && std::abs(a.y - b.y) < kRounding;
}

// Links and what marks text cover it line by line; all else keeps its shape.
bool CoversLines(const CJXQPDF_Annot& annot) {
  constexpr std::array<std::string_view, 5> kKinds{"Link", "Highlight", "Underline", "StrikeOut", "Squiggly"};
  return std::ranges::find(kKinds, std::string_view(AnnotGetSubtype(annot))) != kKinds.end();
}

// A quad has eight numbers and a rest of fewer is dropped, so 20 numbers give two boxes. Without a
// whole quad the Rect serves, so the result is never empty.
std::vector<CJXQ_FloatRect> BoxesOf(const CJXQPDF_Annot& annot) {
  std::vector<CJXQ_FloatRect> boxes;
  const CJXQPDF_Array* const quads = annot.GetDict().GetArrayFor("QuadPoints");
  for (size_t i = 0; quads && i + 8 <= quads->size(); i += 8) {
    std::array<CJXQ_PointF, 4> corners;
    for (size_t k = 0; k < 4; ++k)
      corners[k] = {quads->GetNumberAt(i + 2 * k), quads->GetNumberAt(i + 2 * k + 1)};
    boxes.push_back(BoundingRectOfPoints(corners));
  }
  if (boxes.empty()) boxes.push_back(AnnotGetRectFromDict(annot));
  return boxes;
}

std::unique_ptr<CJXQPDF_Array> CopyOf(const CJXQPDF_Annot& annot, const char* key) {
  const CJXQPDF_Array* const places = annot.GetDict().GetArrayFor(key);
  return places ? places->CloneArray() : nullptr;
}

}  // namespace

struct AnnotationsOnText::Follower {
  pdf::AnnotPtr annot;
  std::unordered_map<uint32_t, CJXQ_PointF> words;  // by their marks, where on the page they stood at first
  CJXQ_PointF direction;                            // in which they ran there
  // How far it reaches beyond its first and last word, and above and below their baseline.
  float before = 0, behind = 0, above = 0, below = 0;

  // What it had at first.
  std::unique_ptr<CJXQPDF_Array> rect, quads;
  // The appearance, taken out by the first Cover and put back by MoveTo once the old shape fits
  // again. Links keep theirs in place.
  pdf::ObjectPtr looks;

  CJXQ_PointF way{};         // on the page, by which it was moved since
  bool is_reshaped = false;  // to cover other lines
  // Its Rect as last seen or set here, by which Add tells whether others have changed it.
  CJXQ_FloatRect last_rect;
};

AnnotationsOnText::AnnotationsOnText(CJXQPDF_VariableText& text, WordMarks& marks)
    : text_(text), marks_(marks) {}
AnnotationsOnText::~AnnotationsOnText() = default;

bool AnnotationsOnText::Has(const void* dictionary) const {
  return std::ranges::any_of(followers_,
                             [&](const auto& known) { return &known->annot->GetDict() == dictionary; });
}

void AnnotationsOnText::Add(const pdf::AnnotPtr& annot, const TurnedBox& box) {
  const CJXQ_FloatRect rect = AnnotGetRectFromDict(*annot);
  const auto known = std::ranges::find(followers_, annot, &Follower::annot);
  if (known != followers_.end()) {
    const CJXQ_FloatRect& last = (*known)->last_rect;
    // Nothing has changed since, so the first notes stay valid, and with them the way back to the
    // first shape.
    if (IsNear({rect.left, rect.bottom}, {last.left, last.bottom}) &&
        IsNear({rect.right, rect.top}, {last.right, last.top})) {
      return;
    }
    followers_.erase(known);
  }

  auto follower = std::make_unique<Follower>();
  follower->annot = annot;
  follower->last_rect = rect;
  follower->direction = DirectionOf(box);
  const std::vector<CJXQ_FloatRect> boxes = BoxesOf(*annot);
  std::vector<bool> is_on_text(boxes.size());
  for (auto it = text_.GetIterator(); it.NextWord();) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    // Spaces and words without a glyph of their own count neither as covered words nor as the ends
    // from which the margins are measured.
    if (!word || word->character == u' ' || word->props.HasStyle(pdf::word_style::kNoOwnGlyph)) continue;
    constexpr float kMiddle = 0.25f;  // of small letters, in font sizes
    const CJXQ_PointF middle{word->x + word->width / 2, word->y + kMiddle * word->font_size};
    const auto covers = [&](const CJXQ_FloatRect& part) {
      return box.FromPage().TransformRect(part).ContainsPoint(middle.x, middle.y);
    };
    const auto part = std::ranges::find_if(boxes, covers);
    if (part == boxes.end()) continue;
    is_on_text[static_cast<size_t>(part - boxes.begin())] = true;
    const CJXQ_FloatRect upright = box.FromPage().TransformRect(*part);
    if (follower->words.empty()) {
      follower->before = word->x - upright.left;
      follower->above = upright.top - word->y;
      follower->below = word->y - upright.bottom;
    }
    // Set anew for each covered word, so that of the last one stays. A single word at 100 with
    // width 20 in a box from 98 to 123 gives before = 2 and behind = 3.
    follower->behind = upright.right - word->x - word->width;
    follower->words.emplace(marks_.Of(it), box.ToPage().Transform({word->x, word->y}));
  }
  // What also marks another text can't follow this one alone.
  if (std::ranges::find(is_on_text, false) != is_on_text.end()) return;
  // From here on `words` has at least one entry, as there is at least one box and each was found
  // to lie on a word.
  follower->rect = CopyOf(*annot, "Rect");
  if (!follower->rect) return;  // required, but files may lack it
  follower->quads = CopyOf(*annot, "QuadPoints");
  followers_.push_back(std::move(follower));
}

void AnnotationsOnText::OnMoved(CJXQ_PointF by) {
  for (const auto& follower : followers_) {
    // The annotation itself isn't touched, as it was moved already. Shifting the first places and
    // the copies keeps the next Follow from moving it by this way again.
    for (auto& [mark, at] : follower->words) at = at + by;
    for (auto* const places : {&follower->rect, &follower->quads})
      if (*places) *places = MovedPlaces(**places, by);
    follower->last_rect.Translate(by.x, by.y);
  }
}

void AnnotationsOnText::Follow(const TurnedBox& box,
                               base::FunctionRef<void(CJXQPDF_Annot&, const CJXQ_FloatRect& area)> on_moved) {
  if (followers_.empty()) return;
  const std::vector<PlacedWord> words = ShownWordsOf(text_);
  for (const auto& follower : followers_) {
    const auto is_own = [&](const PlacedWord& word) { return follower->words.contains(word.mark); };
    const auto first = std::ranges::find_if(words, is_own);
    if (first == words.end()) continue;  // its text was deleted
    // `base()` points behind the last own word: with own words at 3 and 6, the range runs from 3
    // to 6.
    const auto end = std::find_if(words.rbegin(), words.rend(), is_own).base();
    const std::span<const PlacedWord> covered(first, end);  // with what was typed between them

    const auto way_of = [&](const PlacedWord& word) {
      return box.ToPage().Transform(word.at) - follower->words.at(word.mark);
    };
    const CJXQ_PointF way = way_of(*first);
    const bool is_turned = !IsSameDirection(follower->direction, DirectionOf(box));
    // Kinds that don't cover lines keep their shape and go with the first word left. The others
    // keep it only if no word was added or lost and all went the same way. is_own must come first
    // there, as `at` in way_of throws for a word without a first place.
    const bool keeps_shape =
        !CoversLines(*follower->annot) || (!is_turned && covered.size() == follower->words.size() &&
                                           std::ranges::all_of(covered, [&](const PlacedWord& word) {
                                             return is_own(word) && IsNear(way_of(word), way);
                                           }));
    const bool stays = IsNear(way, {});
    constexpr float kSteps = 64;  // of a unit: such sums are exact
    // For example, 10.3 becomes 659 / 64 = 10.296875. Differences between such ways then leave no
    // rest that would look like a move.
    const CJXQ_PointF rounded{std::round(way.x * kSteps) / kSteps, std::round(way.y * kSteps) / kSteps};
    // Moves even what Cover will reshape; Cover then overwrites the Rect and the quads.
    const bool has_moved = MoveTo(*follower, stays ? CJXQ_PointF{} : rounded, keeps_shape);
    if (!keeps_shape) Cover(*follower, covered, box.ToPage());
    CJXQ_FloatRect area = std::exchange(follower->last_rect, AnnotGetRectFromDict(*follower->annot));
    area.UnionNonEmpty(follower->last_rect);
    if (has_moved || !keeps_shape) on_moved(*follower->annot, area);
  }
}

// Returns whether anything changed.
bool AnnotationsOnText::MoveTo(Follower& follower, CJXQ_PointF way, bool restores_shape) {
  CJXQPDF_Dictionary& entries = follower.annot->GetDict();
  // `way` counts from the first place: after a way of 7, one of 10 moves it by 3 more.
  const CJXQ_PointF more = way - follower.way;
  const bool has_moved = more.x != 0 || more.y != 0;
  if (has_moved) AnnotMoveBy(*follower.annot, more);
  follower.way = way;
  if (!restores_shape || (!has_moved && !follower.is_reshaped)) return has_moved;
  // Built from the first copies, not from the moved entries, so rounding doesn't add up over many
  // moves.
  entries.SetFor("Rect", MovedPlaces(*follower.rect, way));
  if (follower.quads) {
    entries.SetFor("QuadPoints", MovedPlaces(*follower.quads, way));
  } else {
    entries.RemoveFor("QuadPoints");
  }
  if (std::exchange(follower.is_reshaped, false) && AnnotGetSubtype(*follower.annot) != "Link")
    entries.SetFor("AP", std::move(follower.looks));
  AnnotClearAppearanceCache(*follower.annot);
  return true;
}

// Makes the annotation cover the words in their present lines.
void AnnotationsOnText::Cover(Follower& follower, std::span<const PlacedWord> words,
                              const CJXQ_Matrix& to_page) {
  CJXQPDF_Dictionary& entries = follower.annot->GetDict();
  const bool is_link = AnnotGetSubtype(*follower.annot) == "Link";
  // Only the first reshaping saves the appearance; later ones would find the one generated below.
  if (!std::exchange(follower.is_reshaped, true) && !is_link) follower.looks = entries.RemoveFor("AP");
  auto quads = NewPdfArray();
  CJXQ_FloatRect rect;
  size_t line_count = 0;
  for (size_t begin = 0, end = 0; begin < words.size(); begin = end, ++line_count) {
    const PlacedWord& first = words[begin];
    // The sides come in the order left, right, bottom, top. The height rests on the baseline of
    // the line's first word.
    CJXQ_FloatRect line{first.at.x, first.right, first.at.y - follower.below, first.at.y + follower.above};
    // Runs to the next line or section. The first word matches itself, so `end` always passes
    // `begin` and the outer loop comes to its end.
    for (end = begin; end < words.size() && words[end].place.section == first.place.section &&
                      words[end].place.line == first.place.line;
         ++end) {
      line.left = std::min(line.left, words[end].at.x);
      line.right = std::max(line.right, words[end].right);
    }
    // The margins belong to the two ends of the covered text: over two lines, the first is widened
    // to the left and the last to the right.
    if (begin == 0) line.left -= follower.before;
    if (end == words.size()) line.right += follower.behind;
    // Upper left, upper right, lower left, lower right, as seen along the text: eight numbers for
    // each line.
    for (const CJXQ_PointF corner :
         {CJXQ_PointF{line.left, line.top}, CJXQ_PointF{line.right, line.top},
          CJXQ_PointF{line.left, line.bottom}, CJXQ_PointF{line.right, line.bottom}}) {
      const CJXQ_PointF on_page = to_page.Transform(corner);
      quads->AddNumber(on_page.x);
      quads->AddNumber(on_page.y);
    }
    rect.UnionNonEmpty(to_page.TransformRect(line));
  }
  entries.SetRectFor("Rect", rect);
  // On a single line the Rect says enough for a link that had no quads at first.
  if (is_link && line_count == 1 && !follower.quads) {
    entries.RemoveFor("QuadPoints");
  } else {
    entries.SetFor("QuadPoints", std::move(quads));
  }
  entries.MarkChanged();
  if (!is_link) pdf::StandardAppearances().GenerateAppearance(*follower.annot);
  AnnotClearAppearanceCache(*follower.annot);
}
