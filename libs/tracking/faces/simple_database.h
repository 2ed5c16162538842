#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace vexa::face_recognition {

using Feature = std::vector<float>;

struct SearchResult {
    float score = 0;  ///< The cosine similarity of the best match.
    std::string name;
};

/// The features of known faces, by name. One thread at a time.
class Database {
public:
    virtual ~Database() = default;

    /// Returns 0, or logs why it can't and leaves the file as it was.
    [[nodiscard]] virtual int Save(const std::string& path) const = 0;
    /// Adds all features of a saved file, however many a name has. Returns 0, or logs what is wrong with the
    /// file; the features before the faulty one stay loaded.
    [[nodiscard]] virtual int Load(const std::string& path) = 0;

    /// A name keeps five features. Each further one takes the place of the one that is most like it. Returns
    /// 0, or logs that a value isn't finite and takes nothing.
    virtual int Insert(const std::string& name, const Feature& feature) = 0;
    /// The same as `Insert`.
    virtual int Register(const std::string& name, const Feature& feature) = 0;

    // These two always return 0.
    virtual int Delete(const std::string& name) = 0;
    /// The oldest of the best matches; no name and score 0 if the database is empty.
    virtual int Search(const Feature& query, SearchResult& result) const = 0;
};

/// Holds everything in memory. Its file is a JSON array of `{"feat": […], "name": "…"}`, the oldest first, or
/// `null` when it is empty.
class SimpleDatabase final : public Database {
public:
    /// `dimension` is the number of values by which two features are compared.
    explicit SimpleDatabase(int dimension) : dimension_(dimension) {}

    int Save(const std::string& path) const override;
    int Load(const std::string& path) override;
    int Insert(const std::string& name, const Feature& feature) override;
    int Delete(const std::string& name) override;
    int Register(const std::string& name, const Feature& feature) override { return Insert(name, feature); }
    int Search(const Feature& query, SearchResult& result) const override;

    /// The cosine of the two; 0 if one is zero, isn't finite or has too few values.
    [[nodiscard]] float Similarity(const Feature& a, const Feature& b) const;

private:
    using Id = std::uint64_t;
    struct Entry {
        std::string name;
        Feature feature;
    };

    Id store(const std::string& name, const Feature& feature);

    int dimension_;
    Id lastId_ = 0;
    std::map<Id, Entry> entries_;
    std::map<std::string, std::vector<Id>> idsByName_;
};

}  // namespace vexa::face_recognition
