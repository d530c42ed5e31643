import { RenderMode, type ViewFlagOverrides, ViewFlags } from "#common/render/ViewFlags.ts";

/** Which view flags the view decides. Those that are left out it decides too; all others a tree fixes. */
export interface ViewFlagOverrideOptions {
  readonly lighting?: boolean;
  readonly clipVolume?: boolean;
  readonly shadows?: boolean;
  /** Given at all, thematic display is off. */
  readonly thematic?: boolean;
}

/** Returns the view flags of trees that look the same in all views, such as maps and reality data. */
export function createDefaultViewFlagOverrides(options: ViewFlagOverrideOptions): ViewFlagOverrides {
  const { lighting, clipVolume, shadows, thematic } = options;
  const flags = new ViewFlags({
    renderMode: RenderMode.SmoothShade,
    lighting: lighting === true,
    clipVolume: clipVolume === true,
    shadows: shadows === true,
    whiteOnWhiteReversal: false,
    thematicDisplay: false,
  });
  return {
    ...flags,
    lighting,
    clipVolume,
    shadows,
    thematicDisplay: thematic === undefined ? undefined : false,
  };
}
