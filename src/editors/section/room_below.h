#pragma once

// What a text that grows finds around it. It pushes down what follows in its column instead of covering it,
// and a single line ends before what stands beside it.

#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <unordered_set>
#include <vector>

#include "editors/section/drawn_table.h"
#include "editors/section/page_content.h"
#include "editors/section/turned_box.h"
#include "pdf/page/page.h"
#include "pdf/sdk/fwd.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

// Text may be so much wider than its words, whose places are rounded.
inline constexpr float kRoundedPlaces = 0.05f;
// Text goes rather to the paper's edge, but for so much, than over other text.
inline constexpr float kLeastMargin = 4;
// The cells of a row may differ by so much.
inline constexpr float kSameHeight = 1.5f;

// Something on a page was moved down by so much to make room for a text. The key is that of the neighbour.
struct Push {
  const void* key;
  float distance;
  CJXQ_PointF way;  // on the page
  // Of the rules and grounds of a table only what lies below its growing row has moved, and of the sides of a
  // frame only their lower ends.
  struct Stretch {
    ClippedPath before, after;
    bool is_side = false;
    CJXQ_Matrix picture_before = {}, picture_after = {};  // where a side is a picture
  };
  std::shared_ptr<const Stretch> stretch = nullptr;
};
using Pushes = std::vector<Push>;

// Something on a page that can make room for a text.
struct Neighbour {
  const void* key;         // the same one for as long as the page is open
  CJXQ_FloatRect on_page;  // its box
  std::function<void(CJXQ_PointF by)> move;
  bool is_text = false;  // or a table
  // Of a slanted text, whose box on the page is mostly empty: what lies there does not belong to it.
  std::optional<TurnedBox> slanted = {};
  bool has_ink = true;  // some producers set each blank of a line as a text
  bool is_image = false;
  bool is_annotation = false;
  CJXQPDF_PathObject* path = nullptr;  // that it is
  FormsAround forms = {};              // that hold the path or image
  const void* follows = nullptr;       // the key of the text that it belongs to
  const void* ground_of = nullptr;     // a text takes this along whenever it moves
  CJXQPDF_ImageObject* image = nullptr;

  // Returns its box in the axes of a text, to which `from_page` leads. In those of a slanted text, what is
  // drawn along them takes no more room than it has there.
  CJXQ_FloatRect BoxIn(const CJXQ_Matrix& from_page) const;
  bool IsWhiteGround() const;
};

// The texts on a page, without the one that is being edited.
struct TextsAround {
  std::vector<Neighbour> texts;
  std::unordered_set<const CJXQPDF_PageObject*> objects;    // that the texts consist of
  std::unordered_set<const CJXQPDF_PageObject*> in_tables;  // of these, which only move as a whole
};

// In the axes of the text that grows, from here on.

// Part of a drawing that stays where it is.
struct FixedRule {
  float left, right, y;
};

struct PushedDown {
  std::vector<float> distances;    // one for each neighbour, 0 for those that stay
  bool has_room = true;            // else text covers what follows it
  float missing = 0;               // by so much what follows could not move
  bool keeps_gaps = false;         // or most of them: the page has room
  std::vector<size_t> sides = {};  // upright rules, of which only the lower ends move
};

struct Floors {
  float usual, lowest;
  float foot = 0;           // single lines that begin below it are the foot of the page
  bool keeps_gaps = false;  // what has to move takes all below along, as far as there is room
  float last_text = 0;      // what begins below it stays then, as the number of a page with a wide margin
  std::vector<FixedRule> frames = {};  // around what stands below; only for that, too
  std::optional<float> bar = {};       // the upper edge of the coloured bar at the foot of a slide
  // Of the paper: before texts cover each other, they go as far down.
  float edge = std::numeric_limits<float>::max();
};

inline constexpr float kAnyHeight = std::numeric_limits<float>::max();

// `text` is a box that its text has outgrown at the bottom by `growth`; `neighbours` are the boxes of all
// else on the page, of which the first `text_count` are texts. Nothing is pushed over a rule, or below the
// usual floor; if there is no room otherwise, down to the lowest one. White space gives way before more is
// moved. Labels go with the text beside them; `line_height` is that of the text, if known.
PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    size_t text_count, std::span<const FixedRule> rules, Floors floors,
                    float line_height = kAnyHeight);

// The same for a text in a table that is drawn on the page. Its row grows as far as the text needs it, with
// all that draws the table; the rows below and what follows the table move down.
PushedDown GrowRow(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                   size_t text_count, const DrawnTable& table, std::span<const FixedRule> rules,
                   Floors floors, float line_height = kAnyHeight);

// Slides have a coloured bar along the lower edge of the paper, of one piece or several. Returns its top.
std::optional<float> FindFootBar(std::span<const Neighbour> neighbours, const CJXQ_Matrix& from_page,
                                 const CJXQ_FloatRect& paper);

// What lies around a text or table, in its axes: where all would be if that had not grown.
struct Surroundings {
  CJXQ_FloatRect text;
  std::vector<CJXQ_FloatRect> rects;     // of the neighbours that follow no other one
  std::vector<pdf::PathEdges> edges;     // of those that are paths
  std::vector<CJXQ_FloatRect> drawings;  // the paths that are more than rules and frames
  std::vector<size_t> unseen_grounds;    // white ones behind most of the page, which nobody sees
  std::vector<size_t> picture_sides;     // narrow pictures, as some producers draw frames with them
  size_t text_count = 0;                 // of the first neighbours
  Floors floors;
  float line_height = kAnyHeight;
};

inline std::span<const CJXQ_FloatRect> TextsOf(const Surroundings& around) {
  return std::span(around.rects).first(around.text_count);
}

// Whether something reaches from the end of the paper beyond the foot: a ground or ornament of the page.
inline bool RisesFromPaperEdge(const CJXQ_FloatRect& rect, const Floors& floors) {
  return rect.bottom < floors.lowest && rect.top > floors.foot;
}

// What has to move if the text or table outgrows its first box. `table`, which may be null, surrounds the
// text.
PushedDown FindRoomBelow(const Surroundings& around, const DrawnTable* table, float growth);

// How far letters can reach above the text before they touch what stands there.
float FindRoomAbove(const Surroundings& around, const CJXQ_FloatRect& page);

// What a text or table has moved down so far.
class RoomBelow {
 public:
  // `text` is its first box; the page's box is that on the page.
  Surroundings GetSurroundings(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text,
                               const CJXQ_Matrix& from_page, const CJXQ_FloatRect& page) const;
  // Moves the neighbours to where they shall be, and adds to `pushes` what that takes. Of the paths of
  // `table`, which may be null, only what lies below its cell moves. Returns whether anything has moved.
  bool Move(std::span<const Neighbour> neighbours, const PushedDown& down, const DrawnTable* table,
            const CJXQ_FloatRect& text, const CJXQ_Matrix& to_page, Pushes& pushes);
  void Repeat(std::span<const Neighbour> neighbours, const Pushes& pushes, bool back);
  // By how much it is lower now.
  float DistanceOf(const Neighbour& neighbour) const {
    const auto moved = distances_.find(neighbour.key);
    return moved == distances_.end() ? 0 : moved->second;
  }

  float growth = 0;  // beyond the first box

 private:
  // Changes the box and the edges of a neighbour to what they would be if the text had not grown.
  void PutBack(const Neighbour& neighbour, const CJXQ_FloatRect& text, CJXQ_FloatRect& rect,
               pdf::PathEdges& edges) const;

  std::map<const void*, float> distances_;  // by the keys of neighbours
  // The row of a drawn table has grown by so much. Its paths were stretched so far below the first box.
  float row_ = 0, cut_ = 0;
  std::set<const void*> stretched_;
  std::set<const void*> sides_;  // of frames, whose lower ends have moved
};

// Texts come first, and what follows another neighbour last.
std::vector<Neighbour> NeighboursOn(CPDFSDK_ViewPage& page_view, TextsAround around);

}  // namespace editors
