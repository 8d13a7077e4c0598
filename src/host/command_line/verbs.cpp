#include "host/command_line/verbs.h"

#include <algorithm>
#include <cstdio>
#include <new>
#include <string>
#include <vector>

namespace host {

namespace {

struct Verb {
  std::string_view name;
  std::string_view usage;  // read by Arguments
  std::string_view purpose;
  void (*run)(const Arguments&);
};

void RunHelp(const Arguments& arguments);

// clang-format off
constexpr Verb kVerbs[] = {
    {"scan", "FILE... [--tsv] [--open] [--max-hits N] [--password-file F]",
     "the pages whose content is turned, and how to turn them; --open opens the document here, not in the module", RunScan},
    {"info", "FILE [--password-file F] [--certificate P12]",
     "the number of pages, their boxes and rotations, as JSON", RunInfo},
    {"objects", "FILE PAGE [--password-file F] [--certificate P12]",
     "the page's objects in drawing order, one line of JSON each", RunObjects},
    {"render", "FILE PAGE SCALE OUT.png [--password-file F] [--certificate P12]",
     "the page on white, as a PNG; scale 1 is 72 dpi", RunRender},
    {"layout", "FILE PAGE[-LAST] [--lite] [--lite-mode N] [--characters] [--after STEP] [--pausing] [--slides] [--fields] [--detections BOXES] "
     "[--why] [--password-file F] [--certificate P12]",
     "the structure tree of each page as JSON: kind, box, text or children; --why first tells which rules decided", RunLayout},
    {"text", "FILE [PAGE] [--password-file F] [--certificate P12]",
     "the text that the page and its fields show, in UTF-8; without PAGE, a form feed after each page", RunText},
    {"fields", "FILE [--nodes] [--password-file F] [--certificate P12]",
     "the form as JSON: each field's name, type, value, options and widgets; of an XFA form also its packets, with "
     "--nodes all that they hold", RunFields},
    {"fill", "FILE VALUES.json OUT.pdf [--password-file F] [--certificate P12]",
     "the form with these values, {\"name\": value} as fields prints them; nothing is printed", RunFill},
    {"play", "FILE EVENTS OUT.pdf [--password-file F] [--certificate P12]",
     "the form as a user leaves it who clicks and types; EVENTS has one event a line, as JSON. Prints what the engine "
     "asks of the application", RunPlay},
    {"help", "[VERB]",
     "what all verbs do, or one of them", RunHelp},
};
// clang-format on

std::string Describe(const Verb& verb) {
  std::string text = "  pdfhost ";
  text.append(verb.name).append(" ").append(verb.usage);
  text.append("\n      ").append(verb.purpose).append("\n");
  return text;
}

const Verb& FindVerb(std::string_view name) {
  const Verb* const verb = std::ranges::find(kVerbs, name, &Verb::name);
  if (verb != std::end(kVerbs)) return *verb;
  throw Failure("unknown verb \"" + std::string(name) + "\"; \"pdfhost help\" lists them");
}

void RunHelp(const Arguments& arguments) {
  std::string text;
  if (!arguments.Operands().empty()) {
    text = Describe(FindVerb(arguments.Operands()[0]));
  } else {
    text = "pdfhost plays the application that loads the page-orientation module.\n\n";
    for (const Verb& verb : kVerbs) text += Describe(verb);
  }
  text +=
      "\nPAGE counts from 1. A password comes from --password-file F or the terminal, never from an "
      "argument.\n";
  std::fputs(text.c_str(), stdout);
}

bool AsksForHelp(std::string_view word) { return word == "-h" || word == "--help"; }

void RunVerb(std::vector<std::string_view> words) {
  if (words.empty()) throw Failure("no verb given; \"pdfhost help\" lists them");
  if (AsksForHelp(words[0])) words[0] = "help";
  if (words.size() == 2 && AsksForHelp(words[1])) words = {"help", words[0]};
  const Verb& verb = FindVerb(words[0]);
  verb.run(Arguments(verb.usage, std::span(words).subspan(1)));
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
    std::fprintf(stderr, "pdfhost: %s\n", failure.what());
  }
  return 1;
}

}  // namespace host
