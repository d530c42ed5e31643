import type { CoordinateSystemDefinition } from "#common/geo/CoordinateSystemDefinition.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Guid } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import {
  clearEntityClasses,
  type EntityStateClass,
  lookupEntityClass,
  registerEntityState,
} from "#frontend/connection/entityClasses.ts";
import { followGeometry } from "#frontend/connection/followGeometry.ts";
import { modelStateClasses } from "#frontend/connection/ModelState.ts";
import { type ElevationProvider, type GeoidProvider, heightProviders } from "#frontend/connection/ProjectHeights.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { MapLayerFormatRegistry, type MapLayerOptions } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import type { RealityDataAccess } from "#frontend/maps/reality/RealityDataAccess.ts";
import type { RealityDataSourceProviderRegistry } from "#frontend/maps/reality/RealityDataSourceProviderRegistry.ts";
import type { TerrainProviderRegistry } from "#frontend/maps/terrain/TerrainProviderRegistry.ts";
import { terrainServices } from "#frontend/maps/terrain/terrainServices.ts";
import type { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { RenderSystem, type RenderSystemOptions } from "#frontend/render/RenderSystem.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { NativeApp } from "#frontend/services/NativeApp.ts";
import type { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { makeHTMLElement, makeLogoCard, makeModalDiv } from "#frontend/services/pageElements.ts";
import { UiAdmin } from "#frontend/services/UiAdmin.ts";
import { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
import { SheetViewState } from "#frontend/sheets/SheetViewState.ts";
import { TileAdmin, type TileAdminOptions } from "#frontend/tiles/TileAdmin.ts";
import { startVxtlWorkers } from "#frontend/tiles/vxtl/VxtlDecoder.ts";
import type { ElementLocateManager } from "#frontend/tools/locate/ElementLocateManager.ts";
import type { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import type { TentativePoint } from "#frontend/tools/locate/TentativePoint.ts";
import type { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
import type { ToolRegistry } from "#frontend/tools/ToolRegistry.ts";
import type { Trivec } from "#frontend/tools/trivec/Trivec.ts";
import { OrthographicViewState } from "#frontend/view/OrthographicViewState.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { aboutBoxCards, makeVarnixJsLogoCard } from "#frontend/viewport/aboutBox.ts";
import { ViewManager } from "#frontend/viewport/ViewManager.ts";
import {
  queryRenderCompatibility,
  type WebGLRenderCompatibilityInfo,
} from "#frontend/webgl/queryRenderCompatibility.ts";
import { System } from "#frontend/webgl/System.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import type { Localization } from "#localization/Localization.ts";
import type { FormatsProvider, UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { Separators } from "#quantity/format/Separators.ts";
import { EventLoop } from "./EventLoop.ts";
import { ExtensionAdmin } from "./ExtensionAdmin.ts";
import { createExtensionHost } from "./ExtensionHost.ts";
import { type RequestContextSource, type SecurityOptions, setRpcRequestContext } from "./requestContext.ts";
import type * as StartParts from "./startParts.ts";
import type { RunningQuantities } from "./startQuantities.ts";
import type { RunningTools, ToolOptions } from "./startTools.ts";

/** Gets the access token of the signed-in user. */
export interface AuthorizationClient {
  /** Resolves to an empty text when no user is signed in. */
  getAccessToken(): Promise<string>;
}

export interface VarnixAppOptions extends ToolOptions {
  /** Another render system than WebGL, or options for that one. */
  readonly renderSys?: RenderSystem | RenderSystemOptions;
  /** Draws nothing, and does without WebGL. */
  readonly noRender?: boolean;
  readonly uiAdmin?: UiAdmin;
  readonly tileAdmin?: TileAdminOptions;
  readonly localization?: Localization;
  /** In which people read and enter quantities; "imperial" unless given. */
  readonly unitSystem?: UnitSystemKey;
  /** The separators of the user's language. They count where people have chosen none. */
  readonly localSeparators?: Separators;
  readonly authorizationClient?: AuthorizationClient;
  /** The client of the hub that shares models. The app only keeps it, for what needs it. */
  readonly hubAccess?: object;
  readonly mapLayerOptions?: MapLayerOptions;
  /** Asks the service that keeps reality data of projects. */
  readonly realityDataAccess?: RealityDataAccess;
  /** Where the assets of the Orrery service are. */
  readonly orreryUrl?: string;
  /**
   * Finds a coordinate system by its code in the EPSG registry, or one of longitude and latitude by its name, for point
   * clouds that don't describe theirs. The place is where it will be used, in degrees; the middle of its area without one.
   */
  readonly findCoordinateSystem?: (
    system: number | string,
    place?: XAndY,
  ) => Promise<CoordinateSystemDefinition | undefined>;
  /** Where the page's images and scripts are served from. */
  readonly publicPath?: string;
  readonly applicationId?: string;
  readonly applicationVersion?: string;
  readonly sessionId?: string;
  readonly security?: SecurityOptions;
}

/** What a running app has, from `startup` to `shutdown`. */
interface RunningApp extends RequestContextSource, RunningTools, RunningQuantities {
  readonly viewManager: ViewManager;
  readonly tileAdmin: TileAdmin;
  readonly renderSystem: RenderSystem;
  /** Why views draw nothing. */
  readonly renderSystemFailure?: string;
  readonly localization: Localization;
  readonly publicPath: string;
  readonly eventLoop: EventLoop;
  readonly uiAdmin: UiAdmin;
  readonly mapLayerFormatRegistry: MapLayerFormatRegistry;
  readonly realityDataSourceProviders: RealityDataSourceProviderRegistry;
  readonly realityDataAccess?: RealityDataAccess;
  readonly authorizationClient?: AuthorizationClient;
  readonly hubAccess?: object;
  readonly parts: typeof StartParts;
}

// Pages fetch and compile it before the app starts. If that fails, `startup` says so.
if (typeof document !== "undefined") queueMicrotask(() => import("./startParts.ts").catch(() => {}));

/** How long after the start formats of quantities are made, in milliseconds. */
const formatsDelay = 500;
/** The most that this takes while views are loading. */
const longestFormatsDelay = 2000;

let running: RunningApp | undefined;
let isStarting = false;
let stopFollowingModels = () => {};

function expectRunning(): RunningApp {
  if (running) return running;
  throw new Error("The app isn't running: call VarnixApp.startup first");
}

/**
 * The page's app: what there is one of, for apps and screens. What it is built on reads `AppServices` instead.
 *
 *     await VarnixApp.startup();
 *     const viewport = ScreenViewport.create(element, await model.views.load(viewId));
 *     VarnixApp.viewManager.addViewport(viewport);
 */
export const VarnixApp = {
  onAfterStartup: new QoEvent(),
  onBeforeShutdown: new QoEvent(),

  /** Whether the app is between `startup` and `shutdown`. */
  get initialized(): boolean {
    return running !== undefined;
  },

  /** Starts everything. Where WebGL can't be had, views draw nothing and `renderSystemFailure` says why. */
  async startup(options: VarnixAppOptions = {}): Promise<void> {
    if (running || isStarting) throw new Error("The app is running already");
    isStarting = true;
    // Tools and maps come while the render system starts.
    const loading = import("./startParts.ts");
    const { promise: hasStarted, resolve: tellStarted } = Promise.withResolvers<void>();
    const render = startRenderSystem(options, hasStarted);
    const { renderSystem } = render;
    let parts: typeof StartParts;
    try {
      parts = await loading;
    } catch (error) {
      renderSystem.dispose();
      throw error;
    } finally {
      isStarting = false;
    }
    renderSystem.setGraphicBuilder(parts.GraphicAssembler);
    const tileAdmin = new TileAdmin(options.tileAdmin);
    // Software draws from the memory that everything else needs too.
    if (renderSystem.isSoftware && options.tileAdmin?.gpuMemoryLimit === undefined)
      tileAdmin.gpuMemoryLimit = TileAdmin.mobileGpuMemoryLimits.default;
    const viewManager = new ViewManager();
    const runPass = () => {
      viewManager.renderLoop();
      tileAdmin.process();
    };
    const eventLoop = new EventLoop(runPass, {
      onFailure: (error) => void parts.ToolAdmin.exceptionHandler(error),
      getOtherWindows: () => Array.from(viewManager, ({ vpDiv }) => vpDiv.ownerDocument.defaultView ?? window),
    });
    // Frees unused memory even when nothing moves.
    eventLoop.animationInterval = QoDuration.fromSeconds(1);
    const { publicPath = "", authorizationClient, hubAccess, uiAdmin = new UiAdmin() } = options;
    const { quantityFormatter, formatsProvider } = parts.startQuantities(options.unitSystem, options.localSeparators);
    const mapLayerFormatRegistry = new MapLayerFormatRegistry(options.mapLayerOptions);
    parts.registerImageryFormats(mapLayerFormatRegistry);
    const { realityDataAccess, orreryUrl, findCoordinateSystem } = options;
    const getAccessToken = async () => (await authorizationClient?.getAccessToken()) ?? "";
    const localization = options.localization ?? new EmptyLocalization();
    const publicUrl = publicPath === "" || publicPath.endsWith("/") ? publicPath : `${publicPath}/`;
    running = {
      ...render,
      ...parts.startTools(options, localization, publicUrl),
      viewManager,
      tileAdmin,
      eventLoop,
      quantityFormatter,
      formatsProvider,
      uiAdmin,
      mapLayerFormatRegistry,
      realityDataSourceProviders: parts.startRealityModels({
        access: realityDataAccess,
        getAccessToken,
        orreryUrl,
        findCoordinateSystem,
      }),
      realityDataAccess,
      authorizationClient,
      hubAccess,
      localization,
      publicPath: publicUrl,
      applicationId: options.applicationId ?? "",
      applicationVersion: options.applicationVersion ?? "",
      sessionId: options.sessionId ?? Guid.createValue(),
      security: options.security,
      getAccessToken,
      parts,
    };
    AppServices.set({
      renderSystem,
      tileAdmin,
      viewManager,
      eventLoop,
      localization,
      quantityFormatter,
      formatsProvider,
      notifications: running.notifications,
      mapLayerFormatRegistry,
      publicPath: publicUrl,
      applicationVersion: running.applicationVersion,
    });
    localization
      .registerNamespace("VarnixJs")
      .catch((error: unknown) => Logger.logError(FrontendLoggerCategory.Package, error));
    if (IpcApp.isValid) NativeApp.startup();
    setRpcRequestContext(running);
    for (const entityClass of [...modelStateClasses, ...viewStateClasses])
      registerEntityState(entityClass.classFullName, entityClass);
    parts.startMaps();
    stopFollowingModels = followModels(viewManager, renderSystem);
    viewManager.onInitialized();
    for (const decorator of [running.ferrix, running.tentativePoint, running.trivec, running.toolAdmin])
      viewManager.addDecorator(decorator);
    const { toolAdmin } = running;
    toolAdmin.showKeyinPalette ??= () => uiAdmin.showKeyinPalette();
    toolAdmin.onInitialized();
    // Tools hold values in the units of before.
    quantityFormatter.onToolRestartWanted.addListener(
      () => void toolAdmin.startDefaultTool().catch(UnexpectedErrors.handle),
    );
    prepareFormats(quantityFormatter, viewManager).catch((error: unknown) =>
      Logger.logError(FrontendLoggerCategory.Package, error),
    );
    VarnixApp.onAfterStartup.raiseEvent();
    tellStarted();
  },

  /** Ends everything, before the page goes away. A second call does nothing. */
  async shutdown(): Promise<void> {
    if (!running) return;
    VarnixApp.onBeforeShutdown.raiseEvent();
    VarnixApp.onBeforeShutdown.clear();
    stopFollowingModels();
    const { eventLoop, viewManager, tileAdmin, renderSystem, quantityFormatter, parts } = running;
    eventLoop.stop();
    parts.stopTools(running);
    viewManager.onShutDown();
    tileAdmin.onShutDown();
    renderSystem.dispose();
    quantityFormatter.dispose();
    parts.stopMaps();
    NativeApp.shutdown();
    clearEntityClasses();
    AppServices.clear();
    running = undefined;
    VarnixApp.onAfterStartup.clear();
  },

  get renderSystem(): RenderSystem {
    return expectRunning().renderSystem;
  },

  get hasRenderSystem(): boolean {
    return running !== undefined;
  },

  /** Why views draw nothing; `undefined` when they draw. */
  get renderSystemFailure(): string | undefined {
    return expectRunning().renderSystemFailure;
  },

  /** Says how well this machine can draw, with what is missing. Works without a running app, too. */
  queryRenderCompatibility(): WebGLRenderCompatibilityInfo {
    return queryRenderCompatibility(running?.renderSystem.options);
  },

  get viewManager(): ViewManager {
    return expectRunning().viewManager;
  },

  get tileAdmin(): TileAdmin {
    return expectRunning().tileAdmin;
  },

  get toolAdmin(): ToolAdmin {
    return expectRunning().toolAdmin;
  },

  /** The classes of tools, by their ids. */
  get tools(): ToolRegistry {
    return expectRunning().tools;
  },

  get locateManager(): ElementLocateManager {
    return expectRunning().locateManager;
  },

  /** Snaps to what lies under the cursor. */
  get ferrix(): Ferrix {
    return expectRunning().ferrix;
  },

  get tentativePoint(): TentativePoint {
    return expectRunning().tentativePoint;
  },

  /** Helps people to place exact points. */
  get trivec(): Trivec {
    return expectRunning().trivec;
  },

  get notifications(): NotificationManager {
    return expectRunning().notifications;
  },

  get localization(): Localization {
    return expectRunning().localization;
  },

  /** Writes and reads quantities in the unit system that people have chosen. */
  get quantityFormatter(): QuantityFormatter {
    return expectRunning().quantityFormatter;
  },

  /** The formats of kinds of quantity. Assigning another provider changes all texts. */
  get formatsProvider(): FormatsProvider {
    return expectRunning().formatsProvider;
  },

  set formatsProvider(provider: FormatsProvider) {
    expectRunning().formatsProvider.formatsProvider = provider;
  },

  /** Ends in "/" unless it is empty. */
  get publicPath(): string {
    return expectRunning().publicPath;
  },

  get applicationId(): string {
    return expectRunning().applicationId;
  },

  get applicationVersion(): string {
    return expectRunning().applicationVersion;
  },

  get sessionId(): string {
    return expectRunning().sessionId;
  },

  get securityOptions(): SecurityOptions | undefined {
    return expectRunning().security;
  },

  get authorizationClient(): AuthorizationClient | undefined {
    return expectRunning().authorizationClient;
  },

  get hubAccess(): object | undefined {
    return expectRunning().hubAccess;
  },

  /** The formats of map layers, and who may get their credentials. */
  get mapLayerFormatRegistry(): MapLayerFormatRegistry {
    return expectRunning().mapLayerFormatRegistry;
  },

  /** Where the shape of the ground comes from, by the names that display styles have for it. */
  get terrainProviderRegistry(): TerrainProviderRegistry {
    return terrainServices.providers;
  },

  /** The kinds of reality data that views can show. */
  get realityDataSourceProviders(): RealityDataSourceProviderRegistry {
    return expectRunning().realityDataSourceProviders;
  },

  get realityDataAccess(): RealityDataAccess | undefined {
    return expectRunning().realityDataAccess;
  },

  /** What tools may ask of the user interface. */
  get uiAdmin(): UiAdmin {
    return expectRunning().uiAdmin;
  },

  /** Gives heights of the ground; without one it counts as flat. `shutdown` drops it. */
  get elevationProvider(): ElevationProvider | undefined {
    return heightProviders.elevation;
  },

  set elevationProvider(provider: ElevationProvider | undefined) {
    heightProviders.elevation = provider;
  },

  /** Gives heights of the sea; without one it lies on the ellipsoid. `shutdown` drops it. */
  get geoidProvider(): GeoidProvider | undefined {
    return heightProviders.geoid;
  },

  set geoidProvider(provider: GeoidProvider | undefined) {
    heightProviders.geoid = provider;
  },

  /** Resolves to an empty text when no user is signed in. */
  getAccessToken(): Promise<string> {
    return expectRunning().getAccessToken();
  },

  // The event loop

  startEventLoop(): void {
    expectRunning().eventLoop.start();
  },

  /** Requests the next pass, in which views, tools and tiles do their work. */
  requestNextAnimation(): void {
    running?.eventLoop.requestFrame();
  },

  /** How often they do so without a request; `undefined` for never. */
  get animationInterval(): QoDuration | undefined {
    return expectRunning().eventLoop.animationInterval;
  },

  set animationInterval(interval: QoDuration | undefined) {
    expectRunning().eventLoop.animationInterval = interval;
  },

  // Classes of elements and models

  /** Registers the class whose instances represent the entities of an Ento class, "Schema:Class". */
  registerEntityState(classFullName: string, entityClass: EntityStateClass): void {
    registerEntityState(classFullName, entityClass);
  },

  lookupEntityClass(classFullName: string): EntityStateClass | undefined {
    return lookupEntityClass(classFullName);
  },

  /** Returns the text for people of a status number. */
  translateStatus(status: unknown): string {
    const key = findStatusKey(status);
    // "AlreadyOpen" serves where no text is given.
    const words = key.val.replace(/(?<=[a-z])(?=[A-Z])/g, " ");
    const options = { ...key, defaultValue: words };
    return VarnixApp.localization.getLocalizedString(`VarnixJs:${key.scope}.${key.val}`, options);
  },

  // The page

  makeHTMLElement,
  makeModalDiv,
  makeLogoCard,
  makeVarnixJsLogoCard,

  /** The first card in the about box of each viewport. */
  get applicationLogoCard(): (() => HTMLTableRowElement) | undefined {
    return aboutBoxCards.applicationLogoCard;
  },

  set applicationLogoCard(makeCard: (() => HTMLTableRowElement) | undefined) {
    aboutBoxCards.applicationLogoCard = makeCard;
  },

  /** The last card there. */
  get applicationLogoCardFooter(): (() => HTMLTableRowElement) | undefined {
    return aboutBoxCards.applicationLogoCardFooter;
  },

  set applicationLogoCardFooter(makeCard: (() => HTMLTableRowElement) | undefined) {
    aboutBoxCards.applicationLogoCardFooter = makeCard;
  },

  extensionAdmin: new ExtensionAdmin(() => createExtensionHost(expectRunning())),
};

/** Makes the formats of quantities once views have loaded what they show. Code that needs formats awaits `whenInitialized`. */
async function prepareFormats(quantityFormatter: QuantityFormatter, viewManager: ViewManager): Promise<void> {
  const end = performance.now() + longestFormatsDelay;
  do await QoDuration.wait(formatsDelay);
  while (viewManager.isLoading && performance.now() < end);
  if (running?.quantityFormatter === quantityFormatter) await quantityFormatter.onInitialized();
}

const viewStateClasses = [SpatialViewState, OrthographicViewState, DrawingViewState, SheetViewState];

function startRenderSystem(
  { renderSys, noRender }: VarnixAppOptions,
  hasStarted: Promise<void>,
): Pick<RunningApp, "renderSystem" | "renderSystemFailure"> {
  if (renderSys instanceof RenderSystem) return { renderSystem: renderSys };
  if (noRender) return { renderSystem: new NullRenderSystem(renderSys) };
  try {
    const renderSystem = System.create(renderSys);
    void renderSystem.prepare(hasStarted).catch(UnexpectedErrors.handle);
    return { renderSystem };
  } catch (error) {
    Logger.logError(FrontendLoggerCategory.Package, error);
    const renderSystemFailure = error instanceof Error ? error.message : String(error);
    return { renderSystem: new NullRenderSystem(), renderSystemFailure };
  }
}

/** Does what views need when models are opened, changed and closed. Returns a function that ends it. */
function followModels(viewManager: ViewManager, renderSystem: RenderSystem): () => void {
  const stops = [
    // The first tiles come soon after.
    VarnixConnection.onBeforeOpen.addListener(() => startVxtlWorkers(1)),
    VarnixConnection.onOpen.addListener((varnix) => {
      followGeometry(varnix, (changes) => {
        // Also trees that no view shows at the moment, such as those with edges.
        for (const { id } of changes) varnix.tiles.reloadModel(id);
        viewManager.invalidateViewportScenes();
      });
    }),
    VarnixConnection.onClose.addListener((varnix) => renderSystem.disposeTexturesOf(varnix)),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

interface StatusKey {
  readonly scope: string;
  readonly val: string;
  readonly status?: string;
  readonly [name: string]: unknown;
}

function findStatusKey(status: unknown): StatusKey {
  if (typeof status !== "number") return { scope: "Errors", val: "IllegalValue" };
  for (const [scope, members] of Object.entries({ CorvaneStatus, VarnixStatus, DbResult })) {
    const val = Object.entries(members).find(([, value]) => value === status)?.[0];
    if (val !== undefined) return { scope, val };
  }
  return { scope: "Errors", val: "Status", status: String(status) };
}
