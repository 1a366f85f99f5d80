#include "platform/runtime/object.h"

#include <gtest/gtest.h>

#include "platform/properties/string_list.h"
#include "platform/runtime/collection.h"
#include "platform/runtime/component.h"

namespace vexa {
namespace {

class Watcher : public TComponent {
 public:
  Watcher(TComponent* owner, std::string& log, std::string name)
      : TComponent(owner), log_(log), name_(name) {}
  ~Watcher() override { log_ += "-" + name_; }

 protected:
  void ComponentRemoved(TComponent*) override { log_ += " " + name_ + " hears"; }

 private:
  std::string& log_;
  std::string name_;
};

TEST(Component, OwnerFreesWhatItOwns) {
  std::string log;
  {
    Watcher owner(nullptr, log, "owner");
    auto* a = new Watcher(&owner, log, "a");
    auto* b = new Watcher(&owner, log, "b");
    new Watcher(b, log, "c");
    delete a;
    EXPECT_EQ(log, "-a owner hears");
    log.clear();
  }
  EXPECT_EQ(log, "-owner-b-c");
}

TEST(Component, OthersHearOfTheEnd) {
  std::string log;
  auto a = std::make_unique<Watcher>(nullptr, log, "a");
  auto b = std::make_unique<Watcher>(nullptr, log, "b");
  a->FreeNotification(b.get());
  b->FreeNotification(a.get());  // once is enough
  a.reset();
  EXPECT_EQ(log, "-a b hears");
  b.reset();
  EXPECT_EQ(log, "-a b hears-b");
}

class Item : public TCollectionItem {
 public:
  static const ClassInfo kClass;
  const ClassInfo& Class() const override { return kClass; }
  void Assign(const TPersistent* source) override {
    auto* other = dynamic_cast<const Item*>(source);
    if (!other) return TPersistent::Assign(source);
    SetValue(other->value);
  }
  void SetValue(int newValue) { value = newValue; }
  int value = 0;
};
const ClassInfo Item::kClass{"Item", []() -> std::unique_ptr<TObject> { return std::make_unique<Item>(); }};

class Items : public TCollection {
 public:
  Items() : TCollection(Item::kClass) {}
};

TEST(Collection, KeepsItemsInOrder) {
  Items items;
  static_cast<Item*>(items.Add())->SetValue(1);
  static_cast<Item*>(items.Insert(0))->SetValue(2);
  EXPECT_EQ(items.Item(1)->Index(), 1);
  EXPECT_EQ(items.Item(0)->DisplayName(), u"Item");

  Items copy;
  copy.Add();
  copy.Assign(&items);
  ASSERT_EQ(copy.Count(), 2);
  EXPECT_EQ(static_cast<Item*>(copy.Item(0))->value, 2);

  copy.Delete(0);
  EXPECT_EQ(static_cast<Item*>(copy.Item(0))->value, 1);
  EXPECT_THROW(copy.Delete(1), std::out_of_range);
}

TEST(Object, ClassesAndCasts) {
  std::unique_ptr<TObject> made = std::make_unique<TStringList>();
  EXPECT_EQ(&made->Class(), &TStringList::kClass);
  EXPECT_NE(As<TStringList>(made.get()), nullptr);
  EXPECT_EQ(As<TComponent>(made.get()), nullptr);
  EXPECT_THROW(Cast<TComponent>(made.get()), ConvertError);
}

TEST(Object, ForeignClassesAreNotAssigned) {
  TStringList list;
  TComponent component;
  try {
    list.Assign(&component);
    FAIL();
  } catch (const ConvertError& error) {
    EXPECT_STREQ(error.what(), "Cannot assign a TComponent to a TStringList.");
  }
  EXPECT_THROW(list.Assign(nullptr), ConvertError);
}

}  // namespace
}  // namespace vexa
