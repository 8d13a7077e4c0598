/*
 * Finds the words of an edited section that can go on using glyphs already on the page, and makes
 * text objects for them from clones of the old ones. Keeper matches words to glyphs of the
 * replaced texts and groups the matches into pieces, dropping those whose ActualText no longer
 * holds. The KeptTexts constructor turns the pieces into texts in drawing order. From these it
 * derives shifts and partners for the words, and the lines and highlights that can stay. Those
 * steps read text_of_, so it has to be filled before them.
 */
#include "editors/section/to_page/kept_text.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "editors/section/actual_text.h"
#include "editors/section/moving.h"
#include "editors/section/page_glyphs.h"
#include "editors/section/word_runs.h"
#include "pdf/core/objects/object.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace editors {
namespace {

// Smaller differences count as rounding and not as movement, along the line as well as across it.
constexpr float kUnmoved = 0.002f;

bool IsUnmoved(CJXQ_PointF way) { return std::abs(way.x) < kUnmoved && std::abs(way.y) < kUnmoved; }

// Whether the word looks as it did, wherever it may stand now. Lines and marks are objects of their own.
bool IsSameGlyph(const CJXQPVT_Word& opened, const CJXQPVT_Word& word) {
  // Works on a copy of the props and clears what leaves the drawn letter as it is. A word that has
  // merely been underlined or highlighted thus keeps its glyph. Places are not compared here;
  // their difference becomes the way of the kept glyph.
  const auto look_of = [](CJXQPVT_WordProps props) {
    props.style_flags &= ~(pdf::word_style::kUnderline | pdf::word_style::kStrikeOut |
                           pdf::word_style::kHighlight | pdf::word_style::kYields);
    props.highlight_color = 0;
    props.extra_advance = props.baseline_offset = 0;
    props.laid_out = {};
    return props;
  };
  // Font sizes and glyph offsets are compared exactly, without the tolerance that places have.
  return opened.character == word.character && opened.code_point == word.code_point &&
         opened.font_size == word.font_size && opened.glyph_offset_x == word.glyph_offset_x &&
         opened.glyph_offset_y == word.glyph_offset_y && look_of(opened.props) == look_of(word.props);
}

using Marks = std::set<const CJXQPDF_Dictionary*>;

bool HasAnyOf(const CJXQPDF_PageObject& object, const Marks& marks) {
  return std::ranges::any_of(ActualTextsOf(object),
                             [&](const CJXQPDF_Dictionary* mark) { return marks.contains(mark); });
}

// A word whose glyph is kept.
struct Kept {
  size_t word;
  const PageGlyph* glyph;
  CJXQ_PointF way;  // on the page before it is turned
  int changes;      // words before it that are not kept
};

// Neighbours on a line that come from one text object.
struct Piece {
  // Not empty, and sorted by item: PiecesOf adds a glyph as soon as it starts a piece. Others read
  // glyphs[0] without a check, for the source and the way of the whole piece.
  std::vector<Kept> glyphs;
};

// Holds references to the section and a view of the words, so both must outlive it. FindPieces has
// to run before MakeText, because it fills spoilt_, by which MakeText strips marks from the
// clones.
class Keeper {
 public:
  Keeper(const CJXQPDF_PageSectionEdit& section, std::span<const CJXQPVT_Word> words)
      : section_(section), glyphs_(section.GetPageGlyphs()), words_(words) {
    for (const auto& object : section.GetReplacedObjects())
      if (object && object->IsText()) replaced_.insert(object->AsText());
    // The length of such a list tells how many glyphs a text has to keep to count as whole. The
    // lists are sorted below because AreNeighbours searches them by bisection, and MakeText takes
    // the first entry for the leftmost item.
    for (const PageGlyph& glyph : glyphs_.GetAll()) {
      if (glyph.is_set && replaced_.contains(glyph.text)) registered_[glyph.text].push_back(glyph.item);
    }
    for (auto& [text, items] : registered_) std::ranges::sort(items);
  }

  // A text that is given for glyphs holds for all of them together. Where some have changed, it goes.
  std::vector<Piece> FindPieces() {
    // Giving up a mark can cost more words their glyphs, which breaks further texts and spoils
    // further marks, so the search is repeated. It ends because spoilt_ only grows and the marks
    // are finite in number.
    std::vector<Piece> pieces = PiecesOf(FindKept());
    while (FindSpoiltMarks(pieces)) pieces = PiecesOf(FindKept());
    return pieces;
  }

  // True for a blank that no text object has printed, that has not moved and that has no word on
  // one side of it on its line. For index 0, index - 1 wraps to the largest size_t, which fails
  // the test against words_.size() and so counts as no neighbour.
  bool IsNeedlessBlank(size_t index) const {
    const CJXQPVT_Word& word = words_[index];
    const PageGlyph* const glyph = glyphs_.Find(word);
    if (!glyph || glyph->text || word.character != u' ' || !IsUnmoved(WayOf(word, *glyph))) return false;
    const auto is_beside = [&](size_t other) {
      return other < words_.size() && !pdf::IsHalfBreak(words_[other]) && AreOnOneLine(word, words_[other]);
    };
    return !is_beside(index - 1) || !is_beside(index + 1);
  }

  // How far the page has shown a word that is kept from where the section had set it. There may be blanks at
  // the end of a line that the section counts, and the page does not.
  float GetShift(const CJXQPVT_Word& word) const {
    // The word must have a glyph with a text, since neither pointer is checked; FindShifts asks
    // only for words with text_of of 0 or more. The item's place goes from text space to the page,
    // and is then turned back to the section, where it can be compared with opened.x.
    const PageGlyph& glyph = *glyphs_.Find(word);
    const CJXQ_PointF on_page =
        glyph.text->GetTextMatrix().Transform({glyph.text->GetItems()[glyph.item].position, 0});
    return MakeRectCenterRotationMatrix(section_.GetPDFPage()->GetBBox(), section_.GetAngle(),
                                        /*reverse=*/true)
               .Transform(on_page)
               .x -
           glyph.opened.x;
  }

  std::unique_ptr<CJXQPDF_TextObject> MakeText(const Piece& piece, WidthFractions& fractions) const;
  // The way of the first glyph stands for the piece. Where later glyphs have gone another way
  // along the line, CopyItems makes up for the difference.
  CJXQ_PointF WayOnPage(const Piece& piece) const {
    return TransformWay(MakeRectCenterRotationMatrix(section_.GetPDFPage()->GetBBox(), section_.GetAngle()),
                        piece.glyphs[0].way);
  }

 private:
  CJXQPDF_ContentMarks WithoutSpoiltMarks(const CJXQPDF_TextObject& source) const;
  int FirstItemOnLine(const Piece& piece) const;
  static float PlaceOfItem(const CJXQPDF_TextObject& text, int first, int index, WidthFractions& fractions);
  static void CopyItems(const Piece& piece, int item, CJXQPDF_TextObject& text);
  static CJXQ_PointF WayOf(const CJXQPVT_Word& word, const PageGlyph& glyph) {
    return {word.x - glyph.opened.x, word.y - glyph.opened.y};
  }

  std::vector<Kept> FindKept() const {
    std::vector<Kept> kept;
    std::unordered_set<const PageGlyph*> seen;  // copies are new text
    int changes = 0;
    for (size_t i = 0; i < words_.size(); ++i) {
      const CJXQPVT_Word& word = words_[i];
      const PageGlyph* const glyph = glyphs_.Find(word);
      // The order of the tests matters: a glyph is noted as seen last, once all else fits. If the
      // first of two copies has another colour, it does not claim the glyph, and the second copy
      // can still have it.
      const bool is_kept =
          glyph && replaced_.contains(glyph->text) && IsSameGlyph(glyph->opened, word) &&
          !(word.props.HasStyle(pdf::word_style::kOtherText) && HasAnyOf(*glyph->text, spoilt_)) &&
          seen.insert(glyph).second;
      if (is_kept) {
        // Stores the count of changes so far, which AreNeighbours compares. When "ab" becomes
        // "axb", a has 0 and b has 1, so they are parted although their items follow one another.
        kept.push_back({i, glyph, WayOf(word, *glyph), changes});
      } else if (!pdf::IsHalfBreak(word) && !(glyph && !glyph->text)) {
        // Half breaks and blanks that no text object has printed do not count, as they put nothing
        // new between two glyphs.
        ++changes;
      }
    }
    return kept;
  }

  std::vector<Piece> PiecesOf(const std::vector<Kept>& kept) const {
    std::vector<Piece> pieces;
    std::unordered_map<const CJXQPDF_TextObject*, std::vector<Kept>> of_text;
    // Keeps the texts in the order in which the words meet them, because the order of an
    // unordered_map is not defined.
    std::vector<const CJXQPDF_TextObject*> texts;
    for (const Kept& glyph : kept) {
      std::vector<Kept>& list = of_text[glyph.glyph->text];
      if (list.empty()) texts.push_back(glyph.glyph->text);
      list.push_back(glyph);
    }
    for (const CJXQPDF_TextObject* const text : texts) {
      std::vector<Kept>& list = of_text[text];
      // Words may have been reordered, while a text object needs its items in rising order.
      std::ranges::stable_sort(list, {}, [](const Kept& glyph) { return glyph.glyph->item; });
      for (size_t i = 0; i < list.size(); ++i) {
        if (i == 0 || !AreNeighbours(*text, list[i - 1], list[i])) pieces.emplace_back();
        pieces.back().glyphs.push_back(list[i]);
      }
    }
    return pieces;
  }

  // Neighbours may have moved apart along the line, but not across it. The second must be the very
  // next registered item: with items 0, 1 and 3, where 2 is a kerning, 1 and 3 are neighbours, but
  // 0 and 3 are not, since the letter at 1 would be lost between them.
  bool AreNeighbours(const CJXQPDF_TextObject& text, const Kept& a, const Kept& b) const {
    const std::vector<int>& items = registered_.at(&text);
    const auto next = std::ranges::upper_bound(items, a.glyph->item);
    return next != items.end() && *next == b.glyph->item && a.changes == b.changes &&
           std::abs(a.way.y - b.way.y) < kUnmoved && AreOnOneLine(words_[a.word], words_[b.word]);
  }

  // Notes the marks whose glyphs are no longer all there, in one piece each. False if there are no new ones.
  bool FindSpoiltMarks(const std::vector<Piece>& pieces) {
    // Texts of which a single piece holds all registered glyphs. A text in two pieces is missing
    // here even if none of its letters has gone.
    std::unordered_map<const CJXQPDF_TextObject*, const Piece*> whole;
    for (const Piece& piece : pieces) {
      const CJXQPDF_TextObject* const text = piece.glyphs[0].glyph->text;
      if (piece.glyphs.size() == registered_.at(text).size()) whole.emplace(text, &piece);
    }
    const size_t known = spoilt_.size();
    std::map<const CJXQPDF_Dictionary*, float> heights;
    for (const auto& [text, items] : registered_) {
      const auto piece = whole.find(text);
      for (const CJXQPDF_Dictionary* const mark : ActualTextsOf(*text)) {
        if (piece == whole.end()) {
          spoilt_.insert(mark);
          continue;
        }
        const float way = piece->second->glyphs[0].way.y;
        // Several texts can share a mark. The first one sets the height, and a text that has moved
        // up or down by another amount spoils the mark; different ways along the line do not.
        const auto [height, is_new] = heights.emplace(mark, way);
        if (!is_new && std::abs(height->second - way) > kUnmoved) spoilt_.insert(mark);
      }
    }
    return spoilt_.size() > known;
  }

  const CJXQPDF_PageSectionEdit& section_;
  const PageGlyphs& glyphs_;
  const std::span<const CJXQPVT_Word> words_;
  std::unordered_set<const CJXQPDF_TextObject*> replaced_;
  std::unordered_map<const CJXQPDF_TextObject*, std::vector<int>> registered_;  // the items with words
  Marks spoilt_;
};

// The clone brings along whatever the source has, so this changes just what differs: marks, items,
// clip and position. A piece that is whole, even and unmoved comes back with its items and
// position untouched.
std::unique_ptr<CJXQPDF_TextObject> Keeper::MakeText(const Piece& piece, WidthFractions& fractions) const {
  const CJXQPDF_TextObject& source = *piece.glyphs[0].glyph->text;
  const CJXQ_PointF way = piece.glyphs[0].way;
  const std::vector<int>& registered = registered_.at(&source);
  std::unique_ptr<CJXQPDF_PageObject> clone = source.Clone();
  std::unique_ptr<CJXQPDF_TextObject> text(clone.release()->AsText());
  if (!spoilt_.empty() && HasAnyOf(source, spoilt_)) text->content_marks = WithoutSpoiltMarks(source);

  // Even means that all glyphs have gone the same way along the line, so that the spacing inside
  // the piece is still that of the source.
  const bool is_even = std::ranges::all_of(
      piece.glyphs, [&](const Kept& glyph) { return std::abs(glyph.way.x - way.x) < kUnmoved; });
  const bool is_whole = piece.glyphs.size() == registered.size();
  CJXQ_PointF start;  // in text space
  if (!is_even || !is_whole) {
    const int first_glyph = piece.glyphs[0].glyph->item;
    // A piece that begins with the first registered glyph starts at item 0, so that kernings or
    // glyphs without words before it are copied too.
    const int first = is_whole || first_glyph == registered[0] ? 0 : first_glyph;
    // On its old line the piece stands behind the width fractions of all items before it, even if
    // some are gone now. On another line, only those from the first item left on that line count.
    const bool has_changed_line = std::abs(way.y) >= kUnmoved;
    const float place = PlaceOfItem(source, has_changed_line ? FirstItemOnLine(piece) : 0, first, fractions);
    (source.GetFont()->IsVerticalCIDFont() ? start.y : start.x) = place;
    CopyItems(piece, first, *text);
  }
  // Skips SetPosition, so that rounding in the transformation cannot disturb a text that stays
  // where it was.
  if (IsUnmoved(way) && start == CJXQ_PointF{}) return text;
  // The clip goes along with the text, or it would cut the letters at their old place.
  MoveClip(*text, WayOnPage(piece));
  text->SetPosition(source.GetTextMatrix().Transform(start) + WayOnPage(piece));
  return text;
}

CJXQPDF_ContentMarks Keeper::WithoutSpoiltMarks(const CJXQPDF_TextObject& source) const {
  CJXQPDF_ContentMarks marks;
  for (const CJXQPDF_MarkedContentItem& mark : source.content_marks.GetItems())
    if (!spoilt_.contains(mark.GetProperties())) marks.AddMark(mark);
  return marks;
}

// Returns the first item of the piece's source that is left on its line.
int Keeper::FirstItemOnLine(const Piece& piece) const {
  const PageGlyph& begin = *piece.glyphs[0].glyph;
  const size_t word = piece.glyphs[0].word;
  int first = begin.item;
  // Walks back from the piece's first word to the start of its line. Words from other texts, and
  // new ones, are passed over without ending the walk.
  for (size_t i = word; i-- > 0 && AreOnOneLine(words_[i], words_[word]);) {
    const PageGlyph* const glyph = glyphs_.Find(words_[i]);
    if (glyph && glyph->text == begin.text) first = std::min(first, glyph->item);
  }
  return first;
}

// The places of the engine leave out the fractions of widths, which readers count. On a new line they count
// those from its `first` item on.
float Keeper::PlaceOfItem(const CJXQPDF_TextObject& text, int first, int index, WidthFractions& fractions) {
  const std::span<const pdf::TextItem> items = text.GetItems();
  float fraction = 0;
  // The fractions are in thousandths of the font size: ten glyphs with 0.4 each add 4, which at
  // size 12 moves the place by 4 * 12 / 1000 = 0.048.
  for (int i = first; i < index; ++i)
    if (!items[i].IsKerning()) fraction += fractions.Of(*text.GetFont(), items[i].code);
  // The position of a kerning item is the amount of the kerning and not a place, so it cannot be
  // used as one.
  const float place = items[index].IsKerning() ? 0 : items[index].position;
  return place + fraction * text.GetFontSize() / 1000;
}

// Gives the text those items of its source that the piece has, from `item` on. Where glyphs have moved apart,
// a kerning makes up for it.
void Keeper::CopyItems(const Piece& piece, int item, CJXQPDF_TextObject& text) {
  const CJXQPDF_TextObject& source = *piece.glyphs[0].glyph->text;
  const std::span<const pdf::TextItem> items = source.GetItems();
  const CJXQ_Matrix matrix = source.GetTextMatrix();
  // The length on the page of one thousandth of the font size, by which a way is turned into a
  // kerning.
  const float unit = std::hypot(matrix.a, matrix.b) * source.GetFontSize() / 1000;
  std::vector<uint32_t> codes;
  std::vector<float> kernings;
  std::vector<pdf::TextItemAdjustment> adjustments;
  const auto add = [&](uint32_t code, float kerning, pdf::TextItemAdjustment adjustment) {
    // A kerning belongs between two codes, so the first code brings none and the list stays one
    // shorter than that of the codes. Adjustments have one entry for every code, also for
    // kernings.
    if (!codes.empty()) kernings.push_back(kerning);
    codes.push_back(code);
    adjustments.push_back(adjustment);
  };
  CJXQ_PointF last = piece.glyphs[0].way;
  for (const Kept& kept : piece.glyphs) {
    // Copies what lies between two kept glyphs, such as the source's own kernings. Since the
    // glyphs are neighbours, no item with a word is among them.
    for (; item < kept.glyph->item; ++item)
      add(items[item].code, items[item].position, source.GetItemAdjustment(item));
    // A positive kerning moves text back, hence the minus: with a unit of 0.01, a glyph that has
    // gone 0.5 further gets -50. `last` changes only when a kerning is written, so steps too small
    // to notice add up until they are made up for. A unit of 0 would divide by zero.
    if (const float more = kept.way.x - last.x; std::abs(more) >= kUnmoved && unit > 0) {
      add(pdf::kKerningCode, -more / unit, {});
      last = kept.way;
    }
    add(items[item].code, 0, source.GetItemAdjustment(item));
    ++item;
  }
  text.SetCharCodes(codes, kernings);
  if (source.HasItemOffsets()) text.SetItemAdjustments(std::move(adjustments));
}

std::vector<float> FindShifts(const Keeper& keeper, std::span<const CJXQPVT_Word> words,
                              std::span<const int> text_of) {
  constexpr float kLeast = 0.5f, kSame = 0.5f;
  const auto shift_beside = [&](size_t word, size_t step) -> std::optional<float> {
    // A step of -1 wraps around as size_t: the index goes down by one, and below 0 it becomes so
    // large that the loop ends.
    for (size_t i = word + step; i < words.size() && AreOnOneLine(words[i], words[word]); i += step) {
      if (text_of[i] >= 0 && words[i].character != u' ') return keeper.GetShift(words[i]);
    }
    return {};
  };
  std::vector<float> shifts(words.size());
  for (size_t i = 0; i < words.size(); ++i) {
    if (text_of[i] != KeptTexts::kNew) continue;
    const std::optional<float> before = shift_beside(i, static_cast<size_t>(-1)), behind = shift_beside(i, 1);
    const float shift = before.value_or(behind.value_or(0));
    if (std::abs(shift) > kLeast && std::abs(shift - behind.value_or(shift)) < kSame) shifts[i] = shift;
  }
  return shifts;
}

// A word that was only formatted stands for its own letter. A new one stands for the next letter that has
// gone, or, at the start of a line, before the next one; else it goes with the word before it.
std::vector<const CJXQPDF_TextObject*> FindPartners(const CJXQPDF_PageSectionEdit& section,
                                                    std::span<const CJXQPVT_Word> words,
                                                    std::span<const int> text_of) {
  const PageGlyphs& page_glyphs = section.GetPageGlyphs();
  std::unordered_set<const CJXQPDF_PageObject*> present;  // the others may be gone for good
  for (const auto& object : section.GetReplacedObjects()) present.insert(object.get());
  // Kept words are entered first, and emplace does not overwrite, so a formatted copy further up
  // cannot take the letter from the word that is kept.
  std::unordered_map<const PageGlyph*, size_t> left;  // the words that the letters have
  for (size_t i = 0; i < words.size(); ++i)
    if (text_of[i] >= 0) left.emplace(page_glyphs.Find(words[i]), i);
  for (size_t i = 0; i < words.size(); ++i) {
    const PageGlyph* const glyph = page_glyphs.Find(words[i]);
    if (glyph && present.contains(glyph->text) && words[i].character == glyph->opened.character)
      left.emplace(glyph, i);  // copies are new text
  }
  const std::span<const PageGlyph> glyphs = page_glyphs.GetAll();
  std::vector<const CJXQPDF_TextObject*> partners(words.size());
  size_t next = 0;  // behind the last glyph that is left
  for (size_t i = 0; i < words.size(); ++i) {
    // The partner of the word before is the default; it remains where no glyph is left or the next
    // one's text was not replaced.
    if (i > 0) partners[i] = partners[i - 1];
    const auto own = left.find(page_glyphs.Find(words[i]));
    if (own != left.end() && own->second == i) {
      next = own->first - glyphs.data() + 1;
      partners[i] = own->first->text;
      continue;
    }
    while (next < glyphs.size() && !glyphs[next].text) ++next;  // blanks between lines
    if (next == glyphs.size() || !present.contains(glyphs[next].text)) continue;
    const bool begins_line = i == 0 || !AreOnOneLine(words[i - 1], words[i]);
    // With "abc" on the page, an x typed in place of b gets the text of b. An x typed between a
    // and b gets that of a, because b still has its word. `next` does not move on for new words,
    // so several in a row share a partner.
    if (begins_line || !left.contains(&glyphs[next])) partners[i] = glyphs[next].text;
  }
  return partners;
}

}  // namespace

KeptTexts::KeptTexts(const CJXQPDF_PageSectionEdit& section, std::span<const CJXQPVT_Word> words,
                     WidthFractions& fractions)
    : text_of_(words.size(), kNew), shifts_(words.size()), partners_(words.size()) {
  // Without glyphs, or when the section has been turned since they were recorded, nothing is kept:
  // all words stay kNew and just their partners are looked up.
  if (section.GetPageGlyphs().GetAll().empty() || section.GetPageGlyphs().GetAngle() != section.GetAngle()) {
    partners_ = FindPartners(section, words, text_of_);
    return;
  }
  Keeper keeper(section, words);
  std::vector<Piece> pieces = keeper.FindPieces();
  // Later objects are painted over earlier ones, so the pieces follow the old drawing order, and
  // within one text the order of its items.
  std::ranges::stable_sort(pieces, {}, [](const Piece& piece) {
    return std::pair(piece.glyphs[0].glyph->drawn_at, piece.glyphs[0].glyph->item);
  });
  for (const Piece& piece : pieces) {
    // The index is taken before push_back, so it is that of the text about to be added.
    for (const Kept& glyph : piece.glyphs) text_of_[glyph.word] = static_cast<int>(texts_.size());
    texts_.push_back({.text = keeper.MakeText(piece, fractions),
                      .source = piece.glyphs[0].glyph->text,
                      .way = keeper.WayOnPage(piece),
                      .has_moved = !IsUnmoved(piece.glyphs[0].way)});
  }
  for (size_t i = 0; i < words.size(); ++i)
    if (text_of_[i] == kNew && keeper.IsNeedlessBlank(i)) text_of_[i] = kNothing;
  // Shifts are measured along x, which is not the direction of a vertical line.
  if (!section.IsVertical()) shifts_ = FindShifts(keeper, words, text_of_);
  partners_ = FindPartners(section, words, text_of_);
  KeepMarks(section, words);
  moves_as_one_ = AreAllTogether(words);
}

bool KeptTexts::AreAllTogether(std::span<const CJXQPVT_Word> words) const {
  constexpr float kSameWay = 0.05f;  // lines may have been set anew
  // A single new word other than a blank rules this out. Blanks that were left out as needless do
  // not matter.
  for (size_t i = 0; i < words.size(); ++i)
    if (text_of_[i] == kNew && words[i].character != u' ') return false;
  return std::ranges::all_of(texts_, [&](const KeptText& text) {
    // Ways are compared with that of the first text, so (10, 0) and (10.03, 0) go together.
    // Without texts the test is not run at all, and the result is true.
    const CJXQ_PointF apart = text.way - texts_[0].way;
    return std::hypot(apart.x, apart.y) < kSameWay;
  });
}

// Returns the words that stand where they stood, with the same marks, by their glyphs.
std::unordered_map<uint32_t, size_t> KeptTexts::FindUnchangedWords(
    const PageGlyphs& glyphs, std::span<const CJXQPVT_Word> words) const {
  constexpr uint32_t kMarks =
      pdf::word_style::kUnderline | pdf::word_style::kStrikeOut | pdf::word_style::kHighlight;
  std::unordered_map<uint32_t, size_t> unchanged;
  for (size_t i = 0; i < words.size(); ++i) {
    // Words without a kept text are skipped first, so the glyph looked up below exists. has_moved
    // speaks for the first glyph of a piece; the test of x below finds those that have moved on
    // their own.
    if (text_of_[i] < 0 || texts_[text_of_[i]].has_moved) continue;
    const CJXQPVT_Word &word = words[i], &opened = glyphs.Find(word)->opened;
    const bool has_same_marks = (word.props.style_flags & kMarks) == (opened.props.style_flags & kMarks) &&
                                word.props.highlight_color == opened.props.highlight_color;
    if (has_same_marks && std::abs(word.x - opened.x) < kUnmoved)
      unchanged.emplace(word.props.on_page.glyph, i);
  }
  return unchanged;
}

// A line or highlight is kept whole or not at all: if one of the glyphs it marks is no longer
// unchanged, its path is put in `changed` and not cloned, even if all other glyphs are as they
// were.
void KeptTexts::KeepMarks(const CJXQPDF_PageSectionEdit& section, std::span<const CJXQPVT_Word> words) {
  const PageGlyphs& glyphs = section.GetPageGlyphs();
  const std::unordered_map<uint32_t, size_t> unchanged = FindUnchangedWords(glyphs, words);
  std::unordered_map<const CJXQPDF_PageObject*, std::vector<size_t>> words_of;
  std::unordered_set<const CJXQPDF_PageObject*> replaced, changed;
  for (const auto& object : section.GetReplacedObjects())
    if (object) replaced.insert(object.get());
  for (const PageGlyphs::Mark& mark : glyphs.GetMarks()) {
    const auto word = unchanged.find(mark.glyph);
    if (word != unchanged.end()) {
      words_of[mark.path].push_back(word->second);
    } else {
      changed.insert(mark.path);
    }
  }
  for (const TextBoxLine& line : section.GetOpenedFrom().lines) {
    for (const MergePathRect& record : line.decorations) {
      // Compares pointers before the path is cloned, because one that was not replaced may no
      // longer exist.
      if (!replaced.contains(record.path) || changed.contains(record.path)) continue;
      KeptMark mark{.record = record, .path = record.path->Clone(), .source = record.path};
      // The copied record still names the old path; from here on it has to name the clone, which
      // the KeptMark owns.
      mark.record.path = mark.path->AsPath();
      // Taken before push_back, so the index is that of the mark added next. A word can have
      // several marks, and a mark several words.
      for (const size_t word : words_of[record.path]) marks_of_[word].push_back(marks_.size());
      marks_.push_back(std::move(mark));
    }
  }
}

}  // namespace editors
