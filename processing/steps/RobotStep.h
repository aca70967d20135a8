#pragma once

#include "devices/ComponentParameter.h"
#include "processing/Step.h"

namespace lirka::proc::steps
{
/// Base of steps that work with one component of a robot, which users choose. Its state says what keeps the component
/// from working; the step then goes on computing, but does not lead to those behind it.
class RobotStep : public Step
{
public:
  /// Also those in inner groups.
  static std::vector<boost::shared_ptr<RobotStep>> listAll(const Group& group);

  /// Null while none is chosen. Throws what keeps the chosen slot from having one.
  dev::ComponentPtr getComponent() const;
  /// Also null for such a slot: the step stays as it is until the robot is complete.
  dev::ComponentPtr findComponent() const;
  bool hasComponent() const { return findComponent() != nullptr; }

  /// Called when a file names a slot. While the robot is missing, the step has it all the same, so that its connections
  /// last until the robot is back.
  void expectSlot(unsigned int role, const std::string& name);

  /// A connection of one of the step's slots.
  struct Line
  {
    unsigned int role;
    std::string slot;
    ConnectableWeakPtr otherElement;
    std::string otherSlot;

    bool hasOtherSlot() const;
    /// Also while that is to come back with the component of another step. Users may have removed it for good.
    bool expectsOtherSlot() const;
  };

  /// For what a file tells of a slot that another component had: keeps it until there is such a one again. Returns
  /// false when the step has the slot now.
  bool keepForLater(const Line& line);
  void keepInAnyCase(const Line& line);
  /// Connects what is kept like that and has its slots now.
  void restoreLines();
  /// Those of these elements, also of the step itself.
  void forgetFormerLines(const std::set<const Element*>& elements);
  bool keepForLater(const std::string& output, const unit::Time& recordingInterval);
  void forgetFormerRecording(const std::string& output) { mFormerRecordings.erase(output); }
  /// What is kept like that, for files: sources and targets by their paths from the innermost group that holds both,
  /// and the intervals by data path.
  std::vector<std::pair<std::string, std::string>> listFormerLines(const Group& group) const;
  std::map<std::string, unit::Time> getFormerRecordings() const;
  bool hasFormerLineThrough(const Group& group, const std::string& connector) const;

protected:
  using NamedMatrices = std::vector<std::pair<std::string, cv::Mat>>;

  RobotStep();

  /// Gives the step these outputs and no others. Those that it has already keep their connections.
  void setOutputs(const NamedMatrices& outputs);
  /// For compute(): an output that the step does not have is left out.
  void show(const std::string& output, const cv::Mat& matrix);
  /// For a component that lacks it. Its connections and its recording come back with a slot of that name.
  void removeForNow(unsigned int role, const std::string& slot);
  void restoreSlots();

  /// Whether the slots are those for this component. They are not while users change their choice.
  bool follows(const dev::ComponentPtr& component) const;
  /// The component that the slots are for; null when there is none, or none any more.
  dev::ComponentPtr getFollowed() const;
  /// For compute(): null when there is nothing to do. The state tells when users have deleted the robot, which the
  /// outputs still show.
  dev::ComponentPtr getComponentToUse();
  /// Lets the state tell whether the component can be worked with.
  void testStates(const dev::ComponentPtr& component, bool needsCommands = false);
  void reset() override;

  const boost::intrusive_ptr<dev::ComponentParameter> mComponent;

private:
  /// Called for each choice that users or files make, also of the same component and of none. What it throws becomes
  /// the fault state.
  virtual void followComponent(const dev::ComponentPtr& component) = 0;

  void turnTo(const dev::ComponentPtr& component);
  void setFollowed(const dev::ComponentPtr& component);
  void restoreRecordings();
  bool hasSlotsFor(const Line& line) const;
  static bool isTakenForNow(const OwnedDataPtr& source, const ExternalData& target);
  /// Returns whether it need not be tried again.
  bool restore(const Line& line);
  /// The same for one that may be impossible by now, which the log tells of then.
  bool restoreOrDrop(const Line& line);

  std::map<std::string, aux::MatDataPtr> mOutputs;
  std::vector<Line> mFormerLines;
  std::map<std::string, unit::Time> mFormerRecordings; // by output
  mutable std::mutex mFollowedMutex;
  dev::ComponentWeakPtr mFollowed;
};
}
