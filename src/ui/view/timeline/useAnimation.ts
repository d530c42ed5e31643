import { useEffect } from "react";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { requestFrame } from "#ui/kit/foundation/requestFrame.ts";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";

export interface AnimationStep {
  /** Milliseconds since the frame before; 0 for the first one. */
  readonly delta: number;
}

/** Calls back with each frame while something plays. */
export function useAnimation(onAnimate: (step: AnimationStep) => void, playing = true): void {
  const animate = useUnreactiveCallback(onAnimate);
  const view = useOwnWindow();
  useEffect(() => {
    if (!playing) return;
    let last: number | undefined;
    const step = (time: number) => {
      const delta = last === undefined ? 0 : time - last;
      last = time;
      cancelFrame = requestFrame(view, step);
      animate({ delta });
    };
    let cancelFrame = requestFrame(view, step);
    return () => cancelFrame();
  }, [playing, animate, view]);
}
