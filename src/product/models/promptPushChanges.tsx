/*
 * Lets people decide about unsent changes before the window closes. `promptPushChanges` returns
 * true at once when there is nothing to ask; otherwise it waits for the dialog that `askWhatToDo`
 * opens, and sends the changes if that is chosen. Its result tells the caller whether closing may
 * go on.
 */
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { tellOfFailure } from "#product/logging/tellOfFailure.ts";
import { getCachedStartupOptions } from "#product/state/startupOptions.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { hasPendingChanges } from "./pendingChanges.ts";

type Choice = "cancel" | "close" | "send";

const translate = (key: string, values?: Readonly<Record<string, string>>) =>
  DaxelLumaroLocalization.translate(`DaxelLumaro:pushPrompt.${key}`, values);

/** Offers to send the changes that only this computer has. Returns whether the window may close. */
export async function promptPushChanges(): Promise<boolean> {
  const connection = UiFramework.getVarnixConnection();
  // Only an explicit false turns the question off; a missing option still asks.
  const isWanted = getCachedStartupOptions().promptPushOnClose !== false;
  if (!isWanted || !(connection instanceof BriefcaseConnection)) return true;
  const { hasLocalChanges, hasSessionChanges } = hasPendingChanges();
  // Also the way out for a model that belongs to no project, as `hasPendingChanges` reports false
  // twice for it.
  if (!hasLocalChanges && !hasSessionChanges) return true;
  const details = `hasLocalChanges=${hasLocalChanges}, hasSessionChanges=${hasSessionChanges}`;
  Logger.logTrace(LogCategory.Frontend, `promptPushChanges - showing prompt (${details})`);
  const choice = await askWhatToDo(useAppState.getState().varnix?.name ?? connection.name);
  // "close" gives true and leaves the changes unsent, "cancel" gives false.
  if (choice !== "send") return choice === "close";
  try {
    await connection.pushChanges(translate("description"));
    return true;
  } catch (error) {
    // A failed push keeps the window open, so the changes can be sent again.
    tellOfFailure(translate("failed"), error);
    return false;
  }
}

function askWhatToDo(name: string): Promise<Choice> {
  const { promise, resolve } = Promise.withResolvers<Choice>();
  // Returns a handler, so `id` is read only on a click, when `open` has already returned it. The
  // first choice settles the promise; later calls of `resolve` do nothing.
  const choose = (choice: Choice) => () => {
    modalDialogs.closeById(id);
    resolve(choice);
  };
  const id = modalDialogs.open(
    <StandardDialog
      opened
      width={480}
      title={translate("title", { name })}
      onClose={choose("cancel")}
      buttonCluster={
        <>
          <Button styleType="borderless" onClick={choose("cancel")}>
            {translate("cancel")}
          </Button>
          <Button onClick={choose("close")}>{translate("close")}</Button>
          <Button styleType="high-visibility" onClick={choose("send")}>
            {translate("send")}
          </Button>
        </>
      }
    >
      {translate("detail")}
    </StandardDialog>,
  );
  return promise;
}
