#pragma once

namespace lirka::proc::gui
{
/// Whether two items can be connected, and how good a connection is. Only CONNECT_NO forbids one.
enum ConnectValidity
{
  CONNECT_YES = 0,
  CONNECT_ERROR = 1, // possible, but the target will report an error
  CONNECT_WARNING = 2,
  CONNECT_NO = 3,
  CONNECT_UNKNOWN = 4
};
}
