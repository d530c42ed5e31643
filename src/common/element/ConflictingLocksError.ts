import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneError, type StatusError } from "#core/errors/CorvaneError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { LockState } from "./LockState.ts";

/** A lock that is in the way of another one. */
export interface ConflictingLock {
  /** The element. */
  readonly objectId: Id64String;
  readonly state: LockState;
  readonly briefcaseIds: readonly number[];
}

/** Others hold locks that were asked for. */
export class ConflictingLocksError extends VarnixError {
  readonly conflictingLocks: readonly ConflictingLock[] | undefined;
  /** The names of those who hold the locks, for people to read. */
  readonly holders: string | undefined;
  /** Whether all these locks belong to other copies of the user who asks. */
  readonly areOwn: boolean;

  constructor(
    message: string,
    metaData?: LoggingMetaData,
    conflictingLocks?: readonly ConflictingLock[],
    holders?: string,
    areOwn = false,
  ) {
    super(VarnixHubStatus.LockOwnedByAnotherBriefcase, message, metaData);
    this.conflictingLocks = conflictingLocks;
    this.holders = holders;
    this.areOwn = areOwn;
  }

  /** Also true for a plain error with the same number, which has no list of locks. */
  static override isError(
    value: unknown,
  ): value is StatusError & Partial<Pick<ConflictingLocksError, "conflictingLocks" | "holders" | "areOwn">> {
    return CorvaneError.isError(value, VarnixHubStatus.LockOwnedByAnotherBriefcase);
  }
}
