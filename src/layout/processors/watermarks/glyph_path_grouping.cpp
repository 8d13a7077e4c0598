// Groups letters that were drawn as paths into the words of a watermark.

#include "base/ascii.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/watermarks/candidate_groups.h"
#include "layout/processors/watermarks/glyph_paths.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

// Sorts the letter paths of a leaf into sets of groups that can then be tested as watermark words.
// GroupGlyphPathCandidates picks one of three ways to group, by the converter that made the
// document and the number of paths, and drops groups that are too small. Where there are many
// paths it may find a publisher's banner instead; it then leaves the letters in the leaf and
// returns nothing. Groups that remain are split by colour, with the help of the paths that
// SetAsidePaths finds among them in painting order.
constexpr size_t kLettersOfBanner = 12;
constexpr size_t kManyPaths = 25;
// Measured up from the bottom of the content, not from the edge of the page.
constexpr float kFootHeight = 10.5f;  // points

bool ComesFromConverter(const CJXQDFLR_RecognizeContext& context) {
  const std::string_view converter = PublisherNoticeOf(context).converter;
  const CJXQPDF_Document* document = context.page.GetDocument();
  const CJXQPDF_Dictionary* info = document ? document->GetInfo() : nullptr;
  if (!info || converter.empty()) return false;
  const size_t place = info->GetConstStringFor("Creator").find(converter);
  // The name must stand behind some other text: a Creator that begins with it does not count.
  return place != std::string_view::npos && place > 0;
}

// ---- A banner across the page and a line at its foot

struct TwoBands {
  CJXQDFLR_FloatRange lower, upper;
};
std::optional<TwoBands> FindTwoBands(const ElementList& paths) {
  const CJXQDFLR_RangeList bands = ProjectBoxes(paths, Axis::Y);
  // The bands are ranges of y, so the first is the lower one. One path that bridges the space
  // between them leaves a single band, and then there is no result.
  return bands.Count() == 2 ? std::optional(TwoBands{bands.At(0), bands.At(1)}) : std::nullopt;
}

// Three large letters of one outline, and small ones of which two are alike.
bool HasShapeOfBanner(const ElementList& letters) {
  constexpr float kTolerance = 0.5f, kSmall = 0.25f;  // points
  // Reads the letters 0 to 3 and 8 by index, so the list must be sorted by centre and hold at
  // least nine. The caller makes sure of twelve.
  std::vector<CJXQDFLR_Rect> boxes = BoxesOf(letters);
  const auto same_size = [&](int a, int b) {
    return FloatNearlyEqual(boxes[a].Width(), boxes[b].Width(), kTolerance) &&
           FloatNearlyEqual(boxes[a].Height(), boxes[b].Height(), kTolerance);
  };
  const auto same_parts = [&](int a, int b) {
    return letters[a]->GetCharIntRange() == letters[b]->GetCharIntRange();
  };
  // The small letters are square and at most a quarter of the large ones: beside a first letter of
  // 40 by 40 points, the fourth may be 10 by 10.
  return same_size(0, 1) && same_size(0, 2) && same_size(3, 8) &&
         FloatNearlyEqual(boxes[3].Width(), boxes[3].Height(), kTolerance) &&
         boxes[3].Width() <= kSmall * boxes[0].Width() && boxes[3].Height() <= kSmall * boxes[0].Height() &&
         same_parts(0, 1) && same_parts(0, 2);
}

// The banner and the rest; nothing for other paths.
ElementGroups GroupBannerGlyphPaths(const ExaminedLeaf& leaf, const ElementList& paths) {
  const std::optional<TwoBands> bands = FindTwoBands(paths);
  if (!bands) return {};
  const float foot = BoxOf(*leaf.context().result_root).bottom;
  const float quarter = leaf.page.Height() / 4;
  // The middle half of the page: on one that runs from 0 to 800, the upper band must lie between
  // 200 and 600.
  const CJXQDFLR_FloatRange middle{leaf.page.bottom + quarter, leaf.page.bottom + 3 * quarter};
  // Both bands must lie wholly inside their ranges, so a foot line taller than 10.5 points fails
  // here.
  if (!CJXQDFLR_FloatRange{foot, foot + kFootHeight}.Contains(bands->lower) || !middle.Contains(bands->upper))
    return {};
  ElementList banner, rest;
  for (CJXQDFLR_ContentElement* path : paths) {
    const CJXQDFLR_Rect box = BoxOf(*path);
    (bands->upper.Contains({box.bottom + 1, box.top - 1}) ? banner : rest).push_back(path);
  }
  if (banner.size() != kLettersOfBanner) return {};
  // HasShapeOfBanner goes by position from left to right, while the paths arrive in the order of
  // the candidates.
  SortByCentreX(banner);
  return HasShapeOfBanner(banner) ? ElementGroups{banner, rest} : ElementGroups{};
}

// Letters that were drawn twice count once.
void DropOverprints(ElementList& line) {
  // std::unique compares neighbours only, so copies must first be brought together. The same order
  // lets the line be read from left to right afterwards.
  SortByCentreX(line);
  const auto same = [](const auto* a, const auto* b) {
    const CJXQDFLR_Rect first = BoxOf(*a), second = BoxOf(*b);
    const auto equal = [](float x, float y) { return FloatNearlyEqual(x, y, 0.01f); };
    return equal(first.Width(), second.Width()) && equal(first.Height(), second.Height()) &&
           equal(first.Center().x, second.Center().x);
  };
  line.erase(std::unique(line.begin(), line.end(), same), line.end());
}

// Takes in the paths of the leaf that meet the line. Empties it when it meets anything else.
void GrowFootLine(const ExaminedLeaf& leaf, ElementList& line, CJXQDFLR_Rect& box) {
  // The box grows while the content is walked once, so a path that was taken in can bring later
  // ones within reach.
  for (CJXQDFLR_ContentElement* element : leaf.content) {
    const CJXQDFLR_Rect other = BoxOf(*element);
    if (!other.Intersects(box)) continue;
    // The null box tells the caller that the line is spoilt, since it gives up on an empty box.
    if (!element->IsPath()) {
      line.clear();
      box.SetNull();
      return;
    }
    // The paths that the line began with are in the leaf too and meet their own box, so they must
    // not be added twice.
    if (std::ranges::find(line, element) == line.end()) line.push_back(element);
    box.Union(other);
  }
}

// Twelve letters over a line at the foot that reads like a publisher's notice; else empty.
ElementList FindBannerOverNotice(const ExaminedLeaf& leaf, const ElementList& paths) {
  constexpr float kLineHeight = 15;  // points
  constexpr int kFewestWords = 3;
  const std::optional<TwoBands> bands = FindTwoBands(paths);
  if (!bands) return {};
  ElementList line, banner;
  for (CJXQDFLR_ContentElement* path : paths) {
    (bands->lower.ContainsValue(BoxOf(*path).Center().y) ? line : banner).push_back(path);
  }
  // Only recognised characters can be read, and comparing is dear where there are none.
  if (banner.size() != kLettersOfBanner || std::ranges::none_of(leaf.content, [](const auto* element) {
        return element->FindPartList() != nullptr;
      }))
    return {};

  const float foot = BoxOf(leaf.element).bottom;
  CJXQDFLR_Rect box = BoxOf(line);
  // Only a low line near the foot is grown. The limits are tested again below, because growing may
  // have made it too tall.
  if (box.Height() < kLineHeight && box.bottom - foot < kFootHeight) GrowFootLine(leaf, line, box);
  if (box.IsEmpty() || box.Height() > kLineHeight || box.bottom - foot > kFootHeight) return {};
  // Must come before the text is read: letters drawn twice would give "cchhiinnaa", in which
  // "china" is not found.
  DropOverprints(line);
  const PublisherNotice& notice = PublisherNoticeOf(leaf.context());
  // Some words are pieces of others, so that a line still counts when letters are missing. A whole
  // word then counts for its pieces too: "academic journal" alone gives four, namely "academic",
  // "acad", "journal" and "urnal". The text is in lower case, so the short names must be as well.
  const std::string_view words[] = {
      "china",      "academic",  "acad",    "journal",   "urnal",           "rights",
      "http",       "htp",       "www",     "copyright", notice.short_name, notice.short_name_fragment,
      "publishing", "publshing", "reserved"};
  return CountWordsIn(CollectPathGlyphText(line), words) >= kFewestWords ? banner : ElementList{};
}

// The regions that the group paints, together with what was set aside from among it.
std::optional<ElementGroups> SplitByColor(const ExaminedLeaf& leaf, const SetAsidePaths& set_aside,
                                          const ElementList& group) {
  // Paths set aside between the letters take part in the split, and are taken out of the parts
  // again afterwards.
  const ElementList others = set_aside.Within(group);
  ElementList all = group;
  all.insert(all.end(), others.begin(), others.end());
  std::optional<ElementGroups> parts =
      SplitGroupByColorChannels(leaf.grid, all, {kTextChannel, kGraphicChannel, kRuleChannel});
  if (!parts) return std::nullopt;
  const CJXQDFLR_IntRangeSet indices = CollectElementIndexRanges(others);
  for (ElementList& part : *parts) {
    std::erase_if(part, [&](const auto* element) {
      return indices.ContainsRange(CJXQDFLR_IntRange::At(element->GetPageObjectIndex()));
    });
  }
  // A part that held nothing but paths set aside is empty by now.
  std::erase_if(*parts, [](const ElementList& part) { return part.empty(); });
  return MergeNearbyGroups(*parts);
}

}  // namespace

SetAsidePaths::SetAsidePaths(const CJXQDFLR_RecognizeContext& context) {
  if (const CJXQDFLR_StructureElement* artifacts = FindArtifactGroup(context)) {
    // Within searches this list by halves, so it must stay sorted by page object index. Without an
    // artifact group it stays empty, and Within then returns nothing.
    painted_ = GetContentElementsDeep(*artifacts);
    SortInPaintingOrder(painted_);
  }
}

ElementList SetAsidePaths::Within(ElementSpan group) const {
  if (painted_.empty() || group.empty()) return {};
  const auto index_of = [](const CJXQDFLR_ContentElement* element) { return element->GetPageObjectIndex(); };
  // The group may be in any order, as only its lowest and highest index matter. For a group with
  // 10, 14 and 12 and set-aside paths at 8, 11, 13 and 20, those at 11 and 13 are returned.
  const auto [first, last] = std::ranges::minmax_element(group, {}, index_of);
  const auto begin = std::ranges::lower_bound(painted_, index_of(*first), {}, index_of);
  const auto end = std::ranges::upper_bound(begin, painted_.end(), index_of(*last), {}, index_of);
  // A single element in this stretch that is no path voids the whole result.
  const bool all_paths = std::all_of(begin, end, [](const auto* element) { return element->IsPath(); });
  return all_paths ? ElementList(begin, end) : ElementList{};
}

const PublisherNotice& PublisherNoticeOf(const CJXQDFLR_RecognizeContext& context) {
  // Static, so that the reference stays valid after the call when the options name no publisher.
  static const PublisherNotice kUnknown;
  return context.options.publisher_notice ? *context.options.publisher_notice : kUnknown;
}

std::string CollectPathGlyphText(ElementSpan elements) {
  std::string text;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!element->IsPath()) return {};
    const CJXQDFLR_ElementPartList* parts = element->FindPartList();
    if (!parts || parts->IsEmpty()) {
      text += ' ';
      continue;
    }
    for (const char16_t c : parts->CollectEntryTexts()) {
      // The words that are looked for are ASCII.
      text += c < 0x80 ? static_cast<char>(base::ToAsciiLower(c)) : '?';
    }
  }
  return text;
}

int CountWordsIn(std::string_view text, std::span<const std::string_view> words) {
  // A word counts once however often it occurs: "www" twice in the text still adds one.
  return static_cast<int>(std::ranges::count_if(words, [&](std::string_view word) {
    return !word.empty() && text.find(word) != std::string_view::npos;
  }));
}

void SortByCentreX(ElementList& elements) {
  std::ranges::stable_sort(elements, {}, [](const auto* element) {
    const float centre = BoxOf(*element).Center().x;
    // NaN compares false with everything, which would break the order that sorting relies on, so
    // such elements go to the end.
    return std::isnan(centre) ? std::numeric_limits<float>::max() : centre;
  });
}

std::optional<std::vector<ElementGroups>> GroupGlyphPathCandidates(ExaminedLeaf& leaf,
                                                                   const ElementList& candidates) {
  constexpr size_t kFewestLetters = 4, kLongRun = 5;
  const bool is_converted = ComesFromConverter(leaf.context());
  const bool may_have_banner = is_converted && candidates.size() >= kManyPaths;
  // From the converter, 12 paths are taken as one group, 25 or more are searched for a banner, and
  // other numbers, such as 20, go by runs of indices, as do all paths from elsewhere.
  ElementGroups groups = is_converted && candidates.size() == kLettersOfBanner ? ElementGroups{candidates}
                         : may_have_banner ? GroupBannerGlyphPaths(leaf, candidates)
                                           : GroupElementsByBridgedIndexRuns(candidates);
  std::erase_if(groups, [](const ElementList& group) { return group.size() < kFewestLetters; });
  // This is tried even when GroupBannerGlyphPaths has found groups, and takes precedence over
  // them.
  if (may_have_banner || (groups.empty() && candidates.size() >= kManyPaths)) {
    leaf.banner_glyphs = FindBannerOverNotice(leaf, candidates);
    if (!leaf.banner_glyphs.empty()) return std::nullopt;
  }
  if (groups.empty()) return std::nullopt;

  const SetAsidePaths set_aside(leaf.context());
  std::vector<ElementGroups> sets, split;
  for (const ElementList& group : groups) {
    // Among many runs, one of just four letters is not split by colour but forms a set of its own.
    if (groups.size() > kFewRuns && group.size() < kLongRun) {
      sets.push_back({group});
      continue;
    }
    std::optional<ElementGroups> parts = SplitByColor(leaf, set_aside, group);
    // One group that cannot be split ends the whole search, and the sets gathered so far are
    // dropped.
    if (!parts) return std::nullopt;
    split.push_back(std::move(*parts));
  }
  sets.insert(sets.end(), split.begin(), split.end());
  return sets;
}

}  // namespace layout
