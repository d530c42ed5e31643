/*
 * Draws the docked settings of the active tool as one toolbar: a drag handle, the tool's name, the
 * settings that fit and a button for the rest. Entries come from the hooks for the active tool.
 * Size observers report the width of the room and of each drawn entry into the state of
 * FittingEntries, and getOverflown splits the entries from those numbers on the next render.
 * Widths are stored by index, so they mean something for one tool only; the key with the tool id
 * drops them when another tool becomes active.
 */
import { type ReactNode, useCallback, useMemo, useRef, useState } from "react";
import { Guid } from "#core/ids/Guid.ts";
import { MarkupBar } from "#ui/bars/markup/MarkupBar.tsx";
import { useMarkup } from "#ui/bars/markup/useMarkup.ts";
import { useLayoutResizeObserver } from "#ui/kit/foundation/useLayoutResizeObserver.ts";
import { SvgDragHandleVertical, SvgMore } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { useDragToolSettings } from "#ui/layout/drag/useDragToolSettings.ts";
import { useLayout } from "#ui/layout/LayoutContext.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { ToolSettingsEntry } from "#ui/stage/toolSettings/ToolUiProvider.ts";
import { ToolUtilities } from "#ui/stage/toolSettings/ToolUtilities.ts";
import { getOverflown } from "./getOverflown.ts";
import { useActiveToolClass, useHorizontalToolSettingEntries } from "./useActiveToolSettings.ts";
import "./toolSettings.css";

/** In pixels, as in the styles. */
const gap = 12;
/**
 * The button that opens the others isn't measured, so its width has to be known here. It counts
 * only once some entry doesn't fit.
 */
const overflowWidth = 28;

/**
 * The settings of the active tool above the view, unless they are in a panel. It keeps its height for all tools.
 * While people mark up the view, what they need for that is here instead.
 */
export function DockedToolSettings() {
  // Both hooks run before the first return, as React needs the same hooks in each render. The
  // markup bar is decided first, so it also appears when the settings are hidden or in a panel.
  const isShown = useLayout(({ toolSettings }) => toolSettings?.type === "docked" && !toolSettings.hidden);
  const markup = useMarkup();
  if (markup) return <MarkupBar markup={markup} />;
  return isShown && <ToolSettingsBar />;
}

function ToolSettingsBar() {
  const { translate } = useTranslation();
  const toolClass = useActiveToolClass();
  const entries = useHorizontalToolSettingEntries();
  return (
    <div role="toolbar" aria-label={translate("toolSettings.label")} className="uifw-tool-settings">
      <DockedToolSettingsHandle />
      {toolClass && (
        <span className="uifw-tool-name">
          {ToolUtilities.getIcon(toolClass) ?? <SpecIcon iconSpec={toolClass.iconSpec} />}
          {toolClass.flyover}
        </span>
      )}
      <FittingEntries key={toolClass?.toolId} entries={entries} />
    </div>
  );
}

/** As many settings as fit. A box has the others. */
function FittingEntries({ entries }: { readonly entries: readonly ToolSettingsEntry[] }) {
  const { translate } = useTranslation();
  const room = useRef<HTMLDivElement>(null);
  // Until the room is measured, everything fits. So the first render draws all entries, and each
  // can report its width.
  const [width, setWidth] = useState(Number.POSITIVE_INFINITY);
  const [widths, setWidths] = useState<readonly number[]>([]);
  useLayoutResizeObserver(room, setWidth);
  // Returns the same array when a size hasn't changed, so that React has nothing to render and
  // measuring can't go round in circles. Otherwise it copies, as state must not be changed in
  // place.
  const report = useCallback(
    (index: number, size: number) =>
      setWidths((before) => (before[index] === size ? before : Object.assign([...before], { [index]: size }))),
    [],
  );
  const overflown = useMemo(() => {
    // What was never drawn is, to be measured.
    const measured = entries.map((_, index) => [`${index}`, widths[index] ?? 0] as const);
    // With a room of 200 and entries of 100, 80 and 60, the first two take 100 + 12 + 80 = 192 and
    // the third doesn't fit. The button then needs 28 + 12 more, which makes 232, so the second
    // goes as well and the keys are "1" and "2".
    return new Set(getOverflown(width, measured, overflowWidth, undefined, gap));
  }, [entries, width, widths]);
  // Each entry keeps its index from the full list, because widths are stored and reported under
  // it, not under its place among the docked ones.
  const [docked, hidden] = [false, true].map((isHidden) =>
    entries.flatMap((entry, index) => (overflown.has(`${index}`) === isHidden ? [{ entry, index }] : [])),
  );
  return (
    <div ref={room} className="uifw-tool-settings-room">
      {docked.map(({ entry, index }) => (
        <DockedToolSetting key={index} onResize={(size) => report(index, size)}>
          <Entry {...entry} />
        </DockedToolSetting>
      ))}
      {hidden.length > 0 && (
        <Popover
          content={
            <div className="uifw-tool-settings-overflow">
              {hidden.map(({ entry, index }) => (
                <Entry key={index} {...entry} />
              ))}
            </div>
          }
        >
          <IconButton styleType="borderless" label={translate("widget.tooltips.moreToolSettings")}>
            <SvgMore />
          </IconButton>
        </Popover>
      )}
    </div>
  );
}

interface DockedToolSettingProps {
  readonly onResize: (width: number) => void;
  readonly children: ReactNode;
}

/**
 * Reports the width of its label and editor together. The gap to the next one is left to
 * getOverflown.
 */
function DockedToolSetting({ onResize, children }: DockedToolSettingProps) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutResizeObserver(element, onResize);
  return (
    <div ref={element} className="uifw-tool-setting">
      {children}
    </div>
  );
}

/**
 * A fragment, so that label and editor are direct children of whatever box holds them, in the bar
 * as in the popover.
 */
function Entry({ labelNode, editorNode }: ToolSettingsEntry) {
  return (
    <>
      <span className="uifw-tool-setting-label">{labelNode}</span>
      {editorNode}
    </>
  );
}

/** Dragged, it takes the settings out of the bar, into a box of their own. */
function DockedToolSettingsHandle() {
  const { translate } = useTranslation();
  // Made once per mounted handle. Without the state, each render would hand another id to the
  // drag.
  const [newFloatingWidgetId] = useState(() => Guid.createValue());
  return (
    <div
      className="uifw-tool-settings-handle"
      title={translate("widget.tooltips.toolSettingsHandle")}
      onPointerDown={useDragToolSettings(newFloatingWidgetId)}
    >
      <SvgDragHandleVertical />
    </div>
  );
}
