import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { Logger } from "#core/logging/Logger.ts";
import { createHatch, drawMarker } from "./drawMarker.ts";
import type { AnyEsriRenderer, EsriClassBreaksRenderer, EsriUniqueValueRenderer } from "./EsriRenderer.ts";
import type { AnyEsriSymbol, EsriSLS } from "./EsriSymbol.ts";

export type Canvas2d = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
export type FeatureAttributes = Readonly<Record<string, unknown>>;

/** Line features get a bit more weight than outlines, which have an area to go with. */
const defaultLineWidthScaleFactor = 1.5;

/** In multiples of the line's width. */
const dashes: Readonly<Record<string, readonly number[]>> = {
  esriSLSDash: [4, 3],
  esriSLSDashDot: [4, 3, 1, 3],
  esriSLSDashDotDot: [4, 3, 1, 3, 1, 3],
  esriSLSDot: [1, 3],
};

/** Gives a canvas the look of a layer's features. */
export abstract class ArcGisSymbologyCanvasRenderer {
  /** The geometry type of the features being drawn, such as "esriGeometryPoint". */
  activeGeometryType = "";

  /** `defaultSymbol` is for layers whose server doesn't say how they look. */
  static create(
    renderer: AnyEsriRenderer | undefined,
    defaultSymbol: AnyEsriSymbol,
    geometryType: string,
  ): ArcGisSimpleSymbologyRenderer {
    const created =
      renderer?.type === "uniqueValue"
        ? new ArcGisUniqueValueSymbologyRenderer(renderer, defaultSymbol)
        : renderer?.type === "classBreaks"
          ? new ArcGisClassBreaksSymbologyRenderer(renderer, defaultSymbol)
          : new ArcGisSimpleSymbologyRenderer(renderer?.symbol ?? defaultSymbol);
    created.activeGeometryType = geometryType;
    return created;
  }
}

/** Draws all features with one symbol. */
export class ArcGisSimpleSymbologyRenderer extends ArcGisSymbologyCanvasRenderer {
  /** `undefined` for features that aren't drawn. */
  symbol: AnyEsriSymbol | undefined;
  lineWidthScaleFactor = defaultLineWidthScaleFactor;
  /** The attributes that choose the symbol. */
  readonly rendererFields: readonly string[] | undefined;

  constructor(symbol: AnyEsriSymbol | undefined, rendererFields?: readonly string[]) {
    super();
    this.symbol = symbol;
    this.rendererFields = rendererFields;
  }

  /** Chooses the symbol for the next feature. */
  setActiveFeatureAttributes(_attributes: FeatureAttributes): void {}

  getFillColor(): ColorDef | undefined {
    const { symbol } = this;
    return symbol?.type === "esriSFS" || symbol?.type === "esriSMS" ? symbol.color : undefined;
  }

  /** Returns whether there is something to fill with. */
  applyFillStyle(context?: Canvas2d): boolean {
    const color = this.getFillColor();
    const style = this.symbol?.style ?? "";
    if (!context || !color || style === "esriSFSNull") return false;
    const hatch = this.symbol?.type === "esriSFS" ? createHatch(context, style, color) : undefined;
    context.fillStyle = hatch ?? this.symbol?.cssColor ?? "";
    return true;
  }

  /** Returns whether there is a line to draw. */
  applyStrokeStyle(context?: Canvas2d): boolean {
    if (!context) return false;
    const line = this.getLineSymbol();
    if (!line) {
      Logger.logTrace(logCategory, "Could not apply stroke style");
      return false;
    }
    const width = line.width > 0 ? line.width : 1;
    context.lineWidth = line === this.symbol ? width * this.lineWidthScaleFactor : width;
    if (line.color) context.strokeStyle = line.cssColor;
    if (line.style) this.applyLineDash(context, line.style);
    return line.style !== "esriSLSNull";
  }

  applyLineDash(context: Canvas2d | undefined, style: string): void {
    context?.setLineDash((dashes[style] ?? []).map((length) => length * context.lineWidth));
  }

  drawPoint(context: Canvas2d | undefined, x: number, y: number): void {
    if (context && this.symbol) drawMarker(context, this.symbol, this, x, y);
  }

  private getLineSymbol(): EsriSLS | undefined {
    const { symbol } = this;
    if (symbol?.type === "esriSLS") return symbol;
    return symbol?.type === "esriSFS" || symbol?.type === "esriSMS" ? symbol.outline : undefined;
  }
}

/** Draws features by their values. Those of other values have the default symbol, or aren't drawn. */
export class ArcGisUniqueValueSymbologyRenderer extends ArcGisSimpleSymbologyRenderer {
  private readonly renderer: EsriUniqueValueRenderer;
  private readonly symbols: ReadonlyMap<string, AnyEsriSymbol>;

  constructor(renderer: EsriUniqueValueRenderer, defaultSymbol: AnyEsriSymbol) {
    super(
      renderer.defaultSymbol ?? (renderer.uniqueValueInfos.length === 0 ? defaultSymbol : undefined),
      renderer.fields,
    );
    this.renderer = renderer;
    this.symbols = new Map(renderer.uniqueValueInfos.map(({ value, symbol }) => [value, symbol]));
  }

  override setActiveFeatureAttributes(attributes: FeatureAttributes): void {
    const { fields, fieldDelimiter, defaultSymbol } = this.renderer;
    const value = fields.map((field) => String(attributes[field] ?? "<Null>")).join(fieldDelimiter);
    this.symbol = this.symbols.get(value) ?? defaultSymbol;
  }
}

/** Draws features by the class of a number. Those outside of all classes have the default symbol, or aren't drawn. */
export class ArcGisClassBreaksSymbologyRenderer extends ArcGisSimpleSymbologyRenderer {
  private readonly renderer: EsriClassBreaksRenderer;

  constructor(renderer: EsriClassBreaksRenderer, defaultSymbol: AnyEsriSymbol) {
    super(
      renderer.defaultSymbol ?? (renderer.classBreakInfos.length === 0 ? defaultSymbol : undefined),
      renderer.fields,
    );
    this.renderer = renderer;
  }

  override setActiveFeatureAttributes(attributes: FeatureAttributes): void {
    const { field = "", minValue, classBreakInfos, defaultSymbol } = this.renderer;
    const value = attributes[field];
    this.symbol = defaultSymbol;
    if (typeof value !== "number") return;
    let low = minValue;
    for (const [index, { classMinValue, classMaxValue, symbol }] of classBreakInfos.entries()) {
      low = classMinValue ?? low;
      // A number between two classes belongs to the lower one.
      if (value <= classMaxValue && (value > low || (index === 0 && value === low) || classMinValue === value)) {
        this.symbol = symbol;
        return;
      }
      low = classMaxValue;
    }
  }
}

const logCategory = "MapLayersFormats.ArcGISFeature";
