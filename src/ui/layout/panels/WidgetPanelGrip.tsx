/*
 * Draws the border of one panel and turns its movement into a size. While the border moves, only
 * the style property `--nz-live-size` on the panel's element changes; the layout state learns of
 * it once, at the end, through `PANEL_SET_SIZE`. Both steps go through `preview`, and an undefined
 * offset ends the preview.
 */
import { useRef } from "react";
import { useLayout, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { ResizeBorder } from "#ui/layout/ResizeBorder.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";

export interface WidgetPanelGripProps {
  readonly side: PanelSide;
  readonly panel: HTMLElement | null;
}

/** The border of a panel towards the content. While it moves, the panel lies over the content, which keeps its size. */
export function WidgetPanelGrip({ side, panel }: WidgetPanelGripProps) {
  const dispatch = useLayoutDispatch();
  const { translate } = useTranslation();
  const isHorizontal = isHorizontalPanelSide(side);
  const area = useLayout(({ size }) => (isHorizontal ? size.height : size.width));
  const size = useLayout(({ panels }) => panels[side].size ?? 0);
  /** To the content's side. */
  const direction = side === "left" || side === "top" ? 1 : -1;
  const getSize = () => (isHorizontal ? panel?.offsetHeight : panel?.offsetWidth) ?? 0;
  const sizeBefore = useRef<number>(undefined);
  const preview = (offset: number | undefined) => {
    const style = panel?.style;
    if (offset === undefined) {
      sizeBefore.current = undefined;
      style?.removeProperty("--nz-live-size");
      return;
    }
    // Measured once per movement, because the element already has the live size afterwards and
    // offsets would add up. A right panel 300px wide with an offset of 20 becomes 300 - 20 =
    // 280px.
    sizeBefore.current ??= getSize();
    style?.setProperty("--nz-live-size", `${sizeBefore.current + direction * offset}px`);
  };
  const resize = (offset: number) => {
    // The style limits the size.
    preview(offset);
    // Reading the size forces a layout, so this is what the style allowed. It must come before the
    // property is removed.
    const next = getSize();
    preview(undefined);
    dispatch({ type: "PANEL_SET_SIZE", side, size: next });
  };
  return (
    <ResizeBorder
      item={{ type: "panelGrip", id: side }}
      isUpright={!isHorizontal}
      label={`${translate("widget.tooltips.resizeGrip")}: ${translate(`widget.panels.${side}`)}`}
      value={area > 0 ? (100 * size) / area : 0}
      className="nz-grip"
      onPreview={preview}
      onMoved={resize}
      onDoubleClick={() => dispatch({ type: "PANEL_SET_COLLAPSED", side, collapsed: true })}
    />
  );
}
