#pragma once

#include "auxiliaries/FactoryManager.h"

namespace lirka::aux::gl
{
class ObjectVisualization;
using ObjectVisualizationPtr = boost::shared_ptr<ObjectVisualization>;

/// Creates objects of 3-D scenes by names such as "lirka.aux.gl.Block".
using ObjectVisualizationFactory = FactoryManager<ObjectVisualizationPtr>;
}

extern template class lirka::aux::FactoryManager<lirka::aux::gl::ObjectVisualizationPtr>;
extern template class lirka::aux::Singleton<lirka::aux::gl::ObjectVisualizationFactory>;
