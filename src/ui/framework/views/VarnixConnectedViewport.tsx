import { useMemo } from "react";
import { useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { ViewportComponent, type ViewportComponentProps } from "#ui/view/ViewportComponent.tsx";

/** Shows the default view of the active model, or whatever view it is given. */
export function VarnixConnectedViewport({ varnix, viewState, ...props }: Partial<ViewportComponentProps>) {
  const { varnixConnection, defaultViewState } = useFrameworkState(({ sessionState }) => sessionState);
  // Each viewport needs a view of its own.
  const ownView = useMemo(() => defaultViewState?.clone(), [defaultViewState]);
  const model = varnix ?? viewState?.varnix ?? varnixConnection;
  return model && <ViewportComponent {...props} varnix={model} viewState={viewState ?? ownView} />;
}
