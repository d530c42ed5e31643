import { followConnectivity } from "#product/account/followConnectivity.ts";
import { followUser } from "#product/account/followUser.ts";
import { runWhenOnline } from "#product/account/runWhenOnline.ts";
import { offerReloadWhenOutdated } from "#product/errors/offerReload.tsx";
import { followWantedDaxel, openWantedDaxel } from "#product/home/openWantedDaxel.ts";
import { DaxelService } from "#product/models/DaxelService.ts";
import { leaveModelOfOthers } from "#product/models/leaveModelOfOthers.ts";
import { followOpenModel } from "#product/models/openBriefcase.ts";
import { forgetOpenModel } from "#product/models/openModelRecord.ts";
import { reopenModel } from "#product/models/reopenModel.ts";
import { followSharedUnits } from "#product/settings/sharedUnits.ts";
import { isAtHome } from "#product/state/isAtHome.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";

/**
 * Begins to follow who is signed in and whether there is a network, and goes on where the page was before it was reloaded.
 */
export function startPage(): void {
  offerReloadWhenOutdated();
  followConnectivity();
  followUser();
  leaveModelOfOthers();
  useAuthorizationState.subscribe(({ accessToken }, before) => {
    if (accessToken && !before.accessToken)
      void runWhenOnline(() => Promise.all([DaxelService.initialize(), openWantedDaxel()]));
  });
  followSharedUnits();
  followWantedDaxel();
  followOpenModel();
  reopenModel();
  // People who have left a model don't want it back when the page is reloaded.
  addEventListener("pagehide", () => {
    if (isAtHome()) forgetOpenModel();
  });
}
