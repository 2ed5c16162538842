/*
 * Keeps a smoothed level for each channel and compares it with the loudest one. Each block found
 * weak raises a channel's counter and each other block lowers it, and the counter decides whether
 * the channel is inactive. Samples and spectra feed the same levels and counters, so mixing them
 * in one object would blend two different measures.
 */
#include "media/alignment/microphones/channel_activity.h"

#include "media/alignment/gain/agc.h"

namespace vexa::asp {
namespace {

bool areWeakSamples(float level, float loudest) {
    return (level < loudest - 10 && level < 100) || level < 0;
}

bool isWeakSpectrum(float level, float loudest) {
    // The louder a channel is, the further it must lag to be weak. Against a loudest level of 120,
    // 109 is weak, but 112 isn't: it lags by only 8, and from 110 on a lag of more than 10 is
    // needed.
    return (level < loudest - 7 && level < 110) || (level < loudest - 10 && level < 115) ||
           (level < loudest - 25 && level < 120) || level < 0;
}

}  // namespace

ChannelActivity::ChannelActivity(int channels, BlockFormat format)
    : highPasses_(channels, aspPreFilterDesign(format.rate, kHighPassHertz)),
      filtered_(channels, format.block),
      levels_(channels, -180),
      weakBlocks_(channels),
      inactive_(channels) {}

void ChannelActivity::watchSamples(const Channels& block) {
    std::ranges::copy(block.all(), filtered_.all().begin());
    aspPreFilterRun(highPasses_, filtered_);
    for (int channel = 0; channel < filtered_.count(); ++channel)
        smoothLevel(channel, aspLevelDb(filtered_[channel]));
    countWeakBlocks(areWeakSamples, 200);
}

void ChannelActivity::watchSpectra(std::span<const Spectrum> spectra) {
    for (int channel = 0; channel < std::ssize(spectra); ++channel)
        smoothLevel(channel, meanLevelDb(spectra[channel], kBinsOfBlock));
    countWeakBlocks(isWeakSpectrum, 100);
}

void ChannelActivity::judge(ConstSamples levelsDb) {
    const float loudest = std::ranges::max(levelsDb);
    // The counters stay as they are, so the next watched block replaces this verdict with theirs.
    for (std::size_t channel = 0; channel < levelsDb.size(); ++channel)
        inactive_[channel] = isWeakSpectrum(levelsDb[channel], loudest);
}

void ChannelActivity::reset() {
    std::ranges::for_each(highPasses_, aspPreFilterReset);
    silence(levels_);
    std::ranges::fill(weakBlocks_, 0);
    inactive_.assign(inactive_.size(), false);
}

bool ChannelActivity::anyInactive() const {
    return std::ranges::find(inactive_, true) != inactive_.end();
}

int ChannelActivity::firstActive() const {
    const auto found = std::ranges::find(inactive_, false);
    return found == inactive_.end() ? 0 : static_cast<int>(found - inactive_.begin());
}

int ChannelActivity::lastActive() const {
    const auto found = std::find(inactive_.rbegin(), inactive_.rend(), false);
    return static_cast<int>(found == inactive_.rend() ? std::ssize(inactive_) : inactive_.rend() - found) - 1;
}

void ChannelActivity::smoothLevel(int channel, float levelDb) {
    // Without the lower limit, one silent block of minus infinity would spoil the average for
    // good.
    levels_[channel] = blended(levels_[channel], std::max(levelDb, kSilenceDb), 0.05f);
}

void ChannelActivity::countWeakBlocks(bool (*isWeak)(float level, float loudest), int patience) {
    const float loudest = std::ranges::max(levels_);
    for (std::size_t channel = 0; channel < levels_.size(); ++channel) {
        int& count = weakBlocks_[channel];
        // With a patience of 200, a channel turns inactive at the 201st weak block in a row from
        // 0. The cap of 400 lets it return after 200 good ones, however long it was weak.
        count = std::clamp(count + (isWeak(levels_[channel], loudest) ? 1 : -1), 0, 2 * patience);
        inactive_[channel] = count > patience;
    }
}

}  // namespace vexa::asp
