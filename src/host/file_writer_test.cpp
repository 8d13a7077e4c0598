/*
 * Builds small PDFs, saves them with SaveDocument or WriteDocument and reads the results back. The
 * project's own reader checks values, and the qpdf program, which must be installed, serves as an
 * independent judge of structure and encryption. Some tests change or damage the source after it
 * was opened, to see that saving then fails with the right reason and leaves no file behind.
 */
#include "host/file_writer.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <functional>

#include "base/file_stream.h"
#include "base/memory_stream.h"
#include "pdf/api/annotation_handle.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/writing/replaced_content.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// The first object is named by nothing and must vanish on saving. The scale is 1/2048, which a
// float holds exactly, so digits lost in writing show up in the comparison. The three pictures
// matter to the encryption test, where their numbers become unwritten.
std::string SampleFile() {
  test::PdfBuilder pdf;
  pdf.Add("(nobody names this)");
  std::string pictures;
  for (const char* const name : {"/A ", "/B ", "/C "}) pictures += name + pdf.AddStream("/Subtype/Image", "");
  pdf.AddPage("% the content",
              "/Resources<</XObject<<" + pictures + ">>>>/Title(the title)/Scale 0.00048828125");
  pdf.AddToCatalog("/Metadata " + pdf.AddStream("/Type/Metadata/Subtype/XML", "<metadata/>"));
  return pdf.Build();
}

TEST(FileWriter, WritesLiveObjectsAndEditsOverTheOpenFile) {
  const test::ScratchFolder folder;
  const std::string path = folder.Path("file.pdf");
  test::WriteFile(path, SampleFile());
  CJXQPDF_Parser parser;
  ASSERT_EQ(parser.StartParse(CreateFileReadFromPath(path)), pdf::ParseStatus::Success);
  CJXQPDF_Document& document = *parser.GetDocument();
  document.GetPage(0)->GetOrCreateDictFor("Added", &document)->SetIntegerFor("Value", 7);

  // The target is the file that the parser still reads from, so streams are copied out of it while
  // its replacement is being written.
  ASSERT_TRUE(host::SaveDocument(document, path));
  EXPECT_EQ(test::RunCommand("qpdf --check " + path).status, 0);
  EXPECT_THAT(test::ReadFile(path), Not(HasSubstr("nobody")));
  const test::TestDocument saved(test::ReadFile(path));
  const CJXQPDF_Dictionary& page = *saved->GetPage(0);
  EXPECT_EQ(page.GetDictFor("Added")->GetIntegerFor("Value"), 7);
  EXPECT_EQ(page.GetNumberFor("Scale"), 0.00048828125f);
  EXPECT_EQ(CJXQPDF_StreamReader(page.GetStreamFor("Contents")).GetText(), "% the content");
}

TEST(FileWriter, DamagedPageContentIsSavedAsFarAsItCanBeRead) {
  std::string text;
  // Squares keep the text from being too regular, so the packed data are long enough to be damaged
  // in the middle.
  for (int i = 0; i < 2000; ++i) text += std::to_string(i * i) + " w ";
  const base::Bytes packed = FlateEncode(base::AsBytes(text));
  std::string damaged(packed.begin(), packed.end());
  // Overwrites 40 bytes without changing the length, so only the Flate data are broken and not the
  // file around them.
  damaged.replace(damaged.size() / 2, 40, 40, '\xFF');
  test::PdfBuilder pdf;
  const std::string content = pdf.AddStream("/Filter/FlateDecode", damaged);
  pdf.AddPage("", "/Contents " + content);
  test::TestDocument document(pdf.Build());
  // What the reader gets out of the damaged data is the measure: the saved content must give
  // exactly this.
  const std::string readable(CJXQPDF_StreamReader(document->GetPage(0)->GetStreamFor("Contents")).GetText());
  ASSERT_FALSE(readable.empty());

  const test::ScratchFolder folder;
  const std::string path = folder.Path("saved.pdf");
  ASSERT_TRUE(host::SaveDocument(*document, path));
  // Counts the lines in which qpdf complains about inflating. The output is compared, not the
  // status, since grep fails when it finds nothing.
  EXPECT_EQ(test::RunCommand("qpdf --check " + path + " 2>&1 | grep -c inflate").output, "0\n");
  const test::TestDocument saved(test::ReadFile(path));
  EXPECT_EQ(CJXQPDF_StreamReader(saved->GetPage(0)->GetStreamFor("Contents")).GetText(), readable);
}

TEST(FileWriter, ObjectsThatWerePackedArePackedAgain) {
  // More than two full object streams of 200, so full ones and a last partial one are both
  // written.
  constexpr int kObjects = 450;
  test::PdfBuilder pdf;
  std::string references;
  for (int i = 0; i < kObjects; ++i)
    references += pdf.Add("<</Kind/Chapter/Number " + std::to_string(i) + ">>") + " ";
  pdf.AddPage("% the content", "");
  pdf.AddToCatalog("/Chapters[" + references + "]");
  const test::ScratchFolder folder;
  const std::string plain = folder.Path("plain.pdf"), path = folder.Path("packed.pdf");
  test::WriteFile(plain, pdf.Build());
  // The writer packs only if the opened file had object streams, so qpdf makes such a file first.
  ASSERT_EQ(test::RunCommand("qpdf --object-streams=generate " + plain + " " + path).status, 0);
  const size_t size = test::ReadFile(path).size();

  // Each round opens the result of the one before and marks one more chapter with -1. In the third
  // round, chapters 0 and 1 must already have the mark and the others their own numbers.
  for (int saved = 0; saved < 3; ++saved) {
    SCOPED_TRACE(saved);
    const test::TestDocument document(test::ReadFile(path));
    const CJXQPDF_Array* const chapters = document->GetRoot()->GetArrayFor("Chapters");
    for (int i = 0; i < kObjects; ++i)
      ASSERT_EQ(chapters->GetDictAt(i)->GetIntegerFor("Number"), i < saved ? -1 : i);
    chapters->GetDictAt(saved)->SetIntegerFor("Number", -1);
    ASSERT_TRUE(host::SaveDocument(*document, path));
    EXPECT_EQ(test::RunCommand("qpdf --check " + path).status, 0);
    // Compared with the size before the first save, so growth from round to round adds up and
    // shows. Objects written without packing would exceed the margin of a fifth.
    EXPECT_LT(test::ReadFile(path).size(), size + size / 5);
  }
}

// Such as those that a file has lost with its end.
TEST(FileWriter, NumbersOfMissingObjectsAreNotGivenAgain) {
  // Objects 1 to 3 are live, and the catalog names 8 in vain, so the new table must reach to 8.
  // Object 4 is reached by nothing, so it is left out together with its reference to 9.
  const test::TestDocument document(
      "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R/Missing 8 0 R>>endobj\n"
      "2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj\n3 0 obj<</Type/Page/Parent 2 0 R>>endobj\n"
      "4 0 obj[9 0 R]endobj\n");
  CJXQ_MemoryStream output;
  ASSERT_TRUE(host::WriteDocument(*document, output));
  const test::TestDocument saved(base::AsText(output.GetBuffer()));
  // A new object with the number 8 would suddenly become the target of Missing.
  EXPECT_GT(saved->AddIndirectObject(NewPdfNull())->GetObjNum(), 8U);
}

TEST(FileWriter, UsageRightsWhoseSignatureBreaksAreLeftOut) {
  test::PdfBuilder pdf;
  pdf.AddPage("");
  pdf.AddToCatalog("/Perms<</DocMDP<</Type/Sig>>/UR3<</Type/Sig>>>>");
  const test::TestDocument document(pdf.Build());
  CJXQ_MemoryStream output;
  ASSERT_TRUE(host::WriteDocument(*document, output));
  const test::TestDocument saved(base::AsText(output.GetBuffer()));
  const CJXQPDF_Dictionary& permissions = *saved->GetRoot()->GetDictFor("Perms");
  // Both entries are signatures of the same form, so this shows that the choice goes by the key.
  EXPECT_TRUE(permissions.KeyExist("DocMDP"));
  EXPECT_FALSE(permissions.KeyExist("UR3"));
}

TEST(FileWriter, AttachedFilesGoWithTheirAnnotation) {
  test::PdfBuilder pdf;
  const std::string file = pdf.AddStream("", "secret");
  const std::string note =
      pdf.Add("<</Subtype/FileAttachment/Rect[0 0 9 9]/Popup 5 0 R/FS<</EF<</F " + file + ">>>>>>");
  const std::string popup = pdf.Add("<</Subtype/Popup/Rect[20 0 90 90]/Parent " + note + ">>");
  // The annotation names its popup before that exists, so the number has to be guessed right.
  ASSERT_EQ(popup, "5 0 R");
  pdf.AddPage("", "/Annots[" + note + " " + popup + "]");
  test::WrappedDocument document(pdf.Build());
  const std::string saved = document.folder.Path("saved.pdf");
  // The attachment has no filter, so its text can be found in the bytes of the saved file.
  const auto holds_file = [&] {
    EXPECT_TRUE(host::SaveDocument(*document.GetDocument(), saved));
    return test::ReadFile(saved).find("secret") != std::string::npos;
  };
  const pdf::PagePtr page = document.GetPage(0);
  document.PinPage(page);
  CVQZ_PDFAnnotHandle annotation = page->GetAnnot(0);
  EXPECT_TRUE(annotation.Detach());
  // The popup is still on the page, and its Parent leads to the detached annotation. The file is
  // gone only because the walk stops there.
  EXPECT_FALSE(holds_file());
  annotation.Insert(page);
  // Each save decides anew, so the attachment returns with its annotation.
  EXPECT_TRUE(holds_file());
}

TEST(FileWriter, LeavesNoFileWhenAStreamCannotBeRead) {
  const test::ScratchFolder folder;
  test::TestDocument document;
  const auto source = std::make_shared<CJXQ_MemoryStream>("data");
  CJXQPDF_Stream* stream = document.Add(NewPdfStream());
  stream->InitStreamFromFile(source);
  document->GetRoot()->SetReferenceFor("Metadata", document.get(), stream->GetObjNum());
  // Takes the data away from under the stream, so the failure comes when the writer copies them,
  // with the output already begun.
  source->DetachBuffer();

  EXPECT_FALSE(host::SaveDocument(*document, folder.Path("out.pdf")));
  // Not even a temporary file may remain.
  EXPECT_TRUE(std::filesystem::is_empty(folder.Path("")));
}

TEST(FileWriter, RefusesWhatItsSourceNoLongerGives) {
  const test::ScratchFolder folder;
  const std::string path = folder.Path("file.pdf"), out = folder.Path("out.pdf");
  // One change makes the file shorter, the other keeps its length and replaces every byte, so a
  // check of the size alone would miss it.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"shortened", [&] { std::filesystem::resize_file(path, 300); }},
      {"overwritten", [&] { test::WriteFile(path, std::string(SampleFile().size(), 'x')); }},
  };
  for (const auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    test::WriteFile(path, SampleFile());
    // Sets a time far from now. Otherwise the file could be written, opened and changed within one
    // tick of the clock, and its time would look the same.
    std::filesystem::last_write_time(path, std::filesystem::file_time_type());
    CJXQPDF_Parser parser;
    ASSERT_EQ(parser.StartParse(CreateFileReadFromPath(path)), pdf::ParseStatus::Success);
    change();
    EXPECT_THAT(host::SaveDocument(*parser.GetDocument(), out).why_not, HasSubstr("has changed"));
    EXPECT_FALSE(std::filesystem::exists(out));
  }
}

// So many objects come from so few bytes that the reader refuses the last ones.
TEST(FileWriter, RefusesToLeaveOutObjectsBeyondTheLimits) {
  // Nine strings of 4 MiB make 36 MiB in one object stream, which packs to very little since each
  // is one repeated letter.
  constexpr int kObjects = 9, kObjectSize = 4 << 20;
  std::string numbers, objects;
  for (int i = 0; i < kObjects; ++i) {
    // Pairs of number and offset, the form of an object stream's index; its length becomes First
    // below.
    numbers += std::to_string(10 + i) + " " + std::to_string(objects.size()) + " ";
    objects += "(" + std::string(kObjectSize, 'x') + ")\n";
  }
  const base::Bytes packed = FlateEncode(base::AsBytes(numbers + objects));
  std::string file = "%PDF-1.7\n1 0 obj<</Type/Catalog/Pages 2 0 R/Far[";
  for (int i = 0; i < kObjects; ++i) file += std::to_string(10 + i) + " 0 R ";
  file +=
      "]>>endobj\n2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj\n3 0 obj<</Type/Page/Parent 2 0 "
      "R>>endobj\n";
  file += "4 0 obj<</Type/ObjStm/Filter/FlateDecode/N " + std::to_string(kObjects) + "/First " +
          std::to_string(numbers.size()) + "/Length " + std::to_string(packed.size()) + ">>stream\n";
  file += std::string(base::AsText(packed)) + "\nendstream endobj\ntrailer<</Root 1 0 R>>";
  const test::TestDocument document(file);
  CJXQ_MemoryStream output;
  EXPECT_THAT(host::WriteDocument(*document, output).why_not, HasSubstr("too much work or memory"));
}

TEST(FileWriter, AnEncryptedFileIsReadAndStaysEncrypted) {
  const test::ScratchFolder folder;
  const std::string plain = folder.Path("plain.pdf"), in = folder.Path("in.pdf"),
                    out = folder.Path("out.pdf");
  test::WriteFile(plain, SampleFile());
  // Covers the key lengths 40, 128 and 256, with and without AES at 128, with metadata left in
  // clear once, and with object streams in two of the runs.
  for (const std::string options :
       {"40 --", "128 --use-aes=n -- --object-streams=generate", "128 --use-aes=y --cleartext-metadata --",
        "256 -- --object-streams=generate"}) {
    SCOPED_TRACE(options);
    // Streams are left uncompressed, so that the search for plain text further down is not misled
    // by Flate.
    ASSERT_EQ(test::RunCommand("qpdf --allow-weak-crypto --compress-streams=n --encrypt user owner " +
                               options + " " + plain + " " + in)
                  .status,
              0);
    std::string damaged = test::ReadFile(in);
    // Without the pointer to the table, the reader has to find the objects by itself.
    damaged.resize(damaged.rfind("startxref"));
    const test::TestDocument document(damaged, "user");
    // Only the user password is known here, yet the owner's must open the saved file below.
    EXPECT_FALSE(document->IsOwner());

    // The numbers of pictures that are no longer shown are not given to what the trailer names.
    document->GetService<pdf::ReplacedContent>().AddResources(*document,
                                                              document->GetPage(0)->GetDictFor("Resources"));
    ASSERT_TRUE(host::SaveDocument(*document, out));
    // Part of both the content and the title, so finding it would mean that one was written
    // unencrypted. The metadata are not searched for, since one run leaves them in clear.
    EXPECT_THAT(test::ReadFile(out), Not(HasSubstr("the ")));
    const test::CommandResult read_back =
        test::RunCommand("qpdf --password=owner --decrypt --qdf " + out + " -");
    EXPECT_EQ(read_back.status, 0);
    for (const char* text : {"% the content", "(the title)", "<metadata/>"}) {
      EXPECT_THAT(read_back.output, HasSubstr(text));
    }
    // Encryption works on copies, so the open document must still have its plain strings and data
    // after the save.
    EXPECT_EQ(document->GetPage(0)->GetConstStringFor("Title"), "the title");
    EXPECT_EQ(CJXQPDF_StreamReader(document->GetRoot()->GetStreamFor("Metadata")).GetText(), "<metadata/>");
  }
}

}  // namespace
