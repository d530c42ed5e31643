import type { ViewDefinition3dProps } from "#common/element/ViewStateProps.ts";
import type { Camera } from "#common/frustum/Camera.ts";
import type { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";

/** The angles of a view as the file keeps them: numbers of degrees. */
export function toDegrees(
  { yaw, pitch, roll }: YawPitchRollAngles,
  { lens, focusDist, eye }: Camera,
): Pick<ViewDefinition3dProps, "angles" | "camera"> {
  return {
    angles: { yaw: yaw.degrees, pitch: pitch.degrees, roll: roll.degrees },
    camera: { lens: lens.degrees, focusDist, eye: eye.toJSON() },
  };
}
