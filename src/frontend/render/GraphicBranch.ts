import type { RealityModelDisplaySettings } from "#common/display/RealityModelDisplaySettings.ts";
import type { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlagOverrides, ViewFlags } from "#common/render/ViewFlags.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RenderClipVolume } from "./RenderClipVolume.ts";
import type { GraphicList, RenderGraphic } from "./RenderGraphic.ts";
import type { EdgeDisplay, LightDisplay } from "./RenderPlan.ts";
import type { RenderPlanarClassifier, RenderTextureDrape } from "./Scene.ts";

/** How a branch draws its graphics, apart from its view flags and transform. */
export interface GraphicBranchOptions {
  /** Cuts the branch's graphics, in world coordinates, in addition to the clips of the branches around it. */
  readonly clipVolume?: RenderClipVolume;
  /**
   * The clip of a view that is placed in the one that is drawn, in world coordinates. It replaces the clip of that one. Branches
   * within this one ignore it unless they have the flag `clipVolume`.
   */
  readonly viewClip?: RenderClipVolume | undefined;
  /** The lights of a view that is placed in this one. They are in the coordinates of the branch. */
  readonly lights?: LightDisplay | undefined;
  /** Edge colours, patterns and widths that replace the view's. */
  readonly hline?: EdgeDisplay;
  /** Reworks the appearance of each feature in the branch. */
  readonly appearanceProvider?: FeatureAppearanceProvider;
  /** True to draw the branch without the view's colours for what lies inside and outside a clip. */
  readonly disableClipStyle?: boolean;
  /** The sheet's view attachment that the graphics belong to. Picked pixels carry it. */
  readonly viewAttachmentId?: Id64String;
  /** Whether the graphics belong to a drawing that is attached to a section. Picked pixels carry it. */
  readonly inSectionDrawingAttachment?: boolean;
  /** The connection that the graphics come from, when it is not the view's own. Picked pixels carry it. */
  readonly varnix?: object;
  /** From the coordinates of the view's connection to those of `varnix`. Picked points are mapped by its inverse. */
  readonly transformFromVarnix?: Transform;
  /** Colours the branch's surfaces by another model, or lays an image over them. */
  readonly classifierOrDrape?: RenderPlanarClassifier | RenderTextureDrape;
  /** Further classifiers, by the index of the layer that they colour. */
  readonly secondaryClassifiers?: ReadonlyMap<number, RenderPlanarClassifier>;
}

/** Graphics that share view flags, symbology, clips and a transform. */
export class GraphicBranch implements IDisposable {
  readonly entries: GraphicList = [];
  /** Whether disposing of the branch disposes of its entries. */
  readonly ownsEntries: boolean;
  /** The view flags that the branch replaces; all others stay the view's. */
  viewFlagOverrides: ViewFlagOverrides = {};
  /** Replaces the view's symbology overrides for the whole branch. */
  symbologyOverrides?: FeatureOverrides;
  /** How measured points and photographed surfaces in the branch are drawn. */
  realityModelDisplaySettings?: RealityModelDisplaySettings;
  /** The animation whose transform and clip apply to the branch, as a target's `animationBranches` names it. */
  animationId?: string;
  /** The animated node that the branch belongs to. Feature symbology finds the node's appearance by it. */
  animationNodeId?: number;
  /** Identifies graphics that belong together across tiles. */
  groupNodeId?: number;

  constructor(ownsEntries = false) {
    this.ownsEntries = ownsEntries;
  }

  add(graphic: RenderGraphic): void {
    this.entries.push(graphic);
  }

  /** Returns the view flags that hold in the branch. */
  getViewFlags(flags: ViewFlags): ViewFlags {
    return flags.override(this.viewFlagOverrides);
  }

  /** Replaces all view flags for the branch. */
  setViewFlags(flags: ViewFlags): void {
    this.viewFlagOverrides = { ...flags };
  }

  setViewFlagOverrides(overrides: ViewFlagOverrides): void {
    this.viewFlagOverrides = { ...overrides };
  }

  get isEmpty(): boolean {
    return this.entries.length === 0;
  }

  /** Removes all entries, and disposes of them if the branch owns them. */
  clear(): void {
    const entries = this.entries.splice(0);
    if (this.ownsEntries) for (const entry of entries) entry.dispose();
  }

  dispose(): void {
    this.clear();
  }
}
