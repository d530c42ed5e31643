import type { LucideIcon } from "lucide-react";
import type { ComponentType, ReactNode, SVGProps } from "react";

export type IconProps = SVGProps<SVGSVGElement>;
export type IconComponent = ComponentType<IconProps>;

/**
 * Makes an icon component of a drawing in a box of 16 by 16 units.
 * It has the size of the text and the muted icon colour unless its user says otherwise, and screen readers pass over it unless it is named.
 */
/* @__NO_SIDE_EFFECTS__ */
export function createIcon(glyph: ReactNode): IconComponent {
  return ({ fill = "var(--dxu-color-icon-muted, currentColor)", ...props }) => (
    // biome-ignore lint/a11y/noSvgWithoutTitle: decorative, unless its user names it
    <svg
      viewBox="0 0 16 16"
      width="1rem"
      height="1rem"
      fill={fill}
      stroke={props.style?.fill ?? fill}
      strokeWidth="0"
      aria-hidden={props["aria-label"] || props["aria-labelledby"] ? undefined : true}
      {...props}
    >
      {glyph}
    </svg>
  );
}

/** Makes an icon of a line drawing. */
/* @__NO_SIDE_EFFECTS__ */
export function createLineIcon(Glyph: LucideIcon): IconComponent {
  return createIcon(<Glyph size={16} color="inherit" strokeWidth={1.75} />);
}

/** Makes an icon of one outline, drawn in a box of 16 by 16 units. */
/* @__NO_SIDE_EFFECTS__ */
export function createIconFromPath(path: string): IconComponent {
  return createSolidIcon(path);
}

/** Makes an icon of filled outlines. Where two overlap there is a hole. */
/* @__NO_SIDE_EFFECTS__ */
export function createSolidIcon(...outlines: readonly string[]): IconComponent {
  return createIcon(<path fillRule="evenodd" d={outlines.join("")} />);
}
