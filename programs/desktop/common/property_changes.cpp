/*
 * Polls the properties of an object through Qt's meta-object and compares each with the value
 * remembered from the last call, so the first call tells every property with a valid value and a
 * signal.
 */
#include "desktop/common/property_changes.h"

#include <QMetaProperty>

namespace Webcam {

void PropertyChanges::tell() {
    const QMetaObject& type = *object_.metaObject();
    told_.resize(type.propertyCount());
    for (int i = 0; i < type.propertyCount(); ++i) {
        const QMetaProperty property = type.property(i);
        const QVariant now = property.read(&object_);
        // The new value is stored before the signal goes out, so a slot that calls tell() again
        // doesn't tell this property twice.
        if (std::exchange(told_[i], now) != now && property.hasNotifySignal())
            property.notifySignal().invoke(&object_, Qt::DirectConnection);
    }
}

}  // namespace Webcam
