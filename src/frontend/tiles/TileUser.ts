import type { Frustum } from "#common/frustum/Frustum.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderPlan } from "#frontend/render/RenderPlan.ts";
import type { RenderTarget } from "#frontend/render/RenderTarget.ts";
import type { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { TileTreeDiscloser } from "./DisclosedTileTreeSet.ts";
import type { TileBoundingBoxes } from "./Tile.ts";
import type { TileTreeReference } from "./TileTreeReference.ts";

/** Something that draws tiles or reads their geometry, in practice a viewport. */
export interface TileUser extends TileTreeDiscloser {
  /** Differs from that of every other user; see `nextTileUserId`. */
  readonly tileUserId: number;
  readonly varnix: VarnixConnection;
  /** Called when tiles or trees that the user waits for have been loaded: selects its tiles again in the next frame. */
  invalidateScene(): void;
}

let lastTileUserId = 0;

/** Returns an id for a new tile user. */
export function nextTileUserId(): number {
  return ++lastTileUserId;
}

/** What tiles read of a `ClipVector`. */
export interface TileClip {
  classifyPointContainment(points: readonly Point3d[]): ClipPlaneContainment;
}

/** What tiles read of the view that a viewport shows. */
export interface SceneView {
  is3d(): boolean;
  /** The clip that the view applies to all models, in world coordinates. */
  getViewClip(): TileClip | undefined;
  readonly displayStyle?: { readonly renderSettings?: Pick<Partial<RenderPlan>, "lights"> };
  readonly modelDisplayTransformProvider?: {
    /** The transform that a model is shown under; `undefined` to show it where it is. */
    getModelDisplayTransform(modelId: string): Transform | undefined;
  };
}

/** From where a view is seen, and how much of the world it shows. */
export interface ViewedSpace {
  /** From the world to the view: its rows are the view's axes. */
  readonly rotation: Matrix3d;
  /** The lower left rear corner of what is shown. */
  readonly viewOrigin: Point3d;
  /** The lengths of that along the view's axes. */
  readonly viewDelta: Vector3d;
  /** `undefined` without a camera. */
  readonly eyePoint?: Point3d;
}

/** What tiles read of a viewport to choose what to draw in a frame. */
export interface SceneViewport extends TileUser {
  readonly view: SceneView;
  readonly viewFlags: ViewFlags;
  readonly isCameraOn: boolean;
  /** From the world to the view: its rows are the view's axes, the third towards the eye. */
  readonly rotation: Matrix3d;
  /** From the world to view pixels and back. */
  readonly worldToViewMap: Map4d;
  readonly viewingSpace?: ViewedSpace;
  /** `false` for a viewport that has no place in the world yet, or whose view has no volume. */
  readonly hasViewingSpace?: boolean;
  /** Returns what the viewport sees, in world coordinates. */
  getWorldFrustum(): Frustum;
  /** How many times coarser than usual tiles may be: 2 accepts tiles that look half as sharp. */
  readonly tileSizeModifier: number;
  /** Which features the last frame showed, and how. */
  readonly featureOverrides?: FeatureOverrides;
  readonly debugBoundingBoxes: TileBoundingBoxes;
  /** Returns the references to all trees that the viewport draws. */
  getTileTreeRefs?(): Iterable<TileTreeReference>;
  /** Called when tiles of the last scene may be gone: others were chosen without a frame, or the graphics card lost them. */
  onTilesChosen?(): void;
  /** The map that is laid over reality models. */
  readonly backgroundDrapeMap?: TileTreeReference;
  readonly target?: Pick<RenderTarget, "animationBranches">;
}

/** Whether a tile user is a viewport. */
export function isSceneViewport(user: TileUser): user is SceneViewport {
  return "worldToViewMap" in user;
}
