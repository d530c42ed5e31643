/** The units of weather values. */
export type WeatherUnit =
  | "dBZ"
  | "inch"
  | "inchesPerHour"
  | "mile"
  | "milesPerHour"
  | "fahrenheit"
  | "kilometer"
  | "kilometersPerHour"
  | "meter"
  | "metersPerHour"
  | "millimeter"
  | "millimetersPerHour"
  | "celsius";

export type WeatherUnitSystem = "metric" | "imperial";

type Convert = (value: number) => number;

const inch = 0.0254;
const mile = 1609.344;
const kilometer = 1000;
const millimeter = 0.001;
const scale =
  (from: number, to: number): Convert =>
  (value) =>
    (value * from) / to;
const keep: Convert = (value) => value;

/** What each unit becomes in a system. Units that both systems have are absent. */
const conversions: Readonly<
  Record<WeatherUnitSystem, Partial<Readonly<Record<WeatherUnit, readonly [Convert, WeatherUnit]>>>>
> = {
  metric: {
    inch: [scale(inch, millimeter), "millimeter"],
    inchesPerHour: [scale(inch, millimeter), "millimetersPerHour"],
    mile: [scale(mile, kilometer), "kilometer"],
    milesPerHour: [scale(mile, kilometer), "kilometersPerHour"],
    fahrenheit: [(value) => ((value - 32) * 5) / 9, "celsius"],
  },
  imperial: {
    kilometer: [scale(kilometer, mile), "mile"],
    kilometersPerHour: [scale(kilometer, mile), "milesPerHour"],
    meter: [scale(1, inch), "inch"],
    metersPerHour: [scale(1, inch), "inchesPerHour"],
    millimeter: [scale(millimeter, inch), "inch"],
    millimetersPerHour: [scale(millimeter, inch), "inchesPerHour"],
    celsius: [(value) => (value * 9) / 5 + 32, "fahrenheit"],
  },
};

/** Returns what converts a value of a unit into a system, and the unit that it has there. */
export function getUnitConverter(unit: WeatherUnit, system: WeatherUnitSystem): readonly [Convert, WeatherUnit] {
  return conversions[system][unit] ?? [keep, unit];
}
