/*
 * Renders a property grid from a data provider. One model source, made from the props, feeds both
 * the model and the event handler, so that both work on the same data.
 */
import { DelayedLoaderRenderer } from "./DelayedLoaderRenderer.tsx";
import { usePropertyGridEventHandler, usePropertyGridModel, useTrackedPropertyGridModelSource } from "./model/hooks.ts";
import { VirtualizedPropertyGrid, type VirtualizedPropertyGridProps } from "./VirtualizedPropertyGrid.tsx";

export type VirtualizedPropertyGridWithDataProviderProps = Omit<
  VirtualizedPropertyGridProps,
  "model" | "eventHandler" | "isLoading"
>;

/** A grid that loads what it shows, and follows its provider. */
export function VirtualizedPropertyGridWithDataProvider(props: VirtualizedPropertyGridWithDataProviderProps) {
  const { modelSource, inProgress } = useTrackedPropertyGridModelSource(props);
  const model = usePropertyGridModel({ modelSource });
  const eventHandler = usePropertyGridEventHandler({ modelSource });
  // Without a model the loader is asked for even when nothing is in progress, and the grid isn't
  // rendered.
  return (
    <DelayedLoaderRenderer shouldRenderLoader={inProgress || !model}>
      {model && <VirtualizedPropertyGrid {...props} model={model} eventHandler={eventHandler} isLoading={inProgress} />}
    </DelayedLoaderRenderer>
  );
}
