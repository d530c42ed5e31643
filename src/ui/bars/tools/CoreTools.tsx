/*
 * Builds the definitions of ready-made buttons, from a tool class or from a command with its own
 * text and icon. Getters put off that work until a button is asked for, so texts are looked up and
 * tools listed at that time, and the constants further down are set by then. Most tool buttons go
 * through `createViewCommand`, `createViewTool` or `createTool`, which differ in whether the view
 * is handed over and whether a second click ends the tool. Conditions for hiding and disabling are
 * handed over with the ids of events.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ViewClipByElementTool } from "#frontend/clip/ViewClipByElementTool.ts";
import { ViewClipByPlaneTool } from "#frontend/clip/ViewClipByPlaneTool.ts";
import { ViewClipByRangeTool } from "#frontend/clip/ViewClipByRangeTool.ts";
import { ViewClipByShapeTool } from "#frontend/clip/ViewClipByShapeTool.ts";
import { ViewClipClearTool } from "#frontend/clip/ViewClipClearTool.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { ClearMeasurementsTool } from "#frontend/measure/ClearMeasurementsTool.ts";
import { MeasureDistanceTool } from "#frontend/measure/MeasureDistanceTool.ts";
import { MeasureLocationTool } from "#frontend/measure/MeasureLocationTool.ts";
import { SelectionTool } from "#frontend/select/SelectionTool.ts";
import type { ToolType } from "#frontend/tools/input/Tool.ts";
import {
  FitViewTool,
  StandardViewTool,
  ViewRedoTool,
  ViewToggleCameraTool,
  ViewUndoTool,
} from "#frontend/tools/navigate/immediateViewTools.ts";
import { LookAndMoveViewTool, PanViewTool, RotateViewTool, WalkViewTool } from "#frontend/tools/navigate/viewTools.ts";
import { WindowAreaTool } from "#frontend/tools/navigate/WindowAreaTool.ts";
import { StandardViewId } from "#frontend/view/StandardView.ts";
import { SvgConsole, SvgMeasure, SvgModel, SvgRedo, SvgScissors, SvgUndo } from "#ui/kit/icons/icons.tsx";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { ConditionalBooleanValue, ConditionalStringValue } from "#ui/stage/items/ConditionalValue.ts";
import { activeModel } from "#ui/stage/state/activeModel.ts";
import { getActiveViewport, isNoSelectionActive } from "#ui/stage/state/activeViewport.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { hasMeasurements, measurementsSyncEventId } from "./followMeasurements.ts";
import { txnsSyncEventId } from "./followTxns.ts";
import { CommandItemDef, GroupItemDef, ToolItemDef, type ToolItemProps } from "./ItemDef.ts";
import { SvgClearSelection } from "./toolIcons.tsx";
import {
  createViewCondition,
  is2dViewActive,
  isCameraOn,
  isCameraSupported,
  viewSyncEventIds,
} from "./viewConditions.ts";

const { translate } = frameworkTexts;

/** The buttons that screens for models are made of. Each access makes a new one. */
export const CoreTools = {
  /** Selects elements. */
  get selectElementCommand(): ToolItemDef {
    // Starts whatever the default tool is. `SelectionTool` only lends the button its id, texts and
    // icon.
    return ToolItemDef.createForTool(SelectionTool, { execute: startDefaultTool });
  },

  get keyinPaletteButtonItemDef(): ToolItemDef {
    return new ToolItemDef({
      toolId: "uif:keyinpalette",
      icon: <SvgConsole />,
      label: translate("keyinbrowser.label"),
      execute: () => VarnixApp.uiAdmin.showKeyinPalette(),
    });
  },

  get clearSelectionItemDef(): CommandItemDef {
    return new CommandItemDef({
      commandId: "UiFramework.ClearSelection",
      icon: <SvgClearSelection />,
      label: translate("buttons.clearSelection"),
      execute: clearSelection,
      isHidden: new ConditionalBooleanValue(isNoSelectionActive, selectionSyncEventIds),
    });
  },

  // The model's own undo

  get undoCommand(): CommandItemDef {
    // Without a connection, or with one that is read-only, `getTxns` gives undefined. `!undefined`
    // is true, so the button is disabled then.
    return new CommandItemDef({
      commandId: "UiFramework.Undo",
      icon: <SvgUndo />,
      label: translate("buttons.undo"),
      execute: () => VarnixApp.toolAdmin.doUndoOperation(),
      isDisabled: new ConditionalBooleanValue(() => !getTxns()?.isUndoPossible, txnsSyncEventIds),
    });
  },

  get redoCommand(): CommandItemDef {
    return new CommandItemDef({
      commandId: "UiFramework.Redo",
      icon: <SvgRedo />,
      label: translate("buttons.redo"),
      execute: () => VarnixApp.toolAdmin.doRedoOperation(),
      isDisabled: new ConditionalBooleanValue(() => !getTxns()?.isRedoPossible, txnsSyncEventIds),
    });
  },

  // Looking at the model

  get fitViewCommand(): ToolItemDef {
    return createViewCommand(FitViewTool);
  },

  get windowAreaCommand(): ToolItemDef {
    return createViewTool(WindowAreaTool);
  },

  get panViewCommand(): ToolItemDef {
    return createViewTool(PanViewTool);
  },

  get rotateViewCommand(): ToolItemDef {
    // A flat view leaves this button in its place but disabled, while the two for walking are
    // hidden there.
    return createViewTool(RotateViewTool, { isDisabled: createViewCondition(is2dViewActive) });
  },

  get walkViewCommand(): ToolItemDef {
    return createViewTool(WalkViewTool, { isHidden: createViewCondition(is2dViewActive) });
  },

  /** Walks by keys, and looks around with the mouse. */
  get lookAndMoveCommand(): ToolItemDef {
    return createViewTool(LookAndMoveViewTool, { isHidden: createViewCondition(is2dViewActive) });
  },

  get toggleCameraViewCommand(): ToolItemDef {
    // With the camera on, the key ends in `turnOffFlyover`, otherwise in `turnOnFlyover`. It is a
    // function because a text taken once would go on naming the old direction after the camera is
    // switched.
    const getLabel = () => translate(`tools.View.ToggleCamera.turn${isCameraOn() ? "Off" : "On"}Flyover`);
    return createViewCommand(ViewToggleCameraTool, {
      label: new ConditionalStringValue(getLabel, viewSyncEventIds),
      isHidden: createViewCondition(() => !isCameraSupported()),
    });
  },

  get viewUndoCommand(): ToolItemDef {
    // Without an active view the left side is undefined, not false, so the button stays enabled.
    // `undoCommand` does the opposite when it has nothing to ask.
    return createViewCommand(ViewUndoTool, {
      isDisabled: createViewCondition(() => getActiveViewport()?.isUndoPossible === false),
    });
  },

  get viewRedoCommand(): ToolItemDef {
    return createViewCommand(ViewRedoTool, {
      isDisabled: createViewCondition(() => getActiveViewport()?.isRedoPossible === false),
    });
  },

  /** Turns the view to a side of the model. */
  get standardViewsGroup(): GroupItemDef {
    // Makes one entry for each of `sides`, in that order. The name goes into both the id and the
    // key of the text: `top` gives `UiFramework.StandardView.top` and `sides.top`.
    return new GroupItemDef({
      groupId: "standardViews-group",
      icon: <SvgModel />,
      label: translate("tools.standardViews"),
      items: sides.map(
        ([name, id]) =>
          new CommandItemDef({
            commandId: `UiFramework.StandardView.${name}`,
            icon: <SvgModel />,
            label: translate(`sides.${name}`),
            // The view is asked for at the click, so the entry turns the one that is active then,
            // not the one from when the menu was made.
            execute: () => VarnixApp.tools.run(StandardViewTool.toolId, getActiveViewport(), id),
          }),
      ),
      isDisabled: createViewCondition(is2dViewActive),
    });
  },

  // Cutting and measuring

  get sectionByPlaneCommandItemDef(): ToolItemDef {
    // Uses the default `execute` of `createTool`, so a second click ends the tool. The entries of
    // `sectionToolGroup` are handed one that starts their tool again.
    return createTool(ViewClipByPlaneTool);
  },

  get sectionByElementCommandItemDef(): ToolItemDef {
    return createTool(ViewClipByElementTool);
  },

  get sectionByRangeCommandItemDef(): ToolItemDef {
    return createTool(ViewClipByRangeTool);
  },

  get sectionByShapeCommandItemDef(): ToolItemDef {
    return createTool(ViewClipByShapeTool);
  },

  get measureDistanceToolItemDef(): ToolItemDef {
    return createTool(MeasureDistanceTool);
  },

  get measureLocationToolItemDef(): ToolItemDef {
    return createTool(MeasureLocationTool);
  },

  get sectionToolGroup(): GroupItemDef {
    // The list is taken once for this group, and the condition below looks at the same array. A
    // tool registered later shows up only in a group made by a new access.
    const items = findTools("ViewClip.");
    return new GroupItemDef({
      groupId: "sectionTools-group",
      icon: <SvgScissors />,
      label: translate("tools.sectionTools"),
      items,
      itemsInColumn: 4,
      isHidden: createViewCondition(() => items.length === 0 || is2dViewActive()),
    });
  },

  get measureToolGroup(): GroupItemDef {
    return new GroupItemDef({
      groupId: "measureTools-group",
      icon: <SvgMeasure />,
      label: translate("tools.measureTools"),
      items: findTools("Measure."),
      itemsInColumn: 2,
    });
  },
};

/**
 * Whether something is selected depends on the view as well as on the selection, so both are
 * named. If one were dropped, the button could keep its old state after such a change.
 */
const selectionSyncEventIds = [
  SyncUiEventId.SelectionSetChanged,
  SyncUiEventId.ActiveViewportChanged,
  SessionStateActionId.SetNumItemsSelected,
];
/**
 * A change of connection counts too, since `getTxns` starts from the connection that is active
 * when it is called.
 */
const txnsSyncEventIds = [txnsSyncEventId, SessionStateActionId.SetVarnixConnection];

const sides = [
  ["top", StandardViewId.Top],
  ["bottom", StandardViewId.Bottom],
  ["front", StandardViewId.Front],
  ["right", StandardViewId.Right],
  ["back", StandardViewId.Back],
  ["left", StandardViewId.Left],
  ["iso", StandardViewId.Iso],
] as const;

/** Returns the button of a tool that changes the active view at once. */
function createViewCommand(toolClass: ToolType, overrides?: Partial<ToolItemProps>): ToolItemDef {
  // Reads the selected view at the click, so a button made earlier follows a change of view.
  // `overrides` come last and win over this `execute`, which is how `createViewTool` puts in its
  // own.
  const execute = () => VarnixApp.tools.run(toolClass.toolId, VarnixApp.viewManager.selectedView);
  return ToolItemDef.createForTool(toolClass, { execute, ...overrides });
}

/** Returns the button of a tool that stays until another one is chosen, or the same one again. */
function createViewTool(toolClass: ToolType, overrides?: Partial<ToolItemProps>): ToolItemDef {
  return createViewCommand(toolClass, {
    // Takes the place of the plain start in `createViewCommand`. An `execute` in `overrides` would
    // in turn replace this one, and the second click would no longer end the tool.
    execute: () => toggleTool(toolClass, VarnixApp.viewManager.selectedView),
    ...overrides,
  });
}

/** Returns menu items for the tools whose ids begin like this. Nothing shows which is active: each starts its tool. */
function findTools(idStart: string): ToolItemDef[] {
  // The full stop in `Measure.` matters: an id such as `Measurement` doesn't begin with it and is
  // left out.
  return VarnixApp.tools
    .getToolList()
    .filter(({ toolId }) => toolId.startsWith(idStart))
    .map((toolClass) => createTool(toolClass, () => VarnixApp.tools.run(toolClass.toolId)));
}

function createTool(toolClass: ToolType, execute = () => toggleTool(toolClass)): ToolItemDef {
  // The map holds functions, so each button gets a condition of its own. A tool without an entry
  // gets undefined and isn't disabled here. For `ViewClipClearTool` the condition also holds
  // without an active view, as the clip is undefined then, too.
  const isDisabled = disabledTools.get(toolClass.toolId)?.();
  return ToolItemDef.createForTool(toolClass, { execute, isDisabled });
}

/** Tools that sometimes have nothing to do. */
const disabledTools: ReadonlyMap<string, () => ConditionalBooleanValue> = new Map([
  [ViewClipClearTool.toolId, () => createViewCondition(() => getActiveViewport()?.view.getViewClip() === undefined)],
  [
    ClearMeasurementsTool.toolId,
    () => new ConditionalBooleanValue(() => !hasMeasurements(), [measurementsSyncEventId]),
  ],
]);

/** Starts a tool. If it is active, it ends, and people select again. */
function toggleTool({ toolId }: ToolType, ...args: readonly unknown[]): Promise<unknown> {
  // Compares ids, not classes or instances. With the pan tool active, a click on its button finds
  // equal ids and starts the default tool. With another tool active, or none, it runs the pan tool
  // with `args`.
  const isActive = VarnixApp.toolAdmin.activeTool?.toolId === toolId;
  return isActive ? startDefaultTool() : VarnixApp.tools.run(toolId, ...args);
}

function startDefaultTool(): Promise<unknown> {
  return VarnixApp.toolAdmin.startDefaultTool();
}

/**
 * Empties the selection before the tool restarts, so the tool doesn't begin again with the old
 * elements. Without a connection there is nothing to empty, but the tool restarts all the same.
 */
async function clearSelection(): Promise<void> {
  activeModel.getVarnixConnection()?.selectionSet.emptyAll();
  const { primitiveTool } = VarnixApp.toolAdmin;
  // A primitive tool stays the active one and is only restarted. Awaiting it passes a failure on
  // to the promise, which `ActionButtonItemDef` reports.
  if (primitiveTool) await primitiveTool.onRestartTool();
  else await startDefaultTool();
}

function getTxns(): BriefcaseConnection["txns"] | undefined {
  // Both tests have to come before the cast, which checks nothing at run time. Any other
  // connection counts as having no transactions.
  const connection = activeModel.getVarnixConnection();
  return connection?.isBriefcaseConnection() && !connection.isReadonly
    ? (connection as BriefcaseConnection).txns
    : undefined;
}
