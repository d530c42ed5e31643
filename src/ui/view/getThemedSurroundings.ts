import type { Environment } from "#common/display/Environment.ts";
import { SkyBox, type SkyGradient } from "#common/display/SkyBox.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";

/** What lies behind a model in a 3D view. */
export interface Surroundings {
  readonly environment: Environment;
  readonly backgroundColor: ColorDef;
}

/** As light as paper, from 0 to 1. */
const paperLightness = 0.85;
const paperColors = {
  zenithColor: ColorDef.from(205, 221, 236).toJSON(),
  skyColor: ColorDef.from(243, 247, 251).toJSON(),
  groundColor: ColorDef.from(249, 251, 253).toJSON(),
  nadirColor: ColorDef.from(255, 255, 255).toJSON(),
};
const nightColors = {
  zenithColor: ColorDef.from(15, 34, 56).toJSON(),
  skyColor: ColorDef.from(24, 44, 67).toJSON(),
  groundColor: ColorDef.from(20, 38, 59).toJSON(),
  nadirColor: ColorDef.from(16, 36, 58).toJSON(),
};

/** Returns a pale sky for views that nobody has chosen one for. */
export function getPaperSurroundings(environment: Environment): Surroundings {
  const sky = new SkyBox(environment.sky.gradient.clone(paperColors));
  return {
    environment: environment.clone({ displaySky: true, sky }),
    backgroundColor: ColorDef.fromJSON(paperColors.skyColor),
  };
}

/**
 * Returns how a theme shows what lies behind a model. A pale sky is only paper, which is dark in the dark theme. Every
 * other sky belongs to the picture and stays.
 */
export function getThemedSurroundings(surroundings: Surroundings, theme: "light" | "dark"): Surroundings {
  const { displaySky, sky } = surroundings.environment;
  const hasPicture = sky.constructor !== SkyBox;
  if (theme === "light" || !displaySky || hasPicture || !isPaper(sky.gradient)) return surroundings;
  return {
    environment: surroundings.environment.clone({ sky: new SkyBox(sky.gradient.clone(nightColors)) }),
    // Lines that would be lost on it are drawn in another colour.
    backgroundColor: ColorDef.fromJSON(nightColors.groundColor),
  };
}

function isPaper({ zenithColor, skyColor, groundColor, nadirColor }: SkyGradient): boolean {
  return [zenithColor, skyColor, groundColor, nadirColor].every((color) => color.toHSL().l >= paperLightness);
}
