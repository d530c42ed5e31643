import { useEffect, useState } from "react";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";

/** Within this time the graphics mostly come back after a crash, in milliseconds. */
const patience = 10_000;

/** Whether the graphics were lost and don't come back. Chromium gives them up after several crashes. */
export function useGraphicsLoss(): boolean {
  const [isLost, setLost] = useState(false);
  useEffect(() => {
    if (!VarnixApp.initialized) return;
    const { renderSystem } = AppServices;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      timer ??= setTimeout(() => setLost(true), patience);
    };
    const stop = () => {
      clearTimeout(timer);
      timer = undefined;
      setLost(false);
    };
    if (renderSystem.isContextLost) wait();
    const removers = [renderSystem.onContextLost.addListener(wait), renderSystem.onContextRestored.addListener(stop)];
    return () => {
      clearTimeout(timer);
      for (const remove of removers) remove();
    };
  }, []);
  return isLost;
}
