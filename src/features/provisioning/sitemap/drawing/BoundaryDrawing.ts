/*
 * Puts a boundary drawing on the map and keeps the map and the store in step with clicks, pointer
 * moves, arrow keys and dragged corners. The `LineDrawingTool` owns the ring and its history. A
 * change that it accepts raises its event, and the listener's `update` redraws the lines, the
 * corner markers and the store's `drawing` entry from the tool's state. A refused change raises no
 * event, so the methods that can be refused call `update` themselves. `dispose` gives back what
 * the constructor took: listeners, cursor, double-click zoom, layers and the store entry.
 */
import { type GeoJSONSource, type MapMouseEvent, Marker } from "maplibre-gl";
import type { ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import { unwrapRing } from "#common/geo/worldOutlines.ts";
import { Coordinate, type Position } from "#features/provisioning/geo/Coordinate.ts";
import { isInViewport } from "#features/provisioning/geo/camera.ts";
import type { MapColors } from "#features/provisioning/sitemap/layers/readMapColors.ts";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { SiteMapStore } from "#features/provisioning/sitemap/store/SiteMapState.ts";
import { type DrawingMode, type DrawingState, LineDrawingTool } from "./LineDrawingTool.ts";
import { toProjectBoundary } from "./toProjectBoundary.ts";
import "./BoundaryDrawing.css";

const sourceId = "drawing";
/**
 * `addLayers` takes these apart by position, so the order matters; `dispose` removes the same
 * list.
 */
const layerIds = ["drawing:area", "drawing:edges", "drawing:preview"];
/** Above areas, below pins. */
const zIndex = 65;
/** Pixels that a key moves a corner by; with Shift held, one. */
const keyStep = 10;
/**
 * In screen pixels, where y grows downwards: up is negative.
 */
const directions: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

export interface BoundaryDrawingProps {
  readonly map: ExtendedMap;
  readonly store: SiteMapStore;
  readonly colors: MapColors;
  /** The one to change. */
  readonly boundary?: ProjectBoundaryDto;
  /** What was drawn before, in place of the boundary. */
  readonly kept?: DrawingState;
  /** Names a corner, counted from 1, for screen readers. */
  readonly getCornerLabel: (number: number) => string;
}

/** Lets people draw a boundary on a map: by clicks, by typed positions, and by moving its corners. */
export class BoundaryDrawing {
  private readonly props: BoundaryDrawingProps;
  private readonly tool: LineDrawingTool;
  private readonly source: GeoJSONSource;
  private markers: Marker[] = [];

  constructor(props: BoundaryDrawingProps) {
    this.props = props;
    const { map, colors, boundary, kept } = props;
    const { control } = map;
    // Projects with the view of the moment, so the distance at which a click closes the polygon is
    // the same on screen at every zoom.
    this.tool = new LineDrawingTool(([longitude, latitude]) => control.project([longitude, latitude]));
    this.source = map.addSource(sourceId);
    this.addLayers(colors.accent);
    // Must come before the drawing is filled: `restore` and `SetCoordinates` both raise the event,
    // even for an empty ring, and that draws the first state and puts it in the store. The source
    // must exist by then.
    this.tool.onDrawingChanged.addListener(() => this.update());
    if (kept) this.tool.restore(kept);
    else this.tool.SetCoordinates(unwrapRing((boundary?.coordinates ?? []).map(Coordinate.DtoToArray)));
    this.showAll();
    // A double click also arrives as two clicks. In a polygon the tool ignores the second one near
    // the last corner, or closes the ring if there are three corners.
    control.doubleClickZoom.disable();
    control.getCanvas().style.cursor = "crosshair";
    control.on("click", this.onClick);
    control.on("mousemove", this.onMouseMove);
  }

  /** What people have changed, to go on with it later. `undefined` when that is nothing. */
  get unsaved(): DrawingState | undefined {
    // Loading a boundary leaves the history empty, so an untouched one gives `undefined`.
    return this.tool.canUndo ? this.tool.state : undefined;
  }

  /** What is drawn; `undefined` while it isn't complete. */
  get result(): ProjectBoundaryDto | undefined {
    return this.tool.IsComplete() ? toProjectBoundary(this.tool.GetCoordinates()) : undefined;
  }

  /**
   * Another mode drops all corners and the history for good; the same mode changes nothing and
   * raises no event.
   */
  setMode(mode: DrawingMode): void {
    this.tool.setMode(mode);
  }

  /**
   * An accepted corner has already been drawn through the event. This second `update` is for a
   * refused one, which must still reach the store as `isRefused`; the next accepted change resets
   * that.
   */
  addCorner(position: Position): void {
    this.update(!this.tool.addCorner(position));
  }

  /** Adds a corner at a typed position, and shows it. */
  addTypedCorner(position: Position): void {
    // A typed position is exact, however near others look.
    this.update(!this.tool.addCorner(position, 0));
    this.showAll();
  }

  /**
   * Refused for a polygon with fewer than three corners, for one whose closing edge would cross
   * another, and for an unfinished rectangle.
   */
  complete(): void {
    this.update(!this.tool.completePolygon());
  }

  clear(): void {
    this.tool.clear();
  }

  undo(): void {
    this.tool.undo();
  }

  /** Takes the drawing off the map. */
  dispose(): void {
    // The tool still has its listener afterwards, so nothing may change the drawing from here on:
    // it would draw again and refill the store.
    const { map, store } = this.props;
    const { control } = map;
    control.off("click", this.onClick);
    control.off("mousemove", this.onMouseMove);
    control.doubleClickZoom.enable();
    control.getCanvas().style.cursor = "";
    for (const marker of this.markers) marker.remove();
    map.remove(sourceId, layerIds);
    store.setState({ drawing: undefined });
  }

  /** Moves the map only if a corner lies outside. */
  private showAll(): void {
    const { map } = this.props;
    const corners = this.tool.GetCoordinates().map((corner) => new Coordinate(corner));
    // `every` is true for an empty list, so a drawing without corners leaves the map where it is.
    if (!corners.every((corner) => isInViewport(map.control, corner, { offset: [0, 0] }))) map.showPlaces(corners);
  }

  /**
   * A field with an arrow function rather than a method: `off` needs the very function that `on`
   * was given, and `this` must stay bound.
   */
  private readonly onClick = ({ lngLat }: MapMouseEvent): void => this.addCorner([lngLat.lng, lngLat.lat]);

  private readonly onMouseMove = ({ lngLat }: MapMouseEvent): void => {
    // Only the lines follow the pointer; tool, markers and store stay as they are until a click.
    if (!this.tool.IsComplete()) this.draw(this.tool.getPreview([lngLat.lng, lngLat.lat]));
  };

  private update(isRefused = false): void {
    const { tool } = this;
    const ring = tool.GetCoordinates();
    const isComplete = tool.IsComplete();
    // The ring repeats its first corner at the end: five positions are four corners, and one
    // corner is stored as two positions. An empty ring would give -1.
    const cornerCount = Math.max(ring.length - 1, 0);
    this.draw(ring);
    this.placeMarkers(ring.slice(0, cornerCount), isComplete);
    const drawing = { mode: tool.mode, cornerCount, isComplete, canUndo: tool.canUndo, isRefused };
    this.props.store.setState({ drawing });
  }

  /** What isn't placed yet is dashed. */
  private draw(ring: readonly Position[]): void {
    // `ring` may be a preview, so what is placed comes from the tool, without the closing
    // position. With a, b, c placed and the pointer at d, the ring is a, b, c, d, a: the edges are
    // a, b, c and the preview is c, d, a.
    const placed = this.tool.IsComplete() ? ring : this.tool.GetCoordinates().slice(0, -1);
    const toLine = (kind: string, line: readonly Position[]): GeoJSON.Feature => {
      const coordinates = line.map((position) => [...position]);
      const geometry: GeoJSON.Geometry =
        kind === "area" ? { type: "Polygon", coordinates: [coordinates] } : { type: "LineString", coordinates };
      return { type: "Feature", properties: { kind }, geometry };
    };
    // An area needs four positions, three corners and the closing one; a line needs two.
    const features = [
      ...(ring.length > 3 ? [toLine("area", ring)] : []),
      ...(placed.length > 1 ? [toLine("edges", placed)] : []),
      ...(ring.length > 1 && !this.tool.IsComplete()
        ? [toLine("preview", ring.slice(Math.max(placed.length - 1, 0)))]
        : []),
    ];
    void this.source.setData({ type: "FeatureCollection", features });
  }

  private placeMarkers(corners: readonly Position[], isMovable: boolean): void {
    // Markers belong to corners by index and are added and removed only at the end. Reusing the
    // others keeps the keyboard focus on a corner while it is moved.
    while (this.markers.length > corners.length) this.markers.pop()?.remove();
    for (const [index, corner] of corners.entries()) {
      const marker = this.markers[index] ?? this.addMarker(index, corner);
      marker.setLngLat([...corner]).setDraggable(isMovable);
      // Corners can't be moved before the drawing is complete, so until then the Tab key skips
      // them.
      marker.getElement().tabIndex = isMovable ? 0 : -1;
      marker.getElement().classList.toggle("mapls-corner-open", !isMovable);
    }
  }

  private addMarker(index: number, corner: Position): Marker {
    const { getCornerLabel, map } = this.props;
    const element = document.createElement("button");
    element.type = "button";
    element.className = "mapls-corner";
    element.setAttribute("aria-label", getCornerLabel(index + 1));
    const marker = new Marker({ element }).setLngLat([...corner]).addTo(map.control);
    const move = ({ lng, lat }: { readonly lng: number; readonly lat: number }) =>
      this.update(!this.tool.moveCorner(index, [lng, lat]));
    // If the tool refuses the move, `update` sets the marker back to the corner that the tool
    // still has.
    marker.on("dragend", () => move(marker.getLngLat()));
    element.addEventListener("keydown", (event) => {
      const direction = directions[event.key];
      if (!direction || !this.tool.IsComplete()) return;
      event.preventDefault();
      // Keeps the key from handlers further up, such as the map's own panning.
      event.stopPropagation();
      const step = event.shiftKey ? 1 : keyStep;
      const { x, y } = map.control.project(marker.getLngLat());
      // The step is taken on screen and turned back into a position: ArrowLeft takes x from 200 to
      // 190, or to 199 with Shift.
      move(map.control.unproject([x + direction[0] * step, y + direction[1] * step]));
    });
    this.markers[index] = marker;
    return marker;
  }

  private addLayers(color: string): void {
    const { map } = this.props;
    const [area, edges, preview] = layerIds;
    // All three layers share one source; the `kind` that `draw` gives each feature picks its
    // layer.
    const of = (kind: string) => ["==", ["get", "kind"], kind] as ["==", ["get", string], string];
    const line = { type: "line", source: sourceId, layout: { "line-join": "round" } } as const;
    const paint = { "fill-color": color, "fill-opacity": 0.15 };
    map.addLayer({ id: area, type: "fill", source: sourceId, filter: of("area"), paint }, zIndex);
    map.addLayer(
      { ...line, id: edges, filter: of("edges"), paint: { "line-color": color, "line-width": 2.5 } },
      zIndex,
    );
    const dashes = { "line-color": color, "line-width": 2, "line-dasharray": [3, 2] };
    map.addLayer({ ...line, id: preview, filter: of("preview"), paint: dashes }, zIndex);
  }
}
