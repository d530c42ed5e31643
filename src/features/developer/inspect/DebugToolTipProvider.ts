import { AppServices } from "#frontend/AppServices.ts";
import { makeHTMLElement } from "#frontend/services/pageElements.ts";
import type { ToolTip, ToolTipProvider, ViewHit } from "#frontend/viewport/ViewDecorators.ts";

const fields = ["sourceId", "modelId", "subCategoryId", "tileId", "geometryClass"] as const;

/** Shows the ids of what is under the cursor, in place of the usual tool tip. */
export class DebugToolTipProvider implements ToolTipProvider {
  private static instance: DebugToolTipProvider | undefined;

  /** Switches the tool tips on or off; without `enabled`, to the other state. */
  static setEnabled(enabled?: boolean): void {
    const { viewManager } = AppServices;
    const { instance } = DebugToolTipProvider;
    const isOn = instance !== undefined && viewManager.toolTipProviders.includes(instance);
    if (isOn === (enabled ?? !isOn)) return;
    if (isOn) viewManager.dropToolTipProvider(instance);
    DebugToolTipProvider.instance = isOn ? undefined : new DebugToolTipProvider();
    if (DebugToolTipProvider.instance) viewManager.addToolTipProvider(DebugToolTipProvider.instance);
  }

  async augmentToolTip(hit: ViewHit, toolTip: Promise<ToolTip>): Promise<ToolTip> {
    await toolTip;
    const values: Partial<Record<(typeof fields)[number], unknown>> = hit;
    const known = fields.filter((field) => values[field] !== undefined);
    return makeHTMLElement("div", { innerText: known.map((field) => `${field}: ${values[field]}\n`).join("") });
  }
}
