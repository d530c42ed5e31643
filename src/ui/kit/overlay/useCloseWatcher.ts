import { useEffect } from "react";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";

export interface CloseWatcherOptions {
  readonly open: boolean;
  readonly setOpen: (isOpen: boolean) => void;
}

/** Closes something when the system asks to: by Escape where no control has taken that key, or by a gesture that leads back. */
export function useCloseWatcher({ open, setOpen }: CloseWatcherOptions): void {
  const close = useUnreactiveCallback(() => setOpen(false));
  useEffect(() => {
    if (!open) return;
    const watcher = new CloseWatcher();
    watcher.onclose = close;
    return () => watcher.destroy();
  }, [open, close]);
}
