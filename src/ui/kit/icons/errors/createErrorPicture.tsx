import type { ReactNode } from "react";
import type { IconComponent } from "#ui/kit/icons/createIcon.tsx";

/** Makes an illustration for a page that can't show what it should: a sheet with a drawing on it. */
/* @__NO_SIDE_EFFECTS__ */
export function createErrorPicture(drawing: ReactNode): IconComponent {
  return (props) => (
    <svg viewBox="0 0 200 150" width="12.5rem" height="9.375rem" fill="none" aria-hidden {...props}>
      <ellipse cx="100" cy="136" rx="78" ry="8" fill="var(--dxu-hover, #0001)" />
      <rect
        x="32"
        y="14"
        width="136"
        height="104"
        rx="6"
        fill="var(--dxu-sheet, #fff)"
        stroke="var(--dxu-edge, gray)"
        strokeWidth="2"
      />
      <path d="M32 34h136M42 24h2m6 0h2m6 0h2" stroke="var(--dxu-edge, gray)" strokeWidth="2" strokeLinecap="round" />
      <g stroke="var(--dxu-accent, #27649c)" strokeWidth="4" strokeLinecap="round" strokeLinejoin="round">
        {drawing}
      </g>
    </svg>
  );
}

/** The number of a failed request, as large as the sheet. */
export function StatusNumber({ children }: { readonly children: string }) {
  return (
    <text
      x="100"
      y="90"
      textAnchor="middle"
      fontSize="40"
      fontWeight="600"
      fill="var(--dxu-accent, #27649c)"
      stroke="none"
    >
      {children}
    </text>
  );
}
