/** What the startup app decides about the host's own screens. */
export interface StartupOptions {
  /** The keys of preferences that the settings don't show. */
  readonly settingsEditor?: { readonly hide?: readonly string[] };
  readonly varnixSettings?: {
    /** Called when people have chosen a shared model. */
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
