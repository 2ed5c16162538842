/*
 * Walks a tree without recursion: search_ reads one folder, while pending_ stacks those still to
 * be searched.
 */
#include "foundation/zip/directory_walker.h"

namespace fs = std::filesystem;

namespace zip {

fs::path DirectoryWalker::Next() {
    std::error_code error;
    while (search_ == fs::directory_iterator()) {
        if (pending_.empty()) return {};
        search_ = fs::directory_iterator(pending_.back(), error);
        pending_.pop_back();
    }
    // Copied first, since increment() changes the entry behind search_.
    fs::path found = search_->path();
    if (fs::is_directory(search_->symlink_status(error))) pending_.push_back(found);
    search_.increment(error);
    if (error) search_ = {};
    return found;
}

}  // namespace zip
