#include "tracking/configurations/custom_config.h"

#include <algorithm>

#include "tracking/configurations/models/fill.h"
#include "vision/common/log.h"

namespace vexa::mmdet {
namespace {

std::vector<const models::Row*> rowsOf(const models::Family& family, std::string_view version) {
    std::vector<const models::Row*> rows;
    for (const models::Row& row : family.rows) {
        if (std::count(row.ids.begin(), row.ids.end(), version) > 0) rows.push_back(&row);
    }
    return rows;
}

std::string_view releaseFor(int aspectRatio, const models::Releases& releases) {
    const std::string_view byCode[]{releases.square, releases.wide, releases.tall, {}, releases.threeToOne};
    return aspectRatio >= 0 && aspectRatio < std::ssize(byCode) ? byCode[aspectRatio] : std::string_view();
}

/// In the place of LOG_E: its line names the family as its source, since the text doesn't.
auto errorLineOf(const models::Family& family) {
    return [&family] { return qelog::LogMessage(family.logName, __LINE__, qelog::Level::Error); };
}

}  // namespace

std::string CustomConfig::GetReleaseVersion(int aspectRatio) const {
    const std::string_view id = releaseFor(aspectRatio, family_.releases);
    if (id.empty()) VEXA_LOG(errorLineOf(family_), 1, "%s", family_.noReleaseText);
    return std::string(id);
}

int CustomConfig::refuseVersion() const {
    if (family_.logsUnknownId) {
        VEXA_LOG(errorLineOf(family_), 1, "invalid version number: %s", version.c_str());
    } else {
        VEXA_LOG(errorLineOf(family_), 1, "invalid version number");
    }
    return -1;
}

int CustomConfig::SetParam(MMDetectionModelInfo& info, HeadParam& head) const {
    if (family_.multiHead) return -1;
    const auto rows = rowsOf(family_, version);
    if (rows.empty()) return refuseVersion();
    models::fillInfo(*rows.front(), info);
    models::fillHead(rows.front()->head, head);
    return 0;
}

int CustomConfig::MultiSetParam(MMDetectionModelInfo& info, std::vector<HeadParam>& heads) const {
    if (!family_.multiHead) return 0;
    const auto rows = rowsOf(family_, version);
    if (rows.empty()) return refuseVersion();
    models::fillInfo(rows, info);
    for (const models::Row* row : rows)
        models::fillHead(row->head, heads.emplace_back());
    return 0;
}

template <class Setter>
int CustomConfig::fillWith(MMDetectionModelDescription& description, Setter setParam) {
    if (version.empty()) version = GetReleaseVersion(aspect_ratio);
    MMDetectionModelInfo info;
    info.name = description.GetDescription().name;
    if (setParam(info) != 0) return -1;
    description.SetInfo(info);
    return 0;
}

int CustomConfig::Fill(MMDetectionModelDescription& description, HeadParam& head) {
    return fillWith(description, [&](MMDetectionModelInfo& info) { return SetParam(info, head); });
}

int CustomConfig::MultiFill(MMDetectionModelDescription& description, std::vector<HeadParam>& heads) {
    return fillWith(description, [&](MMDetectionModelInfo& info) { return MultiSetParam(info, heads); });
}

}  // namespace vexa::mmdet
