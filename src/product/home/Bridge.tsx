/*
 * Draws two decorative bridges as SVG, both hidden from assistive technology. The small one gets
 * its cables and deck from a shape that is turned into paths once, when the module loads. The wide
 * one uses ready paths and mirrors them in the water.
 */
import { useId } from "react";
import { type BridgeShape, drawCables, drawDeck, landscapePaths } from "#common/host/bridgePaths.ts";
import "./Bridge.css";

/**
 * The towers' x values must match the two vertical lines that `SmallBridge` draws at 45 and 135.
 */
const small: BridgeShape = {
  towers: [45, 135],
  top: 3,
  drop: 0.7,
  reach: 6,
  spacing: 3.2,
  cableCount: 12,
  // A shallow arch, as y grows downwards: 32.25 in the middle at x = 90, and 34 at the ends, x = 2
  // and x = 178.
  deckAt: (x) => 32.25 + 1.75 * ((x - 90) / 88) ** 2,
};

const smallCables = drawCables(small);
const smallDeck = drawDeck(small, 2, 178);
const { hills, cables, deck, pillars } = landscapePaths;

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
  // Keeps the ids for gradient, mask and span apart from those of another drawing on the page. The
  // mirrored span is moved by 381 and scaled by -.42, so the waterline at 268 lands on about
  // 268.4, and the reflection meets it.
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
      <path className="far" d={hills} />
      <rect className="sea" y="268" width="1440" height="92" />
      <g id={`${id}-span`}>
        <path d={cables} strokeWidth=".75" opacity=".55" />
        <path d={deck} strokeWidth="6" transform="translate(0 3)" />
        <path d={pillars} fill="currentcolor" stroke="none" />
      </g>
      <g mask={`url(#${id}-water)`}>
        <use href={`#${id}-span`} transform="matrix(1 0 0 -.42 0 381)" />
      </g>
    </svg>
  );
}
