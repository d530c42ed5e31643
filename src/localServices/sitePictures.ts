/** The symbols of pins, drawn in 24 by 24. */
const symbols: Readonly<Record<string, { readonly color: string; readonly path: string }>> = {
  issues: { color: "#c2410c", path: "M12 6v7M12 17v.5" },
  inspections: { color: "#0f766e", path: "M7 12.5l3.5 3.5L17 8.5" },
};

/** The small ones at the corners of pins, drawn in 12 by 12: a clock, an arrow up, and a cross. */
const statuses: Readonly<Record<string, { readonly color: string; readonly path: string }>> = {
  overdue: { color: "#b91c1c", path: "M6 3.4V6l1.8 1.2" },
  urgent: { color: "#b45309", path: "M6 8.8V3.4M3.9 5.3L6 3.2l2.1 2.1" },
  unsynced: { color: "#64748b", path: "M4.2 4.2l3.6 3.6M7.8 4.2L4.2 7.8" },
};

/** The ground floor of the sample building. */
const plan =
  `<path fill="#fff" fill-opacity=".85" stroke="#1e3a5f" stroke-width="6" d="M3 3h594v294H3z"/>` +
  `<path fill="none" stroke="#1e3a5f" stroke-width="3" d="M3 110h220M223 3v60M223 95v40M360 3v180M360 215v82M3 190h130M165 190h58v107M360 130h100M492 130h105"/>` +
  `<g fill="#1e3a5f" font-family="sans-serif" font-size="20"><text x="70" y="65">Office</text><text x="60" y="155">Office</text><text x="60" y="250">Store</text><text x="260" y="160">Hall</text><text x="440" y="75">Meeting</text><text x="440" y="220">Canteen</text></g>`;

/** Simple views of the site: the colours of sky, building and ground. */
const photos: Readonly<Record<string, readonly [string, string, string]>> = {
  entrance: ["#bfdbfe", "#e7e5e4", "#65a30d"],
  roof: ["#fde68a", "#a8a29e", "#57534e"],
  courtyard: ["#c7d2fe", "#d6d3d1", "#4d7c0f"],
};

/**
 * Draws a picture of the map service as SVG: "issues_pin", "issues_icon" and the like, the marks "overdue", "urgent" and
 * "unsynced", and the photos, small ones with "_small". `undefined` for others.
 */
export function readSitePicture(id: string): string | undefined {
  const [name, kind] = id.split("_");
  if (Object.hasOwn(symbols, name) && (kind === "pin" || kind === "icon")) {
    const { color, path } = symbols[name];
    const line = `<path d="${path}" fill="none" stroke="#fff" stroke-width="2.4" stroke-linecap="round"/>`;
    if (kind === "icon") return toSvg(24, 24, `<circle cx="12" cy="12" r="11" fill="${color}"/>${line}`);
    const drop = "M12 31C6 23 1 18 1 12a11 11 0 0 1 22 0c0 6-5 11-11 19z";
    return toSvg(24, 32, `<path d="${drop}" fill="${color}" stroke="#fff"/>${line}`);
  }
  if (id === "plan") return toSvg(600, 300, plan);
  if (kind === undefined && Object.hasOwn(statuses, name)) {
    const { color, path } = statuses[name];
    const sign = `<path d="${path}" fill="none" stroke="#fff" stroke-width="1.2" stroke-linecap="round"/>`;
    return toSvg(12, 12, `<circle cx="6" cy="6" r="5.4" fill="${color}" stroke="#fff"/>${sign}`);
  }
  if (Object.hasOwn(photos, name) && (kind === undefined || kind === "small")) {
    const [sky, building, ground] = photos[name];
    const windows = `<path d="M125 95h150M125 130h150M125 165h150" stroke="#475569" stroke-width="16" stroke-dasharray="22 10"/>`;
    const scene = `<path fill="${sky}" d="M0 0h400v300H0z"/><path fill="${ground}" d="M0 200h400v100H0z"/><path fill="${building}" d="M110 70h180v140H110z"/>`;
    const [width, height] = kind ? [120, 90] : [800, 600];
    return toSvg(width, height, scene + windows, "0 0 400 300");
  }
  return undefined;
}

function toSvg(width: number, height: number, content: string, viewBox = `0 0 ${width} ${height}`): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${viewBox}">${content}</svg>`;
}
