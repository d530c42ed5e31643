import { QoDuration } from "#core/time/QoDuration.ts";
import { Angle } from "#geometry/foundation/Angle.ts";

/** How much of a view's motion goes on after the hand has let go. */
interface ViewingInertia {
  enabled: boolean;
  duration: QoDuration;
  /** What is left of the speed after each frame, from 0 to 1. */
  damping: number;
}

/** How tools react to the hand. Apps may change these at any time. */
export const ToolSettings = {
  /** How soon the second press of a double-click follows the first. */
  doubleClickTimeout: QoDuration.fromMilliseconds(500),
  doubleClickToleranceInches: 0.05,
  /** The same for two taps of a finger. */
  doubleTapTimeout: QoDuration.fromMilliseconds(250),
  /** A press that stays shorter or moves less than this is a click. */
  startDragDelay: QoDuration.fromMilliseconds(60),
  startDragDistanceInches: 0.05,
  touchMoveDistanceInches: 0.15,
  /** A pinch that changes less than this doesn't zoom. */
  touchZoomChangeThresholdInches: 0.2,
  /** Pixels in a line and in a page, for mice that count the wheel in these. */
  wheelLineFactor: 40,
  wheelPageFactor: 120,
  /** How much nearer one notch of the wheel, 100 pixels, brings the model. */
  wheelZoomRatio: 1.3,
  maxOnMotionSnapCallPerSecond: 30,
  /** How far from the pointer view tools look for geometry. */
  viewToolPickRadiusInches: 0.2,
  /** Whether boxes select what lies in them behind other things too. */
  enableVolumeSelection: true,
  /** How views glide on after a finger has let go. */
  viewingInertia: { enabled: true, duration: QoDuration.fromMilliseconds(500), damping: 0.96 } as ViewingInertia,

  // Walking
  walkCameraAngle: Angle.createDegrees(75.6),
  /** In metres. */
  walkEyeHeight: 1.75,
  /** In metres a second. */
  walkVelocity: 3.5,
  /** From -9 to 9; 0 is the normal speed. */
  walkVelocityChange: 0,
  walkDetectFloor: true,
  walkCollisions: false,
  /** In metres; higher steps are walls. */
  walkStepHeight: 0.7,
};
