/*
 * Shows one GeoJSON source through three map layers, a fill, a line and a circle layer, each
 * filtered by geometry type, so that one set of data can mix all kinds. The constructor adds the
 * source and then the layers that read it, all at the same `zIndex`. Later calls reach them by ids
 * made from the layer's own id, and `dispose` removes them by the same ids.
 */
import type { ExpressionSpecification, FilterSpecification, GeoJSONSource } from "maplibre-gl";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { AreaStyle } from "#features/provisioning/sitemap/model/LayerProvider.ts";
import type { MapLayer } from "#features/provisioning/sitemap/model/MapLayer.ts";

export interface GeoJsonStyle extends AreaStyle {
  /** The colour of lines, edges and points. */
  readonly strokeColor: string;
}

type GeometryKind = "Point" | "LineString" | "Polygon";

/** Draws points, lines and areas: the boundary, coloured areas and the project's geographic data. */
export class GeoJsonLayer implements MapLayer {
  private readonly map: ExtendedMap;
  private readonly id: string;
  private readonly source: GeoJSONSource;
  private readonly isFilledAsDrawn: boolean;

  constructor(map: ExtendedMap, id: string, zIndex: number, style: GeoJsonStyle) {
    this.map = map;
    this.id = `layer:${id}`;
    this.source = map.addSource(this.id);
    const { strokeColor, strokeWidth = 2, fillColor = strokeColor, fillOpacity = 0.1 } = style;
    // Asks the style itself, as the `fillColor` above has already fallen back to the stroke
    // colour. It decides whether `setStrokeColor` recolours the fill too.
    this.isFilledAsDrawn = style.fillColor === undefined;
    const common = { source: this.id } as const;
    const [fill, line, point] = this.layerIds;
    map.addLayer(
      {
        ...common,
        id: fill,
        type: "fill",
        filter: isOf("Polygon"),
        paint: { "fill-color": fillColor, "fill-opacity": fillOpacity },
      },
      zIndex,
    );
    // Takes polygons as well as lines: their outlines are drawn here, in the stroke's colour and
    // width.
    map.addLayer(
      {
        ...common,
        id: line,
        type: "line",
        filter: ["any", isOf("LineString"), isOf("Polygon")] as FilterSpecification,
        layout: { "line-join": "round", "line-cap": "round" },
        paint: { "line-color": strokeColor, "line-width": strokeWidth },
      },
      zIndex,
    );
    map.addLayer(
      { ...common, id: point, type: "circle", filter: isOf("Point"), paint: { "circle-color": strokeColor } },
      zIndex,
    );
  }

  /**
   * The constructor and `setStrokeColor` take these apart by position, so the order must stay.
   */
  private get layerIds(): readonly [fill: string, line: string, point: string] {
    return [`${this.id}:fill`, `${this.id}:line`, `${this.id}:point`];
  }

  setData(data: GeoJSON.GeoJSON): void {
    void this.source.setData(data);
  }

  /** Changes nothing once the layer is gone. */
  setStrokeColor(color: string): void {
    const [fill, line, point] = this.layerIds;
    // The three layers are added and removed together, so the fill stands for all of them.
    if (!this.map.control.getLayer(fill)) return;
    if (this.isFilledAsDrawn) this.map.control.setPaintProperty(fill, "fill-color", color);
    this.map.control.setPaintProperty(line, "line-color", color);
    this.map.control.setPaintProperty(point, "circle-color", color);
  }

  /**
   * Hides the layers but keeps their data. They must still be on the map, as this doesn't check
   * for them.
   */
  setVisible(isVisible: boolean): void {
    for (const id of this.layerIds)
      this.map.control.setLayoutProperty(id, "visibility", isVisible ? "visible" : "none");
  }

  dispose(): void {
    this.map.remove(this.id, this.layerIds);
  }
}

function isOf(kind: GeometryKind): ExpressionSpecification {
  return ["==", ["geometry-type"], kind];
}
