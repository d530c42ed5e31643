import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { DaxelService } from "./DaxelService.ts";
import { refreshLocalModels } from "./refreshLocalModels.ts";

/**
 * Closes the model and the project when somebody else signs in, as people can do in another profile: the local copy is that
 * of the person before. Returns a function that ends that.
 */
export function leaveDaxelOfOthers(): () => void {
  let userId = useAppState.getState().user?.id;
  return useAppState.subscribe(({ user }) => {
    if (!user || user.id === userId) return;
    const isOther = userId !== undefined;
    userId = user.id;
    if (isOther) Promise.all([DaxelService.clearDaxel(), refreshLocalModels()]).catch(reportFailure);
  });
}
