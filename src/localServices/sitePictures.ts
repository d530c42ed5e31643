/** The symbols of pins, drawn in 24 by 24. */
const symbols: Readonly<Record<string, { readonly color: string; readonly path: string }>> = {
  issues: { color: "#c2410c", path: "M12 6v7M12 17v.5" },
  inspections: { color: "#0f766e", path: "M7 12.5l3.5 3.5L17 8.5" },
};

/** The small ones at the corners of pins. */
const statuses: Readonly<Record<string, string>> = { overdue: "#dc2626", urgent: "#f59e0b", unsynced: "#64748b" };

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
  if (kind === undefined && Object.hasOwn(statuses, name))
    return toSvg(12, 12, `<circle cx="6" cy="6" r="5" fill="${statuses[name]}" stroke="#fff" stroke-width="1.5"/>`);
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
