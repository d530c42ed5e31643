/*
 * Picks a navigation aid from the active content and viewport, and builds its control anew only
 * when the content, the aid's id or the viewport changes. The control then supplies both the node
 * and the size of the square around it.
 */
import { useMemo, useSyncExternalStore } from "react";
import { DefaultNavigationAid } from "#ui/bars/toolbar/DefaultNavigationAid.tsx";
import { InternalContentViewManager, useActiveContent } from "#ui/stage/content/InternalContentViewManager.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { createNavigationAidControl } from "./navigationAidControls.tsx";
import { ViewportContentControl } from "./ViewportContentControl.tsx";

/** Shows the navigation aid that the active content names, or else the one that fits the active view. */
export function NavigationAidHost() {
  const viewport = useActiveViewport();
  const content = useActiveContent();
  // The snapshot is a string, compared by value: going from one 3D view to another gives the same
  // id and keeps the control.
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
  // Applies to controls whose `getSize` gives nothing.
  const size = control.getSize() ?? "64px";
  return <div style={{ height: size, width: size }}>{control.reactNode}</div>;
}

function getAidId(): string | undefined {
  const control = InternalContentViewManager.getActiveContentControl();
  return control instanceof ViewportContentControl ? control.navigationAidControl : undefined;
}
