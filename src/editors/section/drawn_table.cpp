/*
 * Finds the table whose drawn edges surround a point in a text, and stretches paths when a cell
 * grows. Heights run upwards, so a top is larger than its bottom. FindDrawnTable joins touching
 * paths into groups, measures the cell around the point in each, and keeps the lowest cell. If
 * that leaves nothing or a single cell, it looks for level rules of equal length instead; frames
 * around the result come last. Paths are named by their index in the list passed in, so every list
 * that stands for it must keep its order and length.
 */
#include "editors/section/drawn_table.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

namespace editors {
namespace {

// GroundsInRows sorts by this key and searches by it later; both have to use the same one.
float TopOf(const CJXQPDF_PageObject* object) { return object->GetPaintedBox().top; }

// An edge as wide as it is high counts as upright.
bool IsLevel(const CJXQ_FloatRect& edge) { return edge.Width() > edge.Height(); }

// Gaps up to kRuleReach are bridged in both directions: an edge that ends at x = 100 is near one
// that begins at 101.5, provided their heights meet as well.
bool AreNear(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return a.left <= b.right + kRuleReach && b.left <= a.right + kRuleReach && a.bottom <= b.top + kRuleReach &&
         b.bottom <= a.top + kRuleReach;
}

// Needs at least one edge, as front() of an empty path is undefined. Callers leave out empty paths
// or check the number of edges first.
CJXQ_FloatRect BoxOf(const pdf::PathEdges& edges) {
  CJXQ_FloatRect box = edges.front();
  for (const CJXQ_FloatRect& edge : edges) box.Union(edge);
  return box;
}

// A line may lead from the side of one frame to another frame beside it, as in a chart. That makes no table
// of them. Between the cells of a table, further rules go on from the upper or lower edge.
std::vector<bool> FindConnectors(std::span<const pdf::PathEdges> paths,
                                 std::span<const CJXQ_FloatRect> boxes) {
  constexpr size_t kRectangle = 4;
  constexpr float kTouching = 3;
  std::vector<bool> are_connectors(paths.size());
  std::vector<CJXQ_FloatRect> frames;
  for (size_t i = 0; i < paths.size(); ++i) {
    if (paths[i].size() == kRectangle) frames.push_back(boxes[i]);
  }
  // Returns the lowest frame at that end of the line.
  const auto frame_at = [&](const CJXQ_FloatRect& line, bool is_right_end) {
    std::optional<CJXQ_FloatRect> found;
    for (const CJXQ_FloatRect& frame : frames) {
      // The line may stop short of the frame or run a little into it. Its height has to lie more
      // than kTouching inside that of the frame, so a line that goes on from an upper or lower
      // edge finds no frame here.
      const float distance = is_right_end ? line.right - frame.left : line.left - frame.right;
      if (std::abs(distance) < kTouching && line.top < frame.top - kTouching &&
          line.top > frame.bottom + kTouching && (!found || frame.Height() < found->Height()))
        found = frame;
    }
    return found;
  };
  for (size_t i = 0; i < paths.size(); ++i) {
    if (paths[i].size() != 1 || !IsLevel(paths[i][0])) continue;
    const CJXQ_FloatRect& line = paths[i][0];
    const std::optional<CJXQ_FloatRect> left = frame_at(line, false), right = frame_at(line, true);
    // Below a width of 6 the reaches of both ends overlap, and the line can't tell two frames
    // apart.
    if (!left || !right || line.Width() < 2 * kTouching) continue;
    const CJXQ_FloatRect& lower = left->Height() < right->Height() ? *left : *right;
    // A level edge across the middle of the line, within the height of the lower frame, shows that
    // rows go on there. For a line from 100 to 200 beside a frame from 300 to 340, an edge from 90
    // to 210 at height 340 is enough to keep the line as a rule of a table.
    const auto goes_on = [&](const CJXQ_FloatRect& edge) {
      return IsLevel(edge) && edge.left < line.Center().x && edge.right > line.Center().x &&
             edge.top < lower.top + kRuleReach && edge.top > lower.bottom - kRuleReach;
    };
    are_connectors[i] = true;
    for (size_t other = 0; other < paths.size() && are_connectors[i]; ++other)
      are_connectors[i] = other == i || std::ranges::none_of(paths[other], goes_on);
  }
  return are_connectors;
}

// Returns a number for each path. Those whose edges touch have the same one.
std::vector<size_t> GroupTouching(std::span<const pdf::PathEdges> paths,
                                  std::span<const CJXQ_FloatRect> boxes) {
  // Each path starts as a group of its own. Empty paths and connectors stay that way, since they
  // are left out of `order`.
  std::vector<size_t> groups(paths.size());
  std::iota(groups.begin(), groups.end(), size_t{0});
  // Follows the numbers to the path that stands for the group, and shortens the way as it goes, so
  // that later calls need fewer steps.
  const auto root = [&](size_t i) {
    while (groups[i] != i) i = groups[i] = groups[groups[i]];
    return i;
  };
  const auto touch = [&](size_t a, size_t b) {
    return std::ranges::any_of(paths[a], [&](const CJXQ_FloatRect& edge) {
      return AreNear(edge, boxes[b]) &&
             std::ranges::any_of(paths[b], [&](const CJXQ_FloatRect& other) { return AreNear(edge, other); });
    });
  };
  std::vector<size_t> order;
  const std::vector<bool> are_connectors = FindConnectors(paths, boxes);
  for (size_t i = 0; i < paths.size(); ++i) {
    if (!paths[i].empty() && !are_connectors[i]) order.push_back(i);
  }
  std::ranges::sort(order, std::greater(), [&](size_t i) { return boxes[i].top; });
  for (size_t a = 0; a < order.size(); ++a) {
    for (size_t b = a + 1; b < order.size(); ++b) {
      const size_t upper = order[a], lower = order[b];
      // All later paths have their tops at this height or lower, so none of them can reach the
      // upper path either. This holds only because `order` is sorted from the top down.
      if (boxes[lower].top < boxes[upper].bottom - kRuleReach) break;
      // The cheap tests come first. Edges are compared one by one only where the result could
      // still join two groups.
      if (AreNear(boxes[upper], boxes[lower]) && root(upper) != root(lower) && touch(upper, lower))
        groups[root(lower)] = root(upper);
    }
  }
  // From here on each entry names its root directly, and a path whose number is its own index
  // stands for its group. FindDrawnTable relies on this to visit every group once.
  for (size_t i = 0; i < groups.size(); ++i) groups[i] = root(i);
  return groups;
}

// The room between the edges around the point; to the end of the table where there are none.
std::optional<CJXQ_FloatRect> CellAround(CJXQ_PointF point, const CJXQ_FloatRect& table,
                                         std::span<const pdf::PathEdges> paths,
                                         std::span<const size_t> members) {
  // The cell starts as the whole table, and each edge that passes the point can only narrow it.
  // With level edges at 480 and 520 and upright ones at 100 and 200, the point (150, 500) gets the
  // cell from 100 to 200 and from 480 to 520.
  CJXQ_FloatRect cell = table;
  bool has_side = false, has_bottom = false;
  for (const size_t i : members) {
    for (const CJXQ_FloatRect& edge : paths[i]) {
      if (IsLevel(edge)) {
        if (point.x < edge.left - kRuleReach || point.x > edge.right + kRuleReach) continue;
        // An edge at the very height of the point counts as the upper one.
        if (edge.top >= point.y) {
          cell.top = std::min(cell.top, edge.top);
        } else {
          cell.bottom = std::max(cell.bottom, edge.top);
          has_bottom = true;
        }
      } else if (point.y >= edge.bottom - kRuleReach && point.y <= edge.top + kRuleReach) {
        if (edge.left > point.x) {
          cell.right = std::min(cell.right, edge.left);
        } else {
          cell.left = std::max(cell.left, edge.left);
        }
        has_side = true;
      }
    }
  }
  // An upright edge on either side is enough, but a level one has to lie below the point. The top
  // may be that of the table.
  return has_side && has_bottom ? std::optional(cell) : std::nullopt;
}

// Returns the level edges from top to bottom. Pieces that go on at the same height are one.
std::vector<CJXQ_FloatRect> LevelRules(std::span<const pdf::PathEdges> paths) {
  constexpr float kSameLevel = 0.5f;
  std::vector<CJXQ_FloatRect> pieces, rules;
  for (const pdf::PathEdges& edges : paths) std::ranges::copy_if(edges, std::back_inserter(pieces), IsLevel);
  std::ranges::sort(pieces, std::greater(), &CJXQ_FloatRect::top);
  for (auto begin = pieces.begin(), end = begin; begin != pieces.end(); begin = end) {
    // Heights are compared with the first piece of the level, not with the previous one, so small
    // steps don't add up: of 700, 699.7 and 699.4 the last begins a new level.
    end = std::find_if(begin, pieces.end(),
                       [&](const CJXQ_FloatRect& piece) { return begin->top - piece.top > kSameLevel; });
    std::sort(begin, end, [](const auto& a, const auto& b) { return a.left < b.left; });
    // The first piece of a level begins a new rule, so pieces of different levels are never
    // joined.
    rules.push_back(*begin);
    for (auto piece = begin + 1; piece != end; ++piece) {
      if (piece->left > rules.back().right + kRuleReach) {
        rules.push_back(*piece);
      } else {
        // A piece may lie within what is joined already: 60 to 90 after 50 to 150 must not shorten
        // the rule.
        rules.back().right = std::max(rules.back().right, piece->right);
      }
    }
  }
  return rules;
}

constexpr int kLeastRules = 3;  // of a table without upright ones

// Spreadsheets leave narrow gaps in the rules, between groups of columns. Returns how wide the rows are that
// go on beside a group.
CJXQ_FloatRect JoinGroupsOfColumns(const CJXQ_FloatRect& group, std::span<const CJXQ_FloatRect> rules) {
  constexpr float kWidestGap = 18, kSameLevel = 0.5f;
  CJXQ_FloatRect table = group;
  // Only rules within the height of the group count, for the group itself as well as for a column
  // beside it.
  const auto are_in_column = [&](const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
    return std::abs(a.left - b.left) < kRuleReach && std::abs(a.right - b.right) < kRuleReach &&
           b.top < group.top + kRuleReach && b.top > group.bottom - kRuleReach;
  };
  std::vector<float> levels;  // from top to bottom
  for (const CJXQ_FloatRect& rule : rules)
    if (are_in_column(group, rule)) levels.push_back(rule.top);
  const auto is_level = [&](const CJXQ_FloatRect& rule) {
    // The levels descend, hence std::greater. For levels 700, 680 and 660, a rule at 680.3 finds
    // 680 as the first that is not above 680.8, and it matches because it is above 679.8.
    const auto own = std::ranges::lower_bound(levels, rule.top + kSameLevel, std::greater());
    return own != levels.end() && *own > rule.top - kSameLevel;
  };
  for (const CJXQ_FloatRect& next : rules) {
    // Negative where the two overlap. For a table from 100 to 300 and a rule from 310 to 400 it is
    // 10. The table is the one widened so far, so a third group can join across the second.
    const float gap = std::max(next.left - table.right, table.left - next.right);
    if (gap < 0 || gap > kWidestGap) continue;
    int level = 0, others = 0;
    for (const CJXQ_FloatRect& rule : rules)
      if (are_in_column(next, rule)) ++(is_level(rule) ? level : others);
    // The column beside must share at least three levels with the group, and may not have more
    // rules at other heights than at shared ones.
    if (level < kLeastRules || level < others) continue;
    table.left = std::min(table.left, next.left);
    table.right = std::max(table.right, next.right);
  }
  return table;
}

// Whether the path draws rules of the table. It may draw more that stands below.
bool DrawsRules(const pdf::PathEdges& edges, const CJXQ_FloatRect& table) {
  // The box has to fit between the sides and under the top of the table; only its lower end is
  // free.
  const CJXQ_FloatRect box = BoxOf(edges);
  return box.left > table.left && box.right < table.right && box.top < table.top &&
         std::ranges::count_if(edges, [&](const CJXQ_FloatRect& edge) {
           return IsLevel(edge) && edge.top > table.bottom;
         }) >= kLeastRules;
}

// A table may have only rules between its rows, or a ground behind some. Most of them begin and end together.
std::optional<DrawnTable> FindRows(CJXQ_PointF point, std::span<const pdf::PathEdges> paths) {
  constexpr float kTallestRow = 100, kLeastRow = 4;
  const std::vector<CJXQ_FloatRect> all_rules = LevelRules(paths);
  std::vector<CJXQ_FloatRect> rules = all_rules;
  // Only rules that cross the point can bound its row. The others stay in `all_rules`, where
  // JoinGroupsOfColumns looks for columns beside.
  std::erase_if(rules,
                [&](const CJXQ_FloatRect& rule) { return point.x < rule.left || point.x > rule.right; });
  const auto below =
      std::ranges::find_if(rules, [&](const CJXQ_FloatRect& rule) { return rule.top < point.y; });
  // Each rule below the point may be the model for the left and right ends of the others. The
  // first one that leads to a table wins, so a short line just under the text doesn't end the
  // search.
  for (auto model = below; model != rules.end() && point.y - model->top < kTallestRow; ++model) {
    CJXQ_FloatRect table = *model;
    int count = 1;
    const auto add = [&](const CJXQ_FloatRect& rule) {
      if (std::abs(rule.left - model->left) > kRuleReach || std::abs(rule.right - model->right) > kRuleReach)
        return;
      const float distance = std::max(rule.top - table.top, table.bottom - rule.top);
      if (distance > kTallestRow) return;
      // A rule within 4 of the table so far extends it but doesn't count as another, as with the
      // two long edges of a thin rectangle. The model itself has the distance 0 here, and is
      // counted only by the initial 1.
      count += distance > kLeastRow;
      table.Union(rule);
    };
    // Both walks lead outwards from the model, so the distance is taken from the last rule that
    // was joined. A gap of more than 100 shuts out all that lies beyond it.
    std::for_each(model, rules.end(), add);
    std::for_each(std::reverse_iterator(model), rules.rend(), add);
    if (count < kLeastRules || table.top < point.y) continue;

    // The cell keeps the sides of its own group of columns, while the table takes in the groups
    // beside it.
    DrawnTable found = {.rect = JoinGroupsOfColumns(table, all_rules), .cell = table, .paths = {}};
    // The table reaches up to the point or higher, so some rule lies there and `below` can't be
    // the first one. Without that check std::prev would leave the list.
    found.cell.top = std::prev(below)->top;
    found.cell.bottom = below->top;
    table = found.rect;
    table.Inflate(kRuleReach, kRuleReach);
    for (size_t i = 0; i < paths.size(); ++i) {
      if (paths[i].empty()) continue;
      const CJXQ_FloatRect box = BoxOf(paths[i]);
      if (!table.ContainsRect(box) && !DrawsRules(paths[i], table)) continue;
      found.paths.push_back(i);
      // A path that DrawsRules lets in may reach below the table, and extends it there.
      found.rect.Union(box);
    }
    return found;
  }
  return {};
}

// Dashed frames may have their corners in a path of their own.
bool IsFourCorners(const pdf::PathEdges& edges) {
  constexpr size_t kEdges = 8;
  if (edges.size() != kEdges) return false;
  const CJXQ_FloatRect box = BoxOf(edges);
  const auto touches = [](const CJXQ_FloatRect& edge, float x, float y) {
    return AreNear(edge, {x, x, y, y});
  };
  for (const float x : {box.left, box.right}) {
    for (const float y : {box.bottom, box.top}) {
      // Two edges have to meet at each corner of the box, a level and an upright piece in a dashed
      // frame. Eight edges in another arrangement fail at one of the corners.
      if (std::ranges::count_if(edges, [&](const auto& edge) { return touches(edge, x, y); }) != 2)
        return false;
    }
  }
  return true;
}

// Labels and notes often have round corners instead.
bool IsRectangle(const DrawnTable& table, std::span<const pdf::PathEdges> paths) {
  constexpr float kSame = 0.5f;
  // Every edge has to run along the full width or height. Round corners leave the edges shorter
  // than that.
  return std::ranges::all_of(table.paths, [&](size_t i) {
    return std::ranges::all_of(paths[i], [&](const CJXQ_FloatRect& edge) {
      return IsLevel(edge) ? edge.Width() > table.rect.Width() - kSame
                           : edge.Height() > table.rect.Height() - kSame;
    });
  });
}

// Whether only rectangles draw the table, one in each row.
bool IsStack(const DrawnTable& table, std::span<const pdf::PathEdges> paths) {
  constexpr size_t kRectangle = 4;
  // Cells side by side are narrower than the table, so a grid of rectangles is no stack.
  return std::ranges::all_of(table.paths, [&](size_t i) {
    return paths[i].size() == kRectangle && BoxOf(paths[i]).Width() > table.rect.Width() - kRuleReach;
  });
}

}  // namespace

std::optional<DrawnTable> FindDrawnTable(CJXQ_PointF point, std::span<const pdf::PathEdges> paths) {
  constexpr size_t kMostPaths = 5000;  // a drawing, not a table
  if (paths.size() > kMostPaths) return {};
  std::vector<pdf::PathEdges> completed;
  if (std::ranges::any_of(paths, IsFourCorners)) {
    completed.assign(paths.begin(), paths.end());
    for (pdf::PathEdges& edges : completed) {
      if (!IsFourCorners(edges)) continue;
      const CJXQ_FloatRect box = BoxOf(edges);
      // Full edges replace the corner pieces, so that CellAround finds an edge beside the point
      // and not only near the corners.
      edges = {{box.left, box.right, box.bottom, box.bottom},
               {box.left, box.right, box.top, box.top},
               {box.left, box.left, box.bottom, box.top},
               {box.right, box.right, box.bottom, box.top}};
    }
    // The span now refers to `completed`, which has to live until the end of the function. Indices
    // stay the same as in the caller's list.
    paths = completed;
  }
  std::vector<CJXQ_FloatRect> boxes;
  // Empty paths get a box too, to keep the indices in step; they are skipped wherever edges are
  // needed.
  for (const pdf::PathEdges& edges : paths) boxes.push_back(edges.empty() ? CJXQ_FloatRect() : BoxOf(edges));
  const std::vector<size_t> groups = GroupTouching(paths, boxes);
  const auto is_one_cell = [](const DrawnTable& table) {
    return table.rect.Height() < table.cell.Height() + kRuleReach &&
           table.rect.Width() < table.cell.Width() + kRuleReach;
  };
  // With equal heights the earlier table stays.
  const auto is_lower = [](const CJXQ_FloatRect& cell, const std::optional<DrawnTable>& other) {
    return !other || cell.Height() < other->cell.Height();
  };
  std::optional<DrawnTable> found, grid;  // the latter has several cells, and more than grounds
  for (size_t group = 0; group < groups.size(); ++group) {
    if (groups[group] != group || paths[group].empty()) continue;
    DrawnTable table = {.rect = boxes[group], .cell = {}, .paths = {}};
    for (size_t i = 0; i < groups.size(); ++i) {
      if (groups[i] != group || paths[i].empty()) continue;
      table.paths.push_back(i);
      table.rect.Union(boxes[i]);
    }
    if (!table.rect.ContainsPoint(point.x, point.y)) continue;
    const std::optional<CJXQ_FloatRect> cell = CellAround(point, table.rect, paths, table.paths);
    if (!cell) continue;
    table.cell = *cell;
    // `grid` has to take its copy first, as the next line may move the table away.
    if (!is_one_cell(table) && is_lower(*cell, grid) && !IsStack(table, paths)) grid = table;
    if (is_lower(*cell, found)) found = std::move(table);
  }
  // Each line of a cell may have a ground of its own.
  if (found && grid && !is_one_cell(*found) && grid->cell.ContainsRect(found->rect) && IsStack(*found, paths))
    found = grid;
  // The ground of a row with a single text tells nothing of the other rows.
  if (!found || is_one_cell(*found)) {
    if (std::optional<DrawnTable> rows = FindRows(point, paths)) {
      // Paragraphs may be shaded between the margins of their cells. These grounds are as wide in all rows of
      // a column.
      constexpr float kMargins = 16;
      // The grid wins if the ground is nearly as wide as its cell and the rows reach beyond that
      // cell, upwards or downwards. A ground 190 wide in a cell of 200 leaves 10, which passes as
      // margins; the rows are then grounds from several cells of a column.
      const bool are_in_cells = grid && found && IsRectangle(*found, paths) &&
                                grid->cell.Width() - found->cell.Width() < kMargins &&
                                (rows->rect.top > grid->cell.top + kRuleReach ||
                                 rows->rect.bottom < grid->cell.bottom - kRuleReach);
      found = std::move(are_in_cells ? grid : rows);
    }
  }
  // This comes last, as frames widen the table but leave its cell alone.
  if (found) AddFrames(paths, *found);
  return found;
}

void AddFrames(std::span<const pdf::PathEdges> paths, DrawnTable& table) {
  constexpr float kTouching = 1, kWidestGap = 8;
  // Both limits come from the table as it was, so one frame can't open the way for another farther
  // out. For a left side at 100, that of a frame has to lie between 92 and 101.
  CJXQ_FloatRect least = table.rect, most = table.rect;
  least.Inflate(-kTouching, -kTouching);
  most.Inflate(kWidestGap, kWidestGap);
  for (size_t i = 0; i < paths.size(); ++i) {
    if (paths[i].empty()) continue;
    const CJXQ_FloatRect box = BoxOf(paths[i]);
    if (!box.ContainsRect(least) || !most.ContainsRect(box) || std::ranges::count(table.paths, i) > 0)
      continue;
    table.paths.push_back(i);
    table.rect.Union(box);
  }
}

bool StretchDown(CJXQPDF_PathObject& path, const CJXQ_Matrix& to_text, float cut, float by) {
  // Changes nothing and returns false if the matrix has no inverse or no point lies below the cut.
  const auto stretch = [&](CJXQPDF_Path& changed, const CJXQ_Matrix& matrix) {
    const auto lies_below = [&](const CJXQ_PathPoint& point) {
      return matrix.Transform(point.position()).y < cut;
    };
    const std::optional<CJXQ_Matrix> back = matrix.Inverse();
    if (!back || std::ranges::none_of(changed.GetPoints(), lies_below)) return false;
    // The way down by `by` is turned into the axes of the path. Only c and d matter, since a
    // direction isn't shifted. If the matrix doubles all sizes, d of its inverse is 0.5, and 10 in
    // the text become 5 in the path.
    const CJXQ_PointF way = CJXQ_PointF{back->c, back->d} * -by;
    for (CJXQ_PathPoint& point : changed.GetModify().mutable_points()) {
      if (!lies_below(point)) continue;
      point.x += way.x;
      point.y += way.y;
    }
    return true;
  };
  if (!stretch(path.path, path.matrix * to_text)) return false;
  // The clip is compared with the painted box next, so the box has to follow the moved points
  // first.
  path.CalcBoundingBox();
  if (path.clip_path.IsNull() || path.clip_path.GetClipBox().ContainsRect(path.GetPaintedBox())) return true;
  // The clip of a cell grows with it. It may leave out the middle, where each line has a strip of its own.
  // These part when lines are added, and the cell has to show between them.
  const bool is_ground = path.IsFilled() && !path.stroke && path.path.AsRect();
  std::vector<CJXQPDF_Path> clips;
  for (const auto* const entry : path.clip_path->paths.FromBottom()) clips.push_back(entry->path);
  for (size_t i = 0; i < clips.size(); ++i) {
    // Clip paths are stretched with `to_text` alone, without the matrix of the path. One with no
    // points below the cut stays as it is.
    if (!stretch(clips[i], to_text)) continue;
    // Each part of a path begins with a Move, so more than one means separate strips.
    const bool has_parts =
        std::ranges::count(clips[i].GetPoints(), pdf::PointKind::Move, &CJXQ_PathPoint::kind) > 1;
    path.clip_path.ReplacePath(
        i, is_ground && has_parts ? CJXQPDF_Path::FromRect(clips[i]->GetBoundingBox()) : clips[i]);
  }
  return true;
}

GroundsInRows::GroundsInRows(const CJXQPDF_PageObjects& page) {
  for (const auto& object : page.GetObjects()) {
    // A top that is not a number has no place in an order, and would spoil the sort and the
    // searches that rest on it.
    if (object->IsPath() && !std::isnan(object->GetPaintedBox().top)) paths_.push_back(object.get());
  }
  std::ranges::sort(paths_, {}, TopOf);
}

bool GroundsInRows::Contains(const CJXQPDF_PathObject& path) const {
  constexpr float kSameHeight = 1, kTouching = 4;
  const CJXQ_FloatRect& box = path.GetPaintedBox();
  // An unfilled path this low is a rule, not the ground or frame of a cell.
  if (!path.IsFilled() && box.Height() <= kThickestRule) return false;
  // The range is twice as wide as the test below allows, so it cuts off no match at its ends.
  const auto begin = std::ranges::lower_bound(paths_, box.top - 2 * kSameHeight, {}, TopOf),
             end = std::ranges::upper_bound(paths_, box.top + 2 * kSameHeight, {}, TopOf);
  return std::any_of(begin, end, [&](const CJXQPDF_PageObject* other) {
    const CJXQ_FloatRect& next = other->GetPaintedBox();
    // The path is in the list itself and must not count as its own neighbour. Sides may be apart
    // or overlap by less than 4: a ground from 202 to 300 goes on from one that ends at 200.
    return other != &path && std::abs(next.top - box.top) < kSameHeight &&
           std::abs(next.bottom - box.bottom) < kSameHeight &&
           (std::abs(next.left - box.right) < kTouching || std::abs(next.right - box.left) < kTouching);
  });
}

}  // namespace editors
