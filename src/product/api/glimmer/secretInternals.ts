// What apps in the page import from "@glimmer/foundations/secret-internals": what such kits make their controls with.

import { useCallback, useState } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";

export { forwardRef, useLayoutEffect } from "react";
export { getOwnerDocument, getWindow, isDocument } from "#ui/kit/foundation/documents.ts";
export { useIsClient, useLatestRef, useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
export { useEventHandlers } from "#ui/kit/foundation/useEventHandlers.ts";
export { useRefs as useMergedRefs } from "#ui/kit/foundation/useRefs.ts";
export { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
export { createIconFromPath } from "#ui/kit/icons/createIcon.tsx";
export { usePopoverApi } from "#ui/kit/overlay/usePopoverApi.ts";
export { RootContext } from "#ui/kit/theme/Root.tsx";

/** Apps run nowhere else. */
export const isBrowser = true;

export const identity = <T>(value: T): T => value;

/**
 * Returns a value that an owner may control, and its setter. Unlike that of the host's kit, the setter also reports a value
 * that is there already.
 */
export function useControlledState<T>(
  initial: T,
  controlled: T | undefined,
  setControlled?: (value: T) => void,
): readonly [value: T, setValue: (value: T) => void] {
  const [own, setOwn] = useState(initial);
  const latest = useLatestRef(setControlled);
  const setValue = useCallback(
    (next: T) => {
      setOwn(() => next);
      latest.current?.(next);
    },
    [latest],
  );
  return [controlled !== undefined ? controlled : own, setValue];
}
