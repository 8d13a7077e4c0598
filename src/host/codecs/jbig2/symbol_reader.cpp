/*
 * Reads numbers, symbol ids and bitmaps from either coding behind one interface. The arithmetic
 * reader passes everything through a single decoder, with separate contexts for each field. The
 * Huffman reader moves a bit cursor through the data and steps over whole bytes where a bitmap is
 * embedded. Both keep their position between calls, so callers must ask for things in the order in
 * which they were written.
 */
#include "host/codecs/jbig2/symbol_reader.h"

#include <algorithm>
#include <bit>

namespace host::jbig2 {

int64_t SymbolReader::Read(Field field) {
  const std::optional<int64_t> value = ReadOrEnd(field);
  Require(value.has_value());
  return *value;
}

const Bitmap& SymbolReader::ReadSymbol(const Symbols& symbols) {
  const uint32_t id = ReadSymbolId();
  // Ids can exceed the list: five symbols take three bits, which reach up to 7. While a dictionary
  // is being decoded, its later symbols have ids but no bitmaps yet.
  Require(id < symbols.size());
  return *symbols[id];
}

ArithmeticSymbolReader::ArithmeticSymbolReader(base::ByteSpan data, size_t symbol_count)
    : decoder_(data), id_contexts_(std::bit_ceil(symbol_count)) {}

std::optional<int64_t> ArithmeticSymbolReader::ReadOrEnd(Field field) {
  return DecodeInteger(decoder_, field_contexts_[static_cast<size_t>(field)]);
}

void ArithmeticSymbolReader::ReadRefinement(const RefinementTemplate& neighbours, const Reference& reference,
                                            Bitmap& bitmap) {
  DecodeRefinementRegion(decoder_, GetBitmapContexts().refinement, neighbours, reference,
                         /*marks_predicted_rows=*/false, bitmap);
}

void ArithmeticSymbolReader::ReadGeneric(const GenericTemplate& neighbours, Bitmap& bitmap) {
  DecodeGenericRegion(decoder_, GetBitmapContexts().generic, neighbours, {}, bitmap);
}

// The tables that need no choosing are those for symbols made of other symbols (table 17).
TableChoice::TableChoice(std::span<const HuffmanTable* const> custom_tables) : custom_tables_(custom_tables) {
  constexpr std::pair<Field, int> kOtherThanFirst[] = {
      {Field::FirstS, 6},         {Field::StepS, 8},     {Field::StripStep, 11}, {Field::RefinedWidth, 15},
      {Field::RefinedHeight, 15}, {Field::RefinedX, 15}, {Field::RefinedY, 15}};
  tables_.fill(&HuffmanTable::Standard(1));
  for (const auto& [field, number] : kOtherThanFirst)
    tables_[static_cast<size_t>(field)] = &HuffmanTable::Standard(number);
}

void TableChoice::Choose(Field field, Flags& flags, std::initializer_list<int> standard_numbers) {
  // Wide enough to leave all ones free for a custom table. Two standard tables take two bits: 0
  // and 1 pick one of them, 2 is refused and 3 means custom.
  const unsigned bits = std::bit_width(standard_numbers.size());
  const unsigned selector = flags.Take(bits);
  const HuffmanTable*& table = tables_[static_cast<size_t>(field)];
  if (selector < standard_numbers.size()) {
    table = &HuffmanTable::Standard(standard_numbers.begin()[selector]);
    return;
  }
  Require(selector == (1u << bits) - 1 && !custom_tables_.empty());
  table = custom_tables_.front();
  // Each custom table serves one field, so the order of the calls decides which field gets which.
  custom_tables_ = custom_tables_.subspan(1);
}

uint32_t HuffmanSymbolReader::ReadSymbolId() {
  if (id_code_) return id_code_->Read(bits_);
  // Four symbols take two bits and five take three; with one symbol or none, an id is still one
  // bit.
  return bits_.Read(std::bit_width(std::max<size_t>(symbol_count_, 2) - 1));
}

void HuffmanSymbolReader::ReadRefinement(const RefinementTemplate& neighbours, const Reference& reference,
                                         Bitmap& bitmap) {
  // Every refinement has a decoder of its own, while the contexts carry over from one to the next.
  ArithmeticDecoder decoder(TakeBytes(Read(Field::RefinedSize)));
  DecodeRefinementRegion(decoder, GetBitmapContexts().refinement, neighbours, reference,
                         /*marks_predicted_rows=*/false, bitmap);
}

void HuffmanSymbolReader::ReadCollective(Bitmap& bitmap) {
  // A size of zero announces rows that are not compressed.
  if (const int64_t compressed_size = Read(Field::BitmapSize); compressed_size != 0) {
    pdf::BitCursor bits(TakeBytes(compressed_size));
    return DecodeMmrRegion(bits, bitmap);
  }
  ByteReader rows(TakeBytes(bitmap.RowSize() * bitmap.Height()));
  for (int y = 0; y < bitmap.Height(); ++y) bitmap.SetRow(y, rows.Take(bitmap.RowSize()), /*invert=*/false);
}

base::ByteSpan HuffmanSymbolReader::TakeBytes(int64_t count) {
  // Embedded bitmaps start at a whole byte, and the codes after them resume right behind their
  // last one.
  bits_.AlignToByte();
  const base::ByteSpan bytes = ByteReader(bits_.Bytes().subspan(bits_.BytesTouched())).Take(count);
  bits_.Skip(bytes.size() * 8);
  return bytes;
}

}  // namespace host::jbig2
