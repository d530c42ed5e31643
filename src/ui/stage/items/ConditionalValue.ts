import type { ReactNode } from "react";
import { type Conditional, getConditionalValue } from "#ui/kit/foundation/Conditional.ts";
import { hasEventOfInterest } from "#ui/stage/sync/hasEventOfInterest.ts";

/**
 * A value that a function computes. It is computed when it is first read, and again when a sync UI event comes that it names:
 * `new ConditionalBooleanValue(() => !isViewOpen(), [SyncUiEventId.ActiveViewportChanged])`.
 */
class ConditionalValue<T> {
  /** After these sync UI events the value may have changed. */
  readonly syncEventIds: readonly string[];
  private readonly compute: () => T;
  private computed: { readonly value: T } | undefined;

  /** A value that is given isn't computed before the first refresh. */
  constructor(compute: () => T, syncEventIds: readonly string[], value?: T) {
    this.compute = compute;
    this.syncEventIds = syncEventIds;
    if (value !== undefined) this.computed = { value };
  }

  get value(): T {
    this.computed ??= { value: this.compute() };
    return this.computed.value;
  }

  /** Computes the value again. Returns whether it has changed. */
  refresh(): boolean {
    const before = this.computed;
    this.computed = { value: this.compute() };
    return before === undefined || !Object.is(before.value, this.computed.value);
  }
}

/** Returns what a plain or conditional value is now. */
function getValue<T>(conditional: Conditional<T>): T {
  return getConditionalValue(conditional);
}

/** Computes a conditional value again if one of the events concerns it. Returns whether it has changed. */
function refreshValue(conditional: Conditional<unknown>, eventIds: ReadonlySet<string>): boolean {
  return isConditional(conditional) && hasEventOfInterest(eventIds, conditional.syncEventIds) && conditional.refresh();
}

/** Whether a value may change with sync UI events. */
export function isConditional<T>(
  conditional: Conditional<T>,
): conditional is Conditional<T> & { readonly syncEventIds: readonly string[]; readonly refresh: () => boolean } {
  return typeof conditional === "object" && conditional !== null && "syncEventIds" in conditional;
}

export class ConditionalBooleanValue extends ConditionalValue<boolean> {
  static readonly getValue = getValue<boolean | undefined>;
  static readonly refreshValue = refreshValue;
}

export class ConditionalStringValue extends ConditionalValue<string> {
  static readonly getValue = getValue<string | undefined>;
  static readonly refreshValue = refreshValue;
}

/** An icon that may change. */
export class ConditionalIconItem extends ConditionalValue<ReactNode> {
  static readonly getValue = getValue<ReactNode>;
  static readonly refreshValue = refreshValue;
}
