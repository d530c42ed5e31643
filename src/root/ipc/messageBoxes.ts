import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import { oneAtATime } from "#root/async/oneAtATime.ts";
import { HostShell } from "#root/HostShell.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";

/** Over the window of the profile, if there is one. One at a time: each is a window with a process of its own. */
export const showMessageBox = oneAtATime(async (options: MessageBoxOptions): Promise<{ response: number }> => {
  if (!HostShell.current) throw new Error("There is no desktop to show a message on");
  return HostShell.current.dialogs.showMessageBox(
    options,
    ProfilesHandler.getProfileRenderer()?.launchedRenderer.window,
  );
});

/** Texts that are localization keys are translated, others shown as they are. */
export async function showErrorBox(errorTitle: string, errorMessage: string): Promise<void> {
  await showMessageBox({ type: "error", title: translateText(errorTitle), message: translateText(errorMessage) });
}

/** Whether the user agrees to start the profile again. */
export async function askToRestart(): Promise<boolean> {
  const translate = RootLocalization.safeTranslate;
  const { response } = await showMessageBox({
    type: "question",
    title: translate("restartDialog.title"),
    message: translate("restartDialog.message"),
    detail: translate("restartDialog.detail"),
    buttons: [translate("restartDialog.restart"), translate("restartDialog.cancel")],
    defaultId: 1,
    cancelId: 1,
  });
  return response === 0;
}

function translateText(text: string): string {
  return RootLocalization.safeTranslate(text, { defaultValue: text });
}
