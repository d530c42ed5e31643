import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { AnalysisAnimationTimelineDataProvider } from "#ui/view/timeline/AnalysisAnimationTimelineDataProvider.ts";
import type { BaseTimelineDataProvider } from "#ui/view/timeline/BaseTimelineDataProvider.ts";
import { ScheduleAnimationTimelineDataProvider } from "#ui/view/timeline/ScheduleAnimationTimelineDataProvider.ts";
import { SolarTimelineDataProvider } from "#ui/view/timeline/SolarTimelineDataProvider.ts";

/** Whether the view has a schedule to play. */
export function useSupportsScheduleScript(viewport?: ScreenViewport): boolean {
  return useOfView(viewport, (view) => view.scheduleScript !== undefined) === true;
}

/** Whether the view draws the shadows of the sun. */
export function useSupportsShadowDisplay(viewport?: ScreenViewport): boolean {
  return useOfView(viewport, (view) => view.displayStyle.wantShadows) === true;
}

/** Whether the view shows the results of an analysis. */
export function useSupportsAnalysisAnimation(viewport?: ScreenViewport): boolean {
  return useOfView(viewport, (view) => view.analysisStyle !== undefined) === true;
}

/** Returns what plays the view's schedule, once that is loaded. */
export function useScheduleAnimationDataProvider(
  viewport?: ScreenViewport,
): ScheduleAnimationTimelineDataProvider | undefined {
  return useLoadedProvider(ScheduleAnimationTimelineDataProvider, useSupportsScheduleScript(viewport), viewport);
}

/** Returns what plays the results of an analysis, once they are loaded. */
export function useAnalysisAnimationDataProvider(
  viewport?: ScreenViewport,
): AnalysisAnimationTimelineDataProvider | undefined {
  return useLoadedProvider(AnalysisAnimationTimelineDataProvider, useSupportsAnalysisAnimation(viewport), viewport);
}

/** Returns what moves the sun of a view that draws its shadows. */
export function useSolarDataProvider(viewport?: ScreenViewport): SolarTimelineDataProvider | undefined {
  const isSupported = useSupportsShadowDisplay(viewport);
  const view = useOfView(viewport, (shown) => shown);
  return useMemo(
    () => (isSupported && view ? new SolarTimelineDataProvider(view, viewport) : undefined),
    [isSupported, view, viewport],
  );
}

/** Returns something of the view that a viewport shows, and follows it. */
function useOfView<T>(viewport: ScreenViewport | undefined, read: (view: ViewState) => T): T | undefined {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const removals = [
        viewport?.onChangeView.addListener(onChange),
        viewport?.onDisplayStyleChanged.addListener(onChange),
      ];
      return () => {
        for (const remove of removals) remove?.();
      };
    },
    [viewport],
  );
  return useSyncExternalStore(subscribe, () => (viewport && !viewport.isDisposed ? read(viewport.view) : undefined));
}

function useLoadedProvider<T extends BaseTimelineDataProvider>(
  Provider: new (view: ViewState, viewport?: ScreenViewport) => T,
  isSupported: boolean,
  viewport: ScreenViewport | undefined,
): T | undefined {
  const view = useOfView(viewport, (shown) => shown);
  const [loaded, setLoaded] = useState<T>();
  useEffect(() => {
    setLoaded(undefined);
    if (!isSupported || !view) return;
    let isWanted = true;
    const provider = new Provider(view, viewport);
    const load = async () => {
      const isThere = !provider.supportsTimelineAnimation || (await provider.loadTimelineData());
      if (isWanted && isThere) setLoaded(provider);
    };
    load().catch(UnexpectedErrors.handle);
    return () => {
      isWanted = false;
    };
  }, [Provider, isSupported, view, viewport]);
  return loaded;
}
