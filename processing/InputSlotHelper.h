#pragma once

#include "auxiliaries/Exceptions.h"
#include "processing/Connectable.h"
#include "processing/ExternalData.h"
#include "processing/OutputRelation.h"

#include <boost/signals2/connection.hpp>

namespace lirka::proc
{
/// A member of a step that declares one of its inputs, gives compute() the data there, and shapes outputs after it. T
/// is the kind of data that the step expects.
template<class T> class InputSlotHelper
{
public:
  using ConstTPtr = boost::shared_ptr<const T>;
  using OutputRelationPtr = boost::shared_ptr<OutputRelation<T>>;

  InputSlotHelper(Connectable* connectable, const std::string& name, bool isMandatory) : mpConnectable(connectable)
  {
    LIRKA_ASSERT(this->mpConnectable != nullptr);
    mSlot = mpConnectable->declareInput(name, isMandatory);
    mConnection = mpConnectable->connectToInputConnectionChangedSignal([this](const std::string&) { update(); });
  }
  InputSlotHelper(const InputSlotHelper&) = delete;

  const ExternalDataPtr& getSlot() const { return mSlot; }
  /// Null while the slot holds nothing or other data. Always what the slot holds now, since that is what is locked
  /// while the step computes.
  ConstTPtr getData() const { return boost::dynamic_pointer_cast<const T>(mSlot->getData()); }
  void addOutputRelation(OutputRelationPtr relation) { mOutputRelations.push_back(relation); }

private:
  void update()
  {
    for (const std::string& output : updateOutputs())
      mpConnectable->emitOutputPropertiesChangedSignal(output);
  }

  /// Returns the outputs whose properties changed, for announcing them when no lock is held.
  std::vector<std::string> updateOutputs()
  {
    const Connectable::Locker locker(*mpConnectable);
    const ConstTPtr data = getData();
    std::vector<std::string> changed;
    for (const OutputRelationPtr& relation : mOutputRelations)
      if (relation->apply(data, relation->getOutput()->getData()))
        changed.push_back(relation->getOutput()->getName());
    return changed;
  }

  Connectable* mpConnectable;
  ExternalDataPtr mSlot;
  boost::signals2::scoped_connection mConnection;
  std::vector<OutputRelationPtr> mOutputRelations;
};
}
