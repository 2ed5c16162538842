#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace vexa::mot_frame {

/// How much is remembered of one kind of looks, and how near they are within one person.
struct BankRules {
    int limit;         ///< A bank that has come to this size is thinned before it takes more.
    int firstThinned;  ///< From here on every second feature goes.
    float agreement;   ///< The cosine distance below which a feature speaks for the bank's person.
    float merging;     ///< The same when two banks are compared.
};

inline constexpr BankRules kPersonBank{71, 1, 0.325f, 0.35f};
inline constexpr BankRules kFaceBank{19, 6, 0.3f, 0.3f};

/// How near the nearest neighbours of a feature are. Five of them count.
struct ReidStat {
    double min_dist = 1;
    double mean_dist = 1;
    double pos_vote_acc = 0;  ///< The share that is near enough to speak for the person.
};

/// Features of one person in the order of their frames. Each is a row of floats of unit length.
class FeatureBank {
public:
    explicit FeatureBank(const BankRules& rules) : rules_(&rules) {}
    FeatureBank(FeatureBank&&) = default;
    FeatureBank& operator=(FeatureBank&&) = default;

    [[nodiscard]] bool IsEmpty() const { return rows_.empty(); }
    [[nodiscard]] int Size() const { return rows_.rows; }

    /// Takes the feature if it agrees with what the bank holds already. An empty one is ignored.
    void Offer(const cv::Mat& feature, int frame);
    void Absorb(const FeatureBank& other);
    void Clear() { *this = FeatureBank(*rules_); }

    /// One for each row of `features`, of which a missing one is a row of zeros.
    [[nodiscard]] std::vector<ReidStat> Compare(const cv::Mat& features) const;
    /// False if either is empty.
    [[nodiscard]] bool IsOfSamePerson(const FeatureBank& other) const;

private:
    void append(const cv::Mat& feature, int frame);
    void thin();

    const BankRules* rules_;
    cv::Mat rows_;
    std::vector<int> frames_;
};

}  // namespace vexa::mot_frame
