#include "assist/debugging/debug_agent_texts.h"

UiText debugging_text() {
  return ui_text(
      "Will enter debug mode\nFor code files with len(code) < 100,000, approximately 2,000 lines, "
      "\nyou can choose to directly resolve the issue\nLarger code files will analyze the "
      "execution path\nFirst, you can refine the description of your issue and add some additional "
      "insights or relevant information:",
      "将会进入debug模式\n对于len(code)<100000 "
      "大约2000行的代码文件，可以尝试直接解决问题\n更大的代码文件将会分析执行路径\n首先您可以完善描"
      "述您的问题，以及添加一些额外的见解或相关信息:");
}

UiText run_or_static_analysis_text() {
  return ui_text(
      "Will you help to run the problem process? \n\nSelecting No will proceed with static "
      "analysis.",
      "您将帮我运行问题过程吗？点否将进行静态分析");
}

UiText one_run_wanted_text() {
  return ui_text(
      "Please run the program once and click the 'run done' button after the program is finished. "
      "\nIf this is an unfamiliar program and you don't know how to operate it,\n or if this is a "
      "simple program with a clear structure, \nplease click 'Continue directly' and I will "
      "analyze it directly.",
      "请运行一遍程序,运行完程序后点击'run done'按钮。\n"
      "如果这是一段陌生的程序，您并不知道怎么操作，或者这是一段结构清晰的简单程序，\n请点击"
      " 'Continue directly' 我将直接分析。");
}

UiText is_run_complete_text() {
  return ui_text(
      "Please confirm whether the program just ran fully executed the required functionality.",
      "请确认刚才的程序运行是否完整运行了所需功能");
}

UiText another_run_wanted_text() {
  return ui_text(
      "Since you previously mentioned that this is a normally functioning feature,\n hope you can "
      "rerun the program to fully execute the target functionality.",
      "由于之前您提到过这是一个运行正常的功能，所以希望能重新运行程序，以便完整运行目标功能");
}

UiText no_run_yet_text() {
  return ui_text(
      "It seems you haven't run the program yet. \nIf this is an unfamiliar program and you don't "
      "know how to operate it, \nor if it's a simple program with a clear structure, I will "
      "analyze it directly.",
      "您似乎还没有运行一遍程序。\n如果这是一段陌生的程序，您并不知道怎么操作，或者这是一段结构清晰"
      "的简单程序，我将直接分析。");
}

UiText run_wanted_text() {
  return ui_text(
      "Please run the program once，I will gather operational information and then continue to "
      "communicate with the AI.\nClick “Run Done” when it has ended.",
      "请运行一次程序，我将搜集信息，然后继续与AI交流\n程序运行结束后，请点击“运行完成”。");
}

// With the same text as before, the last run would seem to have been in vain.
UiText another_look_wanted_text() {
  return ui_text(
      "Please run again. The server agent wants to see more.\n"
      "Click “Run Done” when the program has ended.",
      "请再运行一次，服务器智能体想了解更多信息。\n程序运行结束后，请点击“运行完成”。");
}

UiText useless_answer_text() {
  return ui_text("The server agent's answer says nothing that can be used here.",
                 "服务器智能体的回答没有可用的内容。");
}

UiText no_number_text() {
  return ui_text("Error: Input string contains non-integer values", "错误：输入中含有非整数内容");
}

UiText run_done_wanted_text() {
  return ui_text(
      "Request to run the program. \nWhen you think the program has finished running the "
      "corresponding process, \nclick the 'run done' button to start the analysis",
      "请求运行程序 \n当您认为程序已经运行完对应过程后，点击 run done 按钮开始分析");
}

UiText lines_wanted_text() {
  return ui_text(
      "I have reviewed the content that I think is highly relevant. \nThere are some functions "
      "that may be related to the problem. \nYou can select one or more functions as the start "
      "and end functions of the function. \nWe will rerun and collect information. The following "
      "are the function line numbers:",
      "我已经将自己认为高度关联的内容审查完了，有一些运行到的函数，可能与问题相关,\n"
      "你可以选择一个或多个函数作为功能的起止函数，我们重新运行并搜集信息,以下是函数行号:");
}
