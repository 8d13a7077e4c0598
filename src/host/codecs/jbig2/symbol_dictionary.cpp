/*
 * Decodes one symbol dictionary segment into the list of bitmaps that it exports. The header
 * settles the coding, the templates and the number of new symbols. Decode then prepares the
 * contexts and lets DictionaryDecoder append the new bitmaps to the inherited ones: one by one,
 * cut from one wide bitmap per class, or derived from earlier symbols. The runs that pick the
 * exported symbols come last. All these steps draw on one reader that moves through the data, so
 * the calls must keep the order of the stream.
 */
#include "host/codecs/jbig2/symbol_dictionary.h"

#include <numeric>

#include "base/limits.h"
#include "host/codecs/jbig2/text_region.h"

namespace host::jbig2 {
namespace {

// Charged for each height class and each export run, since an empty one adds no symbol and would
// otherwise cost nothing here.
constexpr uint64_t kWorkPerList = 64;

// Adds new symbols to the known ones. They come in classes of one height each.
class DictionaryDecoder {
 public:
  DictionaryDecoder(SymbolReader& reader, Symbols known, size_t total, Budget& budget)
      : reader_(reader), symbols_(std::move(known)), total_(total), budget_(budget) {}

  // `fill` reads one symbol's pixels into a white bitmap.
  template <class Fill>
  void ReadOneByOne(Fill fill) {
    while (StartClass()) {
      while (NextWidth(symbols_.size())) {
        Bitmap symbol(width_, height_, budget_);
        fill(symbol);
        Add(std::move(symbol));
      }
    }
  }

  void ReadClassByClass(HuffmanSymbolReader& reader) {
    while (StartClass()) {
      // All widths of a class precede its pixels, so they are gathered first. Widths of 5, 6, 8
      // and 8 make a bitmap 27 wide, which is cut at 0, 5, 11 and 19.
      std::vector<int64_t> widths;
      while (NextWidth(symbols_.size() + widths.size())) widths.push_back(width_);
      Bitmap collective(std::reduce(widths.begin(), widths.end()), height_, budget_);
      reader.ReadCollective(collective);
      int64_t x = 0;
      for (const int64_t width : widths) {
        Add(collective.Cut(x, 0, width, height_, budget_));
        x += width;
      }
    }
  }

  // Each is a refinement of an earlier symbol, or made of several.
  void ReadDerived(const RefinementTemplate& neighbours) {
    ReadOneByOne([&](Bitmap& symbol) {
      const int64_t parts = reader_.Read(Field::PartCount);
      // A single part needs no place in a strip: its id and offsets follow directly.
      if (parts != 1) {
        return DecodeTextRegion(reader_, {.instance_count = parts, .refinement = neighbours}, symbols_,
                                symbol, budget_);
      }
      // Braces evaluate from left to right, which keeps the three reads in stream order.
      const Reference reference{reader_.ReadSymbol(symbols_), reader_.Read(Field::RefinedX),
                                reader_.Read(Field::RefinedY)};
      reader_.ReadRefinement(neighbours, reference, symbol);
    });
  }

  // Runs of symbols that are left out and that are kept take turns.
  Symbols ReadExported() {
    Symbols exported;
    // The first run is left out, so keeping all of five symbols takes the runs 0 and 5.
    bool keeps = false;
    for (auto next = symbols_.begin(); next != symbols_.end(); keeps = !keeps) {
      // A run of zero does not move `next`, so the budget is what bounds a long row of them.
      budget_.SpendWork(kWorkPerList);
      const int64_t run = reader_.Read(Field::ExportRun);
      Require(run >= 0 && run <= symbols_.end() - next);
      if (keeps) exported.insert(exported.end(), next, next + run);
      next += run;
    }
    return exported;
  }

 private:
  bool StartClass() {
    if (symbols_.size() == total_) return false;
    budget_.SpendWork(kWorkPerList);
    height_ += reader_.Read(Field::HeightStep);
    width_ = 0;
    return true;
  }

  // The caller's count includes widths whose bitmaps are not cut yet. The end code is read even
  // after the last symbol of all; once the dictionary is full, another width is refused.
  bool NextWidth(size_t symbols_so_far) {
    const std::optional<int64_t> step = reader_.ReadOrEnd(Field::WidthStep);
    if (!step) return false;
    width_ += *step;
    Require(symbols_so_far < total_ && width_ >= 0 && width_ <= base::limits::kMaxJbig2Side);
    return true;
  }

  void Add(Bitmap symbol) { symbols_.push_back(std::make_shared<const Bitmap>(std::move(symbol))); }

  SymbolReader& reader_;
  Symbols symbols_;
  size_t total_;
  Budget& budget_;
  int64_t height_ = 0;
  int64_t width_ = 0;
};

struct Header {
  std::optional<TableChoice> tables;             // without them, coding is arithmetic
  std::optional<GenericTemplate> generic;        // with arithmetic coding
  std::optional<RefinementTemplate> refinement;  // if symbols derive from earlier ones
  bool inherits_contexts = false;
  bool retains_contexts = false;
  uint32_t new_count = 0;
};

Header ReadHeader(ByteReader& segment, std::span<const HuffmanTable* const> custom_tables) {
  Header header;
  // Bits are taken from the lowest up: 0x1002 sets bit 1, for refinement, and bit 12, which picks
  // its template.
  Flags flags(segment.Unsigned(2));
  const bool uses_huffman = flags.TakeBit();
  const bool refines = flags.TakeBit();
  // Taken under either coding, so that the bits behind them keep their places.
  Flags table_flags(flags.Take(6));
  header.inherits_contexts = flags.TakeBit();
  header.retains_contexts = flags.TakeBit();
  const unsigned shape = flags.Take(2);

  if (uses_huffman) {
    // Custom tables are handed out in the order of these calls.
    TableChoice& tables = header.tables.emplace(custom_tables);
    tables.Choose(Field::HeightStep, table_flags, {4, 5});
    tables.Choose(Field::WidthStep, table_flags, {2, 3});
    tables.Choose(Field::BitmapSize, table_flags, {1});
    tables.Choose(Field::PartCount, table_flags, {1});
  } else {
    header.generic = GenericTemplate::Read(shape, segment);
  }
  if (refines) header.refinement = RefinementTemplate::Read(flags.TakeBit(), segment);
  segment.Take(4);  // how many are exported shows later
  header.new_count = segment.Unsigned(4);
  return header;
}

template <class Reader>
SymbolDictionary Decode(Reader reader, const Header& header, SymbolInputs inputs, size_t total,
                        Budget& budget) {
  BitmapContexts& contexts = reader.GetBitmapContexts();
  if (header.inherits_contexts) {
    Require(inputs.last_dictionary && inputs.last_dictionary->retained_contexts);
    contexts = *inputs.last_dictionary->retained_contexts;
  }

  DictionaryDecoder decoder(reader, std::move(inputs.symbols), total, budget);
  if (header.refinement) {
    decoder.ReadDerived(*header.refinement);
  } else if constexpr (std::is_same_v<Reader, HuffmanSymbolReader>) {
    // Each reader type lacks the other's method, so this branch must be settled at compile time.
    decoder.ReadClassByClass(reader);
  } else {
    contexts.generic.resize(header.generic->CountContexts());
    decoder.ReadOneByOne([&](Bitmap& symbol) { reader.ReadGeneric(*header.generic, symbol); });
  }

  SymbolDictionary dictionary{decoder.ReadExported(), std::nullopt};
  if (header.retains_contexts) {
    budget.SpendMemory(contexts.generic.size() + contexts.refinement.size());
    dictionary.retained_contexts = std::move(contexts);
  }
  return dictionary;
}

}  // namespace

SymbolDictionary DecodeSymbolDictionary(ByteReader segment, SymbolInputs inputs, Budget& budget) {
  // The chosen tables keep a span over this vector, so it has to outlive the decoding.
  const std::vector<const HuffmanTable*> custom_tables = std::move(inputs.tables);
  const Header header = ReadHeader(segment, custom_tables);
  // Counted before `inputs` is moved from.
  const size_t total = inputs.symbols.size() + header.new_count;
  Require(total <= base::limits::kMaxJbig2Symbols);
  budget.SpendMemory(total * sizeof(Symbols::value_type));

  if (header.tables) {
    return Decode(HuffmanSymbolReader(segment.Rest(), *header.tables, total), header, std::move(inputs),
                  total, budget);
  }
  return Decode(ArithmeticSymbolReader(segment.Rest(), total), header, std::move(inputs), total, budget);
}

}  // namespace host::jbig2
