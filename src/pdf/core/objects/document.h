#pragma once

// One open PDF document: its numbered objects, its catalog, its pages by index, and what the rest of the
// engine keeps per document. A document that was read from a file belongs to its CJXQPDF_Parser.

#include <array>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "base/private_data.h"
#include "pdf/core/objects/indirect_objects.h"
#include "pdf/page/color/fwd.h"

class CJXQPDF_DocPageData;
class CJXQPDF_DocRenderData;
class CJXQPDF_Font;
class CJXQPDF_Image;

namespace pdf {
class PageTree;
struct FieldSearch;
}  // namespace pdf

class CJXQPDF_Document : public CJXQ_PrivateData, public CJXQPDF_IndirectObjects {
 public:
  // A new document: a catalog and no pages.
  CJXQPDF_Document();
  // Makes a document that is empty until LoadDocument.
  explicit CJXQPDF_Document(IJXQPDF_DocParser& parser);
  ~CJXQPDF_Document();

  // Finds the catalog and counts the pages; false without a catalog.
  bool LoadDocument();
  // Goes back to the state before LoadDocument: no object, no page, no cache.
  void Unload();

  CJXQPDF_Dictionary* GetRoot() const { return root_; }
  CJXQPDF_Dictionary* GetInfo() const { return info_; }  // may be null
  const std::array<std::string, 2>& GetFileIdentifiers() const { return identifiers_; }
  // Returns 0 for a document that was not read from a file. A large file may ask for more work than a tiny
  // one.
  int64_t GetFileSize() const;

  int GetPageCount() const;
  CJXQPDF_Dictionary* GetPage(int index);    // null if there is none
  int GetPageIndex(uint32_t object_number);  // -1 if that is no page
  // Must be called after changing the page tree.
  void ReloadPages();

  uint32_t GetUserPermissions(bool check_revision = false) const;
  bool IsOwner() const;
  bool IsFormStream(uint32_t object_number);  // that is, a form XObject

  // The interactive form, see form_queries.h.
  bool HasDocumentJavaScript() const;
  bool HasFillableFields() const;  // signatures alone do not count
  pdf::FieldSearch FindFieldByFullName(std::u16string_view name,
                                       const CJXQPDF_Dictionary* skip = nullptr) const;
  bool RemoveFormField(const CJXQPDF_Dictionary& field);  // finds those of the top level only

  // What a host may hang on documents of its own making; those made here have neither.
  bool GetDocumentFlag() const { return false; }
  void* GetDocumentExtension() const { return nullptr; }

  // These keep fonts, colour spaces, patterns and images; and what the renderer needs. They are made on first
  // use.
  CJXQPDF_DocPageData& GetDocPageData();
  CJXQPDF_DocRenderData& GetDocRenderData();

  // Short ways to GetDocPageData(), which tells what they do.
  std::shared_ptr<CJXQPDF_Font> LoadFont(CJXQPDF_Dictionary* dictionary);
  std::shared_ptr<CJXQPDF_Font> FindFont(const CJXQPDF_Dictionary* dictionary);
  void DetachFont(const CJXQPDF_Dictionary* dictionary);
  // Returns null unless `name` is one of the fourteen standard fonts or an alias of one.
  std::shared_ptr<CJXQPDF_Font> AddStandardFont(std::string_view name,
                                                const std::array<char16_t, 256>* encoding);
  pdf::ColorSpacePtr LoadColorSpace(const CJXQPDF_Object* object,
                                    const CJXQPDF_Dictionary* resources = nullptr);
  std::shared_ptr<CJXQPDF_Pattern> LoadPattern(CJXQPDF_Object* object, pdf::PatternSource source,
                                               const CJXQ_Matrix& parent_matrix);
  std::shared_ptr<CJXQPDF_Image> LoadImage(CJXQPDF_Stream* stream);

  // The document's one T, for any other cache or service: made on first use as T(document) or T(), and
  // destroyed, the newest first, while the two caches and the objects are still there.
  template <class T>
  T& GetService() {
    static constexpr char kKey = 0;
    const std::scoped_lock lock(GetMutex());
    for (const Service& service : services_) {
      if (service.key == &kKey) return *static_cast<T*>(service.object.get());
    }
    std::shared_ptr<T> made;
    if constexpr (std::is_constructible_v<T, CJXQPDF_Document&>) {
      made = std::make_shared<T>(*this);
    } else {
      made = std::make_shared<T>();
    }
    services_.push_back({&kKey, made});
    return *made;
  }

 private:
  struct Service {
    const char* key;  // an address of its own for each type
    std::shared_ptr<void> object;
  };

  void ReleaseCaches();

  CJXQPDF_Dictionary* root_ = nullptr;
  CJXQPDF_Dictionary* info_ = nullptr;
  std::array<std::string, 2> identifiers_;
  std::unique_ptr<pdf::PageTree> pages_;
  std::shared_ptr<CJXQPDF_DocPageData> page_data_;
  std::shared_ptr<CJXQPDF_DocRenderData> render_data_;
  std::vector<Service> services_;
};
