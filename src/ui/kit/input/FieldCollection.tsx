/*
 * Renders a div and, after each of its renders, reads the DOM inside to write the label's place
 * and the control's kind on the div as data attributes.
 */
import { type ComponentPropsWithRef, useLayoutEffect, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";

/** A control and its label. It carries which of them comes first, and of what kind the control is. */
export function FieldCollection({ className, ref, ...attributes }: ComponentPropsWithRef<"div">) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const field = element.current;
    if (!field) return;
    // The first match in document order decides, however deep it is nested.
    const control = field.querySelector("input, select, textarea, [role='combobox'], [role='slider']");
    const label = field.querySelector("label");
    // Asked from the control: a later label gives 4, so "after". A label around the control gives
    // 10 (contains and precedes), and 10 & 4 is 0, so "before".
    const isAfter = control && label && control.compareDocumentPosition(label) & Node.DOCUMENT_POSITION_FOLLOWING;
    const isCheckable = control?.matches("[type='checkbox'], [type='radio']");
    // Undefined removes the attribute, so none outlives its control or label.
    setAttribute(field, "data-_gm-label-placement", control && label ? (isAfter ? "after" : "before") : undefined);
    setAttribute(field, "data-_gm-control-type", control ? (isCheckable ? "checkable" : "textlike") : undefined);
  });
  return <div {...attributes} ref={useRefs(element, ref)} className={joinClasses("✨Field", className)} />;
}

function setAttribute(element: HTMLElement, name: string, value: string | undefined): void {
  if (value === undefined) element.removeAttribute(name);
  else element.setAttribute(name, value);
}
