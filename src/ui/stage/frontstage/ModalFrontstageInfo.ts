import type { ReactNode } from "react";

/** A page that covers the active screen until people go back. */
export interface ModalFrontstageInfo {
  /** Lets callers see whether it is open already. */
  readonly id?: string;
  readonly title: string;
  readonly content: ReactNode;
  /** At the right end of the bar. */
  readonly appBarRight?: ReactNode;
  /** Instead of the usual back button. */
  readonly backButton?: ReactNode;
  /** Whether the application is asked before it closes. */
  readonly notifyCloseRequest?: boolean;
}
