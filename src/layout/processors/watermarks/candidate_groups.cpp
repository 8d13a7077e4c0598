/*
 * Sorts elements into groups by painting them into a small key-colour picture and looking at which
 * patch of colour each one falls on. Text candidates are first cut into runs of painting order. A
 * run is either kept whole or painted by itself, split into patches, and joined again where
 * patches are near each other. An element that cannot be tied to a patch is left out, so the
 * groups may hold fewer elements than were passed in.
 */
#include "layout/processors/watermarks/candidate_groups.h"

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/processors/watermarks/watermark_helpers.h"

namespace layout {
namespace {

template <Argb kChannel>
constexpr bool HasChannel(Argb pixel) {
  return (pixel & kChannel) != 0;
}

// Regions takes its test as a template argument, so a channel known only at run time has to be
// mapped to one here. Any value besides the two named is treated as kRuleChannel.
std::vector<PixelRegion> RegionsOfChannel(const KeyBitmap& picture, Argb channel) {
  switch (channel) {
    case kTextChannel:
      return picture.Regions<HasChannel<kTextChannel>>();
    case kGraphicChannel:
      return picture.Regions<HasChannel<kGraphicChannel>>();
    default:
      return picture.Regions<HasChannel<kRuleChannel>>();
  }
}

// Which region does a pixel belong to?
class RegionMap {
 public:
  // Pixels outside all regions keep the label -1. Each run is filled as a single row, and rows lie
  // one after the other: in a picture 10 wide, pixel (3, 2) has index 23.
  RegionMap(const KeyBitmap& picture, const std::vector<PixelRegion>& regions)
      : width_(picture.width()), labels_(picture.Bounds().Area(), -1) {
    for (size_t region = 0; region < regions.size(); ++region) {
      for (const PixelRect& run : regions[region].runs) {
        std::fill_n(labels_.begin() + IndexOf({run.x, run.y}), run.width, static_cast<int>(region));
      }
    }
  }

  // Does not check the range, so callers must test the pixel against the picture's bounds first.
  int At(PixelPoint pixel) const { return labels_[IndexOf(pixel)]; }

 private:
  size_t IndexOf(PixelPoint pixel) const { return static_cast<size_t>(pixel.y) * width_ + pixel.x; }

  int width_;
  std::vector<int> labels_;
};

bool PaintsPixel(const std::vector<KeyStroke>& strokes, PixelPoint pixel, Argb channel) {
  return std::ranges::any_of(strokes, [&](const KeyStroke& stroke) {
    return (stroke.color & channel) != 0 && stroke.box.Contains(pixel);
  });
}

// One group for each patch of the channel.
ElementGroups SplitGroupByColorChannel(const CJXQDFLR_ThumbnailColourOrigin& look,
                                       const TrimmedBitmap& trimmed, ElementSpan group, Argb channel) {
  const KeyBitmap picture(*trimmed.bitmap);
  const std::vector<PixelRegion> regions = RegionsOfChannel(picture, channel);
  if (regions.empty()) return {};
  const RegionMap map(picture, regions);

  const auto find_region = [&](const CJXQDFLR_ContentElement& element) {
    const std::optional<PixelRect> box = ClipRectToGrid(look.params().grid, BoxOf(element));
    const PixelPoint corner = box ? PixelPoint{box->x, box->y} : PixelPoint{-1, -1};
    // The corner is in pixels of the full grid, the map in those of the trimmed picture. With an
    // offset of (40, 10), corner (45, 12) is looked up at (5, 2). The region's box is moved the
    // other way below.
    if (!picture.Bounds().Contains(corner - trimmed.offset)) return -1;
    const int region = map.At(corner - trimmed.offset);
    if (region < 0 || !regions[region].box.Moved(trimmed.offset).Contains(*box)) return -1;
    // Another element may have coloured this pixel, so the element is also drawn alone. That comes
    // last, after the cheaper tests.
    const std::optional<std::vector<KeyStroke>> strokes = look.RenderElementAlone(element);
    return strokes && PaintsPixel(*strokes, corner, channel) ? region : -1;
  };
  ElementGroups groups(regions.size());
  int previous = -1;
  for (CJXQDFLR_ContentElement* element : group) {
    // Some producers paint letter by letter: a blank goes with the letter before it.
    const bool is_blank = element->IsText() && BoxOf(*element).IsNull();
    // Blanks in a row all follow the same letter. After an element without a region, or at the
    // start, they are dropped too.
    const int region = is_blank ? previous : find_region(*element);
    if (region >= 0) groups[region].push_back(element);
    previous = region;
  }
  std::erase_if(groups, [](const ElementList& members) { return members.empty(); });
  return groups;
}

}  // namespace

std::optional<ElementGroups> SplitGroupByColorChannels(const CJXQDFLR_PixelGrid& grid, ElementSpan group,
                                                       std::initializer_list<Argb> channels) {
  CJXQDFLR_ThumbnailColourOrigin look(grid);
  const TrimmedBitmap trimmed = look.RenderTrimmed(group);
  if (!trimmed) return std::nullopt;
  ElementGroups groups;
  // Channels are handled independently, so an element that paints in two of them can appear in two
  // groups.
  for (const Argb channel : channels) {
    const ElementGroups found = SplitGroupByColorChannel(look, trimmed, group, channel);
    groups.insert(groups.end(), found.begin(), found.end());
  }
  return groups;
}

std::vector<ElementGroups> GroupTextCandidatesIntoLines(const ExaminedLeaf& leaf, ElementSpan candidates) {
  constexpr PerEdition<size_t> kLongRun{.full = 20, .lite = 5};
  const ElementGroups runs = GroupElementsByBridgedIndexRuns(candidates);
  std::vector<ElementGroups> sets;
  for (const ElementList& run : runs) {
    // With 60 runs in the full edition, a run of 12 stays whole and one of 25 is split. With 50
    // runs or fewer, all are split.
    if (runs.size() > kFewRuns && run.size() < kLongRun[leaf.edition()]) {
      sets.push_back({run});
      continue;
    }
    const std::optional<ElementGroups> parts = SplitGroupByColorChannels(leaf.grid, run, {kTextChannel});
    if (!parts) break;
    // Separate letters are separate patches, so they have to be brought together again here.
    sets.push_back(MergeNearbyGroups(*parts));
  }
  return sets;
}

}  // namespace layout
