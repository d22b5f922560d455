#include "assist/questions/prompt_list.h"

#include <QFile>

#include "base/background.h"
#include "base/files.h"
#include "base/python_text.h"

namespace {

QStringList without_blank_lines(const QString& text) {
  QStringList lines = with_line_feeds(text).split('\n');
  lines.removeIf([](const QString& line) { return is_blank(line); });
  return lines;
}

QStringList split_prompts(const QString& text) {
  QStringList prompts;
  QString prompt;
  for (const QString& line : (text + '\n').split('\n')) {
    if (!is_blank(line))
      prompt += line + '\n';
    else if (!prompt.isEmpty())
      prompts += strip(std::exchange(prompt, {}));
  }
  return prompts;
}

// All of it or nothing.
Result<> append_to_file(const QString& path, const QByteArray& text) {
  QFile file(path);
  const bool is_open = file.open(QIODevice::Append | QIODevice::Unbuffered);
  const qint64 old_size = file.size();
  if (is_open && file.write(text) == text.size()) return {};
  const QString reason = file.errorString();
  if (is_open) file.resize(old_size);
  return could_not_save(path, reason);
}

// Gives all prompts that the file holds then.
Result<QStringList> update_prompt_file(const QString& path, const QStringList& new_prompts) {
  if (!QFile::exists(path))
    if (const Result<> created = append_to_file(path, {}); !created) return Error{created.error()};
  Result<QString> text = read_text(path);
  if (!text) return Error{text.error()};
  text->remove(QChar(QChar::ByteOrderMark));
  if (!new_prompts.isEmpty()) {
    QString addition = text->isEmpty() || text->endsWith('\n') ? "" : "\n";
    for (const QString& prompt : new_prompts) addition += '\n' + prompt + '\n';
    if (const Result<> added = append_to_file(path, addition.toUtf8()); !added)
      return Error{added.error()};
    *text += addition;
  }
  return split_prompts(*text);
}

}  // namespace

void PromptList::read_prompts_file(const QString& res_folder_path) {
  prompt_file_path_ = res_folder_path + "/prompts.txt";
  update();
}

void PromptList::add_prompt(const QString& text) {
  const QString prompt = strip(without_blank_lines(text).join('\n'));
  if (prompt.isEmpty()) return;
  unsaved_ += prompt;
  update();
}

void PromptList::update() {
  if (std::exchange(is_updating_, true)) return;
  const auto update_file = [path = prompt_file_path_, unsaved = unsaved_] {
    return update_prompt_file(path, unsaved);
  };
  const auto take_result = [this, tried = unsaved_.size()](const Result<QStringList>& prompts) {
    is_updating_ = false;
    const bool has_more = unsaved_.size() > tried;
    if (prompts) {
      prompts_ = *prompts;
      unsaved_.remove(0, tried);
    } else {
      emit write_failed(prompts.error());
    }
    if (has_more) update();
  };
  in_background(this, update_file, take_result);
}
