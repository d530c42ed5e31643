/*
 * Lists elements that couldn't be changed because of locks held elsewhere, and lets some people
 * release those locks. The list comes from a shared store that is filled where changes fail. After
 * a confirmation, the release goes through the briefcases one at a time and removes each from the
 * store, which makes the list render again.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { tellOfFailure } from "#product/logging/tellOfFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { forgetLockedElements, type LockedElement, useLockedElements } from "#product/state/useLockedElements.ts";
import { SvgLock } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { text } from "./texts.ts";

/** What people couldn't change since somebody else does, with a way to free what a lost computer holds. */
export function LockedElements({ connection }: { readonly connection: BriefcaseConnection }) {
  const elements = useLockedElements((state) => state.elements);
  // With this permission people can free the locks of others. Without it, the button is there only
  // for locks that are their own.
  const canRelease = useAppState(({ daxelPermissions }) => daxelPermissions.includes("varnixs_manage"));
  if (elements.length === 0) return null;
  return (
    <section aria-label={text("locked.title")}>
      <h3>{text("locked.title")}</h3>
      <ul>
        {elements.map((element) => (
          <li key={element.name} className="locked">
            <SvgLock />
            <span className="name">{text("locked.by", { name: element.name, holders: element.holders })}</span>
            {(canRelease || element.areOwn) && element.briefcaseIds.length > 0 && (
              <Button size="small" onClick={() => release(connection, element)}>
                {text("locked.release")}
              </Button>
            )}
          </li>
        ))}
      </ul>
      <p className="hint">{text("locked.hint")}</p>
    </section>
  );
}

/** Others can still send what they have changed there, except where somebody has changed the same since. */
async function release({ key }: BriefcaseConnection, { holders, briefcaseIds, areOwn }: LockedElement): Promise<void> {
  const answer = await VarnixApp.notifications.openMessageBox(
    MessageBoxType.YesNo,
    areOwn ? text("locked.ownQuestion") : text("locked.question", { holders }),
    MessageBoxIconType.Warning,
  );
  // Closing the box in any other way than with Yes leaves the locks as they are.
  if (answer !== MessageBoxValue.Yes) return;
  try {
    for (const briefcaseId of briefcaseIds) {
      // Awaited one by one, and forgotten only after the call has worked. If the second of three
      // fails, the first is off the list, while the second and third stay and can be tried again.
      await LumaroIpcApp.ipcCall.revokeLocks(key, briefcaseId);
      forgetLockedElements(briefcaseId);
    }
  } catch (error) {
    // The rest of the loop is skipped, so people get one message and not one for each briefcase.
    tellOfFailure(text("locked.failed"), error);
  }
}
