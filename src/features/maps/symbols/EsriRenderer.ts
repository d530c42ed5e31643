/*
 * Reads the JSON that says how a layer looks into one of three renderers: one symbol for all, one
 * per combination of values, or one per range of a number. The objects hold the rules and symbols
 * but don't choose; the symbology renderers do that for each feature from fields and the lists of
 * infos. After fromJSON, initialize has to finish before anything is drawn, since picture symbols
 * can't give their image earlier.
 */
import { isRecord } from "#core/json/isRecord.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { type AnyEsriSymbol, EsriPMS, EsriSymbol } from "./EsriSymbol.ts";

type Json = Readonly<Record<string, unknown>>;

/** Which symbol each feature of a layer has, as an ArcGIS server says it. */
export abstract class EsriRenderer {
  abstract readonly type: string;
  /** The attributes that decide about the symbol. */
  readonly fields: readonly string[] | undefined;

  /**
   * Throws for an unknown type instead of falling back to a default, so the caller has to be ready
   * for that. A symbol of unknown type inside a known renderer throws too.
   */
  static fromJSON(json: Json): EsriSimpleRenderer | EsriUniqueValueRenderer | EsriClassBreaksRenderer {
    if (json.type === "simple") return EsriSimpleRenderer.fromJSON(json);
    if (json.type === "uniqueValue") return EsriUniqueValueRenderer.fromJSON(json);
    if (json.type === "classBreaks") return EsriClassBreaksRenderer.fromJSON(json);
    throw new Error("Unknown renderer type");
  }

  /**
   * Has to contain the default symbol as well as those of the infos: initialize loads no others,
   * and drawing a picture that isn't loaded throws.
   */
  abstract get symbols(): readonly AnyEsriSymbol[];

  /** Loads the pictures of all symbols. */
  async initialize(): Promise<void> {
    // Symbols without a picture need no waiting. One picture that fails to load rejects the whole
    // call.
    await Promise.all(this.symbols.map((symbol) => (symbol instanceof EsriPMS ? symbol.loadImage() : undefined)));
  }
}

function readSymbol(json: unknown): AnyEsriSymbol | undefined {
  // A missing symbol is allowed here, and means that features without a match aren't drawn. One
  // that is present but of unknown type still throws.
  return isRecord(json) ? EsriSymbol.fromJSON(json) : undefined;
}

function expectSymbol({ symbol }: Json): AnyEsriSymbol {
  // An empty object has no type, so a missing symbol ends in the error of EsriSymbol.fromJSON.
  // Simple renderers and infos thus can't exist without a symbol.
  return EsriSymbol.fromJSON(isRecord(symbol) ? symbol : {});
}

/** All features look the same. */
export class EsriSimpleRenderer extends EsriRenderer {
  readonly type = "simple";
  readonly symbol: AnyEsriSymbol;

  constructor(json: Json) {
    super();
    this.symbol = expectSymbol(json);
  }

  static override fromJSON(json: Json): EsriSimpleRenderer {
    return new EsriSimpleRenderer(json);
  }

  override get symbols(): readonly AnyEsriSymbol[] {
    return [this.symbol];
  }
}

export class EsriUniqueValueInfo {
  readonly value: string;
  readonly label: string | undefined;
  readonly description: string | undefined;
  readonly symbol: AnyEsriSymbol;

  private constructor(json: Json) {
    // Kept as text because it is compared with the joined text of a feature's attributes: the
    // number 5 becomes "5", and null or a missing value becomes an empty text.
    this.value = String(json.value ?? "");
    this.label = readText(json.label);
    this.description = readText(json.description);
    this.symbol = expectSymbol(json);
  }

  static fromJSON(json: Json): EsriUniqueValueInfo {
    return new EsriUniqueValueInfo(json);
  }
}

/** Features with the same values look the same. */
export class EsriUniqueValueRenderer extends EsriRenderer {
  readonly type = "uniqueValue";
  readonly field1: string | undefined;
  readonly field2: string | undefined;
  readonly field3: string | undefined;
  /** Stands between the values of several fields. */
  readonly fieldDelimiter: string;
  readonly defaultSymbol: AnyEsriSymbol | undefined;
  readonly uniqueValueInfos: readonly EsriUniqueValueInfo[];
  override readonly fields: readonly string[];

  constructor(json: Json) {
    super();
    [this.field1, this.field2, this.field3] = [json.field1, json.field2, json.field3].map(readText);
    // The order of the fields stays, as values are joined in this order to look up a symbol. Names
    // that are missing or empty drop out, so they add no delimiter.
    this.fields = [this.field1, this.field2, this.field3].filter((field) => field !== undefined);
    // With the default, a feature with the values "road" and 2 is looked up as "road, 2". An empty
    // delimiter is replaced by the default too.
    this.fieldDelimiter = readText(json.fieldDelimiter) ?? ", ";
    this.defaultSymbol = readSymbol(json.defaultSymbol);
    // The method is handed over without its class, so fromJSON must go on naming the class and not
    // use this.
    this.uniqueValueInfos = readJsonList(json.uniqueValueInfos).map(EsriUniqueValueInfo.fromJSON);
  }

  static override fromJSON(json: Json): EsriUniqueValueRenderer {
    return new EsriUniqueValueRenderer(json);
  }

  override get symbols(): readonly AnyEsriSymbol[] {
    return [this.defaultSymbol, ...this.uniqueValueInfos.map(({ symbol }) => symbol)].filter(
      (symbol) => symbol !== undefined,
    );
  }
}

export class EsriClassBreaksValueInfo {
  readonly classMaxValue: number;
  /** Without one it begins where the class before ends. */
  readonly classMinValue: number | undefined;
  readonly label: string | undefined;
  readonly description: string | undefined;
  readonly symbol: AnyEsriSymbol;

  private constructor(json: Json) {
    // A missing maximum becomes NaN. No number compares as less than or equal to that, so such a
    // class takes no features.
    this.classMaxValue = Number(json.classMaxValue);
    // Anything but a number counts as missing, also a number given as text.
    this.classMinValue = typeof json.classMinValue === "number" ? json.classMinValue : undefined;
    this.label = readText(json.label);
    this.description = readText(json.description);
    this.symbol = expectSymbol(json);
  }

  static fromJSON(json: Json): EsriClassBreaksValueInfo {
    return new EsriClassBreaksValueInfo(json);
  }
}

/** Features with a number in the same class look the same. */
export class EsriClassBreaksRenderer extends EsriRenderer {
  readonly type = "classBreaks";
  readonly field: string | undefined;
  override readonly fields: readonly string[] | undefined;
  readonly minValue: number;
  readonly classificationMethod: string | undefined;
  readonly defaultSymbol: AnyEsriSymbol | undefined;
  readonly classBreakInfos: readonly EsriClassBreaksValueInfo[];

  constructor(json: Json) {
    super();
    this.field = readText(json.field);
    // Without a field there is no attribute to ask for, and features get the default symbol.
    this.fields = this.field === undefined ? undefined : [this.field];
    // The lower end of the first class, unless that has its own minimum. With 0 here and maxima of
    // 10 and 20, the values 0 and 10 fall in the first class and 10.5 in the second.
    this.minValue = typeof json.minValue === "number" ? json.minValue : 0;
    this.classificationMethod = readText(json.classificationMethod);
    this.defaultSymbol = readSymbol(json.defaultSymbol);
    this.classBreakInfos = readJsonList(json.classBreakInfos).map(EsriClassBreaksValueInfo.fromJSON);
  }

  static override fromJSON(json: Json): EsriClassBreaksRenderer {
    return new EsriClassBreaksRenderer(json);
  }

  override get symbols(): readonly AnyEsriSymbol[] {
    return [this.defaultSymbol, ...this.classBreakInfos.map(({ symbol }) => symbol)].filter(
      (symbol) => symbol !== undefined,
    );
  }
}

/** `undefined` for an empty one too. */
function readText(value: unknown): string | undefined {
  return typeof value === "string" && value !== "" ? value : undefined;
}

export type AnyEsriRenderer = EsriSimpleRenderer | EsriUniqueValueRenderer | EsriClassBreaksRenderer;
