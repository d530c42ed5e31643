import type { Id64String } from "#core/ids/Id64.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";

/** Names an instance, and the model that it is in. */
export interface VarnixInstanceKey extends InstanceKey {
  readonly varnixKey?: string;
}

/** A node of one instance, or of several that were merged into it. */
export interface InstancesNodeKey {
  readonly type: "instances";
  readonly instanceKeys: readonly VarnixInstanceKey[];
}

/** A node that a definition makes without a query. */
export interface GenericNodeKey {
  readonly type: "generic";
  readonly id: string;
  /** The model whose provider has made it. */
  readonly source?: string;
}

export interface ClassGroupingNodeKey {
  readonly type: "class-grouping";
  /** "Schema.Class". */
  readonly className: string;
}

export interface LabelGroupingNodeKey {
  readonly type: "label-grouping";
  readonly label: string;
  readonly groupId?: string;
}

export interface PropertyValueGroupingNodeKey {
  readonly type: "property-grouping:value";
  readonly propertyClassName: string;
  readonly propertyName: string;
  /** As people read it; empty for nodes without a value. */
  readonly formattedPropertyValue: string;
}

export interface PropertyValueRangeGroupingNodeKey {
  readonly type: "property-grouping:range";
  readonly propertyClassName: string;
  readonly propertyName: string;
  readonly fromValue: number;
  readonly toValue: number;
}

/** For values outside all ranges. */
export interface PropertyOtherValuesGroupingNodeKey {
  readonly type: "property-grouping:other";
  readonly properties: readonly { readonly className: string; readonly propertyName: string }[];
}

export type PropertyGroupingNodeKey =
  PropertyValueGroupingNodeKey | PropertyValueRangeGroupingNodeKey | PropertyOtherValuesGroupingNodeKey;
export type GroupingNodeKey = ClassGroupingNodeKey | LabelGroupingNodeKey | PropertyGroupingNodeKey;
export type HierarchyNodeKey = InstancesNodeKey | GenericNodeKey | GroupingNodeKey;

const texts = new WeakMap<HierarchyNodeKey, string>();

export const HierarchyNodeKey = {
  isInstances: (key: HierarchyNodeKey): key is InstancesNodeKey => key.type === "instances",
  isGeneric: (key: HierarchyNodeKey): key is GenericNodeKey => key.type === "generic",
  isGrouping: (key: HierarchyNodeKey): key is GroupingNodeKey => key.type !== "instances" && key.type !== "generic",
  isClassGrouping: (key: HierarchyNodeKey): key is ClassGroupingNodeKey => key.type === "class-grouping",
  isLabelGrouping: (key: HierarchyNodeKey): key is LabelGroupingNodeKey => key.type === "label-grouping",
  isPropertyGrouping: (key: HierarchyNodeKey): key is PropertyGroupingNodeKey =>
    key.type.startsWith("property-grouping:"),

  /** A total order; 0 for equal keys. */
  compare(a: HierarchyNodeKey, b: HierarchyNodeKey): number {
    if (a === b) return 0;
    const [textA, textB] = [HierarchyNodeKey.toText(a), HierarchyNodeKey.toText(b)];
    return textA < textB ? -1 : Number(textA > textB);
  },

  equals: (a: HierarchyNodeKey, b: HierarchyNodeKey): boolean => HierarchyNodeKey.compare(a, b) === 0,

  /** The same text for equal keys, and only for those. */
  toText(key: HierarchyNodeKey): string {
    let text = texts.get(key);
    if (text === undefined) {
      text = JSON.stringify([key.type, ...getMembers(key)]);
      texts.set(key, text);
    }
    return text;
  },
} as const;

/** Short lists come first; those of equal length are ordered by the first keys that differ. */
export function compareHierarchyNodeKeys(a: readonly HierarchyNodeKey[], b: readonly HierarchyNodeKey[]): number {
  if (a.length !== b.length) return a.length - b.length;
  for (const [index, key] of a.entries()) {
    const order = HierarchyNodeKey.compare(key, b[index]);
    if (order !== 0) return order;
  }
  return 0;
}

/** Names a node among all of a tree. */
export function createHierarchyNodeId(node: {
  readonly key: HierarchyNodeKey;
  readonly parentKeys: readonly HierarchyNodeKey[];
}): string {
  return [...node.parentKeys, node.key].map(HierarchyNodeKey.toText).join();
}

function getMembers(key: HierarchyNodeKey): readonly unknown[] {
  switch (key.type) {
    case "instances":
      return key.instanceKeys.flatMap(({ id, className, varnixKey }) => [id, toIdentity(className), varnixKey]);
    case "generic":
      return [key.id, key.source];
    case "class-grouping":
      return [toIdentity(key.className)];
    case "label-grouping":
      return [key.label, key.groupId];
    case "property-grouping:value":
      return [toIdentity(key.propertyClassName), key.propertyName, key.formattedPropertyValue];
    case "property-grouping:range":
      return [toIdentity(key.propertyClassName), key.propertyName, key.fromValue, key.toValue];
    case "property-grouping:other":
      return key.properties.flatMap(({ className, propertyName }) => [toIdentity(className), propertyName]);
  }
}

/** The names of classes come with a colon or a point, in upper and lower case. */
function toIdentity(className: string): string {
  return className.replace(":", ".").toLowerCase();
}

/** Groups ids by the names of their classes, in the order in which they come. */
export function groupInstanceIdsByClass(instanceKeys: readonly InstanceKey[]): Map<string, Id64String[]> {
  return new Map(
    Map.groupBy(instanceKeys, ({ className }) => className)
      .entries()
      .map(([className, keys]) => [className, keys.map(({ id }) => id)]),
  );
}
