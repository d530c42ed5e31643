/*
 * Keeps one DrawingMap and one MapPicture for the life of the component and shows them in a small
 * surface or, once opened, in a large one laid over the page. The viewport's place goes into the
 * map through follow, and onDraw brings the map's place back out, to the frame and to the picture.
 * The map's onMoveView goes to ViewportComponentEvents. Opening swaps the surfaces at once, while
 * closing waits for onAnimationEnd.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { SvgAdd, SvgClose, SvgGyroscope, SvgMinimize } from "#ui/kit/icons/icons.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { useFocusInside } from "#ui/kit/overlay/Popup.tsx";
import { OverlayPortal, useOverlay } from "#ui/kit/overlay/useOverlay.tsx";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { ViewportComponentEvents } from "#ui/view/ViewportComponentEvents.ts";
import { DrawingMap, type DrawingMapOptions, MapMode } from "./DrawingMap.ts";
import { MapPicture } from "./MapPicture.ts";
import { MapSurface, placeViewWindow } from "./MapSurface.tsx";
import "./DrawingNavigationAid.css";

export interface DrawingNavigationAidProps {
  readonly varnixConnection: VarnixConnection | undefined;
  readonly viewport?: ScreenViewport;
  /** How long the map takes to open, in seconds. */
  readonly animationTime?: number;
  /** Called after the map has opened or closed, or has moved by itself. */
  readonly onAnimationEnd?: () => void;
  /**
   * Read at the first render only, like the other initial mode below: a later change of either
   * prop has no effect.
   */
  readonly initialMapMode?: MapMode;
  /** What the map shows while there is no viewport. */
  readonly initialView?: ViewState;
  readonly initialRotateMinimapWithView?: boolean;
}

/** Below dialogs, above panels. */
const zIndex = 6000;

/** A small map of a drawing that shows which part of it the view has. A click opens a large one. */
export function DrawingNavigationAid({
  viewport,
  animationTime,
  onAnimationEnd,
  initialMapMode = MapMode.Closed,
  initialView,
  initialRotateMinimapWithView = false,
}: DrawingNavigationAidProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  // State and not a ref, because the large map needs this element as its anchor. When the map
  // starts opened, the first render has no root yet, and setting it brings the render that shows
  // the large map.
  const [root, setRoot] = useState<HTMLDivElement | null>(null);
  // Shared by the small and the large surface, which are never mounted together, so it points to
  // whichever is there.
  const surface = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(initialMapMode === MapMode.Opened);
  const [turnsWithView, setTurnsWithView] = useState(initialRotateMinimapWithView);
  // The picture below is created once and keeps this function, so it asks for the view at each
  // drawing. A disposed viewport counts as none and gives way to initialView.
  const getView = useUnreactiveCallback(() => (viewport && !viewport.isDisposed ? viewport.view : initialView));
  const [picture] = useState(() => new MapPicture(getView));
  // An animationTime of 0 becomes 0.4 as well. The callbacks read map, which is assigned further
  // down, so they must not run before its constructor has returned.
  const options: DrawingMapOptions = {
    animationTime: animationTime || 0.4,
    onAnimationEnd: () => {
      // The large map is there until it has shrunk.
      setOpen(map.mode === MapMode.Opened);
      onAnimationEnd?.();
    },
    // The frame is placed only while a surface is mounted, but the picture gets every place. It
    // moves at once and is drawn anew after a rest. It takes the map's rotation, which
    // getMapRotation derives from the view's.
    onDraw: (place) => {
      if (surface.current) placeViewWindow(surface.current, place, map);
      picture.show({
        middle: place.mapOrigin,
        rotation: map.getMapRotation(place.rotation),
        zoom: place.drawingZoom,
        size: place.mapExtents,
      });
    },
    onMoveView: ViewportComponentEvents.setDrawingViewportState,
    window: useOwnWindow(),
  };
  const [map] = useState(() => new DrawingMap(options, initialMapMode, initialRotateMinimapWithView));
  // The map outlives many renders, so it gets the options of each one. Without this it would go on
  // calling the onAnimationEnd of the first render. It stands before the effect that calls follow,
  // so that the map has the current options by then.
  useLayoutEffect(() => {
    map.options = options;
  });

  useLayoutEffect(() => {
    const follow = () => {
      const view = getView();
      if (view) map.follow(view.getOrigin(), view.getExtents(), view.getRotation());
    };
    // Takes over the present place, since the listeners below report only later changes.
    follow();
    const invalidate = () => picture.invalidate();
    // The rotation event is shared by all viewports, hence the comparison. The other three leave
    // the map where it is and only have the picture drawn again. Without a viewport their entries
    // are undefined, which the cleanup skips.
    const removers = [
      ViewportComponentEvents.onViewRotationChangeEvent.addListener((args) => args.viewport === viewport && follow()),
      viewport?.onChangeView.addListener(invalidate),
      viewport?.onViewedCategoriesChanged.addListener(invalidate),
      viewport?.onDisplayStyleChanged.addListener(invalidate),
    ];
    return () => {
      for (const remove of removers) remove?.();
    };
  }, [map, picture, viewport, getView]);
  // Neither the map nor the picture is ever replaced, so this cleanup belongs to unmounting. The
  // layout effect above is cleaned up earlier, so its listeners no longer reach a disposed map.
  useEffect(
    () => () => {
      map.dispose();
      picture.dispose();
    },
    [map, picture],
  );
  useEffect(() => map.setTurnsWithView(turnsWithView), [map, turnsWithView]);

  // The large surface has to be mounted for the growing to be seen, so the state changes here and
  // not at the end of the animation.
  const open = () => {
    if (map.setMode(MapMode.Opened)) setOpen(true);
  };
  // Leaves isOpen alone: onAnimationEnd clears it when the map's mode is no longer Opened.
  const close = () => {
    map.setMode(MapMode.Closed);
  };
  return (
    <div ref={setRoot} className="components-drawing-navigation-aid">
      {!isOpen && (
        <MapSurface ref={surface} map={map} picture={picture} label={translate("drawingMap.open")} onClick={open} />
      )}
      {isOpen && root && (
        <LargeMap anchor={root} label={translate("drawingMap.label")} onClose={close}>
          <MapSurface ref={surface} map={map} picture={picture} />
          <Button size="small" className="unrotate-button" onClick={() => map.unrotate()}>
            {translate("drawingMap.unrotate")}
          </Button>
          <IconButton className="close" styleType="borderless" label={translate("drawingMap.close")} onClick={close}>
            <SvgClose className="close-icon" />
          </IconButton>
          <IconButton
            className="toggle-rotate-style"
            styleType="borderless"
            label={translate("drawingMap.turnsWithView")}
            aria-pressed={turnsWithView}
            onClick={() => setTurnsWithView(!turnsWithView)}
          >
            <SvgGyroscope />
          </IconButton>
          <div className="zoom">
            <IconButton className="zoom-button" label={translate("drawingMap.zoomIn")} onClick={() => map.zoom(true)}>
              <SvgAdd />
            </IconButton>
            <IconButton className="zoom-button" label={translate("drawingMap.zoomOut")} onClick={() => map.zoom(false)}>
              <SvgMinimize />
            </IconButton>
          </div>
        </LargeMap>
      )}
    </div>
  );
}

interface LargeMapProps {
  /** The small map, whose upper right corner it shares. */
  readonly anchor: HTMLElement;
  readonly label: string;
  readonly onClose: () => void;
  readonly children: React.ReactNode;
}

function LargeMap({ anchor, label, onClose, children }: LargeMapProps) {
  // State, so that the hooks below run again with the element once it is mounted.
  const [box, setBox] = useState<HTMLElement | null>(null);
  useFocusInside(box);
  useOverlay(box, {
    zIndex,
    onPressOutside: onClose,
    onKeyDown: ({ key }) => {
      if (key === "Escape") onClose();
      return key === "Escape";
    },
  });
  // A rectangle's right is measured from the left edge of the page, the style's right from the
  // other one. With a page 1200 pixels wide and an anchor that ends at 1180, the style gets 20.
  // Held at that corner, the map grows to the left and downwards. The width comes from the
  // anchor's own document, which may be that of another window.
  const { top, right } = anchor.getBoundingClientRect();
  const width = anchor.ownerDocument.documentElement.clientWidth;
  return (
    <OverlayPortal zIndex={zIndex} target={anchor}>
      <div id="components-drawing-portal" style={{ position: "fixed", right: width - right, top, zIndex }}>
        <div ref={setBox} role="dialog" aria-label={label} tabIndex={-1} className="components-drawing-navigation-aid">
          {children}
        </div>
      </div>
    </OverlayPortal>
  );
}
