/** A cable-stayed bridge, seen from the side. */
export interface BridgeShape {
  /** Where the towers stand. */
  readonly towers: readonly number[];
  /** Where the first cable leaves a tower, and how far below it the next one does. */
  readonly top: number;
  readonly drop: number;
  /** How far from the tower the first cable meets the deck, and how far from that one the next. */
  readonly reach: number;
  readonly spacing: number;
  readonly cableCount: number;
  /** The height of the deck at a place. */
  readonly deckAt: (x: number) => number;
}

/** Returns an SVG path with the cables to both sides of each tower. */
export function drawCables({ towers, top, drop, reach, spacing, cableCount, deckAt }: BridgeShape): string {
  const lines: string[] = [];
  for (const tower of towers)
    for (let cable = 0; cable < cableCount; cable++)
      for (const side of [-1, 1]) {
        const x = tower + side * (reach + cable * spacing);
        lines.push(`M${tower} ${(top + cable * drop).toFixed(1)}L${x.toFixed(1)} ${deckAt(x).toFixed(1)}`);
      }
  return lines.join("");
}

/** Returns an SVG path along the upper edge of the deck. */
export function drawDeck({ deckAt }: BridgeShape, from: number, to: number): string {
  const points = Array.from({ length: 25 }, (_, i) => from + ((to - from) * i) / 24);
  return `M${points.map((x) => `${x.toFixed(1)} ${deckAt(x).toFixed(1)}`).join("L")}`;
}

const wideBridge: BridgeShape = {
  towers: [438, 1002],
  top: 23.6,
  drop: 3.6,
  reach: 29.6,
  spacing: 15.6,
  cableCount: 17,
  deckAt: (x) => 200 + 12.6 * ((x - 720) / 730) ** 2,
};

/** The SVG paths of a bridge over calm water, on a picture 1440 wide and 360 high. The water begins at 268. */
export const landscapePaths = {
  hills: "M0 268V236Q90 214 190 232T420 240Q520 220 640 238T900 244Q1010 224 1130 236T1330 222Q1400 214 1440 226V268Z",
  cables: drawCables(wideBridge),
  /** A line to be drawn 6 wide and 3 lower. */
  deck: drawDeck(wideBridge, -10, 1450),
  pillars:
    "M430 262 435.5 12H440.5L446 262ZM994 262 999.5 12H1004.5L1010 262ZM412 262H464L459 271H417ZM976 262H1028L1023 271H981Z" +
    "M33 214H39V266H33ZM97 213H103V266H97ZM1337 213H1343V266H1337ZM1401 214H1407V266H1401Z",
} as const;
