// Finds out whether a picture is of one colour.
//
// Its pixels are sorted into clusters of colours that look alike, and the largest cluster is the candidate.
// All others count against it, the more the more they catch the eye. A shaded cell with a soft edge passes;
// one with a tick in it does not.

#include "layout/elements/ink/dominant_color.h"

#include <algorithm>
#include <array>

#include "layout/elements/ink/color_distance.h"

namespace layout {
namespace {

// Distances between colours.
constexpr float kSomewhatUnlike = 2 * ColorDistanceThreshold;
constexpr float kUnlike = 4.5f * ColorDistanceThreshold;
constexpr float kClearlyUnlike = 5 * ColorDistanceThreshold;
// On the scale from 0 to 765 these limits are 50, 112.5, 125 and 250.
constexpr float kGlaring = 10 * ColorDistanceThreshold;

// The weight that the other clusters may have, as a share of the pixels.
constexpr double kToleratedRest = 0.05;

// Leaves out a margin at both ends, where soft edges and borders lie. A length of 100 gives 5 to
// 95, or 1 to 99 at a coarse scale. A length of 4 would keep 2 pixels, less than 0.6 of it, so all
// 4 are read.
CJXQDFLR_IntRange WindowOf(int length, const ColorQuestion& question) {
  constexpr float kCoarse = 0.1f;  // at such a scale one pixel is margin enough
  constexpr int kFewPixels = 5;
  constexpr double kLeastShareOfFew = 0.6;
  const CJXQDFLR_IntRange window = question.scale <= kCoarse ? InnerPixels(length, 0, 1)
                                   : question.narrow_margins ? InnerPixels(length, 0.03, 0.97)
                                                             : InnerPixels(length, 0.05, 0.95);
  return length < kFewPixels && window.Length() < kLeastShareOfFew * length ? CJXQDFLR_IntRange{0, length}
                                                                            : window;
}

PixelRect WindowOf(ArgbPixels pixels, const ColorQuestion& question) {
  return PixelRect::FromRanges(Axis::X, WindowOf(pixels.width(), question),
                               WindowOf(pixels.height(), question));
}

struct ColorCluster {
  // Runs come from the top down.
  void AddRun(const PixelRect& run) {
    // The empty box must not take part in the union, or the bounds would reach to the picture's
    // corner.
    if (count == 0) bounds = run;
    // Taken before x moves, as the end of the columns depends on it.
    const int end = std::max(bounds.Columns().end, run.Columns().end);
    bounds.x = std::min(bounds.x, run.x);
    bounds.width = end - bounds.x;
    // Right only because no later run lies higher up.
    bounds.height = run.Rows().end - bounds.y;
    count += run.width;
  }

  Argb color = 0;  // the first that was met
  int count = 0;
  PixelRect bounds{};
};

// A pixel belongs to the first cluster that it looks like. The very first is that of unpainted pixels.
class Clusters {
 public:
  // Without a distance, colours are alike unless a reader sees them differ.
  Clusters(ArgbPixels pixels, const PixelRect& window, std::optional<float> distance = std::nullopt)
      : distance_(distance) {
    for (int y = window.y; y < window.Rows().end; ++y) {
      const std::span<const Argb> row = pixels.Row(y);
      for (int x = window.x, end = x; x < window.Columns().end && !GaveUp(); x = end) {
        while (end < window.Columns().end && row[end] == row[x]) ++end;
        // A run of identical pixels costs one lookup, however long it is.
        Of(row[x]).AddRun({x, y, end - x, 1});
      }
    }
  }

  const std::vector<ColorCluster>& all() const { return clusters_; }
  // On a huge picture of ever new colours.
  bool GaveUp() const { return comparisons_ > kMaxComparisons; }

  // Returns the cluster of a colour, and adds one if none is like it. New clusters go to the end,
  // so the first match for a colour stays the same later on. The reference holds until a cluster
  // is added.
  ColorCluster& Of(Argb color) {
    // The product wraps at 32 bits and its top 8 choose one of 256 slots. A fresh slot says that
    // colour 0 is in cluster 0, which is true from the start.
    Recent& recent = recent_[color * kHashFactor >> kHashShift];
    if (recent.color != color) {
      const auto like = std::ranges::find_if(
          clusters_, [&](const ColorCluster& cluster) { return AreAlike(cluster.color, color); });
      // If none was found, this is the index that the new cluster gets below, so it has to be
      // computed before the push.
      recent = {color, static_cast<uint32_t>(like - clusters_.begin())};
      // Counts the clusters that were passed over in the search; hits in `recent_` are free.
      comparisons_ += recent.cluster;
      if (like == clusters_.end()) clusters_.push_back({.color = color});
    }
    return clusters_[recent.cluster];
  }

  void WriteTo(ColorCounts& counts) const {
    for (const ColorCluster& cluster : clusters_) {
      // The cluster for unpainted pixels exists even if there are none. A count already in the map
      // is replaced, not added to.
      if (cluster.count > 0) counts[cluster.color] = cluster.count;
    }
  }

 private:
  struct Recent {
    Argb color = 0;
    uint32_t cluster = 0;
  };
  static constexpr uint32_t kHashFactor = 0x9E3779B1;
  static constexpr int kHashShift = 24;
  static constexpr int64_t kMaxComparisons = 20'000'000;

  bool AreAlike(Argb a, Argb b) const {
    return distance_ ? ArgbColorDistance(a, b) < *distance_ : !ColorsDiffer(a, b);
  }

  const std::optional<float> distance_;
  // One cluster of colour 0 to begin with.
  std::vector<ColorCluster> clusters_{1};
  std::array<Recent, 1 << (32 - kHashShift)> recent_;  // spares most searches
  int64_t comparisons_ = 0;
};

// In a coarse picture every pixel stands for much of the page.
float LeastWeightAt(float scale) {
  constexpr std::pair<float, float> kWeightBelowScale[] = {
      {0.15f, 3.5f}, {0.25f, 2.8f}, {0.35f, 2}, {0.45f, 1.5f}, {0.65f, 1.2f}};
  // The limits ascend, so the first that fits is the narrowest: a scale of 0.3 passes 0.15 and
  // 0.25 and gets 2.
  for (const auto& [below, weight] : kWeightBelowScale) {
    if (scale < below) return weight;
  }
  return 1;
}

// Judges whether the largest cluster may speak for the whole picture. It refers to that cluster
// inside `clusters`, so no cluster may be added during its life. On a tie the cluster met first is
// the candidate.
class Candidate {
 public:
  Candidate(ArgbPixels pixels, const PixelRect& window, Clusters& clusters, float scale)
      : pixels_(pixels),
        window_(window),
        clusters_(clusters),
        dominant_(*std::ranges::max_element(clusters.all(), {}, &ColorCluster::count)),
        scale_(scale) {}

  Argb color() const { return dominant_.color; }

  int64_t WeighRest() const {
    int64_t rest = 0;
    for (const ColorCluster& other : clusters_.all()) {
      // Rounded down per cluster, so a few pixels that differ in alpha alone may weigh nothing: 3
      // at 0.3 give 0.
      if (IsRival(other)) rest += base::FloorToInt(other.count * WeightOf(other));
    }
    return rest;
  }

  // In a coarse picture a few pixels may be a whole logo, or a bar.
  bool HasForeignBlob(int64_t rest, Edition edition) const {
    constexpr PerEdition<double> kRestInCoarsest{.full = 0.01, .lite = 0.02};
    constexpr double kSolidShare = 0.66;
    constexpr float kBlobPixels = 300, kBarLength = 63;  // times the scale
    const int64_t pixels = window_.Area();
    // For a window of 98 by 98 at scale 0.1, the full edition looks closer from a weight of 97,
    // the lite one from 193.
    const bool suspect = (pixels > 500 && rest > 0.04 * pixels && scale_ < 0.15f) ||
                         (pixels > 800 && rest > kRestInCoarsest[edition] * pixels && scale_ < 0.12f);
    if (!suspect) return false;
    // The patches may grow beyond the window, since the whole picture is searched.
    const auto regions = CollectRegionsUnlikeColor(pixels_, BlobSeeds(edition), color());
    return std::ranges::any_of(regions, [&](const ColorRegion& region) {
      const auto [thickness, length] = std::minmax(region.box.width, region.box.height);
      const bool is_bar = kFullOnly[edition] && length >= kBarLength * scale_ && thickness > 1;
      // The patch must fill two thirds of its box, which loose strokes do not. At scale 0.1 it
      // then needs 30 pixels, or as a bar a length of 7 and a thickness of 2.
      return region.count >= kSolidShare * region.box.Area() &&
             (region.count >= kBlobPixels * scale_ || is_bar);
    });
  }

  bool EdgesDisagree() const {
    constexpr int kFaintAlpha = 15;
    if (pixels_.width() <= 2 || pixels_.height() <= 2) return false;
    // A faint candidate shows less contrast with anything, so less is needed to contradict it.
    const float limit = pdf::AlphaOf(color()) > kFaintAlpha ? kUnlike : kSomewhatUnlike;
    for (const Axis axis : {Axis::X, Axis::Y}) {
      const CJXQDFLR_IntRange line{0, Along(pixels_.Bounds(), axis).end - 1};
      // These are the outermost lines of the picture, which the window leaves out.
      for (const int position : {0, Across(pixels_.Bounds(), axis).end - 1}) {
        if (Disagrees(DominantColorOnLine(pixels_, axis, position, line), limit)) return true;
      }
    }
    return false;
  }

  bool DiagonalsDisagree() const {
    const std::optional<DiagonalColors> diagonals = DiagonalLineColors(pixels_);
    // Too little paint on both diagonals is no objection.
    return diagonals &&
           (Disagrees(diagonals->rising, kSomewhatUnlike) || Disagrees(diagonals->falling, kSomewhatUnlike));
  }

 private:
  // Clusters are told apart by address, which works because both are elements of the same vector.
  bool IsRival(const ColorCluster& cluster) const { return &cluster != &dominant_ && cluster.count > 0; }
  bool Disagrees(Argb sample, float limit) const {
    // A sample of 0 means that no colour prevails there, or no paint, and contradicts nothing.
    return sample != 0 && ArgbColorDistance(color(), sample) > limit;
  }

  // Of each of its pixels.
  float WeightOf(const ColorCluster& other) const {
    constexpr int kTinyWindow = 3;
    constexpr int kNearlyTransparent = 5;
    constexpr float kOnlyAlphaDiffers = 0.3f, kMostlyAlphaDiffers = 0.6f;
    constexpr float kGlaringWeight = 3.5f, kClearWeight = 2, kCompactFactor = 1.3f;

    const float distance = ArgbColorDistance(color(), other.color);
    // With three pixels or fewer, a single one of a shade nearby would outweigh the tolerance.
    if (window_.Area() <= kTinyWindow && distance < kUnlike) return 0;
    if (pdf::AlphaOf(color()) > kNearlyTransparent && pdf::AlphaOf(other.color) > kNearlyTransparent) {
      // Compares the colours as if both had the candidate's alpha. A mere change of opacity is
      // soft shading and weighs little; these returns also skip the higher weights of coarse
      // pictures.
      const Argb as_opaque_as_ours = pdf::WithAlpha(other.color, pdf::AlphaOf(color()));
      if (as_opaque_as_ours == color()) return kOnlyAlphaDiffers;
      if (ArgbColorDistance(color(), as_opaque_as_ours) < ColorDistanceThreshold) return kMostlyAlphaDiffers;
    }
    const float by_distance = distance >= kGlaring         ? kGlaringWeight
                              : distance >= kClearlyUnlike ? kClearWeight
                                                           : 1;
    // At scale 0.2 a colour 130 away gets 2.8 instead of 2. Black on white gets 3.5 at any scale,
    // and 4.55 if compact.
    const float weight = std::max(by_distance, LeastWeightAt(scale_));
    return IsCompact(other) ? weight * kCompactFactor : weight;
  }

  // A mark, as against scattered specks.
  bool IsCompact(const ColorCluster& other) const {
    constexpr float kDenseShare = 0.8f, kSmallShare = 0.1f;
    // Fewer pixels than the window's shorter side are taken for specks, however dense.
    if (other.count < std::min(window_.width, window_.height)) return false;
    const float area = other.bounds.Area();
    if (other.count > kDenseShare * area && !IsSoftEdge(other)) return true;
    // More pixels than the box's diagonal is long, so more than one thin stroke across it.
    return area < kSmallShare * pixels_.Bounds().Area() &&
           other.count > std::hypot(other.bounds.width, other.bounds.height);
  }

  // The same colour, a little fainter or stronger, in one line along the window's border.
  bool IsSoftEdge(const ColorCluster& other) const {
    constexpr int kAlphaStep = 50;
    if (pdf::WithAlpha(other.color, 0) != pdf::WithAlpha(color(), 0) ||
        std::abs(pdf::AlphaOf(other.color) - pdf::AlphaOf(color())) >= kAlphaStep) {
      return false;
    }
    // A single row is compared with the window's top and bottom, anything else with its left and
    // right sides.
    const Axis across = other.bounds.height == 1 ? Axis::Y : Axis::X;
    const CJXQDFLR_IntRange line = Along(other.bounds, across), window = Along(window_, across);
    return line.Length() == 1 && (line.begin == window.begin || line.end == window.end);
  }

  std::vector<PixelPoint> BlobSeeds(Edition edition) const {
    constexpr Editions kOnlyLargestRival = kFullOnly;
    // Everything but rivals counts as 0. The caller has found some weight in the rest, so there is
    // a rival to win.
    const auto& largest = *std::ranges::max_element(clusters_.all(), {}, [&](const ColorCluster& cluster) {
      return IsRival(cluster) ? cluster.count : 0;
    });
    std::vector<PixelPoint> seeds;
    for (int y = window_.y; y < window_.Rows().end; ++y) {
      for (int x = window_.x; x < window_.Columns().end; ++x) {
        // Every pixel of the window was sorted before, so this finds its cluster again and adds
        // none; otherwise `largest` and `dominant_` could dangle.
        const ColorCluster& cluster = clusters_.Of(pixels_.At(x, y));
        if (kOnlyLargestRival[edition] ? &cluster == &largest : IsRival(cluster)) seeds.push_back({x, y});
      }
    }
    return seeds;
  }

  const ArgbPixels pixels_;
  const PixelRect window_;
  Clusters& clusters_;
  const ColorCluster& dominant_;
  const float scale_;
};

}  // namespace

std::optional<Argb> EstimateBackgroundColor(ArgbPixels pixels, const ColorQuestion& question,
                                            Edition edition) {
  if (pixels.Bounds().IsEmpty()) return std::nullopt;
  const PixelRect window = WindowOf(pixels, question);
  Clusters clusters(pixels, window);
  // Written before any verdict, so the caller gets the clusters even if the answer is nothing.
  if (ColorCounts* counts = question.statistics.cluster_counts) clusters.WriteTo(*counts);
  // Has to come before the candidate is made, which relies on all pixels of the window being
  // sorted.
  if (clusters.GaveUp()) return std::nullopt;

  const Candidate candidate(pixels, window, clusters, question.scale);
  const int64_t rest = candidate.WeighRest();
  // Without any weight in the rest the picture passes at once, whatever lies in the margin.
  // Otherwise the cheap test of the share comes first: a window of 8100 pixels tolerates 405.
  if (rest > 0 && (rest > kToleratedRest * window.Area() || candidate.HasForeignBlob(rest, edition) ||
                   (question.test_edges && candidate.EdgesDisagree()) || candidate.DiagonalsDisagree())) {
    return std::nullopt;
  }

  if (ColorCounts* counts = question.statistics.pixel_counts) {
    // If the window is the whole picture, the clusters serve as the counts. Otherwise the margin
    // has to be counted too, and exact colours are kept apart.
    if (window == pixels.Bounds()) {
      clusters.WriteTo(*counts);
    } else {
      BuildVisibleColorHistogram(pixels, *counts);
    }
  }
  // The cluster of unpainted pixels has the colour 0, which callers get as kNoInk.
  return candidate.color() == 0 ? kNoInk : candidate.color();
}

// Here `distance` replaces the usual likeness, and colours exactly that far apart stay separate.
// Margins are left out as in the estimate, and if the search gives up, the counts cover only the
// part read so far.
ColorCounts ClusterBitmapColors(ArgbPixels pixels, float scale, float distance) {
  ColorQuestion question;
  question.scale = scale;
  ColorCounts counts;
  Clusters(pixels, WindowOf(pixels, question), distance).WriteTo(counts);
  return counts;
}

}  // namespace layout
