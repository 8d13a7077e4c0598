/*
 * Pins down when holders of a record share it and when its value ends. A change through one of two
 * holders must not show in the other, and the last holder to let go ends the value, which a
 * weak_ptr makes visible.
 */
#include "base/shared_record.h"

#include <gtest/gtest.h>

#include <memory>

#include "base/private_data.h"

namespace base {
namespace {

TEST(SharedRecord, CopiesOnlyWhenASharedRecordIsChanged) {
  SharedRecord<int> first;
  first.GetModify() = 1;
  SharedRecord<int> second = first;
  EXPECT_EQ(second.Get(), first.Get());

  int& changed = second.GetModify();
  changed += 1;
  EXPECT_EQ(*first, 1);
  EXPECT_EQ(*second, 2);
  // The first change already parted the two, so asking again must yield the same object, not one
  // more copy.
  EXPECT_EQ(&second.GetModify(), &changed);
}

TEST(SharedRecord, TheLastHolderEndsTheRecord) {
  SharedRecord<std::shared_ptr<int>> first;
  const std::weak_ptr<int> alive = first.Emplace(std::make_shared<int>());
  auto second = first;
  first.Release();
  EXPECT_FALSE(alive.expired());
  second = {};
  EXPECT_TRUE(alive.expired());
}

TEST(PrivateData, EndsReplacedDataButNotRemovedData) {
  const char key = 0;
  CJXQ_PrivateData store;
  auto data = std::make_shared<int>(1);
  const std::weak_ptr<int> first = data;
  // Moved in, so that no strong reference stays here to keep `first` from expiring.
  store.SetPrivateData(&key, std::move(data));
  store.SetPrivateData(&key, std::make_shared<int>(2));
  EXPECT_TRUE(first.expired());
  EXPECT_EQ(*store.GetPrivateData<int>(&key), 2);
  EXPECT_EQ(*std::static_pointer_cast<int>(store.RemovePrivateData(&key)), 2);
  EXPECT_EQ(store.GetPrivateData<int>(&key), nullptr);
}

}  // namespace
}  // namespace base
