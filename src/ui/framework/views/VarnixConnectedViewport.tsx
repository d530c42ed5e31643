import { useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { ViewportComponent, type ViewportComponentProps } from "#ui/view/ViewportComponent.tsx";

/** Shows the default view of the active model, or whatever view it is given. */
export function VarnixConnectedViewport({ varnix, viewState, ...props }: Partial<ViewportComponentProps>) {
  const { varnixConnection, defaultViewState } = useFrameworkState(({ sessionState }) => sessionState);
  const view = viewState ?? defaultViewState;
  const model = varnix ?? viewState?.varnix ?? varnixConnection;
  return model && <ViewportComponent {...props} varnix={model} viewState={view} />;
}
