/*
 * Merges the answers of two filterers into one, so that a tree of them can stand wherever a single
 * one can. Questions about records and about categories take the same way through join, which goes
 * by what each side decides. A change in either side is raised again here and so climbs through
 * nested composites. getConditions takes such a tree apart at its "and" joints, for callers that
 * follow each condition on its own.
 */
import { QoEvent } from "#core/events/QoEvent.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { PropertyCategory } from "#ui/property/grid/PropertyData.ts";
import type { IPropertyDataFilterer, PropertyDataFilterResult } from "./PropertyDataFilterer.ts";

export const CompositeFilterType = { And: 0, Or: 1 } as const;
export type CompositeFilterType = (typeof CompositeFilterType)[keyof typeof CompositeFilterType];

/** Joins two filterers. One that has no opinion of an item leaves it to the other. */
export class CompositePropertyDataFilterer implements IPropertyDataFilterer {
  readonly onFilterChanged = new QoEvent();
  readonly left: IPropertyDataFilterer;
  readonly operator: CompositeFilterType;
  readonly right: IPropertyDataFilterer;

  constructor(left: IPropertyDataFilterer, operator: CompositeFilterType, right: IPropertyDataFilterer) {
    this.left = left;
    this.operator = operator;
    this.right = right;
    for (const { onFilterChanged } of [left, right])
      onFilterChanged.addListener(() => this.onFilterChanged.raiseEvent());
  }

  get isActive(): boolean {
    return this.left.isActive || this.right.isActive;
  }

  get decides(): IPropertyDataFilterer["decides"] {
    const { left, right } = this;
    return {
      records: left.decides.records || right.decides.records,
      categories: left.decides.categories || right.decides.categories,
    };
  }

  recordMatchesFilter(record: PropertyRecord): Promise<PropertyDataFilterResult> {
    return this.join("records", (filterer) => filterer.recordMatchesFilter(record));
  }

  categoryMatchesFilter(category: PropertyCategory): Promise<PropertyDataFilterResult> {
    return this.join("categories", (filterer) => filterer.categoryMatchesFilter(category));
  }

  private async join(
    kind: "records" | "categories",
    ask: (filterer: IPropertyDataFilterer) => Promise<PropertyDataFilterResult>,
  ): Promise<PropertyDataFilterResult> {
    const { left, right } = this;
    // If neither side decides on this kind, this first check hands the question to the left one.
    if (!right.decides[kind]) return ask(left);
    if (!left.decides[kind]) return ask(right);
    const results = await Promise.all([ask(left), ask(right)]);
    const matching = results.filter(({ matchesFilter }) => matchesFilter);
    // With one match out of two, "and" stops here, as 1 is less than 2, while "or" goes on with
    // the side that matched.
    if (matching.length < (this.operator === CompositeFilterType.And ? 2 : 1)) return { matchesFilter: false };
    // A matching side without a count adds nothing, so for "or" the counts 2 and 1 become 3.
    const counts = matching.flatMap(({ matchesCount }) => matchesCount ?? []);
    const types = matching.flatMap(({ filteredTypes = [] }) => filteredTypes);
    return {
      matchesFilter: true,
      shouldExpandNodeParents: matching.some((result) => result.shouldExpandNodeParents),
      shouldForceIncludeDescendants: matching.some((result) => result.shouldForceIncludeDescendants),
      // Both sides of "and" match in the same places.
      matchesCount: this.operator === CompositeFilterType.And ? counts[0] : sum(counts),
      filteredTypes: [...new Set(types)],
    };
  }
}

/** Returns the filterers that all have to agree. Each of them may include what is in an item, whatever the others do. */
export function getConditions(filterer: IPropertyDataFilterer): readonly IPropertyDataFilterer[] {
  // An "or" stays whole because neither of its sides has to match by itself. "(a and b) and c"
  // becomes [a, b, c].
  if (!(filterer instanceof CompositePropertyDataFilterer) || filterer.operator === CompositeFilterType.Or)
    return [filterer];
  return [...getConditions(filterer.left), ...getConditions(filterer.right)];
}

function sum(counts: readonly number[]): number | undefined {
  // Without a start value, reduce would throw on an empty list. Undefined says that no side has
  // counted, which 0 wouldn't.
  return counts.length === 0 ? undefined : counts.reduce((total, count) => total + count);
}
