#pragma once

#include <string>
#include <vector>

namespace vexa {

/// The names of the classes that each family of detection models tells apart, in the order of their ids.
struct DetectionLabelTables {
    using Labels = std::vector<std::string>;

    Labels pet2cls;
    Labels hand;
    Labels head;
    Labels ball;
    Labels basketball3cls;
    Labels bikemoto;
    Labels whiteboard2cls;
    Labels whiteboard;
    Labels face_and_mask;
    Labels face;
    Labels person_car_dog;
    Labels person;
    Labels car;
    Labels horse;
    std::vector<Labels> multidet_person;  ///< One list for each of its outputs.
    Labels person_pet;
    Labels orq10cls;
    Labels coco;
    Labels animal8cls;
    Labels animal9cls;
    Labels animal4cls;
    Labels vehicle;
    Labels sportequip;
    Labels building;
    Labels building_types;
    Labels sculpture;
    Labels building_sculpture;
    Labels camholder;
    Labels landscape;
    Labels person_rider;
    Labels person_rbkc;
    Labels vehicle_sport;
    Labels openimages;
    Labels person_sport;
    Labels auto_edit;
    Labels person_single;
};

[[nodiscard]] DetectionLabelTables InitDetectionLabelTables();

}  // namespace vexa
