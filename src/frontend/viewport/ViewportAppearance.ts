import { HiliteSettings, HiliteSilhouette } from "#frontend/render/HiliteSettings.ts";
import { TileBoundingBoxes } from "#frontend/tiles/Tile.ts";

/** How a viewport draws, beyond what its view says. Change it by the members of the viewport: they make a new frame. */
export class ViewportAppearance {
  /** How selected elements stand out. */
  hilite = new HiliteSettings();
  /** How emphasized elements stand out. */
  emphasis = new HiliteSettings({ visibleRatio: 0, hiddenRatio: 0, silhouette: HiliteSilhouette.Thick });
  isFadeOutActive = false;
  isContinuous = false;
  /** `undefined` to go by the default of the app. */
  tileSizeModifier: number | undefined;
  tileBoxes: TileBoundingBoxes = TileBoundingBoxes.None;
  hasAttachmentBoundaries = false;
  hasAttachmentClips = false;
}
