const names = ["water", "land", "border", "grid", "label", "accent", "on-accent", "raised", "ink"] as const;

/** The colours of a map in the current theme, as the map control takes them. */
export type MapColors = Readonly<Record<(typeof names)[number], string>>;

/** Reads the colours from the styles of the element around a map. */
export function readMapColors(element: Element): MapColors {
  const probe = element.appendChild(element.ownerDocument.createElement("span"));
  const colors = names.map((name) => {
    probe.style.color = `var(--mapls-${name})`;
    return [name, getComputedStyle(probe).color];
  });
  probe.remove();
  return Object.fromEntries(colors);
}
