import { AppServices } from "#frontend/AppServices.ts";
import type { Localization } from "#localization/Localization.ts";
import { FrontendLocalizationHelper } from "./requests/FrontendLocalizationHelper.ts";
import { PresentationManager, type PresentationManagerProps } from "./requests/PresentationManager.ts";
import { SelectionManager } from "./selection/SelectionManager.ts";
import { getUnifiedSelectionStorage } from "./selection/unifiedSelection.ts";

interface Running {
  readonly presentation: PresentationManager;
  readonly selection: SelectionManager;
}

let running: Running | undefined;

/** What the page has one of, to say what elements are called, what is known of them, and which are selected. */
export const Presentation = {
  /** Call it after `VarnixApp.startup`. */
  async initialize(props: PresentationManagerProps = {}): Promise<void> {
    if (running) return;
    const presentation = new PresentationManager(props);
    const selection = new SelectionManager({ presentation, selectionStorage: getUnifiedSelectionStorage() });
    running = { presentation, selection };
    await FrontendLocalizationHelper.registerNamespaces();
  },

  terminate(): void {
    running?.selection[Symbol.dispose]();
    running?.presentation[Symbol.dispose]();
    running = undefined;
    FrontendLocalizationHelper.unregisterNamespaces();
  },

  get presentation(): PresentationManager {
    return expectRunning().presentation;
  },

  get selection(): SelectionManager {
    return expectRunning().selection;
  },

  get localization(): Localization {
    return AppServices.localization;
  },
} as const;

function expectRunning(): Running {
  if (!running) throw new Error("Call Presentation.initialize first");
  return running;
}
