import type { Localization } from "#localization/Localization.ts";
import type { FormatsProvider } from "#quantity/format/FormatsProvider.ts";
import type { MapLayerFormatRegistry } from "./maps/imagery/MapLayerFormatRegistry.ts";
import type { QuantityFormatter } from "./quantity/QuantityFormatter.ts";
import type { RenderSystem } from "./render/RenderSystem.ts";
import type { NotificationManager } from "./services/NotificationManager.ts";
import type { TileAdmin } from "./tiles/TileAdmin.ts";
import type { ViewManager } from "./viewport/ViewManager.ts";

export type { ViewState } from "./view/ViewState.ts";

interface Services {
  renderSystem: RenderSystem;
  tileAdmin: TileAdmin;
  viewManager: ViewManager;
  localization: Localization;
  quantityFormatter: QuantityFormatter;
  formatsProvider: FormatsProvider;
  notifications: NotificationManager;
  mapLayerFormatRegistry: MapLayerFormatRegistry;
  publicPath: string;
  applicationVersion: string;
  eventLoop: {
    /** Begins to run a pass for each frame that is asked for. */
    start(): void;
    requestFrame(): void;
    /** Runs a pass that was asked for without waiting for the frame. */
    runNow(): void;
  };
}

let services: Partial<Services> = {};

/**
 * What a running app has one of, for code that `VarnixApp` itself is built on and so can't import it.
 * `VarnixApp` sets each service when it starts and clears all of them when it shuts down.
 */
export const AppServices = {
  get hasRenderSystem(): boolean {
    return services.renderSystem !== undefined;
  },

  get renderSystem(): RenderSystem {
    return expectService("renderSystem");
  },

  get tileAdmin(): TileAdmin {
    return expectService("tileAdmin");
  },

  get viewManager(): ViewManager {
    return expectService("viewManager");
  },

  get localization(): Localization {
    return expectService("localization");
  },

  get quantityFormatter(): QuantityFormatter {
    return expectService("quantityFormatter");
  },

  get hasFormatsProvider(): boolean {
    return services.formatsProvider !== undefined;
  },

  /** The formats of kinds of quantity. */
  get formatsProvider(): FormatsProvider {
    return expectService("formatsProvider");
  },

  get notifications(): NotificationManager {
    return expectService("notifications");
  },

  /** The formats of map layers. */
  get mapLayerFormatRegistry(): MapLayerFormatRegistry {
    return expectService("mapLayerFormatRegistry");
  },

  /** Where the page's images are served from. Ends in "/" unless it is empty. */
  get publicPath(): string {
    return services.publicPath ?? "";
  },

  /** Empty unless the app has said it. */
  get applicationVersion(): string {
    return services.applicationVersion ?? "";
  },

  /** Requests the app's next pass, in which views draw what has changed. An app without a loop draws nothing. */
  requestNextAnimation(): void {
    services.eventLoop?.requestFrame();
  },

  /** Runs that pass at once. The graphics card begins to draw up to a frame sooner. */
  runNextAnimation(): void {
    services.eventLoop?.runNow();
  },

  startEventLoop(): void {
    expectService("eventLoop").start();
  },

  /** Sets the services given; the others stay. */
  set(changes: Partial<Services>): void {
    services = { ...services, ...changes };
  },

  clear(): void {
    services = {};
  },
};

function expectService<K extends keyof Services>(name: K): Services[K] {
  const service = services[name];
  if (!service) throw new Error(`The app has no ${name} yet: start it first`);
  return service;
}
