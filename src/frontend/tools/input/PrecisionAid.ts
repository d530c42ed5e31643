import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { QoButtonEvent } from "./QoButtonEvent.ts";
import type { SnapDetail } from "./SnapDetail.ts";

/** What helps with exact input: it sees all points before the tools do, and may move them. */
export interface PrecisionAid {
  readonly isActive: boolean;
  /** Whether one of its fields has the keyboard. */
  readonly hasInputFocus: boolean;
  /** Moves the point in place. Returns whether it has had its say. */
  adjustPoint(point: Point3d, viewport: ScreenViewport, fromSnap: boolean): boolean;
  /** Called before a tool gets a button. Returns true to keep it from the tool. */
  onPreButtonEvent(event: QoButtonEvent): boolean;
  /** Called after a tool has had a button. */
  onPostButtonEvent(event: QoButtonEvent): boolean;
  onMotion(event: QoButtonEvent): void;
  onSnap(snap: SnapDetail): void;
  onPrimitiveToolInstall(isSameTool: boolean): void;
  onInputCollectorInstall(): void;
  onInputCollectorExit(): void;
  onViewToolInstall(): void;
  onViewToolExit(): void;
  onSelectedViewportChanged(previous: ScreenViewport | undefined, current: ScreenViewport | undefined): void;
}
