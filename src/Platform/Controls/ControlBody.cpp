#include "Platform/Controls/ControlBody.h"

#include "Platform/DesktopTheme.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/WrittenText.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QCompleter>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollBar>

namespace {

// Titles show an ampersand only when it is doubled; a single one stands before the Alt letter.
QString toTitle(std::u16string_view text)
{
    return ToQString(text).replace(QLatin1Char('&'), QLatin1String("&&"));
}

String fromTitle(QString title)
{
    title.replace(QLatin1String("&&"), QString(QChar(0)));
    title.remove(QLatin1Char('&'));
    return ToString(title.replace(QChar(0), QLatin1Char('&')));
}

class ButtonBody final : public ControlBody
{
public:
    explicit ButtonBody(QAbstractButton* button) : button_(button)
    {
        QObject::connect(button, &QAbstractButton::clicked, &context_, [this] { tell(); });
    }

    QWidget* widget() const override { return button_; }
    int value() const override { return button_->isChecked(); }
    void setValue(int value) override
    {
        // A group would keep its last mark.
        QButtonGroup* const group = button_->group();
        if (group && !value)
            group->setExclusive(false);
        // One that holds no mark looks as if it were held down.
        if (button_->isCheckable())
            button_->setChecked(value != 0);
        else
            button_->setDown(value != 0);
        if (group)
            group->setExclusive(true);
    }
    String text() const override { return fromTitle(button_->text()); }
    void setText(std::u16string_view text) override { button_->setText(toTitle(text)); }

private:
    QAbstractButton* const button_;
};

// Return ends a dialog also while the field shows proposals, unless one of them is chosen.
class ReturnPastProposals final : public QObject
{
public:
    ReturnPastProposals(QAbstractItemView* proposals, QLineEdit* field)
        : QObject(proposals), proposals_(proposals), field_(field)
    {
        proposals->installEventFilter(this);
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        const int key =
            event->type() == QEvent::KeyPress ? static_cast<QKeyEvent const*>(event)->key() : Qt::Key_unknown;
        if ((key != Qt::Key_Return && key != Qt::Key_Enter) || proposals_->currentIndex().isValid())
            return false;
        proposals_->hide();
        QCoreApplication::sendEvent(field_, event);
        return true;
    }

private:
    QAbstractItemView* const proposals_;
    QLineEdit* const field_;
};

class FieldBody final : public ControlBody
{
public:
    explicit FieldBody(ControlKind kind) : field_(new QLineEdit)
    {
        QObject::connect(field_, &QLineEdit::textEdited, &context_, [this] { tell(); });
        if (kind == ControlKind::PasswordField)
            field_->setEchoMode(QLineEdit::Password);
        if (kind != ControlKind::SearchField)
            return;
        field_->setClearButtonEnabled(true);
        QObject::connect(field_, &QLineEdit::returnPressed, &context_, [this] { tell(true); });
    }

    QWidget* widget() const override { return field_; }
    String text() const override { return written_.read(field_->text()); }
    void setText(std::u16string_view text) override
    {
        written_.begin(text);
        field_->setText(ToQString(text));
        field_->home(false); // of what is too long the beginning shows
        // What is typed next replaces it.
        if (const int length = int(field_->text().size()); field_->window()->focusWidget() == field_)
            field_->setSelection(length, -length);
    }
    void selectText(int start, int end) override { field_->setSelection(start, end - start); }
    // Offered while somebody types, and with the Down key; any other text will do, too.
    void setItems(std::span<const ControlItem> items) override
    {
        QStringList texts;
        for (ControlItem const& item : items)
            texts.append(ToQString(item.text));
        auto* const completer = new QCompleter(texts, field_);
        completer->setCaseSensitivity(Qt::CaseInsensitive);
        completer->setFilterMode(Qt::MatchContains);
        field_->setCompleter(completer);
        new ReturnPastProposals(completer->popup(), field_);
    }

private:
    QLineEdit* const field_;
    WrittenText written_;
};

// A click on a text to read, to copy from it or by chance, keeps nobody from typing on in the field.
class TypedPastText final : public QObject
{
public:
    explicit TypedPastText(QWidget* text) : QObject(text)
    {
        text->installEventFilter(this);
        connect(qApp, &QApplication::focusChanged, this, [this, text](QWidget* before, QWidget* now) {
            if (now == text && before && before->testAttribute(Qt::WA_InputMethodEnabled) &&
                before->window() == text->window())
                field_ = before;
        });
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress || !field_ || !isTyped(*static_cast<QKeyEvent*>(event)))
            return false;
        field_->setFocus();
        QCoreApplication::sendEvent(field_, event);
        return true;
    }

private:
    static bool isTyped(QKeyEvent const& key)
    {
        const bool isText = !key.text().isEmpty() && key.text().at(0).isPrint() &&
                            !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
        return isText || key.key() == Qt::Key_Backspace || key.matches(QKeySequence::Paste);
    }

    QPointer<QWidget> field_;
};

// As high as its text, up to a limit; then it scrolls.
class TextWidget final : public QPlainTextEdit
{
public:
    QSize sizeHint() const override
    {
        constexpr int LeastLines = 3, MostLines = 16;
        const int width = GrowWithLetters(420);
        constexpr int MostMeasured = 10'000; // more characters fill all of the lines
        const QFontMetrics metrics = fontMetrics();
        const int margins = 2 * (frameWidth() + int(document()->documentMargin()));
        const QRect text =
            metrics.boundingRect(QRect(0, 0, width - margins, QWIDGETSIZE_MAX),
                                 Qt::TextWordWrap | Qt::TextExpandTabs, toPlainText().left(MostMeasured));
        const int line = metrics.lineSpacing();
        return {width, qBound(LeastLines * line, text.height() + line / 2, MostLines * line) + margins};
    }
    QSize minimumSizeHint() const override { return {GrowWithLetters(120), sizeHint().height()}; }
};

class TextAreaBody final : public ControlBody
{
public:
    explicit TextAreaBody(bool isReadOnly) : area_(new TextWidget)
    {
        area_->setTabChangesFocus(true);
        area_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // its lines are as long as it is wide
        if (isReadOnly) {
            area_->setReadOnly(true);
            area_->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
            area_->setFrameShape(QFrame::NoFrame);
            area_->viewport()->setAutoFillBackground(false);
            area_->document()->setDocumentMargin(0);
            new TypedPastText(area_);
        }
        QObject::connect(area_, &QPlainTextEdit::textChanged, &context_, [this] { tell(); });
    }

    QWidget* widget() const override { return area_; }
    String text() const override { return written_.read(area_->toPlainText()); }
    void setText(std::u16string_view text) override
    {
        const QSignalBlocker blocker(area_);
        written_.begin(text);
        area_->setPlainText(ToQString(text));
        area_->updateGeometry();
    }
    void selectText(int start, int end) override
    {
        QTextCursor cursor = area_->textCursor();
        const int length = area_->document()->characterCount() - 1;
        cursor.setPosition(qBound(0, start, length));
        cursor.setPosition(qBound(0, end, length), QTextCursor::KeepAnchor);
        area_->setTextCursor(cursor);
    }

private:
    TextWidget* const area_;
    WrittenText written_;
};

class TextBody final : public ControlBody
{
public:
    TextBody() : label_(new QLabel)
    {
        label_->setTextFormat(Qt::PlainText);
        label_->setWordWrap(true);
        label_->setTextInteractionFlags(Qt::TextSelectableByMouse);
        new TypedPastText(label_);
    }

    QWidget* widget() const override { return label_; }
    String text() const override { return ToString(label_->text()); }
    void setText(std::u16string_view text) override { label_->setText(ToQString(text)); }

private:
    QLabel* const label_;
};

// A long text may be cut, such as the name of a file; the list shows all of it. The wheel turns what lies
// around, and never chooses.
class PopUpWidget final : public QComboBox
{
public:
    QSize minimumSizeHint() const override
    {
        const QSize whole = QComboBox::minimumSizeHint();
        return {qMin(whole.width(), GrowWithLetters(200)), whole.height()};
    }

protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

class PopUpBody final : public ControlBody
{
public:
    PopUpBody() : popUp_(new PopUpWidget)
    {
        QObject::connect(popUp_, &QComboBox::activated, &context_, [this] { tell(); });
    }

    QWidget* widget() const override { return popUp_; }
    int value() const override { return popUp_->currentIndex() + 1; }
    void setValue(int value) override { popUp_->setCurrentIndex(qBound(0, value, popUp_->count()) - 1); }
    String text() const override { return ToString(popUp_->currentText()); }
    void setText(std::u16string_view text) override { popUp_->setCurrentText(ToQString(text)); }
    void setItems(std::span<const ControlItem> items) override
    {
        popUp_->clear();
        for (ControlItem const& item : items)
            if (item.text.isEmpty())
                popUp_->insertSeparator(popUp_->count());
            else
                popUp_->addItem(ToQString(item.text),
                                ToQString(item.value.isEmpty() ? item.text : item.value));
    }
    int itemCount() const override { return popUp_->count(); }
    ControlItem item(int index) const override
    {
        return {ToString(popUp_->itemText(index - 1)), ToString(popUp_->itemData(index - 1).toString())};
    }

private:
    QComboBox* const popUp_;
};

class ListBody final : public ControlBody
{
public:
    ListBody() : list_(new QListWidget)
    {
        QObject::connect(list_, &QListWidget::itemSelectionChanged, &context_, [this] { tell(); });
        QObject::connect(list_, &QListWidget::itemDoubleClicked, &context_, [this] { tell(true); });
    }

    QWidget* widget() const override { return list_; }
    int value() const override
    {
        const QList<QListWidgetItem*> selected = list_->selectedItems();
        return selected.isEmpty() ? 0 : list_->row(selected.front()) + 1;
    }
    void setValue(int value) override
    {
        const QSignalBlocker blocker(list_);
        list_->setCurrentRow(qBound(0, value, list_->count()) - 1);
    }
    String text() const override { return value() ? item(value()).text : String(); }
    void setItems(std::span<const ControlItem> items) override
    {
        const QSignalBlocker blocker(list_);
        list_->clear();
        for (ControlItem const& item : items) {
            auto* const row = new QListWidgetItem(ToQString(item.text), list_);
            row->setData(Qt::UserRole, ToQString(item.value.isEmpty() ? item.text : item.value));
        }
    }
    int itemCount() const override { return list_->count(); }
    ControlItem item(int index) const override
    {
        const QListWidgetItem* const row = list_->item(index - 1);
        return {ToString(row->text()), ToString(row->data(Qt::UserRole).toString())};
    }

private:
    QListWidget* const list_;
};

// Whatever comes there has room to show, and the window may still be made smaller.
class PlaceWidget final : public QWidget
{
public:
    QSize sizeHint() const override { return {GrowWithLetters(600), 340}; }
    QSize minimumSizeHint() const override { return {GrowWithLetters(120), GrowWithLetters(80)}; }
};

class PlaceBody final : public ControlBody
{
public:
    PlaceBody() : place_(new PlaceWidget) {}

    QWidget* widget() const override { return place_; }

private:
    QWidget* const place_;
};

class ProgressBody final : public ControlBody
{
public:
    ProgressBody() : bar_(new QProgressBar) {}

    QWidget* widget() const override { return bar_; }
    int value() const override { return bar_->value(); }
    void setValue(int value) override { bar_->setValue(qBound(bar_->minimum(), value, bar_->maximum())); }
    // Without a range it shows that something goes on.
    void setRange(int least, int most) override { bar_->setRange(least, most); }

private:
    QProgressBar* const bar_;
};

class SliderBody final : public ControlBody
{
public:
    explicit SliderBody(QAbstractSlider* slider) : slider_(slider)
    {
        QObject::connect(slider, &QAbstractSlider::valueChanged, &context_, [this] { tell(); });
        QObject::connect(slider, &QAbstractSlider::actionTriggered, &context_,
                         [this](int action) { scroll(action); });
    }

    QWidget* widget() const override { return slider_; }
    int value() const override { return slider_->value(); }
    void setValue(int value) override
    {
        const QSignalBlocker blocker(slider_);
        slider_->setValue(value);
    }
    void setRange(int least, int most) override
    {
        const QSignalBlocker blocker(slider_);
        slider_->setRange(least, most);
    }
    void setSteps(int page, int arrow) override
    {
        slider_->setPageStep(page);
        slider_->setSingleStep(arrow);
    }
    void setScrollAction(DesktopControl::ScrollAction action) override { scrollAction_ = std::move(action); }

private:
    static DesktopView::Part partOf(int action)
    {
        switch (action) {
        case QAbstractSlider::SliderSingleStepAdd:
            return DesktopView::DownArrow;
        case QAbstractSlider::SliderSingleStepSub:
            return DesktopView::UpArrow;
        case QAbstractSlider::SliderPageStepAdd:
            return DesktopView::PageDown;
        case QAbstractSlider::SliderPageStepSub:
            return DesktopView::PageUp;
        default:
            return DesktopView::Thumb;
        }
    }

    void scroll(int action)
    {
        if (!scrollAction_)
            return;
        const DesktopView::Part part = partOf(action);
        if (part == DesktopView::Thumb)
            setValue(slider_->sliderPosition());
        else
            slider_->setSliderPosition(slider_->value());
        const DesktopControl::ScrollAction copy = scrollAction_;
        copy(part);
    }

    QAbstractSlider* const slider_;
    DesktopControl::ScrollAction scrollAction_;
};

std::unique_ptr<ControlBody> makeBody(ControlKind kind)
{
    switch (kind) {
    case ControlKind::Button:
        return std::make_unique<ButtonBody>(new QPushButton);
    case ControlKind::CheckBox:
        return std::make_unique<ButtonBody>(new QCheckBox);
    case ControlKind::RadioButton:
        return std::make_unique<ButtonBody>(new QRadioButton);
    case ControlKind::Field:
    case ControlKind::PasswordField:
    case ControlKind::SearchField:
        return std::make_unique<FieldBody>(kind);
    case ControlKind::TextArea:
    case ControlKind::Message:
        return std::make_unique<TextAreaBody>(kind == ControlKind::Message);
    case ControlKind::Text:
        return std::make_unique<TextBody>();
    case ControlKind::PopUp:
        return std::make_unique<PopUpBody>();
    case ControlKind::List:
        return std::make_unique<ListBody>();
    case ControlKind::Place:
        return std::make_unique<PlaceBody>();
    case ControlKind::ProgressBar:
        return std::make_unique<ProgressBody>();
    case ControlKind::Slider:
        return std::make_unique<SliderBody>(new QSlider(Qt::Horizontal));
    case ControlKind::HorizontalScrollBar:
        return std::make_unique<SliderBody>(new QScrollBar(Qt::Horizontal));
    case ControlKind::VerticalScrollBar:
        return std::make_unique<SliderBody>(new QScrollBar(Qt::Vertical));
    }
    return std::make_unique<ControlBody>();
}

}

std::unique_ptr<ControlBody> ControlBody::make(ControlKind kind, Tell tell)
{
    std::unique_ptr<ControlBody> body = makeBody(kind);
    body->tell_ = std::move(tell);
    return body;
}
