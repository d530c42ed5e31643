/*
 * Compares computed sun angles and times with reference values, within tolerances, and sends the
 * JSON of environments, skies and lights through their classes and back. What comes back shows
 * which values count as defaults and how bad input is read. Each test builds its own objects, so
 * their order doesn't matter.
 */
import { describe, expect, test } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { Wavelengths } from "./Atmosphere.ts";
import {
  calculateSolarAngles,
  calculateSolarDirection,
  calculateSolarDirectionFromAngles,
  calculateSunriseOrSunset,
} from "./calculateSolarDirection.ts";
import { Environment, type EnvironmentProps } from "./Environment.ts";
import { AmbientLight, LightSettings, type LightSettingsProps, SolarLight } from "./LightSettings.ts";
import { SkyBox, SkyBoxImageType, SkyCube, SkySphere } from "./SkyBox.ts";

const at = (latitude: number, longitude: number): Cartographic => Cartographic.fromDegrees({ latitude, longitude });

describe("the sun", () => {
  // As NOAA's solar calculator and almanacs give them.
  test.each([
    ["London, noon in June", "2024-06-21T12:02:00Z", at(51.4779, 0), 180, 61.96],
    ["Sydney, noon in December", "2023-12-22T01:54:00Z", at(-33.8688, 151.2093), 0, 79.57],
    ["Denver, a morning in March", "2024-03-20T14:00:00Z", at(39.7392, -104.9903), 98.7, 10.4],
  ])("stands over %s", (_, time, place, azimuth, elevation) => {
    const angles = calculateSolarAngles(new Date(time), place);
    // Azimuths wrap at 360, so a plain difference won't do. If Sydney came out as 359.6 against
    // the expected 0, (359.6 + 540) % 360 - 180 gives -0.4, which is within a degree.
    expect(Math.abs(((angles.azimuth - azimuth + 540) % 360) - 180)).toBeLessThan(1);
    expect(Math.abs(angles.elevation - elevation)).toBeLessThan(0.3);
    // The vector points away from the sun, so z is negative whenever the sun is above the horizon.
    expect(calculateSolarDirection(new Date(time), place).z).toBeLessThan(0);
  });

  test("rises and sets on time, and not at all in the polar summer", () => {
    // The hour has no effect: the calculation starts from midnight UTC of this day.
    const date = new Date("2024-06-20T15:00:00Z");
    const toText = (sunrise: boolean): string =>
      calculateSunriseOrSunset(date, at(51.5074, -0.1278), sunrise).toISOString();
    // Fifteen characters reach to the tens of the minutes, so sunrise may fall anywhere from 03:40
    // to 03:49.
    expect([toText(true).slice(0, 15), toText(false).slice(0, 15)]).toEqual(["2024-06-20T03:4", "2024-06-20T20:2"]);
    // At 80 degrees north the cosine of the hour angle is about -2.5. `Math.acos` makes that NaN,
    // which passes through the sum into the date.
    expect(calculateSunriseOrSunset(date, at(80, 0), true).getTime()).toBeNaN();
  });

  test.each([
    [0, 90, [0, 0, -1]],
    [0, 0, [0, -1, 0]],
    [90, 0, [-1, 0, 0]],
  ])("azimuth %i and elevation %i", (azimuth, elevation, [x, y, z]) => {
    // Needs a tolerance, because the cosine of 90 degrees comes out as about 6e-17 instead of 0.
    expect(calculateSolarDirectionFromAngles({ azimuth, elevation }).isAlmostEqual({ x, y, z })).toBe(true);
  });
});

describe("environment", () => {
  test("goes through JSON and back", () => {
    // `aboveColor: 0` and `display: false` are falsy on purpose: a truthiness test when reading or
    // writing would lose them.
    const props: EnvironmentProps = {
      sky: {
        display: true,
        twoColor: true,
        zenithColor: 5,
        image: { type: SkyBoxImageType.Spherical, texture: "0x5" },
      },
      ground: { display: false, elevation: 3, aboveColor: 0 },
      atmosphere: { display: true, exposure: 3, wavelengths: { r: 1, g: 2, b: 3 } },
    };
    expect(Environment.fromJSON(props).toJSON()).toEqual(props);
    const shown = Environment.fromJSON(props).withDisplay({ ground: true });
    expect([shown.displaySky, shown.displayGround]).toEqual([true, true]);
  });

  test("names the textures that are elements", () => {
    // Only "0x1" and "0x5" are element ids. File names, the empty string and "0" must not be
    // listed.
    const cube = { front: "0x1", back: "b.png", top: "", bottom: "0", left: "0x5", right: "r" };
    expect(new SkyCube(cube).textureIds).toEqual(["0x1", "0x5"]);
    expect(new SkySphere("sky.png").textureIds).toEqual([]);
    expect(SkyBox.fromJSON(new SkyCube(cube).toJSON())).toEqual(new SkyCube(cube));
  });

  test("light without a wavelength isn't scattered", () => {
    // The cast lets a string past the type checker, as malformed JSON would bring it. Both it and
    // the negative number are read as 0.
    const wavelengths = Wavelengths.fromJSON({ r: -5, g: "x" as never, b: 400 });
    expect(wavelengths.toJSON()).toEqual({ r: 0, g: 0, b: 400 });
    expect(wavelengths.toScatteringCoefficients(2)).toEqual({ r: 0, g: 0, b: 2 });
  });
});

describe("LightSettings", () => {
  test("goes through JSON and back without defaults", () => {
    const props: LightSettingsProps = {
      solar: { direction: [0, 0, -1], intensity: 2, alwaysEnabled: false, timePoint: 5 },
      ambient: { color: { r: 1, g: 2, b: 3 }, intensity: 0.5 },
      hemisphere: { lowerColor: { r: 9, g: 9, b: 9 } },
      portrait: { intensity: 0 },
      specularIntensity: 3,
    };
    expect(LightSettings.fromJSON(props).toJSON()).toEqual(props);
    // These are the default values of ambient light, so the whole `ambient` member goes, not just
    // its contents.
    expect(LightSettings.fromJSON({ ambient: { color: { r: 0, g: 0, b: 0 }, intensity: 0.2 } }).toJSON()).toEqual({});
  });

  test("the sun in another place no longer stands for its time", () => {
    const sun = new SolarLight({ timePoint: 5 });
    // A direction given without a time makes the stored time wrong, so it is dropped; changing the
    // intensity leaves it valid.
    expect(sun.clone({ direction: [0, 0, -1] }).timePoint).toBeUndefined();
    expect(sun.clone({ intensity: 2 }).timePoint).toBe(5);
  });

  test("a change of ambient light keeps the rest", () => {
    const light = new AmbientLight({ intensity: 0.5 });
    expect(light.clone()).toBe(light);
    // 0.5 differs from the default 0.2, so a clone that started from defaults would be noticed.
    expect(light.clone({ color: { r: 1, g: 1, b: 1 } }).toJSON()).toEqual({
      color: { r: 1, g: 1, b: 1 },
      intensity: 0.5,
    });
  });
});
