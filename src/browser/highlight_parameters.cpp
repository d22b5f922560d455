#include "browser/highlight_parameters.h"

#include <QDir>

#include "base/files.h"
#include "base/ordered_json.h"

namespace {

std::optional<int> to_int(const Json& value) {
  const qint64 number = value.to_integer(LLONG_MAX);
  return std::in_range<int>(number) ? std::optional(int(number)) : std::nullopt;
}

Error wrong_value(const QString& key) {
  return Error{ui_text("“%1” has a value that can't be used.", "“%1”的值无法使用。").arg(key)};
}

Result<ScoredKeywords> read_keywords(const Json& value) {
  if (value.type() != Json::Type::Object) return wrong_value("keywords");
  ScoredKeywords keywords;
  for (const auto& [keyword, score] : value.to_object()) {
    const std::optional<int> number = to_int(score);
    if (!number) return wrong_value(keyword);
    keywords.emplace_back(keyword, *number);
  }
  return keywords;
}

Result<QStringList> read_words(const JsonObject& members, const QString& key) {
  const Json value = members[key];
  if (value.type() != Json::Type::Array) return wrong_value(key);
  QStringList words;
  for (const Json& word : value) {
    if (word.type() != Json::Type::String) return wrong_value(key);
    words += word.to_string();
  }
  return words;
}

Result<std::optional<QPoint>> read_position(const JsonObject& members) {
  if (!members.contains("position")) return std::optional<QPoint>();
  const Json position = members["position"];
  const std::optional<int> x = to_int(position["x"]);
  const std::optional<int> y = to_int(position["y"]);
  if (!x || !y) return wrong_value("position");
  return std::optional(QPoint(*x, *y));
}

}  // namespace

Result<QString> write_highlight_parameters(const HighlightParameters& parameters,
                                           const QString& config_dir, const QString& name) {
  if (name.contains('/') || name.contains('\\'))
    return Error{ui_text("The name must not contain “/” or “\\”.", "名称中不能含有“/”或“\\”。")};
  JsonObject keywords;
  for (const auto& [keyword, score] : parameters.words.keywords) keywords.set(keyword, score);
  JsonObject members = {
      {"keywords", keywords},
      {"banned_keywords", json_array(parameters.words.banned_keywords)},
      {"confidential_keywords", json_array(parameters.words.confidential_keywords)},
      {"enable_highlight", parameters.enable_highlight}};
  if (const auto position = parameters.position.value_or(std::nullopt))
    members.set("position", JsonObject{{"x", position->x()}, {"y", position->y()}});
  QDir().mkpath(config_dir);
  const QString path = config_dir + '/' + name + ".json";
  const Result<> written = write_file(path, json_text(members, {.indent = 4}).toUtf8());
  if (!written) return Error{written.error()};
  return path;
}

Result<std::optional<HighlightParameters>> read_highlight_parameters(const QString& path) {
  const Result<QByteArray> content = read_file(path);
  if (!content) return Error{content.error()};
  const Result<Json> file = parse_json(*content);
  if (!file) return Error{file.error()};
  if (file->type() != Json::Type::Object)
    return Error{ui_text("%1 is no configuration.", "%1 不是配置文件。").arg(path)};
  const JsonObject members = file->to_object();
  for (const char* key :
       {"keywords", "banned_keywords", "confidential_keywords", "enable_highlight"}) {
    if (!members.contains(key)) return std::optional<HighlightParameters>();
  }
  const auto keywords = read_keywords(members["keywords"]);
  if (!keywords) return Error{keywords.error()};
  const auto banned_keywords = read_words(members, "banned_keywords");
  if (!banned_keywords) return Error{banned_keywords.error()};
  const auto confidential_keywords = read_words(members, "confidential_keywords");
  if (!confidential_keywords) return Error{confidential_keywords.error()};
  const Json enable_highlight = members["enable_highlight"];
  if (enable_highlight.type() != Json::Type::Bool) return wrong_value("enable_highlight");
  return std::optional(HighlightParameters{{*keywords, *banned_keywords, *confidential_keywords},
                                           enable_highlight.to_bool(),
                                           read_position(members)});
}
