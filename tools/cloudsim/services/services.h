#pragma once

#include "cloudsim/route.h"

// Each service is one file beside this one, with one function here and one line in allRoutes().
Routes crashRoutes();
Routes eventRoutes();
Routes loginRoutes();
Routes logRoutes();
Routes updateRoutes();
Routes websiteRoutes();

inline Routes allRoutes() {
    Routes all;
    for (const Routes& routes : {
             crashRoutes(),
             eventRoutes(),
             loginRoutes(),
             logRoutes(),
             updateRoutes(),
             websiteRoutes(),
         })
        all.insert(all.end(), routes.begin(), routes.end());
    return all;
}
