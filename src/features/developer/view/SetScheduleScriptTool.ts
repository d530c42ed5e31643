import type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
import { RenderScheduleScript } from "#common/schedule/RenderScheduleScript.ts";
import { DisplayStyleTool } from "#features/developer/keyin/DisplayStyleTool.ts";
import { tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import { OutputMessageType } from "#frontend/services/NotificationManager.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** Animates the view by a script in JSON; without one it stands still again. */
export class SetScheduleScriptTool extends DisplayStyleTool {
  static override readonly toolId = "SetScheduleScript";
  static override readonly maxArgs = 1;
  private script: RenderScheduleScript | undefined;

  protected override async parse([text]: readonly string[]): Promise<boolean> {
    if (text === undefined) return true;
    try {
      this.script = RenderScheduleScript.fromJSON(JSON.parse(text) as RenderScheduleScriptProps);
    } catch (error) {
      tellError(translate("messages.noScript"), String(error), OutputMessageType.Alert);
    }
    return this.script !== undefined;
  }

  protected override async execute({ displayStyle }: Viewport): Promise<boolean> {
    displayStyle.scheduleScript = this.script;
    return true;
  }
}

/** Calls back with the times of a timeline as they are, and its entries from the last to the first. */
export function reverseTimeline<T extends { readonly time: number }>(
  timeline: { readonly length: number; getEntry(index: number): T | undefined } | undefined,
  accept: (time: number, entry: T) => void,
): void {
  const length = timeline?.length ?? 0;
  for (let i = 0; i < length; i++) {
    const [at, entry] = [timeline?.getEntry(i), timeline?.getEntry(length - 1 - i)];
    if (at && entry) accept(at.time, entry);
  }
}
