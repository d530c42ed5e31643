import { type Ref, type RefCallback, useMemo, useRef } from "react";

/** Returns one reference that hands its element to all the given ones. It stays the same while they do. */
export function useRefs<T>(...refs: readonly (Ref<T> | undefined)[]): RefCallback<T> {
  const latest = useRef(refs);
  if (refs.length !== latest.current.length || refs.some((ref, i) => ref !== latest.current[i])) latest.current = refs;
  const stable = latest.current;
  return useMemo(
    () => (instance: T | null) => {
      for (const ref of stable) {
        if (typeof ref === "function") ref(instance);
        else if (ref) ref.current = instance;
      }
    },
    [stable],
  );
}
