/*
 * Builds the services that tools share, publishes them through `ToolServices` and registers the
 * built-in tool classes. `startTools` takes each service from the options or makes a default, adds
 * a new registry, and fills that from two lists, each under the namespace that holds its texts. It
 * returns before those texts have loaded. The caller keeps the result, calls
 * `toolAdmin.onInitialized` later and in the end passes the result to `stopTools`, which shuts
 * down the admin and the registry before it clears `ToolServices`.
 */
import { Logger } from "#core/logging/Logger.ts";
import { ViewClipByElementTool } from "#frontend/clip/ViewClipByElementTool.ts";
import { ViewClipByPlaneTool } from "#frontend/clip/ViewClipByPlaneTool.ts";
import { ViewClipByRangeTool } from "#frontend/clip/ViewClipByRangeTool.ts";
import { ViewClipByShapeTool } from "#frontend/clip/ViewClipByShapeTool.ts";
import { ViewClipClearTool } from "#frontend/clip/ViewClipClearTool.ts";
import { editorNamespace } from "#frontend/geolocation/editorTexts.ts";
import { ProjectGeolocationNorthTool } from "#frontend/geolocation/ProjectGeolocationNorthTool.ts";
import { ProjectGeolocationPointTool } from "#frontend/geolocation/ProjectGeolocationPointTool.ts";
import { ProjectLocationTool } from "#frontend/geolocation/ProjectLocationTool.ts";
import { UndoAllTool } from "#frontend/geolocation/UndoAllTool.ts";
import { ClearMeasurementsTool } from "#frontend/measure/ClearMeasurementsTool.ts";
import { MeasureAreaByPointsTool } from "#frontend/measure/MeasureAreaByPointsTool.ts";
import { MeasureDistanceTool } from "#frontend/measure/MeasureDistanceTool.ts";
import { MeasureAreaTool, MeasureLengthTool, MeasureVolumeTool } from "#frontend/measure/MeasureElementTool.ts";
import { MeasureLocationTool } from "#frontend/measure/MeasureLocationTool.ts";
import { SelectionTool } from "#frontend/select/SelectionTool.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { ElementLocateManager } from "#frontend/tools/locate/ElementLocateManager.ts";
import { Ferrix } from "#frontend/tools/locate/Ferrix.ts";
import { TentativePoint } from "#frontend/tools/locate/TentativePoint.ts";
import { IdleTool } from "#frontend/tools/navigate/IdleTool.ts";
import {
  FitViewTool,
  StandardViewTool,
  ViewRedoTool,
  ViewToggleCameraTool,
  ViewUndoTool,
  ZoomToSelectedTool,
} from "#frontend/tools/navigate/immediateViewTools.ts";
import { SetupCameraTool } from "#frontend/tools/navigate/SetupCameraTool.ts";
import { SetupWalkCameraTool } from "#frontend/tools/navigate/SetupWalkCameraTool.ts";
import {
  FlyViewTool,
  LookAndMoveViewTool,
  LookViewTool,
  PanViewTool,
  RotateViewTool,
  ScrollViewTool,
  WalkViewTool,
  ZoomViewTool,
} from "#frontend/tools/navigate/viewTools.ts";
import { WindowAreaTool } from "#frontend/tools/navigate/WindowAreaTool.ts";
import { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
import { ToolRegistry } from "#frontend/tools/ToolRegistry.ts";
import { Trivec } from "#frontend/tools/trivec/Trivec.ts";
import { TrivecRotateAxesTool } from "#frontend/tools/trivec/TrivecRotateAxesTool.ts";
import type { Localization } from "#localization/Localization.ts";

/** The services of tools that an app may replace by its own. */
export interface ToolOptions {
  /**
   * An instance given here is used as it is, and `stopTools` shuts it down like a default one.
   */
  readonly toolAdmin?: ToolAdmin;
  /**
   * The default gets the `localization` passed to `startTools`; a replacement isn't given it here.
   */
  readonly notifications?: NotificationManager;
  readonly locateManager?: ElementLocateManager;
  readonly ferrix?: Ferrix;
  readonly tentativePoint?: TentativePoint;
  readonly trivec?: Trivec;
}

/**
 * `Required` spares callers the check for a service the app didn't give. The registry isn't among
 * the options, so an app can't replace it, but can add tools to it afterwards.
 */
export type RunningTools = Readonly<Required<ToolOptions>> & { readonly tools: ToolRegistry };

/**
 * This list is registered whole under `coreToolTexts.namespace`, so a tool with its texts
 * elsewhere belongs in another list.
 */
const coreTools = [
  IdleTool,
  SelectionTool,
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
  ZoomToSelectedTool,
  StandardViewTool,
  ViewToggleCameraTool,
  ViewUndoTool,
  ViewRedoTool,
  TrivecRotateAxesTool,
  MeasureDistanceTool,
  MeasureLocationTool,
  MeasureAreaByPointsTool,
  MeasureLengthTool,
  MeasureAreaTool,
  MeasureVolumeTool,
  ClearMeasurementsTool,
  ViewClipByPlaneTool,
  ViewClipByElementTool,
  ViewClipByRangeTool,
  ViewClipByShapeTool,
  ViewClipClearTool,
];

/** Tools that change a model as a whole. */
const editorTools = [ProjectLocationTool, ProjectGeolocationPointTool, ProjectGeolocationNorthTool, UndoAllTool];

/** Starts what a running app needs for tools. Call `toolAdmin.onInitialized` once the other services run. */
export function startTools(options: ToolOptions, localization: Localization, publicPath: string): RunningTools {
  // A default is constructed only where the option is null or undefined. With `{ ferrix }` alone,
  // that one is kept and the five other services are new.
  const running: RunningTools = {
    toolAdmin: options.toolAdmin ?? new ToolAdmin(),
    notifications: options.notifications ?? new NotificationManager(localization),
    locateManager: options.locateManager ?? new ElementLocateManager(),
    ferrix: options.ferrix ?? new Ferrix(),
    tentativePoint: options.tentativePoint ?? new TentativePoint(),
    trivec: options.trivec ?? new Trivec(),
    tools: new ToolRegistry(),
  };
  // Set before the first tool is registered. The spread makes a separate object, which keeps
  // `localization` and `publicPath` out of what the caller gets back.
  ToolServices.set({ ...running, localization, publicPath });
  // `as const` keeps each pair a tuple; otherwise `namespace` would have the type of a string or a
  // list.
  for (const [namespace, toolClasses] of [
    [coreToolTexts.namespace, coreTools],
    [editorNamespace, editorTools],
  ] as const) {
    // Not awaited, so that starting stays synchronous. A rejected load ends in the log, and the
    // tools are registered all the same.
    localization
      .registerNamespace(namespace)
      .catch((error: unknown) => Logger.logError(FrontendLoggerCategory.Package, error));
    for (const toolClass of toolClasses) running.tools.register(toolClass, namespace);
  }
  return running;
}

/**
 * Takes the result of `startTools`, as the admin and the registry to shut down are the ones made
 * or chosen there.
 */
export function stopTools({ toolAdmin, tools }: RunningTools): void {
  toolAdmin.onShutDown();
  tools.shutdown();
  // Cleared last, so that code run by the two calls above still finds the services.
  ToolServices.set(undefined);
}
