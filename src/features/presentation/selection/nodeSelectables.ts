import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { type InstanceKey, Key, NodeKey } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import type { PresentationManager } from "#features/presentation/requests/PresentationManager.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Selectable } from "./Selectables.ts";

/** Whatever the node is, its instances are the content. */
const groupedInstancesRuleset: Ruleset = {
  id: "grouped-instances",
  rules: [{ ruleType: "Content", specifications: [{ specType: "SelectedNodeInstances" }] }],
};

/** Makes selectables of keys. A node represents its instances, which are looked up when somebody wants them. */
export function keysToSelectable(
  presentation: Pick<PresentationManager, "getContentInstanceKeys">,
  varnix: VarnixConnection,
  keys: Iterable<InstanceKey | NodeKey>,
): Selectable[] {
  return Array.from(keys, (key): Selectable => {
    if (Key.isInstanceKey(key)) return key;
    return {
      identifier: NodeKey.getIdentifier(key),
      data: key,
      loadInstanceKeys: () => createInstanceKeysIterator(presentation, varnix, key),
    };
  });
}

/** The instances that a node represents. */
export async function* createInstanceKeysIterator(
  presentation: Pick<PresentationManager, "getContentInstanceKeys">,
  varnix: VarnixConnection,
  nodeKey: NodeKey,
): AsyncGenerator<InstanceKey, void, undefined> {
  if (NodeKey.isInstancesNodeKey(nodeKey)) {
    yield* nodeKey.instanceKeys;
    return;
  }
  const keys = new KeySet(nodeKey);
  const { items } = await presentation.getContentInstanceKeys({ varnix, keys, rulesetOrId: groupedInstancesRuleset });
  yield* items();
}

/** Puts the instances of nodes in their place; groups stay as they are. */
export function getKeysForSelection(keys: Iterable<InstanceKey | NodeKey>): (InstanceKey | NodeKey)[] {
  return Array.from(keys, (key) =>
    Key.isNodeKey(key) && NodeKey.isInstancesNodeKey(key) ? [...key.instanceKeys] : [key],
  ).flat();
}
