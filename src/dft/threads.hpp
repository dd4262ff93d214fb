// How many threads a planned node uses, and the workspace that they share.
#pragma once

#include "dft/node.hpp"

namespace vtr::dft {

// Lowers thread_count to what is worth using. An element of the data has so many bytes.
void settle_thread_count(Node* head, Index element_bytes);

// Raises max_work_size to a multiple of the alignment, and gives the node a workspace of one such share for
// each thread, and with several user threads the slots by which they take turns.
Status allocate_workspace(Node* head);

// One user thread's share of the workspace, for one scope. It waits until a share is free.
class WorkspaceShare {
public:
    explicit WorkspaceShare(const Node* head);
    ~WorkspaceShare();

    WorkspaceShare(const WorkspaceShare&) = delete;
    WorkspaceShare& operator=(const WorkspaceShare&) = delete;

    // Null if the node needs no workspace.
    void* data() const { return data_; }

private:
    vtr_dft_thread_slot* slot_ = nullptr;
    void* data_ = nullptr;
};

}  // namespace vtr::dft
