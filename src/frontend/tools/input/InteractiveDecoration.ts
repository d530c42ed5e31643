import type { CanvasDecoration } from "#frontend/render/Decorations.ts";
import type { QoButtonEvent, QoWheelEvent } from "./QoButtonEvent.ts";

/** A drawing on a view's canvas that takes input where its `pick` says that it lies. */
export interface InteractiveDecoration extends CanvasDecoration {
  /** The cursor over it; "pointer" unless given. */
  readonly decorationCursor?: string;
  onMouseEnter?(event: QoButtonEvent): void;
  onMouseMove?(event: QoButtonEvent): void;
  onMouseLeave?(): void;
  /** Returns true to keep the button, or the tap, from tools. */
  onMouseButton?(event: QoButtonEvent): boolean;
  onWheel?(event: QoWheelEvent): boolean;
}
