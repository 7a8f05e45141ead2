#include "mofa/linking/call_graph.h"

#include "mofa/model/dependencies.h"
#include "mofa/model/failure.h"

#include <algorithm>

namespace mofa {

namespace {

constexpr DWORD mostStackLocations = 255;

}

CallGraph::CallGraph(const Model& model) : model_(model) {
    for (const Function& function : model.functions) {
        Node node;
        node.callees = function.callees;
        node.runsEvents = function.flags & MOFA_FUN_DOEVENTS;
        node.isEvent = function.isEvent();
        node.isHtml = function.isHtml();
        node.isRoot = node.isEvent || node.isHtml;
        node.frameBase = function.frameBase;
        node.frameSize = function.frameSize;
        nodes_.push_back(std::move(node));
    }
    nodes_.push_back(initialisationNode());

    Index repeated = orderByDependency(nodes_.size(), order_, [&](Index caller, size_t n) {
        const std::vector<Index>& callees = nodes_[caller].callees;
        return n < callees.size() ? std::optional(callees[n]) : std::nullopt;
    });
    if (repeated != none)
        fail(errors::invalidData, "Recursion detected for function '%s'",
             model.addresses[model.functions[repeated].address].name);
    for (Index caller : order_)
        summarizeCalls(caller);
}

// The initialisation code calls every function whose entry it refers to.
CallGraph::Node CallGraph::initialisationNode() const {
    Node node;
    node.isRoot = true;
    for (Index i = 0; i < model_.functions.size(); ++i)
        for (const MOFA_REFERENCE_ENTRY& reference : model_.addresses[model_.functions[i].address].references)
            if (reference.m_Type == MOFA_REF_INIT) {
                node.callees.push_back(i);
                break;
            }
    return node;
}

void CallGraph::summarizeCalls(Index caller) {
    Node& node = nodes_[caller];
    node.eventNesting = node.runsEvents ? 1 : 0;
    for (Index index : node.callees) {
        Node& callee = nodes_[index];
        node.depth = std::max(node.depth, callee.depth + 1);
        if (!callee.runsEvents) continue;
        node.runsEvents = true;
        node.eventNesting = std::max(node.eventNesting, callee.eventNesting + 1);
    }
}

// Handlers that let events run can all be active at once, each with its own nesting; the others run one at a time.
DWORD CallGraph::stackLocations() const {
    uint64_t nesting = 0;
    DWORD depth = 0;
    for (const Node& node : nodes_) {
        if (!node.isRoot) continue;
        nesting += node.eventNesting;
        depth = std::max(depth, node.depth);
    }
    if (nesting + depth > mostStackLocations)
        fail(errors::invalidData, "This program requires too much stack (%d stack locations max)", mostStackLocations);
    return DWORD(nesting) + depth;
}

std::vector<std::vector<Index>> CallGraph::findUsers() const {
    std::vector<Index> roots;
    for (Index i = 0; i < nodes_.size(); ++i)
        if (nodes_[i].isRoot && nodes_[i].runsEvents) roots.push_back(i);
    std::ranges::stable_sort(roots, {}, [this](Index root) {
        const Node& node = nodes_[root];
        return node.isEvent ? 1 : node.isHtml ? 2 : 0;
    });

    std::vector<std::vector<Index>> users(nodes_.size());
    for (Index root : roots)
        users[root] = {root};
    for (Index root : roots)
        for (std::vector<Index> path{root}; !path.empty();) {
            const Node& caller = nodes_[path.back()];
            path.pop_back();
            for (Index callee : caller.callees) {
                if (!nodes_[callee].runsEvents || (!users[callee].empty() && users[callee].back() == root)) continue;
                users[callee].push_back(root);
                path.push_back(callee);
            }
        }
    for (Index i = 0; i < model_.functions.size(); ++i)
        checkHandlers(i, users[i]);
    return users;
}

// Both could be in the function.
void CallGraph::checkHandlers(Index function, const std::vector<Index>& users) const {
    const auto isHandler = [this](Index user) { return nodes_[user].isEvent; };
    const auto first = std::ranges::find_if(users, isHandler);
    if (first == users.end()) return;
    const auto second = std::find_if(first + 1, users.end(), isHandler);
    if (second == users.end()) return;
    fail(errors::invalidData,
         "Function '%s' is called from '%s' and '%s'. Cannot be called from more than one call chain due to doevents\n",
         model_.functions[function].name, model_.functions[*first].name, model_.functions[*second].name);
}

CallGraph::Memory CallGraph::placeFrames(uint64_t start, DWORD stackSize) {
    std::vector<uint64_t> places(nodes_.size(), 0);
    Memory memory;
    memory.globalEnd = placeKeptRoots(start, places);
    memory.localEnd = memory.globalEnd + stackSize;
    for (size_t i = 0; i < nodes_.size(); ++i)
        if (!nodes_[i].keepsFrame()) places[i] = memory.localEnd;

    // Callers first: a frame lies behind the frames of all that may have called the function. What nobody calls has no
    // part in the memory that is kept, and would push others out of it.
    for (auto index = order_.rbegin(); index != order_.rend(); ++index) {
        Node& node = nodes_[*index];
        node.frameBase = std::max(node.frameBase, places[*index]);
        if (node.runsEvents && !node.isRoot && !node.isCalled) continue;
        for (Index callee : node.callees) {
            nodes_[callee].isCalled = true;
            if (!nodes_[callee].isHtml || nodes_[callee].runsEvents)
                places[callee] = std::max(places[callee], node.frameEnd());
        }
    }
    for (const Node& node : nodes_)
        memory.localEnd = std::max(memory.localEnd, node.frameEnd());
    return memory;
}

// One root after the other gets the memory for the longest chain of kept frames below it.
uint64_t CallGraph::placeKeptRoots(uint64_t start, std::vector<uint64_t>& places) const {
    std::vector<uint64_t> sizes(nodes_.size()); // of the longest chain, its start included
    std::vector<uint64_t> ends(nodes_.size());  // where it ends at least: frames never move down
    for (Index i : order_) {
        const Node& node = nodes_[i];
        for (Index callee : node.callees) {
            if (!nodes_[callee].runsEvents) continue;
            sizes[i] = std::max(sizes[i], sizes[callee]);
            ends[i] = std::max(ends[i], ends[callee]);
        }
        sizes[i] += node.frameSize;
        ends[i] = std::max(ends[i], node.frameBase + sizes[i]);
    }
    for (size_t i = 0; i < nodes_.size(); ++i) {
        if (!nodes_[i].isRoot || !nodes_[i].keepsFrame()) continue;
        places[i] = start;
        start = std::max(start + sizes[i], ends[i]);
    }
    return start;
}

}
