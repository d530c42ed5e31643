import { create } from "zustand";
import type { ConflictingLock } from "#common/element/ConflictingLocksError.ts";

/** An element that people wanted to change while somebody else did. */
export interface LockedElement {
  readonly name: string;
  /** The names of those who are changing it. */
  readonly holders: string;
  /** The copies of the model that hold the locks. */
  readonly briefcaseIds: readonly number[];
  /** Whether these are other copies of the user. */
  readonly areOwn: boolean;
}

/** What couldn't be changed in the open model, until newer versions come. */
export const useLockedElements = create<{ readonly elements: readonly LockedElement[] }>(() => ({ elements: [] }));

export function noteLockedElement(
  name: string,
  holders: string,
  locks: readonly ConflictingLock[] = [],
  areOwn = false,
): void {
  const briefcaseIds = [...new Set(locks.flatMap((lock) => lock.briefcaseIds))];
  forgetLockedElement(name);
  useLockedElements.setState(({ elements }) => ({ elements: [...elements, { name, holders, briefcaseIds, areOwn }] }));
}

export function forgetLockedElement(name: string): void {
  useLockedElements.setState(({ elements }) => ({ elements: elements.filter((element) => element.name !== name) }));
}

/** @param briefcaseId of a copy that has lost its locks; without it, nothing counts as locked any longer */
export function forgetLockedElements(briefcaseId?: number): void {
  useLockedElements.setState(({ elements }) => ({
    elements:
      briefcaseId === undefined ? [] : elements.filter((element) => !element.briefcaseIds.includes(briefcaseId)),
  }));
}
