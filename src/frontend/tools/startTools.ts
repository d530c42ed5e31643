/*
 * Puts together the services that tools need, registers the built-in tools, and takes it all down
 * again. An app may hand in its own services; the rest are created with their defaults. The
 * resulting set is both returned to the caller and published through `ToolServices`, so the two
 * see the same instances. `stopTools` expects the object that `startTools` returned.
 */
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import type { Localization } from "#quantity/localization/Localization.ts";
import { CoreTools } from "./input/CoreTools.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { ElementLocateManager } from "./locate/ElementLocateManager.ts";
import { Ferrix } from "./locate/Ferrix.ts";
import { TentativePoint } from "./locate/TentativePoint.ts";
import { MeasureDistanceTool } from "./measure/MeasureDistanceTool.ts";
import { IdleTool } from "./navigate/IdleTool.ts";
import {
  FitViewTool,
  StandardViewTool,
  ViewRedoTool,
  ViewToggleCameraTool,
  ViewUndoTool,
} from "./navigate/immediateViewTools.ts";
import { SetupCameraTool } from "./navigate/SetupCameraTool.ts";
import { SetupWalkCameraTool } from "./navigate/SetupWalkCameraTool.ts";
import {
  FlyViewTool,
  LookAndMoveViewTool,
  LookViewTool,
  PanViewTool,
  RotateViewTool,
  ScrollViewTool,
  WalkViewTool,
  ZoomViewTool,
} from "./navigate/viewTools.ts";
import { WindowAreaTool } from "./navigate/WindowAreaTool.ts";
import { SelectTool } from "./SelectTool.ts";
import { ToolAdmin } from "./ToolAdmin.ts";
import { ToolRegistry } from "./ToolRegistry.ts";
import { Trivec } from "./trivec/Trivec.ts";
import { TrivecRotateAxesTool } from "./trivec/TrivecRotateAxesTool.ts";

/** The services of tools that an app may replace by its own. */
export interface ToolOptions {
  readonly toolAdmin?: ToolAdmin;
  readonly notifications?: NotificationManager;
  readonly locateManager?: ElementLocateManager;
  readonly ferrix?: Ferrix;
  readonly tentativePoint?: TentativePoint;
  readonly trivec?: Trivec;
}

/**
 * The same services as in the options, but none may be missing. The registry is added here and not
 * in the options, so an app can't replace it.
 */
export type RunningTools = Readonly<Required<ToolOptions>> & { readonly tools: ToolRegistry };

/**
 * A built-in tool has to be in this list to be registered at startup; exporting its class isn't
 * enough.
 */
const coreTools = [
  IdleTool,
  SelectTool,
  PanViewTool,
  RotateViewTool,
  LookViewTool,
  ScrollViewTool,
  ZoomViewTool,
  WalkViewTool,
  FlyViewTool,
  LookAndMoveViewTool,
  SetupCameraTool,
  SetupWalkCameraTool,
  WindowAreaTool,
  FitViewTool,
  StandardViewTool,
  ViewToggleCameraTool,
  ViewUndoTool,
  ViewRedoTool,
  TrivecRotateAxesTool,
  MeasureDistanceTool,
];

/** Starts what a running app needs for tools. Call `toolAdmin.onInitialized` once the other services run. */
export function startTools(options: ToolOptions, localization: Localization, publicPath: string): RunningTools {
  // With `??` a default is constructed only when the app gave none, so a replaced service never
  // exists twice.
  const running: RunningTools = {
    toolAdmin: options.toolAdmin ?? new ToolAdmin(),
    notifications: options.notifications ?? new NotificationManager(localization),
    locateManager: options.locateManager ?? new ElementLocateManager(),
    ferrix: options.ferrix ?? new Ferrix(),
    tentativePoint: options.tentativePoint ?? new TentativePoint(),
    trivec: options.trivec ?? new Trivec(),
    tools: new ToolRegistry(),
  };
  ToolServices.set({ ...running, localization, publicPath });
  // Not awaited, so this function returns before the texts have arrived. If they fail to load,
  // that is logged and the tools are registered nonetheless.
  localization
    .registerNamespace(CoreTools.namespace)
    .catch((error: unknown) => Logger.logError(FrontendLoggerCategory.Package, error));
  // The namespace is passed along because the registry refuses a tool that has none.
  for (const toolClass of coreTools) running.tools.register(toolClass, CoreTools.namespace);
  return running;
}

/**
 * The services are cleared last, so that they can still be reached while the admin and the
 * registry shut down.
 */
export function stopTools({ toolAdmin, tools }: RunningTools): void {
  toolAdmin.onShutDown();
  tools.shutdown();
  ToolServices.set(undefined);
}
