/*
 * Turns the words of a command line into one call of a verb and an exit status. RunCommandLine
 * copies the words for RunVerb, which rewrites requests for help, looks the verb up in kVerbs and
 * runs it with Arguments built from its usage text. The same table feeds the help, so a verb's
 * syntax, description and function stand in one entry. Failures travel as exceptions up to
 * RunCommandLine, which prints them to standard error and returns 1.
 */
#include "host/command_line/verbs.h"

#include <algorithm>
#include <cstdio>
#include <new>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

namespace host {

namespace {

struct Verb {
  std::string_view name;
  // The help prints this text too, and DescribeOptions takes it apart at the blanks. An option has
  // to be written as "[--name]" or, with a value, as "[--name N]".
  std::string_view usage;  // read by Arguments
  std::string_view purpose;
  void (*run)(const Arguments&);
};

constexpr const char* kVersion = "1.0";

// Declared ahead because kVerbs points to RunHelp, which itself goes through kVerbs.
void RunHelp(const Arguments& arguments);

// clang-format off
constexpr Verb kVerbs[] = {
    {"scan", "FILE... [--tsv] [--open] [--max-hits N] [--password-file F] [--certificate P12]",
     "the pages whose content is turned, and how to turn them", RunScan},
    {"info", "FILE [--password-file F] [--certificate P12]",
     "the number of pages, their boxes and rotations, as JSON", RunInfo},
    {"objects", "FILE PAGE [--password-file F] [--certificate P12]",
     "the page's objects in drawing order, one line of JSON each", RunObjects},
    {"render", "FILE PAGE[-LAST] SCALE OUT.png [--password-file F] [--certificate P12]",
     "the page on white, as a PNG; scale 1 is 72 dpi. Of several pages each has its own file: OUT-1.png, OUT-2.png", RunRender},
    {"layout", "FILE PAGE[-LAST] [--lite] [--lite-mode N] [--characters] [--after STEP] [--pausing] [--slides] [--fields] [--detections BOXES] "
     "[--publisher HOST] [--why] [--password-file F] [--certificate P12]",
     "the structure tree of each page as JSON: kind, box, text or children", RunLayout},
    {"text", "FILE [PAGE[-LAST]] [--password-file F] [--certificate P12]",
     "the text that the pages and their fields show, in UTF-8; of several pages, a form feed after each", RunText},
    {"find", "FILE PHRASE [--match-case] [--whole-words] [--password-file F] [--certificate P12]",
     "where the text of the pages has these words, also across line ends: one line of JSON for each place, with a box for each line it touches", RunFind},
    {"links", "FILE [PAGE[-LAST]] [--password-file F] [--certificate P12]",
     "the web and mail addresses that the pages print, one line of JSON each", RunLinks},
    {"fields", "FILE [--nodes] [--password-file F] [--certificate P12]",
     "the form as JSON: each field's name, type, value, options and widgets; of an XFA form also its packets", RunFields},
    {"fill", "FILE VALUES.json OUT.pdf [--password-file F] [--certificate P12]",
     "the form with these values, {\"name\": value} as fields prints them; nothing is printed", RunFill},
    {"play", "FILE EVENTS OUT.pdf [--password-file F] [--certificate P12]",
     "the form as a user leaves it who clicks and types; EVENTS has one event a line, as JSON. Prints what the engine "
     "asks of the application", RunPlay},
    {"help", "[VERB]",
     "what all verbs do, or one of them with its options", RunHelp},
};

// Of all verbs; no two give one name different meanings.
constexpr std::pair<std::string_view, std::string_view> kOptions[] = {
    {"--tsv", "a line for each page found: its index from 0, a tab, the quarter turns clockwise; with several files the path first"},
    {"--open", "the document is opened here, as an application has it open, and not in the module"},
    {"--max-hits", "ends when N pages are found"},
    {"--lite", "the lite edition of layout recognition"},
    {"--lite-mode", "a shorter run of the lite edition; 1 ends after the watermarks, 2 and 3 after the sections, 4 reads a scan's text layer"},
    {"--characters", "each text with the box and the advance of each character"},
    {"--after", "the tree as it stands after this step; a wrong name lists all steps"},
    {"--pausing", "pauses wherever that is possible, which must change nothing"},
    {"--slides", "looks for several slides on the page, and adds their boxes"},
    {"--fields", "also looks for blanks and boxes to be filled in"},
    {"--detections", "boxes in the place of a detection service; each line of BOXES has a label, left, right, bottom and top"},
    {"--publisher", "the site that a journal's notices name, as in www.journals.example; its marks are told from the text"},
    {"--why", "tells first which rules have decided what"},
    {"--match-case", "capital letters are not the same as small ones"},
    {"--whole-words", "the words are not parts of longer ones"},
    {"--nodes", "all that the packets of an XFA form hold"},
    {"--password-file", "the first line of F is the password, of the file or of its certificate"},
    {"--certificate", "opens a file that is encrypted for this certificate"},
};
// clang-format on

std::string DescribeOptions(const Verb& verb) {
  std::string text;
  std::istringstream words{std::string(verb.usage)};
  for (std::string word, value; words >> word;) {
    // Leaves out operands, also optional ones: "[PAGE[-LAST]]" starts with a bracket but not with
    // "[--".
    if (!word.starts_with("[--")) continue;
    // "[--tsv]" closes its bracket in the same word; "[--max-hits" leaves it open, so the value
    // follows as the next word.
    const bool takes_value = !word.ends_with(']');
    // In "[--tsv]" the bracket is at 6, so 5 characters from 1 on give "--tsv". In "[--max-hits"
    // none is found; npos - 1 is still larger than the word, and substr stops at its end.
    const std::string name = word.substr(1, word.find(']') - 1);
    const auto* const option = std::ranges::find(kOptions, name, [](const auto& each) { return each.first; });
    text += "  " + name;
    // The next word is read only for an option with a value, otherwise the following option would
    // be swallowed. "N]" is cut to "N".
    if (takes_value && words >> value) text += ' ' + value.substr(0, value.find(']'));
    // A name that kOptions lacks is listed with an empty description; the end of the table must
    // not be dereferenced.
    text.append("\n      ").append(option != std::end(kOptions) ? option->second : "").append("\n");
  }
  // The blank line that sets the options apart is added only if there are some; help, for one, has
  // none.
  return text.empty() ? text : '\n' + text;
}

std::string Describe(const Verb& verb) {
  std::string text = "  pdfhost ";
  text.append(verb.name).append(" ").append(verb.usage);
  text.append("\n      ").append(verb.purpose).append("\n");
  return text;
}

// The result refers into the constant table, so it stays valid for the whole run. Names must match
// exactly, and an unknown one throws, so callers need no check.
const Verb& FindVerb(std::string_view name) {
  const Verb* const verb = std::ranges::find(kVerbs, name, &Verb::name);
  if (verb != std::end(kVerbs)) return *verb;
  throw Failure("unknown verb \"" + std::string(name) + "\"; \"pdfhost help\" lists them");
}

void RunHelp(const Arguments& arguments) {
  // The text is gathered first and printed at the end, so an unknown verb throws before anything
  // has reached standard output.
  std::string text;
  if (!arguments.Operands().empty()) {
    const Verb& verb = FindVerb(arguments.Operands()[0]);
    text = Describe(verb) + DescribeOptions(verb);
    if (verb.run == RunPlay) text += DescribeEvents();
  } else {
    text = "pdfhost plays the application that loads the page-orientation module.\n\n";
    for (const Verb& verb : kVerbs) text += Describe(verb);
  }
  text +=
      "\nPAGE counts from 1. OUT may be \"-\", the standard output. A password comes from --password-file F "
      "or the "
      "terminal, never from an argument. fill and play write a new file, in which no signature holds.\n";
  std::fputs(text.c_str(), stdout);
}

bool AsksForHelp(std::string_view word) { return word == "-h" || word == "--help"; }

// Takes its own copy of the words because it rewrites them; the characters still belong to the
// caller.
void RunVerb(std::vector<std::string_view> words) {
  if (words.empty()) throw Failure("no verb given; \"pdfhost help\" lists them");
  if (AsksForHelp(words[0])) words[0] = "help";
  // "scan --help" becomes "help scan". With more words than two, as in "scan a.pdf --help",
  // nothing is rewritten and Arguments gets the option. The line above has to come first: it makes
  // "--help --help" into "help --help", which ends here as "help help".
  if (words.size() == 2 && AsksForHelp(words[1])) words = {"help", words[0]};
  if (words[0] == "--version") {
    std::printf("pdfhost %s\n", kVersion);
  } else {
    const Verb& verb = FindVerb(words[0]);
    // The verb's own name is dropped, so operand 0 is the first word after it. The Arguments
    // object lives until run returns.
    verb.run(Arguments(verb.usage, std::span(words).subspan(1)));
  }
  // Output may still sit in the buffer, where a full disk has not shown yet. Flushing here, and
  // asking for errors of earlier writes, keeps a lost output from ending with status 0.
  if (std::fflush(stdout) != 0 || std::ferror(stdout)) throw Failure("cannot write the output");
}

}  // namespace

int RunCommandLine(std::span<const std::string_view> words) {
  try {
    RunVerb({words.begin(), words.end()});
    return 0;
  } catch (const std::bad_alloc&) {
    std::fputs("pdfhost: out of memory\n", stderr);
  } catch (const std::exception& failure) {
    // The program's name is put in front here, so messages are thrown without it.
    std::fprintf(stderr, "pdfhost: %s\n", failure.what());
  }
  return 1;
}

}  // namespace host
