/*
 * Draws two toolbars over a view: selecting, measuring, snapping and key-ins on one, moving and
 * turning the view on the other. Which tool is pressed or disabled isn't kept here but read from
 * the viewport and the tool administration through subscriptions. Clicking a tool's button only
 * starts the tool, and the button changes once the active tool has. The key-in field is the
 * exception: whether it is open is state of the toolbars, which the tool administration can set
 * through a function installed while they are mounted.
 */
import { type MouseEvent, type ReactNode, useCallback, useEffect, useState, useSyncExternalStore } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import type { IconComponent } from "#ui/kit/icons/createIcon.tsx";
import {
  SvgCursor,
  SvgGyroscope,
  SvgHand,
  SvgMeasure,
  SvgModel,
  SvgRedo,
  SvgSearch,
  SvgUndo,
  SvgWalk,
  SvgWindowArea,
  SvgWindowMaximize,
} from "#ui/kit/icons/icons.tsx";
import { IconButton, type IconButtonProps } from "#ui/kit/input/Button.tsx";
import { ButtonGroup } from "#ui/kit/input/ButtonGroup.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { KeyinField } from "./KeyinField.tsx";
import { PageFerrix } from "./PageFerrix.ts";
import { SnapMenu } from "./SnapMenu.tsx";
import "./ViewToolbars.css";

/** The sides to look from, in the order of the menu. */
const sides = [
  ["iso", StandardViewId.Iso],
  ["top", StandardViewId.Top],
  ["front", StandardViewId.Front],
  ["right", StandardViewId.Right],
  ["back", StandardViewId.Back],
  ["left", StandardViewId.Left],
] as const;

interface MovingTool {
  readonly toolId: string;
  readonly ToolIcon: IconComponent;
  /** Whether it has no use in drawings and sheets. */
  readonly is3d?: boolean;
}

/** Tools that stay until another one is chosen. */
const movingTools: readonly MovingTool[] = [
  { toolId: "View.WindowArea", ToolIcon: SvgWindowArea },
  { toolId: "View.Rotate", ToolIcon: SvgGyroscope, is3d: true },
  { toolId: "View.Pan", ToolIcon: SvgHand },
  { toolId: "View.LookAndMove", ToolIcon: SvgWalk, is3d: true },
];

const measureTool = "Measure.Distance";

/** The tools over the view: at the left what they do with the model, at the right how it is looked at. */
export function ViewToolbars({ viewport }: { readonly viewport: ScreenViewport }) {
  const [isUndoPossible, isRedoPossible] = useViewSteps(viewport);
  const canTurn = useCanTurn(viewport);
  const activeTool = useActiveTool();
  const { ferrix } = VarnixApp;
  const [isKeyinOpen, setKeyinOpen] = useState(false);
  // Routes the tool administration's request for a key-in palette to the field below. The previous
  // function is kept and put back on unmounting, so that later requests don't reach a component
  // that is gone.
  useEffect(() => {
    const { toolAdmin } = VarnixApp;
    const before = toolAdmin.showKeyinPalette;
    toolAdmin.showKeyinPalette = () => {
      setKeyinOpen(true);
      return true;
    };
    return () => {
      toolAdmin.showKeyinPalette = before;
    };
  }, []);
  // In a drawing there is nothing to turn.
  const isLost = !canTurn && movingTools.some(({ toolId, is3d }) => is3d && toolId === activeTool);
  // With View.Rotate active, a change to a drawing makes isLost true and the default tool is
  // started. Once that is active isLost is false again, and the effect runs without doing
  // anything.
  useEffect(() => {
    if (isLost) startSelecting();
  }, [isLost]);
  // The tool gets the viewport first and then the further arguments: "View.Standard" receives the
  // viewport and the id of the side. A rejection is reported here, so click handlers needn't wait
  // for it.
  const run = (toolId: string, ...args: readonly unknown[]) => {
    VarnixApp.tools.run(toolId, viewport, ...args).catch(reportFailure);
  };
  return (
    <>
      <Toolbar name={text("view.tools")} className="start">
        <ToolButton
          side="start"
          label={getToolName("Select")}
          aria-pressed={activeTool === "Select"}
          onClick={startSelecting}
        >
          <SvgCursor />
        </ToolButton>
        <ToolButton
          side="start"
          label={getToolName(measureTool)}
          aria-pressed={activeTool === measureTool}
          onClick={() => (activeTool === measureTool ? startSelecting() : run(measureTool))}
        >
          <SvgMeasure />
        </ToolButton>
        {ferrix instanceof PageFerrix && <SnapMenu ferrix={ferrix} />}
        <ToolButton
          side="start"
          label={text("view.keyin.label")}
          aria-pressed={isKeyinOpen}
          onClick={() => setKeyinOpen(!isKeyinOpen)}
        >
          <SvgSearch />
        </ToolButton>
      </Toolbar>
      {isKeyinOpen && <KeyinField onClose={() => setKeyinOpen(false)} />}
      <Toolbar name={text("view.moving")} className="end">
        <ToolButton label={text("view.fit")} onClick={() => run("View.Fit")}>
          <SvgWindowMaximize />
        </ToolButton>
        {movingTools.map(({ toolId, ToolIcon, is3d = false }) => (
          <ToolButton
            key={toolId}
            label={getToolName(toolId)}
            disabled={is3d && !canTurn}
            aria-pressed={activeTool === toolId}
            onClick={() => (activeTool === toolId ? startSelecting() : run(toolId))}
          >
            <ToolIcon />
          </ToolButton>
        ))}
        <DropdownMenu
          placement="left-start"
          aria-label={text("view.standard")}
          menuItems={sides.map(([name, id]) => (
            <MenuItem key={name} onClick={() => run("View.Standard", id)}>
              {text(`view.sides.${name}`)}
            </MenuItem>
          ))}
        >
          <ToolButton label={text("view.standard")} className="more" disabled={!canTurn}>
            <SvgModel />
          </ToolButton>
        </DropdownMenu>
        <hr />
        <ToolButton label={text("view.back")} disabled={!isUndoPossible} onClick={() => viewport.doUndo()}>
          <SvgUndo />
        </ToolButton>
        <ToolButton label={text("view.forward")} disabled={!isRedoPossible} onClick={() => viewport.doRedo()}>
          <SvgRedo />
        </ToolButton>
      </Toolbar>
    </>
  );
}

/**
 * Doubles as the way to switch a tool off: pressing the button of the active tool comes here too.
 */
function startSelecting(): void {
  VarnixApp.toolAdmin.startDefaultTool().catch(reportFailure);
}

interface ToolbarProps {
  readonly name: string;
  readonly className: string;
  readonly children: ReactNode;
}

function Toolbar({ name, className, children }: ToolbarProps) {
  return (
    <ButtonGroup
      role="toolbar"
      orientation="vertical"
      aria-label={name}
      className={`view-tools ${className}`}
      onClick={leaveToView}
    >
      {children}
    </ButtonGroup>
  );
}

/** Whoever presses a button with the pointer goes on in the view: keys such as Escape belong to the tool. */
function leaveToView({ detail, currentTarget, target }: MouseEvent<HTMLElement>) {
  // The detail of a click is 0 when a key caused it, so keyboard users keep their focus. React
  // also passes on clicks from portals inside the toolbar; their targets lie outside its element
  // and are left out by the contains test.
  if (detail > 0 && target instanceof Element && currentTarget.contains(target)) target.closest("button")?.blur();
}

interface ToolButtonProps extends IconButtonProps {
  /** The side of the view where its toolbar stands. */
  readonly side?: "start" | "end";
}

/** Its name appears in the view, not over the panels. */
function ToolButton({ side = "end", ...props }: ToolButtonProps) {
  // The label goes to the side that faces the view: right of the start toolbar, left of the end
  // one. The props come last, so a caller can still override both settings.
  return (
    <IconButton styleType="borderless" labelProps={{ placement: side === "start" ? "right" : "left" }} {...props} />
  );
}

/**
 * Falls back to the id itself when no such tool is registered or it has no flyover.
 */
function getToolName(toolId: string): string {
  return VarnixApp.tools.find(toolId)?.flyover ?? toolId;
}

/** Returns whether the view can go back and forth. While it moves, nothing is drawn anew. */
function useViewSteps(viewport: ScreenViewport): readonly [isUndoPossible: boolean, isRedoPossible: boolean] {
  // The callback is renewed only with the viewport, which moves the subscription to the new one.
  const subscribe = useCallback((onChange: () => void) => viewport.onRender.addListener(onChange), [viewport]);
  // Two separate snapshots, since React compares each with the last: a pair built in one snapshot
  // would be a new array every time and look like a change. As booleans they let a render event
  // pass without a new drawing unless one of them flips.
  return [
    useSyncExternalStore(subscribe, () => viewport.isUndoPossible),
    useSyncExternalStore(subscribe, () => viewport.isRedoPossible),
  ];
}

/** Returns whether the view looks into space, and not at a drawing or a sheet. */
function useCanTurn(viewport: ScreenViewport): boolean {
  const subscribe = useCallback((onChange: () => void) => viewport.onChangeView.addListener(onChange), [viewport]);
  // Follows changes of the view within the same viewport, so going from a model to a sheet there
  // disables the turning tools.
  return useSyncExternalStore(subscribe, () => viewport.view.allow3dManipulations());
}

/** Returns the id of the tool that takes the input in the view. */
function useActiveTool(): string | undefined {
  const subscribe = useCallback(
    (onChange: () => void) => VarnixApp.toolAdmin.activeToolChanged.addListener(onChange),
    [],
  );
  // Undefined while no tool is active; then no tool's button is shown as pressed.
  return useSyncExternalStore(subscribe, () => VarnixApp.toolAdmin.activeTool?.toolId);
}
