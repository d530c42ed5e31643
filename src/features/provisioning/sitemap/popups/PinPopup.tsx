/*
 * Shows a card for the open pins, keeps it beside their place on the map, and lets people page
 * through them. `PinPopup` reads the open pins from the map's state and renders nothing without
 * them. `Card` chooses the content by the pin's kind and passes closing and turning on to `pins`
 * from the context. `useCardPlace` writes the position straight to the element, so that a moving
 * map causes no rendering.
 */
import { useCallback, useEffect, useLayoutEffect, useRef } from "react";
import type { CustomMapEvents } from "#features/provisioning/sitemap/model/CustomMapEvents.ts";
import { useMapSelector, useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import type { OpenedPins } from "#features/provisioning/sitemap/store/SiteMapState.ts";
import { SvgChevronLeft, SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { SymbolPopupContent } from "./SymbolPopupContent.tsx";
import { ThumbnailPopupContent } from "./ThumbnailPopupContent.tsx";
import "./PinPopup.css";

/** Pixels between the card and what it points to, and between the card and the edge of the map. */
const [gap, margin] = [12, 16];

export type PinPopupProps = Pick<CustomMapEvents, "onPopupClick">;

/** Shows the card of the open pins. */
export function PinPopup(props: PinPopupProps) {
  const opened = useMapSelector((state) => state.opened);
  // The key is the first pin's id: turning pages within the same pins keeps the card and its
  // focus, while pins that begin with another one get a new card.
  return opened && <Card key={opened.pins[0].record.id} opened={opened} {...props} />;
}

function Card({ opened, onPopupClick }: PinPopupProps & { readonly opened: OpenedPins }) {
  const { pins, layers } = useSiteMap();
  const { translate } = useSiteMapTranslation();
  const card = useRef<HTMLElement>(null);
  useCardPlace(card, opened);
  // After use by keyboard, the focus goes back to where it was.
  useEffect(() => {
    const before = document.activeElement;
    // The section can take the focus because of its `tabIndex`, and only with the focus inside it
    // does Escape reach `onKeyDown`.
    card.current?.focus({ preventScroll: true });
    return () => {
      if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
    };
  }, []);
  const pin = opened.pins[opened.index];
  const provider = layers.getProvider(pin.layerId);
  // Only thumbnail layers have options for photos. Spreading `undefined` below adds no props.
  const photoOptions = provider?.type === "thumbnail" ? provider.popupOptions : undefined;
  // Paging wraps around. With 3 pins, the one before index 0 is (0 + 3 - 1) % 3 = 2; adding
  // `count` keeps the remainder from being negative.
  const count = opened.pins.length;
  const close = () => pins.close();
  return (
    <section
      ref={card}
      className="mapls-popup"
      tabIndex={-1}
      aria-label={pin.record.title}
      onKeyDown={({ key }) => {
        if (key === "Escape") close();
      }}
    >
      {pin.kind === "symbol" ? (
        <SymbolPopupContent
          pin={pin.record}
          layerId={pin.layerId}
          onIdClick={onPopupClick && ((symbolId) => onPopupClick({ event: "PopupClick", symbolId }))}
          onClose={close}
        />
      ) : (
        <ThumbnailPopupContent key={pin.record.id} {...photoOptions} photo={pin.record} onClose={close} />
      )}
      {count > 1 && (
        <footer>
          <IconButton
            styleType="borderless"
            className="mapls-popup-chevron"
            label={translate("popup.previous")}
            onClick={() => pins.turnTo((opened.index + count - 1) % count)}
          >
            <SvgChevronLeft />
          </IconButton>
          <span role="status">{translate("popup.position", { number: opened.index + 1, total: count })}</span>
          <IconButton
            styleType="borderless"
            className="mapls-popup-chevron"
            label={translate("popup.next")}
            onClick={() => pins.turnTo((opened.index + 1) % count)}
          >
            <SvgChevronRight />
          </IconButton>
        </footer>
      )}
    </section>
  );
}

/** Keeps the card beside its place while the map moves: below it, or above where there is no room. */
function useCardPlace(card: React.RefObject<HTMLElement | null>, { place, extent, index }: OpenedPins): void {
  const { map } = useSiteMap();
  const put = useCallback(() => {
    const element = card.current;
    if (!element) return;
    const { x, y } = map.control.project([...place]);
    const { clientWidth, clientHeight } = map.control.getContainer();
    const { offsetWidth: width, offsetHeight: height } = element;
    // `extent` holds how far the pin reaches above its place, then how far below it.
    const below = y + extent[1] + gap;
    // Goes above only if there is too little room below and enough above; if neither fits, it
    // stays below. With y = 500, an extent of [32, 0], a height of 200 and a map 600 high, below
    // would end at 712, so the card goes above, at 256.
    const isAbove = below + height + margin > clientHeight && y - extent[0] - gap - height > 0;
    // The margin on the left is applied last and wins when the card is wider than the map. With x
    // = 30 and a width of 300, the card would start at -120 and is moved to 16.
    const left = Math.max(Math.min(x - width / 2, clientWidth - width - margin), margin);
    element.style.translate = `${left}px ${isAbove ? y - extent[0] - gap - height : below}px`;
    // The arrow keeps pointing at the place when the card was moved sideways, but stays 16 pixels
    // from the card's ends.
    element.style.setProperty("--mapls-popup-arrow-at", `${Math.max(Math.min(x - left, width - 16), 16)}px`);
    element.dataset.side = isAbove ? "above" : "below";
  }, [map, card, place, extent]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another pin's card has another height
  useLayoutEffect(put, [put, index]);
  // The observer covers changes of the card's own size, such as content that grows later. `put`
  // only moves the card, so it doesn't set the observer off again.
  useEffect(() => {
    map.control.on("move", put);
    map.control.on("resize", put);
    const observer = new ResizeObserver(put);
    if (card.current) observer.observe(card.current);
    return () => {
      map.control.off("move", put);
      map.control.off("resize", put);
      observer.disconnect();
    };
  }, [map, card, put]);
}
