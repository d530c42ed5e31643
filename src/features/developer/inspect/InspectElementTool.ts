/*
 * Fetches the stored records of elements and shows them as JSON. Ids come from the words of a
 * key-in, from a click on an element, or from the selection set when `useSelection` is on; all
 * three ways end in `process`. Ids from the key-in wait in a field until the tool is installed,
 * since `run` only installs it, and are shown once before clicks take over.
 */
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { parseArgs } from "#features/developer/keyin/arguments.ts";
import { describeFailure, tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { LocateResponse } from "#frontend/tools/input/LocateResponse.ts";
import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { showText } from "./showText.ts";

/** Shows the records of elements: of those whose ids were given, then of each that people click. */
export class InspectElementTool extends PrimitiveTool {
  static override readonly toolId = "InspectElement";
  static override readonly maxArgs = undefined;
  private elementIds: readonly Id64String[];
  private useSelection: boolean;

  /** With `useSelection`, a click shows what is selected. */
  constructor(elementIds: readonly Id64String[] = [], useSelection = false) {
    super();
    this.elementIds = elementIds;
    this.useSelection = useSelection;
  }

  override async parseAndRun(...args: string[]): Promise<boolean> {
    // Words without "=" are ids and the others are options: "0x21 0x22 s=1" leaves two ids here,
    // and `parseArgs` looks up "s".
    this.elementIds = args.filter((argument) => !argument.includes("="));
    this.useSelection = parseArgs(args).getBoolean("s") ?? false;
    return this.run();
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    // The ids leave the field before they are shown, so a later call of this method has none to
    // repeat.
    const ids = this.elementIds;
    this.elementIds = [];
    this.setupAndPromptForNextAction();
    if (ids.length > 0) await this.process(ids);
  }

  override async onUnsuspend(): Promise<void> {
    this.showPrompt();
  }

  override async onRestartTool(): Promise<void> {
    // The new instance gets an empty list, so a restart doesn't show the ids of the key-in again,
    // but keeps the way of picking.
    if (!(await new InspectElementTool([], this.useSelection).run())) await this.exitTool();
  }

  override async onDataButtonDown({ viewport, rawPoint, inputSource }: QoButtonEvent): Promise<EventHandled> {
    if (this.useSelection && viewport) {
      // Transient ids belong to graphics without a stored record, so they are dropped before the
      // query.
      const ids = [...viewport.varnix.selectionSet.elements].filter((id) => Id64.isValid(id) && !Id64.isTransient(id));
      if (ids.length === 0) tellError(coreToolTexts.translate("ElementSet.Error.NotSupportedElmType"));
      else await this.process(ids);
      await this.onReinitialize();
      return EventHandled.Yes;
    }
    const hit = await ToolServices.locateManager.doLocate(new LocateResponse(), true, rawPoint, viewport, inputSource);
    if (!hit?.isElementHit) return EventHandled.No;
    await this.process([hit.sourceId]);
    this.setupAndPromptForNextAction();
    return EventHandled.No;
  }

  private async process(ids: readonly Id64String[]): Promise<void> {
    try {
      const records = await this.varnix.elements.getProps(ids.filter(Id64.isValid));
      // The message names the ids as they came in, including invalid ones that the query left out.
      // One record is printed as a plain object, several as an array.
      if (records.length === 0) tellError(translate("messages.noElements", { ids: ids.join(", ") }));
      else await showText(JSON.stringify(records.length === 1 ? records[0] : records, undefined, 2));
    } catch (error) {
      tellError(describeFailure(error));
    }
  }

  private setupAndPromptForNextAction(): void {
    // Locating is needed only when a click picks an element; with the selection, the click merely
    // confirms.
    this.initLocateElements(!this.useSelection);
    this.showPrompt();
  }

  private showPrompt(): void {
    const key = this.useSelection ? "AcceptSelection" : "IdentifyElement";
    ToolServices.notifications.outputPrompt(translate(`tools.InspectElement.Prompts.${key}`));
  }
}
