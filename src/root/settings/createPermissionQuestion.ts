import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import type { Translate } from "#root/Translate.ts";

/** Asks the user in a message box whether the app may have a permission. Closing the box refuses it. */
export function createPermissionQuestion(
  showMessageBox: (options: MessageBoxOptions) => Promise<{ response: number }>,
  translate: Translate,
): (permission: string) => Promise<boolean> {
  return async (permission) => {
    const { response } = await showMessageBox({
      type: "question",
      title: translate("permissionDialog.title"),
      message: translate(`permissionDialog.${permission}`),
      buttons: [translate("permissionDialog.allow"), translate("permissionDialog.deny")],
      defaultId: 1,
      cancelId: 1,
    });
    return response === 0;
  };
}
