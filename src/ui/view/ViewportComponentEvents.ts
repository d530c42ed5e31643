import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { StandardViewId } from "#frontend/view/StandardView.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Face } from "./cube/Face.ts";

export interface ViewRotationChangeEventArgs {
  readonly viewport: Viewport;
}

export interface CubeRotationChangeEventArgs {
  /** From the world to the view that is asked for. */
  readonly rotMatrix: Matrix3d;
  /** The side that the view then looks straight at. */
  readonly face: Face;
  /** Whether this is the last change of a gesture. */
  readonly complete: boolean;
}

export interface DrawingViewportChangeEventArgs {
  readonly origin: Point3d;
  readonly rotation: Matrix3d;
  /** Whether this is the last change of a gesture. */
  readonly complete?: boolean;
}

export interface StandardRotationChangeEventArgs {
  readonly standardRotation: StandardViewId;
}

export interface ViewClassFullNameChangedEventArgs {
  readonly viewport: Viewport;
  readonly oldName: string;
  readonly newName: string;
}

export interface ViewIdChangedEventArgs {
  readonly viewport: Viewport;
  readonly oldId: Id64String;
  readonly newId: Id64String;
}

/**
 * Where viewports and navigation aids meet. Viewports tell here where they look from, aids ask here for another
 * direction; the selected viewport follows.
 */
export const ViewportComponentEvents = {
  /** Raised whenever a view has moved. */
  onViewRotationChangeEvent: new QoUiEvent<ViewRotationChangeEventArgs>(),
  onCubeRotationChangeEvent: new QoUiEvent<CubeRotationChangeEventArgs>(),
  onDrawingViewportChangeEvent: new QoUiEvent<DrawingViewportChangeEventArgs>(),
  onStandardRotationChangeEvent: new QoUiEvent<StandardRotationChangeEventArgs>(),
  /** Raised after a viewport has got a view of another class, such as a drawing in place of a 3D view. */
  onViewClassFullNameChangedEvent: new QoUiEvent<ViewClassFullNameChangedEventArgs>(),
  onViewIdChangedEvent: new QoUiEvent<ViewIdChangedEventArgs>(),

  /** Called before a viewport begins to listen. The events themselves need no preparation. */
  initialize(): void {},

  setViewMatrix(viewport: Viewport): void {
    ViewportComponentEvents.onViewRotationChangeEvent.emit({ viewport });
  },

  setCubeMatrix(rotMatrix: Matrix3d, face: Face, complete: boolean): void {
    ViewportComponentEvents.onCubeRotationChangeEvent.emit({ rotMatrix, face, complete });
  },

  setDrawingViewportState(origin: Point3d, rotation: Matrix3d, complete?: boolean): void {
    ViewportComponentEvents.onDrawingViewportChangeEvent.emit({ origin, rotation, complete });
  },
};
