#include "assist/server/agent_answers.h"

#include <QFileInfo>
#include <algorithm>

#include "base/background.h"
#include "base/paths.h"
#include "base/python_text.h"
#include "canvas/canvas_host.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/text_change.h"

namespace {

constexpr char default_tool_name[] = "scraper_project.py";

// A name from outside for a file in the folder of the user's tools. Only a plain name is taken.
QString tool_file_name(const Json& create_file_name) {
  constexpr qsizetype most_bytes = 200;  // a number may follow
  QString name = strip(create_file_name.to_string());
  if (name.endsWith(".py", Qt::CaseInsensitive)) name.chop(3);
  const bool is_plain = !name.isEmpty() && !name.startsWith('.') && !name.contains("..") &&
                        !name.contains('/') && !name.contains('\\') &&
                        name.toUtf8().size() <= most_bytes &&
                        std::ranges::all_of(name.toUcs4(), is_printable);
  return is_plain ? name + ".py" : default_tool_name;
}

JsonObject function_request(const FunctionQuestion& question, const QString& org_task) {
  JsonObject content{{"query", question.query},
                     {"question_type", question.query},
                     {"addtion_info", question.addtion_info}};
  if (question.query == "find_skulo") content.set("org_task", org_task);
  return content;
}

UiText new_function_question() {
  return ui_text(
      "The server agent has sent a better function for \"%1\". Put it into the file "
      "and run it? For this file you are asked only once.",
      "服务器智能体发来了“%1”的改进函数。要写入该文件并运行吗？每个文件只询问一次。");
}

UiText new_text_question() {
  return ui_text(
      "The server agent has sent code for \"%1\". Put it into the file and run it? "
      "For this file you are asked only once.",
      "服务器智能体发来了“%1”的代码。要写入该文件并运行吗？每个文件只询问一次。");
}

UiText changed_text_question() {
  return ui_text(
      "The server agent has sent code for \"%1\", but has not seen the latest changes there. "
      "Replace them and run it? Undo brings them back.",
      "服务器智能体发来了“%1”的代码，但没有看到其中的最新修改。要替换它们并运行吗？撤销可恢复。");
}

// The user may have another file with the same name, which stays as it is.
UiText new_tool_question() {
  return ui_text(
      "The server agent has sent the new tool \"%1\". Save and run it? "
      "For this file you are asked only once.",
      "服务器智能体发来了新工具“%1”。要保存并运行吗？每个文件只询问一次。");
}

}  // namespace

AgentAnswers::AgentAnswers(ServerRelay& relay, CanvasHost& host, AgentWindow& window,
                           const QString& scraper_folder)
    : relay_(relay), host_(host), window_(window), scraper_folder_(scraper_folder) {
  connect(&relay_, &ServerRelay::answered, this, &AgentAnswers::receive_from_https);
  connect(&relay_, &ServerRelay::abandoned, this, [](const AgentRequest& request) {
    if (request.program) request.program({}, {});
  });
}

void AgentAnswers::ask_for_function(const FunctionQuestion& question, const QObject* asker,
                                    const FunctionAnswer& answer) {
  if (asker == refused_program_) return answer({}, {});
  if (!relay_.is_set_up())
    return answer({}, ui_text("Better versions of functions come from a server agent. The README "
                              "tells how to set one up.",
                              "函数的改进版本由服务器智能体提供。README 说明了如何设置。"));
  const auto read_task = [question]() -> Result<QString> { return get_org_task(question.file); };
  const auto ask = [=, this, asker = QPointer(asker)](const Result<QString>& org_task) {
    if (!asker) return;
    relay_.send_dict_info_to_fuwuqi({.content = function_request(question, org_task.value_or({})),
                                     .target_file = question.file,
                                     .program = answer,
                                     .asker = asker});
  };
  in_background(this, read_task, ask);
}

void AgentAnswers::follow_files(const QString& old_path, const QString& new_path) {
  for (const auto& [file, code] : QHash(trusted_files_).asKeyValueRange()) {
    if (!is_path_inside_folder(old_path, file)) continue;
    trusted_files_.remove(file);
    if (!new_path.isEmpty()) trusted_files_.insert(path_after_move(file, old_path, new_path), code);
  }
}

void AgentAnswers::receive_from_https(const Json& answer, const AgentRequest& request) {
  const JsonObject content = answer.to_object();
  const bool more_follows = content.contains("wait_for_new_code");
  if (request.program) {
    if (!more_follows) take_function(answer, request);
    return;
  }
  if (more_follows) window_.forget_new_code();
  const bool has_failed = content.contains("err info");
  if (content["answer_type"] == "new_code" && !has_failed) return take_new_code(answer, request);
  emit other_answered(answer, request);
}

void AgentAnswers::take_function(const Json& answer, const AgentRequest& request) {
  const QString function_str = answer["function_str"].to_string();
  const QString beginning = asked_function(request.content["query"].to_string());
  const auto check = [=] { return defines_function(function_str, beginning); };
  in_background(this, check, [=, this, asker = QPointer(request.asker)](bool is_function) {
    if (!asker) return;  // the user has stopped the program
    if (!is_function) {
      const QString error = readable_text(answer["err info"]);
      return request.program(
          {}, error.isEmpty() ? ui_text("The server agent has sent no new function that works.",
                                        "服务器智能体没有发来可用的新函数。")
                              : ui_text(error, error));
    }
    const auto take = [=, this](bool agreed) {
      if (agreed)
        return window_.write_canvases([=, this] { change_function(function_str, request); });
      refused_program_ = asker;
      request.program({}, {});
    };
    ask_to_run(request.target_file, new_function_question(), take, asker);
  });
}

void AgentAnswers::change_function(const QString& function_str, const AgentRequest& request) {
  const QString beginning = asked_function(request.content["query"].to_string());
  const auto replace = [=, file = request.target_file] {
    return replace_function_in_file(file, beginning, function_str);
  };
  in_background(this, replace, [=, this](const Result<>& replaced) {
    if (!replaced) {
      const auto& [english, chinese] = replaced.error();
      return request.program(function_str,
                             {"The new function runs, but the file stays as it was. " + english,
                              "新函数已在运行，但文件保持不变。" + chinese});
    }
    // It may have several paths, and a look costs little.
    for (const CanvasWidget* canvas : host_.canvas_widgets())
      canvas->canvas_scene()->saving().look();
    request.program(function_str, {});
  });
}

void AgentAnswers::take_new_code(const Json& answer, const AgentRequest& request) {
  const QString code = answer["new_code"].to_string();
  if (is_blank(code))
    return window_.tell(ui_text("The server agent has sent new code, but it is empty.",
                                "服务器智能体发来的新代码是空的。"));
  const bool takes_code = host_.state.vibe_coding;
  window_.show_new_code(code, request, !takes_code);
  if (!takes_code) return;
  const bool makes_tool = answer.to_object().contains("create_file_name");
  if (makes_tool || request.target_file.isEmpty())
    return offer_tool(tool_file_name(answer["create_file_name"]), code);
  offer_code(code, request);
}

// It comes by itself, and somebody may have worked on the file since the agent has seen it.
void AgentAnswers::offer_code(const QString& code, const AgentRequest& request) {
  const QString& file = request.target_file;
  host_.open_behind(file, [=, this, asker = QPointer(request.asker)](CanvasWidget* canvas) {
    if (!asker) return;  // the user has left the agent
    const QString text = canvas->canvas_scene()->document().text();
    const bool has_changed = trusted_files_.contains(file) && text != trusted_files_.value(file) &&
                             text != request.target_text;
    if (has_changed) trusted_files_.remove(file);
    const auto take = [=, this](bool agreed) {
      if (agreed) change_and_run(file, code);
    };
    ask_to_run(file, has_changed ? changed_text_question() : new_text_question(), take, asker);
  });
}

void AgentAnswers::offer_tool(const QString& file_name, const QString& code) {
  const auto find_path = [=, folder = scraper_folder_] {
    return new_scraper_project_path(folder, file_name);
  };
  in_background(this, find_path, [=, this](const QString& free_path) {
    trusted_files_.remove(free_path);  // the file for which the user has agreed is gone
    ask_to_run(free_path, new_tool_question(), [=, this](bool agreed) {
      if (agreed) make_tool(QFileInfo(free_path).fileName(), code);
    });
  });
}

void AgentAnswers::make_tool(const QString& file_name, const QString& code) {
  const auto make = [=, folder = scraper_folder_] {
    return create_scraper_project_file(folder, file_name);
  };
  in_background(this, make, [=, this](const Result<QString>& path) {
    if (!path) return window_.tell(path.error());
    trusted_files_.insert(*path, {});  // it may be written in another way
    window_.tool_made();
    // One may still show an earlier file with this name.
    for (const CanvasWidget* canvas : host_.canvas_widgets())
      if (canvas->widget_file_path == *path) canvas->canvas_scene()->saving().take_file(*path, {});
    change_and_run(*path, code);
  });
}

void AgentAnswers::change_and_run(const QString& file, const QString& code) {
  host_.open_behind(file, [=, this](CanvasWidget* canvas) {
    CanvasScene& scene = *canvas->canvas_scene();
    if (scene.document().text() != trusted_files_.value(file)) scene.saving().copy_again();
    change_text(scene, code);
    trusted_files_[file] = code;
    scene.saving().write_soon();  // also when it has shown the same code before
    emit code_changed(file);
    window_.run_target(file);
  });
}

void AgentAnswers::ask_to_run(const QString& file, const UiText& question,
                              const std::function<void(bool)>& answer, const QObject* asker) {
  if (trusted_files_.contains(file)) return answer(true);
  relay_.ask_user(
      question.arg(QFileInfo(file).fileName()), ui_text("Run", "运行"), ui_text("Cancel", "取消"),
      [this, guard = QPointer(this), file, answer](bool agreed) {
        if (!guard) return;
        if (agreed) trusted_files_.insert(file, {});
        answer(agreed);
      },
      asker);
}
