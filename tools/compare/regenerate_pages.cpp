// Parses pages, writes their content anew and saves the document; see regenerated_pages.py.
// Prints a line for each page: its index, and a hash of its new content or "refused".

#include <cstdio>
#include <functional>

#include "host/command_line/opened_document.h"
#include "host/file_writer.h"
#include "host/own_host.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/writing/content_generator.h"

namespace {

// Goes down into forms within forms. A fingerprint of 0 is the mark, and the owner's content must
// have been parsed before, or there are no objects to visit.
void MarkFormsAsChanged(const CJXQPDF_PageObjects& owner) {
  for (const auto& object : owner.GetObjects()) {
    if (!object->IsForm()) continue;
    object->AsForm()->form->stored_fingerprint = 0;
    MarkFormsAsChanged(*object->AsForm()->form);
  }
}

// Operand 0 is the file to read, operand 1 the file to write, and the rest are pages. They are all
// changed in one document, which is saved once, after the last. A refused page is reported and
// stops neither the others nor the saving.
void Run(const host::Arguments& arguments) {
  const std::vector<std::string>& operands = arguments.Operands();
  const host::OpenedDocument opened(operands[0], arguments);
  CJXQPDF_Document& document = opened.Document();
  for (const std::string& operand : std::span(operands).subspan(2)) {
    CJXQPDF_Page page;
    page.Load(&document, document.GetPage(opened.PageIndex(operand)));
    page.ParseContent();
    if (arguments.Has("--forms")) MarkFormsAsChanged(page);
    if (CJXQPDF_ContentGenerator(&page).GenerateContent()) {
      // Contents is fetched only after generating, so that the hash covers the new content.
      // std::hash may differ between standard libraries: compare only hashes from the same build.
      const CJXQPDF_StreamReader content(page.GetDict()->GetStreamFor("Contents"));
      std::printf("%s %zx\n", operand.c_str(), std::hash<std::string_view>{}(content.GetText()));
    } else {
      std::printf("%s refused\n", operand.c_str());
    }
  }
  if (!host::SaveDocument(document, operands[1])) throw host::Failure("cannot write " + operands[1]);
}

}  // namespace

int main(int argc, char** argv) try {
  host::InstallOwnHost();
  const std::vector<std::string_view> words(argv + 1, argv + argc);
  Run(host::Arguments("FILE OUT.pdf PAGE... [--forms] [--password-file F]", words));
} catch (const std::exception& failure) {
  std::fprintf(stderr, "regenerate_pages: %s\n", failure.what());
  return 1;
}
