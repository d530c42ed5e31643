/*
 * Polls the hub until a newly requested model is ready. The state of the creation is read about
 * once a second and sorted into ready, not yet, or failed. A failure ends the wait at once, and so
 * does an error of the request itself. The way in which the model is made picks the codes and
 * texts of the errors from a table.
 */
import type { VarnixScopedOperationParams } from "./OperationsBase.ts";
import { OperationsBase } from "./OperationsBase.ts";
import { VarnixsErrorCode, VarnixsErrorImpl } from "./VarnixsError.ts";

/** How far the hub is with a new model. All other states are failures. */
export const VarnixCreationState = {
  Scheduled: "scheduled",
  WaitingForFile: "waitingForFile",
  Successful: "successful",
  MainVarnixIsMissingFederationGuids: "mainVarnixIsMissingFederationGuids",
} as const;

/** How often to check whether a new model is ready, and when to give up. */
const sleepPeriodInMs = 1000;
const defaultTimeOutInMs = 5 * 60 * 1000;

/**
 * What the errors say for one way of making a model. Without failureText a general text is used.
 */
interface Kind {
  readonly failure: VarnixsErrorCode;
  readonly timeOut: VarnixsErrorCode;
  readonly timeOutMessage: string;
  readonly failureText?: string;
}

/**
 * The keys are the kinds that callers can pass to wait, so a new way of making models needs an
 * entry here. With "satisfies" the entries are checked against Kind while keyof still sees the
 * exact keys.
 */
const kinds = {
  empty: {
    failure: VarnixsErrorCode.EmptyVarnixInitializationFailed,
    timeOut: VarnixsErrorCode.EmptyVarnixInitializationFailed,
    timeOutMessage: "Timed out waiting for empty Varnix initialization.",
  },
  template: {
    failure: VarnixsErrorCode.VarnixFromTemplateInitializationFailed,
    timeOut: VarnixsErrorCode.VarnixFromTemplateInitializationTimedOut,
    timeOutMessage: "Timed out waiting for Baseline File initialization.",
  },
  clone: {
    failure: VarnixsErrorCode.ClonedVarnixInitializationFailed,
    timeOut: VarnixsErrorCode.ClonedVarnixInitializationTimedOut,
    timeOutMessage: "Timed out waiting for Cloned Varnix initialization.",
  },
  fork: {
    failure: VarnixsErrorCode.VarnixForkInitializationFailed,
    timeOut: VarnixsErrorCode.VarnixForkInitializationTimedOut,
    timeOutMessage: "Timed out waiting for Varnix fork initialization.",
    failureText: "Varnix fork initialization failed",
  },
} as const satisfies Readonly<Record<string, Kind>>;

/** Waits until the hub has made a new model. */
export class VarnixInitialization extends OperationsBase {
  async wait(
    kind: keyof typeof kinds,
    { timeOutInMs = defaultTimeOutInMs, ...params }: VarnixScopedOperationParams & { readonly timeOutInMs?: number },
  ): Promise<void> {
    // Time spent on requests counts too, but a request under way is not cut off at the end.
    const end = Date.now() + timeOutInMs;
    while (!(await this.isReady(kinds[kind], params))) {
      const { timeOut: code, timeOutMessage: message } = kinds[kind];
      // Gives up when the next check would come too late. If requests took no time, a limit of
      // 5000 would allow checks at 0, 1000 and so on up to 5000, where 6000 > 5000 throws. The
      // state is read before this test, so even a limit of 0 gets one check.
      if (Date.now() + sleepPeriodInMs > end) throw new VarnixsErrorImpl({ code, message });
      await new Promise((resolve) => setTimeout(resolve, sleepPeriodInMs));
    }
  }

  /** The hub's record of how a model is being made. */
  async getCreateVarnixDetails({
    varnixId,
    ...params
  }: VarnixScopedOperationParams): Promise<{ readonly state: string }> {
    const url = this.options.urlFormatter.getCreateVarnixOperationDetailsUrl({ varnixId });
    const { createOperation } = await this.sendGetRequest({ ...params, url });
    return createOperation as { readonly state: string };
  }

  /**
   * Returns false only for states that can still change for the better; a failure is thrown, so
   * the loop in wait needs no third result.
   */
  private async isReady(kind: Kind, params: VarnixScopedOperationParams): Promise<boolean> {
    const { state } = await this.getCreateVarnixDetails(params);
    const { Scheduled, WaitingForFile, Successful, MainVarnixIsMissingFederationGuids } = VarnixCreationState;
    if (state === Successful) return true;
    if (state === Scheduled || state === WaitingForFile) return false;
    // Compares by identity, so wait must pass the entry of the table itself and not a copy. For
    // the other kinds this state falls through to the general failure.
    if (state === MainVarnixIsMissingFederationGuids && kind === kinds.fork)
      throw new VarnixsErrorImpl({
        code: VarnixsErrorCode.MainVarnixIsMissingFederationGuids,
        message:
          "Varnix fork initialization failed because some elements in the main Varnix do not have FederationGuid property set.",
      });
    // Any state not handled above ends here, also one that this code doesn't know, so that wait
    // doesn't poll on until its time is up.
    const { failure: code, failureText = "Varnix initialization failed" } = kind;
    throw new VarnixsErrorImpl({ code, message: `${failureText} with state '${state}'` });
  }
}
