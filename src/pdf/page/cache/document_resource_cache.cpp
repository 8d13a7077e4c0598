/*
 * Resolves PDF objects to loaded resources through one table or more for each kind. A getter first
 * brings its argument to a key, then asks a table, and runs the loader only on a miss. The strong
 * tables keep a limited number of idle objects, while the weak ones only find what somebody else
 * still holds. Methods call each other with the document's lock held, as RegisterFont does with
 * DetachFont, so the mutex must let its owner lock it again.
 */
#include "pdf/page/cache/document_resource_cache.h"

#include <array>
#include <bit>

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/cache/shared_table.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/color/icc_profile.h"
#include "pdf/page/images/image_resource.h"

namespace {

// How many resources stay loaded for later pages although no page holds them.
constexpr size_t kSpareFonts = 96;
// The table first trims when an insertion finds 128 entries, twice this number, so more than 64
// idle patterns can be there between two trims.
constexpr size_t kSparePatterns = 64;
constexpr size_t kSpareColorSpaces = 32;
constexpr size_t kSpareProfiles = 8;

// A form that is shown in two places gives its patterns two parent matrices.
struct PatternKey {
  // Only the address counts, so ReleasePattern must run before the object is deleted: another
  // object at that address would find the old pattern.
  const CJXQPDF_Object* object;
  pdf::PatternSource source;
  std::array<uint32_t, 6> matrix_bits;  // unlike floats, always ordered

  // Gives std::map its order. The bits of 0.0 and -0.0 differ, which costs a second pattern but
  // gives no wrong one.
  auto operator<=>(const PatternKey&) const = default;
};

// A shading source decides before the dictionary's PatternType does. Null for a type that is
// neither kind; the table does not remember a null, so the next request tries again.
std::shared_ptr<CJXQPDF_Pattern> MakePattern(CJXQPDF_Document& document, CJXQPDF_Object& object,
                                             pdf::PatternSource source, const CJXQ_Matrix& parent_matrix) {
  const int type = object.GetDict() ? object.GetDict()->GetIntegerFor("PatternType") : 0;
  if (source == pdf::PatternSource::Shading || type == static_cast<int>(pdf::PatternKind::Shading)) {
    return std::make_shared<CJXQPDF_ShadingPattern>(document, object, source, parent_matrix);
  }
  if (type != static_cast<int>(pdf::PatternKind::Tiling)) return nullptr;
  return std::make_shared<CJXQPDF_TilingPattern>(document, object, parent_matrix);
}

// An empty name tells FindDefinition that resources cannot replace a space of this family.
std::string_view DefaultSpaceName(ColorSpaceFamily family) {
  switch (family) {
    case ColorSpaceFamily::DeviceGray:
      return "DefaultGray";
    case ColorSpaceFamily::DeviceRGB:
      return "DefaultRGB";
    case ColorSpaceFamily::DeviceCMYK:
      return "DefaultCMYK";
    default:
      return {};
  }
}

// What the resources say that a name means; null if they leave it alone.
const CJXQPDF_Object* FindDefinition(std::string_view name, const CJXQPDF_ColorSpace* stock_space,
                                     const CJXQPDF_Dictionary* resources) {
  const CJXQPDF_Dictionary* definitions = resources ? resources->GetDictFor("ColorSpace") : nullptr;
  // A stock space is looked up only under its default name: DeviceRGB asks for DefaultRGB, and an
  // entry called DeviceRGB is ignored. Other names are looked up as they stand.
  if (stock_space) name = DefaultSpaceName(stock_space->family());
  return definitions && !name.empty() ? definitions->GetDirectObjectFor(name) : nullptr;
}

// The sum is 64 bits wide because three large lengths can exceed an int. A negative sum becomes 0,
// as it would turn into a huge size_t.
size_t EstimateProgramSize(const CJXQPDF_Dictionary& dictionary) {
  int64_t size = 0;
  for (const char* key : {"Length1", "Length2", "Length3"}) size += dictionary.GetIntegerFor(key);
  return std::max<int64_t>(size, 0);
}

// A document may have any number of fonts and profiles.
base::Bytes KeepIfAllowed(base::Bytes data) {
  // A refusal gives empty bytes, not null, so callers still wrap and store a valid object.
  const bool is_allowed = base::BudgetScope::Spend(std::ssize(data) * base::limits::kWorkPerKeptByte);
  return is_allowed ? std::move(data) : base::Bytes();
}

// A glyph may show text in its own font, and then holds it.
void CutCircles(CJXQPDF_Font& font) {
  if (CJXQPDF_Type3Font* type3 = font.AsType3Font()) type3->ReleaseGlyphs();
}

}  // namespace

// Everything the cache knows, in one object that Clear can replace. The pointers used as keys own
// nothing, so an entry must be erased before its key's object changes or goes.
struct CJXQPDF_DocPageData::Tables {
  // Fonts that the editors use have learnt things that their dictionaries do not tell, so they must stay.
  std::map<const CJXQPDF_Dictionary*, std::shared_ptr<CJXQPDF_Font>> kept_fonts;
  // Type 3 fonts that DetachFont took out of `fonts`. Clear must still reach them to cut their
  // circles, but they may die earlier.
  std::vector<std::weak_ptr<CJXQPDF_Font>> detached_fonts;
  pdf::SharedTable<const CJXQPDF_Dictionary*, CJXQPDF_Font> fonts{kSpareFonts};
  pdf::WeakTable<const CJXQPDF_Stream*, const base::Bytes> font_programs;

  pdf::SharedTable<const CJXQPDF_Array*, const CJXQPDF_ColorSpace> numbered_spaces{kSpareColorSpaces};
  // The array of an inline image goes with its page, and another may then get its address.
  pdf::WeakTable<const CJXQPDF_Array*, const CJXQPDF_ColorSpace> direct_spaces;
  base::ActivePath<const CJXQPDF_Array*> spaces_being_loaded;
  pdf::SharedTable<const CJXQPDF_Stream*, const CJXQPDF_IccProfile> profiles{kSpareProfiles};
  // Lets streams with copies of the same data share a profile. The key is only a hash, so a hit
  // must still be compared by its data.
  pdf::WeakTable<size_t, const CJXQPDF_IccProfile> profiles_by_hash;

  pdf::SharedTable<PatternKey, CJXQPDF_Pattern> patterns{kSparePatterns};
  pdf::WeakTable<const CJXQPDF_Stream*, CJXQPDF_Image> images;
};

CJXQPDF_DocPageData::CJXQPDF_DocPageData(CJXQPDF_Document& document)
    : document_(document), tables_(std::make_unique<Tables>()) {}

// Destroying the tables alone would leave alive what holds itself. Clear locks the document's
// mutex, which must therefore still exist here.
CJXQPDF_DocPageData::~CJXQPDF_DocPageData() { Clear(); }

void CJXQPDF_DocPageData::Clear() {
  const std::scoped_lock lock(document_.GetMutex());
  // Values returns a copy with its own pointers, so the loop stays valid even if clearing a
  // pattern changes the table.
  for (const auto& pattern : tables_->patterns.Values()) pattern->Clear();
  for (const auto& font : tables_->fonts.Values()) CutCircles(*font);
  for (const auto& detached : tables_->detached_fonts) {
    if (const auto font = detached.lock()) CutCircles(*font);
  }
  // The clocks start at 0 again, so a Moment from before does not fit the new tables: with 500 in
  // it, DropIdleSince would spare all entries added up to that count.
  tables_ = std::make_unique<Tables>();
}

// Reads the clocks of the strong tables, which advance with each insertion and each hit. Weak
// tables keep nothing alive and need no reading.
CJXQPDF_DocPageData::Moment CJXQPDF_DocPageData::Now() {
  const std::scoped_lock lock(document_.GetMutex());
  return {tables_->patterns.Now(), tables_->fonts.Now(), tables_->numbered_spaces.Now(),
          tables_->profiles.Now()};
}

// Each kind may hold those that follow it.
void CJXQPDF_DocPageData::DropIdleSince(const Moment& moment) {
  const std::scoped_lock lock(document_.GetMutex());
  // A dropped pattern lets go of the fonts and spaces it held, which then count as idle when their
  // turn comes. In another order they would stay.
  tables_->patterns.DropIdleSince(moment.patterns);
  tables_->fonts.DropIdleSince(moment.fonts);
  tables_->numbered_spaces.DropIdleSince(moment.color_spaces);
  tables_->profiles.DropIdleSince(moment.profiles);
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_DocPageData::GetFont(CJXQPDF_Dictionary* dictionary) {
  if (!dictionary) return nullptr;
  const std::scoped_lock lock(document_.GetMutex());
  return tables_->fonts.FindOrMake(dictionary, [&] {
    std::shared_ptr<CJXQPDF_Font> font = CreatePdfFont(&document_, dictionary);
    // This second pointer keeps the use count above one, so neither trimming nor DropIdleSince
    // takes the font.
    if (font && font->HasFamilyMarker()) tables_->kept_fonts[dictionary] = font;
    return font;
  });
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_DocPageData::FindFont(const CJXQPDF_Dictionary* dictionary) {
  const std::scoped_lock lock(document_.GetMutex());
  // A hit counts as a use and so delays the trimming of the font.
  return tables_->fonts.Find(dictionary);
}

void CJXQPDF_DocPageData::DetachFont(const CJXQPDF_Dictionary* dictionary) {
  const std::scoped_lock lock(document_.GetMutex());
  const std::shared_ptr<CJXQPDF_Font> font = tables_->fonts.Find(dictionary);
  // Must come before the font leaves the table, since Clear finds it only through this list
  // afterwards.
  if (font && font->AsType3Font()) tables_->detached_fonts.push_back(font);
  tables_->fonts.Erase(dictionary);
  tables_->kept_fonts.erase(dictionary);
}

void CJXQPDF_DocPageData::RegisterFont(std::shared_ptr<CJXQPDF_Font> font) {
  const std::scoped_lock lock(document_.GetMutex());
  const CJXQPDF_Dictionary* dictionary = font->GetFontDict();
  // Set alone would overwrite an older Type 3 font without noting it for Clear.
  DetachFont(dictionary);
  tables_->kept_fonts[dictionary] = font;
  tables_->fonts.Set(dictionary, std::move(font));
}

// The list holds its fonts, so none of them counts as idle while it exists.
std::vector<std::shared_ptr<CJXQPDF_Font>> CJXQPDF_DocPageData::GetLoadedFonts() {
  const std::scoped_lock lock(document_.GetMutex());
  return tables_->fonts.Values();
}

int CJXQPDF_DocPageData::CountFonts() {
  const std::scoped_lock lock(document_.GetMutex());
  return static_cast<int>(tables_->fonts.size());
}

// Fonts with the same stream share one decoded copy while somebody holds it; after that, the next
// call decodes again.
std::shared_ptr<const base::Bytes> CJXQPDF_DocPageData::GetFontFileStreamAcc(const CJXQPDF_Stream* stream) {
  if (!stream) return nullptr;
  const std::scoped_lock lock(document_.GetMutex());
  return tables_->font_programs.FindOrMake(stream, [&] {
    CJXQPDF_StreamReader reader(stream,
                                {.estimated_size = EstimateProgramSize(*stream->GetDict()), .dense = true});
    return std::make_shared<const base::Bytes>(KeepIfAllowed(reader.DetachData()));
  });
}

void CJXQPDF_DocPageData::ReleaseFontFileStreamAcc(const CJXQPDF_Stream* stream) {
  const std::scoped_lock lock(document_.GetMutex());
  tables_->font_programs.Erase(stream);
}

pdf::ColorSpacePtr CJXQPDF_DocPageData::GetColorSpace(const CJXQPDF_Object* object,
                                                      const CJXQPDF_Dictionary* resources) {
  if (object) object = object->GetDirect();
  if (!object) return nullptr;
  if (object->IsName()) {
    pdf::ColorSpacePtr stock_space = ColorSpaceFromName(object->GetConstString());
    const CJXQPDF_Object* definition = FindDefinition(object->GetConstString(), stock_space.get(), resources);
    // The definition is resolved without resources, so names cannot lead round in a circle:
    // DefaultGray defined as /G ends at the stock grey, and /Loop defined as /Loop ends in null.
    return definition ? GetColorSpace(definition) : stock_space;
  }

  const CJXQPDF_Array* array = object->AsArray();
  if (!array) return nullptr;
  const std::scoped_lock lock(document_.GetMutex());
  // Arrays can contain arrays, so this tracks the chain being resolved. The visit lasts until the
  // return and thus covers the nested calls.
  const auto visit = tables_->spaces_being_loaded.Enter(array, base::limits::kMaxColorSpaceDepth);
  if (!visit) return nullptr;
  // [/DeviceRGB] means the name itself and follows the resources. The result depends on them, so
  // it must not be stored under the array.
  if (array->size() == 1) return GetColorSpace(array->GetObjectAt(0), resources);

  // The loader gets no resources, so the result depends on the array alone and its address is
  // enough as a key.
  const auto load = [&] { return CJXQPDF_ColorSpace::Load(document_, array); };
  return array->GetObjNum() != 0 ? tables_->numbered_spaces.FindOrMake(array, load)
                                 : tables_->direct_spaces.FindOrMake(array, load);
}

void CJXQPDF_DocPageData::ReleaseColorSpace(const CJXQPDF_Array* array) {
  const std::scoped_lock lock(document_.GetMutex());
  // Tries both tables, so callers need not know whether the array has a number.
  tables_->numbered_spaces.Erase(array);
  tables_->direct_spaces.Erase(array);
}

std::shared_ptr<const CJXQPDF_IccProfile> CJXQPDF_DocPageData::GetIccProfile(const CJXQPDF_Stream* stream) {
  if (!stream) return nullptr;
  const std::scoped_lock lock(document_.GetMutex());
  if (auto known = tables_->profiles.Find(stream)) return known;

  const auto fresh = std::make_shared<const CJXQPDF_IccProfile>(
      KeepIfAllowed(CJXQPDF_StreamReader(stream, {.dense = true}).DetachData()));
  const std::string_view data = base::AsText(fresh->data());
  auto profile =
      tables_->profiles_by_hash.FindOrMake(std::hash<std::string_view>()(data), [&] { return fresh; });
  // Different data with an equal hash gets a profile of its own, while the entry by hash stays
  // with the first one.
  if (base::AsText(profile->data()) != data) profile = fresh;
  tables_->profiles.Set(stream, profile);
  return profile;
}

void CJXQPDF_DocPageData::ReleaseIccProfile(const CJXQPDF_Stream* stream) {
  const std::scoped_lock lock(document_.GetMutex());
  // The entry by hash can stay, because rewritten data is hashed and compared anew.
  tables_->profiles.Erase(stream);
}

std::shared_ptr<CJXQPDF_Pattern> CJXQPDF_DocPageData::GetPattern(CJXQPDF_Object* object,
                                                                 pdf::PatternSource source,
                                                                 const CJXQ_Matrix& parent_matrix) {
  if (object) object = object->GetDirect();
  if (!object) return nullptr;
  const std::scoped_lock lock(document_.GetMutex());
  // Compiles only if the matrix is exactly as large as these six 32-bit values, 24 bytes.
  const PatternKey key{object, source, std::bit_cast<decltype(PatternKey::matrix_bits)>(parent_matrix)};
  return tables_->patterns.FindOrMake(key,
                                      [&] { return MakePattern(document_, *object, source, parent_matrix); });
}

void CJXQPDF_DocPageData::ReleasePattern(const CJXQPDF_Object* object) {
  const std::scoped_lock lock(document_.GetMutex());
  tables_->patterns.EraseIf([object](const PatternKey& key, CJXQPDF_Pattern& pattern) {
    // Erasing alone would not free a pattern that its own content holds. All sources and matrices
    // of the object are affected, as only the address is compared.
    if (key.object == object) pattern.Clear();
    return key.object == object;
  });
}

std::shared_ptr<CJXQPDF_Image> CJXQPDF_DocPageData::GetImage(CJXQPDF_Stream* stream) {
  if (!stream) return nullptr;
  const std::scoped_lock lock(document_.GetMutex());
  return tables_->images.FindOrMake(stream, [&] {
    auto image = std::make_shared<CJXQPDF_Image>(document_);
    image->InitFromStream(*stream);
    return image;
  });
}

void CJXQPDF_DocPageData::ReleaseImage(const CJXQPDF_Stream* stream) {
  const std::scoped_lock lock(document_.GetMutex());
  tables_->images.Erase(stream);
}
