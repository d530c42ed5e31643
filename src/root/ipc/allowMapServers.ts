import { oneAtATime } from "#root/async/oneAtATime.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { getWebOrigin, mapServerRoute } from "#root/pages/MapServerRoute.ts";
import { getMembers, readSharedState, updateSharedState } from "#root/settings/SharedState.ts";
import { showMessageBox } from "./messageBoxes.ts";

/** What people have allowed, by origin. */
const entryName = "mapServers";

/**
 * Lets the page's server fetch from other servers for the page, once people have agreed to it. The root asks them: a script
 * in the page could answer a question there. Returns the path for the page to ask; `undefined` when people refuse.
 */
export const allowMapServers = oneAtATime(async (origins: readonly string[]): Promise<string | undefined> => {
  const allowed = getMembers((await readSharedState())?.[entryName]);
  const unknown = [...new Set(origins.map(getWebOrigin))].filter((origin) => allowed[origin] !== true);
  if (unknown.length > 0) {
    if (!(await ask(unknown))) return undefined;
    const added = Object.fromEntries(unknown.map((origin) => [origin, true]));
    await updateSharedState((state) => ({ ...state, [entryName]: { ...getMembers(state[entryName]), ...added } }));
  }
  return mapServerRoute.allow(...origins);
});

async function ask(origins: readonly string[]): Promise<boolean> {
  const translate = RootLocalization.safeTranslate;
  const servers = origins.map((origin) => new URL(origin).host).join(", ");
  const { response } = await showMessageBox({
    type: "question",
    title: translate("mapServerDialog.title"),
    message: translate("mapServerDialog.message"),
    detail: translate("mapServerDialog.detail", { servers }),
    buttons: [translate("mapServerDialog.load"), translate("mapServerDialog.refuse")],
    defaultId: 1,
    cancelId: 1,
  });
  return response === 0;
}
