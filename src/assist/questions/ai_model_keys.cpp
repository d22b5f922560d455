#include "assist/questions/ai_model_keys.h"

#include <QFile>

#include "base/files.h"
#include "base/python_text.h"
#include "canvas/document/file_writer.h"

namespace {

constexpr char using_entry[] = "using";

}  // namespace

const QStringList& AiModelKeys::known_ai_models() {
  static const QStringList models = {"gemini-1.5-pro-latest",
                                     "gemini-1.5-flash-latest",
                                     "gemini-2.0-flash-exp",
                                     "gemini-2.5-pro",
                                     "gemini-2.5-flash",
                                     "gemini-2.5-flash-lite-preview",
                                     "grok-3-latest",
                                     "grok-4-latest",
                                     "moonshot-v1-8k",
                                     "moonshot-v1-32k",
                                     "moonshot-v1-128k",
                                     "kimi-k2-0711-preview",
                                     "kimi-latest",
                                     "qwen-plus",
                                     "qwen3-coder-plus",
                                     "qwen-plus-latest",
                                     "others"};
  return models;
}

void AiModelKeys::load(const QString& res_folder_path) {
  path_ = res_folder_path + "/ai_model_words.txt";
  writer_ = new FileWriter(path_);
  writer_->setParent(this);
  connect(writer_, &FileWriter::write_failed, this, &AiModelKeys::write_failed);

  QFile file(path_);
  QByteArray content;
  if (file.open(QIODevice::ReadOnly))
    content = file.readAll();
  else
    file.open(QIODevice::WriteOnly | QIODevice::NewOnly);  // so that the user finds it
  make_private(path_);
  for (const QString& line : split_lines(QString::fromUtf8(content))) {
    const QStringList words = split_words(line);
    if (words.size() != 2) continue;
    if (words[0] == using_entry) current_ai_model_ = words[1];
    if (words[0] == using_entry || known_ai_models().contains(words[0]))
      set_entry(words[0], words[1]);
  }
}

void AiModelKeys::change_ai_model(const QString& model, const QString& key) {
  // A copied key can bring line breaks and characters that nobody sees.
  QString visible_key = key;
  visible_key.removeIf([](QChar each) { return each.isSpace() || !each.isPrint(); });
  if (visible_key.isEmpty() && !has_key(model)) return;
  if (!visible_key.isEmpty()) set_entry(model, visible_key);
  set_entry(using_entry, model);
  current_ai_model_ = model;
  if (writer_) {
    QString content;
    for (const auto& [name, value] : std::as_const(ai_model_keys_))
      content += name + ' ' + value + '\n';
    writer_->write_with([path = path_, bytes = content.toUtf8()] {
      return FileWriter::Outcome{write_private_file(path, bytes)};
    });
  }
  emit changed();
}

QString AiModelKeys::key(const QString& model) const {
  for (const auto& [name, value] : ai_model_keys_)
    if (name == model) return value;
  return {};
}

void AiModelKeys::set_entry(const QString& name, const QString& value) {
  for (Entry& each : ai_model_keys_) {
    if (each.name != name) continue;
    each.value = value;
    return;
  }
  ai_model_keys_.append({name, value});
}
