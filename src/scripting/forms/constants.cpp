// Names for what fields can be told, and texts that forms of old look up.

#include "scripting/forms/classes.h"

namespace scripting {
namespace {

// Scripts write the short name and get the word: `border.b` is "beveled". Code that takes the
// value has to know these exact words.
constexpr ClassMember kBorderMembers[] = {Constant("s", u"solid"), Constant("b", u"beveled"),
                                          Constant("d", u"dashed"), Constant("i", u"inset"),
                                          Constant("u", u"underline")};
// Numbers and not words, unlike the borders above. Scripts can also write the bare number, so
// renumbering would change what existing forms mean.
constexpr ClassMember kDisplayMembers[] = {Constant("visible", 0), Constant("hidden", 1),
                                           Constant("noPrint", 2), Constant("noView", 3)};
// Short names for the fourteen standard PDF fonts: Times, Helvetica and Courier in four faces
// each, then Symbol and ZapfDingbats. The values are PostScript names, which is why the slanted
// faces are "Italic" for Times but "Oblique" for the other two families.
constexpr ClassMember kFontMembers[] = {Constant("Times", u"Times-Roman"),
                                        Constant("TimesB", u"Times-Bold"),
                                        Constant("TimesI", u"Times-Italic"),
                                        Constant("TimesBI", u"Times-BoldItalic"),
                                        Constant("Helv", u"Helvetica"),
                                        Constant("HelvB", u"Helvetica-Bold"),
                                        Constant("HelvI", u"Helvetica-Oblique"),
                                        Constant("HelvBI", u"Helvetica-BoldOblique"),
                                        Constant("Cour", u"Courier"),
                                        Constant("CourB", u"Courier-Bold"),
                                        Constant("CourI", u"Courier-Oblique"),
                                        Constant("CourBI", u"Courier-BoldOblique"),
                                        Constant("Symbol", u"Symbol"),
                                        Constant("ZapfD", u"ZapfDingbats")};
// Letters have a meaning within their own object only: `i` is "invert" here and "inset" for
// borders.
constexpr ClassMember kHighlightMembers[] = {Constant("n", u"none"), Constant("i", u"invert"),
                                             Constant("p", u"push"), Constant("o", u"outline")};
// Values 2 and 3 differ in whether icon or text comes first, and so do 4 and 5.
constexpr ClassMember kPositionMembers[] = {
    Constant("textOnly", 0),  Constant("iconOnly", 1),  Constant("iconTextV", 2), Constant("textIconV", 3),
    Constant("iconTextH", 4), Constant("textIconH", 5), Constant("overlay", 6)};
constexpr ClassMember kScaleHowMembers[] = {Constant("proportional", 0), Constant("anamorphic", 1)};
constexpr ClassMember kScaleWhenMembers[] = {Constant("always", 0), Constant("never", 1),
                                             Constant("tooBig", 2), Constant("tooSmall", 3)};
constexpr ClassMember kStyleMembers[] = {Constant("ch", u"check"),   Constant("cr", u"cross"),
                                         Constant("di", u"diamond"), Constant("ci", u"circle"),
                                         Constant("st", u"star"),    Constant("sq", u"square")};
// The values do not always resemble their names: `none` gives "NoVary", and `fitV` gives
// "FitVisibleWidth".
constexpr ClassMember kZoomMembers[] = {Constant("none", u"NoVary"),          Constant("fitP", u"FitPage"),
                                        Constant("fitW", u"FitWidth"),        Constant("fitH", u"FitHeight"),
                                        Constant("fitV", u"FitVisibleWidth"), Constant("pref", u"Preferred"),
                                        Constant("refW", u"ReflowWidth")};

// ---- Texts and patterns ----

// Regular expressions, for text that is being typed ("ENTRY") and for whole values ("COMMIT").
constexpr const char16_t* kNumberEntryDot[] = {uR"([+-]?\d*\.?\d*)"};
// One pattern for each shape: "12" or "12.5", then ".5", then "12.". At least one digit is
// required, whereas the entry pattern also takes an empty text or a lone sign, since typing has to
// start somewhere. None of these patterns has anchors, so whoever uses them must ask for a match
// of the whole text.
constexpr const char16_t* kNumberCommitDot[] = {uR"([+-]?\d+(\.\d+)?)", uR"([+-]?\.\d+)", uR"([+-]?\d+\.)"};
constexpr const char16_t* kNumberEntryComma[] = {uR"([+-]?\d*,?\d*)"};
// Takes a dot as well as a comma, so both "1,5" and "1.5" match as whole values. The entry pattern
// above takes the comma only.
constexpr const char16_t* kNumberCommitComma[] = {uR"([+-]?\d+([.,]\d+)?)", uR"([+-]?[.,]\d+)",
                                                  uR"([+-]?\d+[.,])"};
// Zero to five digits, so that each step on the way to a full code matches; the commit pattern
// wants exactly five.
constexpr const char16_t* kZipEntry[] = {uR"(\d{0,5})"};
constexpr const char16_t* kZipCommit[] = {uR"(\d{5})"};
// Each part may be incomplete, as in "12345-6". The separator is optional and can be a dot, a
// hyphen or a space.
constexpr const char16_t* kZip4Entry[] = {uR"(\d{0,5}(\.|[- ])?\d{0,4})"};
// Nine digits in full, with or without the separator: "12345-6789" and "123456789" both match.
constexpr const char16_t* kZip4Commit[] = {uR"(\d{5}(\.|[- ])?\d{4})"};
// Several patterns are needed because a number may be half typed: "(555" has no closing
// parenthesis yet, and "555) 12" has lost its opening one. The last pattern covers numbers that
// begin with 011, after which digits, dots, hyphens and spaces may follow in any order and number.
constexpr const char16_t* kPhoneEntry[] = {
    uR"(\d{0,3}(\.|[- ])?\d{0,3}(\.|[- ])?\d{0,4})",     uR"(\(\d{0,3})",
    uR"(\(\d{0,3}\)(\.|[- ])?\d{0,3}(\.|[- ])?\d{0,4})", uR"(\(\d{0,3}(\.|[- ])?\d{0,3}(\.|[- ])?\d{0,4})",
    uR"(\d{0,3}\)(\.|[- ])?\d{0,3}(\.|[- ])?\d{0,4})",   uR"(011(\.|[- \d])*)"};
// Parentheses must now come in pairs. The patterns take seven digits as in "555-1234", ten as in
// "555-123-4567", and "(555) 123-4567". The 011 pattern is as loose as during entry, so "011"
// alone matches too.
constexpr const char16_t* kPhoneCommit[] = {
    uR"(\d{3}(\.|[- ])?\d{4})", uR"(\d{3}(\.|[- ])?\d{3}(\.|[- ])?\d{4})",
    uR"(\(\d{3}\)(\.|[- ])?\d{3}(\.|[- ])?\d{4})", uR"(011(\.|[- \d])*)"};
// Groups of up to three, two and four digits with optional separators; the commit pattern below
// wants each group complete.
constexpr const char16_t* kSsnEntry[] = {uR"(\d{0,3}(\.|[- ])?\d{0,2}(\.|[- ])?\d{0,4})"};
constexpr const char16_t* kSsnCommit[] = {uR"(\d{3}(\.|[- ])?\d{2}(\.|[- ])?\d{4})"};

// Plain texts are single constants, while the patterns are given as lists through `.texts`, even
// where there is just one, so scripts can treat all of them alike. The month text pairs each name
// with its number in brackets and lists long and short forms; "Sept" and "Sep" both lead to 9, and
// "May" appears once because its two forms are the same.
constexpr ClassMember kTextMembers[] = {
    Constant("IDS_GREATER_THAN", u"Invalid value: must be greater than or equal to % s."),
    Constant("IDS_GT_AND_LT",
             u"Invalid value: must be greater than or equal to % s and less than or equal to % s."),
    Constant("IDS_LESS_THAN", u"Invalid value: must be less than or equal to % s."),
    Constant("IDS_INVALID_MONTH", u"**Invalid**"),
    Constant("IDS_INVALID_DATE", u"Invalid date / time: please ensure that the date / time exists.Field"),
    Constant("IDS_INVALID_VALUE", u"The value entered does not match the format of the field"),
    Constant("IDS_AM", u"am"),
    Constant("IDS_PM", u"pm"),
    Constant(
        "IDS_MONTH_INFO",
        u"January[1] February[2] March[3] April[4] May[5] June[6] July[7] August[8] September[9] October[10] "
        u"November[11] December[12] Sept[9] Jan[1] Feb[2] Mar[3] Apr[4] Jun[6] Jul[7] Aug[8] Sep[9] Oct[10] "
        u"Nov[11] Dec[12]"),
    Constant("IDS_STARTUP_CONSOLE_MSG", u"** ^ _ ^ **"),
    {.name = "RE_NUMBER_ENTRY_DOT_SEP", .texts = kNumberEntryDot},
    {.name = "RE_NUMBER_COMMIT_DOT_SEP", .texts = kNumberCommitDot},
    {.name = "RE_NUMBER_ENTRY_COMMA_SEP", .texts = kNumberEntryComma},
    {.name = "RE_NUMBER_COMMIT_COMMA_SEP", .texts = kNumberCommitComma},
    {.name = "RE_ZIP_ENTRY", .texts = kZipEntry},
    {.name = "RE_ZIP_COMMIT", .texts = kZipCommit},
    {.name = "RE_ZIP4_ENTRY", .texts = kZip4Entry},
    {.name = "RE_ZIP4_COMMIT", .texts = kZip4Commit},
    {.name = "RE_PHONE_ENTRY", .texts = kPhoneEntry},
    {.name = "RE_PHONE_COMMIT", .texts = kPhoneCommit},
    {.name = "RE_SSN_ENTRY", .texts = kSsnEntry},
    {.name = "RE_SSN_COMMIT", .texts = kSsnCommit},
};

}  // namespace

// These tables need no `create`, since constants do not depend on an instance. The `.name` is what
// scripts write, so it must stay as it is even where the C++ name differs, as with `zoomtype`.
const NativeClass kBorderClass = {.name = "border", .members = kBorderMembers};
const NativeClass kDisplayClass = {.name = "display", .members = kDisplayMembers};
const NativeClass kFontClass = {.name = "font", .members = kFontMembers};
const NativeClass kHighlightClass = {.name = "highlight", .members = kHighlightMembers};
const NativeClass kPositionClass = {.name = "position", .members = kPositionMembers};
const NativeClass kScaleHowClass = {.name = "scaleHow", .members = kScaleHowMembers};
const NativeClass kScaleWhenClass = {.name = "scaleWhen", .members = kScaleWhenMembers};
const NativeClass kStyleClass = {.name = "style", .members = kStyleMembers};
const NativeClass kZoomTypeClass = {.name = "zoomtype", .members = kZoomMembers};
// The explicit kind sets this table apart from the nine above, which keep the default.
const NativeClass kTextConstants = {.name = "texts", .kind = ObjectKind::Functions, .members = kTextMembers};

}  // namespace scripting
