/** What the startup app says of itself in its "app.config.json", as far as the host reads it. */
export interface ApplicationConfig {
  readonly appId: string;
  /** The key by which the app is registered. Without it nothing is recorded of what people do with it. */
  readonly vrkId?: string;
  /** The path of an image in the app's folder, for apps without an icon file. */
  readonly icon?: string;
  readonly displayNameEnglish?: string;
  /** "namespace:key" */
  readonly displayNameKey?: string;
  /** What the window is called in place of the app's name: "namespace:key" */
  readonly instanceTitleKey?: string;
  /** What the app may ask the user for, by permission name. */
  readonly requestedPermissions?: Readonly<Record<string, boolean>>;
  /** With what people sign in, instead of the product's own settings. */
  readonly authentication?: {
    readonly clientId?: string;
    readonly scopes?: string;
    readonly authority?: string;
    /** One or more, with ";" between them. */
    readonly redirectUri?: string;
  };
  readonly connectivity?: { readonly offlineModeSupported?: boolean };
  readonly daxelManagement?: {
    /** The app itself chooses the project: people get no screen for it. */
    readonly isSelectionDisabled?: boolean;
    readonly [member: string]: unknown;
  };
  readonly [member: string]: unknown;
}
