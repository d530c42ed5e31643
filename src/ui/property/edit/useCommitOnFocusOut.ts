import { useEffect, useMemo, useRef } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";

/** Returns handlers for an element, by which `commit` is called once the focus has left it and all that is in it. */
export function useCommitOnFocusOut(commit: () => void): { readonly onFocus: () => void; readonly onBlur: () => void } {
  const latest = useLatestRef(commit);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(
    () => () => {
      if (timer.current === undefined) return;
      clearTimeout(timer.current);
      latest.current();
    },
    [latest],
  );
  return useMemo(() => {
    const cancel = () => {
      clearTimeout(timer.current);
      timer.current = undefined;
    };
    return {
      onFocus: cancel,
      // Where the focus moves within the element, it comes back in the same turn.
      onBlur: () => {
        cancel();
        timer.current = setTimeout(() => {
          timer.current = undefined;
          latest.current();
        });
      },
    };
  }, [latest]);
}
