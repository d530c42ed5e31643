/*
 * Keeps the page's one set of presentation services in a module variable and hands it out through
 * getters. `initialize` builds the services, then waits for the texts, and offers the selection
 * scopes last. The getters of the services throw before `initialize` and after `terminate`, while
 * `localization` comes from `AppServices` and doesn't depend on either.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { Localization } from "#localization/Localization.ts";
import { createFavoritePropertiesStorage } from "./favorites/createFavoritePropertiesStorage.ts";
import { FavoritePropertiesManager } from "./favorites/FavoritePropertiesManager.ts";
import type { IFavoritePropertiesStorage } from "./favorites/FavoritePropertiesStorage.ts";
import { presentationTexts } from "./presentationTexts.ts";
import { FrontendLocalizationHelper } from "./requests/FrontendLocalizationHelper.ts";
import { PresentationManager, type PresentationManagerProps } from "./requests/PresentationManager.ts";
import { offerSelectionScopes } from "./selection/offerSelectionScopes.ts";
import { SelectionManager } from "./selection/SelectionManager.ts";
import { getUnifiedSelectionStorage } from "./selection/unifiedSelection.ts";

interface Running {
  readonly presentation: PresentationManager;
  readonly favoriteProperties: FavoritePropertiesManager;
  readonly selection: SelectionManager;
}

export interface PresentationProps extends PresentationManagerProps {
  /** Where favourite properties are kept; on this machine unless it is given. */
  readonly favorites?: IFavoritePropertiesStorage;
}

let running: Running | undefined;

/** What the page has one of, to say what elements are called, what is known of them, and which are selected. */
export const Presentation = {
  /** Call it after `VarnixApp.startup`. */
  async initialize({ favorites, ...props }: PresentationProps = {}): Promise<void> {
    // While services are running, a further call does nothing, and its props are ignored.
    if (running) return;
    const presentation = new PresentationManager(props);
    const selection = new SelectionManager({ presentation, selectionStorage: getUnifiedSelectionStorage() });
    const storage = favorites ?? createFavoritePropertiesStorage("BrowserLocalStorage");
    // Set before the first `await`, so the getters work while texts load, and a second call
    // meanwhile builds no second set.
    running = { presentation, selection, favoriteProperties: new FavoritePropertiesManager({ storage }) };
    await Promise.all([
      FrontendLocalizationHelper.registerNamespaces(),
      presentationTexts.initialize(AppServices.localization),
    ]);
    offerSelectionScopes();
  },

  terminate(): void {
    // The presentation manager goes last, because the selection manager was built with it.
    running?.favoriteProperties[Symbol.dispose]();
    running?.selection[Symbol.dispose]();
    running?.presentation[Symbol.dispose]();
    // From here on the getters throw, and `initialize` can build a new set.
    running = undefined;
    FrontendLocalizationHelper.unregisterNamespaces();
    presentationTexts.terminate();
  },

  get presentation(): PresentationManager {
    return expectRunning().presentation;
  },

  get selection(): SelectionManager {
    return expectRunning().selection;
  },

  get favoriteProperties(): FavoritePropertiesManager {
    return expectRunning().favoriteProperties;
  },

  get localization(): Localization {
    return AppServices.localization;
  },
} as const;

/**
 * Gives the getters a value that can't be `undefined`, or an error that names the missing call.
 */
function expectRunning(): Running {
  if (!running) throw new Error("Call Presentation.initialize first");
  return running;
}
