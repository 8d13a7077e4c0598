#include "editors/section/room_below/surroundings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/frame_sides.h"
#include "editors/section/room_below/neighbours.h"
#include "pdf/page/path_object.h"

namespace editors {
namespace {

// Producers cut pictures into strips, and may paint a ground under each. Where the text lies on such a
// picture, that is one thing: its strips are neither below the text nor rows of a table.
void JoinStripsBehind(std::span<const Neighbour> neighbours, Surroundings& around) {
  const auto are_as_wide = [](const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
    return std::abs(a.left - b.left) < kTouching && std::abs(a.right - b.right) < kTouching;
  };
  const auto holds_lines = [&](const CJXQ_FloatRect& strip) {
    return strip.left - kTouching <= around.text.left && around.text.right <= strip.right + kTouching;
  };
  std::vector<CJXQ_FloatRect> strips, pictures;
  for (size_t i = 0; i < around.rects.size(); ++i) {
    if (neighbours[i].is_image && holds_lines(around.rects[i])) strips.push_back(around.rects[i]);
  }
  std::ranges::sort(strips, std::greater(), &CJXQ_FloatRect::top);
  for (const CJXQ_FloatRect& strip : strips) {
    const auto upper = std::ranges::find_if(pictures, [&](const CJXQ_FloatRect& picture) {
      return are_as_wide(strip, picture) && strip.top > picture.bottom - kTouching;
    });
    if (upper == pictures.end()) {
      pictures.push_back(strip);
    } else {
      upper->Union(strip);
    }
  }
  for (const CJXQ_FloatRect& picture : pictures) {
    CJXQ_FloatRect reach = picture;
    reach.Inflate(kTouching, kTouching);
    if (!reach.ContainsRect(around.text)) continue;
    for (size_t i = around.text_count; i < around.rects.size(); ++i) {
      CJXQ_FloatRect& rect = around.rects[i];
      const auto is_same = [&](const CJXQ_FloatRect& strip) {
        return are_as_wide(rect, strip) && std::abs(rect.top - strip.top) < kTouching &&
               std::abs(rect.bottom - strip.bottom) < kTouching;
      };
      const bool may_be_strip = neighbours[i].is_image || neighbours[i].path;
      if (!may_be_strip || !are_as_wide(rect, picture) || !reach.ContainsRect(rect) ||
          std::ranges::none_of(strips, is_same))
        continue;
      rect = picture;
      around.edges[i].clear();
    }
  }
}

// Returns the boxes of drawings that consist of many paths, as a house with its windows, or a boat. What lies
// behind the text is no part of them.
std::vector<CJXQ_FloatRect> FindDrawings(std::span<const Neighbour> neighbours, const Surroundings& around) {
  constexpr size_t kFewest = 15, kMostForBent = 12;  // paths; those of tables are level or upright, or dots
  constexpr float kDot = 3;                          // as the corners of frames
  struct Part {
    CJXQ_FloatRect box;
    size_t count, bent_count;  // of its paths
  };
  std::vector<Part> paths, open, parts;
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& rect = around.rects[i];
    const bool is_bent = around.edges[i].empty() && std::max(rect.Width(), rect.Height()) > kDot;
    if (neighbours[i].path && neighbours[i].has_ink && rect.top > around.paper.bottom &&
        !rect.ContainsRect(around.text))
      paths.push_back({rect, 1, is_bent});
  }
  if (paths.size() < kFewest) return {};
  std::ranges::sort(paths, std::greater(), [](const Part& path) { return path.box.top; });
  for (Part& path : paths) {
    const float top = path.box.top + kTouching;
    const auto leaves = [&](const Part& part) {
      if (part.box.bottom > top) {  // nothing that follows can touch it
        parts.push_back(part);
        return true;
      }
      if (SharedWidth(part.box, path.box.left, path.box.right) < -kTouching) return false;
      path.box.Union(part.box);
      path.count += part.count;
      path.bent_count += part.bent_count;
      return true;
    };
    while (std::erase_if(open, leaves) > 0) continue;
    open.push_back(path);
  }
  parts.insert(parts.end(), open.begin(), open.end());
  std::vector<CJXQ_FloatRect> drawings;
  for (const Part& part : parts)
    if (part.count >= kFewest && part.bent_count * kMostForBent >= part.count) drawings.push_back(part.box);
  return drawings;
}

// A drawing is one thing with the names in it: it stays or moves as a whole, and is no table. Names keep
// their boxes.
void JoinDrawings(std::span<const Neighbour> neighbours, Surroundings& around) {
  for (const CJXQ_FloatRect& drawing : FindDrawings(neighbours, around)) {
    const auto is_in_it = [&](const CJXQ_FloatRect& rect) { return drawing.ContainsRect(rect); };
    const auto is_paragraph = [&](const CJXQ_FloatRect& rect) {
      return is_in_it(rect) && rect.Height() > kTallestLine;
    };
    // Tables may hold many small drawings, and diagrams have frames that grow with their texts.
    if ((is_in_it(around.text) && std::ranges::any_of(TextsOf(around), is_in_it)) ||
        std::ranges::any_of(TextsOf(around), is_paragraph))
      continue;
    size_t path = 0;
    for (size_t i = around.text_count; i < around.rects.size(); ++i) {
      if (!is_in_it(around.rects[i])) continue;
      around.edges[i].clear();
      around.rects[i] = drawing;
      path = i;
    }
    for (size_t i = 0; i < around.text_count; ++i)
      if (is_in_it(around.rects[i])) around.names.emplace_back(i, path);
  }
}

// A watermark stands in the middle of the paper, and lines of text run over it from side to side. It belongs
// to the page as a whole, as a ground does.
bool IsWatermark(const CJXQ_FloatRect& picture, const CJXQ_FloatRect& text,
                 std::span<const CJXQ_FloatRect> texts, const CJXQ_FloatRect& paper) {
  constexpr float kLeastWidth = 0.4f, kLeastHeight = 0.25f, kSameMiddle = 0.06f;  // of the paper
  constexpr int kLeastTexts = 2;
  if (picture.Width() < kLeastWidth * paper.Width() || picture.Height() < kLeastHeight * paper.Height() ||
      std::abs(picture.Center().x - paper.Center().x) > kSameMiddle * paper.Width())
    return false;
  const auto runs_over = [&](const CJXQ_FloatRect& other) {
    return other.top < picture.top && other.bottom > picture.bottom && other.left < picture.Center().x &&
           other.right > picture.Center().x && (other.left < picture.left || other.right > picture.right);
  };
  return std::ranges::count_if(texts, runs_over) + runs_over(text) >= kLeastTexts;
}

// Watermarks count as large as the paper, like grounds of the page. Those that are texts only count as high,
// since texts tell the margins.
void SpreadWatermarks(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& paper,
                      Surroundings& around) {
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const Neighbour& neighbour = neighbours[i];
    const bool may_be_watermark =
        neighbour.is_text ? neighbour.slanted.has_value() : !neighbour.path && !neighbour.is_annotation;
    CJXQ_FloatRect& rect = around.rects[i];
    if (!may_be_watermark || !IsWatermark(rect, around.text, TextsOf(around), paper)) continue;
    rect.top = paper.top;
    if (!neighbour.is_text) rect = paper;
  }
}

// Frames have long edges, and may have round corners.
bool IsDrawing(const CJXQPDF_PathObject& path, const pdf::PathEdges& edges) {
  constexpr size_t kMostPoints = 10;  // for each edge
  return edges.size() * kMostPoints < path.path.GetPoints().size();
}

}  // namespace

Surroundings FindSurroundings(
    std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text, const CJXQ_Matrix& from_page,
    const CJXQ_FloatRect& page,
    base::FunctionRef<void(const Neighbour&, CJXQ_FloatRect&, pdf::PathEdges&)> put_back) {
  const CJXQ_FloatRect paper = from_page.TransformRect(page);
  Surroundings around = {.text = text, .paper = paper};
  bool is_bare = true;  // nothing but white is drawn so far
  for (const Neighbour& neighbour : neighbours) {
    if (neighbour.follows) break;
    CJXQ_FloatRect rect = neighbour.BoxIn(from_page);
    pdf::PathEdges edges;
    if (neighbour.path) edges = pdf::EdgesOf(*neighbour.path, neighbour.forms.ToPage() * from_page);
    put_back(neighbour, rect, edges);
    constexpr float kMost = 0.5f;  // of the paper's height
    is_bare = is_bare && (neighbour.is_text || neighbour.IsWhiteGround());
    if (is_bare && !neighbour.is_text && rect.Height() > kMost * paper.Height())
      around.unseen_grounds.push_back(around.rects.size());
    if (neighbour.is_shared) around.shared_grounds.push_back(around.rects.size());
    around.rects.push_back(rect);
    if (neighbour.path && IsDrawing(*neighbour.path, edges)) around.drawings.push_back(rect);
    around.edges.push_back(std::move(edges));
    around.text_count += neighbour.is_text;
  }
  around.floors = FindFloors(neighbours, around, from_page, paper);
  JoinStripsBehind(neighbours, around);
  JoinDrawings(neighbours, around);
  FindPictureFrames(neighbours, around);
  SpreadWatermarks(neighbours, paper, around);
  return around;
}

}  // namespace editors
