#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "base/list_tools.h"

// A list that reports each change. It changes the list that it was given, which others may share.
// What it does not hold can't be read, replaced or removed: that throws std::out_of_range.
template <typename Item, typename Entry = Item>
class ObservedItemList {
 public:
  // Keeps an entry for each appended item, such as the line from which it was deleted.
  struct Updates {
    std::shared_ptr<QList<Entry>> entries;
    std::function<std::optional<Entry>(const Item&)> upitem;  // none while a file is being read
  };

  explicit ObservedItemList(std::shared_ptr<QList<Item>> items = nullptr,
                            std::function<void()> callback = {},
                            std::optional<Updates> updates = {})
      : items_(items ? std::move(items) : std::make_shared<QList<Item>>()),
        callback_(std::move(callback)),
        updates_(std::move(updates)) {}

  const QList<Item>& items() const { return *items_; }
  const Item& operator[](qsizetype index) const {
    return items()[place_of_index(index, items().size())];
  }

  void append(Item item) {  // a copy, since it may be one of the list's own
    items_->append(item);
    const std::optional<Entry> entry = updates_ ? updates_->upitem(item) : std::nullopt;
    if (entry) updates_->entries->append(*entry);
    report();
  }
  void replace(qsizetype index, const Item& item) {
    items_->replace(place_of_index(index, items().size()), item);
    report();
  }
  void remove(const Item& item) {
    if (!items_->removeOne(item)) throw std::out_of_range("the list does not hold the item");
    report();
  }
  void clear() {
    items_->clear();
    if (updates_) updates_->entries->clear();
    report();
  }

 private:
  void report() {
    if (callback_) callback_();
  }

  std::shared_ptr<QList<Item>> items_;
  std::function<void()> callback_;
  std::optional<Updates> updates_;
};
