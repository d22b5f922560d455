#pragma once

#include <QList>
#include <QSet>
#include <algorithm>
#include <functional>
#include <optional>
#include <stdexcept>
#include <utility>

// The part of a list from one position up to another, by the rules of Python's slices: a negative
// position counts from the end, one past either end is clipped, and crossed positions give nothing.
template <typename List>
List slice(const List& list, qsizetype from, qsizetype to) {
  const qsizetype size = std::ssize(list);
  const auto clipped = [size](qsizetype position) {
    return std::clamp<qsizetype>(position < 0 ? position + size : position, 0, size);
  };
  const qsizetype first = clipped(from);
  const qsizetype last = std::max(first, clipped(to));
  return List(list.begin() + first, list.begin() + last);
}

// Where an index of Python points: a negative one counts from the end. Throws when that is outside.
inline qsizetype place_of_index(qsizetype index, qsizetype size) {
  if (index < -size || index >= size) throw std::out_of_range("a list has no such index");
  return index < 0 ? index + size : index;
}

// Every item once, at its first place. For items without qHash() there is
// unique_values_in_order().
template <typename Item>
QList<Item> unique_in_order(const QList<Item>& list) {
  QList<Item> result;
  QSet<Item> seen;
  for (const Item& item : list) {
    if (seen.contains(item)) continue;
    seen.insert(item);
    result += item;
  }
  return result;
}

// Appends an item that the list does not hold yet and tells whether it did. A null pointer and an
// empty std::optional are never appended.
template <typename Item>
bool append_unique_value(const std::type_identity_t<Item>& item, QList<Item>& list) {
  if constexpr (requires { *item; }) {
    if (!item) return false;
  }
  if (list.contains(item)) return false;
  list += item;
  return true;
}

// The same for objects, which are held by pointer; with `no_act` nothing happens.
template <typename Item>
bool append_unique_object(const std::type_identity_t<Item>& item, QList<Item>& list,
                          bool no_act = false) {
  return !no_act && append_unique_value(item, list);
}

template <typename Item>
QList<Item> unique_values_in_order(const QList<Item>& list) {
  QList<Item> result;
  for (const Item& item : list) append_unique_value(item, result);
  return result;
}

// The list without the items that the other one has, too.
template <typename Item>
QList<Item> without_items(QList<Item> list, const QList<Item>& others) {
  const QSet<Item> gone(others.begin(), others.end());
  if (!gone.isEmpty()) list.removeIf([&gone](const Item& item) { return gone.contains(item); });
  return list;
}

// `listA` and what `listB` has beyond it; repeats within `listB` stay.
template <typename Item>
QList<Item> merge_missing_items(const QList<Item>& listA, const QList<Item>& listB) {
  return listA + without_items(listB, listA);
}

template <typename Items, typename Known>
qsizetype count_shared_elements(const Items& now_elements, const Known& word_elements) {
  return std::count_if(now_elements.begin(), now_elements.end(),
                       [&](const auto& element) { return word_elements.contains(element); });
}

// Whether `letterA` stands somewhere directly before a member of `listA`.
template <typename Items, typename Item, typename Followers>
bool has_letter_followed_by(const Items& text_zimu_split, const Item& letterA,
                            const Followers& listA) {
  return std::adjacent_find(text_zimu_split.begin(), text_zimu_split.end(),
                            [&](const auto& letter, const auto& next) {
                              return letter == letterA && listA.contains(next);
                            }) != text_zimu_split.end();
}

// Shifts all distances by the same amount, so that the smallest is at least the minimum.
template <typename Number>
QList<Number> raise_distances_to_minimum(QList<Number> xdis_list, Number xdis_min_allowed) {
  const auto smallest = std::min_element(xdis_list.cbegin(), xdis_list.cend());
  if (smallest == xdis_list.cend() || *smallest >= xdis_min_allowed) return xdis_list;
  const Number rise = xdis_min_allowed - *smallest;
  for (Number& distance : xdis_list) distance += rise;
  return xdis_list;
}

// Joins neighbouring groups, from the left, as long as none outgrows the largest one. Changes the
// list and gives it back.
template <typename Group>
QList<Group>& merge_adjacent_groups(QList<Group>& groups) {
  qsizetype limit = 0;
  for (const Group& group : std::as_const(groups)) limit = std::max(limit, group.size());
  for (qsizetype i = 0; i + 1 < groups.size();) {
    if (groups[i].size() + groups[i + 1].size() > limit) {
      ++i;
    } else {
      const Group next = groups.takeAt(i + 1);
      groups[i] += next;
    }
  }
  return groups;
}

// Steps from a tree of maps into the element under each key but the last: the map that holds the
// entry with this address. Null when a key on the way is missing.
template <typename Grid, typename Key>
const Grid* grid_parent_of_category(const Grid& canvas_whole_grid, const QList<Key>& rectcategory) {
  const Grid* grid = &canvas_whole_grid;
  for (qsizetype i = 0; i + 1 < rectcategory.size(); ++i) {
    const auto next = grid->find(rectcategory[i]);
    if (next == grid->end()) return nullptr;
    grid = &*next;
  }
  return grid;
}

// What the first entry with this start line holds beside it.
template <typename Value>
std::optional<Value> find_function_by_start_line(
    int start_lineno, const QList<QList<std::pair<int, Value>>>& all_functions) {
  for (const auto& group : all_functions) {
    for (const auto& [first_line, value] : group) {
      if (first_line == start_lineno) return value;
    }
  }
  return std::nullopt;
}

inline constexpr std::identity return_text_unchanged;
