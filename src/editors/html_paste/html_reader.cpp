/*
 * Turns pasted HTML into text runs, images and tables. The constructor does the work that is
 * needed once: it detects the source, cuts out the html element, lets IsParsable judge it, parses
 * it with Gumbo, gathers the style sheets and finds the body. If a step fails there is no body,
 * and both Read methods return nothing. They walk the same body with WalkContent: ReadRuns
 * collects text alone, while ReadItems also listens for images and tables and puts the text
 * between them in its place.
 */
#include "editors/html_paste/html_reader.h"

#include <algorithm>
#include <string>

#include "base/ascii.h"
#include "base/utf8.h"
#include "editors/html_paste/html_limits.h"
#include "editors/html_paste/html_walk.h"
#include "editors/html_paste/table_reader.h"

using editors::AsElement;
using editors::TextFlow;

// Gumbo's nodes point into the source text, so `text` is declared before `output`, is const and
// outlives the tree. `body` points into that tree. Copying is ruled out because the output would
// be destroyed twice.
struct CJXQPDF_HtmlPasteReader::Parsed {
  explicit Parsed(std::string utf8)
      : text(std::move(utf8)),
        output(gumbo_parse_with_options(&kGumboDefaultOptions, text.data(), text.size())) {}
  ~Parsed() { gumbo_destroy_output(&kGumboDefaultOptions, output); }
  Parsed(const Parsed&) = delete;
  Parsed& operator=(const Parsed&) = delete;

  const std::string text;
  GumboOutput* const output;
  editors::StyleSheet sheet;
  const GumboElement* body = nullptr;
  editors::ElementStyle body_style;
};

namespace {

constexpr size_t kMaxHtml = 16 << 20;  // takes about two seconds

std::string_view UpTo(std::string_view text, std::string_view end) {
  const size_t at = text.find(end);
  // Without the end marker the result is empty, so marks elsewhere in the text are not taken for
  // those of the head.
  return at == text.npos ? std::string_view() : text.substr(0, at);
}

// `lower` has to be in lower case already; only the characters of `text` are converted.
size_t FindNoCase(std::string_view text, std::string_view lower) {
  const auto found = std::search(text.begin(), text.end(), lower.begin(), lower.end(),
                                 [](char a, char b) { return base::ToAsciiLower(a) == b; });
  return found == text.end() ? text.npos : static_cast<size_t>(found - text.begin());
}

// Programs put their style sheets into the head or into the body.
void CollectStyleSheets(const GumboElement& element, editors::StyleSheet& sheet) {
  editors::ForEachChild(element, [&](const GumboNode& node) {
    const GumboElement* const child = AsElement(node);
    if (!child) return;
    // A style element is not searched any deeper; its text goes to the sheet. Sheets are added in
    // the order of the document.
    if (child->tag != GUMBO_TAG_STYLE) return CollectStyleSheets(*child, sheet);
    editors::ForEachChild(*child, [&](const GumboNode& text) {
      if (text.type == GUMBO_NODE_TEXT) sheet.Add(text.v.text.text);
    });
  });
}

}  // namespace

HtmlSourceKind editors::DetectHtmlSource(std::string_view html) {
  using enum HtmlSourceKind;
  const std::string_view head = UpTo(html, "</head>");
  if (base::Contains(head, "ZelvoPDF") && base::Contains(head, "tolvane")) return SelfGenerated;
  struct Generator {
    std::string_view name;
    HtmlSourceKind kind;
  };
  // The first match wins, so PowerPoint 15 has to stand before PowerPoint, whose mark is the
  // beginning of the longer one.
  constexpr Generator kGenerators[] = {{"content=\"Microsoft Word", Word},
                                       {"content=\"Microsoft Excel", Excel},
                                       {"content=\"Microsoft PowerPoint 15", PowerPoint15},
                                       {"content=\"Microsoft PowerPoint", PowerPoint}};
  for (const Generator& generator : kGenerators) {
    if (base::Contains(head, generator.name)) return generator.kind;
  }
  // Looks at what precedes the html element, where the clipboard's header names the page the HTML
  // was copied from.
  const std::string_view before = UpTo(html, "<html>");
  if (base::Contains(before, "SourceURL:") && base::Contains(before, ".html")) return WebPage;
  return base::Contains(UpTo(html, "</style>"), ".zxj") ? ZxjDocument : Unknown;
}

CJXQPDF_HtmlPasteReader::CJXQPDF_HtmlPasteReader(std::u16string_view html) {
  if (html.size() > kMaxHtml) return;
  std::string text = Utf16ToUtf8String(html);
  // Must come before the text is cut, since the header in front of the html element is one of the
  // marks.
  source_ = editors::DetectHtmlSource(text);
  const size_t begin = FindNoCase(text, "<html");
  if (begin == text.npos) return;
  text.erase(0, begin);
  constexpr std::string_view kEnd = "</html>";
  if (const size_t end = FindNoCase(text, kEnd); end != text.npos) text.resize(end + kEnd.size());
  constexpr char kHyphenThatBreaksNoLine = 0x1E;
  // Replacing single bytes is possible in UTF-8, as the bytes of longer characters are all 0x80 or
  // above.
  std::ranges::replace(text, kHyphenThatBreaksNoLine, '-');
  // Has to precede the parser, which would otherwise already have spent the time or the stack.
  // `parsed_` stays null, but the source remains known.
  if (!editors::IsParsable(text)) return;

  parsed_ = std::make_unique<Parsed>(std::move(text));
  if (!parsed_->output || !parsed_->output->root) return;
  const GumboElement& root = parsed_->output->root->v.element;
  CollectStyleSheets(root, parsed_->sheet);
  editors::ForEachChild(root, [&](const GumboNode& node) {
    const GumboElement* const element = AsElement(node);
    if (element && element->tag == GUMBO_TAG_BODY) parsed_->body = element;
  });
  // Comes after all sheets have been collected, because those inside the body can apply to the
  // body too.
  if (parsed_->body) parsed_->body_style = parsed_->sheet.StyleOf(*parsed_->body, {});
}

CJXQPDF_HtmlPasteReader::~CJXQPDF_HtmlPasteReader() = default;

std::vector<HtmlRun> CJXQPDF_HtmlPasteReader::ReadRuns() const {
  std::vector<HtmlRun> runs;
  if (!parsed_ || !parsed_->body) return runs;
  TextFlow flow(runs);
  editors::HtmlListener text_only;
  editors::WalkContent(parsed_->sheet, *parsed_->body, parsed_->body_style, flow, text_only);
  return runs;
}

std::vector<HtmlPasteItem> CJXQPDF_HtmlPasteReader::ReadItems(float page_width) const {
  class Items final : public editors::HtmlListener {
   public:
    Items(const editors::StyleSheet& sheet, HtmlSourceKind source, float width)
        : flow(runs_), sheet_(sheet), context_{.source = source, .page_width = width} {}
    void OnImage(HtmlImage image) override {
      // Text read so far stands before the image, so it is handed over first.
      TakeRuns();
      items.emplace_back(std::move(image));
    }
    bool OnTable(const GumboElement& table) override {
      std::optional<HtmlTable> read = editors::ReadTable(sheet_, table, context_);
      // Nothing has been taken over at this point, so the pending runs are unaffected if the table
      // cannot be read.
      if (!read) return false;
      // Its title stands above it.
      editors::ForEachChild(table, [&](const GumboNode& node) {
        const GumboElement* const child = AsElement(node);
        if (!child || child->tag != GUMBO_TAG_CAPTION) return;
        editors::HtmlListener text_only;
        // The title is added to the same flow as the text before the table, with a style that
        // starts from the defaults and not from the table's. TakeRuns then puts both in front of
        // the table.
        editors::WalkContent(sheet_, *child, sheet_.StyleOf(*child, {}), flow, text_only);
        flow.EndLine();
      });
      TakeRuns();
      items.emplace_back(std::move(*read));
      return true;
    }
    void TakeRuns() {
      for (HtmlRun& run : runs_) items.emplace_back(std::move(run));
      // Emptied and not replaced, since `flow` goes on writing into this same vector.
      runs_.clear();
    }

   private:
    // Declared before `flow`, which is constructed with a reference to it.
    std::vector<HtmlRun> runs_;

   public:
    TextFlow flow;
    std::vector<HtmlPasteItem> items;

   private:
    const editors::StyleSheet& sheet_;
    const editors::HtmlTableContext context_;
  };
  if (!parsed_ || !parsed_->body) return {};
  Items items(parsed_->sheet, source_, page_width);
  editors::WalkContent(parsed_->sheet, *parsed_->body, parsed_->body_style, items.flow, items);
  // Text after the last image or table is still waiting in the runs.
  items.TakeRuns();
  // A member of a local object is not moved by itself on return, so without the move all items
  // would be copied.
  return std::move(items.items);
}
