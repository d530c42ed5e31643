/*
 * Makes up weather for the map: one route returns the addresses of a series of pictures with a
 * legend, the other draws a tile of such a picture. Only the address joins them: its `ts` decides
 * how far the waves have moved, so no weather is stored and the same address gives the same tile.
 * Both use one table of kinds, which keeps the legend in step with the colours of the tiles.
 */
import type { WeatherOptions } from "#clients/site/siteRecords.ts";
import { type PublicCall, type Routes, ServiceError } from "./createRequestListener.ts";
import { getTileExtent, mercatorEdge, readTile } from "./maps/mercatorTiles.ts";
import { sendBytes } from "./maps/sendBytes.ts";
import { writePng } from "./maps/writePng.ts";
import type { Rights } from "./Rights.ts";

/** Red, green, blue, and how opaque it is. */
type Color = readonly [number, number, number, number];

interface Kind {
  readonly unit: string;
  /** Where the values of most places lie among the colours, from 0 to 1. */
  readonly usual: number;
  /** The values of the colours, at equal distances. */
  readonly values: readonly number[];
  /**
   * Needs as many entries as `values`, because the legend pairs them by index, and at least two,
   * because `mix` blends neighbours.
   */
  readonly colors: readonly Color[];
}

const kinds: Readonly<Record<string, Kind>> = {
  radar: {
    unit: "dBZ",
    usual: 0.05,
    values: [5, 20, 35, 50, 65],
    colors: [
      [90, 160, 230, 0],
      [60, 130, 220, 170],
      [60, 180, 90, 200],
      [240, 200, 60, 220],
      [210, 50, 50, 230],
    ],
  },
  temperature: {
    unit: "celsius",
    usual: 0.55,
    values: [-20, -5, 10, 25, 40],
    colors: [
      [110, 90, 200, 170],
      [80, 150, 230, 170],
      [110, 200, 150, 170],
      [240, 190, 80, 170],
      [215, 70, 50, 170],
    ],
  },
};

/** Seconds that a picture holds, and how many there are, half of them forecasts. */
const [interval, count] = [600, 12];
/** The width of a tile in pixels. The weather has no fine lines. */
const size = 64;

/** Made-up weather. Its pictures need no token. */
export function createWeatherRoutes(origin: string, rights: Rights): Routes {
  return {
    "GET /map/daxels/{id}/weather/{name}": ({ user, params: { id, name } }): WeatherOptions => {
      rights.expect(user, id, "daxels_read");
      const { unit, values, colors } = findKind(name);
      // Rounds down to a whole interval and goes back half the series. At second 1,000,000 that is
      // (1666 - 6) * 600 = 996,000, and the last picture starts at 1,002,600. Within one interval
      // the addresses stay the same.
      const first = (Math.floor(Date.now() / 1000 / interval) - count / 2) * interval;
      const animationUrls = Array.from({ length: count }, (_, i) => {
        const start = first + i * interval;
        // `{z}`, `{x}` and `{y}` have no dollar sign: they stay in the text for the map to fill
        // in.
        return `${origin}/map/weather/${name}/{z}/{x}/{y}.png?ts=${start}&fts=${start + interval}`;
      });
      const stops = colors.map(([red, green, blue], i) => ({
        color: `rgb(${red} ${green} ${blue})`,
        value: values[i],
      }));
      return { animationUrls, unit, colors: stops };
    },
  };
}

export const weatherTileRoutes: Routes<PublicCall> = {
  "GET /map/weather/{name}/{level}/{column}/{row}.png": (call) => {
    const { level, column, row } = readTile(call);
    const { colors, usual } = findKind(call.params.name);
    const { left, top, right } = getTileExtent(level, column, row);
    const hours = call.query.getNumber("ts", 0, 0, Number.MAX_SAFE_INTEGER) / 3600;
    const pixels = new Uint8Array(size * size * 4);
    for (let y = 0; y < size; y++)
      for (let x = 0; x < size; x++) {
        // Positions are fractions of `mercatorEdge`, so the waves lie in the same place at each
        // zoom level and neighbouring tiles join.
        const step = (right - left) / size / mercatorEdge;
        // Rows count downwards while the map's y grows upwards, hence the minus.
        const change = getChange(left / mercatorEdge + x * step, top / mercatorEdge - y * step, hours);
        // Radar starts from 0.05, so wherever the waves fall below -0.05 the strength is 0 and the
        // pixel gets the first colour, whose opacity is 0: a clear sky.
        pixels.set(mix(colors, Math.min(Math.max(usual + change, 0), 1)), (y * size + x) * 4);
      }
    sendBytes(call.response, "image/png", writePng(size, size, pixels));
  },
};

function findKind(name: string): Kind {
  // A plain lookup would also find inherited names such as "constructor".
  if (Object.hasOwn(kinds, name)) return kinds[name];
  throw new ServiceError(
    404,
    "WeatherNotFound",
    `There is no weather "${name}"; known: ${Object.keys(kinds).join(", ")}`,
  );
}

/** Waves of several lengths that move to the east. */
function getChange(x: number, y: number, hours: number): number {
  const wave = (length: number, speed: number) =>
    Math.sin((x / length - (hours % 1000) * speed) * 6.28) * Math.cos((y / length + x / length / 3) * 6.28);
  // The weights add up to 0.65. Radar therefore stays at or below 0.7, short of its last colour,
  // while temperature, around 0.55, can reach both ends.
  return 0.35 * wave(0.08, 0.05) + 0.2 * wave(0.021, 0.2) + 0.1 * wave(0.0067, 0.6);
}

function mix(colors: readonly Color[], strength: number): number[] {
  // With five colours a strength of 0.55 gives place 2.2: a fifth of the way from the third to the
  // fourth. For temperature, red becomes 110 + 130 * 0.2 = 136.
  const place = strength * (colors.length - 1);
  // At strength 1 the place is the last colour itself; the limit keeps `index + 1` within the
  // list, and the blend then gives exactly that colour.
  const index = Math.min(Math.floor(place), colors.length - 2);
  return colors[index].map((value, i) => Math.round(value + (colors[index + 1][i] - value) * (place - index)));
}
