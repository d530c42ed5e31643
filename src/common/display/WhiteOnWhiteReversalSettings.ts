/** The JSON form of `WhiteOnWhiteReversalSettings`. */
export interface WhiteOnWhiteReversalProps {
  readonly ignoreBackgroundColor?: boolean;
}

/** When white lines are drawn black. There are only two of these objects, so comparing them is enough. */
export class WhiteOnWhiteReversalSettings {
  /** On every background, rather than only on a white one. */
  readonly ignoreBackgroundColor: boolean;

  private static readonly ignoring = new WhiteOnWhiteReversalSettings(true);
  private static readonly regarding = new WhiteOnWhiteReversalSettings(false);

  private constructor(ignoreBackgroundColor: boolean) {
    this.ignoreBackgroundColor = ignoreBackgroundColor;
  }

  static fromJSON(json?: WhiteOnWhiteReversalProps): WhiteOnWhiteReversalSettings {
    return json?.ignoreBackgroundColor ? WhiteOnWhiteReversalSettings.ignoring : WhiteOnWhiteReversalSettings.regarding;
  }

  equals(other: WhiteOnWhiteReversalSettings): boolean {
    return this === other;
  }

  /** `undefined` for the default, which regards the background. */
  toJSON(): WhiteOnWhiteReversalProps | undefined {
    return this.ignoreBackgroundColor ? { ignoreBackgroundColor: true } : undefined;
  }
}
