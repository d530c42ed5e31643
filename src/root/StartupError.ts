/** Why the root process couldn't start. */
export class StartupError extends Error {
  override readonly name: string = "StartupError";
}

/** Its text for the user is the translation of a key, made when it is shown. */
export class LocalizedStartupError extends StartupError {
  override readonly name = "LocalizedStartupError";
  readonly localizationKey: string;
  readonly replacements: Readonly<Record<string, unknown>>;

  constructor(localizationKey: string, replacements: Readonly<Record<string, unknown>> = {}) {
    super(localizationKey);
    this.localizationKey = localizationKey;
    this.replacements = replacements;
  }
}
