#pragma once

// A line that may be a heading, and the page around it, for the rules that find headings without a model.

#include <string_view>

#include "layout/framework/characters/character_sets.h"
#include "layout/processors/detected_headings/heading_candidate.h"

namespace layout::plain_headings {

struct PlainHeadingPage {
  const CJXQDFLR_StructureElement& root;
  const HeadingCandidates& candidates;
  float text_size;  // half of the characters are no larger
  // Bold lines that stand apart, each over text that is not bold.
  std::vector<const HeadingCandidate*> lone_lines = {};
};

struct PlainLine {
  HeadingCandidate& line;
  const HeadingCandidate *above, *next;  // in reading order; null at the ends of the page
  const PlainHeadingPage& page;
  bool may_be_part_of_heading = false;  // by itself, wherever it stands
  bool may_be_heading = false;          // or its beginning
  bool may_be_author = false;           // above the first running text of the document
};

// Asks the rules, which tell an observer which of them decided.
bool MayBePartOfHeading(const PlainLine& place);
bool MayBePlainHeading(const PlainLine& place);
bool IsLoneLine(const PlainLine& place);
bool IsPlainHeading(const PlainLine& place);
bool IsLikePlainHeadings(const PlainLine& place);
// "of the Society of Foxbury" below "Rules for the Use of the Boats". It may begin with a small letter.
bool IsFurtherLineOfHeading(const PlainLine& place);
// What looks like a heading, but is other text when all headings of the page are known.
bool IsOtherText(const PlainLine& place);

// ---- Where lines stand

bool IsMuchLarger(float size, float text_size);
bool LookAlike(const HeadingCandidate& a, const HeadingCandidate& b);
bool IsNextLine(const HeadingCandidate& above, const HeadingCandidate& line);
// Whether two lines that look alike follow each other, as those of an address do.
bool AreClose(const HeadingCandidate& above, const HeadingCandidate& line);
bool IsCentred(const HeadingCandidate& line);
bool AreAligned(const HeadingCandidate& a, const HeadingCandidate& b);
// Lines that look alike and read on from one to the next, on the same middle or side.
struct TitleLines {
  const HeadingCandidate *first, *last;
  const HeadingCandidate* below;  // null at the end of the page
  int count;

  bool AreSeveral() const { return count > 1 && count <= 4; }  // more are a text
};
TitleLines FindTitleLines(const PlainLine& place);
bool HasWideGaps(const HeadingCandidate& line);
// Whether no text like it stands beside the line, as the heads of other columns do.
bool IsAloneOnItsBand(const HeadingCandidate& line, const HeadingCandidates& candidates);
bool IsCloselyOver(const HeadingCandidate& line, const HeadingCandidate& next);
bool IsOfParagraph(const CJXQDFLR_StructureElement& element);
// Running text has many lines, long ones, or ends as a sentence does. Addresses, signatures and what stands
// below the names of authors have a few short or centred lines.
bool IsBodyText(const HeadingCandidate& line, const HeadingCandidates& candidates);

struct TablesBelow {
  bool has_any = false;
  // One that begins closely below where the line does, or is centred there, in type no larger.
  const CJXQDFLR_StructureElement* close = nullptr;
};
TablesBelow FindTablesBelow(const PlainLine& place);
// "Name Age Town", where each column of the row below begins under a word of its own.
bool HeadsColumns(const HeadingCandidate& line, const CJXQDFLR_StructureElement& row);

// ---- What lines say

constexpr CharSet kColons = U":\uFF1A";

bool IsLetter(char16_t c);
bool BeginsSmall(std::u16string_view text);
bool IsCaptionText(std::u16string_view text);          // "Table 3: Results"
bool IsFormula(std::u16string_view text);              // but not words with a date, a few hyphens or brackets
bool IsMostlyNumber(std::u16string_view text);         // a telephone number, or an account
bool HasLongNumber(std::u16string_view text);          // a postcode or a telephone number
bool IsStreet(std::u16string_view text);               // "High Street 12", "Station Rd. 5"
bool IsInCapitals(std::u16string_view text);           // "II. RESULTS", also in small capitals
bool IsNumberedSection(const HeadingCandidate& line);  // "2.1 Title", but neither a time nor a date
bool HoldsInternetAddress(const HeadingCandidate& line);  // "Mail: anna@example.org", "More at example.org"
bool IsInBrackets(std::u16string_view text);              // "(amount in words)", as below a line to fill in
bool BeginsAbstract(std::u16string_view text);            // "Abstract", "Abstract. The boats"
// These take words with blanks between them.
bool GoesOnIn(std::u16string_view text, std::u16string_view next);  // "NOTICE" and "OF THE MEETING"
bool MayBeNames(std::u16string_view text);  // "Anna Miller and Robert Fox", but also "Terms and Conditions"
bool IsListOfNames(std::u16string_view text);  // "Anna Miller, Robert Fox and Peggy Hall"

}  // namespace layout::plain_headings
