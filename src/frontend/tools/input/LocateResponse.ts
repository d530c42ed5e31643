/** How an attempt to locate or snap went. */
export const SnapStatus = {
  Success: 0,
  /** Nothing is under the cursor. */
  NoElements: 1,
  Disabled: 2,
  NotSnappable: 3,
  /** The tool refused the element and says why. */
  FilteredByApp: 4,
  FilteredByAppQuietly: 5,
} as const;
export type SnapStatus = (typeof SnapStatus)[keyof typeof SnapStatus];

export const LocateFilterStatus = { Accept: 0, Reject: 1 } as const;
export type LocateFilterStatus = (typeof LocateFilterStatus)[keyof typeof LocateFilterStatus];

/** For what something is located. */
export const LocateAction = { Identify: 0, AutoLocate: 1 } as const;
export type LocateAction = (typeof LocateAction)[keyof typeof LocateAction];

/** Takes the outcome of an attempt to locate or snap, and why it failed. */
export class LocateResponse {
  snapStatus: SnapStatus = SnapStatus.Success;
  /** Key of a text that says why. */
  reason?: string;
  explanation = "";

  clone(): LocateResponse {
    const copy = new LocateResponse();
    copy.setFrom(this);
    return copy;
  }

  setFrom({ snapStatus, reason, explanation }: LocateResponse): void {
    this.snapStatus = snapStatus;
    this.reason = reason;
    this.explanation = explanation;
  }
}
