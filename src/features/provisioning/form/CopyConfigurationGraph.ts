import type { CopyConfiguration } from "#clients/provisioning/provisioningRecords.ts";

export interface CopyConfigurationGroup {
  /** The service that keeps them. */
  readonly key: string;
  readonly configurations: readonly CopyConfiguration[];
}

/**
 * What people choose to copy of a template. Required parts stay. Leaving a part out leaves out what needs it, and choosing
 * one brings what it needs. It never changes: each choice gives another graph.
 */
export class CopyConfigurationGraph {
  static readonly Empty = new CopyConfigurationGraph([]);

  readonly list: readonly CopyConfiguration[];
  /** The items that people left out. */
  readonly disabledIds: readonly string[];
  /** The items that aren't offered. */
  readonly hiddenIds: readonly string[];

  constructor(
    list: readonly CopyConfiguration[],
    disabledIds: readonly string[] = [],
    hiddenIds: readonly string[] = [],
  ) {
    this.list = list;
    this.disabledIds = disabledIds;
    this.hiddenIds = hiddenIds;
  }

  isEnabled(id: string): boolean {
    return this.list.some((known) => known.id === id) && ![...this.disabledIds, ...this.hiddenIds].includes(id);
  }

  /** Whether people can't leave a part out: the template always brings it, or a part that needs it. */
  isRequired(id: string): boolean {
    return this.list.some((known) => known.required && (known.id === id || this.collect(known.id, getNeeds).has(id)));
  }

  /** Chooses a part, or leaves it out. */
  set(id: string, isEnabled: boolean): CopyConfigurationGraph {
    const disabled = new Set(this.disabledIds);
    if (isEnabled) for (const needed of [id, ...this.collect(id, getNeeds)]) disabled.delete(needed);
    else if (!this.isRequired(id)) for (const user of [id, ...this.collect(id, getUsers)]) disabled.add(user);
    const disabledIds = this.list.map((known) => known.id).filter((known) => disabled.has(known));
    return new CopyConfigurationGraph(this.list, disabledIds, this.hiddenIds);
  }

  /** The parts that a chosen one would bring along. */
  getMissing(id: string): readonly CopyConfiguration[] {
    const needs = this.collect(id, getNeeds);
    return this.getSorted().filter((known) => needs.has(known.id) && !this.isEnabled(known.id));
  }

  /** In the order in which they are copied: what others need comes first. */
  getSorted(): readonly CopyConfiguration[] {
    const sorted = new Set<CopyConfiguration>();
    const visited = new Set<string>();
    const visit = (configuration: CopyConfiguration) => {
      if (visited.has(configuration.id)) return;
      visited.add(configuration.id);
      for (const needed of getNeeds(configuration, this.list)) visit(needed);
      sorted.add(configuration);
    };
    for (const configuration of this.list) visit(configuration);
    return [...sorted];
  }

  /** What is offered, by service. The parts that always come stand first. */
  getGroupedAndSorted(): readonly CopyConfigurationGroup[] {
    const offered = this.getSorted().filter(({ id }) => !this.hiddenIds.includes(id));
    const groups = Map.groupBy(offered, ({ service }) => service);
    const isOptional = ({ configurations }: CopyConfigurationGroup) =>
      Number(!configurations.some(({ id }) => this.isRequired(id)));
    return Array.from(groups, ([key, configurations]) => ({ key, configurations })).sort(
      (a, b) => isOptional(a) - isOptional(b),
    );
  }

  /** All that a part leads to, without itself. */
  private collect(id: string, getNext: typeof getNeeds): ReadonlySet<string> {
    const found = new Set<string>();
    const start = this.list.filter((known) => known.id === id);
    for (const pending = [...start]; pending.length > 0; ) {
      const next = pending.splice(0).flatMap((configuration) => getNext(configuration, this.list));
      pending.push(...next.filter((known) => known.id !== id && !found.has(known.id)));
      for (const { id: nextId } of pending) found.add(nextId);
    }
    return found;
  }
}

function getNeeds({ dependencies }: CopyConfiguration, list: readonly CopyConfiguration[]): CopyConfiguration[] {
  return list.filter(({ id }) => dependencies.includes(id));
}

function getUsers({ id }: CopyConfiguration, list: readonly CopyConfiguration[]): CopyConfiguration[] {
  return list.filter(({ dependencies }) => dependencies.includes(id));
}
