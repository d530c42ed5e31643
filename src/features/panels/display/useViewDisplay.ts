/*
 * Gives components the display state of a viewport together with functions that change it. The
 * functions write to the viewport, and listeners on its events look up the matching render mode
 * and force a render, during which sky and sun time are read afresh. Flags are read from the
 * viewport at the moment isOn is called.
 */
import { useEffect, useReducer, useState } from "react";
import { DisplayStyle3dSettings } from "#common/display/DisplayStyle3dSettings.ts";
import type { SkyBoxProps } from "#common/display/SkyBox.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { findMatchingRenderMode } from "./findMatchingRenderMode.ts";
import { displayStyleFieldArray, getModeSettings, type ViewDisplayRenderModes } from "./renderModes.ts";
import { ViewFlagNames } from "./viewFlagNames.ts";

/** Skies of other kinds are shown with these colours. */
export const defaultSkyboxColors = {
  zenithColor: 0xc48c5c,
  skyColor: 0xf2e5d6,
  groundColor: 0xacb6ba,
  nadirColor: 0x5e686e,
};

export interface ViewDisplay {
  /** Absent for a view whose look isn't one of ours. */
  readonly renderMode: ViewDisplayRenderModes | undefined;
  /** In two colours, whatever the view has. */
  readonly skyBox: SkyBoxProps | undefined;
  /** When the shadows are as they are shown. */
  readonly sunTime: Date | undefined;
  isOn(name: ViewFlagNames): boolean;
  toggle(name: ViewFlagNames): void;
  applyRenderMode(name: ViewDisplayRenderModes): void;
}

/** Follows how a 3D view is displayed, and changes it. */
export function useViewDisplay(viewport: ScreenViewport | undefined): ViewDisplay {
  const [renderMode, setRenderMode] = useState(() => viewport && findMatchingRenderMode(viewport));
  // The count itself has no meaning. Raising it renders again even if the render mode stays the
  // same, as when just a flag has changed.
  const [, update] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!viewport) return;
    const follow = () => {
      // A 2D view leaves the choice as it was.
      const found = findMatchingRenderMode(viewport);
      if (found) setRenderMode(found);
      update();
    };
    // Catches up with changes made between the render and this effect, and with another viewport,
    // for which the initializer of the state doesn't run again.
    follow();
    const removals = [viewport.onChangeView.addListener(follow), viewport.onDisplayStyleChanged.addListener(follow)];
    return () => {
      for (const remove of removals) remove();
    };
  }, [viewport]);

  const settings = viewport?.displayStyle.settings;
  // The check below compares with undefined, so a time of 0 still becomes a Date.
  const sunTime = settings instanceof DisplayStyle3dSettings ? settings.sunTime : undefined;
  return {
    renderMode,
    skyBox: viewport && readSkyBox(viewport),
    sunTime: sunTime === undefined ? undefined : new Date(sunTime),
    isOn: (name) => {
      if (!viewport) return false;
      return name === ViewFlagNames.Skybox ? (readSkyBox(viewport)?.display ?? false) : viewport.viewFlags[name];
    },
    toggle: (name) => {
      if (!viewport) return;
      if (name !== ViewFlagNames.Skybox) {
        viewport.viewFlags = viewport.viewFlags.with(name, !viewport.viewFlags[name]);
        return;
      }
      // The whole environment is read and sent back with one member changed, so the ground and the
      // colours of the sky go along as they are. A missing sky counts as off and is switched on.
      const { environment } = viewport.displayStyle.settings.toOverrides({ includeAll: true });
      const display = !environment?.sky?.display;
      viewport.overrideDisplayStyle({ environment: { ...environment, sky: { ...environment?.sky, display } } });
    },
    applyRenderMode: (name) => {
      const entry = displayStyleFieldArray.find((mode) => mode.name === name);
      if (entry) viewport?.overrideDisplayStyle(getModeSettings(entry));
    },
  };
}

function readSkyBox(viewport: Viewport): SkyBoxProps | undefined {
  const { environment } = viewport.displayStyle.settings.toOverrides({ includeAll: true });
  const sky = environment?.sky;
  // A two-coloured sky is returned as it is. Any other keeps members such as display, but loses
  // its image, and the default colours win over its own because they are spread last.
  return sky?.twoColor ? sky : { ...sky, image: undefined, twoColor: true, ...defaultSkyboxColors };
}
