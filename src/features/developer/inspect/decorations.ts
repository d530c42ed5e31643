/*
 * Defines what each debugging decoration draws and for whom. A `DecorationSwitch` is given a
 * function that makes, for a subject such as a viewport or a connection, a decorator and sometimes
 * an `end` that removes its listener. Decorators are offered the context of each view, so they
 * first check whether that view concerns them, then collect corners in world coordinates and pass
 * them to `drawBoxes`. Volumes are read anew at each drawing, except those of the saved views,
 * which are queried once and kept.
 */
import type { ViewDefinition3dProps } from "#common/element/ViewStateProps.ts";
import { Camera } from "#common/frustum/Camera.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { computeFrustum } from "#frontend/view/ViewVolume.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { DecorationSwitch } from "./DecorationSwitch.ts";
import { drawBoxes, getCorners } from "./drawBoxes.ts";

type Context = DecorateContext<ScreenViewport>;

/** Draws what a view shows in the other views of the model, wherever it goes. */
export const SelectedViewFrustumDecoration = new DecorationSwitch((viewport: ScreenViewport) => ({
  decorator: {
    decorate(context: Context) {
      // A view would see its own volume only as its border, so it is skipped, and views of other
      // models have unrelated coordinates. The frustum is read here at each drawing, while the
      // listener below makes all views draw again when the view changes.
      if (context.viewport === viewport || context.viewport.varnix !== viewport.varnix) return;
      drawBoxes(context, [viewport.getWorldFrustum().points], ColorDef.blue);
    },
  },
  end: viewport.onViewChanged.addListener(() => AppServices.viewManager.invalidateDecorationsAllViews()),
}));

/** Draws the volume that the shadows of a view were made of. */
export const ShadowFrustumDecoration = new DecorationSwitch((viewport: ScreenViewport) => ({
  decorator: {
    decorate(context: Context) {
      // The frustum is looked up at each drawing, as it can be absent; then nothing is drawn.
      // Unlike the view frustum above, it also appears in the view that it belongs to.
      const frustum = viewport.target.debugControl?.shadowFrustum;
      if (frustum && context.viewport.varnix === viewport.varnix) drawBoxes(context, [frustum.points], ColorDef.red);
    },
  },
}));

/** Draws the volume that the project takes, in all views of a model. */
export const ProjectExtentsDecoration = new DecorationSwitch((varnix: VarnixConnection) => ({
  decorator: {
    decorate(context: Context) {
      // The subject is a connection, so views of the same model show the box and others don't.
      // Closing the connection switches it off.
      if (context.viewport.varnix !== varnix) return;
      drawBoxes(context, [getCorners(varnix.projectExtents, Transform.createIdentity())], ColorDef.red);
    },
  },
  end: varnix.onClose.addListener(() => toggleProjectExtents(varnix, false)),
}));

/** Returns whether the extents are shown now. */
export function toggleProjectExtents(varnix: VarnixConnection, enable?: boolean): boolean {
  return ProjectExtentsDecoration.toggle(varnix, enable);
}

/** Draws the boxes of the tiles that a view waits for. */
export const TileRequestDecoration = new DecorationSwitch((viewport: ScreenViewport) => ({
  decorator: {
    decorate(context: Context) {
      if (context.viewport !== viewport) return;
      const tiles = AppServices.tileAdmin.getRequestedTilesForUser(viewport);
      // The content range of a tile is in the coordinates of its tree, so the location of the tree
      // takes its corners into the world.
      const boxes = tiles.map(({ contentRange, tree }) => getCorners(contentRange, tree.location));
      drawBoxes(context, boxes, ColorDef.red);
    },
  },
  end: AppServices.tileAdmin.onTileLoad.addListener(() => viewport.invalidateDecorations()),
}));

/** For what is drawn in all views. */
const allViews = {};

/** Draws the boxes of all that is shown by tiles: models, scans and maps. */
const treeBounds = new DecorationSwitch<object>(() => ({
  decorator: {
    decorate(context: Context) {
      const ranges = context.viewport.getTileTreeRefs().map((reference) => reference.computeWorldContentRange());
      const toWorld = Transform.createIdentity();
      // Null ranges contain no points and have no meaningful corners, so they are left out. The
      // others are already in world coordinates, which is why the identity is enough.
      const boxes = ranges.filter(({ isNull }) => !isNull).map((range) => getCorners(range, toWorld));
      drawBoxes(context, boxes, ColorDef.green);
    },
  },
}));

/**
 * Passes the same `allViews` object at each call, so switching on and off concern the same
 * subject.
 */
export const TreeDecoration = { toggle: (enable?: boolean): boolean => treeBounds.toggle(allViews, enable) };

/** Draws what the saved views of each model show. */
class SavedViewFrustums implements ViewDecorator {
  /**
   * A missing entry means that the connection hasn't been asked yet; an empty list means that
   * loading is under way or gave nothing to draw. The weak keys don't keep connections in memory.
   */
  private readonly frustums = new WeakMap<VarnixConnection, readonly Frustum[]>();

  decorate(context: Context): void {
    const { view, varnix } = context.viewport;
    if (!view.isSpatialView()) return;
    const frustums = this.frustums.get(varnix);
    if (frustums) {
      drawBoxes(
        context,
        frustums.map(({ points }) => points),
        ColorDef.blue,
      );
      return;
    }
    // The empty list must be set before the query starts. Views draw decorations often, and each
    // drawing until the answer came would otherwise start another query. It also stays when
    // loading fails, so a failure isn't repeated at each frame.
    this.frustums.set(varnix, []);
    this.load(varnix).catch(UnexpectedErrors.handle);
  }

  private async load(varnix: VarnixConnection): Promise<void> {
    // A blank connection has no saved views to query and keeps its empty list.
    if (varnix.isBlank) return;
    const views: ViewDefinition3dProps[] = await varnix.views.queryProps({ from: "FundoCore:SpatialViewDefinition" });
    // The camera is added only if it is switched on and its data is there; spreading false or
    // undefined adds no property, and the volume is then computed without a camera.
    const frustums = views.map(({ origin, extents, angles, cameraOn, camera }) =>
      computeFrustum({
        origin: Point3d.fromJSON(origin),
        extents: Vector3d.fromJSON(extents),
        rotation: YawPitchRollAngles.fromJSON(angles).toMatrix3d(),
        ...(cameraOn && camera && { camera: new Camera(camera) }),
      }),
    );
    // `computeFrustum` can give undefined, and such views are dropped, so `decorate` can read
    // `points` from each entry.
    this.frustums.set(
      varnix,
      frustums.filter((frustum) => frustum !== undefined),
    );
    // The drawing that started the load is long over, so the views are told to draw again and now
    // find the frustums.
    AppServices.viewManager.invalidateDecorationsAllViews();
  }
}

/**
 * The function makes a new `SavedViewFrustums` whenever it is called, with an empty cache, so
 * saved views are then queried again.
 */
const savedViews = new DecorationSwitch<object>(() => ({ decorator: new SavedViewFrustums() }));

export const ViewDefinitionDecoration = { toggle: (enable?: boolean): boolean => savedViews.toggle(allViews, enable) };
