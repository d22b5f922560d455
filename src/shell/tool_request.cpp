#include "shell/tool_request.h"

#include <QLineEdit>
#include <QPushButton>

ToolRequest::ToolRequest(Language language)
    : input_field(new QLineEdit),
      create_button(new QPushButton(ui_text("Create", "创建").in(language))) {}
