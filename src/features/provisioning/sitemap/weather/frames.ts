/** One picture of the animation. */
export interface WeatherFrame {
  /** The address of its tiles, with {z}, {x} and {y} in it. */
  readonly address: string;
  /** In milliseconds since 1970. */
  readonly start: number;
  readonly end: number;
}

/** Reads the times out of addresses: "ts" and "fts" hold them in seconds. Frames without them are left out. */
export function readFrames(addresses: readonly string[]): readonly WeatherFrame[] {
  return addresses
    .map((address) => {
      const query = new URLSearchParams(address.slice(address.indexOf("?") + 1));
      const read = (name: string) => Number.parseInt(query.get(name) ?? "", 10) * 1000;
      return { address, start: read("ts"), end: read("fts") };
    })
    .filter(({ start, end }) => start <= end)
    .sort((a, b) => a.start - b.start);
}

/** Returns the first and the last time that the frames cover; `undefined` when there are none. */
export function parseTimeRange(frames: readonly WeatherFrame[]): readonly [start: number, end: number] | undefined {
  if (frames.length === 0) return undefined;
  return [frames[0].start, Math.max(...frames.map(({ end }) => end))];
}

/** Returns the time after a step of the animation. After the end it starts again, or stays there. */
export function advance(time: number, step: number, [start, end]: readonly [number, number], loops: boolean): number {
  if (time + step <= end) return time + step;
  return loops ? start : end;
}
