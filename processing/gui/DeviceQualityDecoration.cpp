/*
 * Polls the component of a step and shows the result as icon, colour and tooltip of a badge. Each
 * tick looks the component up again, so a change of choice shows at the next one. The icon changes
 * only with the connection state, while the tooltip is renewed on each tick as long as the step is
 * started and has a component.
 */
#include "processing/gui/DeviceQualityDecoration.h"

#include "devices/Component.h"
#include "processing/steps/Component.h"

namespace lirka::proc::gui
{
DeviceQualityDecoration::DeviceQualityDecoration(QGraphicsItem* parent, const boost::shared_ptr<steps::Component>& step)
  : Decoration(parent, ":/lirka/dev/gui/icons/not_connected.svg", "", Qt::white),
    mStep(step)
{
  constexpr int INTERVAL = 500;
  // Shows the current state at once instead of after the first interval. The handler ignores its
  // event, so null will do.
  timerEvent(nullptr);
  startTimer(INTERVAL, Qt::CoarseTimer);
}

/// Components tell of their state on threads of their own, and users may choose another one: looking is simpler.
void DeviceQualityDecoration::timerEvent(QTimerEvent*)
{
  const lirka::dev::ComponentPtr component = mStep->findComponent();
  showConnectionState(component && component->isCommunicatingNolocking());
  if (component && mStep->isStarted())
    setToolTip(describeQuality(*component));
}

void DeviceQualityDecoration::showConnectionState(bool isConnected)
{
  // Spares loading the same icon twice a second. The initial value of false matches the icon and
  // background that the constructor passes on.
  if (mIsConnected == isConnected)
    return;
  mIsConnected = isConnected;
  setIcon(isConnected ? ":/lirka/dev/gui/icons/connected.svg" : ":/lirka/dev/gui/icons/not_connected.svg");
  setColor(isConnected ? QColor(222, 10, 244) : QColor());
}

QString DeviceQualityDecoration::describeQuality(const lirka::dev::Component& component)
{
  float commandErrors = 0, measurementErrors = 0;
  component.getCommunicationErrorRates(commandErrors, measurementErrors);
  // Turns an error rate between 0 and 1 into a quality without decimals: 0.03 becomes "97".
  const auto percentage = [](float errors) { return QString::number((1 - errors) * 100, 'f', 0); };
  QString text = QString("<table><tr><td>command quality:</td><td>%1%</td></tr>"
                         "<tr><td>measurement quality:</td><td>%2%</td></tr></table>")
                   .arg(percentage(commandErrors), percentage(measurementErrors));
  // Adds a heading and one line for each error, or nothing at all if there are none. Messages are
  // escaped since the tooltip is rich text.
  const auto list = [&](const char* kind, const std::vector<std::string>& errors) {
    if (!errors.empty())
      text += QString("<br /><b>Last %1 communication errors</b>:<br />").arg(kind);
    for (const std::string& error : errors)
      text += QString::fromStdString(error).toHtmlEscaped() + "<br />";
  };
  list("command", component.getLastCommandCommunicationErrors());
  list("measurement", component.getLastMeasurementCommunicationErrors());
  return text;
}
}
