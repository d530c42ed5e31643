/*
 * Lays out buttons in a group and, when `overflowButton` is given, swaps those that don't fit for
 * that one button. OverflowContainer supplies how many fit, and OverflowGroupContent picks the
 * items from that number. Arrow keys move the focus only with the role "toolbar".
 */
import { Children, type ComponentPropsWithRef, type ReactNode, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useEventHandlers } from "#ui/kit/foundation/useEventHandlers.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { OverflowContainer } from "#ui/kit/frame/OverflowContainer.tsx";
import "./ButtonGroup.css";

export interface ButtonGroupProps extends ComponentPropsWithRef<"div"> {
  /**
   * Makes the button that opens those that don't fit. It is given the index of the first hidden one, or of the last with
   * placement "start".
   */
  readonly overflowButton?: (overflowIndex: number) => ReactNode;
  readonly overflowPlacement?: "start" | "end";
  readonly orientation?: "horizontal" | "vertical";
}

/** A row of buttons. As a "toolbar" it is one tab stop, in which arrow keys move. */
export function ButtonGroup({
  overflowButton,
  overflowPlacement = "end",
  orientation = "horizontal",
  role,
  className,
  children,
  ref,
  onKeyDown,
  ...attributes
}: ButtonGroupProps) {
  const element = useRef<HTMLDivElement>(null);
  const isToolbar = role === "toolbar";
  const moveFocus = useRovingFocus(element, { orientation, isDisabled: !isToolbar });
  // Leaves out `null` and `false`, so that `itemsCount` counts only what is drawn. A fragment
  // counts as one item.
  const items = Children.toArray(children);
  const group = {
    ...attributes,
    role,
    "aria-orientation": isToolbar ? orientation : undefined,
    "data-dxu-orientation": orientation,
    className: joinClasses("dxu-button-group", overflowButton && "dxu-button-group-overflowing", className),
    ref: useRefs(element, ref),
    onKeyDown: useEventHandlers(onKeyDown, moveFocus),
  };
  if (!overflowButton) return <div {...group}>{items}</div>;
  return (
    <OverflowContainer {...group} itemsCount={items.length} overflowOrientation={orientation}>
      <OverflowGroupContent overflowButton={overflowButton} overflowPlacement={overflowPlacement} items={items} />
    </OverflowContainer>
  );
}

interface OverflowGroupContentProps extends Required<Pick<ButtonGroupProps, "overflowButton" | "overflowPlacement">> {
  readonly items: readonly ReactNode[];
}

/**
 * A component of its own because the context can be read only below OverflowContainer.
 */
function OverflowGroupContent({ overflowButton, overflowPlacement, items }: OverflowGroupContentProps) {
  const { visibleCount } = OverflowContainer.useContext();
  if (visibleCount >= items.length) return items;
  // The overflow button takes one of the visible places. With 6 items and 4 places, items 0 to 2
  // are drawn and the button gets 3. `Math.max` matters at 0 places, as `slice(0, -1)` would draw
  // all but the last.
  if (overflowPlacement === "end")
    return (
      <>
        {items.slice(0, Math.max(visibleCount - 1, 0))}
        {overflowButton(visibleCount - 1)}
      </>
    );
  // With 6 items and 4 places this is 2: the button stands for items 0 to 2, and 3 to 5 follow it.
  const overflowIndex = items.length - visibleCount;
  return (
    <>
      {overflowButton(overflowIndex)}
      {items.slice(overflowIndex + 1)}
    </>
  );
}
