/** What the startup app says of itself in its "app.config.json", as far as the host reads it. */
export interface ApplicationConfig {
  readonly appId: string;
  readonly displayNameEnglish?: string;
  /** "namespace:key" */
  readonly displayNameKey?: string;
  /** What the app may ask the user for, by permission name. */
  readonly requestedPermissions?: Readonly<Record<string, boolean>>;
  readonly connectivity?: { readonly offlineModeSupported?: boolean };
  readonly [member: string]: unknown;
}
