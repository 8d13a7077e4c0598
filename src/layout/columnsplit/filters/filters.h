#pragma once

// All gap filters, in the order of their chains: see gap_filter.h.

#include "layout/columnsplit/filters/gap_filter.h"

namespace layout::ColumnSplit {

using GapTest = bool(const Gap& gap);
using GapFilter = void(GapRun& run);

// ---- first/: gaps between columns, and between the pieces of a block

GapFilter PartCaptionsSideBySide;  // leaves the gutters between captions of figures open
GapFilter PartListsSideBySide;     // inside lists that stand side by side; leaves their gutters open
GapFilter CJXQDFLR_MultHeader_Outline_FOFilter;   // in one of several headings of the outline
GapFilter CJXQDFLR_NBTBKey_FOFilter;              // in a column of a table that has been found
GapFilter CJXQDFLR_FlowChartKey_FOFilter;         // leaves one open between texts of a flow chart
GapFilter CJXQDFLR_PageWord_FOFilter;             // in a row that ends in a page number
GapTest IsInsideProgram;                          // what its lines print may stand in columns
GapFilter CJXQDFLR_NoSence_FOFilter;              // too narrow to mean anything
GapTest CJXQDFLR_GroupRect_FOFilter;              // between a text and what is raised or lowered in it
GapFilter CJXQDFLR_RltspRObjIdxSuccess_FOFilter;  // the page was written across the gap
GapFilter CJXQDFLR_MixWMPriority_FOFilter;        // beside text that runs otherwise
GapFilter CJXQDFLR_OneLineNorm_FOFilter;          // the region is no higher than a line
GapFilter CJXQDFLR_OneLineMidPriority_FOFilter;   // beside a dash or bullet between two texts
GapFilter CJXQDFLR_OneLineOfTBRow_FOFilter;       // in the head of a table, but not between its keys
GapTest CJXQDFLR_ShallowMultLine_FOFilter;        // a wide blank in a few lines, or behind a drop capital
GapTest CJXQDFLR_ShallowLoose_FOFilter;           // loosely set lines that read on
GapTest CJXQDFLR_EnglishWord_FOFilter;            // a blank between words like the others in the line
GapTest IsBlankBeforeTimes;                       // "2021-06-04 19:38" in all lines
GapTest IsBlankBeforeColons;                      // "Colour   : green" in all lines
GapFilter JoinValuesWithNames;                    // between goods and prices, or days and hours
GapFilter KeepGuttersOfText;                      // leaves those between columns of running text open
GapFilter CJXQDFLR_TBReadingOrderFilter;          // one cell of a table that shows in other rows
GapTest CJXQDFLR_TBSurnameFilter;                 // Chinese names set apart
GapFilter CJXQDFLR_AltText_FOFilter;              // in a region that is mostly a figure
GapFilter CJXQDFLR_DotLine_FOFilter;              // under a rule, or inside a figure
GapTest CJXQDFLR_TLineCover_FOFilter;             // lines run across it, or break there for themselves
GapFilter CJXQDFLR_InlineDisperseGapFitler;       // between names, labels and signs that are set apart
GapFilter CJXQDFLR_InlineGapFilter;               // a narrow blank at which the lines read on
GapFilter CJXQDFLR_SucObjIdxGapFilter;            // written in order, and it looks like a known layout
GapFilter CJXQDFLR_CatalogGapFilter;              // between the titles and page numbers of a contents page
GapFilter CJXQDFLR_ListNorm_FOFilter;             // behind a column of numbers or bullets
GapFilter CJXQDFLR_ListItem_FOFilter;             // in a list whose lines are indented
GapFilter CJXQDFLR_MixListGap_LG_FOFilter;        // behind labels that count on from line to line
GapFilter CJXQDFLR_Poem_FOFilter;                 // between the halves of Chinese verse
GapFilter CJXQDFLR_UnderlineGapFilter;            // beside the underlined blanks of a form
GapFilter CJXQDFLR_UnIntersectedGapFilter;        // one block ends above the other
GapTest CJXQDFLR_InterlacedLine_UIGFilter;        // ... and their lines interlace there
GapTest CJXQDFLR_UnIntersectedTLineGapFilter;     // ... and the text reads on
GapFilter CJXQDFLR_IConOrLinkGapFilter;           // between icons and their text
GapTest CJXQDFLR_SucFigureGapFilter;              // between drawings that are one figure
GapFilter CJXQDFLR_FormulaGapFilter;              // inside a formula, or before its number
GapTest CJXQDFLR_BarCode_FOFilter;                // the white stripes of a bar code
GapFilter CJXQDFLR_UnsperateBlockGapFilter;       // in sheet music
GapFilter CJXQDFLR_OptionGapFilter;               // between the options of a question
GapFilter CJXQDFLR_BugleNBTB_FOFilter;            // between a short text and the columns beside and below it
GapFilter CJXQDFLR_GridPriority_FOFilter;         // between texts and the cells or frames of their rows
GapFilter CJXQDFLR_BaseLinePriority_FOFilter;     // the texts on both sides share their baselines

// ---- second/: gaps between bands of lines

GapFilter KeepTextFromListsSideBySide;       // leaves those above and below such lists open
GapFilter CJXQDFLR_TLine_SOFilter;           // inside a line of text
GapFilter CJXQDFLR_Phrase_SOFilter;          // between short phrases that form one row
GapTest CJXQDFLR_NoSenceGap_SOFilter;        // narrower than any blank between lines
GapTest CJXQDFLR_NoSenceDeep_SOFilter;       // between bands with hardly any content
GapFilter CJXQDFLR_Underline_SOFilter;       // above an underline
GapFilter CJXQDFLR_HalfTable_SOFilter;       // between the rules of a table
GapTest CJXQDFLR_DotArtifact_SOFilter;       // crossed by a row of dots, while the lines read on
GapFilter CJXQDFLR_MixWM_SOFilter;           // between single characters that stand in columns
GapTest CJXQDFLR_RotationOfDiffWM_SOFilter;  // text that is turned runs across it
GapFilter CJXQDFLR_LineStat_SOFilter;        // the usual blank between lines or paragraphs
GapFilter CJXQDFLR_StrictFOGap_SOFilter;     // the columns go on
GapFilter CJXQDFLR_GroupFOGap_SOFilter;      // ... if one looks at the bands around too
GapFilter CJXQDFLR_Float_SOFilter;           // text flows past a figure there
GapFilter CJXQDFLR_Cover_SOFilter;           // the columns go on below a figure that covers them
GapFilter CJXQDFLR_EntireCatalog_SOFilter;   // in a table of contents
GapFilter CJXQDFLR_ListSection_SOFilter;     // in a list whose labels stand in a column of their own
GapFilter CJXQDFLR_ParallelStruct_SOFilter;  // between lines that repeat one pattern
GapFilter CJXQDFLR_LongerColumn_SOFilter;    // one column goes on where the others have ended

// Text without any gap between its lines may flow around a picture, too.
void ConfirmFloatsBesideLines(const ColumnContext& context, const CJXQDFLR_RangeList& bands);

}  // namespace layout::ColumnSplit
