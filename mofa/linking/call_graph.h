#pragma once
// Which function calls which, and what follows from it: the return-address stack, which functions let other events run
// (doevents), and where frames lie in memory.
//
// Frames are fixed places. A function that calls nothing that runs events shares memory with all functions that are
// never active at the same time. One that lets events run, or is the code of a page, which pauses between its texts,
// stays active while other handlers run and keeps memory to itself.

#include "mofa/model/model.h"

namespace mofa {

class CallGraph {
public:
    // Refuses recursion.
    explicit CallGraph(const Model& model);

    DWORD stackLocations() const;
    // Who may be in a function while it runs events: the roots that call it, directly or not. A root comes first in its
    // own list, then initialisation code, event handlers, pages. Refuses a function that belongs to two event handlers.
    std::vector<std::vector<Index>> findUsers() const;
    Index initialisation() const { return Index(model_.functions.size()); } // among the users

    struct Memory {
        uint64_t globalEnd; // behind globals and the frames that are kept
        uint64_t localEnd;  // behind the shared frames
    };
    // Kept frames start at `start`, shared ones behind the stack that follows them.
    Memory placeFrames(uint64_t start, DWORD stackSize);

    bool runsEvents(Index function) const { return nodes_[function].runsEvents; }
    DWORD frameBase(Index function) const { return DWORD(nodes_[function].frameBase); }

private:
    struct Node {
        std::vector<Index> callees;
        bool runsEvents = false;
        bool isRoot = false; // called by the system: event handlers, pages, initialisation code
        bool isEvent = false;
        bool isHtml = false;
        bool isCalled = false;  // from a root, directly or not
        DWORD depth = 0;        // of the calls below
        DWORD eventNesting = 0; // of the calls that run events
        uint64_t frameBase = 0;
        uint64_t frameSize = 0;

        bool keepsFrame() const { return runsEvents || isHtml; }
        uint64_t frameEnd() const { return frameBase + frameSize; }
    };
    Node initialisationNode() const;
    void summarizeCalls(Index caller);
    void checkHandlers(Index function, const std::vector<Index>& users) const;
    uint64_t placeKeptRoots(uint64_t start, std::vector<uint64_t>& places) const;

    const Model& model_;
    std::vector<Node> nodes_;  // the functions, then the initialisation code
    std::vector<Index> order_; // callees before their callers
};

}
