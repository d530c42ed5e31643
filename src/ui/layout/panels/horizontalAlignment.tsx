import { createContext, type ReactNode, useContext, useMemo, useState } from "react";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { useLayout, usePanelSide } from "#ui/layout/LayoutContext.ts";
import { WidgetMenuAction } from "#ui/layout/widgets/WidgetAction.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";

/** Where the widgets of a top or bottom panel stand between the panels at the sides. */
export const HorizontalAlignment = { Left: "left", Center: "center", Right: "right", Justify: "justify" } as const;
export type HorizontalAlignment = (typeof HorizontalAlignment)[keyof typeof HorizontalAlignment];

interface HorizontalAlignments {
  readonly top: HorizontalAlignment;
  readonly bottom: HorizontalAlignment;
}

const justified: HorizontalAlignments = { top: HorizontalAlignment.Justify, bottom: HorizontalAlignment.Justify };

interface HorizontalAlignmentContextValue {
  readonly enabled: boolean;
  readonly alignments: HorizontalAlignments;
  readonly setAlignment: (side: PanelSide | undefined, alignment: HorizontalAlignment) => void;
}

const HorizontalAlignmentContext = createContext<HorizontalAlignmentContextValue>({
  enabled: false,
  alignments: justified,
  setAlignment: () => {},
});

export interface PreviewHorizontalPanelAlignFeatureProviderProps {
  readonly enabled?: boolean;
  readonly children?: ReactNode;
}

/** Keeps the alignments of the top and bottom panels. They aren't saved with the layout. */
export function PreviewHorizontalPanelAlignFeatureProvider({
  enabled = false,
  children,
}: PreviewHorizontalPanelAlignFeatureProviderProps) {
  const [edited, setEdited] = useState(justified);
  const context = useMemo<HorizontalAlignmentContextValue>(
    () => ({
      enabled,
      alignments: enabled ? edited : justified,
      setAlignment: (side, alignment) => {
        if (side === "top" || side === "bottom") setEdited((before) => ({ ...before, [side]: alignment }));
      },
    }),
    [enabled, edited],
  );
  return <HorizontalAlignmentContext value={context}>{children}</HorizontalAlignmentContext>;
}

/** Returns the attributes by which the regions of panels know how far the top and bottom panels reach. */
export function useHorizontalPanelAlignment(): Readonly<Record<string, string | undefined>> {
  const { enabled, alignments } = useContext(HorizontalAlignmentContext);
  const spansTop = useLayout(({ panels }) => panels.top.span === true);
  const spansBottom = useLayout(({ panels }) => panels.bottom.span === true);
  const getAlignment = (alignment: HorizontalAlignment, spans: boolean) =>
    enabled ? alignment : spans ? HorizontalAlignment.Justify : undefined;
  return {
    "data-preview-horizontal-panel-align-top": getAlignment(alignments.top, spansTop),
    "data-preview-horizontal-panel-align-bottom": getAlignment(alignments.bottom, spansBottom),
  };
}

/** Chooses the alignment of the panel around. */
export function HorizontalAlignButton() {
  const side = usePanelSide();
  const { alignments, setAlignment } = useContext(HorizontalAlignmentContext);
  const { translate } = useTranslation();
  if (side !== "top" && side !== "bottom") return null;
  return (
    <WidgetMenuAction
      label={translate("widget.actions.align")}
      icon={getIcon(side, alignments[side])}
      menuItems={Object.values(HorizontalAlignment).map((alignment) => (
        <MenuItem
          key={alignment}
          startIcon={getIcon(side, alignment)}
          isSelected={alignments[side] === alignment}
          onClick={() => setAlignment(side, alignment)}
        >
          {translate(`widget.alignments.${alignment}`)}
        </MenuItem>
      ))}
    />
  );
}

/** The blocks in a frame that represent a panel and its neighbours. */
const drawings = {
  justify: "M1 10h4v4H1ZM6 10h4v4H6ZM11 10h4v4h-4Z",
  center: "M1 2h3v12H1ZM5 10h6v4H5ZM12 2h3v12h-3Z",
  side: "M1 10h10v4H1ZM12 2h3v12h-3Z",
} as const;

/** Returns a picture of an alignment: mirrored for the right side, and upside down for the top panel. */
export function getIcon(side: "top" | "bottom", alignment: HorizontalAlignment): ReactNode {
  const isSide = alignment === HorizontalAlignment.Left || alignment === HorizontalAlignment.Right;
  const scale = `${alignment === HorizontalAlignment.Right ? -1 : 1} ${side === "top" ? -1 : 1}`;
  return (
    <svg viewBox="0 0 16 16" width="16" height="16" aria-hidden="true" style={{ scale }}>
      <path
        d={`M0.5 2.5h15v11h-15Z${drawings[isSide ? "side" : alignment]}`}
        fill="none"
        stroke="var(--dxu-color-icon-muted, currentColor)"
      />
    </svg>
  );
}
