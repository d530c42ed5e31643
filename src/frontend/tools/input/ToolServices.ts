/*
 * Keeps the services of the running app in one module variable and hands them out through getters
 * that look them up at each access. `set` has to run before a tool reads a service: until then,
 * and again after `set(undefined)`, the getters throw, except `isRunning`. The imports are types
 * only and are gone at run time, so classes such as `Ferrix` can import this module without a
 * cycle.
 */
import type { NotificationManager } from "#frontend/services/NotificationManager.ts";
import type { ElementLocateManager } from "#frontend/tools/locate/ElementLocateManager.ts";
import type { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import type { TentativePoint } from "#frontend/tools/locate/TentativePoint.ts";
import type { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
import type { ToolRegistry } from "#frontend/tools/ToolRegistry.ts";
import type { Trivec } from "#frontend/tools/trivec/Trivec.ts";
import type { Localization } from "#localization/Localization.ts";

interface Services {
  readonly toolAdmin: ToolAdmin;
  readonly tools: ToolRegistry;
  readonly locateManager: ElementLocateManager;
  readonly ferrix: Ferrix;
  readonly tentativePoint: TentativePoint;
  readonly notifications: NotificationManager;
  readonly localization: Localization;
  /** Where the page's images are served from. */
  readonly publicPath: string;
  readonly trivec: Trivec;
}

let services: Services | undefined;

/** What a running app has one of, for tools, which `VarnixApp` is built on. `startTools` sets it. */
export const ToolServices = {
  get isRunning(): boolean {
    return services !== undefined;
  },

  get toolAdmin(): ToolAdmin {
    return expectServices().toolAdmin;
  },

  get tools(): ToolRegistry {
    return expectServices().tools;
  },

  get locateManager(): ElementLocateManager {
    return expectServices().locateManager;
  },

  get ferrix(): Ferrix {
    return expectServices().ferrix;
  },

  get tentativePoint(): TentativePoint {
    return expectServices().tentativePoint;
  },

  get notifications(): NotificationManager {
    return expectServices().notifications;
  },

  get localization(): Localization {
    return expectServices().localization;
  },

  get publicPath(): string {
    return expectServices().publicPath;
  },

  get trivec(): Trivec {
    return expectServices().trivec;
  },

  /** `undefined` ends them. */
  set(running: Services | undefined): void {
    // Replaces the whole set at once, so the getters can't mix services of two runs. Code that has
    // destructured a service earlier keeps the old one.
    services = running;
  },
};

function expectServices(): Services {
  if (services) return services;
  throw new Error("The app has no tools yet: start it first");
}
