// From words to text objects, and to rectangles for what marks them.

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "base/utf8.h"
#include "editors/section/text_converter.h"
#include "editors/section/to_page/inherited_look.h"
#include "editors/section/to_page/kept_text.h"
#include "editors/section/to_page/new_page_objects.h"
#include "editors/section/to_page/page_marks.h"
#include "editors/section/to_page/text_places.h"
#include "editors/section/turned_box.h"
#include "editors/section/word_runs.h"
#include "pdf/form/controls/text_painting.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace word_style = pdf::word_style;
using Converter = CJXQPDF_SectionTextConverter;

namespace {

using Section = CJXQPDF_PageSectionEdit;
using Run = std::span<const CJXQPVT_Word>;

constexpr size_t kMaxWordsInRun = 2000;

bool IsNear(float a, float b) { return std::abs(a - b) < 0.0005f; }

// Returns whether another text object begins behind the word, as for each column of a row.
bool IsBeforeColumn(const CJXQPVT_WordProps& props) {
  return props.on_page.next_begin > 0 || props.on_page.is_behind_number;
}

// Whether one text object can show both.
bool LooksAlike(const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
  const CJXQPVT_WordProps &p = a.props, &q = b.props;
  const CJXQ_Matrix &m = p.text_matrix, &n = q.text_matrix;
  const bool are_level = editors::AreOnOneLine(a, b) && IsNear(a.y, b.y);
  const bool has_same_matrix = IsNear(m.a, n.a) && IsNear(m.b, n.b) && IsNear(m.c, n.c) && IsNear(m.d, n.d);
  const bool has_same_font = p.font_index == q.font_index && IsNear(p.font_size, q.font_size) &&
                             p.horz_scale == q.horz_scale && p.script_kind == q.script_kind;
  const bool has_same_spacing = p.char_space == q.char_space && p.extra_space == q.extra_space;
  const bool has_same_paint = p.fill_color == q.fill_color && p.render_mode == q.render_mode &&
                              IsNear(p.stroke_width, q.stroke_width);
  constexpr uint32_t kUnseen = word_style::kYields | word_style::kListLabel;
  const bool has_same_marks = ((p.style_flags ^ q.style_flags) & ~kUnseen) == 0 &&
                              (!p.HasStyle(word_style::kHighlight) || p.highlight_color == q.highlight_color);
  return are_level && has_same_matrix && has_same_font && has_same_spacing && has_same_paint &&
         has_same_marks && IsBeforeColumn(p) == IsBeforeColumn(q);
}

const CJXQPDF_TextObject* FirstTextOf(const TextBoxBlock& block) {
  return block.lines.empty() || block.lines[0].objects.empty() ? nullptr : block.lines[0].objects[0]->object;
}

// Whether both belong to the same element of the document's structure.
bool HaveSameMarks(const CJXQPDF_TextObject* a, const CJXQPDF_TextObject* b) {
  if (a == b || !a || !b) return a == b;
  const CJXQPDF_ContentMarks marks = editors::MarksWithoutText(*a), others = editors::MarksWithoutText(*b);
  return std::ranges::equal(marks.GetItems(), others.GetItems(), {},
                            &CJXQPDF_MarkedContentItem::GetProperties,
                            &CJXQPDF_MarkedContentItem::GetProperties);
}

CJXQ_FloatRect UnderlineOf(const CJXQPVT_Word& word) { return pdf::GetUnderlineRect(word, 0.05f); }

// Where a document's fonts name brackets by what they mean in right-to-left text, those of Latin words need a
// text of their own.
bool IsNamedAsOtherBracket(const CJXQPVT_Word& word, CPWL_FontMap& fonts) {
  const char32_t other = MirroredChar(word.code_point);
  if (other == word.code_point || word.right_to_left || word.props.char_code != pdf::kNoCharCode)
    return false;
  const pdf::FontPtr font = fonts.GetFontByIndex(word.props.font_index);
  const uint32_t code = fonts.GetCharCodeInFont(word.props.font_index, word.code_point);
  return font && font->UnicodeFromCharCode(code) == std::u16string(1, static_cast<char16_t>(other));
}

// Makes the page objects of a section's words, line by line.
class PageTextMaker {
 public:
  PageTextMaker(const Section& section, Run words, CPWL_FontMap& fonts, editors::WidthFractions& fractions,
                Converter::Objects& objects)
      : section_(section),
        words_(words),
        fonts_(fonts),
        fractions_(fractions),
        objects_(objects),
        reprinted_(editors::FindReprinted(section)),
        inherited_(editors::InheritedFrom(section.GetReplacedObjects(), reprinted_)),
        kept_(section, words, fractions),
        page_marks_(editors::FindPageMarks(section, words)),
        shown_texts_(kept_.GetTexts().size()) {
    PlaceClip();
  }

  void MakeLines(TextBoxBlock& layout) {
    const CJXQPVT_Word* last = nullptr;
    const auto is_run = [&](const CJXQPVT_Word& a, const CJXQPVT_Word& b) { return IsRun(a, b); };
    for (const Run run : editors::RunsOf(words_, is_run)) {
      if (last && !editors::AreOnOneLine(*last, run[0])) FinishLine(last->place, layout);
      last = &run.back();
      for (size_t begin = 0; begin < run.size(); begin += kMaxWordsInRun)
        MakePart(run.subspan(begin, std::min(kMaxWordsInRun, run.size() - begin)));
    }
    FinishLine(last->place, layout);
  }

  // To be called last. Brings all objects into the order in which they are drawn: the marks that the page
  // had, new highlights, and the text with its other marks. Returns the places that the first of them had
  // there.
  editors::ObjectLoan::Places Arrange() {
    for (editors::KeptMark& mark : kept_.GetMarks()) TakeMark(mark);  // those below no word
    editors::ObjectLoan::Places places =
        editors::OrderAsDrawn(section_, shown_texts_, kept_.GetTexts(), shadows_, objects_);
    const auto put_below = [&](Converter::Objects& below) {
      objects_.insert(objects_.begin(), std::move_iterator(below.begin()), std::move_iterator(below.end()));
    };
    if (!places.empty()) places.insert(places.begin(), highlights_.size(), places[0]);
    put_below(highlights_);
    std::ranges::copy(places, std::back_inserter(places_));
    put_below(marks_);
    return std::move(places_);
  }

 private:
  // The clip goes where the text goes. Around changed text of its width, it would only cut off new lines.
  void PlaceClip() {
    if (inherited_.clip_path.IsNull()) return;
    if (const int first = kept_.TextOf(0); first >= 0) {
      const CJXQ_PointF way = kept_.GetTexts()[first].way;
      inherited_.clip_path.Transform({1, 0, 0, 1, way.x, way.y});
    }
    if (kept_.MoveAsOne() || inherited_.is_hidden) return;
    const CJXQ_FloatRect text = section_.GetContentRect(),
                         clip = section_.GetTurnedBox().FromPage().TransformRect(
                             inherited_.clip_path.GetClipBox());
    if (clip.left - editors::kAroundText < text.left && text.right < clip.right + editors::kAroundText)
      inherited_.clip_path = {};
  }

  size_t IndexOf(const CJXQPVT_Word& word) const { return static_cast<size_t>(&word - words_.data()); }

  // Characters that stand in a text that runs down, but have a font that runs to the right, are set one by
  // one.
  bool IsRun(const CJXQPVT_Word& a, const CJXQPVT_Word& b) const {
    const pdf::FontPtr font = section_.IsVertical() ? fonts_.GetFontByIndex(a.props.font_index) : nullptr;
    const bool stands_alone = font && a.props.HasStyle(word_style::kVertical) && !font->IsVerticalCIDFont();
    return !stands_alone && LooksAlike(a, b);
  }

  void FinishLine(const CJXQPVT_WordPlace& place, TextBoxBlock& layout) {
    if (line_.objects.empty()) return;
    line_.alignment = static_cast<pdf::BlockAlignment>(section_.GetAlignmentAt(place));
    layout.AppendLine(std::exchange(line_, {}));
  }

  // Words that look alike, with what marks them.
  void MakePart(Run part) {
    Converter::Objects texts;
    if (!MakeTexts(part, texts)) return;
    for (const CJXQPVT_Word& word : part) {
      for (const size_t index : kept_.MarksOf(IndexOf(word))) {
        editors::KeptMark& mark = kept_.GetMarks()[index];
        if (mark.path) line_.decorations.push_back(mark.record);
        TakeMark(mark);
      }
    }
    const CJXQPVT_WordProps& props = part[0].props;
    AddMark(part, pdf::Decoration::Highlight, word_style::kHighlight, props.highlight_color,
            pdf::GetHighlightRect);
    std::ranges::move(texts, std::back_inserter(objects_));
    AddMark(part, pdf::Decoration::Underline, word_style::kUnderline, props.fill_color, UnderlineOf);
    AddMark(part, pdf::Decoration::Strikeout, word_style::kStrikeOut, props.fill_color,
            pdf::GetStrikeOutRect);
  }

  // Takes the text that the page had, as far as it is kept. Returns whether anything shows the words.
  bool MakeTexts(Run part, Converter::Objects& texts) {
    bool is_shown = false;
    const auto have_same_text = [&](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
      return kept_.TextOf(IndexOf(a)) == kept_.TextOf(IndexOf(b)) &&
             (kept_.TextOf(IndexOf(a)) >= 0 ||
              HaveSameMarks(kept_.PartnerOf(IndexOf(a)), kept_.PartnerOf(IndexOf(b))));
    };
    for (const Run piece : editors::RunsOf(part, have_same_text)) {
      const int known = kept_.TextOf(IndexOf(piece[0]));
      if (known == editors::KeptTexts::kNothing) continue;
      if (const CJXQPDF_TextObject* const old = kept_.PartnerOf(IndexOf(piece[0])); known < 0 && old)
        inherited_.marks = editors::MarksWithoutText(*old);
      std::unique_ptr<CJXQPDF_TextObject> text =
          known >= 0 ? std::move(kept_.GetTexts()[known].text) : MakeNewText(piece);
      is_shown = is_shown || text || known >= 0;
      if (!text) continue;  // or another piece has brought it
      bool is_unchanged = false;
      if (known >= 0) {
        const editors::KeptText& kept = kept_.GetTexts()[known];
        is_unchanged = !kept.has_moved && text->CountItems() == kept.source->CountItems();
        model_ = reprinted_.find(kept.source);
        const bool is_reprinted = model_ != reprinted_.end();
        if ((kept.has_moved && !kept_.MoveAsOne()) || (!is_unchanged && is_reprinted))
          text->clip_path = inherited_.clip_path;
        inherited_.marks = editors::MarksWithoutText(*text);
        shown_texts_[known] = text.get();
      }
      line_.objects.push_back(editors::MakeTextObjAttr(section_, *text));
      line_.rect.UnionNonEmpty(line_.objects.back()->box);
      texts.push_back(std::move(text));
      PrintAgain(is_unchanged, texts);
    }
    return is_shown;
  }

  // Prints the last text as often as the page did. Strips are only needed where they were.
  void PrintAgain(bool is_unchanged, Converter::Objects& texts) {
    constexpr float kSamePlace = 0.01f;
    if (model_ == reprinted_.end()) return;
    const auto& [model, reprints] = *model_;
    const CJXQPDF_TextObject& text = *texts.back()->AsText();
    for (const CJXQPDF_TextObject* const reprint : reprints) {
      const CJXQ_PointF way = reprint->GetPosition() - model->GetPosition();
      std::unique_ptr<CJXQPDF_PageObject> again;
      if (is_unchanged) {
        again = reprint->Clone();
      } else if (reprint->CountChars() == model->CountChars() && std::hypot(way.x, way.y) > kSamePlace) {
        again = text.Clone();
        again->AsText()->SetPosition(text.GetPosition() + way);
        again->color_state = reprint->color_state;  // it may be a shadow
      } else {
        continue;
      }
      line_.objects.back()->reprints.push_back(again->AsText());
      if (is_unchanged) {
        places_.push_back(reprint);
        marks_.push_back(std::move(again));
      } else {
        shadows_.insert(again.get());
        texts.insert(texts.end() - 1, std::move(again));  // below the text, which is the topmost print
      }
    }
  }

  std::unique_ptr<CJXQPDF_TextObject> MakeNewText(Run piece) {
    // Line ends, and characters that no font has, draw nothing.
    std::vector<CJXQPVT_Word> run(piece.begin(), piece.end());
    const float shift = kept_.ShiftOf(IndexOf(piece[0]));
    for (CJXQPVT_Word& word : run) {
      word.x += shift;
      const bool is_drawn = word.code_point != ' ' && !Section::IsLineBreakOrTab(word.code_point);
      if (word.props.char_code != pdf::kNoCharCode || !is_drawn) continue;
      const char32_t shown = word.right_to_left ? MirroredChar(word.code_point) : word.code_point;
      word.props.char_code = fonts_.GetCharCodeInFont(word.props.font_index, shown);
    }
    std::erase_if(run, [](const CJXQPVT_Word& word) { return word.props.char_code == pdf::kNoCharCode; });
    if (run.empty()) return nullptr;
    std::unique_ptr<CJXQPDF_TextObject> text =
        editors::CreateTextObjectFromRun(section_, fonts_, fractions_, inherited_, run);
    if (!text) return nullptr;
    TeachFont(run, text->text_state->font);
    inherited_.GiveTo(*text);
    if (piece[0].props.HasStyle(word_style::kOtherText)) editors::MarkWithText(piece, *text);
    text->SetPosition(inherited_.SamePlace(text->GetPosition()));
    return text;
  }

  // What was typed, or has another font, is to be found in the saved file, too.
  void TeachFont(Run run, const pdf::FontPtr& font) {
    CJXQPDF_Document* const document = fonts_.OwnerDocument();
    if (!document) return;
    for (const CJXQPVT_Word& word : run) {
      const editors::PageGlyph* const glyph = section_.GetPageGlyphs().Find(word);
      const bool is_new = !glyph || glyph->opened.props.font_index != word.props.font_index;
      if (!is_new || word.code_point == 0 || word.props.HasStyle(word_style::kOtherText) ||
          word.continues_cluster)
        continue;
      std::u16string letter;
      base::AppendUtf16CodePoint(letter,
                                 word.right_to_left ? MirroredChar(word.code_point) : word.code_point);
      pdf::AddedFonts::Of(*document).Teach(font, word.props.char_code, letter);
    }
  }

  // Underlines, strikes out or highlights those of the words whose mark the page no longer has.
  void AddMark(Run part, pdf::Decoration kind, uint32_t style, uint32_t color,
               CJXQ_FloatRect (*rect_of)(const CJXQPVT_Word&)) {
    std::vector<CJXQPVT_Word> marked;
    for (const CJXQPVT_Word& word : part)
      if (!kept_.HasMark(IndexOf(word), kind)) marked.push_back(word);
    if (marked.empty()) return;
    CJXQ_FloatRect rect = editors::MarkOf(page_marks_, marked, kind, style, rect_of);
    if (rect.IsEmpty()) return;
    const bool is_blank =
        std::ranges::all_of(marked, [](const CJXQPVT_Word& word) { return word.character == u' '; });
    // The small blank that joins two lines is marked as the word before it is.
    const auto before = std::find_if(line_.decorations.rbegin(), line_.decorations.rend(),
                                     [kind](const MergePathRect& mark) { return mark.kind == kind; });
    if (is_blank && before != line_.decorations.rend()) {
      rect.bottom = before->rect.bottom;
      rect.top = before->rect.top;
    }
    std::unique_ptr<CJXQPDF_PathObject> path = editors::CreateRectPathObject(section_, color, rect);
    inherited_.GiveTo(*path);
    line_.decorations.push_back({.kind = kind, .rect = rect, .path = path.get()});
    // A text may go on behind the words that are highlighted alike.
    (kind == pdf::Decoration::Highlight ? highlights_ : objects_).push_back(std::move(path));
  }

  // A mark that the page had, unless it was taken before.
  void TakeMark(editors::KeptMark& mark) {
    if (!mark.path) return;
    marks_.push_back(std::move(mark.path));
    places_.push_back(mark.source);
  }

  const Section& section_;
  const Run words_;
  CPWL_FontMap& fonts_;
  editors::WidthFractions& fractions_;
  Converter::Objects& objects_;
  const editors::Reprinted reprinted_;
  editors::Reprinted::const_iterator model_ =
      reprinted_.find(FirstTextOf(section_.GetOpenedFrom()));  // for new text
  editors::Inherited inherited_;
  editors::KeptTexts kept_;
  const std::vector<editors::PageMark> page_marks_;
  std::vector<const CJXQPDF_PageObject*> shown_texts_;  // of the kept ones
  std::unordered_set<const CJXQPDF_PageObject*> shadows_;
  Converter::Objects highlights_, marks_;  // new ones, and those of the page
  editors::ObjectLoan::Places places_;
  TextBoxLine line_;  // the present one
};

}  // namespace

bool Converter::ConvertSectionToObjects(Section& section, TextBoxBlock& layout, Objects& objects,
                                        bool set_plate) {
  Words words = section.GetWords(/*selected_only=*/false, /*in_page_order=*/true);
  std::erase_if(words, [](const CJXQPVT_Word& word) { return !editors::HasOwnGlyph(word); });
  for (CJXQPVT_Word& word : words) {
    // A bracket of the page turns round when the words beside it now run the other way.
    const editors::PageGlyph* const glyph = section.GetPageGlyphs().Find(word);
    if (glyph && glyph->opened.right_to_left != word.right_to_left &&
        MirroredChar(word.code_point) != word.code_point)
      word.props.char_code = pdf::kNoCharCode;
    if (IsNamedAsOtherBracket(word, fonts_)) word.props.style_flags |= word_style::kOtherText;
  }
  return WordsToPageObjects(section, words, layout, objects, set_plate);
}

bool Converter::WordsToPageObjects(Section& section, const Words& words, TextBoxBlock& layout,
                                   Objects& objects, bool set_plate) {
  layout = {};
  if (words.empty() || !section.GetPDFPage()) return false;
  PageTextMaker maker(section, words, fonts_, fractions_, objects);
  maker.MakeLines(layout);
  places_ = maker.Arrange();
  if (set_plate) {
    section.SetPlateRect(layout.rect, /*refresh=*/false);
  } else {
    layout.rect = section.GetRect();
  }
  return true;
}
