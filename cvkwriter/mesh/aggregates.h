// Things attached to an object that are told of its changes, the last one first. They are not owned.
#pragma once

#include <cstddef>
#include <vector>

namespace kvo {

template <typename Agg>
class TAggHost {
  public:
    std::vector<Agg*> aggregates;

    template <typename Tell>
    void TellAggregates(Tell tell) const {
        for (size_t i = aggregates.size(); i-- > 0;) tell(*aggregates[i]);
    }
};

}  // namespace kvo
