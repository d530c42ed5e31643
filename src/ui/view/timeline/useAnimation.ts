import { useEffect } from "react";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";

export interface AnimationStep {
  /** Milliseconds since the frame before; 0 for the first one. */
  readonly delta: number;
}

/** Calls back with each frame while something plays. */
export function useAnimation(onAnimate: (step: AnimationStep) => void, playing = true): void {
  const animate = useUnreactiveCallback(onAnimate);
  useEffect(() => {
    if (!playing) return;
    let last: number | undefined;
    const step = (time: number) => {
      const delta = last === undefined ? 0 : time - last;
      last = time;
      request = requestAnimationFrame(step);
      animate({ delta });
    };
    let request = requestAnimationFrame(step);
    return () => cancelAnimationFrame(request);
  }, [playing, animate]);
}
