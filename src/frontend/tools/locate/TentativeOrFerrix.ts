import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";

/** The snap that counts: that of the tentative point while there is one, else what lies under the cursor. */
export const TentativeOrFerrix = {
  /** Returns the snap in use. With `checkIsSnapped`, a tentative point without a snap gives way to the cursor's. */
  getCurrentSnap(checkIsSnapped = true): SnapDetail | undefined {
    const { tentativePoint, ferrix } = ToolServices;
    if (tentativePoint.isActive && (!checkIsSnapped || tentativePoint.isSnapped)) return tentativePoint.getCurrSnap();
    return ferrix.getCurrSnapDetail();
  },

  get isHot(): boolean {
    return ToolServices.ferrix.isHot || ToolServices.tentativePoint.isSnapped;
  },

  getCurrentPoint(): SnapDetail["snapPoint"] | undefined {
    return TentativeOrFerrix.getCurrentSnap()?.snapPoint;
  },
} as const;
