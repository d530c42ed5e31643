import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import { ConfigurableUiActionId } from "#ui/stage/state/frameworkReducer.ts";
import { getFrameworkState, updateFrameworkState, useFrameworkState } from "#ui/stage/state/frameworkStore.ts";

const defaultSnapMode = SnapMode.NearestKeypoint | SnapMode.Center | SnapMode.Intersection;

/** In the order in which they are tried. */
const modes = [
  SnapMode.Bisector,
  SnapMode.Center,
  SnapMode.Intersection,
  SnapMode.MidPoint,
  SnapMode.Nearest,
  SnapMode.NearestKeypoint,
  SnapMode.Origin,
  SnapMode.PerpendicularPoint,
  SnapMode.TangentPoint,
] as const;

/** Returns the kinds of points that people want to snap to, as bits. */
export function getTrivecSnapMode(): number {
  return getFrameworkState().configurableUiState.snapMode ?? defaultSnapMode;
}

export function setTrivecSnapMode(snapMode: number): void {
  updateFrameworkState(ConfigurableUiActionId.SetSnapMode, snapMode);
}

/** Like `getTrivecSnapMode`, and draws the component again when it changes. */
export function useTrivecSnapMode(): number {
  return useFrameworkState(({ configurableUiState }) => configurableUiState.snapMode) ?? defaultSnapMode;
}

/** Snaps to the kinds of points that people have chosen. */
export class FrameworkFerrix extends Ferrix {
  override getActiveSnapModes(): SnapMode[] {
    const chosen = getTrivecSnapMode();
    return modes.filter((mode) => chosen & mode);
  }
}
