/*
 * Checks the parser with small PDF files put together as text, so that a test can damage one at
 * chosen places and still know what to expect. HandMadeFile collects objects and their offsets and
 * writes them out as revisions that point back to each other; Open hands the text to a parser, and
 * MarkOfPage tells which revision's page is then served. Several tests also look at WasRebuilt,
 * since a rebuild could hide that sound tables were not understood. The last tests cover how much
 * is read and reading from several threads.
 */
#include "pdf/core/file/file_parser.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <thread>

#include "base/memory_stream.h"
#include "pdf/core/objects/document.h"
#include "testing/pdf_builder.h"

namespace {

using pdf::ParseStatus;

// A file written by hand, revision by revision. Object 3 is its one page, whose "Mark" tells the revision.
class HandMadeFile {
 public:
  HandMadeFile() {
    Object(1, "<</Type/Catalog/Pages 2 0 R>>");
    Object(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>");
  }

  static std::string Page(int mark) {
    return "<</Type/Page/Parent 2 0 R/Mark " + std::to_string(mark) + ">>";
  }

  // The offset is taken before the object is appended, so the entry leads to its number: object 1
  // goes to 9, right behind the 9 bytes of the header. A number used again in the same revision
  // replaces the entry, while the older text stays in the file.
  HandMadeFile& Object(int number, const std::string& body) {
    entries_[number] = {1, text_.size()};
    text_ += std::to_string(number) + " 0 obj\n" + body + "\nendobj\n";
    return *this;
  }

  // The member's header, such as "3 0 ", is 4 bytes long, so First 4 is right only for numbers of
  // one digit. N promises far more members than there are, and no Length is given, so a reader has
  // to stop where the data do.
  HandMadeFile& Compressed(int number, const std::string& body, int stream_number) {
    entries_[number] = {2, static_cast<size_t>(stream_number)};
    return Object(stream_number, "<</Type/ObjStm/N 2147483647/First 4>>stream\n" + std::to_string(number) +
                                     " 0 " + body + "\nendstream");
  }

  HandMadeFile& Free(int number) {
    entries_[number] = {0, 0};
    return *this;
  }

  // Each of these three ends a revision. Compressed objects are free in a table.
  HandMadeFile& Table(const std::string& more_trailer = "") {
    const size_t offset = text_.size();
    text_ += "xref\n";
    for (const auto& [number, entry] : entries_) {
      // An entry must be 20 bytes long, which the space before the line feed makes up: 10 + 1 + 5
      // + 1 + 1 + 2.
      text_ += CJXQ_ByteString::Format("%d 1\n%010zu 00000 %c \n", number, entry.place,
                                       entry.type == 1 ? 'n' : 'f');
    }
    text_ += "trailer<<" + TrailerEntries() + more_trailer + ">>\n";
    return End(offset);
  }
  HandMadeFile& Stream() { return End(AddStreamSection()); }
  // The stream section is written first, since the table's trailer needs its offset. What the
  // table calls free, the stream then gives as compressed.
  HandMadeFile& Hybrid() { return Table("/XRefStm " + std::to_string(AddStreamSection())); }

  const std::string& Text() const { return text_; }

 private:
  // Type 0 is a free object, 1 an object in the file with its offset as the place, and 2 a
  // compressed one with the number of its object stream as the place.
  struct Entry {
    int type;
    size_t place;
  };

  // Gives each entry 12 hex digits, which decode to the 1 and 5 bytes of W: an object at offset 9
  // becomes 010000000009. The third field has no width and reads as 0, which suits a compressed
  // object that is the first in its stream. Object 20 joins the entries only after the data are
  // made, so the section doesn't list itself, though the table of a hybrid file does.
  size_t AddStreamSection() {
    std::string index, data;
    for (const auto& [number, entry] : entries_) {
      index += std::to_string(number) + " 1 ";
      data += CJXQ_ByteString::Format("%02x%010zx", entry.type, entry.place);
    }
    const size_t offset = text_.size();
    Object(20, "<</Type/XRef/W[1 5 0]/Filter/ASCIIHexDecode/Index[" + index + "]" + TrailerEntries() +
                   ">>stream\n" + data + "\nendstream");
    return offset;
  }

  std::string TrailerEntries() const { return "/Size 21/Root 1 0 R" + previous_; }

  // The offset goes into startxref and into the next trailer's Prev, which chains the revisions.
  // With the entries cleared, the next section lists changes only.
  HandMadeFile& End(size_t offset) {
    text_ += "startxref\n" + std::to_string(offset) + "\n%%EOF\n";
    previous_ = "/Prev " + std::to_string(offset);
    entries_.clear();
    return *this;
  }

  std::string text_ = "%PDF-1.5\n";
  std::map<int, Entry> entries_;
  std::string previous_;
};

// The search goes on behind the replacement, which may contain the part itself: putting spaces
// before "/Mark" would otherwise never end. A replacement of equal length keeps all offsets right.
std::string Replaced(std::string text, std::string_view part, std::string_view replacement) {
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += replacement.size()) {
    text.replace(at, part.size(), replacement);
  }
  return text;
}

ParseStatus Open(CJXQPDF_Parser& parser, std::string_view text) {
  return parser.StartParse(std::make_shared<CJXQ_MemoryStream>(text));
}

// A missing page gives -1, which no page here carries, so the comparison fails instead of
// following a null pointer.
int MarkOfPage(const CJXQPDF_Parser& parser, int index = 0) {
  const CJXQPDF_Dictionary* page = parser.GetDocument()->GetPage(index);
  return page ? page->GetIntegerFor("Mark") : -1;
}

TEST(FileParser, TheNewestRevisionWinsInSoundAndDamagedFiles) {
  const std::string old_page = HandMadeFile::Page(1), new_page = HandMadeFile::Page(2);
  // In "streams" the newer page lies in stream 7 and the older in 8, so a rebuild has to go by
  // position in the file, not by object number.
  const std::pair<const char*, std::string> files[] = {
      {"tables", HandMadeFile().Object(3, old_page).Table().Object(3, new_page).Table().Text()},
      {"streams",
       HandMadeFile().Compressed(3, old_page, 8).Stream().Compressed(3, new_page, 7).Stream().Text()},
      {"unpacked", HandMadeFile().Compressed(3, old_page, 8).Stream().Object(3, new_page).Table().Text()},
      {"packed", HandMadeFile().Object(3, old_page).Table().Compressed(3, new_page, 8).Stream().Text()},
      {"hybrid", HandMadeFile().Object(3, old_page).Table().Compressed(3, new_page, 8).Hybrid().Text()},
  };
  struct Damage {
    const char* what;
    bool needs_rebuild;
    std::function<std::string(std::string)> apply;
  };
  // Byte 9 is the first behind the header line, so the header survives while all objects move by
  // 14 bytes. Without "/Root" the catalog has to be found by its type. The last damage adds a
  // later object 3 that never ends; its mark 3 must not win over the whole page with mark 2.
  const Damage damages[] = {
      {"none", false, [](std::string text) { return text; }},
      {"bytes in front", false, [](std::string text) { return std::string(1024, '(') + text; }},
      {"offsets shifted", true, [](std::string text) { return text.insert(9, "stray ( bytes\n"); }},
      {"no startxref", true, [](std::string text) { return Replaced(text, "startxref", "         "); }},
      {"no trailer", true,
       [](std::string text) { return Replaced(Replaced(text, "trailer", "       "), "/Root", "     "); }},
      {"a broken object behind", true,
       [](std::string text) { return text + "3 0 obj<</Mark 3/Title(" + std::string(5000, 'x'); }},
  };
  for (const auto& [what, text] : files) {
    for (const Damage& damage : damages) {
      SCOPED_TRACE(std::string(what) + ", damage: " + damage.what);
      CJXQPDF_Parser parser;
      ASSERT_EQ(Open(parser, damage.apply(text)), ParseStatus::Success);
      EXPECT_EQ(parser.WasRebuilt(), damage.needs_rebuild);
      EXPECT_EQ(MarkOfPage(parser), 2);
    }
  }
}

TEST(FileParser, TellsWhereAnObjectLies) {
  const std::string text = "  " + HandMadeFile()
                                      .Object(3, HandMadeFile::Page(1))
                                      .Object(4, "<</Length 3>>stream\nabc\nendstream")
                                      .Compressed(5, "[1]", 8)
                                      .Stream()
                                      .Text();
  CJXQPDF_Parser parser;
  ASSERT_EQ(Open(parser, text), ParseStatus::Success);
  CJXQPDF_Document& document = *parser.GetDocument();

  // With type_only the type is told, but no object is returned or kept.
  CJXQPDF_ParseContext context{.type_only = true};
  EXPECT_FALSE(document.GetIndirectObject(4, &context) || document.GetLoadedObject(4));
  EXPECT_EQ(context.type, pdf::ObjectType::Stream);
  context = {.no_stream = true};
  EXPECT_TRUE(document.GetIndirectObject(4, &context)->IsStream());
  // Offsets count from the header, which the two spaces in front move to byte 2 of the text.
  const auto piece = [&](int64_t start, int64_t end) { return text.substr(2 + start, end - start); };
  EXPECT_EQ(piece(context.dictionary_start, context.dictionary_end), "\n<</Length 3>>");
  EXPECT_EQ(piece(context.data_start, context.data_end), "abc");
  // The context still holds the places of object 4, so they must be reset for an object that has
  // no place of its own in the file.
  EXPECT_TRUE(document.GetIndirectObject(5, &context)->IsArray());
  EXPECT_EQ(context.type, pdf::ObjectType::Array);
  EXPECT_EQ(context.data_start, 0);
}

// A scan meets the trailers as 1, 2, 3; RebuildCrossRef takes off the last and turns the others
// round to 2, 1. This has to match the order found along Prev in the sound file.
TEST(FileParser, KeepsTheTrailersOfEarlierUpdates) {
  const std::string text = HandMadeFile()
                               .Object(3, HandMadeFile::Page(1))
                               .Table("/Note 1")
                               .Table("/Note 2")
                               .Table("/Note 3")
                               .Text();
  for (const bool is_damaged : {false, true}) {
    CJXQPDF_Parser parser;
    ASSERT_EQ(Open(parser, is_damaged ? Replaced(text, "startxref", "startyref") : text),
              ParseStatus::Success);
    EXPECT_EQ(parser.WasRebuilt(), is_damaged);
    std::vector<int> notes = {parser.GetTrailer()->GetIntegerFor("Note")};
    for (const auto& trailer : parser.GetOlderTrailers()) notes.push_back(trailer->GetIntegerFor("Note"));
    EXPECT_THAT(notes, testing::ElementsAre(3, 2, 1));
  }
}

// The bodies of 4 and 5 stay in the file and the first table still leads to them, so the later
// free entries must hide the older ones, in a table and in a stream alike.
TEST(FileParser, AFreedObjectIsGone) {
  HandMadeFile file;
  file.Object(3, HandMadeFile::Page(1))
      .Object(4, "4")
      .Object(5, "5")
      .Table()
      .Free(4)
      .Table()
      .Free(5)
      .Stream();
  CJXQPDF_Parser parser;
  ASSERT_EQ(Open(parser, file.Text()), ParseStatus::Success);
  EXPECT_FALSE(parser.GetDocument()->GetIndirectObject(4));
  EXPECT_FALSE(parser.GetDocument()->GetIndirectObject(5));
}

// Object 4 loses 7 bytes and object 3 behind it gains 7. Only the start of object 3 is thus off,
// while the table stays where startxref says, and a search for the one object is enough.
TEST(FileParser, FindsAnObjectThatIsNotWhereTheTableSays) {
  const std::string text =
      HandMadeFile().Object(4, "[       ]").Object(3, HandMadeFile::Page(1)).Table().Text();
  CJXQPDF_Parser parser;
  ASSERT_EQ(Open(parser, Replaced(Replaced(text, "[       ]", "[]"), "/Mark", "       /Mark")),
            ParseStatus::Success);
  EXPECT_FALSE(parser.WasRebuilt());
  EXPECT_EQ(MarkOfPage(parser), 1);
}

// Pages 1 and 2 share the branch 3, whose Kids put mark 1 before mark 2; page 4 has lost its
// parent and becomes a branch itself. The new root gets the kids 3 and 4, hence marks 1, 2, 3.
// Object 3 also follows the endobj before it without a space.
TEST(FileParser, GathersThePagesWhenTheCatalogIsCutOff) {
  CJXQPDF_Parser parser;
  ASSERT_EQ(Open(parser,
                 "%PDF-1.4\n1 0 obj<</Type/Page/Mark 2/Parent 3 0 R/Contents 5 0 R>>endobj\n"
                 "2 0 obj<</Type/Page/Mark 1/Parent 3 0 R>>endobj"
                 "3 0 obj<</Type/Pages/Kids[2 0 R 1 0 R]/Count 2/Parent 6 0 R>>endobj\n"
                 "4 0 obj<</Type/Page/Mark 3/Parent 7 0 R>>endobj\n5 0 obj<</Le"
                 "ngth 50>>stream\n"),
            ParseStatus::Success);
  ASSERT_EQ(parser.GetDocument()->GetPageCount(), 3);
  for (int index = 0; index < 3; ++index) EXPECT_EQ(MarkOfPage(parser, index), index + 1);
  EXPECT_FALSE(parser.GetDocument()->GetPage(1)->GetDictFor("Contents"));
}

// References still lead to these: those of streams and arrays, too.
TEST(FileParser, NewObjectsDoNotTakeTheNumbersOfLostOnes) {
  for (const std::string reference :
       {"<</Length 4/SMask 90 0 R>>stream\ndata\nendstream", "[90 0 R]", "<</Other[90 0 R 5000000 0 R]>>"}) {
    SCOPED_TRACE(reference);
    CJXQPDF_Parser parser;
    ASSERT_EQ(Open(parser, HandMadeFile().Object(3, HandMadeFile::Page(1)).Object(4, reference).Text()),
              ParseStatus::Success);
    // RecoverCatalog puts a null at 90, the highest reference that counts, so 91 comes next. The
    // reference to 5000000 is beyond its limit of 100,000 above the last object.
    EXPECT_EQ(parser.GetDocument()->AddIndirectObject(NewPdfNull())->GetObjNum(), 91U);
  }
}

TEST(FileParser, ReadsWhatIsLeftOfAnObjectStream) {
  const std::string text = HandMadeFile().Compressed(3, HandMadeFile::Page(1), 8).Text();
  CJXQPDF_Parser parser;
  ASSERT_EQ(Open(parser, text.substr(0, text.find("endstream"))), ParseStatus::Success);
  EXPECT_EQ(MarkOfPage(parser), 1);
}

TEST(FileParser, SurvivesHostileStructures) {
  const auto file = [] { return HandMadeFile().Object(3, HandMadeFile::Page(1)); };
  const std::string own_offset = std::to_string(file().Text().size());
  // Object 4 is begun some 60,000 times in about 800 KB and never ended, so reading each start to
  // the end of the file would take quadratic time. In the chain each Length lies in the next
  // object, and following them by recursion would go nearly 30,000 levels deep.
  std::string endless_objects, length_chain;
  for (int i = 4; i < 30'000; ++i) {
    endless_objects += "4 0 obj<<>>stream\n4 0 obj[(";
    length_chain += CJXQ_ByteString::Format("%d 0 obj<</Length %d 0 R>>stream\nendstream endobj ", i, i + 1);
  }
  const std::pair<const char*, std::string> cases[] = {
      {"huge size", file().Table("/Size 2147483647").Text()},
      {"huge numbers", file().Free(536'870'910).Object(2'000'000'000, "0").Table().Text()},
      {"its own predecessor", file().Table("/Prev " + own_offset).Text()},
      {"its own object stream",
       file().Compressed(4, "0", 5).Compressed(5, "0", 4).Compressed(4, "0", 5).Stream().Text()},
      {"objects without ends", file().Text() + endless_objects},
      {"lengths of lengths", file().Text() + length_chain},
  };
  for (const auto& [what, text] : cases) {
    SCOPED_TRACE(what);
    CJXQPDF_Parser parser;
    ASSERT_EQ(Open(parser, text), ParseStatus::Success);
    EXPECT_EQ(MarkOfPage(parser), 1);
    parser.GetDocument()->GetIndirectObject(4);
    // Neither the huge Size nor the huge object numbers may push up the numbers of new objects.
    // The longest chain itself stays below 30,000.
    EXPECT_LT(parser.GetDocument()->AddIndirectObject(NewPdfNull())->GetObjNum(), 100'000U);
  }
}

TEST(FileParser, TellsWhyAFileDoesNotOpen) {
  const auto with_trailer = [](const std::string& entries) {
    return HandMadeFile().Object(3, HandMadeFile::Page(1)).Table(entries).Text();
  };
  const std::pair<std::string, ParseStatus> cases[] = {
      {"", ParseStatus::NoHeader},
      {std::string(1025, ' ') + with_trailer(""), ParseStatus::NoHeader},
      {"%PDF-1", ParseStatus::FormatError},
      {"%PDF-1.4\n1 0 obj(no catalog)endobj", ParseStatus::FormatError},
      {with_trailer("/Encrypt<</Filter/Other>>"), ParseStatus::UnknownEncryption},
      {with_trailer("/Encrypt<</Filter/Standard/V 1/R 2/O(o)/U(u)/P -1>>"), ParseStatus::WrongPassword},
      {with_trailer("/Encrypt<</Filter/Adobe.PubSec/V 2/Recipients[(r)]>>"), ParseStatus::WrongCertificate},
  };
  // One parser takes all the files in turn, so nothing left from a failed start may change the
  // next result.
  CJXQPDF_Parser parser;
  for (const auto& [text, status] : cases) EXPECT_EQ(Open(parser, text), status) << text;
  EXPECT_EQ(parser.StartParse(nullptr), ParseStatus::NoFile);
}

class CountingFile final : public IJXQ_FileRead {
 public:
  explicit CountingFile(std::string_view text) : file_(text) {}
  mutable size_t bytes_read = 0;

 private:
  int64_t SourceSize() const override { return file_.GetSize(); }
  bool ReadSource(base::MutableByteSpan buffer, int64_t offset) const override {
    // Counts the bytes asked for, whether or not the read succeeds.
    bytes_read += buffer.size();
    return file_.ReadBlockAt(buffer, offset);
  }

  CJXQ_MemoryStream file_;
};

TEST(FileParser, ReadsNoStreamDataUntilAsked) {
  test::PdfBuilder pdf;
  pdf.AddPage(std::string(5'000'000, ' '));
  const auto file = std::make_shared<CountingFile>(pdf.Build());
  CJXQPDF_Parser parser;
  ASSERT_EQ(parser.StartParse(file), ParseStatus::Success);
  EXPECT_EQ(parser.GetDocument()->GetPage(0)->GetStreamFor("Contents")->GetRawSize(), 5'000'000U);
  EXPECT_LT(file->bytes_read, 50'000U);
}

TEST(FileParser, ServesSeveralThreads) {
  constexpr int kPages = 500;
  test::PdfBuilder pdf;
  for (int index = 0; index < kPages; ++index) pdf.AddPage("", "/Mark " + pdf.Add(std::to_string(index)));
  CJXQPDF_Parser parser;
  ASSERT_EQ(Open(parser, pdf.Build()), ParseStatus::Success);

  std::vector<std::jthread> threads;
  for (const int step : {1, 3, 7, 499}) {
    // The steps share no factor with 500, so each thread visits every page once in its own order;
    // 499 runs backwards: 0, 499, 498. The step is copied because the loop variable is gone before
    // the thread ends. The threads are declared after the parser and so are joined before it is
    // destroyed.
    threads.emplace_back([&, step] {
      for (int i = 0; i < kPages; ++i) EXPECT_EQ(MarkOfPage(parser, i * step % kPages), i * step % kPages);
    });
  }
}

}  // namespace
