// Every candidate collects points for its place, its style and its text. Most points grow with the number of
// candidates, so that on a crowded page the text still outweighs the place.

#include "layout/elements/order/outline_matching.h"

#include "base/ascii.h"
#include "layout/elements/element_access.h"
#include "layout/elements/link_destinations.h"
#include "layout/elements/order/block_facts.h"
#include "layout/elements/order/title_similarity.h"
#include "layout/framework/fonts/font_name.h"

namespace layout {
namespace {

using Text = std::u16string_view;

// These four do not grow with the candidates, so they weigh most on a page with few. Among 30
// candidates an equal text brings 3 * 30 = 90 points by point, ten times what lying under the
// target does.
constexpr float kPointsUnderTarget = 9;
constexpr float kPointsBold = 4;
constexpr float kPointsFreeStanding = 2;
constexpr float kPointsFirst = 1.1f;

// With {3, 7} two candidates make 7 points, since 2 * 3 is below the least, and three make 9.
struct Points {
  float per_candidate, least;

  float Among(size_t candidates) const { return std::max(per_candidate * candidates, least); }
};

// The values are indices into the three tables below, so a change of order here must be made there
// as well.
enum Likeness : uint8_t { kEqual, kContained, kSameLength, kSubsequence, kRemote };

// By Likeness.
constexpr Points kTextPointsByPoint[] = {{3, 7}, {0.95f, 6.8f}, {0.9f, 7}, {0.85f, 6.5f}, {0.8f, 6}};
constexpr Points kTextPointsByTitle[] = {{4, 7}, {2.2f, 6.8f}, {2, 7}, {1.8f, 6.5f}, {1.6f, 6}};
// Also by Likeness: points for each unit of font size above the smallest, so a large font helps a
// fitting text more than a remote one.
constexpr float kPointsPerFontSize[] = {3, 2, 2, 1.8f, 1};

// What a match by title must reach; less when the title may be spread over several lines.
constexpr Points kNeeded{2, 7};
// Among 8 candidates this asks for 10 points where kNeeded asks for 16. Up to 5 candidates both
// the product and the least lead to 7.
constexpr Points kNeededWithPieces{1.25f, 7};

// The default earns nothing, which is why assigning {} is enough to take a candidate's text out of
// the contest.
struct TextMatch {
  Likeness likeness = kRemote;
  float share = 0;  // of the points
};

// Both must be normalised. Empty texts have to leave first: an empty string is contained in every
// other, so a blank line would pass as a piece of the title, and an empty title would be a divisor
// of 0. Containment is shared out by length: "astudyof" in a title of 19 characters gets 8 / 19,
// about 0.42.
TextMatch Compare(Text text, Text title) {
  if (text.empty() || title.empty()) return {};
  if (text == title) return {kEqual, 1};
  if (base::Contains(title, text)) return {kContained, static_cast<float>(text.size()) / title.size()};
  if (base::Contains(text, title)) return {kContained, static_cast<float>(title.size()) / text.size()};
  if (text.size() == title.size()) return {kSameLength, PositionalMatchRatio(text, title)};
  if (IsOrderedSubsequence(text, title)) return {kSubsequence, 1};
  return {kRemote, TextSimilarityInOrder(text, title)};
}

// A copy made for one question. Its text and match may be cleared without touching the summaries
// that the matcher keeps for the next one.
struct OutlineMatchCandidate : StyleSummary {
  CJXQDFLR_StructureElement* element = nullptr;
  bool is_first = false;
  TextMatch match{};
  float distance = 0;
  float score = 0;
};
using Candidates = std::vector<OutlineMatchCandidate>;

// Titles and candidate texts both pass through here; comparing one that has not would miss equal
// texts over a capital or a blank.
std::u16string Normalised(Text text) {
  std::u16string plain(text);
  LowerCaseWithoutSpaces(plain);
  NormaliseMatchText(plain);
  return plain;
}

// `styles` runs parallel to `blocks`. `is_first` is fixed here, before any sorting, and so keeps
// meaning the first in reading order.
Candidates Prepare(StructureSpan blocks, std::span<const StyleSummary> styles, Text title) {
  Candidates candidates;
  candidates.reserve(blocks.size());
  for (size_t i = 0; i < blocks.size(); ++i) {
    candidates.push_back({styles[i], blocks[i], i == 0, Compare(styles[i].text, title)});
  }
  return candidates;
}

// 0 when the first has no size.
float SmallestFontSize(const Candidates& candidates) {
  float smallest = candidates.front().font_size;
  for (const OutlineMatchCandidate& candidate : candidates) {
    if (candidate.font_size > 0) smallest = std::min(smallest, candidate.font_size);
  }
  return smallest;
}

bool IsFreeStanding(const CJXQDFLR_StructureElement& element) {
  using enum StructureType;
  // Starts with the element itself and climbs through every owner, so a line nested deep inside a
  // cell is still found to belong to the table.
  for (const CJXQDFLR_StructureElement* above = &element; above; above = above->GetOwner()) {
    if (above->Is(kTableHeaderCell) || above->Is(kTableCell) || above->Is(kDecoration)) return false;
  }
  return true;
}

float StylePoints(const OutlineMatchCandidate& candidate) {
  return (IsFreeStanding(*candidate.element) ? kPointsFreeStanding : 0) + (candidate.bold ? kPointsBold : 0);
}

float HeadingPoints(const OutlineMatchCandidate& candidate, std::span<const Points> text_points, size_t count,
                    float smallest_size) {
  // An equal text among 8 candidates, by point, with size 14 where the smallest is 10, gets 3 * 8
  // = 24 for the text and 4 * 3 = 12 for the size, which is capped at 2 * 8 = 16. One without a
  // size skips that part, as the difference would come out negative.
  const auto [likeness, share] = candidate.match;
  float points = share * text_points[likeness].Among(count);
  if (candidate.font_size > 0)
    points += std::min(2.0f * count, (candidate.font_size - smallest_size) * kPointsPerFontSize[likeness]);
  return points + (candidate.is_first ? kPointsFirst : 0);
}

void SortBestFirst(Candidates& candidates) {
  // Stable, so equal scores keep the order they had: nearest first in ByPoint, reading order in
  // ByTitle.
  std::ranges::stable_sort(candidates, std::greater(), &OutlineMatchCandidate::score);
}

// ---- Titles of several lines

enum class Toward : uint8_t { kEnd, kStart };

// The best candidate in the row after that of `element`, or before it.
Candidates::iterator FindNeighbour(Candidates& others, const CJXQDFLR_StructureElement& element,
                                   Toward toward) {
  const CellSpan* here = element.FindAttr(attr::kRowColSpan);
  if (!here) return others.end();
  // The first hit is the best one only because the list comes sorted by score. Row ranges exclude
  // their end, so 1..2 is followed by the candidate that begins at 2.
  return std::ranges::find_if(others, [&](const OutlineMatchCandidate& other) {
    const CellSpan* there = other.element->FindAttr(attr::kRowColSpan);
    return there && (toward == Toward::kEnd ? there->rows.begin == here->rows.end
                                            : there->rows.end == here->rows.begin);
  });
}

// Walks from the last block line by line, taking from `rest` what each line holds. It stops when
// nothing is left, when no neighbour has text, or at the first line that does not fit whole; that
// one may still be added as the last.
void AppendRest(Candidates& others, Text rest, Toward toward, StructureList& blocks) {
  constexpr float kLeastShareOfLastLine = 0.75f;
  const auto adjoins = [toward](Text text, Text part) {
    return toward == Toward::kEnd ? text.starts_with(part) : text.ends_with(part);
  };

  while (!rest.empty()) {
    const auto next = FindNeighbour(others, *blocks.back(), toward);
    if (next == others.end() || next->text.empty()) return;
    const Text line = next->text;
    if (!adjoins(rest, line)) {
      // The last line may go on beyond the title, if the rest makes up more than three quarters of
      // it: 9 of 11 characters will do (8.25 are needed), 5 will not.
      const bool holds_rest = adjoins(line, rest) && rest.size() > kLeastShareOfLastLine * line.size();
      // Can only hold toward the start, since toward the end such a line adjoins already. With
      // "abcd" left over, a line "abc" is accepted.
      const bool lacks_one_character = rest.starts_with(line) && rest.size() == line.size() + 1;
      if (holds_rest || lacks_one_character) blocks.push_back(next->element);
      return;
    }
    blocks.push_back(next->element);
    // Toward the end the line is cut from the front of the rest, toward the start from its back.
    // This comes before the erase, which invalidates both `next` and the view `line`.
    rest = rest.substr(toward == Toward::kEnd ? line.size() : 0, rest.size() - line.size());
    others.erase(next);
  }
}

// `ranked` must be sorted best first and not be empty. The best is moved out before the erase
// shifts the others into its place. If its text is shorter than the title, it is held against the
// title's beginning and then its end, which decides in which direction the rest is sought.
StructureList BestWithRestOfTitle(Candidates ranked, Text title) {
  constexpr float kSameText = 0.93f;
  const OutlineMatchCandidate best = std::move(ranked.front());
  ranked.erase(ranked.begin());
  StructureList blocks{best.element};
  if (best.text.size() >= title.size()) return blocks;

  const size_t length = best.text.size(), rest = title.size() - length;
  if (PositionalMatchRatio(title.substr(0, length), best.text) > kSameText) {
    AppendRest(ranked, title.substr(length), Toward::kEnd, blocks);
  } else if (PositionalMatchRatio(title.substr(rest), best.text) > kSameText) {
    AppendRest(ranked, title.substr(0, rest), Toward::kStart, blocks);
  }
  return blocks;
}

// Also true of a line that contains the whole title and more, as Compare gives both directions the
// same likeness.
bool IsPieceOfTitle(const OutlineMatchCandidate& candidate) { return candidate.match.likeness == kContained; }

// The pieces around the best one, if together they still are a piece of the title.
StructureList PiecesAround(const Candidates& candidates, Candidates::const_iterator best, Text title) {
  if (!IsPieceOfTitle(*best)) return {};
  // Goes back from the best to the nearest candidate that is no piece; base() then points just
  // after that one, at the first piece of the run. This needs reading order, so it has to happen
  // before sorting by score.
  auto piece = std::find_if_not(std::reverse_iterator(best), candidates.rend(), IsPieceOfTitle).base();
  StructureList blocks;
  std::u16string joined;
  for (; piece != candidates.end() && IsPieceOfTitle(*piece); ++piece) {
    blocks.push_back(piece->element);
    joined += piece->text;
  }
  return base::Contains(title, joined) ? blocks : StructureList();
}

// ---- Nearness

void SortNearestFirst(Candidates& candidates, CJXQDFLR_Point point) {
  constexpr float kAcrossLinesWeight = 8;
  const auto vertical = std::ranges::count(candidates, Axis::Y, [](const auto& candidate) {
    return candidate.element->GetOrientation().LineAxis();
  });
  const Axis along = 2 * vertical > std::ssize(candidates) ? Axis::Y : Axis::X;

  for (OutlineMatchCandidate& candidate : candidates) {
    const CJXQDFLR_Point centre = BoxOf(*candidate.element).Center();
    const auto way = [&](Axis axis) { return std::fabs(centre[axis] - point[axis]); };
    const float distance = way(along) + kAcrossLinesWeight * way(Other(along));
    // A NaN would break the ordering that the sort relies on. When the point has no numbers all
    // are equally far, and the stable sort leaves them in reading order.
    candidate.distance = std::isnan(distance) ? std::numeric_limits<float>::infinity() : distance;
  }
  std::ranges::stable_sort(candidates, {}, &OutlineMatchCandidate::distance);
}

// What the nearest gets for its place: one for each candidate, but no more than lines would fit on the page.
float PointsOfNearest(const Candidates& candidates, const CJXQDFLR_StructureElement* root) {
  // Expects the nearest in front and averages the sizes of the others. A root 360 high with a mean
  // size of 12 fits 30 lines, so among 50 candidates the nearest gets 30 points, among 8 it gets
  // 8. Without a root or sizes it is the number of candidates.
  float sum = 0;
  int sized = 0;
  for (const OutlineMatchCandidate& candidate : std::span(candidates).subspan(1)) {
    sum += std::max(candidate.font_size, 0.0f);
    sized += candidate.font_size > 0;
  }
  const int lines = root && sized > 0 ? base::ToIntClamped(BoxOf(*root).Height() / (sum / sized)) : 0;
  return lines > 0 ? std::min<float>(lines, candidates.size()) : candidates.size();
}

}  // namespace

CJXQDFLR_Point DestinationTargetPoint(const CJXQDFLR_DestInfo& destination, const CJXQ_Matrix& matrix,
                                      const CJXQDFLR_Rect& page) {
  const std::array<float, 4>& given = destination.parameters;
  CJXQ_PointF target{0, 0};
  switch (destination.zoom_mode) {
    using enum pdf::ZoomMode;
    case XYZ:
      target = {given[0], given[1]};
      break;
    case FitH:
    case FitBH:
      target.y = given[0];
      break;
    case FitV:
    case FitBV:
      target.x = given[0];
      break;
    case FitR:
      target = {(given[0] + given[2]) / 2, (given[1] + given[3]) / 2};
      break;
    default:
      break;
  }
  // Must precede the transformation: `page` is in the same coordinates as the parameters, not in
  // those of the result.
  if (target.x == 0 || std::isnan(target.x)) target.x = page.left;
  if (target.y == 0 || std::isnan(target.y)) target.y = page.top;
  target = matrix.Transform(target);
  return {target.x, target.y};
}

// Copies the pointers, not the elements, which must outlive the matcher. `styles_` gets one entry
// per candidate in the same order, as Prepare pairs them by index.
OutlineMatcher::OutlineMatcher(StructureSpan candidates) : candidates_(candidates.begin(), candidates.end()) {
  for (const CJXQDFLR_StructureElement* candidate : candidates_) {
    styles_.push_back(ElementStyleSummary(*candidate));
    styles_.back().text = Normalised(styles_.back().text);
  }
}

// Defined here because the header only declares StyleSummary, and destroying the vector needs the
// whole type.
OutlineMatcher::~OutlineMatcher() = default;

StructureList OutlineMatcher::ByPoint(Text raw_title, CJXQDFLR_Point point) const {
  if (candidates_.empty()) return {};
  const std::u16string title = Normalised(raw_title);
  Candidates candidates = Prepare(candidates_, styles_, title);
  // Before all that follows: PointsOfNearest takes the front for the nearest, and `rank` below is
  // the place in this order.
  SortNearestFirst(candidates, point);

  const CJXQDFLR_RecognizeContext& context = candidates_.front()->GetRecognizeContext();
  const CJXQDFLR_Rect page = context.GetPageRect();
  const float smallest_size = SmallestFontSize(candidates);
  const float nearest_points = PointsOfNearest(candidates, context.result_root);
  const size_t count = candidates.size();
  for (size_t rank = 0; rank < count; ++rank) {
    OutlineMatchCandidate& candidate = candidates[rank];
    const CJXQDFLR_Rect box = BoxOf(*candidate.element), on_page = box.Intersection(page);
    const bool is_too_small = on_page.Width() < smallest_size || on_page.Height() < smallest_size / 2;
    // Those passed over keep a score of 0 and sink behind all the others, which get at least a
    // share of the points for their place.
    if (is_too_small || IsInPageDecoration(*candidate.element)) continue;
    const bool is_under_target =
        box.Horizontal().ContainsValue(point.x) && box.Vertical().ContainsValue(point.y);
    // Points for the place fall evenly with the rank. If the nearest of 8 gets 8, the second gets
    // 7 and the last 1.
    candidate.score = nearest_points * (count - rank) / count + (is_under_target ? kPointsUnderTarget : 0) +
                      StylePoints(candidate) +
                      HeadingPoints(candidate, kTextPointsByPoint, count, smallest_size);
  }

  SortBestFirst(candidates);
  if (IsTrailingLineAtPageBottom(*candidates.front().element)) return {};
  return BestWithRestOfTitle(std::move(candidates), title);
}

std::optional<TitleMatch> OutlineMatcher::ByTitle(Text raw_title, bool has_dest_page) const {
  if (candidates_.empty() || raw_title.empty()) return std::nullopt;
  const std::u16string title = Normalised(raw_title);
  Candidates candidates = Prepare(candidates_, styles_, title);

  const float smallest_size = SmallestFontSize(candidates);
  const size_t count = candidates.size();
  for (size_t index = 0; index < count; ++index) {
    OutlineMatchCandidate& candidate = candidates[index];
    if (IsInPageDecoration(*candidate.element)) {  // a running head repeats the title
      // Without a text it is turned down should it still score best, and AppendRest stops when it
      // comes upon it as a neighbour.
      candidate.text.clear();
      candidate.match = {};
    }
    // Earlier lines are preferred: the first of 8 gets 8 points, the last 1.
    candidate.score = count - index + StylePoints(candidate);
    if (has_dest_page || candidate.match.likeness == kEqual) {
      candidate.score += HeadingPoints(candidate, kTextPointsByTitle, count, smallest_size);
    } else {
      // Resetting the match also keeps the line from counting as a piece below, so the higher
      // threshold applies. Of 8 candidates a bold, free-standing second line has 7 + 6 = 13 points
      // and misses the 16.
      candidate.match = {};
    }
  }

  // Of equal scores this takes the first in reading order, the same one that the stable sort
  // further down puts in front.
  const auto best = std::ranges::max_element(candidates, {}, &OutlineMatchCandidate::score);
  const bool has_pieces = std::ranges::any_of(candidates, IsPieceOfTitle);
  if (best->text.empty() || best->score < (has_pieces ? kNeededWithPieces : kNeeded).Among(count))
    return std::nullopt;

  const bool stands_alone = !has_pieces || best->match.likeness == kEqual;
  TitleMatch match{stands_alone ? StructureList{best->element} : PiecesAround(candidates, best, title),
                   best->score};
  // A single line may still lack the rest of the title. Sorting waits until here because it moves
  // the candidates about under the iterator `best`, whose element and score have been read by now.
  if (match.blocks.size() == 1) {
    SortBestFirst(candidates);
    match.blocks = BestWithRestOfTitle(std::move(candidates), title);
  }
  return match;
}

}  // namespace layout
