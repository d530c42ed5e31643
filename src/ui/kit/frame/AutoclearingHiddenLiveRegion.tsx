import { type ComponentPropsWithRef, useEffect, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";

/** How long a text stays for screen readers, in milliseconds. */
const clearAfter = 5000;

/** Announces a text to screen readers, and clears it after a while. */
export function AutoclearingHiddenLiveRegion({
  text,
  className,
  ...attributes
}: { readonly text?: string } & ComponentPropsWithRef<"div">) {
  const [shown, setShown] = useState(text);
  useEffect(() => {
    setShown(text);
    const timer = setTimeout(() => setShown(""), clearAfter);
    return () => clearTimeout(timer);
  }, [text]);
  return (
    <div
      aria-live="polite"
      aria-atomic="true"
      {...attributes}
      className={joinClasses("dxu-visually-hidden", className)}
    >
      {shown}
    </div>
  );
}
