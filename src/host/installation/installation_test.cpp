/*
 * Installs the build into a scratch folder, builds the example programs against that installation,
 * and runs them and the installed pdfhost on small PDF files made here. Both tests go the same
 * way: write a document, install and build, stop if that failed, then compare what the commands
 * print. Files that one command leaves behind are used by later ones, so the order of the steps
 * matters.
 */
#include <gtest/gtest.h>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

TEST(Installation, GivesAnotherProgramAllThatItNeeds) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "the other program would need the sanitizer";
#endif
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  pdf.AddPage("BT /F 9 Tf 20 100 Td (Some text that runs level on its page) Tj ET",
              "/Rotate 90/Resources<</Font<</F<</Subtype/Type1/BaseFont/Courier>>>>>>");
  test::WriteFile(folder.Path("turned.pdf"), pdf.Build());
  // Error messages go into the same output as results, so both can be compared. Relative paths
  // work because each command starts in the scratch folder.
  const auto run = [&](const std::string& command) {
    return test::RunCommand("exec 2>&1; cd " + folder.Path("") + " && " + command);
  };

  const test::CommandResult built =
      run("cmake --install " + test::BuiltFile("..") + " --prefix prefix && cmake -S " +
          (test::SourceRoot() / "examples").string() +
          " -B example -G Ninja -DCMAKE_PREFIX_PATH=$PWD/prefix && "
          "cmake --build example");
  ASSERT_EQ(built.status, 0) << built.output;
  // The page is shown turned by 90° clockwise, so its level text needs another 270° to stand
  // upright: 90 + 270 = 360.
  EXPECT_EQ(run("example/turned_pages turned.pdf").output, "page 1: turn 270° clockwise\n");
  // The byte E9 alone is no valid UTF-8, so this fails if a file name is converted on its way
  // instead of being passed on as bytes. The commands below use the new name.
  EXPECT_EQ(run("mv turned.pdf caf\xE9.pdf; example/turned_pages caf\xE9.pdf").output,
            "page 1: turn 270° clockwise\n");
  EXPECT_EQ(run("example/turned_pages missing.pdf").output, "missing.pdf: cannot be opened\n");

  run("qpdf --encrypt secret owner 256 -- caf\xE9.pdf locked.pdf");
  EXPECT_EQ(run("echo secret | example/turned_pages locked.pdf").output, "password: page 1 needs turning\n");
  EXPECT_EQ(run("echo wrong | example/turned_pages locked.pdf").output,
            "password: locked.pdf: wrong password\n");
  // Makes a key with a self-signed certificate, packs both into reader.p12 and encrypts 24 bytes
  // for that certificate, taken from the log of these very steps. The hex dump can go between the
  // angle brackets of a PDF string, where white space is skipped.
  const std::string envelope =
      run("(openssl req -x509 -newkey rsa:1024 -nodes -keyout key -subj /CN=reader -out reader.pem &&"
          " openssl pkcs12 -export -inkey key -in reader.pem -passout pass:secret -out reader.p12) 2>log &&"
          " head -c 24 log | openssl smime -encrypt -binary -outform DER -aes256 reader.pem | od -An -v -tx1")
          .output;
  test::PdfBuilder sealed;
  sealed.AddPage("");
  sealed.AddToTrailer(
      "/Encrypt<</Filter/Adobe.PubSec/V 4/StmF/DefaultCryptFilter/CF<</DefaultCryptFilter<<"
      "/CFM/AESV2/Recipients[<" +
      envelope + ">]>>>>>>");
  test::WriteFile(folder.Path("sealed.pdf"), sealed.Build());
  // Only the prompt is printed: the file has opened, and its empty page needs no turning.
  EXPECT_EQ(run("echo secret | example/turned_pages sealed.pdf reader.p12").output, "password: ");
  EXPECT_EQ(run("echo wrong | example/turned_pages sealed.pdf reader.p12").output,
            "password: sealed.pdf: the certificate does not open it, or the certificate's password is "
            "wrong\n");
  for (const std::string verb : {"scan", "info"}) {
    // The log serves as a password file with a wrong password, so even the right certificate fails
    // below.
    const std::string open = "prefix/bin/pdfhost " + verb + " sealed.pdf --password-file log --certificate ";
    EXPECT_EQ(run(open + "missing.p12").output,
              "pdfhost: missing.p12: cannot be opened: No such file or directory\n");
    EXPECT_EQ(
        run(open + "reader.p12").output,
        "pdfhost: sealed.pdf: the certificate does not open it, or the certificate's password is wrong\n");
  }

  // The same turn the other way round: 270° clockwise is 90° counter-clockwise.
  EXPECT_EQ(run("prefix/bin/pdfhost scan caf\xE9.pdf").output,
            "page 1: turn 90° counter-clockwise\n1 page needs turning\n");
}

TEST(Installation, LetsAnotherProgramCallTheEngine) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "the other program would need the sanitizer";
#endif
  const test::ScratchFolder folder;
  // The red area reaches from y = 10 to 30, counted from the bottom. The tour counts from the top
  // of the page, which is 200 points high: 200 - 30 = 170 and 200 - 10 = 190.
  std::string content = "1 0 0 rg 150 10 30 20 re f BT /M 10 Tf 20 40 Td (below the table) Tj ET ";
  // Three level and three upright lines make a grid of two rows and two columns.
  for (const std::string line : {"20 100 m 180 100", "20 130 m 180 130", "20 160 m 180 160",
                                 "20 100 m 20 160", "100 100 m 100 160", "180 100 m 180 160"})
    content += line + " l S ";
  for (const std::string cell :
       {"30 140 Td (North)", "110 140 Td (12)", "30 110 Td (South)", "110 110 Td (15)"})
    content += "BT /M 10 Tf " + cell + " Tj ET ";
  test::PdfBuilder pdf;
  pdf.AddPage(content,
              "/MediaBox[0 0 200 200]/Resources<</Font<</M<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>");
  test::WriteFile(folder.Path("table.pdf"), pdf.Build());
  const auto run = [&](const std::string& command) {
    return test::RunCommand("exec 2>&1; cd " + folder.Path("") + " && " + command);
  };

  const std::string install = "cmake --install " + test::BuiltFile("..") + " --prefix prefix";
  const test::CommandResult built = run(install + " && " + install + " --component engine && cmake -S " +
                                        (test::SourceRoot() / "examples").string() +
                                        " -B example -G Ninja -DCMAKE_PREFIX_PATH=$PWD/prefix && "
                                        "cmake --build example --target engine_tour");
  ASSERT_EQ(built.status, 0) << built.output;
  // The four numbers frame the word "table". Each Courier glyph is 0.6 of the font size wide, 6
  // points here, and ten come before the word, so the selection starts at 20 + 10 * 6 = 80.
  const test::CommandResult tour = run("example/engine_tour table.pdf 78 35 115 55 Zebu typed.pdf");
  EXPECT_EQ(tour.status, 0);
  const std::string parts[] = {"  area #FF0000 from (150, 170) to (180, 190)\n",
                               "  15 glyphs of size 10\n",
                               "selected: table\n",
                               " wide, starts at 80\n",
                               "content: " + std::to_string(content.size()) + " bytes in ",
                               "table of 2 rows:\n",
                               ">South</span>"};
  for (const std::string& part : parts) {
    EXPECT_NE(tour.output.find(part), std::string::npos) << part << "\n" << tour.output;
  }
  const std::string typed = run("prefix/bin/pdfhost text typed.pdf").output;
  EXPECT_NE(typed.find("Zebu"), std::string::npos) << typed;
  // Neither the page nor the typed word has a question mark, so one found here was left behind by
  // the tour.
  EXPECT_EQ(typed.find("?"), std::string::npos) << "was undone";
  for (const std::string shown : {", caret at ", "Zebu", ", 1 texts selected\n"})
    EXPECT_NE(tour.output.find(shown), std::string::npos) << tour.output;

  // A field that calculates with a script of the document, over an XFA form that gets the values, too.
  test::PdfBuilder form;
  const std::string field = "<</Subtype/Widget/FT/Tx/F 4/DA(/Helv 9 Tf 0 g)/Rect[10 ";
  const std::string price = form.Add(field + "10 110 30]/T(f[0].price[0])>>");
  const std::string total = form.Add(field +
                                     "50 110 70]/T(f[0].total[0])/AA<</C<</S/JavaScript/JS(event.value = "
                                     "twice\\(getField\\('f[0].price[0]'\\).value\\))>>>>>>");
  const std::string xfa = form.AddStream(
      "",
      "<xdp:xdp xmlns:xdp='http://ns.adobe.com/xdp/'><template "
      "xmlns='http://www.xfa.org/schema/xfa-template/3.3/'><subform name='f'><pageSet><pageArea><contentArea "
      "w='200pt' h='200pt'/><medium short='200pt' long='200pt'/></pageArea></pageSet><field name='price'/>"
      "<field name='total'/></subform></template></xdp:xdp>");
  form.AddPage("", "/Annots[" + price + " " + total + "]");
  // CO lists the fields to calculate, and the document's script defines the function that the
  // script of the total calls.
  form.AddToCatalog(
      "/AcroForm<</Fields[" + price + " " + total + "]/CO[" + total + "]/XFA " + xfa +
      ">>/Names<</JavaScript<</Names[(a)<</S/JavaScript/JS(function twice\\(x\\) { return 2 * x; "
      "})>>]>>>>");
  test::WriteFile(folder.Path("form.pdf"), form.Build());
  // The frame lies within the price field, which gets 15, so the total must become 2 * 15 = 30.
  EXPECT_EQ(run("example/engine_tour form.pdf 20 12 60 28 15 filled.pdf").status, 0);
  const std::string fields = run("prefix/bin/pdfhost fields filled.pdf").output;
  EXPECT_NE(fields.find("\"f[0].total[0]\", \"type\": \"text\", \"value\": \"30\""), std::string::npos)
      << fields;
  // Here the value follows the name without a type, so the entry matched above can't satisfy this
  // check, too.
  EXPECT_NE(fields.find("\"f[0].total[0]\", \"value\": \"30\""), std::string::npos) << fields;
}

}  // namespace
