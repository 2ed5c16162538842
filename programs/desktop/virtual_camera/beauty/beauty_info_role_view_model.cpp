/*
 * Fills the shared beauty list with make-up filters and passes the user's choices on. The
 * constructor gives the base class a description and then appends one row per text key, so that a
 * row's number links its library name, text, picture and default strength. The setters change the
 * camera's effects through the base class and then report a usage event.
 */
#include "desktop/virtual_camera/beauty/beauty_info_role_view_model.h"

#include <QUrl>

#include "desktop/common/log.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"

namespace Webcam {
namespace {

/// What the effect library calls the filters.
const QStringList MakeupStyleNames{"style_makeup/qise",         "style_makeup/naicha",
                                   "style_makeup/ailingzhuang", "style_makeup/touxianggan",
                                   "style_makeup/oumei",        "style_makeup/zhiyafangzhuang"};

// Matched by position with MakeupStyleNames, and its length sets the number of rows: row 1 is
// "milk_tea" here and "style_makeup/naicha" there. A new filter needs an entry at the same place
// in both.
constexpr std::array kTextKeys{"color",          "milk_tea",          "love_ling_makeup",
                               "avatar_feeling", "european_american", "intelligent_makeup _imitation"};
constexpr int kDefaultStrength = 50;

}  // namespace

BeautyInfoRoleViewModel::BeautyInfoRoleViewModel(BoundCamera& camera, WholePicture& picture)
    : BeautyModel(camera, picture,
                  {.names = MakeupStyleNames,
                   .selectedRole = Selected,
                   .storedName = &PictureEffects::beaty_name,
                   .strengths = {{Strength, "strength", "beauty_number", &PictureEffects::beaty_strength,
                                  std::vector(kTextKeys.size(), kDefaultStrength)}},
                   .file = "custom_beaty.json"}) {
    for (const char* const textKey : kTextKeys) {
        // Read before the row is appended, so the first row gets 0 and shows 0.jpg.
        const int id = rowCount();
        appendItem({{Id, id},
                    {LocalSource, QUrl::fromLocalFile(resourcesFolder() + QString("/beaty/%1.jpg").arg(id))},
                    {Name, textKey}});
    }
}

QHash<int, QByteArray> BeautyInfoRoleViewModel::roleNames() const {
    return {{Id, "beatyId"},
            {Strength, "beatyStrength"},
            {LocalSource, "beatyLocalSource"},
            {Name, "beatyName"},
            {Selected, "beatySelect"}};
}

// An id without a row, such as -1, clears the selection and is reported as "None".
void BeautyInfoRoleViewModel::setSelectId(int id) {
    select(id);
    camera_.report("choose_beauty_template", {{"template_name", MakeupStyleNames.value(id, "None")}});
}

void BeautyInfoRoleViewModel::setSelectIdStrength(int strength) {
    if (selectId() == kNone) return;
    setStrength(Strength, strength);
    LOG_I() << "set beauty filter index: " << selectId() << " strength" << strength;
    camera_.report("adjust_beauty_template",
                   {{"template_name", selectedName()}, {"beauty_number", strength}});
}

}  // namespace Webcam

#include "moc_beauty_info_role_view_model.cpp"
