/** How people see something that takes long, and whether they have ended it. */
export class ActivityMessageDetails {
  readonly showProgressBar: boolean;
  /** Whether the text says how much is done. */
  readonly showPercentInMessage: boolean;
  /** Whether people can end the activity. */
  readonly supportsCancellation: boolean;
  /** False when people have to open the details themselves, from the status bar. */
  readonly showDialogInitially: boolean;
  /** Whether people have ended it: the activity looks at this and stops. */
  wasCancelled = false;

  constructor(
    showProgressBar: boolean,
    showPercentInMessage: boolean,
    supportsCancellation: boolean,
    showDialogInitially = true,
  ) {
    this.showProgressBar = showProgressBar;
    this.showPercentInMessage = showPercentInMessage;
    this.supportsCancellation = supportsCancellation;
    this.showDialogInitially = showDialogInitially;
  }

  /** Called by the notification manager. */
  onActivityCancelled(): void {
    this.wasCancelled = true;
  }

  /** Called by the notification manager. */
  onActivityCompleted(): void {
    this.wasCancelled = false;
  }
}
