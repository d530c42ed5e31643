/*
 * Puts the site of a project on a map, or says what is missing for that: a signed-in user, a
 * project or the services. The app state gives project, user and rights, while createSite gathers
 * the client and the image sources when the screen is mounted. The wish to draw at once comes
 * through a module variable, which drawBoundary sets before it leads here and the screen reads on
 * its first render.
 */
import { lazy, Suspense, useEffect, useMemo, useState } from "react";
import { getSiteImageUrl, SiteClient } from "#clients/site/SiteClient.ts";
import { BackgroundMapProvider, BackgroundMapType } from "#common/display/BackgroundMapProvider.ts";
import { BaseMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import type { SiteMapCommands } from "#features/provisioning/sitemap/GeoIndexingServiceMap.tsx";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { baseLayerProps } from "#frontend/maps/imagery/base/AzureMapsImageryProvider.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { describeFailure } from "#product/logging/reportFailure.ts";
import { readWindowSettings } from "#product/settings/preferences.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { signIn } from "./account.ts";
import { Nothing } from "./Nothing.tsx";
import { showHome, siteMapFrontstageId } from "./showHome.ts";
import { text } from "./texts.ts";

/** The map control is large: it is loaded with the first map. */
const GeoIndexingServiceMap = lazy(async () => {
  // React's lazy wants a default export, and the module has a named one.
  const { GeoIndexingServiceMap } = await import("#features/provisioning/sitemap/GeoIndexingServiceMap.tsx");
  return { default: GeoIndexingServiceMap };
});

/**
 * Carries the wish to draw from drawBoundary to the next mount of the screen, which takes it back.
 */
let startsDrawing = false;

/** Leads to the map to draw the boundary of the chosen project. */
export function drawBoundary(): void {
  // Set before showHome, as the screen reads it on its first render.
  startsDrawing = true;
  showHome(siteMapFrontstageId);
}

export interface SiteMapScreenProps extends SiteMapCommands {
  /** The id of the project. People can change only the boundary of the chosen one, which is shown unless this is given. */
  readonly contextId?: string;
}

/** The site of a project on a map. */
export function SiteMapScreen({ contextId, ...commands }: SiteMapScreenProps) {
  const daxel = useAppState((state) => state.daxel);
  const user = useAppState((state) => state.user);
  const canEdit = useAppState((state) => state.canModifyDaxel);
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  // Kept between renders, so that the map doesn't get a new client each time.
  const site = useMemo(createSite, []);
  // State keeps the first value, so that the reset below doesn't end the drawing with the next
  // render.
  const [isDrawing] = useState(startsDrawing);
  useEffect(() => {
    // Without this, each later visit would begin to draw, too.
    startsDrawing = false;
  }, []);
  // Has to come before the next check, which also catches a missing user but would say that there
  // is no project.
  if (daxel && site && !user)
    return (
      <Nothing
        heading={text("siteMap.signedOut")}
        description={text("siteMap.signedOutHint", { name: daxel.name })}
        actions={
          <Button
            styleType="high-visibility"
            onClick={() => {
              // Home says how it goes on.
              showHome();
              void signIn();
            }}
          >
            {text("signIn")}
          </Button>
        }
      />
    );
  const daxelId = contextId ?? daxel?.daxelId;
  // With contextId "b" while "a" is chosen, the map shows b, without the location of a and without
  // the right to edit.
  const isChosen = daxelId === daxel?.daxelId;
  // Also reached without cloud clients or service addresses, as createSite has given undefined
  // then.
  if (!daxelId || !user || !site)
    return (
      <Nothing
        heading={text("siteMap.noProject")}
        description={text("siteMap.noProjectHint")}
        actions={
          <Button styleType="high-visibility" onClick={() => showHome()}>
            {text("siteMap.toProjects")}
          </Button>
        }
      />
    );
  return (
    <FailureGuard
      resetKey={daxelId}
      fallback={(error) => <Nothing isFailure heading={text("siteMap.failed")} description={describeFailure(error)} />}
    >
      <Suspense>
        <GeoIndexingServiceMap
          {...site}
          daxelId={daxelId}
          userId={user.id}
          place={isChosen ? daxel?.location : undefined}
          isOnline={!isOffline}
          // Rights are known while there is a network. Without one, the service has the last word later.
          canEdit={isChosen && (canEdit || isOffline)}
          startsDrawing={isDrawing}
          canLocate={getHostBridge()._rootProcess.initOptions.appConfig?.requestedPermissions?.geolocation === true}
          unitSystem={readWindowSettings().unitSystem === "Metric" ? "metric" : "imperial"}
          {...commands}
        />
      </Suspense>
    </FailureGuard>
  );
}

function createSite() {
  const clients = getCloudClients();
  const { services } = getHostBridge()._rootProcess.initOptions;
  if (!clients || !services) return undefined;
  const getImageUrl = (imageId: string) => getSiteImageUrl(services.mapService, imageId);
  // getSatelliteImagery goes along as a function, so its layers aren't made before somebody calls
  // it.
  return { site: new SiteClient(clients.send), getImageUrl, getSatelliteImagery };
}

/** The pictures that 3D views have below the model. */
function getSatelliteImagery(): ImagerySource | undefined {
  const { mapLayerFormatRegistry } = VarnixApp;
  // The order says what is preferred: hybrid before aerial, and within each type the layer from
  // baseLayerProps before the one from BackgroundMapProvider.
  const types = [BackgroundMapType.Hybrid, BackgroundMapType.Aerial];
  const layers = types.flatMap((type) => [
    new BaseMapLayerSettings({ ...baseLayerProps(type) }),
    BaseMapLayerSettings.fromProvider(new BackgroundMapProvider({ type })),
  ]);
  // The registry is asked for all four, and the first provider it gives wins; undefined when it
  // gives none.
  return layers.map((layer) => mapLayerFormatRegistry.createImageryProvider(layer)).find(Boolean);
}
