/*
 * Narrows the running app to the services that extensions get. `VarnixApp` has this done anew at
 * each activation, so extensions share the services but not the object that holds them.
 */
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { NotificationManager } from "#frontend/services/NotificationManager.ts";
import type { ElementLocateManager } from "#frontend/tools/locate/ElementLocateManager.ts";
import type { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import type { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
import type { ViewManager } from "#frontend/viewport/ViewManager.ts";

/** What extensions get of the page's app. */
export interface ExtensionHost {
  readonly toolAdmin: ToolAdmin;
  readonly notifications: NotificationManager;
  readonly viewManager: ViewManager;
  readonly locateManager: ElementLocateManager;
  readonly ferrix: Ferrix;
  readonly renderSystem: RenderSystem;
}

/** Returns these services and nothing else of an app. */
export function createExtensionHost(app: ExtensionHost): ExtensionHost {
  const { toolAdmin, notifications, viewManager, locateManager, ferrix, renderSystem } = app;
  // Picked by name, because the running app passed in also carries `getAccessToken` and more,
  // which the type would only hide.
  return { toolAdmin, notifications, viewManager, locateManager, ferrix, renderSystem };
}
