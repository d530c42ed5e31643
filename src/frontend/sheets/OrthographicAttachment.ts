/*
 * Draws an attached view as live graphics within the sheet's own scene, without an image in
 * between. For each sheet scene, addGraphics finds the part of the view that is seen and has an
 * inner viewport choose graphics for it at the matching pixel size. That viewport's target draws
 * nothing and only stores the scene and symbology overrides, which addGraphics then wraps in a
 * branch placed on the sheet. When the inner viewport wants a new frame outside such an update, it
 * invalidates the sheet's scene, which starts the cycle again.
 */
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import { NullTarget } from "#frontend/render/NullTarget.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { Scene } from "#frontend/render/Scene.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { Viewport } from "#frontend/viewport/Viewport.ts";
import { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { computeSeenPart, cutView } from "./AttachmentPlacement.ts";
import { AttachmentRenderer, type AttachmentRendererArgs } from "./AttachmentRenderer.ts";

/** Keeps what it should draw. */
class AttachmentTarget extends NullTarget {
  scene = new Scene();
  overrides: FeatureOverrides | undefined;
  private rect = new ViewRect(0, 0, 1, 1);

  override get renderSystem(): RenderSystem {
    return AppServices.renderSystem;
  }

  override get viewRect(): ViewRect {
    return this.rect;
  }

  override setViewRect(rect: ViewRect = new ViewRect()): void {
    this.rect = rect;
  }

  override reset(): void {
    this.scene = new Scene();
  }

  override changeScene(scene: Scene = new Scene()): void {
    this.scene = scene;
  }

  override overrideFeatureSymbology(overrides?: FeatureOverrides): void {
    this.overrides = overrides;
  }
}

/** Chooses what a view shows, and has the sheet draw it. */
class AttachmentViewport extends Viewport {
  /**
   * Only narrows the type. A real field declaration could overwrite the target that the base
   * constructor has received.
   */
  declare readonly target: AttachmentTarget;
  private readonly onChange: () => void;
  /**
   * True while update runs, so that frames requested by the update itself don't invalidate the
   * sheet. Without it, each sheet scene could cause the next one.
   */
  private isUpdating = false;

  constructor(view: ViewState, onChange: () => void) {
    super(new AttachmentTarget());
    this.onChange = onChange;
    this.isAspectRatioLocked = true;
    this.changeView(view);
  }

  override get viewRect(): ViewRect {
    return this.target.viewRect;
  }

  /** Chooses again what is seen of a part of the view, for an image of a size in pixels. */
  update(part: Range2d, width: number, height: number): void {
    const { view, target } = this;
    this.isUpdating = true;
    cutView(view, part);
    // Rounded to whole pixels, with at least one on each side: a strip of 500 by 0.3 pixels
    // becomes 500 by 1, not an empty rectangle.
    target.setViewRect(new ViewRect(0, 0, Math.max(1, Math.round(width)), Math.max(1, Math.round(height))));
    // The view and the rectangle have both changed by now, and the frame that follows has to be
    // set up from the new values.
    this.invalidateController();
    this.renderFrame();
    this.isUpdating = false;
  }

  get isComplete(): boolean {
    return !this.isWaitingForTiles;
  }

  protected override requestFrame(): void {
    // The optional call covers requests made while the base constructor runs, when onChange isn't
    // assigned yet.
    if (!this.isUpdating) this.onChange?.();
  }
}

/** Draws the graphics of a view right on the sheet. For views without a camera. */
export class OrthographicAttachment extends AttachmentRenderer {
  override readonly viewport: AttachmentViewport;
  /**
   * In the sheet's coordinates: the outline of the attachment together with the attachment's own
   * clips. It keeps graphics from reaching beyond the place they have on the sheet.
   */
  private clipVolume: RenderClipVolume | undefined;
  /** Kept apart from the other clip: the faces that close cut bodies lie on this one, and must not be cut by it. */
  private viewClip: RenderClipVolume | undefined;

  constructor(args: AttachmentRendererArgs) {
    super(args);
    this.viewport = new AttachmentViewport(this.view, () => this.sheetViewport.invalidateScene());
    const { renderSystem } = AppServices;
    const outline = ClipShape.createShape(this.placement.corners);
    const clips = [...(outline ? [outline] : []), ...this.clip.clips];
    this.clipVolume = renderSystem.createClipVolume(ClipVector.createCapture(clips));
    this.viewClip = renderSystem.createClipVolume(this.createViewClip());
  }

  get ortho(): { readonly toSheet: Transform; readonly view: ViewState } {
    return { toSheet: this.placement.toSheet, view: this.view };
  }

  protected override addGraphics(context: SceneContext): void {
    const { placement, view, viewport } = this;
    const sheet = context.viewport;
    const sheetRange = Range3d.createArray(sheet.getWorldFrustum().points);
    const part = computeSeenPart(placement, view.getRotation(), sheetRange);
    // Nothing of the attachment is in sight, so the inner viewport isn't updated and chooses no
    // tiles.
    if (!part) return;
    const [lowerLeft, lowerRight] = placement.corners.map((corner) =>
      sheet.worldToViewMap.transform0.multiplyPoint3dQuietNormalize(corner),
    );
    // Pixels per metre of the attached view, not of the sheet. If the lower edge covers 800 pixels
    // and shows 40 metres, this is 20, and a seen part of 10 by 5 metres is updated at 200 by 100
    // pixels. Zooming in on the sheet thus asks for finer graphics.
    const pixelsPerMetre = lowerLeft.distance(lowerRight) / placement.seen.xLength();
    viewport.update(part, part.xLength() * pixelsPerMetre, part.yLength() * pixelsPerMetre);
    // What has arrived is still drawn below; the mark tells the sheet's context that more is to
    // come.
    if (!viewport.isComplete) context.markChildrenLoading();

    const { scene, overrides } = viewport.target;
    const { renderSettings } = view.displayStyle;
    const branch = new GraphicBranch();
    branch.entries.push(...scene.background, ...scene.foreground, ...scene.overlay);
    if (branch.isEmpty) return;
    // The flag follows the clip that was created in the constructor, on a copy, so that the view's
    // own display style stays unchanged.
    branch.setViewFlags(view.displayStyle.viewFlags.copy({ clipVolume: this.viewClip !== undefined }));
    branch.symbologyOverrides = overrides;
    const graphic = context.createGraphicBranch(branch, placement.toSheet, {
      clipVolume: this.clipVolume,
      viewClip: this.viewClip,
      ...(this.isSection ? { inSectionDrawingAttachment: true } : { viewAttachmentId: this.viewAttachmentProps.id }),
      hline: renderSettings.hline,
      lights: renderSettings.lights,
    });
    if (graphic) context.outputGraphic(graphic);
  }

  /** The clip of the view itself, in the sheet's coordinates. Without clips it keeps everything. */
  private createViewClip(): ClipVector {
    const { view, placement } = this;
    const clip = view.displayStyle.viewFlags.clipVolume ? view.getViewClip() : undefined;
    // Goes through JSON to get a separate clip, because transformInPlace changes the object it is
    // called on and the view's clip has to stay in the view's coordinates. If the transform can't
    // be applied, an empty clip is used instead.
    const onSheet = ClipVector.fromJSON(clip?.toJSON());
    return onSheet.transformInPlace(placement.toSheet) ? onSheet : ClipVector.createEmpty();
  }

  override dispose(): void {
    super.dispose();
    this.viewport.dispose();
    this.clipVolume?.dispose();
    this.viewClip?.dispose();
    // Both volumes belong to this attachment. Forgetting them keeps a repeated call from disposing
    // of them twice.
    this.clipVolume = this.viewClip = undefined;
  }
}
