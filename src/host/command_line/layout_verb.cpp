// One JSON object for each page, with a line for each element, indented by its depth. Boxes are those of the
// page turned upright, in hundredths of a unit, so that two dumps differ only where the trees do.

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <set>
#include <sstream>
#include <string>
#include <unordered_map>

#include "base/text/presentation_forms.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "base/wide_string.h"
#include "host/command_line/json.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/verbs.h"
#include "layout/elements/element_access.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/text/span_text.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/observer.h"
#include "layout/job/page_context.h"
#include "layout/job/pipelines.h"
#include "layout/processors/detection/step/listed_detections.h"
#include "layout/processors/watermarks/publisher_notice.h"
#include "layout/textrun/bidi/mirrored.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/text/word_gaps.h"

namespace host {
namespace {

using layout::IJXQDFLR_Element;

// A kind that the table lacks is written as "none", so it needs a row here to be told apart in a
// dump.
std::string_view KindName(layout::ElementKind kind) {
  using enum layout::ElementKind;
  constexpr std::pair<layout::ElementKind, std::string_view> kNames[] = {
      {kText, "text"},
      {kPath, "path"},
      {kImage, "image"},
      {kShading, "shading"},
      {kAnnotation, "annotation"},
      {kFormula, "formula"},
      {kAxisChart, "axis chart"},
      {kFlowChart, "flow chart"},
      {kPieChart, "pie chart"},
      {kChemFormula, "chemical formula"},
      {kFigure, "figure"},
      {kFootNote, "footnote"},
      {kBibliography, "bibliography"},
  };
  for (const auto& [each, name] : kNames) {
    if (each == kind) return name;
  }
  return "none";
}

// As JsonNumber writes the rounded value, but as a whole number of hundredths: a dump is mostly edges.
char* WriteRounded(float edge, char* out, char* end) {
  // Counted in hundredths, so this is 10,000 units. Below it the shortest form of a rounded edge
  // has no exponent, and the digits written here are the same as those of JsonNumber; 100,000
  // would already be "1e+05".
  constexpr float kMostWithoutExponent = 1e6f;
  const float rounded = std::round(edge * 100);
  // The comparison is negated so that NaN goes this way too. Converting NaN or a huge value to int
  // would be undefined.
  if (!(std::fabs(rounded) < kMostWithoutExponent)) {
    return std::ranges::copy(JsonNumber(rounded / 100), out).out;
  }
  // An edge of -12.5 is -1250 here: a minus, then 1250 / 100 = 12, then the decimals 50, of which
  // the last zero is dropped.
  const int hundredths = std::abs(static_cast<int>(rounded)), decimals = hundredths % 100;
  // An edge such as -0.004 rounds to -0, which is not below zero, so no "-0" appears.
  if (rounded < 0) *out++ = '-';
  out = std::to_chars(out, end, hundredths / 100).ptr;
  if (decimals == 0) return out;
  *out++ = '.';
  *out++ = static_cast<char>('0' + decimals / 10);
  // The tens digit above is written even when it is zero: 7 hundredths become ".07", 50 become
  // ".5".
  if (decimals % 10 != 0) *out++ = static_cast<char>('0' + decimals % 10);
  return out;
}

std::string RoundedBox(const layout::CJXQDFLR_Rect& box) {
  if (box.IsInvalid()) return "null";
  // Room for four edges of at most fifteen characters, as in "-1.2345678e+30", with their
  // separators.
  std::array<char, 96> text;
  char* out = text.data();
  *out++ = '[';
  for (const float edge : {box.left, box.bottom, box.right, box.top}) {
    out = WriteRounded(edge, out, text.data() + text.size());
    *out++ = ',';
    *out++ = ' ';
  }
  // The loop leaves a comma and a blank at the end. The bracket takes the place of the comma, and
  // the result stops before the blank.
  out[-2] = ']';
  return {text.data(), out - 1};
}

// The line from the character's origin to the end of its advance, which is how other programs place it.
layout::CJXQDFLR_Rect AdvanceOf(const layout::MeasuredChar& character) {
  const layout::CJXQDFLR_TextElement& text = *character.text;
  const CJXQPDF_TextObject& object = text.GetTextObject();
  // The horizontal origin is taken for vertical text as well; its x is then used as the place
  // along the column.
  const float from = layout::GetCharOrigin(object, character.index, /*vertical_origin=*/false).x;
  const auto advance = static_cast<float>(text.GetFontUtils().GetCharWidth(object, character.code));
  // The rectangle lists left, right, bottom and top. A vertical advance goes down, so it ends
  // below the origin; the other direction has no extent.
  const layout::CJXQDFLR_Rect line = text.IsVertical() ? layout::CJXQDFLR_Rect{0, 0, from - advance, from}
                                                       : layout::CJXQDFLR_Rect{from, from + advance, 0, 0};
  // Brings glyph units to the font size before the text's own matrix is applied: half an em at
  // size 12 becomes 6.
  const float unit = object.GetFontSize() / pdf::kGlyphUnitsPerEm;
  return line.Transformed(CJXQ_Matrix{unit, 0, 0, unit, 0, 0} * text.GetMatrix());
}

std::string CharacterFields(const layout::CJXQDFLR_TextElement& text) {
  // Indexed by the number of the font's kind, so the order must follow that enumeration. The first
  // entry also serves text without a font.
  constexpr std::u16string_view kFontKinds[] = {u"none", u"Type1", u"TrueType", u"Type3", u"CID"};
  const int kind = text.GetFont() ? static_cast<int>(text.GetFont()->GetKind()) : 0;
  std::string characters;
  for (const layout::MeasuredChar& each : layout::MeasuredChars(text)) {
    characters += characters.empty() ? "[" : ", [";
    // Three parts for each character: its text, its measured box and the line of its advance.
    characters += JsonString(text.GetCharText(each.index)) + ", " + RoundedBox(each.Box()) + ", " +
                  RoundedBox(AdvanceOf(each)) + "]";
  }
  return JsonField("font", JsonString(text.IsVertical() ? u"vertical CID" : kFontKinds[kind])) +
         JsonField("angle", std::to_string(layout::MatrixQuarterTurnAngle(text.GetMatrix()))) +
         JsonField("characters", "[" + characters + "]");
}

std::string ColorName(layout::Argb color) {
  // Exactly full: two quotes, "#", eight digits and the closing null.
  char name[12];
  std::snprintf(name, sizeof name, "\"#%08x\"", static_cast<unsigned>(color));
  return name;
}

// Whether an element is a ground, and what lies behind one that is not.
std::string GroundFields(const layout::CJXQDFLR_StructureElement& element) {
  std::string fields;
  const layout::Placement place = element.GetAttr(layout::attr::kPlacement);
  if (place == layout::Placement::kBackground) fields += JsonField("place", "\"behind\"");
  if (place == layout::Placement::kForeground) fields += JsonField("place", "\"in front\"");
  // A colour of 0 counts as none and is left out.
  if (const layout::Argb color = element.GetAttr(layout::attr::kColor)) {
    fields += JsonField("colour", ColorName(color));
  }

  const layout::CJXQDFLR_StructureElement* ground = element.GetAttr(layout::attr::kBackgroundRef).Get();
  if (ground) fields += JsonField("ground", RoundedBox(layout::BoxOf(*ground)));
  // The background colour that the element itself carries comes first. Only where that is 0 does
  // the colour of the ground element stand in, so there can be a ground colour without a ground.
  layout::Argb color = element.GetAttr(layout::attr::kBackgroundColor);
  if (color == 0 && ground) color = ground->GetAttr(layout::attr::kColor);
  if (color != 0) fields += JsonField("ground_colour", ColorName(color));
  return fields;
}

// Where a cell stands, what kind of thing a decoration is, and whether text is raised or lowered.
std::string AttributeFields(const layout::CJXQDFLR_StructureElement& element) {
  using layout::StructureType;
  std::string fields;
  if (element.Is(StructureType::kTableCell) || element.Is(StructureType::kTableHeaderCell)) {
    const layout::CellSpan span = element.GetAttr(layout::attr::kRowColSpan);
    const auto add = [&](std::string_view first, std::string_view count,
                         const layout::CJXQDFLR_IntRange& range) {
      // A direction in which the cell has no valid range is left out altogether, not written as 0.
      if (!range.IsValid()) return;
      fields +=
          JsonField(first, std::to_string(range.begin)) + JsonField(count, std::to_string(range.Length()));
    };
    add("row", "rows", span.rows);
    add("column", "columns", span.columns);
  }
  if (element.Is(StructureType::kDecoration)) {
    const layout::Decoration kind = element.GetAttr(layout::attr::kDecoration);
    // Kinds other than these three are written as the letters packed into their code, so they need
    // no name here.
    const std::string name = kind == layout::Decoration::kHeader   ? "header"
                             : kind == layout::Decoration::kFooter ? "footer"
                             : kind == layout::Decoration::kWatermark
                                 ? "watermark"
                                 : layout::LettersOf(static_cast<layout::Code>(kind));
    if (kind != layout::Decoration::kNone) fields += JsonField("decoration", '"' + name + '"');
  }
  // The parts of a table or paragraph that goes on elsewhere share a key.
  if (const auto [key, repeated_rows, cells] = element.GetAttr(layout::attr::kCrossUKey); key > 0) {
    fields += JsonField("key", std::to_string(key));
    if (repeated_rows > 0) fields += JsonField("repeated_rows", std::to_string(repeated_rows));
  }
  if (const layout::FormType form = element.GetAttr(layout::attr::kFormType);
      form != layout::FormType::kNone) {
    // Any field that is not a check box is written as "text".
    fields += JsonField("field", form == layout::FormType::kCheckBox ? "\"tick\"" : "\"text\"");
    if (const auto* box = element.FindAttr(layout::attr::kFormBBox)) {
      // The rectangle takes both horizontal edges first; RoundedBox then prints them in the order
      // left, bottom, right, top.
      fields += JsonField("field_box", RoundedBox({box->left, box->right, box->bottom, box->top}));
    }
  }
  const layout::Script script = element.GetAttr(layout::attr::kScriptValue);
  if (script != layout::Script::kNone) {
    fields += JsonField("script", script == layout::Script::kSuperscript ? "\"raised\"" : "\"lowered\"");
  }
  return fields;
}

// What the recursion over one page carries along: the output so far and what ReadText has to know
// about the characters. A new one is made for each page, so the pointers in it never outlive their
// page.
struct Dump {
  bool with_characters;
  std::string text;
  std::vector<layout::SpanText::Origin> mirrored = {};  // of the line at hand
  // Kept by text object, since several elements can show ranges of the same one and the gaps are
  // measured over the whole object.
  std::unordered_map<const CJXQPDF_TextObject*, std::set<int>> word_starts = {};
};

// The characters that a gap parts from the one before them, as in files of TeX, which write no blanks.
std::set<int> FindWordStarts(const CJXQPDF_TextObject& object) {
  std::set<int> starts;
  pdf::GlyphTable glyphs(*object.GetFont(), nullptr);
  const std::optional<pdf::MeasuredText> text = pdf::MeasuredText::Of({&object, {}}, glyphs, nullptr);
  const std::vector<pdf::DrawnItem> drawn =
      text ? pdf::FindWordGaps(*text, glyphs) : std::vector<pdf::DrawnItem>();
  for (size_t i = 1; i < drawn.size(); ++i) {
    // Glyphs may be drawn against the order of their indexes. If 7 is drawn before 6 with a gap
    // between them, the blank belongs before 7, as ReadText goes by rising index.
    if (drawn[i].is_apart) starts.insert(std::max(drawn[i - 1].index, drawn[i].index));
  }
  return starts;
}

// Brackets as they are meant, ligatures as the letters that they join, and a blank where a gap parts words.
CJXQ_WideString ReadText(layout::CJXQDFLR_TextElement& text, Dump& dump) {
  CJXQ_WideString read;
  const layout::CJXQDFLR_IntRange range = text.GetCharIntRange();
  // The gaps are looked for when an object is first met; later elements find the set in the map.
  // The reference below is bound to that entry and so sees it filled. Without a font the set stays
  // empty, because FindWordStarts needs one.
  const auto [entry, is_new] = dump.word_starts.try_emplace(&text.GetTextObject());
  const std::set<int>& word_starts = entry->second;
  if (is_new && text.GetFont()) entry->second = FindWordStarts(text.GetTextObject());
  for (int index = range.begin; index < range.end; ++index) {
    // No blank is added at the start of an element or beside one that is already there, so a file
    // that does write its blanks does not get them doubled.
    if (word_starts.contains(index) && !read.empty() && !IsSpaceChar(read.back()) &&
        !IsSpaceChar(text.GetCharCodePoint(index)))
      read += u' ';
    // The list holds pairs of element and index, as the same index can occur in several elements
    // of a line.
    const bool is_mirrored = std::ranges::count(dump.mirrored, layout::SpanText::Origin{&text, index}) > 0;
    for (const char16_t unit : text.GetCharText(index)) {
      const char16_t meant = GetUnicodeCharProps(unit, is_mirrored, /*vertical=*/false);
      // A ligature can add several letters, so positions in the result are not character indexes.
      read += base::IsPresentationForm(meant) ? DecomposeUnicodeChar(meant) : std::u16string(1, meant);
    }
  }
  return read;
}

bool IsOverprinted(const layout::CJXQDFLR_StructureElement& run) {
  return run.Is(layout::StructureType::kSpan) && run.GetContentsKind() == layout::ContentsKind::kUnified;
}

// Where text is printed twice, as for a bolder look, each letter is a run with its copies. The last one
// stands for all.
layout::ElementList ContentThatStands(const layout::CJXQDFLR_StructureElement& run) {
  const layout::ElementSpan content = layout::Content(run);
  // A run that is not overprinted keeps its whole content. The test for emptiness guards the step
  // back from the end.
  return {IsOverprinted(run) && !content.empty() ? content.end() - 1 : content.begin(), content.end()};
}

// The others, so that whoever reads them one after the other finds words: first the lowest copy of each
// letter.
layout::ElementList CopiesIn(const layout::CJXQDFLR_StructureElement& line) {
  std::vector<std::pair<size_t, layout::CJXQDFLR_ContentElement*>> copies;
  for (const layout::CJXQDFLR_StructureElement* run : layout::Children(line)) {
    const layout::ElementSpan content = layout::Content(*run);
    // Stops one short of the end, since ContentThatStands already shows the last copy. A run with
    // a single element thus has nothing to add.
    for (size_t i = 0; IsOverprinted(*run) && i + 1 < content.size(); ++i) copies.emplace_back(i, content[i]);
  }
  // Must be stable to keep the letters of a layer in the order of the line. Two letters with three
  // copies each are collected as A0 A1 B0 B1 and sorted to A0 B0 A1 B1.
  std::ranges::stable_sort(copies, {}, [](const auto& copy) { return copy.first; });
  layout::ElementList elements;
  for (const auto& [layer, element] : copies) elements.push_back(element);
  return elements;
}

// Declared ahead because it and AppendElement call each other.
template <class Children>
void AppendChildren(const Children& children, int depth, Dump& dump);

// Writes one object and, through AppendChildren, all below it. An element has to be either content
// or structure: whatever is not the one is used as the other without a further test.
void AppendElement(IJXQDFLR_Element& element, int depth, Dump& dump) {
  std::string& out = dump.text;
  layout::CJXQDFLR_ContentElement* const content = element.AsContentElement();
  layout::CJXQDFLR_StructureElement* const structure = element.AsStructureElement();
  out.append(2 * depth, ' ').append("{\"kind\": \"");
  out.append(content ? KindName(content->GetKind()) : layout::TagOf(structure->GetType()));
  out.append("\", \"box\": ").append(RoundedBox(layout::BoxOf(element)));

  if (structure) out += AttributeFields(*structure) + GroundFields(*structure);
  // Has to come before the children, as ReadText looks up the characters of this line while they
  // are written. The list stays in force until the next line replaces it.
  if (structure && structure->Is(layout::StructureType::kLine))
    dump.mirrored = layout::FindMirrored(*structure);
  if (structure && structure->IsLeaf()) {
    // A leaf holds content and no further structure. Copies left out here are written by the
    // parent, which sees all runs of the line together.
    AppendChildren(ContentThatStands(*structure), depth, dump);
  } else if (structure) {
    AppendChildren(layout::Children(*structure), depth, dump);
    if (const layout::ElementList copies = CopiesIn(*structure); !copies.empty()) {
      // Takes the place of the bracket that AppendChildren has just written. Copies come from
      // children, so that list is not empty and the comma follows an object. The bracket is put
      // back after the added span.
      out.back() = ',';  // a further child
      out.append("\n").append(2 * (depth + 1), ' ').append("{\"kind\": \"Span\", \"box\": ");
      out += RoundedBox(layout::BoxOf(copies)) + JsonField("overprinted", "true");
      AppendChildren(copies, depth + 1, dump);
      out += "}]";
    }
  } else if (const auto* region = layout::AsAIContentElement(content)) {
    // A region is a content element with children of its own, so it is asked for before the plain
    // kinds.
    AppendChildren(region->children(), depth, dump);
  } else if (content->IsAnnotation()) {
    const auto subtype = CJXQ_WideString::FromLatin1(layout::GetAnnotSubtypeString(*content));
    out += JsonField("subtype", JsonString(subtype));
  } else if (content->IsText()) {
    out.append(", \"text\": ").append(JsonString(ReadText(*layout::AsTextElement(content), dump)));
    if (dump.with_characters) out += CharacterFields(*layout::AsTextElement(content));
  }
  out += '}';
}

// The depth is that of the parent; the children stand one deeper. Without children the list is
// closed on the same line.
template <class Children>
void AppendChildren(const Children& children, int depth, Dump& dump) {
  std::string& out = dump.text;
  out += JsonField("children", "[");
  for (size_t i = 0; i < children.size(); ++i) {
    out += i == 0 ? "\n" : ",\n";
    AppendElement(*children[i], depth + 1, dump);
  }
  out += ']';
}

// Ends the pipeline after a step, and tells for --why which rules have decided what.
class PipelineObserver final : public layout::RecognitionObserver {
 public:
  // Without a step the pipeline runs to its end.
  PipelineObserver(std::optional<std::string> last_step, std::span<const layout::PipelineStep> steps,
                   bool tells_why)
      : last_step_(last_step), tells_why_(tells_why) {
    // A wrong name is refused before any page is worked on. Otherwise no step would match it and
    // the pipeline would run to its end as if nothing had been asked.
    if (!last_step || std::ranges::count(steps, *last_step, &layout::PipelineStep::name) > 0) return;
    std::string message = "no step \"" + *last_step + "\"; there are:";
    for (const layout::PipelineStep& each : steps) message.append(" ").append(each.name);
    throw Failure(message);
  }

  bool StepFinished(std::string_view step, layout::CJXQDFLR_RecognizeContext&) override {
    // Goes out while the page is still being recognised, so the reasons stand before the JSON of
    // their page. A step in which no rule spoke is not mentioned.
    if (!reasons_.empty()) std::fputs(std::string(step).append("\n").append(reasons_).c_str(), stdout);
    reasons_.clear();
    // False ends the pipeline. An empty last_step_ differs from any name, so the answer is then
    // true for all steps.
    return step != last_step_;
  }
  void SubjectChanged(const IJXQDFLR_Element& subject) override {
    // Only remembered here; Tell writes it once a rule has something to say.
    if (tells_why_) subject_ = "  " + Describe(subject) + '\n';
  }
  void RuleDecided(std::string_view rule) override { Tell("", rule); }
  void RuleRefused(std::string_view rule) override { Tell("not: ", rule); }
  void QuestionReachedItself(std::string_view rule) override { Tell("in a circle: ", rule); }
  void RuleScored(std::string_view reason, float amount) override {
    // JsonNumber writes the minus itself, so just the plus has to be added.
    Tell((amount < 0 ? "" : "+") + JsonNumber(amount) + ' ', reason);
  }

 private:
  static std::string Describe(const IJXQDFLR_Element& subject) {
    constexpr size_t kLongestText = 50;
    const layout::CJXQDFLR_StructureElement* structure = subject.AsStructureElement();
    const layout::CJXQDFLR_ContentElement* content = subject.AsContentElement();
    const CJXQ_WideString text = structure ? layout::TextOf(*structure) : content->GetText();
    // Cuts by UTF-16 units and may split a surrogate pair; JsonString writes the remaining half as
    // an escape.
    return std::string(content ? KindName(content->GetKind()) : layout::TagOf(structure->GetType())) + ' ' +
           RoundedBox(layout::BoxOf(subject)) + ' ' +
           JsonString(std::u16string_view(text).substr(0, kLongestText));
  }
  // A subject that no rule has said anything about is not worth a line.
  void Tell(std::string_view prefix, std::string_view rule) {
    if (!tells_why_) return;
    // The exchange empties the subject, so it heads the first of its rules and is not repeated for
    // the others.
    reasons_.append(std::exchange(subject_, {})).append("    ").append(prefix).append(rule).append("\n");
  }

  std::optional<std::string> last_step_;
  bool tells_why_;
  std::string subject_, reasons_;
};

// Pauses at every question, and keeps the slides of the page.
class LayoutCallBack final : public layout::IJXQDFLR_CallBack {
 public:
  explicit LayoutCallBack(const Arguments& arguments) : is_pausing_(arguments.Has("--pausing")) {
    slide_mode = arguments.Has("--slides");
  }

  bool NeedToPauseNow() override { return is_pausing_; }
  // Adds to what is already there, so a page may report its slides in several calls.
  void ReportSlideRects(std::span<const layout::CJXQDFLR_Rect> slides) override {
    for (const layout::CJXQDFLR_Rect& slide : slides)
      slides_ += (slides_.empty() ? "" : ", ") + RoundedBox(slide);
  }
  // One callback serves all pages, so taking the slides also clears them for the next page.
  std::string TakeSlides() { return std::exchange(slides_, {}); }

 private:
  const bool is_pausing_;
  std::string slides_;
};

// Each line is a label and the left, right, bottom and top of a box: "14 90 410 300 520".
std::vector<layout::CJXQDFLR_DetectedBox> ReadDetections(const std::string& path) {
  std::istringstream file(ReadWholeFile(path));
  std::vector<layout::CJXQDFLR_DetectedBox> boxes;
  for (std::string line; std::getline(file, line);) {
    std::istringstream words(line);
    layout::CJXQDFLR_DetectedBox box;
    // The list gives no confidence, so each box counts as certain.
    box.confidence = 1;
    std::string rest;
    // The last read has to fail: a sixth word on the line is refused like a missing edge. An empty
    // line is refused too.
    if (!(words >> box.label >> box.rect.left >> box.rect.right >> box.rect.bottom >> box.rect.top) ||
        words >> rest) {
      // Each line before this one has added a box, so their count plus one is the number of this
      // line.
      throw Failure(path + ": line " + std::to_string(boxes.size() + 1) + " is no label with four edges");
    }
    boxes.push_back(box);
  }
  return boxes;
}

layout::LiteMode ReadLiteMode(const Arguments& arguments) {
  const std::string mode = arguments.Value("--lite-mode").value_or("0");
  // The length is checked first, so an empty value never gets as far as its first character.
  if (mode.size() != 1 || mode[0] < '0' || mode[0] > '4') throw Failure("--lite-mode takes 0, 1, 2, 3 or 4");
  return static_cast<layout::LiteMode>(mode[0] - '0');
}

// Gives the JSON object of one page. A page that lost something is still written, and its index is
// noted for the caller.
std::string RecognizePage(CJXQPDF_Document& document, int index,
                          const layout::CJXQDFLR_RecognizeOptions& options, const Arguments& arguments,
                          LayoutCallBack& callback, std::vector<int>& incomplete_pages) {
  const std::string number = std::to_string(index + 1);
  const std::string start = "{\"page\": " + number;
  CJXQPDF_Dictionary* const dictionary = document.GetPage(index);
  // The value brings the closing brace with it, so a page without a dictionary is a complete
  // object such as {"page": 3, "tree": null}.
  if (!dictionary) return start + JsonField("tree", "null}");
  CJXQPDF_Page page;
  page.Load(&document, dictionary);

  const std::unique_ptr<layout::IJXQDFLR_Context> job = layout::CreatePageContext();
  // Recognition can stop on the way, with --pausing at every question, and is then continued until
  // it reports another status.
  layout::Status status = job->Start(&page, &options);
  while (status == layout::kToBeContinued) status = job->Continue(&callback);
  // Ends the whole verb; pages before this one have been printed by then.
  if (status != layout::kFinished) throw Failure("page " + number + " cannot be recognised");
  if (page.HasLostContent() || job->GetResult()->GetRecognizeContext().budget.HasRefused())
    incomplete_pages.push_back(index);

  // The orientation counts quarter turns: 3 is written as 270.
  Dump dump{arguments.Has("--characters"),
            start + JsonField("rotation", std::to_string(90 * job->GetOrientation()))};
  if (const std::string slides = callback.TakeSlides(); !slides.empty())
    dump.text += JsonField("slides", "[" + slides + "]");
  dump.text += ", \"tree\":\n";
  // Starts at depth 1, which indents the root by two blanks below the line of the page.
  AppendElement(*job->GetResult(), 1, dump);
  return std::move(dump.text) + '}';
}

}  // namespace

void RunLayout(const Arguments& arguments) {
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  const auto [first, last] = opened.Pages(arguments.Operands()[1]);

  // Shared by all pages of the run, as are the options. These hold bare pointers to several locals
  // of this function, which therefore have to live until the last page is done.
  layout::DocumentMemory memory = layout::DocumentMemory::WithAllStores();
  CJXQPDF_OCContext optional_content(opened.Document());
  layout::CJXQDFLR_RecognizeOptions options;
  options.version = arguments.Has("--lite") ? layout::Edition::Lite : layout::Edition::Full;
  options.lite_mode = ReadLiteMode(arguments);
  options.find_form_fields = arguments.Has("--fields");
  options.optional_content = &optional_content;
  options.memory = &memory;
  // Declared outside the condition because the models keep a pointer to what is put into it.
  std::optional<layout::ListedDetections> detections;
  layout::ModelModules models;
  if (const std::optional<std::string> list = arguments.Value("--detections")) {
    models.detection = &detections.emplace(ReadDetections(*list));
    options.models = &models;
  }
  layout::PublisherNotice notice;
  if (const std::optional<std::string> host = arguments.Value("--publisher")) {
    notice = layout::PublisherNotice::ForWebHost(*host);
    options.publisher_notice = &notice;
  }
  // The steps depend on the options, so those set above must be complete before this line. An
  // unknown step given to --after fails here.
  PipelineObserver observer(arguments.Value("--after"), layout::StepsFor(options), arguments.Has("--why"));
  // Without either argument the pipeline runs unobserved.
  if (arguments.Value("--after") || arguments.Has("--why")) options.observer = &observer;

  LayoutCallBack callback(arguments);
  std::vector<int> incomplete_pages;
  for (int index = first; index <= last; ++index) {
    // Each page is printed as soon as it is ready, so a failure on a later one leaves the earlier
    // ones in the output.
    std::puts(
        RecognizePage(opened.Document(), index, options, arguments, callback, incomplete_pages).c_str());
  }
  // Comes after the loop, so incomplete pages do not keep the others from being printed.
  opened.FailIfIncomplete(incomplete_pages);
}

}  // namespace host
