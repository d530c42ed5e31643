/** What the startup app decides about the host's own screens. */
export interface StartupOptions {
  /** The keys of preferences that the settings don't show. */
  readonly settingsEditor?: { readonly hide?: readonly string[] };
  /** False when the app itself sees to changes that others don't have, so that nobody is asked as the window closes. */
  readonly promptPushOnClose?: boolean;
  readonly varnixSettings?: {
    /** Called when the assistant chooses a shared model for people. The app opens it with `downloadAndOpenBriefcase`. */
    readonly onVarnixSelected?: (varnix: {
      readonly id: string;
      readonly name: string;
      readonly daxelId: string;
    }) => unknown;
  };
}

let cached: StartupOptions = {};

/** Returns the options of the startup app, while it is active. */
export function getCachedStartupOptions(): StartupOptions {
  return cached;
}

export function setStartupOptions(options: StartupOptions): void {
  cached = options;
}

export function clearStartupOptionsCache(): void {
  cached = {};
}
