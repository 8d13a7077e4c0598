/*
 * Makes the style of an element out of the pasted CSS, the tag and the attributes. Add cuts the
 * sheets into declarations and files them under their selectors; it has to run before styles are
 * asked for. StyleOf starts from the parent's style and lets the tag, the plain attributes, the
 * filed rules and the style attribute write over it in turn, so the later source wins.
 * Declarations reach the style through a sorted table of setters, and names that are not in it
 * have no effect. DeclarationsOf gives the raw declarations instead.
 */
#include "editors/html_paste/style_sheet.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/wide_string.h"

namespace editors {
namespace {

using Setter = void (*)(std::string_view value, ElementStyle& style);

// The setter is a plain function pointer, so the table can be constexpr. Its lambdas therefore
// must not capture anything.
struct PropertyRow {
  std::string_view name;
  Setter set;
};

// Assigns even when there is no colour to show, so a later "white" takes away the background that
// an earlier rule has set.
void SetBackground(std::string_view value, ElementStyle& style) { style.background = ParseBackground(value); }
// The value may also tell where the marker stands, or that it is no picture.
void SetListStyle(std::string_view value, ElementStyle& style) {
  // The first name found in the value wins, so "none" has to be last: "square none" means a square
  // and no picture, and must stay a bullet. "outside none none" has only "none" and gives no
  // marker. A value without a known name leaves the marker as it was.
  constexpr std::pair<std::string_view, char> kMarkers[] = {
      {"decimal", '1'},     {"lower-alpha", 'a'}, {"lower-latin", 'a'}, {"upper-alpha", 'A'},
      {"upper-latin", 'A'}, {"lower-roman", 'i'}, {"upper-roman", 'I'}, {"disc", '*'},
      {"circle", '*'},      {"square", '*'},      {"none", 0}};
  const auto marker =
      std::ranges::find_if(kMarkers, [&](const auto& known) { return base::Contains(value, known.first); });
  if (marker != std::end(kMarkers)) style.list_marker = marker->second;
}

// Must stay sorted by name, as Apply searches it by halves. Setters run in the order of the
// declarations, each on what the earlier ones left.
constexpr PropertyRow kProperties[] = {
    {"background", SetBackground},
    {"background-color", SetBackground},
    {"color", [](std::string_view value,
                 ElementStyle& style) { style.run.color = ParseColor(value).value_or(style.run.color); }},
    {"font-family",
     [](std::string_view value, ElementStyle& style) { style.run.font_family = CleanFontFamily(value); }},
    {"font-size",
     [](std::string_view value, ElementStyle& style) {
       // Counts from the parent's size, not from the run's, which an earlier rule may have changed
       // already. Otherwise 50% from a class and then 2em would give 12 instead of 24.
       style.run.font_size = ParseFontSize(value, style.parent_font_size);
     }},
    {"font-style",
     [](std::string_view value, ElementStyle& style) { style.run.italic = base::Contains(value, "italic"); }},
    {"font-weight",
     [](std::string_view value, ElementStyle& style) { style.run.bold = IsBoldWeight(value); }},
    {"list-style", SetListStyle},
    {"list-style-type", SetListStyle},
    {"margin-left",
     [](std::string_view value, ElementStyle& style) { style.margin_left = ReadNumber(value); }},
    {"mso-font-charset",
     [](std::string_view value, ElementStyle& style) {
       // Clamped before the cast, so 300 becomes 255 and -1 becomes 0.
       style.run.charset = static_cast<pdf::FontCharset>(std::clamp(ReadNumber(value), 0.0f, 255.0f));
     }},
    {"mso-font-kerning",
     [](std::string_view value, ElementStyle& style) { style.run.kerning = ReadNumber(value); }},
    {"mso-highlight", SetBackground},
    {"mso-list",
     [](std::string_view value, ElementStyle& style) { style.run.is_label |= value == "Ignore"; }},
    {"mso-spacerun", [](std::string_view, ElementStyle& style) { style.blanks = Blanks::Keep; }},
    {"tab-interval",
     [](std::string_view value, ElementStyle& style) { style.tab_interval = ReadNumber(value); }},
    {"text-align",
     [](std::string_view value, ElementStyle& style) {
       // The same value is kept in two forms, one for h_align and one for para_align.
       style.h_align = ParseHAlign(value);
       style.para_align = ParseParaAlign(value);
     }},
    // What an outer element has underlined stays so.
    {"text-decoration",
     [](std::string_view value, ElementStyle& style) {
       style.run.underline |= base::Contains(value, "underline");
       style.run.line_through |= base::Contains(value, "line-through");
     }},
    {"text-indent",
     [](std::string_view value, ElementStyle& style) { style.text_indent = ReadNumber(value); }},
    {"text-transform", [](std::string_view value,
                          ElementStyle& style) { style.run.text_transform = ParseTextTransform(value); }},
    {"vertical-align",
     [](std::string_view value, ElementStyle& style) { style.v_align = ParseVAlign(value); }},
    {"white-space",
     [](std::string_view value, ElementStyle& style) {
       // This takes in "pre-wrap" and "pre-line" too. "normal" and "nowrap" collapse the blanks,
       // even within a pre element.
       style.blanks = value.starts_with("pre") ? Blanks::Layout : Blanks::Collapse;
     }},
};
// A new row in the wrong place stops the build here; at run time the search would just miss names.
static_assert(std::ranges::is_sorted(kProperties, {}, &PropertyRow::name));

void Apply(const Declarations& declarations, ElementStyle& style) {
  for (const Declarations::Item& item : declarations) {
    const auto row = std::ranges::lower_bound(kProperties, item.name, {}, &PropertyRow::name);
    // The search gives the first name that is not smaller, which need not be the one asked for:
    // "font" lands on "font-family" and must not set it.
    if (row != std::end(kProperties) && row->name == item.name) row->set(item.value, style);
  }
}

// What a tag means by itself.
void ApplyTag(GumboTag tag, HtmlRun& run) {
  // Flags are only set here, so an i within a b has both. A rule or the style attribute can still
  // undo the bold, as these come later.
  switch (tag) {
    case GUMBO_TAG_B:
    case GUMBO_TAG_STRONG:
    case GUMBO_TAG_TH:
    case GUMBO_TAG_H1:
    case GUMBO_TAG_H2:
    case GUMBO_TAG_H3:
    case GUMBO_TAG_H4:
    case GUMBO_TAG_H5:
    case GUMBO_TAG_H6:
      run.bold = true;
      break;
    case GUMBO_TAG_I:
    case GUMBO_TAG_EM:
      run.italic = true;
      break;
    case GUMBO_TAG_U:
    case GUMBO_TAG_INS:
      run.underline = true;
      break;
    case GUMBO_TAG_S:
    case GUMBO_TAG_STRIKE:
    case GUMBO_TAG_DEL:
      run.line_through = true;
      break;
    case GUMBO_TAG_SUB:
      run.subscript = true;
      break;
    case GUMBO_TAG_SUP:
      run.superscript = true;
      break;
    default:
      break;
  }
}

}  // namespace

// A missing attribute and an empty one look the same to the caller. The view points into the
// parsed tree and must not outlive it.
std::string_view GetAttribute(const GumboElement& element, const char* name) {
  const GumboAttribute* const attribute = gumbo_get_attribute(&element.attributes, name);
  return attribute ? std::string_view(attribute->value) : std::string_view();
}

std::string_view TagNameOf(const GumboElement& element) { return gumbo_normalized_tagname(element.tag); }

void StyleSheet::Add(std::string_view css) {
  // Far above what any program writes; they keep a hostile sheet from being applied for minutes.
  constexpr size_t kMaxOfRule = 64, kMaxOfSheet = 1'000'000;
  while (!css.empty()) {
    const size_t open = css.find('{');
    if (open == css.npos) return;
    std::string_view selectors = css.substr(0, open);
    // A body without an end reaches to the end of the text. The bounds here and below keep the
    // positions valid in that case.
    const size_t close = std::min(css.find('}', open), css.size());
    const Declarations body(css.substr(open + 1, close - open - 1));
    css.remove_prefix(std::min(close + 1, css.size()));
    // Comments, and the markers that hide the sheet from old browsers, stand before a rule.
    for (const std::string_view end : {"*/", "<!--", "-->"}) {
      if (const size_t at = selectors.rfind(end); at != selectors.npos)
        selectors.remove_prefix(at + end.size());
    }
    while (!selectors.empty()) {
      const size_t end = std::min(selectors.find(','), selectors.size());
      const std::string_view selector = TrimBlanks(selectors.substr(0, end));
      selectors.remove_prefix(std::min(end + 1, selectors.size()));
      const bool is_simple = !selector.empty() && selector.find_first_of(" \t\r\n:>+~[*#@") == selector.npos;
      // The limit counts filed declarations, not characters, because a short body behind a long
      // list of selectors is copied once for each of them.
      if (!is_simple || declaration_count_ >= kMaxOfSheet) continue;
      // A selector that comes again adds to the rule it already has, so its later declarations are
      // applied after the earlier ones.
      Declarations& rule = rules_[std::string(selector)];
      for (const Declarations::Item& item : body) {
        if (rule.size() >= kMaxOfRule) break;
        rule.Add(item);
        ++declaration_count_;
      }
    }
  }
}

template <class Use>
void StyleSheet::ForEachRule(const GumboElement& element, std::string_view classes, Use use) const {
  if (rules_.empty()) return;
  // The map takes a string_view as key, so a lookup makes no string of its own.
  const auto use_rule = [&](std::string_view selector) {
    if (const auto rule = rules_.find(selector); rule != rules_.end()) use(rule->second);
  };
  std::string selector(TagNameOf(element));
  use_rule(selector);
  const size_t tag_size = selector.size();
  // A td with the classes "a b" is looked up as "td", ".a", "td.a", ".b", "td.b". Callers let the
  // later ones win, so "td.a" beats ".a".
  while (!(classes = TrimBlanks(classes)).empty()) {
    const size_t end = std::min(classes.find_first_of(" \t\r\n"), classes.size());
    // Cuts off the former class and keeps the tag's name. The one buffer then holds both keys:
    // whole it is "td.a", from tag_size on it is ".a".
    selector.resize(tag_size);
    selector.append(".").append(classes.substr(0, end));
    use_rule(std::string_view(selector).substr(tag_size));
    use_rule(selector);
    classes.remove_prefix(end);
  }
}

ElementStyle StyleSheet::StyleOf(const GumboElement& element, const ElementStyle& parent) const {
  // The parent's size is noted before anything changes the run, because relative sizes count from
  // it. What is not named here starts empty, so a cell does not take over the background or
  // alignment of its row.
  ElementStyle style{.run = parent.run,
                     .blanks = parent.blanks,
                     .tab_interval = parent.tab_interval,
                     .list_marker = parent.list_marker,
                     .parent_font_size = parent.run.font_size};
  ApplyTag(element.tag, style.run);
  if (element.tag == GUMBO_TAG_PRE) style.blanks = Blanks::Layout;
  if (element.tag == GUMBO_TAG_UL) style.list_marker = '*';
  if (element.tag == GUMBO_TAG_OL) style.list_marker = '1';
  // On a list the type holds for its items, which take over the marker. On an li it changes only
  // that item and what is inside, not its siblings.
  const bool is_of_list = element.tag == GUMBO_TAG_OL || element.tag == GUMBO_TAG_LI;

  std::string_view classes;
  // This first pass takes the attributes that a rule may override. The class is only remembered,
  // since the rules must come after the whole pass.
  for (unsigned i = 0; i < element.attributes.length; ++i) {
    const auto& attribute = *static_cast<const GumboAttribute*>(element.attributes.data[i]);
    const std::string_view name = attribute.name, value = attribute.value;
    if (name == "class") {
      classes = value;
    } else if (name == "align" && !value.empty()) {
      style.h_align = ParseHAlign(value);
      style.para_align = ParseParaAlign(value);
    } else if (name == "valign" && !value.empty()) {
      style.v_align = ParseVAlign(value);
    } else if (is_of_list && name == "type" && value.size() == 1 && base::Contains("1aAiI", value)) {
      style.list_marker = value[0];
    } else if (name == "bgcolor") {
      style.background = ParseBackground(value);
    } else if (element.tag == GUMBO_TAG_FONT && name == "color") {
      style.run.color = ParseColor(value).value_or(style.run.color);
    } else if (element.tag == GUMBO_TAG_FONT && name == "size" && !value.empty()) {
      // A size that cannot be read keeps the one taken over. 5 gives 18 points.
      style.run.font_size = FontSizeOfNumber(value).value_or(style.run.font_size);
    }
  }
  ForEachRule(element, classes, [&](const Declarations& rule) { Apply(rule, style); });
  // The last one written holds.
  for (unsigned i = 0; i < element.attributes.length; ++i) {
    const auto& attribute = *static_cast<const GumboAttribute*>(element.attributes.data[i]);
    const std::string_view name = attribute.name, value = attribute.value;
    // A face is read in this pass so that it beats the rules. Between it and a font-family in the
    // style attribute, the order in the tag decides.
    if (name == "style") {
      Apply(Declarations(value), style);
    } else if (name == "face" && !value.empty()) {
      style.run.font_family = CJXQ_WideString::FromUTF8(value);
    }
  }
  return style;
}

Declarations StyleSheet::DeclarationsOf(const GumboElement& element) const {
  Declarations all;
  // The same order of rules as in StyleOf, but nothing from the parent, the tag or other
  // attributes. Properties that ElementStyle has no field for, such as borders, can be read from
  // the result.
  ForEachRule(element, GetAttribute(element, "class"), [&](const Declarations& rule) {
    for (const Declarations::Item& item : rule) all.Add(item);
  });
  // Goes last, so that it beats the rules.
  all.Add(GetAttribute(element, "style"));
  return all;
}

}  // namespace editors
