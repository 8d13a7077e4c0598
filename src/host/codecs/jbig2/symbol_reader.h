#pragma once

// Symbol dictionaries and text regions are made of the same numbers and bitmaps, whether these are coded
// arithmetically or by Huffman tables.

#include <memory>

#include "host/codecs/jbig2/huffman.h"
#include "host/codecs/jbig2/refinement_region.h"

namespace host::jbig2 {

// Each kind of number has its own table or contexts. S runs along a strip of text, T across.
enum class Field {
  HeightStep,
  WidthStep,
  BitmapSize,
  PartCount,
  ExportRun,
  FirstS,
  StepS,
  StripStep,
  TInStrip,
  IsRefined,
  RefinedWidth,
  RefinedHeight,
  RefinedX,
  RefinedY,
  RefinedSize,
};
inline constexpr size_t kFieldCount = static_cast<size_t>(Field::RefinedSize) + 1;

using Symbols = std::vector<std::shared_ptr<const Bitmap>>;

// What a dictionary has learnt about bitmaps; a later one may go on from there.
struct BitmapContexts {
  Contexts generic;
  Contexts refinement;
};

class SymbolReader {
 public:
  virtual ~SymbolReader() = default;

  // Returns nothing at the end of a list.
  virtual std::optional<int64_t> ReadOrEnd(Field field) = 0;
  // Reads fields that Huffman coding stores as plain bits.
  virtual int64_t ReadSmall(Field field, unsigned bits) = 0;
  virtual void ReadRefinement(const RefinementTemplate& neighbours, const Reference& reference,
                              Bitmap& bitmap) = 0;

  int64_t Read(Field field);
  const Bitmap& ReadSymbol(const Symbols& symbols);

  BitmapContexts& GetBitmapContexts() { return bitmap_contexts_; }

 private:
  virtual uint32_t ReadSymbolId() = 0;

  BitmapContexts bitmap_contexts_;
};

class ArithmeticSymbolReader final : public SymbolReader {
 public:
  ArithmeticSymbolReader(base::ByteSpan data, size_t symbol_count);

  std::optional<int64_t> ReadOrEnd(Field field) override;
  int64_t ReadSmall(Field field, unsigned) override { return Read(field); }
  void ReadRefinement(const RefinementTemplate& neighbours, const Reference& reference,
                      Bitmap& bitmap) override;
  void ReadGeneric(const GenericTemplate& neighbours, Bitmap& bitmap);

 private:
  uint32_t ReadSymbolId() override { return DecodeSymbolId(decoder_, id_contexts_); }

  ArithmeticDecoder decoder_;
  std::array<IntegerContexts, kFieldCount> field_contexts_{};
  Contexts id_contexts_;
};

// The table of each field: a standard one, or the next of those that the segment refers to.
class TableChoice {
 public:
  explicit TableChoice(std::span<const HuffmanTable* const> custom_tables);

  // Takes the field's selector from `flags`: an index into `standard_numbers`, or all ones.
  void Choose(Field field, Flags& flags, std::initializer_list<int> standard_numbers);
  const HuffmanTable& operator[](Field field) const { return *tables_[static_cast<size_t>(field)]; }

 private:
  std::span<const HuffmanTable* const> custom_tables_;
  std::array<const HuffmanTable*, kFieldCount> tables_;
};

class HuffmanSymbolReader final : public SymbolReader {
 public:
  // Ids are plain numbers until ReadIdCode is called.
  HuffmanSymbolReader(base::ByteSpan data, const TableChoice& tables, size_t symbol_count)
      : bits_(data), tables_(tables), symbol_count_(symbol_count) {}

  void ReadIdCode() { id_code_ = ReadSymbolIdCode(bits_, symbol_count_); }

  std::optional<int64_t> ReadOrEnd(Field field) override { return tables_[field].Read(bits_); }
  int64_t ReadSmall(Field, unsigned bits) override { return bits_.Read(bits); }
  void ReadRefinement(const RefinementTemplate& neighbours, const Reference& reference,
                      Bitmap& bitmap) override;
  // The symbols of one height, side by side.
  void ReadCollective(Bitmap& bitmap);

 private:
  uint32_t ReadSymbolId() override;
  base::ByteSpan TakeBytes(int64_t count);

  pdf::BitCursor bits_;
  TableChoice tables_;
  size_t symbol_count_;
  std::optional<PrefixCode> id_code_;
};

}  // namespace host::jbig2
