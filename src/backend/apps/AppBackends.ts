import { AsyncLocalStorage } from "node:async_hooks";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { pageConnection } from "#backend/state/pageConnection.ts";
import { appFiles, getAppChannel, lumaroAppPath } from "#common/host/appFiles.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { SessionApp } from "#common/host/SessionApp.ts";
import { createIpcDispatcher } from "#common/ipc/createIpcDispatcher.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";

interface ActiveApp {
  readonly id: string;
  deactivate?: () => unknown;
  /** For its page, once the app has set it. */
  frontendInitData?: object;
  /** What it has put into the host, to be taken back. */
  readonly removers: Set<() => void>;
}

/** How long apps may take to end before the host ends without them. */
const maxEndMs = 1000;

/** The app whose code runs, also after whatever that code waits for. */
const currentApp = new AsyncLocalStorage<ActiveApp>();

/** Runs the backend parts of apps in this process. What one of them throws harms only that app. */
export class AppBackends {
  private readonly apps: ReadonlyMap<string, SessionApp>;
  private readonly active = new Map<string, ActiveApp>();

  constructor(apps: readonly SessionApp[] = []) {
    this.apps = new Map(apps.map((app) => [app.id, app]));
  }

  /** Does nothing for an app that is active, or has no backend part. Rejects when the app fails to start. */
  async activate(appId: string): Promise<void> {
    const app = this.apps.get(appId);
    if (!app) throw new Error(`App "${appId}" not found.`);
    const bundle = join(app.folder, appFiles.backendBundle);
    if (this.active.has(appId) || !existsSync(bundle)) return;
    const active: ActiveApp = { id: appId, removers: new Set() };
    this.active.set(appId, active);
    try {
      await currentApp.run(active, async () => {
        const { activateBackend, deactivateBackend } = await import(getModuleAddress(appId, bundle));
        if (typeof activateBackend !== "function")
          throw new Error(`App backend bundle '${bundle}' does not export a 'activateBackend' function`);
        if (typeof deactivateBackend === "function") active.deactivate = deactivateBackend;
        await activateBackend();
      });
    } catch (error) {
      this.remove(active);
      throw error;
    }
  }

  /** Takes back all that the app has put into the host, even if it fails to end in order. */
  async deactivate(appId: string): Promise<void> {
    const active = this.active.get(appId);
    if (!active) return;
    try {
      await currentApp.run(active, async () => active.deactivate?.());
    } finally {
      this.remove(active);
    }
  }

  /** Doesn't wait long for an app that never ends: models are still to be closed. */
  async deactivateAll(): Promise<void> {
    const ending = Array.from(this.active.keys(), (appId) =>
      this.deactivate(appId).catch((error: unknown) => {
        const details = { appId, error: CorvaneError.getErrorMessage(error) };
        Logger.logError(LogCategory.Backend, "An app failed to end", details);
      }),
    );
    await Promise.race([Promise.all(ending), setTimeout(maxEndMs, undefined, { ref: false })]);
  }

  getFrontendInitData(appId: string): object | undefined {
    return this.active.get(appId)?.frontendInitData;
  }

  private remove(active: ActiveApp): void {
    for (const remove of active.removers) remove();
    if (this.active.get(active.id) === active) this.active.delete(active.id);
  }
}

/** The ending stands in the stacks of the app's errors, so that `nameFailedApp` can tell whose they are. */
function getModuleAddress(appId: string, bundle: string): string {
  return `${pathToFileURL(bundle).href}#${lumaroAppPath}/${encodeURIComponent(appId)}/`;
}

/** What the host offers the backend parts of apps. */
export const host = {
  /**
   * Lets the app's page call these methods by their names, on a channel that no other app uses: best the app's id. Returns
   * the function that takes them back, which also happens when the app ends.
   */
  handle(channel: string, methods: object): () => void {
    const app = getCurrentApp();
    const name = getAppChannel(channel);
    if (channels.has(name)) throw new Error(`The channel "${channel}" is taken by the app "${channels.get(name)}"`);
    channels.set(name, app.id);
    const dispatch = createIpcDispatcher(methods, channel, () => !pageConnection.noStack);
    const removeHandler = pageConnection.handle(name, (_event, methodName, ...args) =>
      currentApp.run(app, () => dispatch(methodName, ...args)),
    );
    const remove = () => {
      if (!app.removers.delete(remove)) return;
      removeHandler();
      channels.delete(name);
    };
    app.removers.add(remove);
    return remove;
  },

  /** Gives the app's page what it waits for with `getFrontendInitData`. Call it in `activateBackend`. */
  finalizeFrontendInitData(frontendInitData: object): void {
    getCurrentApp().frontendInitData = frontendInitData;
  },
};

/**
 * Calls `remove` when the app ends whose code is running now; without such an app, does nothing. Returns a function that
 * cancels this.
 */
export function removeWithApp(remove: () => void): () => void {
  const removers = currentApp.getStore()?.removers;
  removers?.add(remove);
  return () => removers?.delete(remove);
}

/** The channels of all apps, with the ids of their apps. */
const channels = new Map<string, string>();

function getCurrentApp(): ActiveApp {
  const app = currentApp.getStore();
  if (app) return app;
  throw new Error("Only an app's own code may call this: what it does in activateBackend, and after that");
}
