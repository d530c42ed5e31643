/** An app that a profile runs. It keeps this version until the profile ends. */
export interface SessionApp {
  readonly id: string;
  readonly version: string;
  readonly offlineModeSupported: boolean;
  /** Where its files are. */
  readonly folder: string;
  /** It has kept the host from responding, and isn't started as a plugin. */
  readonly hasHung?: boolean;
}
