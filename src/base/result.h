#pragma once

#include <optional>
#include <utility>
#include <variant>

#include "base/ui_text.h"

// Why something failed, as a sentence for the user.
struct Error {
  UiText text;
};

// What an operation gives back that can fail: its value, or an Error. Used like std::expected.
template <typename Value = void>
class [[nodiscard]] Result {
 public:
  Result(Value value) : content_(std::in_place_index<0>, std::move(value)) {}
  Result(Error error) : content_(std::in_place_index<1>, std::move(error)) {}

  bool has_value() const { return content_.index() == 0; }
  explicit operator bool() const { return has_value(); }

  const Value& operator*() const& { return std::get<0>(content_); }
  Value& operator*() & { return std::get<0>(content_); }
  // By value, so that `for (... : *read_lines(path))` does not run over a dead temporary.
  Value operator*() && { return std::get<0>(std::move(content_)); }
  const Value* operator->() const { return &std::get<0>(content_); }
  Value* operator->() { return &std::get<0>(content_); }

  Value value_or(Value other) const { return has_value() ? **this : std::move(other); }
  const UiText& error() const { return std::get<1>(content_).text; }

 private:
  std::variant<Value, Error> content_;
};

template <>
class [[nodiscard]] Result<void> {
 public:
  Result() = default;
  Result(Error error) : error_(std::move(error)) {}

  bool has_value() const { return !error_; }
  explicit operator bool() const { return has_value(); }
  const UiText& error() const { return error_.value().text; }

 private:
  std::optional<Error> error_;
};
