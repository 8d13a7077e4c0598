/*
 * Gives printable names to structure types and attribute codes: types are looked up in a constant
 * table, codes are taken apart byte by byte.
 */
#include "layout/elements/tree/kinds_and_codes.h"

#include <algorithm>
#include <utility>

namespace layout {
namespace {

using enum StructureType;

// clang-format off
constexpr std::pair<StructureType, std::string_view> kTags[] = {
    {kDocument, "Document"}, {kRoot, "Page"}, {kPart, "Part"}, {kGroup, "Div"}, {kColumnSet, "Art"},
    {kSection, "Sect"}, {kBlockQuote, "BlockQuote"}, {kCaption, "Caption"}, {kContents, "TOC"},
    {kContentsItem, "TOCI"}, {kIndex, "Index"}, {kSlide, "Slide"}, {kArtifacts, "NonStruct"},
    {kPrivate, "Private"}, {kFlowDiagram, "FlowDiagram"},

    {kParagraph, "P"}, {kHeading, "H"}, {kHeading1, "H1"}, {kHeading2, "H2"}, {kHeading3, "H3"}, {kHeading4, "H4"},
    {kHeading5, "H5"}, {kHeading6, "H6"}, {kList, "L"}, {kListItem, "LI"}, {kListLabel, "LBI"},
    {kListBody, "LBody"}, {kTable, "Table"}, {kTableRow, "TR"}, {kTableHeaderCell, "TH"}, {kTableCell, "TD"},
    {kTableHead, "THead"}, {kTableBody, "TBody"}, {kTableFoot, "TFoot"}, {kFrame, "Frame"}, {kCode, "Code"},

    {kLine, "Line"}, {kSpan, "Span"}, {kQuote, "Quote"}, {kNote, "Note"}, {kReference, "Reference"},
    {kBibliographyEntry, "BibEntry"}, {kLink, "Link"}, {kAnnotation, "Annot"}, {kRuby, "Ruby"}, {kRubyBase, "RB"},
    {kRubyText, "RT"}, {kRubyPunctuation, "RP"}, {kWarichu, "Warichu"}, {kWarichuText, "WT"},
    {kWarichuPunctuation, "WP"}, {kEmphasisMarks, "EmphasisMarks"}, {kHyphen, "Hyphen"},
    {kActualText, "ActualText"}, {kCluster, "Cluster"},

    {kFigure, "Figure"}, {kFormula, "Formula"}, {kForm, "Form"}, {kDecoration, "Decoration"}, {kRulings, "Rulings"},
};
// clang-format on

}  // namespace

// The search runs through the table row by row, so the order of rows does not matter, but a new
// type needs its row or it reads as "Unknown", as `kNone` does. The view points to a string
// literal and stays valid.
std::string_view TagOf(StructureType type) {
  const auto found = std::ranges::find(kTags, type, [](const auto& row) { return row.first; });
  return found == std::end(kTags) ? "Unknown" : found->second;
}

// The reverse of ToCode: 0x6C726D65 gives "lrme". Each cast to char keeps only the low eight bits,
// so no mask is needed. The result has four characters for every code, even zero, which gives four
// null characters.
std::string LettersOf(Code code) {
  return {static_cast<char>(code >> 24), static_cast<char>(code >> 16), static_cast<char>(code >> 8),
          static_cast<char>(code)};
}

}  // namespace layout
