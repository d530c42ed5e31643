import { ColorDef } from "#common/symbology/ColorDef.ts";

/** How wide the outline of a highlighted element is. */
export const HiliteSilhouette = { None: 0, Thin: 1, Thick: 2 } as const;
export type HiliteSilhouette = (typeof HiliteSilhouette)[keyof typeof HiliteSilhouette];

export interface HiliteSettingsProps {
  readonly color?: ColorDef;
  readonly visibleRatio?: number;
  readonly hiddenRatio?: number;
  readonly silhouette?: HiliteSilhouette;
}

/** How a view makes elements stand out: those that are selected, and those that are emphasized. */
export class HiliteSettings {
  readonly color: ColorDef;
  /** How much of the colour visible surfaces get, from 0 (none) to 1 (only it). */
  readonly visibleRatio: number;
  /** How much of the colour shines through what hides the element, from 0 to 1. */
  readonly hiddenRatio: number;
  readonly silhouette: HiliteSilhouette;

  constructor(props: HiliteSettingsProps = {}) {
    this.color = props.color ?? ColorDef.from(0x1c, 0x7c, 0xd6);
    this.visibleRatio = clampFraction(props.visibleRatio ?? 0.75);
    this.hiddenRatio = clampFraction(props.hiddenRatio ?? 0);
    this.silhouette = props.silhouette ?? HiliteSilhouette.Thin;
  }

  clone(changes: HiliteSettingsProps): HiliteSettings {
    return new HiliteSettings({ ...this, ...changes });
  }
}

function clampFraction(value: number): number {
  return Math.min(1, Math.max(0, value));
}
