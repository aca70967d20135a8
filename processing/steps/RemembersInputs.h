#pragma once

namespace lirka::proc::steps
{
/// Marks steps that remember what their inputs held. Once an architecture has been read they begin as after a reset, as
/// looped ones do: before that, inputs hold what they never had in it.
class RemembersInputs
{
protected:
  virtual ~RemembersInputs() = default;
};
}
