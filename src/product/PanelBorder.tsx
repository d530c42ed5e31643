import { useCallback, useLayoutEffect, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { LocalStateStorage } from "#ui/kit/foundation/UiStateStorage.ts";
import { useLayoutResizeObserver } from "#ui/kit/foundation/useLayoutResizeObserver.ts";
import { ElementSeparator, Orientation } from "#ui/kit/frame/ElementSeparator.tsx";

/** In pixels. */
const minWidth = 180;
/** The part of the screen that a panel takes at most. */
const maxShare = 0.4;

const settingNamespace = "Workspace";

export interface PanelBorderProps {
  /** Where the panel stands, beside the view. */
  readonly side: "left" | "right";
  /** What the panel is called. */
  readonly name: string;
}

/**
 * The border between the view and a panel, by which people make the panel wider. It is there again the next time.
 * Only the style of the element around changes: nothing is drawn anew while the border moves.
 */
export function PanelBorder({ side, name }: PanelBorderProps) {
  const holder = useRef<HTMLDivElement>(null);
  const [storage] = useState(() => new LocalStateStorage());
  const [{ width, total }, setSizes] = useState({ width: 0, total: 0 });
  const measure = useCallback(() => {
    const { parentElement, previousElementSibling, nextElementSibling } = holder.current ?? {};
    const panel = side === "left" ? previousElementSibling : nextElementSibling;
    setSizes({ width: panel?.clientWidth ?? 0, total: parentElement?.clientWidth ?? 0 });
  }, [side]);
  useLayoutEffect(measure, [measure]);
  useLayoutResizeObserver(() => holder.current?.parentElement ?? null, measure);

  const settingName = `${side}PanelWidth`;
  const resize = useCallback(
    (next: number) => {
      const value = `clamp(${minWidth}px, ${next}px, ${100 * maxShare}%)`;
      holder.current?.parentElement?.style.setProperty(`--${side}-width`, value);
      measure();
    },
    [side, measure],
  );
  useLayoutEffect(() => {
    storage
      .getSetting(settingNamespace, settingName)
      .then(({ setting }) => typeof setting === "number" && resize(setting), UnexpectedErrors.handle);
  }, [storage, settingName, resize]);

  const change = (ratio: number) => {
    const wanted = side === "left" ? ratio * total : (1 - ratio) * total;
    const next = Math.round(Math.max(Math.min(wanted, total * maxShare), minWidth));
    resize(next);
    storage.saveSetting(settingNamespace, settingName, next).catch(UnexpectedErrors.handle);
  };
  const share = total > 0 ? width / total : 0;
  return (
    <div ref={holder} className="panel-border">
      <ElementSeparator
        orientation={Orientation.Horizontal}
        name={name}
        separatorSize={10}
        ratio={side === "left" ? share : 1 - share}
        movableArea={total}
        onRatioChanged={change}
      />
    </div>
  );
}
