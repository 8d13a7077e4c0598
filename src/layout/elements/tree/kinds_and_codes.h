#pragma once

// The names of what a structure element can be, hold and be marked as.

#include <cstdint>
#include <string>
#include <string_view>

namespace layout {

enum class StructureType : uint16_t {
  kNone = 0,

  // Groups
  kDocument = 0x100,
  kRoot = 0x101,  // of a page
  kPart = 0x102,
  kGroup = 0x103,  // also a section whose kind is not known yet
  kColumnSet = 0x104,
  kSection = 0x105,  // a text block; of lines, and from TextBlockProcessor on of paragraphs and lists
  kBlockQuote = 0x106,
  kCaption = 0x107,
  kContents = 0x108,
  kContentsItem = 0x109,
  kIndex = 0x10A,
  kSlide = 0x10D,
  kArtifacts = 0x10E,  // what has been set aside as no content
  kPrivate = 0x10F,
  kFlowDiagram = 0x110,

  // Blocks
  kParagraph = 0x200,
  kHeading = 0x201,
  kHeading1 = 0x202,
  kHeading2 = 0x203,
  kHeading3 = 0x204,
  kHeading4 = 0x205,
  kHeading5 = 0x206,
  kHeading6 = 0x207,
  kList = 0x208,
  kListItem = 0x209,
  kListLabel = 0x20A,
  kListBody = 0x20B,
  kTable = 0x20C,
  kTableRow = 0x20D,
  kTableHeaderCell = 0x20E,
  kTableCell = 0x20F,
  kTableHead = 0x210,
  kTableBody = 0x211,
  kTableFoot = 0x212,
  kFrame = 0x213,  // a box around content: a table of one cell
  kCode = 0x214,

  // Lines and what stands in them
  kLine = 0x400,
  kSpan = 0x401,
  kQuote = 0x402,
  kNote = 0x403,
  kReference = 0x404,
  kBibliographyEntry = 0x405,
  kLink = 0x406,
  kAnnotation = 0x407,
  kRuby = 0x408,
  kRubyBase = 0x409,
  kRubyText = 0x40A,
  kRubyPunctuation = 0x40B,
  kWarichu = 0x40C,
  kWarichuText = 0x40D,
  kWarichuPunctuation = 0x40E,
  kEmphasisMarks = 0x40F,
  kHyphen = 0x411,      // at the end of a line
  kActualText = 0x412,  // graphics that stand for the text in the element's part list
  kCluster = 0x413,     // characters of a complex script that form one sign

  // Illustrations
  kFigure = 0x800,
  kFormula = 0x801,
  kForm = 0x802,

  kDecoration = 0x1000,  // a header, footer, watermark, underline and so on: see attr::kDecoration
  kRulings = 0x1001,     // of a table
};

constexpr bool IsBlockType(StructureType type) { return static_cast<uint16_t>(type) & 0x200; }
constexpr bool IsHeadingType(StructureType type) {
  return type >= StructureType::kHeading && type <= StructureType::kHeading6;
}

// The name in tagged PDF, such as "P" or "TD", or one of ours where there is none.
std::string_view TagOf(StructureType type);

// What an element's children are and how they stand to each other.
enum class ContentsKind : uint8_t {
  // Content elements
  kContent = 0,       // in no particular order
  kSpareContent = 2,  // no step makes it
  kUnified = 4,       // printed over each other; the last painted stands for all
  kTextRun = 5,       // along one line
  // Structure elements
  kBlocks = 1,     // in no particular order
  kDecorated = 3,  // a link with its decoration
  kFlow = 6,       // in reading order: the spans of a line, the lines of a section
  kComposed = 7,   // one thing with what belongs to it: a table on its ground, a fraction around its bar
  kStacked = 8,    // like the rows of a table
  kSideBySide = 9,
};

constexpr bool IsLeafKind(ContentsKind kind) {
  return kind == ContentsKind::kContent || kind == ContentsKind::kSpareContent ||
         kind == ContentsKind::kUnified || kind == ContentsKind::kTextRun;
}

enum class HeadingRole : uint8_t { kNone, kHeading, kFigureCaption, kTableCaption };

// ---- Keys and values of attributes are codes of four letters, the first in the highest byte

using Code = uint32_t;

constexpr Code ToCode(const char (&letters)[5]) {
  return Code(letters[0]) << 24 | Code(letters[1]) << 16 | Code(letters[2]) << 8 | Code(letters[3]);
}
std::string LettersOf(Code code);

// What a reader by key gets for `kNone`.
inline constexpr Code kNoCode = 0xFFFFFFFF;

enum class Decoration : Code {
  kNone,
  kBackground = ToCode("bckg"),
  kHeader = ToCode("hadr"),
  kFooter = ToCode("fotr"),
  kWatermark = ToCode("wtmh"),
  kColumnSeparator = ToCode("cmat"),
  kColumnTable = ToCode("cmtb"),  // a table that was found as a set of columns
  kBorderlessTable = ToCode("nbtb"),
  // On text
  kUnderline = ToCode("udli"),
  kOverline = ToCode("ovne"),
  kLineThrough = ToCode("lith"),
  kHighlight = ToCode("hilt"),
  kEmphasis = ToCode("emfl"),
  kSolid = ToCode("sold"),  // a rule that decorates no text
  // Detected regions
  kAxisChart = ToCode("axct"),
  kFlowChart = ToCode("flwt"),
  kPieChart = ToCode("pict"),
  kFormula = ToCode("foml"),
  kChemFormula = ToCode("cfml"),
  kFigure = ToCode("fige"),
  kFootNote = ToCode("ftnt"),
  kBibliography = ToCode("bibl"),
  kBarCode = ToCode("bcod"),
  kQrCode = ToCode("qcod"),
  kStamp = ToCode("stmp"),
};

// Which recogniser made the element.
enum class LRMode : Code {
  kNone,
  kBackground = ToCode("bckg"),
  kBackgroundTable = ToCode("bgtb"),
  kBackgroundHalfTable = ToCode("bhtb"),  // striped rows or columns
  kBordered = ToCode("borr"),
  kColumn = ToCode("coln"),
  kCover = ToCode("covr"),  // graphics that lie across the gaps between columns
  kDetected = ToCode("dete"),
  kDiagram = ToCode("dgrm"),
  kFigure = ToCode("fige"),
  kHalfTable = ToCode("hlte"),  // ruled in one direction, or in part
  kOther = ToCode("othe"),
  kSection = ToCode("secn"),
  kSplit = ToCode("splt"),
  kSplitLine = ToCode("sptl"),
  kSheetMusic = ToCode("stmc"),
  kWatermark = ToCode("wtmh"),
};

enum class Placement : Code {
  kNone,
  kBackground = ToCode("bckg"),
  kForeground = ToCode("foeg"),
  kFlow = ToCode("flow"),
  kUnordered = ToCode("unod"),
  kFlat = ToCode("flat"),  // beside other things, neither below nor above them
};

enum class WritingMode : Code {
  kNone,
  kLeftToRight = ToCode("lrtb"),
  kRightToLeft = ToCode("rltb"),
  kVerticalRightToLeft = ToCode("tbrl"),
  kVerticalLeftToRight = ToCode("tblr"),
};

enum class LineAlignment : Code {
  kNone,
  kStart = ToCode("star"),
  kCentre = ToCode("cnte"),
  kEnd = ToCode("endd"),
  kJustified = ToCode("jstf"),
};

enum class BlockAlignment : Code {
  kNone,
  kBefore = ToCode("befe"),
  kCentre = ToCode("cnte"),
  kAfter = ToCode("afte")
};

enum class BorderStyle : Code {
  kNone,
  kHidden = ToCode("hide"),
  kSolid = ToCode("sold"),
  kDashed = ToCode("dash"),
  kDotted = ToCode("dote"),
  kDouble = ToCode("dobl"),
};

// From which end of the line a run is read.
enum class RunDirection : Code { kNone, kFromStart = ToCode("star"), kFromEnd = ToCode("endd") };
enum class Script : Code { kNone, kSuperscript = ToCode("sups"), kSubscript = ToCode("subs") };
enum class LeaderDots : Code {
  kNone,
  kPlain = ToCode("dotp"),
  kLikeDecoration = ToCode("dota"),  // where its line would be underlined or struck through
};
enum class FormType : Code { kNone, kTextBox = ToCode("txbx"), kCheckBox = ToCode("ckbx") };
// The two halves of a block from whose lines others were split off.
enum class SplitLine : Code { kNone, kKeptLines = ToCode("splo"), kNewLines = ToCode("spln") };

}  // namespace layout
