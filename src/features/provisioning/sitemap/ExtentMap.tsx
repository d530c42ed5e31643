/*
 * Shows a map that people move below a fixed frame, and tells the owner which rectangle of the
 * earth lies within it. The map is created asynchronously; once it is there, the state it sets
 * starts the effects that listen for moves, resizes and theme changes, outline the site and bring
 * the places into view. Drawing the frame, reading its extent and padding the places each work it
 * out from the current size and the same margin, so these must change together.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { CoordinateDto, ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";
import { ZoomControl } from "./controls/ZoomControl.tsx";
import { drawCornerBrackets } from "./drawCornerBrackets.ts";
import { followTheme } from "./followTheme.ts";
import { GeoJsonLayer } from "./layers/GeoJsonLayer.ts";
import { createGroundStyle, Ground } from "./layers/Ground.ts";
import { ImageryLayer } from "./layers/ImageryLayer.ts";
import { type MapColors, readMapColors } from "./layers/readMapColors.ts";
import { toPolygon } from "./layers/toPolygon.ts";
import { ExtendedMap } from "./model/ExtendedMap.ts";
import { siteMapLogCategory } from "./store/siteMapLogCategory.ts";
import "./GeoIndexingServiceMap.css";
import "./ExtentMap.css";

/** How much of the map stays outside of the frame at each side. */
const margin = 0.15;
const bracketLength = 24;
/** Pixels between the frame and what it shows first. */
const gap = 12;

export interface ExtentMapProps {
  readonly label: string;
  /** What the map shows first, and each time that it changes. The world without any. */
  readonly places: readonly CoordinateDto[];
  /** The outline of the project's site, to find one's way. */
  readonly boundary?: ProjectBoundaryDto;
  /** Loads what photos of the ground come from. Without them the map is drawn. */
  readonly loadImagery?: () => Promise<ImagerySource>;
  /** Called with what lies in the frame, in degrees, whenever the map has moved. */
  readonly onExtentChange: (range: LowAndHighXY) => void;
  /** Called when people begin to move the map. */
  readonly onUse?: () => void;
  /** Lies over the map. */
  readonly children?: ReactNode;
}

/** Lets people choose a rectangle on the earth: they move the map below a frame that stays. */
export function ExtentMap({ label, places, boundary, loadImagery, onExtentChange, onUse, children }: ExtentMapProps) {
  const container = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLCanvasElement>(null);
  const [{ map, outline, setColors }, setDrawn] = useState<Partial<DrawnMap>>({});
  // The effects below outlive many renders, so they read the callbacks through this ref. An owner
  // may then pass a new function each time without the map being built or subscribed again.
  const latest = useRef({ loadImagery, onExtentChange });
  latest.current = { loadImagery, onExtentChange };
  useEffect(() => {
    const { current: element } = container;
    if (!element) return;
    const ending = new AbortController();
    const { signal } = ending;
    createMap(element, signal).then(
      (drawn) => {
        setDrawn(drawn);
        // Photos come once the map is already in use. The promise can be left alone because
        // addImagery catches what goes wrong.
        if (latest.current.loadImagery) void addImagery(drawn.map, latest.current.loadImagery, signal);
      },
      (error: unknown) => {
        // Leaving the screen aborts the creation, so a rejection after that is expected and isn't
        // reported.
        if (!signal.aborted) UnexpectedErrors.handle(error);
      },
    );
    return () => ending.abort();
  }, []);
  useEffect(() => {
    if (!map || !setColors) return;
    const { control } = map;
    const tell = () => latest.current.onExtentChange(readExtent(map));
    const draw = () => {
      if (frame.current) drawFrame(frame.current, readMapColors(control.getContainer()).accent);
    };
    const subscriptions = [control.on("moveend", tell), control.on("resize", draw)];
    const stopFollowing = followTheme(control.getContainer(), () => {
      setColors(readMapColors(control.getContainer()));
      draw();
    });
    // No event has come yet, so the frame and the first range need calls of their own. This range
    // is that of the starting view, as the effect that shows the places runs later.
    draw();
    tell();
    return () => {
      stopFollowing();
      for (const subscription of subscriptions) subscription.unsubscribe();
    };
  }, [map, setColors]);
  useEffect(() => outline?.setData(toPolygon(boundary?.coordinates ?? [])), [outline, boundary]);
  // Places are compared by identity: a new array with the same coordinates moves the map again.
  useEffect(() => {
    if (!map) return;
    const { clientWidth, clientHeight } = map.control.getContainer();
    // They lie within the frame.
    const [x, y] = [clientWidth * margin + gap, clientHeight * margin + gap];
    // In a container of 1000 by 600 pixels the padding is 150 + 12 = 162 at the left and right,
    // and 90 + 12 = 102 at the top and bottom.
    map.showPlaces(places, { animate: false, padding: { left: x, right: x, top: y, bottom: y } });
  }, [map, places]);
  return (
    <section
      className="mapls-map-wrapper mapls-extent-map"
      aria-label={label}
      onPointerDownCapture={onUse}
      onWheelCapture={onUse}
      onKeyDownCapture={onUse}
    >
      <div ref={container} className="mapls-canvas" data-ready={map !== undefined || undefined} />
      <canvas ref={frame} />
      {map && (
        <div className="mapls-bottom-right">
          <ZoomControl map={map} />
        </div>
      )}
      {children}
    </section>
  );
}

interface DrawnMap {
  readonly map: ExtendedMap;
  readonly outline: GeoJsonLayer;
  readonly setColors: (colors: MapColors) => void;
}

async function createMap(container: HTMLElement, signal: AbortSignal): Promise<DrawnMap> {
  const colors = readMapColors(container);
  const map = await ExtendedMap.create(
    { container, style: createGroundStyle(colors), center: [10, 30], zoom: 1.5 },
    signal,
  );
  const ground = new Ground(map, colors, signal);
  const outline = new GeoJsonLayer(map, "boundary", 1, { strokeColor: colors.accent });
  const setColors = (changed: MapColors) => {
    ground.setColors(changed);
    outline.setStrokeColor(changed.accent);
  };
  return { map, outline, setColors };
}

async function addImagery(map: ExtendedMap, load: () => Promise<ImagerySource>, signal: AbortSignal): Promise<void> {
  try {
    // The loading is awaited within the try, so a failed load and a failed layer both end as a
    // warning and the map goes on without photos.
    await ImageryLayer.create(map, "imagery", 0, await load(), signal);
  } catch (error) {
    if (!signal.aborted) Logger.logWarning(siteMapLogCategory, `There are no photos of the ground: ${error}`);
  }
}

function readExtent({ control }: ExtendedMap): LowAndHighXY {
  const { clientWidth: width, clientHeight: height } = control.getContainer();
  // Pixels count downwards but latitudes upwards, so the low corner is the bottom left one. At
  // 1000 by 600 pixels it is read at (150, 510) and the high one at (850, 90).
  const low = control.unproject([width * margin, height * (1 - margin)]);
  const high = control.unproject([width * (1 - margin), height * margin]);
  return { low: { x: low.lng, y: low.lat }, high: { x: high.lng, y: high.lat } };
}

function drawFrame(canvas: HTMLCanvasElement, color: string): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  const scale = devicePixelRatio;
  // Setting the size also clears the canvas and resets its scale, so each drawing starts afresh.
  // With a device ratio of 2, a width of 1000 becomes 2000, while the scale below keeps
  // coordinates in CSS pixels.
  canvas.width = width * scale;
  canvas.height = height * scale;
  const context = canvas.getContext("2d");
  if (!context) return;
  context.scale(scale, scale);
  context.strokeStyle = color;
  context.lineWidth = 3;
  const [x, y] = [width * margin, height * margin];
  drawCornerBrackets(context, x, y, width - x, height - y, bracketLength);
}
