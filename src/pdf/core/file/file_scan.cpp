// The pass over a damaged file that finds its objects and trailers.
//
// It goes from word to word and steps over each object that it can read, so neither a string nor a stream's
// data are mistaken for objects. Between objects nothing is trusted: a stray bracket there starts no string.

#include <utility>

#include "base/work_limits.h"
#include "pdf/core/file/cross_reference.h"
#include "pdf/core/file/syntax_parser.h"

namespace pdf {
namespace {

// How often the file may be read in vain, by objects that turn out to have no end.
constexpr int64_t kVainPasses = 4;

bool IsEncryptionDictionary(const CJXQPDF_Dictionary& dictionary) {
  return dictionary.GetConstStringFor("Filter") == "Standard" && dictionary.KeyExist("O") &&
         dictionary.KeyExist("U");
}

class Scanner {
 public:
  Scanner(CJXQPDF_SyntaxParser& syntax, CJXQPDF_IndirectObjects& holder)
      : syntax_(syntax), holder_(holder), vain_bytes_(kVainPasses * syntax.GetSize()) {
    scan_.table = CrossReferenceTable(syntax.GetSize());
  }

  FileScan Run() && {
    syntax_.SetPosition(0);
    std::optional<int64_t> last_number, number_before;  // where the last two words began, if numbers
    while (true) {
      const auto [word, kind] = syntax_.GetNextWord();
      if (kind == TokenKind::None) return std::move(scan_);
      const int64_t start = syntax_.GetPosition() - std::ssize(word);
      if (kind == TokenKind::Number) {
        number_before = std::exchange(last_number, start);
        continue;
      }
      if (word == "obj" && number_before) {
        ReadObjectAt(*number_before);
      } else if (word == "trailer") {
        ReadTrailer();
      } else if (word.starts_with(kEndObject) && word.size() > kEndObject.size()) {
        syntax_.SetPosition(start + std::ssize(kEndObject));  // "endobj13 0 obj"
      }
      last_number = number_before = std::nullopt;
    }
  }

 private:
  static constexpr std::string_view kEndObject = "endobj";

  void ReadObjectAt(int64_t offset) {
    const int64_t body = syntax_.GetPosition();
    syntax_.SetPosition(offset);
    const std::optional<ObjectHeader> header = syntax_.GetObjectHeader();
    syntax_.SetPosition(body);
    if (!header || header->number == 0) return;

    const ObjectPtr object = ReadOrStepBack();
    if (!object && scan_.table.Find(header->number)) return;  // better an old revision than a broken one
    const ObjectLocation location{
        .kind = ObjectLocation::Kind::InFile, .is_broken = !object, .offset = offset};
    if (!scan_.table.Set(header->number, location)) return;

    const CJXQPDF_Dictionary* dictionary = object ? object->GetDict() : nullptr;
    if (!dictionary) return;
    const std::string_view type = object->IsStream() ? dictionary->GetConstStringFor("Type") : "";
    if (type == "ObjStm") {
      scan_.object_streams.push_back(header->number);
    } else if (type == "XRef") {
      scan_.trailers.push_back(dictionary->CloneDict());
    } else if (IsEncryptionDictionary(*dictionary)) {
      scan_.encryption_dictionary = header->number;
    }
  }

  void ReadTrailer() {
    const ObjectPtr object = ReadOrStepBack();
    if (object && object->GetDict()) scan_.trailers.push_back(object->GetDict()->CloneDict());
  }

  ObjectPtr ReadOrStepBack() {
    const int64_t start = syntax_.GetPosition();
    ObjectPtr object = syntax_.GetObjectByStrict(&holder_);
    const bool is_endless_string = object && object->IsString() && syntax_.GetPosition() == syntax_.GetSize();
    if (object && !is_endless_string) return object;
    if (vain_bytes_.Spend(syntax_.GetPosition() - start)) syntax_.SetPosition(start);
    return nullptr;
  }

  CJXQPDF_SyntaxParser& syntax_;
  CJXQPDF_IndirectObjects& holder_;
  FileScan scan_;
  base::WorkBudget vain_bytes_;
};

}  // namespace

FileScan ScanFile(CJXQPDF_SyntaxParser& syntax, CJXQPDF_IndirectObjects& holder) {
  return Scanner(syntax, holder).Run();
}

}  // namespace pdf
