/** A question or message in a box of its own, over a window or alone. */
export interface MessageBoxOptions {
  readonly type?: "none" | "info" | "question" | "warning" | "error";
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  /** ["OK"] unless given. */
  readonly buttons?: readonly string[];
  readonly defaultId?: number;
  /** The answer when the box is closed; else the last button. */
  readonly cancelId?: number;
}
