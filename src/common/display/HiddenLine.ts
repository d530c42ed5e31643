import { ColorDef, type ColorDefProps } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";

/** The JSON form of a `HiddenLineStyle`. */
export interface HiddenLineStyleProps {
  readonly color?: ColorDefProps | undefined;
  readonly pattern?: LinePixels | undefined;
  readonly width?: number | undefined;
}

/** How one kind of edges is drawn. What is `undefined` is as the geometry has it. Immutable. */
class HiddenLineStyle {
  readonly color?: ColorDef;
  readonly pattern?: LinePixels;
  /** From 1 to 32 pixels. */
  readonly width?: number;

  constructor(json: HiddenLineStyleProps) {
    if (typeof json.color === "number") this.color = ColorDef.fromJSON(json.color);
    if (typeof json.pattern === "number") this.pattern = json.pattern;
    if (typeof json.width === "number") this.width = Math.min(Math.max(Math.round(json.width), 1), 32);
  }

  /** A copy with other values. A member that is `undefined` is as the geometry has it. */
  clone(changes: HiddenLineStyleProps): HiddenLineStyle {
    return new HiddenLineStyle({ ...this.toJSON(), ...changes });
  }

  equals(other: HiddenLineStyle): boolean {
    return this.color?.tbgr === other.color?.tbgr && this.pattern === other.pattern && this.width === other.width;
  }

  toJSON(): HiddenLineStyleProps {
    return {
      ...(this.color && { color: this.color.toJSON() }),
      ...(this.pattern !== undefined && { pattern: this.pattern }),
      ...(this.width !== undefined && { width: this.width }),
    };
  }
}

/** The JSON form of `HiddenLineSettings`. */
export interface HiddenLineSettingsProps {
  readonly visible?: HiddenLineStyleProps | undefined;
  readonly hidden?: HiddenLineStyleProps | undefined;
  readonly transThreshold?: number | undefined;
}

/** How edges are drawn, and which surfaces hide them. Immutable. */
export class HiddenLineSettings {
  readonly visible: HiddenLineStyle;
  /** The style of edges behind surfaces. Dashed, unless it says otherwise. */
  readonly hidden: HiddenLineStyle;
  /** Surfaces at least this transparent, from 0 to 1, don't hide what is behind them in hidden-line views. */
  readonly transThreshold: number;

  static readonly defaults: HiddenLineSettings = new HiddenLineSettings({});

  private constructor(json: HiddenLineSettingsProps) {
    this.visible = new HiddenLineStyle(json.visible ?? {});
    this.hidden = new HiddenLineStyle({ ...json.hidden, pattern: json.hidden?.pattern ?? LinePixels.HiddenLine });
    const { transThreshold } = json;
    this.transThreshold = typeof transThreshold === "number" ? Math.min(Math.max(transThreshold, 0), 1) : 0.3;
  }

  static fromJSON(json?: HiddenLineSettingsProps): HiddenLineSettings {
    return json ? new HiddenLineSettings(json) : HiddenLineSettings.defaults;
  }

  clone(changes: HiddenLineSettingsProps): HiddenLineSettings {
    return new HiddenLineSettings({ ...this.toJSON(), ...changes });
  }

  equals(other: HiddenLineSettings): boolean {
    return (
      this === other ||
      (this.visible.equals(other.visible) &&
        this.hidden.equals(other.hidden) &&
        this.transThreshold === other.transThreshold)
    );
  }

  toJSON(): HiddenLineSettingsProps {
    return { visible: this.visible.toJSON(), hidden: this.hidden.toJSON(), transThreshold: this.transThreshold };
  }
}

/** Everything about edges under one name. */
export const HiddenLine = { Style: HiddenLineStyle, Settings: HiddenLineSettings } as const;
