import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { describeFailure, reportFailure } from "#product/logging/reportFailure.ts";
import { addApplicationEventHandler } from "#product/state/applicationEvents.ts";
import { text } from "#product/texts.ts";

/** A backend that doesn't answer keeps no window open. */
const maxWaitMs = 2000;

/** Saves the value that people are still typing when they close the window or the model. */
export class UnfinishedValues {
  private readonly connection: BriefcaseConnection;
  private readonly saves = new Set<Promise<unknown>>();

  constructor(connection: BriefcaseConnection) {
    this.connection = connection;
    for (const event of ["close", "closeModel"] as const)
      connection.onClose.addOnce(addApplicationEventHandler(event, () => this.finish()));
  }

  /** Closing waits for this save. */
  async follow<T>(save: Promise<T>): Promise<T> {
    this.saves.add(save);
    try {
      return await save;
    } finally {
      this.saves.delete(save);
    }
  }

  /** Returns whether all is saved, or people don't mind. */
  private async finish(): Promise<boolean> {
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && activeElement.matches("input, textarea")) activeElement.blur();
    // Editors give their values away in the turn after they have lost the focus.
    await new Promise((resolve) => setTimeout(resolve));
    const outcomes = await Promise.allSettled(this.saves);
    const failed = outcomes.find(({ status }) => status === "rejected") as PromiseRejectedResult | undefined;
    if (!failed) {
      // People are asked next whether they want to send their changes. The page may not know yet of one saved just before.
      await timeoutResolve(this.connection.txns.refreshState().catch(reportFailure), maxWaitMs, undefined);
      return true;
    }
    const answer = await ToolServices.notifications.openMessageBox(
      MessageBoxType.YesNo,
      text("properties.loseValue", { reason: describeFailure(failed.reason) }),
      MessageBoxIconType.Warning,
    );
    return answer === MessageBoxValue.Yes;
  }
}
