import { useCallback, useEffect, useLayoutEffect, useMemo, useReducer, useSyncExternalStore } from "react";
import { type AsyncValue, useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import type { IPropertyDataProvider, PropertyData } from "#ui/property/grid/PropertyData.ts";
import { MutableGridItemFactory } from "./MutableGridItemFactory.ts";
import type { PropertyGridModel } from "./PropertyGridModel.ts";
import { PropertyGridEventHandler, PropertyGridModelSource } from "./PropertyGridModelSource.ts";

interface Provided {
  readonly dataProvider: IPropertyDataProvider;
}

interface Sourced {
  readonly modelSource: PropertyGridModelSource;
}

/** Returns a provider's data, asked for again whenever it changes. */
export function usePropertyData({ dataProvider }: Provided): AsyncValue<PropertyData> {
  const [version, update] = useReducer((count: number) => count + 1, 0);
  useEffect(() => dataProvider.onDataChanged.addListener(update), [dataProvider]);
  const { value, inProgress } = useDebouncedAsyncValue(
    // biome-ignore lint/correctness/useExhaustiveDependencies: each version is another request
    useCallback(async () => ({ dataProvider, data: await dataProvider.getData() }), [dataProvider, version]),
  );
  // What the provider before had belongs to something else.
  return { value: value?.dataProvider === dataProvider ? value.data : undefined, inProgress };
}

/** Returns a model source for a provider, which gets all of its data. */
export function useTrackedPropertyGridModelSource({ dataProvider }: Provided): Sourced & {
  /** Whether newer data is on its way. */
  readonly inProgress: boolean;
} {
  const { value, inProgress } = usePropertyData({ dataProvider });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each provider has its own
  const modelSource = useMemo(() => new PropertyGridModelSource(new MutableGridItemFactory()), [dataProvider]);
  // In the same frame as what else shows the data, such as a title above the grid.
  useLayoutEffect(() => {
    if (value) modelSource.setPropertyData(value);
  }, [value, modelSource]);
  return { modelSource, inProgress };
}

export function usePropertyGridModelSource(props: Provided): PropertyGridModelSource {
  return useTrackedPropertyGridModelSource(props).modelSource;
}

/** Returns the present model; nothing before the first data. */
export function usePropertyGridModel({ modelSource }: Sourced): PropertyGridModel | undefined {
  return useSyncExternalStore(
    useCallback((onChange) => modelSource.onModelChanged.addListener(onChange), [modelSource]),
    () => modelSource.getModel(),
  );
}

export function usePropertyGridEventHandler({ modelSource }: Sourced): PropertyGridEventHandler {
  return useMemo(() => new PropertyGridEventHandler(modelSource), [modelSource]);
}
