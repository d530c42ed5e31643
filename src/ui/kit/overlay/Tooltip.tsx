import type { Placement } from "@floating-ui/react";
import { type ReactNode, type RefObject, type SyntheticEvent, useEffect, useId, useRef, useState } from "react";
import { cloneElementWithRef } from "#ui/kit/foundation/cloneElementWithRef.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { splitLongWords } from "#ui/kit/foundation/splitLongWords.tsx";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useWarnOnInteractiveDescendants } from "#ui/kit/foundation/useWarnOnInteractiveDescendants.ts";
import { useAnchored } from "./useAnchored.ts";
import { OverlayPortal, useZIndex } from "./useOverlay.tsx";
import "./Tooltip.css";

/**
 * How long the pointer rests until a tooltip shows, in milliseconds. Beside a tooltip that was just there, the next one comes
 * at once.
 */
const showDelay = 500;
const neighbourTime = 300;
let lastHidden = Number.NEGATIVE_INFINITY;

export interface TooltipProps {
  readonly content: ReactNode;
  readonly placement?: Placement;
  /** Whether it names its element for screen readers, says more about it, or is only seen. */
  readonly ariaStrategy?: "label" | "description" | "none";
  readonly visible?: boolean;
  readonly onVisibleChange?: (isVisible: boolean) => void;
  readonly className?: string;
  readonly style?: React.CSSProperties;
  /** One element. */
  readonly children: ReactNode;
}

type Handler = ((event: SyntheticEvent) => void) | undefined;

/** Shows a short text beside an element while somebody points at it, or has reached it with the keyboard. */
export function Tooltip({
  content,
  placement = "bottom",
  ariaStrategy = "description",
  visible,
  onVisibleChange,
  className,
  style,
  children,
}: TooltipProps) {
  const [isVisible, setVisible] = useControlledState(false, visible, onVisibleChange);
  const anchor = useRef<HTMLElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const id = useId();
  useEffect(() => () => clearTimeout(timer.current), []);

  const show = (delay: number) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setVisible(true), performance.now() - lastHidden < neighbourTime ? 0 : delay);
  };
  const hide = () => {
    clearTimeout(timer.current);
    if (isVisible) lastHidden = performance.now();
    setVisible(false);
  };
  const handlers: Readonly<Record<string, (event: SyntheticEvent) => void>> = {
    onPointerEnter: ({ nativeEvent }) => (nativeEvent as PointerEvent).pointerType !== "touch" && show(showDelay),
    onPointerLeave: hide,
    onPointerDown: hide,
    onFocus: ({ target }) => (target as Element).matches(":focus-visible") && show(showDelay),
    onBlur: hide,
    onKeyDown: ({ nativeEvent }) => (nativeEvent as KeyboardEvent).key === "Escape" && hide(),
  };
  const isText = typeof content === "string";
  const child = cloneElementWithRef(children, ({ props }) => ({
    ref: anchor,
    ...Object.fromEntries(
      Object.entries(handlers).map(([name, handler]) => [
        name,
        (event: SyntheticEvent) => {
          (props[name] as Handler)?.(event);
          handler(event);
        },
      ]),
    ),
    ...(ariaStrategy === "label" &&
      isText &&
      !props["aria-labelledby"] && { "aria-label": props["aria-label"] ?? content }),
    ...(ariaStrategy === "label" && !isText && !props["aria-label"] && { "aria-labelledby": id }),
    ...(ariaStrategy === "description" && { "aria-describedby": joinClasses(props["aria-describedby"] as string, id) }),
  }));
  const mustExist = ariaStrategy === "description" || (ariaStrategy === "label" && !isText);
  return (
    <>
      {child}
      {isVisible ? (
        <TooltipBox
          id={id}
          anchor={anchor}
          placement={placement}
          onAnchorHidden={hide}
          className={className}
          style={style}
        >
          {isText ? splitLongWords(content) : content}
        </TooltipBox>
      ) : (
        // Not beside its element, whose parent may hold only elements of one kind.
        mustExist && (
          <OverlayPortal zIndex={0}>
            <span id={id} hidden>
              {content}
            </span>
          </OverlayPortal>
        )
      )}
    </>
  );
}

interface TooltipBoxProps extends Pick<TooltipProps, "className" | "style" | "children"> {
  readonly id: string;
  readonly anchor: RefObject<HTMLElement | null>;
  readonly placement: Placement;
  readonly onAnchorHidden: () => void;
}

function TooltipBox({ id, anchor, placement, onAnchorHidden, className, style, children }: TooltipBoxProps) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  useEffect(() => setElement(anchor.current), [anchor]);
  const onHidden = useUnreactiveCallback(onAnchorHidden);
  // No pointer leaves an element that goes with its panel.
  useEffect(() => {
    if (!element) return;
    const observer = new (getWindow(element).ResizeObserver)(() => {
      if (!element.checkVisibility()) onHidden();
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [element, onHidden]);
  const zIndex = useZIndex("tooltip");
  const { refs, floatingStyles } = useAnchored({ isOpen: true, anchor: element, placement });
  useWarnOnInteractiveDescendants(refs.floating, "A tooltip goes as soon as somebody wants to press what is in it.");
  return (
    <OverlayPortal zIndex={zIndex} target={element}>
      <div
        ref={refs.setFloating}
        id={id}
        role="tooltip"
        className={joinClasses("dxu-tooltip", className)}
        style={{ ...floatingStyles, zIndex, ...style }}
      >
        {children}
      </div>
    </OverlayPortal>
  );
}
