import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { openBriefcase } from "./openBriefcase.ts";
import { forgetOpenModel, readOpenModelRecord } from "./openModelRecord.ts";
import { runOpening } from "./useOpening.ts";

/** Opens the model again that the page had open before it was reloaded. */
export function reopenModel(): void {
  const record = readOpenModelRecord();
  if (!record) return;
  // One that can't be opened isn't tried at each reload.
  forgetOpenModel();
  void runOpening(record.name, async () => {
    // Buttons keep the names that tools have when a model is first shown.
    await VarnixApp.localization.getNamespacePromise(coreToolTexts.namespace);
    await openBriefcase(record);
  });
}
