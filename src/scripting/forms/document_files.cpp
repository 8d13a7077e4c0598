// Files that are embedded in the document. Scripts call them data objects.

#include <algorithm>
#include <map>

#include "pdf/core/navigation/name_tree.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/byte_stream.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/document.h"
#include "scripting/forms/form_access.h"

using scripting::Arguments;
using scripting::ScriptError;

// ---- Streams ----

CJS_ScriptValue CJS_ByteStream::Make(CJS_Runtime& runtime, std::string bytes) {
  auto& stream = runtime.NewObjectOfClass<CJS_ByteStream>(scripting::kByteStreamClass);
  stream.bytes_ = std::move(bytes);
  return stream.GetScriptObject();
}

CJXQ_WideString CJS_ByteStream::Read(const Arguments& arguments) {
  const size_t count = static_cast<size_t>(std::max(arguments[0].ToInt(), 0));
  CJXQ_WideString text;
  for (const char byte : bytes_.substr(position_, count)) {
    text.append(CJXQ_WideString::Format(u"%02X", static_cast<unsigned char>(byte)));
    ++position_;
  }
  return text;
}

namespace {

constexpr scripting::ClassMember kByteStreamMembers[] = {scripting::Method<&CJS_ByteStream::Read>("read")};

}  // namespace

const scripting::NativeClass scripting::kByteStreamClass = {.name = "ReadStream",
                                                            .kind = ObjectKind::Dynamic,
                                                            .members = kByteStreamMembers,
                                                            .create = scripting::Create<CJS_ByteStream>};

// ---- Files ----

namespace {

constexpr std::string_view kFiles = "EmbeddedFiles";

using FileTree = std::map<std::string, pdf::ObjectPtr>;  // specifications by name, in the order of the tree

FileTree ReadFiles(CJXQPDF_Document& document) {
  FileTree files;
  for (const auto& [name, specification] : NameTreeList(NameTreeOpen(document, kFiles)))
    files.emplace(name, specification->ReferenceOrClone(&document));
  return files;
}

void WriteFiles(CJXQPDF_Document& document, FileTree files) {
  CJXQPDF_Dictionary* const trees = document.GetRoot()->GetOrCreateDictFor("Names");
  if (!trees) throw ScriptError();
  auto names = std::make_unique<CJXQPDF_Array>();
  for (auto& [name, specification] : files) {
    names->AddString(name);
    names->Add(std::move(specification));
  }
  auto tree = std::make_unique<CJXQPDF_Dictionary>();
  tree->SetFor("Names", std::move(names));
  trees->SetFor(kFiles, std::move(tree));
  trees->MarkChanged();
  document.GetRoot()->MarkChanged();
}

CJXQPDF_Stream* DataOf(const CJXQPDF_Object* specification) {
  const CJXQPDF_Dictionary* const dictionary = specification ? specification->GetDict() : nullptr;
  const CJXQPDF_Dictionary* const data = dictionary ? dictionary->GetDictFor("EF") : nullptr;
  return data ? data->GetStreamFor("F") : nullptr;
}

CJXQPDF_Stream& FindData(const CJXQPDF_Document& document, const CJS_ScriptValue& name) {
  const CJXQ_ByteString key = EncodePdfTextString(name.ToWideString());
  CJXQPDF_Stream* const data = DataOf(NameTreeSearchNode(NameTreeOpen(document, kFiles), key).value);
  if (!data) throw ScriptError();
  return *data;
}

void SetFileData(CJXQPDF_Stream& data, std::string_view bytes) {
  data.SetData(base::Bytes(bytes.begin(), bytes.end()));
  if (CJXQPDF_Dictionary* const parameters = data.GetDict()->GetOrCreateDictFor("Params"))
    parameters->SetIntegerFor("Size", static_cast<int>(bytes.size()));
  data.MarkChanged();
}

CJS_ScriptValue Describe(std::string_view name, const CJXQPDF_Object& specification) {
  const CJS_ScriptValue file = CJS_ScriptValue::NewObject();
  const CJXQPDF_Dictionary* const dictionary = specification.GetDict();
  const CJXQPDF_Stream* const data = DataOf(&specification);
  file.PutValue(u"name", DecodePdfTextString(name));
  if (dictionary)
    file.PutValue(u"path", dictionary->GetUnicodeTextFor(dictionary->KeyExist("UF") ? "UF" : "F"));
  if (!data) return file;
  file.PutValue(u"size", static_cast<double>(CJXQPDF_StreamReader(data).GetSize()));
  file.PutValue(u"MIMEType", data->GetDict()->GetUnicodeTextFor("Subtype"));
  return file;
}

}  // namespace

CJXQPDF_Document& CJS_Document::ChangeFiles() {
  RequirePermission(scripting::kMayModify);
  CPDFSDK_FormFillDoc& document = scripting::DocumentOf(GetRuntime());
  document.SetChanged();
  return document.GetPDFDocument();
}

CJS_ScriptValue CJS_Document::GetDataObjects() {
  std::vector<CJS_ScriptValue> files;
  const CJXQPDF_Document& document = scripting::DocumentOf(GetRuntime()).GetPDFDocument();
  for (const auto& [name, specification] : NameTreeList(NameTreeOpen(document, kFiles)))
    files.push_back(Describe(name, *specification));
  return files.empty() ? CJS_ScriptValue(nullptr) : CJS_ScriptValue(files);
}

CJS_ScriptValue CJS_Document::GetDataObject(const Arguments& arguments) {
  const CJXQ_ByteString key = EncodePdfTextString(arguments[0].ToWideString());
  const CJXQPDF_Document& document = scripting::DocumentOf(GetRuntime()).GetPDFDocument();
  const CJXQPDF_Object* const found = NameTreeSearchNode(NameTreeOpen(document, kFiles), key).value;
  return found ? Describe(key, *found) : CJS_ScriptValue(nullptr);
}

void CJS_Document::CreateDataObject(const Arguments& arguments) {
  if (arguments.size() < 2) throw ScriptError();
  CJXQPDF_Document& document = ChangeFiles();
  const CJXQ_WideString name = arguments[0].ToWideString();
  auto dictionary = std::make_unique<CJXQPDF_Dictionary>();
  dictionary->SetNameFor("Type", "EmbeddedFile");
  if (arguments[2].IsString())
    dictionary->SetNameFor("Subtype", std::string(arguments[2].ToWideString().UTF8Encode()));
  CJXQPDF_Stream& data =
      *document.AddIndirectObject(std::make_unique<CJXQPDF_Stream>(base::Bytes(), std::move(dictionary)));
  SetFileData(data, std::string(arguments[1].ToWideString().UTF8Encode()));

  CJXQPDF_Dictionary& specification = *document.AddIndirectObject(std::make_unique<CJXQPDF_Dictionary>());
  specification.SetNameFor("Type", "Filespec");
  specification.SetUnicodeTextFor("F", name);
  specification.SetUnicodeTextFor("UF", name);
  specification.GetOrCreateDictFor("EF")->SetFor("F", data.ReferenceOrClone(&document));
  FileTree files = ReadFiles(document);
  files[std::string(EncodePdfTextString(name))] = specification.ReferenceOrClone(&document);
  WriteFiles(document, std::move(files));
}

void CJS_Document::RemoveDataObject(const Arguments& arguments) {
  CJXQPDF_Document& document = ChangeFiles();
  FileTree files = ReadFiles(document);
  if (files.erase(std::string(EncodePdfTextString(arguments[0].ToWideString()))) > 0)
    WriteFiles(document, std::move(files));
}

CJS_ScriptValue CJS_Document::GetDataObjectContents(const Arguments& arguments) {
  const CJXQPDF_Stream& data = FindData(scripting::DocumentOf(GetRuntime()).GetPDFDocument(), arguments[0]);
  return CJS_ByteStream::Make(GetRuntime(), std::string(CJXQPDF_StreamReader(&data).GetText()));
}

void CJS_Document::SetDataObjectContents(const Arguments& arguments) {
  const auto* const stream = arguments[1].ToNativeObject<CJS_ByteStream>();
  if (!stream) throw ScriptError();
  SetFileData(FindData(ChangeFiles(), arguments[0]), stream->GetBytes());
}
