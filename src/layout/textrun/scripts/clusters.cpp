// Forms the clusters in which complex scripts are written, each with its characters in order.

#include <map>
#include <ranges>
#include <unordered_map>

#include "layout/elements/text/span_text.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/scripts/script_shaper.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/writing/text_shaper.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// One for each font of the job.
class FontShapers {
 public:
  // Null for a font without a program.
  const CJXQ_FontShaper* Find(const CJXQPDF_Font* font) {
    if (!font || !font->GetFace().ShareTypeface()) return nullptr;
    // Builds the shaper at the first request for a font. The map keeps its entries in place when
    // it grows, so pointers handed out earlier stay valid.
    return &shapers_.try_emplace(font, font->GetFace()).first->second;
  }

 private:
  std::unordered_map<const CJXQPDF_Font*, CJXQ_FontShaper> shapers_;
};

const CJXQ_FontShaper* ShaperOf(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text ? element.GetRecognizeContext().PerJob<FontShapers>().Find(text->GetFont()) : nullptr;
}

// A stretch of a run: what the shaper joins into one sign, or what stands between such clusters.
struct ClusterPart {
  // An index into the shaped glyphs. It serves as an index into the text of the run too, because
  // RegroupClusters goes on only when both have the same length.
  size_t begin;
  bool is_cluster;
  ElementList content{};
};

// Ordinary stretches that follow each other become one part. If of six glyphs the third and fourth
// continue a cluster, the parts begin at 0, at 1 as a cluster, and at 4; the sixth glyph adds
// nothing.
std::vector<ClusterPart> FindClusters(const std::vector<CJXQ_ShapedCluster>& glyphs) {
  std::vector<ClusterPart> parts;
  for (size_t begin = 0, end = 1; begin < glyphs.size(); begin = end++) {
    while (end < glyphs.size() && glyphs[end].continues_cluster) ++end;
    // A single glyph is no cluster. Only the very first glyph can begin a stretch while it
    // continues one, and without a base such a stretch counts as ordinary text.
    const bool is_cluster = end - begin > 1 && !glyphs[begin].continues_cluster;
    if (is_cluster || parts.empty() || parts.back().is_cluster) parts.push_back({begin, is_cluster});
  }
  return parts;
}

// Gives each part its text; in clusters each character is an element.
void ShareOutCharacters(const SpanText& text, ElementSpan content, std::vector<ClusterPart>& parts) {
  // Both counters run on from element to element, so a part may begin in one element and end in
  // another. The content must be in the order from which the text was made.
  size_t unit = 0, part = 0;
  for (CJXQDFLR_ContentElement* element : content) {
    std::vector<int> places;
    std::vector<std::pair<int, size_t>> part_at;  // the character with which a part goes on in this element
    for (; unit < text.origins.size() && text.origins[unit].element == element; ++unit) {
      const bool begins = part + 1 < parts.size() && parts[part + 1].begin == unit;
      part += begins;
      // With parts at 0, 1 (a cluster) and 4 in one element of six characters, the places are 1,
      // 2, 3 and 4, and part_at holds 0, 1 and 4. The pieces are then three single characters
      // between an ordinary first one and an ordinary rest of two.
      if (begins || parts[part].is_cluster) places.push_back(text.origins[unit].index);
      if (begins || part_at.empty()) part_at.push_back({text.origins[unit].index, part});
    }
    for (CJXQDFLR_ContentElement* piece : CutTextAt(*AsTextElement(element), places)) {
      // Finds the first entry behind the start of the piece, so the entry before it names the
      // part. The piece at 2 finds the entry for 4 and goes to the part that began at 1.
      const auto next = std::ranges::upper_bound(part_at, piece->GetCharIntRange().begin, {},
                                                 &std::pair<int, size_t>::first);
      // Reading front() needs an entry, which an element without text would not leave.
      // RegroupClusters skips runs that have such elements.
      parts[next == part_at.begin() ? part_at.front().second : std::prev(next)->second].content.push_back(
          piece);
    }
  }
}

// Thai vowels may be written before the letter behind which they are spoken.
void ReorderByThaiShaping(ElementList& characters) {
  const CJXQ_FontShaper* shaper = characters.size() < 2 ? nullptr : ShaperOf(*characters.front());
  if (!shaper) return;
  const CJXQ_WideString text = TextOf(characters);
  const auto is_single = [](const CJXQDFLR_ContentElement* element) {
    return element->GetText().size() == 1;
  };
  // The cluster numbers are positions in the text, and they match the list of characters only
  // while each element holds one code unit.
  if (!std::ranges::all_of(characters, is_single)) return;
  const std::vector<CJXQ_ShapedGlyph> glyphs = shaper->ShapeThaiText(text);
  // Another number of glyphs means that signs were joined or split, so glyphs and characters
  // cannot be paired and the order stays.
  if (glyphs.size() != characters.size() || glyphs.front().cluster != 0) return;
  std::multimap<int, CJXQDFLR_ContentElement*> ordered;
  // Clusters 0, 2, 1 for the characters A, B, C give A, C, B. Characters with equal numbers keep
  // their order, as a multimap puts equal keys behind each other in order of insertion.
  for (size_t i = 0; i < glyphs.size(); ++i) ordered.emplace(glyphs[i].cluster, characters[i]);
  std::ranges::copy(ordered | std::views::values, characters.begin());
}

}  // namespace

void CJXQDFLR_ShapeText::ReorderMarks(LineEdit& line) const {
  // Measured once for each element; the loop below swaps these records and leaves the run alone
  // until the order is settled.
  struct Mark {
    CJXQDFLR_ContentElement* element;
    int painted;
    CJXQDFLR_FloatRange along;
    bool is_text, is_single;
  };
  for (Element* run : line.Runs()) {
    if (Content(*run).size() < 2 || !IsScriptRun(*run)) continue;
    const ReadingFrame frame = line.FrameOf(*run);
    std::vector<Mark> marks;
    for (CJXQDFLR_ContentElement* element : Content(*run)) {
      marks.push_back({element, element->GetPageObjectIndex(), frame.Along(BoxOf(*element, frame)),
                       element->IsText(), element->IsText() && element->GetText().size() == 1});
    }
    // Painted before the text that it lies over, and well before its end.
    const auto belongs_before = [&](size_t i) {
      if (i == 0 || !marks[i - 1].is_text || marks[i - 1].is_single) return false;
      const Mark &mark = marks[i], &text = marks[i - 1];
      // For text from 10 to 50, a mark from 20 to 24 qualifies, as its length 4 is less than the
      // 26 left behind it. A mark from 44 to 49 does not: 5 against 1.
      return mark.painted < text.painted && mark.along.Intersects(text.along) &&
             mark.along.Length() < text.along.hi - mark.along.hi;
    };
    // The counterpart among single characters: two that overlap are put in the order in which they
    // were painted.
    const auto belongs_behind = [&](size_t i) {
      return i + 1 < marks.size() && marks[i + 1].is_single && marks[i + 1].painted < marks[i].painted &&
             marks[i].along.Intersects(marks[i + 1].along);
    };
    bool has_moved = false;
    for (size_t i = 0; i < marks.size();) {
      const bool is_before = marks[i].is_single && belongs_before(i);
      if (!is_before && !(marks[i].is_single && belongs_behind(i))) {
        ++i;
        continue;
      }
      // When the budget is spent, the swaps made so far are kept and stored below.
      if (!line.context().budget.Spend()) break;
      std::swap(marks[i], marks[is_before ? i - 1 : i + 1]);
      has_moved = true;
      // Both tests look at a neighbour, so a swap of i - 1 and i can change the answer for i - 2
      // as well. Near the start this goes back to 0.
      i -= std::min<size_t>(i, 2);  // nothing before has changed
    }
    if (!has_moved) continue;
    ElementList content;
    for (const Mark& mark : marks) content.push_back(mark.element);
    StoreChildren(*run, std::move(content));
  }
}

void CJXQDFLR_ShapeText::RegroupClusters(LineEdit& line) const {
  for (Element* run : line.Runs()) {
    if (!IsScriptRun(*run)) continue;
    // The font of the first element shapes the whole run. IsScriptRun must have turned away empty
    // runs before this point.
    const CJXQ_FontShaper* shaper = ShaperOf(*Content(*run)[0]);
    const auto has_text = [](const CJXQDFLR_ContentElement* element) { return !element->GetText().empty(); };
    if (!shaper || !std::ranges::all_of(Content(*run), has_text)) continue;

    const SpanText text(Content(*run));
    // A copy for the shaper alone. NormalizeText replaces characters one for one, so places in it
    // still fit the origins in text, and the elements keep what they say.
    CJXQ_WideString normalized = text.text;
    NormalizeText(normalized);
    const std::vector<CJXQ_ShapedCluster> glyphs =
        script == ShapedScript::kThai ? shaper->ShapeThaiClusters(normalized) : shaper->ShapeText(normalized);
    if (glyphs.size() != normalized.size()) continue;
    std::vector<ClusterPart> parts = FindClusters(glyphs);
    // Must come before the characters are shared out, because that cuts the elements.
    if (std::ranges::none_of(parts, &ClusterPart::is_cluster)) continue;
    ShareOutCharacters(text, ElementList(Content(*run).begin(), Content(*run).end()), parts);

    StructureList runs;
    for (ClusterPart& part : parts) {
      if (part.content.empty()) continue;
      if (part.is_cluster) {
        // Thai shaping pairs the glyphs with the characters by position, so the order has to be
        // settled first.
        SortInPaintingOrder(part.content);
        if (script == ShapedScript::kThai) ReorderByThaiShaping(part.content);
      }
      runs.push_back(&NewLeaf(line.context(),
                              part.is_cluster ? StructureType::kCluster : StructureType::kSpan,
                              std::move(part.content), run->GetContentsKind(), run->GetOrientation()));
      runs.back()->CopyAttrsFrom(*run);
    }
    line.Replace(*run, runs);
    // The elements already belong to the new runs, so the old one gives them up before it is
    // retired.
    TakeContentElements(*run);
    Retire(*run);
  }
}

}  // namespace layout
