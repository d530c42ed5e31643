import { useEffect, useImperativeHandle, useRef } from "react";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";
import type { PropertyEditorProps } from "./PropertyEditor.ts";

/** Connects a field with what shows it: answers for its value and focus, and gives it the focus at first. */
export function useFieldEditor(
  { ref, setFocus }: Pick<PropertyEditorProps, "ref" | "setFocus">,
  getPropertyValue: () => PropertyValue | undefined,
  getFault?: () => string | undefined,
) {
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle(ref, () => ({
    getPropertyValue: async () => getPropertyValue(),
    getFault,
    get htmlElement() {
      return field.current;
    },
    get hasFocus() {
      return field.current !== null && field.current === field.current.ownerDocument.activeElement;
    },
  }));
  useEffect(() => {
    if (!setFocus) return;
    field.current?.focus();
    field.current?.select();
  }, [setFocus]);
  return field;
}
