/*
 * Looks up names, parents and properties of elements through a model connection. Labels come from
 * the presentation layer or, for keys that findFeature knows, from the feature itself; parents
 * come from a selection computed one level up. Sorting needs only getLabels and joins each label
 * to its key by position, so it relies on labels coming back in the order of the keys.
 */
import { normalizeFullClassName } from "#features/presentation/access/classNames.ts";
import { collect } from "#features/presentation/access/collect.ts";
import {
  createEntoSqlQueryExecutor,
  type EntoSqlQueryExecutor,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { getFeatureLabel } from "#features/presentation/properties/featureData.ts";
import { computeSelection } from "#features/presentation/selection/computeSelection.ts";
import { findFeature } from "#features/presentation/selection/viewFeatures.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { IPropertyDataProvider } from "#ui/property/grid/PropertyData.ts";

/** Leads from what is selected to single elements. */
export interface ElementAccess {
  /** Returns what each element is called, in their order. */
  readonly getLabels: (keys: readonly InstanceKey[]) => Promise<readonly string[]>;
  readonly getParentInstanceKey: (key: InstanceKey) => Promise<InstanceKey | undefined>;
  /** Gives the properties of one element. The caller disposes it. */
  readonly createDataProvider: (key: InstanceKey) => IPropertyDataProvider & Disposable;
}

/** Asks a model. */
export function createElementAccess(
  varnix: VarnixConnection,
  createDataProvider: ElementAccess["createDataProvider"],
): ElementAccess {
  const getParent = createDefaultGetParentInstanceKey(createEntoSqlQueryExecutor(varnix));
  return {
    createDataProvider,
    // A key that findFeature knows has no parent here, so no query is run for it.
    getParentInstanceKey: async (key) => (findFeature(varnix, key) ? undefined : getParent(key)),
    async getLabels(instanceKeys) {
      const features = instanceKeys.map((key) => findFeature(varnix, key));
      const keys = instanceKeys
        .filter((_, index) => !features[index])
        .map(({ className, id }) => ({ className: normalizeFullClassName(className), id }));
      const { items } = await Presentation.presentation.getDisplayLabelDefinitionsIterator({ varnix, keys });
      // One iterator serves the whole map and moves on only for keys without a feature. For
      // element A, a feature and element B, two labels are requested: A takes the first, the
      // feature its own, B the second. Where labels run out, the text is empty.
      const labels = (await collect(items)).values();
      return features.map((feature) =>
        feature ? getFeatureLabel(feature) : (labels.next().value?.displayValue ?? ""),
      );
    },
  };
}

export interface LabelInstanceKeyPair {
  readonly label: string;
  readonly instanceKey: InstanceKey;
}

/**
 * Numbers within labels compare as numbers, which puts "Wall 9" before "Wall 10".
 */
const { compare } = new Intl.Collator(undefined, { numeric: true });

export async function getSortedLabelInstanceKeyPairs(
  { getLabels }: Pick<ElementAccess, "getLabels">,
  instanceKeys: readonly InstanceKey[],
): Promise<LabelInstanceKeyPair[]> {
  const labels = await getLabels(instanceKeys);
  // map makes a new array, so sort leaves the caller's keys in their order.
  return instanceKeys
    .map((instanceKey, index) => ({ label: labels[index], instanceKey }))
    .sort((a, b) => compare(a.label, b.label));
}

/** Returns what finds the element that another one is a part of. */
export function createDefaultGetParentInstanceKey(
  queryExecutor: EntoSqlQueryExecutor,
): ElementAccess["getParentInstanceKey"] {
  return async ({ id }) => {
    const scope = { id: "element", ancestorLevel: 1 } as const;
    // For an element without a parent, this gives the element itself, perhaps with another of its classes.
    for await (const key of computeSelection({ queryExecutor, elementIds: id, scope })) if (key.id !== id) return key;
    // Reached when the selection holds only the element itself, or nothing.
    return undefined;
  };
}
