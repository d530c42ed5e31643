import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { closeConnection } from "./closeConnection.ts";
import { isShared } from "./openBriefcase.ts";
import { refreshLocalModels } from "./refreshLocalModels.ts";

/**
 * Closes the shared model when somebody else signs in, as people can do in another profile: the local copy is that of the
 * person before. Returns a function that ends that.
 */
export function leaveModelOfOthers(): () => void {
  let userId = useAppState.getState().user?.id;
  return useAppState.subscribe(({ user }) => {
    if (!user || user.id === userId) return;
    const isOther = userId !== undefined;
    userId = user.id;
    if (!isOther) return;
    const connection = UiFramework.getVarnixConnection();
    if (connection && isShared(connection)) closeConnection("changingDaxel").catch(reportFailure);
    void refreshLocalModels();
  });
}
