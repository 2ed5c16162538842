#pragma once

#include <QScopedValueRollback>
#include <functional>
#include <set>

#include "desktop/overlays/model/overlay_view_model.h"

enum ControlParamType : int;

namespace Webcam {

class BoundCamera;

/// Keeps three things in step: the overlays in memory, those in the service, and the scene file, which a
/// service reads when it starts. Every change goes to them in this order. While the user doesn't want them
/// the service hears nothing of the items, and without a camera nothing at all: it may show them in a call.
class LiveScene : public QObject {
    Q_OBJECT

public:
    using Change = std::function<void(OverlayItemData&)>;

    explicit LiveScene(const BoundCamera& camera) : camera_(camera) {}

    [[nodiscard]] OverlayItemModel& model() { return model_; }
    [[nodiscard]] OverlayViewModel& view() { return view_; }
    [[nodiscard]] const std::vector<OverlayItemData>& items() const { return model_.items(); }

    /// The user's wish, which the service and the scene file hear. OverlaySwitch works out whether they are
    /// on.
    [[nodiscard]] bool wanted() const { return wanted_; }
    void setWanted(bool wanted) { wanted_ = wanted; }

    /// Changes an item, sends it and saves. False when no item has this id.
    bool mutateItem(int id, const Change& change, ControlParamType aspect);

    // The service
    /// The item always travels whole; `aspect` says what is new in it.
    void applyOverlayParam(ControlParamType aspect, const OverlayItemData& item);
    /// For an item of which anything may be new.
    void pushToService(const OverlayItemData& item);
    void pushAllToService();
    /// Makes the service forget an item that is leaving the model.
    void withdraw(int id);
    void withdrawAll();
    /// Tells the service all that it has to know, as if it had heard nothing yet.
    void resendAll();

    // The file
    /// Ends every change: saves and tells of it, at once or at the end of the interactive session.
    void markMutated();
    /// While the result lives, changes are not the user's own: they are saved but not told.
    [[nodiscard]] QScopedValueRollback<bool> quietly() {
        return QScopedValueRollback(suppressMutated_, true);
    }
    /// Sessions nest. Besides a drag they serve an operation of several steps, which is then saved once.
    void beginInteractiveSession() { ++interactiveDepth_; }
    void endInteractiveSession();
    [[nodiscard]] OverlaySceneData currentSceneData() const;
    /// Without a path, to the scene's own file.
    bool saveSceneToFile(const QString& path = {});

signals:
    void sceneSaved();
    /// The user has changed the scene.
    void overlayMutated();

private:
    void flush();
    void send(ControlParamType aspect, const OverlayItemData* item = nullptr) const;

    const BoundCamera& camera_;
    OverlayItemModel model_;
    OverlayViewModel view_{model_};
    bool wanted_ = false;
    bool suppressMutated_ = false;
    int interactiveDepth_ = 0;
    bool pendingSave_ = false;
    bool pendingMutated_ = false;
    std::set<int> withdrawnWhileOff_;  ///< The service still has these, and would show them again.
};

}  // namespace Webcam
