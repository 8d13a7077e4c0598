/*
 * Decides which of the groups marked as header or footer really stand at the edge of the page, and
 * hands the rest back to the content. Groups are tested in turn against how far the running text
 * reaches, and each rejected group adds to that reach. What is kept is then tested as a whole,
 * against the rejected area and against a ruled frame found in a rendered picture of the paths. If
 * that test fails, every group goes back.
 */
#include "layout/processors/artifacts/header_footer_check.h"

#include "layout/basics/range_queries.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/elements/text_element.h"
#include "layout/processors/artifacts/marked_artifacts.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {
namespace {

// Told for a header; for a footer all heights are turned over.
class EdgeOfPage {
 public:
  EdgeOfPage(const CJXQDFLR_Rect& page, GroupKind kind)
      : page_(page), is_header_(kind == GroupKind::kHeader) {}

  bool IsTooTall(const CJXQDFLR_Rect& box) const { return box.Height() >= 0.5f * page_.Height(); }
  // On a page from 0 to 800 the band is 144 deep, so a header box must lie between 656 and 800 and
  // a footer box between 0 and 144.
  bool Holds(const CJXQDFLR_Rect& box) const {
    constexpr float kShare = 0.18f;
    const float depth = kShare * page_.Height();
    const CJXQDFLR_FloatRange band = is_header_ ? CJXQDFLR_FloatRange{page_.top - depth, page_.top}
                                                : CJXQDFLR_FloatRange{page_.bottom, page_.bottom + depth};
    return band.Contains(box.Vertical());
  }
  // How far out content reaches, and where a group ends towards the middle of the page.
  float Reach(const CJXQDFLR_Rect& box) const { return is_header_ ? box.top : -box.bottom; }
  // The sign is turned for a footer so that a larger value means farther out in both cases, and
  // one comparison serves both.
  float InnerEdge(const CJXQDFLR_Rect& box) const { return is_header_ ? box.bottom : -box.top; }

 private:
  CJXQDFLR_Rect page_;
  bool is_header_;
};

// Slanted and pale text may be a watermark behind the header.
bool IsNoWatermark(const CJXQDFLR_ContentElement& element) {
  // Also keeps plain paths and images from counting: anything that is not text extends the reach
  // only if it has path or image parts.
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text) return HasPathOrImageParts(element);
  const int slant = SlantOfText(*text);
  return !(slant >= 5 && slant <= 85) && !IsFaintTextColor(element);
}

// ---- The frame of a form, in which even a header is content

struct PageFrame {
  CJXQDFLR_PixelGrid grid;
  PixelRect box;
};

std::optional<PageFrame> FindPageFrame(ElementSpan paths) {
  constexpr size_t kMaxPaths = 3000;
  constexpr int kSide = 300;
  // The empty list must be caught before the first path is read for its context. Very many paths
  // are not worth rendering.
  if (paths.empty() || paths.size() > kMaxPaths) return std::nullopt;
  const CJXQDFLR_RecognizeContext& context = paths.front()->GetRecognizeContext();
  PageFrame frame{{BoxOf(paths).Intersection(context.GetPageRect()), kDefaultFontSize / 2}, {}};
  LimitCells(frame.grid, kSide);
  const LayerBitmap bitmap = CreateLayerBitmap(frame.grid);
  if (!bitmap) return std::nullopt;
  const KeyBitmap picture(*bitmap);
  if (!RenderThumbnailColor(
          picture, frame.grid, paths,
          {.detail = true, .segment_analysis = true, .text_rules = true, .underline_only = true})) {
    return std::nullopt;
  }

  const BitmapLineSet lines = FindBitmapLines(picture);
  if (lines[Axis::Y].empty()) return std::nullopt;
  PixelRect ruled;
  CJXQDFLR_IntRangeSet rows;
  for (const Axis axis : {Axis::X, Axis::Y}) {
    for (const int line : lines[axis]) {
      ruled.Union(picture.BoxAround<IsRulePixel>(picture.Line(axis, line)));
      rows.AddAll(picture.Project<IsRulePixel>(picture.Line(axis, line), Axis::Y));
    }
  }
  // The rows covered by rules are joined, and the longest unbroken stretch becomes the height of
  // the frame. A rule standing apart from it does not make the frame taller. The width still comes
  // from all lines.
  const int longest = rows.ExtremeLengthIndex(Extreme::kLargest);
  if (longest < 0) return std::nullopt;
  frame.box = PixelRect::FromRanges(Axis::X, ruled.Columns(), rows.At(longest));
  return BitmapShowsGrid(picture.Part(frame.box), /*lenient=*/false, context.edition()) ? std::optional(frame)
                                                                                        : std::nullopt;
}

bool LiesInPageFrame(const CJXQDFLR_Rect& kept, ElementSpan paths) {
  constexpr float kMost = 0.8f;
  const std::optional<PageFrame> frame = FindPageFrame(paths);
  if (!frame) return false;
  const float common = kept.Intersection(frame->grid.rect).Area();
  // Lite asks whether the kept groups cover more than 80 percent of the drawn region. Otherwise
  // more than 80 percent of the kept area must lie in the region, and its box must fit into the
  // frame at less than 80 percent of both width and height.
  if (paths.front()->GetVersion() == Edition::Lite) return common > kMost * frame->grid.rect.Area();
  if (!(common > kMost * kept.Area())) return false;
  const std::optional<PixelRect> box = ClipRectToGrid(frame->grid, kept);
  return box && box->width < kMost * frame->box.width && box->height < kMost * frame->box.height &&
         frame->box.Contains(*box);
}

// The paths of the groups still kept are added to those of the content, since the rules of one
// frame may be spread over both.
ElementList PathsOf(ElementSpan content, const ElementGroups& groups) {
  ElementList paths;
  const auto add = [&](ElementSpan elements) {
    std::ranges::copy_if(elements, std::back_inserter(paths), &CJXQDFLR_ContentElement::IsPath);
  };
  add(content);
  for (const ElementList& group : groups) add(group);
  return paths;
}

}  // namespace

void VerifyHeaderFooterGroups(ElementList& content, ElementGroups& groups, const CJXQDFLR_Rect& page,
                              GroupKind kind) {
  const EdgeOfPage edge(page, kind);
  // Starts below every height, so that the first element that counts sets it, and a page without
  // such content rejects no group for its reach.
  float reach = -std::numeric_limits<float>::infinity();  // of the running text
  const auto note_reach = [&](ElementSpan elements) {
    for (const CJXQDFLR_ContentElement* element : elements) {
      const float far = edge.Reach(BoxOf(*element));
      if (far > reach && IsNoWatermark(*element)) reach = far;
    }
  };
  note_reach(content);

  // A line of which a part stands at the edge stands there as a whole.
  CJXQDFLR_RangeList lines;
  // Collects the heights of texts inside the band. Text whose centre falls on one of them passes
  // as well, even if its own box sticks out of the band.
  for (const ElementList& group : groups) {
    for (const CJXQDFLR_ContentElement* element : group) {
      if (const CJXQDFLR_Rect box = BoxOf(*element); element->IsText() && edge.Holds(box))
        lines.InsertRange(box.Vertical());
    }
  }
  const auto is_at_edge = [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    return edge.Holds(box) ||
           (element->IsText() &&
            RangeListAnyOverlaps(lines, CJXQDFLR_FloatRange::At(box.Center().y), Touching::Counts));
  };

  CJXQDFLR_Rect rejected, kept;
  const size_t content_count = content.size();
  std::erase_if(groups, [&](const ElementList& group) {
    const CJXQDFLR_Rect box = BoxOf(group);
    // A header whose lower edge is at 700 stays while the content reaches up to 690, but goes back
    // once it reaches 710.
    if (!edge.IsTooTall(box) && std::ranges::all_of(group, is_at_edge) && !(reach > edge.InnerEdge(box))) {
      for (const CJXQDFLR_ContentElement* element : group) {
        kept.Union(element->IsText() ? element->GetClippedBBox() : BoxOf(*element));
      }
      return false;
    }
    // The rejected group is content from here on, so it can push out groups tested after it.
    // Groups already kept are not tested again.
    note_reach(group);
    rejected.Union(box);
    content.insert(content.end(), group.begin(), group.end());
    return true;
  });

  // This must follow the loop: by then `content` holds the rejected groups, and their paths take
  // part in the search for the frame.
  if (!groups.empty() &&
      (rejected.NearlyContains(kept, 0.9f) || LiesInPageFrame(kept, PathsOf(content, groups)))) {
    for (const ElementList& group : groups) content.insert(content.end(), group.begin(), group.end());
    groups.clear();
  }
  // Returned elements were added at the end, so the order is restored only if there are any.
  if (content.size() > content_count) SortInPaintingOrder(content);
}

}  // namespace layout
