/*
 * Keeps one viewport and the shared navigation events in step, in both directions. Changes of the
 * view are sent out as its matrix, and as a new class or id of the view if these differ from the
 * last ones told. Rotations and frames coming from the navigation aids are applied to the
 * viewport, but only while it is the selected view. The listeners live from the constructor to
 * `dispose`, which has to be called to detach them.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import { turnView } from "#frontend/tools/input/turnView.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import {
  type CubeRotationChangeEventArgs,
  type DrawingViewportChangeEventArgs,
  type StandardRotationChangeEventArgs,
  ViewportComponentEvents,
} from "./ViewportComponentEvents.ts";

/** What is asked for the point that people have marked. */
export interface TentativePointSource {
  readonly isActive: boolean;
  getPoint(): Point3d;
}

/** The middle of the view, from corner to corner. */
const npcCenter = { x: 0.5, y: 0.5, z: 0.5 };

/** Tells the navigation aids from where a viewport looks, and has it follow them while it is the selected one. */
export class NavigationLink {
  private readonly viewport: ScreenViewport;
  private readonly tentativePoint: TentativePointSource;
  private readonly removers: readonly (() => void)[];
  private viewClass: string;
  private viewId: string;
  /**
   * Kept between the steps of a turn, so that they share one centre.
   */
  private rotatePoint: Point3d | undefined;
  private isDisposed = false;

  constructor(viewport: ScreenViewport, tentativePoint: TentativePointSource = VarnixApp.tentativePoint) {
    this.viewport = viewport;
    this.tentativePoint = tentativePoint;
    this.viewClass = viewport.view.classFullName;
    this.viewId = viewport.view.id;
    const events = ViewportComponentEvents;
    events.initialize();
    this.removers = [
      events.onDrawingViewportChangeEvent.addListener(this.followDrawing, this),
      events.onCubeRotationChangeEvent.addListener(this.followCube, this),
      events.onStandardRotationChangeEvent.addListener(this.followStandardRotation, this),
      viewport.onViewChanged.addListener(this.tellChange, this),
    ];
  }

  dispose(): void {
    // Needed besides removing the listeners, since a timeout that was set before can still run
    // afterwards.
    this.isDisposed = true;
    for (const remove of this.removers) remove();
  }

  private tellChange(): void {
    const { viewport } = this;
    const { varnix, view } = viewport;
    // With a connection that is neither open nor blank, nothing is told.
    if (!varnix.isOpen && !varnix.isBlank) return;
    ViewportComponentEvents.setViewMatrix(viewport);
    // Listeners may change the view again: they are notified of this one when it is finished.
    if (view.classFullName !== this.viewClass) setTimeout(() => this.tellViewClass());
    if (view.id !== this.viewId) setTimeout(() => this.tellViewId());
  }

  private tellViewClass(): void {
    if (this.isDisposed) return;
    // Compared again, because several changes may each have set a timeout before the first one
    // runs. That one tells the latest name and the others find nothing new. A view that has
    // changed back in the meantime isn't told at all.
    const oldName = this.viewClass;
    const newName = this.viewport.view.classFullName;
    if (newName === oldName) return;
    // Set before the event, so that a change made by a listener is compared with the new name.
    this.viewClass = newName;
    ViewportComponentEvents.onViewClassFullNameChangedEvent.emit({ viewport: this.viewport, oldName, newName });
  }

  private tellViewId(): void {
    if (this.isDisposed) return;
    const oldId = this.viewId;
    const newId = this.viewport.view.id;
    if (newId === oldId) return;
    this.viewId = newId;
    ViewportComponentEvents.onViewIdChangedEvent.emit({ viewport: this.viewport, oldId, newId });
  }

  /**
   * Every link hears the same shared events, so without this check one turn of the cube would move
   * all viewports.
   */
  private get isSelected(): boolean {
    return VarnixApp.viewManager.selectedView === this.viewport;
  }

  private followStandardRotation({ standardRotation }: StandardRotationChangeEventArgs): void {
    if (!this.isSelected) return;
    const { view } = this.viewport;
    // A view that can't be turned in 3D is shown from the top, whatever was asked for.
    const id = view.allow3dManipulations() ? standardRotation : StandardViewId.Top;
    view.setRotationAboutPoint(StandardView.getStandardRotation(id));
    this.viewport.synchWithView();
  }

  private followDrawing({ origin, rotation, complete }: DrawingViewportChangeEventArgs): void {
    if (!this.isSelected) return;
    const { view } = this.viewport;
    view.setOrigin(origin);
    view.setRotation(rotation);
    // Steps in between aren't saved for undo, so a whole movement can be undone at once. A missing
    // `complete` counts as a step in between.
    this.viewport.synchWithView({ noSaveInUndo: complete !== true });
  }

  private followCube({ rotMatrix, complete }: CubeRotationChangeEventArgs): void {
    const { viewport } = this;
    // Compares the object, not its values: the viewport's own matrix coming back needs no turn.
    if (!this.isSelected || rotMatrix === viewport.rotation) return;
    turnView(viewport, rotMatrix, this.findRotatePoint(), { noSaveInUndo: !complete });
  }

  /** Returns the point to turn about. It stays the same while it is near the middle of the view. */
  private findRotatePoint(): Point3d {
    const { viewport, tentativePoint } = this;
    // A point that was marked goes first. It isn't remembered, so the earlier point can be used
    // again afterwards.
    if (tentativePoint.isActive) return tentativePoint.getPoint();
    if (this.rotatePoint) {
      // Scaling changes the rectangle itself, hence the copy. For a view of 800 by 400 pixels, the
      // middle is 200 by 100: x from 300 to 500 and y from 150 to 250.
      const middle = viewport.viewRect.clone();
      middle.scaleAboutCenter(0.25, 0.25);
      // Picking again at each step could find other geometry as the view turns, and the centre
      // would jump.
      if (middle.containsPoint(viewport.worldToView(this.rotatePoint))) return this.rotatePoint;
    }
    const radius = viewport.pixelsFromInches(ToolSettings.viewToolPickRadiusInches);
    const picked = viewport.pickNearestVisibleGeometry(viewport.npcToWorld(npcCenter), radius);
    // With no geometry near the middle, the view's target point is used and remembered in the same
    // way.
    this.rotatePoint = picked ?? viewport.view.getTargetPoint();
    return this.rotatePoint;
  }
}
