import { useId } from "react";
import "./Bridge.css";

interface BridgeShape {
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

const large: BridgeShape = {
  towers: [438, 1002],
  top: 23.6,
  drop: 3.6,
  reach: 29.6,
  spacing: 15.6,
  cableCount: 17,
  deckAt: (x) => 200 + 12.6 * ((x - 720) / 730) ** 2,
};
const small: BridgeShape = {
  towers: [45, 135],
  top: 3,
  drop: 0.7,
  reach: 6,
  spacing: 3.2,
  cableCount: 12,
  deckAt: (x) => 32.25 + 1.75 * ((x - 90) / 88) ** 2,
};

function drawCables({ towers, top, drop, reach, spacing, cableCount, deckAt }: BridgeShape): string {
  const lines: string[] = [];
  for (const tower of towers)
    for (let cable = 0; cable < cableCount; cable++)
      for (const side of [-1, 1]) {
        const x = tower + side * (reach + cable * spacing);
        lines.push(`M${tower} ${(top + cable * drop).toFixed(1)}L${x.toFixed(1)} ${deckAt(x).toFixed(1)}`);
      }
  return lines.join("");
}

function drawDeck({ deckAt }: BridgeShape, from: number, to: number): string {
  const points = Array.from({ length: 25 }, (_, i) => from + ((to - from) * i) / 24);
  return `M${points.map((x) => `${x.toFixed(1)} ${deckAt(x).toFixed(1)}`).join("L")}`;
}

const largeCables = drawCables(large);
const largeDeck = drawDeck(large, -10, 1450);
const smallCables = drawCables(small);
const smallDeck = drawDeck(small, 2, 178);

/** A small bridge for the foot of the sidebar. */
export function SmallBridge() {
  return (
    <svg className="small-bridge" viewBox="0 0 180 44" aria-hidden="true">
      <path d="M45 2V42M135 2V42" strokeWidth="1.6" />
      <path d={smallCables} strokeWidth=".5" opacity=".8" />
      <path d={smallDeck} strokeWidth="1.8" />
    </svg>
  );
}

/** A bridge over calm water, as wide as the page. */
export function Landscape() {
  const id = useId();
  return (
    <svg className="landscape" viewBox="0 0 1440 360" preserveAspectRatio="xMidYMax slice" aria-hidden="true">
      <defs>
        <linearGradient id={`${id}-sink`} x2="0" y2="1">
          <stop stopColor="#fff" stopOpacity=".38" />
          <stop offset="1" stopColor="#fff" stopOpacity="0" />
        </linearGradient>
        <mask id={`${id}-water`}>
          <rect y="268" width="1440" height="92" fill={`url(#${id}-sink)`} />
        </mask>
      </defs>
      <path
        className="far"
        d="M0 268V236Q90 214 190 232T420 240Q520 220 640 238T900 244Q1010 224 1130 236T1330 222Q1400 214 1440 226V268Z"
      />
      <rect className="sea" y="268" width="1440" height="92" />
      <g id={`${id}-span`}>
        <path d={largeCables} strokeWidth=".75" opacity=".55" />
        <path d={largeDeck} strokeWidth="6" transform="translate(0 3)" />
        <path
          fill="currentcolor"
          stroke="none"
          d="M430 262 435.5 12H440.5L446 262ZM994 262 999.5 12H1004.5L1010 262ZM412 262H464L459 271H417ZM976 262H1028L1023 271H981ZM33 214H39V266H33ZM97 213H103V266H97ZM1337 213H1343V266H1337ZM1401 214H1407V266H1401Z"
        />
      </g>
      <g mask={`url(#${id}-water)`}>
        <use href={`#${id}-span`} transform="matrix(1 0 0 -.42 0 381)" />
      </g>
    </svg>
  );
}
