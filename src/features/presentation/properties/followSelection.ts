import { collect } from "#features/presentation/access/collect.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { Selectables } from "#features/presentation/selection/Selectables.ts";
import { SelectionHandler } from "#features/presentation/selection/SelectionHandler.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

export interface FollowSelectionProps {
  readonly varnix: VarnixConnection;
  /** The most keys that are worth showing. */
  readonly limit?: number | undefined;
  /** Is given what is selected, or only how much when that is over the limit. */
  readonly onSelectionChanged: (selection: KeySet | number) => void;
  /** Called with the reason when the keys behind a selection can't be found. */
  readonly onError: (error: unknown) => void;
}

/** Reports what is selected in a storage, at first and after each change. Returns a function that ends that. */
export function initUnifiedSelectionFromStorage({
  varnix,
  selectionStorage,
  limit,
  onSelectionChanged,
  onError,
}: FollowSelectionProps & { readonly selectionStorage: SelectionStorage }): () => void {
  const varnixKey = createVarnixKey(varnix);
  // Keys that take long to load must not take the place of a newer selection.
  let latest = 0;
  const report = async (changedLevel: number) => {
    const own = ++latest;
    // When nothing is selected there any more, what lies above counts again.
    const level = selectionStorage.getSelectionLevels({ varnixKey }).findLast((other) => other <= changedLevel) ?? 0;
    const selectables = selectionStorage.getSelection({ varnixKey, level });
    const size = Selectables.size(selectables);
    const selection = isOverLimit(size, limit) ? size : await loadKeys(selectables);
    if (own === latest) onSelectionChanged(selection);
  };
  const follow = (level: number) => void report(level).catch(onError);
  const removeListener = selectionStorage.selectionChangeEvent.addListener((args) => {
    if (args.varnixKey === varnixKey) follow(args.level);
  });
  const deepest = selectionStorage.getSelectionLevels({ varnixKey }).at(-1);
  if (deepest !== undefined) follow(deepest);
  return () => {
    latest++;
    removeListener();
  };
}

/** Reports what is selected by keys, at first and after each change. Returns a function that ends that. */
export function initUnifiedSelectionFromPresentationFrontend({
  varnix,
  rulesetId,
  limit,
  onSelectionChanged,
  suppliedSelectionHandler,
}: Omit<FollowSelectionProps, "onError"> & {
  readonly rulesetId: string;
  readonly suppliedSelectionHandler?: SelectionHandler;
}): () => void {
  const handler =
    suppliedSelectionHandler ??
    new SelectionHandler({ manager: Presentation.selection, name: "PropertyGrid", varnix, rulesetId });
  const report = (level?: number) => {
    const keys = getSelectedKeys(handler, level);
    if (keys) onSelectionChanged(isOverLimit(keys.size, limit) ? keys.size : new KeySet(keys));
  };
  handler.onSelect = ({ level }) => report(level);
  report();
  return () => handler[Symbol.dispose]();
}

/** The keys that are selected at a level, or at the next one above it that has some. Without a level, the deepest counts. */
export function getSelectedKeys(handler: SelectionHandler, selectionLevel?: number): KeySet | undefined {
  const deepest = selectionLevel ?? handler.getSelectionLevels().at(-1);
  if (deepest === undefined) return undefined;
  for (let level = deepest; level >= 0; level--) {
    const keys = handler.getSelection(level);
    if (!keys.isEmpty) return keys;
  }
  return new KeySet();
}

function isOverLimit(size: number, limit: number | undefined): boolean {
  return limit !== undefined && size > limit;
}

/** Returns the keys of what is selected, also of what represents several instances. */
export async function loadKeys(selectables: Selectables): Promise<KeySet> {
  const keys = new KeySet();
  for (const [className, ids] of selectables.instanceKeys) keys.addIds(className, ids);
  for (const selectable of selectables.custom.values()) keys.add(await collect(selectable.loadInstanceKeys()));
  return keys;
}
