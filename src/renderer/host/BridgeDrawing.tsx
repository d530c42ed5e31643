export type SupportState = "standing" | "awaited" | "failed";

/** Everything is in percent of the drawing: it stretches with the window, and its strokes stay thin. */
const towers = [25, 75];
const cablesPerSide = 9;
const reach = 24;

/** The deck is the window; each of the two processes that carry it holds its half with a tower and its cables. */
export function BridgeDrawing({ supports }: { readonly supports: readonly SupportState[] }) {
  return (
    <svg className="bridge" viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
      {towers.map((x, index) => (
        <g key={x} className={supports[index]}>
          <path className="cables" d={drawCables(x)} />
          <path className="tower" d={`M${x} 4V100M${x - 1.5} 100H${x + 1.5}`} />
        </g>
      ))}
      <path
        className="deck"
        d={`M0 ${getDeckHeight(0)}Q50 ${2 * getDeckHeight(50) - getDeckHeight(0)} 100 ${getDeckHeight(100)}`}
      />
    </svg>
  );
}

function drawCables(tower: number): string {
  let path = "";
  for (let i = 1; i <= cablesPerSide; i++) {
    const distance = (reach * i) / cablesPerSide;
    const anchor = 44 - (40 * i) / cablesPerSide;
    for (const x of [tower - distance, tower + distance]) path += `M${tower} ${anchor}L${x} ${getDeckHeight(x)}`;
  }
  return path;
}

/** The deck rises towards the middle. */
function getDeckHeight(x: number): number {
  return 78 - (24 * x * (100 - x)) / 10_000;
}
