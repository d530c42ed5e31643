import { useMemo, useSyncExternalStore } from "react";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ContentControl } from "#ui/stage/content/ContentControl.ts";
import { InternalContentViewManager, useActiveContent } from "#ui/stage/content/InternalContentViewManager.ts";
import { activeModel } from "#ui/stage/state/activeModel.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { NavigationAidControl } from "#ui/stage/widgets/ConfigurableUiControl.ts";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { DefaultNavigationAid } from "./DefaultNavigationAid.tsx";

/** Shows the navigation aid that the active content names, or else the one that fits the active view. */
export function NavigationAidHost() {
  const viewport = useActiveViewport();
  const content = useActiveContent();
  const aidId = useSyncExternalStore(
    (onChange) => viewport?.onChangeView.addListener(onChange) ?? (() => {}),
    () => getAidId(),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the active content has another control
  const control = useMemo(
    () => createNavigationAidControl(InternalContentViewManager.getActiveContentControl(), aidId, viewport),
    [content, aidId, viewport],
  );
  if (!control) return <DefaultNavigationAid />;
  const size = control.getSize() ?? "64px";
  return <div style={{ height: size, width: size }}>{control.reactNode}</div>;
}

function getAidId(): string | undefined {
  return InternalContentViewManager.getActiveContentControl()?.navigationAidControl;
}

/** Makes the navigation aid of the active content, if that consists of the active viewport and names a registered one. */
export function createNavigationAidControl(
  activeContentControl: ContentControl | undefined,
  navigationAidId: string | undefined,
  activeViewport: ScreenViewport | undefined,
): NavigationAidControl | undefined {
  if (!activeContentControl || !navigationAidId || activeViewport !== activeContentControl.viewport) return undefined;
  if (!InternalConfigurableUiManager.isRegistered(navigationAidId)) return undefined;
  const { viewport } = activeContentControl;
  const options = { varnix: viewport?.varnix ?? activeModel.getVarnixConnection(), viewport };
  const control = InternalConfigurableUiManager.create(navigationAidId, navigationAidId, options);
  if (!(control instanceof NavigationAidControl)) return undefined;
  control.initialize();
  return control;
}
