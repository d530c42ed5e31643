import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";

const namespace = "uifw";
const name = "keyinHistory";
/** How many key-ins are remembered. */
const capacity = 20;

/** What people have run by the command palette, the last one first. */
export const keyinHistory = {
  async load(): Promise<readonly string[]> {
    const { setting } = await getUiStateStorage().getSetting(namespace, name);
    return Array.isArray(setting) ? setting.filter((keyin) => typeof keyin === "string") : [];
  },

  add(keyin: string): void {
    keyinHistory
      .load()
      .then((before) => {
        const keyins = [keyin, ...before.filter((other) => other !== keyin)].slice(0, capacity);
        return getUiStateStorage().saveSetting(namespace, name, keyins);
      })
      .catch(UnexpectedErrors.handle);
  },
};
