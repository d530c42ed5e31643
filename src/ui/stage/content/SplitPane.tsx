import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
  type Ref,
  useRef,
  useState,
} from "react";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./SplitPane.css";

/** "vertical": the panes stand side by side. "horizontal": one above the other. */
export type PaneSplit = "vertical" | "horizontal";

export interface PaneProps {
  readonly split: PaneSplit;
  /** A CSS length, or pixels. Without it the pane takes what the others leave. */
  readonly size?: string | number;
  readonly style?: CSSProperties;
  readonly className?: string;
  readonly ref?: Ref<HTMLDivElement>;
  readonly children?: ReactNode;
}

/** One part of a split area. */
export function Pane({ split, size, style, className, ref, children }: PaneProps) {
  const sized: CSSProperties | undefined =
    size === undefined
      ? undefined
      : { flex: "none", ...(split === "vertical" ? { width: size } : { height: size, display: "flex" }) };
  return (
    <div
      ref={ref}
      className={joinClasses("uifw-pane", split, className)}
      style={{ ...style, flex: 1, position: "relative", outline: "none", ...sized }}
    >
      {children}
    </div>
  );
}

export interface ResizerProps {
  readonly split: PaneSplit;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly onMouseDown: (event: MouseEvent) => void;
  readonly onTouchStart: (event: TouchEvent) => void;
  readonly onTouchEnd: (event: TouchEvent) => void;
  readonly onClick?: (event: MouseEvent) => void;
  readonly onDoubleClick?: (event: MouseEvent) => void;
  /** What people grip; a plain line unless given. */
  readonly children?: ReactNode;
}

/** The border between two panes. */
export function Resizer({ split, className, style, children = <span />, ...handlers }: ResizerProps) {
  const handle = (handler: ((event: MouseEvent) => void) | undefined) =>
    handler &&
    ((event: ReactMouseEvent) => {
      event.preventDefault();
      handler(event.nativeEvent);
    });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard moves what people grip in it
    <div
      role="presentation"
      className={joinClasses("uifw-resizer", split, className)}
      style={style}
      onMouseDown={(event) => handlers.onMouseDown(event.nativeEvent)}
      onTouchStart={(event) => handlers.onTouchStart(event.nativeEvent)}
      onTouchEnd={(event) => {
        event.preventDefault();
        handlers.onTouchEnd(event.nativeEvent);
      }}
      onClick={handle(handlers.onClick)}
      onDoubleClick={handle(handlers.onDoubleClick)}
    >
      {children}
    </div>
  );
}

export interface SplitPaneProps {
  readonly split: PaneSplit;
  /** What the first pane has at first, in percent. A double click on the border brings it back. */
  readonly percentage: number;
  /** In pixels, for each of the two. */
  readonly minSize?: number;
  readonly isLocked?: boolean;
  readonly first: ReactNode;
  readonly second: ReactNode;
}

/** How far an arrow key moves the border, in percent. */
const keyStep = 2;

/** Two panes with a border that people can move. The panes keep their sizes until it is let go: views draw only then. */
export function SplitPane({ split, percentage, minSize = 100, isLocked = false, first, second }: SplitPaneProps) {
  const { translate } = useTranslation();
  const area = useRef<HTMLDivElement>(null);
  const [share, setShare] = useState(percentage);
  const isVertical = split === "vertical";

  const clamp = (next: number) => {
    const length = (isVertical ? area.current?.clientWidth : area.current?.clientHeight) || 1;
    const least = Math.min((100 * minSize) / length, 50);
    return Math.min(Math.max(next, least), 100 - least);
  };
  const drag = (start: MouseEvent | TouchEvent) => {
    const element = area.current;
    const border = element?.querySelector<HTMLElement>(":scope > .uifw-resizer");
    if (isLocked || !element || !border || ("button" in start && start.button !== 0)) return;
    start.preventDefault();
    const length = isVertical ? element.clientWidth : element.clientHeight;
    const startPlace = getPlace(start, isVertical);
    let next = share;
    const move = (event: MouseEvent | TouchEvent) => {
      next = clamp(share + (100 * (getPlace(event, isVertical) - startPlace)) / length);
      const offset = ((next - share) * length) / 100;
      border.style.translate = isVertical ? `${offset}px` : `0 ${offset}px`;
    };
    const stop = new AbortController();
    const end = () => {
      stop.abort();
      border.style.translate = "";
      setShare(next);
    };
    const owner = getWindow(element);
    for (const type of ["mousemove", "touchmove"] as const) owner.addEventListener(type, move, { signal: stop.signal });
    for (const type of ["mouseup", "touchend", "touchcancel"] as const)
      owner.addEventListener(type, end, { signal: stop.signal });
  };
  const moveByKey = (event: KeyboardEvent) => {
    const [back, forth] = isVertical ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
    if (event.key !== back && event.key !== forth) return;
    event.preventDefault();
    setShare(clamp(share + (event.key === forth ? keyStep : -keyStep)));
  };

  return (
    <div ref={area} className={joinClasses("uifw-split-pane", split)}>
      <Pane split={split} size={`${share}%`}>
        {first}
      </Pane>
      <Resizer
        split={split}
        onMouseDown={drag}
        onTouchStart={drag}
        onTouchEnd={() => {}}
        onDoubleClick={isLocked ? undefined : () => setShare(percentage)}
      >
        {isLocked ? (
          <span />
        ) : (
          // biome-ignore lint/a11y/useSemanticElements: a line between texts can't be moved, this one can
          <span
            role="separator"
            tabIndex={0}
            aria-label={translate("content.resize")}
            aria-orientation={split}
            aria-valuenow={Math.round(share)}
            onKeyDown={moveByKey}
          />
        )}
      </Resizer>
      <Pane split={split}>{second}</Pane>
    </div>
  );
}

function getPlace(event: MouseEvent | TouchEvent, isVertical: boolean): number {
  const point = "touches" in event ? (event.touches[0] ?? event.changedTouches[0]) : event;
  return isVertical ? point.clientX : point.clientY;
}
