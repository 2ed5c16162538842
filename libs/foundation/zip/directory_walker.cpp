#include "foundation/zip/directory_walker.h"

namespace fs = std::filesystem;

namespace zip {

fs::path DirectoryWalker::Next() {
    std::error_code ignored;
    while (search_ == fs::directory_iterator()) {
        if (pending_.empty()) return {};
        search_ = fs::directory_iterator(pending_.back(), ignored);
        pending_.pop_back();
    }
    fs::path found = search_->path();
    if (fs::is_directory(search_->symlink_status(ignored))) pending_.push_back(found);
    if (search_.increment(ignored); ignored) search_ = {};
    return found;
}

}  // namespace zip
