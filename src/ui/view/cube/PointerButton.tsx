/*
 * Draws an arrow button that looks up its place and icon by the pointer type and passes that type
 * to `onArrowClick`.
 */
import type { ComponentPropsWithRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgChevronDown, SvgChevronLeft, SvgChevronRight, SvgChevronUp } from "#ui/kit/icons/icons.tsx";
import type { Pointer } from "./Pointer.ts";

/**
 * Indexed by the values of `Pointer`, so the order must stay up, down, left, right.
 */
const pointers = [
  { className: "cube-up", PointerIcon: SvgChevronUp },
  { className: "cube-down", PointerIcon: SvgChevronDown },
  { className: "cube-left", PointerIcon: SvgChevronLeft },
  { className: "cube-right", PointerIcon: SvgChevronRight },
] as const;

export interface PointerButtonProps extends ComponentPropsWithRef<"button"> {
  readonly visible: boolean;
  readonly pointerType: Pointer;
  readonly onArrowClick: (pointerType: Pointer) => void;
}

/** Turns the cube by a quarter. */
export function PointerButton({
  visible,
  pointerType,
  onArrowClick,
  title,
  className,
  ...attributes
}: PointerButtonProps) {
  const { className: place, PointerIcon } = pointers[pointerType];
  // The order of the attributes matters: those from the caller replace the type, the tab index and
  // the label above them, but not the class name and the click handler below.
  return (
    <button
      type="button"
      tabIndex={-1}
      title={title}
      aria-label={title}
      {...attributes}
      className={joinClasses("cube-pointer icon", place, visible && "cube-visible", className)}
      onClick={(event) => {
        event.preventDefault();
        onArrowClick(pointerType);
      }}
    >
      <PointerIcon />
    </button>
  );
}
