/*
 * Builds the inputs for a film in three columns and looks after the two colours, the picture's
 * preview and the dialogs. The constructor fills the groups through InputForm, stacks them in
 * columns, sets the first colours and connects everything last, when all inputs are in the widget
 * tree. Dialogs open without blocking, and a choice comes back by signal into a line edit or a
 * colour setter. Previews are read in the background, where `preview_number_` decides which result
 * still counts. The helpers can take the columns as const, since they change only the widgets
 * behind the pointers.
 */
#include "video/generator_columns.h"

#include <QColorDialog>
#include <QFileDialog>
#include <QFormLayout>
#include <QImageReader>
#include <QPainter>
#include <QVBoxLayout>

#include "base/background.h"

namespace {

constexpr QSize largest_preview(320, 180);

// A group of inputs, each with its label.
class InputForm {
 public:
  // The group owns the layout. The form itself is only a tool for filling it and can go out of
  // scope afterwards.
  InputForm(QGroupBox* group, const UiText& title, Language language)
      : layout_(new QFormLayout(group)), language_(language) {
    group->setTitle(title.in(language));
    layout_->setContentsMargins(10, 5, 10, 7);
    layout_->setVerticalSpacing(4);
    layout_->setHorizontalSpacing(6);
    layout_->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
  }

  // Number is deduced from all three values, so they must have one type: 0.0, 5.0, 0.1 compiles,
  // but 0, 5, 0.1 doesn't. The range is set here, so a value outside it can't be set later.
  template <typename SpinBox, typename Number>
  void add_number(const UiText& label, SpinBox* input, Number lowest, Number highest, Number step) {
    input->setRange(lowest, highest);
    input->setSingleStep(step);
    input->setMinimumWidth(76);
    layout_->addRow(label.in(language_), input);
    layout_->setAlignment(input, Qt::AlignRight);
  }

  void add_choice(const UiText& label, QComboBox* input, const QStringList& entries, int current) {
    input->addItems(entries);
    input->setCurrentIndex(current);
    layout_->addRow(label.in(language_), input);
  }

  // Each label has its own width here, which leaves more room for the path.
  void add_path(const UiText& label, QLineEdit* input, QPushButton* button, const UiText& caption) {
    auto* heading = new QLabel(label.in(language_));
    // The field of this row is a layout with two widgets, so the form can't tie the label to the
    // input by itself.
    heading->setBuddy(input);
    button->setText(caption.in(language_));
    if (layout_->rowWrapPolicy() == QFormLayout::WrapAllRows)
      layout_->addRow(heading, new_row({input, button}));
    else
      layout_->addRow(new_row({heading, input, button}));
  }

  void add_color(const UiText& label, QLabel* preview, QPushButton* button) {
    QHBoxLayout* row = new_row({preview, button});
    // The stretch in front pushes the swatch and the button to the right edge, in line with the
    // number inputs.
    row->insertStretch(0);
    layout_->addRow(label.in(language_), row);
    button->setText(ui_text("Select Color...", "选择颜色...").in(language_));
  }

  // Has to be called before add_path, which looks at this policy to decide whether the heading
  // becomes the row's label or a part of the row.
  void set_labels_above() { layout_->setRowWrapPolicy(QFormLayout::WrapAllRows); }

 private:
  QFormLayout* layout_;
  Language language_;
};

void fill_file_group(const GeneratorColumns& columns, Language language) {
  InputForm form(columns.file_group, ui_text("File Settings", "文件设置"), language);
  form.set_labels_above();  // there would be little room for the paths beside them
  form.add_path(ui_text("Input Image:", "输入图片:"), columns.image_file_edit,
                columns.browse_image_btn, ui_text("Browse...", "浏览..."));
  form.add_path(ui_text("Output Video:", "输出视频:"), columns.output_video_edit,
                columns.browse_output_btn, ui_text("Select Save Location...", "选择保存位置..."));
}

void fill_anim_group(const GeneratorColumns& columns, Language language) {
  InputForm form(columns.anim_group, ui_text("Animation and Focus", "动画与聚焦"), language);
  form.add_number(ui_text("Scale Factor:", "放大倍数:"), columns.scale_factor_spin, 1.0, 3.0, 0.05);
  form.add_number(ui_text("Shake Amplitude (pixels):", "晃动幅度(像素):"),
                  columns.shake_amplitude_spin, 0, 100, 1);
  form.add_number(ui_text("Shake Frequency:", "晃动频率:"), columns.shake_frequency_spin, 1, 50, 1);
  form.add_number(ui_text("End-of-Sentence Pause (seconds):", "句末停顿(秒):"),
                  columns.pause_duration_spin, 0.0, 5.0, 0.1);
  form.add_number(ui_text("Transition Duration (seconds):", "转场动画时长(秒):"),
                  columns.transition_duration_spin, 0.0, 3.0, 0.1);
  form.add_number(ui_text("Transition Frames (control speed):", "转场帧数(控制速率):"),
                  columns.transition_frames_spin, 1, 120, 1);
  form.add_number(ui_text("First Speaker Position X (0-1):", "第一个说话的人位置X (0-1):"),
                  columns.first_speaker_focus_x_spin, 0.0, 1.0, 0.05);
  form.add_number(ui_text("First Speaker Position Y (0-1):", "第一个说话的人位置Y (0-1):"),
                  columns.first_speaker_focus_y_spin, 0.0, 1.0, 0.05);
  form.add_number(ui_text("Second Speaker Position X (0-1):", "第二个说话的人位置X (0-1):"),
                  columns.second_speaker_focus_x_spin, 0.0, 1.0, 0.05);
  form.add_number(ui_text("Second Speaker Position Y (0-1):", "第二个说话的人位置Y (0-1):"),
                  columns.second_speaker_focus_y_spin, 0.0, 1.0, 0.05);
}

void fill_font_group(const GeneratorColumns& columns, Language language) {
  InputForm form(columns.font_group, ui_text("Subtitle Style", "字幕样式"), language);
  form.add_number(ui_text("Subtitle Font Size:", "字幕字号:"), columns.font_size_spin, 10, 100, 1);
  form.add_path(ui_text("Font File:", "字体文件:"), columns.font_path_edit, columns.browse_font_btn,
                ui_text("Select Font...", "选择字体..."));
  columns.font_path_edit->setPlaceholderText(
      ui_text("Leave blank for auto-detect", "留空则自动检测").in(language));
  form.add_color(ui_text("Font Color:", "字体颜色:"), columns.font_color_preview,
                 columns.font_color_btn);
  form.add_color(ui_text("Background Color:", "背景颜色:"), columns.bg_color_preview,
                 columns.bg_color_btn);
  // A spin box shows this text in place of its lowest value, so it depends on the range beginning
  // at 0, as it does below.
  columns.max_line_chars_spin->setSpecialValueText(ui_text("Auto", "自动").in(language));
  form.add_number(ui_text("Max Line Characters (0=Auto):", "最大行字符数(0=自动):"),
                  columns.max_line_chars_spin, 0, 100, 1);
  // make_job casts the index of the chosen entry to SubtitleAnimation. Both lists must therefore
  // have the same order as that enum, and a new animation belongs in both.
  const QStringList animations = language == Language::Chinese
                                     ? QStringList{"无", "缩放", "滑入", "淡入淡出"}
                                     : QStringList{"None", "Zoom", "Slide In", "Fade In Out"};
  form.add_choice(ui_text("Subtitle Animation:", "字幕动画:"), columns.subtitle_animation_combo,
                  animations, 1);
}

// Each begins with the name that stands for the voice in settings and films.
QStringList voice_entries(Language language) {
  // chosen_voice in the generator cuts an entry at the first " (", so a name must not contain
  // that: "zh-CN-YunyangNeural (Chinese Male - Steady/Adult)" gives "zh-CN-YunyangNeural". The
  // descriptions may change freely, but the order matters to fill_voice_group, which picks its
  // defaults by index.
  const std::pair<const char*, UiText> voices[] = {
      {"zh-CN-XiaoxiaoNeural", ui_text("Chinese Female - Lively/Young", "中文女-活泼/年轻")},
      {"zh-CN-XiaohanNeural", ui_text("Chinese Female - Gentle/Young", "中文女-温柔/年轻")},
      {"zh-CN-XiaoyiNeural", ui_text("Chinese Female - Young", "中文女-年轻")},
      {"zh-CN-YunxiNeural", ui_text("Chinese Female - Standard/Adult", "中文女-标准/成人")},
      {"zh-CN-XiaoyouNeural", ui_text("Chinese Female - Child", "中文女-儿童")},
      {"zh-CN-XiaoruiNeural", ui_text("Chinese Female - Elderly", "中文女-老年")},
      {"zh-CN-YunjianNeural", ui_text("Chinese Male - Solemn", "中文男-庄重")},
      {"zh-CN-YunxiNeural", ui_text("Chinese Male - Energetic", "中文男-活力")},
      {"zh-CN-YunyangNeural", ui_text("Chinese Male - Steady/Adult", "中文男-稳重/成人")},
      {"zh-CN-YunxiaNeural", ui_text("Chinese Male - Child", "中文男-儿童")},
      {"en-US-AriaNeural", ui_text("English Female - Lively/Young", "英文女-活泼/年轻")},
      {"en-US-JennyNeural", ui_text("English Female - Standard/Adult", "英文女-标准/成人")},
      {"en-US-ElizabethNeural",
       ui_text("English Female - Mature/Professional", "英文女-成熟/专业")},
      {"en-US-GuyNeural", ui_text("English Male - Energetic", "英文男-活力")},
      {"en-US-EricNeural", ui_text("English Male - Mature/Elderly", "英文男-成熟/老人")},
      {"en-US-AndrewNeural", ui_text("English Male - Young/Friendly", "英文男-年轻/友好")}};
  QStringList entries;
  for (const auto& [name, description] : voices)
    entries += QString("%1 (%2)").arg(name, description.in(language));
  return entries;
}

void fill_voice_group(const GeneratorColumns& columns, Language language) {
  InputForm form(columns.voice_group, ui_text("Voice Settings", "声音设置"), language);
  form.set_labels_above();
  const QStringList voices = voice_entries(language);
  // Entry 9, counted from 0, is zh-CN-YunxiaNeural; the second speaker begins with entry 8,
  // zh-CN-YunyangNeural. A voice inserted further up would shift both.
  form.add_choice(ui_text("First Speaker Voice:", "第一个说话人声音:"),
                  columns.first_speaker_voice_combo, voices, 9);
  form.add_choice(ui_text("Second Speaker Voice:", "第二个说话人声音:"),
                  columns.second_speaker_voice_combo, voices, 8);
}

void fill_pos_group(const GeneratorColumns& columns, Language language) {
  InputForm form(columns.pos_group, ui_text("Subtitle Position", "字幕位置"), language);
  form.add_number(
      ui_text("First Speaker Subtitle Horizontal Pos (0-1):", "第一个说话的人字幕水平位置(0-1):"),
      columns.first_speaker_hpos_spin, 0.0, 1.0, 0.01);
  form.add_number(
      ui_text("First Speaker Subtitle Vertical Pos (0-1):", "第一个说话的人字幕垂直位置(0-1):"),
      columns.first_speaker_vpos_spin, 0.0, 1.0, 0.01);
  form.add_number(
      ui_text("Second Speaker Subtitle Horizontal Pos (0-1):", "第二个说话的人字幕水平位置(0-1):"),
      columns.second_speaker_hpos_spin, 0.0, 1.0, 0.01);
  form.add_number(
      ui_text("Second Speaker Subtitle Vertical Pos (0-1):", "第二个说话的人字幕垂直位置(0-1):"),
      columns.second_speaker_vpos_spin, 0.0, 1.0, 0.01);
}

// The column takes over the groups as its children. It gets a QVBoxLayout here, which the
// constructor relies on when it casts the layout to add a stretch.
void fill_column(QWidget* column, const QList<QWidget*>& groups) {
  auto* layout = new QVBoxLayout(column);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(4);
  for (QWidget* group : groups) layout->addWidget(group);
}

QGroupBox* new_group_around(QWidget* widget, const UiText& title, Language language) {
  auto* group = new QGroupBox(title.in(language));
  auto* layout = new QVBoxLayout(group);
  layout->setContentsMargins(10, 5, 10, 8);
  layout->addWidget(widget);
  return group;
}

QWidget* new_right_column(const GeneratorColumns& columns, Language language) {
  const int padding = 4;
  columns.image_preview->setObjectName("image_preview");  // for the style sheet
  columns.image_preview->setAlignment(Qt::AlignCenter);
  // The height is fixed at 180 + 2 * 4 = 188, so the columns don't jump when a picture arrives or
  // goes away.
  columns.image_preview->setFixedHeight(largest_preview.height() + 2 * padding);
  columns.image_preview->setMinimumWidth(largest_preview.width() + 2 * padding);
  // Pasted text loses its formatting, as only the plain text is read for the dialogue.
  columns.dialogue_text_edit->setAcceptRichText(false);
  columns.dialogue_text_edit->setTabChangesFocus(true);  // or the keyboard can't leave it
  auto* column = new QWidget;
  fill_column(
      column,
      {new_group_around(columns.image_preview, ui_text("Image Preview", "图片预览"), language),
       new_group_around(columns.dialogue_text_edit,
                        ui_text("Dialogue Content (Format: Speaker: Text, one per line)",
                                "对话内容 (格式: 说话人: 对话文本，每行一句)"),
                        language)});
  return column;
}

QPixmap color_swatch(const QColor& color, double pixel_ratio) {
  // On a screen with a pixel ratio of 2 this makes 100 x 44 real pixels, which still take up 50 x
  // 22 in the layout and look sharp.
  QPixmap picture(QSize(50, 22) * pixel_ratio);
  picture.setDevicePixelRatio(pixel_ratio);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QColor("#6a6e72"));
  painter.setBrush(color);
  // The outline is one pixel wide and is drawn around the middle of the path. Half a pixel of
  // inset makes it cover whole pixels, from 0 to 50 across, instead of blurring over two or being
  // cut off.
  painter.drawRoundedRect(QRectF(0.5, 0.5, 49, 21), 3, 3);
  return picture;
}

// A null image when there is no picture.
QImage read_preview(const QString& path, QSize largest) {
  if (path.isEmpty()) return {};  // the reader would complain in the program's log
  // Zero switches off Qt's limit on the memory for one image, which would make the reader refuse
  // very large pictures. The setting is static and holds for each reader in the program.
  QImageReader::setAllocationLimit(0);
  QImageReader reader(path);
  // The reader applies the orientation that is stored in the file. The test below catches each
  // kind of quarter turn, because the enum's values from 4 to 7 share the bit of
  // TransformationRotate90.
  reader.setAutoTransform(true);
  // It is scaled first and turned then.
  if (reader.transformation() & QImageIOHandler::TransformationRotate90) largest.transpose();
  // A picture of 4000 x 3000 becomes 240 x 180 within 320 x 180. If it is to be turned, the box is
  // 180 x 320 by now, so it is read as 180 x 135 and ends up 135 wide and 180 high. A strip of
  // 10000 x 10 would get a height of 0, which expandedTo raises to 1.
  reader.setScaledSize(reader.size().scaled(largest, Qt::KeepAspectRatio).expandedTo({1, 1}));
  return reader.read();
}

}  // namespace

// The row has no parent yet. The caller must add it to a layout, which also gives the widgets
// their parent.
QHBoxLayout* new_row(const QList<QWidget*>& widgets) {
  auto* row = new QHBoxLayout;
  row->setSpacing(6);
  for (QWidget* widget : widgets) row->addWidget(widget);
  return row;
}

GeneratorColumns::GeneratorColumns(Language language)
    : columns_layout(new QHBoxLayout(this)), language_(language) {
  fill_file_group(*this, language);
  fill_anim_group(*this, language);
  fill_font_group(*this, language);
  fill_voice_group(*this, language);
  fill_pos_group(*this, language);
  fill_column(left_widget, {file_group, anim_group});
  fill_column(middle_widget, {font_group, voice_group, pos_group});
  // The stretch at the end keeps the groups together at the top. Both columns begin hidden, in
  // keeping with the "Show Config" button and the narrow window; toggle_config reads its state
  // from that. The right column gets no stretch, so its text input can grow.
  for (QWidget* column : {left_widget, middle_widget}) {
    static_cast<QVBoxLayout*>(column->layout())->addStretch();
    column->hide();
  }
  columns_layout->setContentsMargins(0, 0, 0, 0);
  columns_layout->setSpacing(10);
  for (QWidget* column : {left_widget, middle_widget, new_right_column(*this, language)})
    columns_layout->addWidget(column, 1);
  set_font_color(Qt::white);
  // An alpha of 153 out of 255 makes the background 60 % opaque.
  set_bg_color(QColor(0, 0, 0, 153));
  connect_inputs();
}

void GeneratorColumns::connect_inputs() {
  connect(browse_image_btn, &QPushButton::clicked, this, &GeneratorColumns::browse_image);
  connect(browse_output_btn, &QPushButton::clicked, this, &GeneratorColumns::browse_output);
  connect(browse_font_btn, &QPushButton::clicked, this, &GeneratorColumns::browse_font);
  // The font's colour is offered without an alpha channel, because make_job would drop the
  // transparency.
  connect(font_color_btn, &QPushButton::clicked, this, [this] {
    choose_color(ui_text("Select Font Color", "选择字体颜色"), font_color_, false,
                 &GeneratorColumns::set_font_color);
  });
  connect(bg_color_btn, &QPushButton::clicked, this, [this] {
    choose_color(ui_text("Select Background Color", "选择背景颜色"), bg_color_, true,
                 &GeneratorColumns::set_bg_color);
  });
  // Fires when the user leaves the input or presses Enter, not for each letter and not after
  // setText().
  connect(image_file_edit, &QLineEdit::editingFinished, this, &GeneratorColumns::load_preview);
  // Finds only widgets that have a parent within the columns, so this can't run before the layouts
  // are filled.
  for (QWidget* input : findChildren<QWidget*>()) {
    if (!qobject_cast<QAbstractSpinBox*>(input) && !qobject_cast<QComboBox*>(input)) continue;
    // These inputs accept the focus from the wheel by default. They would then have it before
    // eventFilter looks, and its test would let the wheel change them.
    input->setFocusPolicy(Qt::StrongFocus);
    input->installEventFilter(this);
  }
}

// The wheel scrolls the columns. It changes only the input that the user has chosen before.
bool GeneratorColumns::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::Wheel || static_cast<QWidget*>(watched)->hasFocus())
    return QWidget::eventFilter(watched, event);
  // Returning true keeps the event from the input, and as it is marked as ignored, Qt offers it to
  // the parents until the scroll area takes it.
  event->ignore();
  return true;
}

void GeneratorColumns::set_font_color(const QColor& color) {
  // An invalid colour changes nothing, so `font_color_` and its swatch always agree on the last
  // valid one.
  if (!color.isValid()) return;
  font_color_ = color;
  font_color_preview->setPixmap(color_swatch(color, devicePixelRatio()));
}

void GeneratorColumns::set_bg_color(const QColor& color) {
  if (!color.isValid()) return;
  bg_color_ = color;
  bg_color_preview->setPixmap(color_swatch(color, devicePixelRatio()));
}

void GeneratorColumns::set_dialogue(const QString& text) {
  // setPlainText() clears the undo history, which does no harm while there is no text. Otherwise
  // the text is replaced through a cursor, so that the user can undo it and get the old dialogue
  // back.
  if (dialogue_text_edit->document()->isEmpty()) return dialogue_text_edit->setPlainText(text);
  QTextCursor all(dialogue_text_edit->document());
  all.select(QTextCursor::Document);
  all.insertText(text);
  dialogue_text_edit->moveCursor(QTextCursor::Start);
}

void GeneratorColumns::open_dialog(QDialog* dialog) {
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  // Some desktops would give the keyboard to the main window, and what is typed to its code.
  connect(dialog, &QDialog::finished, window(), &QWidget::activateWindow);
  // Returns at once, so callers have to connect to the dialog's signals before. The dialog deletes
  // itself when it is closed.
  dialog->open();
}

void GeneratorColumns::load_preview() {
  // The ratio and the path are read here, in the window's thread, as the function in the
  // background must not touch widgets.
  const double pixel_ratio = devicePixelRatio();
  in_background(
      this,
      [path = image_file_edit->text(), pixel_ratio] {
        // The picture is read with as many pixels as the screen really has, 640 x 360 at a ratio
        // of 2, and marked with that ratio so that it still appears within 320 x 180.
        QImage picture = read_preview(path, largest_preview * pixel_ratio);
        picture.setDevicePixelRatio(pixel_ratio);
        return picture;
      },
      [this, number = ++preview_number_](const QImage& picture) {
        // Each call takes a new number. If a large picture is still being read when another is
        // chosen, its late result has an old number and is dropped.
        if (number == preview_number_) image_preview->setPixmap(QPixmap::fromImage(picture));
      });
}

// A dialog that begins at the path that is there now, if that exists.
QFileDialog* GeneratorColumns::new_path_dialog(QLineEdit* path, const UiText& title,
                                               const QString& filter) {
  auto* dialog = new QFileDialog(window(), title.in(language_), path->text(), filter);
  dialog->setFileMode(QFileDialog::ExistingFile);
  connect(dialog, &QFileDialog::fileSelected, path, &QLineEdit::setText);
  return dialog;
}

void GeneratorColumns::browse_image() {
  QFileDialog* dialog = new_path_dialog(image_file_edit, ui_text("Select Image", "选择图片"),
                                        "Image Files (*.png *.jpg *.jpeg)");
  // setText() doesn't emit editingFinished, so the preview must be asked for here. Slots run in
  // the order in which they were connected, so new_path_dialog's setText has already put the new
  // path in place.
  connect(dialog, &QFileDialog::fileSelected, this, &GeneratorColumns::load_preview);
  open_dialog(dialog);
}

void GeneratorColumns::browse_output() {
  QFileDialog* dialog =
      new_path_dialog(output_video_edit, ui_text("Save Video", "保存视频"), "Video Files (*.mp4)");
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  // Replaces the ExistingFile of new_path_dialog, since the film usually doesn't exist yet.
  dialog->setFileMode(QFileDialog::AnyFile);
  dialog->setOption(QFileDialog::DontConfirmOverwrite);
  dialog->selectFile("dialog_video.mp4");
  open_dialog(dialog);
}

void GeneratorColumns::browse_font() {
  open_dialog(new_path_dialog(font_path_edit, ui_text("Select Font", "选择字体"),
                              "Font Files (*.ttf *.ttc *.otf)"));
}

// `take` is the setter that gets the colour. It is called only when the user accepts one, so
// cancelling leaves the old colour.
void GeneratorColumns::choose_color(const UiText& title, const QColor& color, bool has_alpha,
                                    void (GeneratorColumns::*take)(const QColor&)) {
  auto* dialog = new QColorDialog(window());
  dialog->setWindowTitle(title.in(language_));
  dialog->setOption(QColorDialog::ShowAlphaChannel, has_alpha);
  dialog->setCurrentColor(color);
  connect(dialog, &QColorDialog::colorSelected, this, take);
  open_dialog(dialog);
}
