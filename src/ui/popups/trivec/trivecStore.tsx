import { type PropsWithChildren, useEffect } from "react";
import { create } from "zustand";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

interface TrivecState {
  /** Whether the view in which the pointer moved last shows space, and not a drawing. */
  readonly is3d: boolean;
}

export const useTrivecStore = create<TrivecState>(() => ({ is3d: false }));

/** Keeps the store up to date, for as long as it is there. */
export function TrivecStoreProvider({ children }: PropsWithChildren) {
  useEffect(followPointer, []);
  return children;
}

function followPointer(): () => void {
  const { viewManager } = VarnixApp;
  const endings = new Map<ScreenViewport, AbortController>();
  const follow = (viewport: ScreenViewport) => {
    const ending = new AbortController();
    endings.set(viewport, ending);
    const update = () => {
      const is3d = viewport.view.is3d();
      if (useTrivecStore.getState().is3d !== is3d) useTrivecStore.setState({ is3d });
    };
    viewport.parentDiv.addEventListener("pointermove", update, { signal: ending.signal });
  };
  for (const viewport of viewManager) follow(viewport);
  const removals = [
    viewManager.onViewOpen.addListener(follow),
    viewManager.onViewClose.addListener((viewport) => {
      endings.get(viewport)?.abort();
      endings.delete(viewport);
    }),
  ];
  return () => {
    for (const remove of removals) remove();
    for (const ending of endings.values()) ending.abort();
  };
}
