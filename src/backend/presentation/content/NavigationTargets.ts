import { type LabeledInstance, readLabels } from "#backend/presentation/labels/readLabels.ts";
import { findNavigationTarget } from "#backend/presentation/queries/followPath.ts";
import { findRoot } from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import { SchemaViewNavigationProperty, type SchemaViewProperty } from "#schema/view/SchemaViewProperty.ts";

type TargetLabels = ReadonlyMap<Id64String, LabeledInstance>;

const none: TargetLabels = new Map();

/** Collects the instances that navigation properties lead to, and reads what they are called all at once. */
export class NavigationTargets {
  private readonly idsByRoot = new Map<number, { readonly root: SchemaViewClass; readonly ids: Set<Id64String> }>();
  private readonly labelsByRoot = new Map<number, TargetLabels>();

  /** Takes the values that queries return for a property; those of others lead nowhere. */
  add(property: SchemaViewProperty, values: Iterable<unknown>): void {
    const root = findTargetRoot(property);
    if (!root) return;
    const { ids } = this.idsByRoot.get(root.idx) ?? { ids: new Set() };
    this.idsByRoot.set(root.idx, { root, ids });
    for (const value of values) {
      const id = getTargetId(value);
      if (id !== undefined) ids.add(id);
    }
  }

  async read(model: QueriedModel): Promise<void> {
    const reading = Array.from(this.idsByRoot.values(), async ({ root, ids }) => {
      this.labelsByRoot.set(root.idx, await readLabels(model, root, [...ids]));
    });
    await Promise.all(reading);
  }

  /** The labels of all instances that a property leads to. */
  getLabels(property: SchemaViewNavigationProperty): TargetLabels {
    return this.labelsByRoot.get(findTargetRoot(property)?.idx ?? -1) ?? none;
  }
}

function findTargetRoot(property: SchemaViewProperty): SchemaViewClass | undefined {
  const target = property instanceof SchemaViewNavigationProperty ? findNavigationTarget(property) : undefined;
  return target && findRoot(target);
}

/** The id in a value of a navigation property. */
export function getTargetId(stored: unknown): Id64String | undefined {
  const id = typeof stored === "object" && stored !== null && "id" in stored ? stored.id : undefined;
  return typeof id === "string" ? id : undefined;
}
