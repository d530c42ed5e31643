/** Where the two towers stand, on a picture 1440 wide. */
const towers = [438, 1002];
const steps = Array.from({ length: 74 }, (_, index) => index * 20 - 10);

/**
 * Draws a bridge over still water, as the markup of an SVG that fills its place from the bottom. It takes the colour of
 * the text around it. Style sheets can tell `.far` hills and `.sea` apart.
 */
export function createBridgePicture(): string {
  const span = `<path d="${drawCables()}" fill="none" stroke="currentcolor" stroke-width=".75" opacity=".55"/><path d="${drawDeck()}${drawPillars()}" fill="currentcolor"/>`;
  return `<svg viewBox="0 0 1440 360" preserveAspectRatio="xMidYMax slice" aria-hidden="true">
<defs><linearGradient id="sink" x2="0" y2="1"><stop stop-color="#fff" stop-opacity=".38"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient><mask id="water"><rect y="268" width="1440" height="92" fill="url(#sink)"/></mask></defs>
<path class="far" d="M0 268V236Q90 214 190 232T420 240Q520 220 640 238T900 244Q1010 224 1130 236T1330 222Q1400 214 1440 226V268Z" fill="currentcolor" opacity=".1"/>
<rect class="sea" y="268" width="1440" height="92" fill="currentcolor" opacity=".13"/>
<g id="span">${span}</g><g mask="url(#water)"><use href="#span" transform="matrix(1 0 0 -.42 0 381)"/></g>
<path d="M120 300h90M330 316h50M560 292h130M760 322h70M880 302h60M1090 318h120M1270 294h80M640 344h60M210 342h70M980 350h50" stroke="currentcolor" stroke-linecap="round" opacity=".35"/>
</svg>`;
}

/** The road is a little higher in the middle. */
function heightAt(x: number): number {
  return round(200 + 12.6 * ((x - 720) / 730) ** 2);
}

/** From each tower to both sides, the lowest cables first. */
function drawCables(): string {
  let path = "";
  for (const tower of towers)
    for (let cable = 1; cable <= 17; cable++)
      for (const side of [-1, 1]) {
        const end = round(tower + side * (14 + 15.6 * cable));
        path += `M${tower + side * 1.5} ${round(20 + 3.6 * cable)}L${end} ${heightAt(end)}`;
      }
  return path;
}

function drawDeck(): string {
  const upper = steps.map((x) => `${x} ${heightAt(x)}`);
  const lower = steps.map((x) => `${x} ${round(heightAt(x) + 6)}`).reverse();
  return `M${[...upper, ...lower].join("L")}Z`;
}

function drawPillars(): string {
  const high = towers.map(
    (x) => `M${x - 8} 262L${x - 2.5} 12H${x + 2.5}L${x + 8} 262ZM${x - 26} 262H${x + 26}L${x + 21} 271H${x - 21}Z`,
  );
  const low = [36, 100, 1340, 1404].map((x) => `M${x - 3} ${heightAt(x)}H${x + 3}V266H${x - 3}Z`);
  return [...high, ...low].join("");
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
