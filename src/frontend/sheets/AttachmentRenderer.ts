import { Feature } from "#common/render/Feature.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { AttachedViewport, ViewState } from "#frontend/view/ViewState.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { AttachmentPlacement } from "./AttachmentPlacement.ts";
import type { ViewAttachmentProps } from "./ViewAttachmentList.ts";

export interface AttachmentRendererArgs {
  readonly props: ViewAttachmentProps & { readonly id: Id64String };
  /** The renderer changes it as it needs: give it a clone. */
  readonly view: ViewState;
  readonly placement: AttachmentPlacement;
  /** Whether the view shows what a drawing is a section of. */
  readonly isSection?: boolean;
  readonly sheetModelId: Id64String;
  /** Shows the sheet. */
  readonly sheetViewport: AttachedViewport;
}

const outlineColor = ColorDef.from(255, 128, 0);

/** Draws a view that is placed on a sheet. */
export abstract class AttachmentRenderer implements IDisposable {
  readonly viewAttachmentProps: ViewAttachmentProps & { readonly id: Id64String };
  readonly view: ViewState;
  readonly placement: AttachmentPlacement;
  readonly isSection: boolean;
  protected readonly sheetViewport: AttachedViewport;
  /** The attachment's own clip, in the sheet's coordinates. */
  protected readonly clip: ClipVector;
  private readonly sheetModelId: Id64String;
  private features: PackedFeatureTable | undefined;
  private outlines = new Map<readonly unknown[], RenderGraphic | undefined>();

  constructor({ props, view, placement, isSection = false, sheetModelId, sheetViewport }: AttachmentRendererArgs) {
    this.viewAttachmentProps = props;
    this.view = view;
    this.placement = placement;
    this.isSection = isSection;
    this.sheetModelId = sheetModelId;
    this.sheetViewport = sheetViewport;
    this.clip = ClipVector.fromJSON(props.jsonProperties?.clip);
  }

  /** Shows the view that is placed on the sheet; `undefined` while nothing has to be drawn. */
  abstract get viewport(): Viewport | undefined;
  protected abstract addGraphics(context: SceneContext): void;

  /** Whether the view can be drawn as it should be. */
  get areAllTileTreesLoaded(): boolean {
    return this.view.areAllTileTreesLoaded;
  }

  discloseTileTrees(trees: DisclosedTileTreeSet): void {
    this.viewport?.discloseTileTrees(trees);
  }

  /** Adds what is seen of the view to the scene of the sheet. */
  addToScene(context: SceneContext): void {
    this.addGraphics(context);
    if (this.sheetViewport.wantViewAttachmentBoundaries) this.addOutline(context, this.placement.corners);
    if (!this.sheetViewport.wantViewAttachmentClipShapes) return;
    for (const shape of this.clip.clips)
      if (shape instanceof ClipShape) {
        const { polygon, transformFromClip } = shape;
        this.addOutline(context, transformFromClip ? transformFromClip.multiplyPoint3dArray(polygon) : polygon);
      }
  }

  /** The features of graphics that represent the attachment itself: one, at index 0. */
  getDebugFeatureTable(): PackedFeatureTable {
    if (this.features) return this.features;
    const table = new FeatureTable(1, this.sheetModelId);
    table.insert(new Feature(this.viewAttachmentProps.id));
    this.features = PackedFeatureTable.pack(table);
    return this.features;
  }

  private addOutline(context: SceneContext, points: AttachmentPlacement["corners"]): void {
    if (!this.outlines.has(points)) {
      const builder = context.createSceneGraphicBuilder();
      builder?.setSymbology(outlineColor, outlineColor, 2);
      builder?.addLineString([...points, points[0]]);
      const lines = builder?.finish();
      const range = Range3d.createArray(points);
      this.outlines.set(points, lines && context.renderSystem.createBatch(lines, this.getDebugFeatureTable(), range));
    }
    const outline = this.outlines.get(points);
    if (outline) context.withLayer("overlay", () => context.outputGraphic(outline));
  }

  dispose(): void {
    for (const outline of this.outlines.values()) outline?.dispose();
    this.outlines.clear();
  }
}

/** Cuts a graphic by a clip in the sheet's coordinates. It stays with its owner. */
export function clipGraphic(context: SceneContext, graphic: RenderGraphic, clipVolume: RenderClipVolume | undefined) {
  if (!clipVolume) return graphic;
  const branch = new GraphicBranch();
  branch.add(graphic);
  return context.createGraphicBranch(branch, Transform.createIdentity(), { clipVolume });
}
