import { useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { Selectable, Selectables } from "#features/presentation/selection/Selectables.ts";
import type {
  SelectionStorage,
  StorageSelectionChangeEventArgs,
} from "#features/presentation/selection/SelectionStorage.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";

export interface ForeignSelectionProps {
  readonly selectionStorage: SelectionStorage;
  readonly varnixKey: string;
  /** The source of the changes that a tree makes itself: these aren't told. */
  readonly sourceName: string;
}

/** Calls back when people have selected or taken back something elsewhere than in a tree. */
export function useForeignSelectionChange(
  { selectionStorage, varnixKey, sourceName }: ForeignSelectionProps,
  onChange: (args: StorageSelectionChangeEventArgs) => void,
): void {
  const latest = useLatestRef(onChange);
  useEffect(
    () =>
      selectionStorage.selectionChangeEvent.addListener((args) => {
        if (args.level === 0 && args.varnixKey === varnixKey && args.source !== sourceName) latest.current(args);
      }),
    [selectionStorage, varnixKey, sourceName, latest],
  );
}

/** Returns what was selected when people last selected something elsewhere, or when that was first asked for. */
export function useFocusedKeys(props: ForeignSelectionProps, isFocused: boolean): readonly InstanceKey[] | undefined {
  const { selectionStorage, varnixKey } = props;
  const [keys, setKeys] = useState<readonly InstanceKey[]>();
  const [change, setChange] = useState<object>();
  useForeignSelectionChange(props, setChange);
  // biome-ignore lint/correctness/useExhaustiveDependencies: something else is selected
  useEffect(() => {
    if (!isFocused) return setKeys(undefined);
    let isWanted = true;
    loadKeys(selectionStorage.getSelection({ varnixKey })).then(
      (loaded) => isWanted && setKeys(loaded),
      UnexpectedErrors.handle,
    );
    return () => {
      isWanted = false;
    };
  }, [isFocused, selectionStorage, varnixKey, change]);
  return isFocused ? keys : undefined;
}

async function loadKeys(selected: Selectables): Promise<InstanceKey[]> {
  const keys: InstanceKey[] = [];
  for (const selectable of [...Selectables.iterate(selected)])
    if (Selectable.isInstanceKey(selectable)) keys.push(selectable);
    else for await (const key of selectable.loadInstanceKeys()) keys.push(key);
  return keys;
}
