#include "processing/gui/showException.h"

#include "auxiliaries/describeCurrentException.h"

#include <QMessageBox>

namespace lirka::proc::gui
{
void showCurrentException(QWidget* parent)
{
  QMessageBox box(QMessageBox::Critical, "Exception", "", QMessageBox::Ok, parent);
  box.setTextFormat(Qt::PlainText);
  box.setText(QString::fromStdString(lirka::aux::describeCurrentException()));
  box.exec();
}
}
