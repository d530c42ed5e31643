import { QoDuration } from "#core/time/QoDuration.ts";

/** How a flashed element changes: its own colour gets brighter, or it takes on the hilite colour. */
export const FlashMode = { Hilite: 0, Brighten: 1 } as const;
export type FlashMode = (typeof FlashMode)[keyof typeof FlashMode];

export interface FlashSettingsProps {
  readonly duration?: QoDuration;
  readonly maxIntensity?: number;
  readonly litMode?: FlashMode;
}

/** How a view flashes the element under the mouse. */
export class FlashSettings {
  /** How long it takes to reach the full intensity. */
  readonly duration: QoDuration;
  /** From 0 (no change) to 1. */
  readonly maxIntensity: number;
  /** How surfaces flash while they are lit. Without light they always take on the hilite colour. */
  readonly litMode: FlashMode;

  constructor(props: FlashSettingsProps = {}) {
    this.duration = props.duration ?? QoDuration.fromMilliseconds(250);
    this.maxIntensity = Math.min(1, Math.max(0, props.maxIntensity ?? 1));
    this.litMode = props.litMode ?? FlashMode.Brighten;
  }

  clone(changes: FlashSettingsProps): FlashSettings {
    return new FlashSettings({ ...this, ...changes });
  }
}
